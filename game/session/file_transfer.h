#pragma once

#include "net/transfer/file_transfer.h"

class CGameNetwork;

// Transfers between the players of a session.
class CGameNetFileTransfer : public CNetFileTransfer {
    MW_CLASS(CGameNetFileTransfer, CNetFileTransfer)

    explicit CGameNetFileTransfer(CGameNetwork& session);
    bool IsSessionConnection(const CNetConnection& connection) const override;
    bool HasJoinedLanServer() const override;

    void MakePlayerStranger(u8 playerId);

    // Runs the transfers. To be called each frame. During a game, they get at most what the game leaves of the player's
    // DownloadRate and UploadRate.
    void RunTransfers();

private:
    u32 LimitForGame(u32 upload);

    CGameNetwork& m_Session;
    // in ms: when the ping was last bad, and for how long only little is sent after that
    u32 m_LastBadPingTime = 0, m_SlowDuration = 0;
    s32 m_BestPing = -1; // ms: the shortest ping since the player has joined; -1: none yet
};
