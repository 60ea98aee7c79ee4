/*
 * Drives the graphic settings dialog as a player would and checks what it changes. Every test
 * opens it through OnGraphicSettings, writes menu members or presses buttons, and then looks at
 * the config, the device, the profile or the file on disk. The fixture supplies a frame with the
 * few controls that the tests press, and a fixed list of display modes. Members are written after
 * the dialog has opened, because opening sets them itself.
 */
#include "control/lists/list_item.h"
#include "control/values/enum.h"
#include "game/profile/chunks/account_settings.h"
#include "scene/effects/depth/motion_blur.h"
#include "scene/effects/fx_nod.h"
#include "scene/scene3d.h"
#include "system/machine/graphics_adapter.h"
#include "tests/online_menus.h"

namespace {

struct DisplaySettings : testing::Test, SOnlineMenus {
    DisplaySettings()
    {
        Menus->SystemDialogs = NewMenu("FrameDialogGraphicSettings: Button ButtonApply, Button ButtonCancel, "
                                       "Button ButtonBroadcast, Enum EnumDisplayRatio, Frame FrameBroadcast");
        AddCardType("Resolution", ClassIdOf<CGameControlCardGeneric>, { "ButtonSelection" });
        Sizes = &AddGrid(Menus->FindSystemDialog("FrameDialogGraphicSettings"), "GridResolution");
        // The first mode is 4:3 and the others count as 16/9. 1366x768 is 1.7786 rather than
        // 1.7778, so the filter has to match ratios with some tolerance.
        GraphicsAdapter.Modes = { { 1024, 768 }, { 1280, 720 }, { 1366, 768 }, { 1920, 1080 } };
    }
    ~DisplaySettings() override { GraphicsAdapter.Modes.clear(); }

    template <class T> T Get(const char* member) { return Member<T>(*Menus, member); }
    void PressHere(const char* button) { Press(Menus->SystemDialogs, button); }

    CGameControlGridCard* Sizes;
};

} // namespace

TEST_F(DisplaySettings, OfferResolutionsOfTheSelectedAspectRatio)
{
    Config->Display->Width = 1366;
    Config->Display->Height = 768;
    Config->Display->DisplayMode = 0;
    Game->OnGraphicSettings();
    EXPECT_EQ(Get<u32>("DialogGraphicSettings_DisplayMode"), 1u) << "as the tool bar has left it";
    // 0 stands for full screen and 1 for a window, as the device check after ButtonApply shows.
    WriteMember(*Menus, "DialogGraphicSettings_DisplayMode", 0u);
    PressHere("ButtonApply");
    EXPECT_TRUE(Game->Viewport->Device.IsFullScreen);
    Game->OnGraphicSettings();
    Frames(2);
    EXPECT_EQ(FindNamed<CControlEnum>(Menus->SystemDialogs->GetCurrentFrame(), "EnumDisplayRatio")->GetText(), u"16/9");
    // 1280x720, 1366x768 and 1920x1080 remain, and 1024x768 is left out. The configured 1366x768
    // is therefore at index 1, and card 2 is 1920x1080.
    ASSERT_EQ(Sizes->GetItemCount(), 3u);
    EXPECT_EQ(Sizes->GetSelectedIndex(), 1u);
    EXPECT_EQ(Get<CFastString>("DialogGraphicSettings_Resolution"), "1366x768");
    PressOnCard(*Sizes, 2);
    EXPECT_EQ(Get<CFastString>("DialogGraphicSettings_Resolution"), "1920x1080");
    // The picked 1920x1080 has reached the menu member but not the config, so cancelling must
    // leave the width at 1366.
    PressHere("ButtonCancel");
    EXPECT_EQ(Config->Display->Width, 1366u);
    EXPECT_EQ(GetShown(Menus->SystemDialogs), "");
}

TEST_F(DisplaySettings, AreKeptInTheFileUnlessTheModeIsSafe)
{
    // The safe pass has to come first. In the other order, the 2 stored by the normal pass would
    // already be in the file and the check for 0 would fail.
    for (const bool isSafe : { true, false }) {
        SCOPED_TRACE(isSafe);
        Config->IsSafeMode = isSafe;
        Game->OnGraphicSettings();
        WriteMember(*Menus, "DialogGraphicSettings_WaterReflect", 2u);
        PressHere("ButtonApply");
        const std::string bytes = Disk.Read("user/Config/User.SystemConfig.Kvz");
        const auto read = LoadFile<CSystemConfig>({ bytes.begin(), bytes.end() });
        ASSERT_TRUE(read);
        EXPECT_EQ(read->Display->WaterReflect, isSafe ? 0u : 2u);
    }
}

