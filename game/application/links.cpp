/*
 * Takes links from clicks and from outside, holds them until the game can follow them, and then
 * opens a page, runs a command or hands an address to the system's shell. A click is resolved at
 * once into `m_Pending`, and a link from outside is cleaned up into `m_CmdLineUrl`; an empty
 * address in either means that nothing waits. `Update` tries the clicked link first and then, once
 * processing has been started, the one from outside. Clicked links with the platform's own scheme
 * change over to the outside path, while pages from outside change over to `m_Pending`.
 */
#include "game/application/links.h"

#include "control/base.h"
#include "core/text/encode.h"
#include "core/text/format.h"
#include "game/application/app.h"
#include "game/menus/load_progress.h"
#include "game/menus/system_overlay.h"
#include "game/online/master_server.h"
#include "net/http/client.h"
#include "system/machine/shell.h"

static constexpr std::string_view kPlatformScheme = "drovasphere://";

// A text shorter than the prefix is compared whole and so does not match; `substr` from 0 does not
// throw.
static bool StartsWithNoCase(std::string_view text, std::string_view prefix)
{
    return EqualsNoCase(text.substr(0, prefix.size()), prefix);
}

// Clicked links.

void CGameLinkHandler::Start()
{
    // The hooks are shared by all handlers and hold `this`, so the handler started last gets the
    // clicks, and it must stop before it is destroyed. The destructor sees to that.
    s_ClickReceiver = this;
    CControlUrlLinks::s_UrlLinkOpenHook = [this](const SUrlLinkInfo& clicked) { OpenLinkRecord(clicked); };
    CControlUrlLinks::s_UrlLinkHoverHook = [this](const SUrlLinkInfo& pointed) { NotePointedLink(pointed); };
}

void CGameLinkHandler::Stop()
{
    m_IsReady = false;
    // A later handler may have taken over the hooks; stopping an earlier one must leave them
    // alone.
    if (s_ClickReceiver != this) return;
    s_ClickReceiver = nullptr;
    CControlUrlLinks::s_UrlLinkOpenHook = nullptr;
    CControlUrlLinks::s_UrlLinkHoverHook = nullptr;
}

void CGameLinkHandler::OpenLink(const CFastStringInt& url, u32 kind)
{
    if (kind == Page && !(m_App.SystemOverlay && m_App.SystemOverlay->HasBrowser())) return;
    // Only one link can wait here, and the newest replaces it.
    m_Pending = { url, kind };
}

// Finds out at once where a link leads, because its control may be gone by the next frame.
void CGameLinkHandler::OpenLinkRecord(const SUrlLinkInfo& clicked)
{
    // Cleared first, so that a click that leads nowhere leaves nothing waiting, not even an
    // earlier link.
    m_Pending = {};
    m_App.ResolveLink(clicked, &m_Pending);
    m_Pending.Owner = nullptr;
}

void CGameLinkHandler::NotePointedLink(const SUrlLinkInfo& pointed)
{
    SUrlLinkInfo link;
    // Without an owner no link is pointed at, and `link` stays empty.
    if (pointed.Owner) m_App.ResolveLink(pointed, &link);
    PointedAddress = GetShownUrl(link.Url);
}

void CGameLinkHandler::Update()
{
    // Taken out before it is followed, because following it can queue another link through
    // `OpenLink`. A link that has to wait is put back only if no newer one has taken its place.
    const SUrlLinkInfo link = std::exchange(m_Pending, {});
    if (!link.Url.empty() && !FollowUnlessBusy(link) && m_Pending.Url.empty()) m_Pending = link;
    if (m_IsReady) FollowLinksFromOutside();
}

