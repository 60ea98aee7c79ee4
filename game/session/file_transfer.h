#pragma once

#include "net/transfer/file_transfer.h"

class CGameNetwork;

// Transfers between the players of a session.
class CGameNetFileTransfer : public CNetFileTransfer {
    MW_CLASS(CGameNetFileTransfer, CNetFileTransfer)

    explicit CGameNetFileTransfer(CGameNetwork& session);
    bool IsSessionConnection(const CNetConnection& connection) const override;
    bool IsAmongNeighbours() const override;

    void ForgetPlayer(u8 playerId);

    // Each frame: what the game leaves of the player's rates.
    void UpdateBudget();

private:
    u32 LimitForGame(u32 upload);

    CGameNetwork& m_Session;
    u32 m_PauseStart = 0, m_Pause = 0; // ms: the game was late
    s32 m_UsualPing = -1;              // ms, of this visit: the best
};
