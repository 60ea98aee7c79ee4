/*
 * Checks how numbers are parsed and formatted, how archives in text form write and read values,
 * and how arguments fill a message. The number tests run twice, once in the "C" locale and once in
 * a locale with a decimal comma, and expect the same results. The suite builds that locale once,
 * SetUp switches to it, and TearDown switches back, so that later tests start from "C". The
 * archive tests let a writer and a reader share one buffer, and compare what comes back with what
 * went in.
 */
#include "core/text/format.h"

#include "core/archive.h"
#include "core/log.h"
#include "tests/fixtures.h"

#include <clocale>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include <gtest/gtest.h>
#include <unistd.h>

// A library may change the program's locale: numbers keep their point all the same. Not every machine has a locale with
// a decimal comma, so one is built here.
class Numbers : public testing::TestWithParam<bool> {
public:
    // The process number keeps test programs that run at the same time from deleting each other's
    // locale.
    static inline const std::string s_Folder = testing::TempDir() + "locales" + std::to_string(getpid()) + '/';

    static void SetUpTestSuite()
    {
        std::filesystem::create_directories(s_Folder);
        std::ofstream(s_Folder + "source") << "LC_NUMERIC\ndecimal_point \",\"\nthousands_sep \".\"\ngrouping 3;3\n"
                                              "END LC_NUMERIC\n";
        const std::string build = "localedef --quiet -c -i " + s_Folder + "source -f UTF-8 " + s_Folder + "comma";
        // localedef reports a failure, because the source leaves out most categories, but still builds the locale.
        (void)!std::system(build.c_str());
        // setlocale looks for "comma" in this folder, so the variable must be set before the first
        // SetUp.
        setenv("LOCPATH", s_Folder.c_str(), 1);
    }
    static void TearDownTestSuite()
    {
        unsetenv("LOCPATH");
        std::filesystem::remove_all(s_Folder);
    }

    void SetUp() override
    {
        // Without the parameter the program stays in the "C" locale, in which it starts.
        if (!GetParam()) return;
        // If this fails, the test body is skipped, but TearDown still runs.
        ASSERT_TRUE(std::setlocale(LC_ALL, "comma")) << "is the package locales installed?";
        // Makes sure that the comma is really in force. Otherwise the run "WithComma" would pass
        // without testing anything.
        ASSERT_STREQ(std::localeconv()->decimal_point, ",");
    }
    void TearDown() override { std::setlocale(LC_ALL, "C"); }
};
INSTANTIATE_TEST_SUITE_P(Locale, Numbers, testing::Bool(),
                         [](const auto& info) { return info.param ? "WithComma" : "Plain"; });

// Each failure must also overwrite the 5 with 0. "1d2" is 1 times 10 to the power of 2, thus 100.
// "1e-60" is too small for a float and counts as a failure. "2,5" ends at the comma in both
// locales and gives 2, even where the locale would read 2.5.
TEST_P(Numbers, ParseRealReadsTheNumberAtTheStart)
{
    const struct {
        const char* Text;
        bool IsReal;
        float Value;
    } cases[] = {
        { "0.0", true, 0 },    { "-0e5", true, 0 },       { ".", true, 0 },      { "1d2", true, 100 },
        { "nan", false, 0 },   { "inf", false, 0 },       { "0x10", false, 0 },  { "abc", false, 0 },
        { "-", false, 0 },     { "e5", false, 0 },        { "", false, 0 },      { "+ 1 .5", true, 1.5f },
        { "12abc", true, 12 }, { "-.5E-1", true, -.05f }, { "1e-60", false, 0 }, { "2,5", true, 2 },
    };
    for (const auto& [text, isReal, value] : cases) {
        float parsed = 5;
        EXPECT_EQ(ParseReal(text, &parsed), isReal) << text;
        EXPECT_EQ(parsed, value) << text;
    }
}

