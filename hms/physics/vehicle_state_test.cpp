/*
 * Checks the byte layouts of packed vehicle states, and what a track shows of the states it has
 * received. The packing tests compare bytes, sizes and read positions. The track tests pack each
 * state, hand it to AddState() with a time and a clock, and then ask GetState() for the shown
 * place. GetState() also sets the mode that the next AddState() acts on, so the order of the calls
 * within a test is part of what it checks.
 */
#include "hms/physics/vehicle_state_track.h"

#include "tests/fixtures.h"

#include <gtest/gtest.h>

using enum EVehicleStateKind;

static std::vector<u8> Packed(const SVehicleState& state, EVehicleStateKind kind = Full)
{
    CClassicBufferMemory buffer;
    EXPECT_TRUE(PackVehicleState(buffer, state, kind));
    return buffer.Bytes;
}

TEST(VehicleState, HasTwoFixedLayouts)
{
    // The expected bytes add up to 9 + 6 = 15 for Compact and 12 + 6 + 4 + 4 = 26 for Full.
    const SVehicleState state = { { 1, 0, -1 }, GmQuat().SetRotY(kPi / 2), { 0, -10, 0 }, {} };
    EXPECT_EQ(ToHex(Packed(state, Compact)), ToHex(Hex("80 F3 01 80 00 00 7F 0D FE  FF 3F FF 3F 00 00")));
    EXPECT_EQ(ToHex(Packed(state)), ToHex(Hex("0000803F 00000000 000080BF  FF 3F FF 3F 00 00  FE08C100  00800000")));
    for (EVehicleStateKind kind : { Compact, Full }) {
        CClassicBufferMemory buffer(Packed(state, kind));
        // The velocity begins at 7, so that a Compact record passes only if reading it sets the
        // velocity to zero instead of leaving it alone.
        SVehicleState read = { {}, {}, { 7, 7, 7 }, {} };
        ASSERT_TRUE(UnpackVehicleState(buffer, &read, kind));
        EXPECT_LT(Length(read.Position - state.Position), 0.003f);
        EXPECT_NEAR(read.Orientation.y, state.Orientation.y, 1e-4f);
        EXPECT_NEAR(read.Velocity.y, kind == Full ? -10 : 0, 0.01f);
    }
}

TEST(VehicleState, FlagsSayWhatARecordHolds)
{
    // Both beginnings take 15 bytes: 9 + 6 for `fixed` and 12 + 3 for `exact`. With the flags byte
    // that makes 16. Each `down` adds 12 bytes and each `packedDown` 4, so "70" with two packed
    // vectors ends at 24. The same 28 bytes give their one vector to the angular velocity under
    // "61", but to the velocity under "A1".
    const std::string fixed = "80F401 800000 800000  FF3F FF3F 0000 ", exact = "0000803F 00000000 00000000  3F 3F 00 ";
    const std::string down = "00000000 000020C1 00000000 ", packedDown = "FE08C100 ";
    const struct {
        std::string Record;
        u32 Size;
        float Velocity, AngularVelocity;
    } cases[] = {
        { "00" + fixed, 16, 0, 0 },
        { "20" + fixed + down, 28, -10, 0 },
        { "60" + fixed + down + down, 40, -10, -10 },
        { "30" + exact + packedDown, 20, -10, 0 },
        { "70" + exact + packedDown + packedDown, 24, -10, -10 },
        { "21" + fixed, 16, 0, 0 },
        { "41" + fixed, 16, 0, 0 },
        { "61" + fixed + down, 28, 0, -10 },
        { "A1" + fixed + down, 28, -10, 0 },
    };
    for (const auto& [record, size, velocity, angularVelocity] : cases) {
        SCOPED_TRACE(record);
        for (bool isGiven : { false, true }) {
            // The extra byte EE lets a reader that goes too far show up as a wrong position
            // instead of a failure.
            CClassicBufferMemory buffer(Hex(record + "EE"));
            // If the flags are given, reading starts at 1, behind the flags byte. Both ways must
            // end at the same position.
            buffer.SetPosition(isGiven);
            SVehicleState state;
            ASSERT_TRUE(UnpackVehicleStateFlagged(buffer, &state, isGiven ? buffer.Bytes[0] : kReadFlagsFromBuffer));
            EXPECT_EQ(buffer.GetPosition(), size);
            EXPECT_NEAR(state.Position.x, 1, 1e-4f);
            EXPECT_NEAR(state.Orientation.y, 0.707f, 0.01f);
            EXPECT_NEAR(state.Velocity.y, velocity, 0.01f);
            EXPECT_NEAR(state.AngularVelocity.y, angularVelocity, 0.01f);
        }
        CClassicBufferMemory cut(Hex(record));
        cut.Bytes.pop_back();
        SVehicleState state;
        EXPECT_FALSE(UnpackVehicleStateFlagged(cut, &state));
        // Not even the flags byte may be consumed when the record is cut short.
        EXPECT_EQ(cut.GetPosition(), 0u);
    }
}

