/*
 * Checks the traffic tool inside a map editor that stands on a test floor. Keys, clicks and
 * pointer moves mostly enter through the editor, as a user would make them, and the outcome is
 * read from the lanes in the map's graph, from the scene or from the visible controls. Members of
 * the tool without a setter are written and read by name, so a renamed member has to be renamed
 * here too. Several tests switch to the place mode Block, which closes the tool, to see what stays
 * behind.
 */
#include "game/map_editor/traffic/editor_traffic.h"

#include "control/lookup.h"
#include "game/application/maps/undo_stack.h"
#include "game/map/document/challenge_traffic_elem_desc.h"
#include "game/map_editor/tools/map_extras.h"
#include "game/map_editor/traffic/traffic_preview.h"
#include "game/mobils/skinned_mobils.h"
#include "plug/traffic/spline_3d.h"
#include "plug/traffic/traffic_object_params.h"
#include "plug/traffic/traffic_squares.h"
#include "scene/engine.h"
#include "scene/vehicles/traffic/mgr_traffic_vis.h"
#include "tests/fixtures.h"
#include "tests/map_editor_floor.h"
#include "tests/map_editor_screen.h"
#include "tests/members.h"

#include <gtest/gtest.h>

namespace {

struct EditorTraffic : testing::Test, SMapEditorFloor {
    EditorTraffic() : SMapEditorFloor(CGameCtnEditorCommon::kTrafficFeature) { Enter(); }
    void Enter()
    {
        Editor->SetPlaceMode(EPlaceMode::Traffic);
        Tool = static_cast<CGameCtnEditorTraffic*>(Editor->EditorTraffic.Nod());
        ASSERT_TRUE(Tool);
        // Without this, a cursor near a block would jump to its connection, and the clicks below
        // would not give the exact coordinates that the tests expect.
        WriteMember(*Tool, "EnableClipsMagnetization", false);
    }
    // Clicks at each of these z coordinates in the mode that adds points to the current lanes.
    void Draw(std::initializer_list<float> places)
    {
        // SPACE toggles the mode, so it has to be off when Draw is called; the second SPACE turns
        // it off again.
        Type("SPACE");
        for (const float z : places) SMapEditorFloor::Click({ 100, 0, z });
        Type("SPACE");
    }
    auto& Lanes() const { return Map->Traffic.Graph->Splines; }
    void Update(u32 timeMs) const
    {
        // Calls the tool directly instead of running a frame, so that a test can choose any time.
        const SSceneHelperDrawSet nothing = {};
        Tool->Update({ .TimeMs = timeMs,
                       .StepSeconds = 0.01f,
                       .Overlay16By9 = nothing,
                       .NormalizedOverlay = nothing,
                       .Scene = nullptr });
    }

    CGameCtnEditorTraffic* Tool = nullptr;
};

} // namespace

TEST_F(EditorTraffic, DrawsLanesSideBySide)
{
    // Each E adds one lane to the cursor, which starts with a single one.
    Type("E"), Type("E");
    Draw({ 50, 100, 150 });
    ASSERT_EQ(Lanes().size(), 3u);
    for (u32 i = 0; i < 3; ++i) {
        ASSERT_EQ(Lanes()[i]->GetPointCount(), 3u);
        // The middle lane runs through the clicked place and the others lie 7 m to its sides, so x
        // is 93, 100 and 107.
        EXPECT_NEAR(Lanes()[i]->GetPoint(1).x, 100 + 7 * (float(i) - 1), 0.01f);
        EXPECT_NEAR(Lanes()[i]->GetPoint(1).y, 1, 0.01f);
        EXPECT_NEAR(Lanes()[i]->GetPoint(1).z, 100, 0.01f);
    }
    Type("Q"); // the key Q turns the cursor by 15 degrees
    Point({ 100, 0, 30 });
    // The pointer has moved, and the empty event lets the tool bring its cursors up to date before
    // they are read.
    Editor->OnInputEvent({});
    // The outer lane is 7 m from the centre, so a turn by 15 degrees shifts it by about 1.81 m
    // along z. The absolute value leaves open which way the cursor turns.
    EXPECT_NEAR(std::fabs(Tool->GetLaneCursor(2).z - 30), 7 * std::sin(kPi / 12), 0.01f);
}

