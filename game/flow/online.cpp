// How the player goes online, at the start and later, and leaves again.
#include "game/flow/online.h"

#include "core/log.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/online_scores.h"
#include "game/application/profiles/profiles.h"
#include "game/flow/main_loop.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/system_overlay.h"
#include "game/online/master_server.h"
#include "game/online/online_message.h"
#include "game/players/buddy.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/chunks/letters.h"
#include "game/profile/identity.h"
#include "game/profile/profile.h"
#include "game/session/account/going_online.h"
#include "game/session/ctn_network.h"
#include "game/session/role.h"
#include "game/session/web/web_resources.h"
#include "net/master/errors.h"
#include "system/config/config.h"

#include <algorithm>

// Logs a step on a server, where nobody sits before the screen.
static void LogStep(const CGameCtnApp& app, const CFastString& line)
{
    if (app.Game.IsDedicatedServer) Log(line);
}

// Keeps the reason why the player could not go online, for tools that ask for it later. An empty `reason` clears it.
static void NoteFailure(CGameCtnApp& app, const CFastStringInt& reason)
{
    if (auto* const session = GetSession(app)) session->LastErrorText = reason;
    if (!reason.empty()) LogStep(app, "...ERROR: " + ToUtf8(reason));
}

// Finding the master server.

CMwRoutineOf<bool> CGameFlow::ConnectToInternet(std::function<bool()> isCancelled)
{
    const CMwNodRef<CGameMasterServer> server = App.Game.MasterServer.Get();
    if (!server || !App.Network) co_return false;
    if (server->IsEnabled) co_return true;
    NoteFailure(App, {});
    LogStep(App, "Connecting to master server...");
    ApplyNetRates(*App.Network);
    const auto& settings = App.Network->Settings;
    const CFastStringInt error =
        co_await server->GetMSConnectionAndGameParams(settings.DownloadRate, settings.UploadRate, isCancelled);
    if (isCancelled && isCancelled()) co_return false;
    NoteFailure(App, error);
    const CFastStringInt& message = error.empty() ? server->BeforeSignInMessage : error;
    if (!message.empty() && !App.Game.IsDedicatedServer) co_await ShowMessage(App.BasicDialogs, message);
    if (error.empty()) LogStep(App, server->KnowsNoMasterServer ? "...None is known." : "...OK");
    co_return true;
}

// Signing in.

void ForgetFormerAccount(CGamePlayerProfile& profile, const CGameMasterServer& server)
{
    auto& account = profile.EnsureAccountSettings();
    account.LadderResults.clear(); // the player of the former account has won these matches
    account.OnlineQuenzars = server.Quenzars.value_or(0);
    account.LastBuddiesUpdate = {}; // asks for the whole list of friends
    account.GroupsWarningShown = false;
    if (!account.IsOwnLogin(server.GetLogin())) { // who comes back to an account keeps friends and group
        account.DefaultGroupLogin.clear();
        while (!account.GetBuddies().empty()) account.RemoveBuddy(CFastString(account.GetBuddies()[0]->Login));
    }
    for (const auto& chunk : profile.GetChunks()) {
        chunk->IsSynchronizedFromMS = false;
        chunk->PackedUnansweredChecksums = 0;
        if (auto* const scores = NodAs<CGamePlayerProfileChunk_GameScores>(chunk.Get())) {
            scores->LoadIfNeeded();
            scores->ForgetAccount();
        }
        if (auto* const maps = NodAs<CGamePlayerProfileChunk_ChallengesScores>(chunk.Get())) {
            maps->LoadIfNeeded();
            maps->ForgetAccount();
        }
    }
    profile.ClearRemovedChunks(profile.CollectChunksToUpload({}).Removed);
}

// Sorts out letters that were sent to an account which the player has left. They wait in the profile until the player
// uses that account again. Such letters still come, because a player who leaves an account is signed out a little
// later.
static void SetLateLettersAside(CGamePlayerProfile& profile)
{
    using FLetters = CGamePlayerProfileChunk_Letters;
    auto& account = profile.EnsureAccountSettings();
    for (const auto& [letters, aside] :
         { std::pair(&account.InboxMessages, &FLetters::New), { &account.ReadMessages, &FLetters::Read } })
        for (const auto& letter : std::exchange(*letters, {})) {
            CFastString& receiver = letter->ReceiverLogin;
            if (receiver.empty()) receiver = account.OnlineLogin;
            FLetters* const former = receiver == account.OnlineLogin ? nullptr : FindStashedMessages(profile, receiver);
            (former ? former->*aside : *letters).push_back(letter);
        }
}

