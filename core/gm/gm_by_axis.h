#pragma once

#include "core/gm/gm.h"

// Operations on each axis by itself, as grids and scales need it.
inline GmVec3 Scaled(const GmVec3& a, const GmVec3& b) { return { a.x * b.x, a.y * b.y, a.z * b.z }; }
inline GmNat3 Scaled(const GmNat3& a, const GmNat3& b) { return { a.x * b.x, a.y * b.y, a.z * b.z }; }
inline GmVec3 ToReals(const GmNat3& n) { return { float(n.x), float(n.y), float(n.z) }; }
