/*
 * Archives fogs and their keys, and blends the keys over time. kParams lists the nine numbers of a
 * GxFog for both its chunk and GxFogBlender::Blend, so a change of its order also changes the
 * saved format.
 */
#include "gx/fog.h"

#include "core/archive_fields.h"

#include <cmath>

static constexpr float GxFog::*kParams[] = { &GxFog::FogStart,  &GxFog::FogEnd,    &GxFog::FogParam2,
                                             &GxFog::FogParam3, &GxFog::FogParam4, &GxFog::FogParam5,
                                             &GxFog::FogParam6, &GxFog::FogParam7, &GxFog::FogParam8 };

// clang-format off
MW_CLASS_TABLE(GxFog) = {
    .ClassId = 0x04004000,
    .Factory = MwNew<GxFog>,
    .Chunks = {
        {0x000, kSaved, [](Self& fog, CClassicArchive& archive) {
            DoFields(archive, fog.Enabled, fog.Mode);
            for (float GxFog::*param : kParams) archive.DoReal(&(fog.*param));
        }},
    },
};

MW_CLASS_TABLE(GxFogBlender) = {
    .ClassId = 0x04008000,
    .Factory = MwNew<GxFogBlender>,
    .Chunks = {
        {0x000, kSaved, [](Self& blender, CClassicArchive& archive) {
            DoFields(archive, blender.Enabled, blender.Mode);
            archive.DoCount(&blender.Keys.Keys, sizeof(float) + sizeof(u32));
            for (auto& [time, fog] : blender.Keys.Keys) DoFields(archive, time, fog);
        }},
    },
};
// clang-format on

void SGxFogDesc::Archive(CClassicArchive& archive)
{
    // Bit 0 holds IsByVertex, bits 1 and 2 the formula, and bit 3 the space: true, 2 and 1 give 1
    // + 4 + 8 = 13. The same lines serve both directions, since reading replaces `flags` before it
    // is taken apart.
    u32 flags = u32(IsByVertex) | u32(Formula) << 1 | u32(Space) << 3;
    DoFields(archive, Color, Start, End, Density, flags);
    IsByVertex = flags & 1;
    Formula = EGxFogFormula(flags >> 1 & 3);
    Space = EGxFogSpace(flags >> 3 & 1);
}

void GxFogBlender::Blend(GxFog& fog, float time) const
{
    fog.Enabled = Enabled;
    fog.Mode = Mode;
    SKeySpan span;
    // Without a matching key, `fog` keeps its numbers and only takes over Enabled and Mode.
    if (!FindKeyFactorLooped(Keys.GetKeyTimes(), 1, time, &span)) return;
    const GxFog* from = Keys.Keys[span.Prev].Value.Get();
    const GxFog* to = Keys.Keys[span.Next].Value.Get();
    if (!from && !to) return;
    // If just one of the two keys has a fog, that fog is used unblended.
    if (!from) from = to;
    if (!to) to = from;
    const SFastKeyTimes times = Keys.GetKeyTimes();
    const bool areTogether = std::fabs(times[span.Next] - times[span.Prev]) < kKeyTolerance;
    // A share of 0 gives exactly the numbers of `from`, without rounding. Otherwise, a share of
    // 0.25 between 100 and 200 gives 75 + 50 = 125.
    const float share = from == to || areTogether ? 0 : span.Factor;
    for (float GxFog::*param : kParams) fog.*param = (1 - share) * from->*param + share * to->*param;
}
