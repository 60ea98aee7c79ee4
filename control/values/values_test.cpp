/*
 * Tests how enum, slider and gauge controls show and change the members of an object. The fixture
 * owns one such object; a test binds a control to a member by name, sends keys or sets a pointer
 * position, runs frames, and then reads the member, the control's text or its drawn tree. Frames
 * matter here, because a control takes up a new pointer position or a changed member while one
 * runs. Keys go to the control that has the focus, so the order in which controls are made and
 * focused decides which one reacts. One test needs no scene and loads controls from archived bytes
 * instead.
 */
#include "control/style/style.h"
#include "control/values/enum.h"
#include "control/values/slider.h"
#include "control/values/ui_range.h"
#include "core/members/member_path.h"
#include "input/engine.h"
#include "motion/tracks/shader.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "plug/shading/shader_apply.h"
#include "tests/controls.h"
#include "tests/fixtures.h"

namespace {

enum class ESize : u32 { Small, Medium, Large };

// The object that the controls edit, with members of several kinds: numbers, a ratio, a bool, an
// enum, an id and texts. BindMember looks members up by name, so a new one also needs a row in the
// class table below.
struct CValues : CMwNod {
    MW_CLASS(CValues, CMwNod)

    u32 Count = 0, Level = 3;
    float Share = 0;
    bool IsOn = false;
    ESize Size = ESize::Small;
    CMwId Color{ "Red" };
    CFastString EnumDynSkin = "Oak", Name = "b";
    CFastArray<CFastString> EnumDynSkinValues;
    std::vector<std::pair<u32, bool>> Changes;
    const CControlSlider* Slider = nullptr;
    // Logs a change only if the number differs and a slider is being watched. The flag is read
    // during the set, so it shows the slider's state before this change is complete.
    void SetCount(u32 count)
    {
        if (std::exchange(Count, count) != count && Slider) Changes.emplace_back(count, Slider->HasDragChangedValue);
    }
};

} // namespace

// The names follow the order of the enumerators: Medium is 1 and takes the second name. The
// specialization has to be declared before EnumOf<ESize> is first used.
template <> inline constexpr SMwEnum EnumOf<ESize> = { "", { "Small", "Medium", "Large" } };

// clang-format off
MW_CLASS_TABLE(CValues) = {
    .ClassId = 0x07FFB000,
    .Members = {
        FIELD(Count, SET(SetCount)),
        FIELD(Level, .Min = 2, .Max = 6),
        FIELD(Share),
        FIELD(IsOn),
        FIELD(Size),
        FIELD(Color),
        FIELD(EnumDynSkin),
        FIELD(EnumDynSkinValues),
        FIELD(Name),
    },
};
// clang-format on

namespace {

struct ControlValues : ControlScene {
    // Adds a control, binds it to the member whose name it also bears, and gives it the focus.
    // From then on Press reaches this control and not the one made before it. A failed binding is
    // reported with the member's name, but the test goes on.
    template <class T> CMwNodRef<T> Make(const char* member, GmVec2 size = { 1, 0.1f })
    {
        const CMwNodRef<T> control = Add<T>(*Root, member, {}, size);
        Frame();
        EXPECT_TRUE(control->BindMember(Values.Get(), member)) << member;
        FocusControl(*control);
        Frame();
        return control;
    }
    // Sends only the press, with the value 1, and no release. The frame lets the control settle
    // before the caller reads a result.
    void Press(SInputName name)
    {
        Root->OnInputEvent({ Input(name), 1 });
        Frame();
    }
    const CMwNodRef<CValues> Values = new CValues;
};

// Fills all the icon states with a bitmap of their own, so that no state of the style is left
// without a picture.
CMwNodRef<CFuncEnum> NewIcons()
{
    const CMwNodRef<CFuncEnum> icons = new CFuncEnum;
    icons->SetWantedCount(kIconStateCount);
    for (CMwNodRef<CPlug>& value : icons->Values) value = new CPlugBitmap;
    return icons;
}

} // namespace

TEST_F(ControlValues, EnumShowsNewNamesForTheSameValue)
{
    // Count stays 1 while the names are replaced, so the text must change from Desert to Hard
    // although the value does not. A control that refreshed its text only for a new value would
    // fail in the second round.
    const auto control = Make<CControlEnum>("Count");
    Values->Count = 1;
    for (const char* second : { "Desert", "Hard" }) {
        BindEnumAndState(control.Get(), Values.Get(), "Count", std::array{ "None", second }, {});
        Frame();
        EXPECT_EQ(control->GetText(), Widen(second));
    }
}

