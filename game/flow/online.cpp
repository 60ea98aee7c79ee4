// The player's way online, as the start-up takes it, and back.
#include "game/flow/online.h"

#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/online_scores.h"
#include "game/online/master_server.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/session/account/going_online.h"
#include "game/session/account/profile_chunks.h"
#include "game/session/ctn_network.h"
#include "game/session/web/web_resources.h"

CMwRoutineOf<bool> CGameFlow::ConnectToInternet(std::function<bool()> isCancelled)
{
    const CMwNodRef<CGameMasterServer> server = App.Game.MasterServer.Get();
    if (!server || !App.Network) co_return false;
    const auto& settings = App.Network->Settings;
    const CFastStringInt error =
        co_await server->GetMSConnectionAndGameParams(settings.DownloadRate, settings.UploadRate, isCancelled);
    co_return error.empty() && !isCancelled();
}

CMwRoutineOf<bool> CGameFlow::IdentifyOnInternet()
{
    if (!App.Game.MasterServer) co_return false;
    co_return bool(co_await MainLoop_InternetConnect(App.Game.IsServer, {}));
}

// The newer one of each part wins.
CMwRoutine CGameFlow::GetOnlineProfileFromInternet()
{
    const CMwNodRef<CGameMasterServer> server = App.Game.MasterServer.Get();
    const CMwNodRef<CGamePlayerProfile> profile = App.Game.Profile.Get();
    const auto request = server && profile ? server->GetOnlineProfile(0) : nullptr;
    if (!request || !co_await AskMasterServer(request)) co_return;
    server->CopyOnlineProfile(*profile);
    co_await SynchronizeProfileChunks(profile, {}, request->Answer);
}

// Leaving.

static CMwRoutine SendStatistics(CGameCtnApp& app, CMwNodRef<CGamePlayerProfile> profile)
{
    const CMwNodLink<CGameMasterServer> server = app.Game.MasterServer;
    std::vector<SGamePageTime> noPages;
    const auto* const session = dynamic_cast<const CGameCtnNetwork*>(app.Network.Nod());
    auto& pages = session && session->WebResources ? session->WebResources->PageTimes : noPages;
    if (const auto request = server->SendPlayerStats(*profile, pages)) co_await AskMasterServer(request);
    const std::vector<SGameMedalCount> medals = app.Scores->CollectAllCampaignMedalCounters();
    if (server && !medals.empty()) co_await AskMasterServer(server->SendMedals(medals));
}

CMwRoutine DisconnectFromTitle(CGameCtnApp& app, CFastString title, u32 updateMode)
{
    const CMwNodLink<CGameMasterServer> server = app.Game.MasterServer;
    const CMwNodRef<CGamePlayerProfile> profile = app.Game.Profile.Get();
    if (!profile || profile->NoSave || !server || !server->IsConnected) co_return;
    if (!title.empty()) co_await SendStatistics(app, profile);
    if (!server) co_return;
    CGamePlayerProfile::SUpload upload = profile->CollectChunksToUpload(title);
    if (upload.Chunks.empty() && upload.Removed.empty()) co_return;
    if (!server->HasFeature("OnlineProfileChunks")) upload = {};
    server->SubscribeNickNameNew = profile->EnsureAccountSettings().NickName;
    SetPackedTimeUtcNow(server->ProfileUpdateTime);
    co_await AskMasterServer(server->UpdateOnlineProfile(*profile, upload, updateMode));
}

CMwRoutine DisconnectFromInternet(CGameCtnApp& app)
{
    constexpr u32 kForGood = 3;
    const CMwNodLink<CGameMasterServer> server = app.Game.MasterServer;
    if (!server || !server->IsConnected) co_return;
    co_await DisconnectFromTitle(app, server->Title, kForGood);
    if (!server) co_return;
    server->Title.clear();
    co_await server->Disconnect();
}
