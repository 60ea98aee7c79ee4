/*
 * Tests placing and removing blocks on a small stage: which direction and reason a check gives,
 * and what happens to pillars, clips, rectangles and macroblocks. Most tests change a few
 * properties of the stage's models, place blocks through the edited map, and then look at the grid
 * or at the map's block list. CheckCells compares these two with each other, and the random test
 * also compares the shown blocks with those of a saved and reloaded copy. Google Test creates the
 * fixture anew for each test, so each one starts with its own stage.
 */
#include "core/log.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/placement/macroblocks.h"
#include "tests/fixtures.h"
#include "tests/map_placement.h"

#include <gtest/gtest.h>
#include <random>

namespace {

struct Placement : testing::Test, SPlacementStage {
    // Checks that each cell has the block that the map's list names for it. Two blocks may only share a cell if one of
    // them is ground.
    void CheckCells() const
    {
        std::map<u64, const CGameCtnBlock*> blocks;
        // Placed blocks are entered first and terrain second. As `emplace` keeps an existing
        // entry, a block wins its cell over the ground below it, and only the terrain pass may
        // find a cell taken.
        for (const bool isTerrain : { false, true })
            for (const auto& block : Map->Blocks) {
                if (block->IsTerrain() != isTerrain) continue;
                for (const auto& unit : block->BlockUnits) {
                    const bool isNew = blocks.emplace(GetCellKey(unit->GetAbsoluteCoord()), block.Get()).second;
                    ASSERT_TRUE(isNew || isTerrain) << block->Identifier.Id.GetText();
                }
            }
        const auto [sizeX, sizeY, sizeZ] = Map->Size;
        for (u32 x = 0; x < sizeX; ++x)
            for (u32 z = 0; z < sizeZ; ++z)
                for (u32 y = 1; y < sizeY; ++y) {
                    const auto found = blocks.find(GetCellKey({ x, y, z }));
                    // A cell that no listed block names must be empty in the grid, so this also
                    // finds blocks that were left behind after a removal.
                    ASSERT_EQ(Grid().GetBlockAt({ x, y, z }), found == blocks.end() ? nullptr : found->second)
                        << x << ' ' << y << ' ' << z;
                }
    }
    // Saves the map, loads the result as a new map, and lists what that copy would show. A
    // multiset ignores the order of the blocks but keeps duplicates.
    std::multiset<std::string> ListBlocksToAddWhenLoaded() const
    {
        const auto loaded = LoadFile<CGameCtnChallenge>(SaveFile(*Map));
        loaded->InitChallenge({}, false);
        return ListBlocksToAdd(*loaded);
    }
    // Returns a number from 0 to `count` - 1, so `count` must not be 0.
    u32 Random(u32 count) { return u32(m_Random() % count); }

    const CLogCapture Quiet;

private:
    // The seed is fixed, so that each run takes the same steps and a failure can be repeated.
    std::mt19937 m_Random{ 16 };
};

} // namespace

// A new block may replace the house only in the directions that ReplacementDir allows. The new block takes the first of
// these directions that MultiDir offers.
TEST_F(Placement, ReplacingBlockTakesTheFirstAllowedDirection)
{
    const auto gate = AddModel<CGameCtnBlockInfoClassic>("Gate");
    CGameCtnBlockInfoVariantGround& variant = *gate->VariantBaseGround;
    variant.BlockUnitInfos[0]->ReplacementBlockInfo = AsBlockInfoUnchecked(Environment.House.Nod());
    // The gate is always asked for facing east. In the second case, the house faces north and
    // allows only the opposite direction, so the answer is south. In the sixth, the house allows
    // only east, but the gate tries only west, so nothing fits. In the eighth, the house allows
    // north and south, and the gate tries south first.
    const struct {
        u32 House;
        EAllowedDirs Replaced, Tried;
        std::string Answer;
    } cases[] = {
        { kNorth, EAllowedDirs::All, EAllowedDirs::All, "East" },
        { kNorth, EAllowedDirs::OpposedOnly, EAllowedDirs::All, "South" },
        { kEast, EAllowedDirs::OpposedOnly, EAllowedDirs::All, "West" },
        { kNorth, EAllowedDirs::Symmetrical, EAllowedDirs::All, "South" },
        { kSouth, EAllowedDirs::Same, EAllowedDirs::All, "South" },
        { kEast, EAllowedDirs::Same, EAllowedDirs::OpposedOnly, "" },
        { kWest, EAllowedDirs::Same, EAllowedDirs::OpposedOnly, "West" },
        { kNorth, EAllowedDirs::Symmetrical, EAllowedDirs::PerpendicularOnly, "South" },
        { kEast, EAllowedDirs::Symmetrical, EAllowedDirs::PerpendicularOnly, "" },
    };
    constexpr const char* kNames[] = { "North", "East", "South", "West" };
    for (const auto& [house, replaced, tried, answer] : cases) {
        SCOPED_TRACE(answer);
        // All cases ask about the same model, cell and direction. They rely on placing and
        // removing the house to drop the answer that FitBlock remembers from the case before.
        CGameCtnBlock* const block = Place(*Environment.House, { 4, 2, 4 }, house);
        ASSERT_TRUE(block);
        variant.BlockUnitInfos[0]->ReplacementDir = replaced;
        variant.MultiDir = tried;
        const SBlockPlacementCheck check = Edit->Map.CanPlaceBlock(*gate, { 4, 2, 4 }, kEast, false);
        EXPECT_EQ(check.CanPlace ? kNames[check.Dir] : "", answer);
        EXPECT_EQ(check.Reason.empty(), check.CanPlace);
        EXPECT_TRUE(Edit->Map.RemoveBlock(*block, true));
    }
}

