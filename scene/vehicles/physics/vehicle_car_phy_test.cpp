/*
 * Drives simulated cars through short scenes and checks the motion, engine, contact and debug
 * state that result. Most tests make a model, change its Tuning, place a car in an SCarWorld, set
 * world.Inputs and step the world. The car keeps reading the same tuning and inputs, so a change
 * between two steps still reaches it. Some tests call OnBodyStep, OnContact or a CCarStep07
 * directly to check one calculation by itself. The last tests cover the manager that owns the
 * cars, and the records in DebugData.
 */
#include "core/gm/gm_finite.h"
#include "core/log.h"
#include "core/ref_buffer.h"
#include "core/stream.h"
#include "plug/file/bitmap.h"
#include "plug/file/block_compression.h"
#include "plug/file/file_gen.h"
#include "plug/vehicle/vehicle_material.h"
#include "scene/vehicles/physics/car_step_07.h"
#include "tests/allocations.h"
#include "tests/car_world.h"

#include <gtest/gtest.h>

using enum EVehicleGameplayModel;

namespace {

// The failure messages print int(gameplay) + 1, because the enumeration counts from 0 while the
// names count from 1.
constexpr EVehicleGameplayModel kAllModels[] = { Model01, Model02, Model03, Model04, Model05, Model06, Model07 };
// A car farther than this from the origin counts as flung away. In 100 steps of 10 ms it would
// need a mean speed of about 10 km/s to get there.
constexpr float kFar = 1e4f;

// Each call makes a new model, so a test can change the tuning without affecting another test.
// Callers hold the result in a `const auto`, which fixes the reference but leaves the model itself
// writable.
CMwNodRef<STestCarModel> MakeModel(EVehicleGameplayModel gameplay = Model07, u32 wheelCount = 4)
{
    return new STestCarModel(gameplay, wheelCount);
}

// Makes a model with forces that the default tuning leaves out, such as those of the dampers.
CMwNodRef<STestCarModel> MakeLivelyModel(EVehicleGameplayModel gameplay)
{
    CMwNodRef<STestCarModel> model = MakeModel(gameplay);
    CPlugVehicleCarPhyTuning& tuning = model->Tuning;
    tuning.SideFrictionCoef = 3;
    tuning.SideFrictionScale = 0.5f;
    tuning.DriveLossCoef = 0.5f;
    tuning.DriveLossFromSpeed = FlatCurve(2);
    tuning.SideSlipTorqueFromSpeed = FlatCurve(0.1f);
    tuning.PitchFromDriveCoef = 0.1f;
    // Model07 does not know Model03, and so gets a damper of its own here.
    tuning.DamperModel = gameplay == Model07 ? EVehicleDamperModel::Model04 : EVehicleDamperModel::Model03;
    tuning.DamperLengthRest = 0.2f;
    tuning.DamperOffset = 0.2f;
    tuning.DamperKi = 20;
    tuning.DamperKa = 2;
    return model;
}

} // namespace

// The speed V at which the forces are in balance follows from 50 - 0.49 V = 4 + V / 36, in km/h.
TEST(CarPhy, ReachesItsTopSpeedStraightAheadAtFullGas)
{
    const auto model = MakeModel();
    SCarWorld world;
    const CSceneVehicleCarPhy& car = world.AddCar(*model);
    world.Inputs.Gas = 1;
    world.Step(6000);
    // Solved for V, the balance gives 46 / (0.49 + 1 / 36) = 88.84 km/h. The car only approaches
    // this speed, so it gets 6000 steps, which are a minute.
    EXPECT_NEAR(SpeedToKmh(car.Body->GetLocalLinearVelocity().z), 88.8f, 0.3f);
    // The z part of the car's forward axis is the cosine of its angle to the world's z axis, so
    // the car may have turned by less than one degree.
    EXPECT_GT(car.Body->Location.GetAxisZ().z, std::cos(kPi / 180));
}

// With each of the dampers below, the car must stand on the road, and not sink through it.
TEST(CarPhy, StaysOnTheRoadWithEachDamperModel)
{
    using enum EVehicleDamperModel;
    for (const EVehicleGameplayModel gameplay : kAllModels)
        for (const EVehicleDamperModel damper : { Old01, Old02, Model03, None }) {
            if (gameplay == Model07 && damper != None) continue; // Model07 does not know the other three dampers
            const auto model = MakeModel(gameplay);
            model->Tuning.DamperModel = damper;
            SCarWorld world;
            const CSceneVehicleCarPhy& car = world.AddCar(*model);
            world.Step(300);
            // The speed is checked rather than the height, because the height at which a car rests
            // may depend on its damper. A car that had lost the road would still be falling after
            // 300 steps.
            EXPECT_LT(std::fabs(car.Body->LinearVelocity.y), 1) << int(gameplay) + 1 << ' ' << int(damper);
        }
}

// Compares bytes and not rounded values, so that even a difference in the last bit of a float
// fails. Each run builds its own world, so nothing carries over from the first run to the second.
TEST(CarPhy, TheSameInputsGiveTheSameBytes)
{
    for (const EVehicleGameplayModel gameplay : kAllModels) {
        const auto model = MakeLivelyModel(gameplay);
        const auto run = [&] {
            SCarWorld world;
            // The reference covers the SHmsDynaState part of the body, and `sizeof body` below is
            // the size of that part.
            const SHmsDynaState& body = *world.AddCar(*model, { {}, { 0, 1, 0 } }).Body;
            for (int i = 0; i < 10; ++i) {
                // The three periods 3, 7 and 5 mix the pedals with the steering: i = 0 gives { 0,
                // 1, -1 }, i = 4 gives { 1, 0, 1 }, and i = 7 gives { 1, 1, 0 }.
                world.Inputs = { i % 3 ? 1.f : 0.f, i % 7 ? 0.f : 1.f, float(i % 5 - 2) / 2 };
                world.Step(100);
            }
            // Two runs that both end in the same NaN would have equal bytes, so the place has to
            // be checked separately.
            EXPECT_TRUE(AreFinite(body.Location.Transl));
            // The bytes are copied here because the body ends with `world` when the lambda
            // returns.
            return std::string(reinterpret_cast<const char*>(&body), sizeof body);
        };
        EXPECT_EQ(run(), run()) << "model " << int(gameplay) + 1;
    }
}

