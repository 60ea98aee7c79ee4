/*
 * Checks which effect events stay in a control's queue, when effects start and end, and what a
 * hiding effect does to visibility, focus and the root's count. A test puts a `CFade` into slots
 * of an effect master, and controls get this master through their style. Events are then posted to
 * the control's `EffectState`, or caused by `SetIsVisible`, and `Frame` lets time pass. The
 * counters of the fade and the alpha of the drawn quad show what happened.
 */
#include "control/style/effect_master.h"
#include "core/ref_buffer.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "tests/controls.h"

namespace {

// An effect that fades what a control shows, and counts its starts and ends.
struct CFade : CControlEffect {
    explicit CFade(float length) : Length(length) {}
    struct SParam : SParamEffect {
        float Alpha = 1;
    };
    bool AcceptsControl(const CControlBase&) const override { return true; }
    std::unique_ptr<SParamEffect> NewParam(CControlBase&) override { return std::make_unique<SParam>(); }
    void OnStart(CControlBase&, SParamEffect&) override { ++StartCount; }
    // Returns true once the effect is over, and counts an end in each such call. With a length of
    // 0.1, the alpha is 0.5 after 0.05 s; at 0.1 s it is 0 and the end is counted.
    bool Evaluate(CControlBase&, SParamEffect& param, float seconds) override
    {
        // A frame can go past the end of the fade, so the lower limit keeps the alpha from
        // becoming negative.
        static_cast<SParam&>(param).Alpha = std::max(0.f, 1 - seconds / Length);
        EndCount += seconds >= Length;
        return seconds >= Length;
    }
    void Apply(CControlBase& control, SParamEffect& param) override { ModulateTreeColors(control, param); }
    // Scales the alpha that the color already has, so a half transparent color at half of the fade
    // gets 0.25. Red, green and blue stay as they are.
    GmVec4 ModulateColor(const SParamEffect& param, const GmVec4& color, float) const override
    {
        return { color.x, color.y, color.z, color.w * static_cast<const SParam&>(param).Alpha };
    }

    const float Length;
    u32 StartCount = 0, EndCount = 0;
};

// Gives each control its own style, while the master may be shared. A null `master` is allowed and
// makes a style without effects; a null `container` means `Root`.
struct ControlEffects : ControlScene {
    static CMwNodRef<CControlStyle> NewStyle(CControlEffectMaster* master)
    {
        const CMwNodRef<CControlStyle> style = new CControlStyle;
        style->EffectMaster = master;
        return style;
    }
    CMwNodRef<CTestControl> AddWith(CControlEffectMaster* master, CControlFrame* container = nullptr)
    {
        const auto control = Add(container ? *container : *Root, "");
        control->SetStyle(NewStyle(master).Get());
        return control;
    }
    void Frames(int count)
    {
        while (count--) Frame();
    }

    const CMwNodRef<CControlEffectMaster> Master = new CControlEffectMaster;
};

} // namespace

TEST_F(ControlEffects, OppositeEventsCancelOutInTheQueue)
{
    Master->FocusEffect = Master->SleepingEffect = Master->ActionEffect = new CFade(1);
    // Losing and gaining the focus cancel out in pairs: of lost, gained, gained, the first two
    // vanish and the third stays. An action posted twice waits once. A waiting sleeping event
    // gives way to an action, but may itself wait behind one.
    const struct {
        std::vector<u32> Posted, Queue;
    } cases[] = {
        { { kEffectFocusLost, kEffectFocusGained }, {} },
        { { kEffectFocusLost, kEffectFocusGained, kEffectFocusGained }, { kEffectFocusGained } },
        { { kEffectFocus, kEffectFocusGained, kEffectFocusLost }, {} },
        { { kEffectFocus, kEffectFocusLost }, {} },
        { { kEffectSleeping, kEffectAction }, { kEffectAction } },
        { { kEffectAction, kEffectSleeping }, { kEffectAction, kEffectSleeping } },
        { { kEffectAction, kEffectAction }, { kEffectAction } },
        { { kEffectFocusLostByAnother, kEffectFocusGainedByAnother }, {} },
        { { kEffectHiding, kEffectShowing }, {} },
        { { kEffectSpecial }, {} }, // the event is not queued, because `Master` has no special effects
        // both events wait in the queue, in their order, though neither has an effect
        { { kEffectShowing, kEffectFocusLost }, { kEffectShowing, kEffectFocusLost } },
    };
    for (const auto& [posted, queue] : cases) {
        // A new control for each case starts with an empty queue. No frame runs between posting
        // and checking, so nothing is taken out of the queue by playing it.
        const auto control = AddWith(Master.Get());
        control->Draw();
        ASSERT_TRUE(control->EffectState);
        for (u32 event : posted) control->EffectState->PostEvent(event);
        EXPECT_EQ(control->EffectState->GetQueue(), queue) << "after " << testing::PrintToString(posted);
    }
}

