/*
 * Drives the box selection of the map editor and the buttons that copy, cut, reset and select all.
 * The fixture sets up a placement stage in copy-paste mode; a test then selects boxes of cells,
 * clicks a button by its name, and looks at the selected cells, at the macroblock the click has
 * made, and at the map. Copy and cut work on the coordinates selected so far, so the selection has
 * to come first. Tests that paste give the copied macroblock back to the placement functions and
 * compare the result with the original.
 */
#include "game/map_editor/selection/selection.h"

#include "core/log.h"
#include "game/application/maps/undo_stack.h"
#include "game/editors/outline_box.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map/terrain/genealogy_relations.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/placement/macroblocks.h"
#include "game/map_editor/placement/terrain.h"
#include "plug/character/char_phy_special_property.h"
#include "plug/traffic/spline_3d.h"
#include "plug/traffic/traffic_graph.h"
#include "tests/fixtures.h"
#include "tests/map_placement.h"
#include "tests/messages.h"

#include <gtest/gtest.h>

namespace {

struct MapSelection : testing::Test, SPlacementStage {
    // The default size lets TEST_F construct the fixture without arguments, while a test that
    // needs a larger map can derive from it and pass its own.
    explicit MapSelection(const GmNat3& size = { 16, 16, 16 }) : SPlacementStage(size)
    {
        AddMessageFrame(*App->BasicDialogs);
        Edit->SetPlaceMode(EPlaceMode::CopyPaste);
    }
    // Adds the box only while the edit mode is SelectionAdd. A copy switches the editor to Place,
    // so this must not be expected to add anything right after one.
    void Select(const GmNat3& from, const GmNat3& to) { SelectOrDeselectBoxByEditMode(*Edit, from, to); }
    void Take(const GmNat3& from, const GmNat3& to)
    {
        // The mode is switched for this one call and set back to SelectionAdd, so that a later
        // Select adds again.
        Edit->SetEditMode(EEditMode::SelectionRemove, false);
        SelectOrDeselectBoxByEditMode(*Edit, from, to);
        Edit->SetEditMode(EEditMode::SelectionAdd, false);
    }
    // Despite its name, this changes the map: it raises cliff terrain in the box and returns
    // whether that had an effect. Both corners belong to the box.
    bool HasHill(const GmNat3& from, const GmNat3& to)
    {
        CGameCtnBlockInfo& cliff = *Environment.Ground.Collection->FindZone(CMwId("Cliff"))->GetBlockInfo();
        return PlaceTerrainBlocks(Edit->Map, cliff, from, to, false).HasChanged;
    }
    size_t Count() const { return Edit->SelectedCoords.size(); }

    // Members are constructed before the constructor's body runs, so the log is already captured
    // while that body sets up the editor.
    const CLogCapture Quiet;
};

} // namespace

TEST_F(MapSelection, AddedBoxMustTouchASideOfTheSelection)
{
    // Both corners are included: 2 x 1 x 2 cells.
    Select({ 4, 8, 4 }, { 5, 8, 5 });
    EXPECT_EQ(Count(), 4u);
    // The cell { 6, 8, 5 } lies beside { 5, 8, 5 }, so the box is accepted and adds 2 x 1 x 4 = 8
    // cells to the 4.
    Select({ 6, 8, 5 }, { 7, 8, 8 });
    EXPECT_EQ(Count(), 12u);
    EXPECT_EQ(TakeMessage(*App->BasicDialogs), "");
    Select({ 8, 9, 8 }, { 9, 9, 9 }); // this box shares only an edge with the selection
    // The nearest cells, { 7, 8, 8 } and { 8, 9, 8 }, differ in both x and y. The box is refused
    // as a whole, so the count stays at 12.
    EXPECT_EQ(Count(), 12u);
    EXPECT_EQ(TakeMessage(*App->BasicDialogs), "You need to select blocks bound to your current selection.");
    // A box to remove may reach beyond the selection. This one covers z from 0 to 7, which leaves
    // only the two cells of the second box at z 8.
    Take({ 0, 8, 0 }, { 15, 8, 7 });
    EXPECT_EQ(Edit->SelectedCoords, (std::vector<GmNat3>{ { 6, 8, 8 }, { 7, 8, 8 } }));
    EXPECT_TRUE(Edit->SelectionBox->Mobil->GetIsVisible());
    // Corners far outside the 16 cells of the map are accepted here, too.
    Take({ 0, 0, 0 }, { 90, 90, 90 });
    EXPECT_EQ(Count(), 0u);
    EXPECT_FALSE(Edit->SelectionBox->Mobil->GetIsVisible());
}

