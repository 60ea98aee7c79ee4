/*
 * Takes the player through a chain of dialogs after the master server has accepted the sign-in.
 * GetInfosOnConnection awaits one step after the other, so a question is answered before the next
 * step begins. The steps share the master server object: it brings the messages, the invitations
 * and the start page, and takes the answers to the invitations back. The start page and the
 * content updates come last and also need a session with web resources.
 */
#include "core/text/format.h"
#include "game/application/account/buddies.h"
#include "game/application/flow.h"
#include "game/application/server_wait.h"
#include "game/application/translated.h"
#include "game/dialogs/player/groups.h"
#include "game/flow/account/friends.h"
#include "game/players/buddy.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "game/session/ctn_network.h"
#include "game/session/downloads/locators.h"
#include "game/session/web/web_resources.h"
#include "net/http/client.h"
#include "system/config/config.h"

#include <algorithm>

// What follows the sign-in: messages, invitations, a page, and updates of downloaded files.

namespace {

// `question` is the untranslated text, with %1 for the inviter's login and %2 for the group. This
// is a plain function, not a coroutine, so the text is built during the call, and the temporary
// `{}` that AskAboutBuddy passes as `group` need not live longer.
CMwRoutineOf<bool> AskAbout(CGameCtnApp& app, const char16_t* question, const SGameInvitation& from,
                            const CFastStringInt& group)
{
    return AskYesNo(app.BasicDialogs, { FormatArgs(Translated(question), { WidenLatin1(from.InviterLogin), group }) });
}

// Asks whether the player accepts a buddy. If the same buddy also invites to a `group`, one question does for both.
CMwRoutineOf<bool> AskAboutBuddy(CGameCtnApp& app, const SGameInvitation& buddy, const SGameInvitation* group)
{
    if (!group)
        return AskAbout(app,
                        buddy.InvitesToInstall
                            ? u"$<%1$> has invited you to install the game and play with him.\nDo you want "
                              u"to accept his invitation and add him to your buddy list?"
                            : u"$<%1$> has invited you to be his buddy.\nDo you accept his invitation?",
                        buddy, {});
    return AskAbout(
        app,
        buddy.InvitesToInstall
            ? u"$<%1$> has invited you to install the game and play with him.\nDo you want to accept his invitation "
              u"and "
              u"add him to your buddy list and join the group '$<%2$>'?"
            : u"$<%1$> has invited you to be his buddy and to join the group '$<%2$>'.\nDo you accept his invitation?",
        buddy, group->GroupName);
}

// Without an account nothing is stored here, though the acceptance still goes to the master
// server.
void AddFriend(const CFastString& login)
{
    auto* const account = GetSignedInOrCurrentAccount();
    if (!account) return;
    CGameBuddy& buddy = account->FindOrAddBuddy(login);
    // The buddy may have been in the list before, still marked as pending, so both marks are
    // cleared.
    buddy.WaitingConfirmation = buddy.Invited = false;
    buddy.IsUsed = true;
}

CMwRoutine AnswerInvitations(CGameCtnApp& app, CMwNodRef<CGameMasterServer> server)
{
    // The lists are moved into this routine, so that the references into them stay valid while a
    // question waits for the player.
    std::vector<SGameInvitation> buddies = std::exchange(server->BuddyInvitations, {}),
                                 groups = std::exchange(server->GroupInvitations, {});
    for (SGameInvitation& buddy : buddies) {
        // Finds only the first matching group. If bob invites as a buddy and to groups A and B,
        // one question covers the buddy and A, and the loop below asks about B.
        const auto group = std::ranges::find_if(groups, [&](const SGameInvitation& each) {
            return each.InviterLogin == buddy.InviterLogin && each.InvitesToInstall == buddy.InvitesToInstall;
        });
        SGameInvitation* const both = group == groups.end() ? nullptr : &*group;
        buddy.IsAccepted = co_await AskAboutBuddy(app, buddy, both);
        buddy.IsHandled = true;
        if (both) {
            both->IsAccepted = buddy.IsAccepted;
            both->IsHandled = true;
        }
        if (buddy.IsAccepted) AddFriend(buddy.InviterLogin);
    }
    for (SGameInvitation& group : groups) {
        // Skips groups that were answered together with a buddy, and marks the others as handled.
        if (std::exchange(group.IsHandled, true)) continue;
        group.IsAccepted =
            co_await AskAbout(app, u"$<%1$> has invited you to join the group '$<%2$>'.\nDo you accept his invitation?",
                              group, group.GroupName);
    }
    // The answers must be back in the server's lists before the confirmation is requested. The
    // lists are emptied before the wait, so that these invitations are not asked about again.
    server->BuddyInvitations = std::move(buddies);
    server->GroupInvitations = std::move(groups);
    const auto answers = server->ConfirmBuddiesAndGroups();
    server->BuddyInvitations.clear();
    server->GroupInvitations.clear();
    co_await AskBehindMessage(app.BasicDialogs, answers);
}

// Opens the page that follows the sign-in. Meanwhile `CanCodeChooseMapFolder` is true, so that this page can install
// maps into any of the user's folders.
CMwRoutine OpenStartPage(CGameCtnApp& app, CGameMasterServer& server, CMwNodRef<CGameWebResources> web)
{
    // The destructor takes the permission back however the routine ends, even if it is destroyed
    // while the page loads.
    struct SChoice {
        ~SChoice() { Web.CanCodeChooseMapFolder = false; }
        CGameWebResources& Web;
    } const choice{ *web };
    // A copy, so that the number stored below belongs to the page that was opened, even if
    // `StartPage` changes meanwhile.
    const auto [url, number] = server.StartPage;
    web->CanCodeChooseMapFolder = true;
    const auto page =
        co_await web->GetDrovaNetResource({ .Url = url, .Context = ENetHttpContext::None, .HasDialogs = true });
    // After a failure the old number stays, and the next profile request reports that one to the
    // master server.
    if (!page.HasFailed && app.Config && number) app.Config->Change(&CSystemConfig::LastOpenedStartPage, *number);
}

CMwRoutine UpdateContent(CGameCtnApp& app, CMwNodRef<CGameDownloads> downloads)
{
    const CSystemConfig* const config = app.Config.Get();
    if (!config || !config->EnableLocators) co_return;
    if (!config->AutoUpdateLocatorDBUrl.empty()) {
        const auto wait = app.BasicDialogs->DoMessage(Translated(u"Updating locators..."), u"Cancel");
        const CShownDialog shown(*app.BasicDialogs, wait);
        co_await CheckLocatorDatabase(downloads, wait);
    }
    // The question appears only if the setting is on, and a "no" leaves the downloaded data
    // unchecked.
    if (config->AutoUpdateFromLocatorAtInternetConnection &&
        co_await AskYesNo(app.BasicDialogs, { Translated(u"Do you want to check if downloaded data is up to date?") }))
        co_await AutoUpdatePackDescFromLocator(downloads);
}

} // namespace

CMwRoutine CGameFlow::GetInfosOnConnection()
{
    const CMwNodRef<CGameMasterServer> server = App.Game.MasterServer.Get();
    if (!server || App.Game.IsDedicatedServer) co_return;
    if (!server->ConnectionMessage.empty()) co_await ShowMessage(App.BasicDialogs, server->ConnectionMessage);
    co_await AnswerInvitations(App, server);
    co_await BuddyShowWarningsMessages(App);
    co_await EnsureSubscribedGroups(App);
    co_await GroupShowWarningsMessages(App);
    // A check of the buddies that is still running is not started twice, and the message after the
    // invitations is then left out, too.
    if (App.UpdateBuddiesTask.IsIdle()) {
        StartCheckBuddiesState(App);
        if (!server->AfterInvitationsMessage.empty())
            co_await ShowMessage(App.BasicDialogs, server->AfterInvitationsMessage);
    }
    // Looked up only now, because the session may have changed while the dialogs above were open.
    const auto* const session = GetSession(App);
    if (!session || !session->WebResources) co_return;
    if (!server->StartPage.Url.empty()) co_await OpenStartPage(App, *server, session->WebResources);
    co_await UpdateContent(App, session->Downloads);
}
