/*
 * Checks which links are reported as hovered and opened, where they lie and how they are marked.
 * The fixture builds a page with two labels and a links control, and records the addresses that
 * the two hooks receive. Pointing writes the picked point straight into the picker's result and
 * runs a frame, in which the links control follows the pointer. The tests then compare the
 * recorded addresses, or look at the trees of the marks.
 */
#include "control/text/url_links.h"

#include "control/frame_styled.h"
#include "control/label.h"
#include "control/style/style_sheet.h"
#include "input/desc.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "tests/controls.h"

namespace {

// A page with two texts; each character is 0.1 wide.
struct UrlLinks : ControlScene {
    UrlLinks()
    {
        Style->Font = NewFont().Get();
        Style->FontHeight = 0.1f;
        Style->FontRatioXY = 1;
        const CMwNodRef<CFuncEnum> icons = new CFuncEnum;
        icons->SetWantedCount(kIconStateCount);
        icons->AtlasY = kIconStateCount; // each state of an icon, such as "focused", has its own row in the texture
        for (u32 i = 0; i < kIconStateCount; ++i) {
            icons->Values[i] = new CPlugBitmap;
            icons->ValuesAtlasYs[i] = i;
        }
        Links->SetStyle(Style.Get());
        Style->ButtonDefaultIcons = icons;
        Page->BaseUrl = "http://host/page/";
        Page->AddControl(*Links);
        First = AddText(u"ab$l[./x]cd$l", { 1, 0, 0 });
        Second = AddText(u"$l[http://y]ab cd$l", { 0, 1, 0 });
        // "ab cd" is 0.5 wide, so it breaks behind the blank, and its link gets an area on each of
        // two lines.
        Second->ClipLength = 0.35f;
        Second->MaxLine = 0;
        Root->AddControl(*Page);
        // The frames run before the hooks are set, so nothing that happens while the page is built
        // is recorded.
        for (int i = 0; i < 4; ++i) Frame();
        CControlUrlLinks::s_UrlLinkHoverHook = [this](const SUrlLinkInfo& info) { Hovered.push_back(info.Url); };
        CControlUrlLinks::s_UrlLinkOpenHook = [this](const SUrlLinkInfo& info) { Opened.push_back(info.Url); };
    }
    // The hooks are static and capture this fixture, so they must not outlive it.
    ~UrlLinks() override { CControlUrlLinks::s_UrlLinkHoverHook = CControlUrlLinks::s_UrlLinkOpenHook = nullptr; }

    CMwNodRef<CControlLabel> AddText(const char16_t* text, const GmVec3& place)
    {
        const CMwNodRef<CControlLabel> label = CreateControl<CControlLabel>();
        label->SetStyle(Style.Get());
        label->Label = text;
        Page->AddControl(*label, place);
        return label;
    }
    // Points at a label, `x` from the left of its text and `y` below its top.
    void PointAt(CControlLabel* label, float x, float y)
    {
        // Without a label, the pointer is on nothing, and the picked point stays as it was. The
        // signs are negative because text runs towards negative x and y.
        Point(label);
        if (label)
            CSceneEngine::FindPickerManager()->Picker->Result.PickPosZ =
                GmVec3{ -x, -y, 0 }.MultIso4(label->GetLocation());
        Frame();
    }

    const CMwNodRef<CControlStyle> Style = new CControlStyle;
    const CMwNodRef<CControlFrameStyled> Page = CreateControl<CControlFrameStyled>();
    CMwNodRef<CControlUrlLinks> Links = CreateControl<CControlUrlLinks>();
    CMwNodRef<CControlLabel> First, Second;
    std::vector<CFastStringInt> Hovered, Opened;
};

} // namespace

TEST_F(UrlLinks, ReportHoveredAndOpenedLinks)
{
    ASSERT_TRUE(First->LinkTree && Second->LinkTree);
    EXPECT_EQ(Second->LinkTree->GetChilds().size(), 2u) << "one for each line";
    // The link of the first label covers "cd", from 0.2 to 0.4, so 0.05 is on the "a" and 0.25 on
    // the "c".
    PointAt(First.Get(), 0.05f, 0.05f);
    EXPECT_TRUE(Hovered.empty()) << "before the link";
    // Staying on a link for several frames must report it once only.
    for (int i = 0; i < 3; ++i) PointAt(First.Get(), 0.25f, 0.05f);
    EXPECT_EQ(Hovered, (std::vector<CFastStringInt>{ u"http://host/page/x" }));
    // Lines are 0.1 high, so a `y` of 0.15 is in the second one. Its area holds no target and must
    // find that of the first.
    PointAt(Second.Get(), 0.05f, 0.15f);
    EXPECT_EQ(Hovered.back(), u"http://y") << "its second line";
    // The press, the release and the double click together must open the link once.
    for (const SInputValue& event :
         { SInputValue{ Input("_MouseButLeft"), 1 }, { Input("_MouseButLeft"), 0 }, { Input("_MouseDoubleClick"), 1 } })
        Page->HandleActionOrUrlLink(event);
    EXPECT_EQ(Opened, (std::vector<CFastStringInt>{ u"http://y" })) << "what it opens may lie outside the game";
    PointAt(nullptr, 0, 0);
    // The three reports are the first link, the second link and the empty address.
    EXPECT_EQ(Hovered.size(), 3u);
    EXPECT_EQ(Hovered.back(), u"");
    EXPECT_FALSE(Links->OpenLinkUnderPointer());
}

