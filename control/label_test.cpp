/*
 * Checks the stored form of labels, the text or picture that they show, and their sizes and pages.
 * The fixture gives its labels one shared style with a font height of 0.1, and many checks read
 * the label's trees after drawing. Tests that install a dictionary change the global translation
 * object, so they keep a copy and put it back at the end.
 */
#include "control/label.h"

#include "control/lookup.h"
#include "core/class_registry.h"
#include "core/text/i18n.h"
#include "plug/file/bitmap.h"
#include "tests/controls.h"
#include "tests/fixtures.h"

namespace {

struct ControlLabels : ControlScene {
    ControlLabels()
    {
        Style->Font = NewFont().Get();
        Style->FontHeight = 0.1f;
        Style->FontRatioXY = 1;
    }
    CMwNodRef<CControlLabel> AddLabel(const CFastStringInt& text)
    {
        const CMwNodRef<CControlLabel> label = CreateControl<CControlLabel>();
        label->SetStyle(Style.Get());
        label->Label = text;
        Root->AddControl(*label);
        return label;
    }

    const CMwNodRef<CControlStyle> Style = new CControlStyle;
};

} // namespace

// The saved size of new controls is fixed here, so that their stored form does not change by accident.
TEST(PlainControlFiles, NewControlsKeepTheirStoredForm)
{
    const std::pair<u32, size_t> cases[] = { { ClassIdOf<CControlLabel>, 148 },
                                             { ClassIdOf<CControlQuad>, 168 },
                                             { ClassIdOf<CControlButton>, 192 } };
    for (const auto& [classId, size] : cases) {
        // One node is saved and the other loads the result, so that saving again shows whether a
        // field gets lost.
        const CMwNodRef<CMwNod> nod = CreateNodByClassId(classId), loaded = CreateNodByClassId(classId);
        SCOPED_TRACE(nod->GetClassInfo().Name);
        EXPECT_EQ(Save(*nod).size(), size);
        ASSERT_TRUE(Load(*loaded, Save(*nod)));
        EXPECT_EQ(ToHex(Save(*loaded)), ToHex(Save(*nod)));
    }
    // A label straight from the constructor has an empty text, because the default text is set in
    // OnCreate.
    const std::string label = ToHex(Save(*CMwNodRef<CMwNod>(new CControlLabel)));
    EXPECT_TRUE(label.ends_with(ToHex(Hex("00 10 03 07 FF FF FF FF 00 00 80 BF 03 00 00 00 07 60 00 07 00 00 00 00"
                                          "FF FF FF FF 00 00 00 00 01 DE CA FA"))))
        << label;
}

// Names that players have typed are shown as they are: not translated, and with a tag such as |UD|, which is left out
// of the game's own texts.
TEST_F(ControlLabels, ShowUserTextsUntranslated)
{
    const CClassicI18n before = CClassicI18n::s_Instance;
    CClassicI18n::s_Instance.SetDictionary({ { u"Open", u"Ouvrir" } }, "fr");
    // The two frames draw the label, so that getShown finds a text tree to read.
    const auto label = AddLabel(u"");
    Frame(), Frame();
    // The generator's text can begin with the style's character attributes, so the checks compare
    // only its end.
    const auto getShown = [&] { return static_cast<CPlugTreeGenText*>(label->GetTextTree()->GetGenerator())->Text; };
    // A translated text is set before each name, which shows that a user text does not switch
    // translation off for good. The second name is itself in the dictionary and must still stay as
    // it is.
    for (const char16_t* name : { u"|UD|Ann", u"Open" }) {
        SetControlText(label.Get(), u"Open");
        EXPECT_TRUE(getShown().ends_with(u"Ouvrir"));
        SetControlUserText(label.Get(), name);
        EXPECT_TRUE(getShown().ends_with(name));
    }
    CClassicI18n::s_Instance = before;
}

TEST_F(ControlLabels, CountTheirLinesWithoutBeingShown)
{
    const auto label = AddLabel(u"a\nb\nc");
    label->MaxLine = 0;
    // No frame has run since the label was added.
    EXPECT_EQ(label->GetLineCount(), 3u);
    label->SetIsVisible(false);
    Frame(), Frame();
    EXPECT_EQ(label->GetLineCount(), 3u);
}

