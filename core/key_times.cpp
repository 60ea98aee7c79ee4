#include "core/key_times.h"

#include "core/gm/gm_real.h"

#include <cmath>

// Finds two neighbouring keys around `time` by halving the list, and returns the first of them. `time` must lie between
// the first key and the last one. If the keys are out of order, other neighbours may fit, too.
static u32 Bisect(const SFastKeyTimes& keys, float time, bool searchForward)
{
    u32 first = 0;
    for (u32 count = keys.size() - 1; count > 1; count -= count / 2) {
        const float middle = keys[first + count / 2];
        if (searchForward ? middle + kKeyTolerance < time : middle - kKeyTolerance <= time) first += count / 2;
    }
    return first;
}

bool FindKeyInterval(const SFastKeyTimes& keys, float time, SKeySpan* span, bool searchForward)
{
    if (keys.size() == 0) return false;
    const u32 last = keys.size() - 1;
    if (last == 0 || time < keys[0] + kKeyTolerance) {
        span->Prev = span->Next = 0;
        return true;
    }
    if (time > keys[last] - kKeyTolerance) {
        span->Prev = span->Next = last;
        return true;
    }
    u32 i = span->Prev < last ? span->Prev : searchForward ? 0 : last - 1;
    const auto holdsTime = [&] { return keys[i] - kKeyTolerance <= time && time <= keys[i + 1] + kKeyTolerance; };
    // A few keys are searched one by one, whatever their order. Among many keys, only the span of the last search and
    // the one beside it are tried before Bisect.
    constexpr u32 kFewKeys = 16;
    for (u32 steps = last < kFewKeys ? last - 1 : 1; steps > 0 && !holdsTime(); --steps)
        i = searchForward ? (i + 1 < last ? i + 1 : 0) : (i > 0 ? i : last) - 1;
    if (!holdsTime()) i = Bisect(keys, time, searchForward);
    span->Prev = i;
    span->Next = i + 1;
    return true;
}

bool FindKeyFactor(const SFastKeyTimes& keys, float time, SKeySpan* span, bool searchForward)
{
    if (!(std::fabs(time) < 1e37f) || !FindKeyInterval(keys, time, span, searchForward)) return false;
    const float from = keys[span->Prev], length = keys[span->Next] - from;
    span->Factor = std::fabs(length) < kKeyTolerance ? 0 : (time - from) / length;
    return true;
}

bool FindKeyFactorLooped(const SFastKeyTimes& keys, float period, float time, SKeySpan* span, bool searchForward)
{
    if (keys.size() == 0) return false;
    const u32 last = keys.size() - 1;
    const float inPeriod = ClampReal(time, 0, period);
    const bool isBefore = inPeriod < keys[0];
    if (!isBefore && inPeriod <= keys[last]) return FindKeyFactor(keys, time, span, searchForward);
    const float passed = inPeriod - keys[last] + (isBefore ? period : 0), length = keys[0] + period - keys[last];
    *span = { last, 0, std::fabs(length) < kKeyTolerance ? 0 : passed / length };
    return true;
}

s32 FindKeyNearTime(const SFastKeyTimes& keys, float time, float tolerance)
{
    for (u32 i = 0; i < keys.size(); ++i)
        if (std::fabs(keys[i] - time) < tolerance) return s32(i);
    return -1;
}

u32 FindFirstKeyAfter(const SFastKeyTimes& keys, float time)
{
    u32 i = 0;
    while (i < keys.size() && !(time < keys[i])) ++i;
    return i;
}
