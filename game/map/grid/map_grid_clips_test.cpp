/*
 * Checks clips, free clips, roads and pylons on small maps, partly against fixed expectations and
 * partly by random editing. Most checks compare the blocks that a grid has queued for its scene,
 * or the content hash, before and after a map is saved and loaded. The tests that edit a grid call
 * AddFreeClips after CreateBlock and RemoveFreeClips before RemoveBlock themselves. Random numbers
 * come from a fixed seed, so a failure can be repeated.
 */
#include "core/log.h"
#include "game/map/object_info.h"
#include "tests/fixtures.h"
#include "tests/map_environment.h"

#include <gtest/gtest.h>
#include <random>

namespace {

struct MapClips : testing::Test, SMapEnvironment {
    // Gives 0 to count - 1, so count must not be 0. Random(2) serves as the toss of a coin.
    u32 Random(u32 count) { return u32(m_Random() % count); }

    static u32 CountBlocksToAdd(const CGameCtnChallenge& map, std::string_view name)
    {
        u32 count = 0;
        // Compares the start of the text, so "Clip" does not count the entries that start with
        // "FreeClip".
        for (const std::string& block : ListBlocksToAdd(map)) count += block.starts_with(name);
        return count;
    }

    // Must stay above Map: members are created in order and destroyed in reverse, so the capture
    // is there while NewMap runs and until Map is gone.
    const CLogCapture Quiet;
    const CMwNodRef<CGameCtnChallenge> Map = NewMap();

private:
    // Googletest creates a new fixture for each test, so every test starts with the same sequence,
    // whichever tests ran before.
    std::mt19937 m_Random{ 1 };
};

} // namespace

TEST_F(MapClips, MapsShowTheSameBlocksWhetherBakedOrNot)
{
    AddBlock(*Map, CMwId("House"), { 0, 2, 3 });
    AddBlock(*Map, CMwId("House"), { 1, 2, 3 });
    AddBlock(*Map, CMwId("House"), { 4, 2, 4 }, kEast);
    // Set off the ground at height 9, the road needs pylons, which are expected below.
    AddBlock(*Map, CMwId("Road"), { 6, 9, 6 }).Flags.IsGround = false;
    AddBlock(*Map, CMwId("Cliff"), { 7, 2, 7 });
    Map->InitChallenge({}, false);
    EXPECT_EQ(CountBlocksToAdd(*Map, "Clip"), 3u);
    EXPECT_EQ(CountBlocksToAdd(*Map, "FreeClip"), 4u);
    EXPECT_GT(CountBlocksToAdd(*Map, "Pylon"), 0u);
    // Of the 64 columns, three are covered by houses, three by the clips on the ground and one by
    // the cliff, which leaves 57 with grass. The road in the air covers none.
    EXPECT_EQ(CountBlocksToAdd(*Map, "Grass"), 8u * 8 - 3 - 3 - 1);
    const auto blocksToAdd = ListBlocksToAdd(*Map);
    const u64 hash = Map->GetContentHash();
    // Saved while the scene queues are still full. The loop below saves once more after they were
    // emptied, as the file must not depend on what the scene has already taken over.
    const std::vector<u8> file = SaveFile(*Map);
    EmptySceneQueues(Map->Grid->Scene);
    EXPECT_EQ(Map->GetContentHash(), hash);
    for (const bool isSceneUpdated : { false, true })
        for (const bool useBaked : { true, false }) {
            SCOPED_TRACE(testing::Message() << isSceneUpdated << useBaked);
            const auto loaded = LoadFile<CGameCtnChallenge>(isSceneUpdated ? SaveFile(*Map) : file);
            loaded->InitChallenge({}, useBaked);
            // Makes sure that the intended path was taken. Otherwise both runs could build the
            // clips from the blocks, and the comparison would prove nothing.
            EXPECT_EQ(loaded->BakedMode == CGameCtnChallenge::EBaked::InUse, useBaked);
            EXPECT_EQ(ListBlocksToAdd(*loaded), blocksToAdd);
            EXPECT_EQ(loaded->GetContentHash(), hash);
            loaded->ClearBlocks(false); // the map must look the same after it was played
            loaded->InitChallenge({}, useBaked);
            EXPECT_EQ(ListBlocksToAdd(*loaded), blocksToAdd);
        }
}

