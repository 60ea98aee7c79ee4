/*
 * Takes a chat line from its writer to the screens that should show it. Lines enter through
 * `SendChatMessage` on this machine or `ReceiveChat` from the network, and `TakeLine` handles
 * both: it shows the line, tells the listener, logs it, answers commands and, on a server, passes
 * it to the clients concerned. A client in a running online game sends its line to the server
 * first and shows it when it comes back. The history is three parallel lists in `session.Chat`,
 * newest first, which must keep equal lengths.
 */
#include "game/session/play/chat.h"

#include "core/text/format.h"
#include "core/text/user_text.h"
#include "game/online/ctn_server_info.h"
#include "game/players/player_info.h"
#include "game/session/game_client.h"
#include "game/session/game_server.h"
#include "game/session/listener.h"
#include "game/session/messages/admin_form.h"
#include "game/session/messages/game_form.h"
#include "game/session/network.h"
#include "game/session/play/players_ui.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/sending.h"
#include "game/session/server_lists.h"
#include "game/session/server_log.h"
#include "system/engine.h"

#include <algorithm>

namespace {

using SLine = SGameChatLine;

struct SChatForm : CGameNetFormAdmin {
    explicit SChatForm(const SLine& line) : CGameNetFormAdmin(Chat) { Payload.Write(line); }
};

bool IsPublic(const SLine& line) { return line.Target == SLine::kEverybody && line.Audience == SLine::Direct; }
bool IsCommand(const SLine& line) { return line.Text.starts_with(u'/'); }

u32 TeamOf(const CGameNetPlayerInfo& player) // 0: the player is in no team
{
    return static_cast<const CGamePlayerInfo&>(player).PlaygroundTeamRequested;
}

// Returns whether a line that is not for everybody is for `player`.
bool IsFor(const SLine& line, const CGameNetPlayerInfo* sender, const CGameNetPlayerInfo& player)
{
    constexpr u8 kNobody = SNetPlayerIdPool::kNone;
    // The test against 0 matters: without it, all players who are in no team would count as one
    // team. Without a known sender there is no team to compare, so nobody gets the line.
    if (line.Audience == SLine::Team) return sender && TeamOf(player) != 0 && TeamOf(player) == TeamOf(*sender);
    // the line is for all spectators, whichever player they watch
    if (line.Target == SLine::kEverybody) return IsWatching(player);
    const u8 watched = player.SpectatorTargetId;
    // A spectator who watches nobody gets the `Spectators` lines for any target. If Ann writes to
    // the spectators of Bob, such a spectator reads it, but one who watches Ann does not.
    if (IsWatching(player) && line.Audience == SLine::Spectators) return watched == kNobody || watched == line.Target;
    // The target also reads what goes to the target's spectators. For `Direct` lines, this first
    // comparison is the only one that can hold.
    return player.GetPlayerId() == line.Target ||
           (IsWatching(player) && line.Audience == SLine::SpectatorsOfPlayer && watched == line.Target);
}

bool IsShown(const CGameNetwork& session, const SLine& line, const CGameNetPlayerInfo* sender, bool isIgnored)
{
    // Lines of the server and commands pass before the check for ignored players, so a tool still
    // gets commands of a player whom the host ignores. `IsForScreen` keeps those off the screen.
    if (line.Style != SLine::OfPlayer || IsCommand(line)) return true;
    if (isIgnored) return false;
    const CGameNetPlayerInfo& local = *session.LocalPlayer;
    const bool isOfPlayer = line.Sender != CGameNetForm::kServer && sender != &local;
    // A routing tool must be told of private lines between other players too, or it could not
    // decide about them.
    if (session.IsServer && session.Chat.RoutingTool && isOfPlayer) return true;
    // Writers see their own private lines where the line is taken directly, as on a host. A
    // client's private line goes to the server, which returns it only if `IsFor` holds for the
    // writer.
    return IsPublic(line) || line.Target == local.GetPlayerId() || line.Sender == local.GetPlayerId() ||
           IsFor(line, sender, local);
}

CFastStringInt FormatLine(const SLine& line, const CGameNetPlayerInfo* sender)
{
    switch (line.Style) {
    case SLine::OfPlayer: {
        const char16_t* const format = IsPublic(line) ? u"[$<%1$>] %2" : u"<$<%1$>> %2";
        return FormatArgs(format, { sender ? sender->Name : CFastStringInt(u"???"), line.Text });
    }
    // The prefixes of the server's styles go into `Lines` only. `Texts` keeps the text without
    // them.
    case SLine::OfServer:
        return u"$99F" + line.Text;
    case SLine::OfServerGreen:
        return u"$0F0" + line.Text;
    case SLine::OfServerRed:
        return u"$F00" + line.Text;
    default:
        return line.Text;
    }
}

// Returns whether the chat on this screen shows a line for which IsShown is true. On a server, IsShown is also true for
// lines that only tools get, such as what the server tells a single other player.
bool IsForScreen(const CGameNetwork& session, const SLine& line, bool isIgnored)
{
    if (line.Style == SLine::OfPlayer) return !isIgnored;
    // A client shows whatever arrives, because the server has already picked the receivers. The
    // server has to check the target here.
    return !session.IsServer || IsPublic(line) || line.Target == session.LocalPlayer->GetPlayerId();
}

// The most characters that the chat shows of a command, and keeps of a line from a guest.
constexpr size_t kMaxShown = 512;

// `line` is a copy, so cutting a command here leaves the whole text for the listener and the log,
// which come later in `TakeLine`.
void AddToHistory(CGameNetwork& session, SLine line, const CGameNetPlayerInfo* sender)
{
    constexpr size_t kMaxLines = 40;
    auto& chat = session.Chat;
    if (IsCommand(line)) line.Text = line.Text.substr(0, kMaxShown);
    chat.Texts.insert(chat.Texts.begin(), line.Text);
    chat.Lines.insert(chat.Lines.begin(), FormatLine(line, sender));
    // One byte each, from the top: style, audience, target, sender. A line in style 16
    // (`OfServer`) from player 3 to everybody gives 0x1000FF03.
    chat.PackedHeaders.insert(chat.PackedHeaders.begin(),
                              line.Style << 24 | line.Audience << 16 | line.Target << 8 | line.Sender);
    // The new line is at the front, so the 41st entry that is cut off is the oldest. The minimum
    // keeps `resize` from adding empty lines to a short history.
    const size_t count = std::min(chat.Texts.size(), kMaxLines);
    chat.Texts.resize(count);
    chat.Lines.resize(count);
    chat.PackedHeaders.resize(count);
}

void AnswerCommand(CGameNetwork& session, const SLine& line)
{
    const auto isCommand = [&](std::u16string_view name) {
        // "/version" and "/version x" match, "/versions" does not. Since the text starts with the
        // name, it is longer whenever the sizes differ, so reading the character after the name
        // stays in range.
        return line.Text.starts_with(name) && (line.Text.size() == name.size() || line.Text[name.size()] == u' ');
    };
    CFastStringInt answer;
    if (isCommand(u"/version")) {
        const auto& server = static_cast<const CGameCtnNetServerInfo&>(*session.ServerInfo);
        answer = FormatArgs(u"Server is: %1 v%2 (%3), Mode is: %4 v%5",
                            { WidenLatin1(CSystemEngine::kProductName), WidenLatin1(CSystemEngine::kBuildDate),
                              WidenLatin1(CSystemEngine::s_Version), server.ModeName, server.ModeVersion });
    } else if (isCommand(u"/serverlogin"))
        answer = u"Server login: " + FromUtf8(session.LocalPlayer->GetLogin());
    // The answer takes the same way as other lines, through `TakeLine`, and reaches only the
    // writer of the command. It does not begin with a slash, so it is not answered in turn.
    // Unknown commands leave `answer` empty and get no reply.
    if (!answer.empty()) SendChatMessage(session, { .Text = answer, .Target = line.Sender, .Style = SLine::OfServer });
}

// Returns whether the server sends a line on to the players. If a tool routes the chat (`Chat.RoutingTool`), this tool
// decides about the lines that players write. With `Chat.PassesHostLines`, the lines of the server's own player are
// sent on all the same.
bool IsPassedOn(const CGameNetwork& session, const SLine& line, const CGameNetPlayerInfo* sender, bool isForwarded)
{
    if (!session.IsServer || line.IsLocal || IsCommand(line)) return false;
    const bool isOfHost = line.Sender == CGameNetForm::kServer || sender == session.LocalPlayer.Get();
    // Lines in a server style pass even while a tool routes the chat. A client cannot use this to
    // get past the tool, because `ReceiveChat` sets the style of its lines to `OfPlayer`.
    return !session.Chat.RoutingTool || isForwarded || line.Style != SLine::OfPlayer ||
           (session.Chat.PassesHostLines && isOfHost);
}

void PassOn(CGameNetwork& session, const SLine& line, const CGameNetPlayerInfo* sender)
{
    SChatForm form(line);
    if (IsPublic(line)) return session.Server->SendToAll(form);
    std::vector<SNetServerConnectionRef> clients;
    // Players for whom `FindPlayer` returns no connection are left out.
    for (const auto& player : session.PlayerInfos)
        if (const auto client =
                IsFor(line, sender, *player) ? session.Server->FindPlayer(player->GetPlayerId()) : nullptr)
            clients.push_back(client);
    if (!clients.empty()) session.Server->SendForm(clients, form);
}

void TakeLine(CGameNetwork& session, SLine line, bool isForwarded)
{
    if (line.Style == SLine::OfPlayer) MakeOneLine(line.Text);
    // The reference keeps the sender's data alive while the listener runs. It is null for an id
    // that belongs to no player.
    const CMwNodRef<CGameNetPlayerInfo> sender(FindPlayerInfoById(session, line.Sender));
    const bool isIgnored = sender && session.Lists->Ignored.Has(sender->GetLogin());
    if (!isForwarded && IsShown(session, line, sender.Get(), isIgnored)) {
        if (IsForScreen(session, line, isIgnored)) AddToHistory(session, line, sender.Get());
        // With a routing tool, the listener hears only lines in the style of players. Otherwise it
        // would also be told of the server lines that the tool itself sends.
        if (session.EventListener && (!session.Chat.RoutingTool || line.Style == SLine::OfPlayer))
            session.EventListener->OnPlayerChat(sender.Get(), line.Text, IsCommand(line));
        LogServerLine(session, "<chat> ", ToUtf8(line.Text), sender.Get());
        // In an online game the server answers, so a client must not answer as well.
        if (session.IsServer || !session.PlayersUI->IsOnline()) AnswerCommand(session, line);
    }
    // On a server, ignoring a player also keeps that player's lines from everybody else.
    if (!isIgnored && IsPassedOn(session, line, sender.Get(), isForwarded)) PassOn(session, line, sender.Get());
}

} // namespace

