#pragma once

#include "game/application/maps/light_maps.h"
#include "game/application/maps/load_screen.h"

// Makes the map the current one and puts it on stage, with its light. One that still stands leaves first. Destroyed at
// one of its waits, it takes back all that it has done; later CGameCtnApp::UnloadChallenge does so. There is no current
// map afterwards when this one has no scene here.
CMwRoutine StartChallengeMinimal(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map, bool showsLoadScreen,
                                 SLightMapRequest lightMap = {});

// The current map, with its terrain and clips as they follow from its blocks: they change with them from now on. Else
// its file has them ready.
void SetChallengeToEdit(CGameCtnApp& app, CGameCtnChallenge& map);

// The same for an editor or a playground, which is next.
CMwRoutine StartChallengeToPlay(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map, bool isEdited,
                                CGameCtnLoadProgress::ETips tips = CGameCtnLoadProgress::ETips::Solo); // for players

// Its first step, for whoever does something between them: the map becomes the current one behind the load screen.
// Whoever shows that ends it, by Finish of the application's LoadProgress.
void StartChallenge(CGameCtnApp& app, CGameCtnChallenge& map, bool isEdited, CGameCtnLoadProgress::ETips tips,
                    CMwNod* background = nullptr);

void PlayChallengeMusic(CGameCtnApp& app, u32 slot, bool force); // its own, or the slot's: see CGameMenuSounds