TEST_F(Placement, RefusalsSayWhy)
{
    CGameCtnBlockInfoClassic &house = *Environment.House, &tower = *Environment.Tower;
    const auto ask = [&](CGameCtnBlockInfo& model, const GmNat3& cell) {
        const SBlockPlacementCheck check = Edit->Map.CanPlaceBlock(model, cell, kNorth, false);
        return check.CanPlace ? "yes" : ToUtf8(check.Reason);
    };
    EXPECT_EQ(ask(house, { 4, 2, 4 }), "yes");
    EXPECT_EQ(ask(tower, { 15, 2, 4 }), "The block is out of the construction area.");
    EXPECT_EQ(ask(house, { 4, 1, 4 }), "This block cannot be placed here.");
    for (const u32 y : { 2, 8 }) {
        ASSERT_TRUE(Place(house, { 7, y, 7 }));
        // The tower's variant was tried and refused without a text. CheckBlockPlacement keeps this
        // empty reason and does not put a general sentence in its place.
        EXPECT_EQ(ask(tower, { 7, y, 7 }), "")
            << "a tower may stand on the ground and in the air, but a house is there";
    }
    // The obsolete variant is skipped, so there is no reason from the air variants, and the one
    // from the ground variants is shown.
    house.VariantBaseAir->VariantFlags.IsObsoleteVariant = true;
    EXPECT_EQ(ask(house, { 4, 8, 4 }), "This block must be placed on the ground.");
    house.VariantBaseAir->ClearUnits();
    // The ground variant is still tried but has no units, and the fake air variant is skipped. No
    // usable variant is left, which leads to the general sentence.
    tower.VariantBaseGround->ClearUnits();
    tower.VariantBaseAir->VariantFlags.IsFakeReplacement = true;
    EXPECT_EQ(ask(tower, { 4, 8, 5 }), "This block cannot be placed in the air.");
    tower.VariantBaseAir->ClearUnits();
    // The cell has to be a new one. The answer for the former cell is remembered, and clearing a
    // variant's units does not drop it.
    EXPECT_EQ(ask(tower, { 4, 8, 6 }), "This block cannot be placed in the air.");
}

TEST_F(Placement, LastCheckIsRememberedUntilTheMapChanges)
{
    CGameCtnBlockInfo& house = *Environment.House;
    EXPECT_TRUE(Edit->Map.CanPlaceBlock(house, { 4, 2, 4 }, kNorth, false).CanPlace);
    // This changes the models but not the map, so the next check still says yes from memory. Once
    // OnMapModified has been called, the variants are looked at again, and none is left to try.
    for (CGameCtnBlockInfoVariant* variant : house.GetVariants()) variant->VariantFlags.IsObsoleteVariant = true;
    EXPECT_TRUE(Edit->Map.CanPlaceBlock(house, { 4, 2, 4 }, kNorth, false).CanPlace);
    Edit->OnMapModified();
    EXPECT_FALSE(Edit->Map.CanPlaceBlock(house, { 4, 2, 4 }, kNorth, false).CanPlace);
}

