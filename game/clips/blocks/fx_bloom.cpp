/*
 * Drives the bloom effect of the scene from the block's keys. Apply looks up the key for the
 * current time and hands its two values to the effect, and OnSwitchOff takes the influence away
 * again. Older files give only a start and an end, from which SetFadedKeys makes keys, as it does
 * for a new block.
 */
#include "game/clips/blocks/fx_bloom.h"

#include "core/chunk_rows.h"
#include "scene/effects/colour/bloom.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockFxBloom) = {
    .ClassId = 0x03083000,
    .Factory = MwNew<CGameCtnMediaBlockFxBloom>,
    .Chunks = {
        {0x000, kReadOnly, RUNS(
            const float start = ReadField<float>(archive), end = ReadField<float>(archive);
            it.SetFadedKeys(start, end);
            it.CheckTimesAreFinite(archive))},
        {0x001, kSaved, RUNS(it.ArchiveKeys(archive))},
    },
};
// clang-format on

void SMediaBloomKey::SetInterpolated(const SMediaBloomKey& a, const SMediaBloomKey& b, float t)
{
    BlendMembers<&SMediaBloomKey::Intensity, &SMediaBloomKey::Sensitivity>(*this, a, b, t);
}

void CGameCtnMediaBlockFxBloom::SetFadedKeys(float start, float end)
{
    // The glow rises in the first quarter and falls in the last: a range from 2 to 6 gives keys at
    // 2, 3, 5 and 6 with the intensities 0, 1, 1 and 0.
    const float quarter = (end - start) / 4;
    Keys.Keys = { { start, 0 }, { start + quarter, 1 }, { end - quarter, 1 }, { end, 0 } };
}

void CGameCtnMediaBlockFxBloom::Apply(const SMediaBlockTime& time)
{
    Super::Apply(time);
    // The effect may be absent, and then there is nothing to set.
    if (!GetSceneFx()) return;
    auto& fx = static_cast<CSceneFxBloom&>(*GetSceneFx());
    const SMediaBloomKey key = GetKeyAt(time.Time);
    fx.SetIntensity(key.Intensity);
    fx.DataBlend = key.Sensitivity;
}

void CGameCtnMediaBlockFxBloom::OnSwitchOff()
{
    Super::OnSwitchOff();
    // Otherwise the Sensitivity of the last key shown would stay in the effect.
    if (CSceneFx* const fx = GetSceneFx()) static_cast<CSceneFxBloom&>(*fx).DataBlend = 0;
}
