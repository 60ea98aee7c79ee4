/*
 * Checks that undo and redo take an edited map to exactly the state that each step had. The
 * fixture sets up an editor whose undo stack holds one step, the untouched map. A test then
 * changes the map, makes a step with AutoSave or CommitChange, calls UndoRedo, and compares the
 * map with what it noted before. A change that is followed by no such call belongs to no step, and
 * some tests leave it so on purpose. Three tests draw random actions from a fixed seed and compare
 * either with a list of expected states or with the map as reloaded from its file.
 */
#include "core/log.h"
#include "core/text/format.h"
#include "game/application/maps/save.h"
#include "game/application/maps/undo_stack.h"
#include "game/clips/clip_group.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/placement/macroblocks.h"
#include "game/map_editor/placement/terrain.h"
#include "game/map_editor/selection/off_zone.h"
#include "game/map_editor/tools/tools.h"
#include "game/scene/stage/map_stage.h"
#include "game/scene/stage/scene_grids.h"
#include "game/user_folders.h"
#include "plug/shading/decals/decal_model.h"
#include "plug/traffic/spline_3d.h"
#include "plug/traffic/traffic_graph.h"
#include "scene/decals/layer.h"
#include "system/packs/pack_manager.h"
#include "tests/fixtures.h"
#include "tests/game_stage.h"
#include "tests/map_placement.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>
#include <random>

namespace {

// Sends both calls straight to CGameCtnEditorCommon, past CTestMapEditor, so that the tests run
// the real undo code.
class CUndoingEditor : public CTestMapEditor {
public:
    using CTestMapEditor::CTestMapEditor;
    void AutoSave() override { CGameCtnEditorCommon::AutoSave(); }
    void UndoRedo(bool isUndo) override { CGameCtnEditorCommon::UndoRedo(isUndo); }
};

// Each test starts with a free editor. A test that needs another kind calls Begin again, which
// puts in a new editor and starts the undo stack afresh.
struct MapUndo : testing::Test, SPlacementStage {
    MapUndo() { Begin(CGameCtnEditorCommon::EMapEditor::Free); }
    void Begin(CGameCtnEditorCommon::EMapEditor kind)
    {
        Use(new CUndoingEditor(kind));
        // The order matters: the stack is emptied first, and then the present map is saved as the
        // first step. Without that step, the first undo in a test would have no state to go back
        // to.
        App->UndoStack->Reset();
        Edit->AutoSave();
    }

    // Lists the blocks, items, off-zone and ground of the map, in any order. Clips are left out, because they follow
    // from the rest.
    std::multiset<std::string> Describe() const
    {
        // A multiset ignores the order of the lists, because undo appends what it brings back at
        // their end. It still counts duplicates, so a block that came back twice would show.
        std::multiset<std::string> all;
        // Writes each value followed by a space. Floats get six decimals, so smaller differences,
        // such as those from rounding, mostly vanish in the text.
        const auto add = [&](auto... values) {
            std::string text;
            ((text += std::to_string(values) + ' '), ...);
            return text;
        };
        for (const auto& block : Map->Blocks) {
            if (block->IsClip()) continue;
            // Skins, waypoints and decals are not part of the text. Tests that are about them have
            // to check them on the block itself.
            const CGameCtnBlock::SFlags& flags = block->Flags;
            all.insert(block->Identifier.Id.GetText() + ' ' +
                       add(block->Coord.x, block->Coord.y, block->Coord.z, u32(block->Dir), u32(flags.MobilIndex),
                           u32(flags.VariantIndex), flags.IsGround, flags.IsPillar, flags.Editable));
        }
        for (const auto& item : Map->AnchoredObjects) {
            const GmVec3 at = item->GetPosition();
            // Links are compared by their number, not by the items at their other ends.
            all.insert("item " + add(at.x, at.y, at.z, item->Yaw, item->GetLinkedObjects().size()));
        }
        for (const auto& [min, max] : Map->OutOfZoneVolume.Boxes)
            all.insert("off-zone " + add(min.x, min.y, min.z, max.x, max.y, max.z));
        for (const auto& column : Map->TerrainCells)
            all.insert("ground " + add(column->Zones.size(), column->CurrentIndex, column->Dir, column->TopHeight));
        return all;
    }

    // As a member it is constructed before the body of the constructor runs, so Begin already
    // works under it.
    const CLogCapture Quiet;
};

} // namespace

