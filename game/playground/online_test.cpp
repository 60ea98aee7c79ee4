/*
 * Tests a running playground in a networked game between this machine and `Other`, which both live
 * in one process. Run gives each of them a frame in turn, and code that acts for the other machine
 * goes through Other.Do. In some tests the other machine is the host, in others this one is. The
 * tests send pages, change settings or move cars, let enough frames pass for messages to travel
 * and pages to load, and then look at what this machine shows, hears or records.
 */
#include "core/log.h"
#include "game/drovalink/elements/frame.h"
#include "game/drovalink/page.h"
#include "game/hud/hud3d.h"
#include "game/hud/ui_config_mgr.h"
#include "game/map_editor/traffic/traffic_preview.h"
#include "game/playground/interface.h"
#include "game/profile/chunks/game_settings.h"
#include "game/session/messages/game_form.h"
#include "game/session/messages/playground_form.h"
#include "game/session/play/pages.h"
#include "game/session/play/players_ui.h"
#include "game/session/play/round_start.h"
#include "game/session/rounds/screen_interfaces.h"
#include "game/session/rounds/seats.h"
#include "net/http/script.h"
#include "net/socket/address.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/traffic/spline_3d.h"
#include "scene/mobil_owner.h"
#include "scene/pocs/listener.h"
#include "scene/vehicles/traffic/mgr_traffic_phy.h"
#include "system/packs/pack_manager.h"
#include "tests/net_machines.h"
#include "tests/pages.h"
#include "tests/playground.h"

#include <gtest/gtest.h>

namespace {

// A player at this machine, and another one on another computer.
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
    // A frame of the other machine leaves that machine's game current, so this one must be made
    // current again before its own frame. Otherwise Frame would work on the wrong game.
    void Run(int frames)
    {
        while (frames-- > 0) {
            Other.Frame();
            Game->Game.MakeCurrent();
            Frame();
        }
    }
    // The other machine hosts, and this one joins it. The first frames let the connection come
    // about; the later ones let this machine reach the playing state, which it can ask for only
    // once it is connected.
    void JoinOther()
    {
        Other.Host();
        Game->Game.MakeCurrent();
        JoinGame(Session, *Other);
        Run(20);
        SetGameState(Session, kNetPlaying, true);
        Run(60);
    }
    // Counts the pages of the mode and those of the server together, because both are attached to
    // this one container.
    size_t CountPages() const
    {
        return static_cast<CControlContainer*>(Find("FrameDrovalinkPageContainer"))->GetChilds().size();
    }
    // Shows a page as the script of a mode does.
    static CGamePlaygroundUILayer* ShowLayer(CGameNetwork& host)
    {
        CGamePlaygroundUILayer* layer = nullptr;
        LetModeScriptRuleUI(host, true);
        host.UIConfigMgr->UILayerCreate(layer);
        layer->SetPage("<label text=\"Go!\"/>");
        // The layer goes into the settings for all players, so the guests get it over the network
        // as well. The caller keeps the pointer to change or destroy the layer later.
        host.UIConfigMgr->GetUIAll().AddLayer(layer);
        return layer;
    }

    CGameNetwork& Session = *Game->Network;
    CNetMachine<> Other{ "bob" };
};

} // namespace

TEST_F(OnlinePlayground, ShowsThePagesOfItsServer)
{
    JoinOther();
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
    // The order of the two pages is not fixed, so the test adds their places: the page of the mode
    // is at 0 and that of the server at 0.5, which gives 0.5 either way.
    EXPECT_EQ(frame.GetChildPlace(0).Transl.x + frame.GetChildPlace(1).Transl.x, 0.5f);
    // An empty text takes away the pages that the server sent, but leaves the layer of the mode.
    send("");
    EXPECT_EQ(CountPages(), 1u);
    Other.Do([&] { Other->UIConfigMgr->UILayerDestroy(layer); });
    Run(100);
    EXPECT_EQ(CountPages(), 0u);

    Other.Do([&] { ShowLayer(*Other); });
    send("<drovalink id=\"1\"><label text=\"Hello\"/></drovalink>");
    Run(100);
    EXPECT_EQ(CountPages(), 2u);
    // Here a page of each kind is on the screen, and the end of the connection must remove both.
    Other.Do([&] { EnableNetwork(*Other, false); });
    Run(100);
    EXPECT_EQ(CountPages(), 0u) << "there is no server any more";
}

