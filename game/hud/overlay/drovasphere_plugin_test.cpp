/*
 * Runs the plug-in as part of the system overlay, with a small web server that delivers its script
 * and a chat server that plays the other side of the friends' chat. The fixture is the overlay's
 * host: it names the plug-in's URL and lends it the buddies manager. Frames moves everything on,
 * and the chat servers call it while they wait. The tests judge by what arrives at the chat server
 * and by the pages in the tool bar.
 */
#include "game/hud/overlay/drovasphere_plugin.h"

#include "core/text/format.h"
#include "game/current_game.h"
#include "game/hud/overlay/script_buddies.h"
#include "game/players/buddy.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "net/chat/xmpp.h"
#include "tests/chat_server.h"
#include "tests/fixtures.h"
#include "tests/pages.h"
#include "tests/web_server.h"

#include <unistd.h>

namespace {

// The port of chat servers is fixed, so each test program uses an address of its own.
const u32 kOwnAddress = 127u << 24 | (u32(getpid()) & 0x3FFFFF) << 2 | 1;

struct Plugins : PageScene, SGameOverlayHost {
    struct CPluginPages : CTestPageHost {
        // Gives the page host an overlay, through which the plug-in finds the buddies manager for
        // its script.
        explicit CPluginPages(Plugins& plugins) : Test(plugins) {}
        CGameSystemOverlay* GetSystemOverlay() const override { return Test.Overlay.Get(); }
        Plugins& Test;
    };

    Plugins()
    {
        Root->Id = CMwId("FrameSystemOverlay");
        const auto toolBar = Add<CControlFrame>("FrameToolBar");
        // Two frames have the same name and differ by their parent. This one is in the tool bar,
        // where new layers of a plug-in land; the other is for layers on the whole screen.
        BarFrame = Add<CControlFrame>(*toolBar, "FramePlugins");
        Add<CControlFrame>("FramePlugins");
        Overlay->Overlay = Scene;
        Overlay->Init(*this);
        Chat->Start();
        auto& account = Profile->EnsureAccountSettings();
        account.OnlineLogin = "bob";
        account.ChatDomain = "localhost";
        account.ChatPassword = "secret";
        // The chat client has to look where the tests' servers listen. The process number fills
        // bits 2 to 23 of kOwnAddress and the lowest two bits are 01, so its last byte is never 0
        // or 255.
        account.ChatServerAddress = SockAddrToString({ kOwnAddress }, false);
        account.FindOrAddBuddy("ann").NickName = u"Ann";
        account.FindOrAddBuddy("cid");
        CurrentGame().Profile = Profile.Get();
    }
    ~Plugins() override
    {
        // The overlay goes first, because its plug-in uses the buddies manager until it is
        // unloaded.
        Overlay->Shutdown();
        Buddies->Shutdown();
    }
    CFastStringInt GetPluginUrl() const override { return Url; }
    // The result of the buddies' update is dropped by the comma, so the plug-in gets its turn even
    // while there is no chat connection.
    bool BeginPluginUpdate() override { return Buddies->Update(Core->GetComputerTime()), true; }
    void EndPluginUpdate() override { Buddies->EndFrame(); }
    CGameScriptBuddiesManager* GetBuddies() const override { return Buddies.Get(); }
    void Frames(int count = 1)
    {
        while (count--) {
            // The overlay comes before the frame, so that what the script has changed is part of
            // that frame.
            Overlay->Update(Core->GetComputerTime());
            Frame();
        }
    }
    CFastString Status() const
    {
        CFastStringInt text;
        Buddies->GetMemberText("CurrentConnectionStatus", &text);
        return ToUtf8(text);
    }

    const CMwNodRef<CGamePlayerProfile> Profile = new CGamePlayerProfile;
    const CMwNodRef<CNetXmpp> Chat = new CNetXmpp;
    const CMwNodRef<CGameScriptBuddiesManager> Buddies = new CGameScriptBuddiesManager(*Chat);
    const CMwNodRef<CGameSystemOverlay> Overlay = new CGameSystemOverlay;
    CPluginPages Pages{ *this };
    CMwNodRef<CControlFrame> BarFrame;
    CFastStringInt Url;
};

} // namespace

