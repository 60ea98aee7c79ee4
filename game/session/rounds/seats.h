#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "game/session/messages/ctn_form.h"

#include <optional>

class CGameCtnNetwork;
class CGameNetPlayerInfo;
class CGamePlayerInfo;

// The roles of players: playing, watching or refereeing, and their teams.

// The local player's request to change between playing and watching.
struct SGameSeatRequest {
    struct SAnswer {
        bool IsAccepted;
        u8 Refusal;
    };
    void OnAnswer(CClassicArchive& archive);

    bool IsWaiting = false;
    std::optional<SAnswer> Answer = {};
};
CMwRoutine SwitchSeat(CMwNodRef<CGameCtnNetwork> session);
// Lets a player at this machine watch, or play. No effect on players at other machines. A player who has a seat keeps
// it while watching.
void SetWishSpectator(CGameCtnNetwork& session, CGameNetPlayerInfo& player, bool watches);

// Functions for servers.
void OnSeatRequest(CGameCtnNetwork& session, CClassicArchive& archive, u8 player);
void OnRefereeRequest(CGameCtnNetwork& session, CClassicArchive& archive, u8 player);
void SetRefereeRole(CGameCtnNetwork& session, CGameNetPlayerInfo& player, bool isReferee);

void SetTeam(CGameCtnNetwork& session, u8 player, u32 team); // `team` is 1 or 2
// a player who comes back in the same round gets the former team, any other the smaller one
void AssignTeam(CGameCtnNetwork& session, u8 player);
void BalanceTeams(CGameCtnNetwork& session); // spreads the players over the teams by their ladder ranks
