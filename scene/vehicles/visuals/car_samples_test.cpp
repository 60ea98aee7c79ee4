#include "scene/vehicles/visuals/car_samples.h"

#include "core/stream.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

namespace {

constexpr SCarRpmRange kRpm{ 2500, 11000 };

SVehicleVisState DrivingState()
{
    SVehicleVisState state;
    state.FrontSpeed = 50;
    state.EngineRpm = 6000;
    state.Steer = 0.5f;
    state.Throttle = 1;
    state.RpmOffset = -5000;
    state.Dirt = 0.5f;
    state.DamageLevels = { 0, 0.3f, 0.6f, 1, 0, 0, 0, 0, 1 };
    for (SVehicleVisState::SWheel& wheel : state.Wheels) {
        wheel.RotAngle = 10;
        wheel.GroundMaterial = 16;
        wheel.IsContact = true;
    }
    return state;
}

std::string Written(ECarSample format, const SVehicleVisState& state)
{
    CClassicBufferMemory buffer;
    EXPECT_TRUE(WriteCarSample(buffer, format, { { 1, 2, 3 }, {}, {}, {} }, state, {}, kRpm));
    return ToHex(buffer.Bytes);
}

TEST(CarSamples, KeepACarInFewBytes)
{
    constexpr const char* kState = "6F 18 FF 7F 33 33 97 01 97 01 97 01 97 01 BF FF 00 00 00 7F 7F 00 7F "
                                   "7F 10 7F 10 7F 10 7F 10 2B 80 2A 7F 00 00 00 00 E4 00 03";
    const std::string written = Written(ECarSample::Full, DrivingState());
    EXPECT_EQ(written.substr(written.size() - ToHex(Hex(kState)).size()), ToHex(Hex(kState)));
    EXPECT_EQ(Hex(written).size(), 68u);
    EXPECT_EQ(Hex(Written(ECarSample::Compact, DrivingState())).size(), 17u);
    for (u32 kind = 0; kind < 4; ++kind) EXPECT_EQ(GetCarSampleSize(kind), (std::array{ 68u, 17u, 68u, 0u })[kind]);

    CClassicBufferMemory buffer(Hex(written));
    SCarSample sample;
    ASSERT_TRUE(ReadCarSample(buffer, 12, kRpm, &sample));
    EXPECT_NEAR(sample.State.FrontSpeed, 49.9, 0.01);
    EXPECT_EQ(sample.Place->Position, GmVec3(1, 2, 3));
    EXPECT_TRUE(sample.State.Wheels[3].IsContact);
    EXPECT_EQ(sample.State.DamageLevels[2], 0.66f);
    EXPECT_EQ(sample.State.RpmOffset, -5000);
}

TEST(CarSamples, TellTheEngineInSevenBits)
{
    const struct {
        SCarRpmRange Range;
        float Rpm;
        u8 Code;
        float Read;
    } cases[] = { { kRpm, 6000, 25, 5966 }, { kRpm, 100, 0, 2500 }, { { 3000, 3000 }, 6000, 0, 3000 } };
    for (const auto& [range, rpm, code, read] : cases) {
        SCOPED_TRACE(rpm);
        SVehicleVisState state;
        state.EngineRpm = rpm;
        CClassicBufferMemory buffer;
        ASSERT_TRUE(WriteCarSample(buffer, ECarSample::Compact, {}, state, {}, range));
        EXPECT_EQ(buffer.Bytes.back() >> 1, code);
        buffer.SetPosition(0);
        SCarSample sample;
        ASSERT_TRUE(ReadCarSample(buffer, 13, range, &sample));
        EXPECT_NEAR(sample.State.EngineRpm, read, 1);
    }
}

// Recordings hold one sample after the other, so a wrong size would spoil all that follow.
TEST(CarSamples, OfEveryVersionTakeTheirOwnBytes)
{
    constexpr u32 kFlagged = 1 + 9 + 6, kFixed = 9 + 6, kFull = 26; // all flags are 0, so there are no velocities
    constexpr u32 kSizes[] = { 0,          1 + 22,     kFlagged + 22, 12 + 3 + 2, kFlagged + 28, kFlagged + 30,
                               kFixed + 2, kFull + 30, kFull + 34,    kFull + 35, kFull + 42,    kFull + 42,
                               kFull + 42, kFixed + 2 };
    for (u32 version = 1; version <= 13; ++version) {
        SCOPED_TRACE(version);
        CClassicBufferMemory buffer(std::vector<u8>(200));
        if (version == 1) buffer.Bytes[0] = 1;
        SCarSample sample;
        ASSERT_TRUE(ReadCarSample(buffer, version, kRpm, &sample));
        EXPECT_EQ(buffer.GetPosition(), kSizes[version]);
    }
    CClassicBufferMemory buffer(std::vector<u8>(200));
    SCarSample sample;
    EXPECT_FALSE(ReadCarSample(buffer, 14, kRpm, &sample));
    EXPECT_FALSE(ReadCarSample(buffer, 0, kRpm, &sample)); // which names version 0 itself
}

TEST(CarSamples, ThatAreDamagedChangeNothing)
{
    SVehicleVisState wreck = DrivingState();
    wreck.PartModes[kVehicleHood] = SVehicleVisState::kDetached;
    wreck.PartPoses[kVehicleHood].Trans = { 4, 5, 6 };
    const std::vector<u8> whole = Hex(Written(ECarSample::Full, wreck));
    ASSERT_EQ(whole.size(), 68u + 19);
    for (size_t size = 0; size < whole.size(); ++size) {
        CClassicBufferMemory buffer({ whole.begin(), whole.begin() + size });
        SCarSample sample;
        EXPECT_FALSE(ReadCarSample(buffer, 12, kRpm, &sample)) << size;
        EXPECT_EQ(sample.State.FrontSpeed, 0);
        EXPECT_FALSE(sample.Place);
    }
    CClassicBufferMemory buffer(whole);
    SCarSample sample;
    ASSERT_TRUE(ReadCarSample(buffer, 12, kRpm, &sample));
    EXPECT_EQ(sample.State.PartPoses[kVehicleHood].Trans, GmVec3(4, 5, 6));

    buffer.SetPosition(0);
    buffer.Bytes[68] = 7; // there is no such part
    sample = {};
    ASSERT_TRUE(ReadCarSample(buffer, 12, kRpm, &sample));
    EXPECT_EQ(sample.State.PartModes, (std::array<SVehicleVisState::EPartMode, 4>()));
}

TEST(VehicleVisState, MeetsBetweenTwoStates)
{
    SVehicleVisState a, b;
    a.Wheels[0].RotAngle = 1608.3f;
    b.Wheels[0].RotAngle = 0.1f;
    a.Velocity = { 0, 0, 10 };
    b.Velocity = { 0, 0, 20 };
    b.Location.Transl = { 0, 0, 1.5f };
    const SVehicleVisState half = SVehicleVisState::Interpolate(a, b, 0.5f, 100, true);
    EXPECT_NEAR(half.Wheels[0].RotAngle, 1608.45f, 0.005f);
    EXPECT_NEAR(half.Location.Transl.z, 0.625f, 1e-5f); // constant acceleration: 10 t + 50 t^2 at 0.05 s
    EXPECT_EQ(half.Velocity.z, 15);
}

} // namespace
