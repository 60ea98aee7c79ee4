#include "game/flow/start_up.h"

#include "core/log.h"
#include "core/text/format.h"
#include "game/application/content/caches.h"
#include "game/application/content/start_up.h"
#include "game/application/ctn_app.h"
#include "game/application/links.h"
#include "game/application/menu_sounds.h"
#include "game/application/online_scores.h"
#include "game/application/profiles/choose_profile.h"
#include "game/application/profiles/profiles.h"
#include "game/application/translated.h"
#include "game/dialogs/player/files_update.h"
#include "game/drovalink/host.h"
#include "game/flow/account/account.h"
#include "game/flow/account/friends.h"
#include "game/flow/account/online_profile.h"
#include "game/flow/main_loop.h"
#include "game/flow/online.h"
#include "game/flow/slide_show.h"
#include "game/menu_pages/main_page.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/system_overlay.h"
#include "game/online/advertising/advertising.h"
#include "game/online/master_server.h"
#include "game/online/server_info.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "game/profile/profile.h"
#include "game/session/network.h"
#include "game/session/wait.h"
#include "game/typed_name.h"
#include "hms/view/viewport.h"
#include "net/http/client.h"
#include "net/master/account_rules.h"
#include "net/master/errors.h"
#include "plug/font/text_state.h"
#include "system/config/config.h"
#include "system/file_name_advice.h"
#include "system/file_operations.h"

#include <algorithm>

// The command line.

static CFastString GetOption(const CGameCtnApp& app, const char* name)
{
    return ToUtf8(app.CommandLine.GetOptionText(name));
}

static void JoinAsAsked(CGameCtnApp& app)
{
    for (const auto& [option, role] : { std::pair("/join", EGameRole::Player),
                                        { "/spectate", EGameRole::Spectator },
                                        { "/joinasreferee", EGameRole::Referee } }) {
        const CFastString text = GetOption(app, option);
        if (text.empty()) continue;
        SGameServerRequest request = ParseJoinTarget(text);
        for (const char* const password : { "/serverpassword", "/joinpassword" })
            if (const CFastString given = GetOption(app, password); !given.empty()) request.Password = given;
        request.IsLan |= app.CommandLine.GetOptionBool("/lan", false);
        request.Role = role;
        request.SkipsRoleQuestion = app.CommandLine.GetOptionBool("/silent", false);
        app.PendingDrovaCodeActions.push_back({ .Kind = SGamePendingAction::Join, .Server = request });
        return;
    }
}

static void TakeTeam(const CFastString& team, u32* number)
{
    if (team == "1" || EqualsNoCase(team, "red")) *number = 2;
    if (team == "0" || EqualsNoCase(team, "blue")) *number = 1;
}

// Notes a link or a file that the player has opened with the game, to open it after the start. The name of the link or
// file is one of the options on the command line.
static void OpenWhatIsNamed(CGameCtnApp& app)
{
    for (const auto& [name, value] : app.CommandLine.Options) {
        app.LinkHandler->SetCmdLineUrl(name);
        if (const CFastStringInt path = FromUtf8(name); value.empty() && FileExists(path))
            app.LinkHandler->PendingWideLink = path;
    }
}

void ReadJoinAndOpenOptions(CGameCtnApp& app)
{
    JoinAsAsked(app);
    OpenWhatIsNamed(app);
    if (CGamePlayerInfo* const player = app.Game.LocalPlayer.Get())
        TakeTeam(GetOption(app, "/team"), &player->PlaygroundTeamRequested);
}

// Finding the master server.

// Asks the player a question. On a server the answer is no.
static CMwRoutineOf<bool> Ask(CGameCtnApp& app, std::u16string_view question, CFastStringInt yes, CFastStringInt no)
{
    if (app.Game.IsDedicatedServer) co_return false;
    co_return co_await AskYesNo(app.BasicDialogs, { .Message = Translated(question), .Yes = yes, .No = no });
}

