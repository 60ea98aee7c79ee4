/*
 * Describes the reverberation and gains of a place to tools and files, and blends one such set of
 * values into another. Two lists of member pointers drive both jobs: the chunks walk them to read
 * and write, and BlendTowards walks them to move each value. Their order is therefore part of the
 * file format, while blending does not depend on it. Values that are in neither list are handled
 * one by one in both places.
 */
#include "plug/sound/audio_environment.h"

#include "core/archive.h"
#include "core/gm/gm_real.h"

#include <cmath>

// The gains, in the order in which files hold them.
static constexpr float CPlugAudioEnvironment::*kGains[] = {
    &CPlugAudioEnvironment::RoomFxLowGain,   &CPlugAudioEnvironment::RoomFxLowGainHF,
    &CPlugAudioEnvironment::RoomFxMidGain,   &CPlugAudioEnvironment::RoomFxMidGainHF,
    &CPlugAudioEnvironment::RoomFxHighGain,  &CPlugAudioEnvironment::RoomFxHighGainHF,
    &CPlugAudioEnvironment::LowPassGain,     &CPlugAudioEnvironment::LowPassGainHF,
    &CPlugAudioEnvironment::RoomFxUIGain,    &CPlugAudioEnvironment::RoomFxUIGainHF,
    &CPlugAudioEnvironment::RoomFxMusicGain, &CPlugAudioEnvironment::RoomFxMusicGainHF,
};
// Chunk 0x002 stores exactly these values, in this order and without a version. Adding, removing
// or moving an entry changes the layout of that chunk.
static constexpr float CPlugAudioEnvironment::*kReverb[] = {
    &CPlugAudioEnvironment::Density,
    &CPlugAudioEnvironment::Diffusion,
    &CPlugAudioEnvironment::Gain,
    &CPlugAudioEnvironment::GainHF,
    &CPlugAudioEnvironment::GainLF,
    &CPlugAudioEnvironment::DecayTime,
    &CPlugAudioEnvironment::DecayHFRatio,
    &CPlugAudioEnvironment::DecayLFRatio,
    &CPlugAudioEnvironment::ReflectionsGain,
    &CPlugAudioEnvironment::ReflectionsDelay,
    &CPlugAudioEnvironment::LateReverbGain,
    &CPlugAudioEnvironment::LateReverbDelay,
    &CPlugAudioEnvironment::EchoTime,
    &CPlugAudioEnvironment::EchoDepth,
    &CPlugAudioEnvironment::ModulationTime,
    &CPlugAudioEnvironment::ModulationDepth,
    &CPlugAudioEnvironment::AirAbsorptionGainHF,
    &CPlugAudioEnvironment::HFReference,
    &CPlugAudioEnvironment::LFReference,
    &CPlugAudioEnvironment::ReverbRoomRolloffFactor,
};