// Steering to the left must give the same forces as steering to the right, only mirrored. The car is put back into the
// same motion before each step, so that small differences of the motion do not add up.
TEST(CarPhy, SteeringLeftMirrorsSteeringRight)
{
    // Each case is gas, brake and steering. The last one steers nowhere, but is still not
    // symmetric, because the body below moves and turns to one side.
    const SVehicleInputs cases[] = { { 1, 0, 0.5f }, { 0, 1, 1 }, { 1, 1, 0.7f }, { 0, 0, 0 } };
    for (const EVehicleGameplayModel gameplay : kAllModels)
        for (const SVehicleInputs& inputs : cases)
            for (const float speed : { 5.f, 20.f }) {
                const auto model = MakeLivelyModel(gameplay);
                model->Tuning.SteerSmoothSpeed = 0;
                const auto run = [&](float side) {
                    SCarWorld world;
                    world.Inputs = { inputs.Gas, inputs.Brake, inputs.Steer * side };
                    CSceneVehicleCarPhy& car = world.AddCar(*model);
                    car.UseRawInputs = true;
                    std::vector<GmVec3> forces;
                    for (int i = 0; i < 4; ++i) {
                        // Only the body is put back. The wheels, the engine and the rest of the
                        // car's state carry over from step to step, and so are part of the
                        // comparison.
                        car.Body->SetLocation({ GmMat3().RotateY(0.1f * side), { 0, -0.02f, 0 } });
                        // A mirror that swaps left and right negates the x part of a velocity. For
                        // a rotation it is the other way round: the x part stays, and y and z are
                        // negated, as in the next line.
                        car.Body->LinearVelocity = { 1.5f * side, 0, speed };
                        car.Body->AngularVelocity = { 0.1f, 0.4f * side, 0.2f * side };
                        world.Step();
                        const GmVec3 &force = car.Body->Force, &torque = car.Body->Torque;
                        // Undoes the mirroring, so that both runs give vectors that can be
                        // compared directly. The force follows the rule for velocities, and the
                        // torque the rule for rotations.
                        forces.push_back({ force.x * side, force.y, force.z });
                        forces.push_back({ torque.x, torque.y * side, torque.z * side });
                    }
                    return forces;
                };
                const std::vector<GmVec3> left = run(1), right = run(-1);
                // Each step adds a force and then a torque, so vector 5 is the torque of the third
                // step. The tolerance is 0.001 for vectors near zero, and a thousandth of the
                // length for long ones.
                for (size_t i = 0; i < left.size(); ++i)
                    EXPECT_LE(Length(left[i] - right[i]), 1e-3f * (1 + Length(left[i])))
                        << "model " << int(gameplay) + 1 << ", gas " << inputs.Gas << ", brake " << inputs.Brake
                        << ", speed " << speed << ", vector " << i << ": " << left[i].x << ' ' << left[i].y << ' '
                        << left[i].z << " against " << right[i].x << ' ' << right[i].y << ' ' << right[i].z;
            }
}

// The car falls from a height of 1, gets 500 steps to settle, and is then watched for another 500.
TEST(CarPhy, ADroppedCarComesToRestOnItsWheels)
{
    for (const EVehicleGameplayModel gameplay : { Model07, Model01 }) {
        const auto model = MakeModel(gameplay);
        if (gameplay == Model01) model->Tuning.DamperModel = EVehicleDamperModel::Model03;
        SCarWorld world;
        // This refers to the live location in the body, so it follows the car through the steps
        // below.
        const GmIso4& place = world.AddCar(*model, { {}, { 0, 1, 0 } }).Body->Location;
        world.Step(500);
        // The height after settling is the measure for the second half. A car that slowly sinks or
        // keeps bouncing can stay within 0.05 of zero, but not within 0.02 of this height.
        const float height = place.Transl.y;
        EXPECT_NEAR(height, 0, 0.05f);
        // 0.999 is the cosine of about 2.6 degrees, the largest tilt that passes.
        EXPECT_GT(place.GetAxisY().y, 0.999f);
        for (int i = 0; i < 500; ++i) {
            world.Step();
            // ASSERT ends the test at the first bad step, where EXPECT could print a message for
            // each of the 500.
            ASSERT_NEAR(place.Transl.y, height, 0.02f) << "model " << int(gameplay) + 1;
        }
    }
}

// The whole floor is made of the surface to be ignored, so the car has to fall through it as if
// nothing were there.
TEST(CarPhy, ContactsWithWaterAndGolfBallsAreIgnored)
{
    for (const ESurfaceId ground : { ESurfaceId::Water, ESurfaceId::GolfBall })
        for (const EVehicleGameplayModel gameplay : { Model02, Model07 }) {
            const auto model = MakeModel(gameplay);
            SCarWorld world(ground);
            // The car starts slightly inside the floor, so that its shape already overlaps the
            // surface in the first step.
            const CSceneVehicleCarPhy& car = world.AddCar(*model, { {}, { 0, -0.1f, 0 } });
            world.Step(20);
            EXPECT_LT(car.Body->Location.Transl.y, -0.2f);
            // For Model02 this time stays at -1 in any case, because only Model07 sets it. There,
            // the height and SurfaceObject are what show that the contact was ignored.
            EXPECT_EQ(car.Wheels[0].AnyContactTime, -1);
            EXPECT_FALSE(car.Wheels[0].SurfaceObject);
        }
}