TEST_F(OnlinePlayground, HostAndGuestSeeThePagesOfTheMode)
{
    HostGame(Session);
    Other.Enable();
    Other.Do([&] { JoinGame(*Other, Session); });
    Run(20);
    Other.Do([&] { SetGameState(*Other, kNetPlaying, true); });
    Run(60);
    ASSERT_EQ(Session.PlayerInfos.size(), 2u) << ToUtf8(Other->ErrorText);

    // This is the guest's own list, so it shows whether the layer has travelled from the host and
    // whether its removal has, too.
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

// The player has chosen the colours behind the names of allies and of opponents.
TEST_F(OnlinePlayground, NamesDifferBetweenAlliesAndOpponents)
{
    HostGame(Session);
    Other.Enable();
    Other.Do([&] { JoinGame(*Other, Session); });
    Run(20);
    Other.Do([&] { SetGameState(*Other, kNetPlaying, true); });
    Run(60);
    const auto& drivers = static_cast<CTestPlayground&>(*Game->CurrentPlayground.Nod()).Drivers;
    ASSERT_EQ(drivers.size(), 2u);
    // Without this, the car would fall or roll away from the place where the test puts it, and the
    // name would move with it.
    drivers[1]->Car->SetPhysicsFrozen(true);
    drivers[1]->Car->SetLocation({ {}, { 50, 101, 45 } }); // in front of the other car
    auto& session = static_cast<CGameCtnNetwork&>(Session);

    // Returns the colour behind the name, or black if no name is seen.
    const auto look = [&] {
        using enum EPlugVertexUsage;
        // Names may take a while to appear or to change their colour, so each look waits for 250
        // frames, which is 2.5 s.
        Run(250);
        for (const CHmsCorpus* const corpus : Game->GameScene->Hud3d->GetOverlay().GetZone()->CorpusVisibles)
            for (const auto& tree : corpus->Item->GetTree()->GetChilds())
                if (const auto* const quads = NodAs<CPlugVisualIndexedTriangles>(tree->Visual.Get());
                    quads && quads->GetOwnVertexCount() > 0) {
                    // A shader that takes no colour from the vertices counts as white. This keeps
                    // a name without a colour apart from black, which means that no name was
                    // found.
                    const bool isColored = tree->GetShader()->GetVertexRequirements() & VertexFormatBit(Color0);
                    return isColored ? quads->GetVertexArray()[0].Color : GmVec4{ 1, 1, 1, 1 };
                }
        return GmVec4();
    };
    // The chosen colours are given as hues: 1/3 stands for green and 0 for red. They are drawn at
    // half brightness, so 1/3 becomes (0, 0.5, 0) and 0 becomes (0.5, 0, 0).
    const GmVec4 gray{ 0.5f, 0.5f, 0.5f, 1 }, red{ 0.5f, 0, 0, 1 }, green{ 0, 0.5f, 0, 1 };
    EXPECT_EQ(look(), gray) << "the name itself is white";
    Profile->GetGameSettings().Allies = { true, 1 / 3.f };
    Profile->GetGameSettings().Opponents = { true, 0 };
    // Without teams, the other player counts as an opponent. Once there are teams, team 1 makes
    // the same player an ally of the player here, and team 2 an opponent again.
    EXPECT_EQ(look(), red);
    session.GetCtnServerInfo().IsTeamMode = true;
    SetTeam(session, Other->LocalPlayer->GetPlayerId(), 1);
    EXPECT_EQ(look(), green);
    SetTeam(session, Other->LocalPlayer->GetPlayerId(), 2);
    EXPECT_EQ(look(), red);

    LetModeScriptRuleUI(Session, true);
    // The car moves 5 units aside, from 50 to 55. That is enough to leave the middle of the
    // screen, while the car itself stays in view.
    drivers[1]->Car->SetLocation({ {}, { 55, 101, 45 } }); // beside the way that the camera looks
    for (const auto& [visibility, expected] : { std::pair(ELabelsVisibility::WhenInMiddleOfScreen, GmVec4()),
                                                { ELabelsVisibility::WhenVisible, red },
                                                { ELabelsVisibility::Never, red } }) {
        WriteMember(Session.UIConfigMgr->GetUIAll(), "EnemiesLabelsVisibility", visibility);
        EXPECT_EQ(look(), expected) << u32(visibility);
    }
    drivers[1]->Car->SetLocation({ {}, { 50, 101, 180 } });
    EXPECT_EQ(look(), GmVec4()) << "the names of distant cars would hide the road";
    // The car has not moved since the last check. Only the setting changes, so Always must lift
    // the limit of distance that hid the name.
    WriteMember(Session.UIConfigMgr->GetUIAll(), "EnemiesLabelsVisibility", ELabelsVisibility::Always);
    EXPECT_EQ(look(), red);
}

TEST_F(OnlinePlayground, HostCanShowPicturesFromItsOwnMachine)
{
    const std::pair<CFastString, bool> pictures[] = {
        { "http://127.0.0.1/Logo.jpg", true },
        { "http://" + SockAddrToString({ ListHostAddresses().front() }) + "/Logo.jpg", true },
        // the picture is refused, because its address is that of another device in the host's network, and a page may
        // come from a downloaded title
        { "http://10.255.255.254/reboot.jpg", false },
    };
    HostGame(Session);
    // The fixture has started a game already. It is started again after hosting begins, so that
    // the new playground belongs to a host from its first frame.
    Game->Switcher->SwitchModule(CGameSwitcher::EMode::None);
    Play();
    CFastString page;
    for (const auto& [url, isAllowed] : pictures) page += "<quad image=\"" + url + "\"/>";
    ShowLayer(Session)->SetPage(page);
    Run(100);
    for (const auto& [url, isAllowed] : pictures) {
        // All three addresses get a description, even the refused one. The difference lies in the
        // flag that tells whether the address may belong to a private network.
        const CSystemPackDesc* const picture = CSystemPackManager::s_Instance->GetPackDescForUrl(url);
        ASSERT_TRUE(picture) << url;
        EXPECT_EQ(picture->MayUrlBeInPrivateNetwork, isAllowed) << url;
    }
}

// All pages of a host share one limit for web requests and one for controls, however many pages there are, and however
// often the host changes them.
TEST_F(OnlinePlayground, PagesOfAHostShareRequestAndControlLimits)
{
    JoinOther();
    CGamePlaygroundUILayer* const layer = Other.Do([&] { return ShowLayer(*Other); });
    // Looks the page up at each call, because a new text makes a new page and an old reference
    // would then be invalid. The exception ends the test with a clear message instead of following
    // a null pointer.
    const auto getPage = [&]() -> CGameDrovalinkPage& {
        const auto& layers = Session.UIConfigMgr->GetLocalPlayerConfig().GetLayers();
        if (layers.empty() || !layers[0]->LocalPage) throw std::runtime_error("no page");
        return *layers[0]->LocalPage;
    };
    const auto countRequests = [&] {
        CNetScriptHttpRequest* request = nullptr;
        // The bound of 100 ends the loop even if no limit takes effect. It lies well above the 50
        // requests that are expected.
        u32 count = 0;
        while (count < 100 && getPage().GetHttp().CreateGet(request, "http://victim.example/") == kParamDone) ++count;
        return count;
    };
    Run(100);
    EXPECT_EQ(countRequests(), 50u);
    Other.Do([&] { layer->SetPage("<label text=\"Again\"/>"); });
    Run(100);
    // If the new page had a limit of its own, it could make 50 requests again. A small number
    // shows that the old page's use still counts.
    EXPECT_LT(countRequests(), 5u) << "a few for the time that has passed";

    const CLogCapture log;
    // Uses up the controls in two steps, first in thousands and then one by one. With 2500 left,
    // for example, the first loop would take 2000 and the second the other 500, so that not even
    // one label fits afterwards.
    while (getPage().ReserveControls(1000)) {
    }
    while (getPage().ReserveControls(1)) {
    }
    // Sends a page of the server, not of the mode, and tells whether its label was made. The page
    // itself is expected in both cases; only its list of controls may be empty.
    const auto isLabelShown = [&] {
        CFastString error;
        const u8 everybody[] = { CGameNetForm::kToAll };
        const CFastString page = "<drovalink id=\"1\" version=\"1\"><label text=\"Hello\"/></drovalink>";
        Other.Do([&] { SendDrovalinkPages(*Other, everybody, { .Xml = page }, &error); });
        Run(30);
        const auto& sent = Session.PlayersUI->Pages.Get();
        if (sent.size() != 1 || !sent[0]->Shown) throw std::runtime_error("no page was sent");
        return !sent[0]->Shown->GetMainFrame()->Controls.empty();
    };
    EXPECT_FALSE(isLabelShown());
    EXPECT_NE(log.Text.find("Too many controls"), log.Text.npos);
    // Replacing the text of the layer gives back the controls that its former page had reserved,
    // so there is room for the server's label again.
    Other.Do([&] { layer->SetPage("<label text=\"Less\"/>"); });
    Run(100);
    EXPECT_TRUE(isLabelShown());
}

// The pages of a server must fit into the memory: once they are read, they take many times as much as their texts.
TEST_F(OnlinePlayground, TotalSizeOfServerPagesIsLimited)
{
    const CLogCapture quiet;
    CGameNetFormPlayground form(CGameNetFormPlayground::Page);
    CGameShownPages& pages = Session.PlayersUI->Pages;
    // Waits until `count` pages are there. Returns false if they do not come.
    const auto areThere = [&](size_t count) {
        for (int i = 0; i < 1000 && pages.Get().size() < count; ++i) Run(10);
        return pages.Get().size() >= count;
    };
    // Sends 60 pages with 100,000 spaces each, about 6 million characters. Only 20 of them, about
    // 2 million, may be kept.
    for (int i = 0; i < 60; ++i) {
        form.PageShown.Xml =
            "<drovalink id=\"" + std::to_string(i) + "\">" + CFastString(100'000, ' ') + "</drovalink>";
        pages.Take(form);
    }
    EXPECT_TRUE(areThere(20));
    // More frames pass after the twentieth page, to show that the number does not rise any
    // further.
    Run(100);
    EXPECT_EQ(pages.Get().size(), 20u);
    // Hiding the pages must free their room. `form` still holds the last page of the loop, which
    // is now accepted.
    pages.Hide();
    pages.Take(form);
    EXPECT_TRUE(areThere(1));
}

TEST_F(OnlinePlayground, ServerPagesWaitWhileTheirTimeBudgetIsUsedUp)
{
    // With no time left in the budget, Take may not read the page at once, so the list is still
    // empty right after the call. The page must appear by itself as the budget recovers, without
    // being sent again.
    UseUpTime(*Session.PlayersUI->PageBudget);
    CGameNetFormPlayground form(CGameNetFormPlayground::Page);
    form.PageShown.Xml = "<drovalink id='a'/>";
    CGameShownPages& pages = Session.PlayersUI->Pages;
    pages.Take(form);
    EXPECT_TRUE(pages.Get().empty());
    for (int i = 0; i < 1000 && pages.Get().empty(); ++i) Run(10);
    EXPECT_EQ(pages.Get().size(), 1u);
}

// Some tools send the pages of a server again each second, with names or without. The shown pages must not vanish
// meanwhile.
TEST_F(OnlinePlayground, AServersPagesStayUntilTheNextOnesAreThere)
{
    JoinOther();
    CGameNetFormPlayground form(CGameNetFormPlayground::Page);
    // Two of the three pages have no name. They must count as separate pages and not replace each
    // other, so three pages are expected.
    for (const char* const id : { "a", "", "" }) {
        form.PageShown.Xml += CFastString("<drovalink id='") + id + "'><label text='1'/></drovalink>";
    }
    form.PageShown.Xml = "<drovalinks>" + form.PageShown.Xml + "</drovalinks>";
    CGameShownPages& pages = Session.PlayersUI->Pages;
    pages.Take(form);
    for (int i = 0; i < 1000 && CountPages() < 3; ++i) Run(1);
    for (int i = 0; i < 20; ++i) {
        // The same pages come again every fifth frame, while the budget is emptied in each frame.
        // The new ones can hardly be read then, so the old ones have to stay in view.
        if (i % 5 == 0) pages.Take(form);
        UseUpTime(*Session.PlayersUI->PageBudget);
        Run(1);
        EXPECT_EQ(CountPages(), 3u);
    }
    // Now the new pages have time to load. They must take the places of the old ones: three pages
    // remain, not six.
    Run(200);
    EXPECT_EQ(CountPages(), 3u);
    pages.Hide();
    Run(1);
    EXPECT_EQ(CountPages(), 0u);
}

// While the next page is on its way, clicks on the old one still count, because the player cannot know about the next
// one.
TEST_F(OnlinePlayground, ClicksOnAPageCountWhileTheNextOneIsLoading)
{
    JoinOther();
    CGameShownPages& pages = Session.PlayersUI->Pages;
    CGameNetFormPlayground form(CGameNetFormPlayground::Page);
    form.PageShown = { .Revision = 1,
                       .HidesOnClick = true,
                       .Xml = "<drovalink id='a' version='1'><quad sizen='9 9' action='Yes' actionkey='2'/>" };
    // With 9000 labels, the page takes many frames to read, so the test can catch it while it is
    // only partly there.
    for (int i = 0; i < 9000; ++i) form.PageShown.Xml += "<label text='1'/>";
    form.PageShown.Xml += "</drovalink>";
    const auto await = [&](const auto& isSo) {
        for (int i = 0; i < 10'000 && !isSo(); ++i) Run(1);
        return isSo();
    };
    // A page has begun as soon as it can be shown, even if the rest of its text is still being
    // read. It is whole once the reading has ended.
    const auto hasBegun = [&] { return pages.Get().size() == 1 && pages.Get()[0]->Shown; };
    const auto isWhole = [&] { return hasBegun() && !pages.Get()[0]->Shown->IsReadingDocument(); };
    // Presses the first button near the middle. The reference keeps the button alive while its
    // action runs, and the function returns at once, because the action may remove pages and leave
    // the other pointers in the list invalid.
    const auto click = [&] {
        std::vector<CControlBase*> buttons;
        static_cast<CControlContainer*>(Find("FrameDrovalinkPageContainer"))
            ->CollectDescendantsOfClass(ClassIdOf<CControlQuad>, buttons);
        for (CControlBase* const each : buttons)
            if (std::abs(each->GetLocation().Transl.x) < 10) return CMwNodRef(each)->OnAction();
    };
    SPlayerPageAnswers& answers = FindPlayerInfoByLogin(*Other, "ann")->PageAnswers;
    pages.Take(form);
    ASSERT_TRUE(await(isWhole));
    // Runs four cases: the next page has not begun or is partly read, and the player uses the
    // mouse or a key.
    for (const bool isBeingRead : { false, true })
        for (const bool isKey : { false, true }) {
            // Forgets the answer of the case before, which would otherwise pass for the one
            // expected now.
            answers = {};
            // Sends the next page. If a long frame has read it at once, sends another one.
            const auto isOnItsWay = [&] {
                if (isWhole() && pages.Get()[0]->Revision == form.PageShown.Revision) {
                    ++form.PageShown.Revision;
                    pages.Take(form);
                }
                return hasBegun() == isBeingRead && !isWhole();
            };
            ASSERT_TRUE(await(isOnItsWay));
            // The form carries the revision of the page on its way, so the player still sees the
            // one before. In the first case, the form goes from 1 to 2 and the answer must name 1.
            // If revision 2 was read at once, the form goes on to 3 and the answer must name 2.
            const u8 seen = form.PageShown.Revision - 1;
            isKey
                ? void(static_cast<CTestPlayground&>(*Game->CurrentPlayground.Nod()).GetInterface()->PressActionKey(2))
                : click();
            Run(20);
            const SPlayerPageAnswer* const answer = answers.FindPageAnswer("a");
            ASSERT_TRUE(answer && answer->Answer == "Yes") << isBeingRead << isKey;
            EXPECT_EQ(answer->AckSerial, seen) << "the player answers what is shown";
            ASSERT_TRUE(await(isWhole)) << "the next one comes all the same";
        }
}

// The tools and the mode of a server both show pages to the players. Endless scripts in the pages of the tools must
// leave time to those of the mode.
TEST_F(OnlinePlayground, ToolPagesLeaveTimeToThePagesOfTheMode)
{
    JoinOther();
    CGamePlaygroundUILayer* const layer = Other.Do([&] { return ShowLayer(*Other); });
    Other.Do([&] {
        // The script adds 1 to the number in its label at each turn, so the label tells how often
        // the page of the mode has been given time.
        layer->SetPage(
            "<label id='out'/><script>main() { declare Out &lt;=&gt; (Page.GetFirstChild(\"out\") as CYvLabel);"
            "declare I = 0; while (True) { I += 1; Out.Value = \"\" ^ I; yield; } }</script>");
    });
    Run(100);
    // The pages of the tools have no labels, so a single label must be that of the mode. Any other
    // number of labels gives 0, which fails the check below.
    const auto count = [&] {
        std::vector<CControlBase*> labels;
        static_cast<CControlContainer*>(Find("FrameDrovalinkPageContainer"))
            ->CollectDescendantsOfClass(ClassIdOf<CControlLabel>, labels);
        return labels.size() == 1 ? std::stoi(ToUtf8(static_cast<CControlLabel*>(labels[0])->Label)) : 0;
    };
    CGameNetFormPlayground form(CGameNetFormPlayground::Page);
    // Each of the 60 pages counts to 200,000 before it yields, and then starts over, so together
    // they would take up any time they are given.
    for (int i = 0; i < 60; ++i)
        form.PageShown.Xml += "<drovalink id='" + std::to_string(i) +
                              "' version='1'><script>main() { while (True) { for (I, 1, 200000) {} yield; } }"
                              "</script></drovalink>";
    form.PageShown.Xml = "<drovalinks>" + form.PageShown.Xml + "</drovalinks>";
    Session.PlayersUI->Pages.Take(form);
    Run(100);
    const int before = count();
    EXPECT_GT(before, 0);
    // Five more turns are enough to show that the page of the mode still runs. The bound of 3000
    // frames ends the test if it gets no time.
    for (int i = 0; i < 3000 && count() < before + 5; ++i) Run(1);
    EXPECT_GE(count(), before + 5);
}

// The pages of the mode must be shown even if external tools send more pages than there is room for.
TEST_F(OnlinePlayground, ModePagesAreShownDespiteTooManyToolPages)
{
    JoinOther();
    CGamePlaygroundUILayer* const layer = Other.Do([&] { return ShowLayer(*Other); });
    Run(100);
    const CLogCapture quiet;
    CGameNetFormPlayground form(CGameNetFormPlayground::Page);
    // Four pages with 1500 labels each ask for 6000 controls. They are sent again every fifth
    // frame, so the demand does not let up while the mode changes its page.
    for (int i = 0; i < 4; ++i) {
        form.PageShown.Xml += "<drovalink id='" + std::to_string(i) + "' version='1'>";
        for (int k = 0; k < 1500; ++k) form.PageShown.Xml += "<label text='1'/>";
        form.PageShown.Xml += "</drovalink>";
    }
    form.PageShown.Xml = "<drovalinks>" + form.PageShown.Xml + "</drovalinks>";
    const auto& layers = Session.UIConfigMgr->GetLocalPlayerConfig().GetLayers();
    const auto isShown = [&] {
        const auto& page = layers[0]->LocalPage;
        // Compares the revision on the screen with the counter of the host's layer. An older page
        // that is still shown does not count as success.
        return page && page->GetParams().ContentRevision == layer->GetPageCounter();
    };
    // The tools send alone for 200 frames before the mode changes its text. The loop must not end
    // before that, even though the first page of the mode may already be shown.
    for (int i = 0; i < 1500 && (i <= 200 || !isShown()); ++i) {
        if (i == 200) Other.Do([&] { layer->SetPage("<label text='next'/>"); });
        if (i % 5 == 0) Session.PlayersUI->Pages.Take(form);
        Run(1);
    }
    EXPECT_TRUE(isShown());
}

// A spectator waits for the first driver, follows that driver, flies, chooses another player with a click, and sees
// what the mode asks for.
TEST_F(OnlinePlayground, SpectatorCanFollowAPlayerOrFlyTheCamera)
{
    CNetMachine<> eve{ "eve" };
    Game->Switcher->SwitchModule(CGameSwitcher::EMode::None);
    Player->WishSpectator = true;
    HostGame(Session);
    const auto getView = [&] { return Game->GameCamera->SceneCamera->GetLocation(); };
    CTestPlayground& running = Play();
    Run(20);
    EXPECT_EQ(getView().Transl, Map->ThumbnailCamera.Position)
        << "as on the map's picture, because nobody is there yet";

    // Run advances only this machine and `Other`, so the guest gets its own frames here; without
    // them, eve could not connect. Run comes second, because it makes the game of this machine
    // current again. The result is null if the guest has not entered the game.
    const auto join = [&](CNetMachine<>& guest) -> CGamePlayer* {
        guest.Enable();
        guest.Do([&] { JoinGame(*guest, Session); });
        for (int i = 0; i < 20; ++i) guest.Frame(), Run(1);
        guest.Do([&] { SetGameState(*guest, kNetPlaying, true); });
        for (int i = 0; i < 100; ++i) guest.Frame(), Run(1);
        return running.FindPlayerByLogin(guest.Do([&] { return guest.Game.LocalPlayer->GetLogin(); }));
    };
    CGamePlayer* const first = join(Other);
    ASSERT_TRUE(first);
    CGameTerminal& seat = *running.GameTerminals[0];
    // A player is seen if the camera is less than 9 units from the car and the current camera is
    // the one behind it. The distance alone would not do, since a flying camera can come near a
    // car by chance.
    const auto isSeen = [&](const CGamePlayer& player) {
        Run(2);
        return Length(getView().Transl - player.Mobil->SceneMobil->GetLocation().Transl) < 9 &&
               seat.CameraSet->GetCurrentCam()->Id == kCameraThirdPerson;
    };
    EXPECT_TRUE(isSeen(*first));

    Press(SDL_SCANCODE_7);
    // Holds the key for the given number of frames, then waits for the camera to come to rest, and
    // returns how far it has moved in a straight line.
    const auto fly = [&](u32 frames) {
        const GmVec3 start = getView().Transl;
        Key(SDL_SCANCODE_UP, true), Frames(frames), Key(SDL_SCANCODE_UP, false), Frames(10);
        return Length(getView().Transl - start);
    };
    const float slowly = fly(12);
    EXPECT_GT(slowly, 0.05f);
    EXPECT_LT(slowly, 3);
    // Three presses raise the speed of flight: the same 12 frames must now lead more than four
    // times as far.
    for (int i = 0; i < 3; ++i) Press(SDL_SCANCODE_KP_PLUS);
    EXPECT_GT(fly(12), slowly * 4);
    // The long flight also takes the camera far from the cars, so that it cannot be near the
    // second player before it is told to follow.
    EXPECT_GT(fly(200), 100);

    CGamePlayer* const second = join(eve);
    ASSERT_TRUE(second);
    // What a right click on a player's name calls: the camera then follows that player.
    running.GetInterface()->OnPlayerRightClick(*second->GetUser());
    EXPECT_TRUE(isSeen(*second));
    const CHmsListener& ear = Game->GameCamera->SceneCamera->Listener->GetHmsListener();
    EXPECT_NE(ear.AudioGroupIdOfInterrest, CHmsSoundSource::kNone);
    EXPECT_EQ(ear.AudioGroupIdOfInterrest, GetAudioGroup(second->Mobil->SceneMobil.Get()));

    CGamePlaygroundUIConfig& ui = Session.UIConfigMgr->GetLocalPlayerConfig();
    // The mode can force the free camera on the spectator. No car is of special interest to the
    // listener then.
    ui.Set<&SGameUIValues::SpectatorForceCameraType>(u32(ESpectatorCameraType::Free));
    Run(2);
    EXPECT_EQ(seat.CameraSet->GetCurrentCam()->Id, kCameraFree);
    EXPECT_EQ(ear.AudioGroupIdOfInterrest, CHmsSoundSource::kNone) << "the player hears all alike";
    // The player followed before is not named again, so the game must have kept that target while
    // the camera was free.
    ui.Set<&SGameUIValues::SpectatorForceCameraType>(u32(ESpectatorCameraType::Follow));
    EXPECT_TRUE(isSeen(*second));
    // Sets the choice of the camera back to its default, because the choice lasts beyond this game.
    running.SetFirstTerminalTarget(nullptr, ESpectatorCameraType::Replay);
}

TEST_F(OnlinePlayground, ShadowsAndSoundsDistinguishTheOwnCar)
{
    HostGame(Session);
    Other.Enable();
    Other.Do([&] { JoinGame(*Other, Session); });
    Run(20);
    Other.Do([&] { SetGameState(*Other, kNetPlaying, true); });
    Run(100);
    const auto& players = static_cast<CTestPlayground&>(*Game->CurrentPlayground.Nod()).Players;
    ASSERT_EQ(players.size(), 2u);
    // Counts the shadows that the car of a player casts. Player 0 is the one at this machine, and
    // player 1 is the guest.
    const auto count = [&](u32 player) {
        return u32(players[player]->Mobil->SceneMobil->Item->Flags.CountShadowTexCasted);
    };
    const struct {
        u32 Setting; // 0: no shadows; 1: only the shadow of the own player; 2: all shadows
        bool IsOwnShown, AreOthersShown;
    } cases[] = { { 0, false, false }, { 1, true, false }, { 2, true, true } };
    for (const auto& [setting, isOwnShown, areOthersShown] : cases) {
        SCOPED_TRACE(setting);
        Config->PlayerShadow = setting;
        Run(2);
        EXPECT_EQ(count(0) > 0, isOwnShown);
        EXPECT_EQ(count(1) > 0, areOthersShown);
    }
    // The listener must favour the group of the own car. The second check rules out that both cars
    // share one group, which would make the first one meaningless.
    const u32 wanted = Game->GameCamera->SceneCamera->Listener->GetHmsListener().AudioGroupIdOfInterrest;
    EXPECT_EQ(wanted, GetAudioGroup(players[0]->Mobil->SceneMobil.Get()));
    EXPECT_NE(wanted, GetAudioGroup(players[1]->Mobil->SceneMobil.Get()));
}

// Before a round, the players wait for each other. The cars on the lanes of the map wait with them, and there is no
// replay yet.
TEST_F(OnlinePlayground, TrafficAndReplayStartWithTheRound)
{
    const CMwNodRef<CPlugSpline3D> lane = new CPlugSpline3D;
    // The lane runs straight along z from 10 to 200, so a car on it has 190 units to drive and any
    // movement shows in its place.
    for (const float z : { 10, 100, 200 }) lane->AddPoint({ 100, 90, z });
    Map->Traffic.Graph->AddSpline(lane.Get(), CMwNodRef(new CPlugTrafficFlowDescriptor).Get());
    const CMwNodRef<CGameCtnObjectInfo> car = new CGameCtnObjectInfo;
    car->PhyModel = new STestCarModel;
    car->VisModel = new STestCarLook;
    Environment.AddVehicle(*car);
    Run(1);
    // The fixture's game was started before the map had a lane and the environment this vehicle. A
    // new game is needed to bring cars onto the lane.
    Game->Switcher->SwitchModule(CGameSwitcher::EMode::None);
    HostGame(Session);
    const CMwNodRef<CGameCtnReplayRecord> replay = Play().ReplayRecord;
    auto& session = static_cast<CGameCtnNetwork&>(Session);
    // The wait goes on only when the loop calls Resume, so the test can look at the cars and the
    // replay between any two of its steps.
    CMwRoutineOf<bool> wait = NetLoop_Synchronize(session);
    const auto getPlace = [&] { return GetTraffic(*Game->GameScene)->GetElements()[0]->Pose.Trans; };
    const GmVec3 start = getPlace();
    u32 frames = 0;
    for (; wait.Resume(); ++frames) {
        Run(1);
        ASSERT_EQ(getPlace(), start);
        ASSERT_FALSE(session.NetPlayground->GetReplay(false));
    }
    EXPECT_GT(frames, 10u);
    Run(100); // 1 s
    EXPECT_GT(Length(getPlace() - start), 1);
    // The replay lasts about as long as the 100 frames since the wait ended. If it had begun with
    // the playground, the frames of the wait would be in it as well.
    EXPECT_NEAR(replay->GetDuration(), 1000, 100);
}
