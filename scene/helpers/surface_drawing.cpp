/*
 * Turns collision surfaces into triangles or lines, choosing by surf.Type how to build each shape.
 * DrawSwept either repeats Draw at steps along the way or builds the swept volume of balls itself.
 * Upright cylinders and capsules are both reduced to an axis, from which a tube is made. Draw
 * reads the surface filter and the palette settings of the drawer and records the surface ids it
 * has drawn, while DrawWire uses no state.
 */
#include "scene/helpers/surface_drawing.h"

#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/physics/gm_surf_mesh.h"

#include <cmath>

namespace {

// The cast is not checked, so surf.Type must be known to match S before the call.
template <class S> const S& As(const GmSurf& surf) { return static_cast<const S&>(surf); }

// The way is added to the translation as it is, so it counts along the axes of the outer space,
// not along those of the turned shape.
GmIso4 MovedBy(GmIso4 location, const GmVec3& way)
{
    location.Transl += way;
    return location;
}
GmIso4 PlacedAt(const GmVec3& center, const GmIso4& location)
{
    return { location, GmVec3(center).MultIso4(location) };
}
// Returns a place at `start` whose z axis points to `end`.
GmIso4 TubeFrom(const GmVec3& start, const GmVec3& end) { return { GmMat3().SetFromDir(end - start), start }; }

struct SUpright {
    GmVec3 Bottom, Top;
};
// Takes just the translation of the location, so the cylinder stands upright however the location
// is turned. With Height 2 at (1, 5, 1), the axis runs from (1, 5, 1) to (1, 7, 1).
SUpright GetAxis(const GmSurfVCylinder& cylinder, const GmIso4& location)
{
    return { location.Transl, location.Transl + GmVec3{ 0, cylinder.Height, 0 } };
}
// Both ends go through the whole location, so a capsule turns with it, unlike the cylinder above.
SUpright GetAxis(const GmSurfCapsule& capsule, const GmIso4& location)
{
    return { GmVec3(capsule.Start).MultIso4(location),
             GmVec3(capsule.Start + capsule.Direction * capsule.Length).MultIso4(location) };
}

} // namespace

// Spreads the six bits of the index over three channels: bit n weighs 1/3 and bit n + 3 weighs 2/3
// in channel n. This gives four levels per channel and 64 colours. For surface 8 with offset 0 the
// index is 9, binary 001001, so the first channel is (2 + 1) / 3 = 1 and the others are 0. The
// added 1 keeps surface 0 from being black at offset 0.
GmVec4 CSceneSurfaceDrawer::GetPaletteColor(u32 surfaceId, u32 offset, float alpha)
{
    const u32 index = (offset + surfaceId + 1) % 64;
    const auto channel = [index](u32 bit) { return (2 * float(index >> (bit + 3) & 1) + float(index >> bit & 1)) / 3; };
    return { channel(0), channel(1), channel(2), alpha };
}

void CSceneSurfaceDrawer::Draw(CPlugVisualIndexedTriangles& triangles, const GmSurf& surf, const GmIso4& location,
                               const GmVec4& color)
{
    // The limit is tested before adding, so the last shape may go past it. A mesh is tested again
    // at each triangle, but the spheres of a MultiSphere share one test.
    const auto isFull = [&triangles] { return triangles.GetIndexCount() >= kMaxIndices; };
    const auto addTube = [&](const SUpright& axis, float radius) {
        triangles.AddCylinder({ radius, color, TubeFrom(axis.Bottom, axis.Top), 10 }, Length(axis.Top - axis.Bottom), 1,
                              false);
    };
    if (isFull()) return;
    switch (surf.Type) {
    case EGmSurfType::Sphere:
        return triangles.AddSphere({ As<GmSurfSphere>(surf).Radius, color, location, 10 });
    case EGmSurfType::Ellipsoid: {
        // AddSphere takes a single radius, so the three radii go into the matrix and stretch a
        // sphere of radius 1.
        GmIso4 scaled;
        scaled.SetDiagTrans(As<GmSurfEllipsoid>(surf).Radii, {});
        return triangles.AddSphere({ 1, color, scaled.MultLeft(location), 8 });
    }
    case EGmSurfType::Aabb:
        return triangles.AddBox(As<GmSurfAabb>(surf).Box, color, location);
    case EGmSurfType::VCylinder:
        return addTube(GetAxis(As<GmSurfVCylinder>(surf), location), As<GmSurfVCylinder>(surf).Radius);
    case EGmSurfType::Capsule:
        return addTube(GetAxis(As<GmSurfCapsule>(surf), location), As<GmSurfCapsule>(surf).Radius);
    case EGmSurfType::MultiSphere:
        for (const auto& [radius, center] : As<GmSurfMultiSphere>(surf).Spheres)
            triangles.AddSphere({ radius, color, PlacedAt(center, location), 10 });
        return;
    case EGmSurfType::Mesh:
        break;
    default:
        return;
    }
    const auto& mesh = As<GmSurfMesh>(surf);
    for (const GmSurfMesh::STriangle& triangle : mesh.Triangles) {
        const u32 id = triangle.SurfaceId;
        // A filter of kAllSurfaces or more lets every triangle through.
        if (OnlySurfaceId < kAllSurfaces && OnlySurfaceId != id) continue;
        if (isFull()) return;
        // std::bitset::set throws for a position out of range, so larger ids are drawn but not
        // recorded. Bits are added to those of earlier calls; a caller that wants the ids of one
        // pass must reset the set first.
        if (id < kAllSurfaces) DrawnSurfaceIds.set(id);
        const auto corners = mesh.GetCorners(triangle);
        // The palette replaces the colour of the caller but keeps its alpha.
        triangles.AddPolygon({ corners.begin(), corners.end() },
                             HasPalette ? GetPaletteColor(id, PaletteOffset, color.w) : color, location);
    }
}