// clang-format off
MW_CLASS_TABLE(CPlugAudioEnvironment) = {
    .ClassId = 0x09039000,
    .Factory = MwNew<CPlugAudioEnvironment>,
    .Members = {
        FIELD(DopplerFactor, .Min = 0, .Max = 10),
        DECIBELS(RoomFxLowGain, RoomFxLowGain, -60, 0),
        DECIBELS(RoomFxLowGainHF, RoomFxLowGainHF, -60, 0),
        DECIBELS(RoomFxMidGain, RoomFxMidGain, -60, 0),
        DECIBELS(RoomFxMidGainHF, RoomFxMidGainHF, -60, 0),
        DECIBELS(RoomFxHighGain, RoomFxHighGain, -60, 0),
        DECIBELS(RoomFxHighGainHF, RoomFxHighGainHF, -60, 0),
        DECIBELS(RoomFxUIGain, RoomFxUIGain, -60, 0),
        DECIBELS(RoomFxUIGainHF, RoomFxUIGainHF, -60, 0),
        DECIBELS(RoomFxMusicGain, RoomFxMusicGain, -60, 0),
        DECIBELS(RoomFxMusicGainHF, RoomFxMusicGainHF, -60, 0),
        DECIBELS(LowPassGain, LowPassGain, -60, 0),
        DECIBELS(LowPassGainHF, LowPassGainHF, -60, 0),
        FIELD(Gain, .Access = kRead),
        FIELD(ReflectionsGain, .Access = kRead),
        FIELD(LateReverbGain, .Access = kRead),
    },
    .Chunks = {
        // This chunk holds an older form of the reverberation, of which only three gains are still used.
        {0x000, kReadOnly, [](Self& environment, CClassicArchive& archive) {
            // The skipped and the read bytes add up to 116, the whole length that is consumed
            // here. The three gains are also in kReverb, so chunk 0x002 sets them too.
            archive.SkipData(12);
            archive.DoReal(&environment.Gain);
            archive.SkipData(20);
            archive.DoReal(&environment.ReflectionsGain);
            archive.SkipData(4);
            archive.DoReal(&environment.LateReverbGain);
            archive.SkipData(68);
        }},
        {0x001, kSaved, [](Self& environment, CClassicArchive& archive) { archive.DoReal(&environment.DopplerFactor); }},
        {0x002, kSaved, [](Self& environment, CClassicArchive& archive) {
            for (auto value : kReverb) archive.DoReal(&(environment.*value));
            archive.DoBool(&environment.DecayHFLimit);
        }},
        {0x003, kSavedExceptR},
        {0x004, kSaved, [](Self& environment, CClassicArchive& archive) {
            u32 version = 3;
            if (!CheckChunkVersion(archive, &version)) return;
            // This value is written as 1 and ignored when read. It must stay, because it holds the
            // place of four bytes in every version.
            float unused = 1;
            archive.DoReal(&unused);
            if (version >= 1) archive.DoReal(&environment.EnvironmentUnknownReal);
            // Version 2 ends after LowPassGainHF, the eighth entry of kGains, so the UI and music
            // gains then keep their values. A new gain belongs at the end of the list, with a new
            // version and count.
            const size_t gainCount = version >= 3 ? 12 : version == 2 ? 8 : 0;
            for (size_t i = 0; i < gainCount; ++i) archive.DoReal(&(environment.*kGains[i]));
        }},
    },
};
// clang-format on

static bool BlendRealTowards(float* value, float target, float rate)
{
    // The return value tells whether there was a difference to close, so a value that has arrived
    // no longer counts as a change.
    if (RealsAreNearlyEqual(*value, target)) return false;
    *value += (target - *value) * rate;
    // Without this jump, repeated blending would only creep closer. From 0 to 1 with a rate of
    // 0.5, the eleventh step leaves 0.00049 and lands on 1. The negated comparison is also true
    // for NaN.
    if (!(std::fabs(*value - target) >= 0.0005f)) *value = target; // also if `value` was infinite or NaN
    return true;
}

bool CPlugAudioEnvironment::BlendTowards(const CPlugAudioEnvironment& target, float rate)
{
    bool hasChanged = BlendRealTowards(&DopplerFactor, target.DopplerFactor, rate);
    hasChanged |= BlendRealTowards(&EnvironmentUnknownReal, target.EnvironmentUnknownReal, rate);
    // The operator |= calls the function for each value. With || the blending would stop after the
    // first change.
    for (auto gain : kGains) hasChanged |= BlendRealTowards(&(this->*gain), target.*gain, rate);
    for (auto value : kReverb) hasChanged |= BlendRealTowards(&(this->*value), target.*value, rate);
    // A flag has no values in between, so it switches only in a step that covers more than half of
    // the way. A rate of 0.5 leaves it alone.
    if (DecayHFLimit != target.DecayHFLimit && rate > 0.5f) {
        DecayHFLimit = target.DecayHFLimit;
        hasChanged = true;
    }
    return hasChanged;
}