TEST_F(EditorTraffic, UndoRemovesTheLastPointInInsertionMode)
{
    const SInputValue undo{ Input("_TextChar"), 151 << 16 };
    Draw({ 50, 100, 150 });
    // Taking the log also empties it, so the checks below see only what happens from here on.
    Editor->TakeLog();
    Type("SPACE");
    Editor->OnInputEvent(undo);
    EXPECT_EQ(Lanes()[0]->GetPointCount(), 2u);
    // An empty log shows that the tool kept the event for itself and the editor's own undo did not
    // run.
    EXPECT_EQ(Editor->TakeLog(), "");
    // Leaves the insertion mode; the same event now reaches the editor's undo.
    Type("SPACE");
    Editor->OnInputEvent(undo);
    EXPECT_EQ(Editor->TakeLog(), "undo,");

    Editor->SetPlaceMode(EPlaceMode::Block);
    Enter(); // opens the traffic editor again: its undo does not remove points that were placed before
    Type("SPACE");
    Editor->OnInputEvent(undo);
    EXPECT_EQ(Editor->TakeLog(), "undo,");
    EXPECT_EQ(Lanes()[0]->GetPointCount(), 2u);
}

TEST_F(EditorTraffic, ClickOnTheFirstPointClosesAllLanesOrNone)
{
    Type("E");
    Draw({ 50, 100, 150 });
    while (Lanes()[1]->GetPointCount() > 1) Lanes()[1]->RemoveLastPoint();
    // The second lane has only its first point left, too few to close. Although the first lane has
    // all three, neither may close, because the current lanes share their key indices.
    Draw({ 50 });
    EXPECT_EQ(Lanes().size(), 2u);
    EXPECT_FALSE(Lanes()[0]->IsClosed() || Lanes()[1]->IsClosed());
    // Gives the second lane its two points back, 7 m beside points 1 and 2 of the first lane.
    for (const float z : { 100.f, 150.f })
        Lanes()[1]->AddPoint(Lanes()[0]->GetPoint(z > 100 ? 2 : 1) + GmVec3{ 7, 0, 0 });
    Draw({ 50 });
    EXPECT_TRUE(Lanes()[0]->IsClosed() && Lanes()[1]->IsClosed());
    Draw({ 200 }); // the lanes are closed now, so these points begin new ones
    // Two closed lanes and two new ones, since the cursor still has two lanes.
    EXPECT_EQ(Lanes().size(), 4u);
    EXPECT_EQ(Lanes()[2]->GetPointCount(), 1u);
}

TEST_F(EditorTraffic, CycleCurrentLaneStartsOverAfterTheLastLane)
{
    // Fills the graph with empty lanes and makes the last ones current. The current lanes are
    // chosen anew when their number changes, so it is set to 1 first; otherwise asking for 2 twice
    // in a row would keep the old choice.
    const auto cycle = [this](u32 laneCount, u32 current) {
        Lanes().clear(), Map->Traffic.Graph->FlowDescriptors.clear();
        for (u32 i = 0; i < laneCount; ++i)
            Map->Traffic.Graph->AddSpline(new CPlugSpline3D, new CPlugTrafficFlowDescriptor);
        Tool->SetCursorNumberOfLanes(1);
        Tool->SetCursorNumberOfLanes(current);
        Tool->CycleCurrentLane();
        return Member<u32>(*Tool, "CurrentGraphSplineBaseIndex");
    };
    // With two current lanes out of five, the group begins at index 3. Each call moves its
    // beginning by one lane, to 4 and then back to 0.
    EXPECT_EQ(cycle(5, 2), 4u);
    Tool->CycleCurrentLane();
    EXPECT_EQ(Member<u32>(*Tool, "CurrentGraphSplineBaseIndex"), 0u);
    // A single lane is not enough for two cursors, so there is no current group to move.
    EXPECT_EQ(cycle(1, 2), CGameCtnEditorTraffic::kNone);
    // The number is kept between 1 and 256 rather than refused.
    for (const auto& [asked, given] : { std::pair(0u, 1u), { 0xFFFFFFFF, 256u } }) {
        Tool->SetCursorNumberOfLanes(asked);
        EXPECT_EQ(Member<u32>(*Tool, "CursorNumberOfLanes"), given);
    }
}