// Plays 150 random rounds and keeps its own model of the undo stack: `steps` has the description
// of each state, and `position` is the index of the one that the map should be in now.
TEST_F(MapUndo, UndoAndRedoRestoreTheMapOfEachStep)
{
    // The seed is fixed, so that a failing round, which the trace names, can be run again.
    std::mt19937 random(5);
    const auto draw = [&](u32 count) { return u32(random() % count); };
    // x and z lie in 1 to 14. y is 2 if the first factor is 0, otherwise 2 to 7, for example 2 + 1
    // * 5 = 7. So more than half of the cells are at height 2, and blocks there often meet each
    // other and the hills.
    const auto drawCell = [&] { return GmNat3{ 1 + draw(14), 2 + draw(2) * draw(6), 1 + draw(14) }; };
    const auto lamp = AddItem("Lamp", { 4, 4, 4 });
    CGameCtnBlockInfo* const models[] = { Environment.House.Get(), Environment.Tower.Get(), Environment.Road.Get() };
    CGameCtnBlockInfo& hill = *Environment.Ground.Collection->FindZone(CMwId("Cliff"))->GetBlockInfo();
    // The decoration gets a scene that is loaded, so that the loop can check that it is still
    // loaded after an undo or redo.
    auto& surroundings = Environment.Decoration->DecoSize->Scene;
    surroundings.Fid = &Environment.Files->GetDataFolder()->AddFid(u"Day.Scene.Kvz");
    surroundings.Nod = NewScene<CScene3d>();
    std::vector<std::multiset<std::string>> steps{ Describe() };
    size_t position = 0;
    for (u32 round = 0; round < 150; ++round) {
        SCOPED_TRACE(round);
        const u32 action = draw(10);
        const GmNat3 cell = drawCell();
        if (action < 4) {
            const bool isUndo = action < 2;
            // With three steps and position 2, redo is impossible because 2 + 1 < 3 is false.
            // UndoRedo is called all the same, and must then leave the map as it is.
            const bool isPossible = isUndo ? position > 0 : position + 1 < steps.size();
            Edit->UndoRedo(isUndo);
            if (isPossible) isUndo ? --position : ++position;
            ASSERT_EQ(Describe(), steps[position]);
            // Undo copies the former state into the edited map. The application must go on using
            // that same map object, not the state from the stack.
            ASSERT_EQ(App->GetChallenge(), Map.Get());
            ASSERT_TRUE(Map->Collection && Map->Decoration && Map->Decoration->IsCurrent() && surroundings.Nod);
            continue;
        }
        // Of the ten actions, 0 and 1 undo, 2 and 3 redo, 4 to 6 place a block, 7 removes one and
        // 8 raises a hill. Action 9, and 7 if the cell is empty, change the off-zone or place a
        // lamp that is linked to the last item.
        if (action < 7)
            Place(*models[draw(3)], cell, draw(4));
        else if (action == 7 && Grid().GetBlockAt(cell))
            Edit->Map.RemoveBlock(*Grid().GetBlockAt(cell), true);
        else if (action == 8)
            PlaceTerrainBlocks(Edit->Map, hill, { cell.x, 2, cell.z }, { std::min(cell.x + draw(4), 15u), 2, cell.z },
                               false);
        else if (draw(2))
            SetRange(Map->OutOfZoneVolume, Map->Size, { cell, {} }, { drawCell(), {} }, draw(3) > 0);
        else
            PlaceAnchoredObject(Edit->Map, *lamp,
                                { .BlockCoord = Grid().GetBlockAt(cell) ? cell : CGameCtnAnchoredObject::kNoCell,
                                  .Position = Grid().CoordToWorld(cell) + GmVec3{ 3, 1, 5 },
                                  .Yaw = 0.5f },
                                Map->AnchoredObjects.empty() ? nullptr : Map->AnchoredObjects.back().Get());
        // A step is made even if the action has changed nothing, for example because the block did
        // not fit. The model then gets two equal entries in a row, and position stays in line with
        // the stack.
        Edit->AutoSave();
        // A new step drops those that could have been redone. With four entries and position 1,
        // position becomes 2, entries 0 and 1 are kept, and the new state becomes entry 2.
        steps.resize(++position);
        steps.push_back(Describe());
    }
}

// Undo brings a block back with its waypoint. The user of the simple editor can remove it again, because it still
// counts as built there.
TEST_F(MapUndo, RestoredBlockHasItsWaypointAndIsEditable)
{
    // Replaces the free editor that the constructor has set up.
    Begin(CGameCtnEditorCommon::EMapEditor::Simple);
    Environment.House->WaypointSpecialProperty = new CGameWaypointSpecialProperty;
    CGameCtnBlock* const other = Place(*Environment.House, { 9, 2, 9 });
    CGameCtnBlock* const gate = Place(*Environment.House, { 4, 2, 4 }, kEast);
    ASSERT_TRUE(other && gate);
    gate->WaypointSpecialProperty = new CGameWaypointSpecialProperty;
    // The number is set on the block's own property and not on the model's, so finding it again
    // shows that undo took the property from the former block.
    gate->WaypointSpecialProperty->Order = 5;
    Edit->AutoSave();
    ASSERT_TRUE(Edit->Map.RemoveBlock(*gate, true));
    Edit->AutoSave();
    // Cleared so that the check below shows that undo itself marks the map as modified.
    Map->IsModified = false;
    Edit->UndoRedo(true);
    // `gate` must not be used after its removal. Undo places a new block, which has to be looked
    // up by its cell.
    CGameCtnBlock* const restored = Grid().GetBlockAt({ 4, 2, 4 });
    ASSERT_TRUE(restored && restored->WaypointSpecialProperty);
    EXPECT_EQ(restored->WaypointSpecialProperty->Order, 5u);
    // Placing would choose flags of its own. PlaceFormerBlock overwrites them with the former
    // ones, and Editable is among these.
    EXPECT_TRUE(restored->Flags.Editable);
    EXPECT_EQ(restored->Dir, kEast);
    // Compares addresses: a block that is the same in both states must keep its object, not be
    // removed and placed anew.
    EXPECT_EQ(Grid().GetBlockAt({ 9, 2, 9 }), other) << "it has not changed";
    EXPECT_TRUE(Map->IsModified);
    EXPECT_TRUE(Edit->Map.RemoveBlock(*restored, true));
}

