/*
 * Drives the in-game browser inside a system overlay and checks which page is shown after clicks,
 * typed addresses, steps in the history, failed loads and closing. The fixture `Browser` builds
 * the layout, hands itself to the overlay as its host and serves four small documents from a test
 * host. Pages load over several frames, so a test asks for an address, lets frames pass and then
 * looks at the page. Tests on the plain `PageScene` cover the page container and lists of players
 * without a browser, and the last test checks the context that scripts can read.
 */
#include "game/drovalink/browser.h"

#include "audio/engine.h"
#include "audio/port.h"
#include "audio/sound.h"
#include "control/button.h"
#include "control/entry.h"
#include "control/label.h"
#include "control/lookup.h"
#include "control/quad.h"
#include "control/style/style_sheet.h"
#include "core/text/format.h"
#include "game/drovalink/links.h"
#include "game/drovalink/page_container.h"
#include "game/drovalink/script_handler_sphere.h"
#include "game/menus/menu.h"
#include "input/desc.h"
#include "system/packs/pack_manager.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/members.h"
#include "tests/pages.h"
#include "tests/recording_viewport.h"

namespace {

// Version 1 keeps sizes as they are written, while `ReadSize` scales those of version 0. The root
// `drovanet` is the second name that `FindPageElement` accepts.
std::string Document(const std::string& body) { return "<drovanet version='1'>" + body + "</drovanet>"; }

// The browser as the overlay makes it, in a layout like that of the program.
struct Browser : PageScene, SGameOverlayHost {
    // The layout, the documents and the scene of the overlay are in place before `Init` runs, and
    // the browser is taken from the overlay only afterwards. The tests find controls by the names
    // given here, so renaming one breaks their lookups.
    Browser()
    {
        Root->Id = CMwId("FrameSystemOverlay");
        const auto bar = Add<CControlFrame>("FrameDrovaSphereBar"),
                   layout = Add<CControlFrame>("FrameDrovalinkBrowser");
        Add<CControlButton>(*bar, "ButtonBrowser");
        Add<CControlEntry>(*layout, "EntryDrovalinkUrl");
        const auto page = Add<CControlFrame>(*layout, "FramePage");
        Add<CControlQuad>(*page, "QuadBg");
        Add<CControlFrame>(*page, "FrameDrovalinkPageContainer");
        // This inner frame has the same name as the one in FramePage, so only the parent tells the
        // two containers apart.
        Add<CControlFrame>(*Add<CControlFrame>("FrameTavokLive"), "FrameDrovalinkPageContainer");
        Add<CControlButton>(*Add<CControlFrame>("FrameThrobber"), "ButtonThrobberCancel");
        // The id of the single element equals the name of its page, which is how `Shown` tells the
        // pages apart.
        for (const char* name : { "a", "b", "c", "d" })
            Host.Documents[Url(name)] = Document(std::string("<entry id='") + name + "' name='n'/>");
        Bars->Overlay = Scene;
        Bars->Init(*this);
        Link = Member<CMwNodRef<CGameDrovalinkBrowser>>(*Bars, "DrovalinkBrowser").Get();
        // OpensFromTheBar relies on this: it opens the browser without an address and expects page
        // a.
        Host.HomeUrl = FromUtf8(Url("a"));
    }
    // The body of a destructor runs before the members are destroyed, so the overlay shuts down
    // while the viewport and the host still exist.
    ~Browser() override { Bars->Shutdown(); }

    std::unique_ptr<SGameOverlayPage> CreatePage(EPage page, CControlContainer& frame) override
    {
        SGameDrovalinkPageParams params;
        params.Host = &Host;
        // The number of the overlay page doubles as the context of its requests.
        params.HttpContext = u32(page);
        return std::make_unique<SGameDrovalinkPageContainer>(params, frame);
    }

    CHmsViewport* GetViewport() override { return &Viewport; }

