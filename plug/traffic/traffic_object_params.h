#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

// How an object of a map moves as traffic, and on which kind of path. Code only uses TrafficPathType.
class CPlugTrafficObjectParams : public CMwNod {
    MW_CLASS(CPlugTrafficObjectParams, CMwNod)

    enum EPathType : u32 { SplinePath, SquaresPath, SquaresZone };
    enum EModel : u32 {
        LinearConstant,
        LinearFollow,
        ZoneRandomBounce,
        ZoneFollow,
        DirectionFollow,
        WaitForPickup,
        AStarFollow,
        AStarConstantAir,
        LinearStopAndRotate,
        AStarConstantGround,
    };

    float DefaultSpeed = 1;
    float DefaultAcceleration = 15, DefaultDecceleration = 30;
    EPathType TrafficPathType = SplinePath;
    EModel TrafficModel = LinearConstant;
    GmIso4 BaseOffset;
    u32 PointDelay = 0;
};
