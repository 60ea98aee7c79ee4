/*
 * Plays two kinds of keyed blocks into the same scene effect, CSceneFxBloomHdr. One writes the
 * glow and streak values, the other only LensDirtIntens, so their Apply methods do not overwrite
 * each other's fields. The effect is looked up again for every write, and nothing happens if the
 * context or the effect is missing. On switch-off the first calls ApplyStaticIntensities, while
 * the second writes 0.
 */
#include "game/clips/blocks/bloom_hdr.h"

#include "core/chunk_rows.h"
#include "game/clips/block_context.h"
#include "scene/effects/colour/bloom_hdr.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockBloomHdr) = {
    .ClassId = 0x03128000,
    .Factory = MwNew<CGameCtnMediaBlockBloomHdr>,
    .Members = {
        VALUE(float, Intensity, GET(GetOfFirstKey<&SMediaBloomHdrKey::Intensity>), SET(SetOfKeys<&SMediaBloomHdrKey::Intensity>)),
        VALUE(float, StreaksIntensity, GET(GetOfFirstKey<&SMediaBloomHdrKey::StreaksIntensity>), SET(SetOfKeys<&SMediaBloomHdrKey::StreaksIntensity>)),
        VALUE(float, StreaksAttenuation, GET(GetOfFirstKey<&SMediaBloomHdrKey::StreaksAttenuation>), SET(SetOfKeys<&SMediaBloomHdrKey::StreaksAttenuation>)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ArchiveKeys(archive, 0u))},
        {0x001, kSaved, RUNS(it.ArchiveKeys(archive, 1u))},
    },
};
MW_CLASS_TABLE(CGameCtnMediaBlockDirtyLens) = {
    .ClassId = 0x03165000,
    .Factory = MwNew<CGameCtnMediaBlockDirtyLens>,
    .Chunks = {
        {0x000, kSaved, VERSIONED(0, it.ArchiveKeys(archive))},
    },
};
// clang-format on

void SMediaBloomHdrKey::SetInterpolated(const SMediaBloomHdrKey& a, const SMediaBloomHdrKey& b, float t)
{
    using K = SMediaBloomHdrKey;
    // Only the listed members are blended, so a new member of the key has to be added here too.
    BlendMembers<&K::Intensity, &K::StreaksIntensity, &K::StreaksAttenuation>(*this, a, b, EaseFactor(t));
}

void SMediaBloomHdrKey::Archive(CClassicArchive& archive, u32 layout)
{
    DoFields(archive, Time, Intensity);
    // Layout 0 comes only from chunk 0x000, which is read but no longer saved. Its keys keep the
    // streak values they already have, 0.01 and 0.7 in a new key.
    if (layout >= 1) DoFields(archive, StreaksIntensity, StreaksAttenuation);
}

void SMediaDirtyLensKey::SetInterpolated(const SMediaDirtyLensKey& a, const SMediaDirtyLensKey& b, float t)
{
    // Unlike the bloom key, this one passes t on without EaseFactor.
    BlendMembers<&SMediaDirtyLensKey::Intensity>(*this, a, b, t);
}

void CGameCtnMediaBlockBloomHdr::Apply(const SMediaBlockTime& time)
{
    auto* const fx = GetContext() ? GetContext()->FindFx<CSceneFxBloomHdr>() : nullptr;
    if (!fx) return;
    const SMediaBloomHdrKey key = GetKeyAt(time.Time);
    fx->BloomIntensity = key.Intensity;
    fx->StreaksIntensity = key.StreaksIntensity;
    fx->StreaksAttenuation = key.StreaksAttenuation;
}

void CGameCtnMediaBlockBloomHdr::OnSwitchOff()
{
    auto* const fx = GetContext() ? GetContext()->FindFx<CSceneFxBloomHdr>() : nullptr;
    if (fx) fx->ApplyStaticIntensities(); // goes back to the values of the map
}

// Both Apply and OnSwitchOff end here, the latter with 0, so the last key's dirt does not stay
// behind when the block ends.
void CGameCtnMediaBlockDirtyLens::Show(float intensity) const
{
    auto* const fx = GetContext() ? GetContext()->FindFx<CSceneFxBloomHdr>() : nullptr;
    if (fx) fx->LensDirtIntens = intensity;
}
