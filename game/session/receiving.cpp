/*
 * Sorts arriving messages by class, decides whether their sender may send them, and then handles
 * them here, gives them to the session or sends them on. Messages from clients come in through
 * OnFormFromClient, those from a server through OnFormFromServer, and both give administrative
 * messages to OnAdminFormReceived. There, a null client together with `IsHosting` tells a message
 * of the server from one of this machine. A message that this machine also takes is handled here
 * first and passed on afterwards. Messages that break a rule are either dropped by a plain return,
 * which keeps the connection, or end in Refuse, which throws.
 */
#include "game/session/receiving.h"

#include "core/text/format.h"
#include "core/text/i18n.h"
#include "game/online/server_info.h"
#include "game/players/net_player_info.h"
#include "game/session/admission.h"
#include "game/session/browser.h"
#include "game/session/file_transfer.h"
#include "game/session/game_client.h"
#include "game/session/game_server.h"
#include "game/session/messages/admin_form.h"
#include "game/session/messages/buddy_form.h"
#include "game/session/messages/call_vote_form.h"
#include "game/session/messages/game_form.h"
#include "game/session/messages/playground_form.h"
#include "game/session/messages/playground_sync_form.h"
#include "game/session/messages/tunnel_form.h"
#include "game/session/network.h"
#include "game/session/play/chat.h"
#include "game/session/play/players_ui.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/sending.h"
#include "game/session/tools/bills.h"
#include "game/session/tools/general.h"
#include "game/session/tools/tunnel.h"
#include "game/session/tools/votes.h"
#include "game/session/visit.h"
#include "net/socket/address.h"
#include "net/transfer/form.h"

#include <algorithm>

[[noreturn]] static void Refuse() { throw CClassicBufferException{ 0, u"The sender may not send this message" }; }

// Fills in the address of the local player, if it is not known yet. The connection tells which address this machine
// has.
static void LearnOwnAddress(CGameNetwork& session, const CNetConnection& connection)
{
    // A reference, so that the assignment below changes the player's record itself.
    SSockAddr& known = session.LocalPlayer->Address;
    SSockAddr own;
    // A loopback address counts as unknown, because it means nothing to other machines. Only the
    // Ip is filled in; the port stays as it was.
    if ((known.Ip == 0 || SockAddrIsLoopback(known)) && connection.Tcp.GetHostSocket().GetLocalAddress(&own) == 0)
        known.Ip = own.Ip;
}

// Handles a client's message about files, or passes it on to the player that it is for.
static void TakeTransferForm(CGameNetwork& session, CNetFileTransferForm& form, const SNetServerConnection& sender)
{
    // Pieces of file data do not count against the sender's allowance, but all other transfer
    // messages do. One too many is dropped, and the connection stays.
    if (form.Kind != CNetFileTransferForm::Data && !InfoOf(sender).Transfers.Take(session.Server->GetNow())) return;
    const u8 target = form.DestPlayerId;
    const bool isPlayer = InfoOf(sender).PlayerId != SNetPlayerIdPool::kNone; // only players' messages are passed on
    // Puts the real sender into the message, because the receiver answers the player whom the message names, and takes
    // this player for the other side of the transfer.
    if (isPlayer) form.SenderPlayerId = InfoOf(sender).PlayerId;
    // The message ends here if this machine is no server, if the sender has no player id, or if
    // the message names no player or our own. Otherwise it is for another client.
    if (!session.IsServer || !isPlayer || target == CNetFileTransferForm::kNoPlayer ||
        target == session.LocalPlayer->GetPlayerId())
        return session.FileTransfer->OnFormReceived(form, *sender.Connection);
    if (form.Kind == CNetFileTransferForm::Data) return; // players send each other file data directly, not through here
    // The target may have left in the meantime. Then there is no client to send to, and the
    // message is dropped.
    if (const SNetServerConnectionRef client = session.Server->FindPlayer(target))
        session.Server->SendForm(*client, form);
}

