#pragma once

#include "core/nod_link.h"

#include <unordered_map>

class CGameCtnGhost;
class CGameCtnReplayRecord;

// Records other players as their states arrive. Some players join while the replay is being recorded already.
class CNetGhostRecorder {
public:
    void Start(CGameCtnReplayRecord& replay);
    void Stop();
    // `classId` says what the player drives, and `format` how its states are written. States before `earliestTime` are
    // left out, and so are those that come less than `period` ms after the last one.
    void AddGhost(u32 ghostId, CGameCtnGhost& ghost, u32 classId, u32 format, u32 period, u32 earliestTime = 0);
    void OnNetworkSample(u32 time, u32 ghostId, std::span<const u8> state);

private:
    struct SEntry {
        CMwNodRef<CGameCtnGhost> Ghost;
        u32 EarliestTime;
    };

    CMwNodLink<CGameCtnReplayRecord> m_Replay;
    std::unordered_map<u32, SEntry> m_Ghosts;
};
