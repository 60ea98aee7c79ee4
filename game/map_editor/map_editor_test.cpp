/*
 * Drives the map editor with simulated input and checks the modes, cursor, camera, scene and log
 * that result. Most cases run on a fixture built on a shared stage, and stub tools, screens and
 * pads replace real parts where a case must count or steer them. Input goes in through Tell, Do or
 * Click and takes effect as frames run; a few cases call OnInputEvent directly to control what
 * happens between two events. The log holds one word with a comma for an action, and TakeLog
 * empties it, so a case discards earlier entries before the part that it measures.
 */
#include "game/cameras/game_camera.h"
#include "game/map/decoration/decoration.h"
#include "game/map/macroblock/macro_block_info.h"
#include "hms/item.h"
#include "hms/zone.h"
#include "input/device.h"
#include "tests/application.h"
#include "tests/fixtures.h"
#include "tests/game_stage.h"
#include "tests/map_editor.h"
#include "tests/menus.h"

#include <gtest/gtest.h>
#include <random>

namespace {

using enum EMapAction;

// The test framework builds a new object of this type for each TEST_F, so a case can change
// members of the stage without putting them back for the next one.
struct MapEditor : testing::Test, SMapEditorStage {
    using SMapEditorStage::SMapEditorStage;
};

// A tool that does nothing. `count` tells how many of these tools are running.
class CTestTool : public CMapEditorTool {
public:
    explicit CTestTool(int& count) : Count(count) {}
    void Start(CGameCtnEditorCommon&) override { ++Count; }
    void Stop() override { --Count; }
    void Update(const SEditorHelperDrawContext&) override {}
    bool OnInputEvent(const SInputValue&) override { return false; }
    // Refers to a counter in the test, which must outlive the tool. Several tools can share one
    // counter, and a Start without its Stop leaves it above zero.
    int& Count;
};

// A screen whose inventories have one model.
class CTestScreen : public CMapEditorScreen {
public:
    explicit CTestScreen(CGameCtnCollector* model) : Model(model) {}
    void Init(CGameCtnEditorCommon&) override {}
    void SetShown(bool isShown) override { IsShown = isShown; }
    void Update() override {}
    void OnModesChanged() override {}
    void OnValidationChanged() override {}
    bool OnInputEvent(const SInputValue&) override { return false; }
    bool HasFocus() const override { return false; }
    bool IsDialogShown() const override { return HasDialog; }
    void ToggleBlockRotation() override {}
    bool HasArticles(EInventory) const override { return true; }
    // The page is ignored and the same model comes back for each, so the caller has to cast it to
    // the kind that the page needs, as SyncModelFromInterface does.
    CMwNodRef<CGameCtnCollector> GetSelectedModel(EInventory) const override { return Model; }
    void SelectFirstArticle(EInventory) override {}
    void ChooseRow(u32) override {}
    void CloseDirectoryOrDeselect() override {}
    bool ChangeStock(bool) override { return true; }
    void OnArticlesChanged() override {}
    CControlFrame* GetPluginFrame() const override { return nullptr; }
    void ShowPlugins(const CFastBuffer<CMwNodRef<CGameCtnArticle>>&) override {}
    void MarkPlugin(const CFastStringInt&, bool) override {}
    void ShowPluginToEdit(const CFastStringInt&) override {}

    const CMwNodRef<CGameCtnCollector> Model;
    // IsShown records the last call of SetShown. HasDialog is set by the test itself to pretend
    // that the screen has opened a dialog.
    bool IsShown = false, HasDialog = false;
};

// A pad without hardware. Its objects stay at 0 and polling succeeds, so a test can vary the model
// id alone.
class CTestPad : public CInputDevice {
public:
    CTestPad(CInputPort& port, const char* model) : CInputDevice(port) { DeviceModelId = CMwId::FromUniqueName(model); }
    EInputDeviceKind GetKind() const override { return EInputDeviceKind::Pad; }
    u32 GetObjectCount() const override { return 32; }
    SInputObjectInfo GetObjectInfo(u32 index) const override { return { EInputObjectKind::Button, index }; }
    u32 FindObject(EInputObjectKind kind, u32 number) const override
    {
        // A button keeps its own number and another kind lands at 16 plus its value, so kind 3
        // would give 19. The first sixteen buttons therefore share no index with another kind.
        return kind == EInputObjectKind::Button ? number : 16 + u32(kind);
    }
    void ReadHardwareCurState() override {}
    u32 GetObjectState(u32) const override { return 0; }
    bool Acquire() override { return true; }
    void Release() override {}
    bool PollHardware(u32, bool) override { return true; }
};

CMwNodRef<CGameMenu> NewDialog() { return NewMenu("FrameA: Button ButtonOk"); }

} // namespace

