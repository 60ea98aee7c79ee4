#pragma once

#include "game/clips/tracker_context.h"
#include "game/menus/menus_part.h"

// That cut scenes follow.
struct SCutSceneGhosts {
    bool AreNeeded = false;
    bool ForClips = false, ForGroups = false; // there are some
};

// The cut scenes of the edited map. Whoever opens the dialog asks before one is removed, and opens the editor of cut
// scenes for the one that is chosen.
class CCutScenesDialog : public CGameMenusPart {
    MW_PART(CCutScenesDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    enum EAnswer : u32 { kEdit = 1, kClose, kRemoveClip = 22, kRemoveClipGroup = 24, kRecordGhost = 25 };
    CGameCtnMenus::CAnswer DialogEditCutScenes(const SCutSceneGhosts& ghosts = {});

    // Which one the answer is about; the other one is None.
    EMapClip GetClip() const { return m_Clip; }
    EMapClipGroup GetClipGroup() const { return m_ClipGroup; }
    void DialogEditCutScenes_RemoveClip();
    void DialogEditCutScenes_RemoveClipGroup();

private:
    void Refresh();
    bool HasGhost(bool isThere);
    template <EMapClip Clip> void EditClip();
    template <EMapClip Clip> void RemoveClip();
    template <EMapClipGroup Group> void EditClipGroup();
    template <EMapClipGroup Group> void RemoveClipGroup();

    EMapClip m_Clip = EMapClip::None;
    EMapClipGroup m_ClipGroup = EMapClipGroup::None;
    SCutSceneGhosts m_Ghosts;
};

// Of maps that are made the simple way.
void RestrictBlockKinds(CGameCtnZizuzUzevedaContext& context);
