#pragma once

#include "audio/mixer/engine_mixer.h"
#include "audio/sound.h"

class CAudioBufferKeeper;

// The sound of a vehicle's engine, or of something else that changes with speed, such as the wind. The sound is mixed
// from loops for different speeds.
class CAudioSoundEngine : public CAudioSound {
    MW_CLASS(CAudioSoundEngine, CAudioSound)

    static constexpr u32 kSamplesPerSec = 44100;

    using CAudioSound::CAudioSound; // the resource is a CPlugSoundEngine or a CPlugSoundEngine2
    ~CAudioSoundEngine() override;

    void GetTracks(std::vector<SAudioTrack>* tracks) const override;
    bool IsEndless() const override { return true; }
    void CopyFurtherValues(const CHmsSoundSource& source) override;

    void ForgetLoops() { m_Loops.clear(); } // call it when the files of the loops may have changed
    // Fills `samples` with the next part of the sound, computed from the present values of Rpm, Accel and the like.
    void Render(std::span<s16> samples);

    float Rpm = 0, Accel = 0;
    float Alpha = 0;        // 1 under water, where high tones are lost; 0 or less elsewhere
    float VehicleSpeed = 0; // in km/h, as the curves expect it

private:
    float GetMaxRpm() const;
    float GetMuffling() const; // 0 to 1
    float GetRpmNormalised() const;
    void SetRpmNormalised(float part) { Rpm = GetMaxRpm() * part; }
    void PrepareLoops(std::span<const SAudioTrack> tracks);

    static constexpr u32 kMaxLoops = 50;
    std::vector<SEngineLoopBuffer> m_Loops; // one for each track
    std::vector<CMwNodRef<CAudioBufferKeeper>> m_Keepers;
    SEngineMixFilterState m_Filter;
};
