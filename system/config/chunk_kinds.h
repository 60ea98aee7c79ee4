#pragma once

#include "core/class_info.h"

// Chunks that the settings still write, and those that only older files have.
inline constexpr u8 kCurrent = kSaved | kSkippable, kLegacy = kReadOnly | kSkippable;
