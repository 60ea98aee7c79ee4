/*
 * Loads short documents from memory and compares the resulting tree, the bytes it saves or its
 * error code with what is expected. The cases touch the stages that LoadFromMemory runs in order:
 * finding the document's end, unifying line ends, repairing letters and ampersands, then parsing.
 * XmlFindEnd and XmlParseColor are also called directly. SaveXml supports the round trips by
 * writing a tree into a memory buffer.
 */
#include "core/text/xml_tree.h"

#include <gtest/gtest.h>

#include <cstring>

static std::string SaveXml(const CXmlTree& document)
{
    CClassicBufferMemory buffer;
    EXPECT_TRUE(document.SaveToBuffer(buffer));
    return { buffer.Bytes.begin(), buffer.Bytes.end() };
}

TEST(XmlTree, KeepsTextsAndTheUtf8Mark)
{
    const std::string mark(kUtf8Mark);
    CXmlTree document;
    ASSERT_TRUE(document.LoadFromMemory(
        mark + "<a on=\"Yes\" off='no' none=''> x\r\r\ny<!-- c --><b/><![CDATA[<z>]]>&amp;\xC3\xA9</a>"));
    const TiXmlElement* root = document.RootElement();
    // The first \r stands alone and becomes \n, the second is dropped in favour of the \n behind
    // it, so two line feeds remain. CDATA counts as text, while the comment and <b/> add nothing.
    EXPECT_EQ(XmlReadElementText(root), " x\n\ny<z>&\xC3\xA9");
    EXPECT_EQ(XmlReadElementTextInt(root), u" x\n\ny<z>&\u00E9");
    EXPECT_TRUE(XmlReadAttributeBool(root, "on", false));
    EXPECT_FALSE(XmlReadAttributeBool(root, "off", true));
    // An empty value gives the default, whereas "no" is false even if the default is true.
    EXPECT_TRUE(XmlReadAttributeBool(root, "none", true));
    EXPECT_EQ(XmlReadElementText(nullptr), "");

    ASSERT_TRUE(document.LoadFromMemory(mark + "<a><b/></a>"));
    EXPECT_EQ(SaveXml(document), mark + "<a>\n\t<b />\n</a>\n");
    // Reuses the document on purpose: each load sets m_HasUtf8Mark anew, so no mark is left over
    // from the one before.
    ASSERT_TRUE(document.LoadFromMemory("<a/>"));
    EXPECT_EQ(SaveXml(document), "<a />\n");
}

// Authors of pages often write "&" as it is, which web browsers accept.
TEST(XmlTree, KeepsAmpersandsThatStandForThemselves)
{
    CXmlTree document;
    ASSERT_TRUE(
        document.LoadFromMemory("<a url='map?id=3&dl=1&amp;lt=&#50;&#;'>R&D &lt;&<!-- & --><![CDATA[&]]>&</a>"));
    // References are decoded once: &amp;lt ends as &lt and not as <. &#50; is the digit 2, but &#;
    // has no digits, so its ampersand is kept as text.
    EXPECT_STREQ(document.RootElement()->Attribute("url"), "map?id=3&dl=1&lt=2&#;");
    EXPECT_EQ(XmlReadElementText(document.RootElement()), "R&D <&&&");
    EXPECT_NE(SaveXml(document).find("<!-- & -->"), std::string::npos);
}