// Removes the lower of two blocks that share a cell. Undo has to place both: the tower is missing,
// which marks its cells with kNone in RemoveSurplusBlocks, so the house counts as out of order
// there, is taken off, and is placed again after the tower.
TEST_F(MapUndo, BlocksThatShareACellBothComeBack)
{
    CGameCtnBlock* const tower = Place(*Environment.Tower, { 4, 8, 4 });
    Edit->Map.HackMixMapping = true;
    ASSERT_TRUE(tower && Place(*Environment.House, { 4, 9, 4 }));
    // Switched off before the undo, so that PlaceFormerBlock has to find out by itself that the
    // house needs a shared cell.
    Edit->Map.HackMixMapping = false;
    Edit->AutoSave();
    const auto both = Describe();
    ASSERT_TRUE(Edit->Map.RemoveBlock(*tower, true));
    Edit->AutoSave();
    Edit->UndoRedo(true);
    EXPECT_EQ(Describe(), both);
    // The block that comes last in the list covers the others. If undo only appended the tower,
    // the tower would be found here.
    EXPECT_EQ(Grid().GetBlockAt({ 4, 9, 4 })->BlockInfo.Get(), Environment.House.Get()) << "it was above the tower";
}

// When ground rises below the tower, the editor places the tower again, so that it covers the house.
TEST_F(MapUndo, ABlockCoversTheSameOthersAfterTheGroundHasRisen)
{
    Edit->Map.HackMixMapping = true;
    CGameCtnBlock* const tower = Place(*Environment.Tower, { 6, 2, 6 });
    ASSERT_TRUE(tower && Place(*Environment.House, { 6, 2, 6 }));
    Edit->AutoSave();
    // Read before the ground rises, because the editor then places the tower again and the old
    // pointer may no longer be valid.
    const GmNat3 beside = tower->BlockUnits.back()->GetAbsoluteCoord();
    CGameCtnBlockInfo& hill = *Environment.Ground.Collection->FindZone(CMwId("Cliff"))->GetBlockInfo();
    PlaceTerrainBlocks(Edit->Map, hill, beside, beside, false);
    Edit->AutoSave();
    // The redo puts the tower on top again, so the last undo starts from a list in the wrong
    // order. It has to place the house anew, even if the house itself has not changed.
    for (const bool isUndo : { true, false, true }) Edit->UndoRedo(isUndo);
    EXPECT_EQ(Grid().GetBlockAt({ 6, 2, 6 })->BlockInfo.Get(), Environment.House.Get());
}

// While blocks may share cells, the user can place the same block twice. Undo must not place both anew each time.
TEST_F(MapUndo, EqualBlocksInOneCellStay)
{
    // Created directly on the grid. On undo, each of the three in the state is paired with another
    // one on the map, in the order of the list, so their places ascend and none has to be placed
    // again.
    for (u32 i = 0; i < 3; ++i) Grid().CreateBlock(*Environment.House, { .Coord = { 4, 2, 4 } });
    Edit->AutoSave();
    // The copy holds references to the blocks, so a new block cannot get the address of an old
    // one. Equal lists therefore mean the same objects in the same order.
    const auto before = Map->Blocks;
    ASSERT_TRUE(Place(*Environment.House, { 9, 2, 9 }));
    Edit->AutoSave();
    Edit->UndoRedo(true);
    EXPECT_TRUE(Map->Blocks == before);
}

// Undo brings back each road in its former shape, also a road that leads nowhere, which macroblocks can contain.
TEST_F(MapUndo, RoadsComeBackInTheirShape)
{
    const auto roadClip = AddModel<CGameCtnBlockInfoClip>("RoadClip");
    // With clips on all four sides of its first unit, a road can join neighbours, so its shape
    // would matter to an editor that fits roads to what is beside them.
    for (CGameCtnBlockInfoVariant* variant : Environment.Road->GetVariants())
        for (u32 side = 0; side < 4; ++side) variant->BlockUnitInfos[0]->SetClip(side, roadClip);
    Edit->Map.HackMixMapping = true;
    // Asks for shape 3 although there is no neighbour to lead to. Describe includes MobilIndex, so
    // a shape that placing had chosen anew during the undo would show as a difference.
    CGameCtnBlock* const road =
        Edit->Map.PlaceBlockRaw(*Environment.Road, nullptr,
                                { .Coord = { 4, 2, 4 }, .MobilIndex = 3, .VariantIndex = 0, .IsGround = true }, false);
    Edit->Map.HackMixMapping = false;
    ASSERT_TRUE(road);
    Edit->AutoSave();
    const auto before = Describe();
    ASSERT_TRUE(Edit->Map.RemoveBlock(*road, true));
    Edit->AutoSave();
    Edit->UndoRedo(true);
    EXPECT_EQ(Describe(), before);
}