// GetIdleEffectEvent tells which effect plays while nothing happens to a control. When it no longer asks for a special
// effect, this effect ends, even if the style has no sleeping effect to follow.
TEST_F(ControlEffects, SpecialEffectEndsWhenNoLongerRequested)
{
    // Lets the test switch the idle event while the control is in use.
    struct CState : CTestControl {
        u32 GetIdleEffectEvent() const override { return Idle; }
        u32 Idle = kEffectSpecial;
    };
    const CMwNodRef<CFade> blink = new CFade(0.05f);
    Master->SpecialEffect = new CMwRefBuffer;
    Master->SpecialEffect->Add(blink.Get());
    const CMwNodRef<CState> control = new CState;
    control->OnCreate();
    control->SetStyle(NewStyle(Master.Get()).Get());
    Root->AddControl(*control);
    control->Draw();
    Frames(50);
    // More than one end shows that the special effect starts again as long as it is requested.
    const u32 blinked = blink->EndCount;
    EXPECT_GT(blinked, 1u);
    control->Idle = kEffectSleeping;
    // A run that has already begun may still end within these frames, so the count is taken after
    // them and has to stay the same from then on.
    Frames(20);
    const u32 atLast = blink->EndCount;
    Frames(50);
    EXPECT_EQ(blink->EndCount, atLast);
}

TEST_F(ControlEffects, StartWhenTheirDelayIsOver)
{
    Master->FocusLostEffect = Master->ActionEffect = new CFade(0.1f);
    const auto control = AddWith(Master.Get());
    Frames(5);
    // Returns how many frames pass until the event is chosen. The limit of 20 stops the loop if
    // this never happens, and then fails the comparison. The 60 frames afterwards let the effect
    // finish, so that it can't disturb the next measurement.
    const auto framesUntil = [&](u32 event) {
        control->EffectState->PostEvent(event);
        int frames = 0;
        for (; control->EffectState->GetChosenEvent() != event && frames < 20; ++frames) Frame();
        Frames(60);
        return frames;
    };
    // A fixed step makes the frame counts repeatable. In steps of 4, the third frame, at 12, is
    // the first to pass the delay of 10 ms.
    Core->SetFixedStep(true, 4);
    EXPECT_EQ(framesUntil(kEffectAction), 1);
    EXPECT_EQ(framesUntil(kEffectFocusLost), 3) << "10 ms";
}

TEST_F(ControlEffects, ChangeOnlyACopyOfTheDrawnVisual)
{
    Master->HidingEffect = new CFade(0.1f);
    const auto control = AddWith(Master.Get());
    Frames(3);
    const CMwNodRef<CPlugVisualQuads2D> quad = new CPlugVisualQuads2D;
    quad->SetQuadCount(1);
    quad->SetQuad(0, {}, { 1, 1 }, { 1, 1, 1, 1 });
    control->Picture = new CPlugTree;
    control->Picture->SetVisual(quad.Get());
    control->GetDrawTree()->AddChild(control->Picture.Get());
    control->Draw();
    Frame();
    ASSERT_EQ(control->GetTree()->GetChilds().size(), 1u);
    // Looks up the visual anew in each call, because the effect may have put another one into the
    // shown tree.
    const auto shownAlpha = [&] {
        return static_cast<CPlugVisual2D&>(*control->GetTree()->GetChilds()[0]->Visual).GetVertexArray()[0].Color.w;
    };
    EXPECT_EQ(shownAlpha(), 1);

    // The control has the focus before it is hidden, so that the check below can tell that hiding
    // takes the focus at once, although the control is still shown.
    EXPECT_TRUE(FocusControl(*control));
    control->SetIsVisible(false);
    EXPECT_FALSE(control->IsActuallyHidden()) << "its effect has to end first";
    EXPECT_FALSE(control->HasFocus() || control->CanTakeFocus());
    // Stops in the middle of the fade. The wide limits leave room for the exact time of the
    // frames, while the quad that the control was given must keep its alpha of 1.
    Frames(7);
    EXPECT_GT(shownAlpha(), 0.2f);
    EXPECT_LT(shownAlpha(), 0.8f);
    EXPECT_EQ(quad->GetVertexArray()[0].Color.w, 1);
    EXPECT_FALSE(control->IsActuallyHidden());
    Frames(8);
    EXPECT_TRUE(control->IsActuallyHidden());

    control->SetIsVisible(true);
    EXPECT_FALSE(control->IsActuallyHidden());
    control->SetIsVisible(false);
    control->SetIsVisible(true); // shows the control again within the same frame
    Frames(20);
    EXPECT_FALSE(control->IsActuallyHidden());
    control->SetIsVisible(false);
    control->RemoveFromScene();
    EXPECT_TRUE(control->IsActuallyHidden()) << "without waiting";
}

