#pragma once

#include "core/gm/gm.h"

// A smooth curve through points: from the second of four points (t = 0) to the third (t = 1).
using GmCurveSegment = std::array<GmVec3, 4>;
GmVec3 CatmullRomPoint(float t, const GmCurveSegment& points);
GmVec3 CatmullRomTangent(float t, const GmCurveSegment& points); // how the point moves with t
