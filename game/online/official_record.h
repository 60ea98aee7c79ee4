#pragma once

#include "core/nod.h"
#include "core/text/text.h"

#include <array>

class CGameCtnChallenge;
class CGameCtnChallengeInfo;
class CGameMasterServerRequest;
class CGamePlayerInfo;

// A run that begins with a request to the master server, so that its result can count online. For a custom run, other
// servers take the place of the master server. The document that started the map names them.
class CGameOfficialRecord : public CMwNod {
    MW_CLASS(CGameOfficialRecord, CMwNod)

    enum class EState : u32 { None, Starting, Running, Broken };

    void Reset(); // forgets the run

    EState State = EState::None;
    bool IsAllowed = false, IsRunning = false, IsBroken = false, IsCustom = false, MustUploadReplay = false;
    CMwNodRef<CGamePlayerInfo> User;
    CMwNodRef<CGameCtnChallengeInfo> ChallengeInfo;
    CMwNodRef<CGameCtnChallenge> Challenge;
    s32 RecordTime = -1, Record = -1, OldRecord = -1;
    u32 ValidationSeed = 0, UploadReplayKey = 0;
    CFastString CustomRecordData;
    u32 StartRequestTime = 0, StartResponseTime = 0, StopRequestTime = 0, StopResponseTime = 0, UploadRequestTime = 0,
        UploadResponseTime = 0; // in ms of EMwClock::Computer; only StartRequestTime and StartResponseTime are set
    CFastStringInt StartRequestErrorMessage, StopOrUploadRequestErrorMessage, ResultMessage;
    CMwNodRef<CGameMasterServerRequest> UnusedRequest;
};

u32 GetTimeAfter(u32 seconds); // returns the time of EMwClock::Computer `seconds` from now, in ms

// When the player may start an official run, and where it counts.
struct CGameOfficialRecorder {
    bool CustomEnabled = false;
    CFastStringInt CustomServerName;
    CFastString CustomAdSuffix;
    // the time of EMwClock::Computer in ms before which no official run starts, except a custom one
    u32 EarliestStart = 0;

    // The money for the bronze, silver, gold and author's medal. The master server tells the amounts when the run
    // starts.
    std::array<u32, 4> MedalMoney = {};
    s32 MoneyIfStartFails = 0; // added to the player's money if the run fails to start

    struct SRankings { // a ranking of a map on the custom server
        CFastStringInt Title = {};
        std::vector<CMwNodRef<CGameHighScore>> Scores = {};
    } Rankings = {};
};