// Returns whether the server may pass a message on. Programs beside the game (which send tunnel messages) may only
// write to one player at a time, in short messages, and not too often.
static bool MayPassOn(CGameNetwork& session, const CGameNetForm& form, SNetServerConnection& sender)
{
    const auto* const tunnel = NodAs<CGameNetFormTunnel>(&form);
    if (!tunnel) return true;
    const size_t size = tunnel->Data.size();
    // Take comes last, so that a message refused for its target or its size does not use up the
    // sender's allowance.
    return form.Target != CGameNetForm::kToAll && form.Target != CGameNetForm::kToReferees &&
           size <= CGameMessagePipe::kMaxSize && InfoOf(sender).Tunnels.Take(session.Server->GetNow());
}

// Handles a message that a player sends to the server, to one player, to the referees or to all. A
// wrong sender id ends the connection; the other checks only drop the message.
static void TakeGameForm(CGameNetwork& session, CGameNetForm& form, SNetServerConnection& client)
{
    const u8 sender = InfoOf(client).PlayerId;
    // The id in the message must be that of the connection, or one client could speak in the name
    // of another.
    if (form.Sender != sender) Refuse();
    // A connection can have an id while the session has no record of the player. Such messages are
    // dropped without a throw.
    if (!FindPlayerInfoById(session, sender)) return;
    const bool isForAll = form.Target == CGameNetForm::kToAll, isForServer = form.Target == CGameNetForm::kServer;
    // Each message states as bits which routes it may take. A message that may only go to the
    // server is dropped here if it names a player, and the other way round.
    if (!(form.GetAllowedRoutes() & (isForServer ? CGameNetForm::kToServer : CGameNetForm::kBetweenPlayers))) return;
    if (isForServer) return void(session.OnGameFormReceived(form));
    const bool isForUs = isForAll || form.Target == session.LocalPlayer->GetPlayerId();
    // A message to all is handled here first, and goes no further if the session returns true for
    // it. For a message to another player the first half is false, so that AcceptFormFromPeer
    // alone decides.
    if ((isForUs && session.OnGameFormReceived(form)) || !session.AcceptFormFromPeer(form)) return;
    if (!MayPassOn(session, form, client)) return;
    // The targets for all and for the referees are special values, so they are dealt with before
    // the target is looked up as a player's id.
    if (isForAll) return session.Server->SendToAll(form);
    if (form.Target == CGameNetForm::kToReferees) return SendToReferees(session, form);
    if (const SNetServerConnectionRef receiver = session.Server->FindPlayer(form.Target))
        session.Server->SendForm(*receiver, form);
}

// Returning true would keep the callers from passing the message on. This implementation returns
// false, so that a message to all also reaches the other players.
bool CGameNetwork::OnGameFormReceived(CGameNetForm& form)
{
    if (auto* const playground = NodAs<CGameNetFormPlayground>(&form)) OnPlaygroundForm(*this, *playground);
    if (auto* const vote = NodAs<CGameNetFormCallVote>(&form)) OnCallVoteForm(*this, *vote);
    if (auto* const tunnel = NodAs<CGameNetFormTunnel>(&form)) Tunnel->Receive(tunnel->Data, form.Sender);
    return false;
}

bool OnFormFromClient(CGameNetwork& session, CNetNod& form, SNetServerConnection& client)
{
    const u8 id = InfoOf(client).PlayerId;
    const bool isPlayer = id != SNetPlayerIdPool::kNone;
    LearnOwnAddress(session, *client.Connection);
    // This must come before the refusal below: messages about the connection itself can arrive
    // while the sender has no player id yet.
    if (form.IsKindOf(ClassIdOf<CNetFormConnectionAdmin>)) return false;
    if (auto* const transfer = NodAs<CNetFileTransferForm>(&form))
        return TakeTransferForm(session, *transfer, client), true;
    if (auto* const notification = NodAs<CGameNetFormBuddy>(&form)) {
        // Buddy notifications are forwarded only for connections without a player. One from a
        // player is dropped, but counts as handled.
        if (!isPlayer) ForwardBuddyNotification(session, *notification);
        return true;
    }
    // From here on the sender needs a player id. The kinds of messages above also come from
    // connections that have none.
    if (!isPlayer) Refuse();
    // Tested before `IsServer`, so that synchronisation also reaches the session on a machine that
    // is not a server.
    if (auto* const sync = NodAs<CGameNetFormPlaygroundSync>(&form))
        session.OnPlaygroundSyncForm(*sync, id);
    else if (!session.IsServer)
        return false;
    else if (auto* const admin = NodAs<CGameNetFormAdmin>(&form))
        OnAdminFormReceived(session, *admin, &client);
    else if (auto* const game = NodAs<CGameNetForm>(&form))
        TakeGameForm(session, *game, client);
    else
        return false;
    return true;
}

