#pragma once

#include "game/application/drova_sphere.h"

// The player's places for titles, as his profile keeps them. Four are the platform's own, and one is always free.
void CreateStations(CGameDrovaSphere& app);
// On the master server, too, if the player is online: its answer counts, and may name another pack of the title. False:
// it stays as it was.
CMwRoutineOf<bool> ChangeTitleOfStation(CGameDrovaSphere& app, CMwNodRef<CGameStation> station,
                                        CGameDrovaSphere::FTitle title); // null: none
CMwRoutine OfferUpload(CGameDrovaSphere& app, CMwNodRef<CGameStation> station, CGameDrovaSphere::FTitle title);
CMwNodRef<CGameStation> FindStation(const CGameDrovaSphere& app, CMwId title); // null: it is in none
