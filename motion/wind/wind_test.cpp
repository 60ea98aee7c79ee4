/*
 * Checks how the meteo manager works out wind and stream at a point, and how blockers weaken the
 * wind. The MotionWind fixture holds a scene, a boat with a blocker and the manager reached
 * through that blocker. Tests set fields and members directly, call SetTime when a result depends
 * on the clock, and then query points. SetTime stores the time before it runs a frame, because the
 * manager reads its clock through GetTime. Chunk loading is tested on separate blockers without
 * the scene.
 */
#include "motion/test_scene.h"
#include "motion/wind/manager_meteo.h"
#include "motion/wind/wind_blocker.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"

namespace {

// Sets nothing but Default, so that the query point does not matter and the tests can use
// arbitrary points.
std::shared_ptr<GmField2> Everywhere(float intensity, float direction)
{
    const auto field = std::make_shared<GmField2>();
    field->Default = { intensity, direction };
    return field;
}

// The order of the members matters: Boat needs Scene, Blocker is added to Boat, and Meteo is taken
// from Blocker. The constructor body runs when they all exist.
struct MotionWind : testing::Test {
    MotionWind()
    {
        Blocker->Height = 10;
        Meteo.SetClockSource(&Scene, MwBind<&MotionWind::GetTime>(*this));
        Scene.Core->IsSimulationEnabled = true;
    }
    u32 GetTime() { return Time; }
    void SetTime(u32 time) { Time = time, Scene.Frame(10); }
    // Gives a wind of intensity 1 * 10 = 10 from direction pi/2. Directions are atan2(x, z), so
    // pi/2 is the +x side, and points with negative x lie behind the blocker.
    void BlowFromX()
    {
        Meteo.StreamFields[0] = Everywhere(0, 0);
        Meteo.AxisWindFields[0] = Everywhere(1, kPi / 2);
        Meteo.WindGlobalIntensity = 10;
    }

    CTestScene Scene;
    CTestMobil Boat{ Scene };
    const CMwNodRef<CMotionWindBlocker> Blocker = Boat.AddMotion(new CMotionWindBlocker);
    CMotionManagerMeteo& Meteo = static_cast<CMotionManagerMeteo&>(*Blocker->GetManager());
    u32 Time = 0;
};

} // namespace

TEST_F(MotionWind, BlockerWeakensTheWindBehindIt)
{
    // The points are in the blocker's own frame, with the wind from its +x axis. The factor is the
    // share of the wind that is left: 4 units to either side shade equally, while 20 units behind
    // or 10 in front leave the wind whole.
    const std::pair<GmVec2, float> cases[] = {
        { { -10, 0 }, 0.6194f }, { { -10, 4 }, 0.6961f }, { { -10, -4 }, 0.6961f }, { { -20, 0 }, 1 }, { { 10, 0 }, 1 },
    };
    // The second location turns and moves the boat. Point and wind direction are carried along, so
    // the factors must stay the same.
    for (const GmIso4& location : { GmIso4(), GmIso4{ GmMat3().RotateY(1), { 30, 5, -20 } } })
        for (const auto& [point, factor] : cases) {
            Boat.SetLocation(location);
            const GmVec3 at = GmVec3{ point.x, 0, point.y }.MultIso4(location), from = location.GetAxisX();
            EXPECT_NEAR(Blocker->ComputeShading({ at.x, at.z }, 10, std::atan2(from.x, from.z)), factor, 1e-4f);
        }
}

// The expected factors were computed with the same formulas in double precision.
TEST_F(MotionWind, ABlockerHasATurbulenceAWakeAndASecondSegment)
{
    EXPECT_NEAR(Blocker->ComputeShading({ 1, -6 }, 10, 0.3f), 0.5321f, 1e-4f);
    EXPECT_NEAR(Blocker->ComputeShading({ 2, -3 }, 10, 0.6f), 0.7630f, 1e-4f);

    // A length alone changes nothing: the factor stays 1 until HasSecondSegment is set, and then
    // drops to 0.2207 at the same point.
    Blocker->SecondSegmentLength = 16;
    EXPECT_EQ(Blocker->ComputeShading({ -6, 3 }, 10, 2.8f), 1);
    Blocker->HasSecondSegment = true;
    EXPECT_NEAR(Blocker->ComputeShading({ -6, 3 }, 10, 2.8f), 0.2207f, 1e-4f);

    // Repeats the second query from above with a moving boat and narrower limits, so 0.7630
    // becomes 0.7619. With UseNewWindShadowing the same point is not shaded.
    Blocker->BoatHeading = 0.3f;
    Blocker->BoatVelocity = 5;
    Blocker->TurbulenceMaxAwa = Blocker->SillageMaxAwa = 0.2f;
    EXPECT_NEAR(Blocker->ComputeShading({ 2, -3 }, 10, 0.6f), 0.7619f, 1e-4f);
    Blocker->UseNewWindShadowing = true;
    EXPECT_EQ(Blocker->ComputeShading({ 2, -3 }, 10, 0.6f), 1);
}

