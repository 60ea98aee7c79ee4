/*
 * Moves players through the stages of a session and keeps the lists about them in agreement. A
 * player comes in through EnterSession or AddNetPlayer, and AdmitPlayer marks the member as
 * Admitted. In a network game, OnPlayerInfoChanged then sets a pending mark, which
 * ProcessPendingPlayers turns into Synchronised during a round, when the player gets an interface
 * and counts as a participant. Leaving goes the other way: OnPlayerDisconnected takes the member
 * back to Admitted, and then the lists drop the player. On the server, OnPlayerConnectionClosed
 * starts that path.
 */
#include "game/session/players.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/log.h"
#include "core/text/format.h"
#include "game/hud/ui_config_mgr.h"
#include "game/online/server_info.h"
#include "game/players/player_info.h"
#include "game/session/file_transfer.h"
#include "game/session/game_client.h"
#include "game/session/game_server.h"
#include "game/session/listener.h"
#include "game/session/messages/admin_form.h"
#include "game/session/messages/game_form.h"
#include "game/session/network.h"
#include "game/session/play/players_ui.h"
#include "game/session/role.h"
#include "game/session/sending.h"
#include "game/session/server_lists.h"
#include "game/session/server_log.h"
#include "game/session/tools/bills.h"

#include <algorithm>

// The lookup creates a default entry for a player who has none, which AddNetPlayer relies on.
// After Unlist, a call would therefore bring back an entry for a player who has gone.
SGameNetMember& MemberOf(CGameNetwork& session, const CGameNetPlayerInfo& player)
{
    return session.Members->All[&player];
}

CGameNetPlayerInfo* FindPlayerInfoById(const CGameNetwork& session, u8 id)
{
    // Ids from kServer upwards are never looked up as players.
    if (id >= CGameNetForm::kServer) return nullptr;
    const auto found = std::ranges::find(session.PlayerInfos, id, [](const auto& each) { return each->GetPlayerId(); });
    return found == session.PlayerInfos.end() ? nullptr : found->Get();
}

// Ignores case, so "Ann" also finds "ann". Returns null if nobody has the login.
CGameNetPlayerInfo* FindPlayerInfoByLogin(const CGameNetwork& session, const CFastString& login)
{
    const auto found = std::ranges::find_if(session.PlayerInfos,
                                            [&](const auto& each) { return EqualsNoCase(each->GetLogin(), login); });
    return found == session.PlayerInfos.end() ? nullptr : found->Get();
}

// `player` must be the caller's own reference and not an element of one of these lists, because
// erasing moves the elements while they are compared with it. A null reference or an unlisted
// player changes nothing.
static void Unlist(CGameNetwork& session, const CMwNodRef<CGameNetPlayerInfo>& player)
{
    std::erase(session.PlayingPlayers, player);
    std::erase(session.PlayerInfos, player);
    session.Members->All.erase(player.Get());
}

// Marks the player as one who takes part, and lets the game mode show things on the player's screen.
static void Synchronise(CGameNetwork& session, CGameNetPlayerInfo& player)
{
    MemberOf(session, player).Sync = SGameNetMember::Synchronised;
    session.UIConfigMgr->AddPlayer(player);
    session.OnParticipantAdded(player);
}

// Can be called again for a player who is already listed, without making a second entry. `profile`
// may be null, and then the record keeps its values.
void EnterSession(CGameNetwork& session, CGameNetPlayerInfo& player, CGamePlayerProfile* profile)
{
    const CMwNodRef<CGameNetPlayerInfo> held(&player);
    auto& players = session.PlayerInfos;
    if (auto* const info = NodAs<CGamePlayerInfo>(&player); info && profile) info->FillFromProfile(*profile);
    // The local player goes to the front of the list, all others to the end.
    if (std::ranges::find(players, held) == players.end())
        players.insert(held == session.LocalPlayer ? players.begin() : players.end(), held);
    session.AdmitPlayer(player);
    // Has to follow AdmitPlayer, which would set the member back to Admitted. In a network game,
    // this step waits for ProcessPendingPlayers.
    if (!session.IsInNetworkGame) Synchronise(session, player);
}

void LeaveSession(CGameNetwork& session, CGameNetPlayerInfo& player)
{
    if (&player != session.LocalPlayer.Get()) return RemovePlayer(session, player);
    // Comes before Unlist, because it looks up the member and would otherwise create the entry
    // anew.
    session.OnPlayerDisconnected(player);
    Unlist(session, &player);
}

void SetLocalPlayer(CGameNetwork& session, CMwNodRef<CGameNetPlayerInfo> player)
{
    // LocalPlayer already holds the new player when EnterSession runs, which compares with it to
    // choose the place in the list. The former player is dropped without a call of
    // OnPlayerDisconnected.
    Unlist(session, std::exchange(session.LocalPlayer, player));
    EnterSession(session, *player, nullptr);
}

