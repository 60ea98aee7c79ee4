#include "motion/weather/time_of_day.h"

#include "core/gm/gm_real.h"

#include <cmath>

using enum EMotionDayPeriod;

// The times of sunrise and sunset, and the lengths of daylight and night, as fractions of the day.
constexpr float kSunRise = 0.25f, kSunSet = 0.75f;
constexpr float kDaylight = kSunSet - kSunRise, kNight = 1 - kDaylight;
constexpr float kTransition = 1.f / 24; // dawn takes this share of the daylight, and dusk takes as much again

SMotionTimeOfDay::SMotionTimeOfDay(float dayFraction)
    : SunPathFraction(ClampReal((dayFraction - kSunRise) / kDaylight, 0, 1))
{
    float share; // how much of the period is over
    if (dayFraction < kSunRise || dayFraction > kSunSet) {
        Period = Night;
        share = (dayFraction + (dayFraction < kSunRise) - kSunSet) / kNight;
    } else if (SunPathFraction < kTransition) {
        Period = Dawn;
        share = SunPathFraction / kTransition;
    } else if (SunPathFraction < 1 - kTransition) {
        Period = Day;
        share = (SunPathFraction - kTransition) / (1 - 2 * kTransition);
    } else {
        Period = Dusk;
        share = (SunPathFraction - 1 + kTransition) / kTransition;
    }
    TimeRemapped = (float(Period) + share) * 0.25f;
}

float SMotionTimeOfDay::GetDayFactor() const
{
    if (Period == Dawn) return 4 * TimeRemapped - 1;
    if (Period == Dusk) return 4 - 4 * TimeRemapped;
    return Period == Day;
}

float GetDayFraction(float time)
{
    constexpr float kTwilight = kTransition * kDaylight, kSlack = 0.001f;
    if (time < -kSlack || time > 1 + kSlack) time -= std::floor(time);
    if (time <= 0.25f) {
        const float fraction = kSunSet + kNight * 4 * time;
        return fraction > 1 ? fraction - 1 : fraction;
    }
    if (time <= 0.5f) return kSunRise + kTwilight * 4 * (time - 0.25f);
    if (time <= 0.75f) return kSunRise + kTwilight + (kDaylight - 2 * kTwilight) * 4 * (time - 0.5f);
    return kSunSet - kTwilight + kTwilight * 4 * (time - 0.75f);
}
