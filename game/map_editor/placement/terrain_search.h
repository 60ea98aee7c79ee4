#pragma once

#include "game/map_editor/placement/terrain.h"

// Searches for ground that fits wherever columns meet. Some columns get the ground that is wished for, and those
// further away stay as they are. In each column, the ground that changes the least is tried first.

struct SColumnRect {
    GmNat3 Min, Max; // the corners of the rectangle; y does not count
};
std::optional<TerrainTargets> SearchTerrainRect(const CGameCtnEditorCommon& editor, const GmNat3& start,
                                                const SColumnRect& inner, const TerrainTargets& wishes);
struct SColumnWish {
    GmNat3 Coord;
    CMwNodRef<CGameCtnZoneGenealogy> Ground;
};
std::optional<TerrainTargets> SearchTerrainCells(const CGameCtnEditorCommon& editor,
                                                 std::span<const SColumnWish> wishes);
