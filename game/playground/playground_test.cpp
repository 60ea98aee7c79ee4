#include "game/playground/playground.h"

#include "game/hud/control_messages.h"
#include "game/playground/analyzer.h"
#include "game/playground/interface.h"
#include "game/playground/terminals.h"
#include "tests/fixtures.h"
#include "tests/playground.h"

#include <gtest/gtest.h>

namespace {

// Only the frames call it.
struct Playground : testing::Test, SPlayedGame<> {
    CTestPlayground& Running = Play();
};

} // namespace

TEST_F(Playground, KeysDriveACar)
{
    const GmVec3 start = Running.Car->GetLocationPtr()->Transl;
    Key(SDL_SCANCODE_UP, true);
    Frames(300);
    const GmVec3 end = Running.Car->GetLocationPtr()->Transl;
    EXPECT_GT(Length(end - start), 5);
    const GmVec3 camera = Running.GameTerminals[0]->GameCamera->SceneCamera->GetLocation().Transl;
    EXPECT_LT(Length(camera - end), 12);
}

TEST_F(Playground, ThePlayerPausesAndQuits)
{
    const auto runs = [&] {
        const u32 before = Core->GetGameTime();
        Frames(5);
        return Core->GetGameTime() != before;
    };
    EXPECT_TRUE(runs());
    Press(SDL_SCANCODE_PAUSE);
    EXPECT_FALSE(runs());
    Press(SDL_SCANCODE_PAUSE);
    EXPECT_TRUE(runs());
    Press(SDL_SCANCODE_PAUSE);
    EXPECT_FALSE(Running.IsQuitRequested);
    Press(SDL_SCANCODE_ESCAPE);
    EXPECT_TRUE(Running.IsQuitRequested);
}

TEST(PlayScreens, CoverTheViewOnce)
{
    const struct {
        SPlayScreens Screens;
        size_t Count;
    } cases[] = { { { 1 }, 1 }, { { 2, true }, 2 }, { { 2, false }, 2 }, { { 3 }, 4 }, { { 4 }, 4 } };
    for (const auto& [screens, count] : cases) {
        const std::vector<GmRect> rects = GetScreenRects(screens);
        EXPECT_EQ(rects.size(), count);
        for (float x = -0.9f; x < 1; x += 0.2f)
            for (float y = -0.9f; y < 1; y += 0.2f)
                EXPECT_EQ(std::ranges::count_if(rects,
                                                [&](const GmRect& rect) {
                                                    return rect.XMin < x && x < rect.XMax && rect.YMin < y &&
                                                           y < rect.YMax;
                                                }),
                          1);
    }
}

TEST(PlayScreens, ShowLessOfLargeMaps)
{
    CSystemConfigDisplay display;
    display.ZClip = 1;
    display.ZClipAuto = 1;
    EXPECT_EQ(GetViewDistance(display, 10000), std::nullopt);
    EXPECT_EQ(GetViewDistance(display, 55000), 21);
    EXPECT_EQ(GetViewDistance(display, 100000), 12);
    display.ZClip = 2;
    display.ZClipNbBlock = 7;
    EXPECT_EQ(GetViewDistance(display, 0), 7);
}
