#pragma once

#include "audio/voice.h"
#include "core/nod_link.h"
#include "plug/sound/sound.h"

// Plays a sound resource, as often as it is told to. The port creates and owns the sound, and moves it with its source.
class CAudioSound : public CMwNod {
    MW_CLASS(CAudioSound, CMwNod)

    static constexpr u32 kNoGroup = 0xFFFFFFFF;

    CAudioSound(CPlugSound& resource, CAudioPort& port);

    void Play(float unusedValue = -1); // restarts a sound that plays, unless it has only just begun
    void Stop();
    bool IsPlaying() const { return m_StartTimeMs != 0; } // true from Play() to Stop(), even after the sound has ended
    u32 GetStartTime() const { return m_StartTimeMs; }    // when the sound last started; 0 if never or stopped since
    bool IsActuallyPlaying() const { return IsPlaying() && Voice && Voice->IsActuallyPlaying(); }
    void SetPlayCursor(float seconds);

    // Derived classes override these functions, for example to choose the files that are heard, or to take over values
    // of the sound source.
    virtual void OnStart() {}
    virtual void OnFrame(float /*seconds*/) {} // called in each frame from Play() to Stop()
    virtual void GetTracks(std::vector<SAudioTrack>* tracks) const { tracks->push_back({ PlugSound->PlugFile.Get() }); }
    virtual bool IsEndless() const { return PlugSound->IsLooping; }
    virtual void CopyFurtherValues(const CHmsSoundSource&) {}

    GmVec3 Position, Direction = { 0, 0, 1 }, Velocity;
    float Distance = 0; // the distance from the nearest listener
    float Pan = 0;
    float Volume = 1; // a linear factor, not in decibels
    float Pitch = 1;
    CMwNodRef<CPlugSound> PlugSound;
    bool UseLowQuality = false;
    float PriorityAdjustement = 1;
    EAudioBalanceGroup BalanceGroup = EAudioBalanceGroup::Menus;
    u32 AudioGroupId = kNoGroup; // the same for all sounds of one object
    float PlayParam = -1;
    bool IsOneShot = false;
    bool IsDestroyedAtEnd = false;              // the port destroys the sound when it has ended
    CMwNodLink<CHmsSoundSource> HmsSoundSource; // the source for which the sound plays, if any
    // Set by the port if a sound source started the sound. The port destroys the sound when that source is gone, or
    // when the sound has ended.
    bool BelongsToSource = false;
    std::unique_ptr<CAudioVoice> Voice;

    struct SFade {
        float Level = 1, Target = 1, Rate = 0; // Rate: by how much the level changes per second
        bool StopsAtEnd = false;
    } Fade;
    u32 IndexInPort = 0xFFFFFFFF;

protected:
    CAudioPort& m_Port;

private:
    void PlayAgain() { Play(); }
    void RefreshStaticProperties();
    float GetPlayCursor() const { return Voice ? Voice->GetPlayCursor() : 0; }
    float GetPlayCursorUi() const;
    void SetPlayCursorUi(float part);

    u32 m_StartTimeMs = 0; // 0: not started
};