// Finds the master server, and lets the player try again. Returns false if the player stays offline.
static CMwRoutineOf<bool> FindMasterServer(CGameCtnApp& app)
{
    for (;; co_await NextFrame()) {
        bool isFound = false;
        {
            const CShownDialog waiting(
                *app.BasicDialogs,
                app.BasicDialogs->DoWaitMessage(
                    { .Message = Translated(u"Checking the connection to the game master server.\nPlease wait..."),
                      .Abort = u"Cancel" }));
            co_await NextFrame();
            isFound = co_await app.Flow->ConnectToInternet([&] { return waiting.IsWaitCancelled(); });
        }
        const CGameMasterServer* const server = app.Game.MasterServer.Get();
        if (!isFound || !server || server->KnowsNoMasterServer) co_return false;
        if (server->IsEnabled) co_return true;
        if (!co_await Ask(app,
                          u"You are not online.\n\nYou will not be able to connect to an account and use all of the "
                          u"game features.\nWe recommend you connect to the Internet now.",
                          u"Connect", u"Stay offline"))
            co_return false;
        if (app.Viewport) app.Viewport->SetFullScreen(false);
        NetHttpAttemptConnect();
        co_await ShowMessage(app.BasicDialogs, Translated(u"Press OK to retry connection"));
    }
}

// The player's profile.

static CGamePlayerProfile* FindProfileOfAccount(const CGameCtnApp& app, const CFastString& login,
                                                const CGamePlayerProfile* except = nullptr)
{
    for (const auto& profile : app.PlayerProfiles)
        if (profile.Get() != except && !login.empty() && profile->EnsureAccountSettings().OnlineLogin == login)
            return profile.Get();
    return nullptr;
}

// Returns the profile that the command line names. If it names none, returns the last one that was used, or the only
// one. Returns null if there is no such profile, or if the player is to choose. A dedicated server only takes the last
// profile if it has an account to sign in with. Otherwise the server would have the login of its owner, who plays
// there, too.
static CGamePlayerProfile* FindNamedProfile(CGameCtnApp& app, bool canAsk)
{
    const CFastString name = GetOption(app, "/profile"), login = GetOption(app, "/login");
    if (!name.empty()) {
        CGamePlayerProfile* const known = FindProfileOfNickName(app, app.CommandLine.GetOptionText("/profile"));
        return known ? known : FindPlayerProfile(app, name); // /profile may give a ProfileName instead of a nickname
    }
    if (!login.empty()) return FindProfileOfAccount(app, NormalizeLogin(login, true));
    const CGameFlow& flow = *app.Flow;
    const bool isUnattended = app.Game.IsDedicatedServer || flow.Bench.IsWanted || !flow.ReplaysForVideos.empty() ||
                              !app.BenchLoadingFolderName.empty() || app.CommandLine.FindOption("/computeallshadows");
    if (canAsk && !isUnattended && (!app.Config || app.Config->ProfileEnableMulti)) return nullptr;
    CGamePlayerProfile* const last = app.Config ? FindPlayerProfile(app, app.Config->ProfileName) : nullptr;
    CGamePlayerProfile* const player = last || app.PlayerProfiles.size() != 1 ? last : app.PlayerProfiles[0].Get();
    if (!app.Game.IsDedicatedServer) return player;
    OpenServerProfile(app, player);
    return player && player->HasOnlineAccount() ? player : nullptr;
}

// Makes the player's profile the current one. Returns true if the player is new here. With `isKnownAsNew`, the player
// is known to be new, and is only asked for a name.
static CMwRoutineOf<bool> ChoosePlayer(CGameCtnApp& app, bool isOffline, bool isKnownAsNew)
{
    SetCurrentProfile(app, nullptr);
    RemoveUnsavedProfiles(app);
    if (CGamePlayerProfile* const named = isKnownAsNew ? nullptr : FindNamedProfile(app, true))
        SetAndRememberProfile(app, *named);
    bool isNew = false;
    do { // a player who gives up making a new profile chooses again
        isNew = std::exchange(isKnownAsNew, false) || app.PlayerProfiles.empty();
        if (!isNew && !app.Game.Profile) {
            if (app.Game.IsDedicatedServer && !GetServerProfile()) Log("Profile is undefined !");
            isNew = co_await ChooseOrCreateCurrentProfile(app, true);
        }
        if (isNew && isOffline) co_await ChooseOrCreateCurrentProfile(app, false);
    } while (isNew && isOffline && !app.Game.Profile && !app.PlayerProfiles.empty());
    // If the page to choose a profile on could not be shown, takes the profile that was used last, or the only one.
    const bool canAsk = isNew || app.Game.Profile;
    if (CGamePlayerProfile* const last = canAsk ? nullptr : FindNamedProfile(app, false))
        SetAndRememberProfile(app, *last);
    if (!app.Game.Profile) CreateDefaultCurrentProfile(app);
    co_return isNew;
}

