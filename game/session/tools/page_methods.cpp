#include "game/hud/ui_config_mgr.h"
#include "game/players/net_player_info.h"
#include "game/session/messages/game_form.h"
#include "game/session/network.h"
#include "game/session/play/players_ui.h"
#include "game/session/tools/chat_methods.h"
#include "game/session/tools/named_players.h"

namespace {

// Notices

struct SNoticeToSend {
    const CFastStringInt& Text;
    const CGameNetPlayerInfo* Avatar; // the player whose picture the notice shows; null: no picture
    s32 Variant;
};
void SendNoticeTo(CGameNetwork& session, const std::vector<u8>& targets, const SNoticeToSend& notice)
{
    if (notice.Text.empty()) return;
    const u32 variant = notice.Variant == 1 || notice.Variant == 2 ? notice.Variant : 0;
    const CFastString avatar = notice.Avatar ? notice.Avatar->GetLogin() : "";
    for (const u8 target : targets)
        session.PlayersUI->SendNotice(
            target, { .Text = notice.Text, .AvatarLogin = avatar, .AvatarVariant = EAvatarVariant(variant) });
}

CFastString SendNotice(CGameNetwork& session, const CFastStringInt& text, const CFastString& avatar,
                       std::optional<s32> variant)
{
    SendNoticeTo(session, { CGameNetForm::kToAll }, { text, FindNamedPlayer(session, avatar), variant.value_or(0) });
    return {};
}

template <class Who>
CFastString SendNoticeOf(CGameNetwork& session, const Who& who, const CFastStringInt& text, const Who& avatar,
                         std::optional<s32> variant)
{
    CFastString error;
    SendNoticeTo(session, FindAddressees(session, who, &error),
                 { text, FindNamedPlayer(session, avatar), variant.value_or(0) });
    return error;
}

// Pages

xmlrpc_value* AnswerSent(const SToolCall& call, bool isSent, const CFastString& error)
{
    if (isSent && error.empty()) return xmlrpc_bool_new(call, true);
    return RpcSetFault(call, error), nullptr;
}

xmlrpc_value* SendPages(CGameNetwork& session, const SToolCall& call, const CFastString& xml, s32 timeOut,
                        bool hidesOnClick)
{
    CFastString error;
    const bool isSent =
        SendDrovalinkPages(session, { { CGameNetForm::kToAll } }, { xml, u32(timeOut), hidesOnClick }, &error);
    return AnswerSent(call, isSent, error);
}

template <class Who>
xmlrpc_value* SendPagesTo(CGameNetwork& session, const SToolCall& call, const Who& who, const CFastString& xml,
                          s32 timeOut, bool hidesOnClick)
{
    CFastString error;
    const std::vector<u8> targets = FindAddressees(session, who, &error);
    const bool isSent =
        targets.empty() || SendDrovalinkPages(session, targets, { xml, u32(timeOut), hidesOnClick }, &error);
    return AnswerSent(call, isSent, error);
}

xmlrpc_value* HidePages(CGameNetwork& session, const SToolCall& call)
{
    return AnswerSent(call, HideDrovalinkPages(session, CGameNetForm::kToAll), "");
}

template <class Who> xmlrpc_value* HidePagesOf(CGameNetwork& session, const SToolCall& call, const Who& who)
{
    CFastString error;
    bool isSent = true;
    for (const u8 id : FindAddressees(session, who, &error)) isSent &= HideDrovalinkPages(session, id);
    return AnswerSent(call, isSent, error);
}

// Returns the answer to the page that the player has answered last. Null if there is none, or if that page was sent
// anew or hidden since.
const SPlayerPageAnswer* FindCurrentAnswer(CGameNetPlayerInfo& player)
{
    const CFastString& page = player.PageAnswers.LastAnsweredPageId;
    const SPlayerPageAnswer* const answer = page.empty() ? nullptr : player.PageAnswers.FindPageAnswer(page);
    return answer && answer->AnswerSerial != 0 && answer->AnswerSerial == answer->AckSerial ? answer : nullptr;
}

xmlrpc_value* GetAnswers(CGameNetwork& session, const SToolCall& call)
{
    std::vector<CGameNetPlayerInfo*> players;
    for (const auto& player : session.PlayerInfos)
        if (FindCurrentAnswer(*player)) players.push_back(player.Get());
    return BuildToolList(call, players, [&](CGameNetPlayerInfo* player) {
        const SPlayerPageAnswer& answer = *FindCurrentAnswer(*player);
        const CRpcValue entries(BuildToolList(call, answer.Entries, [&](const SPlayerPageAnswer::SEntry& entry) {
            return BuildRpcValue(call, "{s:s,s:s}", "Name", entry.Name, "Value", entry.Value);
        }));
        return entries ? BuildRpcValue(call, "{s:s,s:i,s:s,s:A}", "Login", player->GetLogin(), "PlayerId",
                                       player->GetPlayerId(), "Answer", answer.Answer, "Entries", entries.get())
                       : nullptr;
    });
}

} // namespace