TEST_F(EditorTraffic, CursorSnapsToTheClipsOfBlocks)
{
    const GmNat3 cell{ 1, 2, 1 };
    // 1 m above the bottom of the cell, measured from the floor of the scene.
    const float height = 1 + Map->Grid->CoordToWorld(cell).y;
    WriteMember(*Tool, "EnableClipsMagnetization", true);
    // The pointer is on the floor while the connection is higher up, so the radius has to span
    // this height as well.
    WriteMember(*Tool, "MagnetizationRadius", height + 6);
    WriteMember(*Tool, "CursorVerticalOffset", height);
    for (const bool isGround : { true, false }) {
        CGameCtnBlock* const house =
            Map->Grid->CreateBlock(*Environment.House, { .Coord = cell, .IsGround = isGround });
        ASSERT_TRUE(house);
        // The height cancels out: this point is at y 0, and 1 m in x and 3 m in z away from the
        // connection.
        Point(Map->Grid->CoordToWorld(cell) + GmVec3{ 1, 1 - height, 13 });
        Editor->OnInputEvent({});
        // A connection lies above the bottom of the cell by the cursor's vertical offset, and by
        // AirClipYIncr, 1.5 m, more if the block is in the air.
        const GmVec3 connection = Map->Grid->CoordToWorld(cell) + GmVec3{ 0, height + (isGround ? 0 : 1.5f), 16 };
        EXPECT_NEAR(Length(Tool->GetLaneCursor(0) - connection), 0, 0.01f);
        // Frees the cell for the block of the next round.
        Map->Grid->RemoveBlock(house);
    }
}

TEST_F(EditorTraffic, LanesAreSavedWithTheMapAndEditedAgain)
{
    Draw({ 50, 100, 150, 200 });
    EXPECT_TRUE(Map->IsModified);
    Editor->SetPlaceMode(EPlaceMode::Block);
    const CMwNodRef<CGameCtnChallenge> loaded = new CGameCtnChallenge;
    ASSERT_TRUE(Load(*loaded, Save(*Map)));
    ASSERT_EQ(loaded->Traffic.Graph->Splines.size(), 1u);
    EXPECT_EQ(loaded->Traffic.Graph->Splines[0]->GetPointCount(), 4u);

    // The tool is closed at this point, so entering it again makes it work on the loaded lanes.
    Map->Traffic.Graph = loaded->Traffic.Graph;
    Enter();
    Frame();
    const auto& shown = GetTraffic(*Stage.Game)->ShapedTrajectories;
    ASSERT_EQ(shown.size(), 1u);
    EXPECT_NEAR(shown[0]->Points.back().Pose.Trans.z, 200, 1);
    // Drags a key and returns where it is afterwards. A start beyond z 100 means point 2, any
    // other start point 0.
    const auto drag = [this](float from, float to) {
        Press({ 100, 0, from }, "_MouseButLeft");
        Point({ 120, 0, to });
        Editor->OnInputEvent({});
        Press({ 120, 0, to }, "_MouseButLeft", false);
        return Lanes()[0]->GetPoint(from > 100 ? 2 : 0);
    };
    EXPECT_NEAR(drag(150, 160).x, 120, 0.01f);
    // EnableSplinesBoundariesEdition is false by default, so the first point keeps its x of 100.
    EXPECT_NEAR(drag(50, 40).x, 100, 0.01f) << "ends stay";
}

