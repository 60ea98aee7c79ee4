/*
 * Builds small macroblocks, runs them through CGameCtnMacroBlockInfo and compares the result with
 * values worked out by hand or by a second route. A typical test makes models in an
 * SMacroBlockModels, lists blocks or items that name those models by Ident, and calls
 * ConnectMacroBlock, which finds the models for these names. Then Initialize generates one block
 * model for the whole group, or CreateSymmetrical makes the mirrored macroblock. Both give null
 * while the macroblock is not connected, so the order of these calls matters. Other tests write a
 * macroblock to bytes, or put old chunks together by hand, and check what Load makes of them.
 */
#include "game/map/macroblock/macro_block_info.h"

#include "core/archive_fields.h"
#include "core/chunk_rows.h"
#include "core/log.h"
#include "core/text/format.h"
#include "game/clips/clip_group.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/block_skin.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/map/object_info.h"
#include "game/map/terrain/zone_transition.h"
#include "plug/character/char_phy_special_property.h"
#include "plug/shading/decals/decal_model.h"
#include "plug/traffic/spline_3d.h"
#include "script/traits/containers.h"
#include "system/archive_nod.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/macro_blocks.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numbers>
#include <random>
#include <set>

using SBlock = CGameCtnMacroBlockInfo::SBlock;
using SItem = CGameCtnMacroBlockInfo::SItem;
using SItemLink = CGameCtnMacroBlockInfo::SItemLink;

// The text form lets cells be sorted in a multiset and makes a failed comparison readable. The
// blank at the end separates the cell from the direction that Describe writes after it, as in
// "3,0,0 3".
static std::string Cell(u32 x, u32 y, u32 z) { return Format("%d,%d,%d ", int(x), int(y), int(z)); }

// Compares with fixed bytes. A test that saves and loads again would still pass if writing and
// reading changed in the same way, but old files could then no longer be read.
TEST(MacroBlock, BlocksKeepTheirStoredForm)
{
    SBlock block{ .Ident = { CMwId("Road"), CMwId::FromNumber(202), kMakerId }, .Coord = { 1, 0, 2 }, .Dir = kWest };
    block.IsGround = true;
    CClassicBufferMemory buffer;
    CClassicArchive writer(buffer, CClassicArchive::Writes);
    block.Archive(writer);
    EXPECT_EQ(ToHex(buffer.Bytes),
              ToHex(Hex("01 00 00 00 03 00 00 00 00 00 00 40 04 00 00 00 52 6F 61 64 CA 00 00 00 00 00 00 40 05 00 00 "
                        "00 54 61 76 6F 6B 01 00 00 00 00 00 00 00 02 00 00 00 03 00 00 00 00 00 00 00 00 00 00 00 01 "
                        "00 00 00 00 00 00 00")));
}

// The model of a turned block must cover the block's cells and no others.
TEST(MacroBlock, ModelCoversExactlyTheCellsOfTurnedBlocks)
{
    // The fixed seed gives the same hundred shapes in each run, so a failure can be repeated.
    std::mt19937 engine(1);
    // Gives 0 to count - 1, so count must not be zero. The plain remainder has the same result
    // with each standard library, which std::uniform_int_distribution does not promise. The calls
    // inside braces below run from left to right, so the order of the numbers is fixed too.
    const auto random = [&](u32 count) { return u32(engine() % count); };
    SMacroBlockModels blocks;
    for (u32 i = 0; i < 100; ++i) {
        const CMwNodRef<CGameCtnBlockInfoClassic> model = blocks.AddModel(("Block" + std::to_string(i)).c_str());
        CGameCtnBlockInfoVariant& shape = *model->VariantBaseAir;
        // Adds one to five cells within a box of 3 by 2 by 3, so the shapes are often uneven and a
        // wrong turn shows up.
        for (u32 cell = 1 + random(5); cell != 0; --cell) shape.AddUnit({ random(3), random(2), random(3) });
        shape.UpdateDerived(EBlockKind::Classic);

        CGameCtnMacroBlockInfo macroBlock;
        for (u32 count = 3; count != 0; --count)
            macroBlock.Blocks.push_back(
                { .Ident = model->Ident, .Coord = { random(9), random(9), random(9) }, .Dir = random(4) });
        ASSERT_TRUE(blocks.Get().ConnectMacroBlock(macroBlock));
        const CGameCtnBlockInfoClassic* const generated = macroBlock.Initialize();
        ASSERT_TRUE(generated);
        // Blocks are placed at random and may overlap. The multisets count a cell once for each
        // block that covers it, so the model must do the same.
        std::multiset<std::string> cells, drawn;
        for (const auto& unit : generated->VariantBaseAir->BlockUnitInfos)
            cells.insert(Cell(unit->Offset.x, unit->Offset.y, unit->Offset.z));
        // The generated tree has one child for each block here, because these blocks have no
        // clips. The child's Location takes a point from the block's own space to that of the
        // macroblock.
        for (const auto& piece : generated->VariantBaseAir->GetMobil(0, 0)->GetTree()->GetChilds())
            for (const auto& unit : shape.BlockUnitInfos) {
                // A cell measures 32 by 8 by 32. The test moves its centre, not its corner,
                // because a turned corner can end up on the border of the next cell, and rounding
                // could then change the result. The centre stays half a cell away from each
                // border.
                const auto [x, y, z] = unit->Offset;
                const GmVec3 center =
                    GmVec3{ (float(x) + .5f) * 32, (float(y) + .5f) * 8, (float(z) + .5f) * 32 }.MultIso4(
                        piece->Location);
                // The casts cut off the fraction: a centre at x = 48 gives 1.5 and so cell 1.
                drawn.insert(Cell(u32(center.x / 32), u32(center.y / 8), u32(center.z / 32)));
            }
        EXPECT_EQ(drawn, cells);
    }
}

