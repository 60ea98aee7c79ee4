/*
 * Carries out what the player does with groups: joining, inviting, creating, leaving and choosing
 * the default one. Each action is a coroutine that waits for the player and the master server, and
 * changes the local list and the account's default group only after a positive answer. Joining,
 * inviting and creating share AskServer, while leaving asks for consent itself. Since the account
 * and the list can change during a wait, they are looked up again after it.
 */
#include "game/dialogs/player/groups.h"

#include "core/text/format.h"
#include "game/application/server_wait.h"
#include "game/application/translated.h"
#include "game/dialogs/player/check_request.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "game/scores/league_manager.h"

using FAccount = CGamePlayerProfileChunk_AccountSettings;
using FRequest = CMwNodRef<CGameMasterServerRequest>;

// Returns null without a master server. Callers fetch the list anew after a wait rather than keep
// the pointer across it.
static CGameLeagueManager* GetGroups(const CGameCtnApp& app)
{
    return app.Game.MasterServer ? app.Game.MasterServer->SubscribedGroupsManager.Get() : nullptr;
}

// Fills only an unset default. With "club" as the default, joining "rocks" leaves "club" in place.
static void MakeDefaultIfFirst(const CFastString& login)
{
    FAccount* const account = GetSignedInOrCurrentAccount();
    if (account && account->DefaultGroupLogin.empty()) account->DefaultGroupLogin = login;
}

// Sends `request` to the master server if it is allowed and the player agrees to what it costs.
static CMwRoutineOf<bool> AskServer(CGameCtnApp& app, FRequest request)
{
    // The && matters: if the check or the player says no, the second wait never starts and nothing
    // is sent.
    co_return co_await CheckRequestAllowed(app, request) && co_await AskAndTellError(app.BasicDialogs, request);
}

// The texts are taken by value so that the coroutine owns them while it is suspended. `app` is a
// reference and has to outlive the routine.
CMwRoutineOf<bool> DoSubscribeToGroup(CGameCtnApp& app, CFastString login, CFastString password)
{
    CGameMasterServer* const server = app.Game.MasterServer.Get();
    if (!co_await AskServer(app, server ? server->SubscribeToGroup(login, password) : FRequest())) co_return false;
    // Only the login is known here, not the group's name, so no entry can be added to the list.
    // Its update time is cleared instead, so that EnsureSubscribedGroups can fetch the list again.
    if (CGameLeagueManager* const groups = GetGroups(app)) groups->ClearUpdateTime();
    MakeDefaultIfFirst(login);
    co_await ShowMessage(app.BasicDialogs, Translated(u"You have been added to this group successfully."));
    co_return true;
}

CMwRoutineOf<bool> DoInviteToGroup(CGameCtnApp& app, CFastString player, CMwNodRef<CGameLeague> group, bool isByMail)
{
    CGameMasterServer* const server = app.Game.MasterServer.Get();
    // The group is dereferenced as soon as there is a server, so callers must not pass null.
    if (!co_await AskServer(app, server ? server->InviteToGroup(player, *group, isByMail) : FRequest()))
        co_return false;
    co_await ShowMessage(app.BasicDialogs,
                         Translated(u"This player has been successfully invited to join this group."));
    co_return true;
}

CMwRoutineOf<bool> DoCreateAGroup(CGameCtnApp& app, CFastStringInt name, CFastString login, CFastString password)
{
    CGameMasterServer* const server = app.Game.MasterServer.Get();
    if (!co_await AskServer(app, server ? server->CreateGroup(name, login, password) : FRequest())) co_return false;
    // Unlike on joining, the name and the login are both known, so the new group enters the list
    // without another request.
    const CMwNodRef<CGameLeague> group = new CGameLeague;
    group->IsGroup = true;
    group->Name = name;
    group->Login = login;
    if (CGameLeagueManager* const groups = GetGroups(app)) groups->AddLeague(group);
    MakeDefaultIfFirst(login);
    co_await ShowMessage(app.BasicDialogs, Translated(u"Your group has been successfully created."));
    co_return true;
}

