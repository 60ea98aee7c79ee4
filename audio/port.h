#pragma once

#include "audio/sound.h"
#include "core/buffer.h"

class CAudioBufferKeeper;
class CHmsListener;
class CMwCmdFastCall;
class CPlugAudioBalance;
class CPlugAudioEnvironment;
class CSystemConfig;
class CSystemFid;
struct SPlugAudioBalanceGroup;

// All that is heard goes through the port. The port owns the sounds, and works out in each frame how loud and from
// where each sound is heard. The voice of each sound plays it on a device.
class CAudioPort : public CMwNod {
    MW_CLASS(CAudioPort, CMwNod)

    CAudioPort();
    ~CAudioPort() override;
    virtual void ApplyConfig(const CSystemConfig& config);

    // Creates a sound that does not play yet. Returns null without a resource, and for music without a file that can be
    // decoded.
    CAudioSound* CreateSound(CPlugSound* resource, EAudioBalanceGroup group, u32 audioGroupId = CAudioSound::kNoGroup,
                             bool allowLowQuality = false);
    void DestroySound(CAudioSound* sound);
    u32 NewAudioGroupId() { return m_NextAudioGroupId++; }
    // Returns the distance from the nearest listener, or from the origin if nobody listens. Returns 0 for a sound
    // without a place.
    float GetDistance(const CAudioSound& sound) const;

    // One-shot sounds, which the caller starts and does not control any further.
    void PlayOneShot(CPlugSound* resource, u32 variant, EAudioBalanceGroup group, u32 audioGroupId, GmVec3 position,
                     GmVec3 direction);
    void PlayOneShotVariant(CPlugSound* resource, u32 variant, EAudioBalanceGroup group, u32 audioGroupId);
    void PlayOneShot2d(CPlugSound* resource, EAudioBalanceGroup group, u32 audioGroupId = CAudioSound::kNoGroup);
    void DestroyOneShotSounds(bool includePlaying, const CPlugSound* onlyThis = nullptr);

    void FadeSound(CAudioSound* sound, float from, float to, float seconds, bool stopAtEnd);
    void FadeIn(CAudioSound* sound, float seconds);
    // If `release` is set, the port destroys the sound when it has ended.
    void FadeOut(CAudioSound* sound, float seconds, bool release = false);

    // The play list holds music and the sounds of media players. Only its last entry that plays is heard, besides those
    // that are fading out, and other music with the same AudioGroupId.
    static constexpr u32 kPlayListEnd = 0xFFFFFFFF;
    void InsertInPlayList(CAudioSound* sound, u32 position = kPlayListEnd);
    void RemoveFromPlayList(CAudioSound* sound);

    // A balance says how loud each group of sounds is. The balance that PushBalance added last applies. TriggerBalance
    // blends another balance over it for a while.
    void PushBalance(CPlugAudioBalance* balance);
    void RemoveBalance(CPlugAudioBalance* balance);
    void TriggerBalance(CPlugAudioBalance* balance);

    void AddHmsListener(CHmsListener* listener);
    void RemoveHmsListener(CHmsListener* listener);

    // With `load`, keeps the samples of the sound in memory, so that the sound starts without a delay. Of a
    // CPlugSoundMulti, all files are kept.
    void SetPlugSoundLoaded(bool load, CPlugSound* resource);
    CMwNodRef<CAudioBufferKeeper> GetKeeper(CPlugFileSnd& file);
    std::vector<CPlugSound*> CollectPlugSounds() const; // the resources of all `Sounds`, but only those from files
    std::vector<CPlugFileSnd*> CollectSoundFiles() const;

