/*
 * Blends colours between four keys, of which the first and last stand at times 0 and 1 and the
 * other two at movable positions. Both gradient classes find the span around the time with
 * FindSpanAmongFourKeys, and they share Mix and the code that archives the keys.
 * CFuncColorGradient can read sRGB colours, but OnArchiveRead then converts its keys to linear.
 * Its Evaluate does not look at ColorSpace and blends the keys in the space they are in.
 */
#include "curve/gradient.h"

#include "core/archive.h"
#include "curve/key_frames.h"

#include <algorithm>

static void ArchiveKeys(auto& gradient, CClassicArchive& archive)
{
    for (auto* key :
         { &gradient.KeyFrameValue0, &gradient.KeyFrameValue1, &gradient.KeyFrameValue2, &gradient.KeyFrameValue3 })
        key->Archive(archive);
    archive.DoReal(&gradient.KeyFramePos1);
    archive.DoReal(&gradient.KeyFramePos2);
}

// clang-format off
MW_CLASS_TABLE(CFuncColorGradient) = {
    .ClassId = 0x05038000,
    .Factory = MwNew<CFuncColorGradient>,
    .Members = {
        FIELD(ColorSpace, SET(SetColorSpace)),
        FIELD(KeyFrameValue0),
        FIELD(KeyFrameValue1),
        FIELD(KeyFrameValue2),
        FIELD(KeyFrameValue3),
        FIELD(KeyFramePos1),
        FIELD(KeyFramePos2),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& gradient, CClassicArchive& archive) {
            ArchiveKeys(gradient, archive);
            // This chunk names no colour space, and its colours are sRGB. The field is set
            // directly, because SetColorSpace would convert the keys. That conversion follows in
            // OnArchiveRead.
            gradient.ColorSpace = EFuncColorSpace::sRGB;
        }},
        {0x001, kSaved, [](Self& gradient, CClassicArchive& archive) {
            ArchiveKeys(gradient, archive);
            archive.DoUncheckedEnum(&gradient.ColorSpace);
        }},
    },
};

MW_CLASS_TABLE(CFuncFullColorGradient) = {
    .ClassId = 0x05039000,
    .Factory = MwNew<CFuncFullColorGradient>,
    .Members = {
        FIELD(KeyFrameValue0),
        FIELD(KeyFrameValue1),
        FIELD(KeyFrameValue2),
        FIELD(KeyFrameValue3),
        FIELD(KeyFramePos1),
        FIELD(KeyFramePos2),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& gradient, CClassicArchive& archive) { ArchiveKeys(gradient, archive); }},
    },
};
// clang-format on

static GmColor Mix(const SKeyFrameSpan& span, const GmColor& a, const GmColor& b)
{
    return { span.Mix(a.r, b.r), span.Mix(a.g, b.g), span.Mix(a.b, b.b) };
}

GmColor CFuncColorGradient::Evaluate(float time) const
{
    const GmColor* const keys[] = { &KeyFrameValue0, &KeyFrameValue1, &KeyFrameValue2, &KeyFrameValue3 };
    const SKeyFrameSpan span = FindSpanAmongFourKeys(time, KeyFramePos1, KeyFramePos2);
    // `From` is at most 2, so `From + 1` stays within the four keys.
    return Mix(span, *keys[span.From], *keys[span.From + 1]);
}

void CFuncColorGradient::SetColorSpace(EFuncColorSpace space)
{
    // Without this check, setting the same space again would convert the colours a second time.
    if (space == ColorSpace) return;
    ColorSpace = space;
    for (GmColor* key : { &KeyFrameValue0, &KeyFrameValue1, &KeyFrameValue2, &KeyFrameValue3 })
        if (space == EFuncColorSpace::Linear)
            key->SetLinearFromSrgb(*key);
        else
            key->SetSrgbFromLinear(*key);
}

SAlphaColor CFuncFullColorGradient::Evaluate(float time) const
{
    // In a new gradient, all keys but the first are at time 1. The colour at that time is the one of the second key.
    const float end = std::min(time, 1.0f);
    if (end == KeyFramePos1) return KeyFrameValue1;
    // With positions 0.25 and 1, time 1 gives the third key here, where the span search would give
    // the fourth. The second condition skips a second position that lies before the first.
    if (end == KeyFramePos2 && end > KeyFramePos1) return KeyFrameValue2;
    const SAlphaColor* const keys[] = { &KeyFrameValue0, &KeyFrameValue1, &KeyFrameValue2, &KeyFrameValue3 };
    const SKeyFrameSpan span = FindSpanAmongFourKeys(time, KeyFramePos1, KeyFramePos2);
    const SAlphaColor &from = *keys[span.From], &to = *keys[span.From + 1];
    return { Mix(span, from, to), span.Mix(from.a, to.a) };
}
