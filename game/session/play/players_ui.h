#pragma once

#include "game/hud/ui_config_mgr.h"

class CGameNetFormPlayground;
class CGameNetwork;

// The session's part in what players see: it takes the screens that the server of a game has made to its players.
class CGamePlayersUI final : public SGameUISession {
public:
    explicit CGamePlayersUI(CGameNetwork& session) : m_Session(session) {}

    bool IsOnline() const override;
    void SendUI(u8 playerId, const SGameUIDifference& difference) override;
    void SendServerChat(u8 playerId, const CFastStringInt& text) override;
    void SendNotice(u8 playerId, const SGameUINotice& notice) override;

private:
    CGameNetwork& m_Session;
};

// A mode's script begins to rule what players see here, or ends.
void SetUIServer(CGameNetwork& session, bool on);
void OnPlaygroundForm(CGameNetwork& session, CGameNetFormPlayground& form);
