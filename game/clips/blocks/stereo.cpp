/*
 * Overrides the stereo settings of the viewport with the values of the keys at the current time,
 * and resets them when the block is switched off. Both steps look the settings up anew through the
 * context's owner, and do nothing if there is no context, owner or viewport.
 */
#include "game/clips/blocks/stereo.h"

#include "core/chunk_rows.h"
#include "game/clips/block_context.h"
#include "hms/view/viewport.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlock3dStereo) = {
    .ClassId = 0x03024000,
    .Factory = MwNew<CGameCtnMediaBlock3dStereo>,
    .Members = {
        VALUE(float, Separation, GET(GetOfFirstKey<&SMediaStereoKey::Separation>), SET(SetOfKeys<&SMediaStereoKey::Separation>)),
        VALUE(float, ScreenDist, GET(GetOfFirstKey<&SMediaStereoKey::ScreenDist>), SET(SetOfKeys<&SMediaStereoKey::ScreenDist>)),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchiveKeys(archive))},
    },
};
// clang-format on

void SMediaStereoKey::SetInterpolated(const SMediaStereoKey& a, const SMediaStereoKey& b, float t)
{
    // Both values share one eased factor, so they change in step. Time is not set here.
    BlendMembers<&SMediaStereoKey::Separation, &SMediaStereoKey::ScreenDist>(*this, a, b, EaseFactor(t));
}

CHmsStereo* CGameCtnMediaBlock3dStereo::FindStereo() const
{
    const CGameCtnMediaContext* const owner = GetContext() ? GetContext()->Owner.Get() : nullptr;
    return owner && owner->Viewport ? &owner->Viewport->Stereo : nullptr;
}

void CGameCtnMediaBlock3dStereo::Apply(const SMediaBlockTime& time)
{
    CHmsStereo* const stereo = FindStereo();
    if (!stereo) return;
    const SMediaStereoKey key = GetKeyAt(time.Time);
    stereo->ForceStereo(key.Separation, key.ScreenDist);
}

void CGameCtnMediaBlock3dStereo::OnSwitchOff()
{
    if (CHmsStereo* const stereo = FindStereo()) stereo->ResetStereo();
}
