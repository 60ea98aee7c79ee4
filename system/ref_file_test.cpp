#include "system/ref_file.h"

#include "system/file_operations.h"
#include "tests/temporary_folder.h"

#include <gtest/gtest.h>

// A file with the ending .ref takes the place of the file that it is named after if it is newer. NewIsLaterBy is in
// seconds; the content tells which file was kept.
TEST(RefFile, IsInstalledWhenNewer)
{
    const struct {
        const char* Name;
        const char *Old, *New;
        double NewIsLaterBy;
        const char* Then;
        bool KeepsRef;
    } cases[] = {
        { "a", "old", "newer", 2, "newer", false }, //
        { "a", "old", "new", 2, "new", false },       { "a", "old", "new", -1, "old", true },
        { "a", "old", "new", 0.05, "new", false },    { "a", "old", "", 2, nullptr, false },
        { "a", nullptr, "new", 2, "new", false },     { "a.exe", "old", "newer", 2, "newer", true },
        { "a.exe", "old", "new", 0.05, "old", true },
    };
    for (const auto& [name, before, ref, later, then, keepsRef] : cases) {
        SCOPED_TRACE(std::string(name) + " " + ref + " " + std::to_string(later));
        const CTemporaryFolder folder;
        const CFastStringInt target = folder.Path + FromUtf8(name);
        constexpr u64 kTime = 130010763000000000;
        if (before) folder.Write(name, before);
        if (before) SetFileLastWriteTime(target, kTime);
        folder.Write(name + std::string(".ref"), ref);
        SetFileLastWriteTime(target + u".ref", kTime + u64(s64(later * 10000000)));

        EXPECT_TRUE(InstallRefFile(target, false));
        EXPECT_EQ(FileExists(target), then != nullptr);
        EXPECT_EQ(folder.Read(name), then ? then : "");
        EXPECT_EQ(FileExists(target + u".ref"), keepsRef);
    }
}