// A turn about the origin alone would swing the bar out of its cells, so the location must also
// move it back. With kEast the cell { 1, 0, 0 } has its centre at { 48, 4, 16 }. Three quarter
// turns bring it to { -16, 4, 48 }, and the shift by 32 to { 16, 4, 48 }, which is in the cell {
// 0, 0, 1 }.
TEST(MacroBlock, TurnedLongBlockStillStartsAtItsCoord)
{
    SMacroBlockModels blocks;
    const CMwNodRef<CGameCtnBlockInfoClassic> model = blocks.AddModel("Bar");
    model->VariantBaseAir->AddUnit({ 1, 0, 0 });
    model->VariantBaseAir->UpdateDerived(EBlockKind::Classic);
    CGameCtnMacroBlockInfo macroBlock;
    macroBlock.Blocks.push_back({ .Ident = model->Ident, .Dir = kEast });
    ASSERT_TRUE(blocks.Get().ConnectMacroBlock(macroBlock));
    // Without options, Initialize still generates a model here, as there is none yet.
    const GmIso4& location =
        macroBlock.Initialize()->VariantBaseAir->GetMobil(0, 0)->GetTree()->GetChilds()[0]->Location;
    GmIso4 expected;
    expected.SetRotYQuarterTurns(3);
    expected.Transl = { 32, 0, 0 };
    EXPECT_EQ(location, expected);
    // The turn swaps width and depth: 2 by 1 by 1 becomes 1 by 1 by 2.
    EXPECT_EQ(macroBlock.GetSize(), (GmNat3{ 1, 1, 2 }));
}

// Two blocks of one cell stand next to each other, with the same clip on all four sides of both.
// Where they touch, the clips must disappear from the generated model, and the other sides must
// keep theirs.
TEST(MacroBlock, HasClipsOnlyOnItsOutside)
{
    SMacroBlockModels blocks;
    const CMwNodRef<CGameCtnBlockInfoClassic> model = blocks.AddModel("Hut");
    const CMwNodRef<CGameCtnBlockInfoClip> clip = new CGameCtnBlockInfoClip;
    clip->OnCreate();
    for (u32 side = 0; side < 4; ++side) model->VariantBaseAir->BlockUnitInfos[0]->SetClip(side, clip);
    CGameCtnMacroBlockInfo macroBlock;
    EXPECT_FALSE(macroBlock.Initialize({ .RegenerateBlockInfo = true })) << "not connected";
    // This value stands for a size that is not known, because no model could be generated.
    EXPECT_EQ(macroBlock.GetSize().x, 0xFFFFFFFF);
    // The second block is turned, but as it has the same clip on each side, the expected result
    // does not depend on the turn.
    macroBlock.Blocks = { { .Ident = model->Ident }, { .Ident = model->Ident, .Coord = { 0, 0, 1 }, .Dir = kSouth } };
    ASSERT_TRUE(blocks.Get().ConnectMacroBlock(macroBlock));
    // The reference must keep this first model alive until the end. If it were freed when the next
    // one is made, the new model could get the same address, and the last comparison would fail by
    // chance.
    const CMwNodRef<CGameCtnBlockInfoClassic> generated = macroBlock.Initialize({ .RegenerateBlockInfo = true });
    const auto& units = generated->VariantBaseAir->BlockUnitInfos;
    ASSERT_EQ(units.size(), 2u);
    // The units come in the order of the blocks. The side on which the first one meets the second
    // is the opposite side as seen from the second.
    for (u32 side = 0; side < 4; ++side) {
        const bool leadsToSecond = MoveBySide({ 0, 0, 0 }, side) == GmNat3{ 0, 0, 1 };
        EXPECT_EQ(bool(units[0]->Clips[side]), !leadsToSecond) << side;
        EXPECT_EQ(bool(units[1]->Clips[OppositeSide(side)]), !leadsToSecond) << side;
    }
    // Without RegenerateBlockInfo the model made before is returned. With it, a new one is made
    // although nothing has changed.
    EXPECT_EQ(macroBlock.Initialize(), generated.Get());
    EXPECT_NE(macroBlock.Initialize({ .RegenerateBlockInfo = true }), generated.Get());
}

// Free clips stand in the cells next to the block, as on a map.
TEST(MacroBlock, ShowsFreeClips)
{
    SMacroBlockModels blocks;
    const CMwNodRef<CGameCtnBlockInfoClassic> model = blocks.AddModel("Tower");
    const CMwNodRef<CGameCtnBlockInfoClip> clip = new CGameCtnBlockInfoClip;
    clip->OnCreate();
    clip->ClipType = EClipType::FreeClipSide;
    // A free clip appears in the tree only through its own shape, so it needs one here. The slot
    // must exist before AddMobil can fill slot 0.
    clip->VariantBaseAir->ResetMobilSlots(1);
    clip->VariantBaseAir->AddMobil(0, NewMobil().Get());
    model->VariantBaseAir->BlockUnitInfos[0]->SetClip(kNorth, clip);
    model->VariantBaseAir->BlockUnitInfos[0]->SetClip(kUp, clip);
    model->VariantBaseAir->UpdateDerived(EBlockKind::Classic);
    CGameCtnMacroBlockInfo macroBlock;
    // Each round replaces the block, and the new one has no model yet, so it must be connected
    // again. RegenerateBlockInfo is needed because the model of the former direction is still
    // there. The coordinate 5 leaves room for a neighbour on each side, where 0 would take the
    // unsigned numbers below zero.
    for (u32 dir = 0; dir < 4; ++dir) {
        macroBlock.Blocks = { { .Ident = model->Ident, .Coord = { 5, 5, 5 }, .Dir = dir } };
        ASSERT_TRUE(blocks.Get().ConnectMacroBlock(macroBlock));
        const auto& pieces = macroBlock.Initialize({ .RegenerateBlockInfo = true })
                                 ->VariantBaseAir->GetMobil(0, 0)
                                 ->GetTree()
                                 ->GetChilds();
        // These are the block itself, then the clip to the North, then the one on top.
        ASSERT_EQ(pieces.size(), 3u);
        const auto cellOf = [&](u32 piece) {
            const GmVec3 center = GmVec3{ 16, 4, 16 }.MultIso4(pieces[piece]->Location);
            return GmNat3{ u32(center.x / 32), u32(center.y / 8), u32(center.z / 32) };
        };
        // The clip is on the North side of the model, and North is direction 0, so after the turn
        // it is on the side with the number `dir`. The clip on top stays above the block in each
        // direction.
        EXPECT_EQ(cellOf(1), MoveBySide({ 5, 5, 5 }, dir));
        EXPECT_EQ(cellOf(2), (GmNat3{ 5, 6, 5 }));
    }
}

