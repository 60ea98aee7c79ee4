#pragma once

#include "scene/manager.h"
#include "scene/vehicles/traffic/mgr_traffic_phy.h"

// Shows the cars of the traffic, in each frame between two steps of their physics.
class CSceneMgrTrafficVis : public CSceneManager {
    MW_CLASS(CSceneMgrTrafficVis, CSceneManager)

    void TakeSnapshots(u32 now, float dt, const CSceneMgrTrafficPhy& traffic); // after each step
    void UpdateSim() override;
    void Detach() override;

    bool DoRenderVehicles = true;

private:
    struct SSnapshot {
        GmTransQuat Pose, PrevPose;
        float Travelled, PrevTravelled, Speed;
        CSceneVehicleCarPhy* CarPhy;
    };
    struct SShown {
        CMwNodRef<CSceneMobil> Mobil;
        SVehicleVis* Vis;
    };

    void RemoveAll() { Resize(0); }
    void Resize(size_t count);
    void Add(const GmIso4& location);

    u32 m_Time = 0; // of the latest step
    float m_Period = 0;
    CMwNodLink<CSceneVehicleCar> m_Template;
    std::vector<SSnapshot> m_Snapshots;
    std::vector<std::unique_ptr<SShown>> m_Shown;
};