    // While a video is made, sounds follow a time that advances in steps, not the clock.
    u32 GetTimeMs() const;
    static constexpr u32 kNoFixedTime = 0xFFFFFFFF; // the port follows the engine's clock
    void SetFixedTime(u32 ms);
    void AdvanceFixedTime(u32 ms);
    // StartCapture records what is played, into a file if `fileName` is not empty. The code that makes a video takes
    // the sound of each step with TakeCapturedSoFar().
    static constexpr u32 kEndlessCapture = 0x7FFFFFFF;
    void StartCapture(std::u16string_view fileName, u32 durationMs = kEndlessCapture);
    void StopCapture();
    CMwNodRef<CPlugFileSnd> TakeCapturedSoFar(); // what was recorded since the last call; null if nothing was

    void Solo(u32 ms); // mutes all sounds for this time; does nothing while they are muted already

    // Functions for sound designers, who try out recordings and parameters: see audio/tuning/.
    void LoadExternalSoundParam();
    void SaveExternalSoundParam();
    void LoadAndApplyExternalSoundParam();
    void AudioEditor_Start();
    void AudioEditor_Stop();
    void AudioEditor_NextVariant() { StepVariant(1); }
    void AudioEditor_PrevVariant() { StepVariant(-1); }
    void AudioEditor_DeleteVariant();
    u32 GetEditedCount() const { return u32(m_EditedFiles.size()); }
    CPlugFileSnd* GetEditedSnd() const;
    CSystemFid* GetCurVariant() const;
    u32 AudioEditor_EditedIndex = 0;

    virtual bool CanCreateSounds() const { return true; }
    virtual void EdRefreshAllSounds(); // call it after the resources of sounds were edited
    void Update();

    enum class EQuality : u32 { Low, Normal, High };
    EQuality SettingQuality = EQuality::Normal;
    // SettingMaxSimultaneousSounds limits how many sounds are heard; with 0, only the limit of the device holds.
    // SettingUpdatePeriod and SettingSoundsPerUpdate have no effect.
    u32 SettingUpdatePeriod = 0, SettingSoundsPerUpdate = 0, SettingMaxSimultaneousSounds = 0;
    bool SettingDisableDoppler = false;
    float SettingSoundHdrFactor = 0;
    bool IsEnabled = true;
    float SoundVolume = 1, MusicVolume = 1; // linear
    float MaxMusicVolume = 1;               // limits MusicVolume; a page can lower this limit while the page is open
    bool AutoQueueMusic = true;             // adds new music to the play list
    bool IsSceneMuted = false;              // set while a clip stands in its editor, because its engines would roar on
    CMwNodLink<CMwNod> MuteAllSoundsExpectThis;
    CMwNodRef<CPlugAudioBalance> CurBalance;
    CFastBuffer<CMwNodRef<CAudioSound>> Sounds;
    CFastBuffer<CMwNodLink<CHmsListener>> HmsListeners;

protected:
    virtual std::unique_ptr<CAudioVoice> CreateVoice(CAudioSound& sound);
    virtual CMwNodRef<CAudioBufferKeeper> CreateKeeper(CPlugFileSnd& file);
    virtual u32 GetMaxHeardSounds() const { return 256; }
    virtual void SetReverb(const CPlugAudioEnvironment&) {} // called when the values of CurrentEnvironment have changed
    virtual void UpdateDevice() {}                          // called in each frame
    // If `true`, RenderStep() mixes the samples, for a capture or a fixed time. Otherwise the device plays them as time
    // passes.
    virtual void SetRendersInSteps(bool) {}
    virtual void RenderStep(u32 /*ms*/) {}

    std::vector<s16> m_Captured; // the samples of both channels alternate
    static constexpr u32 kSamplesPerSec = 44100;
    u32 IsCapturing = 0;
    CFastBuffer<CMwNodRef<CAudioBufferKeeper>> BufferKeepers;
    CMwNodRef<CPlugAudioEnvironment> CurrentEnvironment; // null while the listeners are in the open

private:
    static constexpr float kLongestBalance = 1e6f; // in seconds
    struct STriggeredBalance {
        CMwNodRef<CPlugAudioBalance> Balance;
        u32 StartMs, ReleaseStartMs;
        bool IsOver(u32 now) const; // also true if `now` lies before StartMs, because the clock was set back
    };
    struct SMixedSound {
        CAudioSound* Sound;
        SAudioVoiceMix Mix;
        float Priority;
    };

