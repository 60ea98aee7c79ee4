/*
 * Checks sweeps, ray casts and sphere distances in two ways: against results worked out by hand,
 * and against slower calculations on random shapes. In the random sweep tests a callback tells
 * whether the shapes, grown or shrunk by a margin, meet at a given time, and ExpectFirstMeeting
 * samples it along the step to bracket the time that the sweep may report. A large mesh is
 * compared with its own triangles queried one by one. Placed surfaces hold plain pointers, so each
 * shape must outlive the queries that use it.
 */
#include "plug/physics/gm_surf_sweep.h"

#include "plug/physics/gm_convex_set.h"
#include "plug/physics/gm_surf_convex.h"
#include "plug/physics/gm_surf_mesh.h"
#include "tests/allocations.h"

#include <complex>
#include <gtest/gtest.h>
#include <random>

// The order of the corners chooses the front, because the normal points along Cross(b - a, c - a):
// (0, 0, 0), (0, 0, 1), (1, 0, 0) faces up. The plane starts empty and is filled in by Rebuild,
// which must therefore come after the vertices and triangles are set.
static std::shared_ptr<GmSurfMesh> MakeTriangle(const GmVec3& a, const GmVec3& b, const GmVec3& c)
{
    const auto mesh = std::make_shared<GmSurfMesh>();
    mesh->Vertices = { a, b, c };
    mesh->Triangles = { { .Plane = {}, .Vertices = { 0, 1, 2 }, .SurfaceId = 7 } };
    mesh->Rebuild();
    return mesh;
}

// The result keeps the address of `surf`, so do not pass a temporary.
static SGmSurfMoving Move(const GmSurf& surf, const GmVec3& from, const GmVec3& motion)
{
    SGmSurfMoving moving{ { &surf, {} }, motion };
    moving.Location.Transl = from;
    return moving;
}

TEST(GmSurfSweep, DetectsHitsAndNearMissesAtTriangleCorners)
{
    const auto triangle = MakeTriangle({ 0, 0, 0 }, { 0, 0, 1 }, { 1, 0, 0 });
    const SGmSurfPlaced target{ triangle.get(), {} };

    const GmSurfAabb box;
    SGmSurfHitSet hits;
    // The bottom of the box, 0.5 below its center, gets down to y = 0 at time 2.5 / 4 = 0.625. By
    // then the center is at x = -1.65, well past the corner at x = 0.
    GmSurfSweep({}, Move(box, { -0.4f, 3, 0.3f }, { -2, -4, 0 }), target, {}, &hits);
    EXPECT_TRUE(hits.Hits.empty() && !hits.IsPenetrating);

    GmSurfSphere sphere;
    sphere.Radius = 0.3f;
    const SGmSurfMoving moving = Move(sphere, { -0.05f, 0.1f, -1 }, { -0.05f, 0, 1 });
    // All three sweeps share one hit set, so the single hit counted below also shows that the
    // ignored surface added nothing.
    GmSurfSweep({ .IgnoredSurfaceId = 7 }, moving, target, {}, &hits);
    EXPECT_TRUE(hits.Hits.empty());
    GmSurfSweep({}, moving, target, {}, &hits);
    ASSERT_EQ(hits.Hits.size(), 1u);
    // The sphere meets the corner at the origin when its center is 0.3 away. At time 0.73072 the
    // center is (-0.0865, 0.1, -0.2693), and dividing that by the radius gives the expected
    // normal.
    EXPECT_NEAR(hits.Hits[0].Time, 0.73072f, 1e-5f);
    EXPECT_LT(Length(hits.Hits[0].Normal - GmVec3{ -0.2885f, 0.3333f, -0.8976f }), 1e-4f);
    EXPECT_LT(Length(hits.Hits[0].Point), 1e-6f);
}

