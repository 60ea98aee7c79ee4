#pragma once

#include "game/application/drova_sphere.h"

// Makes the player's stations: places for titles, as the profile keeps them. Four are the platform's own, and at least
// one is free.
void CreateStations(CGameDrovaSphere& app);
// Puts a title into a station. If the player is online, the master server is told, too, and may answer with another
// pack of the title, which the station then expects. Returns false if the station stays as it was.
CMwRoutineOf<bool> ChangeTitleOfStation(CGameDrovaSphere& app, CMwNodRef<CGameStation> station,
                                        CGameDrovaSphere::FTitle title); // if null, the station becomes empty
CMwRoutine AskToUploadTitle(CGameDrovaSphere& app, CMwNodRef<CGameStation> station, CGameDrovaSphere::FTitle title);
CMwNodRef<CGameStation> FindStation(const CGameDrovaSphere& app, CMwId title); // null: the title is in no station