// Covers three separate things: the formula for a contact's impulse, the clamp on the linear
// speed, and the answer to an impulse that is far too large.
TEST(CarPhy, LimitsItsSpeedAndStopsOnHugeImpulses)
{
    SHmsDynaParams body;
    body.Mass = 800;
    body.InvInertia = GmMat3().Scale(6);
    // The arm (1, -0.5, 0) crossed with the normal gives (0, 0, 1), so the rotation adds 6 to the
    // inverse mass of 1 / 800. Ending the approach speed of 5 then takes 5 / 6.00125 = 0.83316.
    const GmVec3 impulse = ComputeContactImpulse(body, 0, { 0, -5, 0 }, { 0, 1, 0 }, { 1, -0.5f, 0 });
    EXPECT_NEAR(impulse.y, 0.83316f, 1e-5f);

    const auto model = MakeModel();
    SCarWorld world;
    CSceneVehicleCarPhy& car = world.AddCar(*model, { {}, { 0, 100, 0 } });
    // A limit of 50 cuts the speed from 300 to 50. A limit of 0 means that there is no clamp, so
    // the 300 stays.
    for (const auto& [limit, speed] : { std::pair(50.f, 50.f), { 0.f, 300.f } }) {
        model->Tuning.LinearSpeedClamp = limit;
        car.Body->LinearVelocity = { 0, 0, 300 };
        car.OnBodyStep(0, 0.001f, 0);
        EXPECT_FLOAT_EQ(Length(car.Body->LinearVelocity), speed);
    }
    // an impulse that would speed the car up too much stops it instead
    car.ApplyImpulse({ 0, 0, 1000 }, model->Wheels[0].Center, 0);
    // LinearSpeedClamp is still 0 from the last case, so this stop does not come from the clamp.
    // The velocity is set to exactly zero, which is why no tolerance is needed.
    EXPECT_EQ(car.Body->LinearVelocity, GmVec3());
}

// A car at rest is placed 10 below the water's top and has to stay in the water. A car at 300 km/h
// is placed only 0.6 below the top and has to be thrown back out.
TEST(CarPhy, SlowCarsSinkInWaterAndFastOnesBounce)
{
    for (const EVehicleGameplayModel gameplay : { Model05, Model07 })
        for (const float speed : { 0.f, SpeedFromKmh(300) }) {
            const auto model = MakeModel(gameplay);
            SCarWorld world;
            world.Coll.WaterTop = 100;
            world.Coll.WaterGrid.Default = 1;
            CSceneVehicleCarPhy& car = world.AddCar(*model, { {}, { 0, speed ? 99.4f : 90, 0 } });
            car.Body->LinearVelocity = { 0, -2, speed };
            world.Step();
            EXPECT_EQ(car.IsInWater, speed == 0);
            if (speed) {
                // the water has ended the fall, and the car has begun to fall again
                EXPECT_NEAR(car.Body->LinearVelocity.y, -0.05f, 0.05f);
                continue;
            }
            // The balance gives v = sqrt(1 / 3.6) = 0.527. The car starts faster, at 2, so the 200
            // steps give the water time to slow it down.
            world.Step(200);
            // the car sinks at the speed v at which the water's friction, 3.6 v * v, equals WaterGravity (1)
            EXPECT_NEAR(car.Body->LinearVelocity.y, -0.5f, 0.1f);
        }
}

// Drives the same car once on a flat material and once on one with a height image, and compares
// how strongly each run pitches.
TEST(CarPhy, BumpsShakeTheCar)
{
    // The compressed case differs from the first one only in the format of the height image, so it
    // checks that heights can also be read from compressed blocks.
    for (const auto& [gameplay, isCompressed] : { std::pair(Model02, false), { Model02, true }, { Model07, false } }) {
        float shakes[2] = {};
        for (const bool hasBumps : { false, true }) {
            const auto model = MakeLivelyModel(gameplay);
            auto& material = static_cast<CPlugVehicleMaterial&>(*model->Materials->GetAt(0));
            if (hasBumps) {
                material.M7_BumpCellSize = 1;
                material.M7_BumpReplacementMax = 0.05f;
                material.VibrationSpeedCoef = 0.1f;
                material.MaterialHeightDetailBitmap = new CPlugBitmap;
                CPlugFileGen& heights =
                    material.MaterialHeightDetailBitmap->InitAsGenerated(4, 4, EPlugImgFormat::Bgra, 4);
                // One row of the four is set to the highest value, so the heights change across
                // the rows. The image is 4 by 4 because that is exactly one BC1 block.
                for (u32 x = 0; x < 4; ++x) heights.SetPixel(x, 1, 0xFFFFFFFF);
                const CMwNodRef<CPlugFileGen> blocks = new CPlugFileGen;
                ASSERT_TRUE(CompressToBlocks(heights, EPlugImgFormat::Bc1Dxt1, *blocks));
                if (isCompressed) material.MaterialHeightDetailBitmap->SetImage(blocks.Get());
            }
            SCarWorld world;
            const CSceneVehicleCarPhy& car = world.AddCar(*model);
            car.Body->LinearVelocity = { 0, 0, 20 };
            for (int i = 0; i < 100; ++i) {
                world.Step();
                // The car starts unturned and drives along z, so the x part of its angular
                // velocity is its pitching. The peak is kept, because a bump shakes the car only
                // briefly.
                shakes[hasBumps] = std::max(shakes[hasBumps], std::fabs(car.Body->AngularVelocity.x));
            }
        }
        // The flat run comes first and gives the baseline, because the car can pitch a little even
        // without bumps.
        EXPECT_GT(shakes[1], shakes[0] + 0.02f) << "model " << int(gameplay) + 1;
    }
}

TEST(CarPhy, EachWallHitExtendsTheSlowdownUpToALimit)
{
    const auto model = MakeModel();
    // The curve is read in km/h. The wall below is hit at 10 m/s, which is 36 km/h and gives the
    // full 200 ms.
    model->Tuning.AntiWallHitDurationFromSpeed = MakeCurve({ { 0, 0 }, { 36, 200 } });
    SCarWorld world;
    CSceneVehicleCarPhy& car = world.AddCar(*model, { {}, { 0, 5, 0 } });
    constexpr s64 kNow = 7'000'000'000;
    // The hits all come at the same time kNow, so no slowdown runs out between them. The sums are
    // 200, 400, then 600 cut to 500, and 500 again.
    for (const s64 ms : { 200, 400, 500, 500 }) { // each hit adds 200 ms, up to AntiWallHitDurationMax
        // The contact is built anew for each hit, because OnContact takes it by reference and may
        // change it.
        SHmsCollContactInfo wall = { .Normal = { 1, 0, 0 },
                                     .PointB = { -1, 0.5f, 0 },
                                     .RelativeVelocity = { -10, 0, 0 } };
        car.OnContact(kNow, wall);
        EXPECT_EQ(car.AntiWallHitUntil, kNow + ms * 1'000'000);
    }
}

