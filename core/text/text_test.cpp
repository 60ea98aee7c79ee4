/*
 * Checks how texts are stored in archives, how they are converted between encodings, including
 * broken input, and the helpers that match, split, replace and trim.
 */
#include "core/archive.h"
#include "core/text/encode.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(Texts, AreStoredWithAUtf8MarkUnlessAscii)
{
    const struct {
        const char16_t* Text;
        const char* Stored;
    } cases[] = {
        { u"", "00 00 00 00" },
        { u"Ab", "02 00 00 00  41 62" },
        { u"\u00E9", "05 00 00 00  EF BB BF C3 A9" },
        // Each half of a surrogate pair is stored by itself, as in old files.
        { u"\U0001F600", "09 00 00 00  EF BB BF  ED A0 BD  ED B8 80" },
    };
    for (const auto& [text, stored] : cases) {
        SCOPED_TRACE(stored);
        CFastStringInt value = text;
        CClassicBufferMemory buffer;
        CClassicArchive(buffer, CClassicArchive::Writes).DoStringInt(&value);
        EXPECT_EQ(ToHex(buffer.Bytes), ToHex(Hex(stored)));
        buffer.Close();
        CFastStringInt back;
        CClassicArchive(buffer, CClassicArchive::Reads).DoStringInt(&back);
        EXPECT_EQ(back, text);
        // Also takes the text through ToUtf8, which needs no mark and joins the surrogate pair
        // again.
        EXPECT_EQ(FromUtf8(ToUtf8(back)), text);
    }
}

TEST(Texts, ToUtf8ReplacesLoneSurrogates)
{
    const char16_t cut[] = { u'a', 0xD83D, u'b', 0 };
    // EF BF BD is the replacement character U+FFFD. The literal is split because the 'b' would
    // otherwise count as a digit of the escape before it.
    EXPECT_EQ(ToUtf8(cut), "a\xEF\xBF\xBD"
                           "b");
}

TEST(Texts, WidenReadsUtf8OnlyAfterItsMark)
{
    EXPECT_EQ(Widen("\xEF\xBB\xBF"
                    "A\xC3\xA9"),
              u"A\u00E9");
    EXPECT_EQ(Widen("A\xC3\xA9"), u"A\u00C3\u00A9");
    // The length is given because the text holds a null character. The 01 is dropped, and the 'c'
    // behind the null must not appear.
    EXPECT_EQ(Widen(std::string_view("a\x01"
                                     "b\0c",
                                     5)),
              u"ab");
}

TEST(Texts, BrokenUtf8IsSkipped)
{
    const struct {
        const char* Bytes;
        const char16_t* Text;
    } cases[] = {
        { "\xC3"
          "A",
          u"" },           // the letter after a broken lead byte is dropped with it
        { "\xC3,", u"," }, // a punctuation mark after a broken lead byte stays
        { "\xE0\x80\x80", u"" },
        { "a\xF0\x9F\x98", u"a" }, // the text ends within a character
        { "\xF4\x90\x80\x80z", u"z" },
    };
    for (const auto& [bytes, text] : cases) EXPECT_EQ(FromUtf8(bytes), text) << BytesToHex(bytes);
}

TEST(Texts, NarrowingReplacesWhatDoesNotFit)
{
    // FE is the highest character that is kept.
    EXPECT_EQ(ToLatin1(u"\u00FE\u00FF\u0100"), "\xFE__");
    EXPECT_EQ(ToAscii(u"a\u0080"), "a_");
    CFastString marked = "\xEF\xBB\xBF\xC3\xA9t", unmarked = "\xC3\xA9t", name = "My rock.3ds";
    EXPECT_TRUE(FoldToAscii(marked, '_'));
    EXPECT_EQ(marked, "_t");
    EXPECT_TRUE(FoldToAscii(unmarked, '_'));
    // Without the mark, each of the two bytes of the letter is replaced, so there are two '_'
    // where the marked text has one.
    EXPECT_EQ(unmarked, "__t");
    // False, because the blank had to be removed.
    EXPECT_FALSE(KeepIdentifierChars(name, 0));
    EXPECT_EQ(name, "Myrock.3ds");
}

TEST(Texts, MatchWildcards)
{
    const struct {
        const char *Text, *Pattern;
        bool Matches;
    } cases[] = {
        { "abc", "a?c", true },
        { "ab", "ab?", false },
        { "", "*", true },
        { "x", "", true },
        { "abcd", "a*d", true },
        { "abcd", "a*c", false },
        { "Rock.3DS", "*.3ds", true },
    };
    for (const auto& [text, pattern, matches] : cases)
        EXPECT_EQ(MatchWildcard(text, pattern, false), matches) << pattern;
    EXPECT_FALSE(MatchWildcard("Rock.3DS", "*.3ds", true));
    // Nearly every 'a' could end each part of the pattern, so a matcher that tries all the
    // combinations would hardly ever finish.
    EXPECT_FALSE(MatchWildcard(std::string(10000, 'a'), "*a*a*a*a*a*a*a*b", true)); // this call must not take long
}

TEST(Texts, SplitAndReplace)
{
    using Texts = std::vector<CFastString>;
    EXPECT_EQ(Split("a,,b,", ",", false), (Texts{ "a", "", "b" }));
    EXPECT_EQ(Split(",a,,b", ",", true), (Texts{ "a", "b" }));
    EXPECT_EQ(Split(u",a,,b", u",", true), (std::vector<CFastStringInt>{ u"", u"a", u"b" }));
    CFastString text = "a-a-a";
    // By default only the first match is replaced, and the new "aa" is not searched again.
    EXPECT_TRUE(Replace(text, "a", "aa"));
    EXPECT_EQ(text, "aa-a-a");
    EXPECT_TRUE(Replace(text, "-", "", 0, kReplaceAll));
    EXPECT_EQ(text, "aaaa");
    EXPECT_EQ(Trim(" \ta b\r\n"), "a b");
    EXPECT_EQ(Trim(" "), "");
}
