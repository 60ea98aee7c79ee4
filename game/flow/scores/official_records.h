#pragma once

#include "game/application/ctn_app.h"

// Runs on the current map whose results count online, or on a server of the player's choice.
void UpdateOfficialRecordsPeriod(CGameCtnApp& app); // when he may start the next one
// Nobody starts one yet: a run cannot be stopped for it, nor its replay uploaded.
CMwRoutine StartOfficialRecordAttempt(CGameCtnApp& app, bool isCustom);
CMwRoutine OnOfficialRecordEnded(CGameCtnApp& app, CMwNodRef<CGameCtnChallengeInfo> map, bool isCustom);

// What he has reached, and what it earned him.
struct SPlaygroundResult {
    CMwNodRef<CGameCtnChallengeInfo> Map; // null: he does not have it
    u32 FormerRecord, Record;
    EMedal FormerMedal, Medal;
    bool HasReplay = false; // that he may watch
    bool HasCustomRankings = false, IsNetworkGame = false;
};
CMwRoutine ShowPlaygroundResult(CGameCtnApp& app, SPlaygroundResult result);

// The player moves to another zone. False: he was told why not.
CMwRoutineOf<bool> LaunchMoveFromLeagueRequest(CGameCtnApp& app, CMwNodRef<CGameLeague> zone);