// After random changes, the grid fits the blocks, and the scene shows the same as after the map has been loaded again.
TEST_F(Placement, GridAndSceneFitTheBlocksAfterRandomChanges)
{
    const auto bridge = AddModel<CGameCtnBlockInfoClassic>("Bridge");
    const auto post = AddModel<CGameCtnBlockInfoClassic>("Post");
    post->IsPillar = true;
    // Bridges in the air now bring columns of posts with them, so the random steps also create and
    // remove pillars.
    bridge->VariantBaseAir->BlockUnitInfos[0]->PillarBlockInfo = AsBlockInfoUnchecked(post.Nod());
    // With these settings, towers and bridges do not take the requested direction, so the steps
    // also cover blocks that were turned while being placed.
    for (CGameCtnBlockInfoVariant* variant : Environment.Tower->GetVariants())
        variant->MultiDir = EAllowedDirs::OpposedOnly;
    for (CGameCtnBlockInfoVariant* variant : bridge->GetVariants()) variant->MultiDir = EAllowedDirs::PerpendicularOnly;
    CGameCtnBlockInfo* const models[] = { AsBlockInfoUnchecked(Environment.House.Nod()).Get(),
                                          AsBlockInfoUnchecked(Environment.Tower.Nod()).Get(),
                                          AsBlockInfoUnchecked(Environment.Road.Nod()).Get(),
                                          AsBlockInfoUnchecked(bridge.Nod()).Get() };
    // The macroblock `yard` has a block for the ground and one for the air. PlaceMacroblock places both without
    // checking whether they fit.
    const CMwNodRef<CGameCtnMacroBlockInfo> yard = new CGameCtnMacroBlockInfo;
    yard->Blocks = { { .Ident = Environment.Tower->Ident, .Coord = { 0, 0, 1 }, .Dir = kSouth, .IsGround = true },
                     { .Ident = Environment.House->Ident, .Coord = { 2, 1, 0 }, .Dir = kWest } };
    const CMwNodRef<CGameCtnBlockInfo> hill = Environment.Ground.Collection->FindZone(CMwId("Cliff"))->GetBlockInfo();
    u32 placed = 0, removed = 0, shaped = 0, yards = 0;
    for (u32 step = 0; step < 600; ++step) {
        // The cells lie in a square of 10 by 10, so that blocks often meet. About one step in
        // three picks a height from 2 to 9; the others stay at height 2.
        const GmNat3 cell{ Random(10) + 2, Random(3) == 0 ? 2 + Random(8) : 2, Random(10) + 2 };
        CGameCtnBlock* const block = Grid().GetBlockAt(cell);
        const u32 choice = Random(30), dir = Random(4);
        // If the cell has no block, choices 0 to 9 fall through to the last branch and place one
        // instead.
        if (choice < 10 && block)
            removed += Edit->Map.RemoveBlock(*block, true);
        else if (choice == 10)
            shaped += Edit->Map.PlaceBlock(*hill, cell, dir) != nullptr;
        else if (choice == 11)
            yards += PlaceMacroblock(Edit->Map, *yard, cell, dir);
        else
            placed += Place(*models[Random(4)], cell, dir) != nullptr;
        if (step % 10 == 0) CheckCells();
        // A failed ASSERT inside CheckCells only leaves CheckCells, so the test has to stop itself
        // here.
        if (HasFatalFailure()) return;
        // Saving and loading is done only at steps 99, 199 and so on up to 599, six times in all.
        if (step % 100 == 99) ASSERT_EQ(ListBlocksToAdd(*Map), ListBlocksToAddWhenLoaded()) << step;
    }
    // These bounds make sure that the random steps really did enough of each kind of change for
    // the comparisons to mean something.
    EXPECT_GT(placed, 100u);
    EXPECT_GT(removed, 30u);
    EXPECT_GT(shaped, 5u);
    EXPECT_GT(yards, 5u);
}

TEST_F(Placement, PlacingAndRemovingABlockLeavesTheMapUnchanged)
{
    Place(*Environment.House, { 3, 2, 3 });
    const u64 hash = Map->GetContentHash();
    const auto shown = ListBlocksToAdd(*Map);
    // One cell at height 2 away from the first house, one high in the air, one two cells beside
    // the house, and one directly on top of it.
    for (const GmNat3& cell : { GmNat3{ 6, 2, 6 }, GmNat3{ 6, 9, 6 }, GmNat3{ 3, 2, 5 }, GmNat3{ 3, 3, 3 } }) {
        CGameCtnBlock* const block = Place(*Environment.House, cell);
        ASSERT_TRUE(block) << cell.y;
        // Without this, the comparison after the removal would also succeed if placing the house
        // had shown nothing.
        EXPECT_GT(ListBlocksToAdd(*Map).size(), shown.size());
        EXPECT_TRUE(Edit->Map.RemoveBlock(*block, true));
        EXPECT_EQ(ListBlocksToAdd(*Map), shown) << cell.x << ' ' << cell.y;
        EXPECT_EQ(Map->GetContentHash(), hash);
    }
}

