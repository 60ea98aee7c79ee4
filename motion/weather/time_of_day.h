#pragma once

#include "platform/types.h"

enum class EMotionDayPeriod : u32 { Night, Dawn, Day, Dusk };

// A moment of the day as weathers see it: each period takes a quarter of the remapped time, however long it lasts.
struct SMotionTimeOfDay {
    explicit SMotionTimeOfDay(float dayFraction); // 0 at midnight, 0.5 at noon

    float GetDayFactor() const; // 0 by night, 1 by day, and in between at dawn and dusk

    EMotionDayPeriod Period;
    float TimeRemapped;
    float SunPathFraction; // 0 until the sun rises, 1 once it has set
};

float GetDayFraction(float timeRemapped); // the inverse of TimeRemapped, for any finite time