// Undo takes away the waypoint property that the user has given to a block, and redo brings it back.
TEST_F(MapUndo, UndoAndRedoApplyToWaypointProperties)
{
    Environment.House->WaypointSpecialProperty = new CGameWaypointSpecialProperty;
    CGameCtnBlock* const gate = Place(*Environment.House, { 4, 2, 4 });
    ASSERT_TRUE(gate);
    Edit->AutoSave();
    // Set directly on the block, without a function of the editor. Undo has to notice the
    // difference by comparing the properties as they would be saved.
    gate->WaypointSpecialProperty = new CGameWaypointSpecialProperty;
    gate->WaypointSpecialProperty->Order = 5;
    Edit->CommitChange();
    Edit->UndoRedo(true);
    // `gate` can still be used, because undo changes the property of the block where it stands and
    // does not replace the block.
    EXPECT_FALSE(gate->WaypointSpecialProperty);
    Edit->UndoRedo(false);
    ASSERT_TRUE(gate->WaypointSpecialProperty);
    EXPECT_EQ(gate->WaypointSpecialProperty->Order, 5u);
}

// Undo removes the lanes and clips that a macroblock has brought, and redo brings them back. Lanes that the user draws
// by hand make no step, and stay.
TEST_F(MapUndo, UndoAndRedoIncludeLanesAndClipsOfMacroblocks)
{
    CPlugTrafficGraph& graph = *Map->Traffic.Graph;
    const auto lane = [](float z) {
        const CMwNodRef<CPlugSpline3D> spline = new CPlugSpline3D;
        for (const float x : { 5.f, 20.f }) spline->AddPoint({ x, 1, z });
        return spline;
    };
    const CMwNodRef<CGameCtnMacroBlockInfo> yard = new CGameCtnMacroBlockInfo;
    yard->Blocks = { { .Ident = Environment.House->Ident } };
    yard->TrafficPathSplines = { lane(5) };
    yard->ClipGroupInGame = new CGameCtnMediaClipGroup;
    yard->ClipGroupInGame->AddClip(new CGameCtnMediaClip);
    const auto count = [&] {
        return std::pair(graph.Splines.size(), Map->ClipGroupInGame ? Map->ClipGroupInGame->Clips.size() : 0);
    };
    using Counts = decltype(count());
    // Runs three times, with x at 2, 4 and 6. Each round ends with the macroblock undone and the
    // hand-drawn lane removed, so the next starts from zero lanes and clips, and its step replaces
    // the one that could be redone.
    for (u32 x = 2; x < 8; x += 2) {
        ASSERT_TRUE(PlaceMacroblock(Edit->Map, *yard, { x, 8, 4 }, kNorth));
        Edit->AutoSave();
        ASSERT_EQ(count(), Counts(1, 1));
        Edit->UndoRedo(true);
        ASSERT_EQ(count(), Counts(0, 0));
        Edit->UndoRedo(false);
        ASSERT_EQ(count(), Counts(1, 1));
        // Drawn far from the lane of the macroblock, at z = 500 instead of 5, so that the z of the
        // lane that is left tells which of the two was removed.
        graph.AddSpline(lane(500).Get(), new CPlugTrafficFlowDescriptor);
        Edit->UndoRedo(true);
        ASSERT_EQ(count(), Counts(1, 0));
        EXPECT_EQ(graph.Splines[0]->GetPoint(0).z, 500);
        graph.RemoveSpline(0);
    }
}

// Undo and redo add no second copy of a lane that the user has moved since. If a macroblock was placed without an undo
// step, the next undo removes its lanes, and redo does not bring them back.
TEST_F(MapUndo, UndoAndRedoDoNotDuplicateLanes)
{
    CPlugTrafficGraph& graph = *Map->Traffic.Graph;
    const auto lane = [](float from, float to, float z) {
        const CMwNodRef<CPlugSpline3D> spline = new CPlugSpline3D;
        // Sets a point every 16 units, both ends included: 16 to 240 gives 15 points, and 5 to 21
        // gives two.
        for (float x = from; x <= to; x += 16) spline->AddPoint({ x, 1, z });
        return spline;
    };
    ASSERT_TRUE(Place(*Environment.House, { 4, 2, 4 }));
    // The first lane runs through the house, the second far from it. Removing the house cuts the
    // first in two, which makes three lanes, and undo joins them to two again.
    graph.AddSpline(lane(16, 240, 144).Get(), new CPlugTrafficFlowDescriptor);
    graph.AddSpline(lane(16, 240, 400).Get(), new CPlugTrafficFlowDescriptor);
    Edit->AutoSave();
    ASSERT_TRUE(Edit->Map.RemoveBlock(*Grid().GetBlockAt({ 4, 2, 4 }), true));
    Edit->AutoSave();
    ASSERT_EQ(graph.Splines.size(), 3u) << "it was cut";
    Edit->UndoRedo(true);
    ASSERT_EQ(graph.Splines.size(), 2u);
    // Moves the start of the lane from z = 144 to 160, so it no longer matches what the step has
    // recorded.
    for (const auto& each : graph.Splines)
        if (each->GetPoint(0).z == 144) each->MovePoint(0, { 16, 1, 160 });
    for (int i = 0; i < 4; ++i) {
        // Begins with redo, as i = 0 gives false, and then alternates. Redo must not add the
        // pieces of the cut next to the moved lane, so the count stays 2 and does not become 3.
        Edit->UndoRedo(i % 2 != 0);
        EXPECT_EQ(graph.Splines.size(), 2u) << i;
    }

    const CMwNodRef<CGameCtnMacroBlockInfo> yard = new CGameCtnMacroBlockInfo;
    yard->Blocks = { { .Ident = Environment.House->Ident } };
    yard->TrafficPathSplines = { lane(5, 21, 5) };
    ASSERT_TRUE(PlaceMacroblock(Edit->Map, *yard, { 8, 8, 8 }, kNorth)); // placed without an undo step, as by plug-ins
    ASSERT_EQ(graph.Splines.size(), 3u);
    // UndoRedo first takes back changes that are in no step yet, and drops them. That is why the
    // later undo and redo find nothing of this lane.
    Edit->UndoRedo(true);
    EXPECT_EQ(graph.Splines.size(), 2u);
    ASSERT_TRUE(Place(*Environment.House, { 9, 2, 9 }));
    Edit->AutoSave();
    Edit->UndoRedo(true);
    Edit->UndoRedo(false);
    EXPECT_EQ(graph.Splines.size(), 2u);
}