TEST(GmSurfSweep, PushesAShapeOutOfAnOverlapAtTheStart)
{
    const auto triangle = MakeTriangle({ -9, 0, -9 }, { 0, 0, 9 }, { 9, 0, -9 });
    const GmSurfAabb box;
    SGmSurfHitSet hits;
    // The bottom of the box is 0.1 below the triangle. Sweeping twice into the same set must still
    // give a push of 0.1, not 0.2, so equal penetrations must not add up.
    for (u32 i = 0; i < 2; ++i) GmSurfSweep({}, Move(box, { 0, 0.4f, 0 }, {}), { triangle.get(), {} }, {}, &hits);
    EXPECT_TRUE(hits.Hits.empty() && hits.IsPenetrating);
    EXPECT_LT(Length(hits.PushOut - GmVec3{ 0, 0.1f, 0 }), 1e-6f);
}

TEST(GmSurfSweep, CapsulesHitTheGroundWithTheirLowerEnd)
{
    const auto triangle = MakeTriangle({ -9, 0, -9 }, { 0, 0, 9 }, { 9, 0, -9 });
    const GmSurfCapsule capsule; // all points within 1 of an upright segment from 0 to 1
    // A time of 2 stands for no hit. The lowest point is 1 below the capsule's position, so from 3
    // it has 2 to fall, which is half of a motion of 4. At 0.9 it starts 0.1 deep: moving down
    // gives a hit at time 0, moving up gives none, and both report the push.
    const struct {
        float From, Motion, Time, PushOut;
    } cases[] = { { 3, -4, 0.5f, 0 }, { 0.9f, -1, 0, 0.1f }, { 0.9f, 1, 2, 0.1f }, { 3, -1, 2, 0 } };
    for (const auto& [from, motion, time, pushOut] : cases) {
        SCOPED_TRACE(from + motion);
        SGmSurfHitSet hits;
        GmSurfSweep({}, Move(capsule, { 0, from, 0 }, { 0, motion, 0 }), { triangle.get(), {} }, {}, &hits);
        EXPECT_EQ(hits.Hits.empty() ? 2 : hits.Hits[0].Time, time);
        EXPECT_NEAR(hits.PushOut.y, pushOut, 1e-6f);
    }
}

TEST(GmSurfSweep, CylindersHitTrianglesFromBehindOnlyIfTwoSided)
{
    const auto triangle = MakeTriangle({ -9, 0, -9 }, { 0, 0, 9 }, { 9, 0, -9 });
    GmSurfVCylinder cylinder;
    // From below, the top of the cylinder leads. It is 2 above the base, so from -3 it starts at
    // -1 and reaches the triangle after 1 of 4, at time 0.25. The normal is then -1, as it points
    // towards the cylinder.
    const struct {
        float From, Motion; // y of the cylinder's base at the start, and how far it moves along y
        bool IsTwoSided;
        float Time, Normal;
    } cases[] = { { 1, -4, false, 0.25f, 1 }, { -3, 4, false, 2, 0 }, { -3, 4, true, 0.25f, -1 } };
    for (const auto& [from, motion, isTwoSided, time, normal] : cases) {
        SCOPED_TRACE(from);
        SGmSurfHitSet hits;
        GmSurfSweep({ .IsTwoSided = isTwoSided }, Move(cylinder, { 0, from, 0 }, { 0.5f, motion, 0 }),
                    { triangle.get(), {} }, {}, &hits);
        ASSERT_EQ(hits.Hits.empty(), time > 1);
        if (time > 1) continue;
        EXPECT_FLOAT_EQ(hits.Hits[0].Time, time);
        EXPECT_FLOAT_EQ(hits.Hits[0].Normal.y, normal);
        EXPECT_NEAR(hits.Hits[0].Point.y, 0, 1e-6f);
    }
}