TEST_F(MapSelection, SelectsAndDeselectsWholeBlocks)
{
    ASSERT_TRUE(Place(*Environment.Tower, { 4, 8, 4 }));
    Select({ 4, 8, 4 }, { 4, 8, 4 });
    // One cell was asked for, but the selection grows to the three cells of the tower.
    EXPECT_EQ(Count(), 3u);
    // This is another cell than the one selected above, and it still removes the whole tower.
    Take({ 4, 9, 4 }, { 4, 9, 4 });
    EXPECT_EQ(Count(), 0u);
}

// A click on the slope of a hill selects the whole hill, and a click on the top deselects it. Neither click may need a
// large stack.
TEST(MapSelectionWalk, SelectsAWholeHillWithOneClick)
{
    // TEST_F constructs the fixture with its default size, so a larger map needs a local class.
    // TestBody is pure virtual in testing::Test and must be overridden before an object can be
    // made.
    class CHills : public MapSelection {
    public:
        CHills() : MapSelection({ 255, 16, 255 }) {}
        void TestBody() override {}
        using MapSelection::Count, MapSelection::Select, MapSelection::Take, MapSelection::HasHill;
    } hills;
    ASSERT_TRUE(hills.HasHill({ 1, 2, 1 }, { 120, 2, 120 }));
    const size_t columns = 120 * 120;
    hills.Select({ 1, 2, 1 }, { 1, 2, 1 });
    // The 120 x 120 raised columns give a lower bound of 14400 cells; the slopes may add more.
    EXPECT_GE(hills.Count(), columns);
    hills.Take({ 60, 3, 60 }, { 60, 3, 60 });
    EXPECT_EQ(hills.Count(), 0u);
    // The cell that has just removed the whole hill adds only itself.
    hills.Select({ 60, 3, 60 }, { 60, 3, 60 });
    EXPECT_EQ(hills.Count(), 1u) << "flat ground is selected cell by cell";
}

