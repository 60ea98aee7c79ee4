/*
 * Tests how ground is placed and removed in rectangles of columns, and how blocks and ground
 * affect each other. Each test builds its own stage, changes the map through Edit, and reads the
 * result back from the grid. One helper turns columns into text for exact comparison, while
 * another compares every column with its neighbours and its ground block. Refused changes are
 * checked by whether they report a change and, in places, by comparing the saved map byte for
 * byte.
 */
#include "core/log.h"
#include "game/map/patterns.h"
#include "game/map/terrain/genealogy_relations.h"
#include "game/map_editor/placement/terrain.h"
#include "tests/fixtures.h"
#include "tests/map_placement.h"

#include <gtest/gtest.h>
#include <random>

namespace {

struct EditedTerrain : testing::Test, SPlacementStage {
    // Columns run from 0 to 19 in x and z. The random test has these limits written into it, so
    // both must change together.
    EditedTerrain() : SPlacementStage({ 20, 16, 20 }) {}

    CGameCtnBlockInfo& Hill() const { return *Find("Cliff"); }
    CGameCtnBlockInfo& Lake() const { return *Find("Shore"); }
    // The zone must exist in the collection and have a block, because the callers use the result
    // at once.
    CGameCtnBlockInfo* Find(const char* zone) const
    {
        return Environment.Ground.Collection->FindZone(CMwId(zone))->GetBlockInfo().Get();
    }
    // Lists the piece and the direction of each column: all columns with the least x, by their z, then those with the
    // next x. Flat ground is "top".
    std::string Describe(const GmNat3& min, const GmNat3& max) const
    {
        std::string text;
        for (u32 x = min.x; x <= max.x; ++x)
            for (u32 z = min.z; z <= max.z; ++z) {
                const CGameCtnZoneGenealogy& column = *Grid().GetTerrainCell({ x, 0, z });
                text += column.IsCurrentFlat() ? "top" : std::to_string(column.CurrentIndex) + "NESW"[column.Dir % 4];
                text += ' ';
            }
        return text;
    }
    // Checks that neighbouring columns agree in all points that they share, and that each column has the ground block
    // of its zone.
    void CheckGround() const
    {
        const CGameCtnCollection& collection = *Environment.Ground.Collection;
        for (u32 x = 0; x < Map->Size.x; ++x)
            for (u32 z = 0; z < Map->Size.z; ++z) {
                const GmNat3 cell{ x, 0, z };
                const CGameCtnZoneGenealogy& column = *Grid().GetTerrainCell(cell);
                const CGameCtnBlock* const block = Grid().GetTerrainBlockAt(x, z);
                // This has to be an ASSERT, because the next check reads the block.
                ASSERT_TRUE(block && block->BlockInfo->ZoneLink.Get() == column.CurrentZone) << x << ' ' << z;
                ASSERT_EQ(s32(block->Coord.y), column.BottomHeight);
                for (u32 way = 0; way < 8; ++way) {
                    const GmNat3 next = MoveByEightWay(cell, way);
                    if (!Grid().IsInSize(next)) continue;
                    // A failed ASSERT in here leaves only the lambda, so the loops go on to the
                    // other neighbours.
                    const auto agree = [&](u32 slot, u32 facing) {
                        CGameCtnZoneGenealogy here, there;
                        collection.GetNeighbourGenealogy(column, slot, here);
                        collection.GetNeighbourGenealogy(*Grid().GetTerrainCell(next), facing, there);
                        ASSERT_TRUE(HasSameZones(here, there)) << x << ' ' << z << ' ' << way;
                    };
                    const u32 opposite = OppositeEightWay(way);
                    agree(way, opposite);
                    // Odd ways are diagonal and share one point. A neighbour across a side also
                    // shares the two corners of that side: the corner after it here is the corner
                    // before the opposite side there.
                    if (way % 2) continue;
                    agree(NextEightWay(way), PrevEightWay(opposite));
                    agree(PrevEightWay(way), NextEightWay(opposite));
                }
            }
    }
    bool IsFlat() const
    {
        // IsCurrentFlat would not do here, because it also holds for the middle of a hill, which
        // Describe shows as "top".
        return std::ranges::all_of(Map->TerrainCells, [](const auto& column) { return column->IsSingleFlat(); });
    }
    // Gives 0 to count - 1, so count must not be 0. The seed is fixed, so each run draws the same
    // numbers. One more call anywhere shifts all later draws of that test.
    u32 Random(u32 count) { return u32(m_Random() % count); }

    const CLogCapture Quiet;

private:
    std::mt19937 m_Random{ 7 };
};

} // namespace

