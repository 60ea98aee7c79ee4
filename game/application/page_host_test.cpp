/*
 * Starts a whole program for each test and shows small documents in its browser, in its news page,
 * over a clip or in a container of the test's own. Most tests fill `Web.Documents`, open an
 * address, let frames pass, and then check what is open, shown, asked for or changed. Loads,
 * clicks and scripts take effect in later frames, so checks come after calls of `Frames`, and a
 * page must be fetched again after a link was followed. `Web` answers in place of the network,
 * except in the test that sends real requests through a proxy.
 */
#include "audio/port.h"
#include "control/label.h"
#include "control/lookup.h"
#include "control/text/url_links.h"
#include "game/application/clip_page.h"
#include "game/application/page_host.h"
#include "game/application/settings.h"
#include "game/drovalink/browser.h"
#include "game/drovalink/page_container.h"
#include "game/drovalink/script_handler_sphere.h"
#include "game/menus/menu_controls.h"
#include "game/players/player_services.h"
#include "game/session/ctn_network.h"
#include "game/session/web/web_resources.h"
#include "script/engine.h"
#include "system/packs/pack_manager.h"
#include "tests/application.h"
#include "tests/fixtures.h"
#include "tests/members.h"
#include "tests/menus.h"
#include "tests/pages.h"
#include "tests/scenes.h"
#include "tests/web_server.h"

namespace {

// A program that shows pages, in a layout like that of the overlay.
struct ProgramWithPages : SGameProgram, testing::Test {
    // `s_Web` is static and outlives a single test, so each fixture points it at its own `Web`.
    ProgramWithPages()
    {
        SetDevicesAndConfig(*Game);
        Game->SystemOverlay->Overlay = Overlay;
        Game->Start();
        SGameDrovalinkHost::s_Web = &Web; // pages reach the web through `Web`, and not through the session
        Frames(20);
    }
    // Runs before the members are destroyed, so the program can still use `Overlay` and `Web`
    // while it shuts down.
    ~ProgramWithPages() override { Game->Shutdown(); }

    // The page must have an element `id` with a control that takes commands, since nothing here
    // checks for null. The action may replace the page, so callers ask for the current one again
    // instead of using `page` afterwards.
    void Click(const CGameDrovalinkPage& page, const char* id)
    {
        page.GetFirstChild(id)->Control->GetCommandTarget()->OnAction();
        Frames(5);
    }

    // Declared before `Game`, and so destroyed after it: members go in reverse order.
    CTestPageHost Web;
    const CMwNodRef<CScene2d> Overlay = NewOverlay();
    const CMwNodRef<CGameCtnApp> Game = new CGameCtnApp;
};

} // namespace

TEST_F(ProgramWithPages, PagesCannotReadFilesOutsideTheMediaFolder)
{
    // Both files exist, so a refusal below cannot come from a missing file.
    for (const char* name : { "user/Media/Images/a.tga", "user/Config/a.tga" }) Disk.Write(name);
    const auto find = [](const char* url) { return CSystemPackManager::s_Instance->GetPackDescForUrl(url); };
    EXPECT_TRUE(find("file://Media/Images/a.tga"));
    // Read as plain paths from the folder `user`, all three lead to the existing
    // `user/Config/a.tga`: directly, by leaving `Media` again, and by leaving `user` and coming
    // back.
    for (const char* url : { "file://Config/a.tga", "file://Media/../Config/a.tga", "file://../user/Config/a.tga" })
        EXPECT_FALSE(find(url)) << url;
}

