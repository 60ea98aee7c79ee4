/*
 * Runs real sessions on a bare application and checks what they leave behind, which ports they
 * take and what they send. The tests share a pattern: create the global command buffer core, then
 * the application, call StartNetwork, change the session's state directly, and finish with
 * EndNetwork. Time is driven by hand through fixed steps and frames where a result depends on it.
 * Scripted web servers stand in for the router and for the web, so their recorded requests show
 * what the session asked for.
 */
#include "game/session/start.h"

#include "core/commands/cmd_buffer_core.h"
#include "game/application/ctn_app.h"
#include "game/online/ctn_server_info.h"
#include "game/online/master_server.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/session/ctn_network.h"
#include "game/session/file_transfer.h"
#include "game/session/game_server.h"
#include "game/session/messages/playground_form.h"
#include "game/session/play/players_ui.h"
#include "game/session/role.h"
#include "net/http/upnp.h"
#include "net/socket/address.h"
#include "system/config/config.h"
#include "system/file_operations.h"
#include "system/packs/pack_desc.h"
#include "system/packs/pack_manager.h"
#include "tests/installation.h"
#include "tests/router.h"
#include "tests/write_zip.h"

#include <gtest/gtest.h>

#include <utime.h>

// The game deletes downloads that it no longer needs, but never looks for them among the user's own files.
TEST(NetworkStart, DeletesOldDownloadsButNoUserFiles)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    CInstallation files;
    const CMwNodRef<CSystemConfig> config(new CSystemConfig);
    config->FileTransferMaxCacheSize = 1000;
    const CMwNodRef<CGameCtnApp> app(new CGameCtnApp);
    app->SetConfig(config.Get());
    for (const char* name : { "notes", "x.tmp", "Media/long.txt" })
        files.Disk.Write(CFastString("user/") + name, "mine");
    // An empty index is not written, so that pass runs StartNetwork without a checksum.txt from
    // this loop, and the other pass with one. The outcome must be the same.
    for (const char* index : { "", "<packs version=\"99\"/>" }) {
        if (*index) app->CacheFolder->GetOrCreateFidByPath(u"checksum.txt")->WriteContent(index);
        const CMwNodRef<CSystemFid> code = app->CacheFolder->GetOrCreateFidByPath(u"DrovaCode\\old.zip");
        code->WriteContent("old");
        // Zero-initialized, so utime sets both the access time and the write time of old.zip to
        // the start of the Unix epoch.
        const utimbuf longAgo{};
        utime(HostPath(code->GetFullFileName()).c_str(), &longAgo);
        const CMwNodRef<CSystemFid> fresh = app->CacheFolder->GetOrCreateFidByPath(u"DrovaCode\\new.zip");
        fresh->WriteContent("new");
        SetFileLastWriteTime(fresh->GetFullFileName(), 1); // a download has the date that its server tells
        StartNetwork(*app);
        // Has to stop the test on failure, because the checks below dereference the session.
        ASSERT_TRUE(app->Network);
        EXPECT_FALSE(code->Exists());
        EXPECT_TRUE(fresh->Exists()) << "for another program";
        EXPECT_EQ(app->NetworkGameServices, static_cast<CGameCtnNetwork*>(app->Network.Get()));
        EXPECT_EQ(app->Game.LocalPlayer.Nod(), app->Network->LocalPlayer.Nod());
        EndNetwork(*app);
        // The application outlives the session here, so EndNetwork must also clear this second way
        // to reach it.
        EXPECT_FALSE(app->NetworkGameServices);
        for (const char* name : { "notes", "x.tmp", "Media/long.txt" })
            EXPECT_EQ(files.Disk.Read(CFastString("user/") + name), "mine");
    }
}

TEST(NetworkStart, MaxPlayersDependsOnTheUploadRate)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    const CMwNodRef<CGameCtnApp> app(new CGameCtnApp);
    StartNetwork(*app);
    auto& network = static_cast<CGameCtnNetwork&>(*app->Network);
    // The upload rate counts only on the Internet. Setting both flags by hand puts the session
    // there without contacting a master server.
    network.MasterServer->IsConnected = network.MasterServer->IsPlayingOnline = true;
    // The expected numbers fit 8 places plus 2 for each full 32768 of upload rate, up to 255.
    // 32767 holds no full step and gives 8. 0x3D8000 holds 123 steps, so 8 + 246 = 254. 0x3E0000
    // holds 124, which would make 256 and is cut to 255.
    for (const auto& [rate, players] :
         { std::pair(32767u, 8u), { 32768u, 10u }, { 0x3D8000u, 254u }, { 0x3E0000u, 255u } }) {
        network.Settings.UploadRate = rate;
        network.ResetForMenus();
        EXPECT_EQ(network.GetCtnServerInfo().Places.MaxPlayers, players) << rate;
    }
    EndNetwork(*app);
}

