/*
 * Turns the present state of music, gauges, moods, multi-file sounds and surface contacts into
 * lists of tracks, each with a file, a gain and a pitch. CopyFurtherValues() takes values over
 * from a sound source, OnStart() draws the random ones, and GetTracks() computes the list without
 * changing the sound. Drawing in GetTracks() would give a different result at each call. The mood
 * sound also starts separate one-shot sounds from OnFrame().
 */
#include "audio/sound_kinds.h"

#include "audio/port.h"
#include "core/gm/gm_random.h"
#include "core/gm/gm_real.h"
#include "hms/sound_source.h"

#include <algorithm>
#include <cmath>

// clang-format off
MW_CLASS_TABLE(CAudioMusic) = {
    .ClassId = 0x10004000,
    .Members = {FIELD(TracksEnabled, .Access = kRead)},
};

MW_CLASS_TABLE(CAudioSoundGauge) = {
    .ClassId = 0x1000A000,
    .Members = {
        FIELD(Ratio, .Min = 0, .Max = 1),
        FIELD(FullRatio),
        FIELD(GradingRatio),
        FIELD(Rate),
    },
};

MW_CLASS_TABLE(CAudioSoundMood) = {
    .ClassId = 0x10009000,
    .Members = {FIELD(InsideFactor, .Min = 0, .Max = 1)},
};

MW_CLASS_TABLE(CAudioSoundMulti) = {
    .ClassId = 0x10007000,
    .Members = {FIELD(Variant)},
};

MW_CLASS_TABLE(CAudioSoundSurface) = {
    .ClassId = 0x10006000,
    .Members = {
        FIELD(SurfaceId, .Values = kSurfaceNames),
        FIELD(Impact),
        VALUE(float, SpeedNormalised, .Min = 0, .Max = 1, GET(GetSpeedNormalised), SET(SetSpeedNormalised)),
        FIELD(Speed),
        FIELD(SkidIntensity, .Min = 0, .Max = 1),
    },
};
// clang-format on

CAudioMusic::CAudioMusic(CPlugMusic& resource, CAudioPort& port) : CAudioSound(resource, port)
{
    // Entry 0 stands for the main file and entry i for additional track i - 1, so only the main
    // file is heard at first.
    TracksEnabled.resize(resource.AdditionalTracks.size() + 1);
    TracksEnabled[0] = 1;
}

void CAudioMusic::GetTracks(std::vector<SAudioTrack>* tracks) const
{
    const auto& additional = static_cast<const CPlugMusic&>(*PlugSound).AdditionalTracks;
    // A disabled track is added with gain 0 instead of being left out, so that its index stays the
    // same as in TracksEnabled.
    for (u32 i = 0; i < TracksEnabled.size() && i <= additional.size(); ++i)
        tracks->push_back(
            { i == 0 ? PlugSound->PlugFile.Get() : additional[i - 1].Get(), float(TracksEnabled[i] != 0) });
}

void CAudioSoundGauge::GetTracks(std::vector<SAudioTrack>* tracks) const
{
    const CPlugSoundGauge& gauge = static_cast<const CPlugSoundGauge&>(*PlugSound);
    const float rate = std::abs(Rate);
    const bool isEmptying = Rate < 0;
    const bool isFast = rate > gauge.FastRate;
    const auto read = [&](const SPlugSoundGaugeCurves& curves, float at) {
        const CMwNodRef<CFuncKeysReal>& curve = isEmptying ? curves.Emptying : curves.Filling;
        return curve && curve->GetKeyCount() ? curve->Evaluate(at) : 1;
    };
    // The sign of Rate picks the direction and its size the speed: with FastRate 2, a Rate of -3
    // takes the fast emptying file, else the slow one, else PlugFile.
    CPlugFileSnd* const fast = isEmptying ? gauge.FileSndEmptyingFast.Get() : gauge.FileSndFillingFast.Get();
    CPlugFileSnd* const slow = isEmptying && gauge.FileSndEmptying ? gauge.FileSndEmptying.Get() : gauge.PlugFile.Get();
    tracks->push_back({ isFast && fast ? fast : slow,
                        read(gauge.VolumeFromRate, rate) * read(gauge.VolumeFromRatio, Ratio),
                        read(gauge.PitchFromRate, rate) * read(gauge.PitchFromRatio, Ratio) });
}

// Plays each event, such as a bird or a creaking door, about once in its period.
void CAudioSoundMood::OnFrame(float seconds)
{
    const CPlugSoundMood& mood = static_cast<const CPlugSoundMood&>(*PlugSound);
    const size_t count = std::min(mood.EventSounds.size(), mood.EventPeriods.size());
    // Adds only the events that are not there yet, so running waits are kept. The random first
    // wait keeps events of equal period from starting together.
    for (size_t i = m_UpcomingEvents.size(); i < count; ++i) {
        m_UpcomingEvents.push_back({ new CPlugSound, GmRandReal(0, mood.EventPeriods[i]) });
        m_UpcomingEvents[i].Sound->PlugFile = mood.EventSounds[i];
        m_UpcomingEvents[i].Sound->Mode = EPlugSoundMode::Static2d;
        m_UpcomingEvents[i].Sound->Volume = mood.Volume;
    }
    for (size_t i = 0; i < count; ++i) {
        // A period of 0 or less, or NaN, switches the event off before its wait is counted down.
        if (!(mood.EventPeriods[i] > 0) || (m_UpcomingEvents[i].Wait -= seconds) > 0) continue;
        m_UpcomingEvents[i].Wait = mood.EventPeriods[i] * GmRandReal(0.5f, 1.5f);
        m_Port.PlayOneShot2d(m_UpcomingEvents[i].Sound.Get(), BalanceGroup, AudioGroupId);
    }
}