TEST(MapEditorActions, KeepTheirNumbersAndTheOrderOfTheirKeys)
{
    // Plain numbers are used here on purpose: with the enumerators, the check would still pass
    // after somebody had renumbered the actions.
    EXPECT_EQ(GetInput(EMapAction(31))->Name, "Set Challenge Type");
    EXPECT_EQ(GetInput(EMapAction(81))->Name, "Redo");
    EXPECT_EQ(FindMapAction(GetInput(Redo)), Redo);
    // Count doubles as the answer for an input that belongs to no action, so callers must test for
    // it before they use the result as an action.
    EXPECT_EQ(FindMapAction(Input("_Up")), Count);

    SGameProgram program;
    CInputPort& port = *program.Input;
    // Builds a new action map at each call, so devices connected since the last call are included.
    // The auto return type copies the bindings, which lets them outlive the temporary map.
    const auto getBindings = [&port](EInputDeviceKind kind, bool isSimple) {
        return CreateMapActionMap(port, isSimple)->Bindings[port.FindDeviceByKind(kind, 0).Index];
    };
    // Recordings of the user's inputs number the actions in the order of the bindings, so this order must not change.
    EXPECT_EQ(getBindings(EInputDeviceKind::Keyboard, false).at(50).Input, GetInput(DebutTest));
    EXPECT_EQ(getBindings(EInputDeviceKind::Keyboard, true).at(32).Input, GetInput(EraserMode));
    // Default keys depend on the model of the pad: the listed model gets 14 bindings and an
    // unknown one gets none.
    for (const auto& [model, keys] : { std::pair("b300044f-0000-0000-0000-504944564944", 14u), { "another", 0u } }) {
        port.ConnectedDevices.emplace_back(new CTestPad(port, model));
        EXPECT_EQ(getBindings(EInputDeviceKind::Pad, false).size(), keys);
        // The pad must go before the next pass. Otherwise two pads would be connected, and the
        // lookup of pad 0 could find the former one.
        port.ConnectedDevices.pop_back();
    }
}

TEST(MapEditorStart, CursorStartsInTheMapIfTheGivenCellIsOutside)
{
    SMapEditorStage stage({ 48, 40, 48 }, 9);
    // Cells of a map 48 wide run from 0 to 47, so an x of 48 is the first one outside. The other
    // two coordinates are valid, which shows that one bad coordinate is enough to reject the cell.
    stage.Open(new CTestMapEditor, SGameCtnEditorSetup{ .Camera = {}, .Coord = { 48, 1, 1 } });
    // The fallback is the middle of the map, 48 / 2 = 24 in x and z, and one level above the 9
    // given to the stage.
    EXPECT_EQ(stage.GetCell(), (GmNat3{ 24, 10, 24 }));
    const SCameraOrbitalKey view = stage.Editor->OrbitalCameraControl->GetOrbitKey();
    EXPECT_FLOAT_EQ(view.Distance, 300);
    // The setup has an empty camera, so these are the default values. The pitch is in radians and
    // equals 58.5 degrees.
    EXPECT_FLOAT_EQ(view.Pitch, 1.0210176f);
}

TEST(MapEditorStart, CursorStartsInMapsLowerThanTheirGround)
{
    SMapEditorStage stage({ 8, 2, 8 }, 5);
    // One level above 5 would be 6, but a map of height 2 has only the levels 0 and 1, so the
    // cursor is held at 1.
    EXPECT_EQ(stage.GetCell(), (GmNat3{ 4, 1, 4 }));
}

TEST_F(MapEditor, HeldKeysRepeatAtAnyFrameRate)
{
    // The repeat must depend on elapsed time and not on the number of frames. About 24 moves a
    // second mean three in one frame at 8 frames a second, but one in two or three frames at 60.
    for (const u32 rate : { 8u, 30u, 60u }) {
        Open(new CTestMapEditor);
        Core->SetFixedFrameRate(true, rate);
        const GmNat3 start = { 4, 2, 0 };
        Editor->GetCursor()->Place.Coord = Editor->LastCursorCoord = start;
        Tell(CursorUp);
        // This frame takes in the key press. Its move is logged before the count starts, or with
        // the first counted frame, which the tolerance below allows for.
        Frame();
        u32 moves = 0;
        for (u32 i = 0; i < rate; ++i) {
            Frame();
            // Each logged action ends with a comma, so counting commas also counts several moves
            // made within one slow frame.
            moves += u32(std::ranges::count(Editor->TakeLog(), ','));
            // Putting the cursor back after each frame keeps it away from the end of the map,
            // where further moves would stop and the count would come out too low.
            Editor->GetCursor()->Place.Coord = Editor->LastCursorCoord = start;
        }
        // The loop runs as many frames as there are in a second, so this accepts 22 to 26 moves a
        // second.
        EXPECT_NEAR(moves, 24, 2) << rate;
        Tell(CursorUp, false);
        Frames(2);
        // The release may need a frame to arrive, so moves up to this point are thrown away. From
        // here on, a single entry means that the key still repeats.
        Editor->TakeLog();
        Frames(60);
        EXPECT_EQ(Editor->TakeLog(), "");
    }
}

TEST_F(MapEditor, OpeningADialogReleasesHeldKeys)
{
    for (const EMapAction key : { CursorUp, CursorPlace }) Tell(key);
    Frames(2);
    // Makes sure that the key really was held; without this, the later check that it is released
    // would prove nothing.
    EXPECT_TRUE(Editor->GetInputs().IsPlaceKeyHeld);
    const CMwNodRef<CGameMenu> dialog = NewDialog();
    App->ShowMenu(dialog.Get(), false);
    Frames(50);
    Editor->TakeLog();
    // Taken after the dialog has been open for a while, so a move made before it opened does not
    // count as a failure.
    const GmNat3 cell = GetCell();
    // These releases arrive while the dialog has the input. The editor must already have let go of
    // the keys by itself, or the cursor would run on after the dialog closes.
    for (const EMapAction key : { CursorUp, CursorPlace }) Tell(key, false);
    Tell(Input("_MouseButLeft")); // a click that is meant for the dialog
    Frame();
    App->HideMenu(dialog.Get(), false);
    // Fifty frames give a key that is wrongly still held enough time to repeat and show up in the
    // log or the cell.
    Frames(50);
    EXPECT_FALSE(Editor->GetInputs().IsPlaceKeyHeld);
    EXPECT_EQ(Editor->TakeLog(), "");
    EXPECT_EQ(GetCell(), cell);
}

