#pragma once

#include "core/nod_link.h"
#include "hms/physics/dyna_zone.h"
#include "scene/vehicles/physics/vehicle_car_phy.h"

// Owns the physics of all cars of a scene, and puts the cars into its zones for collisions and for moving bodies.
class CSceneMgrVehiclePhy : public CMwNod {
    MW_CLASS(CSceneMgrVehiclePhy, CMwNod)

    ~CSceneMgrVehiclePhy() override;
    void Init(CHmsCollZone& collZone, CHmsDynaZone& dynaZone);

    // Returns null if the model has no tuning for a car. The caller keeps `inputs`, and the car reads them in each
    // step. The new car is at the origin, and does not move until IsFrozen is set to false.
    CSceneVehicleCarPhy* CreateCar(CPlugVehiclePhyModel& model, const SVehicleInputs& inputs, CVehiclePhyWatcher* vis,
                                   void* car);
    void DestroyCar(CSceneVehicleCarPhy*& car); // the last car takes its place in the list
    void AttachBody(CSceneVehicleCarPhy& car, bool attach);

    std::span<const std::unique_ptr<CSceneVehicleCarPhy>> GetCars() const { return m_Cars; }
    s32 FirstCarWithBody() const; // returns the index of the car, or -1 if no car has a body

private:
    void OnZoneEnds(CMwNod*); // when a zone ends, takes the bodies of all cars away

    CMwNodWatch<CHmsCollZone> m_CollZone{ MwBind<&CSceneMgrVehiclePhy::OnZoneEnds, CMwNod*>(*this) };
    CMwNodWatch<CHmsDynaZone> m_DynaZone{ MwBind<&CSceneMgrVehiclePhy::OnZoneEnds, CMwNod*>(*this) };
    std::vector<std::unique_ptr<CSceneVehicleCarPhy>> m_Cars;
};
