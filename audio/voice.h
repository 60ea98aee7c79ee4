#pragma once

#include "core/gm/gm.h"
#include "plug/sound/file_snd.h"

class CAudioSound;

// One of the files that a sound plays at the same time.
struct SAudioTrack {
    CPlugFileSnd* File = nullptr;
    float Gain = 1, Pitch = 1;
};

// How much of a sound is left on one of its ways to the listener. HighGain is a further factor for the high tones.
struct SAudioFilter {
    bool operator==(const SAudioFilter&) const = default;
    float Gain = 1, HighGain = 1;
};

// How a sound is heard now.
struct SAudioVoiceMix {
    float Gain = 0, Pitch = 1;
    GmVec3 Position = {}, Velocity = {}; // from the listener: x to the left, z ahead
    SAudioFilter Direct = {};            // for what comes straight from the sound
    SAudioFilter Reverb = { 0, 0 };      // for what the room around the listener reverberates
    bool IsHeard = false;                // false if the sound is silent, or if too many others are more important
};

// Plays a sound. This base class is silent and only lets the time of the sound pass, as every voice does while its
// sound is not heard.
class CAudioVoice {
public:
    explicit CAudioVoice(CAudioSound& sound) : m_Sound(sound) {}
    virtual ~CAudioVoice() = default;

    void Start();
    virtual void Stop() { m_IsPlaying = false; }
    bool IsActuallyPlaying() const { return m_IsPlaying; }
    virtual void SetPlayCursor(float seconds) { m_Cursor = seconds; }
    float GetPlayCursor() const { return m_Cursor; }
    float GetDuration() const; // the length of the longest track, also for a sound that is played in a loop
    std::vector<CPlugFileSnd*> CollectFileSnds() const;
    virtual void RefreshStaticProperties() {}

    virtual void SetMix(const SAudioVoiceMix& mix) { m_Pitch = mix.Pitch; }
    void Advance(float seconds);

protected:
    virtual bool HasEnded() const { return m_Cursor >= GetDuration(); }
    std::vector<SAudioTrack> GetTracks() const;

    CAudioSound& m_Sound;
    float m_Cursor = 0; // the place in the sound file, in seconds

private:
    float m_Pitch = 1;
    bool m_IsPlaying = false;
};
