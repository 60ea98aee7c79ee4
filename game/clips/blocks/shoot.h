#pragma once

#include "game/clips/block.h"

// Marks a part of the clip that a video of it shows.
class CGameCtnMediaBlockShoot : public CGameCtnMediaBlockRange<> {
    MW_CLASS(CGameCtnMediaBlockShoot, CGameCtnMediaBlock)
};
