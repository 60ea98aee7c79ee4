#include "game/clips/blocks/fx_blur.h"

#include "core/chunk_rows.h"
#include "scene/effects/depth/depth_of_field.h"
#include "scene/effects/depth/motion_blur.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockFxBlurDepth) = {
    .ClassId = 0x03081000,
    .Factory = MwNew<CGameCtnMediaBlockFxBlurDepth>,
    .Chunks = {
        // older files hold only a start and an end. Both are ignored, and the block gets the keys of a new block
        {0x000, kReadOnly, RUNS(DoFields(archive, 0.f, 0.f); it.OnCreate())},
        {0x001, kSaved, RUNS(it.ArchiveKeys(archive))},
    },
};
MW_CLASS_TABLE(CGameCtnMediaBlockFxBlurMotion) = {
    .ClassId = 0x03082000,
    .Factory = MwNew<CGameCtnMediaBlockFxBlurMotion>,
    .Chunks = {
        {0x000, kSaved, STORES(it.StartTime, it.EndTime)},
    },
};
// clang-format on

void SMediaBlurKey::SetInterpolated(const SMediaBlurKey& a, const SMediaBlurKey& b, float t)
{
    *this = a;
    BlendMembers<&SMediaBlurKey::LensSize, &SMediaBlurKey::FocusZ>(*this, a, b, t);
}

// Returns to the intensity that motion blur has outside of clips, because the player may have chosen to see motion blur
// all the time.
void CGameCtnMediaBlockFxBlurMotion::OnSwitchOff()
{
    Super::OnSwitchOff();
    if (CSceneFx* const fx = GetSceneFx()) static_cast<CSceneFxMotionBlur&>(*fx).ApplyIntensitySetting();
}

void CGameCtnMediaBlockFxBlurDepth::Apply(const SMediaBlockTime& time)
{
    Super::Apply(time);
    const SMediaBlurKey key = GetKeyAt(time.Time);
    if (CSceneFx* const fx = GetSceneFx()) static_cast<CSceneFxDepthOfField&>(*fx).SetLens(key.FocusZ, key.LensSize);
}