TEST_F(EditorTraffic, PreviewCarsFollowTheLanesAndAreRemovedAfterwards)
{
    // Closes the tool before counting, so that the numbers from before and after the preview can
    // be compared. The frames let the scene finish its changes.
    const auto countMobils = [this] {
        Editor->SetPlaceMode(EPlaceMode::Block);
        Frames(2);
        return Stage.Scene->Mobils.size();
    };
    const size_t mobilCount = countMobils();
    Enter();
    Draw({ 50, 100, 150, 200 });
    Tool->StartTrafficPreview();
    CSceneMgrTrafficPhy& traffic = *GetTraffic(*Stage.Game);
    const CMwNodRef<CSceneVehicleCar> car = traffic.VehiclePhyModel;
    ASSERT_TRUE(car);
    // A second call has to keep the car model that is already there.
    EnsureTrafficCar(*Stage.Game, *App, traffic);
    EXPECT_EQ(traffic.VehiclePhyModel, car);
    ASSERT_FALSE(traffic.GetElements().empty());
    for (int i = 0; i < 20; ++i) {
        const GmVec3 before = traffic.GetElements()[0]->Pose.Trans;
        Frames(10);
        const GmVec3 now = traffic.GetElements()[0]->Pose.Trans;
        EXPECT_NEAR(now.x, 100, 0.5f);
        // When a car starts the lane over, its z drops; such a round says nothing about the speed
        // and is left out.
        if (now.z > before.z) EXPECT_NEAR(now.z - before.z, 5, 1); // a tenth of a second at 50 m/s
    }
    EXPECT_GE(Stage.Scene->Mobils.size(), mobilCount + traffic.GetElements().size());
    Editor->Suspend();
    EXPECT_FALSE(Stage.Scene->GetManager<CSceneMgrTrafficVis>()) << "a picture of the map shows no cars";
    EXPECT_TRUE(Stage.Scene->Helpers.ExtraHelpers.empty()) << "and no lanes";
    Editor->Resume();
    // Suspending takes the cars and lanes out of the scene, but the tool has to be there again
    // after resuming.
    ASSERT_TRUE(Editor->EditorTraffic);
    EXPECT_EQ(countMobils(), mobilCount);
    EXPECT_FALSE(GetTraffic(*Stage.Game));
    EXPECT_FALSE(Stage.Scene->GetManager<CSceneMgrTrafficVis>());
    EXPECT_TRUE(Stage.Scene->Helpers.ExtraHelpers.empty());
    EXPECT_EQ(Stage.Game->GetMgrCollision()->UpdateDiscrete(), 0u);
    // Only looks that nobody holds are dropped, so a count of 0 shows that no car has kept one.
    App->MobilFactory->Looks.RemoveUnused();
    EXPECT_EQ(App->MobilFactory->Looks.GetCount(), 0u);
}

TEST_F(EditorTraffic, LanesThatUndoTakesAwayAreNotSeenAnyMore)
{
    App->UndoStack->Reset();
    // The qualified name bypasses the override of the test's editor, so a real state without lanes
    // is saved for the undo to return to.
    Editor->CGameCtnEditorCommon::AutoSave();
    {
        // The recorder's scope ends before the second save.
        const CMapExtrasRecorder ofMacroblock(Editor->Map);
        Draw({ 50, 100, 150 });
    }
    Editor->CGameCtnEditorCommon::AutoSave();
    const auto countShown = [&] {
        Frames(2);
        return GetTraffic(*Stage.Game)->ShapedTrajectories.size();
    };
    EXPECT_EQ(countShown(), 1u);
    // The tool stays open here and has to notice by itself that the map's lanes have changed.
    Editor->CGameCtnEditorCommon::UndoRedo(true);
    EXPECT_EQ(countShown(), 0u);
}

