#pragma once

#include "net/form/nod.h"

// What one player, or the server, sends to another through the session.
class CGameNetForm : public CNetNod {
    MW_CLASS(CGameNetForm, CNetNod)

    // Besides the ids of players.
    static constexpr u8 kToReferees = 253, kServer = 254, kToAll = 255;

    void ArchiveFields(SNetFormCursor& fields) override; // first in every message
    bool IsReliable() const override { return true; }
    bool IsCompressed() const override { return true; }

    u8 Target = kToAll;
    u8 Sender = 255; // nobody
};