TEST_F(ProgramWithPages, FollowsTheLinksOnPages)
{
    Web.Documents = {
        { "http://h.x/a", "<drovalink version='1'><label id='b' drovalink='./b'/></drovalink>" },
        { "http://h.x/b", "<drovalink version='1'><label id='c' drovalink='#join=x'/></drovalink>" },
        { "http://h.x/news", "<drovalink version='1'><label id='more' goto='./more'/></drovalink>" },
        { "http://h.x/more", "<drovalink version='1'><label id='end'/></drovalink>" },
    };
    CGameDrovalinkBrowser& browser = *Game->SystemOverlay->GetDrovalinkBrowser();
    // Pressed before any address was opened, so the browser has only a home page to turn to, and
    // `Web` has none.
    FindControlByName(NodAs<CControlBase>(Overlay->Mobils[0].Get()), "ButtonBrowser")->OnAction();
    Frames(5);
    EXPECT_FALSE(browser.IsOpen()) << "there is no home page";
    browser.OpenUrl(u"http://h.x/a");
    Frames(5);
    ASSERT_TRUE(browser.GetPage());
    Click(*browser.GetPage(), "b");
    EXPECT_TRUE(browser.GetPage()->GetFirstChild("c"));

    // From here on two pages are open at once, and each must follow its own links without touching
    // the other.
    Game->SystemOverlay->SetTavokLiveSubPage(u"http://h.x/news");
    Frames(5);
    ASSERT_TRUE(Game->SystemOverlay->GetTavokLiveSubPage());
    Click(*Game->SystemOverlay->GetTavokLiveSubPage(), "more");
    ASSERT_TRUE(Game->SystemOverlay->GetTavokLiveSubPage());
    EXPECT_TRUE(Game->SystemOverlay->GetTavokLiveSubPage()->GetFirstChild("end"));
    EXPECT_TRUE(browser.GetPage()->GetFirstChild("c")) << "it has its own pages";

    // Kept to compare the object itself: a new page with the same content would not do.
    const CGameDrovalinkPage* const news = Game->SystemOverlay->GetTavokLiveSubPage();
    // Neither address has a document when it is asked for: "gone" never had one, and that of
    // "more" is erased first. A failed load must leave both the page and its address as they were,
    // even if it is the current address that fails.
    for (const char16_t* url : { u"http://h.x/gone", u"http://h.x/more" }) {
        Web.Documents.erase("http://h.x/more");
        Game->SystemOverlay->SetTavokLiveSubPage(url);
        Frames(5);
        EXPECT_EQ(Game->SystemOverlay->GetTavokLiveSubPage(), news) << "it stays until there is another one";
        EXPECT_EQ(Game->SystemOverlay->GetTavokLiveSubPageAddress().Url, u"http://h.x/more");
    }
}

TEST_F(ProgramWithPages, EscapeClosesTheBrowserBeforeTheMenu)
{
    const CMwNodRef<CGameMenu> menu = NewMenu("First: Button Ok\nSecond: Button Ok");
    // With both frames visible, the second one is the current one. If Escape got through to the
    // menu, this frame could change, which the last check would notice.
    menu->EnableFrameStack = true;
    Game->ShowMenu(menu.Get(), false);
    for (const auto& frame : menu->GetFrames()) frame->SetIsVisible(true);
    Web.Documents = { { "http://h.x/a", "<drovalink version='1'><label id='b'/></drovalink>" } };
    CGameDrovalinkBrowser& browser = *Game->SystemOverlay->GetDrovalinkBrowser();
    browser.OpenUrl(u"http://h.x/a");
    Frames(5);
    ASSERT_TRUE(browser.IsOpen());
    Key(SDL_SCANCODE_ESCAPE, true), Frames(5);
    EXPECT_FALSE(browser.IsOpen());
    EXPECT_EQ(menu->GetCurrentFrame(), menu->GetFrames()[1].Get()) << "it was not for the menu";
}