TEST_F(ControlValues, KeysReachEveryEndOfASlider)
{
    // A slider with last + 1 steps covers 0 to last. At most `last` presses may be needed in
    // either direction, and the loops stop early once the end is reached. Trying 30 sizes catches
    // rounding that makes a step stick or miss an end.
    for (u32 last = 1; last <= 30; ++last) {
        const CMwNodRef<CControlSlider> slider = Add<CControlSlider>("Slider");
        BindSliderAndState(slider.Get(), Values.Get(), "Count", last + 1, {});
        Frame();
        ASSERT_TRUE(FocusControl(*slider));
        for (u32 i = 0; i < last && Values->Count != last; ++i) Press("_Right");
        EXPECT_EQ(Values->Count, last);
        for (u32 i = 0; i < last && Values->Count != 0; ++i) Press("_Left");
        EXPECT_EQ(Values->Count, 0u) << last;
        // Takes the slider away so that the next round starts with a single slider in the scene.
        Root->RemoveControl(*slider);
    }
}

TEST_F(ControlValues, IsDraggingIsSetAfterTheFirstChangeOfADrag)
{
    const CMwNodRef<CControlSlider> slider = Add<CControlSlider>("Slider");
    BindSliderAndState(slider.Get(), Values.Get(), "Count", 11, {});
    Values->Slider = slider.Get();
    Frame(), Frame();
    Point(slider.Get());
    ASSERT_TRUE(slider->HasFocus());
    const auto moveTo = [&](float x) {
        // Stands in for a pointer move: the picked position is written directly, and the slider
        // sees it in the next frame.
        CSceneEngine::FindPickerManager()->Picker->Result.PickPosZ = { x, 0, 0 };
        Frame();
    };
    const GmBoxAligned box = slider->ComputeBox();
    // The travel ends half the box's height short of each side. The start is at +way and the end
    // at -way, so a larger x means a smaller value.
    const float way = box.HalfDiag.x - box.HalfDiag.y;
    moveTo(way);
    EXPECT_TRUE(Root->OnInputEvent({ Input("_MouseButLeft"), 1 }));
    // With 11 steps the ratios stand for 0, 2, 2, 5 and, held at the end, 10. The first leaves
    // Count at 0 and the second 0.2 repeats 2, so only three changes are logged. The first of them
    // still carries false, since the flag is set after it.
    for (float ratio : { 0.f, 0.2f, 0.2f, 0.5f, 2.f }) moveTo(way - 2 * way * ratio);
    EXPECT_EQ(Values->Changes, (std::vector<std::pair<u32, bool>>{ { 2, false }, { 5, true }, { 10, true } }));
    EXPECT_TRUE(Root->OnInputEvent({ Input("_MouseButLeft"), 0 }));
    // The button is up, so moving back to the start must leave Count at 10.
    moveTo(way);
    EXPECT_EQ(Values->Count, 10u);

    // A slider that can no longer be changed stops following the pointer.
    EXPECT_TRUE(Root->OnInputEvent({ Input("_MouseButLeft"), 1 }));
    // The pointer already rests at the start, so the press alone sets 0, without a frame.
    EXPECT_EQ(Values->Count, 0u);
    slider->IsReadOnly = true;
    moveTo(-way);
    // Becoming editable again must not resume the drag: the pointer is at the far end, where a
    // live drag would give 10.
    slider->IsReadOnly = false;
    moveTo(-way);
    EXPECT_EQ(Values->Count, 0u);
    EXPECT_FALSE(slider->CapturesFocus());
}

TEST_F(ControlValues, EnumerationsStepThroughTheirNames)
{
    const CMwNodRef<CControlEnum> size = Make<CControlEnum>("Size");
    const auto expectSteps = [&](SInputName key, std::initializer_list<const char*> names) {
        for (const char* name : names) {
            Press(key);
            EXPECT_EQ(Member<CFastString>(*size, "EnumString"), name);
        }
    };
    // Begins at Small. The third step right wraps from Large to Small, and the second step left
    // wraps from Small to Large.
    expectSteps("_Right", { "Medium", "Large", "Small", "Medium" });
    expectSteps("_Left", { "Small", "Large" });
    EXPECT_EQ(Values->Size, ESize::Large);
    size->IsLooping = false;
    // Without looping, a step from the last name stays there.
    expectSteps("_Return", { "Large" });
    size->ValueNames = { "S", "M" }; // given names replace those of the member
    size->IsLooping = true;
    // The value is still Large, which is 2 and lies beyond the two given names. The step must land
    // on the first name.
    expectSteps("_Return", { "S" });
}