// Walks through the step, and expects the hit where the shapes first meet, unless they are close together at the start.
// If the shapes do not meet, but come nearer than a hundredth of the motion's length, there may be a hit or none.
template <class T> static void ExpectFirstMeeting(const SGmSurfHitSet& hits, const GmVec3& motion, const T& meets)
{
    constexpr u32 kSteps = 300;
    // One sample moves the shapes by a 300th of the motion, which is less than this margin, so a
    // real meeting cannot slip between samples unnoticed. The small constant keeps the margin
    // above zero when there is no motion.
    const float near = 0.01f * Length(motion) + 1e-5f;
    if (meets(0.0f, near)) return;
    // `nearFrom` is the first sample at which the shapes are within the margin, and `metAt` the
    // first at which they overlap by more than it; 2 means not found. For a head-on motion of
    // length 1 that touches at time 0.5, these are about 0.49 and 0.513, and the hit must lie
    // between them.
    float nearFrom = 2, metAt = 2;
    for (u32 i = 0; i <= kSteps && metAt > 1; ++i) {
        const float time = float(i) / kSteps;
        if (nearFrom > 1 && meets(time, near)) nearFrom = time;
        if (meets(time, -near)) metAt = time;
    }
    const float time = hits.Hits.empty() ? 2 : hits.Hits[0].Time;
    EXPECT_LE(time, metAt) << "passed through";
    // The shapes may have come near just after the previous sample, hence the allowance of one
    // step.
    EXPECT_TRUE(time > 1 || time >= nearFrom - 1.0f / kSteps) << "met nothing at " << time;
}

// Returns the distance between the y axis and that part of a triangle which lies between two heights.
static float GetDistanceFromAxis(std::vector<GmVec3> outline, float low, float high)
{
    // Cuts the outline at each height in turn: side 1 keeps what is above `low`, side -1 what is
    // below `high`. Where an edge crosses the level, the crossing point is added; an edge from y =
    // -1 to 3 is cut at level 0 after a quarter. The division is by a nonzero height, since the
    // ends lie on different sides. If nothing is left, the distance stays at 1e9.
    for (const auto& [level, side] : { std::pair(low, 1.0f), std::pair(high, -1.0f) }) {
        std::vector<GmVec3> kept;
        for (size_t i = 0; i < outline.size(); ++i) {
            const GmVec3 &a = outline[i], &b = outline[(i + 1) % outline.size()];
            const bool keepsA = (a.y - level) * side >= 0, keepsB = (b.y - level) * side >= 0;
            if (keepsA) kept.push_back(a);
            if (keepsA != keepsB) kept.push_back(a + (b - a) * ((level - a.y) / (b.y - a.y)));
        }
        outline = kept;
    }
    double distance = 1e9, around = 0; // `around`: the angle that the outline sweeps about the axis
    for (size_t i = 0; i < outline.size(); ++i) {
        const GmVec3 &from = outline[i], &to = outline[(i + 1) % outline.size()];
        // Seen from above, points become complex numbers with the axis at 0. The real part of a /
        // (a - b) is how far along the edge the point nearest to the axis lies: from (-1, 2) to
        // (3, 2) it is 0.25, which gives (0, 2). An upright edge shrinks to a point here, so equal
        // ends are handled apart.
        const std::complex<double> a(from.x, from.z), b(to.x, to.z);
        const double at = a == b ? 0 : std::clamp(std::real(a / (a - b)), 0., 1.);
        distance = std::min(distance, std::abs(a + (b - a) * at));
        around += std::arg(b / a);
    }
    // Around an enclosed axis the angles add up to a full turn either way, otherwise to about 0,
    // so half a turn separates the two cases. An enclosed axis has distance 0 although no edge
    // comes near it.
    return std::fabs(around) > kPi ? 0 : float(distance);
}