// If a dialog opens while the user holds the key of an edit mode, the mode ends. If the place mode changes while the
// user drags the camera, the drag ends.
TEST_F(MapEditor, DialogEndsAHeldModeAndModeChangeEndsADrag)
{
    // Only the press is sent. The eraser lasts as long as its key is held, and the test sends no
    // release, so the dialog alone must end the mode.
    Do({ { GetInput(EraserMode), 1 } });
    EXPECT_EQ(Editor->GetModes().Edit, EEditMode::Erase);
    const CMwNodRef<CGameMenu> dialog = NewDialog();
    App->ShowMenu(dialog.Get(), false);
    Frames(2);
    App->HideMenu(dialog.Get(), false);
    Frames(3);
    EXPECT_EQ(Editor->GetModes().Edit, EEditMode::Place);

    // With free look on, the left button drags the camera instead of placing a block.
    Do({ { GetInput(ToggleFreeLook), 1 }, { Input("_MouseButLeft"), 1 } });
    EXPECT_TRUE(Editor->OrbitalCameraControl->IsDragging());
    // The mode changes while the button is still down, and the release follows. If the drag
    // outlived the change, the next press would go to the camera and "place," would be missing
    // from the log.
    Do({ { GetInput(ModeTerraforming), 1 }, { Input("_MouseButLeft"), 0 } });
    EXPECT_EQ(Do({ { Input("_MouseButLeft"), 1 } }), "place,");
}

TEST_F(MapEditor, EraserEndsIfItsKeyIsReleasedDuringFreeLook)
{
    // The second pass releases the eraser key first, so that release arrives while free look is
    // still on. It must be handled there, or the eraser would stay on without a held key.
    for (const bool isPressed : { true, false })
        Do({ { GetInput(EraserMode), isPressed }, { GetInput(ToggleFreeLook), isPressed } });
    EXPECT_EQ(Editor->GetModes().Edit, EEditMode::Place);
}

TEST_F(MapEditor, ScreenChoosesTheModelAndItsDialogsTakeTheInputs)
{
    const CMwNodRef<CTestMapEditor> editor = new CTestMapEditor;
    const CMwNodRef<CTestScreen> screen = new CTestScreen(Environment.House.Get());
    // The editor asks this table for its parts by class id, so the entry must exist before Open.
    // The function returns the screen that the test holds, which lets the test read and change it
    // later.
    editor->Parts[ClassIdOf<CGameCtnEditorCommonInterface>] = [&]() -> CMwNodRef<CMwNod> { return screen.Get(); };
    Open(editor);
    EXPECT_TRUE(screen->IsShown);
    EXPECT_EQ(editor->GetCurrentArticle(), Environment.House.Get());
    editor->SetPlaceMode(EPlaceMode::Skin);
    // Going to skin mode clears the current block, and coming back to block mode takes it from the
    // screen's selection again.
    EXPECT_FALSE(editor->CurrentBlockInfo);
    editor->SetPlaceMode(EPlaceMode::Block);
    EXPECT_EQ(editor->GetCurrentArticle(), Environment.House.Get());

    // The place key is held before the dialog appears, so the check below shows that the dialog
    // releases it.
    Do({ { GetInput(CursorPlace), 1 } });
    screen->HasDialog = true;
    Frames(2);
    EXPECT_FALSE(editor->GetInputs().IsPlaceKeyHeld);
    // While the screen shows a dialog, the port uses the inputs of menus, so keys and clicks do
    // not reach the editor's own actions.
    EXPECT_EQ(Port->CurrentActionMap, Port->MenuInputsMap);
    EXPECT_EQ(Do({ { Input("_MouseButLeft"), 1 } }), "") << "it was meant for the dialog";
    editor->SetStatus(EEditorStatus::Save);
    EXPECT_FALSE(screen->IsShown);
}

TEST_F(MapEditor, KeysMoveTheCursorRelativeToTheCamera)
{
    SCameraOrbitalKey view = Editor->OrbitalCameraControl->GetOrbitKey();
    // The view is turned by a quarter, so "up" now lowers x from 5 to 4 and leaves z at 5. Moving
    // along a fixed axis of the map would fail here.
    view.Yaw = -kPi / 2;
    Editor->OrbitalCameraControl->SetFromOrbitKey(view);
    Editor->GetCursor()->Place.Coord = Editor->LastCursorCoord = { 5, 1, 5 };
    EXPECT_EQ(Do({ { GetInput(CursorUp), 1 }, { GetInput(CursorUp), 0 } }), "move,");
    EXPECT_EQ(GetCell(), (GmNat3{ 4, 1, 5 }));

    // A reference, so it shows the current direction after each of the turns below.
    const SGameCtnAngleSteps& yaw = Editor->GetCursor()->Place.Yaw;
    const auto turn = [&](EMapAction action) { Do({ { GetInput(action), 1 }, { GetInput(action), 0 } }); };
    // Six slight turns make a quarter, so one is 15 degrees. Another 18 make 24 in all, a full
    // circle, and the direction must return to exactly zero with no steps left over.
    for (int i = 0; i < 6; ++i) turn(CursorTurnCCWSlightly);
    EXPECT_EQ(yaw, (SGameCtnAngleSteps{ kWest, 0 }));
    for (int i = 0; i < 18; ++i) turn(CursorTurnCCWSlightly);
    EXPECT_EQ(yaw, SGameCtnAngleSteps());
    turn(CursorTurnCCWSlightly);
    // From 15 degrees counterclockwise, a turn clockwise goes back to 0. Adding a whole quarter
    // would instead end 75 degrees on the other side.
    turn(CursorTurnCW);
    EXPECT_EQ(yaw, SGameCtnAngleSteps()) << "first to the quarter that it has passed";
}

