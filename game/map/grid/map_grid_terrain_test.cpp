/*
 * Tests how a map turns its ground blocks into one genealogy per column, and how other blocks and
 * that ground affect each other. Most tests place blocks in the map's list first and let
 * InitChallenge build the grid, then compare the grid's columns with what the placed blocks imply.
 * For the large random map, CZoneWalk first registers its zones with the environment and then
 * yields rows of columns that carry both the block to place and the expected result. Tests that
 * change a running map call CreateBlock and RemoveBlock on the grid instead.
 */
#include "core/log.h"
#include "game/map/terrain/zone_transition.h"
#include "tests/fixtures.h"
#include "tests/map_environment.h"

#include <gtest/gtest.h>
#include <random>

namespace {

struct MapTerrain : testing::Test, SMapEnvironment {
    // Declared before `Map`, so it exists before the map is made and is destroyed after it.
    const CLogCapture Quiet;
    const CMwNodRef<CGameCtnChallenge> Map = NewMap();
};

// Builds zones that lie within one another, and lists the columns that a walk through them from East to West passes.
class CZoneWalk {
public:
    struct SColumn {
        std::vector<CMwId> Zones; // the frontiers on the way from zone 0, the outermost one, to this column
        // The zone whose block stands here: a flat zone, or the frontier being crossed.
        CMwId Current;
        // The height on the inner side of the last frontier in `Zones`, also where the column is
        // that frontier itself.
        s32 Height;
        // The cell for the block. On a frontier its level is the lower of the two heights.
        GmNat3 Block;
    };

    // Zone 0 is the existing "Grass", and its step is a mere placeholder so that `m_Steps` can be
    // indexed by zone. The parent of zone i is drawn from 0 to i - 1, so the zones form a tree
    // without cycles.
    CZoneWalk(SMapEnvironment& environment, u32 zoneCount) : m_Steps{ { 0, 0, {} } }
    {
        for (u32 i = 1; i < zoneCount; ++i) {
            const std::string name = "Z" + std::to_string(i);
            // Braces evaluate from left to right, so the parent is drawn before the height change
            // and the random sequence stays defined.
            SStep step{ Random(i), s32(Random(3)) + 1, CMwId("F" + std::to_string(i)) };
            if (Random(2)) step.Change = -step.Change;
            m_Steps.push_back(step);
            environment.Ground.AddFlat(name.c_str());
            environment.Ground.AddFrontier(step.Frontier.GetText().c_str(), GetZone(step.Parent).GetText().c_str(),
                                           name.c_str(), step.Change);
        }
        // WalkRow names blocks by zone ID, so each zone's model must be known under that ID.
        // Models that already have one are left alone.
        for (const auto& zone : environment.Ground.Collection->CompleteZoneList)
            if (!zone->GetBlockInfo()->Ident.Id.IsAssigned()) environment.AddModel(*zone->GetBlockInfo(), zone->ZoneId);
        environment.Ground.Finish();
    }

    // Each round adds a flat column, then draws a zone. A child of the current zone is entered
    // through its frontier, 0 leaves the current zone through its frontier, and other draws stay
    // for one more flat column.
    std::vector<SColumn> WalkRow(u32 length, u32 z, u32 groundLevel)
    {
        std::vector<SColumn> row;
        std::vector<CMwId> way;
        u32 zone = 0;
        s32 height = s32(groundLevel);
        const auto add = [&](CMwId current, s32 blockHeight) {
            row.push_back({ way, current, height, { u32(row.size()), u32(blockHeight), z } });
        };
        while (row.size() < length) {
            add(GetZone(zone), height);
            const u32 next = Random(u32(m_Steps.size()));
            // Step 0 has parent 0 too, so without the test of `next` the walk could enter "Grass"
            // from itself.
            if (next && m_Steps[next].Parent == zone) {
                const SStep& step = m_Steps[zone = next];
                way.push_back(step.Frontier);
                height += step.Change;
                // Entering from 30 with a change of 3 makes the height 33 and puts the block at
                // 30; with a change of -2, both are 28.
                add(step.Frontier, std::min(height, height - step.Change));
            } else if (next == 0 && zone) {
                const SStep& step = m_Steps[zone];
                // The frontier is added before `way` and `height` go back, since its column still
                // belongs to the inner zone.
                add(step.Frontier, std::min(height, height - step.Change));
                way.pop_back();
                height -= step.Change;
                zone = step.Parent;
            }
        }
        // A round can add two columns, so the row may be one too long.
        row.resize(length);
        return row;
    }

private:
    // How zone i is reached: the index of the zone around it, the height difference on entering,
    // and the frontier between them.
    struct SStep {
        u32 Parent;
        s32 Change;
        CMwId Frontier;
    };
    u32 Random(u32 count) { return u32(m_Random() % count); }
    static CMwId GetZone(u32 index) { return CMwId(index ? "Z" + std::to_string(index) : "Grass"); }

