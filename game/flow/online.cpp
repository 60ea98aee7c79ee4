// The player's way online, as the start-up takes it.
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/online/master_server.h"
#include "game/profile/profile.h"
#include "game/session/account/going_online.h"
#include "game/session/account/profile_chunks.h"
#include "game/session/network.h"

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
