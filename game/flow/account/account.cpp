/*
 * Leads the player through the tasks of an online account: connecting, saving the page of the
 * profile, and choosing a new password. The settings of the account belong to the current profile,
 * and the client of the master server takes the credentials and sends the changes. Most functions
 * are coroutines that wait for a dialog or an answer. The profile and the client can change during
 * such a wait, so they are fetched again after it, or held and compared with the current one.
 */
#include "game/flow/account/account.h"

#include "core/text/format.h"
#include "game/application/profiles/local_scores.h"
#include "game/application/server_wait.h"
#include "game/application/translated.h"
#include "game/dialogs/player/account_faults.h"
#include "game/flow/scores/official_records.h"
#include "game/player_name.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/session/account/going_online.h"
#include "game/typed_name.h"
#include "net/master/account_rules.h"
#include "plug/font/text_state.h"
#include "system/crypto/rsa_key.h"

#include <algorithm>

using FAccount = CGamePlayerProfileChunk_AccountSettings;

// Returns null if no profile is loaded. The settings belong to the profile, so fetch them again
// after a co_await instead of keeping the pointer.
FAccount* GetAccount(const CGameCtnApp& app)
{
    return app.Game.Profile ? &app.Game.Profile->EnsureAccountSettings() : nullptr;
}

void EnsureAccountRsaKey(FAccount& account)
{
    CRsaKey key;
    // A stored key that can be read is kept. An empty or unreadable one is replaced below.
    if (key.Import(account.GetPrivateAccountKey(), CRsaKey::PrivateKey)) return;
    // The size from the settings is kept within limits: 512 becomes 1024, and 4096 becomes 2048.
    // If no key can be made, the stored value stays as it was.
    if (key.Generate(std::clamp(g_OnlineSettings.AccountKeySize, 1024u, 2048u)))
        account.SetPrivateAccountKey(key.Export(CRsaKey::PrivateKey));
}

// Going online.

using SLogin = CGameCtnApp::SLogin;

// Collects what is known without asking the player. The command line comes before the profile, and
// what neither of them gives stays empty.
static SLogin GetKnownLogin(const CGameCtnApp& app, const FAccount& account, bool hasAccount)
{
    const auto option = [&](const char* name) { return ToUtf8(app.CommandLine.GetOptionText(name)); };
    SLogin login = { .Login = option("/login"),
                     .Password = option("/password"),
                     .ValidationCode = option("/validation") };
    if (login.Login.empty() && hasAccount) login.Login = account.OnlineLogin;
    // The stored password belongs to the stored login. If the command line names another login
    // without a password, the password stays empty instead of being taken from the wrong account.
    const bool isOwn = NormalizeLogin(login.Login, true) == NormalizeLogin(account.OnlineLogin, true);
    if (login.Password.empty() && account.RememberOnlinePassword && isOwn) login.Password = account.GetPassword();
    return login;
}

// Takes the login by value, because the coroutine goes on after its first wait and must not depend
// on a text of the caller.
static CMwRoutine MailAccount(CGameCtnApp& app, bool isLoginFixed, CFastString login)
{
    const auto wish = co_await app.DialogMailAccount({ .Login = login }, isLoginFixed);
    if (!wish) co_return;
    FAccount* const account = GetAccount(app);
    if (app.Game.MasterServer && account && !account->IsOwnLogin(wish->Login)) {
        app.Game.MasterServer->SetLogin(wish->Login); // the server of the former account may not know this one
        co_await GoToServerOfAccount(false);
    }
    // Fetched only now, as going to another server may have taken a while.
    CGameMasterServer* const server = app.Game.MasterServer.Get();
    const SGameMasterResult end = co_await AskBehindMessage(
        app.BasicDialogs, server ? server->MailAccount(wish->Login, wish->EMail) : nullptr, u"Sending email...");
    co_await ShowMessage(app.BasicDialogs, end ? Translated(u"Email successfully sent.")
                                               : FormatArgs(Translated(u"Could not send email.\n%1"), { end.Text }));
}