// Cars can drive up a wall, also up the invisible wall where the play zone ends.
TEST(CarPhy, OffZoneWallsCanBeDrivenUpLikeConcrete)
{
    const auto getPlace = [](ESurfaceId wall) {
        const auto model = MakeModel();
        SCarWorld world;
        // One transform serves both the wall and the car. It turns the floor upright and points
        // the car's nose up, so the car stands on the wall as it would on a road.
        const GmIso4 upright = { GmMat3().RotateX(-kPi / 2), { 0, 5, 0 } };
        world.Coll.AddItem(Floor(50, wall), 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build, upright);
        world.Coll.UpdateStatic();
        const CSceneVehicleCarPhy& car = world.AddCar(*model, upright);
        // The speed of -1 along the car's own y axis presses it onto the wall while it drives up
        // at 10. The check after five steps makes sure that the wall really was touched as ground.
        car.Body->SetLocalLinearVelocity({ 0, -1, 10 });
        world.Step(5);
        EXPECT_GE(car.LastGroundContactTime, 0);
        // Now the car is sent off the wall, so that the comparison also covers how it moves away
        // from the surface.
        car.Body->SetLocalLinearVelocity({ 0, 1, 10 });
        world.Step(10);
        return car.Body->Location.Transl;
    };
    // The places must be exactly equal, which is possible because equal inputs give equal bytes.
    // The smallest difference in how the two surfaces are treated would show here.
    EXPECT_EQ(getPlace(ESurfaceId::OffZone), getPlace(ESurfaceId::Concrete));
}

// A player's clock follows that of the server, and can be set back.
TEST(CarPhy, DrivesOnWhenTheClockIsSetBack)
{
    for (const EVehicleGameplayModel gameplay : kAllModels) {
        const auto model = MakeLivelyModel(gameplay);
        // A flat curve gives each wall hit a slowdown of 200 ms, whatever its speed.
        model->Tuning.AntiWallHitDurationFromSpeed = FlatCurve(200);
        const auto drive = [&](u32 back) {
            SCarWorld world;
            world.Inputs.Gas = 1;
            CSceneVehicleCarPhy& car = world.AddCar(*model);
            world.Step(1500);
            SHmsCollContactInfo wall = { .Normal = { 0, 0, -1 },
                                         .PointB = { 0, 0.5f, 1 },
                                         .RelativeVelocity = { 0, 0, 10 } };
            // The hit comes just before the clock changes, so Model07 has an end time 200 ms
            // ahead. If that time did not move along with the clock, it would lie more than 10 s
            // ahead, and the car would be slowed for all of the 300 steps that follow.
            car.OnContact(s64(world.Time) * 1'000'000, wall);
            // The 1500 steps have brought the clock to about 15 s, so taking 10 s away does not
            // take it below zero.
            world.Time -= back;
            world.Step(300);
            return car.Body->GetLocalLinearVelocity().z;
        };
        EXPECT_NEAR(drive(10000), drive(0), 0.1f) << "model " << int(gameplay) + 1;
    }
}

// While a car with NormalEnv stands on its wheels, the normal of a contact beside it is turned towards the car.
TEST(CarPhy, ContactsCanFollowTheShapeOfTheCar)
{
    const struct {
        GmVec3 Point, Expected;
        bool IsWheel;
    } cases[] = {
        { { 1, 0.01f, 1.05f }, { 0, 0.9f, 0.4f }, true }, // under a wheel: the normal stays as it is
        { { 0.1f, 0.1f, 0 }, { 0, 0.9f, 0.4f }, false },  // under the body: this normal stays as it is, too
        { { 1, 0.4f, 0 }, { -1, 0, 0 }, false },          // beside the car: the expected normal points towards the car
        { { 0.6f, 0.9f, 0 }, { -0.8f, -0.6f, 0 }, false },
    };
    const auto model = MakeModel();
    model->Tuning.NormalEnv = true;
    SCarWorld world;
    CSceneVehicleCarPhy& car = world.AddCar(*model, { {}, { 0, 5, 0 } });
    // No step runs in this test, so the state that three wheels on the ground would give is set by
    // hand.
    car.ThreeWheelsContact = true;
    for (const auto& [point, expected, isWheel] : cases) {
        SHmsCollLeaf leaf;
        // Part 0 of the collision shape is the body, and part 1 is the first wheel.
        leaf.PartId = isWheel ? 1 : 0;
        SHmsCollContactInfo contact = { .Leaf = &leaf, .Normal = { 0, 0.9f, 0.4f }, .PointB = point };
        car.OnContact(0, contact);
        // OnContact changes the normal in place. The given normal has a squared length of 0.97, so
        // it passes against itself. Against the normals expected beside the car it gives 0 and
        // -0.54, so there it has to be turned.
        EXPECT_GT(Dot(contact.Normal, expected), 0.9f)
            << point.x << ": " << contact.Normal.x << ' ' << contact.Normal.y;
    }
}

