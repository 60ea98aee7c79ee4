/*
 * Checks how CPlugTreeGenText breaks, limits, aligns, indents and squeezes text, and where the
 * areas of its links end up. The fixture joins a font of unit squares, the generator and the node
 * that receives the text, so that expected widths can be counted in characters. Tests set fields
 * of the generator, build the text and read the result back from the node: characters from texture
 * coordinates, placement from boxes and row locations. Within a test, settings carry over from one
 * step to the next.
 */
#include "plug/model/tree_gen_text.h"

#include "plug/font/font_bitmap.h"
#include "plug/font/url_links.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual.h"

#include <gtest/gtest.h>

namespace {

using enum CPlugTreeGenText::EAlignVertical;
using EAcross = CPlugTreeGenText::EAlignHorizontal;

// Every character is a square of size 1, and its texture coordinates hold its code.
class TreeGenText : public testing::Test {
protected:
    TreeGenText()
    {
        const auto addGlyphs = [this](char16_t first, char16_t last) {
            for (u32 c = first; c <= last; ++c)
                m_Font->Glyphs[char16_t(c)] = { 1, { 0, 0, 1, 1 }, { float(c), 0, float(c), 0 } };
        };
        // Ends at 'z', so no glyph is added for the bar that Lines() puts behind each row.
        addGlyphs(u' ', u'z');
        addGlyphs(u'\u3000', u'\u9FFF'); // Chinese and Japanese
        // IsOfEastAsia leaves this range out, so Korean text breaks at blanks and separators, as
        // Latin text does.
        addGlyphs(u'\uAC00', u'\uD7A3'); // Korean
        addGlyphs(u'\uFF01', u'\uFF5E');
        m_Text->Font = m_Font.Get();
        // With both at 1, a character is 1 wide and rows are 1 apart, so ClipLength counts
        // characters.
        m_Text->Height = m_Text->RatioXY = 1;
        m_Node->SetGenerator(m_Text.Get(), false);
    }

    // Returns the lines that are shown, each with a bar at its end.
    std::string Lines()
    {
        m_Node->Generate(true);
        std::string shown;
        // Relies on the tree that BuildLines makes, with rows between the node and the glyphs.
        // BuildSingleLine makes no rows, so its text cannot be read this way.
        for (const auto& line : m_Node->GetChilds()) {
            for (const auto& glyphs : line->GetChilds()) {
                const auto uvs = glyphs->Visual->FindVertexData<GmVec2>(TexCoordUsage(0));
                // A glyph has four vertices. Its texture rectangle is a single point, so the first
                // vertex already tells the code.
                for (u32 i = 0; i < glyphs->Visual->GetVertexCount(); i += 4)
                    shown += ToUtf8(CFastStringInt(1, char16_t(uvs[i].x)));
            }
            shown += '|';
        }
        return shown;
    }
    GmRect Bounds() // the box around the text, relative to the node's location
    {
        m_Node->Generate(true);
        const GmVec3 low = m_Node->BBox.Min() - m_Node->Location.Transl,
                     high = m_Node->BBox.Max() - m_Node->Location.Transl;
        return { low.x, low.y, high.x, high.y };
    }

    const CMwNodRef<CPlugFontBitmap> m_Font = new CPlugFontBitmap;
    const CMwNodRef<CPlugTreeGenText> m_Text = new CPlugTreeGenText;
    const CMwNodRef<CPlugTree> m_Node = new CPlugTree;
};

} // namespace

