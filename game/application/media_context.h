#pragma once

#include "core/nod.h"

class CGameCtnApp;
class CGameCtnMediaContext;

// What the application gives to clips that play in its scene, or in another one.
CMwNodRef<CGameCtnMediaContext> CreateMediaContext(CGameCtnApp& app, CGameScene* scene = nullptr,
                                                   CGameCamera* camera = nullptr);
