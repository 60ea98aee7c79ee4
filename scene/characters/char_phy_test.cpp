/*
 * Checks the physics of characters: the speeds derived from a model, simulated flights, the
 * manager's choice of a model version, its spheres and records, and the decoding of recorded
 * states. The expected speeds rest on the default values of CPlugCharPhyModel, so a changed
 * default moves them. The tests share no models or zones, only the step length and a helper that
 * builds model versions.
 */
#include "core/stream.h"
#include "hms/physics/coll_zone.h"
#include "plug/character/char_phy_model.h"
#include "scene/characters/mgr_char_phy.h"
#include "tests/fixtures.h"

constexpr u32 kStepMs = 25;

TEST(CharPhyPreset, DerivesJumpAndFallSpeedsFromTheModel)
{
    const CMwNodRef<CPlugCharPhyModel> model = new CPlugCharPhyModel;
    SCharPhyPreset preset;
    preset.ComputeFromModel(*model, {}, kStepMs);
    EXPECT_NEAR(preset.JumpImpulseFromSpeedAir->Evaluate(0), 13.796f, 0.001f);
    EXPECT_NEAR(CCharJumpSolver(*model, kStepMs).AirTime(preset.WallJumpImpulseV), 0.9f, 0.001f);
    EXPECT_NEAR(preset.WallJumpSpeedH, 5.566f, 0.002f);
    EXPECT_NEAR(preset.FallSpeedMax, 27, 0.001f);
    EXPECT_EQ(preset.JumpFrameFractions.size(), 5u);
    EXPECT_NEAR(preset.JumpFrameFractions[0], 0.75f, 1e-6f);
    EXPECT_NEAR(preset.JumpFrameFractions[4], 0.0625f, 1e-6f);
    EXPECT_NEAR(preset.JumpImpulseFromSpeed->Evaluate(0), 14.31f, 0.01f);

    // The same preset is computed a second time, so the checks below also show that results of the
    // first call do not linger: without a height the double jump falls back to 0, and without a
    // fall height the speed returns to 500. The flat curve lowers the jump speed from 14.31 to
    // 13.77.
    model->JumpMultiFrameCoefs = FlatCurve(1);
    model->DoubleJumpHeight = 0;
    model->FallHeightMax = 0;
    preset.ComputeFromModel(*model, {}, kStepMs);
    EXPECT_NEAR(preset.JumpImpulseFromSpeed->Evaluate(0), 13.77f, 0.01f);
    EXPECT_EQ(preset.DoubleJumpImpulse, 0);
    EXPECT_EQ(preset.FallSpeedMax, 500);
}

TEST(CharPhyPreset, JumpSpeedsMakeUpForAirFriction)
{
    const CMwNodRef<CPlugCharPhyModel> model = new CPlugCharPhyModel;
    model->FallFrictionFromSpeed = FlatCurve(3);
    model->FallFrictionCoefV = 1;
    SCharPhyPreset preset;
    preset.ComputeFromModel(*model, {}, kStepMs);
    EXPECT_NEAR(preset.DoubleJumpImpulse, 21.70f, 0.01f);
    // 5.566 is the speed for the default model in the test above. With friction the character must
    // start faster to cover the same distance.
    EXPECT_GT(preset.WallJumpSpeedH, 5.566f);
}

// The speed of a jump is found by a search. The search must end even if the model has an impossible gravity or
// friction.
TEST(CharPhyPreset, JumpSearchEndsForInvalidModels)
{
    constexpr float kInf = std::numeric_limits<float>::infinity(), kNan = std::numeric_limits<float>::quiet_NaN();
    // Each case breaks the search in another way: no pull back to the ground, a pull too weak to
    // notice, values that are not finite, friction that speeds the character up, and friction that
    // is far too strong.
    const struct {
        float Gravity, Friction;
    } cases[] = { { 0, 0 }, { -1, 0 }, { 1e-30f, 0 }, { kInf, 0 }, { kNan, kNan }, { 30, -5 }, { 30, 1e30f } };
    for (const auto& [gravity, friction] : cases) {
        SCOPED_TRACE(testing::Message() << gravity << " " << friction);
        const CMwNodRef<CPlugCharPhyModel> model = new CPlugCharPhyModel;
        model->FallGravity = gravity;
        model->FallFrictionFromSpeed = FlatCurve(friction);
        model->FallFrictionCoefV = 1;
        // The last key lies at 1e30, so code that walked along this curve step by step to its end
        // would not finish.
        model->JumpMultiFrameCoefs = MakeCurve({ { 0, 1 }, { 1e30f, 1 } });
        const SCharJumpTarget target = { { 20, 0, 0 }, 0.3f };
        SCharPhyPreset preset;
        preset.ComputeFromModel(*model, { &target, 1 }, 200);
        EXPECT_EQ(preset.JumpTargetSolutions.size(), 1u);
        // Written as a negation so that it also holds for NaN, for which `gravity <= 0` would be
        // false.
        if (!(gravity > 0)) EXPECT_EQ(preset.DoubleJumpImpulse, 0);
    }
    // A flight of 10 ms in steps of 1 ms has the start and 10 further positions.
    EXPECT_EQ(SimulateTrajectory(CPlugCharPhyModel(), {}, 10, 0).Positions.size(), 11u); // the least step is 1 ms
}