    static std::string Url(const std::string& name) { return "http://h.x/" + name; }
    // `OpenUrl` only begins the loading. Without the frames after it, `Shown` would still see the
    // former page.
    void Go(const char* name)
    {
        Link->OpenUrl(FromUtf8(Url(name)));
        Frames();
    }
    void Frames()
    {
        for (int i = 0; i < 4; ++i) Frame();
    }
    // Runs an action of the browser by the name of its member, because these methods are private.
    // The text is empty, since an action takes no value.
    void Call(const char* action) { Link->SetMemberText(action, u""), Frames(); }
    // Returns the id of the first control of the page, or an empty string if there is no page. A
    // page without any control must not be shown when this is called.
    std::string Shown() const
    {
        const CGameDrovalinkPage* const page = Link->GetPage();
        return page ? page->GetMainFrame()->Controls[0]->ControlId : "";
    }

    // Members are destroyed in reverse order, so the overlay goes before the viewport that
    // `GetViewport` has given to it.
    CRecordingViewport Viewport;
    const CMwNodRef<CGameSystemOverlay> Bars = new CGameSystemOverlay;
    CMwNodLink<CGameDrovalinkBrowser> Link;
};

// A host whose answer about the menus can be changed by a test between two frames.
struct CMenusHost : CTestPageHost {
    SMenus GetMenus() const override { return Menus; }
    SMenus Menus;
};

} // namespace

// The button of the bar leads to the home page. While the browser is open it takes even a key that
// it has no use for, and Escape both closes it and releases the page.
TEST_F(Browser, OpensFromTheBar)
{
    FindControlByName(Root.Get(), "ButtonBrowser")->OnAction();
    Frames();
    EXPECT_TRUE(Link->IsOpen());
    EXPECT_EQ(Shown(), "a");
    EXPECT_TRUE(FindControlByName(Root.Get(), "FramePage")->GetIsVisible());
    EXPECT_TRUE(Link->OnInputEvent({ Input("_Up"), 1 })) << "nobody else gets it";
    Link->OnInputEvent({ Input("_Escape"), 1 });
    EXPECT_FALSE(Link->IsOpen() || Link->GetPage());
}

// The player may leave an address half typed, for example when the tool bar hides.
TEST_F(Browser, OpensATypedAddressOnlyOnReturn)
{
    auto& entry = *FindNamed<CControlEntry>(Root.Get(), "EntryDrovalinkUrl");
    Frames();
    // The first round leaves the entry without Return and expects no page, the second one presses
    // Return and expects b. Both rounds take the focus away, so only the key makes the difference.
    for (const char* const shown : { "", "b" }) {
        entry.SetText(FromUtf8(Url("b")), 0);
        if (*shown) entry.OnInputEvent({ Input("_Return"), 1 });
        Unfocus(&entry);
        Frames();
        EXPECT_EQ(Shown(), shown);
    }
}

// The player would type a password into a page that cannot be seen, and not into the dialog below it.
TEST_F(Browser, NoPageLiesUnseenOverADialog)
{
    CMenusHost host;
    // The page has no background of its own, so it is the quad of the browser that must appear
    // behind it.
    host.Documents[Url("a")] = "<drovalink version='1' background='0'><label/></drovalink>";
    Go("a");
    // The last round checks that the quad also goes away again once the dialog has closed.
    for (const bool isOverDialog : { false, true, false }) {
        host.Menus.DialogFrame = isOverDialog ? "FrameDialogConnect" : "Unassigned";
        Frames();
        EXPECT_EQ(FindControlByName(Root.Get(), "QuadBg")->GetIsVisible(), isOverDialog);
    }
    // The browser lets go of its page while the local host still exists.
    Link->SetOpen(false);
    // The local host ends with this test, but the fixture shuts the overlay down later. Both
    // pointers therefore have to lead to the host of the fixture again.
    SGameDrovalinkHost::s_Web = SGameDrovalinkHost::s_Current = &Host;
}