std::span<const SToolMethod> GetPageMethods()
{
    static constexpr SToolMethod kMethods[] = {
        { 25, "SendNotice", "b:ssi", kRpcAdmin, kServersOnly, kRun<SendNotice>,
          "Display a notice on all clients. The parameters are the text message to display, and the login of the "
          "avatar to display next to it (or '' for no avatar), and an optional 'variant' in [0 = normal, 1 = Sad, 2 "
          "= Happy]. Only available to Admin." },
        { 26, "SendNoticeToId", "b:isii", kRpcAdmin, kServersOnly, kRun<SendNoticeOf<s32>>,
          "Display a notice on the client with the specified UId. The parameters are the Uid of the client to whom "
          "the notice is sent, the text message to display, and the UId of the avatar to display next to it (or "
          "'255' for no avatar), and an optional 'variant' in [0 = normal, 1 = Sad, 2 = Happy]. Only available to "
          "Admin." },
        { 27, "SendNoticeToLogin", "b:sssi", kRpcAdmin, kServersOnly, kRun<SendNoticeOf<CFastString>>,
          "Display a notice on the client with the specified login. The parameters are the login of the client to "
          "whom the notice is sent, the text message to display, and the login of the avatar to display next to it "
          "(or '' for no avatar), and an optional 'variant' in [0 = normal, 1 = Sad, 2 = Happy]. Login can be a "
          "single login or a list of comma-separated logins.  Only available to Admin." },
        { 28, "SendDisplayDrovalinkPage", "b:sib", kRpcAdmin, kServersOnly, kRun<SendPages>,
          "Display a drovalink page on all clients. The parameters are the xml description of the page to display, "
          "a timeout to autohide it (0 = permanent), and a boolean to indicate whether the page must be hidden as "
          "soon as the user clicks on a page option. Only available to Admin." },
        { 29, "SendDisplayDrovalinkPageToId", "b:isib", kRpcAdmin, kServersOnly, kRun<SendPagesTo<s32>>,
          "Display a drovalink page on the client with the specified UId. The first parameter is the UId of the "
          "player, the other are identical to 'SendDisplayDrovalinkPage'. Only available to Admin." },
        { 30, "SendDisplayDrovalinkPageToLogin", "b:ssib", kRpcAdmin, kServersOnly, kRun<SendPagesTo<CFastString>>,
          "Display a drovalink page on the client with the specified login. The first parameter is the login of the "
          "player, the other are identical to 'SendDisplayDrovalinkPage'. Login can be a single login or a list of "
          "comma-separated logins. Only available to Admin." },
        { 31, "SendHideDrovalinkPage", "b:", kRpcAdmin, kServersOnly, kRun<HidePages>,
          "Hide the displayed drovalink page on all clients. Only available to Admin." },
        { 32, "SendHideDrovalinkPageToId", "b:i", kRpcAdmin, kServersOnly, kRun<HidePagesOf<s32>>,
          "Hide the displayed drovalink page on the client with the specified UId. Only available to Admin." },
        { 33, "SendHideDrovalinkPageToLogin", "b:s", kRpcAdmin, kServersOnly, kRun<HidePagesOf<CFastString>>,
          "Hide the displayed drovalink page on the client with the specified login. Login can be a single login or "
          "a list of comma-separated logins. Only available to Admin." },
        { 34, "GetDrovalinkPageAnswers", "A:", kRpcUser, kServersOnly, kRun<GetAnswers>,
          "Returns the latest results from the current drovalink page, as an array of structs {string <i>Login</i>, "
          "int <i>PlayerId</i>, int <i>Result</i>} Result==0 -> no answer, Result>0.... -> answer from the player." },
    };
    return kMethods;
}
