/*
 * Carries forms to the right receivers and sends out the records of players and of the server. A
 * form meant for this machine is handled directly instead of going over a connection, so callers
 * need not know whether they run on a host, on a client or without a network. Player records are
 * first written into each player's own Buffer, then grouped into messages of limited size and
 * joined into forms. Changes are collected in the records themselves, as marks and levels, and
 * these are reset when the changes are sent.
 */
#include "game/session/sending.h"

#include "core/text/encode.h"
#include "game/online/server_info.h"
#include "game/players/net_player_info.h"
#include "game/session/game_client.h"
#include "game/session/game_server.h"
#include "game/session/messages/admin_form.h"
#include "game/session/messages/tunnel_form.h"
#include "game/session/network.h"
#include "game/session/players.h"
#include "game/session/receiving.h"
#include "game/session/role.h"
#include "game/session/tuning.h"

#include <algorithm>

static u8 LocalIdOf(const CGameNetwork& session)
{
    return session.LocalPlayer ? session.LocalPlayer->GetPlayerId() : SNetPlayerIdPool::kNone;
}

// True where this machine does the server's work itself: on a host, and in a game without a
// network.
static bool IsHere(const CGameNetwork& session) { return session.IsHosting || !session.IsInNetworkGame; }

// Where this machine is the server, the result is that of the local handler. Elsewhere it tells
// whether the client connection took the form, and it is false without a connection.
bool SendGameFormToServer(CGameNetwork& session, CGameNetForm& form)
{
    form.Sender = LocalIdOf(session);
    form.Target = CGameNetForm::kServer;
    if (IsHere(session)) return session.OnGameFormReceived(form);
    return session.Client && session.Client->Send(form);
}

bool SendGameFormToAll(CGameNetwork& session, CGameNetForm& form)
{
    form.Sender = CGameNetForm::kServer;
    form.Target = CGameNetForm::kToAll;
    // The local handler goes first. If it returns true, the form ends here and is not sent to the
    // players.
    if (session.OnGameFormReceived(form)) return true;
    if (session.Server) session.Server->SendToAll(form);
    return false;
}

void SendToReferees(CGameNetwork& session, CGameNetForm& form)
{
    // Collects the referees before anything is sent, because sending disconnects players whose connection has failed or
    // is too slow, and this removes them from PlayerInfos.
    std::vector<SNetServerConnectionRef> referees;
    // A referee who has no connection to this server is left out.
    for (const auto& player : session.PlayerInfos)
        if (const auto client = player->IsReferee ? session.Server->FindPlayer(player->GetPlayerId()) : nullptr)
            referees.push_back(client);
    if (!referees.empty()) session.Server->SendForm(referees, form);
}

// The order of the cases matters: the server as target, then this machine itself, then a client,
// which hands everything to the server with Target naming the receiver. Only a server gets to the
// cases below that. A form that the server has sent to its players returns false, so false does
// not mean that sending failed.
bool SendGameForm(CGameNetwork& session, CGameNetForm& form, u8 target, bool isFromServer)
{
    if (target == CGameNetForm::kServer) return SendGameFormToServer(session, form);
    const u8 local = LocalIdOf(session);
    form.Sender = isFromServer ? CGameNetForm::kServer : local;
    form.Target = target;
    if (target == local || (!session.IsHosting && !session.IsInNetworkGame)) return session.OnGameFormReceived(form);
    if (!session.IsServer) return session.Client && session.Client->Send(form);
    if (target == CGameNetForm::kToAll) {
        if (session.OnGameFormReceived(form)) return true;
        session.Server->SendToAll(form);
        return false;
    }
    if (target == CGameNetForm::kToReferees) return SendToReferees(session, form), false;
    if (const SNetServerConnectionRef client = session.Server->FindPlayer(target))
        return session.Server->SendForm(*client, form), false;
    // A player who is not connected to this relay may be connected to the relay's server.
    const bool isElsewhere = IsRelayReady(session) && !g_PlayerIds.IsInRange(target);
    // Only tunnel forms go up to the relay's server, and only for ids outside the range that this
    // relay gives out. The rest end here with false.
    return isElsewhere && form.IsKindOf(ClassIdOf<CGameNetFormTunnel>) && session.Client && session.Client->Send(form);
}

