/*
 * Checks measuring, cutting, style codes and links on a small font with simple numbers, so that
 * each expected value can be worked out by hand. The fixture sends the font through Save and Load
 * first, so every test here also depends on the font's chunk. Positions are negative because a
 * line runs from x = 0 towards -x.
 */
#include "plug/font/font_bitmap.h"
#include "plug/font/url_links.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

namespace {

constexpr GmVec4 kWhite = { 1, 1, 1, 1 };

// A font whose letters are half as wide as high. A "b" moves closer to an "a" before it. The font was saved and loaded.
class Font : public testing::Test {
protected:
    Font()
    {
        CPlugFontBitmap made;
        for (char16_t letter : std::u16string_view(u"abc$"))
            made.Glyphs[letter] = { 0.5f, { 0, 0, 0.5f, 1 }, { 0.25f, 0, 0.75f, 1 } };
        made.Glyphs[u' '] = { 0.5f, {}, {} };
        made.Kernings[{ u'a', u'b' }] = -0.125f;
        made.FontHeight = 32;
        made.FontAscent = 24;
        EXPECT_TRUE(Load(m_Font, Save(made)));
    }
    // The newest child holds the latest glyphs, since BuildText appends them after the others.
    CPlugVisualQuads2D& Quads() { return static_cast<CPlugVisualQuads2D&>(*m_Node->GetChilds().back()->Visual); }

