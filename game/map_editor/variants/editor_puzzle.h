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
    SBlockPlacementCheck CanPlaceBlock(CGameCtnBlockInfo& model, const GmNat3& cell, u32 dir,
                                       bool noDestruction) override;
    CGameCtnBlock* PlaceBlockAt(CGameCtnBlockInfo& model, CGameCtnBlockSkin* skin, const CGameCtnBlock::SPlace& place,
                                bool fixesNeighbours, bool withPillars) override;
    bool RemoveBlock(CGameCtnBlock& block, bool restoresOthers) override;
    bool SweepBlocks(bool saves) override;
    bool IsOutOfStock(const CGameCtnBlockInfo& model, const GmNat3& from, const GmNat3& to) const override;
    void OnBlockPlacedOrRemoved(const CGameCtnBlock& block, bool isPlaced) override;
};