// The plain pads have a fixed acceleration, while that of the roulette depends on the phase of its
// period. A period of 0 has to give the lowest value, even at phase 0.9.
TEST(CarPhy, TurboPadsAccelerateByKindAndTime)
{
    const struct {
        ESurfaceId Pad;
        float Phase, Accel;
        u32 Period = 1000;
    } cases[] = { { ESurfaceId::Turbo, 0, 3 },
                  { ESurfaceId::Turbo2, 0, 3 },
                  { ESurfaceId::TurboRoulette, 0.5f, 3 },
                  { ESurfaceId::TurboRoulette, 0.6f, 4.5f },
                  { ESurfaceId::TurboRoulette, 0.9f, 6 },
                  { ESurfaceId::TurboRoulette, 0.9f, 3, 0 } };
    for (const EVehicleGameplayModel gameplay : { Model02, Model07 })
        for (const auto& [pad, phase, accel, period] : cases) {
            const auto model = MakeModel(gameplay);
            SCarWorld world(pad);
            CSceneVehicleCarPhy::s_TurboRoulettePeriodMs = period;
            CSceneVehicleCarPhy& car = world.AddCar(*model, { {}, { 0, -0.01f, 0 } });
            // Sets the phase for a clock that reads 10 ms. For phase 0.6 the start is 10 - 600 =
            // -590, so that 600 of the 1000 ms have passed. A negative start is valid here.
            car.StartTime = 10 - s64(phase * 1000);
            world.Step(2);
            EXPECT_FLOAT_EQ(car.TurboAccel, accel) << phase;
            EXPECT_NE(car.TurboKind, ECarTurbo::None);
            // Repeats the update with the pad's up axis turned upside down as seen from the car.
            // The acceleration must not depend on that direction.
            for (SCarPhyWheel& wheel : car.Wheels) wheel.SurfaceAxis = { 0, -1, 0 };
            car.UpdateTurbo(world.Time, 0);
            EXPECT_FLOAT_EQ(car.TurboAccel, accel) << "at the top of a loop";
        }
    // The period is static and outlives the test, so later tests would otherwise run with the 0 of
    // the last case.
    CSceneVehicleCarPhy::s_TurboRoulettePeriodMs = 1000;
}

TEST(CarPhy, EngineRpmPeaksAtTakeOffAndGearFollowsSpeed)
{
    const auto model = MakeModel();
    SCarWorld world;
    CSceneVehicleCarPhy& car = world.AddCar(*model);
    car.CurRPM = model->Tuning.EngineIdleRPM;
    // Only the engine is updated below, so the ground contact and the smoothed gas, which a full
    // step would work out, are set by hand.
    car.GroundContact = true;
    car.SmoothGas = 1;
    s64 time = 10'000, peakTime = 0;
    // Runs only the engine at a fixed forward speed and returns the final RPM. `time` is captured
    // by reference, so each call goes on where the one before it ended. If `peak` is given, it
    // gets the highest RPM, and peakTime gets the ms from the start to that peak.
    const auto run = [&](float speed, u32 steps, float* peak = nullptr) {
        for (; steps > 0; --steps, time += 10) {
            CCarStep07({ car, time * 1'000'000, time, 0.01f, {}, { 0, 0, speed }, {} }).UpdateEngine07();
            if (peak && car.CurRPM > *peak) {
                *peak = car.CurRPM;
                peakTime = time - 10'000;
            }
        }
        return car.CurRPM;
    };
    float peak = 0;
    run(0, 100, &peak);
    EXPECT_NEAR(peak, 8480, 80);
    EXPECT_NEAR(double(peakTime), 700, 50);
    // The value has to be saved first, because `run` changes CurRPM while the difference below is
    // computed.
    const float before = car.CurRPM;
    EXPECT_NEAR(before - run(0, 50), 2000, 50);

    // 30 m/s is 108 km/h and 30.2 m/s is 108.72 km/h, so these two runs enclose the speed at which
    // the car shifts from first to second gear.
    run(30, 300);
    EXPECT_EQ(car.CurGear, 1);
    run(30.2f, 300);
    EXPECT_EQ(car.CurGear, 2);
}

TEST(CarPhy, DefaultTuningGivesTheExpectedGripAndSteering)
{
    const auto model = MakeModel();
    SCarWorld world;
    CSceneVehicleCarPhy& car = world.AddCar(*model, { {}, { 0, -0.01f, 0 } });
    // Building the step by hand allows ComputeAdherence to be called with a chosen Up vector,
    // without running a whole step.
    CCarStep07 step({ car, 0, 0, 0.01f, {}, {}, {} });
    step.Up = { 0, 0.5f, 0 };
    step.ComputeAdherence();
    EXPECT_NEAR(step.Adherence, 0.6118f, 1e-4f);

    world.Inputs.Steer = 1;
    // Putting the body back before each step holds the speed at 100 km/h and the heading straight,
    // so that the steering angle can settle at its value for that speed.
    for (int i = 0; i < 500; ++i) {
        car.Body->SetLocation({ {}, { 0, -0.01f, 0 } });
        car.Body->LinearVelocity = { 0, 0, SpeedFromKmh(100) };
        car.Body->AngularVelocity = {};
        world.Step();
    }
    // The angle is negative for a positive steering input.
    EXPECT_NEAR(car.SteerAngle, -0.2014f, 1e-4f);
}

