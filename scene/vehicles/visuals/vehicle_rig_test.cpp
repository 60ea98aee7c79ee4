/*
 * Checks the rig on a small car built in code, by comparing posed joints with places worked out by
 * hand. The fixture supplies skeleton, names and state; a test changes the state or the model,
 * poses the body and looks at one joint. The test of turned wheels builds its body from a solid
 * instead, and the test of the lamps keeps one rig alive, since the brake light fades over many
 * updates.
 */
#include "scene/vehicles/visuals/vehicle_rig.h"

#include "hms/light.h"
#include "plug/geometry/solid2_model.h"
#include "plug/vehicle/vehicle_body.h"
#include "tests/car_solids.h"

#include <gtest/gtest.h>

namespace {

// A car with one wheel and its hub, a damper from the body down to the hub, and a door with a window.
struct VehicleRig : testing::Test {
    VehicleRig()
    {
        Solid->Skel = new CPlugSkel;
        // The damper's own z axis must point down, since AddDamper takes its lower end along z.
        const GmMat3 down = GmMat3().SetFromDirUp({ 0, -1, 0 }, { 0, 0, 1 });
        const auto add = [&](const char* name, const GmIso4& place) {
            Solid->Skel->AddJoint(CMwId(name), kNoJoint, place);
        };
        add("Body", {});
        add("Damper", { down, kDamperTop });
        add("Hub", { {}, kWheel });
        add("Wheel", { {}, kWheel });
        add("LDoor", { {}, kHinge });
        add("LDoorGlass", { {}, kHinge + GmVec3{ 0, 0.5f, -0.6f } });
        // One box for each of the six joints above. Half the length in z gives AddDamper a damper
        // of exactly kDamperLength.
        Look->InstanceQuality.JointBoxes.assign(6, { {}, { 0.1f, 0.1f, kDamperLength / 2 } });
        // A wheel whose DamperLen is also 0.1 stands at its place in the mesh.
        Look->InstanceQuality.WheelOffsetY = 0.1f;
        Look->VisModelShared = new CPlugVehicleVisModelShared;
        Look->VisModelShared->DamageWheelTwistAngleDeg = 10;
        SPlugVehicleRigNames entry;
        entry.Wheels.push_back({ .WheelJoint = CMwId("Wheel"), .SuspendedJoint = CMwId("Hub") });
        entry.Dampers.push_back({ .Stretches = true,
                                  .TopJoint = CMwId("Body"),
                                  .BottomJoint = CMwId("Hub"),
                                  .DamperJoint = CMwId("Damper") });
        Look->VisModelShared->SharedEntries = { entry };
    }
    GmIso4 Pose(const char* joint)
    {
        SHmsDynaVisual visual(*Solid);
        // A new instance and a new rig for each call, so changes that a test makes to the model
        // between two calls take effect.
        CVehicleRig(*Look, nullptr, 0, visual).Pose(State, visual);
        return visual.JointData[Solid->Skel->GetJointIndex(CMwId(joint))];
    }

