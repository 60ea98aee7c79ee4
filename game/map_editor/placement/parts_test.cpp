// Roads, items, macroblocks, lanes, and how a map is emptied.
#include "core/log.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/placement/macroblocks.h"
#include "game/map_editor/placement/roads.h"
#include "game/scene/stage/map_stage.h"
#include "plug/traffic/spline_3d.h"
#include "plug/traffic/traffic_graph.h"
#include "scene/decals/decals_manager.h"
#include "system/archive_nod.h"
#include "tests/fixtures.h"
#include "tests/game_stage.h"
#include "tests/map_placement.h"

#include <gtest/gtest.h>
#include <random>

namespace {

// Runs the placement functions on a small map held in memory, and compares the blocks, items,
// lanes and off-zones left in Map with the expected ones. Googletest builds a new fixture for each
// test, so nothing carries over between tests. Within a test, order matters: models are added
// first, then parts are placed through Edit->Map, and later steps build on what earlier ones left.
// Several tests also remove parts, or save and reload the map, because items, clips and lanes must
// follow the blocks they belong to.
struct PlacedParts : testing::Test, SPlacementStage {
    PlacedParts() : SPlacementStage({ 20, 16, 20 }) {}

    // A lane on the grass, with a point at each of these x coordinates.
    CMwNodRef<CPlugSpline3D> Lane(std::initializer_list<float> xs) const
    {
        // Level 2 is where the terrain lies. Cells are 32 wide, so z = 16 keeps the lane in the
        // middle of the row of cells with z = 0, where the lane test puts its houses.
        const float y = Grid().CoordToWorld({ 0, 2, 0 }).y + 1;
        const CMwNodRef<CPlugSpline3D> lane = new CPlugSpline3D;
        for (const float x : xs) lane->AddPoint({ x, y, 16 });
        return lane;
    }
    CPlugTrafficGraph& Graph() const { return *Map->Traffic.Graph; }
    std::string DescribeLanes() const
    {
        // Lanes are written as their x coordinates, cut to whole numbers, with a bar after each
        // lane. Two lanes from 0 to 32 and from 64 to 96 give "0 32 | 64 96 | ", so one string
        // comparison checks number, order and points of the lanes.
        std::string text;
        for (const auto& lane : Graph().Splines) {
            for (u32 i = 0; i < lane->GetPointCount(); ++i) text += std::to_string(int(lane->GetPoint(i).x)) + ' ';
            text += "| ";
        }
        return text;
    }

    const CLogCapture Quiet;
};

} // namespace

