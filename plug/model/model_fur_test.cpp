/*
 * Checks which fur values survive saving and loading, and how a map member treats the nodes
 * assigned to it.
 */
#include "plug/model/model_fur.h"

#include "plug/file/file_tga.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(ModelFur, SavesWidthButNotDirAlphaDeg)
{
    CPlugModelFur fur, loaded;
    fur.Width = 3;
    fur.NormalBendAngleX = 45;
    fur.DirAlphaDeg = 5;
    const std::vector<u8> file = Save(fur);
    ASSERT_TRUE(Load(loaded, file));
    EXPECT_EQ(loaded.Width, 3);
    // 45 / 90 is exactly 0.5 as a float, so the angle can be compared without a tolerance.
    EXPECT_EQ(loaded.NormalBendAngleX, 45);
    EXPECT_EQ(loaded.DirAlphaDeg, 0);
    EXPECT_EQ(ToHex(Save(loaded)), ToHex(file));
}

TEST(ModelFur, ImageAssignedToAMapBecomesABitmap)
{
    CPlugModelFur fur;
    const SMwMemberInfo& map = *fur.GetClassInfo().FindMember("DiffuseMap");
    // DiffuseMap is at index 4 of the member table, and its id is the class id plus 4.
    EXPECT_EQ(map.Id(), 0x0909D004u);
    const CMwNodRef<CPlugFileImg> image(new CPlugFileTga);
    map.Set.Run(fur, image.Nod());
    ASSERT_TRUE(fur.DiffuseMap);
    EXPECT_EQ(fur.DiffuseMap->Image.Get(), image.Get());
    // A fur is neither a bitmap nor an image, so assigning one clears the map.
    map.Set.Run(fur, &fur);
    EXPECT_FALSE(fur.DiffuseMap);
}
