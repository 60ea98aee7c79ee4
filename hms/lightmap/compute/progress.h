#pragma once

#include "platform/types.h"

#include <array>

// How far a computation has come, in steps of different weights. The total numbers of steps are estimates.
struct SHmsLightMapProgress {
    enum EStep : u32 { Directional, Spots, Balls, Indirect, Gutters, Saving, kStepCount };
    struct SStep {
        u32 Total = 0, Done = 0, Weight = 1;
    };

    SStep& operator[](EStep step) { return Steps[step]; }
    float GetShare() const // from 0 to 1
    {
        u64 done = 0, total = 0;
        for (const SStep& step : Steps) {
            done += u64(step.Done) * step.Weight;
            total += u64(step.Total) * step.Weight;
        }
        return total != 0 ? float(done) / float(total) : 0;
    }

    std::array<SStep, kStepCount> Steps;
};