TEST_P(Numbers, WholeNumbersAreParsedWithinTheirRange)
{
    u32 natural = 5;
    s32 integer = 5;
    // 4294967296 is one more than a u32 can hold, so the result stays at the highest value.
    EXPECT_TRUE(ParseNatural("4294967296", &natural));
    EXPECT_EQ(natural, 4294967295u);
    EXPECT_TRUE(ParseNatural("-1", &natural)); // some files hold -1 where a natural number belongs
    EXPECT_EQ(natural, 4294967295u);
    EXPECT_TRUE(ParseNatural("0x1f", &natural, 16));
    EXPECT_EQ(natural, 31u);
    EXPECT_TRUE(ParseInteger("-3000000000", &integer));
    // Written as a difference because 2147483648 does not fit into an int, and the minus sign
    // would be applied only after that.
    EXPECT_EQ(integer, -2147483647 - 1);
    EXPECT_TRUE(ParseInteger("12abc", &integer));
    EXPECT_EQ(integer, 12);
    EXPECT_TRUE(ParseInteger("-1 234", &integer));
    EXPECT_EQ(integer, -1234);
    EXPECT_TRUE(ParseInteger("000", &integer));
    // None of these holds a usable number: a 0 with something behind it fails, and so does a text
    // of nothing but blanks.
    for (const char* none : { "0x", "", " \r\n" }) {
        EXPECT_FALSE(ParseInteger(none, &integer)) << none;
        EXPECT_EQ(integer, 0);
        EXPECT_FALSE(ParseNatural(none, &natural)) << none;
    }
}

TEST_P(Numbers, AreFormattedWithGroupsAndPadding)
{
    // The width counts the sign and the separators: "-1 234 567" has 10 characters, so two blanks
    // fill it up to 12.
    EXPECT_EQ(FormatInteger(-1234567, true, 12), "  -1 234 567");
    // Six digits make two full groups, and no separator may appear between the sign and the first
    // one.
    EXPECT_EQ(FormatInteger(-123456, true), "-123 456");
    EXPECT_EQ(FormatNatural(5, { .MinWidth = 3, .ZeroPad = true }), "005");
    // The width counts digits here, so 1A becomes 001A, and the "0x" comes on top.
    EXPECT_EQ(FormatNatural(0x1A, { .MinWidth = 4, .Hex = true, .Prefix0x = true }), "0x001A");
    EXPECT_EQ(FormatNatural(0x12345678, { .Group = true, .Hex = true, .Prefix0x = true }), "0x1234 5678");
    EXPECT_EQ(Format("%.3g", 0.25), "0.25");
}

// Archives in text form begin a new line for each value. A text may take several lines.
TEST_P(Numbers, ReadBackFromTextArchives)
{
    CClassicBufferMemory buffer;
    CClassicArchive writer(buffer, CClassicArchive::Writes), reader(buffer, CClassicArchive::Reads);
    writer.IsText = reader.IsText = true;
    // Holds the two things that need marking in a text archive, a '|' and a line break, and then a
    // long run without any break.
    CFastString text = "a|b\r\nc";
    text.append(5000, 'x');
    float half = 0.5f, tiny = 1e-7f;
    s32 negative = -5;
    u32 id = 0xFACADE01;
    bool yes = true;
    // DoString takes a pointer, so it works on a copy, and `text` remains for the comparison at
    // the end.
    CFastString line = text;
    writer.DoReal(&half);
    writer.DoReal(&tiny);
    writer.DoInteger(&negative);
    writer.DoNat32Hex(&id);
    writer.DoBool(&yes);
    writer.DoString(&line);
    const std::string stored(buffer.Bytes.begin(), buffer.Bytes.end());
    // A '|' is doubled, and a line break within the text has a '|' before it, which tells it from
    // the one that ends the value. The tiny number has nine significant digits, enough to restore
    // any float exactly. The 56 characters reach up to the second 'x'.
    EXPECT_EQ(stored.substr(0, 56), "0.500000\r\n1.00000001e-07\r\n-5\r\nfacade01\r\nTrue\r\na||b|\r\ncxx");

    buffer.Close();
    // Clears all variables, so that the checks below can only pass with values from the buffer.
    half = tiny = 0, negative = 0, id = 0, yes = false, line.clear();
    reader.DoReal(&half);
    reader.DoReal(&tiny);
    reader.DoInteger(&negative);
    reader.DoNat32Hex(&id);
    reader.DoBool(&yes);
    reader.DoString(&line);
    EXPECT_EQ(half, 0.5f);
    EXPECT_EQ(tiny, 1e-7f);
    EXPECT_EQ(negative, -5);
    EXPECT_EQ(id, 0xFACADE01);
    EXPECT_TRUE(yes);
    EXPECT_EQ(line, text);
}

