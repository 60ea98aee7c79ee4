/*
 * Checks the loading screen with times passed in by hand, so that the number of pictures and
 * blinks is exact, and with real file reads. The fixture puts the screen beside a menu in a
 * recording viewport, whose list of calls shows what was drawn. The times of the last picture and
 * blink are static, so they carry over from one test to the next.
 */
#include "game/menus/load_progress.h"

#include "control/label.h"
#include "control/values/ui_range.h"
#include "core/commands/cmd_buffer_core.h"
#include "system/file.h"
#include "tests/controls.h"
#include "tests/fixtures.h"
#include "tests/recording_viewport.h"
#include "tests/temporary_folder.h"

namespace {

struct LoadProgress : ControlScene {
    LoadProgress()
    {
        Scene->RemoveObject(*Root);
        Root->Id = CMwId("InterfaceRoot");
        Scene->AddObject(*Root);
        Viewport.Names[Scene->GetZone()] = "Loading";
        Viewport.Names[&Menu] = "Menu";
        Viewport.AddOverlayZone(Menu, 6);
        Screen.Overlay = Scene;
        Screen.Viewport = &Viewport;
        Screen.BindControls();
        Screen.Show();
    }
    float Bar() const { return Member<float>(*Range, "Ratio"); }
    // Calls DrawIfDue once for each millisecond and counts the pictures of the loading screen. The
    // menu must not appear in them.
    u32 PicturesIn(u32 fromMs, u32 ms)
    {
        Viewport.Calls.clear();
        for (u32 i = 0; i < ms; ++i) Screen.DrawIfDue(fromMs + i);
        EXPECT_EQ(Viewport.Calls.find("Menu"), std::string::npos);
        u32 count = 0;
        for (size_t at = 0; (at = Viewport.Calls.find("Overlay:Loading", at)) != std::string::npos; ++at) ++count;
        return count;
    }

    // The controls are members, so they exist before the constructor's body calls BindControls.
    // Screen comes after Viewport and is therefore destroyed before it.
    const CMwNodRef<CControlUiRange> Range = Add<CControlUiRange>("UiRangeLoadingProgress");
    const CMwNodRef<CControlLabel> PressKey = Add<CControlLabel>("LabelPressKey");
    CRecordingViewport Viewport;
    CHmsZoneOverlay Menu;
    CGameLoadProgress Screen;
};

// Reads a whole file piece by piece, as the engine does when it loads objects. Returns the file's size.
u32 ReadFile(const CFastStringInt& path)
{
    CSystemFile file(path, CSystemFile::Reads);
    std::vector<u8> piece(100'000);
    u32 size = 0;
    while (const u32 read = file.Read(piece.data(), u32(piece.size()))) size += read;
    return size;
}

} // namespace

TEST_F(LoadProgress, FollowsTheBytesRead)
{
    const struct {
        u64 Expected, Read;
        float Bar;
    } cases[] = { { 1'000'000, 250'000, 0.25f }, { 1'000'000, 5'000'000'000, 1 }, { 0, 10, 1 } };
    for (const auto& [expected, read, bar] : cases) {
        Screen.FollowLoading(expected);
        Screen.OnFileRead(read);
        EXPECT_EQ(Bar(), bar);
    }
}

TEST_F(LoadProgress, DrawsOnlyItselfTwentyTimesASecond)
{
    Screen.FollowLoading();
    Screen.DrawIfDue(500);
    // After the picture at 500, the next are due at 550, 600 and so on up to 1500, which makes 20.
    EXPECT_EQ(PicturesIn(501, 1000), 20u);
    Screen.DrawIfDue(0xFFFFFE00);
    EXPECT_EQ(PicturesIn(0xFFFFFE01, 1000), 20u) << "while the clock begins anew";
    Screen.Show();
    // The menu and the loading screen: a second Show must not add the zone again.
    EXPECT_EQ(Viewport.GetLayerSet().Overlays.size(), 2u);
}

TEST_F(LoadProgress, AsksForAKeyInTheEnd)
{
    Screen.EndLoading();
    EXPECT_EQ(Bar(), 0) << "nothing was loaded";
    Screen.FollowLoading();
    Screen.EndLoading();
    EXPECT_EQ(Bar(), 1);
    bool isSeen = PressKey->GetIsVisible();
    EXPECT_FALSE(isSeen);
    u32 changes = 0;
    // The label changes at 10000 and then at each step that is more than 500 ms later: 10510,
    // 11020 and so on to 14590.
    for (u32 now = 10000; now < 15000; now += 10) {
        Screen.DrawIfDue(now);
        changes += std::exchange(isSeen, PressKey->GetIsVisible()) != isSeen;
    }
    EXPECT_EQ(changes, 10u);
}

TEST_F(LoadProgress, ReadingFilesMovesAndDrawsTheBar)
{
    const CTemporaryFolder folder;
    folder.Write("map", std::string(10'000'000, 'x'));
    Screen.FollowLoading(20'000'000);
    // The last picture now seems to be 50 ms old, so that the next one is due at once.
    Screen.DrawIfDue(CMwCmdBufferCore::s_Instance->Timer.GetClockTimeMs() - 50);
    Viewport.Calls.clear();
    EXPECT_EQ(ReadFile(folder.Path + u"map"), 10'000'000u);
    // The callback's step of 1,048,576 bytes is about 0.052 of the expected size, so the bar may
    // lag by that much.
    EXPECT_NEAR(Bar(), 0.5f, 0.06f);
    EXPECT_NE(Viewport.Calls.find("Loading"), std::string::npos);

    CGameLoadProgress other;
    other.FollowLoading();
    Screen.Uninstall();
    Screen.FollowLoading(20'000'000);
    // This must not remove the callback that Screen has just installed again. The bar then ends
    // near 0.5 and not at 1, so the count of bytes has begun anew.
    other.Uninstall();
    ReadFile(folder.Path + u"map");
    EXPECT_NEAR(Bar(), 0.5f, 0.06f);
}