TEST_F(Placement, BlocksInTheAirGetPillarsDownToTheGround)
{
    const auto bridge = AddModel<CGameCtnBlockInfoClassic>("Bridge");
    const auto post = AddModel<CGameCtnBlockInfoClassic>("Post");
    post->IsPillar = true;
    bridge->VariantBaseAir->BlockUnitInfos[0]->PillarBlockInfo = AsBlockInfoUnchecked(post.Nod());
    ASSERT_TRUE(Place(*bridge, { 4, 7, 4 }));
    for (u32 y = 2; y < 7; ++y) {
        const CGameCtnBlock* const pillar = Grid().GetBlockAt({ 4, y, 4 });
        ASSERT_TRUE(pillar && pillar->BlockInfo.Nod() == post.Nod()) << y;
        // The bridge at height 7 needs posts at heights 2 to 6, and only the lowest stands on the
        // ground.
        EXPECT_EQ(pillar->Flags.IsGround, y == 2);
    }
    // The new column would have to go through the first bridge. The posts below that would be no
    // obstacle, as a pillar may pass through its own kind.
    EXPECT_EQ(ToUtf8(Edit->Map.CanPlaceBlock(*bridge, { 4, 10, 4 }, kNorth, false).Reason),
              "The block's pillars cannot be placed.");
    EXPECT_TRUE(Edit->Map.RemoveBlock(*Grid().GetBlockAt({ 4, 4, 4 }), true)) << "goes with what it holds up";
    // Height 2 is left out because the ground shows again there once the post is gone.
    for (u32 y = 2; y < 8; ++y) EXPECT_TRUE(!Grid().GetBlockAt({ 4, y, 4 }) || y == 2) << y;
    EXPECT_TRUE(Grid().GetBlockAt({ 4, 2, 4 })->IsTerrain());
}

// A shed in the air takes a form that lets a pillar pass. The shed gets its former form back when the pillar goes.
TEST_F(Placement, PillarsPassThroughBlocksMadeForThem)
{
    const auto [bridge, post, shed] = AddBridge();
    ASSERT_TRUE(Place(*shed, { 4, 5, 4 }));
    const auto lamp = AddItem("Lamp", {});
    ASSERT_TRUE(PlaceAnchoredObject(Edit->Map, *lamp, { .BlockCoord = { 4, 5, 4 } }));
    CGameCtnBlock* const above = Place(*bridge, { 4, 8, 4 });
    ASSERT_TRUE(above);
    EXPECT_EQ(Map->AnchoredObjects.size(), 1u) << "what is on it stays";
    const auto describe = [&] {
        std::string text;
        for (u32 y = 3; y < 9; ++y) {
            const CGameCtnBlock* const block = Grid().GetBlockAt({ 4, y, 4 });
            text +=
                block ? block->Identifier.Id.GetText() + std::to_string(u32(block->Flags.VariantIndex)) + ' ' : "- ";
        }
        return text;
    };
    // Heights 3 to 8, each with the block's name and variant index. The shed at height 5 has
    // changed to variant 1 and takes the place of a post; removing the bridge turns it back to
    // variant 0.
    EXPECT_EQ(describe(), "Post0 Post0 Shed1 Post0 Post0 Bridge0 ");
    EXPECT_TRUE(Edit->Map.RemoveBlock(*above, true));
    EXPECT_EQ(describe(), "- - Shed0 - - - ");
    EXPECT_EQ(Map->AnchoredObjects.size(), 1u);
    CheckCells();
    ASSERT_TRUE(Place(*shed, { 8, 2, 4 }));
    // LetsPillarPass only considers variants of the kind that the block has now, on the ground or
    // in the air.
    EXPECT_FALSE(Place(*bridge, { 8, 8, 4 })) << "only in the air it lets them pass";
    const auto square = AddModel<CGameCtnBlockInfoRectAsym>("Square");
    LetPillarThrough(*square, *post);
    ASSERT_TRUE(Place(*square, { 11, 5, 4 }));
    // The square is not a classic block, so only its present variant counts, not another one that
    // would let the pillar through.
    EXPECT_FALSE(Place(*bridge, { 11, 8, 4 })) << "it would not come back";
}

