#include "game/menus/system_overlay.h"

#include "control/button.h"
#include "control/entry.h"
#include "control/lookup.h"
#include "input/desc.h"
#include "tests/controls.h"
#include "tests/recording_viewport.h"

namespace {

// Notes what happens to it.
struct CNewsPage : SGameOverlayPage {
    explicit CNewsPage(std::string& log) : Log(log) {}
    ~CNewsPage() override { Log += "end "; }
    void Load(const CFastStringInt& url) override { Log += "load:" + ToUtf8(url) + ' '; }
    void MoveTo(CControlContainer& frame) override { Log += "move:" + frame.GetParent()->GetIdName() + ' '; }
    void Update() override {}
    bool IsShown() const override { return true; }
    bool OnInputEvent(const SInputValue&) override { return false; }

    std::string& Log;
};

struct SystemOverlay : ControlScene, SGameOverlayHost {
    SystemOverlay()
    {
        Root->Id = CMwId("FrameSystemOverlay");
        const auto toolBar = Add<CControlFrame>("FrameToolBar"), bottom = Add<CControlFrame>("FrameDrovaSphereBar");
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
    bool HasTriangleEditor() const override { return IsEditing; }

    // Where the pointer is at that time.
    void At(u32 nowMs, GmVec2 pointer)
    {
        Bars->OnInputEvent(RealInput(Input("_MouseX"), pointer.x));
        Bars->OnInputEvent(RealInput(Input("_MouseY"), pointer.y));
        Bars->Update(nowMs);
        Frame();
    }
    bool IsSeen(const char* name) const { return FindControlByName(Root.Get(), name)->GetIsVisible(); }

    bool IsEditing = false;
    std::string Log;
    CRecordingViewport Viewport;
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
        At(now += 10000, kMiddle);
        EXPECT_FALSE(IsSeen("FrameToolBar"));
        At(now, pointer);
        EXPECT_EQ(IsSeen("FrameToolBar"), isShown);
    }
}

TEST_F(SystemOverlay, BarsStayForAWhile)
{
    Bars->SetDrovaBarMode(false, false);
    const struct {
        const char* Bar;
        GmVec2 Edge;
    } bars[] = { { "FrameToolBar", { 0, 0.995f } }, { "FrameDrovaSphereBar", { 0, -0.99f } } };
    for (const auto& [bar, edge] : bars)
        for (const u32 start : { 10000u, 0xFFFFFF00u }) {
            SCOPED_TRACE(start);
            At(start - 10, edge);
            At(start, edge);
            At(start + 2500, kMiddle);
            EXPECT_TRUE(IsSeen(bar));
            At(start + 2501, kMiddle);
            EXPECT_FALSE(IsSeen(bar));
        }
}

TEST_F(SystemOverlay, OthersMayKeepTheBars)
{
    Bars->SetToolBarForced(true, 2);
    Bars->SetToolBarForced(true, 4);
    Bars->SetToolBarForced(false, 2);
    At(10000, kMiddle);
    EXPECT_TRUE(IsSeen("FrameToolBar"));
    IsEditing = true;
    At(20000, kMiddle);
    EXPECT_FALSE(IsSeen("FrameToolBar"));
    At(20000, { 0, 1 });
    EXPECT_TRUE(IsSeen("FrameToolBar"));
    EXPECT_EQ(Scene->GetZone()->PickEnableMode, CHmsZoneOverlay::Always);
    FindControlByName(Root.Get(), "ButtonEditPlugins")->OnAction(); // there is none
}

TEST_F(SystemOverlay, ShowsThatTheProgramIsBusy)
{
    At(10000, kMiddle);
    EXPECT_FALSE(IsSeen("FrameThrobber"));
    EXPECT_EQ(Scene->GetZone()->PickEnableMode, CHmsZoneOverlay::Disabled);
    CGameSystemOverlay::s_BusyCount = 1;
    At(10010, kMiddle);
    EXPECT_TRUE(IsSeen("FrameThrobber"));
    CGameSystemOverlay::s_BusyCount = 0;
}

TEST_F(SystemOverlay, ShowsTheNews)
{
    Bars->SetTavokLiveSubPage(u"news");
    At(10000, kMiddle);
    EXPECT_TRUE(IsSeen("FrameTavokLive"));
    Bars->SetTavokLiveSubPage(u"");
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
    Bars->Shutdown();
    Bars->BulletinScene = board;
    Bars->Init(*this);
    const auto layers = [this]() -> auto& { return Viewport.GetLayerSet().Overlays; };
    EXPECT_EQ(layers().size(), 1u);
    Bars->SetBulletinPage(u"board", true);
    Bars->SetBulletinHidden(false);
    At(10000, kMiddle);
    ASSERT_EQ(layers().size(), 1u);
    EXPECT_EQ(layers()[0].Get(), board->GetZone());
    EXPECT_TRUE(frame->GetIsVisible());
    EXPECT_EQ(board->GetZone()->PickEnableMode, CHmsZoneOverlay::Always);
    Bars->SetBulletinPage(u"board", false);
    EXPECT_EQ(layers().size(), 2u);
    Bars->Shutdown();
    EXPECT_TRUE(layers().empty());
    EXPECT_EQ(Log, "load:board load:board load: end ");
    root->RemoveFromScene();
}
