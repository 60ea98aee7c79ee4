/*
 * Tests how items and the test car snap, first on the bare arithmetic of SnapToCube and
 * SnapToStep, then through an editor. No picture is drawn: the tests write the picked corpus and
 * point into the picker of a recording viewport, and UpdateItemCursor reads them from there as if
 * the mouse pointed at them. The location of VehicleSpawnCursor, or the start of the drive, then
 * shows where the item or the car went.
 */
#include "game/map_editor/cursor/item_cursor.h"

#include "core/log.h"
#include "game/cameras/game_camera.h"
#include "game/editors/vehicle_spawn_cursor.h"
#include "game/map_editor/placement/items.h"
#include "game/scene/stage/map_stage.h"
#include "hms/item.h"
#include "tests/game_stage.h"
#include "tests/map_placement.h"
#include "tests/recording_viewport.h"
#include "tests/staged_map.h"

#include <gtest/gtest.h>

TEST(ItemSnapping, CubesStickTogether)
{
    const GmVec3 small{ 4, 4, 4 }, large{ 8, 8, 8 };
    // The middle is farthest out along x, so the cubes touch there: (8 + 4) / 2 = 6. Along y and
    // z, the small cube fits twice, so its middle can be at -2 or 2: 1.2 goes to 2, and -0.5 to
    // -2.
    EXPECT_EQ(SnapToCube(small, { 5, 1.2f, -0.5f }, large), (GmVec3{ 6, 2, -2 }));
    EXPECT_EQ(SnapToCube(large, { 1, -5, 0.5f }, small), (GmVec3{ 2, -6, 2 }));
    EXPECT_EQ(SnapToCube(small, { 0, 3, 1 }, small), (GmVec3{ 0, 4, 0 }));
    // The limit is 8 / 2 + 4 = 8, and a distance equal to it is already too far.
    EXPECT_FALSE(SnapToCube(small, { 8, 0, 0 }, large)) << "too far away";
    // Here and in the next line the distance would do: 1 is less than 8 / 2 + 0, and 5 is less
    // than 8 / 2 + 3. So it is the comparison of the sizes that has to refuse.
    EXPECT_FALSE(SnapToCube({ 0, 1, 1 }, { 1, 0, 0 }, large));
    EXPECT_FALSE(SnapToCube({ 3, 3, 3 }, { 5, 0, 0 }, large));

    // If the small cube moves along a face of a larger one by its own size, the result moves by as much, but never
    // beyond the edge of the face.
    for (float y = -2.9f; y < 0.9f; y += 0.3f) {
        // The loop ends before 0.9 so that y + 4 stays below 5. Beyond that, y would replace x as
        // the axis along which the cubes touch. At y = -2.9, the results are -4 here and 0 there.
        const GmVec3 here = *SnapToCube(small, { 5, y, 0.5f }, { 12, 12, 12 });
        const GmVec3 there = *SnapToCube(small, { 5, y + 4, 0.5f }, { 12, 12, 12 });
        EXPECT_EQ(there.y, std::min(here.y + 4, 4.f)) << y;
    }
    // (13 - 2) / 8 is 1.375, which rounds to one step: 2 + 8 = 10. In the next line, 1.625 rounds
    // to two steps: 2 + 16 = 18.
    EXPECT_EQ(SnapToStep(13, 8, 2), 10);
    EXPECT_EQ(SnapToStep(15, 8, 2), 18);
}

