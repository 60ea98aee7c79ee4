/*
 * Runs the traffic against a small physics world and checks how cars slide, get hit, park and are
 * shown. SceneTraffic builds a single empty lane, on which the tests place their own cars and
 * another car to hit them. ShownTraffic adds a scene with the visual managers and fills the lane
 * through ResetTraffic. Steps last 0.01 s, so the expected places follow from speed times steps.
 */
#include "core/members/member_path.h"
#include "plug/traffic/spline_3d.h"
#include "scene/scene_phy.h"
#include "scene/vehicles/traffic/mgr_traffic_vis.h"
#include "scene/vehicles/visuals/mgr_vehicle_vis.h"
#include "tests/car_world.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

namespace {

// One lane along z, without cars. AddElement puts a car at the start of the lane.
struct SceneTraffic : testing::Test {
    explicit SceneTraffic(float length = 400)
    {
        const CMwNodRef<CPlugSpline3D> lane = new CPlugSpline3D;
        for (const float z : { 0.f, length / 2, length }) lane->AddPoint({ 0, 0.1f, z });
        const CMwNodRef<CPlugTrafficFlowDescriptor> flow = new CPlugTrafficFlowDescriptor;
        flow->Density = 0;
        const CMwNodRef<CPlugTrafficGraph> graph = new CPlugTrafficGraph;
        graph->AddSpline(lane.Get(), flow.Get());
        // Init clears VehiclePhyModel, so the template is set after it and before Setup. Setup
        // then also makes the collision box that AddElement needs, although a density of 0 puts no
        // cars on the lane.
        Manager->Init(World.Manager, World.Coll, graph.Get(), 1);
        Manager->VehiclePhyModel = new CSceneVehicleCar;
        Manager->VehiclePhyModel->PhyModel = Model.Get();
        Manager->Setup();
    }
    STrafficElem& AddElement(float speed)
    {
        STrafficElem& elem = Manager->AddElement(0);
        elem.Speed = speed;
        return elem;
    }
    // Runs an action by its name, since the methods behind the actions are private. A failed
    // assertion leaves only this function, and the test itself goes on.
    void Run(const char* action)
    {
        SMwMemberPath path;
        ASSERT_EQ(path.SetFromText(*Manager, action), 0);
        Manager->ParamSetByPath(path, nullptr);
    }
    // The traffic moves before the world does, so a contact reported by World.Step is answered by
    // Manager->Step one round later.
    void Step(u32 count = 1)
    {
        while (count-- > 0) {
            Manager->Step(0.01f);
            World.Step();
        }
    }

    SCarWorld World;
    const CMwNodRef<STestCarModel> Model = new STestCarModel;
    const CMwNodRef<CSceneMgrTrafficPhy> Manager = new CSceneMgrTrafficPhy;
};

TEST_F(SceneTraffic, StaysOnItsLaneWhenTouchedAtASimilarSpeed)
{
    const STrafficElem& elem = AddElement(50);
    // Waits far beside the lane until the test needs it.
    CSceneVehicleCarPhy& player = World.AddCar(*Model, { {}, { 1000, 0, 0 } });
    Step(100);
    // 100 steps of 0.01 s at speed 50 cover 50.
    ASSERT_NEAR(elem.Pose.Trans.z, 50, 1);
    for (int i = 0; i < 20; ++i) {
        // Put back onto the car in each round, because the car moves on by 0.5 per step. After 20
        // rounds it has covered another 10, hence 60 below.
        player.Body->SetLocation({ {}, elem.Pose.Trans });
        player.Body->LinearVelocity = { 0, 0, 45 };
        Step();
    }
    EXPECT_FALSE(elem.IsPhysical());
    EXPECT_TRUE(elem.FollowsLane);
    EXPECT_NEAR(elem.Pose.Trans.z, 60, 1);
}

TEST_F(SceneTraffic, BrakesAndParksWhenHitHeadOn)
{
    const STrafficElem& elem = AddElement(20);
    CSceneVehicleCarPhy& player = World.AddCar(*Model, { {}, { 1000, 0, 0 } });
    Step(10);
    ASSERT_FALSE(elem.IsPhysical());
    player.Body->SetLocation({ {}, elem.Pose.Trans });
    player.Body->LinearVelocity = { 0, 0, -30 };
    // The first step brings the contact, and the second gives the car its physics. The speeds 20
    // and -30 differ by 50, far more than either speed itself, so the touch counts as a hit.
    Step(2);
    ASSERT_TRUE(elem.IsPhysical());
    player.Body->SetLocation({ {}, { 1000, 0, 0 } });
    player.Body->LinearVelocity = {};
    // From here on the velocity comes from the body instead of the lane.
    const float speed = Length(elem.GetVelocity());
    Step(50);
    EXPECT_LT(Length(elem.GetVelocity()), speed);
    // 20 s are enough to come to rest, but the car is still too near the lane for
    // IsClearOfTrajectories.
    Step(2000);
    EXPECT_TRUE(elem.IsPhysical()) << "it stands in the way";

    // The jump of about 50 within one measurement of 0.5 s looks like a speed near 100. The car
    // then counts as slowing down when it rests again, which parking requires.
    elem.CarPhy->Body->SetLocation({ {}, { 50, 0.5f, 50 } });
    Step(2000);
    EXPECT_FALSE(elem.IsPhysical());
    EXPECT_FALSE(elem.FollowsLane);
    EXPECT_GT(elem.Pose.Trans.x, 40);
    EXPECT_TRUE(elem.Item);
}

TEST_F(SceneTraffic, JumpsFromTheEndOfItsLaneToTheStart)
{
    STrafficElem& elem = AddElement(50);
    // One step adds 0.5, and 400.3 wraps to about 0.3. PrevPose must follow, or the car would be
    // drawn sweeping back over the whole lane.
    elem.Distance = 399.8f;
    Step();
    EXPECT_LT(elem.Pose.Trans.z, 2);
    EXPECT_LT(elem.PrevPose.Trans.z, 2);
}

TEST_F(SceneTraffic, LaneWithoutLengthCausesNoEndlessLoop)
{
    Manager->ShapedTrajectories[0] = new CPlugTrafficShapedTrajectory;
    // A single point gives the lane no length, so Wrap answers 0 at each step.
    Manager->ShapedTrajectories[0]->Points = { {} };
    const STrafficElem& elem = AddElement(50);
    Step(3);
    EXPECT_EQ(elem.Distance, 0);
}

TEST_F(SceneTraffic, OutlivesItsZone)
{
    CMwNodRef<CHmsCollZone> zone = new CHmsCollZone;
    zone->AddItem(Floor(5000), 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build, {});
    zone->UpdateStatic();
    const auto graph = Manager->TrafficGraph;
    Manager->Init(World.Manager, *zone, graph.Get(), 1);
    // The second Init has dropped the template that the fixture set.
    Manager->VehiclePhyModel = new CSceneVehicleCar;
    Manager->VehiclePhyModel->PhyModel = Model.Get();
    Manager->Setup();
    const STrafficElem& elem = AddElement(50);
    ASSERT_TRUE(elem.Item);
    // The manager watches the zone without keeping it alive. When the zone ends, OnZoneEnds clears
    // Item, and the car still slides 10 steps of 0.5.
    zone = nullptr;
    Step(10);
    EXPECT_FALSE(elem.Item);
    EXPECT_GT(elem.Pose.Trans.z, 4);
}

struct ShownTraffic : SceneTraffic {
    ShownTraffic()
    {
        Scene->ScenePhy->MgrTrafficPhy = Manager;
        Manager->TrafficGraph->FlowDescriptors[0]->Density = 0.1f;
        // The base fixture already ran Setup with density 0, so the new density takes effect only
        // with another Setup.
        Run("ResetTraffic");
    }
    void StepScene()
    {
        Scene->ScenePhy->Step(*Scene, World.Time, 0.01f);
        World.Step();
    }
    template <class T> T& AddManager() { return static_cast<T&>(*Scene->CreateManager(ClassIdOf<T>)); }