// The house has a lower and an upper cell, each with the same clip to the North. The lower clip
// stands on the ground, where it has no shape, so it adds no piece. The upper one hangs in the air
// and must be shown with its air variant.
TEST(MacroBlock, FreeClipsOnTheGroundUseTheirGroundVariant)
{
    SMacroBlockModels blocks;
    const CMwNodRef<CGameCtnBlockInfoClassic> model = blocks.AddModel("House");
    CGameCtnBlockInfoVariantGround& ground = *model->VariantBaseGround;
    const CMwNodRef<CGameCtnBlockInfoClip> clip = new CGameCtnBlockInfoClip;
    clip->OnCreate();
    clip->ClipType = EClipType::FreeClipSide;
    clip->VariantBaseAir->ResetMobilSlots(1); // the clip has a shape only in the air, not on the ground
    clip->VariantBaseAir->AddMobil(0, NewMobil().Get());
    ground.ResetMobilSlots(1);
    ground.AddMobil(0, NewMobil().Get());
    ground.AddUnit({ 0, 1, 0 });
    for (const auto& unit : ground.BlockUnitInfos) unit->SetClip(kNorth, clip);
    ground.AutoTerrains.push_back(new CGameCtnAutoTerrain);
    ground.AutoTerrains[0]->Offset = {};
    ground.AutoTerrains[0]->CreateGenealogy(CMwId("A"), 0, kNorth);
    CGameCtnMacroBlockInfo macroBlock;
    macroBlock.Blocks = { { .Ident = model->Ident, .IsGround = true } };
    ASSERT_TRUE(blocks.Get().ConnectMacroBlock(macroBlock));
    const auto& pieces = macroBlock.Initialize({ .RegenerateBlockInfo = true })
                             ->VariantBaseGround->GetMobil(0, 0)
                             ->GetTree()
                             ->GetChilds();
    // The house is one piece and the upper clip is the other. A third piece would mean that the
    // lower clip had used its air variant.
    ASSERT_EQ(pieces.size(), 2u);
    // One cell is 8 high, so the upper cell starts at 8.
    EXPECT_EQ(pieces[1]->Location.Transl.y, 8) << "the upper one";
}

namespace {

// Describes in one line where the blocks, the ground, the items and most other parts lie.
std::string Describe(const CGameCtnMacroBlockInfo& macroBlock)
{
    // The stream writes at most six digits of a number, so tiny rounding errors from mirroring
    // twice do not show in the text. Mirroring acts on x and on the turns, so for parts other than
    // blocks x is the one coordinate that is written.
    std::ostringstream text;
    for (const auto& block : macroBlock.Blocks)
        text << block.Ident.Id.GetText() << block.VariantIndex << '@'
             << Cell(block.Coord.x, block.Coord.y, block.Coord.z) << block.Dir << "; ";
    for (const auto& terrain : macroBlock.AutoTerrains)
        text << terrain->Genealogy->CurrentZoneId.GetText() << terrain->Genealogy->CurrentIndex << '@'
             << terrain->Offset.x << ' ' << terrain->Genealogy->Dir << "; ";
    for (const auto& skin : macroBlock.Skins) text << "skin " << skin.Coord.x << "; ";
    for (const auto& list : macroBlock.UnitIdentifierLists) text << "list " << list.Coord.x << "; ";
    for (const auto& item : macroBlock.Items)
        text << "item " << item.BlockCoord.x << ' ' << item.Position.x << ' ' << item.Yaw << ' ' << item.Pitch << ' '
             << item.Roll << "; ";
    for (const auto& box : macroBlock.OutOfZoneVolume.Boxes) text << "box " << box.Min.x << '-' << box.Max.x << "; ";
    return text.str();
}

// Reads the generated model, so Initialize or CreateSymmetrical must have made one before. For the
// mirrored form, x becomes width - 1 - x: in a width of 4, cell 0 goes to 3 and cell 1 to 2.
std::multiset<std::string> GetCells(const CGameCtnMacroBlockInfo& macroBlock, bool isMirrored = false)
{
    std::multiset<std::string> cells;
    for (const auto& unit : macroBlock.GeneratedBlockInfo->GetVariant(macroBlock.IsGround, 0)->BlockUnitInfos) {
        const auto [x, y, z] = unit->Offset;
        cells.insert(Cell(isMirrored ? macroBlock.GetSize().x - 1 - x : x, y, z));
    }
    return cells;
}

} // namespace

