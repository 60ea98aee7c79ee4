#include "game/menus/system_overlay.h"

#include "control/button.h"
#include "control/entry.h"
#include "control/lookup.h"
#include "control/values/slider.h"
#include "input/desc.h"
#include "input/keys.h"
#include "tests/controls.h"
#include "tests/recording_viewport.h"

namespace {

// A page that logs when it is loaded, moved and destroyed.
struct CNewsPage : SGameOverlayPage {
    explicit CNewsPage(std::string& log) : Log(log) {}
    ~CNewsPage() override { Log += "end "; }
    void Load(const SPageAddress& address) override
    {
        Address = address;
        Log += "load:" + ToUtf8(address.Url) + ' ';
    }
    SPageAddress GetWantedAddress() const override { return Address; }
    // Logs the parent's name, because the container itself has the same name in the overlay and in
    // the bulletin board.
    void MoveTo(CControlContainer& frame) override { Log += "move:" + frame.GetParent()->GetIdName() + ' '; }
    void Update() override {}
    bool IsShown() const override { return true; }
    bool OnInputEvent(const SInputValue&) override { return false; }

    SPageAddress Address;
    std::string& Log;
};

// Stands in for the browser and for the debugger. An open panel takes all events.
class CPanel : public CMwNod, public SGameOverlayPanel {
public:
    void Attach(CControlContainer* frame) override { Frame = frame; }
    void Update(u32) override {}
    bool IsOpen() const override { return Open; }
    void SetOpen(bool isOpen) override { Open = isOpen; }
    // Counts the event even when the panel is closed and refuses it, so a test can tell whether
    // the panel was asked at all.
    bool OnInputEvent(const SInputValue&) override { return ++EventCount, Open; }

    CControlContainer* Frame = nullptr;
    bool Open = false;
    u32 EventCount = 0;
};

struct SystemOverlay : ControlScene, SGameOverlayHost {
    SystemOverlay()
    {
        // Init looks for the root by this name, so it must be set before Init runs.
        Root->Id = CMwId("FrameSystemOverlay");
        const auto toolBar = Add<CControlFrame>("FrameToolBar"), bottom = Add<CControlFrame>("FrameDrovaSphereBar");
        // Gives the bar an extent: IsPointerOver is false for an empty box, and the bar would not
        // count as hovered.
        Add(*toolBar, "Background", { 1, 1, 0 }, { 2, 0.1f });
        Add<CControlButton>(*toolBar, "ButtonEditPlugins", { 1, 1, 0 }, { 0.1f, 0.1f });
        Add(*bottom, "Back", { 1, -0.9f, 0 }, { 2, 0.1f });
        Add<CControlFrame>("FrameThrobber");
        const auto news = Add<CControlFrame>("FrameTavokLive");
        Add<CControlFrame>(*news, "FrameDrovalinkPageContainer");
        Bars->Overlay = Scene;
        Bars->Init(*this);
    }
    CHmsViewport* GetViewport() override { return &Viewport; }
    std::unique_ptr<SGameOverlayPage> CreatePage(EPage, CControlContainer&) override
    {
        return std::make_unique<CNewsPage>(Log);
    }
    bool IsTriangleEditorOpen() const override { return IsEditing; }
    bool IsSystemDialogShown() const override { return IsAsking; }
    bool IsBasicDialogShown() const override { return HasMessage; }
    bool IsKeyDown(u32 key) const override { return IsCtrlHeld && key == SInputKey("LCONTROL"); }

    // Moves the pointer at the time `nowMs`.
    void At(u32 nowMs, GmVec2 pointer)
    {
        // The results do not matter here, since the overlay stores the position even when it
        // refuses the event.
        Bars->OnInputEvent(RealInput(Input("_MouseX"), pointer.x));
        Bars->OnInputEvent(RealInput(Input("_MouseY"), pointer.y));
        Bars->Update(nowMs);
        Frame();
    }
    bool IsSeen(const char* name) const { return FindControlByName(Root.Get(), name)->GetIsVisible(); }

