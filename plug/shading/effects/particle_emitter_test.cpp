#include "plug/shading/effects/particle_emitter.h"

#include "curve/envelope.h"
#include "plug/shading/effects/particle_models.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

#include <bit>

namespace {

struct SWords {
    std::vector<u8> Bytes;

    SWords& operator<<(u32 word)
    {
        for (u32 shift = 0; shift < 32; shift += 8) Bytes.push_back(u8(word >> shift));
        return *this;
    }
    SWords& operator<<(float value) { return *this << std::bit_cast<u32>(value); }
};

} // namespace

TEST(ParticleEmitter, TakesBirthValuesFromEnvelopesOfOldFiles)
{
    SWords file;
    file << 0x0805A001u << kNone << 0.5f; // shader, ratio of the sides
    for (u32 i = 1; i <= 21; ++i) {       // 21 envelopes; the first key of each has the envelope's number as its value
        // the values of the envelope's four keys
        file << i << 0x05036000u << 0x05036000u << float(i) << 0.f << 0.f << 0.f;
        file << 0.2f << 0.8f << 0.f << 0.f << 0u << kEnd; // places of the keys, then no modulation
    }
    file << kEnd;
    const CMwNodRef<CPlugParticleEmitterSubModel> sub = new CPlugParticleEmitterSubModel;
    ASSERT_TRUE(Load(*sub, file.Bytes));
    const std::pair<const char*, float> members[] = {
        { "SizeBirthRatioXY", 0.5f },
        { "Life", 1 },
        { "SpawnPeriod", 2 },
        { "SizeBirth", 3 },
        { "WeightBirth", 5 },
        { "RollSpeedBirth", 6 },
        { "TransparencyBirth", 8 },
        { "LifeVariation", 9 },
        { "SizeBirthVariation", 11 },
        { "WeightBirthVariation", 13 },
        { "RollSpeedBirthVariation", 14 },
    };
    for (const auto& [name, value] : members) EXPECT_EQ(Member<float>(*sub, name), value) << name;
    EXPECT_EQ(sub->SizeOverLife->KeyFrameValue0, 16);
    EXPECT_EQ(sub->TransparencyOverLife->KeyFrameValue0, 20);
}

TEST(ParticleEmitter, OldValuesSurviveSavingInTheNewFormat)
{
    SWords file;
    file << 0x0805A011u << kNone << kNone << 0.5f << 0.25f << 0.75f;  // no material, no shader, ratio, pivot
    file << 10.f << 11.f << 12.f << 13.f << kNone << 1u << 1u << 77u; // splash angles, colours, count
    for (u32 i = 0; i < 13; ++i) file << float(20 + i);               // the values from the period to the transparency
    // no curves over life, then the kind and the rendering, with an unused value behind each
    file << kNone << kNone << 1u << 0u << 7u << 0u;
    // an unknown SpawnCond, SpawnMinDist, two unused values, the scales with a kind of rendering between them, friction
    file << 9u << 3.f << 0.f << 0u << 4.f << 7u << 5.f << 6.f << 7.f;
    file << kNone << 1u << 1u << 8u << 0u;
    file << 0x0805A01Eu << 2500.f << 0x0805A01Cu << 2u << 4u << 3u << 1u << kEnd;

    const CMwNodRef<CPlugParticleEmitterModel> model = new CPlugParticleEmitterModel;
    model->Id = CMwId("Smoke");
    model->ParticleEmitterSubModels.push_back(new CPlugParticleEmitterSubModel);
    ASSERT_TRUE(Load(*model->ParticleEmitterSubModels[0], file.Bytes));

    const CMwNodRef<CPlugParticleEmitterModel> loaded = LoadFile<CPlugParticleEmitterModel>(SaveFile(*model));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->GetIdName(), "Smoke");
    ASSERT_EQ(loaded->ParticleEmitterSubModels.size(), 1u);
    const CPlugParticleEmitterSubModel& sub = *loaded->ParticleEmitterSubModels[0];
    EXPECT_EQ(sub.SplashModel->YawVariation, 13);
    EXPECT_TRUE(sub.SplashModel->OrientationOffset);
    EXPECT_EQ(sub.MaxParticleCount, 77u);
    EXPECT_EQ(sub.SpawnPeriod, 20);
    EXPECT_EQ(sub.WeightBirth, 27);
    EXPECT_EQ(sub.TransparencyBirthVariation, 32);
    EXPECT_EQ(sub.MultiStateRenderMode, CPlugParticleEmitterSubModel::EMultiStateRender::GrassMarks);
    EXPECT_EQ(sub.SpawnCond, CPlugParticleEmitterSubModel::ESpawnCond::None);
    EXPECT_EQ(sub.FluidFrictionBirthVariation, 7);
    EXPECT_EQ(sub.CircularTrailVertPerPartCount, 8u);
    EXPECT_EQ(sub.ViewDistMax, 50);
    EXPECT_EQ(sub.TextureAtlasCount, 12u);
}

TEST(ParticleEmitter, SoloDeactivatesTheOtherSubModels)
{
    const CMwNodRef<CPlugParticleEmitterModel> model = new CPlugParticleEmitterModel;
    for (int i = 0; i < 4; ++i) model->ParticleEmitterSubModels.push_back(new CPlugParticleEmitterSubModel);
    const auto write = [&](const std::string& path, const char16_t* value) {
        EXPECT_EQ(model->SetMemberText("ParticleEmitterSubModels" + path, value), 0);
        std::string states;
        for (const auto& sub : model->ParticleEmitterSubModels) states += "-a?S"[2 * sub->IsSolo + sub->IsActive];
        return states;
    };
    EXPECT_EQ(write("[2].IsSolo", u"True"), "--S-");
    EXPECT_EQ(write("[0].IsActive", u"True"), "a-S-");
    EXPECT_EQ(write("[1].IsSolo", u"True"), "-S--");
    EXPECT_EQ(write("[3].IsSolo", u"False"), "aaaa");
}