// Covers drawing roads along a line, drawing over roads that exist, and joining a new road to an
// old one without losing what belongs to the old piece.
TEST_F(PlacedParts, RoadsArePlacedInStraightLines)
{
    const auto roadClip = AddModel<CGameCtnBlockInfoClip>("RoadClip");
    // The same clip on the four sides of each variant lets a road piece connect in whatever
    // direction its neighbour lies.
    for (CGameCtnBlockInfoVariant* variant : Environment.Road->GetVariants())
        for (u32 side = 0; side < 4; ++side) variant->BlockUnitInfos[0]->SetClip(side, roadClip);
    CGameCtnBlockInfoRoad& road = *Environment.Road;
    Edit->SelectBlockModel(&road);
    // The corners differ in both x and z, which the check refuses. PlaceRoadBlocks accepts the
    // same corners further down, but follows just the longer side: 3 cells along x against 2 along
    // z, so the road runs from x = 10 to x = 13 at z = 10.
    EXPECT_FALSE(CanPlaceRoadBlocks(Edit->Map, road, { 10, 2, 10 }, { 13, 2, 12 }, kNorth));
    EXPECT_TRUE(CanPlaceRoadBlocks(Edit->Map, road, { 10, 2, 10 }, { 13, 2, 10 }, kNorth));
    EXPECT_TRUE(PlaceRoadBlocks(Edit->Map, road, { 10, 2, 10 }, { 13, 2, 12 }, kNorth));
    const auto list = [&] {
        std::string cells;
        for (const auto& block : Map->Blocks)
            if (block->IsKind(EBlockKind::Road))
                cells += std::to_string(block->Coord.x) + ' ' + std::to_string(block->Coord.z) + ' ' +
                         std::to_string(u32(block->Flags.MobilIndex)) + ", ";
        return cells;
    };
    const std::string placed = list();
    EXPECT_EQ(std::ranges::count(placed, ','), 4);
    for (u32 x = 10; x <= 13; ++x) {
        const CGameCtnBlock* const piece = Grid().GetBlockAt({ x, 2, 10 });
        ASSERT_TRUE(piece && piece->IsKind(EBlockKind::Road));
        // The shape depends on the number of connected sides. The ends at 10 and 13 have one road
        // neighbour, the pieces at 11 and 12 have two.
        EXPECT_EQ(piece->Flags.MobilIndex, x == 10 || x == 13 ? 1u : 3u) << x << " leads on where there is a road";
    }
    // The pointers serve as identities. Drawing the same line again must return false and leave
    // the very same block objects in place, not equal copies.
    std::vector<const CGameCtnBlock*> before;
    for (u32 x = 10; x <= 13; ++x) before.push_back(Grid().GetBlockAt({ x, 2, 10 }));
    EXPECT_FALSE(PlaceRoadBlocks(Edit->Map, road, { 10, 2, 10 }, { 13, 2, 10 }, kNorth));
    for (u32 x = 10; x <= 13; ++x) EXPECT_EQ(Grid().GetBlockAt({ x, 2, 10 }), before[x - 10]);
    EXPECT_TRUE(PlaceRoadBlocks(Edit->Map, road, { 9, 2, 10 }, { 13, 2, 10 }, kNorth)) << "the first one is new";

    const auto lamp = AddItem("Lamp", {});
    ASSERT_TRUE(PlaceAnchoredObject(Edit->Map, *lamp, { .BlockCoord = { 13, 2, 10 } }));
    const CMwNodRef<CGameWaypointSpecialProperty> property = new CGameWaypointSpecialProperty;
    // The piece at x = 13 was an end. The next road leaves it along z, so it has to take another
    // shape. Its waypoint property and the lamp on it must survive that change.
    Grid().GetBlockAt({ 13, 2, 10 })->WaypointSpecialProperty = property;
    EXPECT_TRUE(PlaceRoadBlocks(Edit->Map, road, { 13, 2, 10 }, { 13, 2, 12 }, kNorth));
    EXPECT_EQ(Grid().GetBlockAt({ 13, 2, 10 })->WaypointSpecialProperty, property);
    EXPECT_EQ(Map->AnchoredObjects.size(), 1u) << "what stands on a road that is joined";
}

// When a road is removed, the road beside it is adapted and stays, even if no roads are left in stock.
TEST_F(PlacedParts, NeighbouringRoadsAdaptEvenIfPlacingIsRefused)
{
    const auto roadClip = AddModel<CGameCtnBlockInfoClip>("RoadClip");
    for (CGameCtnBlockInfoVariant* variant : Environment.Road->GetVariants())
        for (u32 side = 0; side < 4; ++side) variant->BlockUnitInfos[0]->SetClip(side, roadClip);
    Edit->SelectBlockModel(Environment.Road.Get());
    ASSERT_TRUE(PlaceRoadBlocks(Edit->Map, *Environment.Road, { 4, 2, 4 }, { 6, 2, 4 }, kNorth));
    // In the puzzle editor, blocks without this flag count as part of the original map and are
    // fixed. Without it, the removal below would be refused.
    for (const u32 x : { 4, 5, 6 }) Grid().GetBlockAt({ x, 2, 4 })->Flags.Editable = true;
    Use(new CTestMapEditor(CGameCtnEditorCommon::EMapEditor::Puzzle));
    // Makes sure that the refusal is real before the removal. Otherwise the test would pass
    // without showing that the adaptation of the road at x = 5 gets by without the placement
    // check.
    ASSERT_FALSE(Edit->Map.CanPlaceBlock(*Environment.Road, { 8, 2, 8 }, kNorth, false).CanPlace);
    EXPECT_TRUE(Edit->Map.RemoveBlock(*Grid().GetBlockAt({ 4, 2, 4 }), true));
    EXPECT_TRUE(Grid().GetBlockAt({ 5, 2, 4 })->IsKind(EBlockKind::Road));
}

