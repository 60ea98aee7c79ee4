#pragma once

#include "core/nod.h"

class CGameCtnApp;
class CGamePlayerCameraSet;

// Returns the cameras through which a clip shows a run: those of the current game, or new ones if it has none.
CMwNodRef<CGamePlayerCameraSet> GetPlayerCamerasForClips(const CGameCtnApp& app);