TEST_F(ControlLabels, ShowLongTextsPageByPage)
{
    const CClassicI18n before = CClassicI18n::s_Instance;
    // The label holds just the key. The seven lines appear only by translation, so the pages must
    // be counted from the translated text.
    CClassicI18n::s_Instance.SetDictionary({ { u"Rules", u"a\nb\nc\nd\ne\nf\ng" } }, "fr");
    const auto shownLines = [](const CControlLabel& label) {
        u32 count = 0;
        for (const auto& line : label.GetTextTree()->GetChilds())
            count += line->Flags.IsVisible && !line->BBox.IsEmpty();
        return count;
    };
    for (const EAlignVertical align : { EAlignVertical::Top, EAlignVertical::Bottom }) {
        const auto label = AddLabel(u"Rules");
        label->AlignVertical = align;
        label->MaxLine = 3;
        Frame(), Frame();
        const u32 lines[] = { 3, 3, 1 };
        // Page 2 comes last, so that the refused page 3 below has a page other than 0 to leave in
        // place.
        for (u32 page : { 2u, 0u, 1u, 2u }) {
            label->SetCurrentPage(page);
            EXPECT_EQ(label->GetPageCount(), 3u);
            EXPECT_EQ(label->CurrentPage, page);
            EXPECT_EQ(shownLines(*label), lines[page]) << page;
            const GmBoxAligned& box = label->GetTextTree()->BBox;
            // Even the last page with its single line keeps its top edge, or with Bottom its lower
            // edge, at 0.
            EXPECT_NEAR(align == EAlignVertical::Top ? box.Max().y : box.Min().y, 0, 1e-6) << page;
        }
        label->SetCurrentPage(3);
        EXPECT_EQ(label->CurrentPage, 2u);
        SetControlText(label.Get(), u"one");
        EXPECT_EQ(label->CurrentPage, 0u) << "the other pages are gone";
        EXPECT_EQ(shownLines(*label), 1u);
    }
    CClassicI18n::s_Instance = before;
}

TEST_F(ControlLabels, TakeTheSizeOfTheirText)
{
    const auto label = AddLabel(u"abc");
    Frame(), Frame();
    // Three letters, each 0.1 wide.
    EXPECT_NEAR(label->GetWidth(), 0.3f, 1e-6);
    EXPECT_NEAR(label->GetHeight(), 0.1f, 1e-6);
    const auto roomy = AddLabel(u"abc");
    roomy->ClipLength = 0.5f;
    roomy->MaxLine = 2;
    Frame(), Frame();
    // ClipLength sets the width and MaxLine the height, 2 lines of 0.1, although the text needs
    // less.
    EXPECT_NEAR(roomy->GetWidth(), 0.5f, 1e-6);
    EXPECT_NEAR(roomy->GetHeight(), 0.2f, 1e-6);
    SetControlReadOnly(label.Get(), false);
    EXPECT_TRUE(label->IsReadOnly);
}

TEST_F(ControlLabels, ShowBitmapsInProportionUnlessASizeIsSet)
{
    const auto label = AddLabel(u"abc");
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    bitmap->SetGeneratedImage({ 1, 1, 1, 1 }, 256, 128);
    Frame(), Frame();
    // Drawing gave the label a box around its text, and the picture would be fitted to that box.
    label->Box = {};
    label->Bitmap = bitmap;
    label->Draw();
    // Index 1 is the picture and index 0 the text.
    const auto shownSize = [&] { return label->GetTreesForEffects()[1]->BBox.HalfDiag * 2; };
    EXPECT_FALSE(label->GetTextTree());
    EXPECT_TRUE(shownSize().IsNearlyEqual({ 0.5f, 0.25f, 0 }));
    // A set size wins over the proportions of the image.
    label->SetSize({ 0.4f, 0.4f });
    label->Draw();
    EXPECT_TRUE(shownSize().IsNearlyEqual({ 0.4f, 0.4f, 0 }));
    label->Bitmap = nullptr;
    label->Draw();
    EXPECT_TRUE(label->GetTextTree());
    EXPECT_FALSE(label->GetTreesForEffects()[1]);
}

// The oldest labels hold their font and colour themselves, not in a style.
TEST_F(ControlLabels, LabelsFromOldFilesGetTheirOwnStyle)
{
    const auto label = AddLabel(u"");
    Frame(), Frame();
    ASSERT_TRUE(Load(*label, "00 60 00 07  FF FF FF FF  00 00 00 3F  00 00 80 3F  00 00 80 3E 00 00 00 3F 00 00 40 3F"
                             "00 00 80 3F  01 60 00 07  02 00 00 00 61 62  01 DE CA FA"));
    EXPECT_EQ(label->GetStyleOrDefault().FontHeight, 0.5f);
    EXPECT_EQ(label->GetStyleOrDefault().Label.Color, (GmColor{ 0.25f, 0.5f, 0.75f }));
    // The shared style is unchanged, because the label made its own before reading the values.
    EXPECT_EQ(Style->FontHeight, 0.1f);
    EXPECT_EQ(label->Label, u"ab");
    // Reading the old chunk that holds only a text sets this flag.
    EXPECT_TRUE(label->DontDrawText);
}