bool CGameLinkHandler::FollowUnlessBusy(const SUrlLinkInfo& link)
{
    // Addresses do not wait for loading to end. One with the platform's scheme is stored for
    // `FollowLinksFromOutside`, which can follow it in the same `Update`.
    if (link.Kind == Address) {
        const CFastString url = ToUtf8(link.Url);
        StartsWithNoCase(url, kPlatformScheme) ? SetCmdLineUrl(url) : ShellOpenUrl(url);
        return true;
    }
    const auto& progress = m_App.LoadProgress;
    if (progress && progress->GetState() != CGameLoadProgress::EState::Idle) return false;
    // Kinds beyond Action count as followed and are dropped. For Page and Action, the
    // application's answer decides whether the link waits for the next `Update`.
    return link.Kind > Action || m_App.ProcessLink(link);
}

// Links from outside, such as from a web browser.

// Decodes a link as browsers hand it over. Links may also be written by hand, so a plus stands for itself, and so does
// a percent sign without two hexadecimal digits behind it.
static CFastString DecodeLink(std::string_view link)
{
    CFastString text;
    for (size_t i = 0; i < link.size(); ++i) {
        // At the end of the link fewer than two characters are left; `substr` still accepts the
        // position just behind the last one.
        const std::string_view digits = link.substr(i + 1, 2);
        const bool isEscape = digits.size() == 2 && digits.find_first_not_of("0123456789ABCDEFabcdef") == digits.npos;
        // Escapes what must stay as it is, so that the decoder restores it: "50%+1%20x" becomes
        // "50%25%2B1%20x" and then "50%+1 x".
        text += link[i] == '+' ? "%2B" : link[i] == '%' && !isEscape ? "%25" : CFastString(1, link[i]);
    }
    UrlDecodeInPlace(text);
    return text;
}

bool CGameLinkHandler::SetCmdLineUrl(std::string_view link)
{
    // Commands such as "#join=..." may come without the scheme. Other text without it is ignored,
    // and the result is true because there is nothing to try again.
    if (!link.starts_with('#')) {
        if (!StartsWithNoCase(link, kPlatformScheme)) return true;
        link.remove_prefix(kPlatformScheme.size());
    }
    if (link.starts_with('/')) link.remove_prefix(1);
    if (link.empty()) return true;
    // Checked after the links that are ignored, so false always means that a usable link was
    // turned away.
    if (!m_CmdLineUrl.empty()) return false;
    if (link.starts_with(':'))
        m_CmdLineUrl = link.substr(1);
    else if (link.starts_with('#'))
        m_CmdLineUrl = DecodeLink(link);
    else
        m_CmdLineUrl = "http://" + CFastString(link);
    return true;
}

SGameServerRequest ParseJoinTarget(CFastString text)
{
    SGameServerRequest request = { .Kind = SGameServerRequest::Join, .IsLan = false };
    // The title is cut off first, so a colon in it does not count as a separator.
    if (const size_t at = text.find('@'); at != text.npos) {
        request.Title.SetText(text.substr(at + 1));
        text.resize(at);
    }
    const std::vector<CFastString> parts = Split(text, ":", false);
    if (parts.size() > 0) request.Server = parts[0];
    if (parts.size() > 1) request.Password = parts[1];
    if (parts.size() < 3) return request;
    u32 port = 0;
    // A third part that is no number can only say whether the server is local; words other than
    // these four mean no.
    if (!ParseNatural(parts[2], &port)) {
        const auto isWord = [&](std::string_view word) { return EqualsNoCase(parts[2], word); };
        request.IsLan = isWord("true") || isWord("yes") || isWord("t") || isWord("y");
        return request;
    }
    // 0 means not local, and 1 means local without a port of its own. A higher number is also
    // joined to the address: "srv:pw:2350" gives the server "srv:2350".
    request.IsLan = port != 0;
    if (port > 1) request.Server += ':' + parts[2];
    return request;
}

