#pragma once

#include "game/map/blocks/anchored_object.h"

class CPlugTree;

constexpr s32 kAnyAnchor = -1;

// The tree of an anchor: the first one with that name and number. An unassigned name stands for all.
CPlugTree* FindAnchorNode(CPlugTree& tree, CMwId name, s32 index);

// The anchor that the model of a block has, or the middle of the block's cell.
CMwNodRef<CGameCtnAnchorPoint> CreateAnchorPoint(CGameCtnBlock& block, CMwId anchorId, float squareSize);
// An anchor on what a scene shows of a block; null for none.
CMwNodRef<CGameCtnAnchorPoint> CreateAnchorPointFromVisual(CGameCtnBlock& block, CMwId name, s32 index = kAnyAnchor);
// One of each block that has such an anchor.
std::vector<CMwNodRef<CGameCtnAnchorPoint>> CollectAnchorPoints(const CGameCtnChallenge& map, CMwId name,
                                                                s32 index = kAnyAnchor);
