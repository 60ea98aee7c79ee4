#include "core/archive_fields.h"
#include "core/commands/cmd_buffer_core.h"
#include "game/players/net_player_info.h"
#include "game/session/admission.h"
#include "game/session/game_client.h"
#include "game/session/game_server.h"
#include "game/session/listener.h"
#include "game/session/messages/admin_form.h"
#include "game/session/messages/game_form.h"
#include "game/session/network.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/sending.h"
#include "game/session/server_log.h"
#include "game/session/tools/votes.h"
#include "net/master/account_rules.h"
#include "net/socket/address.h"

#include <algorithm>

namespace {

// Returns whether the player has left the menus for a map or a game, as far as the player's own record says.
bool WasSynchronised(const CGameNetPlayerInfo& player) { return IsSyncState(player.State); }

u8 ReadLevel(CClassicArchive& archive)
{
    u8 level = 0;
    DoFields(archive, level);
    if (level < kPlayerState || level > kPlayerAll) archive.ThrowCorrupted("An unknown kind of player record");
    return level;
}

void SkipPlayerInfo(CGameNetwork& session, CClassicArchive& archive, u32 level)
{
    session.CreatePlayerInfo()->NetArchive(archive, level);
}

// Reads a record and goes back to its start, so that a damaged record throws before it has changed anything.
CMwNodRef<CGameNetPlayerInfo> ReadAhead(CGameNetwork& session, CClassicArchive& archive)
{
    const u32 start = archive.Buffer->GetPosition();
    CMwNodRef<CGameNetPlayerInfo> player = session.CreatePlayerInfo();
    player->NetArchive(archive, kPlayerAll);
    archive.Buffer->SetPosition(start);
    return player;
}

CMwNodRef<CGameNetPlayerInfo> ReadNewPlayer(CGameNetwork& session, CClassicArchive& archive, const CFastString& login)
{
    CMwNodRef<CGameNetPlayerInfo> player = session.FindCachedPlayerInfo(login);
    if (!player) player = session.CreatePlayerInfo();
    player->SetLogin(login);
    player->PlayerType = CGameNetPlayerInfo::EPlayerType::Net;
    player->NetArchive(archive, kPlayerAll);
    return player;
}

// Updates the session after a player's record has arrived. If the player has just left the menus for a map or a game,
// reports the player as connected. Returns false if the player has been removed meanwhile.
bool FollowPlayer(CGameNetwork& session, CGameNetPlayerInfo& player, bool wasSynchronised)
{
    player.LatestNetUpdate = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    if (!wasSynchronised && WasSynchronised(player)) {
        session.OnPlayerInfoChanged(player);
        if (session.EventListener) session.EventListener->OnPlayerConnect(player.GetLogin(), player.WishSpectator);
        LogServerLine(session, {}, "joined the game", &player);
        SendCallVoteTo(session, player);
        session.OnPlayerSynchronised(player);
    }
    session.UpdatePlayingPlayers(player);
    return FindPlayerInfoById(session, player.GetPlayerId()) == &player;
}

// The player has the role that the server has agreed to, whatever the record says.
void ApplyRole(CGameNetPlayerInfo& player, const SGameConnectionInfo& info)
{
    player.IsReferee = info.Role == EGameRole::Referee;
    player.HasPlayerPlace = info.Role == EGameRole::Player; // true also for players who only watch for a while
    player.WishSpectator |= !player.HasPlayerPlace;
    player.IsRelay = player.IsServer = false; // else a player could hide as a server
}

} // namespace

