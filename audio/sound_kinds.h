#pragma once

#include "audio/sound.h"
#include "core/buffer.h"
#include "plug/physics/surface_id.h"
#include "plug/sound/sound_gauge.h"
#include "plug/sound/sound_multi.h"
#include "plug/sound/sound_surface.h"

// Music with several tracks that run at the same time. Each track is either heard or silent.
class CAudioMusic : public CAudioSound {
    MW_CLASS(CAudioMusic, CAudioSound)

    CAudioMusic(CPlugMusic& resource, CAudioPort& port);
    void GetTracks(std::vector<SAudioTrack>* tracks) const override;

    // whether each track is heard: first the resource's own track, then the additional ones, which no code switches on
    CFastArray<u32> TracksEnabled;
};

// The sound of a gauge. It depends on how full the gauge is, and on how fast it fills or empties.
class CAudioSoundGauge : public CAudioSound {
    MW_CLASS(CAudioSoundGauge, CAudioSound)

    using CAudioSound::CAudioSound;
    void GetTracks(std::vector<SAudioTrack>* tracks) const override;

    float FullRatio = -1, GradingRatio = -1;
    float Ratio = 1, Rate = 0;
};

class CAudioSoundMood : public CAudioSound {
    MW_CLASS(CAudioSoundMood, CAudioSound)

    using CAudioSound::CAudioSound;
    void OnFrame(float seconds) override;
    void GetTracks(std::vector<SAudioTrack>* tracks) const override;

    float InsideFactor = 0; // from 0 in the open to 1 in a closed space

private:
    struct SEvent {
        CMwNodRef<CPlugSound> Sound;
        float Wait; // in seconds, until the event plays next
    };
    std::vector<SEvent> m_UpcomingEvents;
};

// Plays one of several files.
class CAudioSoundMulti : public CAudioSound {
    MW_CLASS(CAudioSoundMulti, CAudioSound)

    static constexpr u32 kAny = 0xFFFFFFFF;

    using CAudioSound::CAudioSound;
    void OnStart() override;
    void GetTracks(std::vector<SAudioTrack>* tracks) const override;
    void CopyFurtherValues(const CHmsSoundSource& source) override;

    u32 Variant = kAny;

private:
    u32 m_FileIndex = 0;
    float m_Gain = 1, m_Pitch = 1;
};

// The sound of something that hits a surface, or rolls or slides over it.
class CAudioSoundSurface : public CAudioSound {
    MW_CLASS(CAudioSoundSurface, CAudioSound)

    using CAudioSound::CAudioSound;
    void OnStart() override;
    void GetTracks(std::vector<SAudioTrack>* tracks) const override;
    bool IsEndless() const override { return Impact == 0 && CAudioSound::IsEndless(); }
    void CopyFurtherValues(const CHmsSoundSource& source) override;

    ESurfaceId SurfaceId = ESurfaceId::Concrete;
    u32 Impact = 0; // the impact that is heard: 0: none, 1: a small one, 2: a big one
    float Speed = 0, SkidIntensity = 0;

private:
    const CPlugSoundSurface& Resource() const { return static_cast<const CPlugSoundSurface&>(*PlugSound); }
    float GetSpeedNormalised() const { return Resource().MaxSpeed == 0 ? 0 : Speed / Resource().MaxSpeed; }
    void SetSpeedNormalised(float part) { Speed = Resource().MaxSpeed * part; }

    // The volume and the pitch of an impact are chosen at random at each start, so that impacts do not all sound alike.
    float m_RandomImpactGain = 1, m_RandomImpactPitch = 1;
};

// Returns what one component of a sound plays: its file, with the volume and the pitch that belong to `rpmOrSpeed`.
// This value is the Rpm of an engine, the speed of something that rolls, or the SkidIntensity of something that slides.
SAudioTrack TrackOfComponent(const CPlugSoundEngineComponent* component, float rpmOrSpeed);
