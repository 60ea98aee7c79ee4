/*
 * Lets tools send chat lines, read the chat history and decide themselves who gets which line. The
 * sending methods work out the ids of the addressees and call SendChatMessage for each, or once
 * for everybody; an empty error text means success. The style is a template argument, so lines of
 * the server and lines of a player share one implementation. Manual routing hangs on
 * session.Chat.RoutingTool: EnableManualRouting sets it, ForwardToLogin demands that it is the
 * caller, and it is cleared when that tool's connection closes.
 */
#include "game/session/tools/chat_methods.h"

#include "game/application/ctn_app.h"
#include "game/application/remote_control.h"
#include "game/players/net_player_info.h"
#include "game/session/network.h"
#include "game/session/play/chat.h"
#include "game/session/tools/named_players.h"
#include "net/remote/ipc.h"

#include <algorithm>

namespace {

constexpr const char* kNotSent = "Internal error";

// Names no target, so the line keeps the default one. Returns the error text, which is empty if
// the line was sent.
template <u8 Style> CFastString SendToAll(CGameNetwork& session, const CFastStringInt& text)
{
    return SendChatMessage(session, { .Text = text, .Style = Style }) ? "" : kNotSent;
}

// `Who` is a player's id or a text with logins, and FindAddressees turns either into ids. A
// problem with one addressee does not stop the others from getting the text. If a send fails, its
// error replaces the one from FindAddressees.
template <u8 Style, class Who> CFastString SendTo(CGameNetwork& session, const CFastStringInt& text, const Who& who)
{
    CFastString error;
    for (const u8 id : FindAddressees(session, who, &error))
        if (!SendChatMessage(session, { .Text = text, .Target = id, .Style = Style })) error = kNotSent;
    return error;
}

// A text in one language. `Choose` returns the first text whose `Language` is the beginning of the player's language,
// as "en" is of "en-GB". If there is no such text, it returns the last one.
struct STranslation {
    // May be only the beginning of a language, such as "en". An empty one fits only players whose
    // language is empty too.
    CFastString Language;
    CFastStringInt Text;
};
// `texts` must not be empty, and the result refers into it, so it must outlive the use of the
// result.
const CFastStringInt& Choose(const std::vector<STranslation>& texts, const CFastString& language)
{
    const auto isHis = [&](const STranslation& text) {
        const CFastString& own = text.Language;
        // An empty `own` needs a case of its own, because the comparison of beginnings would make
        // it fit every language.
        return own.empty() ? language.empty() : EqualsNoCase(language.substr(0, own.size()), own);
    };
    // Searches all but the last text. If none fits, find_if returns the end of that range, which
    // is the last text. With "en", "fr" and "de", a player with "fr-CA" gets "fr" and one with
    // "es" gets "de".
    return std::find_if(texts.begin(), texts.end() - 1, isHis)->Text;
}

// An element that cannot be read is left out of the result. The caller therefore has to look at
// call.Fault before it uses the texts.
std::vector<STranslation> ReadTranslations(const SToolCall& call, xmlrpc_value* array)
{
    std::vector<STranslation> texts;
    ForEachToolElement(call, array, [&](xmlrpc_value* element) {
        STranslation text;
        if (ReadToolMembers(call, element, SToolMember{ "Lang", &text.Language }, SToolMember{ "Text", &text.Text }))
            texts.push_back(std::move(text));
    });
    return texts;
}

template <u8 Style>
xmlrpc_value* SendLocalised(CGameNetwork& session, const SToolCall& call, xmlrpc_value* array,
                            const std::optional<CFastString>& logins)
{
    const std::vector<STranslation> texts = ReadTranslations(call, array);
    // The fault is already set and serves as the answer to the tool. Stopping here also keeps a
    // half-read list from being sent.
    if (call.Fault->fault_occurred) return nullptr;
    CFastString error;
    std::vector<u8> ids;
    // Missing logins and an empty text mean the same: everyone in the session gets the message.
    if (logins && !logins->empty())
        ids = FindAddressees(session, *logins, &error);
    else
        for (const auto& player : session.PlayerInfos) ids.push_back(player->GetPlayerId());
    // Without texts nobody is addressed, because Choose needs at least one. Each player is looked
    // up again by id, since the language is needed to pick the text.
    for (const u8 id : texts.empty() ? std::vector<u8>() : ids)
        if (const CGameNetPlayerInfo* const player = FindNamedPlayer(session, id))
            if (!SendChatMessage(session, { .Text = Choose(texts, player->Language), .Target = id, .Style = Style }))
                error = kNotSent;
    return AnswerTool(call, error);
}

xmlrpc_value* GetLines(CGameNetwork& session, const SToolCall& call)
{
    return BuildToolList(call, GetChatHistoryLines(session),
                         [&](const CFastString& line) { return BuildRpcValue(call, "s", line); });
}

// Manual routing: a tool decides who gets which chat line

// Ends the manual routing when the connection of its tool is closed, because the tool may leave without ending it.
void WatchRoutingTool(CGameNetwork& session)
{
    // A session may have no application or no listener for tools; then there is no connection to
    // watch.
    CNetIPC* const tools = session.App ? session.App->RemoteControl->GetListener() : nullptr;
    if (!tools) return;
    // The handler stays with the listener, which may outlive the session, so it holds a link that
    // it tests first instead of a plain reference. Comparing the tool's address makes sure that
    // the routing goes on when some other tool leaves. A further call replaces the handler, so
    // repeated calls do not add up.
    tools->OnConnection = [link = CMwNodLink<CGameNetwork>(&session)](SRpcUser& tool, bool isClosed) {
        if (isClosed && link && link->Chat.RoutingTool == &tool) link->Chat.RoutingTool = nullptr;
    };
}

xmlrpc_value* EnableManualRouting(CGameNetwork& session, const SToolCall& call, bool isEnabled,
                                  std::optional<bool> passesHostLines)
{
    auto& chat = session.Chat;
    // One tool at a time can hold the routing. The holder may call again, for example to change
    // `passesHostLines`, while another tool can neither take the routing over nor switch it off.
    if (chat.RoutingTool && chat.RoutingTool != &call.Caller)
        return AnswerTool(call, "Chat already manually routed by an other controller.");
    // The lines to be routed reach the tool as callbacks. Without them it would have nothing to
    // forward, and the players would get no chat.
    if (isEnabled && !call.Caller.CallbacksEnabled)
        return AnswerTool(call, "You must enable the callbacks to be able to do chat routing.");
    chat.RoutingTool = isEnabled ? &call.Caller : nullptr;
    // Set anew on each call: a tool that leaves out the second parameter switches the passing of
    // host lines off, even if it was on before.
    chat.PassesHostLines = passesHostLines.value_or(false);
    WatchRoutingTool(session);
    return AnswerTool(call, "");
}

xmlrpc_value* ForwardToLogin(CGameNetwork& session, const SToolCall& call, const CFastStringInt& text,
                             const CFastString& senderLogin, const CFastString& logins)
{
    // This one comparison covers two cases: while there is no manual routing the pointer is null,
    // and while another tool routes it is a different address.
    if (session.Chat.RoutingTool != &call.Caller) return AnswerTool(call, "Chat routing not enabled.");
    const CGameNetPlayerInfo* const sender = FindNamedPlayer(session, senderLogin);
    // The line is sent in the name of this player, so without a known sender nothing is sent.
    if (!sender) return AnswerTool(call, "SenderLogin unknown.");
    CFastString error;
    const u8 from = sender->GetPlayerId();
    // With no logins there is a single addressee, kEverybody, so the message is sent once and not
    // once per player. Otherwise, a problem found by FindAddressees is reported, but the ids it
    // did return still get the line.
    for (const u8 id :
         logins.empty() ? std::vector{ SGameChatLine::kEverybody } : FindAddressees(session, logins, &error))
        if (!SendChatMessage(session, { .Text = text, .Sender = from, .Target = id }, true)) error = kNotSent;
    return AnswerTool(call, error);
}

} // namespace

