#include "plug/model/mesh/cleaning.h"

#include "tests/meshes.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <random>

namespace {

CMwNodRef<CPlugModelMesh> MakePoints(const std::vector<GmVec3>& points)
{
    const CMwNodRef<CPlugModelMesh> mesh(new CPlugModelMesh);
    mesh->Positions = points;
    return mesh;
}

// The result of a plain method, for comparison: the positions that remain, and which of them each vertex has.
struct SWelded {
    std::vector<GmVec3> Positions;
    std::vector<u32> NewIndices;
};
SWelded WeldPlainly(std::vector<GmVec3> points, float tolerance)
{
    std::vector<u32> order(points.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](u32 vertex) { return points[vertex].x; });

    const std::vector<GmVec3> original = points;
    const float squaredReach = tolerance * tolerance + 1e-5f;
    std::vector<bool> isFree(points.size(), true), isGone(points.size());
    std::vector<u32> anchors(points.size());
    for (u32 i = 0; i < order.size(); ++i) {
        const u32 anchor = order[i];
        if (isGone[anchor]) continue;
        anchors[anchor] = anchor;
        GmVec3 sum = original[anchor];
        u32 joined = 0;
        for (u32 j = i + 1; j < order.size() && original[order[j]].x - original[anchor].x < tolerance; ++j) {
            const u32 other = order[j];
            if (isGone[other] || !(SquaredLength(original[other] - original[anchor]) < squaredReach)) continue;
            isGone[other] = true;
            anchors[other] = anchor;
            sum += original[other];
            ++joined;
        }
        if (joined) points[anchor] = sum * (1.f / float(joined + 1));
    }

    SWelded welded{ {}, std::vector<u32>(points.size()) };
    if (std::ranges::find(isGone, true) == isGone.end()) return { original, order };
    for (const u32 vertex : order) {
        if (!isGone[vertex]) {
            welded.NewIndices[vertex] = u32(welded.Positions.size());
            welded.Positions.push_back(points[vertex]);
        } else
            welded.NewIndices[vertex] = welded.NewIndices[anchors[vertex]];
    }
    return welded;
}

} // namespace

TEST(MeshCleaning, WeldsVerticesThatLieTogether)
{
    const struct {
        std::vector<GmVec3> Points, Left;
    } cases[] = {
        { { { 0, 0, 0 }, { 0.5e-5f, 0.002f, 0 } }, { { 0.25e-5f, 0.001f, 0 } } },
        // The last two points are not joined, because they are more than 0.00001 apart along x.
        { { { 1, 0, 0 }, { 0, 0, 0 }, { 2e-5f, 0, 0 } }, { { 1, 0, 0 }, { 0, 0, 0 }, { 2e-5f, 0, 0 } } },
        { { { 1, 0, 0 }, { 0, 0, 0 }, { 0, 0.001f, 0 }, { 0, 0.002f, 0 } }, { { 0, 0.001f, 0 }, { 1, 0, 0 } } },
    };
    for (const auto& [points, left] : cases) {
        const auto mesh = MakePoints(points);
        WeldVertices(*mesh, {});
        ASSERT_EQ(mesh->GetVertexCount(), left.size());
        for (u32 i = 0; i < left.size(); ++i) EXPECT_LT(Length(mesh->Positions[i] - left[i]), 1e-7f) << i;
    }
}

