#pragma once

#include "game/session/messages/payload.h"
#include "net/form/nod.h"

// A message between the server and its players, such as the server's record, players' records, chat lines or bills.
class CGameNetFormAdmin : public CNetNod {
    MW_CLASS(CGameNetFormAdmin, CNetNod)

    enum EKind : u8 {
        ServerInfo,
        PlayerInfos, // the records of players; kNoMore follows the last one
        PlayerLeft,
        Message, // why a player is sent away
        Play,
        Chat,
        Bill,
        BillAnswer,
        IdRangeRequest, // sent by a relay
        IdRange,
    };
    static constexpr u8 kNoMore = 255;

    explicit CGameNetFormAdmin(EKind kind = ServerInfo) : Kind(kind) {}
    void ArchiveFields(SNetFormCursor& fields) override;
    bool IsReliable() const override { return true; }
    bool IsCompressed() const override;

    EKind Kind;
    CGameNetPayload Payload;
};
