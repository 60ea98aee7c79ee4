/*
 * Runs scrolls in a scene frame by frame and checks when they begin and end and where the children
 * stand. The fixture holds a scrolling frame with three children, and FramesUntil measures time in
 * frames of about 10 ms, so that 300 frames stand for three seconds. The last two tests cover
 * hiding with a style's effect and the style sheet that a child gets.
 */
#include "control/frame_animated.h"

#include "control/frame_styled.h"
#include "control/style/effect_master.h"
#include "control/style/effect_simi.h"
#include "control/style/style_sheet.h"
#include "input/desc.h"
#include "tests/controls.h"
#include "tests/fixtures.h"

namespace {

struct AnimatedFrames : ControlScene {
    AnimatedFrames()
    {
        Root->AddControl(*Scrolling);
        for (int i = 0; i < 3; ++i) Children.push_back(Add(*Scrolling, "", { 0.1f * float(i), 0.7f, 0 }));
        Frame(), Frame();
    }
    float GetOffset() const { return Member<float>(*Scrolling, "ScrollVerticalHistory"); }
    // Returns 0 if the state is already reached, and 2000 if it is not reached within about 20
    // seconds.
    u32 FramesUntil(bool isScrolling)
    {
        u32 frames = 0;
        for (; Scrolling->IsScrolling() != isScrolling && frames < 2000; ++frames) Frame();
        return frames;
    }

    const CMwNodRef<CControlFrameAnimated> Scrolling = CreateControl<CControlFrameAnimated>();
    std::vector<CMwNodRef<CTestControl>> Children;
};

} // namespace

TEST_F(AnimatedFrames, ScrollStepByStepAndComeBack)
{
    const GmVec3 home = Children[2]->GetLocation().Transl;
    Scrolling->SetupAutoScroll(2, false, 3, 0, 0.1f, 0.5f);
    EXPECT_NEAR(FramesUntil(true), 300, 2) << "after three seconds";
    for (int step = 1; step <= 3; ++step) {
        // Half a second is 50 frames, and one more update ends the scroll after the children have
        // arrived.
        EXPECT_NEAR(FramesUntil(false), 52, 3);
        EXPECT_FLOAT_EQ(GetOffset(), 0.1f * float(step));
        EXPECT_FLOAT_EQ(Children[2]->GetLocation().Transl.y, home.y + 0.1f * float(step));
        EXPECT_NEAR(FramesUntil(true), 200, 2);
    }
    // The last wait in the loop ended with the start of a new round, which first jumps back to the
    // offset 0.
    EXPECT_EQ(GetOffset(), 0);
    EXPECT_EQ(Children[2]->GetLocation().Transl, home) << "exactly";
    EXPECT_TRUE(Scrolling->OnInputEvent({})) << "nobody gets any while it scrolls";

    Scrolling->ResetScroll();
    Scrolling->SetupAutoScroll(0, true, 2, 0.5f, 0, 0.1f);
    std::string places;
    for (int step = 0; step < 8; ++step) {
        FramesUntil(true), FramesUntil(false);
        // The offsets 0.5, 1, 0.5 and 0 are doubled to the digits 1, 2, 1 and 0.
        places += std::to_string(int(Member<float>(*Scrolling, "ScrollHorizontalHistory") * 2));
    }
    EXPECT_EQ(places, "12101210");
}

TEST_F(AnimatedFrames, BeginAnewAfterAReset)
{
    Scrolling->SetupAutoScroll(1, false, 3, 0, 0.1f, 0.5f);
    for (int step = 0; step < 2; ++step) FramesUntil(true), FramesUntil(false);
    Scrolling->ResetScroll();
    EXPECT_EQ(GetOffset(), 0);
    // After the reset this is step 1 again, not step 3 with an offset of 0.3.
    FramesUntil(true), FramesUntil(false);
    EXPECT_FLOAT_EQ(GetOffset(), 0.1f);

    FramesUntil(true);
    EXPECT_EQ(Scrolling->SetMemberText("DoScrolling", u"0"), 0);
    EXPECT_EQ(FramesUntil(true), 2000u) << "stopped by hand";
}

TEST_F(AnimatedFrames, AlsoScrollControlsAddedWhileScrolling)
{
    const GmVec3 home = Children[0]->GetLocation().Transl;
    Scrolling->StartScroll(0.5f, 0, 1);
    // Ignored, because the first scroll still runs.
    Scrolling->StartScroll(9, 9, 1);
    for (int i = 0; i < 50; ++i) Frame();
    const auto late = Add(*Scrolling, "Late", { 3, 3, 0 });
    FramesUntil(false);
    EXPECT_EQ(Children[0]->GetLocation().Transl.x, home.x + 0.5f);
    // Added at half time, this child takes part only in the remaining 0.25.
    EXPECT_NEAR(late->GetLocation().Transl.x, 3.25f, 0.02);
    Scrolling->StartScroll(0, 1, 1);
    for (int i = 0; i < 20; ++i) Frame();
    Scrolling->ResetScroll();
    EXPECT_EQ(Children[0]->GetLocation().Transl, home);
}

TEST_F(AnimatedFrames, HideWithoutWaitingForTheHidingEffect)
{
    const CMwNodRef<CControlStyle> style = new CControlStyle;
    style->EffectMaster = new CControlEffectMaster;
    const CMwNodRef<CControlEffectSimi> effect = new CControlEffectSimi;
    effect->OnCreate();
    style->EffectMaster->HidingEffect = effect.Get();
    const auto other = Add<CControlFrame>("Other");
    Frame(), Frame();
    // The animated frame sets NoStyleEffects, so it is hidden at once, while the plain frame first
    // plays the effect.
    for (CControlFrame* frame : { other.Get(), static_cast<CControlFrame*>(Scrolling.Get()) }) {
        frame->SetStyle(style.Get());
        frame->Draw();
        frame->SetIsVisible(false);
        EXPECT_EQ(frame->IsActuallyHidden(), frame == Scrolling.Get());
    }
}

TEST_F(AnimatedFrames, StyledFramesUseTheirStyleSheetOnlyAsRoot)
{
    const CMwNodRef<CControlFrameStyled> styled = CreateControl<CControlFrameStyled>();
    styled->StyleSheet = new CControlStyleSheet;
    const auto child = Add(*styled, "Child");
    // Without a parent, the frame is its own root.
    EXPECT_EQ(child->GetStyleSheet(), styled->StyleSheet.Get());
    Root->AddControl(*styled);
    EXPECT_EQ(child->GetStyleSheet(), nullptr) << "that of the root, even if it has none";
}
