/*
 * Checks smooth normals and the cones of ComputeFaceCull on generated surfaces. Normals are
 * compared with the shape of a sphere, or with normals computed anew after a transform. For the
 * cones, PointIn picks points inside, and the triangle planes tell which side each point sees. The
 * random numbers start from a fixed seed and share one state, so an added draw changes the rounds
 * after it.
 */
#include "core/gm/gm_plane.h"
#include "core/gm/gm_random.h"
#include "tests/surfaces.h"

#include <gtest/gtest.h>

namespace {

// Leaves out the poles, because `b` runs from 0.1 pi to 0.9 pi, so that no ring shrinks to a
// point. The radius is 1, so each position is also the outward normal.
GmVec3 SphereAt(float u, float v)
{
    const float a = 2 * kPi * u, b = kPi * (0.1f + 0.8f * v);
    return { std::sin(b) * std::cos(a), -std::sin(b) * std::sin(a), std::cos(b) };
}

// Returns a random point inside the cone.
GmVec3 PointIn(const SPlugVisualFaceCull::SCone& cone, u32* random)
{
    const auto number = [&] { return GmRandRealSeeded(random, -1, 1); };
    for (;;) {
        // Tries directions until one falls within the cone, so a very narrow cone would take many
        // attempts.
        GmVec3 direction = cone.Axis + GmVec3{ number(), number(), number() } * 2;
        if (direction.Normalize() && Dot(direction, cone.Axis) > cone.CosTerm + 1e-4f)
            return cone.Apex + direction * (0.01f + std::fabs(number()) * 10);
    }
}

} // namespace

TEST(Normals, PointOutOfASphere)
{
    const auto visual = MakeSurface(32, 16, SphereAt);
    visual->ComputeNormals();
    for (u32 i = 0; const auto& [position, normal, color] : visual->GetVertexArray()) {
        // A row has 33 vertices for 32 cells. The first and last share a place, but each gets
        // triangles from one side only, which tilts its normal.
        const bool isAtSeam = i % 33 == 0 || i % 33 == 32;
        EXPECT_GT(Dot(normal, position), isAtSeam ? 0.9f : 0.99f) << i;
        ++i;
    }
}

// After a mesh was scaled, turned or mirrored, its normals still fit its surface.
TEST(Normals, FollowAnyTransform)
{
    GmIso4 turned, stretched, mirrored;
    turned.RotateX(40 * kPi / 180).Scale(0.01f);
    stretched.SetDiagTrans({ 0.001f, 0.002f, 0.0005f }, { 5, 0, 0 }).RotateZ(1);
    mirrored.SetDiagTrans({ -2, 1, 1 }, {}).RotateY(0.5f);
    for (const GmIso4& matrix : { turned, stretched, mirrored }) {
        const auto visual = MakeSurface(64, 64, TorusAt);
        visual->ComputeNormals();
        visual->TransformByLocation(matrix);
        // Keeps the transformed normals, because ComputeNormals overwrites them below.
        const std::vector<SPlugVisual3DVertex> moved(visual->GetVertexArray().begin(), visual->GetVertexArray().end());
        for (auto& vertex : visual->GetVertexArray()) vertex.Pos *= 1000; // tiny triangles would have no normals
        visual->ComputeNormals();
        for (u32 i = 0; i < moved.size(); ++i)
            ASSERT_GT(Dot(moved[i].Normal, visual->GetVertexArray()[i].Normal), 0.99f) << i;
    }
}

// From within each cone that ComputeFaceCull finds, all triangles show the same side, even if the surface is not flat.
TEST(FaceCull, AllTrianglesShowTheSameSideToPointsInACone)
{
    u32 random = 7, found = 0;
    for (u32 round = 0; round < 400; ++round) {
        const float bend = GmRandRealSeeded(&random, 0, 1.2f), size = GmRandRealSeeded(&random, 0.1f, 3);
        const auto visual = MakeSurface(1 + round % 4, 1 + round % 3, [&](float u, float v) {
            return GmVec3{ u, v, GmRandRealSeeded(&random, 0, bend) } * size;
        });
        if (!visual->ComputeFaceCull()) continue;
        ++found;
        const auto vertices = visual->GetVertexArray();
        const auto& indices = visual->GetIndices();
        for (u32 k = 0; k < 40; ++k) {
            const GmVec3 behind = PointIn(visual->GetFaceCull()->Backs, &random);
            const GmVec3 before = PointIn(visual->GetFaceCull()->Fronts, &random);
            for (size_t i = 0; i < indices.size(); i += 3) {
                GmPlane plane;
                if (!plane.SetFromPoints(vertices[indices[i]].Pos, vertices[indices[i + 1]].Pos,
                                         vertices[indices[i + 2]].Pos))
                    continue;
                // Distances are negative behind a plane; the small tolerance allows for rounding.
                ASSERT_LT(plane.GetDistance(behind), 1e-4f) << round;
                ASSERT_GT(plane.GetDistance(before), -1e-4f) << round;
            }
        }
    }
    // Rounds without cones are skipped, so this makes sure that more than half of the 400 were
    // tested.
    EXPECT_GT(found, 200u);
}

TEST(FaceCull, ClosedMeshesHaveNoCones)
{
    // A torus faces all six axis directions, so FindFaceCull gives up before it searches for
    // cones.
    const auto visual = MakeSurface(16, 16, TorusAt);
    EXPECT_FALSE(visual->ComputeFaceCull());
    EXPECT_FALSE(visual->GetFaceCull());
}