// The player's account.

enum class EAccount { Settled, Offline, OtherPlayer };

// Returns how the start goes on if the player does not sign in. A player whose profile is not to be saved (`NoSave`)
// chooses a profile again. All others stay offline, and so does a server.
static EAccount GivesUp(const CGameCtnApp& app)
{
    return app.Game.Profile->NoSave && !app.Game.IsDedicatedServer ? EAccount::OtherPlayer : EAccount::Offline;
}

// Removes options of the command line, so that they do not count again.
static void ForgetOptions(CGameCtnApp& app, std::initializer_list<std::string_view> names)
{
    std::erase_if(app.CommandLine.Options,
                  [&](const auto& option) { return std::ranges::count(names, option.NameWithSlashOrFile) > 0; });
}
static void ForgetGivenAccount(CGameCtnApp& app) { ForgetOptions(app, { "/login", "/password", "/validation" }); }

// Gets the account to sign in with from the command line, the profile or the player. A saved profile cannot take an
// account that another profile at this machine uses. If the command line names another account than the profile's own,
// the player is asked. A server then signs in with it, but leaves the profile on the disk as it is.
static CMwRoutineOf<bool> LogIn(CGameCtnApp& app, CGameCtnApp::SLogin& tried)
{
    for (;; co_await NextFrame()) {
        const CMwNodRef<CGamePlayerProfile> profile = app.Game.Profile.Get();
        const CFastString own = NormalizeLogin(profile->EnsureAccountSettings().OnlineLogin, true);
        const bool hasAccount = profile->HasOnlineAccount(), isFirstTry = tried.Login.empty();
        if (!co_await ConnectToInternetAccount(app, hasAccount, true, tried)) co_return false;
        CGameMasterServer& server = *app.Game.MasterServer;
        const CFastString login = server.GetLogin();
        if (profile->NoSave || (hasAccount && NormalizeLogin(login, true) == own)) co_return true;
        if (hasAccount && app.Game.IsDedicatedServer) {
            OpenServerProfile(app, profile.Get());
            co_return true;
        }
        if (const CGamePlayerProfile* const other = FindProfileOfAccount(app, login, profile.Get()))
            co_await ShowMessage(app.BasicDialogs,
                                 FormatArgs(Translated(u"The account '%1' is already used by the profile '%2'.\nYou "
                                                       u"must select this profile or use another account."),
                                            { Widen(login), other->GetDisplayProfileName() }));
        else if (!hasAccount || !isFirstTry ||
                 co_await AskYesNo(app.BasicDialogs,
                                   { Translated(u"Are you sure you want to change your current account?") }))
            co_return true;
        server.SetLogin(profile->EnsureAccountSettings().OnlineLogin); // the own account, if there is one
        tried = {};
        ForgetGivenAccount(app);
        if (app.Game.IsDedicatedServer) co_return false;
    }
}

// Copies what the sign-in has brought, such as new letters, from the unsaved profile `passing` to `player`, the saved
// profile of the same account.
static void TakeSession(CGamePlayerProfile& player, CGamePlayerProfile& passing)
{
    auto &own = player.EnsureAccountSettings(), &brought = passing.EnsureAccountSettings();
    own.InboxMessages.insert(own.InboxMessages.end(), brought.InboxMessages.begin(), brought.InboxMessages.end());
    own.ChatDomain = brought.ChatDomain;
    own.ChatPassword = brought.ChatPassword;
    own.ChatServerAddress = brought.ChatServerAddress;
    own.SetPassword(brought.GetPassword());
    own.RememberOnlinePassword |= brought.RememberOnlinePassword;
    own.SetLastSessionId(brought.GetLastSessionId());
    own.LastUsedMSAddress = brought.LastUsedMSAddress; // password and session are for this server alone
    own.LastUsedMSPath = brought.LastUsedMSPath;
    own.IsQueueRequired = brought.IsQueueRequired;
    own.OnlineQuenzars = brought.OnlineQuenzars;
    own.SetAccount(brought.OnlineLogin);
    SetSignedInProfile(&player);
}

