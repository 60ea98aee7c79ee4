#pragma once

#include "core/gm.h"

// Empty when HalfDiag.x is negative.
struct GmBoxAligned {
    GmVec3 Center;
    GmVec3 HalfDiag{ -1, -1, -1 };

    bool IsEmpty() const { return HalfDiag.x < 0; }
    void SetMinMax(const GmVec3& min, const GmVec3& max)
    {
        Center = (min + max) * 0.5f;
        HalfDiag = (max - min) * 0.5f;
    }
    GmVec3 Min() const { return Center - HalfDiag; }
    GmVec3 Max() const { return Center + HalfDiag; }
    bool operator==(const GmBoxAligned&) const = default;

    // Files hold one form or the other.
    void ArchiveRaw(CClassicArchive& archive); // centre, half diagonal
    void ArchiveMinMax(CClassicArchive& archive);
};
