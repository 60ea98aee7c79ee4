/*
 * Checks that effect objects survive saving and loading, that values of older layouts are
 * converted, and that derived lists come out as expected. Each test builds its object in memory or
 * fills it from bytes, passes it through the load and save helpers where needed, and compares
 * members with fixed numbers. The tests share no objects, so their order doesn't matter.
 */
#include "core/log.h"
#include "core/members/member_path.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"
#include "plug/shading/effects/lens.h"
#include "plug/shading/effects/particle_gpu.h"
#include "plug/shading/effects/particle_models.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(ParticleGpu, ConvertsLifeSizeAndIntensityOfOldFiles)
{
    const CMwNodRef<CPlugParticleGpuModel> model = new CPlugParticleGpuModel;
    ASSERT_TRUE(Load(*model, R"(
        00 60 0C 09  00 00 00 00  00 00 00 40  00 00 80 3F  00 00 80 3F  00 00 00 00   // life 2 +- 1, diameter 1
        02 60 0C 09  02 00 00 00  00 00 00 00  FF FF FF FF  00 00 80 3F  00 00 00 00  01 00 00 00  01 00 00 00
                     // the intensity falls with the fourth power of the age
                     00 00 80 40  00 00 00 00  00 00 00 00  01 00 00 00  00 00 00 00
        01 DE CA FA)"));
    // A life of 2 +- 1 runs from 1 to 3. The model keeps the longest life, 3, and the spread as a
    // share of it, (3 - 1) / 3.
    EXPECT_FLOAT_EQ(model->Params.LifeMax, 3);
    EXPECT_FLOAT_EQ(model->Params.LifeVar, 2.f / 3);
    EXPECT_FLOAT_EQ(model->Params.SizeMax, 0.5);
    EXPECT_FLOAT_EQ(model->Params.IntensityAgeOut, 0.75);
    EXPECT_FLOAT_EQ(model->Params.IntensityAgePower, 1);
    // The text is a percentage and the field a fraction, so 120 would be 1.2. The expected 0.95
    // shows that the value is capped.
    model->SetMemberText("SizeVarPCent", u"120");
    EXPECT_FLOAT_EQ(model->Params.SizeVar, 0.95f);
}

TEST(ParticleGpu, SpawnSavesOnlyTheValuesOfItsPositionKind)
{
    const CMwNodRef<CPlugParticleGpuSpawn> spawn = new CPlugParticleGpuSpawn;
    // The size with the default position kind, which must have no values of its own for the sums
    // below to hold. A sphere, with 4 values, then makes the file 16 bytes longer.
    const size_t size = Save(*spawn).size();
    for (auto [position, count] : { std::pair(CPlugParticleGpuSpawn::Sphere, 4u),
                                    { CPlugParticleGpuSpawn::Disc, 8u },
                                    { CPlugParticleGpuSpawn::Box, 6u },
                                    { CPlugParticleGpuSpawn::LocalBox, 0u } }) {
        spawn->Params.Position = position;
        const std::vector<u8> file = Save(*spawn);
        EXPECT_EQ(file.size(), size + 4 * count);
        const CMwNodRef<CPlugParticleGpuSpawn> loaded = new CPlugParticleGpuSpawn;
        ASSERT_TRUE(Load(*loaded, file));
        EXPECT_EQ(loaded->Params.Position, position);
    }
}

TEST(ParticleMaterialImpact, HasOneModelSlotPerSurface)
{
    const CMwNodRef<CPlugParticleMaterialImpactModel> impacts = new CPlugParticleMaterialImpactModel;
    impacts->ImpactModels.resize(10);
    for (u32 i : { 1, 2, 3 }) impacts->ImpactModels[i] = new CPlugParticleImpactModel;
    // Slots 1 and 2 stay equal while slot 3 differs, so sharing has one model to replace and
    // leaves two.
    impacts->ImpactModels[3]->Decal2dOpacity = 0.5f;
    const CMwNodRef<CPlugParticleMaterialImpactModel> loaded =
        LoadFile<CPlugParticleMaterialImpactModel>(SaveFile(*impacts));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->ImpactModels.size(), 45u);

    CFastBuffer<CMwNodRef<CPlugParticleImpactModel>> shared;
    EXPECT_EQ(loaded->ShareImpactModels(shared, false), 1u);
    EXPECT_EQ(shared.size(), 2u);
    EXPECT_EQ(loaded->ImpactModels[1], loaded->ImpactModels[2]);

    SMwMemberPath list;
    const u32 surface = 1;
    ASSERT_EQ(list.SetFromText(*loaded, "ImpactModels"), kParamDone);
    // Clearing a surface must empty its slot without shortening the list, because a slot's index
    // is its surface.
    EXPECT_EQ(loaded->ParamSubByPath(list, &surface), kParamDone);
    EXPECT_TRUE(!loaded->ImpactModels[1] && loaded->ImpactModels[2] && loaded->ImpactModels.size() == 45);
}

TEST(LensFlareArray, GeneratesTheSameDirtSpritesEachTime)
{
    const CMwNodRef<CPlugFxLensFlareArray> lens = new CPlugFxLensFlareArray;
    lens->Bitmap = new CPlugBitmap;
    lens->Bitmap->Atlas = new CPlugBitmapAtlas;
    lens->Bitmap->Atlas->Sprites.resize(1);
    lens->Bitmap->Atlas->Sprites[0].Id = CMwId("Dust");
    // The atlas has no sprite called Missing, so that generator adds nothing and the 100 sprites
    // expected are the default Count of the other.
    for (const char* name : { "Missing", "Dust" }) {
        lens->DirtGens.push_back(new CPlugFxLensDirtGen);
        lens->DirtGens.back()->AtlasId = CMwId(name);
    }
    const CMwNodRef<CPlugFxLensFlareArray> loaded = LoadFile<CPlugFxLensFlareArray>(SaveFile(*lens));
    ASSERT_TRUE(loaded);
    ASSERT_EQ(loaded->DirtSprites.size(), 100u);
    const SPlugFxLensDirtSprite& first = loaded->DirtSprites[0];
    EXPECT_EQ(first.X, -1);
    EXPECT_NEAR(first.Y, 0.310343, 1e-6);
    EXPECT_NEAR(std::hypot(first.SinSize, first.CosSize), 0.0291446, 1e-6);
    EXPECT_NEAR(std::atan2(first.SinSize, first.CosSize), 1.099418, 1e-5);
    EXPECT_NEAR(first.Intensity, 0.553377, 1e-6);

    const CLogCapture log;
    loaded->DirtGens[1]->Count = 0xFFFFFFFF;
    // Both entries now ask for more than the limit: the first takes all 65536 places and the
    // second gets none.
    loaded->DirtGens[0] = loaded->DirtGens[1];
    loaded->GenerateDirt();
    EXPECT_EQ(loaded->DirtSprites.size(), 65536u);
}
