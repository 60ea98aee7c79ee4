#include "control/button.h"
#include "control/quad.h"
#include "curve/gradient.h"
#include "game/menus/color_effect.h"
#include "game/menus/scale_effect.h"
#include "tests/controls.h"
#include "tests/fixtures.h"

namespace {

constexpr GmVec4 kBlack{ 0, 0, 0, 1 };

// A text of width 1 with two beams of colour, red and green. The beams are 0.2 wide, with gaps of 0.1 before, between
// and behind them.
struct MenuEffects : ControlScene {
    MenuEffects()
    {
        Control->SetSize({ 1, 1 });
        Frame();
        Effect.ForceNoMove = Effect.ForceFirstColorWord = Effect.IsBeamColorEvolving = false;
        for (const GmColor& color : { GmColor{ 1, 0, 0 }, GmColor{ 0, 1, 0 } }) {
            const CMwNodRef<CFuncFullColorGradient> gradient = new CFuncFullColorGradient;
            gradient->KeyFrameValue0 = { color, 1 };
            Effect.AddBeam(*gradient);
        }
        Effect.BeamWidths = { 0.2f, 0.2f };
    }
    // Returns the colour at a distance from the right edge of the text, because x grows to the left.
    GmVec4 ColorAt(float place, float seconds = 0)
    {
        const std::unique_ptr<SParamEffect> param = Effect.NewParam(*Control);
        Effect.OnStart(*Control, *param);
        Effect.Evaluate(*Control, *param, seconds);
        return Effect.ModulateColor(*param, kBlack, Control->ComputeBox().Min().x + place);
    }

    const CMwNodRef<CTestControl> Control = Add("Text");
    CGameMenuColorEffect Effect;
};

void ExpectColor(const GmVec4& color, float red, float green)
{
    EXPECT_NEAR(color.x, red, 1e-5f);
    EXPECT_NEAR(color.y, green, 1e-5f);
}

} // namespace

TEST_F(MenuEffects, SaveWhatTheyLoad)
{
    CGameMenuColorEffect color;
    CGameMenuScaleEffect scale;
    EXPECT_EQ(Save(color).size(), 48u);
    EXPECT_EQ(Save(scale).size(), 64u);
    for (const float seconds : { 0.033f, 0.1237f }) {
        color.Period = seconds;
        for (int i = 0; i < 10; ++i) ASSERT_TRUE(Load(color, Save(color)));
        EXPECT_NEAR(color.Period, std::floor(seconds * 1000) / 1000, 1e-6f);
    }
    const CMwNodRef<CGameMenuColorEffect> loaded = LoadFile<CGameMenuColorEffect>(SaveFile(Effect));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->ColorsBeam.size(), 2u);
    EXPECT_EQ(loaded->InterWidths.size(), 3u);
    EXPECT_EQ(loaded->ColorsBeam[1]->KeyFrameValue0.g, 1);
}

TEST_F(MenuEffects, ColourLettersByTheirPlace)
{
    const struct {
        float Place, Red, Green;
    } cases[] = {
        { -0.1f, 0, 0 }, { 0.05f, 0.5f, 0 }, { 0.2f, 1, 0 }, { 0.35f, 0.5f, 0.5f },
        { 0.5f, 0, 1 },  { 0.65f, 0, 0.5f }, { 0.8f, 0, 0 },
    };
    for (const auto& [place, red, green] : cases) {
        SCOPED_TRACE(place);
        ExpectColor(ColorAt(place), red, green);
    }
    Effect.ForceNoMove = true;
    ExpectColor(ColorAt(5), 1, 0);
}

// The beams move from the right end of the text to its left end and back.
TEST_F(MenuEffects, BeamsMoveAcrossTheTextAndBack)
{
    Effect.IsBeamMoving = true;
    Effect.Period = 1;
    ExpectColor(ColorAt(0.2f, 0), 0, 0);
    ExpectColor(ColorAt(0.2f, 0.5f), 0, 0);
    // The beams are halfway from right to left. With their gaps they are 0.7 wide, so the whole way is 1.7.
    ExpectColor(ColorAt(0.35f, 0.25f), 1, 0);
    const std::unique_ptr<SParamEffect> param = Effect.NewParam(*Control);
    Effect.OnStart(*Control, *param);
    EXPECT_FALSE(Effect.Evaluate(*Control, *param, 0));
    EXPECT_FALSE(Effect.Evaluate(*Control, *param, 0.99f));
    EXPECT_TRUE(Effect.Evaluate(*Control, *param, 1));
}

TEST_F(MenuEffects, LeaveLettersAloneWithoutBeams)
{
    CGameMenuColorEffect none;
    const std::unique_ptr<SParamEffect> param = none.NewParam(*Control);
    for (const bool isFixed : { false, true }) {
        none.ForceNoMove = isFixed;
        none.OnStart(*Control, *param);
        EXPECT_EQ(none.ModulateColor(*param, { 0.1f, 0.2f, 0.3f, 1 }, 0.5f), GmVec4(0.1f, 0.2f, 0.3f, 1));
    }
}

TEST_F(MenuEffects, AcceptOnlyControlsWithText)
{
    const auto button = CreateControl<CControlButton>();
    const auto quad = CreateControl<CControlQuad>();
    CGameMenuScaleEffect scale;
    EXPECT_TRUE(Effect.AcceptsControl(*button) && scale.AcceptsControl(*button));
    EXPECT_FALSE(scale.AcceptsControl(*quad));
    button->DisplayType = EControlDisplayType::Icon;
    EXPECT_FALSE(Effect.AcceptsControl(*button));
}