// The order is consent, request, then local changes. If the player declines or the server refuses,
// the list and the default group stay as they were.
CMwRoutineOf<bool> DoUnsubscribeFromGroup(CGameCtnApp& app, CMwNodRef<CGameLeague> group)
{
    const CFastStringInt question =
        FormatArgs(Translated(u"Are you sure you want to unsubscribe from this group ($<%1$>)?"), { group->Name });
    if (!co_await AskConsent(app.BasicDialogs, { question })) co_return false;
    CGameMasterServer* const server = app.Game.MasterServer.Get();
    if (!co_await AskAndTellError(app.BasicDialogs, server ? server->UnsubscribeFromGroup(group->Login) : FRequest()))
        co_return false;
    FAccount* const account = GetSignedInOrCurrentAccount();
    // Otherwise the default would go on naming a group that the player has left. A default that
    // names another group is kept.
    if (account && account->DefaultGroupLogin == group->Login) account->DefaultGroupLogin.clear();
    if (CGameLeagueManager* const groups = GetGroups(app)) groups->RemoveLeagueByLogin(group->Login);
    co_await ShowMessage(app.BasicDialogs, Translated(u"You have been successfully removed from this group."));
    co_return true;
}

CMwRoutineOf<bool> SetAsDefaultGroup(CGameCtnApp& app, CMwNodRef<CGameLeague> group)
{
    const FAccount* const account = GetSignedInOrCurrentAccount();
    const CGameLeagueManager* const groups = GetGroups(app);
    // Null if there is no account, no list or no default, and also if the default's login is not
    // in the list. The player then gets the simpler question, without a name to replace.
    const CGameLeague* const former = account && groups && !account->DefaultGroupLogin.empty()
                                          ? groups->FindLeagueByLogin(account->DefaultGroupLogin)
                                          : nullptr;
    const CFastStringInt question =
        former ? FormatArgs(Translated(u"You already have a default group set.\nThe default group is used alone to "
                                       u"download the best replays of the members on the played map.\nDo you want to "
                                       u"replace the current default group (%1) with this one (%2)?"),
                            { former->Name, group->Name })
               : FormatArgs(Translated(u"The default group is used alone to download the best replays of the members "
                                       u"on the played map.\nDo you want to set this group (%1) as your default one?"),
                            { group->Name });
    // The account is fetched again because the player may have changed or signed out while the
    // question was open. `account` and `former` are not used beyond this point.
    if (!co_await AskYesNo(app.BasicDialogs, { question }) || !GetSignedInOrCurrentAccount()) co_return false;
    GetSignedInOrCurrentAccount()->DefaultGroupLogin = group->Login;
    co_return true;
}

CMwRoutineOf<bool> EnsureSubscribedGroups(CGameCtnApp& app)
{
    CGameMasterServer* const server = app.Game.MasterServer.Get();
    if (!server || !app.Game.IsConnectedToMasterServer || !server->HasFeature("Groups")) co_return false;
    // A list that is still fresh counts as success, and no request is sent.
    if (!server->SubscribedGroupsManager->IsCacheExpired()) co_return true;
    const SGameMasterResult end = co_await AskBehindMessage(app.BasicDialogs, server->GetSubscribedGroups());
    // The error is told to the player here, so a caller that gets false has no need to report it
    // again.
    if (!end)
        co_await ShowMessage(app.BasicDialogs, FormatArgs(Translated(u"Cannot update groups.\n%1"), { end.Text }));
    co_return bool(end);
}

CMwRoutine GroupShowWarningsMessages(CGameCtnApp& app)
{
    const CGameMasterServer* const server = app.Game.MasterServer.Get();
    const CGameLeagueManager* const groups = GetGroups(app);
    const SGameNamedValue* const most =
        server && server->HasFeature("Groups") ? server->FindNamedUrl("GroupsMaxCount") : nullptr;
    const FAccount* const account = GetSignedInOrCurrentAccount();
    // The limit itself is still allowed: with a limit of 10, ten groups give no warning and eleven
    // do. A server that names no limit gives none either.
    if (!account || account->GroupsWarningShown || !groups || !most || groups->GetLeagues().size() <= most->Value)
        co_return;
    co_await ShowMessage(app.BasicDialogs,
                         FormatArgs(Translated(u"WARNING\n\nYou have too many groups. You should not have more than "
                                               u"%1 groups. If you do not manage them quickly, we will remove most "
                                               u"recent ones automatically."),
                                    { Widen(Grouped(most->Value)) }));
    // The mark is set after the message has closed, on the account that is current by then.
    if (FAccount* const shown = GetSignedInOrCurrentAccount()) shown->GroupsWarningShown = true;
}
