#pragma once

#include "net/form/nod.h"

// What players do during the game: short records, each with its time.
class CGameNetFormPlaygroundSync : public CNetNod {
    MW_CLASS(CGameNetFormPlaygroundSync, CNetNod)

    // In bytes. kMaxSize: the most that `Records` and `Common` may have together. kRecordHeader: the size of a record's
    // header, which tells the player and the time.
    static constexpr u32 kMaxSize = 1369, kRecordHeader = 3;
    static inline u32 s_RecordSize = 0; // in bytes: the size of one record without its header; depends on the game

    void ArchiveFields(SNetFormCursor& fields) override;
    bool IsReliable() const override { return false; }

    u32 Time = 0; // in ms of game time: when the message was made; each record says how much earlier or later it is
    std::vector<u8> Records, Common;
};
