#pragma once

#include "core/gm/gm.h"
#include "core/id.h"
#include "core/nod.h"

// How an object of a map aims and fires as a turret. Files hold these values, but no code uses them.
class CPlugTurretObjectParams : public CMwNod {
    MW_CLASS(CPlugTurretObjectParams, CMwNod)

    CMwId GunId;
    u32 ShootPeriod = 1000;
    float MinShootDistance = 1, MaxShootDistance = 30;
    float BasePitch = 0, BaseYaw = 0;
    float HorizontalFOV = 120;
    float PitchSpeed = 100, YawSpeed = 100;
    GmIso4 BulletOffset; // where the turret's bullets start
};
