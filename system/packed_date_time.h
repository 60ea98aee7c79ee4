#pragma once

#include "core/archive.h"

// A calendar date and time as files and the network hold it. No function here changes SpareDate and SpareTime, so that
// files keep these bits.
struct SPackedDateTime {
    u32 Year : 16 = 0;
    u32 Month : 4 = 0;   // from 1; 0 when unset
    u32 Weekday : 3 = 0; // 0: Sunday
    u32 Day : 5 = 0;     // from 1; 0 when unset
    u32 SpareDate : 4 = 0;
    u32 Hour : 5 = 0;
    u32 Minute : 6 = 0;
    u32 Second : 6 = 0;
    u32 Millisecond : 10 = 0;
    u32 SpareTime : 5 = 0;
};
static_assert(sizeof(SPackedDateTime) == 8);

inline void ArchivePackedTime(CClassicArchive& archive, SPackedDateTime* time) { archive.DoData(time, sizeof *time); }
inline void DoField(CClassicArchive& archive, SPackedDateTime& time) { ArchivePackedTime(archive, &time); }

void ClearPackedTime(SPackedDateTime& time);
bool IsPackedTimeZero(const SPackedDateTime& time);
// Compares date and time. The result is negative if `a` is earlier.
int ComparePackedTimes(const SPackedDateTime& a, const SPackedDateTime& b);

u32 DaysInMonth(u32 year, u32 month);
// Returns the weekday of the first day of the month. Needs the weekday of `time`, which the functions that parse a text
// set to 0.
u32 PackedTimeFirstWeekday(const SPackedDateTime& time);
void PackedTimeToFirstOfMonth(SPackedDateTime& time);

void SetPackedTimeUtcNow(SPackedDateTime& time);
void SetPackedTimeLocalNow(SPackedDateTime& time);
// File times count 100 ns since 1601. These functions return false, and change nothing, if there is no such time.
bool PackedTimeToFileTime(const SPackedDateTime& time, u64* fileTime);
bool PackedTimeFromFileTime(SPackedDateTime& time, u64 fileTime);
bool PackedTimeFromFileTimeAsLocal(SPackedDateTime& time, u64 fileTime);
bool PackedTimeFromUnixSeconds(SPackedDateTime& time, u32 seconds);
bool PackedTimeAddMilliseconds(SPackedDateTime& time, s64 milliseconds);
inline bool PackedTimeAddSeconds(SPackedDateTime& time, s64 seconds)
{
    return PackedTimeAddMilliseconds(time, seconds * 1000);
}
// These two use the present difference between local time and UTC, even if summer time makes it another one at `time`.
bool PackedTimeLocalToUtc(SPackedDateTime& time);
bool PackedTimeUtcToLocal(SPackedDateTime& time);
// Counts all months as 30 days, so the difference is exact only within a month.
s64 PackedTimeDiffMs(const SPackedDateTime& from, const SPackedDateTime& to);

CFastString FormatPackedTimeDmyHm(const SPackedDateTime& time);                            // 27/12/2012 10:05
CFastString FormatPackedTimeYmdHms(const SPackedDateTime& time, bool bracketed);           // "[2012/12/27 10:05:09] "
CFastString FormatPackedTimeSeparated(const SPackedDateTime& time, const char* separator); // 2012_12_27_10_05_09
CFastString FormatPackedTimeHmsSeparated(const SPackedDateTime& time, const char* separator);
// The Parse functions return false for a text of another form, but may have changed some fields by then. Only
// ParsePackedTimeDmyHm also refuses numbers that are out of range, such as month 13.
bool ParsePackedTimeDigits(SPackedDateTime& time, std::string_view text); // reads a text such as 20121227100509
bool ParsePackedTimeDmyHm(SPackedDateTime& time, std::string_view text);