TEST_F(ControlValues, EnumsAlsoEditIdsTextsBoolsAndNumbers)
{
    const CMwNodRef<CControlEnum> color = Make<CControlEnum>("Color");
    Press("_Right");
    EXPECT_EQ(Values->Color, CMwId("Red")) << "without entries it keeps its name";
    color->ValueIds = { CMwId("Red"), CMwId("Blue") };
    Frame();
    for (const char* name : { "Blue", "Red" }) {
        Press("_Right");
        EXPECT_EQ(Values->Color, CMwId(name));
    }

    const CMwNodRef<CControlEnum> skin = Make<CControlEnum>("EnumDynSkin");
    Press("_Right"), Press("_Left");
    EXPECT_EQ(Values->EnumDynSkin, "Oak");
    // The list is set on the object and not on the control, and the next press must already use
    // it. Oak is the second entry, so one step right gives Elm.
    Values->EnumDynSkinValues = { "Pine", "Oak", "Elm" };
    Press("_Right");
    EXPECT_EQ(Values->EnumDynSkin, "Elm");

    const CMwNodRef<CControlEnum> isOn = Make<CControlEnum>("IsOn");
    Press("_Right");
    EXPECT_TRUE(Values->IsOn);
    EXPECT_EQ(isOn->GetText(), u"True");

    // A plain number has no names to wrap around: a step left from 0 must stay at 0 and not run
    // below it, which for a u32 would give a huge number.
    Make<CControlEnum>("Count");
    Press("_Left");
    EXPECT_EQ(Values->Count, 0u);
    Press("_Right");
    EXPECT_EQ(Values->Count, 1u);
}