TEST_F(ControlEffects, FadingAFrameDoesNotLayOutItsChildren)
{
    struct CCounting : CControlFrame {
        // Counts each layout and then does it as usual.
        void UpdateChildren() override { ++Count, CControlFrame::UpdateChildren(); }
        u32 Count = 0;
    };
    const CMwNodRef<CFade> fade = new CFade(0.1f);
    Master->SleepingEffect = fade.Get();
    const CMwNodRef<CCounting> frame = new CCounting;
    frame->OnCreate();
    frame->SetStyle(NewStyle(Master.Get()).Get());
    Root->AddControl(*frame);
    Add(*frame, "Child");
    Frames(5);
    // The first frames may lay out the new child, so counting starts after them.
    frame->Count = 0;
    Frames(50);
    // Without this check, a count of 0 would also pass if the effect had not played at all.
    EXPECT_GT(fade->EndCount, 2u);
    EXPECT_EQ(frame->Count, 0u);
}

TEST_F(ControlEffects, RootCountsItsPendingHidingEffects)
{
    std::vector<CMwNodRef<CFade>> fades;
    std::vector<CMwNodRef<CTestControl>> controls;
    const auto inner = Add<CControlFrame>("Inner");
    for (int i = 0; i < 10; ++i) {
        // Each control needs its own master, because the fades differ in length, from 0.05 to 0.5.
        // The one at index 5 has its hiding effect switched off.
        const CMwNodRef<CControlEffectMaster> master = new CControlEffectMaster;
        fades.push_back(new CFade(0.05f * float(i + 1)));
        master->HidingEffect = fades.back().Get();
        master->HideActivated = i != 5;
        controls.push_back(AddWith(master.Get(), inner.Get()));
    }
    Frames(3);
    // `PostEvent` doesn't change the count by itself here; the caller adds its result. The sum of
    // 10 includes the control whose effect is switched off, which leaves the count in the frames
    // that follow.
    for (const auto& control : controls) Root->PendingCount += control->EffectState->PostEvent(kEffectHiding);
    EXPECT_EQ(Root->PendingCount, 10u);
    Frames(4);
    EXPECT_EQ(Root->PendingCount, 9u) << "one master plays no effect";
    // Cleaning a control, drawing it with a style that has no master, and removing it from its
    // frame each take one pending effect off the count: 9, then 7 after the first two, then 6.
    controls[3]->Clean();
    controls[6]->SetStyle(NewStyle(nullptr).Get());
    controls[6]->Draw();
    EXPECT_EQ(Root->PendingCount, 7u);
    inner->RemoveControl(*controls[8]);
    EXPECT_EQ(Root->PendingCount, 6u);
    // The last fade is the longest, so the count must stay above 0 until it ends. The limit of 100
    // frames keeps a fade that doesn't end from blocking the test.
    for (int frame = 0; fades.back()->EndCount == 0; ++frame) {
        ASSERT_LT(frame, 100);
        EXPECT_GT(Root->PendingCount, 0u);
        Frame();
    }
    Frame();
    EXPECT_EQ(Root->PendingCount, 0u);
    EXPECT_EQ(fades[5]->StartCount, 0u);
}
