/*
 * Converts, compares, formats and parses SPackedDateTime values. Arithmetic goes through file
 * times: PackedTimeToFileTime, an addition in ticks, then PackedTimeFromFileTime, where
 * std::chrono takes care of month lengths and leap years and the weekday is set anew. The
 * functions for seconds, Unix time and time zones build on these steps. Comparing, formatting and
 * PackedTimeDiffMs use the fields directly, so they also accept values that are no real date.
 */
#include "system/packed_date_time.h"

#include "core/text/format.h"
#include "platform/environment.h"
#include "platform/files.h"

#include <chrono>

using namespace std::chrono;

constexpr u64 kTicksPerMillisecond = 10000;
constexpr u64 kTicksPerMinute = 60000 * kTicksPerMillisecond;
constexpr u64 kTicksPerDay = 24 * 60 * kTicksPerMinute;
constexpr sys_days kFirstDay = 1601y / January / 1;

struct SField {
    // A bit field has no address, so no pointer to member can name it. Each entry brings a
    // function that assigns the field instead.
    void (*Set)(SPackedDateTime&, u32);
    u32 Min, Max;
};
constexpr SField kYear = { [](SPackedDateTime& time, u32 value) { time.Year = value; }, 0, 0xFFFFFFFF };
constexpr SField kMonth = { [](SPackedDateTime& time, u32 value) { time.Month = value; }, 1, 12 };
constexpr SField kDay = { [](SPackedDateTime& time, u32 value) { time.Day = value; }, 1, 31 };
// 24 passes here, but PackedTimeToFileTime takes hours up to 23 only, so such a time can be shown
// but not converted.
constexpr SField kHour = { [](SPackedDateTime& time, u32 value) { time.Hour = value; }, 0, 24 };
constexpr SField kMinute = { [](SPackedDateTime& time, u32 value) { time.Minute = value; }, 0, 59 };
constexpr SField kSecond = { [](SPackedDateTime& time, u32 value) { time.Second = value; }, 0, 59 };

// Takes one number for each field, in the order of `fields`. A number that is missing, unreadable
// or refused ends the loop, and the fields set before it keep their new values.
static bool TakeFields(SPackedDateTime& time, std::initializer_list<SField> fields,
                       std::span<const CFastString> numbers, bool isChecked)
{
    time.Weekday = time.Millisecond = 0;
    for (const SField& field : fields) {
        u32 value;
        if (numbers.empty() || !ParseNatural(numbers[0], &value)) return false;
        if (isChecked && (value < field.Min || value > field.Max)) return false;
        field.Set(time, value);
        numbers = numbers.subspan(1);
    }
    return true;
}

void ClearPackedTime(SPackedDateTime& time) { time = { .SpareDate = time.SpareDate, .SpareTime = time.SpareTime }; }

// ComparePackedTimes ignores the weekday and the spare bits. The weekday is therefore tested here,
// while spare bits may be set.
bool IsPackedTimeZero(const SPackedDateTime& time) { return time.Weekday == 0 && ComparePackedTimes(time, {}) == 0; }

// The first field that differs decides, from the year down. Only the sign has a meaning: a year
// later and a millisecond later both give 1.
int ComparePackedTimes(const SPackedDateTime& a, const SPackedDateTime& b)
{
    const int differences[] = {
        int(a.Year) - int(b.Year),
        int(a.Month) - int(b.Month),
        int(a.Day) - int(b.Day),
        int(a.Hour) - int(b.Hour),
        int(a.Minute) - int(b.Minute),
        int(a.Second) - int(b.Second),
        int(a.Millisecond) - int(b.Millisecond),
    };
    for (int difference : differences)
        if (difference != 0) return difference;
    return 0;
}

u32 DaysInMonth(u32 year, u32 month)
{
    if (month == 2) return std::chrono::year(int(year)).is_leap() ? 29 : 28;
    return month == 4 || month == 6 || month == 9 || month == 11 ? 30 : 31;
}

// Day % 7 is at most 6, so adding 8 keeps the sum positive. For a Wednesday the 29th: 3 - 1 + 8 =
// 10, and 10 % 7 = 3, so the month began on a Wednesday.
u32 PackedTimeFirstWeekday(const SPackedDateTime& time) { return (time.Weekday - time.Day % 7 + 8) % 7; }

void PackedTimeToFirstOfMonth(SPackedDateTime& time)
{
    // This needs the old Day, so it must come before Day becomes 1.
    time.Weekday = PackedTimeFirstWeekday(time);
    time.Day = 1;
    time.Hour = time.Minute = time.Second = time.Millisecond = 0;
}

void SetPackedTimeUtcNow(SPackedDateTime& time) { PackedTimeFromFileTime(time, CurrentFileTime()); }
void SetPackedTimeLocalNow(SPackedDateTime& time) { PackedTimeFromFileTimeAsLocal(time, CurrentFileTime()); }

bool PackedTimeToFileTime(const SPackedDateTime& time, u64* fileTime)
{
    const year_month_day date(year(int(time.Year)), month(time.Month), day(time.Day));
    if (!date.ok() || time.Year < 1601 || time.Hour > 23 || time.Minute > 59 || time.Second > 59 ||
        time.Millisecond > 999)
        return false;
    const u64 days = u64((sys_days(date) - kFirstDay).count());
    const u64 milliseconds = ((time.Hour * 60 + time.Minute) * 60 + time.Second) * 1000 + time.Millisecond;
    *fileTime = days * kTicksPerDay + milliseconds * kTicksPerMillisecond;
    return true;
}