TEST_F(ControlValues, GradingRatioDividesAGaugeIntoBlocks)
{
    const CMwNodRef<CControlUiRange> gauge = Add<CControlUiRange>(*Root, "Gauge", {}, { 2, 1 });
    CControlStyle& style = gauge->GetControlStyleForEdit();
    style.ButtonDefaultIcons = NewIcons();
    style.ButtonDefaultIconId = CMwId("Bar");
    Frame(), Frame();
    // The type of `value` comes from the literal, so 1.f passes a float and 5u a u32. A failed
    // ASSERT leaves only this lambda, and the test continues.
    const auto write = [&](const char* name, auto value) {
        SMwMemberPath path;
        ASSERT_EQ(path.SetFromText(*gauge, name), 0);
        ASSERT_EQ(gauge->ParamSetByPath(path, &value), kParamDone);
    };
    const auto boxes = [&] {
        // for each picture: the number of its quads, and how far they reach from the origin
        std::vector<std::pair<size_t, float>> found;
        for (const CMwNodRef<CPlugTree>& part : gauge->GetDrawTree()->GetChilds())
            for (const CMwNodRef<CPlugTree>& picture : part->GetChilds()) {
                // The cast is unchecked, so the pictures of the gauge must hold 2D visuals. The
                // box has to be computed before GetBBox is read, and four vertices make one quad.
                auto& visual = static_cast<CPlugVisual2D&>(*picture->Visual);
                visual.ComputeBBox();
                found.emplace_back(visual.GetVertexArray().size() / 4, -visual.GetBBox().Min().x);
            }
        return found;
    };
    write("Ratio", 1.f);
    // The count is near 1 / grade: 0.3 gives 3.33 and so 3 blocks, 0.0917 gives 10.9 and so 11.
    // For 0.05, which would be 20 blocks, a single undivided quad is expected.
    for (const auto& [grade, count] :
         { std::pair(0.05f, 1u), { 0.25f, 4u }, { 0.3f, 3u }, { 0.0917f, 11u }, { 0.4f, 2u } }) {
        write("GradingRatio", grade);
        ASSERT_EQ(boxes().size(), 1u);
        EXPECT_EQ(boxes()[0].first, count) << grade;
    }
    write("GradingRatio", -1.f);
    write("Ratio", 0.5f);
    ASSERT_EQ(boxes().size(), 1u);
    EXPECT_NEAR(boxes()[0].second, 1, 1e-5f) << "half of 2";
    // At 0.6, two blocks of 0.25 are full and the third is filled by 0.1 of its 0.25, which takes
    // a second picture.
    write("GradingRatio", 0.25f);
    write("Ratio", 0.6f);
    EXPECT_EQ(boxes().size(), 2u) << "full and partly filled ones";

    write("UnitMax", 5u);
    // 3 of 5 units is the ratio 0.6 again, so the two pictures remain.
    write("Unit1", 3u);
    EXPECT_EQ(boxes().size(), 2u);
    // A count far above UnitMax must leave no partly filled block, and so only one picture.
    write("Unit1", 4'000'000'000u);
    EXPECT_EQ(boxes().size(), 1u);
}

TEST_F(ControlValues, AGaugeWithoutIconsMovesItsTree)
{
    const CMwNodRef<CControlUiRange> gauge = Add<CControlUiRange>(*Root, "Gauge");
    gauge->GetControlStyleForEdit().ButtonDefaultIcons = nullptr;
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(*gauge, "CreateTranslate"), 0);
    GmVec3 start, end{ 1, 0, 0 };
    // The arguments are passed as pointers, so `start` and `end` must live until the call returns.
    path.MethodArgs = { { EMwParam::Vec3, &start }, { EMwParam::Vec3, &end } };
    ASSERT_EQ(gauge->ParamSetByPath(path, nullptr), kParamDone);
    Frame();
    // A text has no place in a range, so the binding is refused.
    EXPECT_FALSE(gauge->BindMember(Values.Get(), "Name"));
    ASSERT_TRUE(gauge->BindMember(Values.Get(), "Level"));
    Frame();
    // Level is 3 in a range from 2 to 6, so the ratio is (3 - 2) / (6 - 2) = 0.25. The tree moves
    // by the same share of the way from `start` to `end`.
    EXPECT_FLOAT_EQ(Member<float>(*gauge, "Ratio"), 0.25f);
    EXPECT_FLOAT_EQ(gauge->GetDrawTree()->Location.Transl.x, 0.25f);
}

TEST_F(ControlValues, AGaugeShowsItsRatioAndNotTheTime)
{
    // Leaves a trace of what it was given: the ratio after Apply, -1 after Restore.
    struct CFilling : CFuncShader {
        void Apply(float x, CPlugShader& shader, CFuncStateRef&) override { shader.VisibleMaxDistAtFov90 = x; }
        void Restore(CPlugShader& shader, CFuncStateRef&) override { shader.VisibleMaxDistAtFov90 = -1; }
    };
    const CMwNodRef<CControlUiRange> gauge = Add<CControlUiRange>(*Root, "Gauge");
    gauge->GetControlStyleForEdit().ButtonDefaultIcons = nullptr;
    const CMwNodRef<CPlugShader> shader = new CPlugShaderApply;
    shader->FuncShader = new CFilling;
    gauge->GetDrawTree()->Shader = shader;
    CMwNodRef<CMotionShader> motion = CMotionShader::Animate(*shader); // as a renderer does it
    gauge->SetRatio(0.25f);
    Frame();
    EXPECT_EQ(shader->VisibleMaxDistAtFov90, 0.25f);
    // Letting go of the motion must not bring back the restored value, which would show as -1.
    motion = nullptr;
    EXPECT_EQ(shader->VisibleMaxDistAtFov90, 0.25f);
}

