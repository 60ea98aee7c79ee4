/*
 * Puts cars on a floor into a scene with physics and visuals, so that tests can step them. The
 * constructor of SCarScene sets up the managers and the floor, AddCar gives a new car its models
 * and adds it to the scene, and Step advances the physics and the clock together. The cars share
 * one PhyModel and one Look, which are made along with the scene.
 */
#pragma once

#include "plug/geometry/solid2_model.h"
#include "plug/sound/file_wav.h"
#include "plug/sound/located_sound.h"
#include "scene/scene_phy.h"
#include "scene/vehicles/vehicle_car.h"
#include "scene/vehicles/visuals/mgr_vehicle_vis.h"
#include "tests/car_world.h"
#include "tests/scenes.h"

// For tests and benchmarks: cars in a scene, on a flat floor.

// The look of a car: a body with a door on its left side, and with sounds.
struct STestCarLook : CPlugVehicleVisModel {
    STestCarLook()
    {
        VisModelShared = new CPlugVehicleVisModelShared;
        SPlugVehicleVisQuality& body = InstanceQuality;
        body.Solid = new CPlugSolid2Model;
        body.Solid->Kind = CPlugSolid2Model::kCar;
        body.Solid->Flags.CanHideJoints = true;
        body.Solid->Skel = new CPlugSkel;
        // Both joints lie at x = 1, the left side of the car, with the glass 0.3 above the door.
        // Only the door gets a motion and a surface below.
        body.Solid->Skel->AddJoint(CMwId("LDoor"), kNoJoint, { {}, { 1, 0.5f, 0 } });
        body.Solid->Skel->AddJoint(CMwId("LDoorGlass"), kNoJoint, { {}, { 1, 0.8f, 0 } });
        SPlugVehiclePartMotion& door = body.PartMotions[kVehicleLDoor];
        door.PartName = CMwId("LDoor");
        door.Axis = { 0, 1, 0 };
        door.Dir = { 0, 0, -1 };
        door.MaxAngle = 1;
        door.ExpulsionVel = { 3, 1, 0 };
        body.PartSurfaces[kVehicleLDoor] = Ball(0.2f);
        // Points 0 to 2 lie at x = -1 and points 3 to 8 at x = 1, the side of the door. Each point
        // is 1 further along z than the one before.
        for (u32 i = 0; i < 9; ++i) body.DamageZonePoints[i] = { i < 3 ? -1.f : 1.f, 1, float(i) };
        for (const ESound sound : { kHorn, kEngine, kBodySurface }) Sounds[sound] = NewSound();
        SoundEventBodyImpact = NewSound();
    }
    static CMwNodRef<CPlugLocatedSound> NewSound()
    {
        const CMwNodRef<CPlugLocatedSound> located = new CPlugLocatedSound;
        located->Sound = new CPlugSound;
        located->Sound->PlugFile = new CPlugFileWav;
        located->Sound->PlugFile->Channels = 1;
        return located;
    }
};

struct SCarScene {
    SCarScene()
    {
        CScenePhy& physics = *Scene->ScenePhy;
        physics.CreateManagers();
        physics.MgrCollision->AddItem(Floor(5000), 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build, {});
        physics.MgrCollision->UpdateStatic();
        Scene->CreateManager(ClassIdOf<CSceneMgrVehicleVis>);
    }
    CSceneMgrVehicleVis& Visuals() { return *Scene->GetManager<CSceneMgrVehicleVis>(); }
    CMwNodRef<CSceneVehicleCar> AddCar(CSceneMobil::EControl control = CSceneMobil::EControl::Physics,
                                       bool hasLook = true)
    {
        const CMwNodRef<CSceneVehicleCar> car = new CSceneVehicleCar;
        car->PhyModel = PhyModel.Get();
        // Without a look, the car still has its physics model, but gets no handle to a visual one.
        if (hasLook) car->VehicleVisModelhandle = Handles->GetModelHandle(*Look);
        car->VisParams.DetailLevel = 1;
        car->SetControlKind(control);
        Scene->AddObject(*car);
        car->SetPhysicsFrozen(false);
        return car;
    }
    void Step(u32 count = 1)
    {
        while (count-- > 0) {
            // The step of 0.01 s and the 10 ms that are added to Time must agree. Step(3) from
            // time 0 passes 0, 10 and 20, and leaves Time at 30.
            Scene->ScenePhy->Step(*Scene, Time, 0.01f);
            Time += 10;
        }
    }

    const CMwNodRef<CScene3d> Scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneGlobalMgrVehicleVis> Handles = new CSceneGlobalMgrVehicleVis;
    const CMwNodRef<STestCarModel> PhyModel = new STestCarModel;
    const CMwNodRef<STestCarLook> Look = new STestCarLook;
    u32 Time = 0;
};
