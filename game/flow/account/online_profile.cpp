#include "game/flow/account/online_profile.h"

#include "core/text/format.h"
#include "game/application/flow.h"
#include "game/application/profiles/profiles.h"
#include "game/application/server_wait.h"
#include "game/application/translated.h"
#include "game/dialogs/player/choose_league.h"
#include "game/menus/ctn_menus.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/stations.h"
#include "game/scores/league_manager.h"
#include "game/session/account/profile_chunks.h"
#include "system/config/config.h"

// Keeps the player's profile the same here and on the master server.

namespace {

using FServer = CMwNodRef<CGameMasterServer>;
using FProfile = CMwNodRef<CGamePlayerProfile>;

// Sends a request, and shows a message until the answer comes. A dedicated server shows no message.
CMwRoutineOf<SGameMasterResult> Ask(CGameCtnApp& app, CMwNodRef<CGameMasterServerRequest> request,
                                    std::u16string_view message = u"Please wait...")
{
    return app.Game.IsDedicatedServer ? AskMasterServer(request) : AskBehindMessage(app.BasicDialogs, request, message);
}

u32 GetLastOpenedStartPage(const CGameCtnApp& app) { return app.Config ? app.Config->LastOpenedStartPage : 0; }

// Lets the player choose a zone, because the master server asks for one.
CMwRoutine ChooseZone(CGameCtnApp& app, FServer server)
{
    if (!server->ZoneMessage.empty()) co_await ShowMessage(app.BasicDialogs, server->ZoneMessage);
    server->LeaguesManager->ClearUpdateTime();
    for (;;) {
        const CMwNodRef<CGameLeague> zone = co_await DialogChooseLeague(app.Menus, true);
        if (!zone) co_return;
        const CFastStringInt path = zone->GetPathAndName();
        if (!co_await AskYesNo(app.BasicDialogs,
                               { FormatArgs(Translated(u"Your zone will be\n%1.\nAre you sure?"), { path }) }))
            continue;
        const SGameMasterResult end =
            co_await Ask(app, server->MoveFromLeague(path), u"Please wait, we are updating your zone...");
        if (end) co_return;
        const CFastStringInt reason = end.Text.empty() ? Translated(u"Unknown error") : end.Text;
        if (!co_await AskYesNo(app.BasicDialogs, { FormatArgs(Translated(u"An error occurred:\n%1"), { reason }),
                                                   Translated(u"Retry"), Translated(u"Give up") }))
            co_return;
    }
}

CMwRoutine Synchronize(CGameCtnApp& app, FProfile profile, CFastString title, std::vector<SProfileChunkInfo> online)
{
    std::optional<CShownDialog> shown;
    if (!app.Game.IsDedicatedServer)
        shown.emplace(*app.BasicDialogs,
                      app.BasicDialogs->DoWaitMessage(
                          { .Message = Translated(u"Synchronizing profile..."), .Abort = Translated(u"Cancel") }));
    co_await SynchronizeProfileChunks(std::move(profile), std::move(title), std::move(online),
                                      [&] { return shown && shown->IsWaitCancelled(); });
}

// Asks whether the player wants to use one of the `left` changes of the nickname that the master server still allows.
// Returns false without a question if `left` is not positive, or on a dedicated server.
CMwRoutineOf<bool> MayUseNickNameChange(CGameCtnApp& app, s32 left)
{
    if (left <= 0 || app.Game.IsDedicatedServer) co_return false;
    const CFastStringInt cost =
        left == 1 ? Translated(u"This will use your $<$f00LAST$> online nickname modification.\nAre you sure you want "
                               u"to update your nickname for the last time?")
                  : FormatArgs(Translated(u"This will modify your nickname, but you only have $<$0f0%1$> online "
                                          u"modifications remaining.\nAre you sure you want to update your nickname?"),
                               { Widen(std::to_string(left)) });
    co_return co_await AskConsent(
        app.BasicDialogs, { Translated(u"We will update your online profile from your local profile that you have "
                                       u"updated offline.") +
                            cost + Translated(u"\n(if you select no, other information will be updated anyway)") });
}

// Returns the nickname and the choice to get news, each only if the master server has not confirmed it yet.
SOnlineProfileChange FindOfflineChanges(const CGamePlayerProfileChunk_AccountSettings& account)
{
    SOnlineProfileChange changes;
    if (account.Logins->UnsentChoices.NickName) changes.NickName = account.NickName;
    if (account.Logins->UnsentChoices.ReceiveNews) changes.AcceptsNews = account.ReceiveNews;
    return changes;
}

void KeepOfflineChanges(CGamePlayerProfileChunk_AccountSettings& account, const SOnlineProfileChange& changes)
{
    if (!changes.NickName.empty()) account.SetNickName(changes.NickName);
    if (changes.AcceptsNews) account.ReceiveNews = *changes.AcceptsNews;
}

CMwRoutine SendOfflineChanges(CGameCtnApp& app, FServer server, FProfile profile, SOnlineProfileChange changes)
{
    const s32 changesLeft = profile->EnsureAccountSettings().OnlineRemainingNickNamesChangesCount;
    const CFastStringInt& known = server->OnlineProfile.NickName;
    // if the master server knows no nickname yet, the new one does not count as a change
    const bool isFree = known.empty();
    const bool isSame = changes.NickName.empty() || changes.NickName == known;
    if (!isFree && (isSame || !co_await MayUseNickNameChange(app, changesLeft))) changes.NickName.clear();
    changes.Date = server->OnlineProfile.GetDateForChange();
    constexpr u32 kByLogin = 2;
    co_await Ask(app, server->UpdateOnlineProfile(*profile, {}, kByLogin, changes));
}

CMwRoutineOf<SGameMasterResult> SendStation(CGameCtnApp& app, FServer server, std::shared_ptr<SGameStationDesc> station)
{
    const auto request = server->UpdateDrovaSphereStationInfos(std::move(station));
    return app.Game.IsDedicatedServer
               ? AskMasterServer(request)
               : AskUntilCancelled(app.BasicDialogs, Translated(u"Updating station..."), request);
}

// Sends the stations that the player has changed offline.
CMwRoutine SendStations(CGameCtnApp& app, FServer server, FProfile profile)
{
    auto& stations = *profile->Get<CGamePlayerProfileChunk_DrovaSphereStations>();
    auto& unsent = profile->EnsureAccountSettings().Logins->UnsentChoices.StationIds;
    for (const s32 id : std::vector(unsent)) {
        const s32 place = stations.FindStation(id);
        if (place < 0 || co_await SendStation(app, server, stations.GetStations()[size_t(place)]))
            std::erase(unsent, id);
    }
}

} // namespace