// The free clips of two neighbouring blocks may face each other. If neither has IsExclusiveFreeClip set, each of them
// is hidden if the other can take its place, and shown otherwise.
TEST_F(MapClips, FreeClipIsHiddenIfTheFacingOneReplacesIt)
{
    Map->InitChallenge({}, false);
    CMapGrid& grid = *Map->Grid;
    const auto other = AddModel<CGameCtnBlockInfoClip>("OtherFreeClip");
    other->ClipType = EClipType::FreeClipSide;
    const auto lamp = AddModel<CGameCtnBlockInfoClassic>("Lamp");
    // Only the border between the two blocks is of interest, so the house loses its clip on the
    // far side.
    House->VariantBaseAir->BlockUnitInfos[0]->SetClip(kEast, nullptr);
    lamp->VariantBaseAir->BlockUnitInfos[0]->SetClip(kEast, other);
    // West is the direction of growing x, so the west side of the house meets the east side of the
    // lamp.
    constexpr GmNat3 kCells[] = { { 3, 9, 3 }, { 4, 9, 3 } };
    CGameCtnBlockInfoClassic* const models[] = { House.Get(), lamp.Get() };
    const CGameCtnBlockInfoClip* const clips[] = { FreeClip.Get(), other.Get() };
    u32 hiddenCount = 0;
    for (u32 round = 0; round < 64; ++round) {
        // Each round draws new rules for the two clip models. The blocks of the round before must
        // be gone by then, since their clips were shown or hidden by the old rules.
        for (const auto& clip : { FreeClip, other }) {
            clip->IsFullFreeClip = Random(2);
            clip->CanBeDeletedByFullFreeClip = Random(2);
            clip->ASymmetricalClipId = Random(2) ? (clip == other ? FreeClip : other)->Ident.Id : CMwId();
        }
        CGameCtnBlock* blocks[2] = {};
        for (u32 step = 0; step < 50; ++step) {
            const u32 i = Random(2);
            if (blocks[i]) {
                // Comes first because nothing here holds a reference to the block, which may not
                // outlive RemoveBlock.
                grid.RemoveFreeClips(*blocks[i]);
                grid.RemoveBlock(std::exchange(blocks[i], nullptr));
            } else {
                blocks[i] = grid.CreateBlock(*models[i], { .Coord = kCells[i] });
                grid.AddFreeClips(*blocks[i]);
            }
            // Emptying the queues at random moments covers both cases: a change that is still
            // waiting and one that the scene already has. WillShow must give the same answer.
            if (Random(3) == 0) EmptySceneQueues(grid.Scene);
            for (u32 k = 0; k < 2; ++k) {
                const u32 side = k ? kEast : kWest;
                CGameCtnBlock* const clip = grid.GetFreeClips().GetFreeClip(kCells[k], side);
                // A free clip is stored as long as its block stands, even while it is hidden.
                ASSERT_EQ(bool(clip), bool(blocks[k]));
                if (!clip) continue;
                const bool isHidden =
                    blocks[1 - k] && clips[k]->IsCompatibleFreeClip(*clips[1 - k], OppositeSide(side), side);
                ASSERT_EQ(grid.Scene.WillShow(*clip), !isHidden) << round << ' ' << step;
                hiddenCount += isHidden;
            }
        }
        for (CGameCtnBlock* block : blocks) {
            if (!block) continue;
            grid.RemoveFreeClips(*block);
            grid.RemoveBlock(block);
        }
    }
    // Guards against a test that passes without meeting the case. There are at most 64 * 50 * 2 =
    // 6400 checks, of which more than 100 must find a hidden clip.
    EXPECT_GT(hiddenCount, 100u);
}

