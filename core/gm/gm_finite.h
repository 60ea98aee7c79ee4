#pragma once

#include "core/gm/gm.h"

// Whether no component of any of the vectors is infinite or no number.
template <class... Vec3> bool AreFinite(const Vec3&... v)
{
    return ((std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z)) && ...);
}
