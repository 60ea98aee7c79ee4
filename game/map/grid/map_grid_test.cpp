/*
 * Tests that a map's grid, free clips and scene queues stay in step with its list of blocks while
 * blocks are added, refused, hidden and removed. Each test fills the map or its environment, calls
 * Init to build the grid, and then works through that grid. The central check,
 * ExpectFollowsFromBlocks, computes the expected cells and clips afresh from the block list and
 * compares them with the grid's state, which a long random sequence of changes calls after each
 * step. Further tests cover positions in the world, items on anchors, old files and the saving of
 * the light map.
 */
#include "game/map/grid/map_grid.h"

#include "core/log.h"
#include "game/map/decoration/decoration.h"
#include "game/map/object_info.h"
#include "hms/lightmap/cache/cache.h"
#include "hms/lightmap/cache/cache_small.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/tree.h"
#include "tests/fixtures.h"
#include "tests/map_environment.h"

#include <gtest/gtest.h>
#include <random>
#include <set>

namespace {

// GoogleTest makes a new fixture for each test, so each starts with its own map and with the
// random sequence from its beginning.
struct MapGrid : testing::Test, SMapEnvironment {
    CMapGrid& Init(bool useBaked = false) { return Init(*Map, useBaked); }
    static CMapGrid& Init(CGameCtnChallenge& map, bool useBaked = false)
    {
        map.InitChallenge({}, useBaked);
        // ASSERT_TRUE cannot be used here, because it returns without a value and this method
        // returns a reference.
        EXPECT_TRUE(map.Grid);
        return *map.Grid;
    }
    u32 Random(u32 count) { return u32(m_Random() % count); }

    const CLogCapture Quiet;
    const CMwNodRef<CGameCtnChallenge> Map = NewMap();

private:
    std::mt19937 m_Random{ 1 };
};

// False for an empty cell as well as for ground.
bool IsPlain(const CGameCtnBlock* block) { return block && !block->IsTerrain(); }

// Checks that the cells, the free clips and what the scene will show follow from the list of blocks alone.
void ExpectFollowsFromBlocks(const CGameCtnChallenge& map)
{
    const CMapGrid& grid = *map.Grid;
    std::map<std::tuple<u32, u32, u32>, const CGameCtnBlock*> cells;
    std::set<std::tuple<u32, u32, u32>> covered;
    size_t freeClips = 0;
    // Ground goes first, so that another block in the same cell overwrites it in `cells`, just as
    // the grid must prefer that block.
    for (const bool isTerrain : { true, false })
        for (const auto& block : map.Blocks) {
            if (block->IsTerrain() != isTerrain) continue;
            for (const auto& unit : block->BlockUnits) {
                const auto [x, y, z] = unit->GetAbsoluteCoord();
                cells[{ x, y, z }] = block.Get();
                // Only blocks placed on the ground cover it; one in the air leaves it visible.
                if (!isTerrain && block->Flags.IsGround) covered.insert({ x, y, z });
                for (u32 side = 0; side < 4; ++side) {
                    const auto clip = unit->GetClip(side);
                    if (!clip || !clip->IsFreeClip()) continue;
                    ++freeClips;
                    const CGameCtnBlock* const placed = grid.GetFreeClips().GetFreeClip({ x, y, z }, side);
                    const CGameCtnBlockUnit* const beyond = grid.GetBlockUnitAt(MoveBySide({ x, y, z }, side));
                    const auto facing = beyond ? beyond->GetClip(OppositeSide(side)) : nullptr;
                    ASSERT_TRUE(placed);
                    // Two free clips that face each other are both hidden; a free clip facing
                    // anything else is shown.
                    ASSERT_EQ(grid.Scene.WillShow(*placed), !facing || !facing->IsFreeClip())
                        << "they replace each other";
                }
            }
        }
    for (u32 x = 0; x < map.Size.x; ++x)
        for (u32 y = 1; y < map.Size.y; ++y)
            for (u32 z = 0; z < map.Size.z; ++z) {
                const auto found = cells.find({ x, y, z });
                ASSERT_EQ(grid.GetBlockAt({ x, y, z }), found == cells.end() ? nullptr : found->second);
            }
    for (const auto& block : map.Blocks) {
        const auto [x, y, z] = block->Coord;
        // A ground block is covered if its own coordinate is among the covered cells, whatever its
        // other units do.
        ASSERT_EQ(block->IsCovered, block->IsTerrain() && covered.contains({ x, y, z }));
        ASSERT_EQ(grid.Scene.WillShow(*block), !block->IsCovered);
    }
    // The loop above found a placed clip for each one expected; equal counts also rule out clips
    // left over from removed blocks.
    ASSERT_EQ(grid.GetFreeClips().GetAll().size(), freeClips);
    // A block waiting to be added has no index in the scene yet, and one waiting to be removed
    // still has its index.
    for (const auto& block : grid.Scene.GetBlocksToAdd()) ASSERT_EQ(block->SceneIndex, -1);
    for (const auto& block : grid.Scene.GetBlocksToRemove()) ASSERT_EQ(block->SceneIndex, 0);
}

} // namespace