    bool IsEditing = false, IsAsking = false, HasMessage = false, IsCtrlHeld = false;
    std::string Log;
    CRecordingViewport Viewport;
    // Declared last and so destroyed first. Its destructor calls Shutdown, which still needs
    // Viewport, and ends the pages, which still write to Log.
    const CMwNodRef<CGameSystemOverlay> Bars = new CGameSystemOverlay;
};

constexpr GmVec2 kMiddle{ 0, 0 };

} // namespace

TEST_F(SystemOverlay, TheToolBarComesWhenThePointerReachesTheTop)
{
    const struct {
        GmVec2 Pointer;
        bool IsShown;
    } cases[] = { { { 0.3f, 0.96f }, true }, { { 0.5f, 0.96f }, false }, { { 0.5f, 0.995f }, true } };
    u32 now = 0;
    for (const auto& [pointer, isShown] : cases) {
        // Ten seconds in the middle are longer than HideDelay, so the bar of the case before is
        // gone again.
        At(now += 10000, kMiddle);
        EXPECT_FALSE(IsSeen("FrameToolBar"));
        At(now, pointer);
        EXPECT_EQ(IsSeen("FrameToolBar"), isShown);
    }
}

TEST_F(SystemOverlay, BarsStayForAWhile)
{
    // Lifts the suppression that the overlay starts with; the bottom bar would not open otherwise.
    Bars->SetDrovaBarMode(false, false);
    const struct {
        const char* Bar;
        GmVec2 Edge;
    } bars[] = { { "FrameToolBar", { 0, 0.995f } }, { "FrameDrovaSphereBar", { 0, -0.99f } } };
    // The second start lies 256 ms before the clock wraps. There, start + 2501 is 2245, and the
    // unsigned difference to the start is 2501 again.
    for (const auto& [bar, edge] : bars)
        for (const u32 start : { 10000u, 0xFFFFFF00u }) {
            SCOPED_TRACE(start);
            // The first call opens the bar. The second finds the pointer over it and so makes
            // `start` the time from which HideDelay counts.
            At(start - 10, edge);
            At(start, edge);
            At(start + 2500, kMiddle);
            EXPECT_TRUE(IsSeen(bar));
            At(start + 2501, kMiddle);
            EXPECT_FALSE(IsSeen(bar));
        }
}

TEST_F(SystemOverlay, ToolBarStaysOpenWhileAnyCallerForcesIt)
{
    Bars->SetToolBarForced(true, 2);
    Bars->SetToolBarForced(true, 4);
    // The masks 2 and 4 make 6, and without 2 there is still 4, so the bar has a reason left.
    Bars->SetToolBarForced(false, 2);
    At(10000, kMiddle);
    EXPECT_TRUE(IsSeen("FrameToolBar"));
    IsEditing = true;
    At(20000, kMiddle);
    EXPECT_FALSE(IsSeen("FrameToolBar"));
    // The edge opens the bar although the triangle editor is still open, which holds back only the
    // callers' reasons.
    At(20000, { 0, 1 });
    EXPECT_TRUE(IsSeen("FrameToolBar"));
    EXPECT_EQ(Scene->GetZone()->PickEnableMode, CHmsZoneOverlay::Always);
    FindControlByName(Root.Get(), "ButtonEditPlugins")->OnAction(); // does nothing, because no plug-in is loaded
}

// After an arrow key, Return is for the items of the page below the bar, and no longer for the bar. The start page
// needs this, because the bar stays shown there.
TEST_F(SystemOverlay, ReturnKeyGoesToThePageAfterAnArrowKey)
{
    At(10000, { 0, 0.995f });
    FocusControl(*FindControlByName(Root.Get(), "ButtonEditPlugins"));
    EXPECT_TRUE(Bars->OnInputEvent({ Input("_Return"), 1 }));
    // The overlay does not take the arrow key, but drops its focus on the way. The second Return
    // therefore finds no button to press.
    EXPECT_FALSE(Bars->OnInputEvent({ Input("_Down"), 1 }));
    EXPECT_FALSE(Bars->OnInputEvent({ Input("_Return"), 1 }));
}