// Checks which items get linked, where an item may hang, that world positions survive saving and
// loading, and that items go with their block.
TEST_F(PlacedParts, PlacedItemsKeepTheirPositionOnceReloaded)
{
    const auto lamp = AddItem("Lamp", { 4, 4, 4 }), other = AddItem("Other", { 6, 6, 6 });
    CGameCtnAnchoredObject* const first = PlaceAnchoredObject(Edit->Map, *lamp, { .Position = { 40, 20, 40 } });
    // With true as the last argument, the new item is linked to fitting items nearby. The second
    // lamp stands 4 units from the first and gets linked to it. The other model, 5 units from the
    // first lamp, gets no link.
    EXPECT_EQ(PlaceAnchoredObject(Edit->Map, *lamp, { .Position = { 44, 20, 40 } }, nullptr, true)->GetLinkedObjects(),
              std::vector{ first });
    EXPECT_TRUE(PlaceAnchoredObject(Edit->Map, *other, { .Position = { 35, 20, 40 } }, nullptr, true)
                    ->GetLinkedObjects()
                    .empty());
    // Clears the linked items, so that the counts below include just the two lamps placed in the
    // loop.
    Edit->Sweep(ESweep::Objects, false);

    const auto flag = AddItem("Flag", {});
    flag->Flags.IsFreelyAnchorable = false;
    CGameCtnBlock* const house = Place(*Environment.House, { 4, 2, 4 }, kEast);
    CGameCtnBlock* const high = Place(*Environment.House, { 9, 8, 9 });
    ASSERT_TRUE(house && high);
    EXPECT_EQ(PlaceAnchoredObject(Edit->Map, *flag, { .BlockCoord = { 4, 2, 4 } }), nullptr);
    const GmNat3 cells[] = { { 4, 2, 4 }, { 9, 8, 10 } }; // the second cell has only the clip of the house beside it
    ASSERT_TRUE(Grid().GetBlockAt(cells[1]) && Grid().GetBlockAt(cells[1])->IsClip());
    std::vector<GmVec3> points;
    for (const GmNat3& cell : cells) {
        // The offset and the yaw give the lamp a position that cannot be derived from its cell
        // alone, and the first house is turned east. A mistake in converting between block and
        // world coordinates would therefore show.
        const GmVec3 point = Grid().CoordToWorld(cell) + GmVec3{ 3, 1, -5 };
        const auto* const item =
            PlaceAnchoredObject(Edit->Map, *lamp, { .BlockCoord = cell, .Position = point, .Yaw = 1 });
        ASSERT_TRUE(item);
        EXPECT_LT(Length(item->GetPosition() - point), 1e-3f);
        points.push_back(point);
    }
    const auto loaded = LoadFile<CGameCtnChallenge>(SaveFile(*Map));
    // The positions are compared after InitChallenge has prepared the loaded map. The items must
    // also come back in the order in which they were placed.
    loaded->InitChallenge({}, false);
    ASSERT_EQ(loaded->AnchoredObjects.size(), 2u);
    for (u32 i = 0; i < 2; ++i) EXPECT_LT(Length(loaded->AnchoredObjects[i]->GetPosition() - points[i]), 1e-3f) << i;

    Edit->Map.RemoveBlock(*house, true);
    EXPECT_EQ(Map->AnchoredObjects.size(), 1u);
    Edit->Map.RemoveBlock(*high, true);
    EXPECT_EQ(Map->AnchoredObjects.size(), 0u) << "the clip went, too";
}

