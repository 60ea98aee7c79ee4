#include "system/archive_nod.h"

#include "core/log.h"
#include "tests/fixtures.h"
#include "tests/test_classes.h"

#include <gtest/gtest.h>

TEST(ResourceFile, OfAnObjectWithoutData)
{
    const CMwNodRef<CMwNod> nod(new CMwNod);
    EXPECT_EQ(ToHex(SaveFile(*nod, kSaveForReading | kSaveCompressed)), ToHex(Hex(R"(
        4B 56 5A  06 00  42 55 43 52  00 10 00 01   // magic, version, binary, plain references, packed body, class
        00 00 00 00  01 00 00 00  00 00 00 00       // no header chunks, one node, no references
        04 00 00 00  08 00 00 00  15 01 DE CA FA 11 00 00)")));
    EXPECT_EQ(ToHex(SaveFile(*nod, 0)), ToHex(Hex(R"(
        4B 56 5A  06 00  42 55 55 45  00 10 00 01
        00 00 00 00  01 00 00 00  00 00 00 00  01 DE CA FA)")));
}

// A family where the best of two children is named twice.
constexpr const char* kFamily = R"(
    4B 56 5A  06 00  42 55 55 52  00 30 FF 01
    10 00 00 00  01 00 00 00  00 30 FF 01  04 00 00 00  28 00 00 00  // header chunk: the age
    03 00 00 00  00 00 00 00                                         // three nodes, no references
    00 30 FF 01  28 00 00 00                                         // the root: its age, then the best
    01 00 00 00  00 30 FF 01
        00 30 FF 01  07 00 00 00  FF FF FF FF  0A 00 00 00  00 00 00 00  01 DE CA FA
    0A 00 00 00  02 00 00 00
    02 00 00 00  00 30 FF 01
        00 30 FF 01  05 00 00 00  FF FF FF FF  0A 00 00 00  00 00 00 00  01 DE CA FA
    01 00 00 00                                                      // the best again
    01 DE CA FA)";

TEST(ResourceFile, HoldsEveryObjectOnce)
{
    const CMwNodRef<CTestFamily> root = LoadFile<CTestFamily>(Hex(kFamily));
    ASSERT_TRUE(root);
    ASSERT_EQ(root->Children.size(), 2u);
    EXPECT_EQ(root->Best.Get(), root->Children[1].Get());
    EXPECT_EQ(root->Best->Age, 7u);
    EXPECT_EQ(root->Children[0]->Age, 5u);
    EXPECT_EQ(ToHex(SaveFile(*root)), ToHex(Hex(kFamily)));
    for (u32 options : { 1, 3, 10 }) EXPECT_TRUE(LoadFile<CTestFamily>(SaveFile(*root, options))) << options;
}

TEST(ResourceFile, RefusesWhatCannotBeReadBack)
{
    const CLogCapture quiet;
    const CMwNodRef<CTestFamily> root(new CTestFamily);
    root->Best = root;
    EXPECT_TRUE(SaveFile(*root).empty());
    root->Best = {};
    for (u32 i = 1; i < kMaxNodeCount; ++i) root->Children.push_back(new CTestFamily);
    EXPECT_TRUE(LoadFile<CTestFamily>(SaveFile(*root)));
    root->Children.push_back(new CTestFamily);
    EXPECT_TRUE(SaveFile(*root).empty());

    root->Children.clear();
    CTestFamily* last = root.Get();
    for (u32 i = 1; i < 1000; ++i) last = (last->Best = new CTestFamily).Get();
    EXPECT_TRUE(LoadFile<CTestFamily>(SaveFile(*root)));
    last->Best = new CTestFamily;
    EXPECT_TRUE(SaveFile(*root).empty());
}
