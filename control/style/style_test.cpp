/*
 * Checks how styles get their colours, fonts and icons, and where texts and focus areas end up.
 * The fixture puts a style without a font into a sheet's buffer under the id "Title", but the
 * style has no link to the sheet until a lookup finds it. The order of lookups and assignments
 * therefore decides what several tests see. In the layout tests x grows towards the left, so a
 * text aligned left has the greatest x.
 */
#include "control/style/style_sheet.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "tests/controls.h"
#include "tests/fixtures.h"

namespace {

struct ControlStyles : ControlScene {
    ControlStyles()
    {
        Sheet->MasterStyle = new CControlStyle;
        // Half of a tenth: styles without a font multiply their own height by this one, so 0.1
        // becomes 0.005.
        Sheet->MasterStyle->FontHeight = 0.05f;
        Sheet->MasterStyle->Font = NewFont().Get();
        // Differs from the white default in all three channels, and the alpha differs from 1, so a
        // test can tell that slot 3 was really used.
        Sheet->Colors[3] = { 0.25f, 0.5f, 0.75f };
        Sheet->ColorsAlpha[3] = 0.5f;
        Style->Id = CMwId("Title");
        const CMwNodRef<CMwRefBuffer> buffer = new CMwRefBuffer(ClassIdOf<CControlStyle>);
        buffer->Add(Style.Get());
        Sheet->SetBuffer(buffer.Get());
    }

    const CMwNodRef<CControlStyleSheet> Sheet = new CControlStyleSheet;
    const CMwNodRef<CControlStyle> Style = new CControlStyle;
};

} // namespace

TEST_F(ControlStyles, TakeColoursAndFontFromTheirSheet)
{
    // Zero means that the text was accepted. The palette choice is stored now, but there is no
    // sheet yet to take a colour from.
    ASSERT_TRUE(Style->SetMemberText("LabelColorFromPalette", u"Color 3") == 0);
    EXPECT_EQ(Style->Label.Color, (GmColor{ 1, 1, 1 })) << "it is of no sheet yet";
    // This lookup links the style to the sheet, so it has to come between the two assignments. The
    // grayed colour set next is copied from the palette at once.
    ASSERT_EQ(Sheet->GetStyleById(CMwId("Title")), Style.Get());
    ASSERT_TRUE(Style->SetMemberText("GrayedColorFromPalette", u"Color 3") == 0);
    EXPECT_EQ(Style->Grayed.Color, Sheet->Colors[3]);

    // `Label.Color` was left white above, so the right colour here shows that the look is resolved
    // from the sheet when it is asked for.
    const SControlTextLook look = Style->GetTextLook(ETextMode::Normal);
    EXPECT_EQ(look.Color, Sheet->Colors[3]);
    EXPECT_EQ(look.ColorAlpha, 0.5f);
    // The style's default height of 0.1 times the master's 0.05.
    EXPECT_FLOAT_EQ(look.Height, 0.005f);
    const CMwNodRef<CControlStyle> copy = Style->Clone();
    EXPECT_FALSE(copy->Id.IsAssigned());
    EXPECT_EQ(copy->Label.ColorFromPalette, EPaletteColor::Custom);
    EXPECT_EQ(copy->GetTextLook(ETextMode::Normal).Color, Sheet->Colors[3]);
    // The clone has the master's font as its own and a height that is already multiplied. Scaling
    // it a second time would give 0.00025.
    EXPECT_FLOAT_EQ(copy->GetTextLook(ETextMode::Normal).Height, 0.005f);
    EXPECT_EQ(copy->Font, Sheet->MasterStyle->Font);
}

