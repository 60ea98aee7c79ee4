#include "game/session/tools/named_players.h"

#include "game/players/net_player_info.h"
#include "game/session/network.h"
#include "game/session/players.h"
#include "net/master/account_rules.h"

CGameNetPlayerInfo* FindNamedPlayer(const CGameNetwork& session, s32 id)
{
    return id == u8(id) ? FindPlayerInfoById(session, u8(id)) : nullptr;
}

CGameNetPlayerInfo* FindNamedPlayer(const CGameNetwork& session, const CFastString& login)
{
    const CFastString known = NormalizeLogin(login, false);
    return known.empty() ? nullptr : FindPlayerInfoByLogin(session, known);
}

bool IsManagedByServer(const CGameNetwork& session, const CGameNetPlayerInfo& player)
{
    return g_PlayerIds.IsInRange(player.GetPlayerId()) || (!session.IsHosting && !session.IsInNetworkGame);
}

std::vector<CGameNetPlayerInfo*> FindNamedPlayers(const CGameNetwork& session, const CFastString& logins,
                                                  bool mustBeManaged, CFastString* error)
{
    std::vector<CGameNetPlayerInfo*> players;
    for (const CFastString& login : Split(logins, ",; \t", true)) {
        if (NormalizeLogin(login, false).empty()) continue;
        CGameNetPlayerInfo* const player = FindNamedPlayer(session, login);
        if (!player)
            *error = "Login unknown.";
        else if (mustBeManaged && !IsManagedByServer(session, *player))
            *error = "Player not managed by this server.";
        else
            players.push_back(player);
    }
    return players;
}

std::vector<u8> FindAddressees(const CGameNetwork& session, s32 playerId, CFastString* error)
{
    const CGameNetPlayerInfo* const player = FindNamedPlayer(session, playerId);
    if (player && IsManagedByServer(session, *player)) return { player->GetPlayerId() };
    *error = player ? "Player not managed by this server." : "PlayerUId unknown.";
    return {};
}

std::vector<u8> FindAddressees(const CGameNetwork& session, const CFastString& logins, CFastString* error)
{
    std::vector<u8> ids;
    for (const CGameNetPlayerInfo* const player : FindNamedPlayers(session, logins, true, error))
        ids.push_back(player->GetPlayerId());
    return ids;
}
