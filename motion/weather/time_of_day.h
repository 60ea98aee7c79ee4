#pragma once

#include "platform/types.h"

enum class EMotionDayPeriod : u32 { Night, Dawn, Day, Dusk };

// A moment of the day. Weathers use TimeRemapped, which goes from 0 at one sunset to 1 at the next. Each of the four
// periods takes a quarter of it, however long the period lasts.
struct SMotionTimeOfDay {
    explicit SMotionTimeOfDay(float dayFraction); // 0 at midnight, 0.5 at noon

    float GetDayFactor() const; // 0 by night, 1 by day, and in between at dawn and dusk

    EMotionDayPeriod Period;
    float TimeRemapped;
    float SunPathFraction; // 0 until the sun rises, 1 once it has set
};

float GetDayFraction(float timeRemapped); // the inverse of TimeRemapped, for any finite time
