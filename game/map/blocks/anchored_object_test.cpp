/*
 * Checks the stored form of items, their places, their anchor names and their groups. Records are
 * saved or loaded from bytes, and places are compared with sums of small offsets. The last test
 * links a long chain and destroys it in mixed order, so that links must be dropped from either
 * side.
 */
#include "game/map/blocks/anchored_object.h"

#include "game/map/object_info.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>
#include <random>
#include <zlib.h>

TEST(AnchoredObject, KeepsItsStoredForm)
{
    CGameCtnAnchoredObject item;
    const std::vector<u8> bytes = Save(item);
    // Size and checksum pin the whole record, so a change of its layout or of a stored default
    // fails here.
    EXPECT_EQ(bytes.size(), 67u);
    EXPECT_EQ(crc32(0, bytes.data(), u32(bytes.size())), 0x6EFB66D9u);

    item.BlockUnitCoord = CGameCtnAnchoredObject::kNoCell;
    CGameCtnAnchoredObject loaded;
    ASSERT_TRUE(Load(loaded, Save(item)));
    EXPECT_EQ(loaded.BlockUnitCoord, item.BlockUnitCoord);

    item.BlockUnitCoord = { 256, 0, 0 };
    EXPECT_TRUE(SaveFile(item).empty()) << "no byte holds this cell";
}

// Old files store the yaw of an item as one of four directions, and some add steps of 15 degrees to it.
TEST(AnchoredObject, ReadsOldDirections)
{
    CGameCtnAnchoredObject item;
    // The expected yaw is -60 degrees: a direction of -90 and two steps of 15.
    ASSERT_TRUE(Load(item, "02 10 10 03  01 00 00 00  03 00 00 00  FF FF FF FF  FF FF FF FF  FF FF FF FF  01 02"
                           "01 02 03  FF FF FF FF  00 00 00 00  00 00 00 00  00 00 00 00  FF FF FF FF  01 DE CA FA"));
    EXPECT_FLOAT_EQ(item.Yaw, -1.0471976f);
    EXPECT_EQ(item.BlockUnitCoord, (GmNat3{ 1, 2, 3 }));

    // This chunk gives the cell four bytes, 4 to 7, of which the last is dropped.
    ASSERT_TRUE(Load(item, "00 10 10 03  03 00 00 00  FF FF FF FF  FF FF FF FF  FF FF FF FF  03  04 05 06  07"
                           "01 10 10 03  00 00 00 40  08 00 00 00 41 6E 63 68 6F 72 5F 41  01 DE CA FA"));
    EXPECT_FLOAT_EQ(item.Yaw, 1.5707964f);
    EXPECT_EQ(item.BlockUnitCoord, (GmNat3{ 4, 5, 6 }));
    EXPECT_EQ(item.AnchorTreeId, CMwId("Anchor_A"));
}

TEST(AnchoredObject, LocationIsOffsetByItsPivot)
{
    CGameCtnAnchoredObject item;
    item.ObjectInfo = new CGameCtnObjectInfo;
    item.ObjectInfo->PivotPositions = { { 1, 0, 0 }, { 0, 0, 2 } };
    item.BlockLocation.Transl = { 32, 0, 0 };
    item.RelativeOrAbsolutePosition = { 4, 0, 0 };
    // 32 - 1 = 31: the pivot counts already, but the offset of 4 waits until the item is placed.
    EXPECT_EQ(item.GetLocation().Transl, (GmVec3{ 31, 0, 0 })) << "not placed yet";
    item.IsLocationInitialised = true;
    EXPECT_EQ(item.GetLocation().Transl, (GmVec3{ 35, 0, 0 }));
    // From x 35 the way leads out to the second pivot, 2 along z.
    EXPECT_EQ(item.GetLocationAtPivot(1).Transl, (GmVec3{ 35, 0, 2 }));
}

TEST(AnchoredObject, ParsesItsAnchorTreeId)
{
    using SAnchor = CGameCtnAnchoredObject::SAnchor;
    const struct {
        CMwId Id;
        std::optional<SAnchor> Anchor;
    } cases[] = {
        { CMwId("Anchor_Pole_2/Top_1"), SAnchor{ CMwId("Pole"), 2 } },
        { CMwId("Anchor_Pole"), SAnchor{ CMwId("Pole"), 0 } },
        { CMwId("anchor_Pole_2"), {} },
        { CMwId::FromNumber(7), {} },
        { {}, {} },
    };
    for (const auto& [id, anchor] : cases)
        EXPECT_EQ(CGameCtnAnchoredObject::ParseAnchorTreeId(id), anchor) << id.GetText();
}

TEST(AnchoredObject, SetsTheGroupOfAnyNumberOfLinkedItems)
{
    std::vector<CMwNodRef<CGameCtnAnchoredObject>> items(100000);
    for (size_t i = 0; i < items.size(); ++i) {
        items[i] = new CGameCtnAnchoredObject;
        if (i) CGameCtnAnchoredObject::Link(*items[i - 1], *items[i]);
    }
    constexpr s32 kNoGroup = CGameCtnAnchoredObject::kNoGroup;
    // This call has to return without following the links, or it would not end.
    items[0]->SetGroupIndex(kNoGroup);
    // Item 99990 has a group already, so the spread from item 0 stops before it, and the items
    // behind it stay without a group.
    items[99990]->GroupIndex = 3;
    items[0]->SetGroupIndex(5);
    EXPECT_EQ(items[99989]->GroupIndex, 5);
    EXPECT_EQ(items.back()->GroupIndex, kNoGroup) << "a group ends the way";

    // The fixed seed makes each run destroy the items in the same order.
    std::shuffle(items.begin(), items.end(), std::mt19937(1));
    while (items.size() > 1) items.pop_back();
    EXPECT_TRUE(items[0]->GetLinkedObjects().empty());
}
