#pragma once

#include "net/form/infos.h"

// Asks servers, for example those of the local network, for their sessions of a game.
class CNetFormQuerrySessions : public CNetNod {
    MW_CLASS(CNetFormQuerrySessions, CNetNod)

    void ArchiveFields(SNetFormCursor& fields) override;
    bool IsReliable() const override { return false; }

    CFastString GameID, GameVersion;
    u32 QueryTime = 0; // real time of the client that asks; the answers return it
    CFastString Reserved[2];
};

// A server's answer to CNetFormQuerrySessions, with the game and the addresses of the server.
class CNetFormEnumSessions : public CNetNod {
    MW_CLASS(CNetFormEnumSessions, CNetNod)

    CNetFormEnumSessions() : Info(new CNetServerInfo) {}
    CNetFormEnumSessions(CNetServerInfo& info, u32 queryTime) : Info(&info), QueryTime(queryTime) {}
    void ArchiveFields(SNetFormCursor& fields) override;
    bool IsReliable() const override { return false; }

    CMwNodRef<CNetServerInfo> Info;
    u32 QueryTime = 0;
};

// A remote call as XML, or its answer.
class CNetFormRpcCall : public CNetNod {
    MW_CLASS(CNetFormRpcCall, CNetNod)

    static constexpr u32 kMaxText = 0x100000;

    void ArchiveFields(SNetFormCursor& fields) override;
    bool IsReliable() const override { return true; }

    CFastString Text;
    u32 CallId = 0;
    bool IsRequest = false, IsSuccess = false;
};