TEST_F(MapClips, RoadsOpenToEachOther)
{
    const auto roadClip = AddModel<CGameCtnBlockInfoClip>("RoadClip");
    // ComputeCellClipNeeds looks at the side of a road only if it has a clip, so all sides of all
    // variants get one.
    for (CGameCtnBlockInfoVariant* variant : Road->GetVariants())
        for (u32 side = 0; side < 4; ++side) variant->BlockUnitInfos[0]->SetClip(side, roadClip);
    Map->InitChallenge({}, false);
    CMapGrid& grid = *Map->Grid;
    const auto addRoad = [&](const GmNat3& cell, u32 shape, u32 dir) {
        return grid.CreateBlock(*AsBlockInfoUnchecked(Road.Nod()), { .Coord = cell, .Dir = dir, .MobilIndex = shape });
    };
    addRoad({ 3, 9, 3 }, 1, kNorth); // a dead end that leads North
    CMapGrid::SClipNeeds needs = grid.ComputeCellClipNeeds({ 3, 9, 3 });
    // The dead end leads into an empty cell, so its open side should close.
    EXPECT_TRUE(needs.RoadChange && needs.RoadSidesToClose[kNorth]);
    // The cell to the North, as z grows in that direction. Both roads are now open to each other
    // with the same clip, so nothing is left to change.
    addRoad({ 3, 9, 4 }, 1, kSouth);
    EXPECT_FALSE(grid.ComputeCellClipNeeds({ 3, 9, 3 }).RoadChange);
    // The cell to the East, with a road that leads West and so towards the first one, whose east
    // side is still closed.
    addRoad({ 2, 9, 3 }, 1, kWest);
    needs = grid.ComputeCellClipNeeds({ 3, 9, 3 });
    EXPECT_TRUE(needs.RoadChange && needs.RoadSidesToOpen[kEast] && !needs.RoadSidesToClose[kNorth]);
    const auto corner = grid.RoadWithSideOpened({ 3, 9, 3 }, kEast);
    ASSERT_TRUE(corner);
    EXPECT_EQ(corner->MobilIndex, 2u);
    // RoadWithSideOpened has only computed a shape. The road in the grid still has its east side
    // closed, so there is nothing to close.
    EXPECT_FALSE(grid.RoadWithSideClosed({ 3, 9, 3 }, kEast));
}

TEST_F(MapClips, PylonsAreBuiltOfTheLargestPieces)
{
    // Lists the pieces as "offset:length", counted from the bottom at y = 2. A piece with
    // MobilIndex n is 2^n cells long. Pieces on the ground and those with an index of 6 or more
    // are left out.
    const auto describe = [&](u32 height) {
        std::string text;
        for (const auto& block : CGameCtnPylonColumn(*Pylon, { 1, 2, 3 }, 5, height).PylonBlocks)
            if (!block->Flags.IsGround && block->Flags.MobilIndex < 6)
                text += std::to_string(block->Coord.y - 2) + ":" + std::to_string(1u << block->Flags.MobilIndex) + ' ';
        return text;
    };
    EXPECT_EQ(describe(2), "");
    // Two of the 7 cells are not filled by the listed pieces. The other 5 take a piece of 4 at
    // offset 1 and one of 1 at offset 5.
    EXPECT_EQ(describe(7), "1:4 5:1 ");
    // Here 38 cells remain, which is 32 + 4 + 2.
    EXPECT_EQ(describe(40), "1:32 33:4 37:2 ");
    auto& slots = Pylon->VariantBaseAir->MobilSlots;
    // Without pieces of length 4, the same 5 cells need 2 + 2 + 1.
    slots[2].clear();
    EXPECT_EQ(describe(7), "1:2 3:2 5:1 ");
    slots[0].clear();
    // With length 1 gone as well, the last cell stays empty, as no piece is short enough.
    EXPECT_EQ(describe(7), "1:2 3:2 ");
}

