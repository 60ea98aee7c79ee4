#pragma once

#include "game/map_editor/placement/terrain.h"

// Finds ground that agrees with itself wherever columns meet, gives some of them what is wished for, and leaves what is
// further away as it is. Of all such grounds it tries those first that change the least.
struct SColumnRect {
    GmNat3 Min, Max; // heights do not count
};
std::optional<TerrainTargets> SearchTerrainRect(const CGameCtnEditorCommon& editor, const GmNat3& start,
                                                const SColumnRect& inner, const TerrainTargets& wishes);
struct SColumnWish {
    GmNat3 Coord;
    CMwNodRef<CGameCtnZoneGenealogy> Ground;
};
std::optional<TerrainTargets> SearchTerrainCells(const CGameCtnEditorCommon& editor,
                                                 std::span<const SColumnWish> wishes);
