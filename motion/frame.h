#pragma once

#include "core/commands/clock.h"
#include "core/commands/frame_moments.h"

u32 TruncateToMs(float ms); // clamped to what fits; 0 for NaN
