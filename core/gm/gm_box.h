#pragma once

#include "core/gm/gm.h"

#include <bit>

// A box along the axes. It is empty if HalfDiag.x is negative.
struct GmBoxAligned {
    GmVec3 Center;
    GmVec3 HalfDiag{ -1, -1, -1 };

    bool IsEmpty() const { return HalfDiag.x < 0; }
    GmVec3 Min() const { return Center - HalfDiag; }
    GmVec3 Max() const { return Center + HalfDiag; }
    // Corner k lies at the maximum of x, y, z where bits 0, 1, 2 of k are set.
    std::array<GmVec3, 8> GetCorners() const;

    GmBoxAligned& SetMinMax(const GmVec3& min, const GmVec3& max)
    {
        return *this = { (min + max) * 0.5f, (max - min) * 0.5f };
    }
    // The box is empty if there are no points.
    template <class TPoints> GmBoxAligned& SetAroundPoints(const TPoints& points)
    {
        if (points.begin() == points.end()) return *this = {};
        GmVec3 min = *points.begin(), max = min;
        for (const GmVec3& point : points) {
            min = ::Min(min, point);
            max = ::Max(max, point);
        }
        return SetMinMax(min, max);
    }
    GmBoxAligned& AddBox(const GmBoxAligned& other);
    bool Intersect(const GmBoxAligned& other); // keeps what both boxes hold; returns false if that is nothing
    GmBoxAligned& Transform(const GmIso4& place);
    GmBoxAligned& Rotate(const GmMat3& rot);

    // ContainsPoint and Intersects are wrong for empty boxes: such a box contains every point, and may meet boxes that
    // lie elsewhere.
    bool ContainsPoint(const GmVec3& point) const { return Reaches(HalfDiag, point - Center); }
    bool Intersects(const GmBoxAligned& other) const
    {
        return Reaches(HalfDiag + other.HalfDiag, Center - other.Center);
    }
    // Tests the segment from middle - half to middle + half.
    bool IntersectsSegment(const GmVec3& middle, const GmVec3& half) const;
    bool IsInside(const GmBoxAligned& other) const;

    // Files store a box in one of two forms.
    void ArchiveRaw(CClassicArchive& archive); // as the centre and half the diagonal
    void ArchiveMinMax(CClassicArchive& archive);
    bool operator==(const GmBoxAligned&) const = default;

private:
    // A negative `reach` counts as endless, because its bits, read as a number without sign, are larger than all
    // others.
    static bool Reaches(const GmVec3& reach, const GmVec3& distance)
    {
        const auto bits = [](float x) { return std::bit_cast<u32>(x); };
        const GmVec3 absDistance = Abs(distance);
        return (bits(absDistance.x) <= bits(reach.x)) & (bits(absDistance.y) <= bits(reach.y)) &
               (bits(absDistance.z) <= bits(reach.z));
    }
};
static_assert(sizeof(GmBoxAligned) == 24);

// A box that may stand in any direction. `Loc` gives its centre and its axes.
struct GmBoxOriented {
    GmIso4 Loc;
    GmVec3 HalfDiag{ -1, -1, -1 };

    GmBoxOriented& SetFromBoxAligned(const GmBoxAligned& box);
    GmBoxAligned GetBoxAligned() const { return GmBoxAligned{ {}, HalfDiag }.Transform(Loc); }
    bool operator==(const GmBoxOriented&) const = default;
};

// A box and its place, `Loc`. If HasBox is false, there is no box, but Archive stores `Box` and `Loc` all the same.
struct GmBoxAlignedRecord {
    bool HasBox = false;
    GmBoxAligned Box;
    GmIso4 Loc;

    void Archive(CClassicArchive& archive);
};
