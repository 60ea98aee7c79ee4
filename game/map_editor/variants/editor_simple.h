#pragma once

#include "game/map_editor/variants/editor_puzzle.h"

// For beginners: as many blocks as they like, seen from close by.
class CGameCtnEditorSimple : public CGameCtnEditorPuzzle {
    MW_CLASS(CGameCtnEditorSimple, CGameCtnEditorPuzzle)

    CGameCtnEditorSimple() : CGameCtnEditorPuzzle(EMapEditor::Simple) {}
    SGameCtnEditorSetup GetDefaultSetup() const override;
};
