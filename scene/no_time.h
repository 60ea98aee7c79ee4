#pragma once

#include "platform/types.h"

inline constexpr u32 kNoTime = 0xFFFFFFFF; // stands for no time in members that hold a time of the scene in ms
