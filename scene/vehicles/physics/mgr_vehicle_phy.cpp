/*
 * Keeps the list of cars and ties each one to a body in the zone for moving bodies and, if it has
 * a surface, to an item in the collision zone. These call back into the car for contacts and
 * steps. The callbacks hold a reference to the car, which stays valid when the list grows or is
 * reordered, because the list stores pointers.
 */
#include "scene/vehicles/physics/mgr_vehicle_phy.h"

MW_CLASS_TABLE(CSceneMgrVehiclePhy) = {
    .ClassId = 0x0A049000,
    .Factory = MwNew<CSceneMgrVehiclePhy>,
};

CSceneMgrVehiclePhy::~CSceneMgrVehiclePhy()
{
    while (!m_Cars.empty()) {
        // DestroyCar sets the pointer it is given to null, so it gets a copy.
        CSceneVehicleCarPhy* last = m_Cars.back().get();
        DestroyCar(last);
    }
}

void CSceneMgrVehiclePhy::Init(CHmsCollZone& collZone, CHmsDynaZone& dynaZone)
{
    m_CollZone.SetNod(&collZone);
    m_DynaZone.SetNod(&dynaZone);
}

void CSceneMgrVehiclePhy::OnZoneEnds(CMwNod*)
{
    for (const std::unique_ptr<CSceneVehicleCarPhy>& car : m_Cars) AttachBody(*car, false);
}

CSceneVehicleCarPhy* CSceneMgrVehiclePhy::CreateCar(CPlugVehiclePhyModel& model, const SVehicleInputs& inputs,
                                                    CVehiclePhyWatcher* vis, void* owner)
{
    // The constructor of the car dereferences the tuning, so this check must come first.
    if (!model.GetCarTuning()) return nullptr;
    CSceneVehicleCarPhy& car = *m_Cars.emplace_back(std::make_unique<CSceneVehicleCarPhy>(model, inputs, owner));
    car.LiveIndex = u32(m_Cars.size() - 1);
    car.Vis = vis;
    AttachBody(car, true);
    return &car;
}

void CSceneMgrVehiclePhy::DestroyCar(CSceneVehicleCarPhy*& car)
{
    if (!car) return;
    AttachBody(*car, false);
    if (car->Vis) car->Vis->OnPhyGone();
    const u32 index = car->LiveIndex;
    car = nullptr;
    // The last car fills the gap, so no other index changes: destroying A in A, B, C leaves C, B.
    std::swap(m_Cars[index], m_Cars.back());
    m_Cars[index]->LiveIndex = index;
    m_Cars.pop_back();
}

void CSceneMgrVehiclePhy::AttachBody(CSceneVehicleCarPhy& car, bool attach)
{
    // Repeated calls do nothing, so a zone may end before or after its cars.
    if (attach == bool(car.Body)) return;
    if (!attach) {
        // The body was made with the collision item, so it goes first.
        if (m_DynaZone) m_DynaZone->RemoveBody(car.Body);
        if (m_CollZone) m_CollZone->RemoveItem(car.CollItem);
        car.Body = nullptr;
        car.CollItem = nullptr;
        car.CollZone = nullptr;
        return;
    }
    if (!m_DynaZone) return;
    car.CollZone = m_CollZone.Get();
    if (car.CollSurf && m_CollZone) {
        car.CollItem = m_CollZone->AddItem(car.CollSurf, SHmsCollItem::kVehicleKind, car.Car,
                                           EHmsCollCategory::Discrete, SHmsCollItem::Actor, {});
        car.CollItem->ContactCallback = [&car](u64 timeNs, float, SHmsCollContactInfo& contact) {
            car.OnContact(s64(timeNs), contact);
        };
    }
    car.Body = m_DynaZone->AddBody(car.MassProps, car.CollItem, nullptr, {});
    car.Body->ApplyForces = [&car](u64 timeNs, float dt, u32 stepTimeMs, SHmsDynaItem&) {
        car.OnBodyStep(s64(timeNs), dt, stepTimeMs);
    };
}

s32 CSceneMgrVehiclePhy::FirstCarWithBody() const
{
    const auto found = std::ranges::find_if(m_Cars, [](const auto& car) { return car->Body; });
    return found == m_Cars.end() ? -1 : s32(found - m_Cars.begin());
}
