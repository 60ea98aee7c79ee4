/*
 * Stores lists of lights with their sectors, in a current and an older form, and puts them into a
 * scene. SetFromMoods turns the older form into the current one, and ApplyToScene then matches
 * sectors by id.
 */
#include "scene/mood.h"

#include "core/chunk_rows.h"
#include "scene/pocs/light.h"
#include "scene/scene3d.h"
#include "scene/sector.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CSceneMood) = {
    .ClassId = 0x0A042000,
    .Factory = MwNew<CSceneMood>,
    .Chunks = {{0x000, kSaved, RUNS(DoFields(archive, it.Name); DoList(archive, it.Entries, 8))}},
};

MW_CLASS_TABLE(CSceneMoods) = {
    .ClassId = 0x0A05D000,
    .Factory = MwNew<CSceneMoods>,
    .Chunks = {{0x000, kSaved, RUNS(DoList(archive, it.Moods, 8))}},
};
// clang-format on

void CSceneMood::SPlacedLight::Archive(CClassicArchive& archive)
{
    DoFields(archive, Light, SectorId);
    // The light has to come first, because its kind decides whether a location follows, in reading
    // as in writing. A null light has no location either.
    if (Light && Light->GetLightKind() != GxLight::Ambient) DoFields(archive, Location);
}

void CSceneMoods::SMood::Archive(CClassicArchive& archive)
{
    DoFields(archive, Name);
    DoList(archive, Entries, 56);
}

void CSceneMoods::SPlacedLight::Archive(CClassicArchive& archive)
{
    // Writing refreshes the name and the location from the sector that holds the light now.
    // Without such a sector, the values already in the entry are written.
    const CSceneSector* const sector = archive.IsWriting && Light ? Light->GetSector() : nullptr;
    if (sector) {
        SectorName = sector->Id.GetText();
        Location = *Light->GetLocationPtr(sector);
    }
    DoFields(archive, SectorName, Location, Light);
}

void CSceneMood::ApplyToScene(CScene3d& scene) const
{
    for (const SPlacedLight& entry : Entries) {
        // The first sector with the id wins. An entry without a match or without a light is
        // skipped.
        const auto sector = std::ranges::find(scene.Sectors, entry.SectorId, [](const auto& each) { return each->Id; });
        if (sector != scene.Sectors.end() && entry.Light)
            scene.AddObject(*entry.Light, { entry.Location, sector->Get() });
    }
}

void CSceneMood::SetFromMoods(const CSceneMoods& oldForm)
{
    // Old contents go first, so an empty older form leaves an empty mood.
    Name = {};
    Entries.clear();
    if (oldForm.Moods.empty()) return;
    const CSceneMoods::SMood& first = oldForm.Moods[0];
    Name.SetName(first.Name);
    for (const CSceneMoods::SPlacedLight& entry : first.Entries) {
        SPlacedLight& added = Entries.emplace_back();
        added.SectorId.SetName(entry.SectorName);
        added.Location = entry.Location;
        // The light is shared with the older form, not copied.
        added.Light = entry.Light;
    }
}
