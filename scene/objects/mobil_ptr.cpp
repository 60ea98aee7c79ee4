/*
 * Stores a mobil as a reference to its model followed by its own state, and rebuilds it by
 * duplicating that model and reading the state into the copy. With the table a number goes first:
 * a marker for null or for a mobil without a model, the place of an earlier mobil, or the next
 * free place, after which the mobil follows. Writer and reader hand out places in the same order,
 * so the table itself is not stored.
 */
#include "scene/objects/mobil_ptr.h"

#include "core/archive.h"
#include "scene/objects/mobil.h"
#include "system/archive_nod.h"
#include "system/nod_link.h"

#include <unordered_map>

namespace {

constexpr u32 kNone = 0xFFFFFFFF, kWithoutModel = 0xFFFFFFFE;

struct SMobilTable {
    std::vector<CMwNodRef<CSceneMobil>> Mobils; // an entry is null while its mobil is being read
    std::unordered_map<const CSceneMobil*, u32> Places;
};

SMobilTable& TableOf(CSystemArchiveNod& archive)
{
    if (!archive.MobilNumberTable) archive.MobilNumberTable = std::make_shared<SMobilTable>();
    return *static_cast<SMobilTable*>(archive.MobilNumberTable.get());
}

void DoByModel(CClassicArchive& archive, CMwNodRef<CSceneMobil>* mobil)
{
    CMwNodRef<CSceneMobil> model = *mobil ? (*mobil)->GetModel() : nullptr;
    archive.DoNodRef(&model);
    // A null model marks a mobil that is not a copy, or no mobil at all, so the plain reference
    // follows.
    if (!model) return archive.DoNodRef(mobil);
    if (!archive.IsWriting) *mobil = model->Duplicate(archive.Budget);
    if (!*mobil) archive.ThrowCorrupted("A mobil cannot be copied");
    {
        const COpenNod open(mobil->Get());
        (*mobil)->ArchiveState(archive);
    }
    NoteHeldNodOrFail(archive, **mobil);
}

} // namespace

void DoMobilPtr(CClassicArchive& archive, CMwNodRef<CSceneMobil>* mobil, bool useTable)
{
    auto* const file = dynamic_cast<CSystemArchiveNod*>(&archive);
    if (!useTable || !file) return DoByModel(archive, mobil);
    SMobilTable& table = TableOf(*file);
    if (archive.IsWriting) {
        u32 index = !*mobil ? kNone : !(*mobil)->GetModel() ? kWithoutModel : u32(table.Places.size());
        const bool isInTable = index < kWithoutModel;
        // The place is taken before DoByModel writes the state, so a mobil met inside that state
        // gets a later number, as it does when reading.
        const bool isNew = !isInTable || table.Places.try_emplace(mobil->Get(), index).second;
        if (!isNew) {
            index = table.Places.at(mobil->Get());
            NoteHeldNodOrFail(archive, **mobil);
        }
        archive.DoNat32(&index);
        if (index == kWithoutModel) return archive.DoNodRef(mobil);
        if (isInTable && isNew) DoByModel(archive, mobil);
        return;
    }
    u32 index = 0;
    archive.DoNat32(&index);
    *mobil = nullptr;
    if (index == kNone) return;
    if (index == kWithoutModel) return archive.DoNodRef(mobil);
    if (index < table.Mobils.size() && table.Mobils[index]) {
        *mobil = table.Mobils[index];
        return NoteHeldNodOrFail(archive, **mobil);
    }
    if (index != table.Mobils.size()) archive.ThrowCorrupted("A mobil lies within itself, or its number is too large");
    // The null entry reserves the place during the read: if the state refers to this number again,
    // the checks above find it taken but null, and throw.
    table.Mobils.emplace_back();
    CMwNodRef<CSceneMobil> read;
    DoByModel(archive, &read);
    *mobil = table.Mobils[index] = read;
}
