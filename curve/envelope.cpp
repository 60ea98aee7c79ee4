/*
 * Evaluates a curve through four key values and adds a sine or cosine wave to it. Evaluate blends
 * the two keys around the time first, then puts the wave on top unless its amplitude is
 * practically zero.
 */
#include "curve/envelope.h"

#include "core/archive.h"
#include "core/gm/gm.h"
#include "core/gm/gm_real.h"
#include "curve/key_frames.h"

// clang-format off
MW_CLASS_TABLE(CFuncEnvelope) = {
    .ClassId = 0x05036000,
    .Factory = MwNew<CFuncEnvelope>,
    .Members = {
        FIELD(KeyFrameValue0),
        FIELD(KeyFrameValue1),
        FIELD(KeyFrameValue2),
        FIELD(KeyFrameValue3),
        FIELD(KeyFramePos1),
        FIELD(KeyFramePos2),
        FIELD(Frequency),
        FIELD(Amplitude),
        FIELD(ModFunc),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& envelope, CClassicArchive& archive) {
            // This order is the file format, for reading and writing alike, so it must stay.
            for (float* value : {&envelope.KeyFrameValue0, &envelope.KeyFrameValue1, &envelope.KeyFrameValue2,
                                 &envelope.KeyFrameValue3, &envelope.KeyFramePos1, &envelope.KeyFramePos2,
                                 &envelope.Frequency, &envelope.Amplitude})
                archive.DoReal(value);
            archive.DoUncheckedEnum(&envelope.ModFunc);
        }},
    },
};
// clang-format on

float CFuncEnvelope::Evaluate(float time) const
{
    const float keys[] = { KeyFrameValue0, KeyFrameValue1, KeyFrameValue2, KeyFrameValue3 };
    const SKeyFrameSpan span = FindSpanAmongFourKeys(time, KeyFramePos1, KeyFramePos2);
    // Each span reads the key after From too, so From may be 2 at most.
    const float value = span.Mix(keys[span.From], keys[span.From + 1]);
    if (std::fabs(Amplitude) <= 1e-5f) return value;
    // Frequency counts full waves while time goes from 0 to 1: at time 0.25, a frequency of 2
    // gives the angle pi.
    const float angle = ClampReal(time, 0, 1) * kPi * 2 * Frequency;
    // The names Cos and Sin are swapped. The swap stays, because particles were tuned with it.
    return value + Amplitude * (ModFunc == EFuncModulation::Cos ? std::sin(angle) : std::cos(angle));
}