TEST_F(MapClips, PylonAmountSetsThePositionsOfPylonColumns)
{
    for (const EPylonAmount amount : { EPylonAmount::Eight, EPylonAmount::Four }) {
        Pylon->PylonAmount = amount;
        Pylon->PylonPlacement = EPylonPlacement::RoadCore;
        // The amount was changed in the model, so the map is cleared and set up again before a
        // road is placed.
        Map->ClearBlocks(true);
        Map->InitChallenge({}, false);
        CGameCtnBlock* const road =
            Map->Grid->CreateBlock(*AsBlockInfoUnchecked(Road.Nod()), { .Coord = { 3, 9, 3 }, .MobilIndex = 5 });
        for (u32 position = 0; position < 8; ++position) {
            const CGameCtnPylonColumn* const column = Map->Grid->GetPylonColumnAt(3, 3, position);
            // With Eight, each position has a column. With Four, only positions 0, 2, 4 and 6 have
            // one.
            ASSERT_EQ(bool(column), amount == EPylonAmount::Eight || position % 2 == 0) << position;
            if (!column) continue;
            EXPECT_EQ(column->Bottom.y, 2u);
            // From the ground at y = 2 up to the road at y = 9.
            EXPECT_EQ(column->Height, 7u);
        }
        // Position 5 of the cell to the North is the same place as position 0 of this cell. This
        // holds with Four as well, although position 5 of this cell has no column then.
        EXPECT_EQ(Map->Grid->GetPylonColumnAt(3, 4, 5), Map->Grid->GetPylonColumnAt(3, 3, 0)) << "they share the edge";
        Map->Grid->RemoveBlock(road);
        EXPECT_FALSE(Map->Grid->GetPylonColumnAt(3, 3, 0));
    }
}