// An empty `tried.Login` means the first attempt. Otherwise `tried` holds the login of the attempt
// before, which the dialog offers again. It is overwritten only when the result is true, and must
// outlive the routine. The result is false if the player cancels, or if there is no profile or
// master server.
CMwRoutineOf<bool> ConnectToInternetAccount(CGameCtnApp& app, bool hasAccount, bool canCancel, SLogin& tried)
{
    const bool connectsAtOnce = tried.Login.empty();
    // The dialog has this server's limits, and a player who has forgotten the password asks it for a new one.
    if (connectsAtOnce) co_await GoToServerOfAccount(app.Game.IsDedicatedServer);
    FAccount* account = GetAccount(app);
    if (!account || !app.Game.MasterServer) co_return false;
    EnsureAccountRsaKey(*account);
    SLogin login = connectsAtOnce ? GetKnownLogin(app, *account, hasAccount) : tried;
    // The answer in `tried` is still the Connect of the last attempt and must not count for this
    // one.
    login.Answer = SLogin::Cancel;
    const bool isGiven =
        !app.CommandLine.GetOptionText("/login").empty() && !app.CommandLine.GetOptionText("/password").empty();
    const bool isKnown = !login.Login.empty() && !login.Password.empty();
    // Connect is preset only if login and password are both known. A dedicated server, which has
    // no player to ask, gets it at every attempt. A player gets it at the first attempt only, with
    // AutoConnect or both options on the command line, so a refused login is not repeated without
    // asking.
    if (isKnown && (app.Game.IsDedicatedServer || (connectsAtOnce && (account->AutoConnect || isGiven))))
        login.Answer = SLogin::Connect;
    // After the mail, the dialog comes back with the same login, so the player can type in the
    // password that was sent.
    do {
        login = co_await app.DialogConnect(login, hasAccount, canCancel);
        if (login.Answer == SLogin::ForgotPassword) co_await MailAccount(app, hasAccount, login.Login);
    } while (login.Answer == SLogin::ForgotPassword);
    // The dialog may have been open for long, so the pointer from before it is not used any more.
    account = GetAccount(app);
    CGameMasterServer* const server = app.Game.MasterServer.Get();
    if (login.Answer != SLogin::Connect || !account || !server) co_return false;
    server->SetCredentials(login.Login, login.Password, login.ValidationCode, account->GetPrivateAccountKey());
    // A server that has refused the last password may accept this one.
    if (!connectsAtOnce && login.Password != tried.Password) server->ForgetFailures();
    // Must come after the comparison of the passwords, which needs the former one.
    tried = login;
    co_return true;
}

// The page of the profile.

static CMwRoutineOf<bool> MayChangeNickName(CGameCtnApp& app, s32 changesLeft)
{
    // A negative number means that there is no limit to ask about. With 1 left, the player is
    // warned of the last change; with 5, the number is shown. With 0, the change is refused while
    // connected and needs consent while offline. A false result concerns the nickname only, as the
    // caller still sends the rest.
    if (changesLeft < 0) co_return true;
    const CFastStringInt goesOn = Translated(u"\n(if you select no, other information will be updated anyway)");
    CFastStringInt question;
    if (changesLeft == 1)
        question = Translated(u"It is your $<$f00LAST$> online nickname change.\n"
                              u"Are you sure you want to change your nickname for the last time?") +
                   goesOn;
    else if (changesLeft > 1)
        question = FormatArgs(Translated(u"You only have $<$0f0%1$> online nickname changes remaining.\n"
                                         u"Are you sure you want to change your nickname?"),
                              { Widen(std::to_string(changesLeft)) }) +
                   goesOn;
    else if (app.Game.IsConnectedToMasterServer) {
        co_await ShowMessage(app.BasicDialogs, Translated(u"You cannot change your nickname.\n"
                                                          u"We will revert nickname change and continue."));
        co_return false;
    } else
        question = Translated(u"You cannot change your nickname online. We will accept this change while you are "
                              u"offline. Be aware that your nickname change will be canceled the next time you are "
                              u"online.\nAre you sure you want to change your nickname ?");
    co_return co_await AskConsent(app.BasicDialogs, { question });
}