    CPlugFontBitmap m_Font;
    CMwNodRef<CPlugTree> m_Node = new CPlugTree;
};

TEST_F(Font, MeasuresTextWithoutItsStyleCodes)
{
    // At height 4 and ratio 0.5 a letter is 4 * 0.5 * 0.5 = 1 wide, and the kerning is -0.25, so
    // "ab" takes 1.75 even with a colour code between. "?" and "[" have no glyph and add no width.
    const struct {
        const char16_t *Text, *Shown;
        float Width;
    } cases[] = {
        { u"a c", u"a c", 3 },           { u"ab", u"ab", 1.75f },    { u"a$f00b", u"ab", 1.75f }, { u"$$a$", u"$a", 2 },
        { u"$<$i$0F0c$>$>$z", u"c", 1 }, { u"$h[abc]c$h", u"c", 1 }, { u"a?$l[c", u"a?[c", 2 },
    };
    for (const auto& [text, shown, width] : cases) {
        SCOPED_TRACE(ToUtf8(text));
        EXPECT_EQ(StripStyleCodes(text), shown);
        EXPECT_EQ(m_Font.MeasureText(text, { 4, 0.5f }), width);
    }
    EXPECT_EQ(m_Font.GetAscentRatio(), 0.75f);
}

TEST_F(Font, BuildTextOnceReplacesQuadsAndCutsThemAtMaxWidth)
{
    // This child has another name than the glyphs, so it must survive both calls.
    m_Node->AddChild(new CPlugTree);
    m_Font.BuildTextOnce(m_Node.Get(), u"cccccccc", {}, kWhite);
    // Each character is 1 wide here, so the whole line is 4. The first "c" spans 2 to 3 and is cut
    // in half, the second starts beyond 2.5 and vanishes, and the blank has no quad: two quads
    // remain.
    EXPECT_EQ(m_Font.BuildTextOnce(m_Node.Get(), u"a cc", { { 2 }, 2.5f }, kWhite), 4);
    ASSERT_EQ(m_Node->GetChilds().size(), 2u);
    ASSERT_EQ(Quads().GetVertexCount(), 8u);
    EXPECT_EQ(m_Node->BBox.Min().x, -2.5f);
    EXPECT_EQ(m_Node->BBox.Max().x, 0);
    EXPECT_EQ(m_Node->BBox.Max().y, 2);
    const auto texCoords = Quads().FindVertexData<GmVec2>(TexCoordUsage(0));
    EXPECT_EQ(texCoords[3], (GmVec2{ 0.75f, 1 }));
    EXPECT_EQ(Quads().GetVertexArray()[7].Pos, (GmVec2{ -2.5f, 2 }));
    // Half of the way from 0.25 to 0.75.
    EXPECT_EQ(texCoords[7], (GmVec2{ 0.5f, 1 }));
}

TEST_F(Font, StyleCodesChangeColorsAndEmbossing)
{
    m_Font.BuildTextOnce(m_Node.Get(), u"$f00a$<$0f0$sa$>a$za", {}, { 0, 0, 1, 0.5f });
    // The second quad is the black shadow of the green letter. Alpha stays 0.5 throughout, because
    // colour codes leave it alone.
    const GmVec4 colors[] = {
        { 1, 0, 0, 0.5f }, { 0, 0, 0, 0.5f }, { 0, 1, 0, 0.5f }, { 1, 0, 0, 0.5f }, { 0, 0, 1, 0.5f },
    };
    ASSERT_EQ(Quads().GetVertexCount(), 4 * std::size(colors));
    for (u32 i = 0; i < std::size(colors); ++i) EXPECT_EQ(Quads().GetVertexArray()[4 * i].Color, colors[i]) << i;
}

// A link that begins between "$<" and "$>" ends at the "$>". A link that began before the "$<" then goes on.
TEST_F(Font, LinkBegunInsideStyleBracketsEndsWithThem)
{
    // One target is listed for each area. In the second case the brackets hold no link code, so
    // the link keeps a single area; in the third its return after "$>" opens another. A link
    // without letters has none.
    const struct {
        const char16_t* Text;
        std::vector<CFastStringInt> Targets;
    } cases[] = {
        { u"$<$l[x.y]a$> a", { u"x.y" } },
        { u"$l[x.y]a$<a$>a$l a", { u"x.y" } },
        { u"$l[x.y]a$<$l a$l[z]a$>a$l a", { u"x.y", u"z", u"x.y" } },
        { u"$<a$l$>a", {} },
    };
    for (const auto& [text, targets] : cases) {
        SPlugFontTextState state;
        CUrlLinks links;
        m_Font.BuildText(m_Node.Get(), text, { .Links = &links }, state);
        std::vector<CFastStringInt> found;
        for (const SUrlLink& link : links.GetLinkAreas()) found.push_back(link.Target);
        EXPECT_EQ(found, targets) << ToUtf8(text);
        EXPECT_FALSE(state.Link);
    }
}

TEST_F(Font, LinksContinueOnTheNextLineAndVanishWithTheirTree)
{
    CUrlLinks links;
    SPlugFontTextState state;
    links.Begin(m_Node.Get());
    for (const char16_t* line : { u"a$lcc", u"a$lc$p[there]c" }) {
        m_Font.BuildText(m_Node->AddVisualChild(nullptr), line, { .Links = &links }, state);
        links.OnLineEnd(state);
    }
    EXPECT_TRUE(links.End());
    const std::span<SUrlLink> found = links.GetLinkAreas();
    ASSERT_EQ(found.size(), 3u);
    // The first link runs on to the "a" of the next line, so its target gathers "cc" and "a". Its
    // second area has an empty target of its own.
    EXPECT_EQ(found[0].Target, u"cca");
    EXPECT_EQ(found[0].Rect, (GmRect{ -1.5f, 0, -0.5f, 1 }));
    EXPECT_EQ(found[1].Target, u"");
    EXPECT_EQ(found[1].Rect, (GmRect{ -0.5f, 0, 0, 1 }));
    EXPECT_EQ(found[2].Target, u"there");
    EXPECT_EQ(found[2].Kind, 2u);
    EXPECT_EQ(found[2].Owner.Get(), m_Node.Get());

    links.Begin(nullptr);
    EXPECT_FALSE(links.End());
    // The last two areas both lie on the second line, so they go with its tree and one is left.
    m_Node->DeleteChild(found[2].Tree);
    EXPECT_EQ(links.GetLinkAreas().size(), 1u);
    EXPECT_TRUE(links.RemoveLinksOf(m_Node.Get()));
    EXPECT_TRUE(links.GetLinkAreas().empty());
}

} // namespace
