/*
 * Describes an item's shadow settings for access by name and for files, with setters that keep the
 * fall-off distances apart.
 */
#include "hms/item_shadow.h"

#include "core/archive_fields.h"

// clang-format off
MW_CLASS_TABLE(CHmsItemShadow) = {
    .ClassId = 0x06020000,
    .Factory = MwNew<CHmsItemShadow>,
    .Members = {
        FIELD(Intensity, .Min = 0, .Max = 1),
        FIELD(FallOffStart, SET(SetFallOffStart)),
        FIELD(FallOffEnd, SET(SetFallOffEnd)),
        FIELD(VolumeMaxZ),
        NODE(GroupOverride, CHmsShadowGroup),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& shadow, CClassicArchive& archive) {
            // The distances and VolumeMaxZ are not stored, so loading leaves them unchanged.
            DoFields(archive, shadow.Intensity, shadow.GroupOverride);
        }},
    },
};
// clang-format on
