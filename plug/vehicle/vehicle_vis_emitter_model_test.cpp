/*
 * Checks how emitters are loaded from chunks that are spelled out word by word. One test loads the
 * current chunks and expects the same bytes on saving; the other loads two old layouts and
 * compares what they fill in. Both end the run of settings with the reals 1 to 14, so that a field
 * read from the wrong place shows up as a wrong number.
 */
#include "plug/vehicle/vehicle_vis_emitter_model.h"

#include "tests/chunk_words.h"
#include "tests/fixtures.h"

constexpr u32 kParticles = ClassIdOf<CPlugParticleEmitterModel>;

// Returns `words`, then the reals from 1 to 14, then `rest`.
static std::vector<SWord> AroundReals(std::vector<SWord> words, std::vector<SWord> rest = {})
{
    for (u32 i = 1; i <= 14; ++i) words.push_back(float(i));
    words.insert(words.end(), rest.begin(), rest.end());
    return words;
}

TEST(VehicleVisEmitterModel, SavesALoadedFileUnchanged)
{
    const std::vector<u8> file = MakeStoredObject(
        0x090E6002,
        AroundReals({ 1,                                            // the value of AlignToVelocity
                      0x090E6003, 7.f, 8.f, 9.f, 1.f, 2.f, 3.f,     // PositionIfVelocityAligned, BoxHalfSize
                      0x090E6004, 10, -1, -1, -1, 2, 3, 4, 1, 0, 0, // all values from Kind to NeedsSkid
                                                                    // the next line holds Location
                      0, 0, 1.f, 0, 1.f, 0, -1.f, 0, 0, 7.f, 8.f, 9.f },
                    { 0x090E6005, 1, 0x090E6006, -1 }));
    CPlugVehicleVisEmitterModel emitter;
    ASSERT_TRUE(Load(emitter, file));
    EXPECT_EQ(emitter.Kind, emitter.Exhaust);
    EXPECT_EQ(GmInt3(emitter.Wheel, emitter.Light, emitter.MaterialGroup), GmInt3(2, 3, 4));
    // The reals fall to the fields in the order of ArchiveSettings: 1 is BaseRate, 2 to 4
    // RateFactor, 5 this field, 6 to 8 ParticleVelocity, 9 to 11 VelocityFactor.
    EXPECT_EQ(emitter.AddsOneToRateInForcedSkid, 5);
    EXPECT_EQ(emitter.VelocityFactor, GmVec3(9, 10, 11));
    EXPECT_EQ(ToHex(Save(emitter)), ToHex(file));
}

TEST(VehicleVisEmitterModel, OldFilesUseOneModelForMediumAndHighQuality)
{
    const struct {
        std::vector<u8> Chunk;
        GmVec3 PositionIfVelocityAligned;
    } cases[] = {
        { MakeStoredObject(0x0A010000, AroundReals({ 1, 1, kParticles, kEnd, 2, 3, 4, 1, 0, 0, 7.f, 8.f, 9.f })), {} },
        { MakeStoredObject(0x090E6001, AroundReals({ 1, 1, kParticles, kEnd, 2, 3, 4, 1,   0,   0,   1.f,
                                                     0, 0, 0,          1.f,  0, 0, 0, 1.f, 7.f, 8.f, 9.f })),
          { 7, 8, 9 } },
    };
    for (const auto& [chunk, positionIfVelocityAligned] : cases) {
        CPlugVehicleVisEmitterModel emitter;
        ASSERT_TRUE(Load(emitter, chunk));
        const auto& [low, medium, high] = emitter.ParticleModels;
        EXPECT_TRUE(!low && medium && medium == high);
        EXPECT_EQ(emitter.Location, GmIso4({}, { 7, 8, 9 }));
        // The layout with only a position leaves this field at its default, while the one with a
        // full location copies 7, 8, 9 into it.
        EXPECT_EQ(emitter.PositionIfVelocityAligned, positionIfVelocityAligned);
    }
}
