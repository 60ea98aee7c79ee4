#pragma once

#include "core/gm/gm.h"

// The colours of debug views.
inline constexpr GmVec4 kBlack{ 0, 0, 0, 1 }, kWhite{ 1, 1, 1, 1 }, kRed{ 1, 0, 0, 1 }, kGreen{ 0, 1, 0, 1 },
    kBlue{ 0, 0, 1, 1 }, kYellow{ 1, 1, 0, 1 }, kMagenta{ 1, 0, 1, 1 }, kCyan{ 0, 1, 1, 1 }, kOrange{ 1, 0.5f, 0, 1 },
    kPink{ 1, 0.5f, 1, 1 };