TEST_F(ControlStyles, ControlsFollowTheSheetOfTheirScene)
{
    const auto control = Add("Label");
    control->Style.SetId(CMwId("Title"));
    // The id alone is not enough: without a sheet in the scene the control falls back to the
    // default look.
    EXPECT_NE(&control->GetStyleOrDefault(), Style.Get());
    Scene->StyleSheet = Sheet;
    EXPECT_EQ(&control->GetStyleOrDefault(), Style.Get());
    // The style is still in the buffer, but its id now hides it.
    Sheet->Overrides.emplace_back(Style.Get());
    EXPECT_FALSE(control->FindStyleInSheet(CMwId("Title")));
    // Makes "Title" findable again, which `ApplyStyleSheet` needs further down.
    Sheet->Overrides.clear();

    const auto other = Add("Other");
    CControlStyle& own = control->GetControlStyleForEdit();
    // The control was showing a style that the sheet shares, so editing has to give it a separate
    // one.
    EXPECT_NE(&own, Style.Get());
    EXPECT_EQ(&control->GetControlStyleForEdit(), &own) << "nobody else has it";
    // The same holds for the default look, which `other` uses at this point.
    EXPECT_NE(&other->GetControlStyleForEdit(), LoadDefaultControlStyle().Get());

    other->Style.SetId(CMwId("Title"));
    // Has to run while the id can still be resolved. Afterwards the control keeps the style
    // itself, so taking the sheet from the scene changes nothing.
    Root->ApplyStyleSheet(*Sheet);
    Scene->StyleSheet = nullptr;
    EXPECT_EQ(&other->GetStyleOrDefault(), Style.Get()) << "for good";
}

TEST_F(ControlStyles, ReadTheColoursOfOldFiles)
{
    // Chunk 0x1B: no font, then three looks of version 1. The palette number 6 in these looks stands for a custom
    // colour, because the palette had only six colours then.
    const std::string look = "01 00 00 00  06 00 00 00  00 00 00 3F 00 00 00 3F 00 00 00 3F  00 00 80 3F  00 00 00 00 ";
    ASSERT_TRUE(
        Load(*Style, "1B 70 01 07  FF FF FF FF  00 00 00 3F  00 00 80 3F " + look + look + look + "01 DE CA FA"));
    EXPECT_EQ(Style->Label.ColorFromPalette, EPaletteColor::Custom);
    EXPECT_EQ(Style->Label.Color.r, 0.5f);
    // Chunk 0x01 has one colour for labels and grayed texts.
    const std::string color = "00 00 80 3E 00 00 00 3F 00 00 40 3F 00 00 80 3F ";
    // Loads into the same style again. The red of 0.25 expected below differs from the 0.5 checked
    // above, so a leftover of the first load would be noticed.
    ASSERT_TRUE(Load(*Style, "01 70 01 07  FF FF FF FF  00 00 00 3F  00 00 80 3F " + color +
                                 "FF FF FF FF  00 00 00 00  00 00 00 00 " + color + "01 DE CA FA"));
    EXPECT_EQ(Style->Grayed.Color, (GmColor{ 0.25f, 0.5f, 0.75f }));
    // Chunk 0x05 of a sheet with a single colour. The other colours get their defaults.
    CMwNodRef<CControlStyleSheet> sheet = new CControlStyleSheet;
    ASSERT_TRUE(Load(*sheet, "05 70 02 07  01 00 00 00  00 00 00 00 00 00 00 00 00 00 00 00  01 00 00 00  00 00 00 00"
                             "01 DE CA FA"));
    // The constructor had already made eight slots, and loading replaced them with one. The size
    // shows that the palette was filled up again.
    EXPECT_EQ(sheet->Colors.size(), 8u);
    EXPECT_EQ(sheet->Colors[7], (GmColor{ 1, 1, 1 }));
    // The default alpha is 1, so a zero proves that filling up did not overwrite the loaded slot.
    EXPECT_EQ(sheet->ColorsAlpha[0], 0);
}

TEST_F(ControlStyles, MissingIconStatesUseTheMostSimilarIcon)
{
    const CMwNodRef<CFuncEnum> icons = new CFuncEnum;
    icons->SetWantedCount(kIconStateCount);
    // Only the focused and the grayed icon exist. Any node will do as a value, because only its
    // presence counts here.
    icons->Values[2] = icons->Values[4] = Style.Get();
    std::string shown;
    for (u32 state = 0; state < kIconStateCount; ++state) shown += char('0' + PickIconState(*icons, state));
    // One digit for each state in order. States 0 to 3 take the focused icon 2, and both grayed
    // states, 4 and 5, take 4. A grayed icon is thus not used for an active button while another
    // is there.
    EXPECT_EQ(shown, "222244");
}