// A double click places two equal items at the same place. Each item has its own links.
TEST_F(MapUndo, EqualItemsInOnePlaceKeepTheirOwnLinks)
{
    const auto lamp = AddItem("Lamp", { 4, 4, 4 }), sign = AddItem("Sign", { 1, 2, 3 });
    const auto place = [&](const CMwNodRef<CGameCtnObjectInfo>& model, float y, CGameCtnAnchoredObject* linked) {
        return PlaceAnchoredObject(Edit->Map, *model, { .Position = { 100, y, 100 } }, linked);
    };
    // The pole has two lamps at the same place, and the sign hangs on the second. So the two lamps
    // are equal in all that IsSameItem compares, and differ in their links.
    CGameCtnAnchoredObject *const pole = place(lamp, 20, nullptr), *const first = place(lamp, 30, pole);
    CGameCtnAnchoredObject* const hanging = place(sign, 40, place(lamp, 30, pole));
    Edit->AutoSave();
    ASSERT_TRUE(RemoveAnchoredObject(Edit->Map, first, false));
    Edit->AutoSave();
    // The lamp that is left may be taken for the first lamp of the state, which has no sign. Then
    // the second lamp comes back as the missing one, and the link to the sign has to move over to
    // it. Without that, the counts below would be wrong.
    Edit->UndoRedo(true);
    EXPECT_EQ(Map->AnchoredObjects.size(), 4u);
    EXPECT_EQ(pole->GetLinkedObjects().size(), 2u);
    EXPECT_EQ(hanging->GetLinkedObjects().size(), 1u);
}

TEST_F(MapUndo, EachItemComesBackOnItsOwnAnchor)
{
    ASSERT_TRUE(Place(*Environment.House, { 4, 2, 4 }));
    const auto flag = AddItem("Flag", {});
    // The two flags differ in their anchor alone, which is set before the step is made. If undo
    // did not compare anchors, the flag that is left could pass for the removed one, and both
    // would end up on the same anchor.
    for (const char* const anchor : { "Anchor_Pole_1", "Anchor_Pole_2" })
        PlaceAnchoredObject(Edit->Map, *flag, { .BlockCoord = { 4, 2, 4 } })->AnchorTreeId = CMwId(anchor);
    Edit->AutoSave();
    ASSERT_TRUE(RemoveAnchoredObject(Edit->Map, Map->AnchoredObjects[0].Get(), false));
    Edit->AutoSave();
    Edit->UndoRedo(true);
    ASSERT_EQ(Map->AnchoredObjects.size(), 2u);
    EXPECT_NE(Map->AnchoredObjects[0]->AnchorTreeId, Map->AnchoredObjects[1]->AnchorTreeId);
}

// Neither undo nor redo of a new skin changes the course.
TEST_F(MapUndo, UndoOfASkinKeepsTheMapValidated)
{
    CGameCtnBlock* const house = Place(*Environment.House, { 4, 2, 4 });
    ASSERT_TRUE(house);
    // Committed before the results are set, because committing a new block changes the course and
    // would take them away.
    Edit->CommitChange();
    Map->ChallengeParameters->MapType = u"Race";
    Map->SetAuthorResult(2000, 0);
    Map->ChallengeParameters->GoldTime = 3000;
    const CMwNodRef<CGameCtnBlockSkin> skin = new CGameCtnBlockSkin;
    skin->PackDesc = &CSystemPackManager::s_Instance->GetPackDescForNameAndUrl(u"Skins\\Any\\Red.tga", {});
    SetBlockSkin(*Edit, *house, skin);
    for (const bool isUndo : { true, false, true }) {
        Map->IsModified = false;
        Edit->UndoRedo(isUndo);
        EXPECT_EQ(Grid().GetBlockAt({ 4, 2, 4 }), house);
        // The skin is there after redo and gone after undo. An undone block may have no skin
        // object at all or one without a pack, and both count as no skin.
        EXPECT_EQ(house->Skin && house->Skin->PackDesc, !isUndo);
        // The map has to be saved again, but it keeps its validation.
        EXPECT_TRUE(Map->IsModified && Map->IsValidated());
        EXPECT_EQ(Map->ChallengeParameters->GoldTime, 3000u);
    }
    // One step further back the house itself goes. This does change the course, unlike the skin.
    Edit->UndoRedo(true);
    EXPECT_FALSE(Map->IsValidated()) << "the house is gone";
}

