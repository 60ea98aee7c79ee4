#include "game/online/server_info.h"
#include "game/players/net_player_info.h"
#include "game/session/network.h"
#include "game/session/server_lists.h"

static CFastString CheckLogin(const SGameServerLists& lists, const CFastString& login)
{
    if (lists.Guests.Has(login)) return {};
    if (lists.IsLoginBanned(login)) return "You were banned from this server.";
    return lists.Black.Has(login) ? "You were blacklisted from this server." : "";
}

// Guests need neither password nor a clean record. Only their computer's address can keep them out.
CFastString CGameNetwork::CheckJoinRequest(const CNetClientInfo& client, const SGameRequestData& request) const
{
    if (!IsServer || !ServerInfo) return "Server not ready.";
    const bool isGuest = Lists->Guests.Has(request.Login);
    const auto fits = [&](const CFastString& password) {
        return isGuest || password.empty() || VerifyCheckValue(password, request.PasswordProof);
    };
    const CFastString &player = ServerInfo->GetPlayerPassword(), &spectator = ServerInfo->GetSpectatorPassword(),
                      &referee = ServerInfo->GetRefereePassword();
    bool isOpen = false;
    switch (request.Role) {
    case EGameRole::Player:
        isOpen = fits(player);
        break;
    case EGameRole::Spectator:
        isOpen = fits(spectator) || (!player.empty() && fits(player)); // it opens these seats, too
        break;
    case EGameRole::Referee:
        if (referee.empty()) return "Referees are not accepted on this server.";
        isOpen = fits(referee);
        break;
    default:
        return "Internal error";
    }
    if (!isOpen) return "Incorrect password.";
    if (Lists->IsAddressBanned(client.Remote, client.HostName)) return "Your IP was banned from this server.";
    return CheckLogin(*Lists, request.Login);
}

CFastString CGameNetwork::CheckPlayer(const CGameNetPlayerInfo& player) const
{
    return CheckLogin(*Lists, player.GetLogin());
}