TEST(GmSurfSweep, CylinderAndTriangleHitsMatchAStepwiseCheck)
{
    std::mt19937 random(3);
    // Drawing the logarithm evenly gives tiny and long motions similar shares.
    std::uniform_real_distribution<float> unit(-1, 1), exponent(std::log(0.003f), std::log(6.0f));
    GmSurfVCylinder cylinder;
    cylinder.Radius = cylinder.Height = 0.8f;
    u32 hitCount = 0;
    for (u32 i = 0; i < 600; ++i) {
        SCOPED_TRACE(i);
        // Random points. Many edges and motions are made level or upright below, because these are the usual ones in a
        // game.
        const auto getPoint = [&] { return GmVec3{ unit(random), unit(random), unit(random) }; };
        std::vector<GmVec3> corners = { getPoint(), getPoint(), getPoint() };
        if (i % 3 == 1) corners[1].y = corners[0].y;
        if (i % 3 == 2) corners[1] = corners[0] + GmVec3{ 0, 1, 0 };
        GmVec3 motion = getPoint() * std::exp(exponent(random));
        if (i % 7 == 0) motion.y = 0;
        if (i % 7 == 1) motion.x = motion.z = 0;
        if (i % 7 == 2) motion = {};
        // Starts part of the motion back from a point near the triangle, so that many sweeps pass
        // it midway. The 0.4 is half the cylinder's height, because its position is that of its
        // base.
        const GmVec3 from = getPoint() * 1.3f - GmVec3{ 0, 0.4f, 0 } - motion * std::fabs(unit(random));

        const auto mesh = MakeTriangle(corners[0], corners[1], corners[2]);
        SGmSurfPlaced target = { mesh.get(), {} };
        if (i % 2) target.Location.RotateX(unit(random)).RotateY(unit(random));
        // Undoes the placement in the mesh itself, so that the placed triangle is back at
        // `corners`. The check below can then ignore the rotation.
        mesh->Transform(GmIso4(target.Location).Invert());
        SGmSurfHitSet hits;
        GmSurfSweep({ .IsTwoSided = true }, Move(cylinder, from, motion), target, {}, &hits);
        // Moves the triangle instead of the cylinder, which puts the cylinder's axis on the y axis
        // and its base at 0.
        const auto meets = [&](float time, float near) {
            std::vector<GmVec3> seen = corners;
            for (GmVec3& corner : seen) corner -= from + motion * time;
            return GetDistanceFromAxis(seen, -near, cylinder.Height + near) < cylinder.Radius + near;
        };
        // The margins allow for rounding when the shapes barely touch.
        EXPECT_TRUE(hits.IsPenetrating ? meets(0, 1e-4f) : !meets(0, -1e-4f));
        ExpectFirstMeeting(hits, motion, meets);
        hitCount += !hits.Hits.empty() && !hits.IsPenetrating;
    }
    // Makes sure that enough sweeps really hit something for the comparison to mean anything.
    EXPECT_GT(hitCount, 30u);
}

