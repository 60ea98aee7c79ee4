/*
 * Tests the writer by its exact output, and the reader with a table of bindings that fill a
 * struct. One text is read at every possible length, since the reader has to tell an incomplete
 * text from a wrong one. Further cases check where syntax errors are reported and how an end tag
 * without its start is taken.
 */
#include "xml/reader.h"
#include "xml/writer.h"

#include <gtest/gtest.h>

namespace {

struct SFriend {
    CFastString Name, Show = "?", Other;
    s32 Level = 0;
    bool IsAway = true;
};

// The binding without a name comes first on purpose: a named one further down must still win.
constexpr XmlBinding<SFriend> kFriend[] = {
    { nullptr, [](XmlReader& reader, SFriend& target) { target.Other += reader.GetName(); } },
    { "name", XmlText<&SFriend::Name> },
    { "show", XmlText<&SFriend::Show> },
    { "level", XmlNumber<&SFriend::Level, 1, 10> },
    { "away", XmlFlag<&SFriend::IsAway> },
};

CFastString Written()
{
    CFastString xml;
    XmlWriter writer(xml);
    writer.WriteDeclaration("1.0", "utf-8", true);
    writer.OpenStartTag("friend");
    writer.WriteAttribute("id", "\"1\" & 'a'");
    writer.CloseStartTag(XmlWriter::Block);
    writer.StartElement("name", XmlWriter::NoInnerBreaks);
    writer.WriteEscaped("<x> & y");
    writer.EndElement(XmlWriter::NoInnerBreaks);
    writer.EndElement(XmlWriter::Block);
    return xml;
}

TEST(XmlStream, WritesIndentedAndEscapedElements)
{
    EXPECT_EQ(Written(), "<?xml version=\"1.0\" encoding=\"utf-8\" standalone=\"yes\"?>\n"
                         "<friend id=\"&quot;1&quot; &amp; &apos;a&apos;\">\n"
                         "\t<name>&lt;x&gt; &amp; y</name>\n"
                         "</friend>\n");
}

TEST(XmlStream, ReadsElementsOnlyWhenComplete)
{
    // Much of this could mislead a reader: tags in a comment and in CDATA, ">" within an
    // attribute, blanks around "=", an unknown entity, and a `name` inside an element that is to
    // be skipped.
    const CFastString text =
        "<?xml version='1.0'?><!DOCTYPE a [<!ENTITY b 'c'>]><!-- <no> -->\n"
        "<friend id = \"&quot;1>\"\n b='2'><show/>\r\n<level>42</level><skipped a='/'><name>no</name>"
        "</skipped><name>a &amp; &x; <![CDATA[<b>]]></name><away>TRUE</away></friend>";
    for (size_t size = 0; size <= text.size(); ++size) {
        SCOPED_TRACE(size);
        SFriend read;
        XmlReader reader(std::string_view(text).substr(0, size));
        try {
            // No element is open yet, so the end of the input is no error here.
            if (!reader.ReadElement()) continue; // the text ends before <friend>
            EXPECT_EQ(reader.GetAttribute("id"), "\"1>");
            reader.Parse<SFriend>(kFriend, read);
            // Parse may return only for the whole text. Even if just the last ">" is missing, it
            // has to throw.
            EXPECT_EQ(size, text.size());
        } catch (const XML::ParseException& error) {
            EXPECT_EQ(error.Code, XML::ParseException::PrematureEof);
            EXPECT_LT(size, text.size());
            continue;
        }
        EXPECT_EQ(read.Name, "a & &x; <b>");
        // The default is "?", so the empty tag must have overwritten it.
        EXPECT_EQ(read.Show, "");
        // The text says 42, and the binding limits it to 10.
        EXPECT_EQ(read.Level, 10);
        // "TRUE" is neither "True" nor "true", so it counts as false.
        EXPECT_FALSE(read.IsAway);
        EXPECT_EQ(read.Other, "skipped");
    }
}

TEST(XmlStream, ReportsLineAndColumnOfSyntaxErrors)
{
    const struct {
        const char* Text;
        u32 Line, Column;
    } cases[] = { { "<a>\n <>", 2, 3 }, { "<a b>", 1, 4 }, { "<a b=c>", 1, 6 }, { "<a / >", 1, 6 }, { "<!x>", 1, 1 } };
    // Lines and columns count from 1. In "<a b>" the error is at the start of the attribute, in
    // "<a b=c>" at the value without quotes.
    for (const auto& [text, line, column] : cases) {
        SCOPED_TRACE(text);
        try {
            XmlReader reader(text);
            while (reader.ReadElement()) {
            }
            // Reached only if the reader accepts the whole text.
            ADD_FAILURE();
        } catch (const XML::ParseException& error) {
            EXPECT_EQ(error.Code, XML::ParseException::NotWellFormed);
            EXPECT_EQ(error.Line, line);
            EXPECT_EQ(error.Column, column);
        }
    }
}

// The input may begin with the end of an element that was opened earlier. Elements that are opened within the input
// must still have their ends.
TEST(XmlStream, AcceptsTheEndTagOfAnEarlierElement)
{
    XmlReader reader("</stream><a>");
    // The end tag closes nothing that this reader has opened. It makes the call return false, and
    // reading goes on behind it.
    EXPECT_FALSE(reader.ReadElement());
    EXPECT_TRUE(reader.ReadElement());
    // `a` is open and the input ends before its end tag, so leaving it fails.
    EXPECT_THROW(reader.Skip(), XML::ParseException);
}

} // namespace
