/*
 * Decides whether a computer may join this server, and who counts as a guest or as a player
 * already listed. A join request passes the checks of role, password, address and login in this
 * order, and the first that fails gives the message; an empty string means that the player is
 * admitted. Being a guest skips the password and the login bans, so it is settled before them. The
 * guest list and the known logins of the session's server are shared by several of these
 * decisions.
 */
#include "game/session/admission.h"

#include "game/online/server_info.h"
#include "game/players/net_player_info.h"
#include "game/session/game_server.h"
#include "game/session/network.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/server_lists.h"
#include "net/master/account_rules.h"
#include "net/socket/address.h"

#include <algorithm>

bool IsGuestOfServer(const CGameNetwork& session, const CFastString& login, const SSockAddr& from)
{
    // The login alone is not enough here: the address must fit it too, and without a running
    // server nobody is a guest.
    return session.Lists->Guests.Has(login) && session.Server && session.Server->KnownLogins.MayBelongTo(login, from);
}

static const CFastString& GetPassword(const CGameNetServerInfo& server, EGameRole role)
{
    return role == EGameRole::Player      ? server.GetPlayerPassword()
           : role == EGameRole::Spectator ? server.GetSpectatorPassword()
                                          : server.GetRefereePassword();
}

bool IsPasswordNeeded(const CGameNetwork& session, EGameRole role)
{
    return !GetPassword(*session.ServerInfo, role).empty();
}

static constexpr char kSubstituteMark = '.';

CFastString MakeSubstituteLogin(const CFastString& own, const CFastString& suffix)
{
    // The own login is cut, never the suffix, so the result keeps within the limit: with a limit
    // of 20 and the suffix "ab", up to 17 characters stay before the mark. The suffix must be
    // shorter than the limit.
    return own.substr(0, GetLongestLogin(false) - suffix.size() - 1) + kSubstituteMark + suffix;
}

// Returns true unless the same guest already plays here under another login that MakeSubstituteLogin has made.
static bool IsFirstOf(const CGameNetwork& session, const CFastString& guest, const CFastString& login)
{
    const auto first = std::ranges::find_if(session.PlayerInfos, [&](const auto& player) {
        const CFastString& other = player->GetLogin();
        // The last mark must stand right behind the guest's login: for the guest "bob", "bob.x1"
        // matches, but "bob" and "bob.a.x1" do not. If "bob.x1" is listed before "bob.x2", only
        // "bob.x1" counts as the first.
        return other.rfind(kSubstituteMark) == guest.size() && EqualsNoCase(other.substr(0, guest.size()), guest);
    });
    return first == session.PlayerInfos.end() || EqualsNoCase((*first)->GetLogin(), login);
}

bool TakesNoPlaceAsGuest(const CGameNetwork& session, const CFastString& login, EGameRole role)
{
    const CGameLoginFile& guests = session.Lists->Guests;
    if (guests.Has(login)) return true;
    const bool mayBeOther = !IsPlayingOnInternet(session) && IsPasswordNeeded(session, role);
    // Without a mark, rfind finds nothing and the whole login stays, which the guest list has
    // already been asked for, so the result is false.
    const CFastString guest = login.substr(0, login.rfind(kSubstituteMark));
    return mayBeOther && guests.Has(guest) && IsFirstOf(session, guest, login);
}

CGameNetPlayerInfo* FindStillListedPlayer(const CGameNetwork& session, const CFastString& login,
                                          const SSockAddr& address)
{
    CGameNetPlayerInfo* const player = FindPlayerInfoByLogin(session, NormalizeLogin(login, false));
    const bool isOther = player != session.LocalPlayer.Get() && session.Server;
    return isOther && session.Server->KnownLogins.MayBelongTo(login, address) ? player : nullptr;
}

CNetPasswordThrottle::EResult TryServerPassword(const SSockAddr& from, const SMd5& proof,
                                                std::initializer_list<CFastString> passwords)
{
    const auto fits = [&] {
        return std::ranges::any_of(passwords, [&](const CFastString& password) {
            // An empty password in the list accepts every proof.
            return password.empty() || VerifyCheckValue(password, proof);
        });
    };
    // These two cases are decided without the throttle: a proof of the empty password, and a role
    // that needs no password.
    if (VerifyCheckValue({}, proof) || std::ranges::find(passwords, CFastString()) != passwords.end())
        return fits() ? CNetPasswordThrottle::Right : CNetPasswordThrottle::Wrong;
    return g_PasswordThrottle.Try(SockAddrToString(from, false), "[Net] Wrong password for this server", fits);
}

static CFastString CheckLogin(const SGameServerLists& lists, const CFastString& login, bool isGuest)
{
    if (isGuest) return {};
    if (lists.IsLoginBanned(login)) return "You were banned from this server.";
    return lists.Black.Has(login) ? "You were blacklisted from this server." : "";
}

// Players on the guest list can only be banned by the address of their computer, not by their login.
CFastString CGameNetwork::CheckJoinRequest(const CNetClientInfo& client, const SGameRequestData& request) const
{
    if (!IsServer || !ServerInfo) return "Server not ready.";
    const CFastString &own = GetPassword(*ServerInfo, request.Role), &player = ServerInfo->GetPlayerPassword();
    // For the other roles an empty password means free entry, but for referees it means none. This
    // has to come before the password check, which would accept any proof.
    if (request.Role == EGameRole::Referee && own.empty()) return "Referees are not accepted on this server.";
    // Spectators may also use the password of the players.
    const bool isOpenToPlayers = request.Role == EGameRole::Spectator && !player.empty();
    const bool isGuest = IsGuestOfServer(*this, request.Login, client.Remote);
    // If players need no password, `own` is passed twice, because an empty entry would also open a
    // spectator role that has a password. With "" for players and "s" for spectators, only a proof
    // of "s" fits.
    const CNetPasswordThrottle::EResult result =
        isGuest ? CNetPasswordThrottle::Right
                : TryServerPassword(client.Remote, request.PasswordProof, { own, isOpenToPlayers ? player : own });
    if (result == CNetPasswordThrottle::TooEarly) return CNetPasswordThrottle::kTooEarly;
    if (result == CNetPasswordThrottle::Wrong) return "Incorrect password.";
    // Asked of guests too, and only after the password, so a wrong password is reported before a
    // ban.
    if (Lists->IsAddressBanned(client.Remote, client.HostName)) return "Your IP was banned from this server.";
    return CheckLogin(*Lists, request.Login, isGuest);
}

CFastString CGameNetwork::CheckPlayer(const CGameNetPlayerInfo& player) const
{
    // Here the login alone makes a guest; neither the address nor a password is looked at.
    return CheckLogin(*Lists, player.GetLogin(), Lists->Guests.Has(player.GetLogin()));
}
