/*
 * Checks how links are resolved against a folder and how ranks are written, in English, without a
 * translation and with one.
 */
#include "control/text/relative_url.h"

#include "control/text/ordinal.h"
#include "core/text/i18n.h"

#include <gtest/gtest.h>

TEST(RelativeUrls, StartAtTheFolderOfTheirPage)
{
    const struct {
        const char *Base, *Link, *Resolved;
    } cases[] = {
        { "a/b/c/", "../../x.xml", "a/x.xml" },  { "a/b/c/", "./../x", "a/b/x" },
        { "a/b/", ".hidden", ".hidden" },        { "", "../x", "../x" },
        { "http://h/a/", "../x", "http://h/x" }, { "http://h/a/", "../../../x", "http://h/x" },
        { "http://h/a/", "/a//b\r\n", "/a/b" },  { "a/", "../../x", "x" },
    };
    for (const auto& [base, link, resolved] : cases) {
        CFastString url = link;
        ResolveRelativeUrl(base, &url);
        EXPECT_EQ(url, resolved) << base << ' ' << link;
    }
    // A link of two characters is too short for the wide function, so "./" stays; the accented one
    // shows that the way through UTF-8 keeps other characters.
    CFastStringInt wide = u"./", accent = u"./\u00E9";
    ResolveRelativeUrlWide("a/", &wide);
    ResolveRelativeUrlWide("a/", &accent);
    EXPECT_EQ(wide, u"./");
    EXPECT_EQ(accent, u"a/\u00E9");
}

TEST(Ordinals, AreEnglishUnlessTranslated)
{
    // The language is shared by the whole process, so it is copied here and put back at the end,
    // or later tests would run with French texts.
    const CClassicI18n before = CClassicI18n::s_Instance;
    CClassicI18n::s_Instance.SetDictionary({}, "EN-us");
    const std::pair<u32, const char16_t*> cases[] = {
        { 0, u"0th" },   { 1, u"1st" },     { 2, u"2nd" },        { 11, u"11th" },
        { 23, u"23rd" }, { 111, u"111th" }, { 1001, u"1 001st" },
    };
    for (const auto& [number, text] : cases) EXPECT_EQ(FormatOrdinal(number), text);
    EXPECT_EQ(FormatOrdinal(1001, true), u"1 001");
    CClassicI18n::s_Instance.SetDictionary({}, "fr");
    EXPECT_EQ(FormatOrdinal(22), u"22nd") << "all texts are English";
    CClassicI18n::s_Instance.SetDictionary({ { u"1st", u"1er" }, { u"%1th", u"%1e" } }, "fr");
    EXPECT_EQ(FormatOrdinal(1), u"1er");
    // Only 1 to 3 have texts of their own; 21 uses the pattern, where English would give "21st".
    EXPECT_EQ(FormatOrdinal(21), u"21e");
    CClassicI18n::s_Instance = before;
}
