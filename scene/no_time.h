#pragma once

#include "platform/types.h"

inline constexpr u32 kNoTime = 0xFFFFFFFF; // times are those of the scene, in ms