    // Scene must be declared before the two managers, because members are initialised in this
    // order and AddManager uses it.
    const CMwNodRef<CScene3d> Scene = NewScene<CScene3d>();
    CSceneMgrVehicleVis& Vehicles = AddManager<CSceneMgrVehicleVis>();
    CSceneMgrTrafficVis& Visuals = AddManager<CSceneMgrTrafficVis>();
};

TEST_F(ShownTraffic, CanBeResetBetweenTwoSteps)
{
    const size_t count = Manager->GetElements().size();
    ASSERT_GT(count, 3u);
    for (u32 round = 0; round < 3; ++round) {
        StepScene();
        Scene->Update(World.Time - 5, 0.01f);
        ASSERT_EQ(Vehicles.GetVehicles().size(), count);
        const GmVec3 &place = Manager->GetElements()[0]->Pose.Trans,
                     &shown = Vehicles.GetVehicles()[0]->CurState.Location.Transl;
        EXPECT_NEAR(shown.z, place.z, 1);
        EXPECT_EQ(Scene->Mobils[0]->GetLocation().Transl, shown); // the car is heard where it is shown
        // Changes the cars while the visuals still hold the snapshots of the last step. The first
        // round gives the cars physics, and the later rounds replace them.
        Run(round ? "ResetTraffic" : "PhysicallizeAll");
        Scene->Update(World.Time - 3, 0.01f);
        Vehicles.UpdateFromPhysics(World.Time, 0.01f);
    }
    Run("PhysicallizeAll");
    StepScene();
    // UpdateSim takes all shown cars away while this is off.
    Visuals.DoRenderVehicles = false;
    Scene->Update(World.Time, 0.01f);
    EXPECT_TRUE(Vehicles.GetVehicles().empty());
    Run("ResetTraffic");
    Visuals.DoRenderVehicles = true; // cars from before ResetTraffic must not be shown
    Scene->Update(World.Time, 0.01f);
    Vehicles.UpdateFromPhysics(World.Time, 0.01f);
    // The shown cars are made anew when the next snapshots are taken.
    StepScene();
    EXPECT_EQ(Vehicles.GetVehicles().size(), count);
}

TEST_F(ShownTraffic, SwitchesItsEngineOffWhereItParks)
{
    const STrafficElem& elem = *Manager->GetElements()[0];
    StepScene();
    // The reference stays good through parking, because the number of cars stays the same and the
    // shown car is kept.
    const SVehicleVisState& shown = Vehicles.GetVehicles()[0]->NextState;
    Run("PhysicallizeAll");
    elem.CarPhy->CurRPM = 3000;
    StepScene();
    EXPECT_EQ(shown.EngineRpm, 3000);
    Run("UnPhysicallizeAll");
    StepScene();
    // Parking ends the car's physics, so Slide resets the state but leaves the wheels on the
    // ground.
    EXPECT_EQ(shown.EngineRpm, 0);
    EXPECT_TRUE(shown.Wheels[0].IsContact);
}

} // namespace
