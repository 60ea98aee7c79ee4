/*
 * Tests the search for the nearest light-mapped surface, both by itself and through its users, the
 * merged meshes and the particles. The fixture sets up a zone with a packer and a light map, and
 * Add() places meshes that have a place in that light map. A test has to call
 * PreparePackerPicking() after it has added its meshes, because the search does not find them
 * before. One test compares the results with a plain search over all triangles in double
 * precision; the others use floors whose texture coordinates are easy to work out by hand.
 */
#include "hms/packer/surfaces.h"

#include "core/gm/gm_color.h"
#include "hms/particle_node.h"
#include "tests/light_mapped.h"
#include "tests/nearly.h"
#include "tests/scenery.h"

namespace {

// The two axes have different values, so a mix-up of x and y shows in the results.
const GmScaleOffset2 kToLightMap = { { 0.5f, 0.25f }, { 0.25f, 0.5f } };

class NearestSurface : public testing::Test {
protected:
    NearestSurface()
    {
        // Packer() dereferences the zone's packer, so this has to come before SetLightMap().
        Zone.SetupVertexPacker(kSmallMapCells);
        Packer().SetLightMap(LightMap.Get());
    }

    CHmsZoneVPacker& Packer() { return *Zone.GetVertexPacker(); }
    void Add(const CMwNodRef<CPlugVisualIndexedTriangles>& mesh, const GmIso4& location)
    {
        Zone.AddItem(*Items.emplace_back(StaticItemOf(NodeOf(mesh, *Shader))), location);
        // The corpus is looked up by zone, so the item must have been added to the zone first.
        Items.back()->FindCorpus(&Zone)->GetVisCst().SetLightMapTransform(kToLightMap);
    }
    // Adds a level triangle with its right angle at `position`, and sides of 4 along x and z.
    void AddFloor(const GmVec3& position = {})
    {
        const auto mesh = RandomMesh(3);
        // These serve both as texture coordinates and, times 4, as x and z. A point (x, 0, z) of
        // an unmoved floor thus has the coordinates (x / 4, z / 4).
        const GmVec2 corners[] = { { 0, 0 }, { 0, 1 }, { 1, 0 } };
        for (u32 i = 0; i < 3; ++i) {
            mesh->GetVertexArray()[i].Pos = { corners[i].x * 4, 0, corners[i].y * 4 };
            mesh->FindVertexData<GmVec2>(EPlugVertexUsage::TexCoord0)[i] = corners[i];
        }
        mesh->ComputeBBox();
        Add(mesh, PlaceAt(position));
    }

    // Members are destroyed in reverse order, so the fixture lets go of Items first and of the
    // zone last.
    CHmsZone Zone;
    const CMwNodRef<SStandInLightMap> LightMap = new SStandInLightMap;
    const CMwNodRef<CPlugShaderApply> Shader = MakeLightMappedShader();
    std::vector<CMwNodRef<CHmsItem>> Items;
};

struct SExact {
    SExact(const GmVec3& v) : x(v.x), y(v.y), z(v.z) {}
    SExact(double x, double y, double z) : x(x), y(y), z(z) {}
    SExact operator-(const SExact& v) const { return { x - v.x, y - v.y, z - v.z }; }
    double Dot(const SExact& v) const { return x * v.x + y * v.y + z * v.z; }
    SExact Cross(const SExact& v) const { return { y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x }; }
    double x, y, z;
};

// Returns the distance to the nearest triangle that has the point straight in front of it or behind it, or `limit` if
// no such triangle is nearer than that. The triangles are made larger by `margin`, a share of their size.
double ExactDistance(std::span<const GmVec3> corners, SExact point, double limit, double margin)
{
    for (size_t i = 0; i < corners.size(); i += 3) {
        const SExact a = corners[i], toB = SExact(corners[i + 1]) - a, toC = SExact(corners[i + 2]) - a;
        const SExact normal = toB.Cross(toC), toPoint = point - a;
        // For a triangle without area this is 0. The weights then become NaN, all comparisons
        // below fail, and the triangle is skipped.
        const double squared = normal.Dot(normal);
        const double u = toPoint.Cross(toC).Dot(normal) / squared, v = toB.Cross(toPoint).Dot(normal) / squared;
        if (u >= -margin && v >= -margin && u + v <= 1 + margin)
            limit = std::min(limit, std::fabs(toPoint.Dot(normal)) / std::sqrt(squared));
    }
    return limit;
}

} // namespace