TEST_F(TreeGenText, WrapsAndLimitsLines)
{
    constexpr const char16_t* kFive = u"aaa bbb ccc ddd eee";
    // "abcdefgh " is 9 wide in a room of 6 and its row is empty, so GetFittingSize cuts it after 6
    // characters, and "gh " shares the next row with "i". In "a bcdefgh" the row already holds "a
    // ", so the long word first moves to a new row and is cut there.
    const struct {
        const char16_t* Text;
        const char* Lines;
        u32 LineCount, MaxLine = 0;
        CPlugTreeGenText::EAlignVertical Align = Top;
        u32 ClipLineMin = 0, ClipLineMax = CPlugTreeGenText::kNoEndLine;
        bool TakesRest = false;
    } cases[] = {
        { u"abc, def", "abc, |def|", 2 },
        { u"a-b/c", "a-b/c|", 1 },
        { u"a\n\nb\n", "a||b|", 3 },
        { u"abcdefgh i", "abcdef|gh i|", 2 },
        { u"abcdef gh", "abcdef|gh|", 2 },
        { u"ab $l[x.y/z]cdefghij$l", "ab |cdefgh|ij|", 3 },
        { u"abc defg\nh", "abc |defg|h|", 3 },
        { u"a bcdefgh\ni", "a |bcdefg|h|i|", 4 },
        { u"a $l[x.y/z]bc$l d", "a bc d|", 1 },
        { kFive, "aaa |bbb |", 5, 2 },
        { kFive, "ddd |eee|", 5, 2, Bottom },
        { kFive, "aaa |bbb cc|", 2, 2, Top, 0, CPlugTreeGenText::kNoEndLine, true },
        { kFive, "bbb |ccc |", 5, 0, Bottom, 1, 2 },
        { kFive, "bbb |", 5, 0, Top, 1, 2 },
        { kFive, "aaa |bbb |", 5, 0, Top, 2, 2 },
        { kFive, "ddd |eee|", 5, 2, Bottom, 3, 4 },
    };
    m_Text->ClipLength = 6;
    for (const auto& each : cases) {
        SCOPED_TRACE(&each - cases);
        m_Text->Text = each.Text;
        // All cases share one generator, so a field that is not set here would keep the value of
        // the case before.
        m_Text->MaxLine = each.MaxLine;
        m_Text->AlignVertical = each.Align;
        m_Text->ClipLineMin = each.ClipLineMin;
        m_Text->ClipLineMax = each.ClipLineMax;
        m_Text->LastLineTakesRest = each.TakesRest;
        EXPECT_EQ(Lines(), each.Lines);
        // The count comes from BreakLines(0), so rows hidden by MaxLine or the clip range still
        // count: 5 for kFive. With LastLineTakesRest it is 2, because the second row takes in all
        // remaining words.
        EXPECT_EQ(m_Text->GetLineCount(), each.LineCount);
    }
    // Height 2 times ratio 0.5 makes each of the 8 characters 1 wide. The text runs towards -x,
    // hence the box from -8 to 0.
    CreateTextTree(*m_Node, u"one line", m_Font.Get(), { 2, 0.5f }, { 1, 1, 1, 1 });
    EXPECT_EQ(Bounds(), (GmRect{ -8, 0, 0, 2 }));
    m_Node->SetGenerator(m_Text.Get(), true);
    m_Text->Font = nullptr;
    EXPECT_EQ(Lines(), "");
    // This is 0 only because MaxLine is not kSingleLine here; a single line counts as 1 even
    // without a font.
    EXPECT_EQ(m_Text->GetLineCount(), 0u);
}

// A line may end between Chinese or Japanese characters, but punctuation stays with the character that it belongs to.
TEST_F(TreeGenText, WrapsChineseAndJapanese)
{
    m_Text->ClipLength = 6;
    // The default is kSingleLine, which would never wrap.
    m_Text->MaxLine = 0;
    const std::pair<const char16_t*, const char*> cases[] = {
        { u"我们今天一起去吃饭，好吗？", "我们今天一起|去吃饭，好|吗？|" },
        { u"他们都说「好」。", "他们都说|「好」。|" },
        { u"ab漢字abcdef", "ab漢字|abcdef|" },
        { u"가나 다라마바사", "가나 |다라마바사|" },
        { u"漢字ab5$$で字", "漢字ab5$|で字|" },
    };
    for (const auto& [text, lines] : cases) {
        m_Text->Text = text;
        EXPECT_EQ(Lines(), lines);
    }
}