TEST_F(MotionWind, ABlockerWithoutSizeShadesNothing)
{
    Blocker->Height = 0;
    // Zero intensity and the blocker's own position are included because a size, distance or speed
    // of 0 could otherwise lead to a division by zero.
    for (const float intensity : { 0.f, 10.f })
        for (const GmVec2 point : { GmVec2{ 0, 0 }, GmVec2{ -1, -1 }, GmVec2{ 1, -1 } })
            EXPECT_EQ(Blocker->ComputeShading(point, intensity, 1), 1);
}

TEST_F(MotionWind, OnlyTheStrongestOtherBlockerWeakensTheWind)
{
    EXPECT_EQ(Meteo.GetWindAt({ 50, 0 }).Intensity, 0);
    BlowFromX();
    CMwNodRef<CTestMobil> other = new CTestMobil(Scene);
    // Seen from this boat, the point (-10, 0) is at (-10, -4), where the first test expects the
    // factor 0.6961.
    other->SetLocation({ {}, { 0, 0, 4 } });
    const CMwNodRef<CMotionWindBlocker> sail = other->AddMotion(new CMotionWindBlocker);
    sail->Height = 10;
    sail->WindDirDevCoef = 1;
    sail->WindDirDevMax = 0.1f;
    // The factors are 0.6194 and 0.6961. The lower one wins, giving 10 * 0.6194 = 6.194;
    // multiplying both would give about 4.31.
    EXPECT_NEAR(Meteo.GetWindAt({ -10, 0 }).Intensity, 6.194f, 1e-3f);
    // Just behind the boat a hundredth of the wind is left, 10 * 0.01 = 0.1, and not zero.
    EXPECT_FLOAT_EQ(Meteo.GetWindAt({ -0.01f, 0 }).Intensity, 0.1f);

    // Passing a blocker leaves it out, so that a boat is not shaded by its own sail. The other
    // sail remains: 10 * 0.6961 = 6.961, turned by its WindDirDevMax of 0.1.
    const CMotionManagerMeteo::SWind wind = Meteo.GetWindAt({ -10, 0 }, Blocker.Get());
    EXPECT_NEAR(wind.Intensity, 6.961f, 1e-3f);
    EXPECT_FLOAT_EQ(wind.Direction, kPi / 2 - 0.1f);
    EXPECT_EQ(wind.WithoutPuffsAndBlockers.Intensity, 10);
    // Letting go of the mobil must end the shading, even though sail still refers to its blocker.
    other = nullptr;
    EXPECT_EQ(Meteo.GetWindAt({ -10, 0 }, Blocker.Get()).Intensity, 10);
}

TEST_F(MotionWind, FieldsAreBlendedByTheGlobalDirection)
{
    BlowFromX();
    Meteo.AxisWindFields[3] = Everywhere(3, 1);
    Meteo.DiagonalWindFields[0] = Everywhere(2, kPi / 2);
    Meteo.SetBaseDirection(1);
    SetTime(1000);
    // The base direction is 1, but without variations or gusts the global direction stays 0.
    ExpectMembers(Meteo, "WindGlobalDirection=0");
    // HasVariations makes the wind follow the base direction. The wind still does not vary, because
    // VariationsTimeFactor is 0.
    Meteo.HasVariations = true;
    const struct {
        float Global, Intensity, Direction;
    } cases[] = {
        { 1e-9f, 10, kPi / 2 },
        { -kPi / 8, 15, kPi / 2 },
        { -kPi * 3 / 8, 10, kPi / 2 }, // halfway from 45 to 90 degrees: 90 has no wind field, so half the wind is left
        { kPi / 4, 20, (1 + kPi / 2) / 2 },
    };
    for (const auto& [global, intensity, direction] : cases) {
        Meteo.SetBaseDirection(global);
        SetTime(1000);
        EXPECT_NEAR(Meteo.GetWindAt({ 99, 99 }).Intensity, intensity, 1e-4f) << global;
        EXPECT_NEAR(Meteo.GetWindAt({ 99, 99 }).Direction, direction, 1e-4f) << global;
    }
}