static CMwRoutineOf<EAccount> ConnectAccount(CGameCtnApp& app)
{
    for (CGameCtnApp::SLogin tried;;) {
        if (!co_await LogIn(app, tried) || !co_await app.Flow->IdentifyOnInternet()) co_return GivesUp(app);
        const CGameMasterServer* const server = app.Game.MasterServer.Get();
        if (!server) co_return EAccount::Offline;
        if (server->IsConnected) break;
        if (server->MustStayOffline) co_return EAccount::Offline;
        if (!co_await Ask(app, u"You are not connected to the Internet.", u"Retry", u"Stay offline"))
            co_return GivesUp(app);
        co_await NextFrame();
    }
    CGamePlayerProfile& profile = *app.Game.Profile;
    if (!profile.NoSave || GetServerProfile()) co_return EAccount::Settled;
    if (CGamePlayerProfile* const known = FindProfileOfAccount(app, app.Game.MasterServer->GetLogin(), &profile)) {
        TakeSession(*known, profile);
        SetAndRememberProfile(app, *known);
        RemoveUnsavedProfiles(app);
    } else
        profile.NoSave = false;
    co_return EAccount::Settled;
}

// Finds out which account the player has, and signs in. With `isAgain`, a former attempt has failed: a player whose
// profile has no account is then asked for one, even if the command line names a login.
static CMwRoutineOf<EAccount> SettleAccount(CGameCtnApp& app, bool isNew, bool isAgain)
{
    CGamePlayerProfile& profile = *app.Game.Profile;
    const bool hasAccount = profile.EnsureAccountSettings().HasOnlineAccount();
    const bool isKnown = hasAccount || !GetOption(app, "/login").empty();
    if (!isKnown && !isNew && !profile.NoSave &&
        !co_await Ask(app, u"This Profile is not connected to an online account.\nDo you want to connect to it online?",
                      u"Connect", u"Continue offline"))
        co_return EAccount::Offline;
    if (!isKnown || (isAgain && !hasAccount)) {
        const auto choice = app.Game.IsDedicatedServer
                                ? CGameCtnApp::SAccountChoice()
                                : co_await app.DialogRegisterAccountChoice(!app.PlayerProfiles.empty());
        if (choice.StaysOffline) co_return EAccount::Offline;
        if (choice.CreatesNew && !co_await app.Flow->RegisterAccount()) co_return GivesUp(app);
        if (choice.CreatesNew) profile.NoSave = false; // keeps the profile, also if the player does not sign in
    }
    co_return co_await ConnectAccount(app);
}

// Returns true if the player is online.
static CMwRoutineOf<bool> ChoosePlayerAndAccount(CGameCtnApp& app, bool isOffline)
{
    for (bool isAgain = false;; isAgain = true, co_await NextFrame()) {
        const bool isNew = co_await ChoosePlayer(app, isOffline, isAgain && isOffline);
        if (isOffline) co_return false;
        const EAccount account = co_await SettleAccount(app, isNew, isAgain);
        if (account == EAccount::Settled) co_return true;
        isOffline = account == EAccount::Offline;
        // If the player stays offline with a profile that is not saved, the loop goes on: the profile is dropped, and
        // the player names a new one.
        if (isOffline && (!app.Game.Profile->NoSave || app.Game.IsDedicatedServer)) co_return false;
    }
}

// Makes sure that there is a profile, and that it is saved, also if the player has not told a name. On a server, where
// nobody sits, a new profile for the account of the command line is only saved if it has signed in.
static void SettlePlayer(CGameCtnApp& app)
{
    CGamePlayerProfile* const named = app.Game.Profile ? nullptr : FindNamedProfile(app, false);
    if (named) SetAndRememberProfile(app, *named);
    if (!app.Game.Profile) CreateDefaultCurrentProfile(app);
    const bool isOfServer = !GetOption(app, "/profile").empty() && !GetServerProfile();
    if (!app.Game.IsDedicatedServer || isOfServer) app.Game.Profile->NoSave = false;
    const CFastStringInt nickName = app.CommandLine.GetOptionText("/nickname");
    if (IsLongEnough(StripStyleCodes(nickName), 1)) app.Game.Profile->EnsureAccountSettings().SetNickName(nickName);
    ApplyCurrentProfile(app);
}

