/*
 * Tests vehicles and vehicle data other than the cars' own physics: car marks, scripted vehicles
 * and speed boats. Script methods are called by name through a member path, and their result codes
 * are checked. Where physics is needed, a body is built by hand on the stack and its ApplyForces
 * callback is called directly, so no simulation has to run.
 */
#include "core/members/member_path.h"
#include "hms/physics/dyna_item.h"
#include "scene/environment/sea/toy_sea.h"
#include "scene/vehicles/car_marks.h"
#include "scene/vehicles/glider_and_ball.h"
#include "scene/vehicles/speed_boat.h"
#include "scene/vehicles/vehicle_script.h"
#include "tests/fixtures.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

namespace {

// Finds the method by name, hands over the arguments and returns the result code. In the tests
// below 0 means success, 2 comes back when an argument is missing, and 8 when the method refuses
// the call.
int Call(CMwNod& nod, const char* method, std::vector<SMwArgValue> args)
{
    SMwMemberPath path;
    EXPECT_EQ(path.SetFromText(nod, method), 0);
    path.MethodArgs = std::move(args);
    return nod.ParamSetByPath(path, nullptr);
}

} // namespace

TEST(OtherVehicles, CarMarksReportTheirSizeAndSkipOldSamples)
{
    const CMwNodRef<CSceneVehicleCarMarksSamples> marks = new CSceneVehicleCarMarksSamples;
    marks->Stops.resize(3);
    marks->Samples.resize(10);
    // 4 bytes for each stop and 40 for each sample: 12 + 400 = 412.
    EXPECT_EQ(Member<u32>(*marks, "ByteSize"), 3u * 4 + 10 * 40);

    const CMwNodRef<CSceneVehicleCarMarksSamples> old = new CSceneVehicleCarMarksSamples;
    // Two hex digits make one byte, so these are 40 and 160 bytes long. The data below puts a
    // count of 1 before each.
    const std::string sample(2 * 40, '7'), record(2 * 160, '7');
    ASSERT_TRUE(Load(*old, "01 30 08 0A  01 00 00 00 " + sample + " 01 00 00 00 " + record + " 01 DE CA FA"));
    EXPECT_TRUE(old->Samples.empty());
}

TEST(OtherVehicles, ScriptMethodsStoreValuesAndAddForces)
{
    const CMwNodRef<CSceneVehicleScript> vehicle = new CSceneVehicleScript;
    CFastString name = "Boost";
    float value = 1;
    // The arguments hold pointers, so setting value to 5 below also changes what the next call
    // passes.
    const SMwArgValue nameArg{ EMwParam::String, &name }, valueArg{ EMwParam::Real, &value };
    EXPECT_EQ(Call(*vehicle, "LetReal", { nameArg, valueArg }), 0);
    value = 5;
    // A name can be stored only once. The second call fails and leaves the 1 in place, which
    // GetReal then writes over the 5.
    EXPECT_EQ(Call(*vehicle, "LetReal", { nameArg, valueArg }), 8);
    EXPECT_EQ(Call(*vehicle, "LetReal", { nameArg }), 2);
    EXPECT_EQ(Call(*vehicle, "GetReal", { nameArg, valueArg }), 0);
    EXPECT_EQ(value, 1);

    GmVec3 force{ 0, 0, 6 }, point{ 1, 0, 0 };
    const std::vector<SMwArgValue> push{ { EMwParam::Vec3, &force }, { EMwParam::Vec3, &point } };
    // Fails because the vehicle has no body yet.
    EXPECT_EQ(Call(*vehicle, "AddVehicleForce", push), 8);
    const SHmsDynaParams params;
    SHmsDynaItem body(params, nullptr, nullptr, { GmMat3().SetRotYQuarterTurns(1), {} });
    vehicle->Body = &body;
    EXPECT_EQ(Call(*vehicle, "AddVehicleForce", push), 0);
    // The quarter turn about y moves the force from the z axis to the x axis. The test leaves its
    // sign open.
    EXPECT_NEAR(std::fabs(body.Force.x), 6, 1e-5f);
    // Point (1, 0, 0) cross force (0, 0, 6) is (0, -6, 0), and a turn about y does not change
    // that.
    EXPECT_NEAR(body.Torque.y, -6, 1e-5f);
    // The body is declared after the vehicle and so is destroyed first. The vehicle must not keep
    // a pointer to it.
    vehicle->Body = nullptr;
}

// A boat with the default settings floats on a flat sea.
TEST(OtherVehicles, SpeedBoatsFloat)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneVehicleSpeedBoat> boat = new CSceneVehicleSpeedBoat;
    boat->PhyModel = new CPlugVehiclePhyModel;
    boat->PhyModel->Tunings = new CPlugVehiclePhyTunings;
    boat->PhyModel->Tunings->Add(new CSceneVehicleSpeedBoatTuning);
    const SHmsDynaParams params;
    SHmsDynaItem body(params, nullptr, nullptr, {});
    boat->Body = &body;
    scene->AddObject(*boat);
    const auto step = [&](float height) {
        // Each call starts at rest, so that the result depends on the height and not on the call
        // before.
        body.StopMotion();
        body.SetLocation({ {}, { 0, height, 0 } });
        body.ApplyForces(0, 0.01f, 0, body);
        return body.Force.y;
    };
    EXPECT_EQ(step(0), 0) << "without a sea";

    const CMwNodRef<CSceneToySea> sea = new CSceneToySea;
    sea->OnCreate();
    scene->AddObject(*sea);
    // The lift does not simply grow with depth: it rises from 0 at 0.7 to 434.7 at -0.4, then
    // falls to 68 at -0.5.
    const struct {
        float Height, Lift;
    } cases[] = { { 0, 31.5f }, { 0.3f, 5.67f }, { -0.4f, 434.7f }, { -0.5f, 68 }, { 0.7f, 0 } };
    for (const auto& [height, lift] : cases) EXPECT_NEAR(step(height), lift, 1e-2f) << height;

    boat->SetInputSteer(1);
    body.StopMotion();
    body.SetLocation({});
    // Steering is tested in motion, with a speed of 5 along z.
    body.LinearVelocity = { 0, 0, 5 };
    body.ApplyForces(0, 0.01f, 0, body);
    EXPECT_NEAR(body.Torque.y, -10, 1e-3f);
    EXPECT_NEAR(body.Torque.z, 10, 1e-3f);
    boat->RemoveFromScene();
    // Leaving the scene must take the callback off the body, or the body could still call into the
    // boat.
    EXPECT_FALSE(body.ApplyForces);
}
