#pragma once

#include "core/nod.h"

// The physics of a 3D scene: the collision zone, and a manager for each kind of moving body.
class CScenePhy : public CMwNod {
    MW_CLASS(CScenePhy, CMwNod)

    CScenePhy();
    ~CScenePhy() override;

    // The collision zone, characters and bullets: a fresh one in place of the one before. Others are given.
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