TEST_F(TreeGenText, AlignsTextRelativeToItsNode)
{
    m_Node->SetLocation({ {}, { 30, 40, 0 } });
    m_Font->BBoxCapitalMin = { 0, 0 };
    // VCenter2 moves the line by half the sum of both heights: (0 + 0.75) / 2 = 0.375 down.
    m_Font->BBoxCapitalMax = { 1, 0.75f };
    m_Text->Text = u"ab cd";
    const struct {
        u32 MaxLine;
        float ClipLength;
        EAcross Across;
        CPlugTreeGenText::EAlignVertical Align;
        GmRect Bounds;
    } cases[] = {
        { 0, 4, EAcross::None, None, { -3, -1, 0, 1 } },
        { 0, 4, EAcross::Left, Top, { -3, -2, 0, 0 } },
        { 0, 4, EAcross::HCenter, VCenter2, { -1.5f, -1, 1.5f, 1 } },
        { 0, 4, EAcross::Right, Bottom, { 0, 0, 3, 2 } },
        { CPlugTreeGenText::kSingleLine, 9, EAcross::Left, Top, { -5, -1, 0, 0 } },
        { CPlugTreeGenText::kSingleLine, 1, EAcross::Left, Top, { -1, -1, 0, 0 } }, // shows two characters, squeezed
        { CPlugTreeGenText::kSingleLine, 2.5f, EAcross::HCenter, VCenter, { -1.25f, -0.25f, 1.25f, 0.75f } },
        { CPlugTreeGenText::kSingleLine, 2.5f, EAcross::Right, VCenter2, { 0, -0.375f, 2.5f, 0.625f } },
    };
    // With ClipLength 1, the 5 characters are first clipped at width 2, then scaled by 1 / 2. With
    // 2.5 the clip width is 5, so all of them stay, at half their width.
    for (const auto& each : cases) {
        m_Text->MaxLine = each.MaxLine;
        m_Text->ClipLength = each.ClipLength;
        m_Text->AlignHorizontal = each.Across;
        m_Text->AlignVertical = each.Align;
        EXPECT_EQ(Bounds(), each.Bounds) << &each - cases;
    }
    m_Text->Text = u"  ab"; // the blanks at the start do not move the text away from the right edge
    // Still uses the last case: a single line aligned Right. Since +x is on the left, the right
    // edge is XMin.
    EXPECT_EQ(Bounds().XMin, 0);
}

// Rows that continue a line are indented. Otherwise the rest of a player's line could look like somebody else's line.
TEST_F(TreeGenText, CanIndentWrappedLines)
{
    // Must be above 4 times Height, or GetIndent returns 0. The indent is 1, so continued rows
    // have room for 4 characters: "cdef" fits, "cdefg" leaves "g" for another row.
    m_Text->ClipLength = 5;
    m_Text->MaxLine = 0;
    m_Text->IndentsWrappedLines = true;
    for (const EAcross across : { EAcross::None, EAcross::Left })
        for (const auto& [text, wanted] :
             { std::pair(u"ab cdef\nhi", std::vector<float>{ 0, -1, 0 }), { u"ab cdefg\nhi", { 0, -1, -1, 0 } } }) {
            m_Text->Text = text;
            m_Text->AlignHorizontal = across;
            m_Text->Generate(*m_Node);
            std::vector<float> starts;
            // The indent is applied after the alignment, so Left does not cancel it.
            for (const auto& row : m_Node->GetChilds()) starts.push_back(row->Location.Transl.x);
            EXPECT_EQ(starts, wanted) << ToUtf8(text);
        }
}

TEST_F(TreeGenText, LinkAreasMatchTheShownText)
{
    CUrlLinks links;
    m_Text->Text = u"a$l[to]b c$l";
    m_Text->ClipLength = 3;
    m_Text->MaxLine = 0;
    m_Text->GenerateWithLinks(*m_Node, &links);
    // The rows are "ab " and "c", and the link covers a part of both, so each row has its own
    // area.
    ASSERT_EQ(links.GetLinkAreas().size(), 2u);
    EXPECT_EQ(links.GetLinkAreas()[1].Tree, m_Node->GetChilds()[1].Get());

    // Only the second line is shown now. The link begins in the hidden first line, but its part in the second line must
    // be found each time that the text is built.
    m_Text->ClipLineMin = 1;
    m_Text->ClipLineMax = 2;
    for (u32 i = 0; i < 3; ++i) {
        links.Begin(m_Node.Get());
        m_Text->GenerateWithLinks(*m_Node, &links);
        EXPECT_TRUE(links.End());
        ASSERT_EQ(links.GetLinkAreas().size(), 1u);
        EXPECT_EQ(links.GetLinkAreas()[0].Target, u"to");
    }

    m_Text->ClipLength = 2;
    m_Text->MaxLine = CPlugTreeGenText::kSingleLine;
    m_Text->AlignHorizontal = EAcross::Right;
    // The second run shows that areas of the first are replaced, not added to.
    for (u32 i = 0; i < 2; ++i) m_Text->GenerateWithLinks(*m_Node, &links);
    ASSERT_EQ(links.GetLinkAreas().size(), 1u);
    // The 4 characters are squeezed by 0.5 and moved by 2. The link spans -4 to -1 before that,
    // which becomes 0 to 1.5.
    EXPECT_EQ(links.GetLinkAreas()[0].Rect, (GmRect{ 0, 0, 1.5f, 1 }));
}
