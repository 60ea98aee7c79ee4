/*
 * Tests how blocks are stored in maps and how they follow their models. SaveRecord and LoadRecord
 * compare records as hex text, while Copy sends a block through a buffer into another one. Both
 * ends must use the same collection, author and version, because these are passed in from outside.
 * The remaining tests build a small road model and check directions, decals, anchors and script
 * ids against it.
 */
#include "game/map/blocks/block.h"

#include "core/log.h"
#include "core/members/member_path.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "scene/objects/mobil.h"
#include "system/packs/pack_manager.h"
#include "tests/fixtures.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

namespace {

// Returns in hex what a map of the collection 202 stores of a block, or "failed". A missing author stands for
// kMakerId.
std::string SaveRecord(CGameCtnBlock& block, u32 version = CGameCtnBlock::kRecordVersion)
{
    CClassicBufferMemory buffer;
    CClassicArchive writer(buffer, CClassicArchive::Writes);
    block.ArchiveMapRecord(writer, CMwId::FromNumber(202), kMakerId, version);
    return writer.HasWriteFailed ? "failed" : ToHex(buffer.Bytes);
}

void LoadRecord(CGameCtnBlock& block, const std::string& record, u32 version = CGameCtnBlock::kRecordVersion)
{
    CClassicBufferMemory buffer(Hex(record));
    CClassicArchive reader(buffer, CClassicArchive::Reads);
    block.ArchiveMapRecord(reader, CMwId::FromNumber(202), kMakerId, version);
    // A record must be used up to its last byte. This catches a reader that skips a field at the
    // end, even if the values it did read are right.
    EXPECT_EQ(buffer.GetPosition(), buffer.GetSize());
}

void Copy(CGameCtnBlock& block, CGameCtnBlock& copy)
{
    CClassicBufferMemory buffer;
    CSystemArchiveNod writer(buffer, CClassicArchive::Writes);
    block.ArchiveMapRecord(writer, {}, {});
    // Writing leaves the position at the end, so it must go back to the start before the same
    // buffer is read.
    buffer.SetPosition(0);
    CSystemArchiveNod reader(buffer, CClassicArchive::Reads);
    copy.ArchiveMapRecord(reader, {}, {});
}

CMwNodRef<CGameCtnBlockInfo> MakeRoad()
{
    const CMwNodRef<CGameCtnBlockInfo> road = new CGameCtnBlockInfoRoad;
    road->OnCreate();
    // The collection and author equal those that SaveRecord passes, so the record in
    // KeepsItsStoredForm names only "Road".
    road->Ident = { CMwId("Road"), CMwId::FromNumber(202), kMakerId };
    return road;
}

// The values lie at the edges on purpose: x is one cell before 0, and 70 is more than the six bits
// of the mobil variant can hold.
constexpr CGameCtnBlock::SPlace kPlace{ .Coord = { 0xFFFFFFFF, 1, 2 },
                                        .Dir = kEast,
                                        .MobilIndex = 3,
                                        .MobilVariantIndex = 70,
                                        .VariantIndex = 2,
                                        .IsGround = true,
                                        .Editable = true };

} // namespace

TEST(Block, KeepsItsStoredForm)
{
    const CMwNodRef<CGameCtnBlock> block = new CGameCtnBlock(*MakeRoad(), kPlace);
    // After the name come the direction 01 and the cell 00 01 03: x and z are stored one higher,
    // so 0xFFFFFFFF becomes 0 and 2 becomes 3. The flags are 0x00403FC3: mobil 3, mobil variant 63
    // << 6 = 0xFC0 (70 is cut to the maximum), 0x3000 for ground and editable, and 0x400000 for
    // variant 2.
    const std::string record =
        ToHex(Hex("03 00 00 00  00 00 00 40  04 00 00 00 52 6F 61 64  01 00 01 03  C3 3F 40 00"));
    EXPECT_EQ(SaveRecord(*block), record);

    CGameCtnBlock loaded;
    LoadRecord(loaded, record);
    EXPECT_EQ(loaded.Identifier, block->Identifier);
    EXPECT_EQ(loaded.Coord, block->Coord);
    EXPECT_EQ(loaded.Dir, kEast);
    EXPECT_EQ(SaveRecord(loaded), record);

    // One higher, 255 is 256, whose low byte is 0. That byte already means x 0xFFFFFFFF, so
    // writing must fail rather than store another cell.
    loaded.Coord.x = 255;
    EXPECT_EQ(SaveRecord(loaded), "failed") << "the byte of this cell is taken";
}