// Tunings with zero divisors, empty ranges and odd wheel counts must give finite motion in each
// gameplay model.
TEST(CarPhy, StaysFiniteWithExtremeTunings)
{
    using CTuning = CPlugVehicleCarPhyTuning;
    // Change is a plain function pointer, so the lambdas below cannot capture anything. Ms is the
    // length of a step, and 0 lets steps run without time passing. A WheelCount of 6 is more than
    // the four wheels that SCarPhyState has room for.
    struct SCase {
        const char* Name;
        void (*Change)(STestCarModel& model);
        u32 WheelCount = 4;
        u32 Ms = 10;
        float Roll = 0;
    };
    const SCase cases[] = {
        { "no damper length",
          [](STestCarModel& m) {
              m.Tuning.DamperModel = EVehicleDamperModel::Model04;
              m.Tuning.DamperLengthRest = 0;
          } },
        { "no wheel radius",
          [](STestCarModel& m) {
              for (SPlugVehicleWheel& wheel : m.Wheels) wheel.Radius = 0;
          } },
        { "on its side", [](STestCarModel&) {}, 4, 10, kPi / 2 },
        { "no gravity", [](STestCarModel& m) { m.Tuning.GroundGravityCoef = 0; } },
        { "equal ramp ends",
          [](STestCarModel& m) {
              CTuning& t = m.Tuning;
              t.Drifting_SlipAngleHSpeedMin = t.Drifting_SlipAngleHSpeedMax = 0;
              t.AdherenceAngleMinDeg = t.AdherenceAngleMaxDeg = t.AdherenceAngleMinDeg_Roll =
                  t.AdherenceAngleMaxDeg_Roll = 0;
              t.AdherenceAngleMinDeg_AntiSteerUp = 90;
              t.AdherenceVel_VelYMin = t.AdherenceVel_VelYMax = t.AdherenceVel_VelHMin = t.AdherenceVel_VelHMax = 0;
              t.AerialMove_SpeedMin = t.AerialMove_SpeedMax = 0;
              t.AerialMove_Duration = 0;
              t.AfterJumpOrientationAngularSpeedThreshold = 0;
              t.EngineIdleRPM = t.EngineMaxRPM = 0;
          } },
        { "no other divisor",
          [](STestCarModel& m) {
              CTuning& t = m.Tuning;
              t.LowSpeedSteerSpeed = t.TractionExcessScale = t.InertiaForceDivisor = t.DriftHoldCoef = 0;
              t.SteerRadiusBase = t.SteerRadiusPerSpeed = 0;
              t.BurnoutDuration = t.AfterBurnoutDuration = 0;
              t.GearRatios.clear();
              t.InputSteerAngleMaxDeg = 90;
          } },
        { "no time", [](STestCarModel&) {}, 4, 0 },
        { "two wheels", [](STestCarModel&) {}, 2 },
        { "six wheels", [](STestCarModel&) {}, 6 },
    };
    // The capture covers all cases, and the log must still be empty at the end. The numbers
    // therefore have to stay finite by themselves, and not because a step with bad forces was
    // noticed and reported.
    const CLogCapture log;
    for (const SCase& test : cases)
        for (const EVehicleGameplayModel gameplay : kAllModels)
            for (const bool isRaw : { false, true }) {
                const auto model = MakeModel(gameplay, test.WheelCount);
                model->Tuning.SideFrictionCoef = 1;
                test.Change(*model);
                SCarWorld world;
                // The runs with raw inputs also press the brake, so that gas and brake act
                // together.
                world.Inputs = { 1, isRaw ? 1.f : 0.f, 1 };
                CSceneVehicleCarPhy& car = world.AddCar(*model, { GmMat3().RotateZ(test.Roll), { 0, 0.5f, 0 } });
                car.UseRawInputs = isRaw;
                world.Step(100, test.Ms);
                const GmVec3& place = car.Body->Location.Transl;
                EXPECT_TRUE(AreFinite(place, car.Body->Force, car.Body->Torque) && Length(place) < kFar &&
                            std::isfinite(car.CurRPM) && std::isfinite(car.Wheels[0].AngularSpeed))
                    << test.Name << ", model " << int(gameplay) + 1;
                // Guards against a car that stays finite only because it never moves. With steps
                // of 0 ms, standing still is right.
                EXPECT_TRUE(test.Ms == 0 || place != (GmVec3{ 0, 0.5f, 0 })) << test.Name;
            }
    EXPECT_EQ(log.Text, "");
}

TEST(CarPhy, StillFallsIfItsForcesAreNotFinite)
{
    const auto model = MakeModel();
    // The engine's force becomes NaN, and the fluid friction infinite, so the car's own forces
    // cannot be used.
    model->Tuning.AccelCurve = FlatCurve(std::nanf(""));
    model->Tuning.LinearFluidFrictionCoef = INFINITY;
    SCarWorld world;
    const CSceneVehicleCarPhy& car = world.AddCar(*model, { {}, { 0, 0.1f, 0 } });
    const CLogCapture log;
    world.Step(50);
    // Falling from 0.1 to below 0.05 shows that gravity still moves the body.
    EXPECT_LT(car.Body->Location.Transl.y, 0.05f);
    // One line for 50 steps: the bad forces are reported once per car, and not in each step.
    EXPECT_EQ(std::ranges::count(log.Text, '\n'), 1) << log.Text;
}

// A designer may change the tuning while a car drives.
TEST(CarPhy, RecoversAfterAnInvalidTuningIsCorrected)
{
    using CTuning = CPlugVehicleCarPhyTuning;
    // Each case names a float of the tuning by a pointer to member and gives the wrong value to
    // put there, either NaN or far too large.
    const struct {
        EVehicleGameplayModel Gameplay;
        float CTuning::*Value;
        float Wrong;
    } cases[] = { { Model06, &CTuning::DamperTension, 250 },
                  { Model06, &CTuning::DamperLengthRest, NAN },
                  { Model07, &CTuning::Normal_InputSteerSensitivity, NAN },
                  { Model07, &CTuning::RpmChangeSpeedInertia, 1000 },
                  { Model07, &CTuning::RpmGainClutch, NAN } };
    const CLogCapture log;
    for (const auto& [gameplay, value, wrong] : cases) {
        const auto model = MakeLivelyModel(gameplay);
        SCarWorld world;
        const CSceneVehicleCarPhy& car = world.AddCar(*model);
        world.Inputs.Gas = 1;
        // std::exchange writes the wrong value and returns the right one, which is put back after
        // 60 steps.
        const float right = std::exchange(model->Tuning.*value, wrong);
        world.Step(60);
        model->Tuning.*value = right;
        // A NaN that had got into the state kept between steps, such as the RPM or a damper's
        // length, would spread through each later result. The car could then not reach 15 m/s,
        // even with the right tuning.
        world.Step(500);
        EXPECT_GT(car.Body->GetLocalLinearVelocity().z, 15) << "model " << int(gameplay) + 1 << " after " << wrong;
        EXPECT_GT(car.CurRPM, 5000);
    }
}