    // The seed is fixed and the standard defines this generator's output, so each run builds the
    // same zones and rows.
    std::mt19937 m_Random{ 1 };
    std::vector<SStep> m_Steps;
};

} // namespace

TEST_F(MapTerrain, DerivesTerrainColumnsFromGroundBlocks)
{
    constexpr u32 kLength = 60, kRows = 30;
    SetSize({ kLength, 60, kRows });
    Decoration->DecoSize->BaseHeight = 29;
    // Seven nested steps of at most 3 keep the heights between 30 - 21 = 9 and 30 + 21 = 51, well
    // inside the 60 levels.
    CZoneWalk walk(*this, 8);
    std::vector<std::vector<CZoneWalk::SColumn>> rows;
    for (u32 z = 0; z < kRows; ++z) rows.push_back(walk.WalkRow(kLength, z, 30));
    AddBlock(*Map, CMwId("Z1"), { 200, 3, 0 }); // outside the map
    AddBlock(*Map, CMwId("F1"), { 5, 59, 0 });  // partly outside the map
    for (const auto& row : rows)
        for (const auto& column : row) AddBlock(*Map, column.Current, column.Block);
    AddBlock(*Map, CMwId("Z2"), { 5, 3, 0 }); // a second ground block in this column
    Map->InitChallenge({}, false);
    ASSERT_TRUE(Map->Grid);
    // Only one block per column is left: the two placed first and the second one in column 5 must
    // all be gone.
    EXPECT_EQ(Map->Blocks.size(), kLength * kRows);
    for (const auto& row : rows)
        for (const auto& expected : row) {
            const CGameCtnZoneGenealogy& column = *Map->Grid->GetTerrainCell(expected.Block);
            std::vector<CMwId> zones;
            for (const CGameCtnZone* zone : column.Zones) zones.push_back(zone->ZoneId);
            // A column's zones begin with the step from the void to the outermost zone, which the
            // walk does not list.
            ASSERT_EQ(zones[0], CMwId("VoidToGrass"));
            zones.erase(zones.begin());
            ASSERT_EQ(zones, expected.Zones) << expected.Block.x;
            ASSERT_EQ(column.CurrentZone->ZoneId, expected.Current);
            ASSERT_EQ(column.GetLastHeight(), expected.Height);
            ASSERT_EQ(column.BottomHeight, s32(expected.Block.y));
        }
}