TEST_F(ControlStyles, AlignTextsWithinTheirBox)
{
    Style->Font = NewFont().Get();
    Style->FontHeight = Style->FontRatioXY = 1;
    const auto control = Add("Label");
    const struct {
        EAlignHorizontal Across;
        EAlignVertical Along;
        // The box has its centre at (10, 4) and half sizes of 5 and 3, so it spans x 5 to 15 and y
        // 1 to 7. Left gives 15, centred 10 + 1 = 11, and right 5 + 2 = 7. At the bottom the top
        // edge is 1 + 1 = 2. For VCenter the lower half, 0.5 high, is centred on 4 and begins at
        // 3.75, so the whole text ends at 4.75.
        float Right, Top; // the greatest x and y of the text, which is 2 wide and 1 high
    } cases[] = {
        { EAlignHorizontal::Left, EAlignVertical::Top, 15, 7 },
        // VCenter only centres the space from the base line to the font's ascent, here the lower half of the text
        { EAlignHorizontal::HCenter, EAlignVertical::VCenter, 11, 4.75f },
        { EAlignHorizontal::Right, EAlignVertical::Bottom, 7, 2 },
    };
    for (const auto& [across, along, right, top] : cases) {
        CMwNodRef<CPlugTree> tree;
        Style->BuildText(
            &tree, *control,
            { .Text = u"ab", .AlignVertical = along, .AlignHorizontal = across, .Box = { { 10, 4, 0 }, { 5, 3, 0 } } });
        ASSERT_TRUE(tree);
        EXPECT_TRUE(tree->Flags.IsVisible);
        tree->UpdateBBox();
        EXPECT_TRUE(tree->BBox.Max().IsNearlyEqual({ right, top, 0 }))
            << tree->BBox.Max().x << ' ' << tree->BBox.Max().y;
    }
    // No lookup has linked the style to the sheet in this test, so the master's font cannot step
    // in.
    Style->Font = nullptr;
    // Starts with an existing tree to show that `BuildText` clears the reference instead of
    // leaving an old text on show.
    CMwNodRef<CPlugTree> tree = new CPlugTree;
    Style->BuildText(&tree, *control, { .Text = u"ab" });
    EXPECT_FALSE(tree) << "no font, no text";
}

TEST_F(ControlStyles, PutTextsBesideTheirPicture)
{
    Style->Font = NewFont().Get();
    const auto control = Add("Button");
    const CMwNodRef<CFuncEnum> icons = new CFuncEnum;
    icons->SetWantedCount(kIconStateCount);
    // The other states stay empty. The icon description below leaves its state at the default,
    // which is the normal one.
    icons->Values[kIconNormal] = new CPlugBitmap;
    for (const auto side : { EAlignHorizontal::Left, EAlignHorizontal::Right }) {
        CMwNodRef<CPlugTree> tree;
        Style->BuildTextWithIcon(&tree, *control, { .Text = u"ab", .AlignHorizontal = side }, { .Icons = icons.Get() });
        ASSERT_EQ(tree->GetChilds().size(), 2u);
        const CPlugTree &picture = *tree->GetChilds()[0], &words = *tree->GetChilds()[1];
        const auto corners = static_cast<CPlugVisual2D&>(*picture.Visual).GetVertexArray();
        // The picture takes the edge that the text is aligned to, and the words follow on the
        // inner side. With x growing to the left, words after a picture on the left have the
        // smaller x.
        for (const SPlugVertex2D& corner : corners)
            EXPECT_TRUE(side == EAlignHorizontal::Left ? words.BBox.Max().x < corner.Pos.x
                                                       : words.BBox.Min().x > corner.Pos.x);
    }
}

TEST_F(ControlStyles, DrawTheFocusAreaBehindAControl)
{
    Style->FocusAreaEnable = true;
    const auto control = Add("Button");
    control->SetStyle(Style.Get());
    control->SetSize({ 0.4f, 0.1f });
    Frame(), Frame();
    const CPlugTree& tree = *control->GetTree();
    ASSERT_EQ(tree.GetChilds().size(), 1u);
    const GmBoxAligned& box = tree.GetChilds()[0]->BBox;
    // Half of 0.4 by 0.1. The default margins are zero and the minimum of 0.1 is not above either
    // side, so the area has exactly the control's size.
    EXPECT_TRUE(box.HalfDiag.IsNearlyEqual({ 0.2f, 0.05f, 0 })) << box.HalfDiag.x << ' ' << box.HalfDiag.y;
    Style->FocusAreaEnable = false;
    // Drawing again must remove the area made before, not merely skip making a new one.
    control->Draw();
    EXPECT_TRUE(tree.GetChilds().empty());
}
