#pragma once

#include "core/archive.h"
#include "game/replays/ghost_samples.h"

class CMwCmd;

// A recorded object of a scene. Another object can show again what the recorded one did.
class CGameGhost : public CMwNod {
    MW_CLASS(CGameGhost, CMwNod)

    static constexpr u32 kNone = 0xFFFFFFFF;

    ~CGameGhost() override;

    const SGhostSamples& GetSamples() const { return *m_Samples; }
    SGhostSamples& EditSamples(); // returns the samples for changes; first copies them if other ghosts share them
    void ShareSamples(const CGameGhost& other) { m_Samples = other.m_Samples; }
    u32 GetDuration() const { return m_Samples->GetDuration(); }

    // Records the state of `mobil` from `startTime` on, usually every 100 ms of simulated time. With kNone, the
    // recording begins now.
    void StartRecording(CSceneMobil* mobil, u32 startTime = kNone);
    void StopRecording();
    void RestartRecording(u32 startTime); // drops what was recorded; does nothing unless the ghost is recording
    bool GetIsRecording() const { return m_RecordCommand.Nod(); }

    // ClearForAppending and the Append functions fill the ghost with states that the caller passes. `clockTime` and
    // `startTime` are times of the same clock.
    void ClearForAppending(u32 classId, u32 format, u32 period, u32 startTime = kNone);
    // returns false if the ghost is full, or has a later state
    bool AppendSample(u32 timeSinceStart, std::span<const u8> state);
    bool AppendSampleFixed(u32 clockTime, std::span<const u8> state);

    // ReplayAt shows the time 0 of the recording at the time `startTime`, in ms.
    void StartReplay(CSceneMobil* mobil, s32 startTime);
    void StopReplay();
    bool GetIsReplaying() const { return m_IsReplaying; }
    void ReplayAt(s64 timeNs);

    // the SGameGhostRecordFormat of the samples; empty in ghosts of vehicles, and in old ones of characters
    CClassicBufferMemory ExtraData;

private:
    SGhostSamples& GetSamplesToArchive(const CClassicArchive& archive)
    {
        return archive.IsWriting ? *m_Samples : EditSamples();
    }
    void RecordTick();
    void RecordCharacter(const CSceneToyCharacter& character);
    u32 GetSize() const { return u32(m_Samples->Data.size()); }
    u32 GetSavedPeriod() const { return m_Samples->Period; }
    void SetSavedPeriod(u32 period) { EditSamples().Period = period; }

    std::shared_ptr<SGhostSamples> m_Samples = std::make_shared<SGhostSamples>(); // shared with copies of the ghost
    CMwNodRef<CSceneMobil> RecordMobil, ReplayMobil;
    CMwNodRef<CMwCmd> m_RecordCommand;
    u32 m_RecordStartTime = kNone, m_LastSampleTime = 0;
    s32 m_ReplayStartTime = -1;
    std::optional<u32> m_ShownSample;
    bool m_IsReplaying = false;
};
