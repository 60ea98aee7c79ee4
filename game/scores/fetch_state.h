#pragma once

#include "system/packed_date_time.h"

// The kinds of scores that the master server has, the date of the newest ones, and when to fetch them again. The last
// three fields are in seconds.
struct SGameScoreRequest {
    SPackedDateTime ServerDataDate; // date of the server's newest data
    u32 Kinds = 0;                  // 1 medals, 2 skills, 4 ladder
    u32 AllowedDateLag = 0, RefreshAge = 0, RetryDelay = 0;
};

u64 GetFileTimeNow();
bool IsRetryDue(u64 failureTime, u32 delay); // true `delay` seconds after the failure, or if the clock was set back

// Which scores were fetched, and when.
struct SGameFetchState {
    bool NeedsUpdate(const SGameScoreRequest& request);
    void NoteSuccess(const SGameScoreRequest& request);
    void NoteFailure();
    void Archive(CClassicArchive& archive);

    SPackedDateTime ServerDataDate;
    u32 Kinds = 0;
    SPackedDateTime FetchDate; // UTC
    u64 FailureTime = 0;       // when the last request failed, or 0; not stored
};
