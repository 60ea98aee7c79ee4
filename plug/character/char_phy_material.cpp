/*
 * Describes the material to the tools and the file format, and turns its two slope angles into
 * cosines. The setters renew both cosines at once. The chunks write the angle fields directly and
 * so bypass the setters, which is why the cosines are computed again in OnArchiveRead, once the
 * chunks are in. Chunk 0x000 is only read; new files get chunk 0x001.
 */
#include "plug/character/char_phy_material.h"

#include "core/gm/gm.h"
#include "core/members/member_tags.h"
#include "plug/physics/strict_version.h"

// clang-format off
MW_CLASS_TABLE(CPlugCharPhyMaterial) = {
    .ClassId = 0x090CA000,
    .Factory = MwNew<CPlugCharPhyMaterial>,
    .Members = {
        VALUE(ESurfaceId, MaterialId, .Values = kSurfaceNames, GET(GetMaterialId), SET(SetMaterialId)),
        FIELD(WalkMaxSlopeAngleDeg, .Tags = kStartsGroup, SET(SetWalkMaxSlopeAngleDeg)),
        FIELD(SlideMaxSlopeAngleDeg, SET(SetSlideMaxSlopeAngleDeg)),
        FIELD(MoveSpeedCoef),
        FIELD(FrictionMax),
        FIELD(AccelMax),
        FIELD(Blast, .Min = 0, .Max = 1),
        FIELD(Slide),
        FIELD(Climb),
        FIELD(WallJump),
        FIELD(Grapple),
        FIELD(NoUnderWaterWalk),
        FIELD(WalkSticky),
        FIELD(GlideCoef),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& material, CClassicArchive& archive) {
            DoFields(archive, material.MaterialId);
            DoUnusedNods(archive, 2);
            // The literal false holds the place of a stored flag that has no field, so that
            // Grapple is read from its own position.
            DoFields(archive, material.Blast, material.Slide, material.Climb, material.WallJump, false,
                              material.Grapple);
        }},
        {0x001, kSaved, [](Self& material, CClassicArchive& archive) {
            // Fields were appended by version: a file of version 4 holds both the move speed and
            // the slide angle, but nothing from NoUnderWaterWalk on, so those fields keep their
            // earlier values.
            const u32 version = DoKnownVersion(archive, 9);
            DoFields(archive, material.MaterialId);
            if (version < 3) DoUnusedNods(archive, 2);
            DoFields(archive, material.Blast, material.Slide, material.Climb, material.WallJump, material.Grapple);
            if (version >= 1) DoFields(archive, material.WalkMaxSlopeAngleDeg);
            if (version >= 3) DoFields(archive, material.MoveSpeedCoef);
            if (version >= 4) DoFields(archive, material.SlideMaxSlopeAngleDeg);
            if (version >= 5) DoFields(archive, material.NoUnderWaterWalk);
            if (version >= 6) DoFields(archive, material.MaterialAuxReal);
            // The order is that of the file, not that of the declarations: AccelMax comes first.
            if (version >= 7) DoFields(archive, material.AccelMax, material.FrictionMax);
            if (version >= 8) DoFields(archive, material.WalkSticky);
            if (version >= 9) DoFields(archive, material.GlideCoef);
        }},
    },
};
// clang-format on

void CPlugCharPhyMaterial::SetWalkMaxSlopeAngleDeg(float degrees)
{
    WalkMaxSlopeAngleDeg = degrees;
    UpdateSlopeCosines();
}

void CPlugCharPhyMaterial::SetSlideMaxSlopeAngleDeg(float degrees)
{
    SlideMaxSlopeAngleDeg = degrees;
    UpdateSlopeCosines();
}

void CPlugCharPhyMaterial::UpdateSlopeCosines()
{
    // The y of a unit normal is the cosine of the slope's angle. 60 degrees gives 0.5, and a
    // steeper limit gives a smaller cosine.
    WalkMaxSlopeCos = std::cos(WalkMaxSlopeAngleDeg * kPi / 180);
    SlideMaxSlopeCos = std::cos(SlideMaxSlopeAngleDeg * kPi / 180);
}
