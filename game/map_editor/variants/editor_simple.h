#pragma once

#include "game/map_editor/variants/editor_puzzle.h"

// The editor for beginners: they have as many blocks as they like, and begin with a closer view.
class CGameCtnEditorSimple : public CGameCtnEditorPuzzle {
    MW_CLASS(CGameCtnEditorSimple, CGameCtnEditorPuzzle)

    CGameCtnEditorSimple() : CGameCtnEditorPuzzle(EMapEditor::Simple) {}
    SGameCtnEditorSetup GetDefaultSetup() const override;
};