// Undo brings back the course that was driven, with all results that were reached on it.
TEST_F(MapUndo, UndoRestoresAuthorAndGoldTimeOfTheCourse)
{
    CreateUserFolders();
    std::vector<CMwId> ids; // the ids that the map had when it was saved
    // Runs the saving routine to its end, with a frame after each pause. The id is noted if it is
    // new, so the length of `ids` tells how many different ids the saves have given.
    const auto save = [&] {
        CMwRoutineOf<bool> task = SaveChallenge(*App, Map, { .Name = u"Cup", .IsSilent = true });
        while (task.Resume()) Frame();
        if (!std::ranges::count(ids, Map->Identifier.Id)) ids.push_back(Map->Identifier.Id);
    };
    // For example, 2000 sets an author time of 2000 and a gold time of 3000, and then saves. If
    // that save is the first, describe() gives "2000 3000 #0".
    const auto reach = [&](u32 time) {
        Map->SetAuthorResult(time, 0);
        Map->ChallengeParameters->GoldTime = time + 1000;
        save();
    };
    // Puts the state of the results into one text: "changed" if there are none and the course
    // differs from the saved one, otherwise author time, gold time and the index of the map's id
    // in `ids`.
    const auto describe = [&] {
        const auto id = std::ranges::find(ids, Map->Identifier.Id) - ids.begin();
        return !Map->IsValidated() && Map->IsCourseModified
                   ? "changed"
                   : Format("%u %u #%u%s", Map->ChallengeParameters->AuthorTime, Map->ChallengeParameters->GoldTime,
                            u32(id), Map->IsCourseModified ? " changed" : "");
    };
    const auto undo = [&](bool isUndo = true) { return Edit->UndoRedo(isUndo), describe(); };
    Map->ChallengeParameters->MapType = u"Race";
    // The map type was set after the fixture had made its first step, so the stack is started
    // again with a state that has it.
    App->UndoStack->Reset();
    Edit->AutoSave();
    // Reached after the step was made, yet undo has to bring these results back with the course.
    reach(2000);
    ASSERT_TRUE(Place(*Environment.House, { 4, 2, 4 }));
    Edit->CommitChange();
    EXPECT_EQ(describe(), "changed");
    EXPECT_EQ(undo(), "2000 3000 #0");
    save();
    EXPECT_EQ(ids.size(), 1u) << "players keep their records";
    EXPECT_EQ(undo(false), "changed");
    reach(5000);
    ASSERT_TRUE(Place(*Environment.House, { 8, 2, 4 }));
    Edit->OnMapModified(); // like a plug-in, which makes its undo step later
    Edit->AutoSave();
    EXPECT_EQ(undo(), "5000 6000 #1");
    EXPECT_EQ(undo(), "2000 3000 #0");
    EXPECT_EQ(undo(false), "5000 6000 #1");

    // Changes the rules without making a step. Undo leaves the number of laps as it is, so results
    // have to be found by blocks and laps together.
    const auto setLaps = [&](u32 count) {
        Map->NbLaps = count;
        Edit->MarkChanged(CGameCtnEditorCommon::EChange::Rules);
        return describe();
    };
    // From here each expected text follows from the pair of blocks and laps. One house with 7 laps
    // gets its results only by reach(9000), and the map without the house or with the second one
    // was never driven with 7 laps.
    EXPECT_EQ(setLaps(7), "changed");
    EXPECT_EQ(undo(), "changed") << "with other laps it is another course, too";
    EXPECT_EQ(undo(false), "changed");
    reach(9000);
    EXPECT_EQ(undo(false), "changed");
    EXPECT_EQ(undo(), "9000 10000 #2");
    Edit->CommitChange(CGameCtnEditorCommon::EChange::Looks);
    // The course with one house was driven with 3 laps, in 5000, before the laps were changed.
    // Going back to 3 therefore brings back those results and that id.
    EXPECT_EQ(setLaps(3), "5000 6000 #1") << "each was driven";
    save();
    EXPECT_EQ(setLaps(5), "changed");
    EXPECT_EQ(setLaps(7), "9000 10000 #2");
    save();
    // Three courses were driven. Saving one of them again after its results came back must not
    // give it a new id.
    EXPECT_EQ(ids.size(), 3u);

    ASSERT_TRUE(Place(*Environment.House, { 12, 2, 4 }));
    Edit->OnMapModified(); // this change has no step of its own, so the next undo also takes it back
    // A result for the course in between, which no step holds. It must not turn up after the undo,
    // which goes back past this course.
    Map->SetAuthorResult(1000, 0);
    ASSERT_TRUE(Place(*Environment.House, { 12, 2, 8 }));
    Edit->CommitChange();
    EXPECT_EQ(undo(), "9000 10000 #2");

    Edit->CommitChange(CGameCtnEditorCommon::EChange::Looks);
    // Places a block for a moment, as a plug-in may do to show it.
    CGameCtnBlock* const shown = Place(*Environment.House, { 12, 2, 4 });
    ASSERT_TRUE(shown);
    Edit->OnMapModified();
    Edit->Map.RemoveBlock(*shown, true);
    Edit->OnMapModified();
    EXPECT_EQ(describe(), "changed");
    // The blocks already equal those of the step, so comparing them finds no change. UndoRedo
    // still treats the course as changed because the map has lost its validation, and only so do
    // the results return.
    EXPECT_EQ(undo(), "9000 10000 #2");
}