// A player who plays alone leaves the usual ports free. A dedicated server on the same computer, or another player's
// server behind the same router, needs them.
TEST(NetworkStart, UsesTheConfiguredPortsOnlyForNetworkGames)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    const CMwNodRef<CGameCtnApp> app(new CGameCtnApp);
    // Looks the session up on each call, because the test starts a second one. It must not be
    // called between EndNetwork and the next StartNetwork, when app->Network is empty.
    const auto getPort = [&] { return app->Network->Server->Info->LocalTcp.Port; };
    const CMwNodRef<CSystemConfig> config(new CSystemConfig);
    config->NetworkServerPort = 0;
    app->SetConfig(config.Get());
    StartNetwork(*app);
    // The rest of the test configures a port that is free: that of this first session, which EndNetwork closes.
    config->NetworkServerPort = getPort();
    EndNetwork(*app);

    core->IsEnabled = true;
    CScriptedWebServer router(AnswerAsRouter);
    // Waits for the pending router requests first, then takes the recorded ones out of the log.
    // Each count therefore covers just the time since the previous count, whichever text that one
    // looked for.
    const auto count = [&](const char* wanted) {
        EXPECT_TRUE(app->Network->UPnP->WaitUntilDone(10000));
        return std::ranges::count_if(router.TakeRequests(),
                                     [&](const std::string& request) { return request.find(wanted) != request.npos; });
    };
    const auto countMappings = [&] { return count("#AddPortMapping"); };
    StartNetwork(*app);
    app->Network->Settings.UsesUPnP = true;
    // Replaces the UPnP client before anything is hosted, so that the port mappings go to the
    // scripted router.
    app->Network->UPnP = new CNetUPnP(router.GetUrl() + "/description.xml");
    // StartNetwork opens the session with EPorts::Any, so the configured port stays unused even
    // though it is free.
    EXPECT_NE(getPort(), config->NetworkServerPort);
    // The second visit shows that the same session can take the configured ports again after it
    // has given them up.
    for (int visit = 0; visit < 2; ++visit) {
        ASSERT_TRUE(EnableNetwork(*app->Network, true));
        EXPECT_EQ(getPort(), config->NetworkServerPort);
        // Opening the configured ports is not enough to forward them; that waits for SetHosting.
        EXPECT_EQ(countMappings(), 0);
        SetHosting(*app->Network, true);
        EXPECT_EQ(countMappings(), 3) << "files come through one of their own";
        // The ports are forwarded again from time to time, because a router that was restarted has forgotten them.
        core->SetFixedStep(true, 3'600'000);
        // The fixed step makes this single frame last an hour, 3,600,000 ms, so the renewal falls
        // due without real waiting.
        core->Frame();
        EXPECT_EQ(countMappings(), 3);
        // The router gives this computer another address, but still forwards the ports to the former one.
        CNetServerInfo& info = *app->Network->Server->Info;
        // Changes the address but passes the current ports back in, so the address alone makes the
        // old mappings outdated.
        info.SetAddresses(SockAddrFromOctets(10, 250, 251, 252).Ip, info.LocalTcp.Port, info.LocalUdp.Port);
        // The step is still an hour, so the mappings are due for another look in this frame.
        core->Frame();
        EXPECT_EQ(count("#DeletePortMapping"), 3);
        // After a step of just 10 ms no renewal is due, so the frame must not add mappings.
        core->SetFixedStep(true, 10);
        core->Frame();
        EXPECT_EQ(countMappings(), 0);
        SetHosting(*app->Network, false);
        ASSERT_TRUE(EnableNetwork(*app->Network, true, EPorts::Any));
        EXPECT_NE(getPort(), config->NetworkServerPort);
        EXPECT_EQ(countMappings(), 0);
    }
    EndNetwork(*app);
}

// The address of the router and the speed of the line only matter on the Internet.
TEST(NetworkStart, PublicAddressIsUsedOnlyOnTheInternet)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    const CMwNodRef<CGameCtnApp> app(new CGameCtnApp);
    StartNetwork(*app);
    CGameNetwork& network = *app->Network;
    network.MasterServer->IsConnected = true;
    network.MasterServer->ReturnedIP = "80.1.2.3";
    // Zeros keep the test off the usual ports, which another program may hold.
    network.Config.TcpPort = network.Config.UdpPort = network.Config.P2PPort = 0;
    ASSERT_TRUE(EnableNetwork(network, true));
    // Both passes use one session and differ only in IsPlayingOnline, so SetHosting has to consult
    // the flag anew each time.
    for (const bool isOnInternet : { false, true }) {
        network.MasterServer->IsPlayingOnline = isOnInternet;
        SetHosting(network, true);
        EXPECT_EQ(network.LocalPlayer->Address.Ip == SockAddrFromOctets(80, 1, 2, 3).Ip, isOnInternet);
        EXPECT_EQ(network.FileTransfer->UploadRate == network.Settings.UploadRate, isOnInternet);
        SetHosting(network, false);
    }
    EndNetwork(*app);
}