bool PackedTimeFromFileTime(SPackedDateTime& time, u64 fileTime)
{
    // Refuses the upper half of u64, where a subtraction that went below 1601 also lands, because
    // it wraps. The largest count that passes lies in the year 30828, which fits into Year.
    if (s64(fileTime) < 0) return false;
    const sys_days today = kFirstDay + days(fileTime / kTicksPerDay);
    const year_month_day date(today);
    const hh_mm_ss clock(milliseconds(fileTime % kTicksPerDay / kTicksPerMillisecond));
    time.Year = u32(int(date.year()));
    time.Month = unsigned(date.month());
    time.Weekday = weekday(today).c_encoding();
    time.Day = unsigned(date.day());
    time.Hour = u32(clock.hours().count());
    time.Minute = u32(clock.minutes().count());
    time.Second = u32(clock.seconds().count());
    time.Millisecond = u32(clock.subseconds().count());
    return true;
}

bool PackedTimeFromFileTimeAsLocal(SPackedDateTime& time, u64 fileTime)
{
    constexpr s64 kSecondsTo1970 = 11644473600;
    // Seconds since 1970 of `fileTime` itself, so that the offset asked for is the one at that
    // moment and not the present one.
    const s64 seconds = s64(fileTime / (kTicksPerMinute / 60)) - kSecondsTo1970;
    return PackedTimeFromFileTime(time, fileTime + u64(GetHostMinutesAheadOfUtcAt(seconds) * kTicksPerMinute));
}

bool PackedTimeFromUnixSeconds(SPackedDateTime& time, u32 seconds)
{
    return PackedTimeFromFileTime(time, (sys_days(1970y / January / 1) - kFirstDay).count() * kTicksPerDay) &&
           PackedTimeAddSeconds(time, seconds);
}

bool PackedTimeAddMilliseconds(SPackedDateTime& time, s64 milliseconds)
{
    u64 fileTime;
    // A time that is no real date fails in the first call and stays as it is. Negative
    // milliseconds wrap when they become u64, and the sum wraps back, so this also subtracts.
    return PackedTimeToFileTime(time, &fileTime) &&
           PackedTimeFromFileTime(time, fileTime + u64(milliseconds) * kTicksPerMillisecond);
}

bool PackedTimeLocalToUtc(SPackedDateTime& time)
{
    return PackedTimeAddSeconds(time, -60 * GetHostMinutesAheadOfUtc());
}
bool PackedTimeUtcToLocal(SPackedDateTime& time) { return PackedTimeAddSeconds(time, 60 * GetHostMinutesAheadOfUtc()); }

s64 PackedTimeDiffMs(const SPackedDateTime& from, const SPackedDateTime& to)
{
    // With 30 days to each month, 31 January and 1 February 2012 both count as day 724381, so
    // their difference is 0.
    const auto ticks = [](const SPackedDateTime& time) {
        const s64 hours = ((time.Year * 12 + time.Month) * 30 + time.Day) * 24 + time.Hour;
        return ((hours * 60 + time.Minute) * 60 + time.Second) * 1000 + time.Millisecond;
    };
    return ticks(to) - ticks(from);
}

CFastString FormatPackedTimeDmyHm(const SPackedDateTime& time)
{
    return Format("%02u/%02u/%04u %02u:%02u", time.Day, time.Month, time.Year, time.Hour, time.Minute);
}

CFastString FormatPackedTimeYmdHms(const SPackedDateTime& time, bool bracketed)
{
    return Format(bracketed ? "[%04u/%02u/%02u %02u:%02u:%02u] " : "%04u/%02u/%02u %02u:%02u:%02u", time.Year,
                  time.Month, time.Day, time.Hour, time.Minute, time.Second);
}

CFastString FormatPackedTimeSeparated(const SPackedDateTime& time, const char* separator)
{
    return Format("%04u%s%02u%s%02u%s", time.Year, separator, time.Month, separator, time.Day, separator) +
           FormatPackedTimeHmsSeparated(time, separator);
}

CFastString FormatPackedTimeHmsSeparated(const SPackedDateTime& time, const char* separator)
{
    return Format("%02u%s%02u%s%02u", time.Hour, separator, time.Minute, separator, time.Second);
}

bool ParsePackedTimeDigits(SPackedDateTime& time, std::string_view text)
{
    if (text.size() != 14) return false;
    std::vector<CFastString> numbers = { CFastString(text.substr(0, 4)) };
    for (size_t at = 4; at < text.size(); at += 2) numbers.emplace_back(text.substr(at, 2));
    return TakeFields(time, { kYear, kMonth, kDay, kHour, kMinute, kSecond }, numbers, false);
}

bool ParsePackedTimeDmyHm(SPackedDateTime& time, std::string_view text)
{
    // The text has no seconds and TakeFields does not clear them, so an old value would stay.
    time.Second = 0;
    return TakeFields(time, { kDay, kMonth, kYear, kHour, kMinute }, Split(text, " /:", true), true);
}
