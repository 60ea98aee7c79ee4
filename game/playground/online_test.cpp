#include "game/hud/ui_config_mgr.h"
#include "game/session/messages/game_form.h"
#include "game/session/play/pages.h"
#include "game/session/play/players_ui.h"
#include "net/socket/address.h"
#include "system/packs/pack_manager.h"
#include "tests/net_machines.h"
#include "tests/playground.h"

#include <gtest/gtest.h>

namespace {

// A player before his screen, and somebody on another computer.
struct OnlinePlayground : testing::Test, SPlayedGame<> {
    OnlinePlayground()
    {
        Play();
        SetUpNetwork(Session);
        EnableNetwork(Session, true);
    }
    ~OnlinePlayground() override
    {
        EnableNetwork(Session, false);
        Session.ShutdownNetwork();
    }
    void Run(int frames)
    {
        while (frames-- > 0) {
            Other.Frame();
            Game->Game.MakeCurrent();
            Frame();
        }
    }
    size_t CountPages() const
    {
        return static_cast<CControlContainer*>(Find("FrameDrovalinkPageContainer"))->GetChilds().size();
    }
    // As the script of the mode does.
    static CGamePlaygroundUILayer* ShowLayer(CGameNetwork& host)
    {
        CGamePlaygroundUILayer* layer = nullptr;
        SetUIServer(host, true);
        host.UIConfigMgr->UILayerCreate(layer);
        layer->SetPage("<label text=\"Go!\"/>");
        host.UIConfigMgr->GetUIAll().AddLayer(layer);
        return layer;
    }

    CGameNetwork& Session = *Game->Network;
    CNetMachine<> Other{ "bob" };
};

} // namespace

TEST_F(OnlinePlayground, ShowsThePagesOfItsServer)
{
    Other.Host();
    Game->Game.MakeCurrent();
    JoinGame(Session, *Other);
    Run(20);
    SetGameState(Session, kNetPlaying, true);
    Run(60);
    ASSERT_EQ(Other->PlayerInfos.size(), 2u) << ToUtf8(Session.ErrorText);

    CGamePlaygroundUILayer* const layer = Other.Do([&] { return ShowLayer(*Other); });
    Run(100);
    EXPECT_EQ(CountPages(), 1u);
    CFastString error;
    const u8 everybody[] = { CGameNetForm::kToAll };
    const auto send = [&](const char* xml) {
        Other.Do([&] { SendDrovalinkPages(*Other, everybody, { .Xml = xml }, &error); });
        Run(20);
    };
    send("<drovalink id=\"1\" posx=\"0.5\"><label text=\"Hello\"/></drovalink>");
    ASSERT_EQ(CountPages(), 2u) << error;
    const auto& frame = static_cast<const CControlFrame&>(*Find("FrameDrovalinkPageContainer"));
    EXPECT_EQ(frame.GetChildPlace(0).Transl.x + frame.GetChildPlace(1).Transl.x, 0.5f);
    send("");
    EXPECT_EQ(CountPages(), 1u);
    Other.Do([&] { Other->UIConfigMgr->UILayerDestroy(layer); });
    Run(100);
    EXPECT_EQ(CountPages(), 0u);

    Other.Do([&] { ShowLayer(*Other); });
    send("<drovalink id=\"1\"><label text=\"Hello\"/></drovalink>");
    Run(100);
    EXPECT_EQ(CountPages(), 2u);
    Other.Do([&] { EnableNetwork(*Other, false); });
    Run(100);
    EXPECT_EQ(CountPages(), 0u) << "there is no server any more";
}

TEST_F(OnlinePlayground, ShowsTheSameToItsGuests)
{
    HostGame(Session);
    Other.Enable();
    Other.Do([&] { JoinGame(*Other, Session); });
    Run(20);
    Other.Do([&] { SetGameState(*Other, kNetPlaying, true); });
    Run(60);
    ASSERT_EQ(Session.PlayerInfos.size(), 2u) << ToUtf8(Other->ErrorText);

    const auto& layers = Other->UIConfigMgr->GetLocalPlayerConfig().GetLayers();
    CGamePlaygroundUILayer* const layer = ShowLayer(Session);
    Run(100);
    EXPECT_EQ(CountPages(), 1u);
    EXPECT_EQ(layers.size(), 1u);
    Session.UIConfigMgr->UILayerDestroy(layer);
    Run(100);
    EXPECT_EQ(CountPages(), 0u);
    EXPECT_TRUE(layers.empty());
}

TEST_F(OnlinePlayground, ItsHostSeesWhatHisOwnMachineServes)
{
    const std::pair<CFastString, bool> pictures[] = {
        { "http://127.0.0.1/Logo.jpg", true },
        { "http://" + SockAddrToString({ ListHostAddresses().front() }) + "/Logo.jpg", true },
        { "http://10.255.255.254/reboot.jpg", false }, // also the page of a downloaded title says so
    };
    HostGame(Session);
    Game->Switcher->SwitchModule(CGameSwitcher::EMode::None);
    Play();
    CFastString page;
    for (const auto& [url, isAllowed] : pictures) page += "<quad image=\"" + url + "\"/>";
    ShowLayer(Session)->SetPage(page);
    Run(100);
    for (const auto& [url, isAllowed] : pictures) {
        const CSystemPackDesc* const picture = CSystemPackManager::s_Instance->GetPackDescForUrl(url);
        ASSERT_TRUE(picture) << url;
        EXPECT_EQ(picture->IsUrlOfNeighbour, isAllowed) << url;
    }
}
