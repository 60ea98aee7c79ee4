/*
 * Describes to tools and files two parallel sets of gains and factors for groups of sounds. The
 * macros below write out the rows of each group once for Focused and once for Others. Tools see
 * volumes in decibels, while the arrays and the files hold linear gains. The constructor sets the
 * defaults before any chunk is read, so a value that an older file lacks keeps its default.
 */
#include "plug/sound/audio_balance.h"

#include "core/archive.h"

#include <algorithm>

// clang-format off
#define OF_GROUP(set, group) set[IndexOf(EAudioBalanceGroup::group)]
// A gain of 0 shows as -327.67 decibels, which is below the minimum of these rows. Setting that
// number gives 0 again.
#define VOLUMES(group) \
    DECIBELS(Focused_##group##_VolumedB, OF_GROUP(Focused, group).Volume, -40, 6), \
    DECIBELS(Others_##group##_VolumedB, OF_GROUP(Others, group).Volume, -40, 6)
#define FACTORS_OF(set, group) \
    FIELD_AS(set##_##group##_DistanceFactor, OF_GROUP(set, group).DistanceFactor, .Min = 0, .Max = 2), \
    FIELD_AS(set##_##group##_RolloffFactor, OF_GROUP(set, group).RolloffFactor, .Min = 0, .Max = 2), \
    FIELD_AS(set##_##group##_Pitch, OF_GROUP(set, group).Pitch), \
    FIELD_AS(set##_##group##_DopplerFactor, OF_GROUP(set, group).DopplerFactor, .Min = 0, .Max = 2)
#define FACTORS(group) FACTORS_OF(Focused, group), FACTORS_OF(Others, group)
#define FOR_EACH_GROUP(ROWS) ROWS(Music), ROWS(Menus), ROWS(GameUI), ROWS(Player), ROWS(Guns), ROWS(ImpactWarning), \
    ROWS(BackingDirect), ROWS(Ambiance), ROWS(Bengs), ROWS(BackingIndirect), ROWS(OtherPlayers), ROWS(Custom1), ROWS(Custom2)

MW_CLASS_TABLE(CPlugAudioBalance) = {
    .ClassId = 0x09034000,
    .Factory = MwNew<CPlugAudioBalance>,
    .Members = {
        FIELD(IsAbsolute),
        FIELD(AttackDuration),
        FIELD(SustainDuration),
        FIELD(ReleaseDuration),
        ACTION(SetDefaultValues),
        DECIBELS(SceneVolumedB, SceneVolume, -60, 6),
        FIELD(RolloffFactor, .Min = 0, .Max = 4),
        FOR_EACH_GROUP(VOLUMES),
        FOR_EACH_GROUP(FACTORS),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& balance, CClassicArchive& archive) {
            u32 version = 6, count = kGroupCount;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoNat32(&count);
            // A group takes at least 6 floats: 3 for each of the two sets, as in versions 0 to 2.
            // The product is made in 64 bits because a count from a damaged file could overflow
            // 32.
            if (!archive.IsWriting) archive.CheckBytesLeft(u64(count) * 6 * sizeof(float));
            for (u32 i = 0; i < count; ++i) {
                SPlugAudioBalanceGroup unknown; // gets the values of a group that only a newer program knows
                // Others comes before Focused within each group. This order is the layout of the
                // file.
                for (SPlugAudioBalanceGroup* groups : {balance.Others, balance.Focused}) {
                    SPlugAudioBalanceGroup& group = i < kGroupCount ? groups[i] : unknown;
                    archive.DoReal(&group.Volume);
                    archive.DoReal(&group.Pitch);
                    archive.DoReal(&group.DopplerFactor);
                    if (version >= 3) archive.DoReal(&group.RolloffFactor);
                    if (version >= 6) archive.DoReal(&group.DistanceFactor);
                }
            }
            if (version >= 1) archive.DoReal(&balance.SceneVolume);
            if (version >= 2) archive.DoReal(&balance.RolloffFactor);
            if (version >= 6) archive.DoReal(&balance.BalanceExtraReal);
        }},
        {0x001, kSaved, [](Self& balance, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoReal(&balance.AttackDuration);
            archive.DoReal(&balance.SustainDuration);
            archive.DoReal(&balance.ReleaseDuration);
            archive.DoBool(&balance.IsAbsolute);
        }},
    },
};
// clang-format on

void CPlugAudioBalance::SetDefaultValues()
{
    SceneVolume = RolloffFactor = BalanceExtraReal = 1;
    std::ranges::fill(Focused, SPlugAudioBalanceGroup());
    std::ranges::fill(Others, SPlugAudioBalanceGroup());
    // These two must follow the fills, which would set them back to 1. IndexOf leaves out Auto:
    // OtherPlayers is 12 in the enum and 11 here.
    Focused[IndexOf(EAudioBalanceGroup::OtherPlayers)].Volume = 0;
    Others[IndexOf(EAudioBalanceGroup::BackingDirect)].Volume = 0;
}
