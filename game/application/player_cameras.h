#pragma once

#include "core/nod.h"

class CGameCtnApp;
class CGamePlayerCameraSet;
struct GmVec3;

// Adds the cameras from which a player can choose: from behind, through the player's eyes, from afar, and free. A
// camera of the map's vehicle takes the place of the one with the same name, unless this is the free one. `eyes` is the
// place of the player's eyes in the vehicle. If it is not the usual seat, the vehicle's camera for the seat is not used.
void AddPlayerCameras(const CGameCtnApp& app, const GmVec3& eyes, CGamePlayerCameraSet* cameras);

// Returns the cameras through which a clip shows a run: the cameras of the current game, or new ones if there are none.
CMwNodRef<CGamePlayerCameraSet> GetPlayerCamerasForClips(const CGameCtnApp& app);