void AddNetPlayer(CGameNetwork& session, const CMwNodRef<CGameNetPlayerInfo>& player, u8 id)
{
    player->SetPlayerId(id);
    session.PlayerInfos.push_back(player);
    SGameNetMember& member = MemberOf(session, *player);
    // Sets only the mark. Unlike Synchronise, this neither adds an interface nor reports a
    // participant.
    member.Sync = SGameNetMember::Synchronised;
    // OnPlayerConnectionClosed computes the time played from this.
    member.JoinTime = CMwCmdBufferCore::s_Instance->Timer.NowMs;
}

// Calls none of the handlers for leaving players, and leaves LocalPlayer and RefereeIds as they
// are.
void ClearPlayerLists(CGameNetwork& session)
{
    session.PlayerInfos.clear();
    session.PlayingPlayers.clear();
    session.Members->All.clear();
}

void RemovePlayer(CGameNetwork& session, CGameNetPlayerInfo& player)
{
    // The lists may hold the last references to the record, which is still used after Unlist.
    const CMwNodRef<CGameNetPlayerInfo> held(&player);
    if (held == session.LocalPlayer) return;
    if (MemberOf(session, player).Sync == SGameNetMember::Synchronised) session.OnPlayerDisconnected(player);
    // This and the next two steps find the player by id, so they must come before the id is reset
    // below.
    SetPlayerReferee(session, player, false);
    if (session.FileTransfer) session.FileTransfer->MakePlayerStranger(player.GetPlayerId());
    session.PlayersUI->Variables.ForgetPlayer(player.GetPlayerId());
    // Must be read before Unlist erases the member.
    const bool wasAdmitted = MemberOf(session, player).Sync != SGameNetMember::Unknown;
    Unlist(session, held);
    if (wasAdmitted) session.OnPlayerLeft(player);
    // The record keeps the player's login, because the results of a match also name players who have left.
    player.SetPlayerId(SNetPlayerIdPool::kNone);
    player.IsReferee = player.WishSpectator = player.ForcedSpectator = false;
    player.Reset();
}

// Tells everyone that the id has left, even if it has no record here. Needs a running server.
void OnPlayerConnectionClosed(CGameNetwork& session, u8 id)
{
    CGameNetFormAdmin form(CGameNetFormAdmin::PlayerLeft);
    form.Payload.Write(id);
    session.Server->SendToAll(form);
    CGameNetPlayerInfo* const player = FindPlayerInfoById(session, id);
    if (!player || player == session.LocalPlayer.Get()) return;
    if (session.EventListener) session.EventListener->OnPlayerDisconnect(*player);
    LogServerLine(session, {}, "left the game", player);
    session.Bills->OnPayerLeft(*player);
    const u32 now = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    // Whole seconds only: 125900 ms count as 125. JoinTime is lost once RemovePlayer has run.
    session.Statistics.PlaySeconds += (now - MemberOf(session, *player).JoinTime) / 1000;
    ++session.Statistics.PlayersLeft;
    RemovePlayer(session, *player);
}

bool CGameNetwork::AdmitPlayer(CGameNetPlayerInfo& player)
{
    MemberOf(*this, player).Sync = SGameNetMember::Admitted;
    return true;
}

void CGameNetwork::UpdatePlayingPlayers(CGameNetPlayerInfo& player)
{
    const CMwNodRef<CGameNetPlayerInfo> held(&player);
    const bool isPlaying = !player.WishSpectator && !player.ForcedSpectator && player.State & kNetOnMap;
    const bool isListed = std::ranges::find(PlayingPlayers, held) != PlayingPlayers.end();
    if (isPlaying && !isListed) PlayingPlayers.push_back(held);
    if (!isPlaying && isListed) std::erase(PlayingPlayers, held);
    // A newly read record may have changed the flag, so the list of referees has to follow it.
    SetPlayerReferee(*this, player, player.IsReferee);
}

static CNetFileTransfer::SPeer ToPeer(const CGameNetwork& session, const CGameNetPlayerInfo& player)
{
    // Only the server finds a connection for the player's id. Elsewhere, the main connection to
    // the server is used for every peer.
    const SNetServerConnectionRef client =
        session.IsServer && session.Server ? session.Server->FindPlayer(player.GetPlayerId()) : nullptr;
    CNetConnection* const server = !client && session.Client ? session.Client->GetMainConnection() : nullptr;
    const bool isServer = player.IsServer || player.IsRelay;
    // A server's files come from the address where it was joined. The address in its record may lead nowhere.
    return { .Address = server && isServer ? server->ServerInfo->RemoteTcp
                                           : SSockAddr{ player.Address.Ip, player.TransferPort },
             .Key = player.TransferKey,
             .DownloadRate = player.DownloadRate,
             .UploadRate = player.UploadRate,
             .IsServer = isServer,
             .PlayerId = player.GetPlayerId(),
             .GameConnection = client ? client->Connection.Get() : server };
}