bool SendChatMessage(CGameNetwork& session, SGameChatLine line, bool isForwarded)
{
    if (!session.Client) return false;
    // 255 stands for the local player only on this machine, so the real id must be in place before
    // the line is written into the form.
    if (line.Sender == SLine::kLocalPlayer) line.Sender = session.LocalPlayer->GetPlayerId();
    SChatForm form(line);
    if (form.Payload.GetSize() > 0xFFFF) return false; // the message holds the payload's length in two bytes
    if (session.IsServer || !IsPlaying(session) || line.IsLocal || !session.PlayersUI->IsOnline())
        TakeLine(session, line, isForwarded);
    else
        SendAdminForm(session, form);
    return true;
}

void ReceiveChat(CGameNetwork& session, CClassicArchive& archive, const SNetServerConnection* client)
{
    SLine line;
    line.Archive(archive);
    // `IsPassedOn` rejects local lines, so a flag set in the message would keep the line from the
    // other players.
    line.IsLocal = false;
    // `client` is null for messages from the server. A client's line that exceeds its allowance is
    // dropped before it is shown, logged or passed on.
    if (client && !InfoOf(*client).Chat.Take(session.Server->GetNow())) return;
    if (client) { // the sender is the client that the message came from, whatever the message says
        line.Sender = InfoOf(*client).PlayerId;
        line.Style = SLine::OfPlayer;
        if (!IsCommand(line)) // commands go to tools, which need the whole text
            line.Text = line.Text.substr(0, kMaxShown);
    }
    TakeLine(session, line, false);
}

void ClearChatHistory(CGameNetwork& session)
{
    session.Chat.Texts.clear();
    session.Chat.Lines.clear();
    session.Chat.PackedHeaders.clear();
    session.Chat.Draft.clear();
}

std::vector<CFastString> GetChatHistoryLines(const CGameNetwork& session)
{
    std::vector<CFastString> lines;
    // Inserting at the front turns the order round: C, B, A in `Lines` becomes A, B, C.
    for (const CFastStringInt& line : session.Chat.Lines) lines.insert(lines.begin(), ToUtf8(line));
    return lines;
}
