/*
 * Tests a button inside a small scene: how it toggles, calls or shows a bound member, which words
 * it shows without a label, and which part of a solid it makes visible. The fixture adds the
 * button to the root, and presses go to the root as input events, so a test must give the button
 * the focus first. Changes made directly to fields show up only after Draw or Frame.
 */
#include "control/button.h"

#include "control/lookup.h"
#include "input/desc.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "tests/controls.h"
#include "tests/fixtures.h"

namespace {

// Has the members to which a menu binds its buttons.
struct CSettings : CMwNod {
    MW_CLASS(CSettings, CMwNod)

    bool IsOn = true;
    CMwNodRef<CPlugBitmap> Picture;
    // Two separate counters, so a test can tell the action Run from the method Call, which are
    // bound in different ways.
    u32 RunCount = 0, CallCount = 0;
    void Run() { ++RunCount; }
    void Call() { ++CallCount; }
};

struct ControlButtons : ControlScene {
    ControlButtons()
    {
        Root->AddControl(*Button);
        Frame(), Frame();
    }
    // Sent to the root and not to the button, so the way through the focus is tested too.
    void Press() const { Root->OnInputEvent({ Input("_Return"), 1 }); }

    const CMwNodRef<CSettings> Settings = new CSettings;
    const CMwNodRef<CControlButton> Button = CreateControl<CControlButton>();
};

} // namespace

// clang-format off
MW_CLASS_TABLE(CSettings) = {
    .ClassId = 0x07FF3000,
    .Members = {
        FIELD(IsOn),
        NODE(Picture, CPlugBitmap),
        ACTION(Run),
        METHOD(Call),
    },
};
// clang-format on

TEST_F(ControlButtons, ToggleOrCallTheirMember)
{
    ASSERT_TRUE(Button->BindMember(Settings.Get(), "IsOn"));
    Frame();
    EXPECT_TRUE(Button->IsSelected);
    ASSERT_TRUE(FocusControl(*Button));
    Press();
    EXPECT_FALSE(Settings->IsOn || Button->IsSelected);
    // Changed behind the button's back: the next frame has to pick up the value by itself.
    Settings->IsOn = true;
    Frame();
    EXPECT_TRUE(Button->IsSelected) << "it follows, also with the focus";

    // Binding another member leaves the focus where it is, so the next press needs no new
    // FocusControl.
    ASSERT_TRUE(Button->BindMember(Settings.Get(), "Run"));
    Press();
    ASSERT_TRUE(Button->BindMember(Settings.Get(), "Call"));
    Press();
    EXPECT_EQ(Settings->RunCount, 1u);
    EXPECT_EQ(Settings->CallCount, 1u);
    // The count stays at 1, because OnAction returns for a read-only button before it reaches the
    // member.
    SetControlReadOnly(Button.Get(), true);
    Press();
    EXPECT_EQ(Settings->CallCount, 1u);
    EXPECT_FALSE(Button->BindMember(Settings.Get(), "Unknown"));
}

TEST_F(ControlButtons, ShowThePictureOfTheirMember)
{
    const CMwNodRef<CFuncEnum> shared = new CFuncEnum;
    // This set stands for one that several buttons use. ShowNod has to replace it and must not
    // write the picture into it.
    Button->SetIcons(shared.Get());
    const CMwNodRef<CPlugBitmap> picture = Settings->Picture = new CPlugBitmap;
    ASSERT_TRUE(Button->BindMember(Settings.Get(), "Picture"));
    EXPECT_EQ(Button->DisplayType, EControlDisplayType::Icon);
    Frame();
    EXPECT_EQ(Button->GetIcons()->Values[kIconNormal].Get(), picture.Get());
    EXPECT_TRUE(shared->IsValueEmpty(kIconNormal)) << "other buttons have it too";
    FocusControl(*Button);
    // A press on a button with a node member writes nothing, since the member is neither a bool
    // nor a call.
    Press();
    EXPECT_EQ(Settings->Picture, picture) << "it is only shown";
}

TEST_F(ControlButtons, SayYesOrNoWithoutALabel)
{
    Button->GetControlStyleForEdit().Font = NewFont().Get();
    const auto shown = [&](bool isSelected) {
        // Set directly, so nothing is redrawn until the call of Draw below.
        Button->IsSelected = isSelected;
        Button->Draw();
        return static_cast<CPlugTreeGenText*>(Button->GetTextTree()->GetGenerator())->Text;
    };
    EXPECT_EQ(shown(true), u"Button");
    Button->Label.clear();
    EXPECT_EQ(shown(true), u"Yes");
    EXPECT_EQ(shown(false), u"No");
    Button->NoTextTranslation = true;
    EXPECT_EQ(shown(false), u"");
}

TEST_F(ControlButtons, ShowThePartOfTheirSolidForTheirState)
{
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    // The names check that case is ignored and that text after the state's name is allowed. Four
    // of the six states have no part, so the order of second choices is tested too.
    for (const char* name : { "ONFOCUS_glow", "off" }) {
        const CMwNodRef<CPlugTree> part = new CPlugTree;
        part->Name = CMwId(name);
        const CMwNodRef<CPlugVisualQuads2D> picture = new CPlugVisualQuads2D;
        picture->SetQuadCount(1);
        part->SetVisual(picture.Get());
        tree->AddChild(part.Get());
    }
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(tree.Get());
    Button->SetSolid(solid.Get());
    const auto shown = [&] {
        std::string names;
        for (const auto& part : Button->GetTree()->GetChilds())
            if (part->Flags.IsVisible) names += part->Name.GetText();
        return names;
    };
    Button->Draw();
    EXPECT_EQ(shown(), "off");
    // Focused and off: OffFocus is missing, so OnFocus is taken as the second choice.
    Button->IsVisualFocusForced = true;
    Button->Draw();
    EXPECT_EQ(shown(), "ONFOCUS_glow");
    // Focused and on: the same part is now the first choice.
    Button->IsSelected = true;
    Button->Draw();
    EXPECT_EQ(shown(), "ONFOCUS_glow");
}