TEST_F(MapSelection, CopiesBlocksWithTheirItemsAndWaypoints)
{
    const auto lamp = AddItem("Lamp", {});
    CGameCtnBlock* const house = Place(*Environment.House, { 4, 2, 4 }, kEast);
    ASSERT_TRUE(house && Place(*Environment.Tower, { 6, 8, 6 }));
    house->WaypointSpecialProperty = new CGameWaypointSpecialProperty;
    // The 5 here and the 6 below are marks by which the properties are recognized on the pasted
    // house.
    house->WaypointSpecialProperty->Order = 5;
    house->CharPhySpecialProperty = new CPlugCharPhySpecialProperty;
    house->CharPhySpecialProperty->Power = 6;
    PlaceAnchoredObject(Edit->Map, *lamp, { .BlockCoord = { 4, 2, 4 }, .Position = { 140, 20, 150 }, .Yaw = 1 })
        ->WaypointSpecialProperty = new CGameWaypointSpecialProperty;
    // The box ends at y 8, where the tower only begins. The check at y 9 below shows that the
    // tower is copied whole.
    Select({ 4, 2, 4 }, { 7, 8, 7 });
    Click("ButtonSelectionBoxCopyOnClick");
    CGameCtnMacroBlockInfo* const copy = Edit->CopyPasteMacroBlockInfo.Get();
    ASSERT_TRUE(copy && copy == Edit->CurrentMacroBlockInfo.Get());
    EXPECT_EQ(Edit->GetModes().Edit, EEditMode::Place);
    EXPECT_EQ(copy->Blocks.size(), 2u);
    ASSERT_EQ(copy->Items.size(), 1u);

    // The copy is the same as the original, both in its place and elsewhere, and also if it comes from a file.
    const auto saved = LoadFile<CGameCtnMacroBlockInfo>(SaveFile(*copy));
    // A macroblock from a file is first connected to the map's collection and then initialized,
    // before it is placed.
    ASSERT_TRUE(saved && Map->Collection->ConnectMacroBlock(*saved) && saved->Initialize());
    for (const auto& [piece, x] : { std::pair(copy, 4u), { copy, 10u }, { saved.Get(), 4u } }) {
        SCOPED_TRACE(x);
        const SBlockPlacementCheck check = CanPlaceMacroblock(Edit->Map, *piece, { x, 2, 4 }, kNorth);
        // Clears the original, or what the previous round has placed, so that the checks below see
        // only this placement. That exactly one item is found shows that the former one went, too.
        Edit->Sweep(ESweep::Blocks, false);
        ASSERT_TRUE(PlaceMacroblock(Edit->Map, *piece, { x, 2, 4 }, kNorth)) << ToUtf8(check.Reason);
        const CGameCtnBlock* const placed = Grid().GetBlockAt({ x, 2, 4 });
        ASSERT_TRUE(placed && placed->BlockInfo.Get() == Environment.House.Get());
        EXPECT_EQ(placed->Dir, kEast);
        EXPECT_TRUE(placed->WaypointSpecialProperty && placed->WaypointSpecialProperty->Order == 5);
        EXPECT_TRUE(placed->CharPhySpecialProperty && placed->CharPhySpecialProperty->Power == 6);
        EXPECT_TRUE(Grid().GetBlockAt({ x + 2, 9, 6 }));
        ASSERT_EQ(Map->AnchoredObjects.size(), 1u);
        EXPECT_TRUE(Map->AnchoredObjects[0]->WaypointSpecialProperty);
        // A cell is 32 wide: for x = 10 the item must have moved by 6 * 32 = 192, from 140 to 332.
        EXPECT_LT(Length(Map->AnchoredObjects[0]->GetPosition() - GmVec3{ 140 + float(x - 4) * 32, 20, 150 }), 1e-3f);
    }

    Click("ButtonSelectionBoxResetOnClick");
    EXPECT_FALSE(Edit->CopyPasteMacroBlockInfo);
    EXPECT_EQ(Edit->GetModes().Edit, EEditMode::SelectionAdd);
}

// Blocks that share a cell are copied together. The copy can be placed even while HackMixMapping, which lets the user
// put blocks into one cell, is off.
TEST_F(MapSelection, BlocksThatShareACellAreCopiedTogether)
{
    const auto gate = AddModel<CGameCtnBlockInfoClassic>("Gate"), wall = AddModel<CGameCtnBlockInfoClassic>("Wall");
    Edit->Map.HackMixMapping = true;
    for (CGameCtnBlockInfo* model : { Environment.Tower.Get(), Environment.House.Get() })
        ASSERT_TRUE(Edit->Map.PlaceBlock(*model, { 4, 2, 4 }, kNorth));
    for (const auto& model : { gate, wall }) ASSERT_TRUE(Edit->Map.PlaceBlock(*model, { 4, 2, 4 }, kNorth));
    Edit->Map.HackMixMapping = false;
    Select({ 4, 2, 4 }, { 4, 2, 4 });
    // The tower alone covers three cells, so the other blocks in the shared cell add none.
    EXPECT_EQ(Count(), 3u) << "those below are selected whole, too";
    Click("ButtonSelectionBoxCutOnClick");
    // All four blocks are gone, and the cell shows the terrain again.
    EXPECT_TRUE(Grid().GetBlockAt({ 4, 2, 4 })->IsTerrain());
    ASSERT_EQ(Edit->CopyPasteMacroBlockInfo->Blocks.size(), 4u);
    const SBlockPlacementCheck check =
        CanPlaceMacroblock(Edit->Map, *Edit->CopyPasteMacroBlockInfo, { 9, 2, 4 }, kEast);
    EXPECT_TRUE(check.CanPlace) << ToUtf8(check.Reason);
}

