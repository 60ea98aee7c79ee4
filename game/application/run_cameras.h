#pragma once

#include "core/nod.h"

class CGameCtnApp;
class CGamePlayerCameraSet;

// Returns the cameras through which a clip shows a run: the cameras of the current game, or new ones if there are none.
CMwNodRef<CGamePlayerCameraSet> GetPlayerCamerasForClips(const CGameCtnApp& app);