bool OnFormFromServer(CGameNetwork& session, CNetNod& form, CNetConnection& connection)
{
    LearnOwnAddress(session, connection);
    // Answers to the browser's queries can come from servers that this machine has not joined, so
    // they are taken before the check for the main connection. If the browser does not want the
    // answer, the network layer gets it.
    if (auto* const answer = NodAs<CNetFormConnectionAdmin>(&form))
        return answer->Type == ENetAdmin::ServerDetails &&
               session.Browser->HandleQueryAnswer(connection, answer->QueryTime, std::move(answer->ServerRecord));
    if (auto* const transfer = NodAs<CNetFileTransferForm>(&form))
        return session.FileTransfer->OnFormReceived(*transfer, connection), true;
    // The messages below change the state of the game, so they count only if they come from the
    // joined server, over a connection that is fully established.
    if (&connection != session.Client->GetMainConnection() || !session.Client->IsServerConnectionEstablished())
        return false;
    if (auto* const sync = NodAs<CGameNetFormPlaygroundSync>(&form))
        session.OnPlaygroundSyncForm(*sync, CGameNetForm::kServer);
    else if (auto* const admin = NodAs<CGameNetFormAdmin>(&form))
        OnAdminFormReceived(session, *admin, nullptr);
    else if (auto* const game = NodAs<CGameNetForm>(&form)) {
        // The server passes on messages of other players under their own ids, so the sender
        // decides which route the message must allow.
        const bool isOfServer = game->Sender == CGameNetForm::kServer;
        if (!(game->GetAllowedRoutes() & (isOfServer ? CGameNetForm::kFromServer : CGameNetForm::kBetweenPlayers)))
            return true;
        const bool isForAll = game->Target == CGameNetForm::kToAll;
        const bool isForReferee = game->Target == CGameNetForm::kToReferees && session.LocalPlayer->IsReferee;
        const bool isForUs = isForAll || isForReferee || game->Target == session.LocalPlayer->GetPlayerId();
        // The handling happens inside this condition: OnGameFormReceived runs for each message
        // that is for us, also where nothing is relayed. A relay then sends on just those messages
        // to all that the session did not use up.
        if (isForUs && !session.OnGameFormReceived(*game) && session.IsServer && isForAll &&
            session.ShouldRelayForm(*game))
            session.Server->SendToAll(*game);
    } else
        return false;
    return true;
}

// Administrative messages (CGameNetFormAdmin)

namespace {

void TakeServerInfo(CGameNetwork& session, CClassicArchive& archive)
{
    // The level comes first, as one byte, because it decides which fields follow in the archive.
    u8 number = 0;
    DoFields(archive, number);
    const auto level = EServerInfoUpdate(ConvertServerInfoLevel(number));
    if (!session.IsRelay) return session.ServerInfo->ArchiveState(archive, level);
    // A relay has clients of its own. It keeps its local values while reading, and then sends the
    // result to them.
    session.ReadServerInfoKeepingLocal(archive, level);
    session.ServerInfo->RefreshKind();
    session.ServerInfo->UpgradeInfoLevel(level);
    SendServerInfo(session);
}

// Keeps the reason why the server sends this player away.
void TakeMessage(CGameNetwork& session, CClassicArchive& archive)
{
    CFastString message;
    CFastStringInt detail;
    DoFields(archive, message, detail);
    if (message.empty()) return;
    if (session.Visit) session.Visit->OnSentAway(message);
    const CFastStringInt text(CClassicI18n::s_Instance.Translate(FromUtf8(message)));
    // OnDisconnected sets `ErrorText` only if it is empty, so the reason stored here outlasts the
    // closing of the connection.
    session.ErrorText = detail.empty() ? text : FormatArgs(u"|notrad|%1\n(%2)", { text, detail });
}

void TakeIdRange(CGameNetwork& session, CClassicArchive& archive)
{
    u8 first = 0, last = 0;
    DoFields(archive, first, last);
    // Only a relay that has not started yet needs ids. A later answer must not change the range
    // under its players.
    if (!session.IsRelay || session.IsServer) return;
    constexpr u8 kNone = SNetPlayerIdPool::kNone;
    u32 players = 0, spectators = 0;
    session.ServerInfo->GetMaxCounts(&players, &spectators);
    // Uses no more of the offered ids than there are places for spectators. With 100 to 250 on
    // offer and 20 spectators, `last` becomes 120. The sum is computed in 32 bits, so it cannot
    // wrap around at 255.
    if (session.Settings.AreApplied && first != kNone && last != kNone)
        last = u8(std::min<u32>(last, first + spectators));
    g_PlayerIds.SetRange(first, last);
    // Without ids the relay could not number its guests, so it does not start with an empty range.
    if (g_PlayerIds.GetRangeSize() != 0) session.StartRelay();
}

} // namespace

