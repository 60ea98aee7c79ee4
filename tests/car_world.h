#pragma once

#include "plug/geometry/solid.h"
#include "plug/geometry/tree.h"
#include "plug/physics/surface.h"
#include "scene/vehicles/physics/mgr_vehicle_phy.h"
#include "tests/collision_shapes.h"

// For tests and benchmarks: cars on a flat floor, without a scene.

// The physics of a car: a small body above its wheels, of which the front ones steer. The wheels have a radius of half
// a metre.
struct STestCarModel : CPlugVehiclePhyModel {
    explicit STestCarModel(EVehicleGameplayModel gameplay = EVehicleGameplayModel::Model07, u32 wheelCount = 4)
    {
        constexpr const char* kNames[] = { "FL", "FR", "RR", "RL", "ML", "MR" };
        const CMwNodRef<CPlugTree> root(new CPlugTree);
        root->Flags.IsCollidable = true;
        AddShape(*root, "Body", { 0, 0.9f, 0 }, 0.3f);
        for (u32 i = 0; i < wheelCount; ++i) {
            // The vehicle model places the first four wheels by its own values, such as FrontWheelX. The position that
            // is given here only counts for further wheels.
            AddShape(*root, kNames[i], { i % 2 ? -1.f : 1.f, 0.5f, 0 }, 0.5f);
            SPlugVehicleWheel& wheel = Wheels.emplace_back();
            wheel.WheelSurfaceTreeId = CMwId(kNames[i]);
            wheel.WheelIsSteering = i < 2;
        }
        SurfSolid = new CPlugSolid;
        SurfSolid->SetTree(root.Get());
        BBox = { { 0, 0.7f, 0 }, { 1, 0.7f, 2 } };
        Tunings = new CPlugVehiclePhyTunings;
        Tunings->Add(&Tuning);
        Tuning.GameplayModel = gameplay;
        Tuning.Mass = 1;
        Tuning.InertiaMass = 10;
        Tuning.DriveModel = EVehicleDriveModel::FourWheels;
        Tuning.DamperModel = EVehicleDamperModel::None;
        OnCreate();
        UpdateCache();
    }

    CPlugVehicleCarPhyTuning& Tuning = *new CPlugVehicleCarPhyTuning;

private:
    static void AddShape(CPlugTree& root, const char* name, const GmVec3& at, float radius)
    {
        CPlugTree* const tree = new CPlugTree;
        root.AddChild(tree);
        tree->SetIdName(name);
        tree->SetLocation({ {}, at });
        tree->Flags.IsCollidable = true;
        tree->Surface = new CPlugSurface;
        tree->Surface->OnCreate();
        tree->Surface->SetGmSurf(Ball(radius));
    }
};

struct SCarWorld {
    explicit SCarWorld(ESurfaceId ground = ESurfaceId::Concrete)
    {
        Dyna.Init(Coll, 10);
        Manager.Init(Coll, Dyna);
        Coll.AddItem(Floor(5000, ground), 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build, {});
        Coll.UpdateStatic();
    }
    CSceneVehicleCarPhy& AddCar(CPlugVehiclePhyModel& model, const GmIso4& location = {})
    {
        CSceneVehicleCarPhy& car = *Manager.CreateCar(model, Inputs, nullptr, nullptr);
        car.Reset();
        car.IsFrozen = false;
        car.Body->SetLocation(location);
        return car;
    }
    void Step(u32 count = 1, u32 ms = 10)
    {
        while (count-- > 0) {
            Coll.UpdateDiscrete();
            Dyna.Step(Time, float(ms) / 1000);
            Time += ms;
        }
    }

    CHmsCollZone Coll;
    CHmsDynaZone Dyna;
    CSceneMgrVehiclePhy Manager;
    SVehicleInputs Inputs;
    u32 Time = 0;
};