TEST_F(Placement, RectangleIsPlacedAndRemovedAsAWhole)
{
    const auto square = AddModel<CGameCtnBlockInfoRectAsym>("Square");
    // This piece and the road touch the later rectangle on opposite sides. They must neither
    // become part of it nor go away with it.
    CGameCtnBlock* const single =
        Edit->Map.PlaceBlockAt(*square, nullptr, AnyVariantAt(Edit->Map, { 4, 2, 6 }, kNorth), false, true);
    ASSERT_TRUE(single);
    const CGameCtnBlock* const road = Place(*Environment.Road, { 8, 2, 6 });
    ASSERT_TRUE(road);
    const auto describe = [&] {
        std::string text;
        for (u32 x = 5; x <= 7; ++x)
            for (u32 z = 5; z <= 7; ++z) {
                const CGameCtnBlock* const piece = Grid().GetBlockAt({ x, 2, z });
                text += std::to_string(piece->Dir) + '/' + std::to_string(u32(piece->Flags.MobilIndex)) + ' ';
            }
        return text;
    };
    // A strip that is only one cell wide is refused.
    EXPECT_FALSE(PlaceBlockRect(Edit->Map, *square, { 5, 2, 5 }, { 5, 2, 9 }, kNorth));
    EXPECT_TRUE(CanPlaceBlockInRect(Edit->Map, *square, { 5, 2, 7 }, { 7, 2, 5 }, kNorth));
    EXPECT_FALSE(CanPlaceBlockInRect(Edit->Map, *square, { 4, 2, 7 }, { 7, 2, 5 }, kNorth)) << "the single piece";
    EXPECT_FALSE(CanPlaceBlockInRect(Edit->Map, *square, { 5, 2, 7 }, { 16, 2, 5 }, kNorth));
    for (u32 i = 0; i < 9; ++i) {
        ASSERT_TRUE(PlaceBlockRect(Edit->Map, *square, { 5, 2, 7 }, { 7, 2, 5 }, kNorth));
        // Direction and MobilIndex of each piece, with z running faster than x. The centre has
        // index 0, the pieces in the middle of the sides have 1 to 4, and the corners 5 to 8.
        EXPECT_EQ(describe(), "3/7 3/2 2/6 0/3 0/0 2/1 0/8 1/4 1/5 ");
        // Each round removes the rectangle through another of its nine pieces; with `i` at 5, it
        // is the one at x 6 and z 7.
        EXPECT_TRUE(Edit->Map.RemoveBlock(*Grid().GetBlockAt({ 5 + i / 3, 2, 5 + i % 3 }), true));
        u32 count = 0;
        for (const auto& block : Map->Blocks) count += block->IsKind(EBlockKind::RectAsym);
        // Only the single piece beside the rectangle is left.
        EXPECT_EQ(count, 1u) << i;
        EXPECT_TRUE(Grid().HasBlock(*single) && Grid().HasBlock(*road));
    }
    EXPECT_TRUE(Edit->Map.RemoveBlock(*single, true));
}

TEST_F(Placement, RectangleRemovesTheClipsOfReplacedBlocks)
{
    const auto square = AddModel<CGameCtnBlockInfoRectAsym>("Square");
    const GmNat3 cell{ 5, 2, 5 }, beside = MoveBySide(cell, kNorth);
    ASSERT_TRUE(Place(*Environment.House, cell));
    ASSERT_TRUE(Grid().GetBlockAt(beside)->IsClip());
    // The rectangle covers the house but not the cell with the clip. The clip can therefore only
    // go because its house was replaced.
    GmNat3 corner = MoveBySide(cell, kSouth);
    ++corner.x;
    ASSERT_TRUE(PlaceBlockRect(Edit->Map, *square, cell, corner, kNorth));
    EXPECT_FALSE(Grid().GetBlockAt(beside)->IsClip());
}

// When a rectangle of blocks is removed, its pillars go, too, even if they are not rectangle pieces themselves.
TEST_F(Placement, RemovingARectangleRemovesItsPillars)
{
    const auto square = AddModel<CGameCtnBlockInfoRectAsym>("Square");
    const auto post = AddModel<CGameCtnBlockInfoClassic>("Post");
    post->IsPillar = true;
    square->VariantBaseAir->BlockUnitInfos[0]->PillarBlockInfo = AsBlockInfoUnchecked(post.Nod());
    const size_t count = Map->Blocks.size();
    for (const u32 level : { 5, 3 }) { // the level of a block of the rectangle, then that of a pillar below it
        ASSERT_TRUE(PlaceBlockRect(Edit->Map, *square, { 5, 5, 5 }, { 6, 5, 6 }, kNorth));
        // Four pieces, and below each of them three posts at heights 2 to 4, make 16 blocks.
        EXPECT_EQ(Map->Blocks.size(), count + 16);
        EXPECT_TRUE(Edit->Map.RemoveBlock(*Grid().GetBlockAt({ 5, level, 5 }), true));
        EXPECT_EQ(Map->Blocks.size(), count);
    }
}