TEST_F(MapGrid, ColumnsAreAsHighAsTheirHighestUnit)
{
    CBlockColumns columns({ 2, 9, 2 });
    // Even an empty column has an entry at level 0, though no unit in it.
    EXPECT_TRUE(columns.GetGridEntry({ 1, 0, 1 }).Exists && !columns.GetUnit({ 1, 0, 1 }));
    EXPECT_FALSE(columns.GetGridEntry({ 1, 1, 1 }).Exists);
    CMapGrid& grid = Init();
    CGameCtnBlock* const tower = grid.CreateBlock(*Tower, { .Coord = { 3, 6, 3 } });
    CGameCtnBlock* const house = grid.CreateBlock(*House, { .Coord = { 3, 12, 3 } });
    ASSERT_EQ(grid.GetBlockAt({ 3, 7, 3 }), tower);
    // The search skips the empty levels 8 to 11.
    EXPECT_EQ(grid.GetBlockUnitAbove({ 3, 7, 3 }), house->GetUnit(0));
    grid.RemoveBlock(tower);
    // Removing the lower block must not shorten the column while the house still stands at 12.
    EXPECT_TRUE(grid.GetGridEntry({ 3, 12, 3 }).Exists);
    grid.RemoveBlock(house);
    // With both gone, the column shrinks back to the ground, so even level 3 has no entry.
    EXPECT_FALSE(grid.GetGridEntry({ 3, 3, 3 }).Exists);
}

TEST_F(MapGrid, CellsClipsAndSceneAgreeWithTheListOfBlocks)
{
    SetSize({ 5, 6, 5 });
    CMapGrid& grid = Init();
    std::vector<CGameCtnBlock*> placed;
    // The house is listed twice and so is drawn half of the time.
    CGameCtnBlockInfo* const models[] = { House.Get(), House.Get(), Tower.Get(),
                                          AsBlockInfoUnchecked(Road.Nod()).Get() };
    for (u32 step = 0; step < 1000; ++step) {
        if (Random(2) && !placed.empty()) {
            const u32 chosen = Random(u32(placed.size()));
            // Free clips are handled apart from the block: added after CreateBlock and taken out
            // before RemoveBlock.
            grid.RemoveFreeClips(*placed[chosen]);
            ASSERT_TRUE(grid.RemoveBlock(placed[chosen]));
            placed.erase(placed.begin() + chosen);
        } else {
            CGameCtnBlockInfo& model = *models[Random(4)];
            const GmNat3 cell{ Random(5), Random(5) + 1, Random(5) };
            // Levels run from 1 to 5, and only level 2, where the ground lies, uses the ground
            // variant.
            const bool isGround = cell.y == 2;
            const u32 dir = Random(4);
            // The grid itself lets blocks share cells, but the check expects a single owner per
            // cell, so overlaps are avoided here. Ground does not count as taken.
            const auto isTaken = [&](u32 unit) {
                return IsPlain(grid.GetBlockAt(grid.GetUnitCell(*model.GetVariant(isGround, 0), unit, cell, dir)));
            };
            if (isTaken(0) || isTaken(1) || isTaken(2)) continue;
            CGameCtnBlock* const block = grid.CreateBlock(model, { .Coord = cell, .Dir = dir, .IsGround = isGround });
            // The grid may still refuse a block, for instance one that would reach outside this
            // small map.
            if (!block) continue;
            grid.AddFreeClips(*block);
            placed.push_back(block);
        }
        // A failed ASSERT in the helper leaves only the helper; this wrapper ends the test as well
        // and names the step.
        ASSERT_NO_FATAL_FAILURE(ExpectFollowsFromBlocks(*Map)) << step;
        // Emptying the queues only now and then has the check meet both pending and finished scene
        // changes.
        if (Random(5) == 0) EmptySceneQueues(grid.Scene);
    }
    for (const CGameCtnBlock* block : placed) grid.RemoveFreeClips(*block);
    grid.RemoveBlocks(placed);
    ASSERT_NO_FATAL_FAILURE(ExpectFollowsFromBlocks(*Map));
    // What remains is the ground, one block for each of the 5 x 5 columns.
    EXPECT_EQ(Map->Blocks.size(), 25u);
}

