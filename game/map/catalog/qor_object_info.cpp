/*
 * Describes the class and its chunks, and lets its mobils be set from a mobil or a solid. Chunk
 * 0x001 repeats the layout of 0x000 and adds `AltMobil` at the end; 0x000 is only read.
 */
#include "game/map/catalog/qor_object_info.h"

#include "core/chunk_rows.h"
#include "plug/geometry/solid.h"
#include "scene/objects/mobil.h"

// The target is any CMwNod, because SetMobil must also receive solids.
#define MOBIL(name) FIELD(name, .Target = ClassIdOf<CMwNod>, SET(SetMobil<&Self::name>))

// clang-format off
MW_CLASS_TABLE(CGameQorObjectInfo) = {
    .ClassId = 0x03035000,
    .Factory = MwNew<CGameQorObjectInfo>,
    .Members = {
        MOBIL(Helper),
        MOBIL(Mobil),
        MOBIL(AltMobil),
        NODE(Properties, CMwNod, .Access = kReadWrite | kAdd | kRemove),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(
            DoFields(archive, it.Helper, it.Mobil);
            archive.DoNodList(&it.Properties))},
        {0x001, kSaved, RUNS(
            DoFields(archive, it.Helper, it.Mobil);
            archive.DoNodList(&it.Properties);
            DoFields(archive, it.AltMobil))},
    },
};
// clang-format on

// Sets a mobil. If `mobilOrSolid` is a solid, makes a new mobil with this solid. Ignores other objects.
template <auto field> void CGameQorObjectInfo::SetMobil(CMwNod* mobilOrSolid)
{
    // `mobil` is null for null and for other types alike, but only a null argument may clear the
    // field.
    auto* const mobil = NodAs<CSceneMobil>(mobilOrSolid);
    if (!mobilOrSolid || mobil)
        this->*field = mobil;
    else if (auto* const solid = NodAs<CPlugSolid>(mobilOrSolid)) {
        this->*field = new CSceneMobil;
        (this->*field)->SetSolid(solid);
    }
}