// Two steps back from c lead to a. Opening d there drops b and c, so the history is a, d: going
// forward from d changes nothing, and going back leads to a.
TEST_F(Browser, KeepsAHistory)
{
    for (const char* name : { "a", "b", "c" }) Go(name);
    Call("DrovalinkBrowser_OnBack");
    Call("DrovalinkBrowser_OnBack");
    EXPECT_EQ(Shown(), "a");
    Go("d");
    Call("DrovalinkBrowser_OnForward");
    EXPECT_EQ(Shown(), "d");
    Call("DrovalinkBrowser_OnBack");
    EXPECT_EQ(Shown(), "a");
}

TEST_F(Browser, KeepsThePageWhenGoingBackFails)
{
    for (const char* name : { "a", "b", "c" }) Go(name);
    // `extract` takes the document out but keeps its key and text, so that it can be put back
    // below.
    const auto b = Host.Documents.extract(Url("b"));
    Call("DrovalinkBrowser_OnBack");
    EXPECT_EQ(Shown(), "c");
    EXPECT_EQ(Member<CFastStringInt>(*Link, "DrovalinkBrowser_Link"), FromUtf8(Url("c")));
    Host.Documents[b.key()] = b.mapped();
    // This step shows that the failed one has restored the index in the history. Had the index
    // stayed at b, going back once more would lead to a.
    Call("DrovalinkBrowser_OnBack");
    EXPECT_EQ(Shown(), "b");
}

TEST_F(Browser, KeepsThePageUntilThereIsAnother)
{
    Go("a");
    CGameDrovalinkControl& entry = *Link->GetPage()->GetFirstChild("a");
    // The typed value marks this very page. If the browser loaded a anew after the failure, the id
    // would be the same but the value would be lost.
    WriteMember(entry, "Value", CFastStringInt(u"typed"));
    Host.CancelsUnknownUrls = true;
    Go("nowhere");
    ASSERT_EQ(Shown(), "a");
    EXPECT_EQ(Member<CFastStringInt>(*Link->GetPage()->GetFirstChild("a"), "Value"), u"typed");
    // From here on requests stay unanswered, so that closing the browser, opening another address
    // and shutting down the overlay each happen while a page is loading. When the host answers
    // again, no page may appear.
    Host.IsSlow = true;
    Go("b");
    Link->SetOpen(false);
    Go("c");
    // The destructor of the fixture calls `Shutdown` again, so a second call has to be harmless.
    Bars->Shutdown();
    Host.IsSlow = false;
    Frames();
    EXPECT_FALSE(Link->GetPage());
}

// While a page opens another one by itself, no dialog tells that this takes time.
TEST_F(Browser, PlayerCanCancelAPageThatAScriptOpens)
{
    Go("a");
    Host.IsSlow = true;
    // `OpenerWebHost` marks the address as opened by a script and not by a click of the player.
    Link->OnLinkClicked({ .Url = FromUtf8(Url("b")), .Kind = kLinkInBrowser, .OpenerWebHost = "h.x" });
    Frames();
    EXPECT_EQ(Member<CFastStringInt>(*Link, "DrovalinkBrowser_Link"), FromUtf8(Url("a"))) << "it is still shown";
    // The overlay shows or hides the throbber in its own `Update`, which `Frames` does not
    // replace.
    Bars->Update(1);
    CControlBase* const cancel = FindControlByName(Root.Get(), "ButtonThrobberCancel");
    ASSERT_TRUE(cancel->GetParent()->GetIsVisible());
    Frame();
    Point(cancel);
    // The click goes through the overlay and not straight to the button, so the test also covers
    // that the button can be reached while the page is loading.
    Bars->OnInputEvent({ Input("_MouseButLeft"), 1 });
    Frames();
    Bars->Update(2);
    EXPECT_FALSE(cancel->GetParent()->GetIsVisible());
    // The host could answer now. Page a stays, which shows that the request was dropped and not
    // merely hidden.
    Host.IsSlow = false;
    Frames();
    EXPECT_EQ(Shown(), "a");
}

// No frame passes between the click and the check, so the browser closes within the click itself
// and releases the page whose element is still running its command.
TEST_F(Browser, ClosesWhenAPageElementWithActionQuitIsClicked)
{
    Host.Documents[Url("q")] = Document("<label id='q' action='quit'/>");
    Go("q");
    Link->GetPage()->GetFirstChild("q")->Control->GetCommandTarget()->OnAction();
    EXPECT_FALSE(Link->IsOpen() || Link->GetPage());
}

