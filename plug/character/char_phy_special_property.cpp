/*
 * Exposes the values of the block property as members and stores them in one versioned chunk.
 * Fields that an older version lacks keep what the object already holds, which is the default for
 * a new one.
 */
#include "plug/character/char_phy_special_property.h"

#include "plug/physics/strict_version.h"

// clang-format off
MW_CLASS_TABLE(CPlugCharPhySpecialProperty) = {
    .ClassId = 0x090F2000,
    .Factory = MwNew<CPlugCharPhySpecialProperty>,
    .Members = {
        FIELD(SpecialType, .Values = {"JumpPad", "SpeedUp", "Turbo", "FreeWheeling"}),
        FIELD(Power),
        FIELD(JumpPadDestinationOffset),
        FIELD(TrajectoryCurve, .Min = 0.1, .Max = 0.9),
        FIELD(JumpPadFixedVel),
        FIELD(SpeedUpDuration),
        FIELD(SpeedUpCoef),
        FIELD(TurboDuration),
        FIELD(TurboVal),
        FIELD(FreeWheelingDuration),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& special, CClassicArchive& archive) {
            const u32 version = DoKnownVersion(archive, 3);
            DoFields(archive, special.SpecialType);
            // Versions 0 and 1 hold a vector here that no member takes. It is read and dropped so
            // that the next field starts at the right place.
            if (version < 2) DoFields(archive, GmVec3());
            DoFields(archive, special.JumpPadFixedVel, special.SpeedUpDuration, special.SpeedUpCoef,
                              special.TurboDuration, special.TurboVal);
            if (version >= 1) DoFields(archive, special.FreeWheelingDuration);
            if (version >= 2) DoFields(archive, special.JumpPadDestinationOffset, special.TrajectoryCurve);
            if (version >= 3) DoFields(archive, special.Power);
        }},
    },
};
// clang-format on
