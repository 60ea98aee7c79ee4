/*
 * Checks the vertices, colours and trees that a quad produces in a small scene. The tests change
 * the quad or its style, call Draw, and look at the trees from GetTreesForEffects: number 0 is the
 * fill or the icon, number 1 the outline. The last test instead loads a quad from bytes and lets
 * the scene draw it.
 */
#include "control/quad.h"

#include "control/lookup.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "tests/controls.h"
#include "tests/fixtures.h"

namespace {

struct ControlQuads : ControlScene {
    ControlQuads()
    {
        Style->Skew = 0.5f;
        Style->QuadIsLines = true;
        Quad->SetStyle(Style.Get());
        Quad->SetSize({ 0.4f, 0.2f });
        Quad->IsFill = Quad->IsLines = true;
        // OnCreate assigns an icon id. Without it, and with none in the style, DrawIcon gives up
        // and the fill and outline appear.
        Quad->IconId = {};
        Root->AddControl(*Quad);
        Frame(), Frame();
    }
    // Returns null once Draw has released the tree, which is how the tests see that a part is off.
    CPlugVisual2D* Shown(u32 tree) const
    {
        CPlugTree* const shown = Quad->GetTreesForEffects()[tree];
        return shown ? static_cast<CPlugVisual2D*>(shown->Visual.Get()) : nullptr;
    }

    const CMwNodRef<CControlStyle> Style = new CControlStyle;
    const CMwNodRef<CControlQuad> Quad = CreateControl<CControlQuad>();
};

} // namespace

TEST_F(ControlQuads, UseTheSkewOfTheirStyle)
{
    const auto corner = [&](u32 tree, u32 vertex) { return Shown(tree)->GetVertexArray()[vertex].Pos; };
    const auto isAt = [](GmVec2 place, float x, float y) {
        return std::fabs(place.x - x) < 1e-6f && std::fabs(place.y - y) < 1e-6f;
    };
    // Without the skew, x would run from 0 at the left to -0.4 at the right. The skew of 0.5 times
    // the height of 0.2 shifts the top edge by -0.1 and the bottom edge by 0.1.
    EXPECT_TRUE(isAt(corner(0, 1), -0.1f, 0));
    EXPECT_TRUE(isAt(corner(0, 3), -0.5f, 0));
    EXPECT_TRUE(isAt(corner(0, 2), -0.3f, -0.2f));
    EXPECT_TRUE(isAt(corner(0, 0), 0.1f, -0.2f));
    // In the outline, vertices 0 and 1 are the two ends of the first line, the top edge.
    EXPECT_TRUE(isAt(corner(1, 0), -0.1f, 0) && isAt(corner(1, 1), -0.5f, 0));

    Quad->AlignHorizontal = EAlignHorizontal::Right;
    Quad->AlignVertical = EAlignVertical::Bottom;
    Quad->SetSize({ 1, 1 });
    Quad->Draw();
    for (u32 tree : { 0, 1 }) {
        // Vertex 1 is the top left corner of the fill, but the right end of the outline's top
        // line. The skew shifts both by -0.5, from 0 and from -1.
        EXPECT_TRUE(isAt(corner(tree, 1), tree ? -1.5f : -0.5f, 0)) << "a new size reaches " << tree;
        EXPECT_TRUE(Quad->GetTreesForEffects()[tree]->Location.Transl.IsNearlyEqual({ 1, 1, Style->QuadZ }));
    }
    Style->QuadIsFill = false;
    Quad->Draw();
    EXPECT_FALSE(Shown(0));
    EXPECT_TRUE(Shown(1));
    // A quad's SetReadOnly does nothing, so the flag must survive this call.
    SetControlReadOnly(Quad.Get(), false);
    EXPECT_TRUE(Quad->IsReadOnly);
}

TEST_F(ControlQuads, HaveAGradient)
{
    Style->QuadGradientColor0 = { 1, 0, 0 };
    Style->QuadGradientColor1 = { 0, 0, 1 };
    // The letters stand for the colours of the corners, red and blue: top left, top right, bottom right, bottom left.
    const std::pair<u32, const char*> cases[] = {
        { 0, "RBBR" }, { 1, "BRRB" }, { 2, "RRBB" }, { 3, "BBRR" }, { 5, "----" }
    };
    CFastStringInt name;
    Quad->GetMemberText("GradientDir", &name);
    EXPECT_EQ(name, u"TopToBottom");
    for (const auto& [direction, expected] : cases) {
        Quad->GradientDir = CControlQuad::EGradientDir(direction);
        Quad->Draw();
        std::string colors;
        for (u32 corner : { 1, 3, 2, 0 }) {
            const GmVec4& color = Shown(0)->GetVertexArray()[corner].Color;
            // Direction 5 isn't in the enum, so the fill uses the style's QuadLinesColor, which
            // counts as neither red nor blue here.
            colors += color.x == 1 ? 'R' : color.z == 1 ? 'B' : '-';
        }
        EXPECT_EQ(colors, expected);
    }
    // The last case has left the direction at 5, for which the outline gets transparent corners.
    EXPECT_EQ(Shown(1)->GetVertexArray()[0].Color, (GmVec4{ 0, 0, 0, 0 }));
}

TEST_F(ControlQuads, ShowTheirIconInsteadOfFillAndLines)
{
    const CMwNodRef<CFuncEnum> icons = new CFuncEnum;
    icons->SetWantedCount(kIconStateCount);
    icons->Values[kIconNormal] = new CPlugBitmap;
    Style->ButtonDefaultIcons = icons;
    Quad->IconId = CMwId("Arrow");
    Quad->IconVertexColors = { 1, 0.5f, 0, 1 };
    Quad->Draw();
    ASSERT_TRUE(Shown(0));
    EXPECT_FALSE(Shown(1)) << "nothing else";
    EXPECT_EQ(Shown(0)->GetVertexArray()[0].Color, (GmVec4{ 1, 0.5f, 0, 1 }));
}

// Older files hold the size of a quad apart from its `Box`. If the box is empty, the quad takes this size when it is
// drawn.
TEST_F(ControlQuads, QuadsFromOldFilesGetTheirSizeWhenDrawn)
{
    const CMwNodRef<CControlQuad> quad = CreateControl<CControlQuad>();
    quad->Box = {};
    ASSERT_TRUE(Load(*quad, "00 B0 01 07  00 00 00 3F  CD CC CC 3D  01 DE CA FA"));
    // The chunk with the separate size is written only while m_OldSize differs from kNoSize, so
    // saving before the first draw doesn't lose it.
    EXPECT_GT(Save(*quad).size(), 168u) << "kept until then";
    Root->AddControl(*quad);
    Frame(), Frame();
    EXPECT_EQ(quad->GetSize(), (GmVec2{ 0.5f, 0.1f }));
}
