#pragma once

#include "core/nod.h"

// The physics of a 3D scene: the collision zone, and a manager for each kind of moving body.
class CScenePhy : public CMwNod {
    MW_CLASS(CScenePhy, CMwNod)

    CScenePhy();
    ~CScenePhy() override;

    // Replaces all managers by new ones, except MgrTrafficPhy, which is set by other code because it needs the lanes of
    // a map.
    void CreateManagers();
    // Replaces the manager for collisions, characters or bullets by a new one. MgrDynamics and MgrVehiclePhy use a new
    // collision zone from then on, but the cars that exist lose their bodies.
    void CreateManager(u32 classId);
    void DeleteManager(u32 classId);

    // Moves the traffic and the bodies of MgrDynamics by one step. Until the next step, the frames of the scene show
    // what lies between the previous step and this one.
    void Step(const CScene& scene, u32 timeMs, float period);

    CMwNodRef<CHmsCollZone> MgrCollision; // declared first and so released last, because the other managers use it
    CMwNodRef<CHmsDynaZone> MgrDynamics;
    CMwNodRef<CSceneMgrTrafficPhy> MgrTrafficPhy;
    CMwNodRef<CSceneMgrVehiclePhy> MgrVehiclePhy;
    CMwNodRef<CSceneMgrCharPhy> MgrCharPhy;
    CMwNodRef<CSceneMgrBulletPhy> MgrBulletPhy;
    // The animations that characters play at the items of the map, such as sitting on a chair.
    const CMwNodRef<CPlugAnimFile> AnimFile;
};
