#pragma once

#include "game/session/messages/game_form.h"

// Data that tools, and other programs beside the game, send to each other through the session.
class CGameNetFormTunnel : public CGameNetForm {
    MW_CLASS(CGameNetFormTunnel, CGameNetForm)

    static constexpr u32 kMaxSize = 0x40000;

    void ArchiveFields(SNetFormCursor& fields) override;

    u32 Salt = 0; // 0: a random one for each message
    std::vector<u8> Data;
};
