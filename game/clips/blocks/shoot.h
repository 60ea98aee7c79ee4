#pragma once

#include "game/clips/block.h"

// A part of the clip that its video shows.
class CGameCtnMediaBlockShoot : public CGameCtnMediaBlockRange<> {
    MW_CLASS(CGameCtnMediaBlockShoot, CGameCtnMediaBlock)
};
