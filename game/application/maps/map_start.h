#pragma once

#include "game/application/maps/light_maps.h"
#include "game/application/maps/load_screen.h"

// Makes `map` the current map and creates its scene, with its light. The former map is unloaded first, and does not
// come back. If the routine is destroyed while it waits, or if the scene cannot be created, there is no current map
// afterwards.
CMwRoutine StartChallengeMinimal(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map, bool showsLoadScreen,
                                 SLightMapRequest lightMap = {});

// Makes `map` the current map for an editor. Clips, pylons and some other blocks are placed by the program, and not by
// the user. For an editor, these blocks are computed anew, and adapt to each change of the map. For players, they are
// taken from the map's file if it holds them.
void SetCurrentChallengeForEditor(CGameCtnApp& app, CGameCtnChallenge& map);

// Does the same as StartChallengeMinimal for an editor or a playground, which begins next. `tips` are only for players.
CMwRoutine StartChallengeToPlay(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map, bool isForEditor,
                                CGameCtnLoadProgress::ETips tips = CGameCtnLoadProgress::ETips::Solo);

// Shows the load screen, and makes the map the current one behind it. The caller has to end the screen, by Finish of
// the application's LoadProgress.
void StartChallenge(CGameCtnApp& app, CGameCtnChallenge& map, bool isForEditor, CGameCtnLoadProgress::ETips tips,
                    CMwNod* background = nullptr);

// Plays the map's own music, or else that of `fallbackSlot`: see CGameMenuSounds.
void PlayChallengeMusic(CGameCtnApp& app, u32 fallbackSlot, bool force);