TEST_F(MapEditor, ClicksPlaceAndTheWheelRaisesOrLowersTheCursor)
{
    std::string placed;
    for (int i = 0; i < 10; ++i) {
        // Odd passes send a double click as the press, as happens with fast clicking. It must
        // place a block like a plain press, while the release is that of the left button in both
        // cases.
        const SInputDesc* const press = i % 2 ? Input("_MouseDoubleClick") : Input("_MouseButLeft");
        placed += Do({ { press, 1 }, { Input("_MouseButLeft"), 0 } });
        Frames(15);
    }
    EXPECT_EQ(placed, "place,place,place,place,place,place,place,place,place,place,");

    const struct {
        float Way;
        const char* Log;
    } notches[] = { { -0.005f, "" }, { -0.02f, "lower," }, { 0.02f, "raise," } };
    for (const auto& [way, log] : notches) EXPECT_EQ(Do({ RealInput(GetInput(CursorMoveY), way) }), log);
}

// Clicks also count near the border of the view.
TEST_F(MapEditor, ClicksPlaceBlocksEvenNearTheViewBorder)
{
    Mouse->IsInsideWindow = true;
    for (const GmVec2 place : { GmVec2{ 0, -0.75f }, { 0.6f, 0.6f }, { 0.8f, 0 }, { 0, 0.75f } }) {
        Mouse->PosInViewport = place;
        // Changing the position alone sends no input. This one tells the editor that the mouse has
        // moved, and the frames after it give the cursor time to follow.
        Tell(Input("_MouseX"));
        Frames(20);
        // Searches the log instead of comparing it, since the cursor may also move near the border
        // and add entries of its own.
        EXPECT_NE(Do({ { Input("_MouseButLeft"), 1 }, { Input("_MouseButLeft"), 0 } }).find("place,"),
                  std::string::npos)
            << place.x << ' ' << place.y;
    }
}

// The map scrolls only while the mouse is at the very border of the view. Otherwise, a cell near the border would move
// away while the user tries to reach it.
TEST_F(MapEditor, ScrollsOnlyWithTheMouseAtTheViewBorder)
{
    Mouse->IsInsideWindow = true;
    // An x of 0.9 is close to the right border but must leave the camera alone, while 0.99 counts
    // as being at the border.
    for (const auto& [x, scrolls] : { std::pair(0.9f, false), { 0.99f, true } }) {
        // Reads the target anew and returns a copy, so the position before the frames can be
        // compared with the one after them.
        const auto getTarget = [&] { return Member<GmVec3>(*Editor->OrbitalCameraControl, "TargetedPosition"); };
        const GmVec3 before = getTarget();
        Mouse->PosInViewport = { x, 0 };
        Tell(Input("_MouseX"));
        Frames(20);
        EXPECT_EQ(getTarget() != before, scrolls) << x;
    }
}

TEST_F(MapEditor, PlainLetterShortcutsAreIgnoredWithCtrl)
{
    // The input of SelectMode is the Ctrl key. It stays down across both letters, so neither of
    // them may act as the shortcut that it is on its own.
    Tell(SelectMode);
    Do({ { GetInput(UndergroundMode), 1 }, { GetInput(UndergroundMode), 0 } });
    Do({ { GetInput(ModeCopyPaste), 1 }, { GetInput(ModeCopyPaste), 0 } });
    Tell(SelectMode, false);
    EXPECT_FALSE(Editor->IsUnderground);
    EXPECT_EQ(Editor->GetModes().Place, EPlaceMode::Block);
}

TEST_F(MapEditor, PickingTwiceQuicklyCentresThePickedBlock)
{
    // The rest of the test picks this house, so it stops here if the block cannot be created.
    ASSERT_TRUE(Map->Grid->CreateBlock(*Environment.House, { .Coord = { 1, 2, 1 }, .Dir = kNorth, .IsGround = true }));
    SGameStage stage;
    CRecordingViewport viewport; // a viewport in which the house lies under the mouse
    App->Viewport = &viewport;
    // The picker returns this fixed result, so both clicks hit the house without rendering a
    // scene.
    viewport.Picker->Result.Corpus = stage.Mobil->Item->GetCorpora()[0];
    viewport.Picker->Result.PickPosZ = Map->Grid->CoordToWorld({ 1, 2, 1 });
    // The limit for a second pick is inclusive: after 500 ms it still centres the block, after 501
    // ms it counts as a new first pick.
    for (const auto& [pauseMs, isCentred] : { std::pair(500u, true), { 501u, false } }) {
        Open(new CTestMapEditor);
        Editor->SetEditMode(EEditMode::Pick, false);
        // A level that differs from the house's level 2, so the check can tell whether the cursor
        // was moved to the block.
        Editor->CursorLevel = 7;
        Editor->OnInputEvent({ Input("_MouseButLeft"), 1 });
        Editor->OnInputEvent({ Input("_MouseButLeft"), 0 });
        // Events go directly to the editor, so this one frame is the only time that passes between
        // the clicks. Its length is the pause under test.
        Core->SetFixedStep(true, pauseMs);
        Frame();
        Core->SetFixedStep(true, 10);
        Editor->OnInputEvent({ Input("_MouseButLeft"), 1 });
        EXPECT_EQ(Editor->CursorLevel, isCentred ? 2u : 7u) << pauseMs;
    }
}