TEST_F(Browser, PlaysTheMusicOfItsPages)
{
    CInstallation files;
    files->OnRegistered();
    const CMwNodRef<CAudioPort> port = new CAudioPortNull;
    Engines.RegisterEngine(std::make_unique<CAudioEngine>()).Port = port.Get();
    // Copies the four bytes as they lie in memory. WAV files are little-endian, so this needs a
    // little-endian machine.
    const auto number = [](u32 value) { return std::string(reinterpret_cast<const char*>(&value), 4); };
    // Two of these numbers hold a pair of 16-bit fields. 0x10001 is PCM (1) with one channel, and
    // 0x100002 is 2 bytes per sample with 16 bits. The rate in bytes is 44100 * 2 = 88200.
    const std::string format =
                          number(0x10001) + number(44100) + number(88200) + number(0x100002), // 16 bits, one channel
        samples(2000, '\0');
    // The size in the RIFF header leaves out the first 8 bytes: 4 for WAVE, 8 + 16 for the format
    // and 8 for the head of the data make 36, and the samples follow.
    files.Disk.Write("user/m.wav",
                     "RIFF" + number(36 + 2000) + "WAVEfmt " + number(16) + format + "data" + number(2000) + samples);
    CSystemPackDesc& desc = *CSystemPackManager::s_Instance->GetPackDescForUrl(Url("m.wav"));
    // Both pages name the same file, with blanks and `./` around it, so the address must be
    // trimmed and resolved before it matches that of the pack.
    for (const char* name : { "a", "b" }) Host.Documents[Url(name)] = Document("<music data=' ./m.wav '/><label/>");
    Go("a");
    EXPECT_TRUE(port->Sounds.empty()) << "it is on its way";
    // Only now does the file count as loaded. The page was shown before that, and its music starts
    // in one of the next frames.
    desc.SetFid(files->GetUserFolder()->GetFidByPath(u"m.wav"));
    desc.IsValid = true;
    Frames();
    ASSERT_EQ(port->Sounds.size(), 1u);
    // The reference keeps the sound alive, so a new sound cannot get the same address and pass for
    // the old one in the comparison below.
    const CMwNodRef<CAudioSound> music = port->Sounds[0];
    EXPECT_TRUE(music->IsPlaying());
    Go("b");
    ASSERT_EQ(port->Sounds.size(), 1u);
    EXPECT_EQ(port->Sounds[0], music) << "it goes on";
    Go("c");
    EXPECT_TRUE(port->Sounds.empty());
    // The host outlives the local installation, so its media are dropped while the files still
    // exist.
    Host.Media.clear();
}

TEST_F(Browser, HidesTheNewsWhileItIsOpen)
{
    const CControlBase* const news = FindControlByName(Root.Get(), "FrameTavokLive");
    Bars->SetTavokLiveSubPage(FromUtf8(Url("b")));
    // The news page also needs frames to load, and the overlay has to be updated in between.
    for (u32 i = 0; i < 3; ++i) Frame(), Bars->Update(i);
    EXPECT_TRUE(news->GetIsVisible());
    Go("a");
    Bars->Update(5);
    EXPECT_FALSE(news->GetIsVisible());
}

