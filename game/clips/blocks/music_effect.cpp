/*
 * Drives the volumes of the audio balance from keys. Apply blends the keys around the current time
 * and writes the result straight into the balance that the clip's context provides; without a
 * context or a balance it does nothing.
 */
#include "game/clips/blocks/music_effect.h"

#include "core/chunk_rows.h"
#include "game/clips/block_context.h"
#include "plug/sound/audio_balance.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockMusicEffect) = {
    .ClassId = 0x030A6000,
    .Factory = MwNew<CGameCtnMediaBlockMusicEffect>,
    .Members = {
        FIELD(Dummy),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ArchiveKeys(archive, 0u))},
        {0x001, kSaved, RUNS(it.ArchiveKeys(archive, 1u))},
    },
};
// clang-format on

void SMediaVolumesKey::SetInterpolated(const SMediaVolumesKey& a, const SMediaVolumesKey& b, float t)
{
    BlendMembers<&SMediaVolumesKey::MusicVolume, &SMediaVolumesKey::GlobalSoundVolume>(*this, a, b, t);
}

void SMediaVolumesKey::Archive(CClassicArchive& archive, u32 layout)
{
    DoFields(archive, Time, MusicVolume);
    // Layout 0 has no second volume, so a key read from it keeps the one it has, which is 1 for a
    // new key.
    if (layout >= 1) DoFields(archive, GlobalSoundVolume);
}

void CGameCtnMediaBlockMusicEffect::Apply(const SMediaBlockTime& time)
{
    if (!GetContext() || !GetContext()->AudioBalance) return;
    CPlugAudioBalance& balance = *GetContext()->AudioBalance;
    const SMediaVolumesKey key = GetKeyAt(time.Time);
    // Both volumes are checked before the first write, so a bad key changes neither of them.
    if (!IsRealValid(key.MusicVolume) || !IsRealValid(key.GlobalSoundVolume)) return; // files may hold infinite numbers
    for (const EAudioBalanceGroup group : { EAudioBalanceGroup::Music, EAudioBalanceGroup::Menus }) {
        const u32 index = CPlugAudioBalance::IndexOf(group);
        balance.Focused[index].Volume = balance.Others[index].Volume = key.MusicVolume;
    }
    balance.SceneVolume = key.GlobalSoundVolume;
}
