/*
 * Keeps a clock, fades a transition by it and packs wind parameters for shaders. UpdateTime() sets
 * ElapsedTime and hands it to UpdateWeight(). UpdateWind() reads the same field, so it must run
 * after UpdateTime() to get the current frame's time.
 */
#include "hms/lighting_state.h"

#include "core/gm/gm_real.h"

#include <algorithm>

void SHmsLightingState::UpdateTime(u32 now, float dt)
{
    constexpr u32 kLongestExact = 1 << 24; // shaders get the time as a float, which is exact up to here
    // StartTime is at first the largest u32, so any smaller `now` starts the clock. A `now` that
    // runs backwards restarts it before the subtraction can wrap.
    if (now < StartTime || now - StartTime > kLongestExact) StartTime = now;
    Time = now;
    ElapsedTime = now - StartTime;
    DeltaTime = dt;
    if (Transition) Transition->UpdateWeight(Level, ElapsedTime);
}

void SHmsLightingState::STransition::UpdateWeight(float level, u32 time)
{
    const auto progressSince = [&](u32 start) {
        const u32 passed = time > start ? time - start : 0;
        // A Duration of 0 counts as finished at once and never reaches the division.
        return passed >= Duration ? 1 : float(passed) / float(Duration);
    };
    float share = 0;
    if (level > 1) {
        LastTimeAbove = time;
        LastLevel = level;
        share = progressSince(LastTimeBelow);
    } else {
        LastTimeBelow = time;
        if (LastTimeAbove != 0) share = 1 - progressSince(LastTimeAbove);
    }
    // Halfway through a rise the share is 0.5 and the weight 0.25.
    Weight = share * share;
}

void SHmsLightingState::UpdateWind(SWind& wind, const std::array<float, 8>* effect) const
{
    // Without an effect the other eight values, including the time in wind[10], stay as they were.
    if (!effect) return void(std::fill_n(&wind[4], 4, 0.f));
    const auto& w = *effect;
    float inverse = 0, velocity = 0; // SafeDivide leaves both at 0 if w[5] is 0
    SafeDivide(&inverse, 1, w[5]);
    SafeDivide(&velocity, w[6], w[5]);
    // w[7] counts full turns, so 0.25 is 90 degrees.
    const float angle = w[7] * (2 * kPi), share = ClampReal(w[1], 0, 1);
    wind = { w[2], w[3], inverse, inverse };
    wind[4] = share;
    wind[5] = 1 - share;
    wind[6] = ClampReal(w[4], 0, 1);
    wind[7] = std::max(w[0], 0.f);
    wind[8] = std::sin(angle) * velocity;
    wind[9] = std::cos(angle) * velocity;
    wind[10] = float(ElapsedTime) * 0.001f;
    wind[11] = 1;
}