TEST_F(MapGrid, BlocksMayShareACell)
{
    for (const bool isLastFirst : { true, false }) {
        SCOPED_TRACE(isLastFirst);
        CMapGrid& grid = Init();
        // The references keep both blocks alive, since their pointers are still compared after
        // removal.
        const CMwNodRef<CGameCtnBlock> tower = grid.CreateBlock(*Tower, { .Coord = { 3, 6, 3 } });
        const CMwNodRef<CGameCtnBlock> house = grid.CreateBlock(*House, { .Coord = { 3, 6, 3 } });
        ASSERT_TRUE(tower && house);
        EXPECT_EQ(grid.GetBlockAt({ 3, 6, 3 }), house.Get());
        EXPECT_TRUE(grid.HasBlock(*tower) && grid.HasBlock(*house));
        grid.RemoveBlock(isLastFirst ? house.Get() : tower.Get());
        // Whichever block goes first, the cell must show the one that is left.
        EXPECT_EQ(grid.GetBlockAt({ 3, 6, 3 }), isLastFirst ? tower.Get() : house.Get());
        grid.RemoveBlock(isLastFirst ? tower.Get() : house.Get());
        EXPECT_FALSE(grid.GetBlockAt({ 3, 6, 3 }));
        Map->ClearBlocks(false);
    }
}

TEST_F(MapGrid, RefusedBlocksLeaveNoTrace)
{
    AddBlock(*Map, CMwId("House"), { 7, 2, 3 });
    CGameCtnBlock& tower = AddBlock(*Map, CMwId("Tower"), { 7, 2, 3 });
    // Setup drops the tower from the map's list, so this reference keeps it alive for the checks
    // below.
    const CMwNodRef<CGameCtnBlock> held = &tower;
    CMapGrid& grid = Init();
    CGameCtnBlock* const house = grid.GetBlockAt({ 7, 2, 3 });
    ASSERT_TRUE(house && house->BlockInfo == AsBlockInfoUnchecked(House.Nod()));
    const size_t count = Map->Blocks.size();
    EXPECT_EQ(std::ranges::count(Map->Blocks, held), 0);
    EXPECT_FALSE(grid.CreateBlock(*Tower, { .Coord = { 7, 2, 3 } }));
    // Removing a block that the grid never took succeeds, but must leave the house and the list as
    // they are.
    EXPECT_TRUE(grid.RemoveBlock(&tower));
    EXPECT_EQ(grid.GetBlockAt({ 7, 2, 3 }), house);
    EXPECT_EQ(Map->Blocks.size(), count);
}

// After a map was left, it can still be saved. The mood and the key of the light map in the file's header must then be
// those of the map's last state.
TEST_F(MapGrid, ClearedMapKeepsItsMoodNameAndLightMapKey)
{
    Init();
    // Renamed after the setup, so a mood name remembered at that time would be out of date.
    Map->Decoration->Name = u"Sunset";
    const u64 hash = Map->GetContentHash();
    Map->ClearBlocks(false);
    EXPECT_FALSE(Map->Decoration);
    EXPECT_EQ(Map->GetMoodName(), "Sunset");
    EXPECT_EQ(Map->GetLightMapInfo().Key, hash);
}

