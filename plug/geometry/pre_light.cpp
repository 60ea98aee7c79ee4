#include "plug/geometry/pre_light.h"

#include "core/archive.h"

void SPlugPreLight::Archive(CClassicArchive& archive, std::optional<SPlugPreLight>* record)
{
    bool isPresent = record->has_value();
    archive.DoBool(&isPresent);
    if (!archive.IsWriting) record->reset();
    if (!isPresent) return;

    if (!*record) record->emplace();
    SPlugPreLight& light = **record;
    archive.DoReal(&light.UnitsPerUv);
    for (SRect* rect : { &light.Used, &light.Reserved }) {
        rect->Min.Archive(archive);
        rect->Max.Archive(archive);
    }
    archive.DoNat32(&light.Width);
    archive.DoNat32(&light.Height);
    archive.DoArray(&light.Boxes);
}