std::span<const SToolMethod> GetChatMethods()
{
    // In a signature such as "b:As", the result stands before the colon and the parameters after
    // it: here a bool, from an array and a text. Parameters that are std::optional in the
    // function, such as the logins of SendLocalised, may be left out by the tool. Methods in
    // pairs, such as ChatSendServerMessage and ChatSend, differ in the style given to the same
    // template, so a change to SendToAll, SendTo or SendLocalised affects both kinds of line.
    static constexpr SToolMethod kMethods[] = {
        { 14, "ChatSendServerMessage", "b:s", kRpcAdmin, kServersOnly, kRun<SendToAll<SGameChatLine::OfServer>>,
          "Send a text message to all clients without the server login. Only available to Admin." },
        { 15, "ChatSendServerMessageToLanguage", "b:As", kRpcAdmin, kServersOnly,
          kRun<SendLocalised<SGameChatLine::OfServer>>,
          "Send a localised text message to all clients without the server login, or optionally to a Login (which "
          "can be a single login or a list of comma-separated logins). The parameter is an array of structures "
          "{<i>Lang</i>='^, <i>Text</i>='...'}. If no matching language is found, the last text in the array is "
          "used. Only available to Admin." },
        { 16, "ChatSendServerMessageToId", "b:si", kRpcAdmin, kServersOnly, kRun<SendTo<SGameChatLine::OfServer, s32>>,
          "Send a text message without the server login to the client with the specified PlayerId. Only available "
          "to Admin." },
        { 17, "ChatSendServerMessageToLogin", "b:ss", kRpcAdmin, kServersOnly,
          kRun<SendTo<SGameChatLine::OfServer, CFastString>>,
          "Send a text message without the server login to the client with the specified login. Login can be a "
          "single login or a list of comma-separated logins. Only available to Admin." },
        { 18, "ChatSend", "b:s", kRpcAdmin, kAnySession, kRun<SendToAll<SGameChatLine::OfPlayer>>,
          "Send a text message to all clients. Only available to Admin." },
        { 19, "ChatSendToLanguage", "b:As", kRpcAdmin, kServersOnly, kRun<SendLocalised<SGameChatLine::OfPlayer>>,
          "Send a localised text message to all clients, or optionally to a Login (which can be a single login or a "
          "list of comma-separated logins). The parameter is an array of structures {<i>Lang</i>='^, "
          "<i>Text</i>='...'}. If no matching language is found, the last text in the array is used. Only available "
          "to Admin." },
        { 20, "ChatSendToLogin", "b:ss", kRpcAdmin, kAnySession, kRun<SendTo<SGameChatLine::OfPlayer, CFastString>>,
          "Send a text message to the client with the specified login. Login can be a single login or a list of "
          "comma-separated logins. Only available to Admin." },
        { 21, "ChatSendToId", "b:si", kRpcAdmin, kAnySession, kRun<SendTo<SGameChatLine::OfPlayer, s32>>,
          "Send a text message to the client with the specified PlayerId. Only available to Admin." },
        { 22, "GetChatLines", "A:", kRpcUser, kAnySession, kRun<GetLines>,
          "Returns the last chat lines. Maximum of 40 lines. Only available to Admin." },
        { 23, "ChatEnableManualRouting", "b:bb", kRpcAdmin, kServersOnly, kRun<EnableManualRouting>,
          "The chat messages are no longer dispatched to the players, they only go to the rpc callback and the "
          "controller has to manually forward them. The second (optional) parameter allows all messages from the "
          "server to be automatically forwarded. Only available to Admin." },
        { 24, "ChatForwardToLogin", "b:sss", kRpcAdmin, kServersOnly, kRun<ForwardToLogin>,
          "(Text, SenderLogin, DestLogin) Send a text message to the specified DestLogin (or everybody if empty) on "
          "behalf of SenderLogin. DestLogin can be a single login or a list of comma-separated logins. Only "
          "available if manual routing is enabled. Only available to Admin." },
    };
    return kMethods;
}