// Items that stay on the map keep their places while blocks are placed and removed.
TEST_F(PlacedParts, ItemsStayInPlaceWhileBlocksArePlacedAndRemoved)
{
    const auto lamp = AddItem("Lamp", {});
    // The fixed seed gives the generator the same sequence of numbers in each run.
    std::mt19937 random{ 5 };
    const auto pick = [&](u32 count) { return u32(random() % count); };
    CGameCtnBlockInfo* const models[] = { Environment.House.Get(), Environment.Tower.Get(), Environment.Road.Get() };
    for (u32 step = 0; step < 200; ++step) {
        // x and z lie between 2 and 9. The level is 2 in two of three cases, otherwise between 2
        // and 6. In so small a space, new blocks often meet blocks and items that are already
        // there.
        const GmNat3 cell{ pick(8) + 2, pick(3) ? 2 : pick(5) + 2, pick(8) + 2 };
        CGameCtnBlock* const block = Grid().GetBlockAt(cell);
        const u32 choice = pick(4);
        // If the cell is empty, choice 0 falls through to the last branch and places a block.
        // Results are ignored, because a refused step is as valid here as a successful one.
        if (choice == 0 && block)
            Edit->Map.RemoveBlock(*block, true);
        else if (choice == 1)
            PlaceAnchoredObject(Edit->Map, *lamp, { .BlockCoord = cell, .Position = Grid().CoordToWorld(cell) });
        else
            Place(*models[pick(3)], cell, pick(4));
        // Saving and loading is slow, so the comparison runs at steps 19, 39 and so on up to 199,
        // ten times in all.
        if (step % 20 != 19) continue;
        const auto loaded = LoadFile<CGameCtnChallenge>(SaveFile(*Map));
        loaded->InitChallenge({}, false);
        for (const auto* map : { Map.Get(), loaded.Get() })
            for (const auto& item : map->AnchoredObjects)
                ASSERT_LT(Length(item->GetPosition() - Grid().CoordToWorld(item->BlockUnitCoord)), 1e-3f) << step;
    }
    // Guards against a run in which hardly any items are left, where the loop above would have
    // nothing to compare.
    EXPECT_GT(Map->AnchoredObjects.size(), 5u);
}

// Items that hang on no block, but are linked to items on blocks, stay until the last of these blocks is removed.
TEST_F(PlacedParts, LinkedItemsStayUntilTheirLastBlockIsRemoved)
{
    const auto lamp = AddItem("Lamp", {});
    CGameCtnBlock* const houses[] = { Place(*Environment.House, { 4, 2, 4 }), Place(*Environment.House, { 8, 2, 8 }) };
    const auto add = [&](const GmNat3& cell, CGameCtnAnchoredObject* linked) {
        return PlaceAnchoredObject(Edit->Map, *lamp, { .BlockCoord = cell }, linked);
    };
    // The inner call runs first and puts a lamp on the first house. The free item is then linked
    // to that lamp, and the next line links a lamp on the second house to the free item.
    CGameCtnAnchoredObject* const free = add(CGameCtnAnchoredObject::kNoCell, add({ 4, 2, 4 }, nullptr));
    add({ 8, 2, 8 }, free);
    add(CGameCtnAnchoredObject::kNoCell, nullptr); // an item that hangs on no block and is linked to no other item
    Edit->Map.RemoveBlock(*houses[0], true);
    // Of four items, just the lamp on the first house goes. The free item still has a link to the
    // second house. Once that house is removed too, the unlinked item alone remains.
    EXPECT_EQ(Map->AnchoredObjects.size(), 3u);
    Edit->Map.RemoveBlock(*houses[1], true);
    EXPECT_EQ(Map->AnchoredObjects.size(), 1u);
}