// The steps of the start.

static void ShowNews(const CGameCtnApp& app, std::string_view setting)
{
    const CGameMasterServer* const server = app.Game.MasterServer.Get();
    const SGameNamedValue* const page = server ? server->FindOnlineSetting(setting) : nullptr;
    app.SystemOverlay->SetTavokLiveSubPage(page ? Widen(page->Text) : CFastStringInt());
}

static void StartAdvertising(CGameCtnApp& app)
{
    CGameAdvertising* const ads = app.Advertising.Get();
    if (!ads || ads->IsInitialised()) return;
    app.Game.Advertising = ads;
    ads->FindServer = [session = CMwNodLink(app.Network.Get())]() -> const CGameNetServerInfo* {
        return session && session->IsInNetworkGame && !session->IsServer ? session->ServerInfo.Get() : nullptr;
    };
    const CGamePlayerProfile* const profile = app.Game.Profile.Get();
    const auto account = profile ? profile->AccountSettings : nullptr;
    ads->Init(app.Viewport.Get(), account ? account->OnlineLogin : "", account ? account->OnlinePath : u"",
              app.Game.MasterServer.Get());
}

static CMwRoutine LoadContent(CGameCtnApp& app)
{
    const auto message = app.BasicDialogs->DoWaitMessage(
        { .Message = Translated(u"Please wait, loading..."), .HasProgress = true, .Abort = u"Cancel" });
    const CShownDialog waiting(*app.BasicDialogs, message);
    app.Flow->ContentLoadingMessage = message;
    co_await NextFrame();
    co_await InstallPacksAfterProfiles(&app);
    co_await app.InitAfterProfiles();
}

static CMwRoutine Welcome(CGameCtnApp& app)
{
    if (app.Game.IsDedicatedServer) co_return;
    app.Sounds->PlayInterfaceSound(kSoundDrovaSphereStartUp);
    app.Menus->Part<CMainPage>().MenuStartUp();
    app.Menus->Part<CFilesUpdateDialog>().RegisterAsUpdatePage();
}

// Shows the slides of the intro. To be called after LoadContent, because replays among the slides need maps, which need
// the content.
static CMwRoutine ShowIntro(CGameCtnApp& app)
{
    app.CloseMenus();
    co_await ShowIntroSlides(app);
}

// Fetches the player's online profile, at the start and later, and what the master server has for the current title.
static CMwRoutine TakeOnlineProfile(CGameCtnApp& app)
{
    co_await app.Flow->GetOnlineProfileFromInternet();
    if (const CMwId title = app.GetCurrentTitleId(); title.IsAssigned() && app.Game.MasterServer) {
        app.Game.MasterServer->Title = title.GetText();
        co_await GetTitleInfosFromInternet(app);
        app.Scores->StartUpdateLadderScores();
    }
    app.SaveCurrentProfile();
}

static CMwRoutine GoOnline(CGameCtnApp& app)
{
    co_await app.Flow->GetInfosOnConnection();
    StartCheckBuddiesState(app);
}

static CMwRoutine FindPlayer(CGameCtnApp& app, bool& isOnline)
{
    // Tells the player which profiles could not be loaded. Otherwise the player would miss the scores without knowing
    // why.
    for (const auto& [name, why] : ListUnreadableProfiles(app))
        co_await ShowMessage(app.BasicDialogs,
                             FormatArgs(Translated(u"Could not load the profile \"%1\".", why), { Widen(name) }));
    const bool isOffline = !co_await FindMasterServer(app);
    // Installs the packs of files that pages of the in-game web may show.
    if (SGameDrovalinkWeb* const web = SGameDrovalinkWeb::s_Web) web->InstallDrovalinkResourcePacks(true);
    ShowNews(app, "TavokLiveFrameBeforeProfile");
    isOnline = co_await ChoosePlayerAndAccount(app, isOffline);
    SettlePlayer(app);
    if (isOnline)
        co_await TakeOnlineProfile(app);
    else
        app.SaveCurrentProfile();
    co_await app.Flow->WaitForDiskWarning();
}