TEST(XmlTree, ReadsCharacterReferencesInAnyEncoding)
{
    const std::pair<const char*, const char*> cases[] = {
        { "", "\xC3\xA9" },
        { "<?xml version='1.0'?>", "\xC3\xA9" },
        { "", "\xE9" },         // old programs wrote Latin-1 without saying so
        { "", "\xC3\xA9\xC3" }, // the text ends in the middle of a letter
        { "<?xml version='1.0' encoding='ASCII'?>", "" },
        { "<?xml version='1.0' encoding='ISO-8859-1'?>", "\xE9" },
        { "<?xml version='1.0' encoding='UTF-8'?>", "\xC3\xA9\xFF" }, // the last byte is broken, and is left out
    };
    for (const auto& [declaration, letter] : cases) {
        CXmlTree document;
        // The parser is told UTF-8 whatever the declaration says, so &#233; becomes C3 A9 in each
        // case. Only the raw bytes in letter are read according to the declaration.
        ASSERT_TRUE(document.LoadFromMemory(std::string(declaration) + "<a b='&#233;'>&#x2605;" + letter + "</a>"));
        EXPECT_STREQ(document.RootElement()->Attribute("b"), "\xC3\xA9") << declaration;
        EXPECT_EQ(XmlReadElementTextInt(document.RootElement()), *letter ? u"\u2605\u00E9" : u"\u2605") << declaration;
    }
}

TEST(XmlTree, RefusesWhatItCannotParse)
{
    std::string deep, wide = "<a";
    // The quoted /> must not pass for the end of an empty element, or the depth would never grow.
    for (int i = 0; i < 200000; ++i) deep += "<a b='/>'>";
    for (int i = 0; i < 100000; ++i) wide += " a" + std::to_string(i) + "=''";
    // A stray </a> leaves the depth at 0 instead of -1, so the levels behind it are counted in
    // full. The two <? cases are refused for a second '<' and for an odd number of quotation marks
    // before the first '>'.
    const struct {
        std::string Text;
        int Error;
    } cases[] = {
        { "", TiXmlBase::TIXML_ERROR_DOCUMENT_EMPTY },
        { "<a>\x01</a>", TiXmlBase::TIXML_ERROR_PARSING_UNKNOWN },
        { "<a>", TiXmlBase::TIXML_ERROR_READING_ELEMENT_VALUE },
        { "<a>\xEF", TiXmlBase::TIXML_ERROR_READING_ELEMENT_VALUE },
        { deep, TiXmlBase::TIXML_ERROR_PARSING_UNKNOWN },
        { wide + "/>", TiXmlBase::TIXML_ERROR_PARSING_UNKNOWN },
        { "</a><!-- <a> -->" + deep, TiXmlBase::TIXML_ERROR_PARSING_UNKNOWN },
        { "<?b <!-- ?>" + deep, TiXmlBase::TIXML_ERROR_PARSING_UNKNOWN },
        { "<?xml b='>' <!-- '?>" + deep, TiXmlBase::TIXML_ERROR_PARSING_UNKNOWN },
    };
    for (const auto& [text, error] : cases) {
        CXmlTree document;
        EXPECT_FALSE(document.LoadFromMemory(text)) << text.substr(0, 20);
        EXPECT_EQ(document.ErrorId(), error);
    }
}

TEST(XmlTree, FindsWhereTheDocumentEnds)
{
    // Each row holds a document and the bytes put behind it. Blanks after the last tag still
    // belong to the document, several roots may follow each other, and an unclosed <a> extends it
    // to the end of the text.
    const char* const cases[][2] = {
        { "<a><b/><!-- </a> -->x</a> \n", ";1;<<<" },
        { "<?xml version='1.0'?><a b='/>'/>", "x<a>" },
        { "<a/><b/><!-- c -->", ";" },
        { "<a><b></b>;", "" },
        { "</b><a>x</a>", ";" },
    };
    for (const auto& [xml, rest] : cases) EXPECT_EQ(XmlFindEnd(std::string(xml) + rest), strlen(xml)) << xml;
}

TEST(XmlTree, ParsesHexColours)
{
    GmVec4 color;
    EXPECT_TRUE(XmlParseColor("F08", &color));
    // Each digit is multiplied by 17, so 8 becomes 136, which is 0x88. Without a fourth digit,
    // alpha is 1.
    EXPECT_EQ(color, (GmVec4{ 1, 0, float(0x88) / 255, 1 }));
    EXPECT_TRUE(XmlParseColor("0000", &color));
    EXPECT_EQ(color, GmVec4());
    for (const char* text : { "", "F0", "x00" }) EXPECT_FALSE(XmlParseColor(text, &color));
}