TEST_F(MapEditor, CancellingQuitKeepsTheModeAndItsTool)
{
    int tools = 0;
    // The functions are stored after the editor has opened, which is early enough because a tool
    // is created when its mode is chosen.
    for (const u32 classId : { ClassIdOf<CGameCtnEditorDecals>, ClassIdOf<CGameCtnEditorTraffic> })
        Editor->Parts[classId] = [&tools]() -> CMwNodRef<CMwNod> { return new CTestTool(tools); };
    for (const EPlaceMode mode : { EPlaceMode::Decals, EPlaceMode::Traffic, EPlaceMode::CopyPaste }) {
        Editor->SetPlaceMode(mode);
        // Copy-paste has several edit modes. One that is not its first is chosen, so falling back
        // to the first one would be noticed.
        if (mode == EPlaceMode::CopyPaste) Editor->SetEditMode(EEditMode::SelectionRemove, false);
        const EEditMode editMode = Editor->GetModes().Edit;
        const int toolCount = tools;
        const auto getTools = [&] { return std::pair(Editor->EditorDecals.Nod(), Editor->EditorTraffic.Nod()); };
        const auto former = getTools();
        Editor->Quit();
        // A false result means that the editor's run has ended. Start then runs the same editor
        // again.
        EXPECT_FALSE(EditorRun.Resume());
        Start(); // the user has answered "No" to leaving
        // Compares the tool objects themselves: a new tool of the same class would pass a check of
        // the mode but would have lost its state.
        EXPECT_EQ(getTools(), former) << "with all that they hold";
        EXPECT_EQ(Editor->GetModes().Place, mode);
        EXPECT_EQ(Editor->GetModes().Edit, editMode);
        EXPECT_EQ(tools, toolCount);
        // The comparison gives 1 for decals and traffic and 0 for copy-paste. The count of 1 in
        // traffic mode also shows that the decal tool was stopped before.
        EXPECT_EQ(toolCount, mode != EPlaceMode::CopyPaste);
    }
    Editor->SetPlaceMode(EPlaceMode::Test);
    // In test mode, the menu key leads back to the blocks instead of leaving the editor, so the
    // status stays as it is.
    Do({ { GetInput(Menu), 1 } });
    EXPECT_EQ(Editor->GetModes().Place, EPlaceMode::Block);
    EXPECT_EQ(Editor->GetStatus(), EEditorStatus::Running);
}

TEST_F(MapEditor, MacroblocksStayAsTheyAreWhenChosen)
{
    const CMwNodRef<CGameCtnMacroBlockInfo> macroBlock = new CGameCtnMacroBlockInfo;
    macroBlock->Blocks = { { .Ident = Environment.House->Ident, .IsGround = true } };
    macroBlock->AutoTerrains.push_back(new CGameCtnAutoTerrain);
    macroBlock->AutoTerrains[0]->CreateGenealogy(CMwId("Grass"), 0, kNorth);
    Editor->SelectMacroblockModel(macroBlock.Get());
    EXPECT_EQ(Editor->CurrentMacroBlockInfo, macroBlock);
    // Choosing a macroblock must not alter it. The terrain entry added above would be lost or
    // doubled if the editor prepared the model in place.
    EXPECT_EQ(macroBlock->AutoTerrains.size(), 1u);

    // The refusal below shows a message, which needs a menu with a label and a button.
    App->BasicDialogs->Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk");
    const CMwNodRef<CGameCtnMacroBlockInfo> lamps = new CGameCtnMacroBlockInfo;
    // The catalogue has no such item, so the macroblock is refused as a whole and the message
    // lists the item.
    lamps->Items = { { .Ident = Environment.Ident(CMwId("Lamp")) } };
    Editor->SelectMacroblockModel(lamps.Get());
    EXPECT_FALSE(Editor->CurrentMacroBlockInfo);
    EXPECT_TRUE(App->BasicDialogs->IsDialogShown()) << "what is missing has a name";
}

// "Z" is the key of the view from below, and Ctrl + Z undoes.
TEST_F(MapEditor, UndoDoesNotChangeTheView)
{
    // One press of Ctrl + Z arrives as two inputs: a character, which undoes, and the key, which
    // by itself switches the view. The key must be ignored when it belongs to the shortcut.
    const SInputValue control = { GetInput(SelectMode), 1 }, undo = { Input("_TextChar"), 151 << 16 },
                      underground = { GetInput(UndergroundMode), 1 }, release = { GetInput(SelectMode), 0 };
    EXPECT_EQ(Do({ control, undo, underground }), "undo,");
    EXPECT_FALSE(Editor->IsUnderground);
    // Ctrl is still held from the line before and is released last, so looking at its state only
    // at the end of the frame would miss the shortcut.
    EXPECT_EQ(Do({ undo, underground, release }), "undo,");
    EXPECT_FALSE(Editor->IsUnderground) << "the key was released within the same slow frame";
    EXPECT_EQ(Do({ control, undo, underground, release }), "undo,");
    EXPECT_FALSE(Editor->IsUnderground);
    // This action lies on the right Ctrl key. It is released separately below, so that it does not
    // affect the last case.
    const SInputValue rightControl = { GetInput(CursorTurnCW), 1 };
    Do({ rightControl, undo, underground });
    EXPECT_FALSE(Editor->IsUnderground) << "the right key is also part of shortcuts";
    Do({ { rightControl.Input, 0 } });
    // Here Ctrl is up again before the letter comes, so the letter is a plain shortcut and the
    // view does change.
    Do({ control, release, underground });
    EXPECT_TRUE(Editor->IsUnderground);
}