// Places one macroblock in each of the four directions and checks that cells, block directions and
// the item's yaw turn together.
TEST_F(PlacedParts, MacroblocksTurnAsAWhole)
{
    const auto lamp = AddItem("Lamp", {});
    const CMwNodRef<CGameCtnMacroBlockInfo> village = new CGameCtnMacroBlockInfo;
    village->Ident = SMapEnvironment::Ident(CMwId("Village"));
    village->Blocks = { { .Ident = Environment.Tower->Ident, .Coord = { 0, 0, 1 }, .Dir = kWest },
                        { .Ident = Environment.House->Ident, .Coord = { 2, 1, 0 }, .Dir = kSouth } };
    village->Items.push_back({ .Ident = lamp->Ident, .Position = { 8, 3, 40 } });
    // Has to come before GetSize and GetVariant are used, because it finds the models from which
    // the blocks get their variants.
    ASSERT_TRUE(IsMacroblockModelOffered(*Environment.Ground.Collection, *village));
    const GmNat3 size = village->GetSize(), corner{ 6, 6, 6 };
    for (u32 dir = 0; dir < 4; ++dir) {
        SCOPED_TRACE(dir);
        const SBlockPlacementCheck check = CanPlaceMacroblock(Edit->Map, *village, corner, dir);
        ASSERT_TRUE(check.CanPlace) << ToUtf8(check.Reason);
        ASSERT_TRUE(PlaceMacroblock(Edit->Map, *village, corner, dir));
        for (const CGameCtnMacroBlockInfo::SBlock& block : village->Blocks)
            for (u32 unit = 0; unit < block.GetVariant()->BlockUnitInfos.size(); ++unit) {
                // First finds the unit's cell in the unturned macroblock, then turns that cell
                // within the size of the whole. Turning each block about itself would leave the
                // blocks in the wrong places relative to each other.
                const GmNat3 inside = CMapGrid::GetUnitCell(*block.GetVariant(), unit, block.Coord, block.Dir);
                const GmInt3 offset = RotateUnitOffset({ s32(inside.x), s32(inside.y), s32(inside.z) }, size, dir);
                const CGameCtnBlock* const there =
                    Grid().GetBlockAt({ corner.x + u32(offset.x), corner.y + u32(offset.y), corner.z + u32(offset.z) });
                ASSERT_TRUE(there && there->BlockInfo.Get() == block.BlockInfo);
                // Directions add up and wrap at 4: a block with direction 3 in a macroblock turned
                // by 2 ends up with (3 + 2) % 4 = 1.
                EXPECT_EQ(there->Dir, (block.Dir + dir) % 4);
            }
        ASSERT_EQ(Map->AnchoredObjects.size(), 1u);
        // Each step of the direction turns the item by minus a quarter turn. Three steps would
        // give -4.712389, which is expected as the equal angle 1.570796.
        const float yaws[] = { 0, -1.570796f, -3.141593f, 1.570796f };
        EXPECT_NEAR(Map->AnchoredObjects[0]->Yaw, yaws[dir], 1e-5f);
        // Empties the map, so that the next direction finds the same cells free and the item count
        // starts from zero again.
        EXPECT_TRUE(Edit->Sweep(ESweep::All, false));
    }
    village->Blocks[0].Ident.Id = CMwId("Nothing");
    // Models are looked up once, so the macroblock must drop those it has found before the new
    // name can matter. The house is still available, yet one missing model is enough to refuse the
    // whole macroblock.
    village->Disconnect();
    EXPECT_FALSE(CanPlaceMacroblock(Edit->Map, *village, corner, kNorth).CanPlace);
    EXPECT_FALSE(PlaceMacroblock(Edit->Map, *village, corner, kNorth));
}

// The author of a macroblock may have put several blocks into one cell. Users to whom the editor does not allow this
// can still place the macroblock.
TEST_F(PlacedParts, PartsOfMacroblocksMayShareACell)
{
    const CMwNodRef<CGameCtnMacroBlockInfo> village = new CGameCtnMacroBlockInfo;
    // Neither block sets a coordinate, so both land in the same cell.
    village->Blocks = { { .Ident = Environment.Tower->Ident }, { .Ident = Environment.House->Ident } };
    ASSERT_TRUE(IsMacroblockModelOffered(*Environment.Ground.Collection, *village));
    // This road was on the map before and has to give way, whereas the tower and the house, as
    // parts of one macroblock, must not remove each other.
    ASSERT_TRUE(Place(*Environment.Road, { 6, 6, 6 }));
    ASSERT_TRUE(PlaceMacroblock(Edit->Map, *village, { 6, 6, 6 }, kNorth));
    std::string placed;
    for (const auto& block : Map->Blocks)
        if (!block->IsTerrain() && !block->IsClip()) placed += block->Identifier.Id.GetText() + ' ';
    EXPECT_EQ(placed, Environment.Tower->Ident.Id.GetText() + ' ' + Environment.House->Ident.Id.GetText() + ' ');
}

