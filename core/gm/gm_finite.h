#pragma once

#include "core/gm/gm.h"

// Returns true if no component of any of the vectors is infinite or NaN.
template <class... Vec3> bool AreFinite(const Vec3&... v)
{
    return ((std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z)) && ...);
}
