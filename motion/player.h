#pragma once

#include "motion/cmd_base.h"
#include "motion/motion.h"
#include "motion/tracks/track.h"

enum class EMotionPlayState : u32 { Playing, Paused, Stopped, Current };
template <>
inline constexpr SMwEnum EnumOf<EMotionPlayState> = { "EPlayState", { "Playing", "Paused", "Stopped", "Current" } };

// A time base and the tracks that follow it. While the player is paused, the tracks go on showing the value at which
// the time base stands.
class CMotionPlayer : public CMotion {
    MW_CLASS(CMotionPlayer, CMotion)

    CMotionPlayer();
    ~CMotionPlayer() override;

    void Play() override;
    void Pause() override;
    void Stop() override;
    void ScheduleStop() { m_DeferredStop->Start(); } // stops the player after the tracks have run in this frame
    bool IsPlaying() const override { return m_State == EMotionPlayState::Playing; }
    bool IsPaused() const override { return m_State == EMotionPlayState::Paused; }
    bool IsStopped() const override { return m_State == EMotionPlayState::Stopped; }

    void SetSceneObject(SMotionSceneObject* object) override;
    void ApplyPlayState() override;
    void OnAddedToScene(SMotionScene& scene) override;

    u32 AddTrack(CMotionTrack& track); // returns the index of the track
    void RemoveTrack(u32 index);
    const CFastArray<CMwNodRef<CMotionTrack>>& GetTracks() const { return m_Tracks; }
    CMotionCmdBase* GetTimeBase() const { return m_TimeBase.Get(); }
    // With `isPhysics`, the time base and each CMotionTrackTree run in the steps of the simulation.
    void SetPhysics(bool isPhysics);

    // The state of the player after it was loaded. Current stands for the state in which it was saved.
    EMotionPlayState SavePlayState = EMotionPlayState::Stopped;

private:
    void SelectClock();
    void AppendTrack(CMotionTrack* trackOrNull);
    float GetBaseValue() const { return m_TimeBase->GetValue(); }
    void IgnoreBaseValue(float) {}
    void ArchivePlayer(CClassicArchive& archive, bool hasPhysics);
    void ArchiveState(CClassicArchive& archive);
    void ArchiveTracks(CClassicArchive& archive);

    bool IsPhysics = false;
    EMotionPlayState m_State = EMotionPlayState::Stopped;
    const CMwNodRef<CMotionCmdBase> m_TimeBase = new CMotionCmdBase;
    const CMwNodRef<CMwCmd> m_DeferredStop;
    CFastArray<CMwNodRef<CMotionTrack>> m_Tracks;
};

// Makes a player for a track. If the track has a period, the player gets it.
CMwNodRef<CMotionPlayer> CreateMotionPlayer(SMotionSceneObject* object, CMotionTrack& track);
