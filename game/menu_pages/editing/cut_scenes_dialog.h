#pragma once

#include "game/clips/tracker_context.h"
#include "game/menus/menus_part.h"

// If AreNeededToEdit is set, the player must record a ghost before editing cut scenes. HasGhostForClips and
// HasGhostForGroups tell whether there is one for single clips, and for groups of clips.
struct SCutSceneGhosts {
    bool AreNeededToEdit = false;
    bool HasGhostForClips = false, HasGhostForGroups = false;
};

// The dialog for the cut scenes of the edited map. The code that opens the dialog carries out the answer. This code
// also asks the player before it removes something, because DialogEditCutScenes_RemoveClip and
// DialogEditCutScenes_RemoveClipGroup do not ask.
class CCutScenesDialog : public CGameMenusPart {
    MW_PART(CCutScenesDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    enum EAnswer : u32 { kEdit = 1, kClose, kRemoveClip = 22, kRemoveClipGroup = 24, kRecordGhost = 25 };
    CGameCtnMenus::CAnswer DialogEditCutScenes(const SCutSceneGhosts& ghosts = {});

    // The clip or the group of clips that the answer is about. GetClip returns None if the answer is about a group.
    // GetClipGroup returns None if the answer is about a clip.
    EMapClip GetClip() const { return m_Clip; }
    EMapClipGroup GetClipGroup() const { return m_ClipGroup; }
    void DialogEditCutScenes_RemoveClip();
    void DialogEditCutScenes_RemoveClipGroup();

private:
    void Refresh();
    bool CheckNeededGhost(bool isThere);
    template <EMapClip Clip> void AnswerEditClip();
    template <EMapClip Clip> void AnswerRemoveClip();
    template <EMapClipGroup Group> void AnswerEditClipGroup();
    template <EMapClipGroup Group> void AnswerRemoveClipGroup();

    EMapClip m_Clip = EMapClip::None;
    EMapClipGroup m_ClipGroup = EMapClipGroup::None;
    SCutSceneGhosts m_Ghosts;
};

// Forbids all imports and some kinds of blocks, for games of the kind `kLocalTestEditor`.
void RestrictBlockKindsAndImports(CGameCtnZizuzUzevedaContext& context);
