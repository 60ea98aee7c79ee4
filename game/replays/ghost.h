#pragma once

#include "core/archive.h"
#include "game/replays/ghost_samples.h"

class CMwCmd;

// A recorded object of a scene. Another one can show again what it did.
class CGameGhost : public CMwNod {
    MW_CLASS(CGameGhost, CMwNod)

    static constexpr u32 kNone = 0xFFFFFFFF;

    ~CGameGhost() override;

    const SGhostSamples& GetSamples() const { return *m_Samples; }
    SGhostSamples& EditSamples(); // of this ghost alone
    void ShareSamples(const CGameGhost& other) { m_Samples = other.m_Samples; }
    u32 GetDuration() const { return m_Samples->GetDuration(); }

    // In each period of the simulation from that moment on; none: from now on.
    void StartRecording(CSceneMobil* mobil, u32 startTime = kNone);
    void StopRecording();
    bool GetIsRecording() const { return m_RecordCommand.Nod(); }

    // States that come from elsewhere. The first form takes times of the recording, the second one those of the game.
    void StartAppending(u32 classId, u32 format, u32 period, u32 startTime = kNone);
    bool AppendSample(u32 time, std::span<const u8> state); // false when the ghost is full
    bool AppendSampleFixed(u32 time, std::span<const u8> state);

    // The start is what the times of the recording are counted from.
    void StartReplay(CSceneMobil* mobil, s32 startTime);
    void StopReplay();
    bool GetIsReplaying() const { return m_IsReplaying; }
    void ReplayAt(s64 timeNs);

    CClassicBufferMemory ExtraData; // of whoever wrote the samples

private:
    SGhostSamples& SamplesFor(const CClassicArchive& archive) { return archive.IsWriting ? *m_Samples : EditSamples(); }
    void RecordTick();
    void RecordCharacter(const CSceneToyCharacter& character);
    u32 GetSize() const { return u32(m_Samples->Data.size()); }
    u32 GetSavedPeriod() const { return m_Samples->Period; }
    void SetSavedPeriod(u32 period) { EditSamples().Period = period; }

    std::shared_ptr<SGhostSamples> m_Samples = std::make_shared<SGhostSamples>(); // with copies of the ghost
    CMwNodRef<CSceneMobil> RecordMobil, ReplayMobil;
    CMwNodRef<CMwCmd> m_RecordCommand;
    u32 m_RecordStartTime = kNone, m_LastSampleTime = 0;
    s32 m_ReplayStartTime = -1;
    std::optional<u32> m_ShownSample;
    bool m_IsReplaying = false;
};