static void RememberLogin(CGameCtnApp& app, const CGameMasterServer& server)
{
    if (CGamePlayerProfile* const profile = app.Game.Profile.Get()) {
        auto& account = profile->EnsureAccountSettings();
        const SGameNamedValue* const waitingTime = server.FindOnlineSetting("WaitingTime");
        account.IsQueueRequired = !waitingTime || waitingTime->Value != 0;
        account.LastUsedMSAddress = server.ServerAddr;
        account.LastUsedMSPath = server.ServerPath;
        if (!EqualsNoCase(account.OnlineLogin, server.GetLogin())) {
            ForgetFormerAccount(*profile, server);
            // The inbox already has the first letters to the new account, so SetLateLettersAside sorts it.
            auto inbox = std::exchange(account.InboxMessages, {});
            if (account.HasOnlineAccount()) RemoveAccountFromProfile(*profile);
            account.InboxMessages = std::move(inbox);
        }
        account.SetAccount(server.GetLogin());
        SetLateLettersAside(*profile);
        RestoreMessages(*profile);
        // Letters can wait here unannounced: the last ones often come while the player leaves.
        if (!account.InboxMessages.empty())
            app.SystemOverlay->SetToolBarForced(true, CGameSystemOverlay::kForcedByNewMessages);
        account.SetPassword(server.Pass);
        account.SetLastSessionId(server.Session);
        app.SaveCurrentProfile();
    }
    if (!app.Config) return;
    CSystemConfig& config = *app.Config;
    config.Change(&CSystemConfig::NetworkLastUsedMSAddress, server.ServerAddr);
    config.Change(&CSystemConfig::NetworkLastUsedMSPath, server.ServerPath);
    auto names = config.ProfileNames;
    if (server.ReturnedProfileName.empty() || std::ranges::find(names, server.ReturnedProfileName) != names.end())
        return;
    names.push_back(server.ReturnedProfileName);
    config.Change(&CSystemConfig::ProfileNames, names);
}

CMwRoutineOf<bool> CGameFlow::IdentifyOnInternet()
{
    const CMwNodRef<CGameMasterServer> server = App.Game.MasterServer.Get();
    if (!server || !server->IsEnabled) co_return false;
    NoteFailure(App, {});
    // Even if the master server has refused the player the last time, it may accept the player now.
    server->MustStayOffline = false;
    const bool isSilent = App.Game.IsDedicatedServer;
    const CMwNodRef<CGamePlayerProfile> profile = App.Game.Profile.Get();
    const CMwNodRef<CGamePlayerProfileChunk_AccountSettings> account(profile ? &profile->EnsureAccountSettings()
                                                                             : nullptr);
    const bool isAtFormerServer = co_await GoToServerOfAccount(isSilent);
    // The server may have moved or be gone. So the next try goes to the one of the settings file, the one after that to
    // the former one again, and so on.
    const auto leaveServer = [&] {
        if (!account) return;
        account->IsQueueRequired = true;
        server->SetFailed(account->LastUsedMSAddress, account->LastUsedMSPath, isAtFormerServer);
    };
    if (!co_await CheckMasterServerWaitingQueue(isSilent, false)) {
        if (server->LastError != 0) leaveServer();
        co_return true;
    }
    LogStep(App, "Identifying on master server...");
    const SGameMasterResult end =
        co_await MainLoop_InternetConnect(isSilent, isAtFormerServer ? account->GetLastSessionId() : CFastString());
    if (!server->IsConnected) {
        if (server->IsClosing) co_return true;
        if (end.Error != kNetCancelled) leaveServer(); // a player who cancels may only be impatient
        NoteFailure(App, end.Text.empty() ? u"Connection failed" : end.Text);
        if (!isSilent && account && IsLoginRefused(end.Error)) account->LoginValidated = false;
        co_return true;
    }
    RememberLogin(App, *server);
    if (const auto downloads = GetDownloads(App)) co_await downloads->CheckCustomFilesToDownload(isSilent);
    LogStep(App, "...OK");
    co_return true;
}

// Leaving.

static CMwRoutine SendStatistics(CGameCtnApp& app, CMwNodRef<CGamePlayerProfile> profile)
{
    const CMwNodLink<CGameMasterServer> server = app.Game.MasterServer;
    std::vector<SGamePageTime> noPages;
    const auto* const session = GetSession(app);
    auto& pages = session && session->WebResources ? session->WebResources->PageTimes : noPages;
    if (const auto request = server->SendPlayerStats(*profile, pages)) co_await AskMasterServer(request);
    const std::vector<SGameMedalCount> medals = app.Scores->CollectAllCampaignMedalCounters();
    if (server && !medals.empty()) co_await AskMasterServer(server->SendMedals(medals));
}

CMwRoutine DisconnectFromTitle(CGameCtnApp& app, CFastString title, u32 uploadOccasion)
{
    const CMwNodLink<CGameMasterServer> server = app.Game.MasterServer;
    const CMwNodRef<CGamePlayerProfile> profile = GetSignedInOrCurrentProfile();
    if (!profile || profile->NoSave || !server || !server->IsConnected) co_return;
    if (!title.empty()) co_await SendStatistics(app, profile);
    if (!server) co_return;
    CGamePlayerProfile::SUpload upload = profile->CollectChunksToUpload(title);
    std::erase_if(upload.Chunks, [&](const auto& chunk) { return !server->AreChunksKnown(chunk->GameName); });
    std::erase_if(upload.Removed, [&](const auto& chunk) { return !server->AreChunksKnown(chunk.GameName); });
    if (upload.Chunks.empty() && upload.Removed.empty()) co_return;
    if (!server->HasFeature("OnlineProfileChunks")) upload = {};
    co_await AskMasterServer(server->UpdateOnlineProfile(*profile, upload, uploadOccasion));
}

CMwRoutine DisconnectFromInternet(CGameCtnApp& app)
{
    constexpr u32 kForGood = 3;
    const CMwNodLink<CGameMasterServer> server = app.Game.MasterServer;
    if (!server || !server->IsConnected) co_return;
    co_await RunGuarded(DisconnectFromTitle(app, server->Title, kForGood), "Signing out goes on");
    if (!server) co_return;
    server->Title.clear();
    co_await server->Disconnect();
}
