#pragma once

#include "game/application/ctn_app.h"

// Official records: runs on the current map whose results count online, on the master server or on another server that
// a document from the web has named.
void UpdateOfficialRecordsPeriod(CGameCtnApp& app); // sets when the player may start the next official run
// Only tests call StartOfficialRecordAttempt and OnOfficialRecordEnded so far: the game cannot yet break off the
// current run to start an official one, nor upload the replay of an official run.
CMwRoutine StartOfficialRecordAttempt(CGameCtnApp& app, bool isOnCustomServer);
CMwRoutine OnOfficialRecordEnded(CGameCtnApp& app, CMwNodRef<CGameCtnChallengeInfo> map, bool isOnCustomServer);

// The result of a game for the player: the time of the run, and the medal that the player now has on the map. The
// record and the medal from before the game stand beside them.
struct SPlaygroundResult {
    CMwNodRef<CGameCtnChallengeInfo> Map; // null if the map came with a replay, and is not in the lists of maps
    u32 FormerRecord, RunResult;
    EMedal FormerMedal, Medal;
    bool ShowsSkillPoints = false; // the summary shows skill points instead of a medal; so far, no code sets this
    bool ShowsCustomServerRankings = false, IsNetworkGame = false;
};
CMwRoutine ShowPlaygroundResult(CGameCtnApp& app, SPlaygroundResult result);

// Moves the player to another zone. Returns false, after a message, if that fails.
CMwRoutineOf<bool> LaunchMoveFromLeagueRequest(CGameCtnApp& app, CMwNodRef<CGameLeague> zone);
