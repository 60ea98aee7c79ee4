#pragma once

#include "core/commands/clock.h"
#include "core/commands/frame_moments.h"

u32 TruncateToMs(float ms); // the nearest that fits; 0 for what is no number
