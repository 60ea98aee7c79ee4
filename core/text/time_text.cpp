/*
 * Turns times in milliseconds into text and back. The Format functions divide a time with
 * SplitTime and print the parts they need. The Parse functions let Scan read up to four numbers,
 * add them up by their units in 64 bits, and limit the sum to the range of the result.
 */
#include "core/text/time_text.h"

#include "core/text/format.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <limits>

constexpr s64 kSecond = 1000, kMinute = 60 * kSecond, kHour = 60 * kMinute;

namespace {

struct STime {
    int Hours, Minutes, Seconds, Hundredths;
};

// Drops the sign, and cuts off what is less than a hundredth: 3723459 gives 1, 2, 3 and 45. In 64
// bits, even the lowest s32 has an absolute value.
STime SplitTime(s64 ms)
{
    const s64 time = std::abs(ms);
    return { int(time / kHour), int(time % kHour / kMinute), int(time % kMinute / kSecond), int(time % kSecond / 10) };
}

// Reads the numbers at the beginning of a text, which are separated by `separators` in this order. Returns how many
// there are.
int Scan(std::string_view text, std::string_view separators, s64 (&fields)[4])
{
    // Clears all fields, so that missing numbers count as 0 and a second Scan can use the same
    // array.
    std::ranges::fill(fields, 0);
    for (int count = 0;; text.remove_prefix(1)) {
        text = TrimLeft(text);
        s32 number = 0;
        const auto result = std::from_chars(text.data(), text.data() + text.size(), number);
        // A number too large for an s32 also ends the scan, as if it were missing.
        if (result.ec != std::errc()) return count;
        fields[count] = number;
        text.remove_prefix(size_t(result.ptr - text.data()));
        if (size_t(count++) == separators.size() || !text.starts_with(separators[size_t(count - 1)])) return count;
    }
}

bool Store(s64 time, s32* ms)
{
    *ms = s32(std::clamp<s64>(time, std::numeric_limits<s32>::min(), std::numeric_limits<s32>::max()));
    return true;
}

} // namespace

CFastString FormatTimeWithHundredths(s32 ms)
{
    if (ms == -1) return "???";
    const auto [hours, minutes, seconds, hundredths] = SplitTime(ms);
    // The sign is printed apart from the numbers: -5000 has 0 minutes, which could not carry it.
    const char* sign = ms < 0 ? "-" : "";
    return hours ? Format("%s%d:%.2d:%.2d.%.2d", sign, hours, minutes, seconds, hundredths)
                 : Format("%s%d:%.2d.%.2d", sign, minutes, seconds, hundredths);
}

CFastString FormatDurationHMS(u32 ms)
{
    const STime time = SplitTime(ms);
    return ms == 0xFFFFFFFF ? "???" : Format("%d:%.2d:%.2d", time.Hours, time.Minutes, time.Seconds);
}

// Passes -1 on as 0xFFFFFFFF, which means no time there too. Other times lose their sign.
CFastString FormatTimeHMS(s32 ms) { return FormatDurationHMS(u32(ms == -1 ? ms : std::abs(s64(ms)))); }

CFastString FormatTimeHoursMinutes(s32 ms)
{
    const STime time = SplitTime(ms);
    return ms == -1 ? "???" : Format("%d:%.2d", time.Hours, time.Minutes);
}

CFastString FormatTimeMinutesSeconds(s32 ms)
{
    const STime time = SplitTime(ms);
    return ms == -1 ? "???" : Format("%d:%.2d", time.Minutes, time.Seconds);
}

bool ParseTimeWithHundredths(std::string_view text, s32* ms)
{
    s64 f[4];
    // Needs all four numbers. Otherwise the text is read again from minutes on, so "1:2.3" is
    // 60000 + 2000 + 30 = 62030: the 3 means hundredths, not tenths.
    if (Scan(text, "::.", f) == 4) return Store(f[0] * kHour + f[1] * kMinute + f[2] * kSecond + f[3] * 10, ms);
    return Scan(text, ":.", f) > 0 && Store(f[0] * kMinute + f[1] * kSecond + f[2] * 10, ms);
}

bool ParseTimeHMS(std::string_view text, s32* ms)
{
    s64 f[4];
    return Scan(text, "::", f) > 0 && Store(f[0] * kHour + f[1] * kMinute + f[2] * kSecond, ms);
}

bool ParseDurationHMS(std::string_view text, u32* ms)
{
    s64 f[4];
    // Negative sums become 0 below, and the upper limit is 0xFFFFFFFE, because the value above it
    // means no time.
    if (Scan(text, "::", f) == 0) return false;
    *ms = u32(std::clamp<s64>(f[0] * kHour + f[1] * kMinute + f[2] * kSecond, 0, 0xFFFFFFFE));
    return true;
}

bool ParseTimeHoursMinutes(std::string_view text, s32* ms)
{
    s64 f[4];
    // A single number counts as hours, so "2" gives 7200000.
    return Scan(text, ":", f) > 0 && Store(f[0] * kHour + f[1] * kMinute, ms);
}

bool ParseTimeMinutesSeconds(std::string_view text, s32* ms)
{
    s64 f[4];
    return Scan(text, ":", f) > 0 && Store(f[0] * kMinute + f[1] * kSecond, ms);
}
