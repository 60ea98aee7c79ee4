#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

// What a block should do to the characters that step on it. The map editor sets this property and maps contain it, but
// characters do not react to it.
class CPlugCharPhySpecialProperty : public CMwNod {
    MW_CLASS(CPlugCharPhySpecialProperty, CMwNod)

    enum ESpecialType : u32 { JumpPad, SpeedUp, Turbo, FreeWheeling };

    ESpecialType SpecialType = JumpPad;
    u32 Power = 0;
    GmVec3 JumpPadDestinationOffset{ 0, 5, 0 };
    float TrajectoryCurve = 0.5f;
    bool JumpPadFixedVel = false;
    u32 SpeedUpDuration = 5000;
    float SpeedUpCoef = 3;
    u32 TurboDuration = 3000;
    float TurboVal = 3;
    u32 FreeWheelingDuration = 3000;
};
