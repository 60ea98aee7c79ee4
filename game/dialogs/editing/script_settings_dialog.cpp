/*
 * Lets a player edit script settings in a system dialog without touching the originals until the
 * answer is OK. The coroutine copies the settings, shares the copies with the menus part, binds
 * the buttons, fills the grid with rows bound to those copies and then suspends. Button actions
 * run meanwhile: two of them send the answer that resumes the coroutine, the third rewrites the
 * copies. On OK the values are written back by index.
 */
#include "control/lists/grid.h"
#include "game/application/ctn_app.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/menus/menus_part.h"
#include "script/setting.h"

namespace {

using FModeSettings = CGameCtnApp::FModeSettings;

// The dialog in which a player changes the settings of a game mode's script.
class CScriptSettingsDialog : public CGameMenusPart {
    MW_PART(CScriptSettingsDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    // Drops only this part's references. A waiting coroutine holds its own list of the same
    // copies.
    void Clean() override { m_Edited.clear(); }

    static CMwRoutineOf<bool> DialogSetScriptConstants(CMwNodRef<CGameCtnMenus> menus, FModeSettings settings);

private:
    // Code becomes the result of WaitForAnswer, which decides whether the edits are kept.
    template <u32 Code> void AnswerAndClose()
    {
        Menus.AnswerSystem(Code);
        Menus.HideSystemDialog();
    }
    void DialogSetScriptConstants_OnDefaults();
    void AddRows(CControlGrid& grid) const;

    FModeSettings m_Edited; // copies of the settings; the player edits them
};

// clang-format off
MW_PART_TABLE(CScriptSettingsDialog, MenusPart<CScriptSettingsDialog>) = { 0x290, {
    MENUS_ACTION(DialogSetScriptConstants_OnOk, AnswerAndClose<CDialogLayer::kOk>),
    MENUS_ACTION(DialogSetScriptConstants_OnCancel, AnswerAndClose<CDialogLayer::kCancel>),
    ACTION(DialogSetScriptConstants_OnDefaults),
} };
// clang-format on

// Adds a copy of the control "ScriptConstantModel" for each setting. The place of a hidden setting stays empty.
void CScriptSettingsDialog::AddRows(CControlGrid& grid) const
{
    // Indexed by the numeric value of the setting's type, so the order must match
    // EScriptSettingType. Unsupported is ruled out before the lookup.
    static constexpr const char* kMembers[] = { "BooleanVal", "IntegerVal", "RealVal", "TextVal" };
    CControlBase* const model =
        FindControlByName(Menus.FindSystemDialog("FrameScriptConstantModel"), "ScriptConstantModel");
    for (u32 i = 0; model && i < m_Edited.size(); ++i) {
        CScriptSetting& setting = *m_Edited[i];
        // The index still advances here: with settings 0, 1 and 2 and number 1 hidden, rows land
        // at 0 and 2.
        if (setting.Desc == u"<hidden>") continue;
        const CMwNodRef<CSceneMobil> copy = model->Duplicate();
        auto& row = static_cast<CControlBase&>(*copy);
        SetControlText(FindControlByName(&row, "ConstantName"),
                       setting.Desc.empty() ? Widen(setting.Name) : setting.Desc);
        const EScriptSettingType type = setting.GetType();
        if (type != EScriptSettingType::Unsupported)
            BindControlMemberAndState(FindControlByName(&row, type == EScriptSettingType::Boolean
                                                                  ? "ConstantValueBool"
                                                                  : "ConstantValueString"),
                                      &setting, kMembers[u32(type)], {});
        // A setting of an unsupported type still gets its row, with a name but no bound value.
        grid.AddControl(row, { 0, float(i), 0 });
    }
}

void CScriptSettingsDialog::DialogSetScriptConstants_OnDefaults()
{
    // Changes the copies only and leaves the dialog open, so Cancel can still discard the
    // defaults.
    for (const CMwNodRef<CScriptSetting>& setting : m_Edited) setting->Value = setting->DefaultValue;
}

// Both parameters are taken by value so that they outlive the suspension in the coroutine frame.
CMwRoutineOf<bool> CScriptSettingsDialog::DialogSetScriptConstants(CMwNodRef<CGameCtnMenus> menus,
                                                                   FModeSettings settings)
{
    FModeSettings edited;
    for (const CMwNodRef<CScriptSetting>& setting : settings) edited.push_back(setting->Copy());
    auto& self = menus->Part<CScriptSettingsDialog>();
    // Copies references, not settings: the rows and the defaults action change the same objects
    // that are read back below. This must precede AddRows, which reads m_Edited.
    self.m_Edited = edited;
    CGameMenuFrame* const frame = menus->FindSystemDialog("FrameDialogSetScriptConstants");
    BindMenuControls(*menus, frame,
                     { { "ButtonOk", "DialogSetScriptConstants_OnOk" },
                       { "ButtonCancel", "DialogSetScriptConstants_OnCancel" },
                       { "ButtonDefaults", "DialogSetScriptConstants_OnDefaults" } });
    const CMwNodRef<CControlGrid> grid = FindNamed<CControlGrid>(frame, "ParametersGrid");
    if (grid) {
        // The frame is looked up by name, so its grid may hold rows from an earlier showing, bound
        // to older copies.
        grid->RemoveAllControls();
        self.AddRows(*grid);
    }
    if (co_await WaitForAnswer(menus, menus->ShowSystemDialog(frame)) != CDialogLayer::kOk) co_return false;
    // The two lists match index for index, since one copy was pushed per setting.
    for (size_t i = 0; i < settings.size(); ++i) settings[i]->Value = edited[i]->Value;
    co_return true;
}

} // namespace

CMwRoutineOf<bool> CGameCtnApp::DialogScriptSettings(FModeSettings settings)
{
    // Without menus the result is the same as for a cancelled dialog.
    if (!Menus) co_return false;
    co_return co_await CScriptSettingsDialog::DialogSetScriptConstants(Menus, std::move(settings));
}
