#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "hms/lightmap/quality.h"

#include <optional>

class CGameCtnApp;

// Makes the map the current one and puts it on stage, with its light. One that still stands leaves first. Destroyed at
// one of its waits, it takes back all that it has done; later CGameCtnApp::UnloadChallenge does so.
CMwRoutine StartChallengeMinimal(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map, bool showsLoadScreen,
                                 std::optional<EHmsLightMapQuality> quality = {}); // none: as the player has chosen

// Its steps, for whoever does something between them.

// Gives the map its grid and models, and the variables that scripts keep for it with the player.
void InitChallengeForGame(CGameCtnApp& app, CGameCtnChallenge& map);
// Ends that. The map is then what its file would hold, and may be started again.
void ReleaseChallengeData(CGameCtnApp& app, CGameCtnChallenge& map);
