/*
 * Describes and stores a decal model, whose chunks can be read in several versions. Limits on
 * angles are shown to users in degrees but are kept and stored as cosines, and the getters and
 * setters at the end convert between the two. A value that an older chunk lacks is left as it was,
 * which for a new object is the default from the class.
 */
#include "plug/shading/decals/decal_model.h"

#include "core/bits.h"
#include "core/gm/gm_real.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/solid.h"

// A cosine of 0.5 gives 60 degrees. The clamping matters for a value that rounding has pushed just
// past 1 or -1, where the plain arc cosine has no result.
static float ToDegrees(float cosine) { return AcosClamped(cosine) * 180 / kPi; }
static float CosineOf(float degrees) { return std::cos(degrees / 180 * kPi); }

// clang-format off
MW_CLASS_TABLE(CPlugDecalModel) = {
    .ClassId = 0x090A7000,
    .Factory = MwNew<CPlugDecalModel>,
    .Members = {
        BITS(IsObsolete, Flags),
        NODE(Icon, CPlugBitmap),
        FIELD(TexelByMeter),
        VALUE(float, MaxAngleN, .Min = 0, .Max = 90, GET(GetMaxAngleN), SET(SetMaxAngleN)),
        FIELD(FadeNormalAndZ),
        NODE(DiffuseA, CPlugBitmap),
        NODE(Specular, CPlugBitmap),
        NODE(Normal, CPlugBitmap),
        FIELD(ImpactSize),
        NODE(Solid, CPlugSolid),
        FIELD_AS(_3dSpriteBitmap, SpriteBitmap3d, .Target = ClassIdOf<CPlugBitmap>),
        FIELD_AS(_3dSpriteGroupId, SpriteGroupId3d),
        FIELD(RandomInstances),
        VALUE(float, MaxAngleN3d, .Min = 0, .Max = 180, GET(GetMaxAngleN3d), SET(SetMaxAngleN3d)),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& decal, CClassicArchive& archive) {
            archive.DoNodRef(&decal.DiffuseA);
            archive.DoNodRef(&decal.Normal);
        }},
        {0x001, kReadOnly, [](Self& decal, CClassicArchive& archive) { archive.DoNodRef(&decal.Solid); }},
        {0x002, kSaved, [](Self& decal, CClassicArchive& archive) {
            // Saving uses this newest version. Fields are added at the end under a higher version,
            // so a chunk of version 2 stops after FadeNormalAndZ. Moving a line would break the
            // reading of existing files.
            u32 version = 4;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoNodRef(&decal.DiffuseA);
            archive.DoNodRef(&decal.Normal);
            if (version >= 1) archive.DoReal(&decal.TexelByMeter);
            if (version >= 2) archive.DoBool(&decal.FadeNormalAndZ);
            if (version >= 3) archive.DoReal(&decal.MaxAngleCos);
            if (version >= 4) archive.DoNodRef(&decal.Specular);
        }},
        {0x003, kSaved, [](Self& decal, CClassicArchive& archive) { archive.DoNodRef(&decal.Icon); }},
        {0x004, kSaved, [](Self& decal, CClassicArchive& archive) {
            u32 version = 3;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoNodRef(&decal.Solid);
            archive.DoBool(&decal.RandomInstances);
            // Versions 0 and 1 are read alike: just the solid and RandomInstances.
            if (version >= 2) archive.DoReal(&decal.MaxAngleCos3d);
            // Below version 3 there is no sprite in the chunk, so its bitmap and group stay as
            // they are.
            if (version < 3) return;
            archive.DoNodRef(&decal.SpriteBitmap3d);
            decal.SpriteGroupId3d.Archive(archive);
        }},
        {0x005, kReadOnly, [](Self& decal, CClassicArchive& archive) {
            // This chunk is only read, so ImpactSize is not written by a save.
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) archive.DoReal(&decal.ImpactSize);
        }},
        {0x006, kSaved, [](Self& decal, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) DoBits(archive, &decal.Flags);
        }},
    },
};
// clang-format on

float CPlugDecalModel::GetMaxAngleN() const { return ToDegrees(MaxAngleCos); }
// The larger the angle, the smaller the cosine: 0 degrees gives 1, 85 gives about 0.087 and 90
// gives 0. Code that compares with MaxAngleCos must therefore treat it as a lower limit.
void CPlugDecalModel::SetMaxAngleN(float degrees) { MaxAngleCos = CosineOf(degrees); }
float CPlugDecalModel::GetMaxAngleN3d() const { return ToDegrees(MaxAngleCos3d); }
// Angles above 90 degrees give a negative cosine, such as -0.5 for 120, down to -1 at 180.
void CPlugDecalModel::SetMaxAngleN3d(float degrees) { MaxAngleCos3d = CosineOf(degrees); }
