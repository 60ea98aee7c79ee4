/*
 * Lists the recoil values as members and stores them in a single chunk without a version number,
 * so adding, dropping or reordering a field there would break saved files.
 */
#include "plug/character/char_phy_recoil_model.h"

#include "core/archive_fields.h"

// clang-format off
MW_CLASS_TABLE(CPlugCharPhyRecoilModel) = {
    .ClassId = 0x090E0000,
    .Factory = MwNew<CPlugCharPhyRecoilModel>,
    .Members = {
        FIELD(WeaponId),
        FIELD(ViewOffsetDuration),
        FIELD(ViewOffsetZoom),
        FIELD(ViewOffsetAngle),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& kick, CClassicArchive& archive) {
            DoFields(archive, kick.WeaponId, kick.ViewOffsetDuration, kick.ViewOffsetZoom, kick.ViewOffsetAngle);
        }},
    },
};
// clang-format on