TEST_F(SystemOverlay, TheDebuggerTakesAllInputThenTheBarsThenTheBrowser)
{
    const auto newPanel = [this](const char* member) {
        const CMwNodRef<CPanel> panel = new CPanel;
        // The members are private, so the panel is put in through the class table, by the member's
        // offset. The overlay reaches it by a cast to SGameOverlayPanel, which CPanel satisfies.
        const SMwMemberInfo& info = *Bars->GetClassInfo().FindMember(member);
        info.Slot.Set(reinterpret_cast<u8*>(Bars.Get()) + info.Offset, panel.Get());
        return panel;
    };
    // Panels get their frames in Init, so the overlay is started anew once they and the browser's
    // frame exist.
    Bars->Shutdown();
    const auto browser = newPanel("DrovalinkBrowser"), debugger = newPanel("ScriptDebugger");
    Add<CControlFrame>("FrameDrovalinkBrowser");
    Bars->Init(*this);
    EXPECT_EQ(browser->Frame, FindControlByName(Root.Get(), "FrameDrovalinkBrowser"));

    const SInputValue key = { Input("_TextChar"), SInputKey("G") << 16 }, click = { Input("_MouseButLeft"), 1 },
                      escape = { Input("_TextChar"), SInputKey("ESCAPE") << 16 };
    constexpr GmVec2 kToolBar{ 0, 0.995f };
    browser->Open = true;
    // The rows build on each other: the debugger that its key opens stays open for the click after
    // it, until escape closes it. The browser is open throughout.
    const struct {
        const char* What;
        GmVec2 Pointer;
        SInputValue Event;
        bool IsCtrlHeld, IsAsking;
        bool IsTaken;
        u32 BrowserCount, DebuggerCount;
        bool IsDebuggerOpen = false;
    } cases[] = {
        { "a letter", kMiddle, key, false, false, true, 1, 0 },
        { "a click beside the bars", kMiddle, click, false, false, true, 1, 0 },
        { "a click on a bar", kToolBar, click, false, false, true, 0, 0 },
        { "below a dialog", kMiddle, key, true, true, false, 0, 0 },
        { "the debugger's key", kMiddle, key, true, false, true, 0, 0, true },
        { "a click into the debugger", kMiddle, click, false, false, true, 0, 1, true },
        { "escape", kMiddle, escape, false, false, true, 0, 0 },
    };
    u32 now = 0;
    for (const auto& [what, pointer, event, isCtrlHeld, isAsking, isTaken, browserCount, debuggerCount, isOpen] :
         cases) {
        SCOPED_TRACE(what);
        IsCtrlHeld = isCtrlHeld, IsAsking = isAsking;
        At(now += 10000, pointer), At(now += 10, pointer);
        // Reset only now, because At sends two mouse events of its own, which the panels count as
        // well.
        browser->EventCount = debugger->EventCount = 0;
        EXPECT_EQ(Bars->OnInputEvent(event), isTaken);
        EXPECT_EQ(browser->EventCount, browserCount);
        EXPECT_EQ(debugger->EventCount, debuggerCount);
        EXPECT_EQ(debugger->Open, isOpen);
    }
    // With the tool bar shown, the overlay would accept the key. It is refused because a basic
    // dialog blocks the overlay while the browser is open.
    At(now += 10000, kToolBar);
    HasMessage = true;
    EXPECT_FALSE(Bars->OnInputEvent(key)) << "a page below a message gets no keys, even if the tool bar is shown";
    Bars->Shutdown();
    EXPECT_FALSE(browser->Frame || debugger->Frame);
}