// Where three zones meet, the piece decides which ground lies beyond each of its sides.
TEST_F(MapTerrain, PieceBetweenThreeZonesDecidesTheGroundBeyondIt)
{
    constexpr u32 kPieces = 9;
    Ground.AddFrontier("Beach", "Grass", "Lake", -1);
    const CMwNodRef<CGameCtnZoneTransition> meeting = new CGameCtnZoneTransition;
    meeting->ZoneId = CMwId("Meeting");
    meeting->TransitionType = EZoneTransitionType::TriZone;
    for (u32 i = 0; const char* id : { "Cliff", "Beach", "Shore" }) meeting->FrontierIds[i++] = CMwId(id);
    meeting->BlockInfoTransition = new CGameCtnBlockInfoTransition;
    meeting->BlockInfoTransition->OnCreate();
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    // The mobil index of a placed block selects the piece, so each piece needs an entry, though
    // all can share one mobil.
    for (u32 piece = 0; piece < kPieces; ++piece)
        meeting->BlockInfoTransition->VariantBaseGround->AddMobil(piece, mobil.Get());
    Ground.Collection->CompleteZoneList.push_back(meeting.Get());
    for (const auto& zone : Ground.Collection->CompleteZoneList)
        if (!zone->GetBlockInfo()->Ident.Id.IsAssigned()) AddModel(*zone->GetBlockInfo(), zone->ZoneId);
    const CGameCtnCollection& collection = Ground.Finish();

    // There is one row for each piece and direction: row 14 is piece 3 turned by 2.
    SetSize({ 8, 16, kPieces * 4 });
    std::vector<GmNat3> cells;
    for (u32 row = 0; row < kPieces * 4; ++row) {
        const ECardinalDir dir = ECardinalDir(row % 4);
        const auto& borders = meeting->GetPiece(row / 4)->Borders;
        // Lays the ground from the outermost zone up to the given border, one cell further in x
        // per block, and returns the next free x. The flat ground inside the last frontier is left
        // out unless the border is of the child kind, since otherwise the frontier itself meets
        // the piece.
        const auto addGround = [&](const CGameCtnZoneTransition::SBorder& border, u32 x) {
            s32 height = 2;
            const auto& way = border.Genealogy->Zones;
            for (size_t i = 1; i < way.size(); ++i) {
                height += way[i]->GetHeightChange();
                AddBlock(*Map, way[i]->ZoneId, { x++, u32(std::min(height, height - way[i]->GetHeightChange())), row });
                if (i + 1 < way.size() || border.Border == EZoneTransitionBorder::Child)
                    AddBlock(*Map, way[i]->ChildZoneId, { x++, u32(height), row });
            }
            return x;
        };
        // The borders belong to the unturned piece, so subtracting `dir` finds the one that faces
        // East once the piece is turned.
        const u32 x = addGround(borders[(kEast - dir) % 4], 1);
        AddBlock(*Map, meeting->ZoneId, { x, 1, row }, dir).Flags.MobilIndex = row / 4;
        cells.push_back({ x, 1, row });
        const auto& beyond = borders[(kWest - dir) % 4];
        const CGameCtnZoneFrontier& last = *beyond.Genealogy->Zones.back();
        AddBlock(*Map, beyond.Border == EZoneTransitionBorder::Child ? last.ChildZoneId : last.ZoneId,
                 { x + 1, 1, row });
    }
    std::vector<s32> bottoms;
    // The first pass records each column's bottom height, and the second must arrive at the same
    // one from the same blocks. `bottoms` can be indexed by z because the cells are in row order.
    for (const bool areStored : { false, true }) {
        Map->InitChallenge({}, false);
        for (const GmNat3& cell : cells) {
            SCOPED_TRACE(testing::Message() << "piece " << cell.z / 4 << " turned by " << cell.z % 4);
            const CGameCtnZoneGenealogy& column = *Map->Grid->GetTerrainCell(cell);
            EXPECT_EQ(column.CurrentIndex, cell.z / 4);
            EXPECT_EQ(column.Zones.size(), 2u);
            EXPECT_EQ(column.GetLastZone()->ZoneId, CMwId("Beach"));
            if (areStored)
                EXPECT_EQ(column.BottomHeight, bottoms[cell.z]);
            else
                bottoms.push_back(column.BottomHeight);
            CGameCtnZoneGenealogy beyond;
            // What the collection derives for the ground beyond the piece must match what the grid
            // derived from the block placed there.
            collection.GetNeighbourGenealogy(column, 2 * kWest, beyond);
            EXPECT_EQ(Map->Grid->GetTerrainCell({ cell.x + 1, 1, cell.z })->Zones, beyond.Zones);
        }
        Map->ClearBlocks(false);
    }
}

TEST_F(MapTerrain, BlocksChangeTheLookOfTheGroundBelow)
{
    House->VariantBaseAir->BlockUnitInfos[0]->TerrainModifierId = CMwId("Snow");
    Map->InitChallenge({}, false);
    CMapGrid& grid = *Map->Grid;
    CGameCtnBlock& ground = *grid.GetTerrainBlockAt(2, 2);
    // Emptied so that the queue afterwards shows only what the two houses cause.
    EmptySceneQueues(grid.Scene);
    CGameCtnBlock* const house = grid.CreateBlock(*House, { .Coord = { 2, 5, 2 } });
    grid.CreateBlock(*House, { .Coord = { 2, 8, 2 } });
    EXPECT_EQ(ground.AppliedTerrainModifierId, CMwId("Snow"));
    EXPECT_EQ(grid.Scene.PopBlockToRebuild().Get(), &ground);
    // The second house brings the same modifier, so the ground is queued once, not twice.
    EXPECT_FALSE(grid.Scene.PopBlockToRebuild());
    grid.RemoveBlock(house);
    EXPECT_TRUE(ground.AppliedTerrainModifierId.IsAssigned()) << "there is a second one";
    grid.RemoveBlock(grid.GetBlockAt({ 2, 8, 2 }));
    EXPECT_FALSE(ground.AppliedTerrainModifierId.IsAssigned());
}

