/*
 * Tells buddies on other servers that the player is online, and then asks the master server for
 * the buddy list again and again. StartCheckBuddiesState puts one endless routine into the task of
 * the application, which sends the notice once and then enters its loop. The loop looks up the
 * account and the server anew in each round, so that it follows a sign-out or a change of account.
 * LetPagesChangeBuddies is independent of this routine.
 */
#include "game/flow/account/friends.h"

#include "core/commands/clock.h"
#include "game/application/page_host.h"
#include "game/flow/account/account.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/menu.h"
#include "game/menus/menu_frame.h"
#include "game/online/ctn_server_info.h"
#include "game/online/master_server.h"
#include "game/players/buddy.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/session/account/inform_buddies.h"

#include <algorithm>

using FAccount = CGamePlayerProfileChunk_AccountSettings;

static bool IsMainPageShown(const CGameCtnApp& app)
{
    const CGameCtnMenus* const menus = app.Menus.Get();
    const CGameMenu* const pages = menus ? menus->Menus.Get() : nullptr;
    return pages && pages->IsDisplayed && pages->GetCurrentFrame() &&
           pages->GetCurrentFrame() == menus->FindPage("FrameMain");
}

static std::vector<SServerWithBuddies> FindServersOfBuddies(const FAccount& account)
{
    std::vector<SServerWithBuddies> servers;
    for (const auto& buddy : account.GetBuddies()) {
        const auto* const host = dynamic_cast<const CNetMasterHost*>(buddy->Server.Get());
        // A buddy without a master server host, or with the address 0, cannot be reached and gets
        // no entry.
        if (!host || host->Address.Ip == 0) continue;
        // Buddies at the same address share one entry: three buddies at two addresses give two
        // entries.
        auto server = std::ranges::find(servers, host->Address, &SServerWithBuddies::Address);
        if (server == servers.end()) server = servers.insert(server, { host->Address, {} });
        server->Buddies.push_back(buddy->Login);
    }
    return servers;
}

static CMwRoutine CheckBuddiesState(CGameCtnApp& app)
{
    if (const FAccount* const account = GetAccount(app); account && app.Network)
        co_await InformBuddies(app.Network, account->OnlineLogin, account->NickName, FindServersOfBuddies(*account));
    const auto hasBuddies = [&] {
        const FAccount* const account = GetAccount(app);
        return app.Game.IsConnectedToMasterServer && account && !account->GetBuddies().empty();
    };
    // A configured 0 counts as 1, which gives 1000, so that the loop cannot ask in every frame. A
    // value of 60 gives 60000.
    const auto period = [] { return std::max(g_OnlineSettings.BuddiesPeriod, 1u) * 1000; };
    for (;;) {
        while (!hasBuddies()) co_await NextFrame();
        // The period begins anew after each answer. If it ends while another page is shown, the
        // request waits for the main page.
        const u32 start = MwGetTime(EMwClock::Computer);
        while (MwGetTime(EMwClock::Computer) - start < period() || !IsMainPageShown(app)) co_await NextFrame();
        CGameMasterServer* const server = app.Game.MasterServer.Get();
        co_await AskMasterServer(server ? server->GetBuddies() : nullptr);
    }
}

void LetPagesChangeBuddies(CGameCtnApp& app)
{
    app.PageHost->BuddyDoHook = [&app](EBuddyAction action, CFastString login, bool isSilent) {
        return BuddyDo(app, std::move(login), action, isSilent);
    };
}

void StartCheckBuddiesState(CGameCtnApp& app)
{
    // A second call while the routine runs does nothing, so that there is one loop at most.
    if (IsOfferedOnline("Buddies") && app.UpdateBuddiesTask.IsIdle())
        app.UpdateBuddiesTask.Start(CheckBuddiesState(app));
}
