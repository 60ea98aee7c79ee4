/*
 * Defines the stored form of a turret's aiming and firing values: one chunk, whose version decides
 * how many groups of fields it holds.
 */
#include "plug/weapon/turret_object_params.h"

#include "plug/physics/strict_version.h"

// clang-format off
MW_CLASS_TABLE(CPlugTurretObjectParams) = {
    .ClassId = 0x090D6000,
    .Factory = MwNew<CPlugTurretObjectParams>,
    .Members = {
        FIELD(GunId),
        FIELD(ShootPeriod),
        FIELD(MinShootDistance),
        FIELD(MaxShootDistance),
        FIELD(BasePitch),
        FIELD(HorizontalFOV),
        FIELD(BaseYaw),
        FIELD(PitchSpeed),
        FIELD(YawSpeed),
        FIELD(BulletOffset),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& turret, CClassicArchive& archive) {
            const u32 version = DoKnownVersion(archive, 3);
            // The `u8` is a temporary, so its byte is written as 0 and dropped on reading. It must
            // stay, or the fields after it would shift.
            DoFields(archive, u8(), turret.ShootPeriod, turret.MinShootDistance, turret.MaxShootDistance,
                              turret.BulletOffset);
            // Later versions append to the chunk, so the order of these lines is the file layout.
            // Version 1 ends after GunId.
            if (version >= 1) DoFields(archive, turret.GunId);
            if (version >= 2) DoFields(archive, turret.BasePitch, turret.BaseYaw, turret.PitchSpeed, turret.YawSpeed);
            if (version >= 3) DoFields(archive, turret.HorizontalFOV);
        }},
    },
};
// clang-format on