TEST(GmSurfSweep, SphereBoxAndPrismHitsMatchAStepwiseCheck)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<float> unit(-1, 1), exponent(std::log(0.003f), std::log(6.0f));
    const auto getPoint = [&] { return GmVec3{ unit(random), unit(random), unit(random) }; };
    GmSurfSphere sphere;
    sphere.Radius = 0.4f;
    const GmSurfAabb box;
    const GmSurfConvexPolyhedron prism;
    GmSurfVCylinder cylinder, other;
    cylinder.Radius = 0.4f;
    u32 hitCount = 0;
    for (u32 i = 0; i < 500; ++i) {
        SCOPED_TRACE(i);
        const GmVec3 a = getPoint(), b = getPoint(), c = getPoint();
        const auto mesh = MakeTriangle(a, b, c);
        const float length = std::exp(exponent(random));
        GmVec3 dir = getPoint();
        // Skips triangles with an area below 0.05, whose normals would be imprecise. This also
        // keeps the edge lengths that are divided by below from being zero.
        if (!dir.Normalize() || SquaredLength(Cross(b - a, c - a)) < 0.01f) continue;
        // Starts on the side that `dir` points to and moves roughly back towards the triangle,
        // with some sideways drift. Depending on the random distance, the step ends before the
        // triangle or passes it.
        const GmVec3 motion = dir * -length + getPoint() * (length * 0.2f);
        const GmVec3 from =
            (a + b + c) * (1 / 3.0f) + getPoint() * 0.5f + dir * (0.5f + length * std::fabs(unit(random)));
        const auto sweep = [&](const GmSurf& surf, const GmSurf& target) {
            SGmSurfHitSet hits;
            GmSurfSweep({ .IsTwoSided = true }, Move(surf, from, motion), { &target, {} }, {}, &hits);
            hitCount += !hits.Hits.empty();
            return hits;
        };

        ExpectFirstMeeting(sweep(sphere, *mesh), motion, [&](float time, float near) {
            const GmVec3 center = from + motion * time, corners[] = { a, b, c };
            const GmVec3 normal = mesh->Triangles[0].Plane.Normal;
            float distance = std::fabs(Dot(normal, center - a));
            // True while the center is above or below the inside of the triangle. Only then is the
            // distance to the plane also that to the triangle; otherwise the nearest edge decides.
            bool isAbove = true;
            for (u32 k = 0; k < 3; ++k)
                isAbove &= Dot(Cross(normal, corners[(k + 1) % 3] - corners[k]), center - corners[k]) >= 0;
            if (!isAbove) distance = 1e9f;
            for (u32 k = 0; k < 3 && !isAbove; ++k) {
                const GmVec3 half = (corners[(k + 1) % 3] - corners[k]) * 0.5f;
                const GmSegment edge = { corners[k] + half, half / Length(half), Length(half) };
                distance = std::min(distance, Length(center - GmSegmentClosestPoint(edge, center)));
            }
            return distance < sphere.Radius + near;
        });
        const auto meetsTriangle = [&](const SGmConvexSet& body, float time, float near) {
            // Shifts the triangle rather than the body, so the body's vertices and axes can be
            // used as they are. A shift does not change the normal.
            const GmVec3 back = -(from + motion * time);
            const GmConvexTriangle triangle({ a + back, b + back, c + back }, mesh->Triangles[0].Plane.Normal);
            GmVec3 axis;
            float depth;
            return GmConvexSeparatingAxisTest(triangle, body, near, &axis, &depth);
        };
        ExpectFirstMeeting(sweep(box, *mesh), motion,
                           [&](float time, float near) { return meetsTriangle(GmConvexBox(box.Box, {}), time, near); });
        ExpectFirstMeeting(sweep(prism, *mesh), motion, [&](float time, float near) {
            return meetsTriangle({ prism.Vertices, prism.FaceAxes, prism.EdgeAxes }, time, near);
        });
        ExpectFirstMeeting(sweep(cylinder, other), motion, [&](float time, float near) {
            const GmVec3 at = from + motion * time;
            return Length({ at.x, 0, at.z }) < cylinder.Radius + other.Radius + near && at.y < other.Height + near &&
                   at.y + cylinder.Height > -near;
        });
    }
    EXPECT_GT(hitCount, 500u);
}

TEST(GmSurfMesh, QueriesMatchATestOfEverySingleTriangle)
{
    std::mt19937 random(2);
    std::uniform_real_distribution<float> unit(-1, 1);
    const auto getPoint = [&](float size) { return GmVec3{ unit(random), unit(random), unit(random) } * size; };
    GmSurfMesh mesh;
    std::vector<std::shared_ptr<GmSurfMesh>> triangles;
    for (u32 i = 0; i < 200; ++i) {
        const GmVec3 center = getPoint(8);
        triangles.push_back(MakeTriangle(center + getPoint(1), center + getPoint(1), center + getPoint(1)));
        // Copies the corners already drawn, so that both sides of the comparison use exactly the
        // same triangles.
        mesh.Vertices.insert(mesh.Vertices.end(), triangles[i]->Vertices.begin(), triangles[i]->Vertices.end());
        mesh.Triangles.push_back({ .Plane = {}, .Vertices = { 3 * i, 3 * i + 1, 3 * i + 2 } });
    }
    mesh.Rebuild();

    const GmIso4 place = { GmMat3().RotateX(0.4f).RotateY(2), { 1, 2, 3 } };
    const GmSurfSphere sphere;
    const GmSurfAabb box;
    const GmSurfConvexPolyhedron prism;
    const GmSurfVCylinder cylinder;
    u32 hitCount = 0;
    for (u32 i = 0; i < 100; ++i)
        for (const GmSurf* surf : std::initializer_list<const GmSurf*>{ &sphere, &box, &prism, &cylinder, nullptr }) {
            const SGmSurfMoving moving = Move(surf ? *surf : sphere, getPoint(8), getPoint(9));
            const auto ask = [&](const GmSurfMesh& target, SGmSurfHitSet* hits, CFastBuffer<SGmSurfContact>* contacts) {
                const SGmSurfPlaced placed{ &target, place };
                if (!surf) return GmSurfCastRay({}, { moving.Location.Transl, moving.Motion }, placed, {}, hits);
                GmSurfSweep({}, moving, placed, {}, hits);
                GmSurfFindContacts(moving, placed, contacts);
            };
            SGmSurfHitSet byTree, byAll;
            CFastBuffer<SGmSurfContact> contactsByTree, contactsByAll;
            // Room is made before counting starts, so any bytes counted were requested by the
            // queries themselves.
            byTree.Hits.reserve(1);
            contactsByTree.reserve(triangles.size());
            const CAllocations allocations;
            ask(mesh, &byTree, &contactsByTree);
            EXPECT_EQ(allocations.GetRequestedBytes(), 0u);
            for (const auto& triangle : triangles) ask(*triangle, &byAll, &contactsByAll);
            EXPECT_EQ(contactsByTree.size(), contactsByAll.size());
            // The times must be exactly equal, whatever order the triangles are visited in.
            // Indices are not compared, because each single mesh numbers its triangle 0.
            EXPECT_EQ(byTree.GetBestTime(), byAll.GetBestTime());
            hitCount += !byTree.Hits.empty();
        }
    EXPECT_GT(hitCount, 100u);
}

