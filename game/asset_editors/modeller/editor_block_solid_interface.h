#pragma once

#include "core/nod_link.h"

struct SInputValue;

// The screen over the view in which a block's solid is edited. It comes from a file, and may lack any of its controls.
class CGameCtnEditorBlockSolidInterface : public CMwNod {
    MW_CLASS(CGameCtnEditorBlockSolidInterface, CMwNod)

    ~CGameCtnEditorBlockSolidInterface() override;
    void Load(CGameCtnEditorBlockSolid& editor, CScene2d* screen); // hides the screen until `SetVisible` shows it
    void SetVisible(bool isVisible) const;
    void HighlightModeButton(bool isFaceMode) const; // false: the button for vertices and edges
    bool OnInputEvent(const SInputValue& event) const;

private:
    CMwNodLink<CSceneCamera> m_EditorCamera;
    CMwNodRef<CScene2d> m_Scene;
    CMwNodRef<CControlContainer> InterfaceRoot;
};
