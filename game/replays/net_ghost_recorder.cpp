#include "game/replays/net_ghost_recorder.h"

#include "game/replays/replay_record.h"

void CNetGhostRecorder::Start(CGameCtnReplayRecord& replay)
{
    m_Replay = &replay;
    m_Ghosts.clear();
}

void CNetGhostRecorder::Stop()
{
    m_Replay = nullptr;
    m_Ghosts.clear();
}

void CNetGhostRecorder::AddGhost(u32 ghostId, CGameCtnGhost& ghost, u32 classId, u32 format, u32 period,
                                 u32 earliestTime)
{
    ghost.StopRecord(); // otherwise the ghost would go on recording the player's vehicle, too
    // The ghost's times count from the start of the replay, even if the first sample comes later.
    ghost.ClearForAppending(classId, format, period, 0);
    m_Ghosts[ghostId] = { &ghost, earliestTime };
}

void CNetGhostRecorder::OnNetworkSample(u32 time, u32 ghostId, std::span<const u8> state)
{
    const u32 start = m_Replay ? m_Replay->GetRecordStartTime() : CGameCtnReplayRecord::kNone;
    const auto found = m_Ghosts.find(ghostId);
    if (start == CGameCtnReplayRecord::kNone || time < start || found == m_Ghosts.end()) return;
    const auto& [ghost, earliestTime] = found->second;
    if (time < earliestTime) return;
    const SGhostSamples& samples = ghost->GetSamples();
    const u32 now = time - start;
    if (samples.GetCount() == 0 || now >= samples.GetLastTime() + samples.Period) ghost->AppendSampleFixed(now, state);
}