TEST_F(MotionWind, GustsTurnTheWindSlowlyAndEquallyOnAllMachines)
{
    Meteo.HasGusts = true;
    Meteo.SetBaseDirection(1);
    const auto getDirection = [&](u32 time) {
        SetTime(time);
        return Member<float>(Meteo, "WindGlobalDirection");
    };
    constexpr u32 kDayMs = 86'400'000;
    const float atMidnight = getDirection(0);
    // The last millisecond of a day must join the first without a jump.
    EXPECT_NEAR(getDirection(kDayMs - 1), atMidnight, 1e-4f);
    float least = 1, most = 1, last = atMidnight;
    for (u32 time = 0; time < 3'600'000; time += 1000) {
        const float direction = getDirection(time);
        // Limits the turn to 0.014 radians for each second of the clock.
        EXPECT_NEAR(direction, last, 0.014f);
        last = direction;
        least = std::min(least, direction);
        most = std::max(most, direction);
    }
    // Within an hour the gusts should use nearly their full range of 0.26 radians, about 15
    // degrees, to both sides of the base direction 1.
    EXPECT_NEAR(least, 1 - 0.26f, 0.05f);
    EXPECT_NEAR(most, 1 + 0.26f, 0.05f);
    // Exact equality after thousands of other frames shows that the direction depends on the time
    // and not on earlier frames, so machines with the same clock agree.
    EXPECT_EQ(getDirection(0), atMidnight);
    EXPECT_EQ(Meteo.GetMeanDirection(), 1) << "the swell does not turn";

    // Both readings use the same time, so the difference comes from the variations and not from
    // the gusts.
    const float withoutVariation = getDirection(1000);
    Meteo.HasVariations = true;
    Meteo.VariationsAmp = 30;
    Meteo.VariationsTimeFactor = 1;
    EXPECT_GT(std::fabs(getDirection(1000) - withoutVariation), 0.01f);
}

TEST_F(MotionWind, TheTideTurnsTheStream)
{
    constexpr u32 kHour = 3'600'000;
    // The origin is late enough that the case of -6 hours, at 14 hours, still fits an unsigned
    // time.
    Meteo.TideOriginMs = 20 * kHour;
    Meteo.StreamFields = { Everywhere(1, 0), Everywhere(1, kPi / 2), Everywhere(2, 1), Everywhere(0, 0) };
    const struct {
        float Hours, Blend, Direction;
    } cases[] = { { 0, 0, 0 }, { 0.5f, 0.5f, kPi / 4 }, { 2, 0.8331f, 1.3731f }, { 3, 0, kPi / 2 }, { 6, 0, 1 },
                  { -6, 0, 1 } };
    for (const auto& [hours, blend, direction] : cases) {
        SetTime(u32((20 + hours) * kHour));
        EXPECT_NEAR(Meteo.TideBlend, blend, 1e-4f) << hours;
        EXPECT_NEAR(Meteo.GetStreamAt({ 9, 9 }).Direction, direction, 1e-3f) << hours;
    }
    // The last case leaves the third field in force. Its intensity 2 comes back as 10, scaled by
    // 5, which this test does not set.
    EXPECT_FLOAT_EQ(Meteo.GetStreamAt({ 9, 9 }).Intensity, 10);
}

TEST_F(MotionWind, PuffsFollowTheClock)
{
    BlowFromX();
    Meteo.MeteoPuffLull->FuncPuffLull = new CFuncPuffLull;
    Meteo.MeteoPuffLull->FuncPuffLull->Puffs = { { { 0.5f, 0.5f }, 0.1f, 0.2f, 0, 1000 } };
    SetTime(50);
    // Without the puff the intensity would be 10, so the puff adds a tenth here.
    EXPECT_FLOAT_EQ(Meteo.GetWindAt({ 500, 500 }).Intensity, 11);
}

TEST_F(MotionWind, BlockersReadOldChunks)
{
    // Word n holds the value n, so an expected value tells which word a member is read from:
    // Pos1.y=27 is the last of 27 words. Values that are no word, such as 1.5 or 0, show members
    // that the chunk does not set.
    const std::tuple<u32, u32, const char*> cases[] = {
        { 0x08051000, 27, "BlockerOffsetX=6 SillageOffsetMult=21 SecondSegmentLength=23 Pos1.y=27" },
        { 0x08051001, 24, "BlockerCoeffYMax=1 BlockerValXCoeff=4 TurbulenceAngleDeviationMult=1.5 SillageCoeffX=15" },
        { 0x08051002, 25, "BlockerOffsetX=0 BlockerBase=5 TurbulenceAngleDeviationMult=15" },
        { 0x08051003, 29, "SizeF7F3Ratio=1 WindDirDevMax=25 Pos0.x=26" },
    };
    for (const auto& [chunk, count, members] : cases) {
        std::vector<SWord> words;
        while (words.size() < count) words.push_back(float(words.size() + 1));
        // A new blocker for each chunk keeps values of the previous one from hiding a member that
        // was not read.
        CMotionWindBlocker blocker;
        ASSERT_TRUE(Load(blocker, MakeStoredObject(chunk, words))) << members;
        ExpectMembers(blocker, members);
    }
}