namespace {

struct VehicleStateTrack : testing::Test {
    // `now` defaults to the time of the state, as if it had arrived without delay. The record is
    // Full, but the track uses its velocity only after gaps of more than 500 ms.
    bool Add(u32 time, const GmVec3& position, std::optional<u32> now = {}, float yaw = 0, const GmVec3& velocity = {})
    {
        CClassicBufferMemory buffer(Packed({ position, GmQuat().SetRotY(yaw), velocity, {} }));
        return Track.AddState(buffer, time, Full, now.value_or(time));
    }
    // Adds x = 0, 5, 10 and 15, with yaw 0 to 0.6. Gaps of 500 ms just do not count as rare, so
    // the track computes the 10 m/s from the positions; the packed velocities are zero.
    void DriveAt10MetresASecond(u32 start = 0)
    {
        for (u32 i = 0; i < 4; ++i) ASSERT_TRUE(Add(start + 500 * i, { 5.f * float(i), 0, 0 }, {}, 0.2f * float(i)));
    }
    // Not a plain getter: it can switch the track to extrapolating, which makes the next Add()
    // start a blend.
    float XAt(u32 time) { return Track.GetState(time).value().Position.x; }

    SVehicleStateTrack Track;
};

} // namespace

TEST_F(VehicleStateTrack, DamagedRecordsAddNothing)
{
    std::vector<u8> cut = Packed({});
    cut.pop_back();
    const std::pair<std::vector<u8>, EVehicleStateKind> cases[] = {
        { cut, Full },
        { Packed({}), EVehicleStateKind(2) },
        { Packed({ { 0, std::nanf(""), 0 }, {}, {}, {} }), Full },
        { Packed({ { 0, 1e27f, 0 }, {}, {}, {} }), Full },
    };
    for (const auto& [bytes, kind] : cases) {
        CClassicBufferMemory buffer(bytes);
        EXPECT_FALSE(Track.AddState(buffer, 100, kind, 100));
        EXPECT_FALSE(Track.GetState(100));
    }
}

TEST_F(VehicleStateTrack, InterpolatesThenGuessesForHalfASecond)
{
    // The second start lies 1200 ms before the clock wraps, so the states are at -1200, -700, -200
    // and 300. This works because times are compared by their signed difference.
    for (u32 start : { 0u, -1200u }) {
        Track = {};
        DriveAt10MetresASecond(start);
        EXPECT_NEAR(XAt(start + 1250), 12.5f, 1e-4f);
        EXPECT_NEAR(Track.GetState(start + 1250)->Orientation.GetAxisZ().x, std::sin(0.5f), 1e-3f);
        EXPECT_NEAR(XAt(start + 1600), 16, 1e-4f);
        // 100 ms past a gap of 500 ms turns by a factor of 1.2: 0.4 + 0.2 * 1.2 = 0.64.
        EXPECT_NEAR(Track.GetState(start + 1600)->Orientation.GetAxisZ().x, std::sin(0.64f), 1e-3f);
        // The guess stops 500 ms after the newest state: 15 + 10 * 0.5 = 20.
        EXPECT_NEAR(XAt(start + 2100), 20, 1e-4f);
        EXPECT_NEAR(XAt(start + 9000), 20, 1e-4f);
    }
}

// A server may pass on one state a second, and each of them a second late.
TEST_F(VehicleStateTrack, MovesOnBetweenRareStates)
{
    for (const u32 gap : { 600, 1000 }) {
        Track = {};
        for (u32 now = 1000; now < 8000; now += 10) {
            const float sent = float(now - 1000) / 100;
            if (now % gap == 0) ASSERT_TRUE(Add(now - 1000, { sent, 0, 0 }, now, 0, { 10, 0, 0 }));
            // By then two states have come; a single one would be shown standing still. With a gap
            // of 1000 ms the newest state gets up to 1990 ms old, within the 2500 ms for which
            // rare states are extrapolated.
            if (now >= 1000 + 2 * gap) ASSERT_NEAR(XAt(now), float(now) / 100, 0.02f) << gap;
        }
    }
}

