#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "core/text/text.h"

class CGameCtnApp;

// Replays and ghosts between their files and the game.

// All that were driven on one map, as one. Null after a message.
CMwRoutineOf<CMwNodRef<CGameCtnReplayRecord>> LoadMergedReplay(CGameCtnApp& app,
                                                               std::vector<CMwNodRef<CGameCtnReplayRecordInfo>> infos);
CFastStringInt CheckMergedReplay(const CGameCtnApp& app, const CGameCtnReplayRecord& replay); // empty: it can be played

// Who makes it, and in which title: only there it can be opened by its file.
void SetReplayOrigin(const CGameCtnApp& app, CGameCtnReplayRecord& replay);

// The player chooses its name. Null when nothing was saved.
CMwRoutineOf<CMwNodRef<CSystemFid>> SaveReplay(CGameCtnApp& app, CMwNodRef<CGameCtnReplayRecord> replay,
                                               CFastStringInt message, bool proposesNewName = false);

// The run that the editor of cut scenes shows on a map (see game/application/maps/default_ghosts.h), and those that
// others have made for it. Null for none.
CMwNodRef<CGameCtnGhost> LoadDefaultGhost(CGameCtnChallenge* map, bool isInternal);
CMwNodRef<CGameCtnReplayRecord> LoadCreatedGhostsReplay(const CGameCtnChallenge& map);