namespace {

struct SLinkCommand {
    std::string_view Prefix;
    void (*Run)(CGameApp& app, const CFastString& argument, CMwId target);
    size_t ShortestArgument = 1;
    bool NamesTitle = true; // an '@' and a title may follow the argument
};

// The method is a template argument, not a capture, so the lambda converts to the plain function
// pointer in `Run`.
template <void (CGameApp::*Method)(const CFastString&)>
constexpr auto kCall = [](CGameApp& app, const CFastString& argument, CMwId) { (app.*Method)(argument); };
template <void (CGameApp::*Method)(const CFastString&, CMwId)>
constexpr auto kCallWithTarget =
    [](CGameApp& app, const CFastString& argument, CMwId target) { (app.*Method)(argument, target); };
template <EGameRole Role, bool IsSilent>
constexpr auto kJoin = [](CGameApp& app, const CFastString& argument, CMwId title) {
    // `FollowLinksFromOutside` has already cut off the title, so no '@' is found here and the
    // title is set from the parameter.
    SGameServerRequest request = ParseJoinTarget(argument);
    request.Role = Role;
    request.SkipsRoleQuestion = IsSilent;
    request.Title = title;
    if (!request.Server.empty()) app.OnLinkJoinServer(request);
};

// Each prefix ends in '=', so none is the beginning of another and their order does not matter.
constexpr SLinkCommand kLinkCommands[] = {
    { "#addbuddy=", kCall<&CGameApp::OnLinkAddBuddy> },
    { "#invitebuddy=", kCall<&CGameApp::OnLinkInviteBuddy>, 1, false }, // here, an '@' belongs to the e-mail address
    { "#mailto=", kCall<&CGameApp::OnLinkMailTo> },
    { "#addfavourite=", kCall<&CGameApp::OnLinkAddFavourite> },
    { "#addfavorite=", kCall<&CGameApp::OnLinkAddFavourite> },
    { "#score=", kCallWithTarget<&CGameApp::OnLinkScore> },
    { "#join=", kJoin<EGameRole::Player, false>, 2 },
    { "#spectate=", kJoin<EGameRole::Spectator, false>, 2 },
    { "#qjoin=", kJoin<EGameRole::Player, true>, 2 },
    { "#qspectate=", kJoin<EGameRole::Spectator, true>, 2 },
    { "#joinasreferee=", kJoin<EGameRole::Referee, false>, 2 },
    { "#opponent=", kCallWithTarget<&CGameApp::OnLinkOpponent>, 0 },
};

} // namespace

bool CGameLinkHandler::CanOpenDrovalinksAnywhere() const
{
    return !m_App.Game.IsConnectedToMasterServer || IsOfferedOnline("DrovalinksAnywhere");
}

void CGameLinkHandler::FollowLinksFromOutside()
{
    // Called in each `Update` for as long as the path is not empty; it is not cleared here.
    if (!PendingWideLink.empty()) m_App.OnPendingWideLink();
    // Emptied before the link is followed, so `SetCmdLineUrl` can accept the next one from then
    // on.
    const CFastString link = std::exchange(m_CmdLineUrl, {});
    if (link.empty()) return;
    // A page goes through `m_Pending` and is followed in a later `Update`, when nothing is
    // loading. Commands run right here.
    if (!link.starts_with('#')) return OpenLink(FromUtf8(link), Page);
    for (const SLinkCommand& command : kLinkCommands) {
        if (!StartsWithNoCase(link, command.Prefix)) continue;
        CFastString argument = link.substr(command.Prefix.size());
        CMwId target;
        // "#score=abc@Racing" gives the argument "abc" and the target "Racing".
        if (const size_t at = argument.find('@'); command.NamesTitle && at != argument.npos) {
            target.SetText(argument.substr(at + 1));
            argument.resize(at);
        }
        // The length counts without the title: "#join=a@Racing" leaves one character and is
        // ignored, while "#opponent=@Racing" runs with an empty argument.
        if (argument.size() >= command.ShortestArgument) command.Run(m_App, argument, target);
        return;
    }
}