TEST(CharTrajectory, LaunchesReachTheirTarget)
{
    const CPlugCharPhyModel model;
    // A negative `Seconds` means that the flight time is not checked. The case with steepness 1
    // has a level target and expects speed 0, which stands for no solution.
    const struct {
        GmVec3 Target;
        float Steepness, Speed, Seconds;
    } cases[] = {
        { { 20, 0, 0 }, 0.3f, 26, 0.825f }, { { 0, 10, 0 }, 0.7f, 44, -1 },       { { 20, 0, 0 }, 0, 100, -1 },
        { { 20, 0, 0 }, 1, 0, 0 },          { { 2000, 0, 0 }, 0.3f, 284.7f, -1 },
    };
    for (const auto& [target, steepness, speed, seconds] : cases) {
        SCOPED_TRACE(testing::Message() << target.x << " " << target.y << " " << steepness);
        const SCharLaunch launch = SolveLaunch(model, target, steepness, kStepMs);
        EXPECT_NEAR(Length(launch.Velocity), speed, 0.05f);
        if (seconds >= 0) EXPECT_NEAR(launch.Seconds, seconds, 1e-4f);
    }
    // 200 steps of 0.0314159 make one full turn, so the target goes once around the start. The
    // speed must stay near 100 in each direction, including those in which x or z is close to 0.
    for (u32 i = 0; i < 200; ++i) {
        const float angle = float(i) * 0.0314159f;
        const GmVec3 target = GmVec3{ std::sin(angle), 0, std::cos(angle) } * 20;
        EXPECT_NEAR(Length(SolveLaunch(model, target, 0, kStepMs).Velocity), 100, 0.5f) << i;
    }
}

TEST(CharTrajectory, EndsOnlyAtSolidScenery)
{
    const CPlugCharPhyModel model;
    SCharPhyState start;
    start.WorldVel = { 10, 0, 0 };
    // At speed 10 a step of 25 ms covers 0.25. Unhindered, the 100 ms give the start and 4 steps,
    // which is 5 positions up to x = 1. The sphere in the Build group ends the flight after 2
    // steps, at x = 0.5; the one in the Detection group lies at the same place but does not stop
    // it.
    for (const auto group : { SHmsCollItem::Build, SHmsCollItem::Detection }) {
        CHmsCollZone zone;
        zone.Init(16, 16, 16);
        const auto sphere = std::make_shared<GmSurfSphere>();
        zone.AddItem(sphere, 0, nullptr, EHmsCollCategory::Static, group, { {}, { 1.6f, 0, 0 } });
        zone.UpdateAll();
        const SCharTrajectory flight = SimulateTrajectory(model, start, 100, kStepMs, &zone);
        EXPECT_EQ(flight.Positions.size(), group == SHmsCollItem::Build ? 3u : 5u);
        EXPECT_NEAR(flight.Positions.back().x, group == SHmsCollItem::Build ? 0.5f : 1, 1e-5f);
    }
}

// Builds one library entry: a model for each name, in the given order, told apart by `ModelId`.
static CMwNodRef<CMwRefBuffer> MakeVersions(std::initializer_list<const char*> names)
{
    const CMwNodRef<CMwRefBuffer> versions = new CMwRefBuffer;
    for (const char* name : names) {
        auto* const model = new CPlugCharPhyModel;
        model->ModelId = CMwId(name);
        versions->Add(model);
    }
    return versions;
}