TEST_F(EditedTerrain, HillsGetTheRightPieceInEachColumn)
{
    const struct {
        u32 Size;
        // For size 3 the columns with x = 8 read "9E 5E 9N", those with x = 9 "5S top 5N", and
        // those with x = 10 "9S 5W 9W". So piece 9 is at the corners, 5 along the sides, and 13 is
        // a hill of a single column.
        std::string Pieces;
    } cases[] = { { 1, "13N " }, { 2, "9E 9N 9S 9W " }, { 3, "9E 5E 9N 5S top 5N 9S 5W 9W " } };
    for (const auto& [size, pieces] : cases) {
        SCOPED_TRACE(size);
        const GmNat3 min{ 8, 2, 8 }, max{ 7 + size, 2, 7 + size };
        ASSERT_TRUE(CanPlaceTerrainBlocks(Edit->Map, Hill(), min, max, true));
        ASSERT_TRUE(PlaceTerrainBlocks(Edit->Map, Hill(), min, max, false).HasChanged);
        EXPECT_EQ(Describe(min, max), pieces);
        CheckGround();
        EXPECT_FALSE(PlaceTerrainBlocks(Edit->Map, Hill(), min, max, false).HasChanged) << "it is there";
        EXPECT_TRUE(CanRemoveTerrainBlocks(Edit->Map, min, max));
        EXPECT_TRUE(RemoveTerrainBlocks(Edit->Map, min, max).HasChanged);
        EXPECT_TRUE(IsFlat());
        CheckGround();
    }
}

TEST_F(EditedTerrain, NeighbouringColumnsFitAfterRandomChanges)
{
    u32 placed = 0, refused = 0;
    for (u32 step = 0; step < 60; ++step) {
        const GmNat3 from{ Random(20), 2, Random(20) };
        // Rectangles are 1 to 6 columns wide and are cut off at the edge: from 17, a draw of 5
        // gives 22, which becomes 19.
        const GmNat3 to{ std::min(from.x + Random(6), 19u), 2, std::min(from.z + Random(6), 19u) };
        const std::vector<u8> before = SaveFile(*Map);
        const bool removes = Random(4) == 0;
        CGameCtnBlockInfo& model = Random(2) ? Hill() : Lake();
        const bool isDone =
            removes ? CanRemoveTerrainBlocks(Edit->Map, from, to) && RemoveTerrainBlocks(Edit->Map, from, to).HasChanged
                    : PlaceTerrainBlocks(Edit->Map, model, from, to, false).HasChanged;
        isDone ? ++placed : ++refused;
        // Steps that had nothing to change count as refused, too. Either way the saved map must be
        // identical.
        if (!isDone) ASSERT_EQ(SaveFile(*Map), before) << step;
        CheckGround();
        // A failed ASSERT in CheckGround ends only that function, so the test has to stop itself
        // here.
        if (HasFatalFailure()) return;
    }
    // The two counts add up to 60, so these limits accept 21 to 56 successful steps. They make
    // sure that both outcomes were really tried.
    EXPECT_GT(placed, 20u);
    EXPECT_GT(refused, 3u);
    EXPECT_TRUE(Edit->Sweep(ESweep::Terrain, false));
    EXPECT_TRUE(IsFlat());
    EXPECT_FALSE(Edit->Sweep(ESweep::Terrain, false));
}

TEST_F(EditedTerrain, LargeZonesMustBeMoreThanOneCellWide)
{
    Environment.Ground.Collection->FindZone(CMwId("Cliff"))->IsLargeZone = true;
    // This rectangle is 5 by 1 columns. One more row in z, making it 5 by 2, is enough below.
    EXPECT_FALSE(CanPlaceTerrainBlocks(Edit->Map, Hill(), { 8, 2, 8 }, { 12, 2, 8 }, true));
    EXPECT_FALSE(PlaceTerrainBlocks(Edit->Map, Hill(), { 8, 2, 8 }, { 12, 2, 8 }, false).HasChanged);
    EXPECT_TRUE(PlaceTerrainBlocks(Edit->Map, Hill(), { 8, 2, 8 }, { 12, 2, 9 }, false).HasChanged);
}

