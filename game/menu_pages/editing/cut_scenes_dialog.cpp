/*
 * Shows the dialog in which the player picks a cut scene of the current map to edit or remove. A
 * press on an edit or remove button notes the clip or the group, sets the other one to None, and
 * then gives the answer. Whoever opened the dialog reads that choice, and after an answer about
 * removal calls the matching remove method, which empties the slot in the map and refreshes the
 * buttons. Apart from the dialog, one function narrows what a clip editor offers.
 */
#include "game/menu_pages/editing/cut_scenes_dialog.h"

#include "game/current_game.h"
#include "game/map/document/challenge.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CCutScenesDialog, MenusPart<CCutScenesDialog>) = { 0x190, {
    MENUS_ACTION(DialogEditCutScenes_OnIntroEdit, AnswerEditClip<EMapClip::Intro>),
    MENUS_ACTION(DialogEditCutScenes_OnIntroRemove, AnswerRemoveClip<EMapClip::Intro>),
    MENUS_ACTION(DialogEditCutScenes_OnPodiumEdit, AnswerEditClip<EMapClip::Podium>),
    MENUS_ACTION(DialogEditCutScenes_OnPodiumRemove, AnswerRemoveClip<EMapClip::Podium>),
    MENUS_ACTION(DialogEditCutScenes_OnInGameEdit, AnswerEditClipGroup<EMapClipGroup::InGame>),
    MENUS_ACTION(DialogEditCutScenes_OnInGameRemove, AnswerRemoveClipGroup<EMapClipGroup::InGame>),
    MENUS_ACTION(DialogEditCutScenes_OnEndRaceEdit, AnswerEditClipGroup<EMapClipGroup::EndRace>),
    MENUS_ACTION(DialogEditCutScenes_OnEndRaceRemove, AnswerRemoveClipGroup<EMapClipGroup::EndRace>),
    MENUS_ACTION(DialogEditCutScenes_OnGamePlayEdit, AnswerEditClipGroup<EMapClipGroup::GamePlay>),
    MENUS_ACTION(DialogEditCutScenes_OnGamePlayRemove, AnswerRemoveClipGroup<EMapClipGroup::GamePlay>),
    ANSWER_AND_CLOSE(DialogEditCutScenes_OnRecordZizuzUzevedaGhost, kRecordGhost),
} };
// clang-format on

static CGameCtnChallenge* GetEditedMap() { return CurrentGame().Map.Get(); }

CGameCtnMenus::CAnswer CCutScenesDialog::DialogEditCutScenes(const SCutSceneGhosts& ghosts)
{
    // Kept because the ghosts are checked later, when an edit button is pressed. A call without
    // arguments lifts the demand of an earlier call.
    m_Ghosts = ghosts;
    Refresh();
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogEditorMTSequences");
    BindMenuControls(Menus, frame,
                     { { "ButtonOk", "Dialog_OnCancel" },
                       { "ButtonRecordZizuzUzevedaGhost", "DialogEditCutScenes_OnRecordZizuzUzevedaGhost" } });
    return Menus.ShowDialog(frame);
}

// Runs at the opening and again after each removal, so that the remove button of a slot that has
// just been emptied is disabled at once.
void CCutScenesDialog::Refresh()
{
    const CGameCtnChallenge* const map = GetEditedMap();
    if (!map) return;
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogEditorMTSequences");
    // The podium clip can be edited if the map has exactly one podium block, not with 0 or 2.
    // Removing it depends on the clip alone, so a clip whose podium is gone can still be removed.
    const bool hasPodium = map->GetPodiumBlocks().size() == 1;
    BindMenuControls(
        Menus, frame,
        { { "ButtonIntroEdit", "DialogEditCutScenes_OnIntroEdit" },
          { "ButtonIntroRemove", "DialogEditCutScenes_OnIntroRemove", { .IsDisabled = !map->ClipIntro } },
          { "ButtonPodiumEdit", "DialogEditCutScenes_OnPodiumEdit", { .IsDisabled = !hasPodium } },
          { "ButtonPodiumRemove", "DialogEditCutScenes_OnPodiumRemove", { .IsDisabled = !map->ClipPodium } },
          { "ButtonInGameEdit", "DialogEditCutScenes_OnInGameEdit" },
          { "ButtonInGameRemove", "DialogEditCutScenes_OnInGameRemove", { .IsDisabled = !map->ClipGroupInGame } },
          { "ButtonEndRaceEdit", "DialogEditCutScenes_OnEndRaceEdit" },
          { "ButtonEndRaceRemove", "DialogEditCutScenes_OnEndRaceRemove", { .IsDisabled = !map->ClipGroupEndRace } },
          { "ButtonGamePlayEdit", "DialogEditCutScenes_OnGamePlayEdit", { .IsHidden = true } },
          { "ButtonGamePlayRemove", "DialogEditCutScenes_OnGamePlayRemove", { .IsHidden = true } } });
    SetControlVisible(FindControlByName(frame, "LabelGamePlay"), false);
}

