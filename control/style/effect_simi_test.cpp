/*
 * Checks the key effect on its own and on live controls. The first tests sample, edit and load
 * keys directly, without a scene. The last one gives a style with the effect to a label and to a
 * frame, runs some frames, and compares what is shown with the source.
 */
#include "control/style/effect_simi.h"

#include "control/label.h"
#include "control/style/effect_master.h"
#include "core/class_registry.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "tests/controls.h"
#include "tests/fixtures.h"

namespace {

// The opacity falls from 1 at 0 s to 0 at `seconds`. OnCreate is called by hand to get the two
// keys that are changed here.
CMwNodRef<CControlEffectSimi> NewFade(float seconds = 1)
{
    const CMwNodRef<CControlEffectSimi> effect = new CControlEffectSimi;
    effect->OnCreate();
    effect->Keys.Keys[1].Time = seconds;
    effect->Keys.Keys[1].Value.Opacity = 0;
    return effect;
}

} // namespace

TEST(EffectSimi, InterpolatesBetweenItsKeys)
{
    const CMwNodRef<CControlEffectSimi> fade = NewFade();
    SKeySpan span;
    // A quarter of the way from 1 to 0 leaves 0.75. At 2 s, past the last key, the value of that
    // key holds.
    EXPECT_FLOAT_EQ(fade->Sample(0.25f, &span).Opacity, 0.75f);
    EXPECT_EQ(fade->Sample(2, &span).Opacity, 0);
    fade->IsInterpolated = false;
    // Without interpolation the first key still counts at 0.9 s.
    EXPECT_EQ(fade->Sample(0.9f, &span).Opacity, 1);

    const CMwNodRef<CControlEffectSimi> endless = NewFade(2);
    endless->IsContinousEffect = true;
    // With a period of 2 s, 5 s is the same moment as 1 s, halfway through the fade.
    EXPECT_EQ(endless->Sample(5, &span).Opacity, endless->Sample(1, &span).Opacity);
    EXPECT_FLOAT_EQ(endless->Sample(5, &span).Opacity, 0.5f);
    endless->Keys.Keys[1].Time = 0;
    EXPECT_EQ(endless->Sample(5, &span).Opacity, 1) << "it has no length";

    // The turn sends the x axis to negative y. The factor 2 shows up there and not on the y axis,
    // which proves that the scale is applied before the turn.
    const GmIso4 place = CControlEffectSimi::SValue{ .Rot = kPi / 2, .Scale = { 2, 1 } }.GetLocation();
    const GmVec3 x = GmVec3(1, 0, 0).MultIso4(place), y = GmVec3(0, 1, 0).MultIso4(place);
    EXPECT_NEAR(x.x, 0, 1e-6);
    EXPECT_NEAR(x.y, -2, 1e-6);
    EXPECT_NEAR(y.x, 1, 1e-6);
    EXPECT_NEAR(y.y, 0, 1e-6);
}

TEST(EffectSimi, KeysCanBeEditedThroughMembers)
{
    const CMwNodRef<CControlEffectSimi> effect = NewFade();
    const auto write = [&](const char* member, const char16_t* text) {
        EXPECT_EQ(effect->SetMemberText(member, text), 0);
    };
    // The current key is 0, so the new one goes between 0 and 1 s, and there are three keys.
    effect->InsertKey();
    EXPECT_EQ(effect->Keys.Keys[1].Time, 0.5f);
    // Index 9 is accepted as written. The next write clamps it to 2, so the opacity and the time
    // go to the last key.
    write("CurrentKey", u"9");
    write("Opacity", u"0.25");
    write("Time", u"3");
    EXPECT_EQ(effect->Keys.Keys[2].Value.Opacity, 0.25f);
    EXPECT_EQ(effect->Keys.GetLastTime(), 3);
    // Only the first of the three calls removes a key, because two keys always remain.
    for (int i = 0; i < 3; ++i) effect->RemoveKey();
    EXPECT_EQ(effect->Keys.GetKeyCount(), 2u);

    effect->Keys.Clear();
    // The write reports success although there is no key to take the value.
    write("Opacity", u"0.5");
    SKeySpan span;
    EXPECT_EQ(effect->Sample(1, &span).Opacity, 1) << "without keys there is nothing to write";
    // From an empty list, the keys come at 0 and then at 1 s.
    for (u32 count : { 1, 2 }) {
        effect->InsertKey();
        EXPECT_EQ(effect->Keys.GetKeyCount(), count);
        EXPECT_EQ(effect->Keys.GetLastTime(), float(count - 1));
    }
}

