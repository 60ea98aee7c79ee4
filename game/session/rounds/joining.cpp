#include "game/session/rounds/joining.h"

#include "core/commands/clock.h"
#include "core/text/format.h"
#include "game/application/translated.h"
#include "game/online/master_server.h"
#include "game/session/browser.h"
#include "game/session/ctn_network.h"
#include "game/session/role.h"
#include "game/session/rounds/dialogs.h"
#include "game/session/rounds/screen_interfaces.h"
#include "game/session/wait.h"
#include "net/socket/address.h"

#include <numeric>

// Asks for the password of a server. Returns nothing if the player has cancelled.
static CMwRoutineOf<std::optional<CFastString>> AskJoinPassword(CMwNodRef<CGameNetServerInfo> server)
{
    const CMwNodRef<CGameDialogs> dialogs = GetDialogs();
    CFastStringInt name = static_cast<const CGameCtnNetServerInfo&>(*server).ServerName;
    if (name.empty()) name = WidenLatin1(server->NetHostName); // hidden servers are listed by their login alone
    if (co_await WaitForAnswer(dialogs, AskServerPassword(*dialogs, name)) != EDialogAnswer::Yes)
        co_return std::nullopt;
    co_return ToUtf8(dialogs->String);
}

// Some servers are listed by their login alone. The master server tells their address to those who know the password.
static constexpr u32 kHiddenAddress = 0xFFFFFFFF;

static CMwRoutineOf<SGameMasterResult> AskForAddress(CMwNodRef<CGameNetServerInfo> server, CFastString password)
{
    const CMwNodRef<CGameMasterServerRequestFor<SSockAddr>> request = new CGameMasterServerRequestFor<SSockAddr>(
        "CheckServerPassword", { { "l", server->NetHostName }, { "pw", password } },
        [](const CGameMasterAnswer& answer, SSockAddr& address) { ParseDottedAddress(answer.Text("a"), &address); });
    const SGameMasterResult end = co_await AskMasterServer(request);
    if (end && request->Answer.Ip != 0) server->SetAddress(request->Answer);
    co_return end;
}

static CMwRoutineOf<bool> FindHiddenServer(CMwNodRef<CGameNetServerInfo> server, CFastString* password)
{
    const CMwNodRef<CGameDialogs> dialogs = GetDialogs();
    for (;;) {
        if (password->empty()) {
            const std::optional<CFastString> typed = co_await AskJoinPassword(server);
            if (!typed) co_return false;
            *password = *typed;
        }
        SGameMasterResult end;
        {
            const CShownDialog shown(*dialogs, dialogs->DoMessage(Translated(u"Verifying password..."), {}));
            end = co_await AskForAddress(server, *password);
        }
        if (server->Address.Ip != kHiddenAddress && server->Address.Ip != 0) co_return true;
        password->clear();
        if (CurrentGame().IsDedicatedServer)
            co_return false; // a dedicated server has nobody who could type another password
        const CFastStringInt reason = end.Text.empty() ? Translated(u"Incorrect password.") : end.Text;
        const CFastStringInt question = FormatArgs(Translated(u"An error occurred:\n%1"), { reason });
        if (!co_await AskYesNo(dialogs, { .Message = question, .Yes = u"Retry", .No = u"Give up" })) co_return false;
    }
}