// The points lie at random in boxes of several sizes. Some boxes are flat, or so small that many points are close
// enough to be welded.
TEST(MeshCleaning, WeldingMatchesASimpleReferenceMethod)
{
    std::mt19937 random;
    for (const GmVec3 size : { GmVec3(0, 1, 1), GmVec3(0, 0.02f, 0.5f), GmVec3(1e-4f, 0.05f, 0.05f), GmVec3(1, 1, 1),
                               GmVec3(2e-5f, 0.3f, 0) }) {
        for (const float place : { 0.f, -700.f }) {
            const auto pick = [&](float range) {
                return place + range * float(random() % 1000) / 1000; // few values, so that some points are equal
            };
            std::vector<GmVec3> points(1500);
            for (GmVec3& point : points) point = { pick(size.x), pick(size.y), pick(size.z) };
            // the last two points lie far from all others, and each other point forms a triangle with them
            points.insert(points.end(), { { 900, 0, 0 }, { 900, 9, 0 } });
            const auto mesh = MakePoints(points);
            mesh->AddPolygons(3, u32(points.size()) - 2);
            for (u32 i = 0; i < mesh->GetPolyCount(); ++i)
                std::ranges::copy(std::array{ i, mesh->GetPolyCount(), mesh->GetPolyCount() + 1 },
                                  mesh->GetPoly(i).GetVertices().begin());

            const SWelded expected = WeldPlainly(points, 1e-5f);
            WeldVertices(*mesh, {});
            EXPECT_EQ(mesh->Positions, expected.Positions) << size.x << ' ' << size.y << ' ' << place;
            if (mesh->Positions.size() == points.size()) continue;
            ASSERT_EQ(mesh->GetPolyCount(), points.size() - 2);
            for (u32 i = 0; i < mesh->GetPolyCount(); ++i)
                EXPECT_EQ(mesh->GetPoly(i).GetVertices()[0], expected.NewIndices[i]);
        }
    }
}

TEST(MeshCleaning, WeldingRemovesPolygonsThatLoseTheirArea)
{
    const auto mesh = MakePoints({ { 0, 0, 0 }, { 0, 0.002f, 0 }, { 1, 0, 0 }, { 0, 1, 0 } });
    mesh->AddPolygons(3, 2);
    mesh->PolyGroups[0].VertexIndices = { 0, 1, 2, 0, 2, 3 };
    RemoveDegeneratePolygons(*mesh, {});
    ASSERT_EQ(mesh->GetPolyCount(), 2u);
    WeldVertices(*mesh, {});
    EXPECT_EQ(mesh->GetPolyCount(), 1u);
}

TEST(MeshCleaning, DropsPolygonsWithoutArea)
{
    const auto mesh = MakePoints({ { 0, 0, 0 }, { 1, 0, 0 }, { 2, 0, 0 }, { 2, 2, 0 }, { 1, 5e-6f, 0 } });
    const std::vector<std::vector<u32>> polygons{
        { 0, 1, 3 },    // a triangle with an area
        { 0, 1 },       // too few corners
        { 0, 1, 0 },    // a corner twice
        { 0, 1, 2 },    // three corners on one line
        { 0, 1, 4 },    // a sliver
        { 0, 1, 2, 3 }, // a quad with an area, though its first three corners lie on one line
    };
    for (const auto& polygon : polygons)
        std::ranges::copy(polygon, mesh->GetPoly(mesh->AddPolygon(u32(polygon.size()))).GetVertices().begin());
    RemoveDegeneratePolygons(*mesh, {});
    ASSERT_EQ(mesh->GetPolyCount(), 2u);
    EXPECT_EQ(mesh->GetPoly(0).Lists.VertexIndices, polygons[0]);
    EXPECT_EQ(mesh->GetPoly(1).Lists.VertexIndices, polygons[5]);
}

TEST(MeshCleaning, RemovesUnusedVerticesAndMaterials)
{
    const auto mesh = MakeSquare();
    mesh->Positions.insert(mesh->Positions.begin(), { { 7, 7, 7 }, { 0, 0, 1e-6f } });
    mesh->PolyGroups[0].VertexIndices = { 3, 4, 2, 5, 1, 4 }; // the positions 1 and 2 are almost equal
    mesh->Materials.resize(3);
    CleanMesh(*mesh, {});
    EXPECT_EQ(mesh->Positions.size(), 4u);
    EXPECT_EQ(mesh->GetPolyCount(), 2u);
    EXPECT_TRUE(mesh->Materials.empty());
}

// A cube disappears if it is so small that its corners are welded, but not if the location of its mesh enlarges it.
TEST(MeshCleaning, WeldingToleranceDependsOnTheScaleOfTheLocation)
{
    GmIso4 thousandfold;
    thousandfold.Scale(1000);
    const auto small = MakeCube();
    for (GmVec3& position : small->Positions) position *= 1e-4f;
    const auto same = small->Copy();
    CleanMesh(*small, {});
    EXPECT_EQ(small->GetPolyCount(), 0u);
    CleanMesh(*same, {}, GetScaleInModel(thousandfold));
    EXPECT_EQ(same->GetPolyCount(), 6u);
}
