/*
 * Checks block models and their variants: derived sizes and symmetries, the reading of old chunks,
 * editing by member path, clips, statistics, and the loading and release of models that refer to
 * each other. Many tests pass handwritten bytes to Load. In these, numbers have their lowest byte
 * first, a chunk starts with its number, and 01 DE CA FA ends an object. Other tests save real
 * files into the data folder of a CInstallation. The list of all block models is shared by the
 * tests, so those that build rings of models release them at the end.
 */
#include "core/chunk_rows.h"
#include "core/class_registry.h"
#include "core/log.h"
#include "core/members/member_path.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map/terrain/zone_transition.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/tree_visual_mip.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/physics/surface.h"
#include "scene/objects/mobil.h"
#include "tests/fixtures.h"
#include "tests/installation.h"

#include <random>

// The cast is not checked, so `classId` must belong to a class derived from CGameCtnBlockInfo.
static CMwNodRef<CGameCtnBlockInfo> MakeBlock(u32 classId)
{
    return static_cast<CGameCtnBlockInfo*>(CreateNodByClassId(classId));
}

TEST(BlockInfoVariant, ComputesItsSizeAndBoundingBox)
{
    CGameCtnBlockInfoVariantGround variant;
    variant.AddUnit({ 0, 0, 0 });
    variant.AddUnit({ 2, 0, 1 });
    variant.UpdateDerived(EBlockKind::Classic);
    // The size is the largest offset plus one on each axis: x reaches 2 and gives 3, z reaches 1
    // and gives 2. The box holds the offsets themselves, with both ends included.
    EXPECT_EQ(variant.Size, (GmNat3{ 3, 1, 2 }));
    EXPECT_EQ(variant.OffsetBoundingBox, (SBlockBox{ {}, { 2, 0, 1 } }));

    // For a block of the kind Classic, the box also contains the cells beyond its clips, except for free clips. For the
    // kind Clip, it does not.
    const CMwNodRef<CGameCtnBlockInfoClip> clip = new CGameCtnBlockInfoClip;
    // The neighbour to the east has the lower x, so a clip on this side of the cell at x = 0
    // stretches the box to x = -1.
    variant.BlockUnitInfos[0]->SetClip(kEast, clip);
    variant.UpdateDerived(EBlockKind::Classic);
    EXPECT_EQ(variant.OffsetBoundingBox.Min, (GmInt3{ -1, 0, 0 }));
    // A half turn maps x to 2 - x and z to 1 - z. The range of x from -1 to 2 becomes 0 to 3, and
    // z still covers 0 to 1. Moved by (5, 0, 5), the box runs from (5, 0, 5) to (8, 0, 6).
    EXPECT_EQ(variant.GetPlacedBox({ 5, 0, 5 }, kSouth), (SBlockBox{ { 5, 0, 5 }, { 8, 0, 6 } }));
    variant.UpdateDerived(EBlockKind::Clip);
    EXPECT_EQ(variant.OffsetBoundingBox.Min, GmInt3());
}

TEST(BlockInfoVariant, IsAsSymmetricalAsItsClips)
{
    const CMwNodRef<CGameCtnBlockInfoClip> clip = new CGameCtnBlockInfoClip;
    CGameCtnBlockInfoVariantGround variant;
    variant.AddUnit().SetClip(kNorth, clip);
    // The model claims all four symmetries, so each claim that is gone afterwards was taken back
    // by UpdateDerived.
    variant.ManualSymmetries = { true, true, true, true };
    // The derived values follow a change of clips only when UpdateDerived runs, so the lambda
    // calls it before it looks at them.
    const auto symmetries = [&] {
        variant.UpdateDerived(EBlockKind::Classic);
        const auto& [h, v, d1, d2] = variant.VolumeSymmetries;
        return std::vector<bool>{ h, v, d1, d2 };
    };
    // With a single clip on the north side, only the mirroring that leaves north in place can map
    // the cell onto itself.
    EXPECT_EQ(symmetries(), (std::vector<bool>{ false, true, false, false }));
    EXPECT_FALSE(variant.ManualSymmetries.H) << "what its cells do not have, no model may claim";
    EXPECT_TRUE(variant.ManualSymmetries.V);
    variant.BlockUnitInfos[0]->SetClip(kWest, clip);
    // Clips on north and west rule out both straight mirrorings, but the diagonal one that swaps
    // these two sides now fits.
    EXPECT_EQ(symmetries(), (std::vector<bool>{ false, false, true, false }));
}