// Returns true if editing may go on. After false, the callers return without an answer, so the
// dialog keeps waiting.
bool CCutScenesDialog::CheckNeededGhost(bool isThere)
{
    if (isThere || !m_Ghosts.AreNeededToEdit) return true;
    if (Menus.BasicDialogs) Menus.BasicDialogs->DoMessage(u"You have to record a ZizuzUzeveda ghost first.", u"OK");
    return false;
}

template <EMapClip Clip> void CCutScenesDialog::AnswerEditClip()
{
    if (!GetEditedMap() || !CheckNeededGhost(m_Ghosts.HasGhostForClips)) return;
    // The choice must be stored before the answer is given, because the answer alone does not tell
    // which clip is meant.
    m_Clip = Clip, m_ClipGroup = EMapClipGroup::None;
    Menus.AnswerAndClose(kEdit);
}
template <EMapClipGroup Group> void CCutScenesDialog::AnswerEditClipGroup()
{
    if (!GetEditedMap() || !CheckNeededGhost(m_Ghosts.HasGhostForGroups)) return;
    m_Clip = EMapClip::None, m_ClipGroup = Group;
    Menus.AnswerAndClose(kEdit);
}

template <EMapClip Clip> void CCutScenesDialog::AnswerRemoveClip()
{
    // Nothing is removed yet. The map is checked in DialogEditCutScenes_RemoveClip.
    m_Clip = Clip, m_ClipGroup = EMapClipGroup::None;
    Menus.Answer(kRemoveClip);
}
template <EMapClipGroup Group> void CCutScenesDialog::AnswerRemoveClipGroup()
{
    m_Clip = EMapClip::None, m_ClipGroup = Group;
    Menus.Answer(kRemoveClipGroup);
}

void CCutScenesDialog::DialogEditCutScenes_RemoveClip()
{
    // m_Clip is None if the last choice was a group. Then the map stays as it is.
    if (!GetEditedMap() || m_Clip == EMapClip::None) return;
    GetSlot(*GetEditedMap(), m_Clip) = {};
    Refresh();
}
void CCutScenesDialog::DialogEditCutScenes_RemoveClipGroup()
{
    if (!GetEditedMap() || m_ClipGroup == EMapClipGroup::None) return;
    GetSlot(*GetEditedMap(), m_ClipGroup) = {};
    Refresh();
}

void RestrictBlockKindsAndImports(CGameCtnZizuzUzevedaContext& context)
{
    // Kinds are compared by their exact class id, so the entry for CGameCtnMediaBlockFx does not
    // cover CGameCtnMediaBlockFxBloom. A kind that is not listed here stays allowed.
    static constexpr u32 kRefused[] = {
        ClassIdOf<CGameCtnMediaBlockText>,        ClassIdOf<CGameCtnMediaBlockImage>,
        ClassIdOf<CGameCtnMediaBlockSound>,       ClassIdOf<CGameCtnMediaBlockFx>,
        ClassIdOf<CGameCtnMediaBlockFxColors>,    ClassIdOf<CGameCtnMediaBlockFxBloom>,
        ClassIdOf<CGameCtnMediaBlockFxBlurDepth>, ClassIdOf<CGameCtnMediaBlockFxBlurMotion>,
        ClassIdOf<CGameCtnMediaBlockMusicEffect>, ClassIdOf<CGameCtnMediaBlock3dStereo>,
    };
    std::erase_if(context.BlockKinds, [](u32 kind) { return std::ranges::count(kRefused, kind) != 0; });
    context.CanImport = false;
}