TEST_F(UrlLinks, LieWhereTheirLettersAre)
{
    const u32 place = Page->FindIndex(First.Get());
    for (const float scale : { 1.f, 2.f, 0.5f }) {
        GmIso4 location;
        location.SetDiagTrans({ scale, scale, scale }, { 1, 0, 0 });
        Page->SetChildPlace(place, location);
        for (int i = 0; i < 3; ++i) Frame();
        CFastString seen;
        // The points are the middles of the letters, at 0.05, 0.15, 0.25 and 0.35 in the label's
        // own measure. The location of the label scales them, so the result must be the same at
        // each scale.
        for (int letter = 0; letter < 4; ++letter) {
            PointAt(First.Get(), 0.1f * float(letter) + 0.05f, 0.05f);
            seen += Links->OpenLinkUnderPointer() ? 'L' : '-';
        }
        EXPECT_EQ(seen, "--LL") << scale;
    }
}

// If the page is hidden or removed, or its links are cleaned or inhibited, while the pointer is on a link, the
// application is told that the pointer has left it.
TEST_F(UrlLinks, HoverEndsWhenTheirPageIsHiddenOrRemoved)
{
    // The removal comes last, because the loop shows the page again but does not add it again. The
    // inhibition is not undone either; it only hides marks, and links are still found under the
    // pointer.
    const std::function<void()> cases[] = { [this] { Page->SetIsVisible(false); }, [this] { Links->Clean(); },
                                            [this] { Links->SetMarksInhibited(*Root, true); },
                                            [this] { Root->RemoveControl(*Page); } };
    for (const auto& leave : cases) {
        PointAt(First.Get(), 0.25f, 0.05f);
        EXPECT_EQ(Hovered.back(), u"http://host/page/x");
        leave();
        // The empty address must arrive at once, without another frame.
        EXPECT_EQ(Hovered.back(), u"");
        Page->SetIsVisible(true);
        for (int i = 0; i < 3; ++i) Frame();
    }
}

TEST_F(UrlLinks, HighlightTheLinkUnderThePointer)
{
    const auto shownState = [](const CControlLabel& label) {
        const CPlugTree& picture = *label.LinkTree->GetChilds()[0]->GetChilds()[0];
        const auto texCoords = picture.Visual->FindVertexData<GmVec2>(TexCoordUsage(0));
        // The upper edge in the texture, times the number of states, is the row of the icon and so
        // its state. Rounding absorbs small errors of the coordinates.
        return std::lround(std::min(texCoords[0].y, texCoords[1].y) * float(kIconStateCount));
    };
    EXPECT_EQ(shownState(*First), kIconSelected) << "of the first kind";
    PointAt(First.Get(), 0.25f, 0.05f);
    EXPECT_EQ(shownState(*First), kIconFocusedSelected);
    EXPECT_EQ(shownState(*Second), kIconSelected);
    First->LinkTree->UpdateBBox();
    const GmVec3 middle = First->LinkTree->BBox.Center;
    // The link reaches from 0.2 to 0.4, so its middle is at 0.3, towards negative x.
    EXPECT_NEAR(middle.x, -0.3f, 1e-5);
    Links->SetMarksInhibited(*Page, true);
    EXPECT_FALSE(First->LinkTree->Flags.IsVisible);
    Links->SetMarksInhibited(*Page, false);
    EXPECT_TRUE(First->LinkTree->Flags.IsVisible);
    // Drawing a text that has no link any more must also remove its old marks.
    First->Label = u"none";
    First->Draw();
    EXPECT_FALSE(First->LinkTree);
}

TEST_F(UrlLinks, HoverHookMayRemoveTheLinks)
{
    CControlUrlLinks::s_UrlLinkHoverHook = [this](const SUrlLinkInfo&) {
        // The exchange gives up the fixture's reference at the first call and makes a further call
        // do nothing. The control must then survive until its own update has returned.
        const CMwNodRef<CControlUrlLinks> links = std::exchange(Links, nullptr);
        if (links) Page->RemoveControl(*links);
    };
    Point(First.Get());
    // The point is set by hand, because `PointAt` would run a frame and so call the hook before
    // the update tested here.
    CSceneEngine::FindPickerManager()->Picker->Result.PickPosZ =
        First->GetLocation().Transl - GmVec3{ 0.25f, 0.05f, 0 };
    Links->UpdateHover();
    EXPECT_FALSE(Links);
}

TEST_F(UrlLinks, LabelsAndLinksCanBeRemovedSeparately)
{
    // A tool may keep the text's tree alive after the control is gone.
    const CMwNodRef<CPlugTree> held = First->GetTextTree();
    PointAt(First.Get(), 0.25f, 0.05f);
    Page->RemoveControl(*First);
    First = nullptr;
    // The text's tree still exists here, but its label is gone, so the link must not open even
    // before the next frame.
    EXPECT_FALSE(Links->OpenLinkUnderPointer());
    Frame();
    EXPECT_EQ(Hovered.back(), u"");
    Page->RemoveControl(*Links);
    Links = nullptr;
    // A label with links must also draw when no links control is left.
    Second->Draw();
    Frame();
    Page->RemoveFromScene();
}