    CMwNodRef<CAudioSound> MakeBareSound(CPlugSound& resource);
    CAudioSound* GetOneShotIfAllowed(const CPlugSound& resource);
    void UpdateSources();
    void UpdateSource(CHmsSoundSource& source);
    void PlaySource(CHmsSoundSource& source);
    void StartSound(CHmsSoundSource& source, CMwNodLink<CAudioSound>& link, CPlugSound* resource,
                    EAudioBalanceGroup group);
    CPlugSound* GetMainSound(const CHmsSoundSource& source) const;
    void UpdateBalance(u32 now);
    void UpdateEnvironment(float seconds);
    void UpdateFade(CAudioSound& sound, float seconds);
    float GetGainWithoutDistance(const CAudioSound& sound, const SPlugAudioBalanceGroup* balance) const;
    bool IsFocused(u32 audioGroupId) const;
    const SPlugAudioBalanceGroup* FindBalance(const CAudioSound& sound) const;
    const CHmsListener* FindNearestListener(const CAudioSound& sound, GmVec3* relativePosition) const;
    SMixedSound ComputeMix(CAudioSound& sound);
    void DropUnusedKeepers();
    void SetIsCapturing(u32 isCapturing) { isCapturing ? StartCapture({}) : StopCapture(); }

    u32 GetNbMaxSounds() const { return GetMaxHeardSounds(); }
    CFastString GetEstimatedVolume() const;
    u32 GetKeepersMem() const;
    u32 GetFadingCount() const;
    float GetStreamingTime() const { return 0; } // nothing is streamed, because files are held whole
    u32 GetStreamedBytes() const { return 0; }
    u32 GetLongestUpdateMs() const { return u32(m_LongestUpdate * 1000); }
    u32 GetUnheardCount() const { return m_UnheardCount; }

    void StepVariant(s32 step);
    struct SEditedFile {
        CMwNodLink<CPlugFileSnd> File;
        // the recording that StepVariant last tried to write over `File`; null if there was none
        CMwNodLink<CSystemFid> Variant;
    };
    std::vector<SEditedFile> m_EditedFiles;

    std::vector<std::pair<CMwNodRef<CPlugSound>, std::vector<CMwNodRef<CAudioBufferKeeper>>>> m_Loaded;
    std::vector<CMwNodRef<CPlugAudioBalance>> m_BalanceStack; // only the last balance applies
    std::vector<STriggeredBalance> m_TriggeredBalances;
    std::vector<CAudioSound*> m_MusicStack;
    std::vector<SMixedSound> m_MixedSounds;
    CFastBuffer<CMwNodRef<CPlugFileSnd>> CapturedFileSnds;
    CFastStringInt m_CaptureFileName;
    u32 m_NextAudioGroupId = 0;
    u32 m_FixedTimeMs = kNoFixedTime;
    u32 m_LastUpdateMs = 0, m_CaptureEndMs = 0;
    u32 m_MutedMs = 0; // how long all sounds are still muted
    float CurSoundVolumeRms = 0, CurSoundHdrCorrection = 1;
    float AnalyzerAudioTimePerSec = 0, m_LongestUpdate = 0;
    u32 m_UnheardCount = 0;
    CMwNodRef<CMwCmdFastCall> m_UpdateCommand;
};
template <>
inline constexpr SMwEnum EnumOf<CAudioPort::EQuality> = {
    "", { "|AudioQuality|Low", "|AudioQuality|Normal", "|AudioQuality|High" }
};

// A port without a device. Nothing is heard, but its sounds last as long as they would otherwise.
class CAudioPortNull : public CAudioPort {
    MW_CLASS(CAudioPortNull, CAudioPort)
};