// The clips and pylons of a map follow from its blocks alone, and not from blocks that the author tried and removed.
// Otherwise the map's light would be computed again, and players would find things that the author never placed.
TEST_F(MapClips, EditedMapKeepsItsContentHashWhenLoaded)
{
    const CMwNodRef<CGameCtnObjectInfo> lamp = new CGameCtnObjectInfo;
    AddArticle(*lamp, lamp->Ident = Ident(CMwId("Lamp")));
    const auto door = AddModel<CGameCtnBlockInfoClip>("Door");
    const auto shed = AddModel<CGameCtnBlockInfoClassic>("Shed");
    for (CGameCtnBlockInfoVariant* variant : shed->GetVariants()) {
        variant->BlockUnitInfos[0]->SetClip(kSouth, door);
        variant->UpdateDerived(EBlockKind::Classic);
    }
    Pylon->PylonAmount = EPylonAmount::Eight;
    CGameCtnBlockInfo* const models[] = { House.Get(), shed.Get(), Tower.Get(),
                                          AsBlockInfoUnchecked(Road.Nod()).Get() };
    // Applies to the maps that are created from here on. On so small a map, the random blocks
    // often become neighbours.
    SetSize({ 5, 8, 5 });
    for (u32 round = 0; round < 30; ++round) {
        SCOPED_TRACE(round);
        const CMwNodRef<CGameCtnChallenge> map = NewMap();
        AddBlock(*map, CMwId("Cliff"), { 4, 2, 4 });
        map->InitChallenge({}, false);
        CMapGrid& grid = *map->Grid;
        // Returns a reference, because fixClips still reads the units of the block after it has
        // left the grid.
        const auto remove = [&](CGameCtnBlock* block) {
            const CMwNodRef<CGameCtnBlock> held = block;
            grid.RemoveFreeClips(*block);
            grid.RemoveBlock(block);
            return held;
        };
        // Must follow each change of a block: the neighbouring cells may gain or lose a clip, and
        // so may the cells that the block itself has left.
        const auto fixClips = [&](const CGameCtnBlock& block) {
            for (const auto& unit : block.BlockUnits)
                for (u32 side = 0; side <= 4; ++side) { // 4 stands for the unit's own cell
                    const GmNat3 cell = unit->GetAbsoluteCoord();
                    grid.FixCellClip(side < 4 ? MoveBySide(cell, side) : cell);
                }
        };
        for (u32 step = 0; step < 40; ++step) {
            // The heights are 2, 4 and 6, of which only 2 is on the ground. Values in braces are
            // evaluated from left to right, so the random numbers keep their order with every
            // compiler.
            const GmNat3 cell{ Random(5), 2 + 2 * Random(3), Random(5) };
            CGameCtnBlock* const present = grid.GetBlockAt(cell);
            if (Random(8) == 0) {
                const CMwNodRef<CGameCtnBlock> ground = grid.GetTerrainBlockAt(cell.x, cell.z);
                if (ground->Identifier.Id != CMwId("Grass")) continue;
                // Replaces grass by an equal block. The reference in ground keeps the old one
                // alive, as its model and position are still needed.
                grid.RemoveBlock(ground.Get());
                grid.CreateBlock(*ground->BlockInfo, { .Coord = ground->Coord, .IsGround = true });
            } else if (present && !present->IsTerrain() && !present->IsClip())
                fixClips(*remove(present));
            else {
                CGameCtnBlockInfo& model = *models[Random(4)];
                const bool isGround = cell.y == 2;
                const u32 dir = Random(4);
                std::vector<GmNat3> cells;
                // A model can have several units, so the cells of all of them are worked out and
                // tested before anything in the grid is changed.
                for (u32 i = 0; i < model.GetVariant(isGround, 0)->BlockUnitInfos.size(); ++i)
                    cells.push_back(grid.GetUnitCell(*model.GetVariant(isGround, 0), i, cell, dir));
                const auto isFree = [&](const GmNat3& each) {
                    const CGameCtnBlock* const other = grid.GetBlockAt(each);
                    // Ground and clips may be built over. The column at 4, 4 is kept free for the
                    // cliff.
                    return grid.IsInSize(each) && (!other || other->IsTerrain() || other->IsClip()) &&
                           !(each.x == 4 && each.z == 4);
                };
                if (!std::ranges::all_of(cells, isFree)) continue;
                // Asks the grid anew for each cell, so a clip that was already removed is not met
                // again.
                for (const GmNat3& each : cells)
                    if (CGameCtnBlock* const clip = grid.GetBlockAt(each); clip && clip->IsClip()) remove(clip);
                CGameCtnBlock* const block = grid.CreateBlock(
                    model, { .Coord = cell, .Dir = dir, .MobilIndex = Random(6), .IsGround = isGround });
                ASSERT_TRUE(block);
                EXPECT_EQ(block->Dir, dir);
                grid.AddFreeClips(*block);
                fixClips(*block);
            }
            if (Random(4) == 0) EmptySceneQueues(grid.Scene);
        }
        // Puts an item on each clip that is left, so that the saved map also has items anchored to
        // blocks that follow from others.
        for (const auto& block : map->Blocks)
            if (block->IsKind(EBlockKind::Clip)) {
                const auto anchor = grid.CreateAnchorPoint(*block, {});
                grid.CreateItem(*lamp, { .Anchor = anchor.Get(), .Coord = block->Coord });
            }
        const u64 hash = map->GetContentHash();
        const std::vector<u8> file = SaveFile(*map);
        std::multiset<std::string> blocksToAdd;
        // The baked run must come first, because it fills the list with which the other run is
        // compared.
        for (const bool useBaked : { true, false }) {
            const auto loaded = LoadFile<CGameCtnChallenge>(file);
            // Counted before InitChallenge, which may add clips to the blocks. ClearBlocks has to
            // bring the number back to this.
            const size_t stored = loaded->Blocks.size();
            loaded->InitChallenge({}, useBaked);
            ASSERT_EQ(loaded->GetContentHash(), hash) << useBaked;
            if (useBaked) blocksToAdd = ListBlocksToAdd(*loaded);
            ASSERT_EQ(ListBlocksToAdd(*loaded), blocksToAdd);
            loaded->ClearBlocks(false);
            EXPECT_EQ(loaded->Blocks.size(), stored) << "saved now, it would hold what follows from the others";
        }
    }
}