TEST(EffectSimi, ReadsKeysOfTheFirstVersion)
{
    const CMwNodRef<CControlEffectSimi> effect = NewFade();
    // Two keys of 12 floats take 96 bytes, their count 4, the four fields after them 16, and the
    // chunk number and end mark 4 each: 124 in all.
    EXPECT_EQ(Save(*effect).size(), 124u);
    // A file of the first version, with one key at time 0.5: position (1, 2), no rotation, scale (1, 1). Keys had no
    // opacity then.
    ASSERT_TRUE(Load(*effect, "00 00 01 07  01 00 00 00  00 00 00 3F  00 00 80 3F 00 00 00 40  00 00 00 00"
                              "00 00 80 3F 00 00 80 3F  00 00 00 00  01 DE CA FA"));
    ASSERT_EQ(effect->Keys.GetKeyCount(), 1u);
    EXPECT_EQ(effect->Keys.Keys[0].Value.Pos, (GmVec2{ 1, 2 }));
    EXPECT_EQ(effect->Keys.Keys[0].Value.Opacity, 1);
    // The new effect had this set, so the value must come from the file.
    EXPECT_FALSE(effect->Centered);
}

using ControlEffectsOfKeys = ControlScene;

TEST_F(ControlEffectsOfKeys, ScaleAndColourTheShownControl)
{
    const CMwNodRef<CControlStyle> style = new CControlStyle;
    style->Font = NewFont().Get();
    style->EffectMaster = new CControlEffectMaster;
    const CMwNodRef<CControlEffectSimi> effect = NewFade();
    // Both keys get the same values, so the result does not depend on how far the effect has run.
    for (auto& key : effect->Keys.Keys)
        key.Value = { .Scale = { 2, 2 }, .Opacity = 0.5f, .ColorBlend = 1, .Color = { 1, 0, 0 } };
    style->EffectMaster->SleepingEffect = effect.Get();
    const CMwNodRef<CControlLabel> label = CreateControl<CControlLabel>();
    label->SetStyle(style.Get());
    label->Label = u"a";
    Root->AddControl(*label);
    // The frames let the effect state make its copies and start the sleeping effect.
    for (int i = 0; i < 5; ++i) Frame();
    const CPlugTree& source = *label->GetTextTree();
    CPlugTree* const copy = label->EffectState->FindCopy(source);
    ASSERT_TRUE(copy);
    copy->UpdateBBox();
    EXPECT_TRUE(copy->BBox.Center.IsNearlyEqual(source.BBox.Center)) << "about its middle";
    EXPECT_FLOAT_EQ(copy->BBox.HalfDiag.x, 2 * source.BBox.HalfDiag.x);
    const auto& quad = static_cast<const CPlugVisual2D&>(*copy->GetChilds()[0]->Visual);
    // A blend of 1 in Set mode replaces the drawn colour by red, and the opacity halves the alpha.
    EXPECT_EQ(quad.GetVertexArray()[0].Color, (GmVec4{ 1, 0, 0, 0.5f }));

    // An effect that enlarges a frame moves the children apart, away from the middle of them all.
    const CMwNodRef<CControlFrame> frame = Add<CControlFrame>("Frame");
    const auto child = Add(*frame, "Child", { 1, 0, 0 }), other = Add(*frame, "Other", { 3, 0, 0 });
    frame->SetStyle(style.Get());
    for (int i = 0; i < 5; ++i) Frame();
    // The middle of 1 and 3 is 2, so a scale of 2 moves the children to 0 and 4.
    EXPECT_FLOAT_EQ(other->GetLocation().Transl.x - child->GetLocation().Transl.x, 4);
}
