#pragma once

#include "game/map/blocks/block.h"

#include <functional>

// Builds what a scene shows of a block: the game does so for all that a map queues. The block wears its skin, its
// ground looks as the blocks above and the decoration want it, and its decals lie on it.
void InstantiateBlock(const CGameCtnChallenge& map, CGameCtnBlock& block);

// The application's: contents of players that are not to be shown.
inline std::function<bool(const CSystemPackDesc&)> IsBlockSkinRefused = [](const auto&) { return false; };
