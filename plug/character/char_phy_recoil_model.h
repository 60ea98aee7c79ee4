#pragma once

#include "core/id.h"
#include "core/nod.h"

// How a character's view kicks when it fires a weapon.
class CPlugCharPhyRecoilModel : public CMwNod {
    MW_CLASS(CPlugCharPhyRecoilModel, CMwNod)

    CMwId WeaponId;
    u32 ViewOffsetDuration = 150;
    float ViewOffsetZoom = 1.04f, ViewOffsetAngle = 0;
};