TEST_F(PageScene, AContainerKeepsThePageUntilThereIsAnother)
{
    const auto frame = Add<CControlFrame>("Frame"), other = Add<CControlFrame>("Other");
    SGameDrovalinkPageParams params;
    params.Host = &Host;
    params.HttpContext = 2;
    SGameDrovalinkPageContainer container(params, *frame);
    Host.Documents["http://h.x/a"] = Document("<label id='a'/>");
    // Here the test updates the container itself, since there is no overlay to do it.
    const auto go = [&](const char16_t* url) {
        container.Navigate(url);
        for (int i = 0; i < 3; ++i) Frame(), container.Update();
    };
    go(u"http://h.x/a");
    ASSERT_TRUE(container.IsShown());
    EXPECT_TRUE(container.GetPage()->GetFirstChild("a"));
    EXPECT_EQ(frame->GetChilds().size(), 1u);
    const CGameDrovalinkPage* const shown = container.GetPage();
    // There is no document b yet. The same page object must stay, not a new copy of a.
    go(u"http://h.x/b");
    EXPECT_EQ(container.GetPage(), shown);
    Host.Documents["http://h.x/b"] = Document("<label id='b'/>");
    go(u"http://h.x/b");
    EXPECT_TRUE(container.GetPage()->GetFirstChild("b"));
    // After the move, the next page appears in the new parent, and nothing is left behind in the
    // old one.
    container.MoveTo(*other);
    go(u"http://h.x/b");
    EXPECT_EQ(frame->GetChilds().size(), 0u);
    EXPECT_EQ(other->GetChilds().size(), 1u);
    // Four calls make four requests: the one that failed is repeated, and an address that is
    // already shown is fetched again.
    EXPECT_EQ(Host.Requests, "http://h.x/a\nhttp://h.x/b\nhttp://h.x/b\nhttp://h.x/b\n");
}

// Lists of players.

namespace {

// Gives each list the same plain cell of 0.4 by 0.2 and the players that the test has put into
// `Players`, whatever filter or style is asked for.
class CTeamHandler : public CGameDrovalinkScriptHandler {
public:
    SDrovalinkPlayerLayout GetPlayerListLayout(const CFastString&, const CFastString&, EAlignHorizontal,
                                               EAlignVertical) override
    {
        const CMwNodRef<CControlFrame> cell = CreateControl<CControlFrame>();
        const CMwNodRef<CControlLabel> name = CreateControl<CControlLabel>();
        name->Id = CMwId("LabelPlayerName");
        cell->AddControl(*name);
        return { .Cell = cell.Get(), .CellSize = { 0.4f, 0.2f } };
    }
    std::vector<SDrovalinkPlayer> QueryPlayers(const SDrovalinkPlayerFilter&) override { return Players; }

    std::vector<SDrovalinkPlayer> Players;
};

} // namespace

// Three lines and two columns make six cells. Of seven players the last one finds no cell. With
// five players the sixth cell is hidden but stays, and still holds the name f.
TEST_F(PageScene, PlayersFillTheirListColumnByColumn)
{
    const CMwNodRef<CTeamHandler> handler = new CTeamHandler;
    for (int i = 0; i < 7; ++i) {
        handler->Players.push_back({ .Player = new CGamePlayerInfo });
        handler->Players.back().Player->Name = CFastStringInt(1, char16_t(u'a' + i));
    }
    CXmlTree document;
    document.LoadFromMemory(
        "<drovalink version='1'><playerlist id='l' lines='3' columns='2' halign='center'/></drovalink>");
    Page = new CGameDrovalinkPage({ .ScriptHandler = handler.Get() });
    Page->LoadFromXml(document.RootElement());
    const auto& cells = static_cast<CControlFrame&>(*Find("l").Control);
    for (const size_t count : { 7, 5 }) {
        handler->Players.resize(count);
        Page->Update(true);
        ASSERT_EQ(cells.GetChilds().size(), 6u);
        for (u32 i = 0; i < 6; ++i) {
            const GmVec3 place = cells.GetChildPlace(i).Transl;
            // x grows to the left. Two columns of 0.4 around the centre begin at 0.4 and 0, so
            // cell 4 lies at x = 0 and y = -0.2, in the second column and second line.
            EXPECT_NEAR(place.x, i < 3 ? 0.4f : 0, 1e-6);
            EXPECT_NEAR(place.y, -0.2f * float(i % 3), 1e-6);
            EXPECT_EQ(cells.GetChilds()[i]->GetIsVisible(), i < count);
            const auto* const name = FindNamed<CControlLabel>(cells.GetChilds()[i].Get(), "LabelPlayerName");
            EXPECT_EQ(name->Label, CFastStringInt(1, char16_t(u'a' + i)));
        }
    }
}