TEST_F(Plugins, ShowPagesAndWriteToFriends)
{
    // The script waits for the chat, then shows a page that sends one event. It passes that event
    // on to Ann as a message, and reports each event of the buddies manager in its presence, so
    // the chat server can read what the script has seen.
    CScriptedWebServer web([](const std::string&) {
        return WebAnswer("200 OK", R"(main() {
            while (BuddiesManager.CurrentConnectionStatus != CBuddiesManager::EConnectionStatus::Online) yield;
            declare CUILayer Layer <=> UILayerCreate();
            Layer.DrovalinkPage = "<label id='hello' text='Hello'/>"
                ^ "<script>main() { SendCustomEvent(\"ready\", [\"now\"]); }</script>";
            while (True) {
                foreach (Event, PendingEvents)
                    BuddiesManager.SendMessage(BuddiesManager.GetBuddyFromLogin("ann"), "chat",
                                               Event.CustomEventType ^ " " ^ Event.CustomEventData[0]);
                foreach (Event, BuddiesManager.PendingEvents)
                    BuddiesManager.ChangePresence("chat", Event.Type ^ " " ^ Event.MessageBody ^ BuddiesManager.OnlineBuddies.count);
                yield;
            }
        })");
    });
    // The plug-in is loaded in one of the next frames, when the overlay asks its host for the URL.
    Url = FromUtf8(web.GetUrl() + "/plugin");
    CChatServer server([this] { Frames(); }, kOwnAddress, 5222);
    server.LogIn();
    server.Await("to=\"ann@localhost\" xml:lang=\"en\" type=\"chat\">");
    server.Await("<body>ready now</body>");
    EXPECT_EQ(BarFrame->GetChilds().size(), 1u);
    // The awaited text is the type of the event, a space, an empty message and the count of
    // friends online, which is now 1.
    server.Say("<presence from='ann@localhost/x'><show>away</show></presence>");
    server.Await("PresenceChange 1");
    // Only the first sender is a friend. Eve is not on the list, and the third has Ann's name at
    // another domain, so the script must hear of neither.
    server.Say("<message from='ann@localhost/x' type='chat'><body>hi</body></message>"
               "<message from='eve@localhost/x' type='chat'><body>buy</body></message>"
               "<message from='ann@evil.example/x' type='chat'><body>buy</body></message>");
    server.Await("Message hi1");
    // Leaves time for a wrong message or a second "ready" to arrive. Await has already taken the
    // first "ready" out of Received.
    server.Run(50);
    EXPECT_EQ(server.Received.find("buy"), CFastString::npos);
    // The script gets each event in one frame only, so it has sent "ready" only once.
    EXPECT_EQ(server.Received.find("ready"), CFastString::npos);
}

TEST_F(Plugins, LoadOverPlainHttpOnlyFromThisMachine)
{
    // The script ends right after it has made its layer, and yet the page has to stay.
    CScriptedWebServer web([](const std::string&) {
        return WebAnswer("200 OK", "main() { UILayerCreate().DrovalinkPage = \"<label/>\"; }");
    });
    // 2130706433 is 127 * 2^24 + 1, which is the second address written as a single number.
    const struct {
        const char* Host;
        bool IsLoaded;
        // The hosts of both cases are this machine, but only the second host is recognized as such.
    } cases[] = { { "2130706433", false }, { "127.0.0.1", true } };
    for (const auto& [host, isLoaded] : cases) {
        Url = Widen(Format("http://%s:%u/plugin", host, web.Port));
        // Where a page is expected, the loop ends as soon as it is there, and gives up after 1000
        // rounds. Where none may come, 50 rounds without one are enough.
        for (int i = 0; i < 1000 && BarFrame->GetChilds().empty() && (isLoaded || i < 50); ++i) {
            Frames();
            PerformWebTransfers(1);
        }
        // The bool counts as 0 or 1 page.
        EXPECT_EQ(BarFrame->GetChilds().size(), isLoaded) << host;
    }
    Url.clear();
    Frames(); // the master server names no plugin any more
    EXPECT_TRUE(BarFrame->GetChilds().empty());
}

TEST_F(Plugins, TryTheChatServerEveryTenSeconds)
{
    // The client makes its first try in these frames and finds nobody.
    Frames(3);
    CChatServer server([this] { Frames(); }, kOwnAddress, 5222); // the first try has found no server
    server.Run(50);
    EXPECT_EQ(server.Received, "");
    // The clock jumps instead of the test waiting: each frame now lasts ten seconds, so the pause
    // is over after two. The short step afterwards lets the connection be made at the usual pace.
    Core->SetFixedStep(true, 10000);
    Frames(2);
    Core->SetFixedStep(true, 10);
    server.Await("version=\"1.0\">");
}

// Chat servers tell who is online, and deliver messages, only to those who have sent a presence.
TEST_F(Plugins, RepeatThePresenceAfterTheConnectionWasLost)
{
    CScriptedWebServer web([](const std::string&) {
        return WebAnswer("200 OK", R"(main() {
            while (BuddiesManager.CurrentConnectionStatus != CBuddiesManager::EConnectionStatus::Online) yield;
            BuddiesManager.ChangePresence("away", "At lunch");
        })");
    });
    // In an optional, so that the server can vanish and come back at the same address in the
    // middle of the test.
    std::optional<CChatServer> server(
        std::in_place, [this] { Frames(); }, kOwnAddress, u16(5222));
    server->LogIn();
    server->Await("<show></show>"); // no script has set a presence yet
    // The script is only offered now, so the empty presence above cannot be its work.
    Url = FromUtf8(web.GetUrl() + "/plugin");
    server->Await("<show>away</show>");
    server.reset();
    // Lets the client notice that the connection is gone before the clock jumps over the pause
    // between two tries.
    Frames(2);
    Core->SetFixedStep(true, 10001);
    Frames(2);
    Core->SetFixedStep(true, 10);
    server.emplace([this] { Frames(); }, kOwnAddress, u16(5222));
    server->LogIn();
    // The script has ended long ago and is not started again, so this text can only come from the
    // presence that was remembered.
    server->Await("At lunch");
}
