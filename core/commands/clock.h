#pragma once

#include "platform/types.h"

enum class EMwClock : u32 { Physics, Game, Computer };
u32 MwGetTime(EMwClock clock); // of the current frame, in ms; 0 while no engine runs
