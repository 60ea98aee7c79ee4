#pragma once

#include "game/application/maps/light_maps.h"
#include "game/application/maps/load_screen.h"

// Makes the map the current one and puts it on stage, with its light. One that still stands leaves first. Destroyed at
// one of its waits, it takes back all that it has done; later CGameCtnApp::UnloadChallenge does so. There is no current
// map afterwards when this one has no scene here.
CMwRoutine StartChallengeMinimal(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map, bool showsLoadScreen,
                                 SLightMapRequest lightMap = {});

// Its steps, for whoever does something between them.

// Behind the load screen: whoever shows it ends it, by Finish of the application's LoadProgress.
void StartChallenge(CGameCtnApp& app, CGameCtnChallenge& map, CGameCtnLoadProgress::ETips tips,
                    CMwNod* background = nullptr);
// Gives the map its grid and models, and the variables that scripts keep for it with the player.
void InitChallengeForGame(CGameCtnApp& app, CGameCtnChallenge& map);
// Ends that. The map is then what its file would hold, and may be started again.
void ReleaseChallengeData(CGameCtnApp& app, CGameCtnChallenge& map);