// Gas and brake are held for longer than the burnout lasts.
TEST(CarPhy, ABurnoutEndsThoughItsPedalsAreHeld)
{
    using enum ECarBurnout;
    const auto model = MakeModel(Model06);
    model->Tuning.SideFrictionCoef = -1;
    SCarWorld world;
    CSceneVehicleCarPhy& car = world.AddCar(*model, { {}, { 0, -0.01f, 0 } });
    world.Inputs = { 1, 1, 0 };
    // Holds each mode in the order in which it came, with the ms that it lasted. An entry is added
    // only when the mode changes.
    std::vector<std::pair<ECarBurnout, u32>> modes;
    for (u32 time = 0; time < 2000; time += 10) {
        // At 1200 ms the burnout of 1000 ms is already over, so it has to have ended while both
        // pedals were still pressed.
        if (time == 1200) world.Inputs = {};
        world.Step();
        if (modes.empty() || modes.back().first != car.BurnoutMode) modes.emplace_back(car.BurnoutMode, 0);
        modes.back().second += 10;
    }
    // The lines below index the list, so a wrong count has to end the test here. The first entry
    // is the short time before the burnout begins.
    ASSERT_EQ(modes.size(), 4u);
    EXPECT_EQ(modes[1], std::pair(Burnout, 1000u));
    EXPECT_EQ(modes[2], std::pair(AfterBurnout, 500u));
    EXPECT_EQ(modes[3].first, None);
    for (const SCarPhyWheel& wheel : car.GetWheels()) EXPECT_FALSE(wheel.IsSlipping) << "it could not be steered";
}

TEST(CarPhy, ACarSlidesOnOutOfABurnout)
{
    const auto model = MakeModel(Model06);
    SCarWorld world;
    CSceneVehicleCarPhy& car = world.AddCar(*model, { {}, { 0, -0.01f, 0 } });
    world.Inputs = { 1, 1, 0 };
    // 1400 ms is past the 1000 ms of the burnout, but still within the 500 ms that AfterBurnout
    // lasts.
    world.Step(140);
    ASSERT_EQ(car.BurnoutMode, ECarBurnout::AfterBurnout);
    // The car is thrown sideways at 16 m/s with only the brake held. It has to slide on for more
    // than 12 units, and not be held in place by what remains of the burnout.
    car.Body->LinearVelocity = { 16, 0, 0 };
    world.Inputs = { 0, 1, 0 };
    world.Step(400);
    EXPECT_GT(car.Body->Location.Transl.x, 12);
}

TEST(CarPhy, SteeringTurnsABurnoutIntoADonut)
{
    for (const float side : { -1.f, 1.f }) {
        const auto model = MakeLivelyModel(Model06);
        SCarWorld world;
        CSceneVehicleCarPhy& car = world.AddCar(*model);
        // Lets the car settle on its dampers before the burnout begins.
        world.Step(100);
        car.Body->LinearVelocity = { 0, 0, 5 };
        world.Inputs = { 1, 1, side };
        world.Step(150);
        EXPECT_EQ(car.BurnoutMode, ECarBurnout::Donut);
        const GmVec3& place = car.Body->Location.Transl;
        // During a donut the car circles a fixed pivot, so its distance from the pivot has to stay
        // equal to the radius.
        EXPECT_NEAR(Length(place - car.DonutPivot), car.DonutRadius, 0.1f);
        // Steering with a positive value moves the car towards negative x. Multiplying by -side
        // makes one check serve both directions.
        EXPECT_GT(-side * place.x, 5);
        // With the pedals still held, letting go of the steering has to lead back to the plain
        // burnout within 20 steps.
        world.Inputs.Steer = 0;
        world.Step(20);
        EXPECT_EQ(car.BurnoutMode, ECarBurnout::Burnout);
    }
}

