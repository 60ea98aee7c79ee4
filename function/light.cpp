/*
 * Sets the colour or intensity of a light from x, the position within a cycle. Both functions mix
 * two end values by a blend from 0 to 1, which follows a sine wave for Sinus, and on-off steps or
 * random jumps for Flick. A colour function with an image samples that instead. Only the random
 * jumps need memory between calls, held in the state passed to Apply.
 */
#include "function/light.h"

#include "core/archive.h"
#include "core/gm/gm_random.h"
#include "core/gm/gm_real.h"
#include "gx/light.h"
#include "plug/file/block_compression.h"
#include "plug/geometry/visuals/vertex_format.h"

// clang-format off
MW_CLASS_TABLE(CFuncLight) = {
    .ClassId = 0x05018000,
    .Members = {
        FIELD(FctType),
        FIELD(FlickPeriod),
        FIELD(FlickCount),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& func, CClassicArchive& archive) {
            archive.DoUncheckedEnum(&func.FctType);
            archive.DoReal(&func.FlickPeriod);
            archive.DoNat32(&func.FlickCount);
        }},
    },
};

MW_CLASS_TABLE(CFuncLightColor) = {
    .ClassId = 0x05019000,
    .Factory = MwNew<CFuncLightColor>,
    .Members = {
        FIELD(Color0),
        FIELD(Color1),
        NODE(Image, CPlugFileImg),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& func, CClassicArchive& archive) {
            archive.DoUncheckedEnum(&func.FctType);
            archive.DoReal(&func.Period);
            func.ArchiveColors(archive);
            archive.DoReal(&func.FlickPeriod);
            archive.DoNat32(&func.FlickCount);
        }},
        {0x001, kReadOnly, [](Self& func, CClassicArchive& archive) { func.ArchiveColors(archive); }},
        {0x002, kSaved, [](Self& func, CClassicArchive& archive) {
            func.ArchiveColors(archive);
            archive.DoNodRef(&func.Image);
        }},
    },
};

MW_CLASS_TABLE(CFuncLightIntensity) = {
    .ClassId = 0x0500C000,
    .Factory = MwNew<CFuncLightIntensity>,
    .Members = {
        FIELD(Intensity0),
        FIELD(Intensity1),
        FIELD(FlickerDuration),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& func, CClassicArchive& archive) {
            archive.DoReal(&func.Intensity0);
            archive.DoReal(&func.Intensity1);
        }},
        {0x001, kSaved, [](Self& func, CClassicArchive& archive) {
            archive.DoReal(&func.Intensity0);
            archive.DoReal(&func.Intensity1);
            archive.DoReal(&func.FlickerDuration);
        }},
    },
};
// clang-format on

namespace {

// LastX is where the intensity last jumped; HoldTime is how far x must move past it before the
// next jump.
struct SFlickerState : CFuncState {
    float LastX = 0, HoldTime = 0;
};

float Wave(float x) { return (std::sin(2 * kPi * x) + 1) / 2; }

} // namespace

void CFuncLightColor::ArchiveColors(CClassicArchive& archive)
{
    Color0.Archive(archive);
    Color1.Archive(archive);
}

// Returns how much of Color1 is shown, from 0 to 1. With the type Flick, Color1 can only flash at the beginning of each
// period, and Color0 is shown for the rest.
float CFuncLightColor::GetBlend(float x) const
{
    if (FctType == EFuncLightType::Sinus) return Wave(x);
    // The negated tests also give 0 for NaN, and the first keeps a zero Period out of the
    // division.
    if (!(Period > 1e-5f) || !(x < FlickPeriod / Period)) return 0;
    // Odd steps show Color1. With FlickCount 2 and FlickPeriod 0.1, x = 0.03 gives 1.2, cut to
    // step 1, while 0.06 gives 2.4, step 2.
    return float(u32(ClampReal(2 * float(FlickCount) * x / FlickPeriod, 0, 1e9f)) & 1);
}

std::optional<SAlphaColor> SampleColorRow(const CPlugFileImg& image, float x)
{
    const float width = float(std::max(image.Layout().Width, 1u));
    // Picks the pixel whose centre is nearest: with a width of 4, x = 0.3 gives 0.7, rounded to
    // column 1. The clamp keeps x = 1 in the last column.
    const u32 column = u32(ClampReal(std::nearbyint(x * width - 0.5f), 0, width - 1));
    const std::optional<u32> pixel = DecodePixel(image, column, 0);
    if (!pixel) return {};
    const GmVec4 color = UnpackColor(*pixel);
    return SAlphaColor{ { color.x, color.y, color.z }, color.w };
}

void CFuncLightColor::Apply(float x, GxLight& light, CFuncStateRef&)
{
    if (Image) {
        // If no pixel can be read, the light keeps its colour.
        if (const std::optional<SAlphaColor> color = SampleColorRow(*Image, x)) light.Color = *color;
        return;
    }
    light.Color = BlendColors(Color0, Color1, GetBlend(x));
}

void CFuncLightIntensity::Apply(float x, GxLight& light, CFuncStateRef& state)
{
    float blend = 0;
    if (FctType == EFuncLightType::Sinus)
        blend = Wave(x);
    else if (FctType == EFuncLightType::Flick) {
        SFlickerState& flicker = GetFuncState<SFlickerState>(state);
        const float step = x - flicker.LastX;
        // A negative step means that x has wrapped into the next cycle: from 0.95 to 0.05 is -0.9,
        // so 0.1 has passed. Returning here leaves the intensity already in `light`.
        if ((step < 0 ? std::fabs(step + 1) : step) <= flicker.HoldTime) return;
        flicker.HoldTime = GmRandReal(0, FlickerDuration);
        flicker.LastX = x;
        blend = GmRandReal(0, 1);
    }
    light.Intensity = (1 - blend) * Intensity0 + blend * Intensity1;
}