// Each model finds its mirror image in another way: the road by its open sides, the hall because
// it is symmetrical itself, the left block through a second model, and the gate through a second
// variant.
TEST(MacroBlock, MirrorsItsBlocksGroundAndItems)
{
    SMacroBlockModels blocks;
    const CMwNodRef<CGameCtnBlockInfoRoad> road = blocks.AddModel<CGameCtnBlockInfoRoad>("Road");
    const CMwNodRef<CGameCtnBlockInfoClassic> hall = blocks.AddModel("Hall"), left = blocks.AddModel("Left"),
                                              right = blocks.AddModel("Right"), gate = blocks.AddModel("Gate");
    hall->VariantBaseAir->AddUnit({ 1, 0, 0 });
    hall->VariantBaseAir->ManualSymmetries.V = true;
    hall->VariantBaseAir->UpdateDerived(EBlockKind::Classic);
    left->SymmetricalBlockInfoId = right->Ident.Id;
    right->SymmetricalBlockInfoId = left->Ident.Id;
    // The models' own direction counts in the result. A gate with direction 1 gets 3, but "Left"
    // with direction 1 becomes "Right" with 1, half a turn further.
    left->Dir = right->Dir = kSouth;
    gate->AdditionalVariantsAir.push_back(new CGameCtnBlockInfoVariantAir);
    gate->AdditionalVariantsAir[0]->AddUnit();
    gate->VariantBaseAir->SymmetricalVariantIndex = 1;
    gate->AdditionalVariantsAir[0]->SymmetricalVariantIndex = 0;
    const CMwNodRef<CGameCtnObjectInfo> lamp = blocks.AddItem("Lamp");

    CGameCtnMacroBlockInfo original;
    original.Name = u"Town";
    // Places each kind in all four directions. The group is 4 cells or 128 units wide, which the
    // mirrored values below depend on. A hall turned sideways is two cells deep, and the step of 3
    // keeps the halls apart.
    for (u32 dir = 0; dir < 4; ++dir) {
        original.Blocks.push_back({ .Ident = road->Ident, .Coord = { 0, 0, dir }, .Dir = dir, .MobilIndex = 2 });
        original.Blocks.push_back({ .Ident = hall->Ident, .Coord = { 1, 0, 3 * dir }, .Dir = dir });
        original.Blocks.push_back({ .Ident = left->Ident, .Coord = { 3, 0, dir }, .Dir = dir });
        original.Blocks.push_back({ .Ident = gate->Ident, .Coord = { 3, 1, dir }, .Dir = dir });
    }
    original.AutoTerrains.push_back(new CGameCtnAutoTerrain);
    original.AutoTerrains[0]->Offset = { 1, 0, 0 };
    original.AutoTerrains[0]->CreateGenealogy(CMwId("F"), 2, kEast);
    original.Skins.push_back({ new CGameCtnBlockSkin, { 0, 0, 0 } });
    original.UnitIdentifierLists.push_back({ { lamp->Ident }, { 2, 0, 0 } });
    original.Items.push_back({ .Ident = lamp->Ident, .BlockCoord = { 1, 0, 0 }, .Position = { 40, 0, 0 } });
    original.Items[0].Yaw = .5f;
    original.Items[0].Pitch = .25f;
    original.Items[0].Roll = .125f;
    // With a pivot, the item's shape lies off its position, so mirroring the position is not
    // enough. 128 - 50 gives 78, and twice the pivot's x of 2 is added, which makes 82.
    lamp->PivotPositions = { { 2, 0, 0 } };
    original.Items.push_back({ .Ident = lamp->Ident, .Position = { 50, 0, 0 }, .PivotIndex = 0 });
    original.ItemLinks.push_back({ 0, 1 });
    original.Blocks[0].CharPhyProperty = new CPlugCharPhySpecialProperty;
    original.Blocks[0].CharPhyProperty->JumpPadDestinationOffset = { 7, 5, 3 };
    original.OutOfZoneOrigin = { 10, 0, 0 };
    original.OutOfZoneVolume.Boxes.push_back({ { 30, 0, 0 }, { 32, 0, 0 } });
    EXPECT_FALSE(original.CreateSymmetrical()) << "not connected";
    ASSERT_TRUE(blocks.Get().ConnectMacroBlock(original));
    // CreateSymmetrical does not need this call, but GetCells below reads the generated model of
    // the original.
    original.Initialize();

    const CMwNodRef<CGameCtnMacroBlockInfo> mirrored = original.CreateSymmetrical();
    ASSERT_TRUE(mirrored);
    EXPECT_EQ(mirrored->Name, u"Town_Sym");
    // Links hold indices into Items. They can stay as they are because the mirrored items keep
    // their order.
    EXPECT_EQ(mirrored->ItemLinks, original.ItemLinks);
    ASSERT_TRUE(mirrored->Blocks[0].CharPhyProperty);
    EXPECT_EQ(mirrored->Blocks[0].CharPhyProperty->JumpPadDestinationOffset, (GmVec3{ -7, 5, 3 }));
    EXPECT_EQ(GetCells(*mirrored), GetCells(original, true));
    const std::string text = Describe(*mirrored);
    // In cells, x becomes 3 - x: the skin goes from 0 to 3 and the list from 2 to 1. The hall in
    // direction 0 covers x = 1 and 2, so its image starts at 1 again. The first item goes from 40
    // to 128 - 40 = 88, and its yaw and roll change sign while its pitch stays. The box's ends
    // change places: 30 becomes 41 and 32 becomes 39.
    for (const char* part : { "Road0@3,0,0 3; ", "Road0@3,0,1 2; ", "Hall0@1,0,0 0; ", "Hall0@2,0,3 3; ",
                              "Right0@0,0,1 1; ", "Gate1@0,1,0 0; ", "Gate1@0,1,1 3; ", "F2@2 ", "skin 3; ", "list 1; ",
                              "item 2 88 -0.5 0.25 -0.125; ", "item 1024 82 ", "box 39-41; " })
        EXPECT_NE(text.find(part), text.npos) << part << '\n' << text;

    // The mirrored macroblock is not connected here first, so CreateSymmetrical must return one
    // that already is. Mirroring twice must lead back to the start, except for the name, which
    // grows each time.
    const CMwNodRef<CGameCtnMacroBlockInfo> twice = mirrored->CreateSymmetrical();
    ASSERT_TRUE(twice);
    EXPECT_EQ(Describe(*twice), Describe(original));
    EXPECT_EQ(twice->Name, u"Town_Sym_Sym");
}