// Needs a loaded profile. This is no coroutine itself: it puts the change together at once and
// returns the routine that waits for the server.
static CMwRoutineOf<SGameMasterResult> SendProfile(CGameCtnApp& app, CGameMasterServer& server,
                                                   const SGameAccountPage& page)
{
    CGamePlayerProfile& profile = *app.Game.Profile;
    const FAccount& account = profile.EnsureAccountSettings();
    const SOnlineProfile& online = server.OnlineProfile;
    server.SubscribePassword = page.NewPassword;
    // An empty password means that the page has no new one, and must stay empty, so only others
    // are padded.
    if (!page.NewPassword.empty()) PadPassword(server.SubscribePassword);
    SOnlineProfileChange change;
    // A part that the server has not confirmed is sent even if it looks unchanged.
    const auto isUnsure = [&](EAccountPart part) { return (online.UnconfirmedPartsMask & part) != 0; };
    // Only differences are sent. If the server knows the player as "Red" and the page says "Red"
    // too, the nickname stays unset in the change. Without a known online profile, the name in the
    // account is compared instead.
    if (isUnsure(kNickNamePart) || page.NickName != (online.IsKnown ? online.NickName : account.NickName))
        change.NickName = page.NickName;
    if (isUnsure(kEMailPart) || page.EMail != server.SubscribeEMail) change.EMail = page.EMail;
    // If the server has not told this setting, the one in the account takes its place in the
    // comparison.
    if (isUnsure(kNewsPart) || page.AcceptsNews != online.ReceivesNews.value_or(account.ReceiveNews))
        change.AcceptsNews = page.AcceptsNews;
    // A change with a date marks all changes of the account as sent. If the online profile is not known, the changes
    // that were made offline are still to be sent, so the date stays empty.
    if (online.IsKnown) change.Date = online.GetDateForChange();
    // Stays empty unless the public texts have changed and the server can take them.
    CGamePlayerProfile::SUpload upload;
    if (page.HavePublicTextsChanged && server.HasFeature("OnlineProfileChunks"))
        upload = profile.CollectChunksToUpload(app.GetCurrentTitleId().GetText());
    constexpr u32 kByPlayer = 1;
    return AskMasterServer(server.UpdateOnlineProfile(profile, upload, kByPlayer, change));
}

// Returns the player's nickname as the master server has told it, or `own` if it has told none or there is no
// connection. The profile may have another name, which the player has chosen offline or in the chat. To send that name
// would use up one of the changes of nickname that the server allows.
static CFastStringInt GetKnownNickName(const CGameCtnApp& app, const CFastStringInt& own)
{
    const CGameMasterServer* const server = app.Game.MasterServer.Get();
    const bool isTold = server && server->IsConnected && !server->OnlineProfile.NickName.empty();
    return isTold ? server->OnlineProfile.NickName : own;
}

// Stores the page in the profile after an update without an error, with or without a connection.
static void KeepPage(CGameCtnApp& app, CGamePlayerProfile& profile, const SGameAccountPage& page)
{
    FAccount& account = profile.EnsureAccountSettings();
    CGameMasterServer* const server = app.Game.MasterServer.Get();
    const bool isOnline = server && server->IsConnected;
    if (!page.NewPassword.empty()) {
        account.SetPassword(page.NewPassword);
        // The client of the master server signs in again before its keys expire, and then needs the new password.
        if (isOnline) server->SetPassword(page.NewPassword);
    }
    // Must come before the new values are stored, because it compares the page with the old ones.
    // Offline, the differences are marked to be sent later. Online with a known profile, the
    // account is marked as up to date. Online without one, nothing is marked, so changes made
    // offline still wait to be sent.
    if (!isOnline)
        account.MarkUnsent(page.NickName != account.NickName, page.AcceptsNews != account.ReceiveNews);
    else if (server->OnlineProfile.IsKnown)
        account.MarkAccountSynchronized(server->OnlineProfile.Date);
    // While connected, the name told by the server wins over the one on the page.
    account.SetNickName(GetKnownNickName(app, page.NickName));
    account.ReceiveNews = page.AcceptsNews;
    // Reads the profile, so it has to follow the changes above.
    if (CGamePlayerInfo* const player = app.Game.LocalPlayer.Get()) player->FillFromProfile(profile);
    RefreshChallengeInfos(app); // the records show the nickname, which may be a new one
}