void ReadPlayerInfoOfClient(CGameNetwork& session, CClassicArchive& archive, SNetServerConnection& client)
{
    SGameConnectionInfo& info = InfoOf(client);
    u8 id = CGameNetFormAdmin::kNoMore;
    DoFields(archive, id);
    if (id != info.PlayerId) return;
    const u8 level = ReadLevel(archive);
    CMwNodRef<CGameNetPlayerInfo> player(FindPlayerInfoById(session, id));
    const bool isNew = !player;
    const bool wasSynchronised = player && WasSynchronised(*player), wasWatching = player && player->WishSpectator;
    if (isNew) {
        if (level != kPlayerAll) return;
        if (!session.Server->KnownLogins.CanUseLogin(client, ReadAhead(session, archive)->TransferKey))
            return void(SendAdminMessage(session, kLoginIsTaken, {}, id));
        // If the player comes back before the old connection has ended, the old record goes, because each login has
        // only one.
        if (const CGameNetPlayerInfo* const former = FindPlayerInfoByLogin(session, info.Login)) {
            const u8 formerId = former->GetPlayerId();
            SendAdminMessage(session, "A new connection has been established.", {}, formerId);
            if (FindPlayerInfoById(session, formerId)) OnPlayerConnectionClosed(session, formerId);
        }
        player = ReadNewPlayer(session, archive, info.Login);
        session.Server->KnownLogins.Keep(client);
        info.OwnsId = false;
        client.Connection->DisconnectDeadline = 0;
        AddNetPlayer(session, player, id);
    } else
        player->NetArchive(archive, level);
    ApplyRole(*player, info);
    // Other players download files from a player's address, so a player must not be able to name somebody else's. But a
    // player on this computer knows the computer's address better than the connection, which shows only the loopback
    // address.
    const bool hasAddress = player->Address.Ip >> 24 != 0 && player->Address.Ip != 0xFFFFFFFF;
    if (!hasAddress || !SockAddrIsLoopback(client.TcpAddress)) player->Address.Ip = client.TcpAddress.Ip;
    player->MarkChanged();
    if (isNew || (wasWatching && !player->WishSpectator)) {
        const CFastString refusal = session.CheckPlayer(*player);
        if (!refusal.empty()) return void(SendAdminMessage(session, refusal, {}, id));
    }
    if (isNew) {
        if (!session.AdmitPlayer(*player)) // another player has taken the last place in the meantime
            return void(SendAdminMessage(session, "There are too many players.", {}, id));
        SendPlayerInfosTo(session, client);
        SendServerInfo(session, &client);
    }
    if (!FollowPlayer(session, *player, wasSynchronised) || wasSynchronised || !WasSynchronised(*player)) return;
    CGameNetFormAdmin form(CGameNetFormAdmin::Play);
    session.Server->SendForm(client, form);
}

void ReadPlayerInfos(CGameNetwork& session, CClassicArchive& archive)
{
    const bool isJoined = session.Client && session.Client->IsServerConnectionEstablished();
    for (u32 count = 0; count < 254; ++count) {
        u8 id = CGameNetFormAdmin::kNoMore;
        DoFields(archive, id);
        if (id == CGameNetFormAdmin::kNoMore) return;
        const u8 level = ReadLevel(archive);
        CMwNodRef<CGameNetPlayerInfo> player(FindPlayerInfoById(session, id));
        const bool isReserved = id >= CGameNetForm::kToReferees;
        const CFastString login = NormalizeLogin(CGameNetPlayerInfo::PeekNetFormLogin(archive, level), false);
        const bool isLocal = session.LocalPlayer && (player == session.LocalPlayer ||
                                                     (level == kPlayerAll && login == session.LocalPlayer->GetLogin()));
        const bool isNew = level == kPlayerAll && (!player || player->GetLogin() != login);
        if (isReserved || !isJoined || isLocal || (!player && !isNew)) {
            SkipPlayerInfo(session, archive, level);
            continue;
        }
        const bool wasSynchronised = !isNew && WasSynchronised(*player);
        if (isNew) {
            ReadAhead(session, archive);
            if (player) RemovePlayer(session, *player);
            if (CGameNetPlayerInfo* const former = FindPlayerInfoByLogin(session, login))
                RemovePlayer(session, *former);
            player = ReadNewPlayer(session, archive, login);
            AddNetPlayer(session, player, id);
            session.AdmitPlayer(*player);
        } else
            player->NetArchive(archive, level);
        FollowPlayer(session, *player, wasSynchronised);
    }
}
