#pragma once

#include "game/session/messages/game_form.h"

// Whatever tools of two players tell each other.
class CGameNetFormTunnel : public CGameNetForm {
    MW_CLASS(CGameNetFormTunnel, CGameNetForm)

    static constexpr u32 kMaxSize = 0x40000;

    void ArchiveFields(SNetFormCursor& fields) override;

    u32 Salt = 0; // 0: another one each time
    std::vector<u8> Data;
};