// A stranger chooses the address of a page, and could make it look like that of a site which the player trusts.
TEST_F(ProgramWithPages, ShownAddressesNameTheHostThatIsAsked)
{
    // Replaces the fixture's `Web` by the session's own resources, so that real HTTP requests are
    // made and the proxy sees them.
    SGameDrovalinkHost::s_Web = GetSession(*Game)->WebResources.Get();
    // A proxy gets the full address in the first line of a request, so this line tells which host
    // was asked. In the address of the redirect, "old.example" before the `@` is only a user name,
    // and the host is "evil.example".
    CScriptedWebServer proxy([](const std::string& request) {
        const bool isMoved = request.starts_with("GET http://old.example/");
        return WebAnswer(isMoved ? "302 Found" : "200 OK", "<drovalink version='1'><label/></drovalink>",
                         isMoved ? "Location: http://old.example@evil.example/me?session=1\r\n" : "");
    });
    // Must be set before the first request. It sends all these invented hosts to the local server.
    setenv("http_proxy", proxy.GetUrl().c_str(), true);
    CGameDrovalinkBrowser& browser = *Game->SystemOverlay->GetDrovalinkBrowser();
    // Puts `address` into the address line, waits for another page, and returns what the line
    // shows then. It stops waiting after 5000 frames, so a page that never comes fails a check
    // instead of blocking the test.
    const auto seeLine = [&](const CFastStringInt& address) {
        WriteMember(browser, "DrovalinkBrowser_Link", address);
        // The reference keeps the old page alive. Otherwise a new page could get the same place in
        // memory, and the loop would not notice the change.
        const CMwNodRef former(browser.GetPage());
        for (int i = 0; i < 5000 && browser.GetPage() == former.Get(); ++i) Frames(1);
        Frames(1);
        return Member<CFastStringInt>(browser, "DrovalinkBrowser_Link");
    };
    // The host is "evil.example", because all that stands before the `@` is a user name. The shown
    // address drops that name, and each `$` of the path turns into "%24", so "$$1" becomes
    // "%24%241".
    const CFastStringInt club = u"http://club.example$l[@evil.example/]/$$1";
    EXPECT_EQ(seeLine(club), u"http://evil.example/]/%24%241");
    // U+2215 looks like a slash and would make "club.example" seem to be the whole host. It is
    // shown as its three UTF-8 bytes, "%e2%88%95".
    EXPECT_EQ(seeLine(u"http://club.example\u2215x.evil.example/"), u"http://club.example%e2%88%95x.evil.example/");
    // A long name loses its beginning and not its end, because the end of a host name tells whose
    // it is. The cut falls among the 99 letters, hence "...a".
    const CFastStringInt longName = u"http://club.example." + CFastStringInt(99, u'a') + u".evil.example/";
    EXPECT_TRUE(seeLine(longName).starts_with(u"http://...a"));
    // The first round follows the redirect. The second enters the address that is shown after it,
    // which lacks the query "session=1", and must ask "old.example" again instead of the shortened
    // address.
    for (const char16_t* const address : { u"http://old.example/", u"http://evil.example/me" }) {
        // Empties the list, so that the first entry below belongs to this round.
        proxy.TakeRequests();
        EXPECT_EQ(seeLine(address), u"http://evil.example/me");
        EXPECT_TRUE(proxy.TakeRequests()[0].starts_with("GET http://old.example/")) << "the second time, as well";
    }
    // The environment belongs to the whole process, so later tests would use the proxy as well.
    unsetenv("http_proxy");

    const CMwNodRef<CControlLabel> text = new CControlLabel;
    // The tool tip of a link must show the same form as the address line did for `club`.
    CControlUrlLinks::s_UrlLinkHoverHook({ .Url = club, .Owner = text.Get() });
    Frames(1);
    EXPECT_EQ(Game->SystemOverlay->ToolTip, u"http://evil.example/]/%24%241");
}

// Pages in clips must not open the browser by themselves, because a clip can be part of a map that was downloaded.
TEST_F(ProgramWithPages, PagesOfClipsCannotOpenTheBrowser)
{
    // The script asks for the browser again after each `yield`, so a refusal that works only once
    // would be noticed.
    Web.Documents = { { "http://h.x/film",
                        "<drovalink version='1'><script>main() { while (True) { OpenLink(\"http://h.x/a"
                        "\", CYvScript::LinkType::DrovalinkBrowser); yield; } }</script></drovalink>" },
                      { "http://h.x/a", "<drovalink version='1'><label id='b'/></drovalink>" } };
    const CGameDrovalinkBrowser& browser = *Game->SystemOverlay->GetDrovalinkBrowser();
    const auto scene = NewScene<CScene2d>();
    // The page is shown as long as this pointer is held, so it must live until the end of the
    // test.
    const std::shared_ptr<void> film = ShowPageOverClip(u"http://h.x/film", *scene);
    // Escape is pressed and released many times, because neither the player's input nor the
    // passing of time may let the script's link through.
    for (int i = 0; i < 20; ++i) {
        Key(SDL_SCANCODE_ESCAPE, true), Frames(3);
        Key(SDL_SCANCODE_ESCAPE, false), Frames(3);
        EXPECT_FALSE(browser.IsOpen()) << i;
    }
}

