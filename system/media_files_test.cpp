#include "system/media_files.h"

#include "plug/file/file_text.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

TEST(MediaFiles, AreLoadedOnceByTheirNumbers)
{
    CInstallation files;
    files.Disk.Write("app/Resource/Media/Text/VHlsl/Common.VHlsl.txt", "float4 Time;");
    files.Restart();
    const CMwNodRef<CMwNod> common = LoadMediaNod(kMediaNumberMark + 33);
    ASSERT_TRUE(common);
    EXPECT_EQ(static_cast<CPlugFileText&>(*common).Text, "float4 Time;");
    EXPECT_EQ(LoadMediaNod(kMediaNumberMark + 33), common);
    for (u32 index : { 36, 35, 4000 }) // a missing file, a number without a file, and one that is too high
        EXPECT_FALSE(LoadMediaNod(kMediaNumberMark + index)) << index;
}
