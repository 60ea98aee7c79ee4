#pragma once

#include "core/gm/gm.h"

struct GmFrustum;

// A projection. It maps a column, v' = M v, and is stored row by row.
struct GmMat4 {
    std::array<GmVec4, 4> Rows = { { { 1, 0, 0, 0 }, { 0, 1, 0, 0 }, { 0, 0, 1, 0 }, { 0, 0, 0, 1 } } };

    GmMat4& SetFromIso4(const GmIso4& place);
    GmMat4& SetFromIso3(const GmIso3& place);
    // With `zeroToOneDepth`, the depth goes from 0 to 1, otherwise from -1 to 1.
    GmMat4& SetProjection(const GmFrustum& frustum, bool zeroToOneDepth);
    GmMat4& SetMult(const GmMat4& next, const GmMat4& first);
    GmMat4& PreMult(const GmMat4& next) { return SetMult(next, *this); }
    GmMat4& PreMultIso4(const GmIso4& place) { return PreMult(GmMat4().SetFromIso4(place)); }
    GmMat4& SetMultIso4(const GmMat4& m, const GmIso4& place) { return SetMult(m, GmMat4().SetFromIso4(place)); }

    void Archive(CClassicArchive& archive);
    bool operator==(const GmMat4&) const = default;
};
static_assert(sizeof(GmMat4) == 64);