TEST(NetworkStart, RestoresTheTagSelectionOfTheProfile)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    CInstallation files;
    files->OnRegistered();
    const CMwNodRef<CGameCtnApp> app(new CGameCtnApp);
    StartNetwork(*app);
    files.Disk.Write("user/tags.zip", ZipOf({ { "tags.xml", R"(<tags><login>ada</login>
        <tag><name>first</name><type>1</type><deliverer>Bob</deliverer><image>a.tga</image></tag>
        <tag><name>gold</name><type>2</type><deliverer>Bob</deliverer><image>a.tga</image></tag></tags>)" } }));
    const CMwNodRef<CGamePlayerProfile> profile(new CGamePlayerProfile);
    app->Game.Profile = profile.Get();
    // The saved selection knows one tag, "gold", at index 0, while tags.xml lists it second.
    // Restoring must therefore match by name and turn the shown index 0 into 1.
    profile->EnsureAccountSettings().TagSelection = { .Entries = { { "gold", true } }, .Shown = { 0 } };
    CGamePlayerInfo& player = *app->Game.LocalPlayer;
    player.SetLogin("ada");
    CSystemPackManager& packs = *CSystemPackManager::s_Instance;
    CSystemPackDesc& pack = packs.GetPackDescForFid(*files->GetUserFolder()->GetFidByPath(u"tags.zip"));
    // Set by hand, since the test writes the archive itself instead of downloading it.
    pack.IsValid = true;
    player.SetTagsPack(&pack);
    app->Network->Config.TcpPort = app->Network->Config.UdpPort = app->Network->Config.P2PPort = 0;
    ASSERT_TRUE(EnableNetwork(*app->Network, true));
    app->Network->Tick();
    // Guards the access to Entries[1] below and shows that the pack was read by the end of this
    // one tick.
    ASSERT_EQ(player.GetTags().size(), 2u);
    EXPECT_EQ(player.TagSelection.Shown, (std::vector<u32>{ 1 }));
    EXPECT_TRUE(player.TagSelection.Entries[1].Flag);
    EndNetwork(*app);
}

TEST(NetworkStart, ReturningToTheMenusClearsServerPages)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    const CMwNodRef<CGameCtnApp> app(new CGameCtnApp);
    StartNetwork(*app);
    auto& network = static_cast<CGameCtnNetwork&>(*app->Network);
    CGameNetFormPlayground form(CGameNetFormPlayground::Page);
    form.PageShown.Xml = "<drovalink><frame/></drovalink>";
    network.PlayersUI->Pages.Take(form);
    // Proves that the page was stored; otherwise the later check for an empty list could pass
    // without any clearing.
    EXPECT_EQ(network.PlayersUI->Pages.Get().size(), 1u);
    network.ResetForMenus();
    EXPECT_TRUE(network.PlayersUI->Pages.Get().empty());
    EndNetwork(*app);
}

// Signs and songs that a map needs are fetched from the web, also while the player is in no game with others.
TEST(NetworkStart, FetchesMissingMapContentFromTheWeb)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    CInstallation files;
    files->OnRegistered();
    // Answers any request with "song", the very text whose SHA-256 identifies the pack below.
    CScriptedWebServer web([](const std::string&) { return WebAnswer("200 OK", "song"); });
    const CMwNodRef<CSystemConfig> config(new CSystemConfig);
    config->FileTransferMaxCacheSize = config->NetworkDownloadRate = 1000000;
    const CMwNodRef<CGameCtnApp> app(new CGameCtnApp);
    app->SetConfig(config.Get());
    StartNetwork(*app);
    CSystemPackDesc& song =
        *CSystemPackManager::s_Instance->GetOrCreatePackDesc(ComputeSha256("song"), u"ChallengeMusics\\Song.ogg");
    song.SetUrl(web.GetUrl() + "/song");
    song.MayUrlBeInPrivateNetwork =
        true; // lets the song come from this computer, where the web server of the test runs
    CSystemPackManager::s_Instance->OnContentMissing(song); // as if a map needed the song
    core->IsEnabled = true;
    core->SetFixedStep(true, 10);
    std::vector<std::string> requests;
    // Stops at the first request, so the test proves that the download starts, not that the song
    // is stored. After 5000 frames, at least ten seconds of sleeping, it gives up.
    for (u32 i = 0; i < 5000 && requests.empty(); ++i) {
        core->Frame();
        // Frames advance game time by a fixed step, but the request needs real time to reach the
        // web server.
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        requests = web.TakeRequests();
    }
    EXPECT_FALSE(requests.empty());
    EndNetwork(*app);
}
