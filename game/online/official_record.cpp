/*
 * Shows the fields of an official run to the class system by name and returns a used run to its
 * empty state. It also turns a wait in seconds into a moment on the computer's clock, which a
 * caller can keep and compare with that clock later.
 */
#include "game/online/official_record.h"

#include "core/commands/clock.h"
#include "game/online/master_server_request.h"

#include <algorithm>

MW_CLASS_TABLE(CGameOfficialRecord) = {
    .ClassId = 0x0311F000,
    .Members = {
        FIELD(State, .Values = {"None", "Starting", "Running", "Broken"}),
        FIELD(IsAllowed),
        FIELD(IsRunning),
        FIELD(IsBroken),
        FIELD(IsCustom),
        FIELD(MustUploadReplay),
        NODE(User, CGamePlayerInfo),
        NODE(ChallengeInfo, CGameCtnChallengeInfo),
        NODE(Challenge, CGameCtnChallenge),
        FIELD(RecordTime),
        FIELD(Record),
        FIELD(OldRecord),
        FIELD(ValidationSeed),
        FIELD(UploadReplayKey),
        FIELD(CustomRecordData),
        FIELD(StartRequestTime),
        FIELD(StartResponseTime),
        FIELD(StopRequestTime),
        FIELD(StopResponseTime),
        FIELD(UploadRequestTime),
        FIELD(UploadResponseTime),
        FIELD(StartRequestErrorMessage),
        FIELD(StopOrUploadRequestErrorMessage),
        FIELD(ResultMessage),
    },
};

// Each field goes back to the initial value that the header gives it, -1 for the three records. A
// field added there needs a line here too, or the next run starts with what the last one left.
void CGameOfficialRecord::Reset()
{
    State = EState::None;
    IsAllowed = IsRunning = IsBroken = IsCustom = MustUploadReplay = false;
    User = {};
    ChallengeInfo = {};
    Challenge = {};
    RecordTime = Record = OldRecord = -1;
    ValidationSeed = UploadReplayKey = 0;
    StartRequestTime = StartResponseTime = StopRequestTime = StopResponseTime = 0;
    UploadRequestTime = UploadResponseTime = 0;
    CustomRecordData.clear();
    for (CFastStringInt* text : { &StartRequestErrorMessage, &StopOrUploadRequestErrorMessage, &ResultMessage })
        text->clear();
    UnusedRequest = {};
}

u32 GetTimeAfter(u32 seconds)
{
    // The sum is made in 64 bits, because `seconds` * 1000 no longer fits in 32 bits from 4294968
    // seconds on. At a clock time of 5000, a wait of 60 seconds gives 65000; a very long wait
    // stops at kNeverMs.
    return u32(std::min<u64>(MwGetTime(EMwClock::Computer) + u64(seconds) * 1000, kNeverMs));
}
