#include "game/session/start.h"

#include "core/commands/cmd_buffer_core.h"
#include "game/application/ctn_app.h"
#include "game/online/master_server.h"
#include "game/session/ctn_network.h"
#include "system/config/config.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

// Whatever the game downloads and forgets, it never looks among what the user has put there.
TEST(NetworkStart, LeavesTheUserHisFiles)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    CInstallation files;
    const CMwNodRef<CSystemConfig> config(new CSystemConfig);
    config->FileTransferMaxCacheSize = 1000;
    const CMwNodRef<CGameCtnApp> app(new CGameCtnApp);
    app->SetConfig(config.Get());
    for (const char* name : { "notes", "x.tmp", "Media/long.txt" })
        files.Disk.Write(CFastString("user/") + name, "mine");
    for (const char* index : { "", "<packs version=\"99\"/>" }) {
        if (*index) app->CacheFolder->GetOrCreateFidByPath(u"checksum.txt")->WriteContent(index);
        CSystemFid* const code = app->CacheFolder->GetOrCreateFidByPath(u"DrovaCode\\old.zip");
        code->WriteContent("old");
        StartNetwork(*app);
        ASSERT_TRUE(app->Network);
        EXPECT_FALSE(code->Exists());
        EXPECT_EQ(app->OnlineGame, static_cast<CGameCtnNetwork*>(app->Network.Get()));
        EXPECT_EQ(app->Game.LocalPlayer.Nod(), app->Network->LocalPlayer.Nod());
        EndNetwork(*app);
        EXPECT_FALSE(app->OnlineGame);
        for (const char* name : { "notes", "x.tmp", "Media/long.txt" })
            EXPECT_EQ(files.Disk.Read(CFastString("user/") + name), "mine");
    }
}

TEST(NetworkStart, FasterLinesCarryMorePlayers)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    const CMwNodRef<CGameCtnApp> app(new CGameCtnApp);
    StartNetwork(*app);
    auto& network = static_cast<CGameCtnNetwork&>(*app->Network);
    network.MasterServer->IsConnected = network.MasterServer->IsPlayingOnline = true;
    for (const auto& [rate, players] :
         { std::pair(32767u, 8u), { 32768u, 10u }, { 0x3D8000u, 254u }, { 0x3E0000u, 255u } }) {
        network.Settings.UploadRate = rate;
        network.ResetForMenus();
        EXPECT_EQ(network.GetCtnServerInfo().Places.MaxPlayers, players) << rate;
    }
    EndNetwork(*app);
}
