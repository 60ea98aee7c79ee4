#include "hms/lighting_state.h"

void SHmsLightingState::UpdateTime(u32 now, float dt)
{
    constexpr u32 kLongestExact = 1 << 24; // shaders get the time as a float
    if (now < StartTime || now - StartTime > kLongestExact) StartTime = now;
    Time = now;
    ElapsedTime = now - StartTime;
    DeltaTime = dt;
    if (Transition) Transition->Update(Level, ElapsedTime);
}

void SHmsLightingState::STransition::Update(float level, u32 time)
{
    const auto progressSince = [&](u32 start) {
        const u32 passed = time > start ? time - start : 0;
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
    Weight = share * share;
}
