#pragma once

#include "net/transfer/file_transfer.h"

class CGameNetwork;

// Transfers between the players of a session.
class CGameNetFileTransfer : public CNetFileTransfer {
    MW_CLASS(CGameNetFileTransfer, CNetFileTransfer)

    explicit CGameNetFileTransfer(CGameNetwork& session);
    bool IsSessionConnection(const CNetConnection& connection) const override;

    // Each frame: what the game leaves of the player's rates.
    void UpdateBudget();

private:
    CGameNetwork& m_Session;
    u32 m_PausedUntil = 0; // the game was late
};