TEST(BlockInfoVariant, ReadsOldChunks)
{
    CGameCtnBlockInfoVariantGround ground;
    // The object in the slot is written in full: its number 1, its class 0x03122000, then the
    // chunk of the same number with a null mobil and the weight 5, and its own end mark. In the
    // last chunk, FE FF FF FF is the height offset -2.
    ASSERT_TRUE(Load(ground, R"(
        01 B0 15 03  01 00 00 00                                // one slot
        01 00 00 00  01 00 00 00  00 20 12 03                   // one object in this slot
        00 20 12 03  FF FF FF FF  05 00 00 00  01 DE CA FA      // the object, with SolidFrequency 5
        FF FF FF FF  FF FF FF FF  FF FF FF FF                   // trigger and helpers
        03 B0 15 03  00 00 00 00  07 00 00 00  02 00 00 00      // the mirrored variant, and its direction
        00 C0 15 03  0A 00 00 00  01 00 00 00                   // one AutoTerrain
        02 00 00 00  00 00 12 03  01 DE CA FA
        FE FF FF FF  01 00 00 00
        01 DE CA FA)"));
    ASSERT_EQ(ground.MobilSlots.size(), 1u);
    EXPECT_EQ(ground.MobilSlots[0].at(0)->SolidFrequency, 5u);
    EXPECT_EQ(ground.SymmetricalVariantIndex, 7u);
    EXPECT_EQ(ground.CardinalDir, kSouth);
    EXPECT_EQ(ground.AutoTerrains.size(), 1u);
    EXPECT_EQ(ground.AutoTerrainHeightOffset, -2);

    CGameCtnBlockInfoVariantAir air;
    // The cell must exist before loading, because the pillar of this old chunk ends up in the
    // variant's cells. PillarsForCompatibility is empty afterwards.
    air.AddUnit();
    ASSERT_TRUE(Load(air, "00 D0 15 03  01 00 00 00  00 10 05 03  01 DE CA FA  01 DE CA FA"));
    EXPECT_TRUE(air.BlockUnitInfos[0]->PillarBlockInfo);
    EXPECT_FALSE(air.PillarsForCompatibility);
}

// Old files do not say in which direction a trigger works. A flat one works upwards.
TEST(BlockInfoVariant, FlatTriggersOfOldFilesWorkUpwards)
{
    for (const bool isFlat : { false, true }) {
        CGameCtnBlockInfoVariantAir air, loaded;
        const auto shape = std::make_shared<GmSurfEllipsoid>();
        // The axes are x, y and z, with y pointing up. The flat shape is lower than it is long, 1
        // against 2, and the other one is higher than it is long.
        shape->Radii = isFlat ? GmVec3{ 1, 1, 2 } : GmVec3{ 1, 2, 1 };
        const CMwNodRef<CPlugTree> tree = new CPlugTree;
        tree->Surface = new CPlugSurface;
        tree->Surface->SetGmSurf(shape);
        air.PhysicsModTriggerSolid = new CPlugSolid;
        air.PhysicsModTriggerSolid->SetTree(tree.Get());
        // An old file is made from a new one: the variant is saved as usual, and then its bytes
        // are changed to look like version 0 of the trigger chunk.
        std::vector<u8> bytes = Save(air);
        const std::vector<u8> chunk = Hex("06 B0 15 03  01");
        // The searched bytes are the chunk's number and the lowest byte of its version, so the
        // last byte of the match is the version itself. It must be changed before the erasing
        // below, which makes iterators into the erased part invalid.
        const auto version = std::ranges::search(bytes, chunk).end() - 1;
        *version = 0;
        // This relies on the trigger chunk being the last one written, with the type as its last
        // field. The final 4 bytes are the end mark, and the 4 before them are the type.
        bytes.erase(bytes.end() - 8, bytes.end() - 4); // removes PhysicsModTriggerType, which older files lack
        ASSERT_TRUE(Load(loaded, bytes));
        EXPECT_EQ(loaded.PhysicsModTriggerType, isFlat ? EPhysicsModTrigger::PlusY : EPhysicsModTrigger::PlusZ);
    }
}

TEST(BlockInfoVariant, AcceptsCellsWithHugeOffsets)
{
    CGameCtnBlockInfoVariantGround variant;
    // In 32 bits, 0xFFFFFFFF plus one is 0, so a size computed from such an offset wraps around.
    // UpdateDerived has to return all the same, and must not report a symmetry here.
    variant.AddUnit({ 0xFFFFFFFF, 0, 0 });
    variant.AddUnit({ 0, 0xFFFFFFFF, 0xFFFFFFFF });
    variant.UpdateDerived(EBlockKind::Classic);
    EXPECT_FALSE(variant.VolumeSymmetries.H);
}

TEST(BlockInfoVariant, ToolsCanEditTheMobilsOfASlot)
{
    const CMwNodRef<CGameCtnBlockInfo> block = MakeBlock(ClassIdOf<CGameCtnBlockInfoClassic>);
    // OnCreate gives the block its slots. Without it, there would be no slot for the path
    // "Mobils00" to name.
    block->OnCreate();
    CGameCtnBlockInfoVariantGround& ground = *block->VariantBaseGround;
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    // Paths are resolved against the ground variant, not the block, and SetFromText returns 0 on
    // success.
    const auto getPath = [&](const char* text) {
        SMwMemberPath path;
        EXPECT_EQ(path.SetFromText(ground, text), 0);
        return path;
    };
    // The tool passes a bare mobil, and the slot wraps it into an entry that also has a weight and
    // decals.
    EXPECT_EQ(ground.ParamAddByPath(getPath("Mobils00"), mobil.Get()), kParamDone);
    CGameCtnBlockInfoMobil& entry = *ground.GetMobilEntry(0, 0);
    EXPECT_EQ(entry.Mobil, mobil);
    entry.SolidFrequency = 5;
    entry.SolidDecals.push_back(new CGameCtnSolidDecals);
    // An index in the path picks an entry of the slot. A solid is accepted too, and becomes the
    // solid of the entry's mobil.
    EXPECT_EQ(ground.ParamSetByPath(getPath("Mobils00[0]"), solid.Get()), kParamDone);
    EXPECT_EQ(ground.GetMobil(0, 0)->GetSolid(), solid.Get());
    // The slot has one entry, so index 1 is past its end. Setting does not append, it fails.
    EXPECT_NE(ground.ParamSetByPath(getPath("Mobils00[1]"), solid.Get()), kParamDone);

    // A variant that is copied from another one has lists of its own, with the same weights.
    SMwMemberPath variants;
    EXPECT_EQ(variants.SetFromText(*block, "AdditionalVariantsGround"), 0);
    EXPECT_EQ(block->ParamAddByPath(variants, &ground), kParamDone);
    // Number 0 is the base variant, so the first additional one has number 1.
    const CGameCtnBlockInfoMobil& copy = *block->GetVariantGround(1)->GetMobilEntry(0, 0);
    EXPECT_EQ(copy.Mobil, entry.Mobil);
    EXPECT_EQ(copy.SolidFrequency, 5u);
    ASSERT_EQ(copy.SolidDecals.size(), 1u);
    // The pointers are compared: both entries share one mobil, but the decals were cloned, as the
    // copy constructor of CGameCtnBlockInfoMobil does it.
    EXPECT_NE(copy.SolidDecals[0], entry.SolidDecals[0]);

    // For a removal, the path names the list, and the index of the entry is passed through a
    // pointer.
    const u32 first = 0;
    EXPECT_EQ(ground.ParamSubByPath(getPath("Mobils00"), &first), kParamDone);
    EXPECT_FALSE(ground.HasMobils());
}

// RotateUnitOffset turns the cells of a block to where BlockLocation shows them.
TEST(BlockInfoVariant, RotatedCellsMatchTheBlockLocation)
{
    // A quarter turn makes a block of 3 by 2 cells one of 2 by 3. The corner cell therefore lands
    // at x = 1 when turned east, at z = 2 when turned west, and at the opposite corner (2, 1) when
    // turned south.
    const GmNat3 wide{ 3, 1, 2 };
    EXPECT_EQ(RotateUnitOffset({}, wide, kEast), (GmInt3{ 1, 0, 0 }));
    EXPECT_EQ(RotateUnitOffset({}, wide, kSouth), (GmInt3{ 2, 0, 1 }));
    EXPECT_EQ(RotateUnitOffset({}, wide, kWest), (GmInt3{ 0, 0, 2 }));

    // The fixed seed repeats the same 1000 cases in each run, so a failure can be reproduced.
    std::mt19937 random(1);
    const SCellGeometry grid;
    for (u32 i = 0; i < 1000; ++i) {
        // Widths and depths run from 1 to 5, including blocks of a single row. The height stays 1,
        // since the turns are about the vertical axis.
        const GmNat3 size{ 1 + u32(random() % 5), 1, 1 + u32(random() % 5) };
        const GmNat3 cell{ u32(random() % size.x), 0, u32(random() % size.z) };
        const u32 dir = random() % 4;
        // The centre is used because it is half a cell away from the borders, so a small rounding
        // error cannot move it into a neighbouring cell.
        GmVec3 centre = grid.CellCenterToWorld(cell);
        centre.MultIso4(grid.BlockLocation({}, dir, size));
        const GmNat3 found = grid.WorldToCell(centre, { 16, 16, 16 });
        const GmInt3 turned = RotateUnitOffset({ s32(cell.x), 0, s32(cell.z) }, size, dir);
        EXPECT_EQ((GmInt3{ s32(found.x), 0, s32(found.z) }), turned) << size.x << ' ' << size.z << ' ' << dir;
    }
}

TEST(BlockInfo, EachKindHasItsMobilSlotsAndUnits)
{
    // The numbers are what OnCreate has to produce. Kinds with 0 slots in the air must still have
    // a VariantBaseAir, because the test dereferences it for each of them.
    const struct {
        u32 ClassId;
        u32 GroundSlots, AirSlots, GroundUnits, AirUnits;
        std::string LastGroundSlot;
    } cases[] = {
        { ClassIdOf<CGameCtnBlockInfoFlat>, 1, 0, 1, 0, "MobilsGround" },
        { ClassIdOf<CGameCtnBlockInfoFrontier>, 14, 0, 1, 0, "MobilsCross" },
        { ClassIdOf<CGameCtnBlockInfoTransition>, 12, 0, 1, 0, "Overlap-Right" },
        { ClassIdOf<CGameCtnBlockInfoClassic>, 1, 1, 1, 1, "MobilsGround" },
        { ClassIdOf<CGameCtnBlockInfoRoad>, 6, 6, 1, 1, "MobilsGroundCross" },
        { ClassIdOf<CGameCtnBlockInfoClip>, 1, 1, 1, 1, "MobilsGround" },
        { ClassIdOf<CGameCtnBlockInfoSlope>, 2, 4, 2, 2, "MobilsGroundStart" },
        { ClassIdOf<CGameCtnBlockInfoPylon>, 2, 7, 1, 1, "MobilsTopGround" },
        { ClassIdOf<CGameCtnBlockInfoRectAsym>, 9, 9, 1, 1, "MobilsGroundCornerSW" },
    };
    for (const auto& [classId, groundSlots, airSlots, groundUnits, airUnits, lastSlot] : cases) {
        const CMwNodRef<CGameCtnBlockInfo> block = MakeBlock(classId);
        SCOPED_TRACE(block->GetClassInfo().Name);
        // The name at the last expected index must match, which checks the table of names together
        // with the count. This needs at least one ground slot, and every row has one.
        EXPECT_EQ(std::data(block->GetKindInfo().GroundSlots)[groundSlots - 1], lastSlot);
        block->OnCreate();
        EXPECT_EQ(block->VariantBaseGround->MobilSlots.size(), groundSlots);
        EXPECT_EQ(block->VariantBaseAir->MobilSlots.size(), airSlots);
        EXPECT_EQ(block->VariantBaseGround->BlockUnitInfos.size(), groundUnits);
        EXPECT_EQ(block->VariantBaseAir->BlockUnitInfos.size(), airUnits);

        const CMwNodRef<CGameCtnBlockInfo> loaded = MakeBlock(classId);
        // The file holds nothing but the end mark, and OnCreate is not called here. Loading alone
        // must give the slots, even when no chunk mentions them.
        ASSERT_TRUE(Load(*loaded, "01 DE CA FA"));
        EXPECT_EQ(loaded->VariantBaseGround->MobilSlots.size(), groundSlots);
        EXPECT_EQ(loaded->VariantBaseAir->MobilSlots.size(), airSlots);
    }
}

TEST(BlockInfo, WritesItsChunksInOrder)
{
    CGameCtnBlockInfoClassic block;
    for (const auto letter : { CClassicArchive::R, CClassicArchive::E }) {
        const std::vector<u8> bytes = Save(block, letter);
        std::string chunks;
        // The chunks are not parsed. Every position is tested for the three upper bytes of
        // 0x0304E0xx, and the byte before them is collected as the chunk's number. This works as
        // long as no content of this empty block looks the same.
        for (size_t i = 0; i + 4 <= bytes.size(); ++i)
            if (bytes[i + 1] == 0xE0 && bytes[i + 2] == 4 && bytes[i + 3] == 3) chunks += ToHex({ &bytes[i], 1 }) + ' ';
        // Both sides go through Hex and ToHex, so that differences in spacing do not matter. The
        // two kinds of archive differ in chunk 22, which only the second one gets.
        EXPECT_EQ(ToHex(Hex(chunks)),
                  ToHex(Hex(letter == CClassicArchive::R ? "09 0F 13 15 17 20 23 26 27 28 29 2A 2B 2C 2E"
                                                         : "09 0F 13 15 17 20 22 23 26 27 28 29 2A 2B 2C 2E")));
    }
}

TEST(BlockInfo, NumbersItsVariants)
{
    CGameCtnBlockInfoClassic block;
    EXPECT_EQ(block.GetVariantCount(), 2u);
    EXPECT_FALSE(block.GetVariantGround(1));
    block.AdditionalVariantsGround = { new CGameCtnBlockInfoVariantGround, new CGameCtnBlockInfoVariantGround };
    block.AdditionalVariantsAir = { new CGameCtnBlockInfoVariantAir };
    // The order is base ground, base air, the additional ones on the ground, then those in the
    // air. With two and one additional variants, numbers 0 to 4 are taken, and 5 gives a default
    // index.
    const CGameCtnBlockInfo::SVariantIndex expected[] = { { true, 0 }, { false, 0 }, { true, 1 },
                                                          { true, 2 }, { false, 1 }, {} };
    const auto variants = block.GetVariants();
    for (u32 i = 0; i < std::size(expected); ++i) {
        EXPECT_EQ(block.SplitVariantIndex(i), expected[i]) << i;
        // GetVariants has only five entries, so `i` is tested before it is used as an index. For
        // the default index, GetVariant returns null.
        EXPECT_EQ(block.GetVariant(expected[i].IsGround, expected[i].Index), i < 5 ? variants[i] : nullptr) << i;
    }
}

// Some old files tell only by the name of a block which waypoint it is.
TEST(BlockInfo, OldFilesGetTheirWaypointTypeFromTheName)
{
    // The rows show the limits of the rule: a pillar gets no type, upper and lower case differ,
    // and "Finish" alone is not enough for a flat block.
    const struct {
        u32 ClassId;
        std::string Name;
        bool IsPillar;
        EWayPointType Type;
    } cases[] = {
        { ClassIdOf<CGameCtnBlockInfoClassic>, "xStartLine", false, EWayPointType::Start },
        { ClassIdOf<CGameCtnBlockInfoClassic>, "xStartLine", true, EWayPointType::None },
        { ClassIdOf<CGameCtnBlockInfoClassic>, "StartFinishLine", false, EWayPointType::StartFinish },
        { ClassIdOf<CGameCtnBlockInfoFlat>, "xCheckpoint", false, EWayPointType::Checkpoint },
        { ClassIdOf<CGameCtnBlockInfoFlat>, "xcheckpoint", false, EWayPointType::None },
        { ClassIdOf<CGameCtnBlockInfoFlat>, "Finish", false, EWayPointType::None },
    };
    for (const auto& [classId, name, isPillar, type] : cases) {
        const CMwNodRef<CGameCtnBlockInfo> block = MakeBlock(classId);
        // This must be set before loading, because the type is derived while the file is read.
        block->IsPillar = isPillar;
        const std::vector<u8> text(name.begin(), name.end());
        // The length of the name is written as one byte followed by three zeros, so the names in
        // the table must be shorter than 256 characters.
        ASSERT_TRUE(Load(*block, "02 A0 01 03  03 00 00 00  00 00 00 40 " + ToHex({ { u8(text.size()) } }) +
                                     " 00 00 00 " + ToHex(text) + " FF FF FF FF  FF FF FF FF  01 DE CA FA"));
        EXPECT_EQ(block->WayPointType, type) << name;
    }
}

TEST(BlockInfo, OldZoneIdBecomesTheAutoTerrainOfEachColumn)
{
    CGameCtnBlockInfoClassic block;
    // The first two cells stand on top of each other, so three cells make two columns. They must
    // be there before loading, as the chunk itself has only the zone's name.
    for (const GmNat3& offset : { GmNat3{ 0, 0, 0 }, GmNat3{ 0, 1, 0 }, GmNat3{ 1, 0, 0 } })
        block.VariantBaseGround->AddUnit(offset);
    // The four bytes before the end mark spell "Dirt", with their count in front.
    ASSERT_TRUE(Load(block, "02 E0 04 03  03 00 00 00  00 00 00 40  04 00 00 00 44 69 72 74  01 DE CA FA"));
    const auto& terrains = block.VariantBaseGround->AutoTerrains;
    ASSERT_EQ(terrains.size(), 2u);
    EXPECT_EQ(terrains[1]->Offset, (GmInt3{ 1, 0, 0 }));
    EXPECT_EQ(terrains[1]->Genealogy->CurrentZoneId, CMwId("Dirt"));
    EXPECT_EQ(terrains[1]->Genealogy->CurrentIndex, 5u);
}

// Each old chunk is read exactly to its end. Otherwise the rest of the file would be lost, because nothing else tells
// where the chunk ends.
TEST(BlockInfo, ReadsOldChunksToTheirExactEnd)
{
    // `none` serves both as a null reference and as an unset id. `list` is an empty list, with its
    // version in front of the count.
    const std::string zero = "00 00 00 00 ", none = "FF FF FF FF ", id = "03 00 00 00 " + none,
                      list = "0A 00 00 00 " + zero;
    // Each zero is a number of 4 bytes, so zeros(6) stands for 24 bytes.
    const auto zeros = [&](u32 count) {
        std::string text;
        while (count--) text += zero;
        return text;
    };
    // `base` is how the chunks 00, 01, 04, 05 and 08 begin: an id, six numbers (one of them a flag), pillars, the cells
    // on the ground and in the air, two slots of the variant on the ground, and one slot of the variant in the air.
    const std::string base = id + zeros(6) + none + zeros(2) + "02 00 00 00 " + zeros(2) + "01 00 00 00 " + zero;
    // The bodies are as empty as the format allows, and the counts are mostly 0. Some end in
    // single bytes, so a reader that takes a flag for a full number runs into the end mark.
    const std::pair<const char*, std::string> chunks[] = {
        { "00", base + none },
        { "01", base },
        { "02", id },
        { "03", zeros(2) + id },
        { "04", base + zero + "00 00 00" },
        { "05", base + zeros(2) + "00" },
        { "06", zero + id },
        { "07", zeros(12) },
        { "08", base + zeros(2) + "00  01 00 00 00 61" },
        { "0A", zero + none + none },
        { "0B", zero + none + none + none },
        { "0C", zeros(24) },
        { "0D", zero },
        { "0E", zero + none + none + none },
        { "11", list + list },
        { "12", none + none },
        { "14", none },
        { "16", zero },
        { "18", "01 00 00 00 " + zeros(3) + none },
        { "19", list },
        { "1A", list + zeros(2) },
        { "1B", list },
        { "1C", id + zeros(2) },
        { "1D", zeros(5) + none + zeros(2) },
        { "1E", "02 00 00 00 " + zeros(2) + "01 00 00 00 " + zero },
        { "1F", none },
        { "21", none + zeros(11) },
        { "24", none + zero },
        { "25", zero },
    };
    for (const auto& [chunk, body] : chunks) {
        // Each chunk gets a fresh block, so that nothing read earlier can affect the result.
        CGameCtnBlockInfoClassic block;
        // The end mark follows the body directly. If the reader takes one byte too many or too
        // few, it does not find the mark where it looks for the next chunk, and Load fails.
        EXPECT_TRUE(Load(block, chunk + std::string(" E0 04 03 ") + body + "01 DE CA FA")) << chunk;
    }
}

TEST(BlockInfo, ReadsOldRolesClipsAndPylons)
{
    CGameCtnBlockInfoClassic block;
    // The third chunk has records that the block does not keep, yet all their bytes must be passed
    // over to reach the end mark.
    ASSERT_TRUE(Load(block, "2B E0 04 03  00 00 00 00  01 00 00 00  01 00 00 00" // BaseType is 1, Generator
                            "2D E0 04 03  01 00 00 00"                           // ProdState is Obsolete
                            "10 E0 04 03  01 00 00 00  01 00 00 00  02 00 00 00  03 00 00 00" // old records, skipped
                            "00 00 00 00  02 00 00 00  AA BB  00 00 00 00  01 DE CA FA"));
    EXPECT_EQ(block.BaseType, EBaseRole::Generator);
    EXPECT_EQ(block.ProdState, EProdState::Obsolete);

    CGameCtnBlockInfoClip clip;
    ASSERT_TRUE(Load(clip, "03 30 05 03  01 00 00 00  01 DE CA FA"));
    EXPECT_EQ(clip.ClipType, EClipType::FreeClipSide);
    // these old chunks hold the clip's partner itself, newer ones only its name
    for (const char* chunk : { "00", "01" }) {
        CGameCtnBlockInfoClip old;
        // The partner is written inside the clip as object 1, with a chunk that gives it the name
        // "End". The first end mark closes the partner, the second one the clip.
        ASSERT_TRUE(Load(old, chunk + std::string(" 30 05 03  01 00 00 00  00 30 05 03  02 A0 01 03  03 00 00 00"
                                                  "00 00 00 40  03 00 00 00 45 6E 64  FF FF FF FF  FF FF FF FF"
                                                  "01 DE CA FA  01 DE CA FA")));
        // Only the partner's name is kept, as in newer files.
        EXPECT_EQ(old.ASymmetricalClipId, CMwId("End"));
    }

    CGameCtnBlockInfoPylon pylon;
    ASSERT_TRUE(
        Load(pylon, "00 50 05 03  FF FF FF FF  FF FF FF FF  FF FF FF FF  03 50 05 03  FF FF FF FF  01 DE CA FA"));
    // This builds the old layout of 24 slots by hand. It has to be in place before the next Load,
    // whose chunk makes the pylon rearrange the slots.
    pylon.VariantBaseGround->ResetMobilSlots(24);
    for (const u32 slot : { 15, 16, 22, 23 }) {
        const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
        pylon.VariantBaseGround->AddMobil(slot, mobil.Get());
    }
    ASSERT_TRUE(Load(pylon, "01 50 05 03  00 00 80 3F  01 00 00 00  FE FF FF FF  01 DE CA FA"));
    EXPECT_EQ(pylon.PylonAmount, EPylonAmount::Four);
    EXPECT_EQ(pylon.PylonPlacement, EPylonPlacement::RoadExterior);
    // The 24 slots become 2 on the ground and 7 in the air. All four mobils must arrive, at the
    // first and last slots of both variants.
    EXPECT_EQ(pylon.VariantBaseGround->MobilSlots.size(), 2u);
    EXPECT_EQ(pylon.VariantBaseAir->MobilSlots.size(), 7u);
    EXPECT_TRUE(pylon.VariantBaseGround->GetMobil(0, 0) && pylon.VariantBaseGround->GetMobil(1, 7));
    EXPECT_TRUE(pylon.VariantBaseAir->GetMobil(0, 0) && pylon.VariantBaseAir->GetMobil(6, 0));
}

TEST(BlockInfo, ReadsOldPillarsSpawnsWaypointsAndHelpers)
{
    // `helper` is the class and the end mark of an otherwise empty object. In the chunks, the
    // number of the object comes before it.
    const std::string none = "FF FF FF FF ", one = "01 00 00 00 ", zero = "00 00 00 00 ",
                      helper = " 00 10 01 0A 01 DE CA FA ";
    // Twelve floats: nine for a rotation by a quarter turn, then the translation. 00 00 E0 40 is
    // 7, the value that the test looks for in x.
    const std::string turned = "00 00 00 00  00 00 00 00  00 00 80 3F  00 00 00 00  00 00 80 3F  00 00 00 00"
                               "00 00 80 BF  00 00 00 00  00 00 00 00  00 00 E0 40  00 00 00 00  00 00 00 00";
    // The checks are plain function pointers. The lambdas can be stored in them because they
    // capture nothing.
    const struct {
        std::string Chunk;
        bool (*IsTaken)(const CGameCtnBlockInfo&);
    } cases[] = {
        { "03" + std::string(" E0 04 03 ") + one + zero + "03 00 00 00" + none,
          [](const auto& it) { return it.IsPillar; } },
        { "06 E0 04 03 " + one + "03 00 00 00" + none, [](const auto& it) { return it.IsPillar; } },
        { "07 E0 04 03 " + turned, [](const auto& it) { return it.VariantBaseAir->SpawnLoc.Transl.x == 7; } },
        { "0A E0 04 03 " + one + none + one + helper,
          [](const auto& it) { return it.WayPointType == EWayPointType::Finish && it.VariantBaseAir->HelperMobil; } },
        { "0B E0 04 03 " + one + none + none + one + helper,
          [](const auto& it) { return bool(it.VariantBaseGround->FacultativeHelperMobil); } },
        { "0E E0 04 03 " + one + one + helper + none + none,
          [](const auto& it) {
              return it.WayPointType == EWayPointType::Finish && it.VariantBaseGround->HelperMobil;
          } },
        { "1A E0 04 03  0A 00 00 00 " + one + one + " 00 00 12 03 01 DE CA FA  02 00 00 00 " + zero,
          [](const auto& it) { return it.VariantBaseGround->AutoTerrainHeightOffset == 2; } },
        { "24 E0 04 03 " + none + "02 00 00 00", [](const auto& it) { return it.Dir == kSouth; } },
    };
    for (const auto& [chunk, isTaken] : cases) {
        CGameCtnBlockInfoClassic block;
        // The result of Load is tested apart from the value, so that a failure shows whether the
        // chunk could not be read or its content went to the wrong place.
        EXPECT_TRUE(Load(block, chunk + "01 DE CA FA")) << chunk;
        EXPECT_TRUE(isTaken(block)) << chunk;
    }
}

// In old files, a variant has one trigger, and WayPointType tells whether this trigger changes the physics.
TEST(BlockInfo, WayPointTypeTellsTheKindOfAnOldTrigger)
{
    // Type 1 is a real waypoint, the finish. Types 5 and 6 mark triggers that change the physics,
    // and such a block is no waypoint.
    for (const u8 type : { 1, 5, 6 }) {
        CGameCtnBlockInfoClassic block;
        CGameCtnBlockInfoVariantGround& ground = *block.VariantBaseGround;
        const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
        // The old trigger is put in place by hand, because chunk 26 has only the type. Reading it
        // then decides where the solid of LegacyTrigger goes.
        ground.LegacyTrigger = new CSceneMobil;
        ground.LegacyTrigger->SetSolid(solid.Get());
        ASSERT_TRUE(Load(block, "26 E0 04 03 " + ToHex({ { type } }) + " 00 00 00  01 DE CA FA"));
        const bool isWayPoint = type == 1;
        // The pointers are compared, so the solid must be handed over itself, not as a copy.
        EXPECT_EQ(isWayPoint ? ground.WayPointTriggerSolid : ground.PhysicsModTriggerSolid, solid);
        // Only type 6 works upwards. Type 1 has no physics trigger and keeps the direction PlusZ.
        EXPECT_EQ(ground.PhysicsModTriggerType, type == 6 ? EPhysicsModTrigger::PlusY : EPhysicsModTrigger::PlusZ);
        EXPECT_EQ(block.WayPointType, isWayPoint ? EWayPointType::Finish : EWayPointType::None);
    }
}

// In the oldest files, the trigger is linked to the mobil that shows the block. The trigger can be touched but not
// seen.
TEST(BlockInfo, FindsTriggersLinkedToMobilsInTheOldestFiles)
{
    const CMwNodRef<CSceneMobil> shown = new CSceneMobil, trigger = new CSceneMobil;
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    // These two flags are what makes the linked mobil a trigger: it can be touched, but not seen.
    tree->Flags.IsCollidable = true;
    tree->Flags.IsVisible = false;
    trigger->SetTree(tree.Get());
    ASSERT_TRUE(shown->AttachLinkedObject(*trigger));
    CClassicBufferMemory buffer;
    CSystemArchiveNod writer(buffer, CClassicArchive::Writes);
    // The file of a block model counts the model itself as object 0. Here, another object takes this number, so that
    // `writer` numbers the following objects as in such a file. Its bytes are left out below.
    DoFields(writer, CMwNodRef<CMwNod>(new CGameCtnAutoTerrain));
    // Everything written from here on is the file of the block. The bytes before belong to the
    // object that only takes number 0.
    const size_t start = buffer.Bytes.size();
    // The second line begins with the block's pillars, of which there are none.
    DoFields(writer, u32(0x0304E001), CMwId("Gate"), u32(), u32(), u32(), true, u32(), u32());
    // After the pillars come no cells on the ground or in the air, one slot with one object, no
    // slots in the air, and the end mark. The values must have exactly these types, since each
    // one's size decides where the next is read.
    DoFields(writer, CMwNodRef<CMwNod>(), u32(), u32(), u32(1), u32(1), CMwNodRef(shown), u32(), u32(0xFACADE01));
    CGameCtnBlockInfoClassic block;
    ASSERT_TRUE(Load(block, { buffer.Bytes.begin() + s64(start), buffer.Bytes.end() }));
    EXPECT_EQ(block.Ident.Id, CMwId("Gate"));
    // The visible mobil stays in its slot, while the linked one becomes the trigger.
    EXPECT_TRUE(block.VariantBaseGround->GetMobil(0, 0));
    ASSERT_TRUE(block.VariantBaseGround->WayPointTriggerSolid);
    EXPECT_TRUE(block.VariantBaseGround->WayPointTriggerSolid->GetTree()->Flags.IsCollidable);
}

TEST(BlockInfoClip, ConnectsWithItsPartner)
{
    CGameCtnBlockInfoClip a, b;
    a.Ident.Id = CMwId("A");
    b.Ident.Id = CMwId("B");
    // A clip without a named partner connects with its own kind, and with no other.
    EXPECT_TRUE(a.IsCompatibleClip(&a));
    EXPECT_FALSE(a.IsCompatibleClip(&b));
    // Naming a partner replaces this rule, so `a` now takes `b` but not itself.
    a.ASymmetricalClipId = b.Ident.Id;
    EXPECT_TRUE(a.IsCompatibleClip(&b));
    EXPECT_FALSE(a.IsCompatibleClip(&a));

    a.ClipType = b.ClipType = EClipType::FreeClipSide;
    EXPECT_TRUE(b.IsCompatibleClip(&a)) << "free ones take each other";
    // For free clips, the sides count too: they must be opposite, as east and west are. The call
    // is not symmetrical, because `a` names `b` as its partner but `b` names none.
    EXPECT_TRUE(a.IsCompatibleFreeClip(b, kEast, kWest));
    EXPECT_FALSE(a.IsCompatibleFreeClip(b, kEast, kEast));
    EXPECT_FALSE(b.IsCompatibleFreeClip(a, kEast, kWest));
    // A full free clip lifts these conditions, so even equal sides and a partner that is not named
    // are accepted.
    a.IsFullFreeClip = true;
    EXPECT_TRUE(b.IsCompatibleFreeClip(a, kEast, kEast));
}

TEST(BlockInfo, CountsItsVertices)
{
    const auto makeTree = [](u32 vertexCount) {
        const CMwNodRef<CPlugTree> tree = new CPlugTree;
        const CMwNodRef<CPlugVisualIndexedTriangles> visual = new CPlugVisualIndexedTriangles;
        visual->SetVertexCount(vertexCount);
        tree->SetVisual(visual.Get());
        return tree;
    };
    CGameCtnBlockInfoClassic block;
    block.OnCreate();
    // A block without objects has no vertices, which gives the text for an unknown count.
    EXPECT_EQ(CGameCtnBlockInfoClassic().GetStatsText(), "??");
    const CMwNodRef<CSceneMobil> plain = new CSceneMobil, detailed = new CSceneMobil;
    plain->SetTree(makeTree(3000).Get());
    const CMwNodRef<CPlugTreeVisualMip> levels = new CPlugTreeVisualMip;
    // The first level is the one seen from near, the last one that from afar.
    levels->AddLevel(makeTree(5000).Get(), 10);
    levels->AddLevel(makeTree(1000).Get(), 100);
    detailed->SetTree(levels.Get());
    block.VariantBaseGround->AddMobil(0, plain.Get());
    block.VariantBaseGround->AddMobil(0, detailed.Get());
    // From afar, the objects have 3000 and 1000 vertices. The larger number counts, divided by the
    // single column of the ground variant.
    EXPECT_EQ(block.GetStatsText(), "3 000vu");
    // The sums are 8000 near and 4000 far, hence 50%lod. One of two objects changes with distance,
    // hence 50%ld. The air variant has no vertices and adds no text.
    EXPECT_EQ(block.GetStatsTextWide(), u"   Ground: 1xz 1000-3000v 50%lod(50%ld)");
}

TEST(BlockInfo, FrontierZoneGetsItsHeightFromItsBlock)
{
    CGameCtnZoneFrontier frontier;
    frontier.BlockInfoFrontier = new CGameCtnBlockInfoFrontier;
    // The cells stand at the heights 0, 1 and 2, so the zone must become 3 high. The file itself
    // has no content, so the height can only come from them.
    for (u32 y = 0; y < 3; ++y) frontier.BlockInfoFrontier->VariantBaseGround->AddUnit({ 0, y, 0 });
    ASSERT_TRUE(Load(frontier, "01 DE CA FA"));
    EXPECT_EQ(frontier.Height, 3u);
}

TEST(BlockInfo, MirroredColumnUsesTheSymmetricalTransition)
{
    CMwNodRef<CGameCtnZoneTransition> zone = new CGameCtnZoneTransition, mirrored = new CGameCtnZoneTransition;
    const CMwNodRef<CGameCtnBlockInfoTransition> partner = new CGameCtnBlockInfoTransition;
    zone->BlockInfoTransition = new CGameCtnBlockInfoTransition;
    CGameCtnZoneGenealogy column;
    column.SetCurrentZone(zone.Get(), 0, kEast);
    // The block is its own mirror image, so the zone can stay and only the direction changes, from
    // east to west.
    zone->BlockInfoTransition->VariantBaseGround->ManualSymmetries.V = true;
    column.Mirror(true);
    EXPECT_EQ(column.Dir, kWest);

    // A partner alone is not enough. The column needs a zone to change to, and the partner leads
    // to one only through its ZoneLink, which is set below.
    zone->BlockInfoTransition->SymmetricalBlockInfoConnected = partner.Get();
    column.Mirror(true);
    EXPECT_EQ(column.CurrentZone, zone.Get()) << "no zone has the partner";
    partner->ZoneLink = mirrored.Get();
    zone->BlockInfoTransition->Dir = kNorth;
    column.Mirror(true);
    EXPECT_EQ(column.CurrentZone, mirrored.Get());
    EXPECT_EQ(column.Dir, kEast);
}

TEST(BlockInfo, ReleasesUnusedModelsThatReferToEachOther)
{
    const CLogCapture quiet;
    CInstallation files;
    // Models of other tests may still exist, so the counts are compared with this one instead of
    // with 0.
    const size_t countBefore = CGameCtnBlockInfo::GetAll().size();
    const auto getReplacement = [](const CGameCtnBlockInfo& block) {
        return block.VariantBaseGround->BlockUnitInfos.at(0)->ReplacementBlockInfo.Get();
    };
    {
        const CMwNodRef<CGameCtnBlockInfo> a = new CGameCtnBlockInfoClassic, b = new CGameCtnBlockInfoRoad;
        // B is saved twice. The first time, it gets a file that A's file can refer to. The second
        // time, it also refers to A, which closes the ring on disk.
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"B.kvz", *b, files->GetDataFolder()));
        a->VariantBaseGround->AddUnit().ReplacementBlockInfo = b;
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"A.kvz", *a, files->GetDataFolder()));
        b->VariantBaseGround->AddUnit().ReplacementBlockInfo = a;
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"B.kvz", *b, files->GetDataFolder()));
        CGameCtnBlockInfo::ReleaseUnusedCycles();
        // The variables `a` and `b` add references from outside the ring, so the release must
        // leave its cells alone.
        EXPECT_EQ(getReplacement(*b), a.Get()) << "somebody holds them";
    }
    // With the variables gone, the two models are held only by each other's cells.
    CGameCtnBlockInfo::ReleaseUnusedCycles();
    EXPECT_EQ(CGameCtnBlockInfo::GetAll().size(), countBefore);

    CMwNodRef<CGameCtnBlockInfo> a =
        LoadNodRefFromFid<CGameCtnBlockInfo>(*files->GetDataFolder()->GetOrCreateFidByPath(u"A.kvz"));
    ASSERT_TRUE(a);
    // Loading A alone must bring in B through the reference, and the reference in B must lead back
    // to the same A, not to a second copy.
    ASSERT_TRUE(getReplacement(*a));
    EXPECT_EQ(getReplacement(*getReplacement(*a)), a.Get());
    EXPECT_EQ(CGameCtnBlockInfo::GetAll().size(), countBefore + 2);
    // This was the only reference from outside, so the loaded ring is now unused.
    a = {};
    CGameCtnBlockInfo::ReleaseUnusedCycles();
    EXPECT_EQ(CGameCtnBlockInfo::GetAll().size(), countBefore);
}