    static constexpr GmVec3 kWheel{ 0.8f, 0.4f, 1.3f }, kDamperTop{ 0.6f, 0.9f, 1.3f }, kHinge{ 0.9f, 0.5f, 0.7f };
    static constexpr float kDamperLength = 0.5f;
    const CMwNodRef<CPlugSolid2Model> Solid = new CPlugSolid2Model;
    const CMwNodRef<CPlugVehicleVisModel> Look = new CPlugVehicleVisModel;
    SVehicleVisState State;
};

void ExpectNear(const GmVec3& a, const GmVec3& b)
{
    EXPECT_LT(Length(a - b), 1e-4f) << a.x << ' ' << a.y << ' ' << a.z;
}

TEST_F(VehicleRig, WheelsRollSteerAndHangOnTheirDampers)
{
    SVehicleVisState::SWheel& wheel = State.Wheels[0];
    wheel.RotAngle = kPi / 2;
    // The offset of 0.1 less this length leaves the wheel 0.07 above its rest.
    wheel.DamperLen = 0.03f;
    // A quarter turn moves the wheel's top to the front.
    ExpectNear(GmVec3{ 0, 1, 0 }.MultIso4(Pose("Wheel")), kWheel + GmVec3{ 0, 0.07f, 1 });
    wheel.SteerAngle = 0.5f;
    // The quarter roll is still set, but it turns about the x axis and so does not change this
    // axis.
    ExpectNear(Pose("Wheel").GetAxisX(), { std::cos(0.5f), 0, -std::sin(0.5f) });
    // The hub is named as the suspended joint only, so it follows the height of the wheel but not
    // its steering.
    ExpectNear(Pose("Hub").GetAxisX(), { 1, 0, 0 });

    wheel.SteerAngle = 0;
    wheel.IsBroken = true; // a broken wheel wobbles
    // The twist of 10 degrees, or kPi / 18, first tilts the axle towards -z. The quarter roll that
    // is still set then carries this tilt up to +y.
    ExpectNear(Pose("Wheel").GetAxisX(), { std::cos(kPi / 18), std::sin(kPi / 18), 0 });
}

// A wheel must roll and steer the right way, wherever its axes point in the mesh. Artists often turn a left wheel round
// to get a right one, and modelling programs differ in their axes.
TEST_F(VehicleRig, WheelsRollAheadHoweverTheirTreesAreTurned)
{
    const GmMat3 turns[] = { {},
                             GmMat3().RotateY(kPi),
                             GmMat3().RotateX(kPi / 2),
                             GmMat3().RotateZ(kPi / 2),
                             GmMat3().RotateX(2).RotateY(kPi / 2).RotateZ(0.1f) };
    for (const GmMat3& turn : turns) {
        CFastString messages;
        ASSERT_TRUE(BuildQualityFromSolid(Look->VisModelShared.Get(),
                                          *MakeCarSolid({ { "sWheel", MakeBoxVisual(), { turn, kWheel } } }), {},
                                          Look->InstanceQuality, messages));
        CPlugSolid2Model& body = *Look->InstanceQuality.Solid;
        SHmsDynaVisual visual(body);
        const CVehicleRig rig(*Look, nullptr, 0, visual);
        const auto move = [&](const GmVec3& offset) {
            rig.Pose(State, visual);
            // Does what skinning does to a point of the mesh: into the space of the joint at rest,
            // then out through the posed joint. The result is relative to the wheel's centre.
            return GmVec3(offset + kWheel).MultIso4(body.Skel->InvRefGlobalJoints[0]).MultIso4(visual.JointData[0]) -
                   kWheel;
        };
        // Clears the steering left by the previous turn. At rest no point may move, however the
        // tree is turned.
        State = {};
        ExpectNear(move({ 0.1f, 0.2f, 0.3f }), { 0.1f, 0.2f, 0.3f });
        State.Wheels[0].RotAngle = 0.5f;
        // The top moves ahead by sin(0.5), about 0.48. A wheel rolling backwards would give a
        // negative value.
        EXPECT_GT(move({ 0, 1, 0 }).z, 0.4f);
        // Setting the whole wheel also clears the roll, so the front point shows the steering
        // alone.
        State.Wheels[0] = { .SteerAngle = 0.5f };
        EXPECT_GT(move({ 0, 0, 1 }).x, 0.4f);
    }
}

TEST_F(VehicleRig, LampsShineOnlyWhileTheyAreNeeded)
{
    // The lights must be in the solid before the instance and the rig are made, as the rig looks
    // up their records in its constructor.
    Solid->Lights = { { .Name = CMwId("Front") }, { .Name = CMwId("Rear") } };
    Look->VisModelShared->SharedEntries[0].Lights = { { CMwId("Front") }, { CMwId("Rear"), true } };
    SHmsDynaVisual visual(*Solid);
    visual.Lights = { new CHmsLight, new CHmsLight };
    CVehicleRig rig(*Look, nullptr, 0, visual);
    const auto expect = [&](bool isFrontOn, bool isRearOn) {
        // One second in 100 steps. Each step leaves 85% of the gap, so the brake level has settled
        // and the result does not depend on the check before.
        for (int i = 0; i < 100; ++i) rig.UpdateLights(State, true, 0.01f, visual);
        EXPECT_EQ(visual.Lights[0]->IsActive, isFrontOn);
        EXPECT_EQ(visual.Lights[1]->IsActive, isRearOn);
    };
    State.IsBraking = true;
    expect(false, true);
    State.IsBraking = false;
    expect(false, false);
    State.LightsOn = true;
    expect(true, true);
}

TEST_F(VehicleRig, AWindowStaysInItsDoor)
{
    Look->InstanceQuality.PartMotions[kVehicleLDoor] = { .PartName = CMwId("LDoor"), .Axis = { 0, 1, 0 } };
    ExpectNear(Pose("LDoorGlass").Transl, kHinge + GmVec3{ 0, 0.5f, -0.6f });
    State.PartModes[kVehicleLDoor] = SVehicleVisState::kSwinging;
    // A quarter turn about the hinge takes the window's offset from (0, 0.5, -0.6) to (0.6, 0.5,
    // 0).
    State.PartAngles[kVehicleLDoor] = -kPi / 2;
    ExpectNear(Pose("LDoorGlass").Transl, kHinge + GmVec3{ 0.6f, 0.5f, 0 });
}

TEST_F(VehicleRig, DampersReachFromTheBodyToTheHub)
{
    const GmVec3 rest = kDamperTop - GmVec3{ 0, kDamperLength, 0 };
    // These lengths leave the hub at rest, lower it by 0.2 and raise it by 0.3.
    for (const float length : { 0.1f, 0.3f, -0.2f }) {
        for (SVehicleVisState::SWheel& wheel : State.Wheels) wheel.DamperLen = length;
        const GmIso4 damper = Pose("Damper");
        ExpectNear(damper.Transl, kDamperTop);
        // The point at the damper's full length must land on its lower end, which checks aim and
        // stretch together. At -0.2 the ends are 0.2 apart, so the damper shrinks to 0.4 of its
        // length.
        ExpectNear(GmVec3{ 0, 0, kDamperLength }.MultIso4(damper), rest + GmVec3{ 0, 0.1f - length, 0 });
    }
}

} // namespace
