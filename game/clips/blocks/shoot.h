#pragma once

#include "game/clips/block.h"

// Marks a part of the clip that can become a video of its own.
class CGameCtnMediaBlockShoot : public CGameCtnMediaBlockRange<> {
    MW_CLASS(CGameCtnMediaBlockShoot, CGameCtnMediaBlock)
};