// Needs a game stage besides the map, since the placed decals are read from the decals of that
// stage.
TEST_F(PlacedParts, MacroblocksTurnTheirDecals)
{
    SGameStage stage;
    stage.Scene->CreateManager(ClassIdOf<CSceneDecalsManager>);
    stage.Game->Stage = std::make_shared<CMapStage>(*stage.Game, *Map);
    Edit->GameScene = stage.Game.Get();
    CSystemFids& folder = *Environment.Files->GetDataFolder();
    Environment.Ground.Collection->FolderDecalModels = &folder;
    SBitmapDecal decal;
    decal.Model = new CPlugDecalModel;
    decal.Location.Transl = { 1, 2, 0 };
    // The decal model is stored as a file in the folder that the collection names for decal
    // models, and the macroblock's decal set is given the same folder.
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Moss.kvz", *decal.Model, &folder));
    const CMwNodRef<CGameCtnMacroBlockInfo> yard = new CGameCtnMacroBlockInfo;
    yard->Blocks = { { .Ident = Environment.House->Ident } };
    yard->DecalSet.SetDecals({ decal }, {}, folder);
    ASSERT_TRUE(PlaceMacroblock(Edit->Map, *yard, { 6, 6, 6 }, kSouth));
    const auto& placed = stage.Game->Stage->Decals->GetBitmapDecals();
    ASSERT_EQ(placed.size(), 1u);
    // Cell 6 spans 192 to 224 in x and z and begins at height 48. A half turn maps the decal's {
    // 1, 2, 0 } to { 224 - 1, 48 + 2, 224 - 0 }, which is { 223, 50, 224 }.
    EXPECT_LT(Length(placed[0].Location.Transl - GmVec3{ 7 * 32 - 1, 6 * 8 + 2, 7 * 32 }), 1e-3f);
}

// Boxes that a damaged file puts far outside the map are left out.
TEST_F(PlacedParts, MacroblocksBringTheirOffZones)
{
    const CMwNodRef<CGameCtnMacroBlockInfo> yard = new CGameCtnMacroBlockInfo;
    yard->Blocks = { { .Ident = Environment.House->Ident } };
    // Box coordinates count in these steps, so macroblock and map must use the same ones for the
    // boxes to be comparable.
    yard->OutOfZoneVolume.Steps = Map->OutOfZoneVolume.Steps;
    yard->OutOfZoneVolume.Boxes = { { { 0x80000000, 0, 0 }, { 0x7FFFFFFF, 0, 0x80000000 } }, { {}, {} } };
    ASSERT_TRUE(PlaceMacroblock(Edit->Map, *yard, { 6, 6, 6 }, kSouth));
    EXPECT_EQ(Map->OutOfZoneVolume.Boxes.size(), 1u);
}

// The ground of the macroblock only fits among rocks. The map has none there, so nothing is placed.
TEST_F(PlacedParts, MacroblocksNeedTheirGround)
{
    const CMwNodRef<CGameCtnMacroBlockInfo> camp = new CGameCtnMacroBlockInfo;
    camp->Blocks = { { .Ident = Environment.House->Ident, .IsGround = true } };
    for (const s32 x : { 0, 1 }) {
        camp->AutoTerrains.push_back(new CGameCtnAutoTerrain);
        camp->AutoTerrains[x]->Offset = { x, 0, 0 };
        camp->AutoTerrains[x]->CreateGenealogy(CMwId(x ? "Rock" : "Shore"), x ? 0 : 13, kNorth);
    }
    // Map->Blocks also holds terrain, so an equal count shows that neither the house nor a part of
    // the ground was left behind.
    const size_t count = Map->Blocks.size();
    EXPECT_FALSE(PlaceMacroblock(Edit->Map, *camp, { 6, 2, 6 }, kNorth));
    EXPECT_EQ(Map->Blocks.size(), count);
}