// A clip's file names a road, which uses the clip in turn. So the road is loaded before the clip itself is read, and
// must still learn that this clip is a free one.
TEST(BlockInfo, ModelLoadedByItsFreeClipHasFreeClips)
{
    const CLogCapture quiet;
    CInstallation files;
    {
        const CMwNodRef<CGameCtnBlockInfoClip> clip = new CGameCtnBlockInfoClip;
        const CMwNodRef<CGameCtnBlockInfo> road = new CGameCtnBlockInfoRoad;
        clip->ClipType = EClipType::FreeClipSide;
        // The clip is saved first without the road, to have a file that the road can name, and
        // again below once it refers to the road.
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Clip.kvz", *clip, files->GetDataFolder()));
        road->VariantBaseGround->AddUnit().SetClip(kNorth, clip);
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Road.kvz", *road, files->GetDataFolder()));
        clip->VariantBaseGround->AddUnit().ReplacementBlockInfo = road;
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Clip.kvz", *clip, files->GetDataFolder()));
    }
    // The ring must leave memory first, so that the load below reads both files anew.
    CGameCtnBlockInfo::ReleaseUnusedCycles();
    CMwNodRef<CGameCtnBlockInfoClip> clip =
        LoadNodRefFromFid<CGameCtnBlockInfoClip>(*files->GetDataFolder()->GetOrCreateFidByPath(u"Clip.kvz"));
    ASSERT_TRUE(clip);
    const CGameCtnBlockInfo* const road = clip->VariantBaseGround->BlockUnitInfos.at(0)->ReplacementBlockInfo.Get();
    ASSERT_TRUE(road);
    // The road met the clip before the clip's own type was read, so this flag has to be brought up
    // to date afterwards.
    EXPECT_TRUE(road->VariantBaseGround->HasFreeClips);
    clip = {};
    CGameCtnBlockInfo::ReleaseUnusedCycles();
}