TEST_F(MapSelection, CopyContainsTerrainAndAnimationSlots)
{
    ASSERT_TRUE(Place(*Environment.House, { 4, 2, 4 }));
    // One slot lies in the selected cell and one outside, so the cut must take the first and leave
    // the second.
    for (const u32 x : { 4, 9 }) {
        const GmVec3 at = Grid().CoordToWorld({ x, 2, 4 });
        Map->AnimSlots.push_back({ { 0, at.x, at.y + 1, at.z, 0, 0 }, CMwId("Flag") });
    }
    Select({ 4, 2, 4 }, { 4, 2, 4 });
    Click("ButtonSelectionBoxCutOnClick");
    const CGameCtnMacroBlockInfo* const copy = Edit->CopyPasteMacroBlockInfo.Get();
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->AutoTerrains.size(), 2u) << "it is open to the North";
    EXPECT_EQ(copy->AnimationSlots.size(), 1u);
    ASSERT_EQ(Map->AnimSlots.size(), 1u);
    EXPECT_EQ(Map->AnimSlots[0].YawAndPosition[1], Grid().CoordToWorld({ 9, 2, 4 }).x);
}

TEST_F(MapSelection, CutMovesTrafficLanesIntoTheCopy)
{
    ASSERT_TRUE(Place(*Environment.House, { 4, 2, 4 }));
    const CMwNodRef<CPlugSpline3D> lane = new CPlugSpline3D;
    // The lane is 18 long, less than the width of a cell, and the selection below covers cells 4
    // and 5, so no part of it sticks out.
    for (const float x : { -9.f, 0.f, 9.f }) lane->AddPoint(Grid().CoordToWorld({ 5, 2, 4 }) + GmVec3{ x, 1, 0 });
    Map->Traffic.Graph->AddSpline(lane.Get(), new CPlugTrafficFlowDescriptor);
    Select({ 4, 2, 4 }, { 5, 2, 4 });
    Click("ButtonSelectionBoxCutOnClick");
    ASSERT_TRUE(Edit->CopyPasteMacroBlockInfo);
    EXPECT_EQ(Edit->CopyPasteMacroBlockInfo->TrafficPathSplines.size(), 1u);
    EXPECT_TRUE(Map->Traffic.Graph->Splines.empty());
}

TEST_F(MapSelection, EmptySelectionKeepsTheFormerCopy)
{
    ASSERT_TRUE(Place(*Environment.House, { 4, 2, 4 }));
    Select({ 4, 2, 4 }, { 4, 2, 4 });
    Click("ButtonSelectionBoxCopyOnClick");
    // Holding a reference keeps the macroblock alive, so the comparison at the end is a true test
    // of identity.
    const auto copy = Edit->CopyPasteMacroBlockInfo;
    ASSERT_TRUE(copy);
    // Emptied directly, because the editor is no longer in a selection mode after the copy.
    Edit->SelectedCoords.clear();
    Click("ButtonSelectionBoxCopyOnClick");
    Click("ButtonSelectionBoxCutOnClick");
    EXPECT_EQ(Edit->CopyPasteMacroBlockInfo, copy);
    EXPECT_TRUE(Grid().GetBlockAt({ 4, 2, 4 })->BlockInfo.Get() == Environment.House.Get());
    EXPECT_EQ(Editor->TakeLog(), "");
}

TEST_F(MapSelection, CopiedHillHasTheSameTerrainAsTheOriginal)
{
    ASSERT_TRUE(HasHill({ 3, 2, 3 }, { 6, 2, 6 }));
    Select({ 3, 2, 3 }, { 3, 2, 3 });
    Click("ButtonSelectionBoxCopyOnClick");
    CGameCtnMacroBlockInfo* const copy = Edit->CopyPasteMacroBlockInfo.Get();
    ASSERT_TRUE(copy && copy->IsPureTerrain);
    // The hill began at { 3, 2, 3 }, so each cell of the copy lies 6 further in x and z.
    ASSERT_TRUE(PlaceMacroblock(Edit->Map, *copy, { 9, 2, 9 }, kNorth));
    // The range 2 to 7 is one cell wider than the hill on each side, so that its border is
    // compared as well.
    for (u32 x = 2; x < 8; ++x)
        for (u32 z = 2; z < 8; ++z) {
            const CGameCtnZoneGenealogy &from = *Grid().GetTerrainCell({ x, 0, z }),
                                        &to = *Grid().GetTerrainCell({ x + 6, 0, z + 6 });
            EXPECT_TRUE(IsSameGenealogy(from, to)) << x << ' ' << z;
        }
}