TEST_F(MapEditor, UndergroundModeChangesWhichObjectsAreHidden)
{
    const SGameStage stage;
    Editor->GameScene = stage.Game.Get();
    CRecordingViewport viewport;
    App->Viewport = &viewport;
    const GmColor sky{ 0.5f, 0.6f, 0.7f };
    stage.Scene->SetCameraClearColor(sky);
    const auto getHidden = [&] {
        // Other bits of the mask are left out, so the test depends only on the two that the mode
        // swaps.
        return stage.Scene->GetDefaultZone()->ItemFilter.Mask & (kVIdHideWhenUnderground | kVIdHideWhenOverground);
    };
    Editor->SetUnderground(true);
    EXPECT_EQ(getHidden(), kVIdHideWhenUnderground);
    EXPECT_NE(viewport.CameraClearDesc.ClearColor, sky);
    Editor->SetUnderground(false);
    EXPECT_EQ(getHidden(), kVIdHideWhenOverground);
    // The colour of the scene must come back exactly, so the editor has to keep it while the
    // underground colour is in use.
    EXPECT_EQ(viewport.CameraClearDesc.ClearColor, sky);
    // The scene and the viewport are local to this test, so the pointers to them are cleared
    // before they are destroyed.
    Editor->GameScene = nullptr;
    App->Viewport = nullptr;
}

TEST_F(MapEditor, EditModesFollowTheirButtons)
{
    const auto press = [this](const char* button) {
        Click(button);
        return Editor->GetModes();
    };
    Editor->SetPlaceMode(EPlaceMode::CopyPaste);
    EXPECT_EQ(Editor->GetModes().Edit, EEditMode::SelectionAdd) << "there is nothing to paste";
    EXPECT_EQ(press("ButtonSelectionBoxAddModeOnClick").Edit, EEditMode::SelectionAdd);
    const SMapEditorModes erasing = press("ButtonEraserModeOnClick");
    EXPECT_EQ(erasing.Edit, EEditMode::Erase);
    // Erasing from copy-paste also leaves that mode for the blocks. A second click on the same
    // button then turns the eraser off.
    EXPECT_EQ(erasing.Place, EPlaceMode::Block);
    EXPECT_EQ(press("ButtonEraserModeOnClick").Edit, EEditMode::Place);
}

TEST_F(MapEditor, ValidationDoesNotSaveTheMap)
{
    // Set by hand, so that the last check can tell whether validation has saved the map and
    // cleared the flag.
    Map->IsModified = true;
    Do({ { GetInput(Validate), 1 } });
    EXPECT_EQ(Editor->GetStatus(), EEditorStatus::Running) << "without a start there is nothing to drive";
    Environment.House->WayPointType = EWayPointType::Start;
    Environment.Tower->WayPointType = EWayPointType::Finish;
    Map->Grid->CreateBlock(*Environment.House, { .Coord = { 1, 2, 1 }, .Dir = kNorth, .IsGround = true });
    Map->Grid->CreateBlock(*Environment.Tower, { .Coord = { 4, 2, 4 }, .Dir = kNorth, .IsGround = true });
    for (const char16_t* const type : { u"", u"Stunts", u"Race" }) {
        // Checks the attempt of the previous pass, so the empty type and "Stunts" are judged here,
        // and "Race" only after the loop.
        EXPECT_EQ(Editor->GetStatus(), EEditorStatus::Running) << "without a type and its script, no run counts";
        Map->ChallengeParameters->MapType = type;
        // A refused attempt can leave a message open, which would take the next key press. It is
        // closed first, and the frames give the editor the input back.
        App->BasicDialogs->HideDialogs();
        Frames(3);
        Do({ { GetInput(Validate), 1 } });
    }
    EXPECT_EQ(Editor->GetStatus(), EEditorStatus::TestWithParameter);
    EXPECT_EQ(Editor->ExitParameter, 3u);
    EXPECT_TRUE(Map->IsModified);
}

TEST_F(MapEditor, HandlesEachActionExceptThoseWithoutUse)
{
    // For these actions OnInputEvent must return false, which tells the caller that the input was
    // not used. For the others with an input it must return true.
    constexpr EMapAction kUseless[] = { SetChallengeType, SetObjectives, ChooseBlockText, ChooseBlockSkin,
                                        PreviousIconDir,  NextIconDir,   ModeAction,      SkinMode };
    Open(new CTestMapEditor);
    for (u32 i = 0; i < u32(Count); ++i) {
        const SInputDesc* const input = GetInput(EMapAction(i));
        // Some numbers may have no input, and there is nothing to send for them.
        if (!input) continue;
        // An earlier action may have changed the modes, so both are set back to give each action
        // the same start.
        Editor->SetPlaceMode(EPlaceMode::Block);
        Editor->SetEditMode(EEditMode::Place, false);
        EXPECT_EQ(Editor->OnInputEvent({ input, 1 }), std::ranges::count(kUseless, EMapAction(i)) == 0) << input->Name;
    }
}

