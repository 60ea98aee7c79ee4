/*
 * Exercises particle groups through their public calls, without a scene or renderer. Most tests
 * fill in a sub-model, make a group from it, spawn or emit particles, call Update for a chosen
 * time and then read the visual. The last two call the functions for atlas cells and births
 * directly. Settings go into the sub-model before Make, because the group is created from them.
 */
#include "scene/particles/group_kinds.h"

#include "hms/zone.h"
#include "plug/geometry/solid2_model.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/shading/effects/particle_models.h"

#include <gtest/gtest.h>

using CSubModel = CPlugParticleEmitterSubModel;

namespace {

struct ParticleGroups : testing::Test {
    ParticleGroups()
    {
        Emitter.SetActive(true, 0);
        Sub.SizeBirthUseIntensity = false;
    }
    std::unique_ptr<SSceneParticleGroup> Make() const { return SSceneParticleGroup::Create(Sub, 1); }

    // The order of these members matters: Sub refers into Model's list, and Emitter is built from
    // a Model that already holds Sub.
    const CMwNodRef<CPlugParticleEmitterModel> Model = new CPlugParticleEmitterModel;
    CSubModel& Sub = *Model->ParticleEmitterSubModels.emplace_back(new CSubModel);
    SSceneParticleEmitter Emitter{ *Model };
};

} // namespace

TEST_F(ParticleGroups, BeamsTrailBehindTheMovingEmitter)
{
    Sub.ParticleEmitterSubModel = CSubModel::EKind::OneParticle;
    Sub.StandardRenderMode = CSubModel::EStandardRender::Beam;
    Emitter.Loc.Transl = { 1, 0, 0 };
    Emitter.Vel = { 8, 0, 0 };
    const auto group = Make();
    group->AddLink(Emitter);
    for (u32 time : { 0, 16 }) { // each frame shows only its own beam
        group->Spawn(time, 0);
        EXPECT_TRUE(group->Update(time));
        const auto& lines = static_cast<const CPlugVisualIndexedLines&>(*group->GetVisual());
        ASSERT_EQ(lines.GetVertexCount(), 2u);
        // The beam reaches from the emitter back against Vel by 2 units, a quarter of 8: from x =
        // 1 to x = -1.
        EXPECT_EQ(lines.GetVertexArray()[0].Pos, (GmVec3{ -1, 0, 0 }));
        EXPECT_EQ(lines.GetVertexArray()[1].Pos, (GmVec3{ 1, 0, 0 }));
    }
    group->Spawn(32, 16);
    Emitter.SetActive(false, 0);
    // The spawn before this one still saw an active emitter. Repeating it for the same frame must
    // take that beam away again.
    group->Spawn(32, 16);
    EXPECT_FALSE(group->Update(32));
}

TEST_F(ParticleGroups, SolidParticlesNeedAModel)
{
    Sub.StandardRenderMode = CSubModel::EStandardRender::Solid;
    const CMwNodRef<CHmsZone> zone = new CHmsZone;
    for (bool hasModel : { false, true }) {
        if (hasModel) Sub.Solid2 = new CPlugSolid2Model;
        const auto group = Make();
        // A group in no zone has no solid, so both rounds set the zone and only the model makes
        // the difference.
        group->SetZone(zone.Get());
        group->EmitOne(0, Emitter, nullptr);
        EXPECT_EQ(group->Update(0), hasModel);
        EXPECT_FALSE(group->Update(1000));
    }
}

TEST_F(ParticleGroups, WaterSplashesRiseAtTheirOuterEdges)
{
    Sub.ParticleEmitterSubModel = CSubModel::EKind::MultiState;
    Sub.MultiStateRenderMode = CSubModel::EMultiStateRender::WaterSplash;
    Sub.WeightBirth = -10;
    Sub.SizeBirth = 2;
    const auto group = Make();
    SSceneParticleLink& link = group->AddLink(Emitter);
    group->EmitOne(0, Emitter, &link);
    group->EmitOne(0, Emitter, &link);
    Emitter.SetActive(false, 0);
    ASSERT_TRUE(group->Update(500));
    const std::span<const SPlugVisual3DVertex> vertices =
        static_cast<const CPlugVisual3D&>(*group->GetVisual()).GetVertexArray();
    ASSERT_EQ(vertices.size(), 8u);
    // One particle's cross-section after 0.5 s. The negative weight lifts the outer edges by 10 *
    // 0.5 * 0.5 / 2 = 1.25, while the inner edges stay at 0.
    const GmVec3 wanted[] = { { -2, 1.25f, 0 }, { -1, 0, 0 }, { 1, 0, 0 }, { 2, 1.25f, 0 } };
    for (u32 i = 0; i < 4; ++i) EXPECT_EQ(vertices[i].Pos, wanted[i]);
    EXPECT_FALSE(group->Update(1000));
}

TEST_F(ParticleGroups, AtlasAnimationPicksTheCellByParticleAge)
{
    Sub.TextureAtlas = CSubModel::ETextureAtlas::AnimatedSynchro;
    Sub.TextureAtlasCount = 8;
    Sub.TextureAtlasAnimationPeriodMs = 1000;
    Sub.TextureAtlasDimX = 4;
    Sub.TextureAtlasDimY = 2;
    // Starting from cell 2, age 875 is 7 of 8 steps into the period: 2 + 7 = 9, which wraps to 1.
    // Counted from the other side, the two rows of 4 swap, so 1 becomes 5.
    const struct {
        u32 Age;
        s32 Cell, CellFromBelow;
    } cases[] = { { 0, 2, 6 }, { 500, 6, 2 }, { 875, 1, 5 } };
    for (const auto& [age, cell, cellFromBelow] : cases) {
        Sub.TextureAtlasTopToBottom = false;
        EXPECT_EQ(ParticleAtlasIndex(Sub, age, 2), cell) << age;
        Sub.TextureAtlasTopToBottom = true;
        EXPECT_EQ(ParticleAtlasIndex(Sub, age, 2), cellFromBelow) << age;
    }
    // Without a period the start cell comes back as it is, even though TextureAtlasTopToBottom is
    // still true from the loop.
    Sub.TextureAtlasAnimationPeriodMs = 0;
    EXPECT_EQ(ParticleAtlasIndex(Sub, 500, 2), 2);
}

TEST_F(ParticleGroups, ParticlesAreBornInsideTheEmissionEllipsoid)
{
    CPlugParticleSplashModel& splash = *Sub.SplashModel;
    splash.PosType = CPlugParticleSplashModel::RandomInEllipsoid;
    splash.VelLength = 5;
    splash.VelLengthVariation = 1;
    SMotionEmission emission;
    emission.HalfSize = { 1, 2, 4 };
    emission.Loc.RotateY(1);
    emission.Loc.Transl = { 10, 20, 30 };
    u32 seed = 1;
    GmVec3 mean;
    constexpr u32 kCount = 10000;
    for (u32 i = 0; i < kCount; ++i) {
        const SMotionEmission birth = ParticleSampleBirth(splash, emission, &seed);
        // Back in the emitter's own axes, dividing by the half sizes turns the ellipsoid into a
        // unit sphere.
        const GmVec3 at = GmVec3(birth.Loc.Transl).InverseTransform(emission.Loc);
        ASSERT_LE(Length({ at.x, at.y / 2, at.z / 4 }), 1.001f);
        ASSERT_NEAR(Length(birth.Vel), 5, 1.001f);
        mean += at / float(kCount);
    }
    // Catches lopsided sampling. With points spread evenly through the volume, the mean of 10000
    // strays by only about 0.02.
    EXPECT_LT(Length(mean), 0.1f);
}
