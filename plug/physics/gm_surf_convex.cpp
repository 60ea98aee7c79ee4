/*
 * Builds, loads and checks convex bodies. A prism is computed from its three measures, while any
 * other body is stored with its corners, axes and box.
 */
#include "plug/physics/gm_surf_convex.h"

#include "core/archive.h"
#include "core/gm/gm_real.h"

#include <algorithm>

void GmSurfConvexPolyhedron::BuildPrism()
{
    if (!IsPrism) return;
    const float a = HalfWidth, b = HalfSide;
    // The corners run around the octagon. With the default measures, the first is at x = -0.15, z
    // = -0.3.
    const GmVec2 octagon[] = { { -b, -a }, { -a, -b }, { -a, b }, { -b, a }, { b, a }, { a, b }, { a, -b }, { b, -a } };
    Vertices.clear();
    for (const float y : { 0.0f, Height })
        for (const GmVec2& corner : octagon) Vertices.push_back({ corner.x, y, corner.y });
    const float diagonal = 1 / std::sqrt(2.0f);
    FaceAxes = { { 1, 0, 0 }, { diagonal, 0, diagonal }, { 0, 0, 1 }, { 0, 1, 0 }, { -diagonal, 0, diagonal } };
    // An eighth of a turn maps the octagon's directions onto each other, so edges and faces share
    // the same five axes.
    EdgeAxes = FaceAxes;
    Rebuild();
}

void GmSurfConvexPolyhedron::Rebuild()
{
    // Without corners the old box stays.
    if (!Vertices.empty()) Box.SetAroundPoints(Vertices);
}

void GmSurfConvexPolyhedron::Archive(CClassicArchive& archive, u32)
{
    u32 version = 0;
    archive.DoNat32(&version);
    archive.DoBool(&IsPrism);
    if (IsPrism) {
        archive.DoReal(&HalfWidth);
        archive.DoReal(&HalfSide);
        archive.DoReal(&Height);
        // Must precede the checks below, which find bad measures through the corners computed from
        // them.
        if (!archive.IsWriting) BuildPrism();
    } else {
        for (CFastBuffer<GmVec3>* list : { &Vertices, &FaceAxes, &EdgeAxes }) archive.DoArray(list);
        Box.ArchiveRaw(archive);
    }
    archive.DoNat16(&MaterialIndex);
    if (archive.IsWriting) return;

    const auto isFinite = [](const GmVec3& v) { return IsRealValid(v.x) && IsRealValid(v.y) && IsRealValid(v.z); };
    for (const CFastBuffer<GmVec3>* list : { &Vertices, &FaceAxes, &EdgeAxes })
        if (!std::ranges::all_of(*list, isFinite))
            archive.ThrowCorrupted("A polyhedron has a corner or an axis that is not a number");
    if (Vertices.empty() || FaceAxes.empty() || !isFinite(Box.Center) || !isFinite(Box.HalfDiag))
        archive.ThrowCorrupted("A polyhedron has no corners, no faces or no size");
}