TEST_F(MapEditor, ButtonsDoWhatTheirKeysDo)
{
    const struct {
        const char* Button;
        EMapAction Action;
    } rows[] = {
        { "BlockViewerOnClick", BlockViewer },
        { "BlockAddOnClick", BlockAdd },
        { "BlockSubOnClick", BlockSub },
        { "ButtonBackStepOnClick", StepBack },
        { "ButtonBackOnClick", Menu },
        { "ButtonSaveOnClick", SaveChallenge },
        { "ButtonLoadOnClick", LoadChallenge },
        { "ButtonCameraUpOnClick", CameraUp },
        { "ButtonCameraDownOnClick", CameraDown },
        { "ButtonCameraLeftOnClick", CameraTurnCW },
        { "ButtonCameraRightOnClick", CameraTurnCCW },
        { "ButtonValidateOnClick", Validate },
        { "ButtonCursorRaiseOnClick", CursorRaise },
        { "ButtonCursorLowerOnClick", CursorLower },
        { "ButtonCursorTurnClockwiseOnClick", CursorTurnCW },
        { "ButtonCursorTurnAnticlockwiseOnClick", CursorTurnCCW },
        { "ButtonCursorUpOnClick", CursorUp },
        { "ButtonCursorDownOnClick", CursorDown },
        { "ButtonCursorLeftOnClick", CursorLeft },
        { "ButtonCursorRightOnClick", CursorRight },
        { "ButtonChallengeTypeOnClick", SetChallengeType },
        { "ButtonObjectivesOnClick", SetObjectives },
        { "ButtonInventoryBlocksOnClick", ModeBlocks },
        { "ButtonInventoryTerraformOnClick", ModeTerraforming },
        { "ButtonChooseSkinModeOnClick", ModeSkins },
        { "ButtonTestOnClick", ModeTest },
        { "ButtonOffZoneOnClick", ModeOffZone },
        { "ButtonInventoryObjectsOnClick", ModeObjects },
        { "ButtonInventoryPluginsOnClick", ModePlugins },
        { "ButtonInventoryMacroBlocksOnClick", ModeMacroBlocks },
        { "ButtonBlockPropertyModeOnClick", ModeBlockProperties },
        { "ButtonSetCardEventModeOnClick", ModeCards },
        { "ButtonInventoryDecalsOnClick", ModeDecals },
        { "ButtonInventoryTrafficOnClick", ModeTraffic },
        { "ButtonCopyPasteOnClick", ModeCopyPaste },
        { "ButtonUndergroundModeOnClick", UndergroundMode },
        { "ButtonUndoOnClick", Undo },
        { "ButtonRedoOnClick", Redo },
        { "ButtonHelper1OnClick", SwitchGrid },
    };
    // Puts the log and the state that an action can change into one string, so the two runs can be
    // compared at once. The format %g keeps six digits of the pitch, which hides tiny rounding
    // differences.
    const auto describe = [this] {
        const SMapEditorModes modes = Editor->GetModes();
        const SCameraOrbitalKey view = Editor->OrbitalCameraControl->GetOrbitKey();
        return Editor->TakeLog() + Format(" %u %u %u %d %d %g", u32(modes.Place), u32(modes.Edit),
                                          u32(Editor->GetStatus()), Editor->IsUnderground, Editor->IsGridVisible,
                                          double(view.Pitch));
    };
    for (const auto& [button, action] : rows) {
        SCOPED_TRACE(button);
        // Both runs start with a new editor, so the second one is not affected by what the button
        // did in the first.
        Open(new CTestMapEditor);
        Click(button);
        const std::string byButton = describe();
        Open(new CTestMapEditor);
        Tell(action);
        Frames(2);
        EXPECT_EQ(describe(), byButton);
    }
}

TEST_F(MapEditor, AvailableCoppersAreTheLimitMinusTheMapPrice)
{
    Editor->NbMaxCoppers = 100;
    Map->CopperPrice = 30;
    // The value is worked out when it is read, so a change of the limit or the price needs no
    // update. It is signed because a map may cost more than the limit: 100 - 130 gives -30.
    EXPECT_EQ(Member<s32>(*Editor, "NbAvailableCoppers"), 70);
    Map->CopperPrice = 130;
    EXPECT_EQ(Member<s32>(*Editor, "NbAvailableCoppers"), -30);
    Editor->NbMaxCoppers = 131;
    EXPECT_EQ(Member<s32>(*Editor, "NbAvailableCoppers"), 1);
}

