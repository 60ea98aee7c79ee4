/*
 * Decides whether scores have to be fetched again. Dates are converted to file times, so that ages
 * and delays become plain integer arithmetic. NoteSuccess and NoteFailure record the outcome by
 * which the next NeedsUpdate judges.
 */
#include "game/scores/fetch_state.h"

#include "core/archive_fields.h"

static constexpr u64 kSecond = 10'000'000; // number of file time units in a second

static u64 ToFileTime(const SPackedDateTime& date)
{
    u64 time = 0;
    PackedTimeToFileTime(date, &time);
    return time;
}

u64 GetFileTimeNow()
{
    SPackedDateTime now;
    SetPackedTimeUtcNow(now);
    return ToFileTime(now);
}

bool IsRetryDue(u64 failureTime, u32 delay)
{
    const u64 now = GetFileTimeNow();
    // The first test also protects the unsigned subtraction, which would wrap if the clock was set
    // back.
    return now < failureTime || now - failureTime >= delay * kSecond;
}

void SGameFetchState::Archive(CClassicArchive& archive) { DoFields(archive, ServerDataDate, Kinds, FetchDate); }

bool SGameFetchState::NeedsUpdate(const SGameScoreRequest& request)
{
    if (!IsRetryDue(FailureTime, request.RetryDelay)) return false;
    FailureTime = 0;
    if (IsPackedTimeZero(request.ServerDataDate) || request.Kinds == 0) return false;
    // The last test finds kinds not fetched yet: with 1 stored and 3 requested, 2 remains and
    // forces an update.
    if (IsPackedTimeZero(ServerDataDate) || Kinds == 0 || (request.Kinds & ~Kinds) != 0) return true;
    if (ToFileTime(ServerDataDate) + request.AllowedDateLag * kSecond < ToFileTime(request.ServerDataDate)) return true;
    const u64 now = GetFileTimeNow(), fetched = ToFileTime(FetchDate);
    return now < fetched || now - fetched > request.RefreshAge * kSecond;
}

void SGameFetchState::NoteSuccess(const SGameScoreRequest& request)
{
    ServerDataDate = request.ServerDataDate;
    Kinds = request.Kinds;
    SetPackedTimeUtcNow(FetchDate);
    FailureTime = 0;
}

void SGameFetchState::NoteFailure() { FailureTime = GetFileTimeNow(); }
