#pragma once

#include "scene/manager.h"
#include "scene/vehicles/traffic/mgr_traffic_phy.h"

// Shows the cars of the traffic. In each frame, it moves those that slide along their lanes.
class CSceneMgrTrafficVis : public CSceneManager {
    MW_CLASS(CSceneMgrTrafficVis, CSceneManager)

    ~CSceneMgrTrafficVis() override;
    // CScenePhy calls this after each step of the physics, and the map editor when it has removed the cars
    void TakeSnapshots(u32 now, float dt, const CSceneMgrTrafficPhy& traffic);
    void UpdateSim() override;
    void Detach() override;

    bool DoRenderVehicles = true;

private:
    struct SSnapshot {
        GmTransQuat Pose, PrevPose;
        float RolledDistance, PrevRolledDistance, Speed;
    };
    class CCar;

    void RemoveAll() { Resize(0); }
    void Resize(size_t count, const CSceneVehicleCar* model = nullptr);
    void Add(const GmIso4& location, const CSceneVehicleCar& model);

    u32 m_Time = 0; // when the latest snapshots were taken, in ms
    float m_Period = 0;
    std::vector<SSnapshot> m_Snapshots;
    std::vector<CMwNodRef<CCar>> m_Shown;
};
