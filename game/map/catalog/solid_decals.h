#pragma once

#include "core/id.h"
#include "game/map/catalog/decal_set.h"

// One of the sets of decals that a block model may wear. A newly placed block gets one set or none at random, by the
// weights of the sets.
class CGameCtnSolidDecals : public CMwNod {
    MW_CLASS(CGameCtnSolidDecals, CMwNod)

    SGameCtnDecalSet DecalSet;
    CFastString Name = "Unnamed";
    CMwId TypeId;
    u32 TypeIntensity = 1;
    u32 DecalFrequency = 1;

private:
    u32 GetDecalsCount() const { return u32(DecalSet.Decals.size()); } // 0 until the decals are decoded
};