TEST(ItemCursor, SnapsToTheItemOrGridUnderTheMouse)
{
    const CLogCapture quiet;
    SPlacementStage stage;
    SGameStage shown;
    CRecordingViewport viewport;
    stage.App->Viewport = &viewport;
    // Without a corpus, GetPointUnderMouse would ignore PickPosZ. This one belongs to no item of
    // the map, so SnapToCubes has to search the placed items by itself.
    viewport.Picker->Result.Corpus = shown.Mobil->Item->GetCorpora()[0];
    CGameCtnEditorCommon& editor = *stage.Edit;
    const auto lamp = stage.AddItem("Lamp", {}), crate = stage.AddItem("Crate", { 4, 4, 4 });
    ASSERT_TRUE(PlaceAnchoredObject(editor.Map, *crate, { .Position = { 100, 20, 100 } }));
    editor.SetPlaceMode(EPlaceMode::Item);
    const auto pointWith = [&](const CMwNodRef<CGameCtnObjectInfo>& item, const GmVec3& point) {
        editor.SelectObjectModel(item.Get());
        viewport.Picker->Result.PickPosZ = point;
        UpdateItemCursor(editor);
        return editor.VehicleSpawnCursor->GetLocation().Transl;
    };
    EXPECT_EQ(pointWith(lamp, { 103, 21, 100 }), (GmVec3{ 103, 21, 100 }));
    // The mouse is 3 beside and 1 above the placed crate. Along x, the middles come to lie (4 + 4)
    // / 2 = 4 apart. Cubes of equal size cannot be shifted along the other axes, so the height
    // goes back to 20.
    EXPECT_LT(Length(pointWith(crate, { 103, 21, 100 }) - GmVec3{ 104, 20, 100 }), 1e-3f);

    // An item that can only be turned about the vertical does not lean like the item that it snaps to.
    const auto barrel = stage.AddItem("Barrel", { 4, 4, 4 });
    ASSERT_TRUE(PlaceAnchoredObject(editor.Map, *crate, { .Position = { 150, 20, 100 }, .Pitch = 0.2f }));
    // The first round leaves a pitch of 0.2 in Place, and UpdateItemCursor does not clear it. So
    // the 0 in the second round also depends on SelectObjectModel resetting it.
    for (const bool isOnlyTurned : { false, true }) {
        barrel->Flags.YawOnly = isOnlyTurned;
        pointWith(barrel, { 150, 24, 100 });
        UpdateItemCursor(editor, { .TurnsLikeNeighbour = true });
        EXPECT_FLOAT_EQ(editor.GetCursor()->Place.Pitch, isOnlyTurned ? 0 : 0.2f);
    }

    // An item snaps to the pivots of the item under the mouse if it is near enough.
    const auto post = stage.AddItem("Post", {});
    post->VisModelStatic = SStagedEnvironment::MakeSolid(6).Get();
    post->PivotPositions.push_back({ 0, 3, 0 });
    editor.GameScene = shown.Game.Get();
    shown.Game->Stage = std::make_shared<CMapStage>(*shown.Game, *stage.Map);
    const CGameCtnAnchoredObject* const standing =
        PlaceAnchoredObject(editor.Map, *post, { .Position = { 200, 20, 200 } });
    ASSERT_TRUE(standing && shown.Game->Stage->GetItemMobil(*standing));
    // From here on, GetItemUnderMouse finds the post, because the picked corpus belongs to its
    // mobil. SnapToPivots is not tried without an item under the mouse.
    viewport.Picker->Result.Corpus = shown.Game->Stage->GetItemMobil(*standing)->Item->GetCorpora()[0];
    const GmVec3 pivot = standing->GetLocationAtPivot(0).Transl;
    // The limit is an eighth of SquareSize, so 4 for cells that are 32 wide. The two points lie
    // just within and just beyond it.
    EXPECT_EQ(pointWith(lamp, pivot + GmVec3{ 3.99f, 0, 0 }), pivot);
    EXPECT_EQ(pointWith(lamp, pivot + GmVec3{ 4.01f, 0, 0 }), (pivot + GmVec3{ 4.01f, 0, 0 }));

    lamp->GridHorizontalSize = 8;
    lamp->GridOffset.x = 2;
    // Along x, (13 - 2) / 8 rounds to 1, which gives 10. Along z there is no offset, and 7 goes to
    // 8. The height stays, because no vertical step is set. The post is still the picked item, but
    // its pivot is too far away to matter.
    EXPECT_EQ(pointWith(lamp, { 13, 21, 7 }), (GmVec3{ 10, 21, 8 }));

    // In the mode Pick, a right click takes the view to the picked item. A test drive begins where the mouse points.
    editor.SetEditMode(EEditMode::Pick, false);
    editor.CursorLevel = 9;
    editor.OnInputEvent({ Input("_MouseButRight"), 1 });
    EXPECT_EQ(editor.CursorLevel, stage.Grid().WorldToCoord(standing->GetPosition()).y);
    const CMwNodRef<CGameCamera> camera = new CGameCamera;
    editor.GameCamera = camera.Get();
    editor.SetPlaceMode(EPlaceMode::Block);
    editor.SetEditMode(EEditMode::FreeLook, false);
    // While the keys move the cursor, FindPosition ignores the mouse in the mode Test.
    editor.IsCursorMovedByKeys = false;
    viewport.Picker->Result.PickPosZ = { 300, 20, 300 };
    editor.Press(EMapAction::SwitchToRaceMode);
    CGameEditorModule::SDriveStart driveStart;
    EXPECT_TRUE(editor.GetDriveStart(&driveStart));
    EXPECT_EQ(driveStart.Location.Transl, (GmVec3{ 300, 20, 300 }));

    // `viewport` and `shown` are declared after `stage` and so are destroyed before it. Nothing in
    // the stage may refer to them by then.
    shown.Game->Stage = nullptr;
    editor.GameScene = nullptr;
    stage.App->Viewport = nullptr;
}

TEST(ItemCursor, TestDrivesBeginAtStartsAndCheckpoints)
{
    const CLogCapture quiet;
    SPlacementStage stage;
    CGameCtnBlockInfo& gate = *stage.Environment.House;
    // The spawn is set away from the origin of the block, so that the comparison below can tell it
    // from the place that FindPosition chooses.
    for (CGameCtnBlockInfoVariant* variant : gate.GetVariants()) variant->SpawnLoc.Transl = { 10, 1, 20 };
    const CGameCtnBlock* const block = stage.Place(gate, { 4, 2, 4 }, kEast);
    ASSERT_TRUE(block);
    stage.Edit->GetCursor()->Place.Coord = block->Coord;
    using enum EWayPointType;
    // Types with and without a spawn alternate, so a car that stayed where the last round left it
    // would be noticed.
    for (const EWayPointType type : { Start, Finish, Checkpoint, None, StartFinish }) {
        gate.WayPointType = type;
        stage.Edit->SetPlaceMode(EPlaceMode::Test);
        const bool isAtSpawn = stage.Edit->VehicleSpawnCursor->GetLocation() == block->GetSpawnLocation(g_CellGeometry);
        EXPECT_EQ(isAtSpawn, type != Finish && type != None) << u32(type);
        // This test does not call UpdateItemCursor itself, so each round has to enter the mode
        // Test anew to move the car.
        stage.Edit->SetPlaceMode(EPlaceMode::Block);
    }
}
