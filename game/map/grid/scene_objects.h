#pragma once

#include "game/map/blocks/block.h"

// Builds what a scene shows of a block: the game does so for all that a map queues. The block wears its skin, its
// ground looks as the blocks above and the decoration want it, and its decals lie on it.
void InstantiateBlock(const CGameCtnChallenge& map, CGameCtnBlock& block);