void CSceneSurfaceDrawer::DrawSwept(CPlugVisualIndexedTriangles& triangles, const GmSurf& surf, const GmIso4& location,
                                    const GmVec3& displacement, const GmVec4& color)
{
    // Draws stepCount + 1 copies, the first at the start and the last at the full displacement.
    // With 20 steps and a displacement of length 10, they lie 0.5 apart. stepCount must not be 0,
    // because it is the divisor.
    const auto drawAlong = [&](u32 stepCount) {
        for (u32 i = 0; i <= stepCount; ++i)
            Draw(triangles, surf, MovedBy(location, displacement * (float(i) / float(stepCount))), color);
    };
    // A ball moved along a line covers a tube with a sphere at each end, so three shapes show the
    // whole way without steps. The z axis of the tube follows the displacement.
    const auto drawBall = [&](float radius, const GmVec3& from) {
        if (triangles.GetIndexCount() >= kMaxIndices) return;
        const GmIso4 tube = TubeFrom(from, from + displacement);
        triangles.AddSphere({ radius, color, tube, 10 });
        triangles.AddCylinder({ radius, color, tube, 10 }, Length(displacement), 1, false);
        triangles.AddSphere({ radius, color, MovedBy(tube, displacement), 10 });
    };
    switch (surf.Type) {
    case EGmSurfType::Sphere:
        return drawBall(As<GmSurfSphere>(surf).Radius, location.Transl);
    case EGmSurfType::MultiSphere:
        for (const auto& [radius, center] : As<GmSurfMultiSphere>(surf).Spheres)
            drawBall(radius, GmVec3(center).MultIso4(location));
        return;
    case EGmSurfType::Aabb:
        return drawAlong(1);
    case EGmSurfType::VCylinder:
        return drawAlong(50);
    case EGmSurfType::Capsule:
        return drawAlong(20);
    default:
        return;
    }
}

void CSceneSurfaceDrawer::DrawWire(CPlugVisualIndexedLines& lines, const GmSurf& surf, const GmIso4& location,
                                   const GmVec4& color)
{
    const auto addTube = [&](const SUpright& axis, float radius) {
        const GmIso4 tube = TubeFrom(axis.Bottom, axis.Top);
        // The z axis of the tube is the normal of both end circles. Four lines, a quarter turn
        // apart, join them.
        for (const GmVec3& end : { axis.Bottom, axis.Top }) lines.AddCircle(color, end, tube.GetAxisZ(), radius, 10);
        for (const GmVec3& side : { tube.GetAxisX(), -tube.GetAxisX(), tube.GetAxisY(), -tube.GetAxisY() })
            lines.AddLine(axis.Bottom + side * radius, axis.Top + side * radius, color);
    };
    switch (surf.Type) {
    case EGmSurfType::Sphere:
        return lines.AddSphereCircles(As<GmSurfSphere>(surf).Radius, location.Transl, color);
    case EGmSurfType::Ellipsoid:
        // An ellipsoid is shown by a box made from its radii, not by curves.
        return lines.AddAlignedBox({ {}, As<GmSurfEllipsoid>(surf).Radii }, location, color);
    case EGmSurfType::Aabb:
        return lines.AddAlignedBox(As<GmSurfAabb>(surf).Box, location, color);
    case EGmSurfType::VCylinder:
        return addTube(GetAxis(As<GmSurfVCylinder>(surf), location), As<GmSurfVCylinder>(surf).Radius);
    case EGmSurfType::Capsule:
        return addTube(GetAxis(As<GmSurfCapsule>(surf), location), As<GmSurfCapsule>(surf).Radius);
    case EGmSurfType::MultiSphere:
        for (const auto& [radius, center] : As<GmSurfMultiSphere>(surf).Spheres)
            lines.AddSphereCircles(radius, GmVec3(center).MultIso4(location), color);
        return;
    case EGmSurfType::Mesh:
        // All triangles get the colour of the caller: the surface filter, the palette and
        // kMaxIndices have no effect on lines.
        for (const auto& triangle : As<GmSurfMesh>(surf).Triangles)
            lines.AddPolygon(As<GmSurfMesh>(surf).GetCorners(triangle), color, location);
        return;
    default:
        return;
    }
}