static CMwRoutineOf<bool> SignIn(CGameCtnApp& app)
{
    const bool isOnline = co_await FindMasterServer(app) &&
                          co_await SettleAccount(app, !app.Game.IsDedicatedServer, false) == EAccount::Settled;
    ApplyCurrentProfile(app);
    if (!isOnline) co_return false;
    co_await TakeOnlineProfile(app);
    ShowNews(app, "TavokLiveFrame");
    co_await GoOnline(app);
    co_return app.Game.IsConnectedToMasterServer;
}

CMwRoutineOf<bool> SignInFromMenus(CGameCtnApp& app)
{
    constexpr const char16_t* kQuestion = u"You are not connected to an online account.";
    if (app.Game.IsDedicatedServer || !app.Game.Profile) co_return false;
    if (app.Game.MasterServer && app.Game.MasterServer->Servers.empty()) { // there is nothing to connect to
        co_await ShowMessage(app.BasicDialogs, Translated(kQuestion));
        co_return false;
    }
    if (!co_await Ask(app, kQuestion, u"Connect", u"Stay offline")) co_return false;
    app.SignOut(); // from the former account, if there was one
    {
        const CShownDialog waiting(
            *app.BasicDialogs,
            app.BasicDialogs->DoWaitMessage({ .Message = Translated(u"Please wait..."), .Abort = u"Cancel" }));
        co_await WaitUntil([&] { return !app.Game.IsConnectedToMasterServer || waiting.IsWaitCancelled(); });
    }
    if (app.Game.IsConnectedToMasterServer) co_return false; // the player does not want to wait; signing out goes on

    ApplyCurrentProfile(app); // a player who has left an account has another login now
    if (!app.Game.Profile->HasOnlineAccount()) ForgetGivenAccount(app);
    // Begins at the server of the account again, which may only have refused a mistyped password.
    if (CGameMasterServer* const server = app.Game.MasterServer.Get()) server->ForgetFailures();
    co_return co_await SignIn(app);
}

CMwRoutine KeepServerSignedIn(CGameCtnApp& app)
{
    constexpr u32 kPause = 60'000, kDay = 86'400'000;
    const auto hasAccount = [&] {
        return app.Game.Profile && (app.Game.Profile->HasOnlineAccount() || !GetOption(app, "/login").empty());
    };
    for (u32 pause = kPause;;) {
        co_await WaitUntil([] { return false; }, std::exchange(pause, kPause));
        if (app.Game.IsConnectedToMasterServer || !hasAccount() || co_await SignIn(app)) continue;
        const CGameMasterServer* const server = app.Game.MasterServer.Get();
        // If the account's own master server refuses the login, the next try is a day later. Others may not know it.
        const CFastString& own = app.Game.Profile->EnsureAccountSettings().LastUsedMSAddress;
        if (server && IsLoginRefused(server->LastError) && (own.empty() || own == server->ServerAddr)) pause = kDay;
    }
}

// An error in a step ends this step alone. Nobody comes to the menus without a profile.
CMwRoutine RunStartUp(CGameCtnApp& app)
{
    g_LogsFileNameAdvice = true;
    const auto run = [](CMwRoutine step) { return RunGuarded(std::move(step), "The start goes on"); };
    bool isOnline = false;
    app.Flow->SetGameState(kStateStartUp);
    co_await run(Welcome(app));
    co_await run(CheckCacheSize(&app));
    co_await run(LoadStartUpData(&app));
    co_await run(FindPlayer(app, isOnline));
    // SettlePlayer is called once more, because an error may have ended FindPlayer before its own call, and because the
    // online profile may have replaced the name from the option /nickname.
    SettlePlayer(app);
    ForgetOptions(app, { "/nickname" });
    StartAdvertising(app);
    ShowNews(app, "TavokLiveFrame");
    co_await run(LoadContent(app));
    ApplyCurrentProfile(app); // the profile is applied again, because the content includes the player's skins
    if (isOnline) co_await run(GoOnline(app));
    co_await run(ShowIntro(app));
    if (co_await app.Flow->AfterStartUp()) co_await QuitGame(app);
    app.LinkHandler->StartCmdLineUrlProcessing();
}
