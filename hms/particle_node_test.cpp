/*
 * Tests a particle node through its public interface: which spawns it accepts, when delayed ones
 * appear, what light they take, how it samples skinned meshes, and which zone owns it. The fixture
 * gives each test a fresh node with one emitter slot, already placed in a zone. Spawns go in
 * through AddSpawn() or AddSpawnOverInterval(), and Update() then brings out those that are due
 * and lights them.
 */
#include "hms/particle_node.h"

#include "core/gm/gm_random.h"
#include "tests/nearly.h"
#include "tests/scenery.h"

#include <cstring>

namespace {

// Node is declared before Zone, so the zone is destroyed first, while the node still exists.
class ParticleNode : public testing::Test {
protected:
    ParticleNode()
    {
        Zone.SetParticleNode(Node.Get());
        SetEmitter(0);
    }
    void SetEmitter(float delay)
    {
        SHmsParticleSlot slot;
        slot.Model.BirthBegin = delay;
        *Node->LockSlots() = { slot };
        // A second lock must yield null while the first one is held, so the slots are written
        // before this check and unlocked after it.
        EXPECT_FALSE(Node->LockSlots());
        Node->UnlockSlots();
    }

    const CMwNodRef<CHmsParticleNode> Node = new CHmsParticleNode;
    CHmsZone Zone;
};

// Triangle i lies at the height i. Each vertex has three joints: two of its own, and joint 9 with half of the weight.
CMwNodRef<CPlugVisualIndexedTriangles> SkinnedTriangles(const std::vector<float>& areas)
{
    const auto mesh = RandomMesh(u32(areas.size() * 3));
    mesh->SetSkinInfluenceCount(3);
    // The counter is a u8 and also serves as a joint number, so a mesh may have at most 255
    // vertices.
    for (u8 i = 0; i < mesh->GetVertexCount(); ++i) {
        // The legs of the right angle are 2 * area and 1 long, which gives exactly the wanted
        // area: for 5, 10 * 1 / 2.
        mesh->GetVertexArray()[i].Pos = { i % 3 == 1 ? 2 * areas[i / 3] : 0, float(i / 3), float(i % 3 == 2) };
        const struct {
            u8 Joints[4];
            float Weights[2];
        } skin = { { i, u8(20 + i), 9 }, { 0.4f, 0.1f } };
        std::memcpy(&mesh->GetSkin()->Vertices[i * sizeof skin], &skin, sizeof skin);
    }
    return mesh;
}

} // namespace

TEST_F(ParticleNode, SpawnsWithoutEmitterOrParticlesAreDropped)
{
    SHmsParticleSpawn spawns[4];
    spawns[0].Slot = 1;
    spawns[1].Params.Spawn = CPlugParticleGpuSpawn::Continuous;
    spawns[2].Params.cParticleSplash = 0;
    for (const SHmsParticleSpawn& spawn : spawns) Node->AddSpawn(spawn);
    Node->AddSpawnOverInterval(spawns[3], 0); // ignored, because the Interval of this spawn is 0
    EXPECT_EQ(Node->Spawns.size(), 1u);
    Node->Clear();
    Node->AddSpawn(spawns[3]);
    EXPECT_TRUE(Node->Spawns.empty());
}

TEST_F(ParticleNode, DelayedSpawnsComeWhenTheyAreDue)
{
    SHmsParticleSpawn spawn;
    spawn.SpreadDuration = 0.1f;
    // At 50,000 seconds, neighbouring floats are 1/256 s apart, so a clock kept in float seconds
    // would miss these steps of a millisecond.
    for (u32 now : { 1000u, 50000000u }) {
        SetEmitter(0.0011f);
        Node->AddSpawnOverInterval(spawn, now);
        Node->Update(now + 1, 0.001f);
        Node->Update(now + 2, 0);
        EXPECT_TRUE(Node->Spawns.empty());
        Node->Update(now + 2, 0.001f);
        EXPECT_EQ(Node->Spawns.size(), 1u);
    }
    SetEmitter(0.001f);
    Node->AddSpawnOverInterval(spawn, 0);
    EXPECT_EQ(Node->Spawns.size(), 1u);
}

