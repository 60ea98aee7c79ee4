#include "plug/sound/audio.h"

#include "core/archive.h"
#include "core/gm/gm_real.h"

#include <cmath>
#include <limits>

MW_CLASS_TABLE(CPlugAudio) = {
    .ClassId = 0x09001000,
    .Chunks = {
        {0x000, kReadOnly, [](Self&, CClassicArchive& archive) { archive.SkipData(4); }},
        {0x001, kSaved, [](Self& audio, CClassicArchive& archive) { audio.Id.Archive(archive); }},
    },
};

constexpr float kLn10 = 2.3025851f;
constexpr s32 kSilence = -32767;

// Cuts centibels to a whole number. Moves them away from 0 by a hundredth first: a 300 that was stored as a gain may
// come back as 299.999, and would otherwise become 299.
static s32 ToSteps(float centibels) { return s32(centibels + std::copysign(0.01f, centibels)); }

s32 LinearToCentibels(float gain)
{
    if (!(gain > 0.001f)) return kSilence;
    return ToSteps(std::log(std::min(gain, std::numeric_limits<float>::max())) * 2000.f / kLn10);
}

float CentibelsToLinear(s32 centibels)
{
    const float gain = std::exp(float(centibels) / 2000.f * kLn10);
    return gain < 0.0001f ? 0 : std::min(gain, std::numeric_limits<float>::max());
}

float DecibelsToLinear(float decibels)
{
    return CentibelsToLinear(ToSteps(ClampReal(decibels * 100.f, float(kSilence), 1e6f)));
}