// A mirrored road must be open to the East where the road was open to the West, and the other way round.
TEST(MacroBlock, MirroringSwapsEastAndWestSidesOfRoads)
{
    SMacroBlockModels blocks;
    const CMwNodRef<CGameCtnBlockInfoRoad> road = blocks.AddModel<CGameCtnBlockInfoRoad>("Road");
    CGameCtnMacroBlockInfo macroBlock;
    // Covers each road piece in each direction. They can share one cell, since the test looks just
    // at their sides.
    for (u32 piece = 0; piece < kSidePatternCount; ++piece)
        for (u32 dir = 0; dir < 4; ++dir)
            macroBlock.Blocks.push_back({ .Ident = road->Ident, .Dir = dir, .MobilIndex = piece });
    ASSERT_TRUE(blocks.Get().ConnectMacroBlock(macroBlock));
    const CMwNodRef<CGameCtnMacroBlockInfo> mirrored = macroBlock.CreateSymmetrical();
    ASSERT_TRUE(mirrored);
    for (size_t i = 0; i < macroBlock.Blocks.size(); ++i) {
        // Compares the open sides after the turn, not the index and direction, since different
        // pairs of these can give the same sides.
        const auto getSides = [](const SBlock& block) { return RotatedSidePattern({ block.MobilIndex, block.Dir }); };
        SidePattern expected = getSides(macroBlock.Blocks[i]);
        std::swap(expected[kEast], expected[kWest]);
        EXPECT_EQ(getSides(mirrored->Blocks[i]), expected) << i;
    }
}

TEST(MacroBlock, IsNotMirroredIfAPartHasNoMirrorImage)
{
    SMacroBlockModels blocks;
    const CMwNodRef<CGameCtnBlockInfoSlope> slope = blocks.AddModel<CGameCtnBlockInfoSlope>("Slope");
    const CMwNodRef<CGameCtnBlockInfoClassic> left = blocks.AddModel("Left"), hall = blocks.AddModel("Hall");
    left->SymmetricalBlockInfoId = CMwId("Right"); // no block has this name
    hall->VariantBaseAir->ManualSymmetries.H = true;
    // A macroblock with just the hall can be mirrored. Adding one part without a mirror image must
    // be enough to refuse the whole, and CreateSymmetrical then gives null.
    for (const auto& model : { slope->Ident, left->Ident }) {
        CGameCtnMacroBlockInfo macroBlock;
        macroBlock.Blocks = { { .Ident = hall->Ident } };
        ASSERT_TRUE(blocks.Get().ConnectMacroBlock(macroBlock));
        EXPECT_TRUE(macroBlock.CanBeSymmetrised());
        macroBlock.Blocks.push_back({ .Ident = model });
        // The added block has no model yet, so the macroblock must be connected again.
        ASSERT_TRUE(blocks.Get().ConnectMacroBlock(macroBlock));
        EXPECT_FALSE(macroBlock.CanBeSymmetrised());
        EXPECT_FALSE(macroBlock.CreateSymmetrical());
    }

    const CMwNodRef<CGameCtnZoneTransition> ramp = new CGameCtnZoneTransition;
    ramp->ZoneId = CMwId("Ramp");
    ramp->BlockInfoTransition = new CGameCtnBlockInfoTransition;
    ramp->BlockInfoTransition->OnCreate();
    blocks.Get().CompleteZoneList.push_back(ramp.Get());
    blocks.Environment.Finish();
    CGameCtnMacroBlockInfo ground;
    ground.AutoTerrains.push_back(new CGameCtnAutoTerrain);
    ground.AutoTerrains[0]->CreateGenealogy(ramp->ZoneId, 0, kNorth);
    ASSERT_TRUE(blocks.Get().ConnectMacroBlock(ground));
    EXPECT_FALSE(ground.CanBeSymmetrised());
    // The macroblock is not connected again after this change, so CanBeSymmetrised must look at
    // the transition's variant in each call and not rely on an earlier answer.
    ramp->BlockInfoTransition->VariantBaseGround->ManualSymmetries.V = true;
    EXPECT_TRUE(ground.CanBeSymmetrised());
}

TEST(MacroBlock, MirrorsItsTrafficPathsDecalsAndAnimationSlots)
{
    CInstallation files;
    SMacroBlockModels blocks;
    CSystemFids& folder = *files->GetDataFolder();
    blocks.Get().FolderDecalModels = &folder;
    SBitmapDecal decal;
    decal.Model = new CPlugDecalModel;
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Arrow.kvz", *decal.Model, &folder));
    decal.Location.SetRotYQuarterTurns(1);
    decal.Location.Transl = { 1, 2, 3 };

    CGameCtnMacroBlockInfo original;
    original.DecalSet.SetDecals({ decal }, {}, folder);
    original.TrafficPathSplines.push_back(new CPlugSpline3D);
    for (const float x : { 0.f, 10.f }) original.TrafficPathSplines[0]->AddPoint({ x, 1, 2 });
    original.AddAnimationSlot({ { .5f, 10, 20, 30 }, CMwId("Flag") }, {});
    ASSERT_TRUE(blocks.Get().ConnectMacroBlock(original));
    const CMwNodRef<CGameCtnMacroBlockInfo> mirrored = original.CreateSymmetrical();
    ASSERT_TRUE(mirrored && mirrored->DecalSet.Decals.size() == 1);
    // Without blocks the width is one cell, so x is mirrored within 32: 32 - 10 = 22.
    EXPECT_EQ(mirrored->TrafficPathSplines[0]->GetPoint(1), (GmVec3{ 22, 1, 2 }));
    EXPECT_EQ(mirrored->AnimationSlots[0].YawAndPosition, (std::array<float, 6>{ -.5f, 22, 20, 30, 0, 1 }));
    const SBitmapDecal& other = mirrored->DecalSet.Decals[0];
    EXPECT_TRUE(other.FlipU);
    // Mirroring flips the decal's picture: what was at `u` is then at -u.
    for (const float u : { -1.f, 1.f }) {
        // A mirror image cannot be reached by turning and moving alone, so FlipU has to do the
        // rest. For u = 1 the original point is at { 6, 6, 2 } and its image at { 26, 6, 2 }.
        // There the mirrored decal must have its point with u = -1.
        GmVec3 place = GmVec3{ u, 4, 5 }.MultIso4(decal.Location);
        place.x = 32 - place.x;
        EXPECT_TRUE((GmVec3{ -u, 4, 5 }.MultIso4(other.Location).IsNearlyEqual(place)));
    }
}

