#pragma once

#include "core/gm/gm.h"
#include "game/map/terrain/genealogy.h"

// The ground that a block needs in one column of cells. Offset leads from the block's own cell to this column while the
// block faces north.
class CGameCtnAutoTerrain : public CMwNod {
    MW_CLASS(CGameCtnAutoTerrain, CMwNod)

    CGameCtnAutoTerrain() = default;
    CGameCtnAutoTerrain(const GmInt3& offset, const CGameCtnZoneGenealogy& genealogy);
    void CreateGenealogy(CMwId zoneId, u32 zoneIndex, u32 zoneDir);
    void CopyFrom(const CGameCtnAutoTerrain& source, bool onlyIds);

    GmInt3 Offset{ -1, -1, -1 };
    CMwNodRef<CGameCtnZoneGenealogy> Genealogy;
};