// The items of the whole map include those that stand on another item, or on the grass.
TEST_F(MapSelection, SelectAllIncludesItemsOnItemsAndOnGrass)
{
    Edit->SetPlaceMode(EPlaceMode::CopyPaste);
    ASSERT_TRUE(Place(*Environment.House, { 4, 2, 4 }));
    const auto box = AddItem("Box", { 8, 8, 8 });
    const GmVec3 middle = Grid().CoordToWorld({ 4, 2, 4 });
    CGameCtnAnchoredObject* const lower =
        PlaceAnchoredObject(Edit->Map, *box, { .BlockCoord = { 4, 2, 4 }, .Position = middle });
    // The upper box names no block coordinate; it is attached to the lower box instead.
    ASSERT_TRUE(lower && PlaceAnchoredObject(Edit->Map, *box, { .Position = middle + GmVec3{ 0, 20, 0 } }, lower));
    ASSERT_TRUE(PlaceAnchoredObject(Edit->Map, *box,
                                    { .BlockCoord = { 9, 2, 9 }, .Position = Grid().CoordToWorld({ 9, 2, 9 }) }));
    Click("ButtonSelectionBoxSelectAllOnClick");
    Click("ButtonSelectionBoxCutOnClick");
    EXPECT_TRUE(Map->AnchoredObjects.empty());
    ASSERT_TRUE(Edit->CopyPasteMacroBlockInfo);
    EXPECT_EQ(Edit->CopyPasteMacroBlockInfo->Items.size(), 3u);
}

TEST_F(MapSelection, UndoRevertsACutInOneStep)
{
    // Calls the functions of CGameCtnEditorCommon by name, past those of CTestMapEditor, so that
    // undo steps are really saved and restored.
    class CUndoingEditor : public CTestMapEditor {
    public:
        void AutoSave() override { CGameCtnEditorCommon::AutoSave(); }
        void UndoRedo(bool isUndo) override { CGameCtnEditorCommon::UndoRedo(isUndo); }
    };
    Use(new CUndoingEditor);
    // The fixture had set the mode on the former editor, so the new one needs it again.
    Edit->SetPlaceMode(EPlaceMode::CopyPaste);
    ASSERT_TRUE(HasHill({ 3, 2, 3 }, { 6, 2, 6 }) && Place(*Environment.House, { 9, 2, 9 }));
    // The stack restarts with the hill and the house as its first state, to which a single undo
    // must return.
    App->UndoStack->Reset();
    Edit->AutoSave();
    Click("ButtonSelectionBoxSelectAllOnClick");
    // The hill has 4 x 4 columns and the house at least one cell, hence 17. The upper limit is far
    // below the 256 columns of the map.
    EXPECT_GE(Count(), 17u);
    EXPECT_LT(Count(), 60u) << "not the grass";
    Map->ChallengeParameters->MapType = u"Race";
    Map->SetAuthorResult(1000, 0);
    // Cleared last, so that only the cut can set it again.
    Map->IsModified = false;
    ASSERT_TRUE(Map->IsValidated());
    Click("ButtonSelectionBoxCutOnClick");
    EXPECT_TRUE(Map->IsModified && !Map->IsValidated());
    EXPECT_TRUE(Grid().GetBlockAt({ 9, 2, 9 })->IsTerrain());
    // One zone is the bare ground; with the hill there are two, as checked after the undo.
    EXPECT_EQ(Grid().GetTerrainCell({ 4, 0, 4 })->Zones.size(), 1u);
    Edit->UndoRedo(true);
    EXPECT_FALSE(Grid().GetBlockAt({ 9, 2, 9 })->IsTerrain());
    EXPECT_EQ(Grid().GetTerrainCell({ 4, 0, 4 })->Zones.size(), 2u);
}
