#pragma once

#include "core/commands/clock.h"
#include "core/commands/frame_moments.h"

u32 TruncateToMs(float ms); // numbers that do not fit become the nearest one that does; NaN becomes 0
