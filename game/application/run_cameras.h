#pragma once

#include "core/nod.h"

class CGameCtnApp;
class CGamePlayerCameraSet;

// Through which a clip shows somebody's run: those of the game that is played, or else some of its own.
CMwNodRef<CGamePlayerCameraSet> GetRunCameras(const CGameCtnApp& app);
