#include "function/enum.h"

#include "core/members/member_path.h"
#include "plug/file/bitmap.h"
#include "plug/shading/shader.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(FuncEnum, ValuesKeepTheirCells)
{
    CFuncEnum func;
    for (u32 i = 0; i < 3; ++i) {
        func.AddValue(new CPlugBitmap);
        func.ValuesAtlasYs[i] = i;
    }
    func.RemoveValue(0);
    EXPECT_EQ(func.ValuesAtlasYs, (CFastArray<u32>{ 1, 2 }));

    func.SetMemberText("WantedCount", u"1");
    func.AddValue(CMwNodRef<CPlug>(new CPlugBitmap).Get()); // there is no room
    EXPECT_EQ(func.Values.size(), 1u);
    func.RemoveValue(0);
    EXPECT_TRUE(func.IsValueEmpty(0));
    EXPECT_EQ(func.Values.size(), 1u);
    func.SetWantedCount(0xFFFFFFFF);
    EXPECT_EQ(func.WantedCount, 1u);
}

TEST(FuncEnum, ReadsItsFirstFiles)
{
    CFuncEnum func;
    ASSERT_TRUE(
        Load(func, "00 E0 00 05  02 00 00 00  FF FF FF FF  FF FF FF FF  03 E0 00 05  00 00 00 00  01 DE CA FA"));
    EXPECT_EQ(func.ValuesAtlasYs, (CFastArray<u32>{ CFuncEnum::kNoCell, CFuncEnum::kNoCell }));
    EXPECT_EQ(func.AtlasX, 1u);
}