TEST(MgrCharPhy, SelectsTheModelVersionForTheServerBuild)
{
    const CMwNodRef<CMwRefBuffer> entry = MakeVersions({ "Default", "Kyrel22Mai_SpeedUp", "Latest" });
    // The first two cases are neighbouring builds on either side of the switch between versions.
    // An unknown build, given as an empty string, takes the default, and `UseLatest` wins over the
    // build.
    const struct {
        const char *Build, *Version;
        bool UseLatest;
    } cases[] = {
        { "2012-07-09", "Kyrel22Mai_SpeedUp", false },
        { "2012-07-10", "Default", false },
        { "", "Default", false },
        { "2012-07-09", "Latest", true },
    };
    for (const auto& [build, version, useLatest] : cases)
        EXPECT_EQ(CSceneMgrCharPhy::SelectModelVersion(build, useLatest, *entry)->ModelId, CMwId(version)) << build;
    // An entry that lacks the version wanted for the build falls back to its default model.
    const CMwNodRef<CMwRefBuffer> without = MakeVersions({ "Default", "Latest" });
    EXPECT_EQ(CSceneMgrCharPhy::SelectModelVersion("2012-07-09", false, *without)->ModelId, CMwId("Default"));
}

TEST(MgrCharPhy, AddsItsSpheresToTheZoneUntilShutdown)
{
    const CMwNodRef<CHmsCollZone> zone = new CHmsCollZone;
    zone->Init(16, 16, 16);
    const CMwNodRef<CMwRefBuffer> library = new CMwRefBuffer;
    // The library holds the three kinds of entries that Init must handle: a buffer with versions,
    // an empty buffer and a model without a buffer around it.
    library->Add(MakeVersions({ "Default" }).Get());
    library->Add(new CMwRefBuffer);
    library->Add(new CPlugCharPhyModel);
    const GmVec3 sphere = { 5, 0, 0 };
    const CMwNodRef<CSceneMgrCharPhy> manager = new CSceneMgrCharPhy;
    manager->Init({ .Library = library.Get(),
                    .CollZone = zone.Get(),
                    .Collision = { { 8, 1 }, 3, 7 },
                    .StaticSphereCenters = { &sphere, 1 } });
    // Group numbers count from 1, so group 3 becomes the mask 1 << 2 = 4 and group 7 becomes 1 <<
    // 6 = 64.
    EXPECT_EQ(manager->CollisionParams.GroupMaskA, 4u);
    EXPECT_EQ(manager->CollisionParams.GroupMaskB, 64u);
    ASSERT_EQ(manager->Presets.size(), 3u);
    EXPECT_TRUE(manager->Presets[0].Model);
    // an entry without a model stays, so that the entries after it keep their indices
    EXPECT_FALSE(manager->Presets[1].Model);
    EXPECT_EQ(manager->Presets[2].FallSpeedMax, 500);

    // The path from the origin to x = 10 runs through the static sphere at x = 5, so it is hit as
    // long as the manager keeps the sphere in the zone.
    const auto isHit = [&] {
        zone->UpdateAll();
        return bool(zone->FindFirstContact({ .GroupMask = 1 }, { {}, { 10, 0, 0 } }));
    };
    EXPECT_TRUE(isHit());
    std::vector<SCharPhyRecord*> records;
    // The manager has room for 50 records. The next request returns null, until destroying a
    // record, here one from the middle, makes room again.
    for (u32 i = 0; i < 50; ++i) ASSERT_TRUE(records.emplace_back(manager->CreateRecord()));
    EXPECT_EQ(manager->CreateRecord(), nullptr);
    manager->DestroyRecord(records[7]);
    EXPECT_TRUE(manager->CreateRecord());
    manager->Shutdown();
    EXPECT_FALSE(isHit());
}

// Reads a recorded state of version 2. Its bytes are the position, the velocity, the input and `SecondaryVel`, followed
// by two bytes with `State` and `DiscontinuityCount`.
TEST(CharPhyNetState, ReadsRecordedStatesOfVersion2)
{
    const std::string place = "00 00 80 3F  00 00 00 40  00 00 40 40  00 80 00 00 ";
    // The first two bytes are the signed numbers 127 and -127, the ends of the range, and must
    // give exactly 1 and -1.
    const std::string input = "7F 81  FF 3F 00 00  03 00 00 00  00 00 80 3F  00 00 00 00  00 00 00 00 ";
    CClassicBufferMemory stream(Hex(place + input + "06 14"));
    SCharPhyNetState state;
    ASSERT_TRUE(state.Read(stream, 2));
    EXPECT_EQ(state.State.Pos, (GmVec3{ 1, 2, 3 }));
    EXPECT_EQ(state.State.WorldVel, GmVec3());
    EXPECT_EQ(state.Input.Walk, 1);
    EXPECT_EQ(state.Input.Strafe, -1);
    EXPECT_NEAR(state.Input.Yaw, 3.14150f, 1e-4f);
    EXPECT_EQ(state.Input.Flags, 3u);
    EXPECT_EQ(state.State.SecondaryVel, (GmVec3{ 1, 0, 0 }));
    EXPECT_EQ(state.State.State, 6u);
    EXPECT_EQ(state.State.DiscontinuityCount, 5);
}
