/*
 * Changes the player's buddies and favourite servers on the master server and keeps local data in
 * step. Each operation is a coroutine that sends a request, waits, and touches the profile, the
 * cached lists or the card only once the server has agreed. BuddyDo is the core of the buddy part:
 * the others wrap it with a message or a switch on a card. The two switches share one task, so
 * they cannot run at the same time.
 */
#include "game/application/account/buddies.h"

#include "core/text/format.h"
#include "game/application/server_wait.h"
#include "game/application/translated.h"
#include "game/online/ctn_server_info.h"
#include "game/online/remote_buffer_pool.h"
#include "game/players/buddy.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "game/profile/profile.h"

using FAccount = CGamePlayerProfileChunk_AccountSettings;

// Repeats in the profile what the server has accepted. Adding and inviting both leave the buddy
// waiting for confirmation. An existing entry is reused, so adding someone who was invited before
// clears Invited.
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

// The login is taken by value because the coroutine goes on after the caller's argument may be
// gone. A silent call shows no dialogs, and the caller learns of a failure from ErrorText alone.
CMwRoutineOf<SBuddyResult> BuddyDo(CGameCtnApp& app, CFastString login, EBuddyAction action, bool isSilent)
{
    constexpr s32 kNoBuddies = 137;
    CGameMasterServer* const server = app.Game.MasterServer.Get();
    CFastStringInt reason;
    // The first reason that applies is told, and an empty text means that the request can be made.
    // A server without the feature is checked before the connection, so its own error text is
    // preferred.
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
                                                        : action == EBuddyAction::Invite ? server->InviteAsBuddy(login)
                                                                                         : server->RemoveBuddy(login);
    // Indexed by the action, so the order must match the values of EBuddyAction.
    constexpr const char16_t* kWaits[] = { u"Adding buddy\n", u"Inviting buddy\n", u"Removing buddy\n" };
    // Chosen before the wait, so the change goes to the profile that was current at the start even
    // if another one becomes current meanwhile.
    const CMwNodLink<CGamePlayerProfile> profile = GetSignedInOrCurrentProfile();
    SGameMasterResult end;
    if (isSilent)
        end = co_await AskMasterServer(request);
    else
        end = co_await AskUntilCancelled(app.BasicDialogs,
                                         Translated(kWaits[u32(action)]) + Translated(u"Please wait..."), request);
    // A failed or cancelled request leaves the profile as it was. There may also be no profile at
    // all.
    if (end && profile) FollowInProfile(profile->EnsureAccountSettings(), login, action);
    if (!end && !isSilent)
        co_await ShowMessage(app.BasicDialogs, Translated(u"Cannot update the buddy list:\n") + end.Text);
    // Runs after failures too, and its dialog is awaited, so a call that is not silent ends only
    // when the player has closed it.
    if (!isSilent) co_await BuddyShowWarningsMessages(app);
    co_return { .IsDone = bool(end), .ErrorText = end.Text };
}

CMwRoutineOf<bool> AskBeforeInviting(CGameCtnApp& app, std::vector<CFastString> receivers)
{
    constexpr size_t kMaxLines = 10;
    CFastStringInt lines;
    // Each name brings its own line break, which is why %2 directly follows the colon in the text.
    // For 12 receivers the dialog lists 10 and then "...", while %1 still says 12. Exactly 10 get
    // no dots.
    for (size_t i = 0; i < std::min(receivers.size(), kMaxLines); ++i) lines += u"\n" + WidenLatin1(receivers[i]);
    if (receivers.size() > kMaxLines) lines += u"\n...";
    // This is a plain function that hands on the routine of AskConsent. The receivers are used up
    // before it returns.
    return AskConsent(app.BasicDialogs,
                      { FormatArgs(Translated(u"This page wants to invite %1 players in your name:%2\nDo you agree?"),
                                   { Widen(std::to_string(receivers.size())), lines }) });
}

