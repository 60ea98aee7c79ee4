#pragma once

#include "control/lookup.h"
#include "game/asset_editors/animation/editor_anim_clip.h"
#include "game/menus/list_rows.h"

class CGameEditorAnim;

// There is a row for each name; the items say how they are called. New rows are shown with the selected one.
void FillNames(CControlListCard* list, CControlListItems& items, const std::vector<CFastString>& names, u32 selected,
               const CRowCall& select);

// The buttons and lists of the editor of animations, and what its clip editor needs of them. They come from a file;
// what that lacks is left out.
class CAnimScreen {
public:
    explicit CAnimScreen(CGameEditorAnim& editor);
    CAnimScreen(const CAnimScreen&) = delete;
    ~CAnimScreen();

    void SetShown(bool isShown) const;
    void UpdateButtons() const;
    void ShowClipFrames(bool hasClip) const;
    CControlContainer* GetRoot() const { return m_Root.Get(); }

    CGameEditorAnimClip::SScreen ForClips;

    CMwNodLink<CControlListCard> Clips, Spots, Poses; // the first shows the phases of a spot, once there is one

private:
    const CGameEditorAnim& m_Editor;
    const CMwNodLink<CSceneCamera> m_Camera;
    CMwNodRef<CScene2d> m_Scene;
    CMwNodRef<CControlContainer> m_Root;
    std::vector<CMwNodLink<CControlBase>> m_Buttons; // by their commands
};