TEST_F(PageScene, PlayerListUsesTheCardNamedByItsStyle)
{
    const CMwNodRef<CTeamHandler> handler = new CTeamHandler;
    handler->Players.push_back({ .Player = new CGamePlayerInfo, .CountryName = u"France" });
    const CMwNodRef<CControlFrame> card = CreateControl<CControlFrame>(), large = CreateControl<CControlFrame>();
    card->Id = CMwId("CardPlayer");
    PageScene::Add<CControlButton>(*card, "Button", {}, { 0.8f, 0.2f });
    large->Id = CMwId("Large");
    PageScene::Add<CControlButton>(*large, "Button", {}, { 0.8f, 0.3f });
    PageScene::Add<CControlLabel>(*large, "LabelPlayerCountryName");
    card->AddControl(*large);
    const CMwNodRef<CMwRefBuffer> styles = new CMwRefBuffer;
    // The sheet gets only the outer card. The substyle is found as a child within it.
    styles->Add(card.Get());
    const CMwNodRef<CControlStyleSheet> sheet = new CControlStyleSheet;
    sheet->SetBuffer(styles.Get());
    for (const auto& [substyle, height] : { std::pair("", 0.2f), { "Large", 0.3f } }) {
        CXmlTree document;
        document.LoadFromMemory(
            Format("<drovalink version='1'><playerlist id='l' lines='2' columns='1' style='CardPlayer' substyle='%s'/>"
                   "</drovalink>",
                   substyle));
        Page = new CGameDrovalinkPage({ .StyleSheet = sheet.Get(), .ScriptHandler = handler.Get() });
        Page->LoadFromXml(document.RootElement());
        Page->Update(true);
        auto& cells = static_cast<CControlFrame&>(*Find("l").Control);
        ASSERT_EQ(cells.GetChilds().size(), 2u);
        // The second line begins where the first card ends, so its place tells the height of the
        // card in use.
        EXPECT_NEAR(cells.GetChildPlace(1).Transl.y, -height, 1e-6);
        // The cell of the handler is also 0.2 high but has no such label, so the label proves that
        // the card of the style was taken. Without a substyle, it lies in the nested frame Large.
        const auto* const country = FindNamed<CControlLabel>(cells.GetChilds()[0].Get(), "LabelPlayerCountryName");
        ASSERT_TRUE(country);
        EXPECT_EQ(country->Label, u"France");
    }
}

TEST(PlatformPages, ActiveContextNamesTheShownMenu)
{
    CMenusHost host;
    const CMwNodRef<CGameScriptHandlerDrovaSphere> handler = new CGameScriptHandlerDrovaSphere(host);
    const CMwNodRef<CGameMenu> main = new CGameMenu, dialogs = new CGameMenu, other = new CGameMenu;
    // Reads the member by its name and as text.
    const auto context = [&] {
        CFastStringInt text;
        handler->GetMemberText("ActiveContext", &text);
        return ToUtf8(text);
    };
    // The name depends on the menu on top, on whether the main menu is shown and on the kind of
    // its page. A basic dialog on top still lets page 33 be named, but an unrelated menu or a
    // hidden main menu gives Unknown, as does a kind without a name, such as 34.
    const struct {
        const CGameMenu* Top;
        bool IsMainShown;
        u32 Kind;
        const char* Context;
    } cases[] = {
        { main.Get(), true, 29, "MenuSolo" }, { dialogs.Get(), true, 33, "MenuGroup" },
        { other.Get(), true, 33, "Unknown" }, { main.Get(), false, 33, "Unknown" },
        { main.Get(), true, 34, "Unknown" },
    };
    for (const auto& [top, isMainShown, kind, expected] : cases) {
        // Assigning a whole new value also resets the fields that are not listed, so no case
        // inherits anything from the one before.
        host.Menus = { .Top = top,
                       .Main = main.Get(),
                       .BasicDialogs = dialogs.Get(),
                       .IsMainShown = isMainShown,
                       .CurrentMenuPage = kind };
        EXPECT_EQ(context(), expected) << kind;
    }
}
