/*
 * Holds the ground that a block needs at an offset, and makes or copies its genealogy. The older
 * chunk may give just one zone, from which CreateGenealogy builds the object; the newer one stores
 * the genealogy itself. Copies get a new genealogy object, so a change of one ground does not
 * reach the other.
 */
#include "game/map/blocks/auto_terrain.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnAutoTerrain) = {
    .ClassId = 0x03120000,
    .Factory = MwNew<CGameCtnAutoTerrain>,
    .Members = {
        FIELD_AS(OffsetX, Offset.x),
        FIELD_AS(OffsetY, Offset.y),
        FIELD_AS(OffsetZ, Offset.z),
        NODE(Genealogy, CGameCtnZoneGenealogy, .Access = kRead),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(
            CMwId zoneId;
            u32 zoneIndex = 0;
            u32 zoneDir = 0;
            DoFields(archive, it.Offset.x, it.Offset.y, it.Offset.z, it.Genealogy, zoneId, zoneIndex, zoneDir);
            if (!it.Genealogy) it.CreateGenealogy(zoneId, zoneIndex, zoneDir))},
        {0x001, kSaved, STORES(it.Offset.x, it.Offset.y, it.Offset.z, it.Genealogy)},
    },
};
// clang-format on

CGameCtnAutoTerrain::CGameCtnAutoTerrain(const GmInt3& offset, const CGameCtnZoneGenealogy& genealogy)
    : Offset(offset), Genealogy(new CGameCtnZoneGenealogy)
{
    Genealogy->CopyFrom(genealogy);
}

void CGameCtnAutoTerrain::CreateGenealogy(CMwId zoneId, u32 zoneIndex, u32 zoneDir)
{
    // The former genealogy is released, not changed, so others that hold it see no difference.
    Genealogy = new CGameCtnZoneGenealogy;
    Genealogy->SetCurrentState(zoneId, zoneIndex, zoneDir);
}

void CGameCtnAutoTerrain::CopyFrom(const CGameCtnAutoTerrain& source, bool onlyIds)
{
    Offset = source.Offset;
    // Holds the ground of `source`, which may be this object and would lose it in the next line.
    const CMwNodRef<CGameCtnZoneGenealogy> original = source.Genealogy;
    Genealogy = new CGameCtnZoneGenealogy;
    // A source without a genealogy leaves this object with an empty one, not with null.
    if (!original) return;
    if (onlyIds)
        Genealogy->CopyIdsFrom(*original);
    else
        Genealogy->CopyFrom(*original);
}