// Old files place a block of the ground by the level below its highest cell. The map moves the block to where its
// lowest cell is, but only once.
TEST_F(MapGrid, MovesGroundBlocksOfOldFilesOnlyOnce)
{
    const auto rock = Ground.Collection->FindFlatZone(CMwId("Rock"))->GetBlockInfo();
    rock->VariantBaseGround->AddUnit({ 0, 1, 0 });
    rock->VariantBaseGround->AddUnit({ 0, 2, 0 });
    // Without the cliff, the map would take the rock for default ground, and remove it from `Blocks`.
    AddBlock(*Map, CMwId("Cliff"), { 0, 2, 1 });
    // With three units, the highest cell is 5 + 1 = 6 and the lowest 6 - 2 = 4. Moving the block a
    // second time would give 3.
    AddBlock(*Map, CMwId("Rock"), { 1, 5, 1 }).IsOldFormat = true;
    const auto loaded = LoadFile<CGameCtnChallenge>(SaveFile(*Map));
    ASSERT_TRUE(loaded);
    for (const auto& map : { Map, loaded })
        for (u32 time = 0; time < 2; ++time) {
            EXPECT_EQ(Init(*map).GetTerrainHeightAt(1, 1), 4);
            map->ClearBlocks(false);
        }
}

TEST_F(MapGrid, ItemsStandOnTheAnchorsOfTheirBlocks)
{
    const CMwNodRef<CPlugTree> pole = new CPlugTree;
    *pole->GetIdPtr() = CMwId("Anchor_Pole_2/Left");
    // The offset within the unturned block, from which the expected positions below follow.
    pole->SetLocation({ {}, { 4, 6, 8 } });
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(new CPlugTree);
    solid->GetTree()->AddChild(pole.Get());
    House->VariantBaseGround->SetMobil(0, 0, solid.Get());
    const CMwNodRef<CGameCtnObjectInfo> lamp = new CGameCtnObjectInfo;
    AddArticle(*lamp, Ident(CMwId("Lamp")));
    AddBlock(*Map, CMwId("House"), { 2, 2, 3 });
    AddBlock(*Map, CMwId("House"), { 5, 2, 3 }, kSouth);
    // Cells are 32 wide and level 2 is at height 0. Cell 2, 3 starts at 64, 96, so the pole is at
    // 68, 104; turned South in cell 5, 3 it is at 192 - 4 = 188 and 128 - 8 = 120. An anchor that
    // is not found, or an empty name, gives the middle of the cell, as 160 + 16 = 176.
    const struct {
        GmNat3 Cell;
        const char* Anchor;
        GmVec3 Position;
    } cases[] = {
        { { 2, 2, 3 }, "Anchor_Pole_2", { 68, 6, 104 } },     { { 5, 2, 3 }, "Anchor_Pole_2", { 188, 6, 120 } },
        { { 5, 2, 3 }, "Anchor_Roof", { 176, 0, 112 } },      { { 6, 2, 6 }, "", { 208, 0, 208 } },
        { CGameCtnAnchoredObject::kNoCell, "", { 1, 2, 3 } },
    };
    for (const auto& [cell, anchor, position] : cases) {
        CGameCtnAnchoredObject& item = *Map->AnchoredObjects.emplace_back(new CGameCtnAnchoredObject);
        item.Identifier = Ident(CMwId("Lamp"));
        item.BlockUnitCoord = cell;
        item.AnchorTreeId = CMwId(anchor);
        // Only the item without a cell brings its own position; for the others the setup must work
        // it out.
        if (cell == CGameCtnAnchoredObject::kNoCell) item.RelativeOrAbsolutePosition = position;
    }
    Init();
    for (size_t i = 0; i < std::size(cases); ++i) {
        EXPECT_EQ(Map->AnchoredObjects[i]->ObjectInfo, lamp);
        EXPECT_TRUE(Map->AnchoredObjects[i]->GetPosition().IsNearlyEqual(cases[i].Position)) << i;
    }
}