// A slider holds the focus while it is dragged, but the player does not type then.
TEST_F(SystemOverlay, KnowsWhetherThePlayerTypes)
{
    const auto address = Add<CControlEntry>("Address");
    const auto volume = Add<CControlSlider>("Volume");
    Frame();
    ASSERT_TRUE(FocusControl(*address));
    EXPECT_TRUE(Bars->IsTyping());
    // Makes the slider hold the focus just as a dragged one does, so that only its class tells it
    // from an entry.
    volume->IsFocusCaptured = true;
    ASSERT_TRUE(FocusControl(*volume));
    EXPECT_FALSE(Bars->IsTyping());
}

TEST_F(SystemOverlay, ShowsThatTheProgramIsBusy)
{
    At(10000, kMiddle);
    EXPECT_FALSE(IsSeen("FrameThrobber"));
    EXPECT_EQ(Scene->GetZone()->PickEnableMode, CHmsZoneOverlay::Disabled);
    CGameSystemOverlay::s_BusyCount = 1;
    At(10010, kMiddle);
    EXPECT_TRUE(IsSeen("FrameThrobber"));
    // The counter is static and would otherwise stay raised for the tests that follow.
    CGameSystemOverlay::s_BusyCount = 0;
}

TEST_F(SystemOverlay, ShowsTheNews)
{
    Bars->SetTavokLiveSubPage(u"news");
    At(10000, kMiddle);
    EXPECT_TRUE(IsSeen("FrameTavokLive"));
    Bars->SetTavokLiveSubPage(u"");
    // An empty address destroys the page instead of loading nothing into it, hence no second load
    // in the log. The frame is hidden without another Update.
    EXPECT_EQ(Log, "load:news end ");
    EXPECT_FALSE(IsSeen("FrameTavokLive"));
}

TEST_F(SystemOverlay, TheBulletinBoardMayHaveTheScreenForItself)
{
    const CMwNodRef<CScene2d> board = new CScene2d;
    board->OnCreate();
    const CMwNodRef<CControlFrame> root = CreateControl<CControlFrame>();
    root->Id = CMwId("InterfaceRoot");
    const auto frame = Add<CControlFrame>(*root, "FrameBulletinBoard");
    Add<CControlFrame>(*frame, "FrameDrovalinkPageContainer");
    board->AddObject(*root);
    // The fixture has started the overlay without a board, and the scene is read in Init, so it
    // must be set between Shutdown and a new Init.
    Bars->Shutdown();
    Bars->BulletinScene = board;
    Bars->Init(*this);
    const auto layers = [this]() -> auto& { return Viewport.GetLayerSet().Overlays; };
    // This is the overlay's own zone. The board has a page by now, but enters the viewport with
    // SetBulletinPage.
    EXPECT_EQ(layers().size(), 1u);
    Bars->SetBulletinPage(u"board", true);
    // Init makes the board ignore clicks, and the pick mode would be Disabled below.
    Bars->SetBulletinHidden(false);
    At(10000, kMiddle);
    // The number is the same as before, so the next check tells that the board has replaced the
    // overlay's zone.
    ASSERT_EQ(layers().size(), 1u);
    EXPECT_EQ(layers()[0].Get(), board->GetZone());
    EXPECT_TRUE(frame->GetIsVisible());
    EXPECT_EQ(board->GetZone()->PickEnableMode, CHmsZoneOverlay::Always);
    // The same address is loaded again, but now the board stands beside the overlay, which gives
    // two layers.
    Bars->SetBulletinPage(u"board", false);
    EXPECT_EQ(layers().size(), 2u);
    Bars->Shutdown();
    EXPECT_TRUE(layers().empty());
    // The load without an address comes from CloseBulletinBoard within Shutdown, which empties the
    // page before it releases it.
    EXPECT_EQ(Log, "load:board load:board load: end ");
    root->RemoveFromScene();
}