// Two block models refer to each other. If the file of one is damaged, neither may be loaded.
TEST(BlockInfo, RefusesModelsThatReferToADamagedModel)
{
    const CLogCapture quiet;
    CInstallation files;
    CSystemFids& folder = *files->GetDataFolder();
    constexpr u32 kPlain = 0; // files are not compressed, so that a damaged one is read up to its end
    {
        const CMwNodRef<CGameCtnBlockInfo> a = new CGameCtnBlockInfoClassic, b = new CGameCtnBlockInfoRoad;
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"B.kvz", *b, &folder, kPlain));
        a->VariantBaseGround->AddUnit().ReplacementBlockInfo = b;
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"A.kvz", *a, &folder, kPlain));
        b->VariantBaseGround->AddUnit().ReplacementBlockInfo = a;
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"B.kvz", *b, &folder, kPlain));
    }
    CGameCtnBlockInfo::ReleaseUnusedCycles();
    CSystemFid& file = *folder.GetOrCreateFidByPath(u"A.kvz");
    // The bytes are kept, so that the same file can be restored at the end.
    const std::vector<u8> whole = file.OpenForReading()->ReadRest();
    // Only the last 4 bytes are cut off. The reader thus reaches the reference to B, and loads B,
    // before it finds A damaged.
    ASSERT_TRUE(file.WriteContent(std::span(whole).first(whole.size() - 4)));
    // B's file is whole, but needs A. Each name is tried twice, because a model left half loaded
    // by the first try could be found by the second.
    for (const char16_t* name : { u"A.kvz", u"A.kvz", u"B.kvz", u"B.kvz" })
        EXPECT_FALSE(LoadNodRefFromFid<CGameCtnBlockInfo>(*folder.GetOrCreateFidByPath(name)));
    ASSERT_TRUE(file.WriteContent(whole));
    // A failed load must not be remembered: once the file is whole again, the same entry loads.
    EXPECT_TRUE(LoadNodRefFromFid<CGameCtnBlockInfo>(file));
    CGameCtnBlockInfo::ReleaseUnusedCycles();
}

TEST(BlockInfo, CopiesTheMacroBlockOfItsIcon)
{
    const CMwNodRef<CGameCtnBlockInfo> block = new CGameCtnBlockInfoClassic;
    const CMwNodRef<CGameCtnMacroBlockInfo> source = new CGameCtnMacroBlockInfo;
    source->Blocks.resize(3);
    source->IconCache = std::make_unique<SGameCtnCollectorIcon>();
    // The width 7 is only a mark by which the copied icon can be recognised.
    source->IconCache->Width = 7;
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(*block, "IconMacroBlockInfo"), 0u);
    ASSERT_EQ(block->ParamSetByPath(path, source.Get()), kParamDone);
    // The source is emptied after the setting. If the block shared it, its list would now be empty
    // as well, but it still has three entries.
    source->Blocks.clear();
    EXPECT_EQ(block->IconMacroBlockInfo->Blocks.size(), 3u);
    EXPECT_EQ(block->IconCache->Width, 7);
}
