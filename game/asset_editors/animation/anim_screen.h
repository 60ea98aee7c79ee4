#pragma once

#include "control/lookup.h"
#include "game/asset_editors/animation/editor_anim_clip.h"
#include "game/menus/list_rows.h"

class CGameEditorAnim;

// Shows a row for each name; `items` hold the texts. If the number of names has changed, the rows are made anew, and
// `selectedInNewRows` is selected.
void FillNames(CControlListCard* list, CControlListItems& items, const std::vector<CFastString>& names,
               u32 selectedInNewRows, const CRowCall& select);

// The buttons and lists of CGameEditorAnim and its clip editor, loaded from a file. Controls that are missing in the
// file are left out.
class CAnimScreen {
public:
    explicit CAnimScreen(CGameEditorAnim& editor);
    CAnimScreen(const CAnimScreen&) = delete;
    ~CAnimScreen();

    void SetShown(bool isShown) const;
    void UpdateButtons() const;
    void ShowClipControls(bool hasClip) const;
    CControlContainer* GetRoot() const { return m_Root.Get(); }

    CGameEditorAnimClip::SScreen ForClips;

    CMwNodLink<CControlListCard> Clips, Spots, Poses; // `Clips` can also show the phases of a spot in place of clips

private:
    const CGameEditorAnim& m_Editor;
    const CMwNodLink<CSceneCamera> m_Camera;
    CMwNodRef<CScene2d> m_Scene;
    CMwNodRef<CControlContainer> m_Root;
    std::vector<CMwNodLink<CControlBase>> m_Buttons; // the button of each command, in the order of the commands
};