// The edited map has the same clips as the map that is loaded from its file, even if blocks share cells.
TEST_F(MapUndo, ClipsMatchThoseOfTheReloadedMap)
{
    std::mt19937 random(7);
    const auto draw = [&](u32 count) { return u32(random() % count); };
    // Gives the tower a joint on its south side, so that placing, turning or removing towers
    // changes clips.
    for (CGameCtnBlockInfoVariant* variant : Environment.Tower->GetVariants())
        variant->BlockUnitInfos[0]->SetClip(kSouth, Environment.Clip);
    CGameCtnBlockInfo* const models[] = { Environment.House.Get(), Environment.Tower.Get() };
    for (u32 step = 0; step < 60; ++step) {
        SCOPED_TRACE(step);
        // Draws from just 5 by 5 columns and the heights 2 and 6, so that blocks often touch or
        // overlap.
        const GmNat3 cell{ 3 + draw(5), 2 + 4 * draw(2), 3 + draw(5) };
        CGameCtnBlock* const there = Grid().GetBlockAt(cell);
        // Cells may be shared in about three of four steps. It is set before the action is chosen,
        // so undo and redo also run both with and without it.
        Edit->Map.HackMixMapping = draw(4) != 0;
        // 0 undoes, 1 redoes and 2 removes a block. The others place one, and so does 2 if there
        // is nothing to remove.
        const u32 action = draw(8);
        if (action < 2)
            Edit->UndoRedo(action == 0);
        else if (action == 2 && there && !there->IsTerrain() && !there->IsClip()) {
            Edit->Map.RemoveBlock(*there, true);
            Edit->AutoSave();
        } else if (Place(*models[draw(2)], cell, draw(4)))
            Edit->AutoSave();
        // The reloaded map serves as the reference: its clips do not depend on the order in which
        // the edited map was changed.
        const auto loaded = LoadFile<CGameCtnChallenge>(SaveFile(*Map));
        loaded->InitChallenge({}, false);
        const auto list = [](const CGameCtnChallenge& map) {
            std::multiset<std::string> clips;
            for (const auto& block : map.Blocks)
                if (block->IsClip())
                    clips.insert(std::to_string(block->Coord.x) + ' ' + std::to_string(block->Coord.y) + ' ' +
                                 std::to_string(block->Coord.z) + ' ' + std::to_string(block->Flags.IsGround));
            return clips;
        };
        ASSERT_EQ(list(*Map), list(*loaded));
    }
}

// Water and terrain modifiers follow each change at once, so that the author drives on the map that players get.
TEST_F(MapUndo, WaterAndTerrainModifiersMatchTheReloadedMap)
{
    for (const char* const zone : { "Cliff", "Rock" })
        Environment.Ground.Collection->FindZone(CMwId(zone))->WaterType = EZoneWaterType::Shallow;
    // One modifier belongs to the house in the air and the other to the tower on the ground, so
    // the outcome also depends on how each block stands.
    Environment.House->VariantBaseAir->BlockUnitInfos[0]->TerrainModifierId = CMwId("Snow");
    Environment.Tower->VariantBaseGround->BlockUnitInfos[0]->TerrainModifierId = CMwId("Mud");
    const auto describe = [](const CGameCtnChallenge& map, CGameScene& scene) {
        const std::vector<u8>& water = scene.GetMgrCollision()->WaterGrid.Cells;
        std::multiset<std::string> all{ "water " + ToHex(water) };
        for (const auto& block : map.Blocks) {
            const auto [x, y, z] = block->Coord;
            all.insert(Format("%s %u %u %u ", block->Identifier.Id.GetText().c_str(), x, y, z) +
                       block->AppliedTerrainModifierId.GetText(true));
        }
        return all;
    };
    // This stage lives through all rounds and has to keep up with each change. The stage of the
    // players is built from nothing for each comparison.
    SGameStage shown;
    shown.MakeCollisionZone();
    shown.Game->Stage = std::make_shared<CMapStage>(*shown.Game, *Map);
    std::mt19937 random(3);
    const auto draw = [&](u32 count) { return u32(random() % count); };
    CGameCtnBlockInfo* const models[] = { Environment.House.Get(), Environment.Tower.Get(), Environment.Road.Get() };
    CGameCtnBlockInfo& hill = *Environment.Ground.Collection->FindZone(CMwId("Cliff"))->GetBlockInfo();
    for (u32 round = 0; round < 200; ++round) {
        const GmNat3 cell{ 1 + draw(14), 2 + draw(2) * draw(8), 1 + draw(14) };
        CGameCtnBlock* const there = Grid().GetBlockAt(cell);
        switch (draw(8)) {
        case 0:
        case 1:
            // Undoes in two of three cases and redoes in the third, so the rounds move both ways
            // through the steps.
            Edit->UndoRedo(draw(3) != 0);
            break;
        case 2:
            if (there) Edit->Map.RemoveBlock(*there, true);
            Edit->AutoSave();
            break;
        case 3:
            PlaceTerrainBlocks(Edit->Map, hill, { cell.x, 2, cell.z }, { std::min(cell.x + draw(4), 15u), 2, cell.z },
                               false);
            Edit->AutoSave();
            break;
        default:
            Place(*models[draw(3)], cell, draw(4));
            Edit->AutoSave();
        }
        // Sweeps the terrain in rounds 49, 99 and so on. As every fifth round is compared, the
        // sweep of round 49 is checked in round 50.
        if (round % 50 == 49) Edit->Sweep(ESweep::Terrain, true);
        if (round % 5 != 0) continue;
        shown.Game->UpdateVisuals({});
        const auto loaded = LoadFile<CGameCtnChallenge>(SaveFile(*Map));
        loaded->InitChallenge({}, false);
        SGameStage players;
        players.MakeCollisionZone();
        BuildWaterGrid(*loaded, *players.Game);
        const auto now = describe(*Map, *shown.Game), later = describe(*loaded, *players.Game);
        // Keeps the entries that just one side has, so that a failure prints these and not both
        // whole maps. Both inputs are multisets and thus sorted, as the algorithm requires.
        std::vector<std::string> differences;
        std::ranges::set_symmetric_difference(now, later, std::back_inserter(differences));
        ASSERT_EQ(differences, std::vector<std::string>()) << round;
    }
    // The stage was made from this scene and this map, so it is let go while both still exist.
    shown.Game->Stage = nullptr;
}