TEST(Block, StoresItsWaypointIdentifiersAndDecal)
{
    CGameCtnBlock block, loaded;
    // The property is set directly, because UseCustomAnchor refuses blocks without a model.
    block.WaypointSpecialProperty = new CGameWaypointSpecialProperty;
    block.WaypointSpecialProperty->Tag = "Goal";
    // List 3 is the only one filled, so it must come back under its own number and not as the
    // first list.
    block.SetIdentifierList(3, { { CMwId("Lamp"), {}, {} } });
    block.DecalTypeId = CMwId("Moss");
    block.DecalIndex = 4;
    CMwNodRef<CMwNod> unused;
    Copy(block, loaded);
    ASSERT_TRUE(loaded.WaypointSpecialProperty);
    EXPECT_EQ(loaded.WaypointSpecialProperty->Tag, "Goal");
    ASSERT_TRUE(loaded.FindIdentifierList(3));
    EXPECT_EQ(loaded.FindIdentifierList(3)->EventCards.at(0).Id, CMwId("Lamp"));
    EXPECT_EQ(loaded.DecalIndex, 4u);
}

TEST(Block, ReadsOldRecords)
{
    CGameCtnBlock block;
    // Version 0 stores the cell 01 02 03 as it is, without the shift of newer records.
    LoadRecord(block, "03 00 00 00  FF FF FF FF  05 01 02 03  41 10", 0);
    EXPECT_EQ(block.Coord, (GmNat3{ 1, 2, 3 }));
    const CMwNodRef<CGameCtnBlockInfo> pylon = new CGameCtnBlockInfoPylon, road = new CGameCtnBlockInfoRoad;
    // The direction byte 5 can only be judged once the model is known. The pylon comes first,
    // while 5 is still there; the road then reduces it to 5 % 4 = 1, which is kEast.
    block.SetBlockModel(pylon.Get());
    EXPECT_EQ(u32(block.Dir), 5u) << "of eight positions";
    block.SetBlockModel(road.Get());
    EXPECT_EQ(block.Dir, kEast) << "of four directions";
    EXPECT_TRUE(block.IsOldFormat && block.Flags.IsGround);
    // Version 3 holds lists and decals even if the flags say otherwise.
    LoadRecord(block,
               "03 00 00 00  FF FF FF FF  00 01 02 03  00 00 00 00  00 00 00 00  FF FF FF FF  01 00 00 00"
               "02 00 00 00",
               3);
    EXPECT_EQ(block.DecalIndex, 2u);

    // The flags word is 0x03001005. Its low bits give mobil 5 and 0x1000 the ground, but the mobil
    // variant 1 and Editable come from the top byte 03, unlike in newer records.
    ASSERT_TRUE(Load(block, "01 70 05 03  03 00 00 00  FF FF FF FF  FF FF FF FF  FF FF FF FF  02 00 00 00  01 00 00 00"
                            "02 00 00 00  03 00 00 00  05 10 00 03  01 DE CA FA"));
    EXPECT_EQ(block.Flags.MobilIndex, 5u);
    EXPECT_EQ(block.Flags.MobilVariantIndex, 1u);
    EXPECT_TRUE(block.Flags.IsGround && block.Flags.Editable);

    // In the oldest chunk, each flag is a word of its own.
    CGameCtnBlock oldest;
    // The direction 7 becomes 7 % 4 = 3, kWest. The mobil index is the low six bits of 0x45, which
    // is 5, and the words 1, 0, 1 after it are the flags.
    ASSERT_TRUE(Load(oldest, "00 70 05 03  03 00 00 00  00 00 00 40  04 00 00 00 52 6F 61 64  07 00 00 00  01 00 00 00"
                             "02 00 00 00  03 00 00 00  45 00 00 00  01 00 00 00  00 00 00 00  01 00 00 00"
                             "09 00 00 00  01 DE CA FA"));
    EXPECT_EQ(oldest.Identifier.Id, CMwId("Road"));
    EXPECT_EQ(oldest.Dir, kWest) << "of four directions";
    EXPECT_EQ(oldest.Coord, (GmNat3{ 1, 2, 3 }));
    EXPECT_EQ(oldest.Flags.MobilIndex, 5u);
    EXPECT_TRUE(oldest.Flags.IsGround && !oldest.Flags.Editable && oldest.Flags.IsPillar);

    // Chunk 0x03057002 stores the place in bytes, and adds a skin, which may be stored in an old form itself.
    for (const char* skin : { "00 90 05 03  01 00 00 00 41  01 00 00 00 42", //
                              "01 90 05 03  01 00 00 00 41  00 00 00 00 00" }) {
        // A new block for each form keeps the skin of the first round from passing the checks of
        // the second.
        CGameCtnBlock skinned;
        ASSERT_TRUE(Load(skinned, "02 70 05 03  03 00 00 00  FF FF FF FF  FF FF FF FF  FF FF FF FF  01 04 05 06"
                                  "00 00 00 08  01 00 00 00  00 90 05 03" +
                                      std::string(skin) + "01 DE CA FA  01 DE CA FA"));
        EXPECT_EQ(skinned.Coord, (GmNat3{ 4, 5, 6 }));
        ASSERT_TRUE(skinned.Skin);
        // The file holds the text as the single byte 41, which must arrive as a UTF-16 "A".
        EXPECT_EQ(skinned.Skin->Text, u"A");
    }
}