// Archives in text form keep every real number, also infinity and NaN. A whole number that is too large is read as the
// largest one.
TEST(TextArchives, ReadBackEveryNumber)
{
    const CLogCapture quiet;
    // Puts a line into the buffer without a writer, so that it can hold what a writer would not
    // produce, such as a number that is too large.
    const auto readNatural = [](std::string_view line) {
        CClassicBufferMemory buffer;
        buffer.Bytes.assign(line.begin(), line.end());
        CClassicArchive reader(buffer, CClassicArchive::Reads);
        reader.IsText = true;
        u32 value = 5;
        reader.DoNat32(&value);
        return value;
    };
    EXPECT_EQ(readNatural("4294967296\r\n"), 4294967295u);
    EXPECT_EQ(readNatural("-1\r\n"), 4294967295u);
    EXPECT_THROW(readNatural("many\r\n"), CClassicBufferException);

    for (float real : { HUGE_VALF, -HUGE_VALF, NAN, 3e38f }) {
        CClassicBufferMemory buffer;
        CClassicArchive writer(buffer, CClassicArchive::Writes), reader(buffer, CClassicArchive::Reads);
        writer.IsText = reader.IsText = true;
        writer.DoReal(&real);
        buffer.Close();
        float back = 0;
        reader.DoReal(&back);
        // NaN is not equal to itself, so it needs its own check.
        EXPECT_TRUE(back == real || (std::isnan(back) && std::isnan(real))) << real;
    }
}

TEST(Messages, FillInArgumentsAndEndTheirStyles)
{
    EXPECT_EQ(FormatArgs("%1 of %2", { u"A" }), u"A of <XXX>");
    EXPECT_EQ(FormatArgs("%2%1%1", { u"A", u"B" }), u"BAA");
    // "%%" gives the '%', "%a" is left out, and so is the last '%', which has nothing behind it.
    EXPECT_EQ(FormatArgs("100%%%a%", {}), u"100%");
    const char16_t* const closed[][2] = {
        // a name, and how FormatArgs changes it between "$<" and "$>", so that its styles end with the "$>"
        { u"$f00Ann", u"$f00Ann" },       { u"$<$f00A$>nn", u"$<$f00A$>nn" }, { u"Ann$>$l[x.y]", u"Ann$l[x.y]" },
        { u"$<$f00Ann", u"$<$f00Ann$>" }, { u"$l[$<]$>Ann", u"$l[$<]Ann" },   { u"Ann$", u"Ann" },
        { u"100$$", u"100$$" },           { u"Ann$l[x.y", u"Ann$lx.y" },      { u"Ann$l[[x", u"Ann$lx" },
        { u"Ann$l$>[x", u"Ann$lx" },
    };
    // The format uses the name twice. Between "$<" and "$>" it must appear as `shown`, and behind
    // them it must stay as it was.
    for (const auto& [name, shown] : closed)
        EXPECT_EQ(FormatArgs(u"$<%1$> asks: %1", { name }), u"$<" + CFastStringInt(shown) + u"$> asks: " + name);
}
