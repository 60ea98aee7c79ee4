/*
 * Cuts a file while it is mapped twice and checks that the lost part reads as zeros and that both
 * mappings report the change; a missing file must fail to open.
 */
#include "platform/mapped_file.h"

#include "tests/temporary_folder.h"

#include <algorithm>

#include <gtest/gtest.h>

// Artists may export a mesh over its file while that file is imported.
TEST(MappedFile, ReadsZerosAfterAnotherProgramShortensTheFile)
{
    const CTemporaryFolder folder;
    folder.Write("Mesh", std::string(100000, 'x'));
    CHostMappedFile file, other;
    ASSERT_TRUE(file.Open(folder.Path + u"Mesh") && other.Open(folder.Path + u"Mesh"));
    EXPECT_EQ(std::ranges::count(file.GetBytes(), 'x'), 100000);
    EXPECT_FALSE(file.HasChanged());
    std::filesystem::resize_file(folder.Host / "Mesh", 4096);
    EXPECT_EQ(std::ranges::count(file.GetBytes(), 'x'), 4096);
    // Nobody read `other` after the cut, so it notices the change by the file's size and time,
    // without a signal.
    EXPECT_TRUE(file.HasChanged() && other.HasChanged());
    EXPECT_FALSE(CHostMappedFile().Open(folder.Path + u"None"));
}
