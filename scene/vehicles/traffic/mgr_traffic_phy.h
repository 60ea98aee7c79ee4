#pragma once

#include "plug/traffic/traffic_graph.h"
#include "plug/traffic/traffic_shaped_trajectory.h"
#include "scene/vehicles/traffic/trajectories.h"
#include "scene/vehicles/vehicle_car.h"

// A car of the traffic. It slides along its lane as a mere box, until something hits it hard enough. Then it has the
// physics of a car. Once the car has come to rest away from all lanes, it is a box again, and stays there.
struct STrafficElem {
    bool IsPhysical() const { return CarPhy; }
    GmVec3 GetVelocity() const;

    u32 Trajectory = 0;
    float Distance = 0; // how far the car is along its trajectory
    u32 Cursor = 0;
    GmTransQuat Pose, PrevPose;
    float Speed = 0;
    float RolledDistance = 0, PrevRolledDistance = 0; // how far the car's wheels have rolled
    bool FollowsLane = true, IsHit = false;
    SHmsCollItem* Item = nullptr;
    CSceneVehicleCarPhy* CarPhy = nullptr;
    SVehicleInputs Inputs;
    GmVec3 MeasuredFrom; // where the car was when the latest measurement of its speed began
    float MeasuredTime = 0;
};

class CSceneMgrTrafficPhy : public CMwNod {
    MW_CLASS(CSceneMgrTrafficPhy, CMwNod)

    ~CSceneMgrTrafficPhy() override { RemoveAllElements(); }

    void Init(CSceneMgrVehiclePhy& vehicles, CHmsCollZone& zone, CPlugTrafficGraph* graph, float mapSquareHeight);
    void Setup(); // fits the lanes to the ground; if there is a template car, also puts cars on them
    void Step(float dt);

    STrafficElem& AddElement(u32 trajectory);
    void RemoveAllElements();
    void Physicalise(STrafficElem& elem);
    std::span<const std::unique_ptr<STrafficElem>> GetElements() const { return m_Elements; }

    CMwNodRef<CSceneVehicleCar> VehiclePhyModel; // the template: all cars of the traffic are like it
    CMwNodRef<CPlugTrafficGraph> TrafficGraph;
    // The way along each lane. Null for a lane on which no traffic can drive.
    CFastBuffer<CMwNodRef<CPlugTrafficShapedTrajectory>> ShapedTrajectories;

private:
    void PhysicallizeAll();
    void UnPhysicallizeAll();
    void ResetTraffic();
    // Stores in TrafficGraph how far the first car of each lane has come. From now on, the traffic begins there after a
    // reset.
    void CheckPointWholeTrafficFlow();

    void AddItem(STrafficElem& elem);
    void RemoveItem(STrafficElem& elem);
    void Unphysicalise(STrafficElem& elem);
    void OnContact(STrafficElem& elem, const SHmsCollContactInfo& contact) const;
    void Advance(STrafficElem& elem, float dt) const;
    void BrakeOrPark(STrafficElem& elem, float dt);
    void Park(STrafficElem& elem);
    bool IsClearOfTrajectories(const GmVec3& position) const;
    void PopulateFlow(u32 lane);
    void OnZoneEnds(CMwNod*); // forgets the collision items of all cars, because they are destroyed with m_Zone
    float GetWheelbase() const { return m_Probes.Wheels[0].z - m_Probes.Wheels[2].z; }

    float PhysicallisationCollSurfScale = 1;
    float VelMaxSqrTobeConsideredStatic = 0.01f; // a speed, not its square
    float MaxUnevenWithoutJump = 3.4028235e38f, AirGravityCoef = 18;
    STrafficProbes m_Probes;
    CMwNodLink<CSceneMgrVehiclePhy> m_Vehicles;
    CMwNodWatch<CHmsCollZone> m_Zone{ MwBind<&CSceneMgrTrafficPhy::OnZoneEnds, CMwNod*>(*this) };
    std::shared_ptr<const GmSurf> m_Box;
    GmVec3 m_BoxHalfDiag;
    std::vector<GmBoxAligned> m_LaneBoxes;
    std::vector<std::unique_ptr<STrafficElem>> m_Elements;
};
