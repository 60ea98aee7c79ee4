#include "game/session/known_logins.h"

#include "game/players/net_player_info.h"
#include "game/session/game_server.h"
#include "game/session/network.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/server_lists.h"
#include "net/master/account_rules.h"

const CKnownLogins::SLogin* CKnownLogins::FindOtherOwner(const CFastString& login, const SSockAddr& address) const
{
    if (IsPlayingOnInternet(m_Session)) return nullptr;
    const auto known = m_Logins.find(NormalizeLogin(login, false));
    const bool isOther = known != m_Logins.end() && known->second.Ip != 0 && known->second.Ip != address.Ip;
    return isOther ? &known->second : nullptr;
}

bool CKnownLogins::MayBelongTo(const CFastString& login, const SSockAddr& address) const
{
    return !FindOtherOwner(login, address);
}

bool CKnownLogins::CanUseLogin(const SNetServerConnection& player, u32 transferKey) const
{
    constexpr u32 kHalfDay = 12 * 3600 * 1000;
    const SGameConnectionInfo& info = InfoOf(player);
    const SLogin* const other = FindOtherOwner(info.Login, player.TcpAddress);
    if (const CGameNetPlayerInfo* const here = FindPlayerInfoByLogin(m_Session, info.Login)) {
        // A player with this login is here already. The newcomer may be the same player, who has lost the connection.
        // The transfer key is then the same, unless the player has started the program again. But outside of the
        // Internet, another key may also mean another player, because copies of a computer have the same login. So it
        // is accepted there only if the player who is here is in a round, and has been silent for `kSilence`. While a
        // map is being loaded, silence is normal.
        constexpr u32 kSilence = 15000; // ms
        const SNetServerConnectionRef former = m_Session.Server->FindPlayer(here->GetPlayerId());
        if (!former) return false; // a login without a connection here, such as the host's, cannot be taken over
        const u32 silence = m_Session.Server->GetNow() - former->Connection->LatestNetworkActivity;
        const bool isSamePlayer = IsPlayingOnInternet(m_Session) || here->TransferKey == transferKey ||
                                  (here->State == kNetPlaying && silence > kSilence);
        return !other && isSamePlayer;
    }
    // If the owner of a login was away for half a day, a player from another address may take the login, because many
    // players get another address each day, and servers run for weeks. Owners of logins on the guest list join without
    // a password. So only somebody who joins as a player can take such a login: this needs the players' password, if
    // there is one.
    const bool isFree = !m_Session.Lists->Guests.Has(info.Login) || info.Role == EGameRole::Player;
    return !other || (isFree && m_Session.Server->GetNow() - other->LastSeen > kHalfDay);
}

u8 CKnownLogins::TakeId(const CFastString& login, const SSockAddr& address) const
{
    const auto known = m_Logins.find(login);
    const bool isBack = known != m_Logins.end() && MayBelongTo(login, address);
    return g_PlayerIds.TakeId(isBack ? known->second.Id : SNetPlayerIdPool::kNone);
}

void CKnownLogins::Keep(const SNetServerConnection& player)
{
    const SGameConnectionInfo& info = InfoOf(player);
    m_Logins[info.Login] = { info.PlayerId, player.TcpAddress.Ip, m_Session.Server->GetNow() };
}

void CKnownLogins::OnDisconnected(const SNetServerConnection& player)
{
    const auto known = m_Logins.find(InfoOf(player).Login);
    if (known != m_Logins.end() && known->second.Ip == player.TcpAddress.Ip)
        known->second.LastSeen = m_Session.Server->GetNow();
}

void CKnownLogins::ForgetAddress(const CFastString& login)
{
    const auto known = m_Logins.find(NormalizeLogin(login, false));
    if (known != m_Logins.end() && !FindPlayerInfoByLogin(m_Session, known->first)) known->second.Ip = 0;
}