void CGameNetwork::OnPlayerInfoChanged(CGameNetPlayerInfo& player)
{
    if (player.PlayerType == CGameNetPlayerInfo::EPlayerType::Net && FileTransfer)
        FileTransfer->AddIPSource(ToPeer(*this, player));
    SetPlayerReferee(*this, player, player.IsReferee);
    MemberOf(*this, player).IsPending = true;
}

void CGameNetwork::OnPlayerDisconnected(CGameNetPlayerInfo& player)
{
    SGameNetMember& member = MemberOf(*this, player);
    member.IsPending = false;
    // RemovePlayer checks for Synchronised, so a player who has been through here is not reported
    // as disconnected twice.
    member.Sync = SGameNetMember::Admitted;
    OnParticipantRemoved(player);
    UIConfigMgr->RemovePlayer(player);
    SetPlayerReferee(*this, player, false);
    if (FileTransfer && &player != LocalPlayer.Get()) FileTransfer->MakePlayerStranger(player.GetPlayerId());
}

void ProcessPendingPlayers(CGameNetwork& session)
{
    // Until then the pending marks stay set, so no player is forgotten.
    if (!IsInRoundOfServer(session)) return;
    // Synchronise must not add or remove players, because this loop walks the list itself.
    for (const auto& player : session.PlayerInfos) {
        SGameNetMember& member = MemberOf(session, *player);
        // The mark is cleared even if the member is Unknown. Such a player needs another
        // OnPlayerInfoChanged.
        if (std::exchange(member.IsPending, false) && member.Sync != SGameNetMember::Unknown)
            Synchronise(session, *player);
    }
}

bool IsWatching(const CGameNetPlayerInfo& player) { return player.WishSpectator || player.ForcedSpectator; }

void SetForcedSpectator(CGameNetPlayerInfo& player, bool isForced)
{
    if (player.PlayerType == CGameNetPlayerInfo::EPlayerType::Net || player.ForcedSpectator == isForced) return;
    player.ForcedSpectator = isForced;
    player.MarkChanged();
}

// Referees

void SetPlayerReferee(CGameNetwork& session, CGameNetPlayerInfo& player, bool isReferee)
{
    const u8 id = player.GetPlayerId();
    // The list decides whether something changes, not the player's flag, because callers often
    // pass that very flag. If a record arrives with IsReferee set and id 5 is not listed, 5 is
    // added and the count rises by one; a second call does nothing.
    const bool isListed = std::ranges::find(session.RefereeIds, id) != session.RefereeIds.end();
    if (isReferee == isListed || (isReferee && player.IsServer)) return;
    if (isReferee)
        session.RefereeIds.push_back(id);
    else
        std::erase(session.RefereeIds, id);
    player.IsReferee = isReferee;
    player.MarkChanged();
    // The count is unsigned, so at 0 it stays there instead of wrapping around.
    if (u32& count = session.ServerInfo->RefereesCount; isReferee || count != 0) count += isReferee ? 1 : -1;
}

// Removing players

bool KickPlayer(CGameNetwork& session, CGameNetPlayerInfo& player, const CFastStringInt& detail)
{
    // The local player cannot be kicked. For others this only sends the message and leaves the
    // record in the lists.
    if (&player == session.LocalPlayer.Get()) return false;
    session.OnPlayerKicked(player);
    return SendAdminMessage(session, "You were kicked.", detail, player.GetPlayerId());
}

bool BanPlayer(CGameNetwork& session, CGameNetPlayerInfo& player, const CFastStringInt& reason)
{
    if (&player == session.LocalPlayer.Get() || player.IsReferee) return false;
    // The handler and the log hear of the ban even if the player has no connection, although
    // nothing is then added to the ban list and the result is false.
    session.OnPlayerBanned(player);
    Log("Ban " + player.GetLogin() + ": " + ToUtf8(reason) + ".");
    const SNetServerConnectionRef client = session.Server ? session.Server->FindPlayer(player.GetPlayerId()) : nullptr;
    if (!client) return false;
    // Removes an earlier ban of this login, so that the new entry replaces it.
    session.Lists->RemoveBan(player.GetLogin());
    session.Lists->Banned.push_back(
        { client->TcpAddress, client->Connection->ClientInfo->HostName, player.GetLogin() });
    return SendAdminMessage(session, "You were banned.", reason, player.GetPlayerId());
}

void DisconnectPlayer(CGameNetwork& session, u8 id)
{
    if (const SNetServerConnectionRef client = session.Server ? session.Server->FindPlayer(id) : nullptr)
        session.Server->DisconnectClient(*client, Format("Disconnection by server of player %d", id));
}

void DisconnectAllPlayers(CGameNetwork& session)
{
    if (!session.Server) return;
    // Walks a copy, so that the loop stays valid if disconnecting takes clients out of the
    // server's list. Connections that have no player id yet are left alone.
    for (const SNetServerConnectionRef& client : std::vector(session.Server->GetClients()))
        if (const u8 id = InfoOf(*client).PlayerId; id != SNetPlayerIdPool::kNone)
            session.Server->DisconnectClient(*client, Format("Disconnection by server of player %d", id));
}