TEST(ControlValueFiles, OldEnumsSlidersAndGaugesCanBeRead)
{
    const std::string none = "FF FF FF FF ", half = "00 00 00 3F ", zero = "00 00 00 00 ", one = "01 00 00 00 ";
    const std::string listStyle = none + none + zero + half;
    // The entry 03 occurs twice, with and without a style, so from index 4 on the index is one
    // more than the first byte. The conditions in the loop below use the index.
    const std::string enums[] = {
        "00 A0 00 07 " + none + half + half + half + half + half + half + one + none,
        "01 A0 00 07 " + zero + one + one + none,
        "02 A0 00 07 " + one + one + none,
        "03 A0 00 07 " + zero,
        "03 A0 00 07 " + one + listStyle,
        "04 A0 00 07 " + one + listStyle + half + half,
        "05 A0 00 07 " + zero + listStyle + half + half,
        "06 A0 00 07 " + one + zero,
        "07 A0 00 07 " + one + zero + one + none,
        "08 A0 00 07 " + one + zero + one + "02 00 00 00 " + none,
    };
    for (u32 i = 0; i < std::size(enums); ++i) {
        SCOPED_TRACE(enums[i]);
        const CMwNodRef<CControlEnum> old = new CControlEnum;
        ASSERT_TRUE(Load(*old, enums[i] + "01 DE CA FA"));
        const bool hasIcon = i == 1 || i == 2 || i >= 8;
        // Forms that lack a setting must still load with a definite one: text display and no
        // looping, except for the indices named here.
        EXPECT_EQ(old->DisplayType, hasIcon ? EControlDisplayType::Icon : EControlDisplayType::Text);
        EXPECT_EQ(old->IsLooping, i == 0 || i >= 7);
        if (i == 0) EXPECT_EQ(old->GetStyleOrDefault().FontHeight, 0.5f);
        if (i >= 4 && i <= 6) EXPECT_EQ(old->GetStyleOrDefault().EnumIconWidth, 0.5f);
    }
    const CMwNodRef<CControlSlider> slider = new CControlSlider;
    ASSERT_TRUE(Load(*slider, "00 B0 00 07 " + none + half + half + half + "01 B0 00 07 " + none + none + none +
                                  "01 C0 03 0A " + none + none + none + "01 DE CA FA"));
    EXPECT_EQ(slider->GetStyleOrDefault().SliderBarHeight, 0.5f);
    const CMwNodRef<CControlUiRange> gauge = new CControlUiRange;
    ASSERT_TRUE(Load(*gauge, "02 40 01 07  03 00 00 00 " + none + none + "03 40 01 07  02 00 00 00 " + one + half +
                                 "01 DE CA FA"));
    EXPECT_EQ(Member<float>(*gauge, "BlockOverlapRatio"), 0.5f);
    // The sizes pin down what a new control writes. A field added to or dropped from the saved
    // form changes them.
    EXPECT_EQ(Save(*CMwNodRef<CMwNod>(new CControlSlider)).size(), 152u);
    EXPECT_EQ(Save(*CMwNodRef<CMwNod>(new CControlUiRange)).size(), 164u);
    EXPECT_EQ(Save(*CMwNodRef<CMwNod>(new CControlEnum)).size(), 176u);
}

// A slider follows the pointer after a click and after a double click, until the button is up. If a dialog gets the
// release of the button, the slider learns it from the input port.
TEST_F(ControlValues, ClickOrDoubleClickStartsDraggingASlider)
{
    const CMwNodRef<CInputPortNull> port = new CInputPortNull;
    Engines.RegisterEngine(std::make_unique<CInputEngine>()).Port = port.Get();
    const CMwNodRef<CControlSlider> slider = Add<CControlSlider>("Slider");
    BindSliderAndState(slider.Get(), Values.Get(), "Count", 11, {});
    Frame(), Frame();
    Point(slider.Get());
    const GmBoxAligned box = slider->ComputeBox();
    const float way = box.HalfDiag.x - box.HalfDiag.y;
    const auto moveTo = [&](float ratio) {
        CSceneEngine::FindPickerManager()->Picker->Result.PickPosZ = { way - 2 * way * ratio, 0, 0 };
        Frame();
        return Values->Count;
    };
    u32 time = 0;
    for (const SInputName press : { SInputName("_MouseButLeft"), SInputName("_MouseDoubleClick") }) {
        moveTo(0);
        // The press goes to the port as well as to the scene, so both agree that the button is
        // down. Times rise from event to event.
        port->EventStore.AddEvent({ Input(press), 1 }, ++time);
        EXPECT_TRUE(Root->OnInputEvent({ Input(press), 1 }));
        EXPECT_EQ(moveTo(0.5f), 5u);
        // Only the port gets this release. A slider that still followed the pointer would go on to
        // 10 in the next line.
        port->EventStore.AddEvent({ Input("_MouseButLeft"), 0 }, ++time);
        EXPECT_EQ(moveTo(1), 5u);
    }
}