TEST_F(MapTerrain, TellsWhetherACellIsBelowOnOrAboveTheGround)
{
    AddBlock(*Map, CMwId("Cliff"), { 3, 2, 3 }).Flags.MobilIndex = 3;
    Map->InitChallenge({}, false);
    const CMapGrid& grid = *Map->Grid;
    using enum EHeightRelation;
    const struct {
        // The slope at column 3, 3 fills levels 2 and 3. Both count as ground placement, although
        // their relation is Inside and not OnGround.
        GmNat3 Cell;
        EHeightRelation Relation;
        bool IsGroundPlacement;
        u32 UndergroundFaces;
    } cases[] = {
        { { 1, 1, 1 }, Below, false, 0x40 },  { { 1, 2, 1 }, OnGround, true, 0 }, { { 1, 3, 1 }, Above, false, 0 },
        { { 3, 2, 3 }, Inside, true, 0 },     { { 3, 3, 3 }, Inside, true, 0 },   { { 3, 4, 3 }, Above, false, 0 },
        { { 1, 16, 1 }, NoGround, false, 0 },
    };
    for (const auto& [cell, relation, isGroundPlacement, faces] : cases) {
        SCOPED_TRACE(testing::Message() << cell.x << ' ' << cell.y);
        EXPECT_EQ(grid.GetHeightClassAt(cell), relation);
        EXPECT_EQ(grid.IsGroundPlacement(House.Get(), cell, kNorth), isGroundPlacement);
        EXPECT_EQ(grid.GetUndergroundCellFaces(cell), faces);
    }
    // Passing true drops the map's blocks too, so the next setup finds no cliff.
    Map->ClearBlocks(true);
    Map->InitChallenge({}, false);
    EXPECT_EQ(Map->Grid->GetHeightClassAt({ 3, 2, 3 }), OnGround) << "the slope went with its block";
}

TEST_F(MapTerrain, BlocksOnTheGroundPreventTerrainChanges)
{
    AddBlock(*Map, CMwId("Rock"), { 6, 3, 6 });
    Map->InitChallenge({}, false);
    CMapGrid& grid = *Map->Grid;
    CGameCtnZoneGenealogy rock;
    // The new ground starts as a copy of the column's present one, then gains the cliff and the
    // rock inside it, as a real change would.
    rock.CopyFrom(*grid.GetTerrainCell({ 3, 2, 3 }));
    rock.AddZone(*Ground.Collection->FindFrontierZone(CMwId("Cliff")));
    rock.SetCurrentZone(Ground.Collection->FindZone(CMwId("Rock")), 0, kNorth);
    ASSERT_EQ(rock.BottomHeight, 3);
    EXPECT_FALSE(grid.IsTerrainChangeBlocked(3, 3, rock));
    CGameCtnBlock* const high = grid.CreateBlock(*House, { .Coord = { 3, 6, 3 } });
    // The house at level 6 is above both the old and the new ground and is no pillar, so it is not
    // among the cells.
    EXPECT_FALSE(grid.IsTerrainChangeBlocked(3, 3, rock));
    // Without a new ground the list holds every occupied cell, here the ground block at level 2 as
    // well.
    EXPECT_EQ(grid.CollectTerrainChangeCells(3, 3, nullptr), (std::vector<GmNat3>{ { 3, 2, 3 }, { 3, 6, 3 } }));
    high->Flags.IsPillar = true; // a pillar reaches down to the ground
    EXPECT_TRUE(grid.IsTerrainChangeBlocked(3, 3, rock));
    grid.RemoveBlock(high);
    // The rock's bottom height of 3 makes level 2 the one below it, which is where this house
    // stands.
    grid.CreateBlock(*House, { .Coord = { 3, 2, 3 }, .IsGround = true });
    EXPECT_TRUE(grid.IsTerrainChangeBlocked(3, 3, rock));
}