// Undo brings back the decals that the step has removed, and keeps those that were painted since.
TEST_F(MapUndo, UndoRestoresRemovedDecalsAndKeepsNewOnes)
{
    CSystemFids& folder = *Environment.Files->GetDataFolder();
    Environment.Ground.Collection->FolderDecalModels = &folder;
    std::vector<SBitmapDecal> decals;
    for (const char16_t* const name : { u"Crack.kvz", u"Tag.kvz" }) {
        SBitmapDecal& decal = decals.emplace_back();
        decal.Model = new CPlugDecalModel;
        // The size already counts the new element, so the decals lie at x = 1 and x = 2 and cannot
        // be taken for the same one.
        decal.Location.Transl.x = float(decals.size());
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(name, *decal.Model, &folder));
    }
    // Replaces all stored decals by this one and makes no undo step, like painting by hand.
    const auto paint = [&](const SBitmapDecal& decal) {
        SGameCtnDecalSet painted;
        painted.SetDecals({ decal }, {}, folder);
        Map->DecalsData.assign(painted.DecalData.begin(), painted.DecalData.end());
    };
    const auto list = [&] {
        SGameCtnDecalSet stored;
        stored.SetData({ Map->DecalsData.begin(), Map->DecalsData.end() });
        std::string names;
        for (const SBitmapDecal& decal : stored.GetDecals(folder))
            names += decal.Model->Fid ? ToUtf8(decal.Model->Fid->FileName) + ' ' : "? ";
        return names;
    };
    ASSERT_TRUE(Place(*Environment.House, { 4, 2, 4 }));
    Edit->AutoSave();
    paint(decals[0]);
    Click("SweepBlocksAndSave");
    paint(decals[1]);
    Edit->UndoRedo(true);
    // The restored decal comes after the one that was painted since. Redo then takes away just the
    // restored one.
    EXPECT_EQ(list(), "Tag.kvz Crack.kvz ");
    Edit->UndoRedo(false);
    EXPECT_EQ(list(), "Tag.kvz ");
}

TEST_F(MapUndo, SweptDecalsComeBack)
{
    ASSERT_TRUE(Place(*Environment.House, { 4, 2, 4 }));
    Edit->AutoSave();
    Map->DecalsData.assign(200, 7); // painted after the last undo step
    Click("SweepBlocksAndSave");
    EXPECT_TRUE(Map->DecalsData.empty());
    Edit->UndoRedo(true);
    // The bytes have to come back exactly, although no step was made after they were set and
    // before the sweep.
    EXPECT_EQ(Map->DecalsData, CFastBuffer<u8>(200, 7));
    Edit->UndoRedo(false);
    EXPECT_TRUE(Map->DecalsData.empty());
}

TEST_F(MapUndo, HasKeysAndButtons)
{
    ASSERT_TRUE(Place(*Environment.House, { 4, 2, 4 }));
    Edit->AutoSave();
    // Without the house, the lookup finds the block of the ground and not null. So the test asks
    // whether the block is terrain, and relies on there being ground in this cell.
    const auto isThere = [&] { return !Grid().GetBlockAt({ 4, 2, 4 })->IsTerrain(); };
    Click("ButtonUndoOnClick");
    EXPECT_FALSE(isThere());
    Click("ButtonRedoOnClick");
    EXPECT_TRUE(isThere());
    Do({ { GetInput(EMapAction::Undo), 1 } });
    EXPECT_FALSE(isThere());
    // The code is in the bits from 16 up. 152 redoes here, and 151 below undoes.
    Do({ { Input("_TextChar"), 152 << 16 } });
    EXPECT_TRUE(isThere());
    Do({ { Input("_TextChar"), 151 << 16 } });
    EXPECT_FALSE(isThere());
}
