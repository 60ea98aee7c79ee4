#pragma once

#include "game/map/blocks/block.h"

// Builds what a scene shows of a block: its model with the skin that it wears, and the decals on it. How the block's
// ground looks depends on the ground below the block, on the blocks above it and on the decoration. CMapStage calls
// this function for the blocks that a map queues. Once the map shows too many parts, CMapStage leaves out the blocks
// that players have made.
void InstantiateBlock(const CGameCtnChallenge& map, CGameCtnBlock& block);