// Pages in the browser may open other pages by themselves, but no longer once the player has closed the browser.
TEST_F(ProgramWithPages, EscapeStopsPagesThatKeepOpeningOthers)
{
    // Each page opens the other: "a" leads to "b", and "b" to "a". Without an end from outside
    // this goes on forever.
    for (const char* page : { "a", "b" })
        Web.Documents[std::string("http://h.x/") + page] =
            "<drovalink version='1'><script>main() { while (True) { OpenLink(\"http://h.x/" +
            std::string(*page == 'a' ? "b" : "a") +
            "\", CYvScript::LinkType::DrovalinkBrowser); yield; } }</script></drovalink>";
    const CMwNodRef<CGameMenu> menu = NewMenu("First: Button Ok");
    Game->ShowMenu(menu.Get(), false);
    CGameDrovalinkBrowser& browser = *Game->SystemOverlay->GetDrovalinkBrowser();
    for (int i = 0; i < 10; ++i) {
        browser.OpenUrl(u"http://h.x/a");
        // Waits 10 to 19 frames, so that Escape comes at different moments between the two pages,
        // also while one may still be loading.
        Frames(10 + i);
        EXPECT_TRUE(browser.IsOpen());
        Key(SDL_SCANCODE_ESCAPE, true), Frames(5);
        // The browser must still be closed after these further frames, in which a script that went
        // on would have opened it again.
        Key(SDL_SCANCODE_ESCAPE, false), Frames(5);
        EXPECT_FALSE(browser.IsOpen()) << i;
    }
}

TEST_F(ProgramWithPages, PagesInviteBuddiesOnlyIfThePlayerAgrees)
{
    std::string invited;
    Game->PageHost->BuddyDoHook = [&](auto, const CFastString& login, bool) {
        invited += login + ' ';
        return CMwRoutineOf<SGameDrovalinkHost::SBuddyResult>();
    };
    Game->BasicDialogs->Dialogs = NewMenu("FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo");
    // The script tries to invite on every turn unless an earlier attempt is still unfinished. So
    // it also tries before any click, when neither a question nor an invitation may follow.
    Web.Documents["http://h.x/a"] =
        "<drovalink version='1'><label id='b' scriptevents='1'/><script>main() { while (True) { if (BuddyDoResult != "
        "CYvBrowser::EBuddyResult::NotFinished) BuddyDo(CYvBrowser::EBuddyAction::Invite, \"a@b.fr\", False); yield; } "
        "}</script></drovalink>";
    CGameDrovalinkBrowser& browser = *Game->SystemOverlay->GetDrovalinkBrowser();
    // Clicks on the page and returns whether a question appeared. `answer` names the button to
    // press, and is not used without a question, so it may be empty then.
    const auto clicks = [&](const char* answer) {
        Click(*browser.GetPage(), "b");
        const bool isAsked = Game->BasicDialogs->IsDialogShown();
        if (isAsked) FindControlByName(Game->BasicDialogs->Dialogs->GetCurrentFrame(), answer)->OnAction();
        Frames(10);
        return isAsked;
    };
    // The refusal must come first: the second round begins by checking that nobody has been
    // invited yet.
    for (const bool agrees : { false, true }) {
        SCOPED_TRACE(agrees);
        browser.OpenUrl(u"http://h.x/a");
        Frames(30);
        EXPECT_FALSE(Game->BasicDialogs->IsDialogShown());
        EXPECT_EQ(invited, "");
        EXPECT_TRUE(clicks(agrees ? "ButtonYes" : "ButtonNo"));
        EXPECT_FALSE(clicks("")) << "one question does for the page";
        // After a yes, both clicks invite, though only the first one asked. After a no, neither
        // does.
        EXPECT_EQ(invited, agrees ? "a@b.fr a@b.fr " : "");
        // Ends the page and the answer given for it, so the next round has to be asked again.
        browser.SetOpen(false);
    }
}