// The macroblock's model is first generated for the air. When Initialize then finds that the macroblock stands on the
// ground, the model must get the size that the macroblock's cells have on the ground.
TEST(MacroBlock, InitializeUpdatesTheSizeForTheGround)
{
    SMacroBlockModels blocks;
    const CMwNodRef<CGameCtnBlockInfoClassic> model = blocks.AddModel("Bar");
    // The model has one cell in the air, but on the ground it also has one at x = 2. The size
    // counts the gap between them, which gives a width of 3.
    model->VariantBaseGround->AddUnit({ 2, 0, 0 });
    model->VariantBaseGround->ManualSymmetries.V = true;
    CGameCtnMacroBlockInfo macroBlock;
    macroBlock.Blocks = { { .Ident = model->Ident, .IsGround = true } };
    ASSERT_TRUE(blocks.Get().ConnectMacroBlock(macroBlock));
    // The option overrides what the blocks say and makes a model for the air first.
    ASSERT_TRUE(macroBlock.Initialize({ .RegenerateBlockInfo = true, .IsGround = false }));
    ASSERT_TRUE(macroBlock.Initialize());
    EXPECT_EQ(macroBlock.GetSize(), (GmNat3{ 3, 1, 1 }));
    // Loading replaces the content, even with the macroblock's own bytes. The old model and the
    // connection must not outlive the blocks they were made for.
    ASSERT_TRUE(Load(macroBlock, Save(macroBlock)));
    EXPECT_FALSE(macroBlock.Connected || macroBlock.GeneratedBlockInfo) << "it is another one now";
}

TEST(MacroBlock, IsListedOnceByItsEnvironment)
{
    SMacroBlockModels blocks;
    const CMwNodRef<CGameCtnMacroBlockInfo> town = new CGameCtnMacroBlockInfo;
    blocks.Catalog->AddArticle(*blocks.MakeArticle(*town, "Town"));
    // Building the lists a second time must not add the same macroblock again.
    for (u32 i = 0; i < 2; ++i) blocks.Get().BuildArticleLists();
    EXPECT_EQ(blocks.Get().ArticleMacroBlockInfoList.size(), 1u);
    EXPECT_EQ(blocks.Get().FindMacroBlockInfo(town->Ident), town);
    ASSERT_TRUE(blocks.Get().ConnectMacroBlock(*town));
    blocks.Get().DisconnectMacroBlocks();
    EXPECT_FALSE(town->Connected);
}

TEST(MacroBlock, IsConnectedAsLongAsItsModelsLive)
{
    std::optional<SMacroBlockModels> blocks(std::in_place);
    const SGameCtnIdentifier rock = blocks->AddModel("Rock")->Ident, lamp = blocks->AddItem("Lamp")->Ident;
    CGameCtnMacroBlockInfo macroBlock;
    // One missing model makes the whole connection fail, and the block whose model was found must
    // not keep it either.
    macroBlock.Blocks = { { .Ident = rock }, { .Ident = { CMwId("Gone"), rock.Collection, {} } } };
    macroBlock.Items = { { .Ident = lamp } };
    EXPECT_FALSE(blocks->Get().ConnectMacroBlock(macroBlock));
    EXPECT_FALSE(macroBlock.Connected || macroBlock.Blocks[0].BlockInfo);
    macroBlock.Blocks.pop_back();

    // A failed ASSERT_TRUE leaves just this lambda, not the test, and it compiles only because the
    // lambda returns nothing.
    const auto connect = [&] {
        ASSERT_TRUE(blocks->Get().ConnectMacroBlock(macroBlock));
        EXPECT_TRUE(macroBlock.Blocks[0].BlockInfo && macroBlock.Items[0].ObjectInfo);
        EXPECT_TRUE(macroBlock.Initialize({ .RegenerateBlockInfo = true }));
    };
    // Losing one model must disconnect the whole macroblock, including the parts whose models
    // still exist.
    const auto expectUnconnected = [&] {
        EXPECT_FALSE(macroBlock.Connected || macroBlock.Blocks[0].BlockInfo || macroBlock.Items[0].ObjectInfo);
        EXPECT_FALSE(macroBlock.Initialize({ .RegenerateBlockInfo = true }));
    };
    connect();
    blocks->Articles.back()->Purge(); // unloads the lamp
    expectUnconnected();
    blocks->AddItem("Lamp");
    EXPECT_FALSE(blocks->Get().ConnectMacroBlock(macroBlock)) << "the article of that name has lost its item";
    macroBlock.Items[0].Ident = blocks->AddItem("Torch")->Ident;
    connect();
    CGameCtnArticle::PurgeAll();
    expectUnconnected();

    blocks.reset();
    blocks.emplace();
    macroBlock.Blocks[0].Ident = blocks->AddModel("Rock")->Ident;
    macroBlock.Items.clear();
    // Holds the article of the rock beyond the end of the environment. So what disconnects the
    // macroblock next is the loss of the environment, not of the model.
    const CMwNodRef<CGameCtnArticle> article = blocks->Articles.back();
    ASSERT_TRUE(blocks->Get().ConnectMacroBlock(macroBlock));
    blocks.reset();
    EXPECT_FALSE(macroBlock.Connected) << "the environment is gone, its blocks are not";
}

