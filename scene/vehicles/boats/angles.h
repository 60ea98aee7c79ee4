#pragma once

#include "core/gm/gm.h"
#include "core/gm/gm_real.h"

#include <cmath>

// Wrap brings an angle into the range from -pi to pi. Side returns the sign of an angle, as -1 or 1.
inline float Wrap(float angle) { return WrapRealToRange(angle, -kPi, kPi); }
inline float Side(float angle) { return std::signbit(angle) ? -1.f : 1.f; }