void OnAdminFormReceived(CGameNetwork& session, CGameNetFormAdmin& form, SNetServerConnection* client)
{
    // Reading has to begin at the front, wherever the position was left when the message was made.
    form.Payload.SetPosition(0);
    CClassicArchive archive(form.Payload, CClassicArchive::Reads);
    // On a host, a null client means the host itself. On a relay `IsHosting` is false, so there a
    // null client means the server above it.
    const bool isFromServer = !client && !session.IsHosting;
    bool isRelayed = false;
    switch (form.Kind) {
    case CGameNetFormAdmin::ServerInfo:
        if (isFromServer) TakeServerInfo(session, archive);
        break;
    case CGameNetFormAdmin::PlayerInfos:
        if (client) {
            const bool isInTime = InfoOf(*client).Records.Take(session.Server->GetNow());
            // The size is checked before the record is read, so that an oversized one is never
            // parsed.
            if (form.Payload.GetSize() > kMaxPlayerInfosSize || !isInTime) Refuse();
            ReadPlayerInfoOfClient(session, archive, *client);
        } else if (isFromServer) {
            ReadPlayerInfos(session, archive);
            isRelayed = true;
        }
        break;
    case CGameNetFormAdmin::PlayerLeft: {
        u8 id = 0;
        DoFields(archive, id);
        if (!isFromServer) break;
        // Even if the player is not known here, a relay still tells its own clients.
        if (CGameNetPlayerInfo* const player = FindPlayerInfoById(session, id)) RemovePlayer(session, *player);
        isRelayed = true;
        break;
    }
    case CGameNetFormAdmin::Message:
        if (isFromServer) TakeMessage(session, archive);
        break;
    case CGameNetFormAdmin::Play:
        // From now on IsPlaying can be true for a guest. OnDisconnected takes the flag back.
        if (isFromServer) session.IsPlayingOrWatchingGuest = true;
        break;
    case CGameNetFormAdmin::Chat:
        ReceiveChat(session, archive, client);
        break;
    case CGameNetFormAdmin::Bill:
        if (isFromServer) session.Bills->OnBill(archive);
        break;
    case CGameNetFormAdmin::BillAnswer: // the answer of the player who hosts the game is handled here, too
        if (session.IsServer && !isFromServer)
            session.Bills->TakeAnswer(archive, client ? InfoOf(*client).Login : session.LocalPlayer->GetLogin());
        break;
    case CGameNetFormAdmin::IdRangeRequest:
        if (client && session.Settings.AreApplied) {
            CGameNetFormAdmin answer(CGameNetFormAdmin::IdRange);
            u8 first = 0, last = 0;
            g_PlayerIds.GetUpperRange(&first, &last);
            answer.Payload.Write(first, last);
            session.Server->SendForm(*client, answer);
        }
        break;
    case CGameNetFormAdmin::IdRange:
        if (isFromServer) TakeIdRange(session, archive);
        break;
    }
    // Relaying comes after reading: damaged records have thrown by now and do not reach the
    // relay's clients.
    if (isRelayed && session.IsServer) session.Server->SendToAll(form);
}
