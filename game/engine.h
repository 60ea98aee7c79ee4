/*
 * Adds the game's own step at construction to the general engine.
 */
#pragma once

#include "core/engine.h"

class CGameEngine : public CMwEngine {
    MW_CLASS(CGameEngine, CMwEngine)

    CGameEngine();
};
