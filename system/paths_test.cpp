/*
 * Checks the path and URL functions against literal inputs and expected texts: cleaning by flags,
 * taking paths apart, making them relative and splitting web addresses. The tests share no state
 * and set up no files, so a new case is usually one more row or line.
 */
#include "system/paths.h"

#include <gtest/gtest.h>

TEST(Paths, AreCleaned)
{
    const struct {
        std::u16string_view Path;
        // A sum of EPathFlag values: 22 is kPathSeparators, kPathDrive and kPathQuestion (2 + 4 +
        // 16). 23 adds kPathFolder, 30 adds kPathClimbs, and 39 is 1 + 2 + 4 + 32, a folder that
        // may be in the network.
        u32 Flags;
        std::u16string_view Clean;
    } cases[] = {
        { u"a/b\\\\c", 2, u"a\\b\\c" },
        { u"a<b>.txt", 22, u"a_b_.txt" },
        { u"what?", 22, u"what?" },
        { u"what?", 6, u"what_" },
        { u"x\\.\\y\\..\\z.kvz", 22, u"x\\z.kvz" },
        { u"..\\a\\..\\b", 22, u"a\\b" },
        { u"..\\a\\..\\b", 30, u"..\\a\\..\\b" },
        { u"/a/../../b", 22, u"\\b" },
        { u"C:\\..\\b", 22, u"C:\\b" },
        { u"/home/a", 23, u"\\home\\a\\" },
        { u"/", 23, u"\\" },
        { u"/home/a/.", 23, u"\\home\\a\\" },
        { u"/home/a/..", 23, u"\\home\\" },
        { u"\\\\server\\share\\f", 39, u"\\\\server\\share\\f\\" },
        { u"\\\\server\\share\\f", 22, u"\\server\\share\\f" },
        { u"\\\\server\\share\\f", 2, u"server\\share\\f" },
        { u"///a", 2, u"a" },
        { u"C:\\dir", 22, u"C:\\dir" },
        { u"C:\\dir", 2, u"C_\\dir" },
        { u":data:\\x", 22, u":data_\\x" },
        { u"a\\b", 0, u"a_b" },
        { u"a\\", 1, u"a\\" },
        { u"a\tb\x7F", 0, u"ab" },
        { u"\t..\\x\\.\x1F.\\y", 2, u"x\\y" },
        { u"a b/\u00E9", 64, u"a+b%2f%c3%a9" },
    };
    for (const auto& [path, flags, clean] : cases)
        EXPECT_EQ(ToUtf8(PathSanitize(path, flags)), ToUtf8(clean)) << ToUtf8(path) << " with " << flags;

    // Without kPathLong, 300 letters are cut to 258. 150 is 22 + 128, which adds kPathLong and
    // keeps them all.
    const CFastStringInt longPath(300, u'a');
    EXPECT_EQ(PathSanitize(longPath, 22).size(), 258u);
    EXPECT_EQ(PathSanitize(longPath, 150).size(), 300u);
}

TEST(Paths, AreTakenApart)
{
    const SPathParts box = PathSplit(u"C:/a\\Box.Solid.Kvz");
    EXPECT_EQ(box.Drive, u"C:");
    EXPECT_EQ(box.Folder, u"\\a\\");
    EXPECT_EQ(box.Name, u"Box");
    EXPECT_EQ(box.Extensions, u".Solid.Kvz");
    EXPECT_EQ(box.TypeExtension, u"Solid");
    EXPECT_EQ(PathSplit(u"Box.Kvz").TypeExtension, u"");
    // The '.' belongs to the folder "a.b", so "Box" has no extension.
    EXPECT_EQ(PathGetFileName(u"\\a.b\\Box"), u"Box");
    EXPECT_EQ(PathGetLastExtension(u"\\a.b\\Box"), u"");
    // ".kvz" matches ".Kvz" without regard to case and goes; ".Solid" is not ".Mesh", so the
    // removal stops there.
    EXPECT_EQ(PathStripExtensions(u"a\\Box.Solid.kvz", ".Mesh.Kvz"), u"a\\Box.Solid");
    EXPECT_EQ(PathSplitExtensions(u"a.b\\Box.Solid.kvz").size(), 3u);

    CFastStringInt path = u"\\a\\b\\\\";
    EXPECT_EQ(PathRemoveLastFolder(path), u"b\\\\");
    EXPECT_EQ(path, u"\\a\\");

    std::vector<std::u16string_view> components(1);
    // The last component is filled in although the call returns false, so the loop needs no step
    // after it. back() is taken anew for each call because emplace_back may move the elements.
    for (size_t at = 0; NextPathComponent(u"\\\\srv\\a\\\\b", &components.back(), &at);) components.emplace_back();
    EXPECT_EQ(components, (std::vector<std::u16string_view>{ u"\\\\srv\\", u"a\\", u"b" }));

    EXPECT_TRUE(IsKvzFileName(u"Map.Kvz"));
    EXPECT_FALSE(IsKvzFileName(u"Data.Pack.Kvz"));
    EXPECT_FALSE(IsKvzFileName(u".kvz"));
}

TEST(Paths, AreMadeRelative)
{
    CFastStringInt rest;
    // Case is ignored for 'É' too, and '/' counts as '\'. The separator that ends the base keeps
    // "\work\" from matching "\workshop\a" below.
    EXPECT_TRUE(PathMakeRelative(u"/Work/Été/car.3ds", u"\\work\\éTÉ\\", &rest));
    EXPECT_EQ(rest, u"car.3ds");
    EXPECT_FALSE(PathMakeRelative(u"\\workshop\\a", u"\\work\\", &rest));
    EXPECT_EQ(rest, u"\\workshop\\a");
}

TEST(Paths, UrlsAreTakenApart)
{
    const SUrl url = UrlSplit(" http://me@host.org:8080/a//b?c=1/2\n");
    EXPECT_EQ(url.SchemeWithSlashes, "http://");
    EXPECT_EQ(url.Host, "host.org");
    EXPECT_EQ(url.Port, 8080u);
    EXPECT_EQ(url.Path, "/a/b?c=1/2");
    EXPECT_EQ(UrlSplit("http://[2001:db8::7]/a").Host, "[2001:db8::7]");
    // The colons within the brackets belong to the host; the port follows the ']'.
    EXPECT_EQ(UrlSplit("http://[::1]:8080/a").Port, 8080u);
    EXPECT_EQ(UrlSplit("host.org").Host, "");
    EXPECT_EQ(UrlSplit("http://host.org\\@other.org/").Host, "host.org") << "as in web browsers";
    // Only the double slash before the '?' is reduced to one; the query keeps its "://".
    EXPECT_EQ(UrlSplit("https://host.org//a?url=https://b.c/d").Path, "/a?url=https://b.c/d");
}