TEST_F(DisplaySettings, ChangeTheBlurAtOnce)
{
    const CMwNodRef<CSceneFxMotionBlur> blur = new CSceneFxMotionBlur;
    const CMwNodRef<CSceneFxNod> effects = new CSceneFxNod;
    effects->SetFx(blur.Get());
    const CMwNodRef<CScene3d> scene = new CScene3d;
    scene->SetFxRoot(effects.Get());
    // Apply has to find the blur through the background scene, its effect root and the effect held
    // there, and must change this very object.
    Menus->Menus->BackgroundScene.Nod = scene;
    Game->OnGraphicSettings();
    WriteMember(*Menus, "DialogGraphicSettings_MotionBlurIntens", 0.9f);
    PressHere("ButtonApply");
    EXPECT_EQ(blur->Intensity, 0.9f);
}

TEST_F(DisplaySettings, ApplyWindowSizeAndBorderOnlyInWindowedMode)
{
    struct CFrame : CGameApp::CWindowFrame {
        // The border is reported as present whatever Change was told, so the row that asks for no
        // border differs from it.
        bool HasBorder() const override { return true; }
        void Change(u32 width, u32 height, bool hasBorder) override
        {
            Changes += std::to_string(width) + 'x' + std::to_string(height) + (hasBorder ? "+ " : " ");
        }
        std::string Changes;
    } frame;
    Game->ChangeableWindowFrame = &frame;
    Game->Viewport->Device.WindowSize = { 800, 600 };
    // The window starts at 800x600 with a border. Row one is full screen and row two equals the
    // present state, so neither causes a change. Row three differs in width and row four in the
    // border, which gives "900x600+ 800x600 ".
    for (const auto& [mode, width, hasBorder] :
         { std::tuple(0u, 900u, true), { 1u, 800u, true }, { 1u, 900u, true }, { 1u, 800u, false } }) {
        Game->OnGraphicSettings();
        WriteMember(*Menus, "DialogGraphicSettings_DisplayMode", mode);
        WriteMember(*Menus, "DialogGraphicSettings_WindowSizeX", width);
        WriteMember(*Menus, "DialogGraphicSettings_WindowBorder", hasBorder);
        PressHere("ButtonApply");
    }
    EXPECT_EQ(frame.Changes, "900x600+ 800x600 ");
    // The frame is a local object, so the game must let go of it before the test returns.
    Game->ChangeableWindowFrame = nullptr;
}

// No broadcast service is installed here, so only the settings are tested.
TEST_F(DisplaySettings, KeepBroadcastSettingsInTheProfile)
{
    auto& stored = Profile->EnsureAccountSettings().Broadcast;
    // The height of 900 shows as choice 1, and the Cpu value 7 comes back as 2, both in the dialog
    // and in the profile after ButtonApply. The dialog has to leave MaxKbps as it was.
    stored.Height = 900;
    stored.Cpu = 7;
    stored.MaxKbps = 500;
    Game->OnGraphicSettings();
    PressHere("ButtonBroadcast");
    EXPECT_TRUE(Find(Menus->SystemDialogs, "FrameBroadcast")->GetIsVisible());
    EXPECT_EQ(Get<u32>("DialogBroadcast_Resolution"), 1u);
    EXPECT_EQ(Get<u32>("DialogBroadcast_VideoCpuUsage"), 2u);
    Menus->RunAction("DialogBroadcast_StartStop");
    EXPECT_EQ(Get<CFastStringInt>("DialogBroadcast_UserOutput"), u"Twitch loading failed");
    WriteMember(*Menus, "DialogBroadcast_Resolution", 2u);
    PressHere("ButtonApply");
    EXPECT_EQ(stored.Width, 854u);
    EXPECT_EQ(stored.MaxKbps, 500u);
    EXPECT_EQ(stored.Cpu, 2u);
}