bool SendAdminForm(CGameNetwork& session, CGameNetFormAdmin& form)
{
    if (!IsHere(session)) return session.Client && session.Client->Send(form);
    OnAdminFormReceived(session, form, nullptr);
    return true;
}

bool SendAdminFormTo(CGameNetwork& session, CGameNetFormAdmin& form, u8 playerId)
{
    if (!session.Client || !session.IsServer) return false;
    const bool isForAll = playerId == CGameNetForm::kToAll, isLocal = playerId == LocalIdOf(session);
    // A form for all is handled here as well as sent, because this machine is not among its own
    // connections. One for the local player is only handled here.
    if (isForAll || isLocal) OnAdminFormReceived(session, form, nullptr);
    if (isForAll) session.Server->SendToAll(form);
    if (isForAll || isLocal) return true;
    const SNetServerConnectionRef client = session.Server->FindPlayer(playerId);
    return client && session.Server->SendForm(*client, form);
}

bool SendAdminMessage(CGameNetwork& session, const CFastString& dismissalReason, const CFastStringInt& detail,
                      u8 playerId)
{
    const SNetServerConnectionRef client = session.Server ? session.Server->FindPlayer(playerId) : nullptr;
    if (!client) return false;
    CGameNetFormAdmin form(CGameNetFormAdmin::Message);
    // The receiver refuses texts of more than 1024 bytes. A text that is not plain ASCII begins with a mark of 3 bytes.
    constexpr size_t kLongestText = 1021;
    // The limit counts bytes, so the text is cut as UTF-8: at most 1021 bytes, which with the mark
    // of 3 makes 1024.
    const CFastString told = ToUtf8(detail);
    form.Payload.Write(dismissalReason, FromUtf8(told.substr(0, GetFittingUtf8Size(told, kLongestText))));
    session.Server->SendForm(*client, form);
    // The message has to go out before the dismissal, which ends the connection it travels on.
    session.Server->Dismiss(*client, dismissalReason);
    return true;
}

// Sending the records of players

namespace {

// The id and the level come before the record, because the level decides which fields follow and
// the reader needs it first.
void WriteEntry(CClassicBufferMemory& buffer, CGameNetPlayerInfo& player, u32 level)
{
    CClassicArchive archive(buffer, CClassicArchive::Writes);
    DoFields(archive, u8(player.GetPlayerId()), u8(level));
    player.NetArchive(archive, level);
}

// Players whose records are about to be sent. The Buffer of each player holds the record as it stands in the message.
// It is empty if the player has left since it was written.
using FEntries = std::vector<CMwNodRef<CGameNetPlayerInfo>>;

// Each player has a single Buffer, so a second call for the same player overwrites the first
// entry. Send one set of entries before preparing the next.
void AddEntry(FEntries& entries, const CMwNodRef<CGameNetPlayerInfo>& player, u32 level)
{
    player->Buffer.Bytes.clear();
    player->Buffer.SetPosition(0);
    WriteEntry(player->Buffer, *player, level);
    entries.push_back(player);
}

// Divides the entries into messages that are small enough for others to accept.
std::vector<FEntries> Divide(const FEntries& players)
{
    std::vector<FEntries> messages;
    size_t size = 0;
    for (const auto& player : players) {
        const size_t own = player->Buffer.Bytes.size();
        // A message is full when the next entry would exceed the size or when it holds enough
        // players. With 8 per form, 20 small entries become 8, 8 and 4. A setting of 0 counts as
        // 1, and an entry that is too large on its own still gets a message to itself.
        const bool isFull = messages.empty() || size + own > kMaxPlayerInfosSize ||
                            messages.back().size() >= std::max(g_GameNetTuning.PlayerInfosPerForm, 1u);
        if (isFull) {
            messages.emplace_back();
            size = 0;
        }
        messages.back().push_back(player);
        size += own;
    }
    return messages;
}

// Joins the written entries and leaves out `except`. The result is null if nothing remains, for
// example when the only entry belongs to the receiver, so callers must check it. The closing mark
// is added after that check, or an empty message would not be noticed.
CMwNodRef<CGameNetFormAdmin> MakeForm(const FEntries& players, const CGameNetPlayerInfo* except = nullptr)
{
    const CMwNodRef<CGameNetFormAdmin> form(new CGameNetFormAdmin(CGameNetFormAdmin::PlayerInfos));
    std::vector<u8>& bytes = form->Payload.Bytes;
    for (const auto& player : players)
        if (player.Get() != except) bytes.insert(bytes.end(), player->Buffer.Bytes.begin(), player->Buffer.Bytes.end());
    if (bytes.empty()) return {};
    bytes.push_back(CGameNetFormAdmin::kNoMore);
    return form;
}

} // namespace

