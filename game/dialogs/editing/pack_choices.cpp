/*
 * Asks the player about packs in two list dialogs: whether to share files, and which packs to
 * update. Both turn packs into rows kept in a member of the part, show a frame and wait for the
 * answer in a coroutine. In the second, clicks change the rows' ticks, which are read after OK.
 * Sessions reach that dialog through a function pointer set at the end.
 */
#include "game/dialogs/editing/pack_choices.h"

#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/menus/list_rows.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/session/downloads/locators.h"
#include "system/packs/pack_manager.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CPackChoices, MenusPart<CPackChoices>) = { 0x28C, {
    NODE(ConfirmFiles, CControlListItem, .Access = kRead),
    NODE(DataInfos, CControlListItem, .Access = kRead),
} };
// clang-format on

static CMwNodRef<CControlListItem> MakePackRow(CSystemPackDesc& pack, bool isTicked = false)
{
    const CMwNodRef<CControlListItem> row = new CControlListItem;
    row->StrInt1 = pack.Name;
    row->IsSelected = isTicked;
    // The row refers to its pack, so the selection can later be turned back into packs.
    row->Nod1 = &pack;
    return row;
}

static void SetUpList(CGameCtnMenus& menus, CGameMenuFrame* frame, const char16_t* title)
{
    BindMenuControls(menus, frame, { { "ButtonOk", "Dialog_OnValidate" }, { "ButtonCancel", "Dialog_OnCancel" } });
    SetControlText(FindControlByName(frame, "LabelTitle"), Translated(title));
}

CMwRoutineOf<bool> CPackChoices::DialogFilesListConfirm(CMwNodRef<CGameCtnMenus> menus,
                                                        std::vector<SSha256> filesToShare)
{
    auto& rows = menus->Part<CPackChoices>().ConfirmFiles;
    rows.clear();
    // Files without a known pack, and packs without a name, get no row. Of three files, one
    // unknown and one nameless, a single row remains.
    for (const SSha256& file : filesToShare)
        if (CSystemPackDesc* const pack = CSystemPackManager::s_Instance->FindPackDescByChecksum(file))
            if (!pack->Name.empty()) rows.push_back(MakePackRow(*pack));
    // With nothing to list there is nothing to confirm, which counts as consent.
    if (rows.empty()) co_return true;
    CGameMenuFrame* const frame = menus->FindDialog("FrameDialogFilesListConfirm");
    SetUpList(*menus, frame,
              u"You are using these files for the first time.\n Do you accept responsibility for sharing them?");
    if (auto* const list = FindNamed<CControlListCard>(frame, "ListCardFileNames")) FillListItemFileRows(*list, rows);
    // Any answer but OK refuses.
    co_return co_await WaitForAnswer(menus, menus->ShowDialog(frame)) == CDialogLayer::kOk;
}

CMwRoutineOf<CPackChoices::CPacks> CPackChoices::DialogPackDescSelect(CMwNodRef<CGameCtnMenus> menus, CPacks packs,
                                                                      bool areTicked)
{
    auto& self = menus->Part<CPackChoices>();
    self.DataInfos.clear();
    for (const CMwNodRef<CSystemPackDesc>& pack : packs)
        if (pack) self.DataInfos.push_back(MakePackRow(*pack, areTicked));
    CGameMenuFrame* const frame = menus->FindDialog("DialogPackDescSelect");
    SetUpList(*menus, frame, u"Select data you want to update:");
    if (auto* const list = FindNamed<CControlListCard>(frame, "ListCardDataInfos")) {
        list->AllowMultipleSelection = true;
        FillListItemFileRows(*list, self.DataInfos, { self, &CPackChoices::DialogPackDescSelect_OnToggle });
    }
    // Only the references are copied. Ticks that OnToggle changes through `DataInfos` during the
    // wait therefore show in these rows too.
    const auto rows = self.DataInfos; // a copy, because the next question replaces `DataInfos`
    CPacks chosen;
    // Going back gives an empty list, the same as OK with nothing ticked.
    if (co_await WaitForAnswer(menus, menus->ShowDialog(frame)) != CDialogLayer::kOk) co_return chosen;
    for (const CMwNodRef<CControlListItem>& row : rows)
        if (row->IsSelected) chosen.push_back(static_cast<CSystemPackDesc*>(row->Nod1.Get()));
    co_return chosen;
}

void CPackChoices::DialogPackDescSelect_OnToggle(u32 index)
{
    if (index >= DataInfos.size()) return;
    DataInfos[index]->IsSelected = !DataInfos[index]->IsSelected;
    auto* const list = FindNamed<CControlListCard>(Menus.FindDialog("DialogPackDescSelect"), "ListCardDataInfos");
    // The row's tick decides. The card is toggled only if it differs, since a second toggle would
    // undo a change it already shows.
    if (list && list->IsCardSelected(index) != DataInfos[index]->IsSelected) list->ToggleCardSelection(index);
}

// Sessions call this function through `g_DialogPackDescSelect`, because their folder may not use this one.
static CMwRoutineOf<FPackDescs> SelectPacksToUpdate(FPackDescs packs)
{
    const auto* const app = NodAs<CGameCtnApp>(CGameApp::s_Newest);
    const CMwNodRef<CGameCtnMenus> menus = app ? app->Menus : nullptr;
    // Without an application or its menus nobody can be asked, so no pack is chosen.
    if (!menus) co_return {};
    // Every pack starts out ticked, so the player removes those that are not wanted.
    co_return co_await CPackChoices::DialogPackDescSelect(menus, std::move(packs), true);
}
// The variable exists for its initializer, which assigns the function pointer during static
// initialization, as an assignment cannot stand alone outside a function.
[[maybe_unused]] static const auto& s_PackSelection = g_DialogPackDescSelect = SelectPacksToUpdate;