// A car that brakes, starts or turns round gets to its new way bit by bit. One that was put elsewhere is there at once.
TEST_F(VehicleStateTrack, JumpsBetweenRareStatesOnlyIfTheVehicleWasPutElsewhere)
{
    const struct {
        float Speed;
        GmVec3 Way, Velocity; // until the next state comes, and in it
        bool IsJump;
    } cases[] = {
        { 30, { 12, 0, 0 }, {}, false },
        { 0, { 15, 0, 0 }, { 30, 0, 0 }, false },
        { 30, { 0, 0, 19 }, { -30, 0, 0 }, false },
        { 30, { -20, 0, 0 }, {}, true },
        { 5, { -20, 0, 0 }, {}, true },
        { 30, { 130, 0, 0 }, { 30, 0, 0 }, true },
    };
    for (const auto& [speed, way, velocity, isJump] : cases) {
        Track = {};
        for (u32 i = 0; i < 3; ++i) Add(1000 * i, { speed * float(i), 0, 0 }, {}, 0, { speed, 0, 0 });
        // This call is needed to set the mode to Extrapolating; otherwise no blend would start and
        // the new state would be shown at once. At 30 m/s it gives x = 60 + 30 * 0.99 = 89.7. A
        // blend takes 800 ms, so 10 ms later the vehicle has hardly left that place.
        const GmVec3 before = Track.GetState(2990)->Position, place = GmVec3{ 2 * speed, 0, 0 } + way;
        Add(3000, place, {}, 0, velocity);
        EXPECT_LT(Length(Track.GetState(3000)->Position - (isJump ? place : before)), 1) << speed << " " << way.x;
    }
}

TEST_F(VehicleStateTrack, IgnoresRepeatedAndFarFutureStates)
{
    for (u32 now : { 1000u, 1000000u }) {
        Track = {};
        for (u32 i = 0; i < 6; ++i) EXPECT_TRUE(Add(now - 500 + 100 * i, { float(i), 0, 0 }, now));
        // 40000 ms ahead of the clock is beyond the limit of 30000.
        EXPECT_FALSE(Add(now + 40000, { 99, 0, 0 }, now));
        EXPECT_FALSE(Add(now, { 99, 0, 0 }, now));
        EXPECT_NEAR(XAt(now - 350), 1.5f, 1e-4f);
        EXPECT_NEAR(XAt(now + 100), 6, 1e-4f);
    }
    EXPECT_FALSE(Add(999000, { 99, 0, 0 }, 1000000)) << "this state came late";
    // The newest state, at 1000000, is now more than 500 ms ahead of both the clock and the new
    // state, so the track is cleared first. In the call before, the clock still stood at 1000000.
    EXPECT_TRUE(Add(999000, { 7, 0, 0 })); // the clock was set back by a second, so that this early state is taken
    EXPECT_EQ(XAt(999500), 7);
}

TEST_F(VehicleStateTrack, BlendsFromAWrongExtrapolationToTheNewStates)
{
    DriveAt10MetresASecond();
    EXPECT_NEAR(XAt(1900), 19, 1e-4f);
    Add(1800, { 17.4f, 0, 0 }, 1900); // the vehicle has slowed down to 8 m/s
    // The new state alone would give 17.4 + 8 * 0.1 = 18.2 at 1900, a step back from 19. The blend
    // instead ends 100 ms later at 17.4 + 8 * 0.2 = 19, so the vehicle waits there and then goes
    // on at 8 m/s.
    for (auto [time, x] : { std::pair(1900u, 19.f), { 1950, 19 }, { 2000, 19 }, { 2100, 19.8f } })
        EXPECT_NEAR(XAt(time), x, 1e-3f) << time;
}

TEST_F(VehicleStateTrack, DoesNotExtrapolateAfterAJump)
{
    // In turn: backwards, three times as fast, mostly sideways, and 10 metres per millisecond,
    // whose square of 100 is above the limit of 5.5.
    for (const GmVec3& to : { GmVec3{ 14, 0, 0 }, { 30, 0, 0 }, { 16, 0, 5 }, { 20, 5000, 0 } }) {
        Track = {};
        DriveAt10MetresASecond();
        Add(2000, to);
        // The comparison is exact because a jump leaves velocity and acceleration at zero.
        EXPECT_EQ(Track.GetState(2300)->Position, to);
    }
}

// The height is 8 - 32 (t - 1.5)^2 in the last three states, while the car keeps its speed ahead.
TEST_F(VehicleStateTrack, ExtrapolatesAReversalAlongAParabola)
{
    for (auto [time, y] : { std::pair(500u, 0.f), { 1000, 0 }, { 1500, 8 }, { 2000, 0 } })
        Add(time, { float(time) / 10, y, 0 });
    const auto ahead = *Track.GetState(2100), between = *Track.GetState(1900);
    // The steps of +16 and -16 m/s give an acceleration of 2 * (-16 - 16) / 1 = -64 and a velocity
    // of -16 - 64 * 0.25 = -32 at the newest state.
    EXPECT_NEAR(ahead.Position.y, 8 - 32 * 0.36f, 1e-3f);
    EXPECT_NEAR(ahead.Velocity.y, -64 * 0.6f, 1e-3f);
    EXPECT_NEAR(ahead.Position.x, 210, 1e-3f);
    EXPECT_NEAR(between.Position.y, 3.136f, 1e-3f); // on a cubic curve that begins at 16 m/s and ends at -32 m/s
    EXPECT_NEAR(between.Velocity.y, -30.08f, 1e-3f);
}
