#include "game/flow/account/friends.h"

#include "core/commands/clock.h"
#include "core/text/format.h"
#include "game/application/maps/translated.h"
#include "game/application/page_host.h"
#include "game/application/server_wait.h"
#include "game/flow/account/account.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/menu.h"
#include "game/menus/menu_frame.h"
#include "game/online/ctn_server_info.h"
#include "game/players/buddy.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/session/account/inform_buddies.h"
#include "game/session/ctn_network.h"

#include <algorithm>

using FAccount = CGamePlayerProfileChunk_AccountSettings;

// "Cancel" ends the request; what comes of that is told like any other error.
static CMwRoutineOf<SGameMasterEnd> AskUntilCancelled(CMwNodRef<CGameDialogs> dialogs, CFastStringInt message,
                                                      CMwNodRef<CGameMasterServerRequest> request)
{
    const CShownDialog waiting(*dialogs, dialogs->DoMessage(message, u"Cancel"));
    SGameMasterEnd end;
    CMwRoutine asking = [](CMwNodRef<CGameMasterServerRequest> asked, SGameMasterEnd& result) -> CMwRoutine {
        result = co_await AskMasterServer(asked);
    }(request, end);
    while (asking.Resume()) {
        if (waiting.GetAnswer() != EDialogAnswer::None) request->Cancel();
        co_await NextFrame();
    }
    co_return end;
}

static void FollowInProfile(FAccount& account, const CFastString& login, EBuddyAction action)
{
    if (action == EBuddyAction::Remove) {
        account.RemoveBuddy(login);
        return;
    }
    CGameBuddy& buddy = account.FindOrAddBuddy(login);
    buddy.WaitingConfirmation = true;
    buddy.Invited = action == EBuddyAction::Invite;
}

CMwRoutineOf<SBuddyEnd> BuddyDo(CGameCtnApp& app, CFastString login, EBuddyAction action, bool isSilent)
{
    constexpr s32 kNoBuddies = 137;
    CGameMasterServer* const server = app.Game.MasterServer.Get();
    CFastStringInt reason;
    if (server && !server->HasFeature("Buddies"))
        reason = server->GetErrorText(kNoBuddies);
    else if (!server || !server->IsConnected)
        reason = Translated(u"You are not connected to the Internet.");
    else if (login.empty())
        reason = Translated(u"This player is not connected via the Internet!");
    if (!reason.empty()) {
        if (!isSilent) co_await ShowMessage(app.BasicDialogs, reason);
        co_return { .ErrorText = reason };
    }

    const CMwNodRef<CGameMasterServerRequest> request = action == EBuddyAction::Add      ? server->AddBuddy(login)
                                                        : action == EBuddyAction::Invite ? server->InviteBuddy(login)
                                                                                         : server->RemoveBuddy(login);
    constexpr const char16_t* kWaits[] = { u"Adding buddy\n", u"Inviting buddy\n", u"Removing buddy\n" };
    const CMwNodLink<CGamePlayerProfile> profile = app.Game.Profile;
    SGameMasterEnd end;
    if (isSilent)
        end = co_await AskMasterServer(request);
    else
        end = co_await AskUntilCancelled(app.BasicDialogs,
                                         Translated(kWaits[u32(action)]) + Translated(u"Please wait..."), request);
    if (end && profile) FollowInProfile(profile->EnsureAccountSettings(), login, action);
    if (!end && !isSilent)
        co_await ShowMessage(app.BasicDialogs, Translated(u"Cannot update the buddy list:\n") + end.Text);
    if (!isSilent) co_await BuddyShowWarningsMessages(app);
    co_return { .IsDone = bool(end), .ErrorText = end.Text };
}

CMwRoutineOf<bool> BuddyDoAndTell(CGameCtnApp& app, CFastString login, EBuddyAction action)
{
    const SBuddyEnd end = co_await BuddyDo(app, login, action, false);
    if (end.IsDone) co_await ShowMessage(app.BasicDialogs, Translated(u"Buddy list successfully updated."));
    co_return end.IsDone;
}