TEST_F(MapGrid, PositionCloseToABlockFindsThatBlock)
{
    CMapGrid& grid = Init();
    CGameCtnBlock* const house = grid.CreateBlock(*House, { .Coord = { 2, 2, 4 }, .IsGround = true });
    // The house begins at z = 128. A point at 121 lies in the cell before it, yet is near enough
    // to find it, while 112 is not. Its level ends at height 8: 9 still finds the house, 11 does
    // not. A position outside the map is clamped to the nearest column.
    const struct {
        GmVec3 Position;
        GmNat3 Cell;
        const CGameCtnBlock* Block;
    } cases[] = {
        { { 80, 4, 112 }, { 2, 2, 3 }, grid.GetTerrainBlockAt(2, 3) },
        { { 80, 4, 121 }, { 2, 2, 3 }, house },
        { { 80, 11, 144 }, { 2, 3, 4 }, nullptr },
        { { 80, 9, 144 }, { 2, 3, 4 }, house },
        { { -5, 4, 1e9f }, { 0, 2, 7 }, grid.GetTerrainBlockAt(0, 7) },
    };
    for (const auto& [position, cell, block] : cases) {
        SCOPED_TRACE(testing::Message() << position.y << ' ' << position.z);
        EXPECT_EQ(grid.WorldToCoord(position), cell);
        const CGameCtnBlockUnit* const unit = grid.GetBlockUnitAtWorldPos(position);
        EXPECT_EQ(unit ? unit->Block : nullptr, block);
    }
}

TEST_F(MapGrid, HidesGroundAndBlocksInTheCellsOfANewBlock)
{
    CMapGrid& grid = Init();
    CGameCtnBlock& ground = *grid.GetTerrainBlockAt(3, 3);
    CGameCtnBlock& below = *grid.CreateBlock(*House, { .Coord = { 4, 2, 3 }, .IsGround = true });
    for (CGameCtnBlock* block : { &ground, &below }) {
        block->SetMobils(new CSceneMobil, {});
        block->Mobil->SetTree(new CPlugTree);
    }
    grid.HideBlocksUnderVariant(*Tower, 0, { 3, 3, 3 }, kNorth);
    EXPECT_TRUE(ground.Mobil->GetIsVisible()) << "that would stand above";
    // Hiding twice must be undone by a single ShowHiddenBlocks.
    for (u32 time = 0; time < 2; ++time) grid.HideBlocksUnderVariant(*Tower, 0, { 3, 2, 3 }, kNorth);
    EXPECT_FALSE(ground.Mobil->GetIsVisible() || below.Mobil->GetIsVisible());
    grid.ShowHiddenBlocks();
    EXPECT_TRUE(ground.Mobil->GetIsVisible() && below.Mobil->GetIsVisible());
}

// Once a change is taken back, the light map must be saved again, because no renderer may be there to make a new one.
TEST_F(MapGrid, SavesTheLightMapAgainOnceAChangeIsUndone)
{
    CMapGrid& grid = Init();
    SHmsLightMapCacheSmall& lightMap = *Map->LightMapCacheSmall;
    lightMap.Cache = new CHmsLightMapCache;
    // The light map counts as valid while this key equals the hash of the map's content.
    lightMap.Cache->Key.ChallengeJointId = Map->GetContentHash();
    lightMap.Diffuse = lightMap.Bump = { 1 };
    const auto isSaved = [&] { return LoadFile<CGameCtnChallenge>(SaveFile(*Map))->HasLightMapCache(); };
    EXPECT_TRUE(isSaved());
    const CMwNodRef<CGameCtnBlock> house = grid.CreateBlock(*House, { .Coord = { 3, 6, 3 } });
    // The cache stays in memory while it does not match; it is only left out of the file, so
    // removing the house makes it valid again.
    EXPECT_FALSE(isSaved());
    grid.RemoveBlock(house.Get());
    EXPECT_TRUE(isSaved());
}
