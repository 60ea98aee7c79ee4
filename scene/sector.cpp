/*
 * Stores a scene sector and keeps it and its zone pointing at each other. The sector holds a
 * reference to the zone, and the zone's UserData leads back to the sector, which is what OfZone
 * returns. Loading also goes through SetZone, so both directions are set then too.
 */
#include "scene/sector.h"

#include "core/chunk_rows.h"
#include "system/archive_nod.h"

// clang-format off
MW_CLASS_TABLE(CSceneSector) = {
    .ClassId = 0x0A004000,
    .Factory = MwNew<CSceneSector>,
    .Members = {
        NODE(Zone, CHmsZone, .Access = kRead),
        NODE(Scene, CScene, .Access = kRead),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchiveZone(archive))},
        {0x001, kSaved, STORES(GmIso4())},
        {0x002, kSaved, STORES(it.Id)},
        {0x003, kReadOnly, RUNS(ReadField<bool>(archive) ? it.Box.ArchiveRaw(archive) : it.Box.ArchiveMinMax(archive))},
        {0x004, kSaved, RUNS(it.Box.ArchiveRaw(archive))},
    },
};
// clang-format on

void CSceneSector::ArchiveZone(CClassicArchive& archive)
{
    CSystemArchiveNod::DoUnusedHolderReference(
        archive); // the first reference of the chunk is that to the sector's scene
    // Read into a local reference, so that SetZone still sees the former zone and can detach it.
    CMwNodRef<CHmsZone> zone = Zone;
    archive.DoNodRef(&zone);
    if (!archive.IsWriting) SetZone(zone.Get());
}

void CSceneSector::SetZone(CHmsZone* zone)
{
    // Another sector may have taken over the zone since; its pointer must stay.
    if (Zone && Zone->UserData.Get() == this) Zone->UserData = nullptr;
    Zone = zone;
    if (Zone) Zone->UserData = this;
}

CSceneSector* CSceneSector::OfZone(const CHmsZone& zone) { return zone.UserData.Get(); }