void CAudioSoundMood::GetTracks(std::vector<SAudioTrack>* tracks) const
{
    CPlugFileSnd* const inside = static_cast<const CPlugSoundMood&>(*PlugSound).InsideFileSnd.Get();
    // With an inside file the two gains add up to 1: an InsideFactor of 0.25 gives 0.75 here and
    // 0.25 inside.
    tracks->push_back({ PlugSound->PlugFile.Get(), inside ? 1 - InsideFactor : 1 });
    if (inside) tracks->push_back({ inside, InsideFactor });
}

void CAudioSoundMulti::OnStart()
{
    CPlugSoundMulti& multi = static_cast<CPlugSoundMulti&>(*PlugSound);
    // A `Variant` above kLastNumber is not the number of a file: it is kAny, or tells which surface was hit.
    constexpr u32 kLastNumber = 0xFFFF;
    m_FileIndex = multi.ForceUseRandom || Variant > kLastNumber ? multi.PickIndex(multi.LastPlayed, Distance) : Variant;
    multi.LastPlayed = m_FileIndex;
    m_Pitch = 1 + GmRandReal(-multi.PitchVarianceNeg, multi.PitchVariancePos);
    m_Gain = 1 - GmRandReal(0, multi.VolumeVariance);
}

void CAudioSoundMulti::GetTracks(std::vector<SAudioTrack>* tracks) const
{
    const std::vector<CPlugFileSnd*> files = static_cast<const CPlugSoundMulti&>(*PlugSound).GetFiles();
    // An index past the end takes the last file: Variant 7 with 3 files plays index 2.
    if (!files.empty()) tracks->push_back({ files[std::min<size_t>(m_FileIndex, files.size() - 1)], m_Gain, m_Pitch });
}

void CAudioSoundMulti::CopyFurtherValues(const CHmsSoundSource& source) { Variant = source.Variant; }

SAudioTrack TrackOfComponent(const CPlugSoundEngineComponent* component, float rpmOrSpeed)
{
    // An empty track, not none, so that the tracks keep the order of their components.
    if (!component) return {};
    const auto part = [](float x, float from, float to) {
        // If the range is empty or reversed, this is a step from 0 to 1 at `to`, which avoids a
        // division by 0.
        return from < to ? ClampReal((x - from) / (to - from), 0, 1) : float(x >= to);
    };
    const CPlugSoundEngineComponent& c = *component;
    // The lower of the two ramps counts. With a fade-in from 1000 to 2000 and a fade-out from 5000
    // to 6000, 1500 gives min(0.5, 1) and 5500 gives min(1, 0.5), both 0.5.
    const float loud = std::min(part(rpmOrSpeed, c.FadeInStartRpm, c.FadeInEndRpm),
                                1 - part(rpmOrSpeed, c.FadeOutStartRpm, c.FadeOutEndRpm));
    return { c.PlugFile.Get(), c.MinVolume + (c.MaxVolume - c.MinVolume) * loud,
             c.MinPitch + (c.MaxPitch - c.MinPitch) * part(rpmOrSpeed, c.PitchShiftStartRpm, c.PitchShiftEndRpm) };
}

void CAudioSoundSurface::OnStart()
{
    const CPlugSoundSurface& surface = Resource();
    m_RandomImpactPitch = 1 + GmRandReal(-surface.ImpactPitchVariance, surface.ImpactPitchVariance);
    m_RandomImpactGain = 1 - GmRandReal(0, surface.ImpactVolumeVariance);
}

void CAudioSoundSurface::GetTracks(std::vector<SAudioTrack>* tracks) const
{
    const CPlugSoundSurface& surface = Resource();
    const u32 id = u32(SurfaceId);
    // CopyFurtherValues() casts the id of the source without a check, so an unknown one ends here,
    // with no track.
    if (id >= kSurfaceNames.size()) return;
    if (Impact != 0) {
        // 1 is a small impact and any other value but 0 a big one. An impact replaces the texture
        // and skid tracks.
        const bool isSmall = Impact == 1;
        const float gain = isSmall ? surface.SmallImpactAttenuation : surface.BigImpactAttenuation;
        tracks->push_back({ (isSmall ? surface.SmallImpact : surface.BigImpact)[id].Get(), gain * m_RandomImpactGain,
                            m_RandomImpactPitch });
        return;
    }
    if (surface.ImpactOnlyMode) return;
    tracks->push_back(TrackOfComponent(surface.Texture[id].Component.Get(), Speed));
    // Here the rpm limits of the component are compared with SkidIntensity, not with a speed.
    tracks->push_back(TrackOfComponent(surface.Skid[id].Component.Get(), SkidIntensity));
}

void CAudioSoundSurface::CopyFurtherValues(const CHmsSoundSource& source)
{
    SurfaceId = ESurfaceId(source.SurfaceId);
    Impact = source.Impact;
    Speed = source.RpmOrSpeed;
    SkidIntensity = source.SkidIntensity;
}