TEST_F(EditedTerrain, TerrainReplacesBlocksOnlyIfThatIsAllowed)
{
    ASSERT_TRUE(Place(*Environment.House, { 9, 2, 9 }));
    EXPECT_FALSE(PlaceTerrainBlocks(Edit->Map, Hill(), { 8, 2, 8 }, { 10, 2, 10 }, true).HasChanged)
        << "nothing may be destroyed";
    EXPECT_TRUE(IsFlat());
    EXPECT_TRUE(PlaceTerrainBlocks(Edit->Map, Hill(), { 8, 2, 8 }, { 10, 2, 10 }, false).HasChanged);
    // The house stood inside the rectangle and must not come back on the new hill.
    EXPECT_EQ(std::ranges::count_if(Map->Blocks, [](const auto& block) { return block->IsKind(EBlockKind::Classic); }),
              0);
    RemoveTerrainBlocks(Edit->Map, { 8, 2, 8 }, { 10, 2, 10 });

    Use(new CTestMapEditor(CGameEditorModule::EMapEditor::Simple));
    CGameCtnBlock* const house = Place(*Environment.House, { 9, 2, 9 });
    ASSERT_TRUE(house && house->Flags.Editable);
    house->Flags.Editable = false; // the house came with the map
    // Saved after the flag is cleared, so that a difference could come only from the refused call.
    const std::vector<u8> before = SaveFile(*Map);
    EXPECT_FALSE(PlaceTerrainBlocks(Edit->Map, Hill(), { 8, 2, 8 }, { 10, 2, 10 }, false).HasChanged);
    EXPECT_EQ(SaveFile(*Map), before);
}

// The ramp stands on a hill that it brings along.
TEST_F(EditedTerrain, BlocksBringTheirGround)
{
    const auto ramp = Environment.AddModel<CGameCtnBlockInfoClassic>("Ramp");
    CGameCtnBlockInfoVariantGround& variant = *ramp->VariantBaseGround;
    variant.AutoTerrainPlaceType = EAutoTerrainPlace::Force;
    variant.AutoTerrains.push_back(new CGameCtnAutoTerrain);
    // No offset means the column at the block's own corner, here 9, 9. The piece is the same 13
    // facing north that a hill of one column gets.
    variant.AutoTerrains[0]->Offset = {};
    variant.AutoTerrains[0]->CreateGenealogy(CMwId("Cliff"), 13, kNorth);
    Environment.Ground.Collection->PrepareBlockInfo(ramp.Get());
    for (const bool noDestruction : { true, false }) {
        SCOPED_TRACE(noDestruction);
        const SBlockPlacementCheck check = Edit->Map.CanPlaceBlock(*ramp, { 9, 2, 9 }, kNorth, noDestruction);
        ASSERT_TRUE(check.CanPlace) << ToUtf8(check.Reason);
        CGameCtnBlock* const block = Edit->Map.PlaceBlock(*ramp, { 9, 2, 9 }, kNorth, noDestruction);
        ASSERT_TRUE(block && block->Flags.IsGround);
        EXPECT_EQ(Describe({ 9, 0, 9 }, { 9, 0, 9 }), "13N ");
        CheckGround();
        // Both sweeps must find something to remove, and they leave flat ground for the second
        // round.
        EXPECT_TRUE(Edit->Sweep(ESweep::Blocks, false));
        EXPECT_TRUE(Edit->Sweep(ESweep::Terrain, false));
    }
    EXPECT_FALSE(Edit->Map.CanPlaceBlock(*ramp, { 9, 0, 9 }, kNorth, false).CanPlace);

    // The hill of the ramp would destroy the house. Each question gets its own answer, whichever was asked before.
    PlaceTerrainBlocks(Edit->Map, Hill(), { 9, 2, 9 }, { 12, 2, 12 }, false);
    // The house is diagonally beside the ramp's column, not in it, so it is in the way only of the
    // ground that changes around the ramp.
    ASSERT_TRUE(Place(*Environment.House, { 8, 2, 8 }));
    for (const bool noDestruction : { true, false, true })
        EXPECT_EQ(Edit->Map.CanPlaceBlock(*ramp, { 9, 2, 9 }, kNorth, noDestruction).CanPlace, !noDestruction);
}

// Ground that the user places replaces the ground block of its column, so that a column never has two.
TEST_F(EditedTerrain, PlacedGroundReplacesTheGroundOfItsColumn)
{
    const size_t count = Map->Blocks.size();
    CGameCtnBlock* const block = Edit->Map.PlaceBlock(Hill(), { 4, 2, 4 }, kNorth);
    ASSERT_TRUE(block);
    EXPECT_EQ(block, Grid().GetTerrainBlockAt(4, 4));
    EXPECT_EQ(Map->Blocks.size(), count);
    // This is the zone named "Lake", not the block from Lake(), which belongs to "Shore". Its
    // refusal must leave the number of blocks alone.
    EXPECT_EQ(Edit->Map.PlaceBlock(*Find("Lake"), { 9, 2, 9 }, kNorth), nullptr);
    EXPECT_EQ(Map->Blocks.size(), count);
}
