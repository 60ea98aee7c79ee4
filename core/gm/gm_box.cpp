/*
 * Merges, cuts, turns, tests and stores boxes that are kept as a centre and half a diagonal.
 * Operations on extents go through Min and Max, and SetMinMax brings the result back to the kept
 * form. A negative half diagonal marks an empty box and puts its minimum above its maximum, which
 * the methods have to allow for.
 */
#include "core/gm/gm_box.h"

#include "core/archive.h"

std::array<GmVec3, 8> GmBoxAligned::GetCorners() const
{
    const GmVec3 min = Min(), max = Max();
    std::array<GmVec3, 8> corners;
    for (u32 k = 0; k < 8; ++k) corners[k] = { k & 1 ? max.x : min.x, k & 2 ? max.y : min.y, k & 4 ? max.z : min.z };
    return corners;
}

GmBoxAligned& GmBoxAligned::AddBox(const GmBoxAligned& other)
{
    // A default empty box has its minimum at 1 and its maximum at -1, so merging it would stretch
    // a box from 5 to 6 down to 1.
    if (other.IsEmpty()) return *this;
    return IsEmpty() ? *this = other : SetMinMax(::Min(Min(), other.Min()), ::Max(Max(), other.Max()));
}

bool GmBoxAligned::Intersect(const GmBoxAligned& other)
{
    // Boxes that only touch leave a box of thickness 0, which is not empty. If either box is
    // empty, its x minimum exceeds its maximum, and so does that of the result.
    const GmVec3 min = ::Max(Min(), other.Min()), max = ::Min(Max(), other.Max());
    if (min.x > max.x || min.y > max.y || min.z > max.z)
        *this = {};
    else
        SetMinMax(min, max);
    return !IsEmpty();
}

GmBoxAligned& GmBoxAligned::Transform(const GmIso4& place)
{
    // Rotate turns the centre about the origin, so the move has to come after it.
    Rotate(place);
    Center += place.Transl;
    return *this;
}

GmBoxAligned& GmBoxAligned::Rotate(const GmMat3& rot)
{
    Center.MultMat3(rot);
    // Absolute axes add up the reach of all three half edges, where signed ones could cancel out.
    // An eighth of a turn about z makes (1, 1, 1) into about (1.41, 1.41, 1), so repeated turns
    // can make the box grow.
    HalfDiag.MultMat3(GmMat3().SetFromAxes(Abs(rot.GetAxisX()), Abs(rot.GetAxisY()), Abs(rot.GetAxisZ())));
    return *this;
}

bool GmBoxAligned::IsInside(const GmBoxAligned& other) const
{
    const GmVec3 min = Min(), max = Max(), otherMin = other.Min(), otherMax = other.Max();
    return min.x >= otherMin.x && min.y >= otherMin.y && min.z >= otherMin.z && max.x <= otherMax.x &&
           max.y <= otherMax.y && max.z <= otherMax.z;
}

// The box and the segment meet if no axis parts them. The axes to test are those of the box, and those at right angles
// to both the segment and an axis of the box.
bool GmBoxAligned::IntersectsSegment(const GmVec3& middle, const GmVec3& half) const
{
    // With a box of half size 1 at the origin, middle (1.5, 1.5, 0) and half (1, -1, 0), each
    // distance of 1.5 is within 2, but across.z = 3 exceeds 2: the segment passes the corner.
    const GmVec3 m = middle - Center, d = Abs(half), h = HalfDiag, distance = Abs(m), across = Abs(Cross(half, m));
    return distance.x <= d.x + h.x && distance.y <= d.y + h.y && distance.z <= d.z + h.z &&
           across.x <= d.y * h.z + d.z * h.y && across.y <= d.z * h.x + d.x * h.z && across.z <= d.x * h.y + d.y * h.x;
}

void GmBoxAligned::ArchiveRaw(CClassicArchive& archive)
{
    Center.Archive(archive);
    HalfDiag.Archive(archive);
}

void GmBoxAligned::ArchiveMinMax(CClassicArchive& archive)
{
    GmVec3 min = Min(), max = Max();
    min.Archive(archive);
    max.Archive(archive);
    // An empty box survives the round trip, because half of max - min is negative again.
    if (!archive.IsWriting) SetMinMax(min, max);
}

GmBoxOriented& GmBoxOriented::SetFromBoxAligned(const GmBoxAligned& box)
{
    Loc = { {}, box.Center };
    HalfDiag = box.Max() - box.Center;
    return *this;
}

void GmBoxAlignedRecord::Archive(CClassicArchive& archive)
{
    archive.DoBool(&HasBox);
    Box.ArchiveRaw(archive);
    Loc.Archive(archive);
}