void SendLocalPlayerInfo(CGameNetwork& session, u32 level)
{
    if (!session.Client || !session.Client->IsServerConnectionEstablished()) return;
    CGameNetFormAdmin form(CGameNetFormAdmin::PlayerInfos);
    WriteEntry(form.Payload, *session.LocalPlayer, level);
    form.Payload.Write(CGameNetFormAdmin::kNoMore);
    session.Client->Send(form);
}

void SendPlayerInfosTo(CGameNetwork& session, SNetServerConnection& client)
{
    // `Changed` stays set, because this message goes to one player only, and the others still need the changes.
    FEntries others;
    for (const auto& player : session.PlayerInfos)
        if (player->GetPlayerId() != InfoOf(client).PlayerId) AddEntry(others, player, kPlayerAll);
    for (const FEntries& entries : Divide(others))
        if (const auto form = MakeForm(entries)) session.Server->SendForm(client, *form);
}

void SendChangedPlayerInfos(CGameNetwork& session)
{
    FEntries changed;
    for (const auto& player : session.PlayerInfos) {
        if (!player->Changed) continue;
        // The entry is written with the level collected so far, and only then are the mark and the
        // level reset. The other way round, the higher level would be lost.
        AddEntry(changed, player, player->NetLevel);
        player->Changed = false;
        player->NetLevel = kPlayerState;
        if (player == session.LocalPlayer) session.UpdatePlayingPlayers(*player);
    }
    // Players do not get their own entries. All players who have no entry in a message get the same copy of it.
    for (const FEntries& entries : Divide(changed)) {
        // A copy, from which everyone with an entry in this message is removed. If A and B have
        // changed and C has not, A gets the entry of B, B gets that of A, and C gets both.
        std::vector<SNetServerConnectionRef> others(session.Server->Players);
        for (const auto& player : entries) {
            const SNetServerConnectionRef client = session.Server->FindPlayer(player->GetPlayerId());
            if (!client) continue;
            std::erase(others, client);
            if (const auto form = MakeForm(entries, player.Get())) session.Server->SendForm(*client, *form);
        }
        if (const auto form = others.empty() ? nullptr : MakeForm(entries)) session.Server->SendForm(others, *form);
    }
}

// Sends everything to `client`, if one is given, and the pending changes to the others. Nothing
// happens without a client side, a server side and the server's information.
void SendServerInfo(CGameNetwork& session, SNetServerConnection* client)
{
    if (!session.Client || !session.Server || !session.ServerInfo) return;
    CGameNetServerInfo& server = *session.ServerInfo;
    const auto makeForm = [&](EServerInfoUpdate level) {
        const CMwNodRef<CGameNetFormAdmin> form(new CGameNetFormAdmin(CGameNetFormAdmin::ServerInfo));
        CClassicArchive archive(form->Payload, CClassicArchive::Writes);
        DoFields(archive, ConvertServerInfoLevel(u8(level)));
        server.ArchiveState(archive, level);
        return form;
    };
    if (client) session.Server->SendForm(*client, *makeForm(EServerInfoUpdate::All));
    // Takes the pending level and clears it in one step, so that the same changes are not sent
    // again next time. The given client is left out below, having just received everything.
    const EServerInfoUpdate pending = std::exchange(server.LevelToSend, EServerInfoUpdate::None);
    if (pending != EServerInfoUpdate::None) session.Server->SendToAll(*makeForm(pending), client);
}