// Follows lanes through joining, splitting and the cutting of a loop. Houses are placed and
// removed again because the removal of a block is what cuts the lanes in its cell.
TEST_F(PlacedParts, LanesJoinAtTheirEndsAndSplitAtRemovedBlocks)
{
    Graph().AddSpline(Lane({ 0, 32 }).Get(), new CPlugTrafficFlowDescriptor);
    Graph().AddSpline(Lane({ 64, 96 }).Get(), new CPlugTrafficFlowDescriptor);
    Graph().FlowDescriptors[0]->Speed = 7;
    const CMwNodRef<CGameCtnMacroBlockInfo> lane = new CGameCtnMacroBlockInfo;
    lane->TrafficPathSplines = { Lane({ 0, 32 }), Lane({ 5 }) };
    // The shift by 32 moves the macroblock's lane to 32 to 64, exactly into the gap between the
    // two lanes. The three become one, with each shared point kept once. The lane with a single
    // point adds nothing.
    InsertMacroblockTrafficSplines(Graph(), *lane, { {}, { 32, 0, 0 } });
    EXPECT_EQ(DescribeLanes(), "0 32 64 96 | ");

    CGameCtnBlock* house = Place(*Environment.House, { 1, 2, 0 });
    ASSERT_TRUE(house);
    Edit->Map.RemoveBlock(*house, true);
    // Cell 1 spans 32 to 64, so that stretch goes while its two end points stay. The new second
    // lane must take over the speed 7 of the lane it was cut from.
    EXPECT_EQ(DescribeLanes(), "0 32 | 64 96 | ");
    EXPECT_EQ(Graph().FlowDescriptors[1]->Speed, 7);
    Graph().AddSpline(Lane({ 112, 336 }).Get(), new CPlugTrafficFlowDescriptor);
    for (const u32 x : { 5, 6, 7, 8 }) { // no point of the lanes lies in these cells
        house = Place(*Environment.House, { x, 2, 0 });
        ASSERT_TRUE(house);
        Edit->Map.RemoveBlock(*house, true);
        EXPECT_EQ(DescribeLanes(), "0 32 | 64 96 | 112 336 | ") << x;
    }
    Graph().RemoveSpline(2);

    // The higher index goes first, since index 1 would no longer exist once one of the two lanes
    // is gone.
    Graph().RemoveSpline(1), Graph().RemoveSpline(0);
    const CMwNodRef<CPlugSpline3D> loop = Lane({ 16, 48, 80, 112 });
    loop->AddPoint(loop->GetPoint(3) + GmVec3{ 0, 0, 64 });
    loop->CloseLoop();
    Graph().AddSpline(loop.Get(), new CPlugTrafficFlowDescriptor);
    // Cell 2 spans 64 to 96 and holds the point at 80, which disappears. The rest starts behind
    // the gap with the two points at 112, crosses the closing of the loop and ends at 48.
    house = Place(*Environment.House, { 2, 2, 0 });
    ASSERT_TRUE(house);
    Edit->Map.RemoveBlock(*house, true);
    EXPECT_EQ(DescribeLanes(), "112 112 16 48 | ") << "one lane, which goes on where the loop began";
}

// A sweep that finds nothing must not save. One that removes something must mark the map as
// modified and take back its validation.
TEST_F(PlacedParts, SweepsSaveOnlyIfTheyRemoveSomething)
{
    const auto lamp = AddItem("Lamp", {});
    PlaceAnchoredObject(Edit->Map, *lamp, {});
    // Reading the log also empties it, so the entries checked next come from the click alone.
    Editor->TakeLog();
    Click("SuperSweepAndSave");
    EXPECT_EQ(Editor->TakeLog(), "save,");
    EXPECT_EQ(Map->AnchoredObjects.size(), 0u);
    Click("SuperSweepAndSave");
    EXPECT_EQ(Editor->TakeLog(), "");

    Place(*Environment.House, { 4, 2, 4 });
    Map->SetAuthorResult(1000, 0);
    // Placing the house may have set the flag already, so it is cleared to show that the sweep
    // sets it.
    Map->IsModified = false;
    EXPECT_TRUE(Edit->Sweep(ESweep::Blocks, false));
    EXPECT_TRUE(Map->IsModified && !Map->IsValidated());

    Place(*Environment.House, { 4, 2, 4 }), Place(*Environment.House, { 8, 2, 8 });
    // These coordinates are finer than cells: 30 to 32 would lie outside a map that is 20 cells
    // wide. The sweep of the two selected cells has to take one box and leave the other.
    Map->OutOfZoneVolume.Boxes = { { { 12, 2, 12 }, { 14, 2, 14 } }, { { 30, 2, 30 }, { 32, 2, 32 } } };
    Edit->SelectedCoords = { { 4, 2, 4 }, { 5, 2, 4 } };
    Click("SweepSelectionAndSave");
    EXPECT_EQ(Editor->TakeLog(), "save,");
    EXPECT_TRUE(Grid().GetBlockAt({ 4, 2, 4 })->IsTerrain());
    EXPECT_FALSE(Grid().GetBlockAt({ 8, 2, 8 })->IsTerrain());
    EXPECT_EQ(Map->OutOfZoneVolume.Boxes.size(), 1u);
}