TEST_F(EditorTraffic, PreviewHidesAllControlsButItsStopButton)
{
    // The fixture has opened the tool without a screen. It is closed here and entered again once
    // FrameRoot is set, so that it finds its buttons when it starts.
    Editor->SetPlaceMode(EPlaceMode::Block);
    Engines.RegisterEngine(std::make_unique<CSceneEngine>());
    const auto screen = NewEditorScreen("Button ButtonSave Frame FrameInventories { Button Icon } Frame FrameTraffic { "
                                        "Button ButtonStartTrafficPreview Button ButtonStopTrafficPreview }");
    Editor->FrameRoot = static_cast<CControlContainer*>(screen->GetInterfaceRoot());
    Enter();
    const auto list = [this] {
        std::string shown;
        for (const char* name : { "ButtonSave", "FrameInventories", "FrameTraffic", "ButtonStartTrafficPreview",
                                  "ButtonStopTrafficPreview" })
            if (FindControlByName(Editor->FrameRoot.Get(), name)->GetIsVisible()) (shown += name) += ' ';
        return shown;
    };
    const auto click = [this](const char* button) { FindControlByName(Editor->FrameRoot.Get(), button)->OnAction(); };
    const std::string before = list();
    EXPECT_EQ(before, "ButtonSave FrameInventories FrameTraffic ButtonStartTrafficPreview ");
    click("ButtonStartTrafficPreview");
    // FrameTraffic stays because it contains the stop button; a hidden frame would hide the button
    // too.
    EXPECT_EQ(list(), "FrameTraffic ButtonStopTrafficPreview ");
    click("ButtonStopTrafficPreview");
    EXPECT_EQ(list(), before);
    Editor->SetPlaceMode(EPlaceMode::Block);
    click("ButtonStartTrafficPreview"); // the traffic editor is closed, so the button does nothing
    EXPECT_EQ(list(), before);
}

TEST_F(EditorTraffic, PreviewRunsDespiteTimeOverflowOrInvalidPeriod)
{
    Draw({ 50, 200 });
    // A step of 0 would never catch up with the time, and NaN fails every comparison, so the
    // preview must not use either as it is.
    for (const float period : { 0.01f, 0.f, std::numeric_limits<float>::quiet_NaN() }) {
        WriteMember(*Tool, "PhyPeriod", period);
        // At 300,000,000 ms, neighbouring floats are 32 ms apart, too coarse for frame times. The
        // second value wraps around: 0xFFFFFFF0 + 100 gives 84.
        for (const u32 time : { 300'000'000u, 0xFFFFFFF0u }) {
            Update(time);
            Tool->StartTrafficPreview();
            const GmVec3 before = GetTraffic(*Stage.Game)->GetElements()[0]->Pose.Trans;
            Update(time + 100);
            EXPECT_GT(Length(GetTraffic(*Stage.Game)->GetElements()[0]->Pose.Trans - before), 3) << period << time;
            Tool->StopTrafficPreview();
        }
    }
}

TEST_F(EditorTraffic, NewTrafficElementGetsItsOwnZone)
{
    const CMwNodRef<CGameCtnObjectInfo> boat = new CGameCtnObjectInfo;
    boat->Ident = SMapEnvironment::Ident(CMwId("Boat"));
    Editor->OnArticleChosen(); // the user has not chosen an object yet, and a message says so
    Editor->SelectTrafficObjectModel(boat.Get());
    Tool->NewTrafficElement();
    // The object has no traffic parameters yet, so nothing is added.
    EXPECT_TRUE(Map->Traffic.ElemDescs.empty());
    boat->TrafficParams = new CPlugTrafficObjectParams;
    boat->TrafficParams->TrafficPathType = CPlugTrafficObjectParams::SquaresZone;
    for (int i = 0; i < 2; ++i) Tool->NewTrafficElement();
    ASSERT_EQ(Map->Traffic.ZoneSquares.size(), 1u) << "an empty one makes room";
    // the second and the third square lie outside the map
    Map->Traffic.ZoneSquares[0]->Squares = { { 1, 2, 3 }, { 0xFFFFFFFF, 0, 0 }, { 7, 15, 8 } };
    // The zone now has squares, so it stays and the new element gets index 1.
    Tool->NewTrafficElement();
    ASSERT_EQ(Map->Traffic.ElemDescs.size(), 2u);
    EXPECT_EQ(Tool->GetCurrentElement(), 1u);
    // Index 7 is past the end and gives the last element, 1, not the 0 selected just before; kNone
    // clears the selection.
    for (const auto& [asked, selected] : { std::pair(0u, 0u), { 7u, 1u }, { Tool->kNone, Tool->kNone } }) {
        Tool->SelectZone(asked);
        EXPECT_EQ(Tool->GetCurrentElement(), selected);
    }
}
