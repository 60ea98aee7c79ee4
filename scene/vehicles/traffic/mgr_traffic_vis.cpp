#include "scene/vehicles/traffic/mgr_traffic_vis.h"

#include "scene/scene.h"
#include "scene/vehicles/visuals/mgr_vehicle_vis.h"

MW_CLASS_TABLE(CSceneMgrTrafficVis) = {
    .ClassId = 0x0A089000,
    .Factory = MwNew<CSceneMgrTrafficVis>,
    .Members = { FIELD(DoRenderVehicles), ACTION(RemoveAll) },
};

void CSceneMgrTrafficVis::TakeSnapshots(u32 now, float dt, const CSceneMgrTrafficPhy& traffic)
{
    m_Time = now;
    m_Period = dt;
    m_Template = traffic.VehiclePhyModel.Get();
    m_Snapshots.clear();
    for (const auto& elem : traffic.GetElements())
        m_Snapshots.push_back(
            { elem->Pose, elem->PrevPose, elem->Travelled, elem->PrevTravelled, elem->Speed, elem->CarPhy });
    for (size_t i = 0; i < m_Shown.size(); ++i)
        if (m_Shown[i]->Vis) m_Shown[i]->Vis->SetCarPhy(i < m_Snapshots.size() ? m_Snapshots[i].CarPhy : nullptr);
}

void CSceneMgrTrafficVis::UpdateSim()
{
    constexpr float kStalePeriods = 100;
    const u32 now = GetScene()->GetTime();
    const float sinceMs = float(s32(now - m_Time)), periodMs = m_Period * 1000;
    if (!DoRenderVehicles || sinceMs > kStalePeriods * periodMs) return RemoveAll();
    Resize(m_Template ? m_Snapshots.size() : 0);
    const float t = sinceMs >= 0 && sinceMs <= periodMs && periodMs > 0 ? sinceMs / periodMs : 1;
    for (size_t i = 0; i < m_Shown.size(); ++i) {
        SVehicleVis* const vis = m_Shown[i]->Vis;
        const SSnapshot& car = m_Snapshots[i];
        if (!vis || vis->CarPhy) continue; // which shows by itself
        const GmTransQuat pose = SVehicleVisState::InterpolatePose(car.PrevPose, car.Pose, t);
        for (SVehicleVisState* state : { &vis->PrevState, &vis->NextState }) {
            state->Location.SetFromTransQuat(pose);
            state->FrontSpeed = car.Speed;
            for (SVehicleVisState::SWheel& wheel : state->Wheels)
                wheel.RotAngle = std::lerp(car.PrevTravelled, car.Travelled, t);
        }
    }
}

void CSceneMgrTrafficVis::Resize(size_t count)
{
    auto* const visuals = GetScene() ? GetScene()->GetManager<CSceneMgrVehicleVis>() : nullptr;
    while (m_Shown.size() > count) {
        if (visuals) visuals->RemoveVehicle(m_Shown.back()->Vis);
        m_Shown.back()->Mobil->RemoveFromScene();
        m_Shown.pop_back();
    }
    while (visuals && m_Shown.size() < count) {
        const SSnapshot& car = m_Snapshots[m_Shown.size()];
        Add(GmIso4().SetFromTransQuat(car.Pose));
        m_Shown.back()->Vis->SetCarPhy(car.CarPhy);
    }
}

void CSceneMgrTrafficVis::Add(const GmIso4& location)
{
    SShown& shown = *m_Shown.emplace_back(std::make_unique<SShown>());
    shown.Mobil = new CSceneMobil;
    shown.Mobil->IsSavedWithScene = false;
    GetScene()->AddObject(*shown.Mobil, { location });
    shown.Vis = GetScene()->GetManager<CSceneMgrVehicleVis>()->AddVehicle(
        { m_Template->VisParams, m_Template->VehicleVisModelhandle.Get(), m_Template->PhyModel.Get(), nullptr,
          m_Template->GetControlKind(), *shown.Mobil, location });
    shown.Vis->Slot = &shown.Vis;
    shown.Vis->Sampler = nullptr;
    shown.Vis->Display.HasShadow = false;
    for (SVehicleVisState* state : { &shown.Vis->PrevState, &shown.Vis->NextState })
        for (SVehicleVisState::SWheel& wheel : state->Wheels) wheel.IsContact = true;
}

void CSceneMgrTrafficVis::Detach()
{
    RemoveAll();
    m_Snapshots.clear();
    CSceneManager::Detach();
}
