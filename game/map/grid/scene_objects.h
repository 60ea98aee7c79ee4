#pragma once

#include "game/map/blocks/block.h"

// Builds what a scene shows of a block: its model with the skin that it wears, and the decals on it. The blocks above
// and the decoration decide how its ground looks. The game calls this for the blocks that a map queues.
void InstantiateBlock(const CGameCtnChallenge& map, CGameCtnBlock& block);
