/*
 * Blends two colours channel by channel and stores the result in OutColor. Each setter changes one
 * input and then recomputes the result. Loading writes the inputs directly, so the chunk has to
 * recompute it afterwards.
 */
#include "curve/color.h"

#include "core/archive.h"
#include "core/gm/gm_real.h"

// clang-format off
MW_CLASS_TABLE(CFuncColor) = {
    .ClassId = 0x05017000,
    .Factory = MwNew<CFuncColor>,
    .Members = {
        FIELD(Blend, SET(SetBlend)),
        FIELD(Color0, SET(SetColor0)),
        FIELD(Color1, SET(SetColor1)),
        FIELD(OutColor),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& func, CClassicArchive& archive) {
            func.Color0.Archive(archive);
            func.Color1.Archive(archive);
            archive.DoReal(&func.Blend);
            if (!archive.IsWriting) func.UpdateOutColor();
        }},
    },
};
// clang-format on

void SAlphaColor::Archive(CClassicArchive& archive)
{
    GmColor::Archive(archive);
    archive.DoReal(&a);
}

GmColor BlendColors(const GmColor& from, const GmColor& to, float blend)
{
    const auto mix = [blend](float a, float b) { return a * (1 - blend) + b * blend; };
    // With blend 0.25, channels 0 and 1 give 0 * 0.75 + 1 * 0.25 = 0.25.
    return { mix(from.r, to.r), mix(from.g, to.g), mix(from.b, to.b) };
}

void CFuncColor::SetBlend(float blend)
{
    Blend = ClampReal(blend, 0, 1);
    UpdateOutColor();
}

void CFuncColor::SetColor0(const GmColor& color)
{
    // The cast assigns only the GmColor part, so Color0 keeps its alpha, which UpdateOutColor
    // passes on unblended.
    static_cast<GmColor&>(Color0) = color;
    UpdateOutColor();
}

void CFuncColor::SetColor1(const GmColor& color)
{
    static_cast<GmColor&>(Color1) = color;
    UpdateOutColor();
}

void CFuncColor::UpdateOutColor() { OutColor = { BlendColors(Color0, Color1, Blend), Color0.a }; }