// Gets the server's record, then measures the way there and back several times. A server that is loading a map only
// answers afterwards.
static CMwRoutine MeasureServer(CMwNodRef<CGameCtnNetwork> session, CMwNodRef<CGameNetServerInfo> server,
                                std::function<bool()> isAbandoned, std::function<void()> onBusy, u32 longestLoad)
{
    // In ms. kPatience: how long the server's record may take, unless the server is loading a map. kMeasured: the
    // longest time for all measurements together. kInterval: the time between two of them. kDatagramTime: after this
    // time, TCP is used in place of datagrams.
    constexpr u32 kPatience = 5000, kMeasured = 3000, kInterval = 50, kDatagramTime = 500;
    constexpr size_t kMaxSamples = 6;
    CGameServerBrowser& browser = *session->Browser;
    const auto now = [] { return CMwCmdBufferCore::s_Instance->Timer.NowMs; };
    server->QuickInfoReceived = false;
    server->RoundTrip = CGameNetServerInfo::kNoRoundTrip;
    browser.QueryServer(*server, true);
    const auto isOver = [&] { return server->QuickInfoReceived || isAbandoned(); };
    if (!co_await WaitUntil(isOver, kPatience) && browser.IsConnectedToServerToJoin()) {
        onBusy();
        co_await WaitUntil([&] { return isOver() || !browser.IsConnectedToServerToJoin(); }, longestLoad);
    }
    // A ping alone does not prove that there is a server: a machine that is back in its menus still answers pings.
    if (!server->QuickInfoReceived || server->RoundTrip == CGameNetServerInfo::kNoRoundTrip) co_return;
    const u32 start = now();
    for (u32 next = start; browser.RoundTrips.size() < kMaxSamples && now() - start < kMeasured && !isAbandoned();) {
        if (IsTimeReached(now(), next)) {
            next += kInterval;
            if (!browser.PingServer(now() - start > kDatagramTime)) break;
        }
        co_await NextFrame();
    }
    const std::vector<u32>& trips = browser.RoundTrips;
    if (!trips.empty()) server->RoundTrip = std::accumulate(trips.begin(), trips.end(), 0u) / u32(trips.size());
}

CMwRoutineOf<std::optional<SGameJoining>> PrepareJoining(CMwNodRef<CGameCtnNetwork> session, SGameJoining joining)
{
    struct SContact {
        ~SContact() { Session->Browser->ForgetServerToJoin(); }
        const CMwNodRef<CGameCtnNetwork> Session;
    };
    const CMwNodRef<CGameNetServerInfo> server = joining.Server;
    const CMwNodRef<CGameDialogs> dialogs = GetDialogs();
    // In ms, the longest wait for a server that is loading a map; only counts if there may be no player here to cancel.
    constexpr u32 kLongestLoad = 60000;
    const bool isAlone = joining.IsOfTool || CurrentGame().IsDedicatedServer;
    const bool skipsRoleQuestion = joining.SkipsRoleQuestion || CurrentGame().IsDedicatedServer;
    if (!server || server->Address.Ip == 0) co_return std::nullopt;
    if (server->Address.Ip == kHiddenAddress && !co_await FindHiddenServer(server, &joining.Password))
        co_return std::nullopt;
    {
        const SContact contact{ session };
        std::optional<CShownDialog> shown;
        const auto show = [&] {
            if (shown) return;
            shown.emplace(*dialogs, dialogs->DoWaitMessage(
                                        { .Message = Translated(u"Contacting server..."), .Abort = u"Cancel" }));
        };
        if (!skipsRoleQuestion) show();
        const auto isCancelled = [&] {
            return session->IsApplicationQuitting || (shown && shown->IsWaitCancelled()) ||
                   (joining.IsWantedElsewhere && joining.IsWantedElsewhere());
        };
        co_await MeasureServer(session, server, isCancelled, show, isAlone ? kLongestLoad : kNoTimeLimit);
        if (isCancelled()) co_return std::nullopt;
    }
    if (!server->QuickInfoReceived || server->RoundTrip == CGameNetServerInfo::kNoRoundTrip) {
        CFastStringInt text = Translated(u"Could not contact server.");
        if (!server->CannotJoinReason.empty()) text += u'\n' + Translated(FromUtf8(server->CannotJoinReason));
        co_await ShowMessage(dialogs, text);
        co_return std::nullopt;
    }
    if (!skipsRoleQuestion && session->NetMenus) {
        const std::optional<EGameRole> role =
            co_await session->NetMenus->AskHowToJoin(server, joining.Role, IsPlayingOnInternet(*session));
        if (!role) co_return std::nullopt;
        joining.Role = *role;
    }
    const bool isLocked = joining.Role == EGameRole::Player      ? server->IsPrivate()
                          : joining.Role == EGameRole::Spectator ? server->IsPrivateForSpectator()
                                                                 : true;
    if (!isLocked) joining.Password.clear();
    // On a dedicated server, nobody is there to type a password.
    if (isLocked && joining.Password.empty() && !CurrentGame().IsDedicatedServer) {
        const std::optional<CFastString> typed = co_await AskJoinPassword(server);
        if (!typed) co_return std::nullopt; // the player has cancelled
        joining.Password = *typed;
    }
    co_return joining;
}
