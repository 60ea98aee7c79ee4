/*
 * Shows the traffic by keeping one scene object and one vehicle visual for each car. TakeSnapshots
 * copies the poses after a physics step and matches the number of shown cars to them. UpdateSim
 * later places the cars without physics between their last two poses, and it reads the copies, so
 * the traffic may change in between. Snapshots and shown cars belong together by index.
 */
#include "scene/vehicles/traffic/mgr_traffic_vis.h"

#include "scene/scene.h"
#include "scene/vehicles/visuals/mgr_vehicle_vis.h"

MW_CLASS_TABLE(CSceneMgrTrafficVis) = {
    .ClassId = 0x0A089000,
    .Factory = MwNew<CSceneMgrTrafficVis>,
    .Members = { FIELD(DoRenderVehicles), ACTION(RemoveAll) },
};

// The object that stands for a car in the scene. The sounds of the car belong to this object, and birds flee it.
class CSceneMgrTrafficVis::CCar : public CSceneMobil {
public:
    const GmIso4* GetLocationPtr(const CSceneSector* = nullptr) const override
    {
        return Vis ? &Vis->CurState.Location : nullptr;
    }

    // Drops what the car's physics showed last, except its place, damage and dirt, because the car now has no physics.
    void Slide()
    {
        // Must be read before Reset, and is then written back through SetLocation.
        const GmIso4 place = Vis->NextState.Location;
        Vis->Reset(false);
        for (SVehicleVisState::SWheel& wheel : Vis->NextState.Wheels) wheel.IsContact = true;
        Vis->SetLocation(place);
    }

    SVehicleVis* Vis = nullptr;
    bool IsPhysical = false;
};

// Defined here because CCar has to be a complete type where the list of shown cars is destroyed.
CSceneMgrTrafficVis::~CSceneMgrTrafficVis() = default;

void CSceneMgrTrafficVis::TakeSnapshots(u32 now, float dt, const CSceneMgrTrafficPhy& traffic)
{
    m_Time = now;
    m_Period = dt;
    const auto elements = traffic.GetElements();
    m_Snapshots.clear();
    for (const auto& elem : elements)
        m_Snapshots.push_back(
            { elem->Pose, elem->PrevPose, elem->RolledDistance, elem->PrevRolledDistance, elem->Speed });
    const CSceneVehicleCar* const model = traffic.VehiclePhyModel.Get();
    // Comes after the snapshots are filled, because Resize places new cars by them. Without a
    // template the count is 0, so Resize does not use the null model.
    Resize(DoRenderVehicles && model ? elements.size() : 0, model);
    for (size_t i = 0; i < m_Shown.size(); ++i) {
        CCar& car = *m_Shown[i];
        if (!car.Vis) continue;
        car.Vis->SetCarPhy(elements[i]->CarPhy);
        // True only in the step in which a car loses its physics, so Slide runs once for each
        // parking.
        if (std::exchange(car.IsPhysical, elements[i]->IsPhysical()) && !car.IsPhysical) car.Slide();
    }
}

void CSceneMgrTrafficVis::UpdateSim()
{
    constexpr float kStalePeriods = 100;
    const u32 now = GetScene()->GetTime();
    // The signed difference stays right when the clock is behind the snapshot: 995 against 1000
    // gives -5.
    const float sinceMs = float(s32(now - m_Time)), periodMs = m_Period * 1000;
    // With a period of 10 ms, the cars disappear once the snapshots are more than 1000 ms old.
    if (!DoRenderVehicles || sinceMs > kStalePeriods * periodMs) return RemoveAll();
    // 4 ms into a period of 10 ms gives 0.4. Outside the period the latest pose is shown, and a
    // period of 0 causes no division.
    const float t = sinceMs >= 0 && sinceMs <= periodMs && periodMs > 0 ? sinceMs / periodMs : 1;
    for (size_t i = 0; i < m_Shown.size(); ++i) {
        SVehicleVis* const vis = m_Shown[i]->Vis;
        const SSnapshot& car = m_Snapshots[i];
        if (!vis || vis->CarPhy) continue; // a car that has physics gets its states from its physics
        const GmTransQuat pose = SVehicleVisState::InterpolatePose(car.PrevPose, car.Pose, t);
        // Both states get the same pose, because the blending between the steps is already done
        // here.
        for (SVehicleVisState* state : { &vis->PrevState, &vis->NextState }) {
            state->Location.SetFromTransQuat(pose);
            state->FrontSpeed = car.Speed;
            for (u32 wheel = 0; wheel < state->Wheels.size(); ++wheel) {
                const float radius = vis->GetRig() ? vis->GetRig()->GetWheelRadius(wheel) : 0;
                if (radius > 0)
                    state->Wheels[wheel].RotAngle = std::lerp(car.PrevRolledDistance, car.RolledDistance, t) / radius;
            }
        }
    }
}

void CSceneMgrTrafficVis::Resize(size_t count, const CSceneVehicleCar* model)
{
    auto* const visuals = GetScene() ? GetScene()->GetManager<CSceneMgrVehicleVis>() : nullptr;
    // Cars are taken from the back, so that the others keep the index of their snapshot.
    while (m_Shown.size() > count) {
        if (visuals) visuals->RemoveVehicle(m_Shown.back()->Vis);
        m_Shown.back()->RemoveFromScene();
        m_Shown.pop_back();
    }
    while (visuals && m_Shown.size() < count) Add(GmIso4().SetFromTransQuat(m_Snapshots[m_Shown.size()].Pose), *model);
}

// Needs a scene with a CSceneMgrVehicleVis, which Resize checks before it calls this.
void CSceneMgrTrafficVis::Add(const GmIso4& location, const CSceneVehicleCar& model)
{
    CCar& car = *m_Shown.emplace_back(new CCar);
    car.IsSavedWithScene = false;
    GetScene()->AddObject(car, { location });
    car.Vis = GetScene()->GetManager<CSceneMgrVehicleVis>()->AddVehicle(
        { model.VisParams, model.VehicleVisModelhandle.Get(), model.PhyModel.Get(), nullptr, model.GetControlKind(),
          car, location });
    // The address stays valid while m_Shown grows, because the car itself lives on the heap.
    car.Vis->Slot = &car.Vis;
    car.Vis->Sampler = nullptr;
    car.Vis->Display.HasShadow = false;
    car.Slide();
}

void CSceneMgrTrafficVis::Detach()
{
    // The cars leave the scene before the base class detaches from it.
    RemoveAll();
    m_Snapshots.clear();
    CSceneManager::Detach();
}
