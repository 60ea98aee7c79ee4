#pragma once

#include "core/nod_link.h"
#include "game/players/player_info.h"
#include "game/scene/game_mobil.h"

class CGameInputSource;

constexpr u32 kNoMobilIdBase = 0xFF00000;

// Somebody in the game: the player's record, and what the player moves. Each kind of playground has its own players.
class CGamePlayer : public CMwNod {
    MW_CLASS(CGamePlayer, CMwNod)

    virtual bool IsParticipating() const = 0; // false for a player who only watches, or is out of the game for now
    // Returns what moves the player's object, or null while there is none.
    virtual CGameInputSource* GetInputSource() { return nullptr; }

    // Sets the player's record, or null when the player has left. The ids of the player's mobils begin with
    // `mobilIdBase`. Without it, they follow from the id of `user`.
    void SetUser(CGamePlayerInfo* user, u32 mobilIdBase = kNoMobilIdBase, bool keepBackLink = false);
    CGamePlayerInfo* GetUser() const { return User.Get(); }
    u32 GetMobilIdBase() const { return m_MobilIdBase; }
    u32 GetPlayerIndex() const { return m_MobilIdBase >> 20; }

    CMwNodRef<CGameMobil> Mobil;

private:
    CFastString GetLogin() const { return User ? User->GetLogin() : CFastString(); }

    CMwNodLink<CGamePlayerInfo> User;
    u32 m_MobilIdBase = kNoMobilIdBase;
};
