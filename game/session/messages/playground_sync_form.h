#pragma once

#include "net/form/nod.h"

// What players do, as long as they do it: short records at the time of each.
class CGameNetFormPlaygroundSync : public CNetNod {
    MW_CLASS(CGameNetFormPlaygroundSync, CNetNod)

    static constexpr u32 kMaxSize = 1369, kRecordHeader = 3; // player, time
    static inline u32 s_RecordSize = 0;                      // of what the game played records

    void ArchiveFields(SNetFormCursor& fields) override;
    bool IsReliable() const override { return false; }

    u32 Time = 0; // that those of the records count from
    std::vector<u8> Records, Common;
};