CMwRoutine BuddyShowWarningsMessages(CGameCtnApp& app)
{
    const CGameMasterServer* const server = app.Game.MasterServer.Get();
    const FAccount* const account = GetAccount(app);
    const SGameNamedValue* const most =
        server && server->HasFeature("Buddies") ? server->FindNamedUrl("BuddiesMaxCount") : nullptr;
    if (!account || !most || account->GetBuddies().size() <= most->Value) co_return;
    const CFastStringInt warning =
        FormatArgs(Translated(u"WARNING : You have too many buddies.\n\nYou cannot have more than %1 buddies.\n"
                              u"If you do not manage them quickly, we will remove most recent ones."),
                   { Widen(Grouped(most->Value)) });
    co_await ShowMessage(app.BasicDialogs, warning, u"Continue");
}

CMwRoutineOf<bool> FavouriteAddOrRemove(CGameCtnApp& app, CFastString server, bool adds)
{
    return AskAndTellError(
        app, new CGameMasterServerRequest(adds ? "AddFavourite" : "RemoveFavourite", { { "l", server } }));
}

static CMwRoutine BuddySwitch(CGameCtnApp& app, CMwNodRef<CGameCtnNetServerInfo> player)
{
    bool& isBuddy = player->IsBuddy_HackForServerInfoUsedAsPlayer;
    const EBuddyAction action = isBuddy ? EBuddyAction::Remove : EBuddyAction::Add;
    const SBuddyEnd end = co_await BuddyDo(app, player->Login, action, false);
    if (end.IsDone) isBuddy = !isBuddy;
}

void StartBuddySwitch(CGameCtnApp& app, CMwNodRef<CGameCtnNetServerInfo> player)
{
    if (app.BuddySwitchTask.IsIdle()) app.BuddySwitchTask.Start(BuddySwitch(app, std::move(player)));
}

static bool IsMainPageShown(const CGameCtnApp& app)
{
    const CGameCtnMenus* const menus = app.Menus.Get();
    const CGameMenu* const pages = menus ? menus->Menus.Get() : nullptr;
    return pages && pages->IsDisplayed && pages->GetCurrentFrame() &&
           pages->GetCurrentFrame() == menus->FindPage("FrameMain");
}

// They hear that the player has come.
static CMwRoutine GreetBuddies(CGameCtnApp& app)
{
    const FAccount* const account = GetAccount(app);
    if (!account || !app.Network) co_return;
    std::vector<SServerWithBuddies> servers;
    for (const auto& buddy : account->GetBuddies()) {
        if (!buddy->Server || !buddy->Server->IsKindOf(ClassIdOf<CGameNetServerInfo>)) continue;
        const auto& server = static_cast<const CGameNetServerInfo&>(*buddy->Server).ServerInfo;
        auto found = std::ranges::find(servers, server, &SServerWithBuddies::Server);
        if (found == servers.end()) found = servers.insert(found, { server, {} });
        found->Buddies.push_back(buddy->Login);
    }
    co_await InformBuddies(app.Network.Get(), account->OnlineLogin, account->NickName, servers);
}

static CMwRoutine CheckBuddiesState(CGameCtnApp& app)
{
    co_await GreetBuddies(app);
    const auto hasBuddies = [&] {
        const FAccount* const account = GetAccount(app);
        return app.Game.IsConnectedToMasterServer && account && !account->GetBuddies().empty();
    };
    const auto period = [] { return std::max(OnlineSettings.BuddiesPeriod, 1u) * 1000; };
    for (;;) {
        while (!hasBuddies()) co_await NextFrame();
        const u32 start = MwGetTime(EMwClock::Computer);
        while (MwGetTime(EMwClock::Computer) - start < period() || !IsMainPageShown(app)) co_await NextFrame();
        CGameMasterServer* const server = app.Game.MasterServer.Get();
        const CMwNodLink<CGamePlayerProfile> profile = app.Game.Profile;
        const SGameMasterEnd end = co_await AskMasterServer(server ? server->GetBuddies() : nullptr);
        if (end && profile) profile->EnsureAccountSettings().DeleteUnusedBuddies();
    }
}

void StartCheckBuddiesState(CGameCtnApp& app)
{
    app.PageHost->BuddyDoHook = [&app](EBuddyAction action, CFastString login, bool isSilent) {
        return BuddyDo(app, std::move(login), action, isSilent);
    };
    const CGameMasterServer* const server = app.Game.MasterServer.Get();
    if (server && server->HasFeature("Buddies") && app.BuddiesTask.IsIdle())
        app.BuddiesTask.Start(CheckBuddiesState(app));
}