// The home page of a title can change the music volume and the news page. The former volume and news page come back
// when the home page is released.
TEST_F(ProgramWithPages, RestoresMusicVolumeAndNewsAfterATitlePage)
{
    Web.Documents = { { "http://h.x/home", "<drovalink version='1'><script>main() { MusicVolume = 0.; SubPageUrl = "
                                           "\"http://h.x/mine\"; }</script></drovalink>" } };
    for (const char* page : { "news", "mine" })
        Web.Documents[std::string("http://h.x/") + page] = "<drovalink version='1'><label id='b'/></drovalink>";
    Game->SystemOverlay->SetTavokLiveSubPage(u"http://h.x/news");
    Game->AudioPort->MusicVolume = 0.5f;
    // Declared outside the block, because the container refers to it and must be gone first.
    const auto frame = CreateControl<CControlFrame>();
    {
        // The end of this block destroys the container, which must bring the former volume and
        // news back.
        SGameDrovalinkPageContainer home({ .Host = Game->PageHost.get(),
                                           .ScriptHandler = new CGameScriptHandlerDrovaSphere(*Game->PageHost),
                                           .HttpContext = kPageOfTitle },
                                         *frame);
        home.Load(u"http://h.x/home");
        // This container belongs to the test and not to the program, so it is updated by hand
        // before each frame.
        for (int i = 0; i < 10; ++i) home.Update(), Frame();
        EXPECT_EQ(Game->SystemOverlay->GetTavokLiveSubPageAddress().Url, u"http://h.x/mine");
        EXPECT_EQ(Game->SystemOverlay->GetTavokLiveSubPageAddress().OpenerWebHost, "h.x") << "it may not lead anywhere";
        // Saves while the page has set the volume to 0. The player's own 0.5 must reach the
        // settings, or the silence would remain after the page.
        SaveAudioVolumesToConfig(*Game);
        EXPECT_EQ(Config->AudioMusicVolume, 0.5f) << "it is the player's";
    }
    Frames(5);
    EXPECT_EQ(Game->SystemOverlay->GetTavokLiveSubPageAddress().Url, u"http://h.x/news");
    EXPECT_EQ(Game->AudioPort->MusicVolume, 0.5f);
}

// The news are a page for the player. The home page of a stranger's title must not read them, nor their address.
TEST_F(ProgramWithPages, OnlyTheirOwnHostReadsTheNews)
{
    // Writes "-" and the news address, and replaces this by the address and the letter if the page
    // itself can be read. So a lone "-" means that the script saw neither.
    constexpr const char* kReader =
        "<drovalink version='1'><label id='out' text='-'/><script>main() { declare Out &lt;=&gt; "
        "(Page.GetFirstChild(\"out\") as CYvLabel); Out.SetText(\"-\" ^ SubPageUrl); if (SubPage != Null) "
        "Out.SetText(SubPageUrl ^ (SubPage.GetFirstChild(\"e\") as CYvEntry).Value); }</script></drovalink>";
    // The first pair differs only in its scheme, and the same host is enough. In the last pair
    // neither address names a web host, which must not count as having the same one.
    const struct {
        const char *News, *Home, *Read;
    } cases[] = {
        { "http://news.x/?u=ann", "https://news.x/home", "http://news.x/?u=annmy letter" },
        { "http://news.x/?u=ann", "http://stranger.x/home", "-" },
        { "news?u=ann", "file://Media/Drovalinks/Home.xml", "-" }, // a short name, and a page from a title's pack
    };
    for (const auto& [news, url, read] : cases) {
        SCOPED_TRACE(url);
        Web.Documents = {
            { news, "<drovalink version='1'><entry id='e' name='e' default='my letter'/></drovalink>" },
            { url, kReader },
        };
        Game->SystemOverlay->SetTavokLiveSubPage(FromUtf8(news));
        Frames(5);
        const auto frame = CreateControl<CControlFrame>();
        SGameDrovalinkPageContainer home({ .Host = Game->PageHost.get(),
                                           .ScriptHandler = new CGameScriptHandlerDrovaSphere(*Game->PageHost),
                                           .HttpContext = kPageOfTitle },
                                         *frame);
        home.Load(FromUtf8(url));
        for (int i = 0; i < 10; ++i) home.Update(), Frame();
        CFastStringInt out;
        home.GetPage()->GetFirstChild("out")->GetMemberText("Value", &out);
        EXPECT_EQ(ToUtf8(out), read);
    }
}