CMwRoutineOf<bool> BuddyDoAndTell(CGameCtnApp& app, CFastString login, EBuddyAction action)
{
    const SBuddyResult end = co_await BuddyDo(app, login, action, false);
    // BuddyDo has already shown any error, so only success is left to tell. A warning about too
    // many buddies appears before this message.
    if (end.IsDone) co_await ShowMessage(app.BasicDialogs, Translated(u"Buddy list successfully updated."));
    co_return end.IsDone;
}

CMwRoutine BuddyShowWarningsMessages(CGameCtnApp& app)
{
    const CGameMasterServer* const server = app.Game.MasterServer.Get();
    const FAccount* const account = GetSignedInOrCurrentAccount();
    // The limit comes from the server's named values. Without a server, the feature or the entry
    // there is no limit to compare with, and no warning.
    const SGameNamedValue* const most =
        server && server->HasFeature("Buddies") ? server->FindNamedUrl("BuddiesMaxCount") : nullptr;
    // Reaching the limit is still fine: with a limit of 100, the warning starts at 101. Nothing is
    // removed here.
    if (!account || !most || account->GetBuddies().size() <= most->Value) co_return;
    const CFastStringInt warning =
        FormatArgs(Translated(u"WARNING : You have too many buddies.\n\nYou cannot have more than %1 buddies.\n"
                              u"If you do not manage them quickly, we will remove most recent ones."),
                   { Widen(Grouped(most->Value)) });
    co_await ShowMessage(app.BasicDialogs, warning, u"Continue");
}

CMwRoutineOf<bool> FavouriteAddOrRemove(CGameCtnApp& app, CFastString server, bool adds)
{
    const CMwNodRef<CGameMasterServerRequest> request =
        new CGameMasterServerRequest(adds ? "AddFavourite" : "RemoveFavourite", { { "l", server } });
    // Errors are shown by the helper, so the caller needs only the result.
    if (!co_await AskAndTellError(app.BasicDialogs, request)) co_return false;
    const CGameMasterServer* const master = app.Game.MasterServer.Get();
    // Done only after the server has agreed, so a failed request leaves the cached lists alone. A
    // missing pool does not turn the success into a failure.
    if (CGameRemoteBufferPool* const lists = master ? master->GetRemotePool("Searchs") : nullptr)
        lists->ExpireBuffersWhereParamIsTrue("y");
    co_return true;
}

// The switches for friends and favourites on the cards of players and servers.

static CMwRoutine BuddySwitch(CGameCtnApp& app, CMwNodRef<CGameCtnNetServerInfo> player)
{
    // The reference points into `player`, which the coroutine holds by its own parameter, so it
    // stays valid across the wait.
    bool& isBuddy = player->IsBuddy_HackForServerInfoUsedAsPlayer;
    const EBuddyAction action = isBuddy ? EBuddyAction::Remove : EBuddyAction::Add;
    const SBuddyResult end = co_await BuddyDo(app, player->Login, action, false);
    // The card changes only after success, so it does not show a state that the server refused.
    if (end.IsDone) isBuddy = !isBuddy;
}

static CMwRoutine FavouriteSwitch(CGameCtnApp& app, CMwNodRef<CGameCtnNetServerInfo> server)
{
    // Decided once before the wait, so the card receives exactly the value that was sent to the
    // server.
    const bool adds = !server->IsFavourite;
    if (co_await FavouriteAddOrRemove(app, server->NetHostName, adds)) server->IsFavourite = adds;
}

void StartBuddySwitch(CGameCtnApp& app, CMwNodRef<CGameCtnNetServerInfo> player)
{
    // While either switch is still at work, further clicks on both are dropped and not queued.
    // This keeps a second click from acting on a flag that is about to change.
    if (app.BuddySwitchTask.IsIdle()) app.BuddySwitchTask.Start(BuddySwitch(app, std::move(player)));
}
void StartFavouriteSwitch(CGameCtnApp& app, CMwNodRef<CGameCtnNetServerInfo> server)
{
    if (app.BuddySwitchTask.IsIdle()) app.BuddySwitchTask.Start(FavouriteSwitch(app, std::move(server)));
}