TEST_F(NearestSurface, AgreesWithASearchInDoublePrecision)
{
    constexpr float kReach = 0.5f;
    std::mt19937 random(1);
    std::vector<GmVec3> corners, points;
    for (u32 seed = 0; seed < 8; ++seed) {
        const auto mesh = RandomMesh(18, 3, seed);
        const GmIso4 location = PlaceAt(RandomPoint(random, 3), float(seed));
        Add(mesh, location);
        // ExactDistance() takes each three corners in a row as a triangle, so the vertices must
        // lie in that order in the mesh.
        for (const auto& vertex : mesh->GetVertexArray()) corners.push_back(GmVec3(vertex.Pos).MultIso4(location));
    }
    Zone.PreparePackerPicking();
    while (points.size() < 10000) points.push_back(RandomPoint(random, 4));
    std::vector<GmVec2> uvs(points.size());
    std::vector<GmVec3> positions(points.size());
    Packer().FindNearestSurfaces(uvs, points, kReach, positions);

    u32 hitCount = 0;
    for (size_t i = 0; i < points.size(); ++i) {
        // Set to what FindNearestSurfaces() writes for a miss, so that the comparison below also
        // holds for points without a surface.
        GmVec2 uv = { -1, -1 };
        GmVec3 position;
        const bool isHit = Packer().FindNearestSurface(&uv, points[i], kReach, &position);
        const double distance = isHit ? Length(position - points[i]) : kReach;
        // The search accepts points slightly outside a triangle, so its result has two bounds. It
        // must not be nearer than the triangles enlarged by 2e-4 allow, which is more than the
        // search's own tolerance of 1e-4, nor farther than the exact triangles demand.
        ASSERT_GE(distance, ExactDistance(corners, points[i], kReach, 2e-4) - 1e-4) << i;
        ASSERT_LE(distance, ExactDistance(corners, points[i], kReach, 0) + 1e-4) << i;
        ASSERT_TRUE(uv == uvs[i] && position == positions[i]) << i;
        hitCount += isHit;
    }
    // Makes sure that the points test both hits and misses in good number.
    EXPECT_GT(hitCount, 1000u);
    EXPECT_LT(hitCount, 9000u);
}

TEST_F(NearestSurface, TellsThePlaceInTheLightMap)
{
    AddFloor();
    GmVec2 uv;
    EXPECT_FALSE(Packer().FindNearestSurface(&uv, { 1, 0, 2 }, 1)) << "not prepared";
    Zone.PreparePackerPicking();
    // The point lies behind the floor, at half the allowed distance. Its coordinates are 1 / 4 =
    // 0.25 and 2 / 4 = 0.5.
    ASSERT_TRUE(Packer().FindNearestSurface(&uv, { 1, -0.5f, 2 }, 1));
    EXPECT_NEARLY(uv, kToLightMap.Map({ 0.25f, 0.5f }));
    // Here the weights are 0.5 and 0.5, whose sum of 1 is just on the long side.
    EXPECT_TRUE(Packer().FindNearestSurface(&uv, { 2, 0.5f, 2 }, 1)) << "on the edge";
    EXPECT_FALSE(Packer().FindNearestSurface(&uv, { 1, 1, 2 }, 1)) << "at the greatest distance";

    Packer().SetLightMap(nullptr);
    // Without a light map, preparing again has to leave no surfaces, although the floor is still
    // in the zone.
    Zone.PreparePackerPicking();
    EXPECT_FALSE(Packer().FindNearestSurface(&uv, { 1, 0, 2 }, 1));
    EXPECT_FALSE(LightMap->ZoneVPacker);
}

TEST_F(NearestSurface, MergedMeshesHaveTheCoordinatesOfTheLightMap)
{
    AddFloor({ 4, 8, 4 });
    AddFloor({ 8, 8, 8 });
    // Both floors lie at the same height and use the same shader, so they are expected in one
    // batch.
    SHmsVPackerBatch& batch = *Packer().GetCells()[0]->Batches.at(0);
    EXPECT_TRUE(batch.HasLightMapCoords);
    // Vertex 5 is the third corner of the second floor in the mesh, whose own coordinates are (1,
    // 0).
    EXPECT_NEARLY(batch.GetTree().Visual->FindVertexData<GmVec2>(EPlugVertexUsage::TexCoord0)[5],
                  kToLightMap.Map({ 1, 0 }));
    Items.pop_back();
    EXPECT_EQ(LightMap->ReceiverCount, 1);
}

TEST_F(NearestSurface, ParticleSpawnsAreLitByTheLightMap)
{
    AddFloor();
    Zone.PreparePackerPicking();
    const CMwNodRef<CHmsParticleNode> node = new CHmsParticleNode;
    Zone.SetParticleNode(node.Get());
    node->LockSlots()->emplace_back();
    node->UnlockSlots();
    // The third position differs from the first only in its height, 0.2 instead of 0.1, and is
    // expected to get no light.
    for (const GmVec3& position : { GmVec3{ 1, 0.1f, 1 }, GmVec3{ 3, 0.1f, 0.5f }, GmVec3{ 1, 0.2f, 1 } }) {
        SHmsParticleSpawn spawn;
        spawn.Location = PlaceAt(position);
        spawn.Normal = { 0, 1, 0 };
        node->AddSpawn(spawn);
    }
    node->Update(1000, 0.01f);

    // A colour with 0x10 in red alone has a mean of about 0.0017, which is below 1 / 32. It is
    // therefore mixed with its grey, with a share of 32 * grey, about 0.055: red becomes grey + 32
    // * grey * (3 * grey - grey), the others grey - 32 * grey * grey.
    const float grey = SrgbByteToLinear(0x10) / 3, others = grey - 32 * grey * grey + 0.0004f;
    EXPECT_NEARLY(node->Spawns[0].LightColor, (GmColor{ 1.0004f, 0.0004f, 0.0004f }));
    EXPECT_NEARLY(node->Spawns[1].LightColor, (GmColor{ grey + 64 * grey * grey + 0.0004f, others, others }));
    EXPECT_EQ(node->Spawns[2].LightColor, GmColor());
    LightMap->HasLight = false;
    // The same particle has to lose its colour, so the colour of the first update must not be
    // kept.
    node->Update(1010, 0.01f);
    EXPECT_EQ(node->Spawns[0].LightColor, GmColor());
}
