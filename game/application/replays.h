#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "core/text/text.h"
#include "platform/result.h"

class CGameCtnApp;

// Loading and saving of replays and ghosts.

// Merges replays of one map into one. Returns null, after a message, if that fails.
CMwRoutineOf<CMwNodRef<CGameCtnReplayRecord>> LoadMergedReplay(CGameCtnApp& app,
                                                               std::vector<CMwNodRef<CGameCtnReplayRecordInfo>> infos);
// Returns the reason why `replay` cannot be played, or an empty text if it can.
CFastStringInt CheckMergedReplay(const CGameCtnApp& app, const CGameCtnReplayRecord& replay);

// Stores in `replay` who makes it, and the current title, which the menus need to open its file.
void SetReplayAuthorAndTitle(const CGameCtnApp& app, CGameCtnReplayRecord& replay);

// Saves `replay` under a name that the player chooses. Returns null if nothing was saved.
CMwRoutineOf<CMwNodRef<CSystemFid>> SaveReplay(CGameCtnApp& app, CMwNodRef<CGameCtnReplayRecord> replay,
                                               CFastStringInt message, bool proposesNewName = false);

// LoadDefaultGhost loads the ghost that the editor of cut scenes shows on a map (see
// game/application/maps/default_ghosts.h). LoadCreatedGhostsReplay loads the replay that is named after the map in the
// user's folder "Replays\CreatedGhosts\". Both functions return null if they find nothing.
CMwNodRef<CGameCtnGhost> LoadDefaultGhost(const CGameCtnChallenge& map, bool isForEditedMap);
CMwNodRef<CGameCtnReplayRecord> LoadCreatedGhostsReplay(const CGameCtnChallenge& map);
// Adds `ghost` to the replay that LoadCreatedGhostsReplay loads.
SResult SaveCreatedGhost(const CGameCtnApp& app, CGameCtnChallenge& map, CMwNodRef<CGameCtnGhost> ghost);
