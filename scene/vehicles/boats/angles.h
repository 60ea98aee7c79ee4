#pragma once

#include "core/gm/gm.h"
#include "core/gm/gm_real.h"

#include <cmath>

// Angles on a boat, where 0 is ahead.
inline float Wrap(float angle) { return WrapRealToRange(angle, -kPi, kPi); }
inline float Side(float angle) { return std::signbit(angle) ? -1.f : 1.f; }