// Returns false only if the update has failed and the player wants to try again. The page is taken
// by value, because it is corrected here and has to last through all waits.
CMwRoutineOf<bool> CommitMenuProfileRemoteData(CGameCtnApp& app, SGameAccountPage page)
{
    // This reference keeps the profile alive during the waits, even if the game turns to another
    // one.
    const CMwNodRef<CGamePlayerProfile> profile = app.Game.Profile.Get();
    if (!profile) co_return true;
    // The texts are brought into their final form first, so that the comparisons below see what
    // would be sent.
    NormalizePlayerName(page.NickName);
    ReplaceNonAscii(page.NewPassword, '_');
    ReplaceNonAscii(page.EMail, '_');
    const FAccount& account = profile->EnsureAccountSettings();
    const bool hasChanged = page.HaveAccountPartsChanged || page.HavePublicTextsChanged;
    const CFastStringInt known = GetKnownNickName(app, account.NickName);
    // A name made of style codes alone, such as "$f00", shows nothing. The known name replaces it,
    // which then counts as no change and raises no question.
    if (!IsLongEnough(StripStyleCodes(page.NickName), 1)) page.NickName = known;
    // The question is asked only if the name really differs. If the answer is no, the known name
    // goes back into the page and the other changes go on.
    if (hasChanged && page.NickName != known &&
        !co_await MayChangeNickName(app, account.OnlineRemainingNickNamesChangesCount))
        page.NickName = known;
    SGameMasterResult end;
    bool triesAgain = false;
    // During the question, the game may have turned to another profile. This page does not belong
    // to that one, so nothing is sent or stored.
    if (hasChanged && profile.Get() == app.Game.Profile.Get()) {
        {
            // The block ends the message before the player is asked about an error.
            const CFastStringInt message = Translated(u"Updating your profile ...");
            const CShownDialog waiting(*app.BasicDialogs, app.BasicDialogs->DoMessage(message, {}));
            CGameMasterServer* const server = app.Game.MasterServer.Get();
            if (server && server->IsConnected) end = co_await SendProfile(app, *server, page);
        }
        if (end)
            KeepPage(app, *profile, page);
        else
            triesAgain =
                co_await AskYesNo(app.BasicDialogs, { Translated(u"An error occurred when updating your profile.") +
                                                          (end.Text.empty() ? CFastStringInt() : u":\n" + end.Text),
                                                      Translated(u"Retry"), Translated(u"Give up") });
    }
    // The move to another zone is a request of its own, and is not made if the update has failed.
    if (page.NewZone && end) co_await LaunchMoveFromLeagueRequest(app, page.NewZone);
    // Done after a failed update as well.
    app.SaveCurrentProfile();
    co_return !triesAgain;
}

// The password.

static CFastStringInt FindFaults(const FAccount& account, const CGameCtnApp::SPasswordChange& change)
{
    CFastStringInt faults;
    const auto add = [&](const CFastStringInt& fault) { faults += u"- " + fault + u"\n"; };
    // A missing password is reported as missing, and not as a wrong one too.
    if (change.Former.empty())
        add(Translated(u"Current password not given"));
    else if (!account.MatchesPassword(change.Former))
        add(Translated(u"Bad current password"));
    faults += ToLines(FindPasswordFaults(change.New));
    if (change.New != change.Confirmation) add(Translated(u"Password doesn't match confirmation"));
    return faults;
}

// Returns the new password, or an empty text if the player cancels, no profile is loaded or the
// input has faults. Nothing is stored here: KeepPage does that when the password comes back as
// `NewPassword` of the page.
CMwRoutineOf<CFastString> ChangeOnlineAccountPassword(CGameCtnApp& app)
{
    auto change = co_await app.DialogChangePassword();
    const FAccount* const account = GetAccount(app);
    if (!change || !account) co_return {};
    const CFastStringInt faults = FindFaults(*account, *change);
    if (faults.empty()) co_return change->New;
    change.reset(); // the passwords must not stay in memory while the message is shown
    co_await ShowMessage(app.BasicDialogs, Translated(u"Cannot change password:\n") + faults);
    co_return {};
}