TEST(MacroBlock, SavesWhatItLoads)
{
    const CMwNodRef<CGameCtnMacroBlockInfo> saved = new CGameCtnMacroBlockInfo, loaded = new CGameCtnMacroBlockInfo;
    const SGameCtnIdentifier rock{ CMwId("Rock"), CMwId("Moon"), kMakerId };
    // The numbers differ from each other, so a field that is read into the wrong member is
    // noticed.
    saved->Blocks = { { rock, { 1, 2, 3 }, 3, 4, 5, 6, true }, { .Ident = rock } };
    saved->Skins.push_back({ new CGameCtnBlockSkin, { 1, 2, 3 } });
    saved->UnitIdentifierLists = { { { rock, rock }, { 4, 5, 6 } } };
    saved->Items = { { rock, { 1, 2, 3 }, CMwId("Anchor"), { 4, 5, 6 }, .1f, .2f, .3f, 7 }, { .Ident = rock } };
    saved->ItemLinks = { { 0, 1 } };
    saved->DecalSet.DecalData = { 1, 2, 3 };
    saved->ClipGroupEndRace = new CGameCtnMediaClipGroup;
    saved->AutoTerrains.push_back(new CGameCtnAutoTerrain);
    saved->AutoTerrains[0]->CreateGenealogy(CMwId("A"), 1, kEast);
    saved->AutoTerrainHeightOffset = -3;
    saved->TrafficPathSplines.push_back(new CPlugSpline3D);
    saved->AddAnimationSlot({ { 9, 10, 20, 30, 8, 7 }, CMwId("Flag") }, { 1, 2, 3 });
    saved->OutOfZoneOrigin = { 1, 2, 3 };
    saved->OutOfZoneVolume.Boxes.push_back({ { 1, 2, 3 }, { 4, 5, 6 } });
    CScriptTypes types;
    saved->ScriptMetadata->Storage.Set("Height", *types.Get(EScriptType::Integer), { .Integer = 5 });
    const std::vector<u8> file = Save(*saved);
    ASSERT_TRUE(Load(*loaded, file));
    // Equal bytes after a second save cover each field that is written. The checks that follow are
    // still needed, because a part that both saves left out would go unnoticed here.
    EXPECT_EQ(ToHex(Save(*loaded)), ToHex(file));
    EXPECT_TRUE(loaded->ScriptMetadata->Storage.Find("Height"));
    EXPECT_EQ(loaded->Blocks[0].VariantIndex, 6u);
    EXPECT_EQ(loaded->UnitIdentifierLists[0].EventCards.size(), 2u);
    EXPECT_EQ(loaded->Items[0].PivotIndex, 7u);
    EXPECT_EQ(loaded->ItemLinks.size(), 1u);
    EXPECT_TRUE(loaded->ClipGroupEndRace);
    // AddAnimationSlot takes its second argument off the position: { 10, 20, 30 } less { 1, 2, 3 }
    // is { 9, 18, 27 }. The last number comes out as 1, although 7 was given.
    const std::array<float, 6> slot{ 9, 9, 18, 27, 8, 1 };
    EXPECT_EQ(loaded->AnimationSlots[0].YawAndPosition, slot);
    EXPECT_EQ(loaded->OutOfZoneVolume.Boxes, saved->OutOfZoneVolume.Boxes);

    // CopyFrom takes over the items, but leaves the parts below empty, even those that the target
    // had before.
    loaded->CopyFrom(*saved);
    EXPECT_EQ(loaded->Items.size(), 2u);
    EXPECT_TRUE(loaded->Skins.empty() && loaded->ItemLinks.empty() && loaded->DecalSet.DecalData.empty() &&
                loaded->AnimationSlots.empty() && loaded->TrafficPathSplines.empty() && !loaded->ClipGroupEndRace);
    // A coordinate of 256 is too large, and loading must fail instead of placing the block
    // elsewhere.
    saved->Blocks[0].Coord.z = 256;
    EXPECT_FALSE(Load(*loaded, Save(*saved)));
}

// Another program may change the blocks, and keep the chunk with the properties of the former ones.
TEST(MacroBlock, IgnoresThePropertiesOfOtherBlocks)
{
    const CMwNodRef<CGameCtnMacroBlockInfo> saved = new CGameCtnMacroBlockInfo, loaded = new CGameCtnMacroBlockInfo;
    saved->Blocks.resize(2);
    saved->Blocks[1].WaypointProperty = new CGameWaypointSpecialProperty;
    std::vector<u8> file = Save(*saved);
    ASSERT_TRUE(Load(*loaded, file));
    EXPECT_TRUE(loaded->Blocks[1].WaypointProperty);
    // Finds the chunk by the bytes of its number, to change one byte in the finished file.
    const auto chunk = std::ranges::search(file, Hex("00 DF 10 03")).begin();
    ASSERT_NE(chunk, file.end());
    // The chunk now speaks of 3 blocks while the file has 2, so its properties must be dropped,
    // not given to the wrong blocks.
    chunk[16] = 3; // the number of blocks that the properties belong to
    ASSERT_TRUE(Load(*loaded, file));
    EXPECT_FALSE(loaded->Blocks[1].WaypointProperty);
}

