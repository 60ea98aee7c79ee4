#pragma once

#include "core/nod.h"

// The physics of a 3D scene: the collision zone, and a manager for each kind of moving body.
class CScenePhy : public CMwNod {
    MW_CLASS(CScenePhy, CMwNod)

    CScenePhy();
    ~CScenePhy() override;

    // All afresh, each in those that it works in. Only the traffic is given: it needs the lanes of a map.
    void CreateManagers();
    // The collision zone, characters or bullets. Bodies and vehicles that are there go on in a fresh zone.
    void CreateManager(u32 classId);
    void DeleteManager(u32 classId);

    // Moves the traffic and all bodies on. From then on the scene's frames show what lies between this step and the one
    // before.
    void Step(const CScene& scene, u32 timeMs, float period);

    CMwNodRef<CHmsCollZone> MgrCollision; // released last, for the others work in it
    CMwNodRef<CHmsDynaZone> MgrDynamics;
    CMwNodRef<CSceneMgrTrafficPhy> MgrTrafficPhy;
    CMwNodRef<CSceneMgrVehiclePhy> MgrVehiclePhy;
    CMwNodRef<CSceneMgrCharPhy> MgrCharPhy;
    CMwNodRef<CSceneMgrBulletPhy> MgrBulletPhy;
    const CMwNodRef<CPlugAnimFile> AnimFile; // of the characters
};
