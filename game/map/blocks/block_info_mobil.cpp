/*
 * Describes how an entry of a block's object list is stored, and copies, searches and prepares
 * such entries. The table binds the fields to four chunks: those marked kReadOnly are understood
 * when read, while those marked kSaved are also written. The copy constructor and FindDecals both
 * pass over null sets, and FindDecals hands out plain pointers that SolidDecals goes on owning.
 */
#include "game/map/blocks/block_info_mobil.h"

#include "core/chunk_rows.h"
#include "core/members/member_tags.h"
#include "hms/item.h"
#include "scene/objects/mobil.h"
#include "system/archive_nod.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnBlockInfoMobil) = {
    .ClassId = 0x03122000,
    .Factory = MwNew<CGameCtnBlockInfoMobil>,
    .Members = {
        NODE(Mobil, CSceneMobil, .Access = kRead),
        FIELD(SolidFrequency),
        NODE(SolidDecals, CGameCtnSolidDecals, .Access = kReadWrite | kRefusesNull),
        FIELD(NoDecalFrequency),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.Mobil, it.SolidFrequency)},
        {0x001, kReadOnly, RUNS(archive.DoNodList(&it.SolidDecals))},
        {0x002, kSaved, RUNS(
            archive.DoNodList(&it.SolidDecals);
            DoFields(archive, it.NoDecalFrequency))},
        {0x003, kSaved, VERSIONED(0, {
            bool hasAlternative = bool(it.AlternativeNode);
            DoFields(archive, hasAlternative);
            hasAlternative ? DoFields(archive, it.AlternativeNode) : DoFields(archive, it.Mobil);
            DoFields(archive, it.SolidFrequency);
        })},
    },
};
// clang-format on

CGameCtnBlockInfoMobil::CGameCtnBlockInfoMobil(const CGameCtnBlockInfoMobil& source)
    : CMwNod(), Mobil(source.Mobil), SolidFrequency(source.SolidFrequency), NoDecalFrequency(source.NoDecalFrequency),
      AlternativeNode(source.AlternativeNode)
{
    // The sets are cloned, so that a change to the copy's decals leaves the source as it is. Null
    // entries are dropped, so an index into one list need not fit the other.
    for (const auto& decals : source.SolidDecals)
        if (decals) SolidDecals.push_back(CloneNodViaArchive(*decals));
}

std::vector<CGameCtnSolidDecals*> CGameCtnBlockInfoMobil::FindDecals(CMwId typeId, u32 intensity) const
{
    std::vector<CGameCtnSolidDecals*> found;
    // Both conditions must hold: an unassigned type with intensity 2 gives the sets whose
    // TypeIntensity is 2, whatever their type.
    for (const auto& decals : SolidDecals)
        if (decals && (!typeId.IsAssigned() || decals->TypeId == typeId) &&
            (intensity == kAnyIntensity || decals->TypeIntensity == intensity))
            found.push_back(decals.Get());
    return found;
}

void CGameCtnBlockInfoMobil::MakeMobilStaticAndReflected()
{
    if (!Mobil || Mobil->Fid || !Mobil->Item) return;
    Mobil->Item->SetReflected(true);
    Mobil->Item->SetVisionStatic(true);
    Mobil->Item->SetShadowTexCast(0, true);
    Mobil->Item->SetCastShadowGroups(2);
}