TEST_F(ParticleNode, SpawnsTakeTheAmbientLightUnlessTheyAreGivenAColour)
{
    SHmsParticleSpawn spawn;
    Node->AddSpawn(spawn);
    spawn.GivenLightColor = { 0, 1, 0 };
    Node->AddSpawn(spawn);
    // The colour stays set, but with x at 0 the third spawn must take the ambient light all the
    // same.
    spawn.GivenLighting.x = 0;
    Node->AddSpawn(spawn);
    const auto expectAmbient = [&](const GmColor& ambient) {
        Node->Update(1000, 0.01f);
        EXPECT_NEARLY(Node->Spawns[0].LightColor, ambient);
        EXPECT_EQ(Node->Spawns[1].LightColor, spawn.GivenLightColor);
        EXPECT_NEARLY(Node->Spawns[2].LightColor, ambient);
    };
    expectAmbient({});

    CHmsLight light;
    light.SetMainGxLight(new GxLightAmbient);
    light.GetMainGxLight()->Color = { 1, 0.5f, 0 };
    light.GetMainGxLight()->Intensity = 2;
    light.PlaceInZone(&Zone, {});
    // The colour is converted from sRGB to linear before the intensity scales it: 0.5 becomes
    // 0.214041, and twice that is 0.428082.
    expectAmbient({ 2, 0.428082f, 0 });
    light.GetMainGxLight()->Flags.DoLighting = false;
    expectAmbient({});
}

TEST_F(ParticleNode, SurfaceSamplesFollowTheAreaOfEachTriangle)
{
    GmRandSeed(1); // the same samples in every run
    const auto mesh = SkinnedTriangles({ 1, 2, 5 });
    const s32 index = Node->GetSurfaceSampler(*mesh);
    ASSERT_EQ(index, 0);
    float counts[3] = {};
    for (const SHmsSurfaceSample& sample : Node->GetSamplers()[0].Samples) {
        const long triangle = std::lround(sample.Position.y);
        ++counts[triangle];
        const float third = 1 - sample.Weights[0] - sample.Weights[1];
        // Joint 9 has half of the weight at each corner, so it comes first everywhere. The nearest
        // corner counts for at least a third, so its own joint has at least 0.4 / 3 = 0.133, more
        // than the 0.1 that a joint from 20 on can reach.
        ASSERT_TRUE(sample.Weights[0] >= 0.5f && sample.Weights[1] + 1e-6f >= third && third > 0);
        ASSERT_TRUE(sample.Joints[0] == 9 && sample.Joints[1] / 3 == triangle);
    }
    // The areas add up to 8, so 65536 samples make 8192 for each unit of area.
    EXPECT_NEAR(counts[0] / 8192, 1, 0.02);
    EXPECT_NEAR(counts[1] / 8192, 2, 0.04);
    EXPECT_NEAR(counts[2] / 8192, 5, 0.1);

    // Both users are fetched before the loop starts and share one sampler, so the samples must
    // outlast the first release.
    for (s32 user : { index, Node->GetSurfaceSampler(*mesh) }) {
        EXPECT_EQ(Node->GetSamplers().back().Samples.size(), 65536u);
        Node->ReleaseSurfaceSampler(&user);
        EXPECT_EQ(user, -1);
    }
    EXPECT_EQ(mesh->GetRefCount(), 1u);
    EXPECT_EQ(Node->GetSurfaceSampler(*SkinnedTriangles({ 1 })), 0);
}

TEST_F(ParticleNode, EmptyUnskinnedAndDamagedMeshesAreNotSampled)
{
    const auto broken = SkinnedTriangles({ 1 });
    // The mesh has the vertices 0 to 2, so index 3 points behind them.
    broken->GetIndices()[2] = 3;
    for (const auto& mesh : { SkinnedTriangles({ 0, 0 }), SkinnedTriangles({}), RandomMesh(3), broken })
        EXPECT_EQ(Node->GetSurfaceSampler(*mesh), -1);
}

TEST_F(ParticleNode, BelongsToOneZone)
{
    {
        CHmsZone other;
        other.SetParticleNode(Node.Get());
        EXPECT_EQ(Node->Zone, &Zone);
        // The other zone gets the node only after the first one has let go of it.
        Zone.SetParticleNode(nullptr);
        other.SetParticleNode(Node.Get());
        EXPECT_EQ(Node->Zone, &other);
    }
    EXPECT_FALSE(Node->Zone);
}
