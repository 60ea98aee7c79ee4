/*
 * Runs the decal dialog as a small state machine over the steps object, type, density and set. A
 * button stores its index in m_Choice and calls GoTo, which sets the step and redraws every row of
 * buttons for it. The last choice, ButtonOk, or going back from the first step leads to End, which
 * closes the dialog and reports to the caller's function. What a step offers is counted from the
 * block and from the choices made before it.
 */
#include "game/dialogs/editing/choose_decal.h"

#include "core/text/format.h"
#include "game/current_game.h"
#include "game/map/blocks/block.h"
#include "game/map/blocks/block_info_mobil.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "scene/objects/mobil.h"

// clang-format off
#define DECAL_BUTTON(kind, number) \
    MENUS_ACTION(DialogEditorSelectDecal_On##kind##number, Choose##kind<number - 1>)
// Buttons are numbered from 1 and choices from 0: DECAL_BUTTON(Type, 3) names the action
// DialogEditorSelectDecal_OnType3 and runs ChooseType<2>.
#define THREE_BUTTONS(kind) DECAL_BUTTON(kind, 1), DECAL_BUTTON(kind, 2), DECAL_BUTTON(kind, 3)
#define SIX_BUTTONS(kind) THREE_BUTTONS(kind), DECAL_BUTTON(kind, 4), DECAL_BUTTON(kind, 5), DECAL_BUTTON(kind, 6)
#define TEN_BUTTONS(kind) SIX_BUTTONS(kind), \
    DECAL_BUTTON(kind, 7), DECAL_BUTTON(kind, 8), DECAL_BUTTON(kind, 9), DECAL_BUTTON(kind, 10)

// The number of buttons in each row must match the loops in DialogEditorSelectDecal_Refresh, which
// puts together the same action names as text.
MW_PART_TABLE(CDecalDialog, MenusPart<CDecalDialog>) = { 0x29C, {
    ACTION(DialogEditorSelectDecal_OnOk),
    ACTION(DialogEditorSelectDecal_OnBack),
    TEN_BUTTONS(SolidVariant),
    SIX_BUTTONS(Type),
    THREE_BUTTONS(Density),
    TEN_BUTTONS(Variant),
} };
// clang-format on

CGameCtnMenus::CAnswer CDecalDialog::DialogEditorSelectDecal_Show(CGameCtnBlock& block, bool onlyTypeAndDensity,
                                                                  FDone done)
{
    // Must come before the fields are set, since it clears them all. A function left from an
    // earlier opening is dropped without being called.
    DialogEditorSelectDecal_ResetState();
    m_Block = &block;
    m_OnlyTypeAndDensity = onlyTypeAndDensity;
    m_Done = std::move(done);
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogEditorSelectDecal");
    BindMenuControls(
        Menus, frame,
        { { "ButtonOk", "DialogEditorSelectDecal_OnOk" }, { "ButtonBack", "DialogEditorSelectDecal_OnBack" } });
    const auto answer = Menus.ShowDialog(frame);
    // Without the step for the object, the dialog starts at the type.
    GoTo(onlyTypeAndDensity ? kType : kSolidVariant);
    return answer;
}

void CDecalDialog::DialogEditorSelectDecal_ResetState()
{
    m_Step = kIdle;
    m_Choice = {};
    m_OnlyTypeAndDensity = true;
    m_Block = {};
    m_Done = {};
}

void CDecalDialog::GoTo(EStep step)
{
    m_Step = step;
    DialogEditorSelectDecal_Refresh();
}

template <u32 Index> void CDecalDialog::ChooseSolidVariant()
{
    // Type and density start at 0 so that the sets can be offered at once. Variant is not named
    // here and so falls back to kNone, which also discards a set chosen earlier.
    m_Choice = { .SolidVariant = Index, .Type = 0, .Density = 0 };
    GoTo(kVariant);
}
template <u32 Index> void CDecalDialog::ChooseType()
{
    m_Choice.Type = Index;
    GoTo(kDensity);
}
template <u32 Index> void CDecalDialog::ChooseDensity()
{
    m_Choice.Density = Index;
    // The density is the last question if only type and density are asked for. Otherwise the sets
    // for it follow.
    m_OnlyTypeAndDensity ? End(true) : GoTo(kVariant);
}
template <u32 Index> void CDecalDialog::ChooseVariant()
{
    m_Choice.Variant = Index;
    End(true);
}

void CDecalDialog::DialogEditorSelectDecal_OnBack()
{
    // Relies on the order of EStep: from kVariant this goes to kDensity, then to kType. The
    // choices are kept on the way back, and only leaving the first step clears them.
    if (m_Step > (m_OnlyTypeAndDensity ? kType : kSolidVariant)) return GoTo(EStep(m_Step - 1));
    m_Choice = {};
    End(false);
}

void CDecalDialog::End(bool isAccepted)
{
    // The function and the choice are taken out before the dialog closes, so `done` may open the
    // dialog again, which resets both fields. Emptying m_Done also keeps a second End from
    // reporting twice. After ButtonOk, `choice.Variant` can still be kNone although the answer is
    // accepted.
    const FDone done = std::exchange(m_Done, {});
    const SChoice choice = m_Choice;
    m_Step = kIdle;
    Menus.AnswerAndClose(isAccepted ? CDialogLayer::kOk : CDialogLayer::kCancel);
    if (done) done(isAccepted, choice);
}

// The buttons.

static CMwId GetTypeId(u32 type)
{
    const CGameCtnChallenge* const map = CurrentGame().Map.Get();
    return map && map->Collection && type != CDecalDialog::kNone ? map->Collection->GetDecalsTypeId(type) : CMwId();
}

// Returns how many sets of decals there are for the chosen values. The lowest `density` is 0, but CountDecalSets calls
// it 1.
u32 CDecalDialog::CountSets(u32 solidVariant, u32 type, u32 density) const
{
    // kNone is let through and stands for no particular type. A numbered type without an id in the
    // collection has no sets.
    if (!m_Block || (type != kNone && !GetTypeId(type).IsAssigned())) return 0;
    const u32 intensity = density == kNone ? CGameCtnBlockInfoMobil::kAnyIntensity : density + 1;
    const s32 count = m_Block->CountDecalSets(solidVariant, m_Block->Flags.VariantIndex, GetTypeId(type), intensity);
    // A negative count would become a huge number as u32, so it is turned into 0.
    return count > 0 ? u32(count) : 0;
}

// Draws all four rows in the same way: a row before the current step shows just the chosen button,
// the row of the step shows what is on offer, and the rows after it are hidden.
void CDecalDialog::DialogEditorSelectDecal_Refresh()
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogEditorSelectDecal");
    const auto show = [&](const char* row, u32 index, bool isShown, const CFastStringInt& caption) {
        // For the row "Type" and index 2, these are "ButtonType3" and
        // "DialogEditorSelectDecal_OnType3". They are kept in variables because the binding below
        // takes pointers to their text.
        const CFastString name = Format("Button%s%u", row, index + 1),
                          action = Format("DialogEditorSelectDecal_On%s%u", row, index + 1);
        CControlBase* const button = FindControlByName(frame, name);
        BindMenuControls(Menus, frame, { { name.c_str(), action.c_str(), { .IsHidden = !isShown } } });
        // An empty caption leaves the button's text as it is.
        if (isShown && !caption.empty()) SetControlText(button, caption);
    };
    const auto counted = [](const CFastStringInt& name, u32 count) {
        return name + u'(' + Widen(std::to_string(count)) + u')';
    };
    const CGameCtnBlockInfoVariant* const variant = m_Block ? m_Block->GetVariant() : nullptr;
    const u32 slot = m_Block ? u32(m_Block->Flags.MobilIndex) : 0;
    for (u32 i = 0; i < 10; ++i) {
        // Both the slot and the index are checked before the access below, as a block may have
        // fewer objects than there are buttons.
        const bool isThere = variant && slot < variant->MobilSlots.size() && i < variant->MobilSlots[slot].size();
        const bool isOffered = m_Step == kSolidVariant ? isThere : m_Choice.SolidVariant == i;
        const CSceneMobil* const mobil = isThere ? variant->MobilSlots[slot][i]->Mobil.Get() : nullptr;
        const CFastStringInt name = mobil ? Widen(mobil->GetIdName()) : u"";
        // Marks the object that the block shows now with "(x)".
        const bool isPresent = m_Block && m_Block->Flags.MobilVariantIndex == i;
        show("SolidVariant", i, isOffered, isPresent ? name + u"(x)" : name);
    }
    // If only type and density are asked for, m_Choice has no object, so the one the block shows
    // now is used for counting.
    const u32 solid = m_OnlyTypeAndDensity && m_Block ? u32(m_Block->Flags.MobilVariantIndex) : m_Choice.SolidVariant;
    for (u32 i = 0; i < 6; ++i) {
        const u32 count = m_Step >= kType ? CountSets(solid, i, kNone) : 0;
        const bool isOffered =
            m_Step == kType ? count != 0 || m_OnlyTypeAndDensity : m_Step > kType && m_Choice.Type == i;
        show("Type", i, isOffered, counted(Widen(GetTypeId(i).GetText()), count));
    }
    for (u32 i = 0; i < 3; ++i) {
        const u32 count = m_Step >= kDensity ? CountSets(solid, m_Choice.Type, i) : 0;
        const bool isOffered =
            m_Step == kDensity ? count != 0 || m_OnlyTypeAndDensity : m_Step > kDensity && m_Choice.Density == i;
        // Shows the density counted from 1: index 0 with four sets reads "1(4)".
        show("Density", i, isOffered, counted(Widen(std::to_string(i + 1)), count));
    }
    const u32 variantCount = m_Step == kVariant ? CountSets(solid, m_Choice.Type, m_Choice.Density) : 0;
    for (u32 i = 0; i < 10; ++i) {
        // An index below variantCount implies that m_Block is set, because CountSets returns 0
        // without a block.
        const CGameCtnSolidDecals* const decals =
            i < variantCount
                ? m_Block->BlockInfo->FindSolidDecals(m_Block->Flags.IsGround, m_Block->Flags.VariantIndex, slot, solid,
                                                      GetTypeId(m_Choice.Type), m_Choice.Density + 1, i)
                : nullptr;
        show("Variant", i, i < variantCount, decals ? Widen(decals->Name) : u"");
    }
    // An object alone is enough to accept, so the button appears as soon as one is chosen.
    SetControlVisible(FindControlByName(frame, "ButtonOk"), !m_OnlyTypeAndDensity && m_Choice.SolidVariant != kNone);
}