TEST(Block, BlockScriptIdContainsItsCoordinates)
{
    const CMwNodRef<CGameCtnBlockInfo> ground = new CGameCtnBlockInfoFlat;
    CGameCtnBlock block;
    block.BlockInfo = ground;
    block.Coord = { 3, 1, 2 };
    EXPECT_EQ(Member<u32>(block, "BlockScriptId"), 0x01020103u);
    block.Coord.x = 0xFFFFFFFF;
    // x is added to the rest, not masked to a byte: 0x01020100 + 0xFFFFFFFF wraps to 0x010200FF,
    // so the byte above x drops from 01 to 00. With x 3, the same sum gives 0x01020103.
    EXPECT_EQ(block.GetIdPtr()->Value, 0x010200FFu);
}

TEST(Block, PylonsAndClipsTurnWithItsDirection)
{
    const CMwNodRef<CGameCtnBlockInfo> road = MakeRoad();
    CGameCtnBlockUnitInfo& model = *road->VariantBaseGround->BlockUnitInfos[0];
    const CMwNodRef<CGameCtnBlockInfoClip> clip = new CGameCtnBlockInfoClip;
    model.SetClip(kWest, clip);
    model.PlacePylons = 3;
    // Each side has two bits in the mask, so a turn by Dir shifts it by 2 * Dir: 3 << 2 = 0x0C and
    // 3 << 6 = 0xC0. The clip moves from side 3 to (3 + Dir) % 4, which is 0, north, for east and
    // 2, south, for west.
    const struct {
        u32 Dir, Mask, Side;
    } cases[] = { { kNorth, 0x03, kWest }, { kEast, 0x0C, kNorth }, { kWest, 0xC0, kSouth } };
    for (const auto& [dir, mask, side] : cases) {
        const CMwNodRef<CGameCtnBlock> block = new CGameCtnBlock(*road, { .Dir = dir });
        const CMwNodRef<CGameCtnBlockUnit> unit = new CGameCtnBlockUnit(*block, model, {});
        EXPECT_EQ(unit->PlacePylons, mask);
        EXPECT_EQ(unit->GetClip(side), clip);
    }
}

TEST(Block, PicksRandomDecalsByTheirFrequency)
{
    const CMwNodRef<CGameCtnBlockInfo> road = MakeRoad();
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    road->VariantBaseGround->AddMobil(0, mobil.Get());
    CGameCtnBlockInfoMobil& entry = *road->VariantBaseGround->GetMobilEntry(0, 0);
    const CMwNodRef<CGameCtnBlock> block = new CGameCtnBlock(*road, { .IsGround = true });
    // The entry has no decals yet, so there is nothing to pick.
    EXPECT_EQ(block->PickDecal(), CGameCtnBlock::kNone);
    entry.NoDecalFrequency = 1;
    entry.SolidDecals.push_back(new CGameCtnSolidDecals);
    u32 count = 0;
    for (u32 i = 0; i < 10000; ++i) count += block->PickDecal() == 0;
    // The frequency 1 for no decal stands against one set of decals, which makes even chances. Of
    // 10,000 picks, 5,000 are expected with a standard deviation of sqrt(10000 * 0.5 * 0.5) = 50,
    // so the limits are six deviations away and chance hardly ever breaks the test.
    EXPECT_GT(count, 4700u);
    EXPECT_LT(count, 5300u);
}

TEST(Block, CustomAnchorReplacesTheAnchorOfItsModel)
{
    const CMwNodRef<CGameCtnBlockInfo> road = MakeRoad();
    const CMwNodRef<CGameCtnBlock> block = new CGameCtnBlock(*road, {});
    EXPECT_EQ(block->UseCustomAnchor(), kParamFailed);
    EXPECT_EQ(MwMethodErrorText, "This block can not have an anchor");
    road->WaypointSpecialProperty = new CGameWaypointSpecialProperty;
    road->WaypointSpecialProperty->Order = 7;
    EXPECT_EQ(block->UseCustomAnchor(), kParamDone);
    // The block must get an object of its own that starts with the values of the model, here Order
    // 7. Sharing the object would let a change to one block reach the model.
    EXPECT_NE(block->GetWaypointSpecialProperty(), road->WaypointSpecialProperty.Get());
    EXPECT_EQ(block->GetWaypointSpecialProperty()->Order, 7u);
    block->UseDefaultAnchor();
    EXPECT_EQ(block->GetWaypointSpecialProperty(), road->WaypointSpecialProperty.Get());
}

TEST(Block, BikVideoSkinsLoadAsDdsPictures)
{
    CInstallation files;
    files->OnRegistered();
    CGameCtnBlock block, loaded;
    block.Skin = new CGameCtnBlockSkin;
    block.Skin->PackDesc = &CSystemPackManager::s_Instance->GetPackDescForNameAndUrl(u"Skins\\Any\\Ad.BIK", {});
    Copy(block, loaded);
    ASSERT_TRUE(loaded.Skin && loaded.Skin->PackDesc);
    // The extension is given in capitals, so it must be recognised in either case. Folder and name
    // stay as they were.
    EXPECT_EQ(loaded.Skin->PackDesc->Name, u"Skins\\Any\\Ad.dds");
}
