/*
 * Writes car samples, reads them back and compares sizes, bytes and values, both for the two
 * formats that can be written and for the older versions that can only be read. DrivingState
 * supplies a car whose values differ from the defaults, and Written turns it into hex text that a
 * test can compare, cut short or feed to ReadCarSample again. Samples of old versions are spelled
 * out as hex, and Described turns what was read into one line of text. The last test blends two
 * states and needs no buffer.
 */
#include "scene/vehicles/visuals/car_samples.h"

#include "core/stream.h"
#include "core/text/format.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

namespace {

// Compact samples store the engine speed relative to this range, so the reader must get the same
// range as the writer: code 0 means 2500 here, but 3000 for a range that idles at 3000.
constexpr SCarRpmRange kRpm{ 2500, 11000 };

// Values other than the defaults let a test tell a value that was read from one that was left
// alone. Some do not survive exactly: a speed of 50 returns as 49.9, and a damage level of 0.6 as
// 0.66.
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

// If writing fails, this marks the test as failed but still returns the bytes, because gtest's
// ASSERT macros work only in functions that return void. The place is fixed and no events are
// passed, so two results differ only by format and state.
std::string Written(ECarSampleFormat format, const SVehicleVisState& state)
{
    CClassicBufferMemory buffer;
    EXPECT_TRUE(WriteCarSample(buffer, format, { { 1, 2, 3 }, {}, {}, {} }, state, {}, kRpm));
    return ToHex(buffer.Bytes);
}

TEST(CarSamples, StoreTheStateOfACarIn68Or17Bytes)
{
    // These are the 42 bytes of the state alone. The 26 bytes of the place come before them and
    // make up the 68.
    constexpr const char* kState = "6F 18 FF 7F 33 33 97 01 97 01 97 01 97 01 BF FF 00 00 00 7F 7F 00 7F "
                                   "7F 10 7F 10 7F 10 7F 10 2B 80 2A 7F 00 00 00 00 E4 00 03";
    const std::string written = Written(ECarSampleFormat::Full, DrivingState());
    // Converting kState to bytes and back gives it the same spacing as `written`, so that the two
    // texts can be compared.
    EXPECT_EQ(written.substr(written.size() - ToHex(Hex(kState)).size()), ToHex(Hex(kState)));
    EXPECT_EQ(Hex(written).size(), 68u);
    EXPECT_EQ(Hex(Written(ECarSampleFormat::Compact, DrivingState())).size(), 17u);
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

// A car that brakes without gas must still show its brake lights.
TEST(CarSamples, KeepTheBrakeStateWithAndWithoutGas)
{
    for (const float throttle : { 0.f, 1.f })
        for (const bool isBraking : { false, true }) {
            SVehicleVisState state = DrivingState();
            state.Throttle = throttle;
            state.IsBraking = isBraking;
            CClassicBufferMemory buffer(Hex(Written(ECarSampleFormat::Full, state)));
            SCarSample sample;
            ASSERT_TRUE(ReadCarSample(buffer, 12, kRpm, &sample));
            EXPECT_EQ(sample.State.IsBraking, isBraking) << throttle;
            EXPECT_NEAR(sample.State.Throttle, throttle, 0.01f);
        }
}

TEST(CarSamples, CompactFormatStoresTheRpmInSevenBits)
{
    // The cases are a speed inside the range, one below it, and a range of no width. 6000 gets
    // code 25 and returns as about 5966; 100 is raised to the idle speed, 2500. With Idle equal to
    // Max there is no span to divide by, and the result must be 3000.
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
        ASSERT_TRUE(WriteCarSample(buffer, ECarSampleFormat::Compact, {}, state, {}, range));
        EXPECT_EQ(buffer.Bytes.back() >> 1, code);
        buffer.SetPosition(0);
        SCarSample sample;
        ASSERT_TRUE(ReadCarSample(buffer, 13, range, &sample));
        EXPECT_NEAR(sample.State.EngineRpm, read, 1);
    }
}

// The buffer holds more bytes than the sample: reading must stop where the sample ends.
TEST(CarSamples, EachVersionReadsItsExactSize)
{
    // The bytes that the position, rotation and velocities of a car take. `kFlagged` begins with a byte of flags, which
    // is 0 here: no velocities follow.
    constexpr u32 kFlagged = 1 + 9 + 6, kFixed = 9 + 6, kFull = 26;
    // Indexed by version; entry 0 is a filler, as the loop starts at 1. Version 2, for example,
    // takes 16 bytes for the place and 22 for the state, 38 in all. The last two entries, 68 and
    // 17, are also the sizes of the two formats that can be written.
    constexpr u32 kSizes[] = { 0,          1 + 22,     kFlagged + 22, 12 + 3 + 2, kFlagged + 28, kFlagged + 30,
                               kFixed + 2, kFull + 30, kFull + 34,    kFull + 35, kFull + 42,    kFull + 42,
                               kFull + 42, kFixed + 2 };
    for (u32 version = 1; version <= 13; ++version) {
        SCOPED_TRACE(version);
        // Zeros name no parts that came off, so versions 11 and 12 end after their first 68 bytes.
        CClassicBufferMemory buffer(std::vector<u8>(200));
        if (version == 1) buffer.Bytes[0] = 1;
        SCarSample sample;
        ASSERT_TRUE(ReadCarSample(buffer, version, kRpm, &sample));
        EXPECT_EQ(buffer.GetPosition(), kSizes[version]);
    }
    CClassicBufferMemory buffer(std::vector<u8>(200));
    SCarSample sample;
    EXPECT_FALSE(ReadCarSample(buffer, 14, kRpm, &sample));
    // In versions 0 and 1, the first byte tells the form of the sample. This byte is 0 here, and there is no form 0.
    EXPECT_FALSE(ReadCarSample(buffer, 0, kRpm, &sample));
}

TEST(CarSamples, TruncatedSamplesAreRefused)
{
    SVehicleVisState wreck = DrivingState();
    wreck.PartModes[kVehicleHood] = SVehicleVisState::kDetached;
    wreck.PartPoses[kVehicleHood].Trans = { 4, 5, 6 };
    const std::vector<u8> whole = Hex(Written(ECarSampleFormat::Full, wreck));
    ASSERT_EQ(whole.size(), 68u + 19);
    // The cuts run from an empty buffer to 86 of the 87 bytes. From 68 bytes on, the fixed portion
    // is complete, yet the sample must still be refused, since the 19 bytes of its detached part
    // are missing or cut.
    for (size_t size = 0; size < whole.size(); ++size) {
        CClassicBufferMemory buffer({ whole.begin(), whole.begin() + size });
        SCarSample sample;
        EXPECT_FALSE(ReadCarSample(buffer, 12, kRpm, &sample)) << size;
        // The stored speed is 50, so a 0 here shows that the speed was not copied into `sample`
        // before the read failed.
        EXPECT_EQ(sample.State.FrontSpeed, 0);
        EXPECT_FALSE(sample.Place);
    }
    CClassicBufferMemory buffer(whole);
    SCarSample sample;
    ASSERT_TRUE(ReadCarSample(buffer, 12, kRpm, &sample));
    EXPECT_EQ(sample.State.PartPoses[kVehicleHood].Trans, GmVec3(4, 5, 6));

    buffer.SetPosition(0);
    buffer.Bytes[68] = 7; // names a part that does not exist
    // Without this reset the hood could stay detached from the read above, since values that a
    // sample does not give may keep their old contents.
    sample = {};
    ASSERT_TRUE(ReadCarSample(buffer, 12, kRpm, &sample));
    // A bad part number does not spoil the sample: the read succeeds and the part modes stay at
    // their defaults.
    EXPECT_EQ(sample.State.PartModes, (std::array<SVehicleVisState::EPartMode, 4>()));
}

// Older recordings hold velocities as plain numbers, which may be damaged. No sample may get a velocity that is
// infinite or NaN from them.
TEST(CarSamples, DamagedSamplesGiveNoInfiniteVelocity)
{
    for (u32 flags = 0; flags < 256; ++flags) {
        // Four bytes of 0xFF form a float that is NaN, so a velocity copied without a check would
        // fail the test.
        std::vector<u8> bytes(200, 0xFF);
        bytes[0] = u8(flags);
        // Velocities that are plain numbers follow a position of 9 bytes. The position is 0, so that only the
        // velocities are damaged.
        std::ranges::fill_n(bytes.begin() + 1, 9, u8(0));
        CClassicBufferMemory buffer(std::move(bytes));
        SCarSample sample;
        if (ReadCarSample(buffer, 2, kRpm, &sample)) EXPECT_TRUE(std::isfinite(sample.Place->Velocity.x)) << flags;
    }
}

// Rounds to few digits, so that small losses of precision vanish: 49.9 prints as 50. Wheels 0 and
// 2 stand for the four, and flags print as words only when they are set.
std::string Described(const SCarSample& sample)
{
    const SVehicleVisState& s = sample.State;
    const SVehicleVisState::SWheel &first = s.Wheels[0], &third = s.Wheels[2];
    return Format("%.0f m/s, %.0f rpm, steer %.1f, gas %.1f%s, horn %d, hits %d, mode %d, shift %.0f%s%s; ",
                  s.FrontSpeed, s.EngineRpm, s.Steer, s.Throttle, s.IsBraking ? " braking" : "", s.HornCount,
                  s.ImpulseCount, s.RpmUpdtMode, s.RpmOffset, s.IsJittering ? ", jitters" : "",
                  s.IsForcedSkid ? ", skids" : "") +
           Format("%.1f %.1f %.1f %d%s%s, ", first.DamperLen, first.RotAngle, first.SteerAngle, first.GroundMaterial,
                  first.SkidLevel > 0 ? " skids" : "", first.IsContact ? " touches" : "") +
           Format("%.1f %.1f %.1f %d%s%s; ", third.DamperLen, third.RotAngle, third.SteerAngle, third.GroundMaterial,
                  third.SkidLevel > 0 ? " skids" : "", third.IsContact ? " touches" : "") +
           Format("events %d %d, dirt %.1f, damage %.2f %.2f", sample.Events.ImpactLevels[0],
                  sample.Events.Materials[1], s.Dirt, s.DamageLevels[1], s.DamageLevels[8]);
}

TEST(CarSamples, ReadTheValuesOfOldVersions)
{
    const std::string speeds = "6F 18  FF 7F  33 33 ", place16(16 * 2, '0'), place15(15 * 2, '0'), place26(26 * 2, '0');
    const std::string wheels = "80 FF  FF 40 06  00 00 00  00 80 10  00 00 00 "; // jitter, steer angle, four wheels
    // `later` is the part of a sample that begins with the speeds. The first line of `later` ends with the steer angle.
    const std::string later = speeds + "00 00  00 00  17 05  00 00  BF 00 80  01 02  7F 7F 80 FF "
                                       "FF 06  00 00  00 10  00 00  CB 41 CC ";
    // Versions with the same content share an expected text, built from common pieces. `small`
    // shows 5966 rpm because its samples end in 0x32, which holds the code 25 (0x32 >> 1) from the
    // test of the compact format.
    const std::string early = "50 m/s, 6000 rpm, steer 0.0, gas 0.0, horn 2, hits 1, mode 3, shift 0, jitters; "
                              "2.0 1.6 3.1 6 skids, -2.0 3.2 0.0 16 touches; events 0 0, dirt 0.0, damage 0.00 0.00",
                      small = "0 m/s, 5966 rpm, steer 0.0, gas 0.0, horn 1, hits 2, mode 3, shift 0; 0.0 0.0 0.0 16 "
                              "skids touches, 0.0 0.0 0.0 16 skids touches; events 0 0, dirt 0.0, damage 0.00 0.00",
                      pedals = "50 m/s, 6000 rpm, steer 0.5, gas 0.5 braking, ",
                      words = pedals + "horn 2, hits 1, mode 3, shift 5000, jitters, skids; "
                                       "2.0 1.6 3.1 6 skids, -2.0 3.2 0.0 16 touches; ",
                      rest = pedals + "horn 1, hits 2, mode 3, shift 5000, jitters, skids; "
                                      "2.0 0.0 3.1 6 skids, -2.0 32.0 0.0 16 skids touches; events 1 2, ";
    const std::string fourParts(4 * 19 * 2, '0'); // the most parts that version 11 keeps, even if the sample names more
    const struct {
        u32 Version;
        std::string Bytes, Expected;
    } cases[] = {
        { 1, "01" + speeds + wheels + "43 0C", early },
        { 2, place16 + speeds + wheels + "43 0C", early },
        { 3, place15 + "95 32", small },
        { 4, place16 + speeds + wheels + "43 6C 03 00 BF 00 80 00", words + "events 0 0, dirt 0.0, damage 0.00 0.00" },
        { 5, place16 + speeds + wheels + "43 6C 07 00 BF 00 80 01 02 00",
          words + "events 1 2, dirt 0.0, damage 0.00 0.00" },
        { 6, place15 + "95 32", small },
        { 7, place26 + speeds + wheels + "43 6C 07 00 BF 00 80 01 02 00",
          words + "events 1 2, dirt 0.0, damage 0.00 0.00" },
        { 8, place26 + later, rest + "dirt 0.0, damage 0.00 0.00" },
        { 9, place26 + later + "80", rest + "dirt 0.5, damage 0.00 0.00" },
        { 10, place26 + later + "80 00 00 00 00 08 00 1E", rest + "dirt 0.5, damage 0.66 0.66" },
        { 11, place26 + later + "80 00 00 00 00 08 00 16" + fourParts, rest + "dirt 0.5, damage 0.66 0.66" },
    };
    for (const auto& [version, bytes, expected] : cases) {
        CClassicBufferMemory buffer(Hex(bytes));
        SCarSample sample;
        ASSERT_TRUE(ReadCarSample(buffer, version, kRpm, &sample)) << version;
        // The reader must use up each sample exactly. A leftover byte would put the next sample of
        // a recording out of step.
        EXPECT_EQ(buffer.GetPosition(), buffer.GetSize()) << version;
        EXPECT_EQ(Described(sample), expected) << version;
    }
}

TEST(VehicleVisState, InterpolatesBetweenTwoStates)
{
    SVehicleVisState a, b;
    // The two angles lie on either side of a wrap at 256 turns, about 1608.5. The short way from
    // 1608.3 to 0.1 leads to 1608.6, and the middle is 1608.45; a plain mean would give 804.2.
    a.Wheels[0].RotAngle = 1608.3f;
    b.Wheels[0].RotAngle = 0.1f;
    a.Velocity = { 0, 0, 10 };
    b.Velocity = { 0, 0, 20 };
    // A speed that rises evenly from 10 to 20 covers 1.5 in 100 ms, so position and velocities
    // agree. A straight line between the positions would give 0.75 halfway.
    b.Location.Transl = { 0, 0, 1.5f };
    const SVehicleVisState half = SVehicleVisState::Interpolate(a, b, 0.5f, 100, true);
    EXPECT_NEAR(half.Wheels[0].RotAngle, 1608.45f, 0.005f);
    EXPECT_NEAR(half.Location.Transl.z, 0.625f, 1e-5f); // constant acceleration: 10 t + 50 t^2 at 0.05 s
    EXPECT_EQ(half.Velocity.z, 15);
}

} // namespace