TEST(CarPhy, StepsTakeNoMemory)
{
    for (const EVehicleGameplayModel gameplay : kAllModels) {
        const auto model = MakeLivelyModel(gameplay);
        SCarWorld world;
        world.Inputs = { 1, 0, 0.5f };
        CSceneVehicleCarPhy& car = world.AddCar(*model);
        // Memory that is taken once, at the start, is taken during these steps and so is not
        // counted.
        world.Step(100);
        const CAllocations allocations;
        // The car's step is called directly, so that the collision and dynamics zones are not
        // measured. The time goes on from the 100 steps: 1000 ms, given in ns and in ms.
        car.OnBodyStep(1'000'000'000, 0.01f, 1000);
        EXPECT_EQ(allocations.GetRequestedBytes(), 0u) << "model " << int(gameplay) + 1;
    }
}

TEST(MgrVehiclePhy, CarsOnOneModelKeepTheirOwnWheels)
{
    const auto model = MakeModel();
    model->Tuning.DamperModel = EVehicleDamperModel::Model04;
    model->Tuning.DamperLengthRest = model->Tuning.DamperOffset = 0.2f;
    // This is a copy, so the last check can tell whether a step has written into the shared model.
    const GmIso4 shared = model->Surface->Locations[1];
    SCarWorld world;
    CSceneVehicleCarPhy &standing = world.AddCar(*model), &flying = world.AddCar(*model, { {}, { 9, 50, 0 } });
    // Gives one wheel of the standing car a different damper length, so that the two cars place
    // this wheel differently.
    standing.Wheels[0].DamperLength = 0;
    world.Step();
    EXPECT_NE(standing.CollSurf->Locations[1], flying.CollSurf->Locations[1]);
    // Entry 0 belongs to the body, so entry 1 is the place of wheel 0.
    EXPECT_EQ(standing.CollSurf->Locations[1], standing.Wheels[0].Location);
    EXPECT_EQ(model->Surface->Locations[1], shared);
}

TEST(MgrVehiclePhy, DestroyCarMovesTheLastCarToTheFreeIndex)
{
    // The destructor of CVehiclePhyWatcher is protected, so the manager cannot delete a watcher
    // through that type. This one lives in the test, and is declared before the world so that it
    // outlives the cars.
    struct : CVehiclePhyWatcher {
        void OnContact(const SHmsCollContactInfo&, s32) override {}
        void OnWaterBounce(const GmVec3&) override {}
        void OnTurbo() override {}
        void OnPhyGone() override { ++GoneCount; }
        int GoneCount = 0;
    } vis;
    const auto model = MakeModel();
    SCarWorld world;
    CSceneVehicleCarPhy* first = world.Manager.CreateCar(*model, world.Inputs, &vis, nullptr);
    world.AddCar(*model);
    CSceneVehicleCarPhy& third = world.AddCar(*model);
    // DestroyCar also sets the caller's pointer to null. The last car fills the gap at index 0, so
    // an index into GetCars may mean another car after this call, and LiveIndex has to be updated.
    world.Manager.DestroyCar(first);
    EXPECT_FALSE(first);
    EXPECT_EQ(vis.GoneCount, 1);
    ASSERT_EQ(world.Manager.GetCars().size(), 2u);
    EXPECT_EQ(world.Manager.GetCars()[0].get(), &third);
    EXPECT_EQ(third.LiveIndex, 0u);
    EXPECT_EQ(world.Manager.FirstCarWithBody(), 0);
    // Steps once more to show that the remaining cars still work after the move.
    world.Step(10);
}

// A car loses its body when its collision zone or its dynamics zone ends, whichever ends first.
TEST(MgrVehiclePhy, CarsOutliveTheirZones)
{
    const auto model = MakeModel();
    const SVehicleInputs inputs;
    for (const bool isCollFirst : { true, false }) {
        CMwNodRef<CHmsCollZone> coll = new CHmsCollZone;
        CMwNodRef<CHmsDynaZone> dyna = new CHmsDynaZone;
        CSceneMgrVehiclePhy manager;
        dyna->Init(*coll, 1);
        manager.Init(*coll, *dyna);
        CSceneVehicleCarPhy* car = manager.CreateCar(*model, inputs, nullptr, nullptr);
        car->IsFrozen = false;
        if (isCollFirst)
            coll = nullptr;
        else
            dyna = nullptr;
        // If the collision zone ended first, the dynamics zone has to be able to step without it.
        if (dyna) dyna->Step(0, 0.01f);
        // A reset must also work for a car that no longer has a body.
        car->Reset();
        // -1 means that none of the cars has a body.
        EXPECT_EQ(manager.FirstCarWithBody(), -1);
        manager.DestroyCar(car);
    }
}

TEST(MgrVehiclePhy, ToleratesModelsWithoutSizeSurfaceOrCarTuning)
{
    const auto model = MakeModel();
    SCarWorld world;
    model->BBox = {};
    const CSceneVehicleCarPhy& car = world.AddCar(*model, { {}, { 0, 5, 0 } });
    // The first car has its own copy of the collision shape, so removing the surface from the
    // model affects only the car made after this.
    model->Surface = nullptr;
    const CSceneVehicleCarPhy& ghost = world.AddCar(*model);
    EXPECT_TRUE(ghost.Body && !ghost.CollItem);
    world.Step(50);
    // The car has not fallen at all in 50 steps, so a car without a size is not moved.
    EXPECT_EQ(car.Body->Location.Transl, (GmVec3{ 0, 5, 0 }));

    const auto other = MakeModel();
    // This tuning is not one for a car, so CreateCar has to return null instead of a car that
    // could not be driven.
    other->Tunings->Tunings[0] = new CPlugVehiclePhyTuning;
    EXPECT_FALSE(world.Manager.CreateCar(*other, world.Inputs, nullptr, nullptr));
}

TEST(CarDebugData, KeepsTheLatestAndRefusesWrongCounts)
{
    auto data = std::make_unique<SCarDebugData>();
    // Writes 10,001 records into room for 10,000. The first record goes to index 1, so number
    // 10,000 comes round to index 1 again and replaces the oldest.
    for (u32 i = 0; i <= 10'000; ++i) data->Forces.Add().StepNumber = i;
    EXPECT_EQ(data->Forces.Count, 10'000u);
    EXPECT_EQ(data->Forces.Entries[1].StepNumber, 10'000u);

    // Writes the first `size` bytes of the data as a file and loads them again.
    const auto load = [&](size_t size = sizeof(SCarDebugData)) {
        const u8* const bytes = reinterpret_cast<const u8*>(data.get());
        CClassicBufferMemory file(std::vector<u8>(bytes, bytes + size));
        return SCarDebugData::LoadOrCreateEmpty(file);
    };
    EXPECT_EQ(load()->Forces.Count, 10'000u);
    // A file that was cut short keeps what it has. The count of the forces lies within the first
    // 0x100 bytes and so survives.
    EXPECT_EQ(load(0x100)->Forces.Count, 10'000u);
    EXPECT_EQ(load(0)->Grip, 1);
    data->Contacts.Count = 5001;
    EXPECT_EQ(load()->Forces.Count, 0u);
    // Corrects the first wrong count, so that the next refusal can only come from the wheel count.
    data->Contacts.Count = 0;
    // No step states were added, but this entry is checked all the same, and five wheels are one
    // too many. A refused file gives empty data, so the forces are gone as well.
    data->StepStatesAfterCollisions.Entries[7].Wheels.WheelCount = 5;
    EXPECT_EQ(load()->Forces.Count, 0u);
}

TEST(CarDebugData, RecordsTheFramesAndContactsOfACar)
{
    const auto model = MakeModel();
    SCarWorld world;
    CSceneVehicleCarPhy& car = world.AddCar(*model, { {}, { 0, -0.01f, 0 } });
    // DebugData is null by default, which turns recording off, so it has to be set before the
    // steps.
    car.DebugData = std::make_unique<SCarDebugData>();
    world.Inputs.Gas = 1;
    world.Step(600);
    const SCarDebugData& data = *car.DebugData;
    EXPECT_EQ(data.FrameCount, 600u);
    // Only the latest 500 of the 600 step states are kept.
    EXPECT_EQ(data.StepStatesAfterCollisions.Count, 500u);
    // The state of a step is stored under the number before FrameCount goes up, so the last one is
    // 599. Contacts come after that within the same step, and so have 600 below.
    EXPECT_EQ(data.StepStatesAfterCollisions.Entries[data.StepStatesAfterCollisions.Last].StepNumber, 599u);
    const SCarDebugStepState& state = data.StepStatesAfterCollisions.Entries[data.StepStatesAfterCollisions.Last];
    EXPECT_EQ(state.Wheels.WheelCount, 4u);
    EXPECT_NEAR(state.WheelOrientations.Of[0].GetAxisY().y, 1, 1e-3f);
    EXPECT_EQ(data.Contacts.Entries[data.Contacts.Last].StepNumber, 600u);
    EXPECT_NEAR(data.Contacts.Entries[data.Contacts.Last].Normal.y, 1, 1e-3f);
    EXPECT_GT(data.AccelForce, 0);
}