CMwRoutine CGameFlow::GetOnlineProfileFromInternet()
{
    const FServer server = App.Game.MasterServer.Get();
    const FProfile profile = App.Game.Profile.Get();
    if (!server || !profile) co_return;
    if (server->LeaguesManager->IsCacheExpired()) co_await Ask(App, server->GetLeagues());
    App.Game.WorldZones = server->LeaguesManager.Get();

    const auto request = server->GetOnlineProfile(GetLastOpenedStartPage(App));
    co_await Ask(App, request.Get());
    if (!server->AreChunksKnown({})) co_return; // without an answer of the master server the profile stays as it is
    if (server->MustChooseZone && !App.Game.IsDedicatedServer && !profile->NoSave && App.Menus)
        co_await ChooseZone(App, server);
    const SOnlineProfileChange changes = FindOfflineChanges(profile->EnsureAccountSettings());
    server->CopyOnlineProfile(*profile);
    CleanTitleProfileChunks(*profile);
    co_await Synchronize(App, profile, {}, std::move(request->Answer));
    if (!server->ProfileMessage.empty() && !App.Game.IsDedicatedServer)
        co_await ShowMessage(App.BasicDialogs, server->ProfileMessage);
    // Changes in a profile with `NoSave` do not count: the program has made this profile by itself, or is a dedicated
    // server that only signs in with it.
    if (profile->NoSave) server->OnlineProfile.HasOfflineChanges = false;
    if (server->OnlineProfile.HasOfflineChanges) co_await SendOfflineChanges(App, server, profile, changes);
    // Synchronize can load account settings that another computer has uploaded, and that are older than the online
    // profile. So the online profile is copied again.
    server->CopyOnlineProfile(*profile);
    if (server->OnlineProfile.HasOfflineChanges) KeepOfflineChanges(profile->EnsureAccountSettings(), changes);
    co_await SendStations(App, server, profile);
    ApplyCurrentProfile(App);
}

CMwRoutine GetTitleInfosFromInternet(CGameCtnApp& app, std::function<bool()> isCancelled)
{
    const FServer server = app.Game.MasterServer.Get();
    const FProfile profile = app.Game.Profile.Get();
    if (!server || !server->IsConnected || !profile) co_return;
    const CFastString title = server->Title;
    const auto request = server->GetTitlePlayerInfos(GetLastOpenedStartPage(app));
    for (auto asking = AskMasterServer(request); asking.Resume(); co_await NextFrame())
        if (isCancelled && isCancelled()) request->Cancel();
    if (server->AreChunksKnown(title)) co_await Synchronize(app, profile, title, std::move(request->Answer));
    ApplyCurrentProfile(app);
    server->ResetPools();
    server->RequestLiveUpdate({ .EvenIfSignedOut = true });
}

CMwRoutineOf<bool> UpdateDrovaSphereStationInfos(CGameCtnApp& app, std::shared_ptr<SGameStationDesc> stationToSend)
{
    const FServer server = app.Game.MasterServer.Get();
    const FProfile profile = app.Game.Profile.Get();
    const auto setUnsent = [&](bool isUnsent) {
        if (!profile) return;
        auto& stations = profile->EnsureAccountSettings().Logins->UnsentChoices.StationIds;
        std::erase(stations, stationToSend->StationId);
        if (isUnsent) stations.push_back(stationToSend->StationId);
    };
    if (!server || !server->IsConnected) { // not signed in: the station is noted, and sent after the next sign-in
        setUnsent(true);
        co_return true;
    }
    const SGameMasterResult end = co_await SendStation(app, server, stationToSend);
    if (end) setUnsent(false);
    if (!end && end.Error != kNetCancelled && !app.Game.IsDedicatedServer)
        co_await ShowMessage(app.BasicDialogs, end.Text);
    co_return bool(end);
}