// When a session of the editor ends, the editor's objects leave the scene, and the camera returns to its former place,
// no matter how the session ends and what the user has done in it.
TEST_F(MapEditor, ClosingRestoresTheSceneAndTheCamera)
{
    // The fixed seed repeats the same sequence of actions in later runs, so a failure can be
    // reproduced.
    std::mt19937 random(1);
    const auto draw = [&random](u32 count) { return u32(random() % count); };
    int tools = 0;
    SGameStage scene;
    // Taken before a session begins. A session that leaves a cursor or helper object in the scene
    // would raise this number.
    const size_t mobilCount = scene.Scene->Mobils.size();
    App->GameCamera = new CGameCamera;
    App->GameCamera->SetCameraState({ .Desc = { .Location = { {}, { 1, 2, 3 } }, .Lens = {} }, .Velocity = {} });
    Close();
    for (int session = 0; session < 20; ++session) {
        // Sessions 3, 7, 11 and so on have no map, and 4, 9, 14 and 19 have no input port. Session
        // 19 has neither.
        const bool hasMap = session % 4 != 3, hasPort = session % 5 != 4;
        App->GameScene = nullptr; // otherwise the application would destroy the scene together with the former map
        hasMap ? SetCurrentChallengeForEditor(*App, *Map) : App->SetChallenge(nullptr);
        App->InputPort = hasPort ? Port.Get() : nullptr;
        // Each third session, starting with 0, runs without a scene, so opening and closing must
        // also work when there is none.
        App->GameScene = session % 3 ? scene.Game.Get() : nullptr;
        // The kind of editor goes through 1 to 4 in step with the map, so the sessions without a
        // map are those of kind 4.
        const CMwNodRef<CTestMapEditor> editor =
            new CTestMapEditor(CGameCtnEditorCommon::EMapEditor(1 + session % 4), u8(draw(8)));
        for (const u32 classId :
             { ClassIdOf<CGameCtnEditorDecals>, ClassIdOf<CGameCtnEditorTraffic>, ClassIdOf<CGameCtnEditorBody> })
            editor->Parts[classId] = [&tools]() -> CMwNodRef<CMwNod> { return new CTestTool(tools); };
        if (session % 2)
            editor->Parts[ClassIdOf<CGameCtnEditorCommonInterface>] = [this]() -> CMwNodRef<CMwNod> {
                return new CTestScreen(Environment.House.Get());
            };
        Open(editor);
        for (int i = 0; i < 5000; ++i) {
            const EMapAction action = EMapAction(draw(u32(Count)));
            // Three of four draws take the input of an action, which may be null. The others take
            // one of the entries 1 to 20 of the table, including inputs that belong to no action.
            const SInputDesc* const input = draw(4) ? GetInput(action) : &g_Inputs[1 + draw(20)];
            const bool isReal = input && input->Kind != EInputValueKind::Button;
            // Inputs that are not buttons get a whole value from -2 to 2, and buttons get 0 or 1.
            // Presses and releases are drawn separately, so they need not come in pairs.
            if (input)
                editor->OnInputEvent(isReal ? RealInput(input, float(draw(5)) - 2) : SInputValue{ input, draw(2) });
            // A frame follows about one input in twenty, so several inputs and mode changes often
            // fall into the same frame.
            if (draw(20) == 0) Frame();
            if (draw(50) == 0) editor->SetPlaceMode(EPlaceMode(draw(19)));
            if (draw(50) == 0) editor->SetEditMode(EEditMode(draw(6)), draw(2));
            if (draw(100) == 0) editor->Deactivate(), editor->Activate();
            // An action may have ended the run or asked for a dialog or a test. A new run then
            // begins on the same editor, and sometimes also while the former one was still
            // running.
            if (editor->GetStatus() != EEditorStatus::Running || draw(100) == 0) {
                EditorRun = editor->RunEditor();
                EditorRun.Resume();
            }
        }
        Close();
        // Closing must stop the tool that was active, whichever mode the last random step left.
        EXPECT_EQ(tools, 0);
        EXPECT_EQ(scene.Scene->Mobils.size(), mobilCount);
        EXPECT_EQ(App->GameCamera->GetCameraState().Desc.Location.Transl, (GmVec3{ 1, 2, 3 }));
        // The port may have no action map after closing, but it must not point to one that was
        // destroyed with the editor.
        EXPECT_TRUE(!Port->CurrentActionMap || Port->IsActionMapAlive(Port->CurrentActionMap));
    }
    // The scene is taken out before the map is set, for the same reason as in the loop. The port
    // and the map are then back in place for the end of the fixture.
    App->GameScene = nullptr;
    App->InputPort = Port.Get();
    SetCurrentChallengeForEditor(*App, *Map);
}

// The key that picks blocks and items is also a part of shortcuts. Where nothing can be picked, the key must not lead
// the user to another mode.
TEST_F(MapEditor, TheKeyThatPicksDoesNothingWhereNothingCanBePicked)
{
    const struct {
        EPlaceMode Mode;
        bool Picks;
    } cases[] = { { EPlaceMode::Block, true },          { EPlaceMode::Terraform, true },
                  { EPlaceMode::Macroblock, false },    { EPlaceMode::CopyPaste, false },
                  { EPlaceMode::OffZone, false },       { EPlaceMode::Plugin, false },
                  { EPlaceMode::BlockProperty, false }, { EPlaceMode::Skin, false } };
    for (const auto& [mode, picks] : cases) {
        SCOPED_TRACE(u32(mode));
        Editor->SetPlaceMode(mode);
        // Read after the place mode is set, since that can change the edit mode too: copy-paste,
        // for example, starts by adding to the selection.
        const EEditMode former = Editor->GetModes().Edit;
        Do({ { GetInput(SelectMode), 1 } });
        EXPECT_EQ(Editor->GetModes().Edit == EEditMode::Pick, picks);
        Do({ { GetInput(SelectMode), 0 } });
        EXPECT_EQ(Editor->GetModes().Place, mode);
        // Releasing the key must restore the edit mode from before the press, whether or not the
        // press led to picking.
        EXPECT_EQ(Editor->GetModes().Edit, former);
    }
}
