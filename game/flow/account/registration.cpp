#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/server_wait.h"
#include "game/application/translated.h"
#include "game/dialogs/player/check_login.h"
#include "game/dialogs/player/new_account.h"
#include "game/flow/online.h"
#include "game/profile/chunks/account_settings.h"
#include "game/session/account/going_online.h"

// Creating an account. What the player has typed stays on the pages until there is an account, or the player gives up.

static CMwRoutine ShowNewAccount(CGameCtnApp& app, const CGameMasterServer& server)
{
    SOnlineAccountInfo info{ .Title = Translated(u"Account successfully created!"),
                             .Login = server.GetLogin(),
                             .Password = server.Pass,
                             .HasEMail = !server.SubscribeEMail.empty() };
    return ShowDialogOnlineAccountInfo(app.Menus, std::move(info));
}

// Lets the player fill in both pages for a new account. Returns false if the player gives up.
static CMwRoutineOf<bool> FillInAccount(CMwNodRef<CGameCtnMenus> menus, const CNewAccountPages& pages)
{
    do {
        do {
            if (!co_await pages.DialogOnlineAccount()) co_return false;
        } while (!co_await DoCheckLogin(menus, CurrentGame().MasterServer->GetLogin(), ELoginWanted::Free, false));
    } while (!co_await pages.DialogOnlineAccountPersonnal());
    co_return true;
}

CMwRoutineOf<bool> CGameFlow::RegisterAccount()
{
    const CMwNodRef<CGameMasterServer> server = App.Game.MasterServer.Get();
    const CMwNodRef<CGameCtnMenus> menus = App.Menus;
    if (!server || !menus) co_return false;
    server->SetLogin({}); // a new account does not begin at the server of the former one
    co_await GoToServerOfAccount(App.Game.IsDedicatedServer);
    if (!co_await CheckMasterServerWaitingQueue(App.Game.IsDedicatedServer, true)) co_return false;
    const CNewAccountPages pages(menus);
    for (;;) {
        if (!co_await FillInAccount(menus, pages)) co_return false;
        const SGameMasterResult end =
            co_await AskBehindMessage(App.BasicDialogs, server->Subscribe(), u"Creating the account...");
        if (end) break;
        const CFastStringInt reason = end.Text.empty() ? Translated(u"Unknown error") : end.Text;
        const CFastStringInt question =
            FormatArgs(Translated(u"Account creation failed. Error:\n%1\nRetry?"), { reason });
        if (App.Game.IsDedicatedServer || !co_await AskYesNo(App.BasicDialogs, { question })) co_return false;
    }
    if (CGamePlayerProfile* const profile = App.Game.Profile.Get()) {
        ForgetFormerAccount(*profile, *server);
        auto& account = profile->EnsureAccountSettings();
        account.SetAccount(server->GetLogin());
        account.SetPassword(server->Pass);
        account.LastUsedMSAddress = server->ServerAddr; // no other server knows the new account
        account.LastUsedMSPath = server->ServerPath;
    }
    co_await ShowNewAccount(App, *server);
    co_return true;
}
