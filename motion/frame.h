#pragma once

#include "core/commands/frame_moments.h"

enum class EMotionClock : u32 { Physics, Game, Computer };
u32 GetMotionTime(EMotionClock clock); // in ms; 0 while no engine runs

u32 TruncateToMs(float ms); // the nearest that fits; 0 for what is no number
