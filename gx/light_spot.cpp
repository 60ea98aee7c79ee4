/*
 * Loads, saves and edits the cone angles of a spot light. The chunks store straight into the
 * fields, whereas an edit by name goes through a setter, which clamps the new angle against
 * another one. Both paths end in UpdateAngles, which overwrites the flare and shadow angles unless
 * their bits in SpotFlags are set.
 */
#include "gx/light_spot.h"

#include "core/archive.h"
#include "core/bits.h"
#include "core/gm/gm_real.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(GxLightSpot) = {
    .ClassId = 0x0400B000,
    .Factory = MwNew<GxLightSpot>,
    .Members = {
        FIELD(AngleInner, .Min = 0, .Max = 179, SET(SetAngleInner)),
        FIELD(AngleOuter, .Min = 0, .Max = 179, SET(SetAngleOuter)),
        BITS(CustomAngleFlare, SpotFlags),
        FIELD(AngleFlare, .Min = 0, .Max = 179, SET(SetAngleFlare)),
        BITS(CustomAngleShadow, SpotFlags),
        FIELD(AngleInnerShadow, .Min = 0, .Max = 179, SET(SetAngleInnerShadow)),
        FIELD(AngleOuterShadow, .Min = 0, .Max = 179, SET(SetAngleOuterShadow)),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& light, CClassicArchive& archive) {
            archive.DoReal(&light.AngleInner);
            archive.DoReal(&light.AngleOuter);
            light.ArchivePlaceholder(archive);
            light.AngleFlare = 2 * light.AngleOuter;
        }},
        {0x001, kSaved, [](Self& light, CClassicArchive& archive) {
            archive.DoReal(&light.AngleInner);
            archive.DoReal(&light.AngleOuter);
            archive.DoReal(&light.AngleFlare);
            light.ArchivePlaceholder(archive);
            // This chunk has no word for SpotFlags, so a flare angle that differs from the outer
            // one sets the bit. With an outer angle of 20 and a flare of 30, the bit keeps the 30;
            // without it UpdateAngles would put 20 there.
            if (!archive.IsWriting && !RealsAreNearlyEqual(light.AngleFlare, light.AngleOuter))
                light.SpotFlags.CustomAngleFlare = true;
        }},
        {0x002, kSaved, [](Self& light, CClassicArchive& archive) {
            DoBits(archive, &light.SpotFlags);
            for (float* angle : {&light.AngleInner, &light.AngleOuter, &light.AngleFlare, &light.AngleInnerShadow,
                                 &light.AngleOuterShadow})
                archive.DoReal(angle);
            light.ArchivePlaceholder(archive);
        }},
    },
};
// clang-format on

void GxLightSpot::ArchivePlaceholder(CClassicArchive& archive)
{
    // A written file gets 0 here, and a value that is read is dropped, but the float must stay to
    // keep the data after it in place.
    float unused = 0;
    archive.DoReal(&unused);
}

void GxLightSpot::OnArchiveRead()
{
    GxLightBall::OnArchiveRead();
    UpdateAngles();
}

void GxLightSpot::UpdateAngles()
{
    if (!SpotFlags.CustomAngleFlare) AngleFlare = AngleOuter;
    if (SpotFlags.CustomAngleShadow) return;
    AngleInnerShadow = AngleInner;
    AngleOuterShadow = AngleOuter;
}

void GxLightSpot::SetAngleInner(float degrees)
{
    // An angle of 80 with an outer angle of 45 gives 45, so raising both takes the outer angle
    // first.
    AngleInner = std::min(degrees, AngleOuter);
    UpdateAngles();
}

void GxLightSpot::SetAngleOuter(float degrees)
{
    AngleOuter = std::max(degrees, AngleInner);
    UpdateAngles();
}

void GxLightSpot::SetAngleFlare(float degrees)
{
    // Without CustomAngleFlare, UpdateAngles replaces this value by AngleOuter at once.
    AngleFlare = std::max(degrees, AngleInner);
    UpdateAngles();
}

void GxLightSpot::SetAngleInnerShadow(float degrees)
{
    AngleInnerShadow = std::min(degrees, AngleOuterShadow);
    UpdateAngles();
}

void GxLightSpot::SetAngleOuterShadow(float degrees)
{
    AngleOuterShadow = std::max(degrees, AngleInnerShadow);
    UpdateAngles();
}