TEST_F(ProgramWithPages, TheNextPlayerDoesNotFindThePagesOfTheFormerOne)
{
    // The first address holds what the former player searched for, so the address alone already
    // tells something about them.
    for (const char* url : { "http://h.x/find?q=illness", "http://h.x/b" })
        Web.Documents[url] = "<drovalink version='1'><label id='b'/></drovalink>";
    CGameDrovalinkBrowser& browser = *Game->SystemOverlay->GetDrovalinkBrowser();
    // Two pages in a row give the browser something to go back to.
    browser.OpenUrl(u"http://h.x/find?q=illness"), Frames(5);
    browser.OpenUrl(u"http://h.x/b"), Frames(5);
    Game->SystemOverlay->SetTavokLiveSubPage(u"http://h.x/b"), Frames(5);
    ASSERT_TRUE(browser.GetPage() && Game->SystemOverlay->GetTavokLiveSubPage());
    g_PlayerServices.OnSignedOut(u"");
    Frames(5);
    EXPECT_FALSE(browser.IsOpen() || Game->SystemOverlay->GetTavokLiveSubPage());
    // Forgets the earlier requests, so that whatever is noted from here on comes from opening the
    // browser and going back.
    Web.Requests.clear();
    browser.SetOpen(true), Frames(5);
    RunMemberAction(browser, "DrovalinkBrowser_OnBack"), Frames(5);
    EXPECT_EQ(Web.Requests, "");
    CFastStringInt link;
    // The address line must be empty too, as it could show the last address even without a page.
    browser.GetMemberText("DrovalinkBrowser_Link", &link);
    EXPECT_EQ(link, u"");
}

TEST_F(ProgramWithPages, ShowsThePagesOfClips)
{
    Web.Documents = { { "http://h.x/a", "<drovalink version='1'><label id='b'/></drovalink>" } };
    const auto scene = NewScene<CScene2d>();
    std::shared_ptr<void> page = ShowPageOverClip(u"http://h.x/a", *scene);
    Frames(5);
    EXPECT_GT(scene->Mobils.size(), 1u) << "more than its empty frame";
    // Letting go of the pointer must empty the scene at once: no frame passes before the check.
    page = nullptr;
    EXPECT_TRUE(scene->Mobils.empty());

    // The division by zero comes after the link on purpose: its error proves that the script ran
    // on past `OpenLink`, so the closed browser is not due to a script that never started.
    Web.Documents = { { "http://h.x/s", "<drovalink version='1'><script>main() { OpenLink(\"http://h.x/t\", "
                                        "CYvScript::LinkType::Goto); log(1 / 0); }</script></drovalink>" } };
    page = ShowPageOverClip(u"http://h.x/s", *scene);
    Frames(5);
    const auto scripts = CScriptEngine::Get()->ListDebuggableContexts(0xFFFFFFFF);
    ASSERT_EQ(scripts.size(), 1u);
    EXPECT_NE(scripts[0]->GetErrorText().find(u"Division by zero"), CFastStringInt::npos);
    EXPECT_FALSE(Game->SystemOverlay->GetDrovalinkBrowser()->IsOpen()) << "its links stay in the game";
}