TEST(GmSurfCastRay, FindsAllHitTrianglesOrOnlyTheNearest)
{
    GmSurfMesh mesh;
    // The highest triangle is neither first nor last, so finding index 1 shows that the nearest is
    // chosen by time. The ray meets y = 3 after 2 of 5, at time 0.4.
    for (const float y : { 1.0f, 3.0f, 2.0f }) {
        const u32 first = u32(mesh.Vertices.size());
        for (const GmVec3& corner : { GmVec3{ -1, y, -1 }, { 0, y, 1 }, { 1, y, -1 } }) mesh.Vertices.push_back(corner);
        mesh.Triangles.push_back({ .Plane = {}, .Vertices = { first, first + 1, first + 2 } });
    }
    mesh.Rebuild();
    const SGmSurfPlaced target{ &mesh, {} };
    const SGmRay ray = { { 0, 5, 0 }, { 0, -5, 0 } };
    SGmSurfHitSet nearest, all, none;
    all.KeepsNearest = false;
    GmSurfCastRay({}, ray, target, {}, &nearest);
    GmSurfCastRay({}, ray, target, {}, &all);
    // This ray ends at y = 3.1, just above the highest triangle.
    GmSurfCastRay({}, { { 0, 5, 0 }, { 0, -1.9f, 0 } }, target, {}, &none);
    GmSurfCastRay({}, { {}, { 0, 5, 0 } }, target, {}, &none); // this ray meets the surfaces from behind
    EXPECT_EQ(all.Hits.size(), 3u);
    ASSERT_EQ(nearest.Hits.size(), 1u);
    EXPECT_FLOAT_EQ(nearest.Hits[0].Time, 0.4f);
    EXPECT_EQ(nearest.Hits[0].Index, 1u);
    EXPECT_TRUE(none.Hits.empty());
}

TEST(GmSurfCastRay, ReportsTheIndexOfTheHitSphere)
{
    GmSurfMultiSphere spheres;
    spheres.Spheres = { { 1, { 9, 0, 0 } }, { 1, {} } };
    const SGmSurfPlaced target{ &spheres, {} };
    SGmSurfHitSet hits;
    // The ray passes the first sphere far off and enters the second at y = 1, after 4 of 8.
    GmSurfCastRay({}, { { 0, 5, 0 }, { 0, -8, 0 } }, target, {}, &hits);
    ASSERT_EQ(hits.Hits.size(), 1u);
    EXPECT_FLOAT_EQ(hits.Hits[0].Time, 0.5f);
    EXPECT_EQ(hits.Hits[0].Index, 1u);
    float distance = 0;
    // The segment is given by center, direction and half length. Its center is 3 from the origin,
    // so 2 from the sphere's surface, and a distance equal to the maximum still counts.
    EXPECT_TRUE(GmSurfFindDistanceToSpheres({}, { { 0, 3, 0 }, { 1, 0, 0 }, 1 }, 2, target, &distance));
    EXPECT_FLOAT_EQ(distance, 2);
}
