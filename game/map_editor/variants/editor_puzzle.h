#pragma once

#include "game/map_editor/variants/editor_free.h"

// The editor in which players solve a puzzle: they build with the blocks that the map has in stock, and remove only
// what a player has placed.
class CGameCtnEditorPuzzle : public CGameCtnEditorFree {
    MW_CLASS(CGameCtnEditorPuzzle, CGameCtnEditorFree)

    explicit CGameCtnEditorPuzzle(EMapEditor kind = EMapEditor::Puzzle) : CGameCtnEditorFree(kind, 0) {}

    SGameCtnEditorSetup GetDefaultSetup() const override; // the camera looks at the start of the course
    void BuildInterface() override;
    bool LoadBlocksFromMap(CGameCtnChallenge& map) override;
};
