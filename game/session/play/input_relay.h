#pragma once

#include "core/nod.h"

#include <array>
#include <deque>
#include <memory>
#include <span>
#include <vector>

class CGameInputSource;
class CGameNetFormPlaygroundSync;
class CGameNetPlayerInfo;
class CGameNetwork;
class CMwCmdFastCall;

// Tells all machines of a session what the players do while a round runs. Each machine sends the latest record of its
// own player to the server. The server passes the records on to each player, preferably those of players nearby, within
// what the player can receive and the server can send. A derived class knows how long the records are.
class CGameInputRelay {
public:
    explicit CGameInputRelay(CGameNetwork& session) : m_Session(session) {}
    virtual ~CGameInputRelay() { Stop(); }
    CGameInputRelay(const CGameInputRelay&) = delete;

    void Start();
    void Stop();
    void Reset(); // forgets the records of all players
    void ForgetPlayer(u8 id);
    void Receive(const CGameNetFormPlaygroundSync& form, u8 sender);

    // A player whose record is due to be sent to a certain receiver. BuildSendList lists these players.
    struct SEntry {
        u8 Player;
        u32 Urgency;      // players with the largest urgency come first
        u32 DistanceBand; // the distance from the receiver's view to this player, as a band of `g_NetUpdateRates`
    };
    std::vector<SEntry> BuildSendList(const CGameNetPlayerInfo& receiver, u32 now);

protected:
    virtual u32 GetRecordSize() const { return 0; }  // bytes of each record in a message, without its header
    virtual u32 GetCaptureSize() const { return 0; } // the most bytes that CGameInputSource::WriteRecord may return
    virtual void SendLocalRecord(u32 now);
    virtual void RelayRecords(u32 now);
    virtual void OnRecordArrived(CGameInputSource& source, u32 time, std::span<const u8> record);
    virtual void ReplayRecord(CGameInputSource& source, u32 time, std::span<const u8> record);

private:
    struct SRecord {
        u32 Time, Arrival = 0;
        bool IsApplied = false;
        std::vector<u8> Bytes = {};
    };
    struct SPlayer {
        SRecord& GetRecord(u32 time); // the record for this time, new if there was none
        void Trim(u32 past, u32 future, size_t minCount);

        std::deque<SRecord> Records; // sorted by time
        u32 LastApplied = 0;
        // when this player was last sent records, and how many bytes; for the local player: when this machine last sent
        // records to anybody, and how many bytes that time
        u32 LastSend = 0, LastBytes = 0;
        struct SRelayed {
            // In ms. Time: when the last record was sent. RecordTime: the time of that record. Lateness: how much too
            // late it was sent, without whole periods; the next record is due earlier by as much.
            u32 Time = 0, RecordTime = 0, Lateness = 0;
        };
        // by the ids of other players: when their records were last sent to this player
        std::array<SRelayed, 256> RelayedFrom;
    };

    void Update();
    void ApplyPendingRecords(u32 now);
    SPlayer& PlayerOf(const CGameNetPlayerInfo& player);
    bool CanExchangeRecords(const CGameNetPlayerInfo& player) const;
    bool CaptureLocalRecord(u32 now);
    void WriteRecord(CGameNetFormPlaygroundSync& form, u8 player) const;
    u64 SendTo(const CGameNetPlayerInfo& receiver, u32 now, u64 budget);

    CGameNetwork& m_Session;
    CMwNodRef<CMwCmdFastCall> m_Command; // null while the relay is stopped
    struct SPassClock {
        // In ms. Last: when Add was last called. UnspentTime: the time since records were last due, and what was left
        // over then.
        u32 Last = 0, UnspentTime = 0;
        u32 Add(u32 now) { return UnspentTime += now - std::exchange(Last, now); }
    } m_ServerClock, m_ClientClock;
    u32 m_NextReceiver = 0, m_LastUpdate = 0;
    std::array<std::unique_ptr<SPlayer>, 256> m_Players; // by player id
};