// A macroblock of four items, as old files hold it. The last item may name another one that it hangs on.
TEST(MacroBlock, ReadsOldItems)
{
    constexpr float kPi = std::numbers::pi_v<float>;
    // Version 0 stores just a direction, and East gives -pi/2. Versions 1 and 2 add a byte, whose
    // value of 2 turns the item back by pi/6, which makes -pi/3. From version 3 on, the yaw is
    // stored directly. Links begin with version 2 and pivots with version 4. A link to item 9 of
    // 4, or from item 3 to itself, must be ignored.
    const struct {
        u32 Version, Link;
        float Yaw;
        CFastBuffer<SItemLink> Links;
        u32 Pivot;
    } cases[] = {
        { 0, 0xFFFFFFFF, -kPi / 2, {}, 0xFFFFFFFF },
        { 1, 0xFFFFFFFF, -kPi / 3, {}, 0xFFFFFFFF },
        { 2, 1, -kPi / 3, { { 1, 3 } }, 0xFFFFFFFF },
        { 3, 1, .5f, { { 1, 3 } }, 0xFFFFFFFF },
        { 4, 1, .5f, { { 1, 3 } }, 6 },
        { 4, 9, .5f, {}, 6 },
        { 4, 3, .5f, {}, 6 },
    };
    for (const auto& [version, link, yaw, links, pivot] : cases) {
        SCOPED_TRACE(testing::Message() << version << ' ' << link);
        CClassicBufferMemory file;
        CClassicArchive writer(file, CClassicArchive::Writes);
        DoFields(writer, 0x0310D00E, 0u, 4u);
        for (u32 i = 0; i < 4; ++i) {
            // The types decide how many bytes are written, so the casts to u8 and u32 belong to
            // the file format.
            DoFields(writer, u32(version), SGameCtnIdentifier{ CMwId("Lamp"), CMwId("Moon"), kMakerId });
            if (version <= 2) DoFields(writer, u8(kEast));
            if (version == 1 || version == 2) DoFields(writer, u8(2));
            if (version >= 3) DoFields(writer, .5f, 0.f, 0.f);
            DoFields(writer, 1, 0, 2, CMwId(), GmVec3{ 4, 5, 6 });
            if (version >= 2) DoFields(writer, i == 3 ? u32(link) : 0xFFFFFFFF);
            if (version >= 4) DoFields(writer, 6u);
        }
        DoFields(writer, 0xFACADE01);
        CGameCtnMacroBlockInfo macroBlock;
        ASSERT_TRUE(Load(macroBlock, file.Bytes));
        const SItem& item = macroBlock.Items[3];
        EXPECT_NEAR(item.Yaw, yaw, 1e-5f);
        EXPECT_EQ(item.Position, (GmVec3{ 4, 5, 6 }));
        EXPECT_EQ(item.PivotIndex, pivot);
        EXPECT_EQ(macroBlock.ItemLinks, links);
        const GmInt3 stored{ 1, 0, 2 };
        // An item that hangs on another one loses its stored block coordinate. One whose link was
        // ignored keeps it.
        EXPECT_EQ(item.BlockCoord, links.empty() ? stored : CGameCtnMacroBlockInfo::kNoBlockCoord);
    }
}

TEST(MacroBlock, ReadsOldChunks)
{
    CClassicBufferMemory file;
    CClassicArchive writer(file, CClassicArchive::Writes);

    // The item is a whole object inside the chunk, with an end mark of its own. Reading must go on
    // behind that mark with the next chunk.
    DoFields(writer, 0x0310D003, 10u, 1u, 1u, u32(ClassIdOf<CGameCtnAnchoredObject>),
             0xFACADE01); // an item as an object
    DoFields(writer, 0x0310D004, 10u, 1u, 0xFFFFFFFF, 0x0310D009, 10u, 0u, 0x0310D00A, 7u);
    DoFields(writer, 0x0310D005, 1u, CFastStringInt(u"Moss"), 1u, 0u); // a decal
    DoFields(writer, 0u, CMwId("Moss"), OldReals<15>());
    DoFields(writer, 0x0310D007, 4u, std::array<u32, 4>{ 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF });
    // the chunk of the blocks, with one block
    DoFields(writer, 0x0310D000, 1u, 0u, SGameCtnIdentifier(), GmVec3(), 1u, 2u, 3u, true, 0xFACADE01);
    CGameCtnMacroBlockInfo macroBlock;
    ASSERT_TRUE(Load(macroBlock, file.Bytes));
    EXPECT_EQ(macroBlock.Items.size(), 1u);
    // Ten values of four bytes and fifteen reals of four bytes make 100 bytes.
    EXPECT_EQ(macroBlock.DecalSet.DecalData.size(), 4 + 4 + 4 + 4 + 4 + 4 + 4 + 4 + 4 + 4 + 60u);
    EXPECT_EQ(macroBlock.Blocks[0].MobilVariantIndex, 3u);
    // The old chunk holds no variant index, so the member must keep 0.
    EXPECT_EQ(macroBlock.Blocks[0].VariantIndex, 0u);
}

// The icon of a block may be a macroblock that contains the same block. Such a block can be saved and loaded.
TEST(MacroBlock, IconOfABlockMayContainThatBlock)
{
    const CMwNodRef<CGameCtnBlockInfoClassic> saved = new CGameCtnBlockInfoClassic,
                                              loaded = new CGameCtnBlockInfoClassic;
    saved->Ident = { CMwId("Rock"), CMwId("Moon"), kMakerId };
    saved->IconMacroBlockInfo = new CGameCtnMacroBlockInfo;
    // The inner block names its model by identifier and does not hold it, so saving does not go
    // round in a circle.
    saved->IconMacroBlockInfo->Blocks = { { .Ident = saved->Ident } };
    ASSERT_TRUE(Load(*loaded, Save(*saved, CClassicArchive::E), CClassicArchive::E));
    ASSERT_TRUE(loaded->IconMacroBlockInfo);
    EXPECT_EQ(loaded->IconMacroBlockInfo->Blocks[0].Ident, saved->Ident);
}

// A macroblock must not keep the models of its blocks alive, because such a model may hold the macroblock as its icon.
TEST(MacroBlock, DoesNotKeepTheModelsOfItsBlocksAlive)
{
    // A link does not keep its target alive and becomes empty when the target is deleted, which
    // the last line relies on.
    CMwNodLink<CGameCtnBlockInfo> road;
    {
        SMacroBlockModels blocks;
        road = blocks.AddModel<CGameCtnBlockInfoRoad>("Road").Get();
        const CMwNodRef<CGameCtnBlockInfoClassic> bridge = blocks.AddModel("Bridge");
        // The two models also name each other as replacements, so a counted reference in either
        // place could keep both alive as well.
        road->VariantBaseAir->BlockUnitInfos[0]->ReplacementBlockInfo = bridge.Get();
        bridge->VariantBaseAir->BlockUnitInfos[0]->ReplacementBlockInfo = road.Get();
        road->IconMacroBlockInfo = new CGameCtnMacroBlockInfo;
        road->IconMacroBlockInfo->Blocks = { { .Ident = road->Ident } };
        ASSERT_TRUE(blocks.Get().ConnectMacroBlock(*road->IconMacroBlockInfo));
        // The icon's generated model is made too, as it must not hold on to the road either.
        ASSERT_TRUE(road->IconMacroBlockInfo->Initialize());
    }
    CGameCtnArticle::PurgeAll();
    EXPECT_FALSE(road);
}
