/*
 * Tests the block editor from opening to leaving, with a stage, menus and a small screen built in
 * memory. The fixture prepares the app and a Handover with a cube as solid; Open then starts a new
 * visit and Close ends it. Handover outlives the visits, so what one visit saves is what the next
 * one edits. The tests check the camera limits, repeated saving, the answers to the question on
 * leaving, keys held across a dialog, hiding the scene, and the state of the buttons.
 */
#include "game/asset_editors/modeller/editor_block_solid.h"

#include "control/text.h"
#include "game/asset_editors/modeller/editor_model.h"
#include "game/cameras/editor_camera.h"
#include "game/cameras/game_camera.h"
#include "game/map/blocks/block.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/resources.h"
#include "hms/item.h"
#include "hms/visual_id.h"
#include "plug/crystal/plug_crystal.h"
#include "scene/pocs/camera.h"
#include "tests/crystals.h"
#include "tests/fixtures.h"
#include "tests/full_disk.h"
#include "tests/game_menus.h"
#include "tests/game_stage.h"
#include "tests/map_editor_screen.h"
#include "tests/members.h"
#include "tests/nearly.h"

namespace {

// The user edits the solid of a block of 1 x 2 x 3 cells. The solid is a cube.
struct BlockSolidEditor : testing::Test, SGameMenus {
    BlockSolidEditor()
    {
        Game->GameScene = Stage.Game.Get();
        Game->GameCamera = new CGameCamera;
        Game->GameCamera->SceneCamera = new CSceneCamera;
        Game->SetResources(new CGameResources);
        // The screen is put in as if it were already loaded, so GetOrLoad needs no file.
        Game->Resources->InterfaceBlockEditorFid.Nod = Screen.Get();
        // This is the id by which Load finds the root.
        Screen->GetInterfaceRoot()->Id = CMwId("UIBlockEditorRoot");
        Menus->Dialogs = NewMenu(
            "FrameDialogQuitModeler: Button ButtonSaveAndQuit, Button ButtonDiscardAndQuit, Button ButtonCancel");
        Model->OnCreate();
        // Adds the cells (0,1,0), (0,0,1), (0,1,1), (0,0,2) and (0,1,2). Together with the cell at
        // the origin they make 1 x 2 x 3.
        for (u32 i = 1; i < 6; ++i) Model->VariantBaseGround->AddUnit({ 0, i % 2, i / 2 });
        // Comes after the last cell, because the size of the variant follows from its cells.
        Model->VariantBaseGround->UpdateDerived(EBlockKind::Classic);
        CPlugCrystal cube;
        cube.SetCrystal(std::make_unique<CCrystal>());
        BuildCube(*cube.GetCrystal());
        const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
        solid->SetTree(cube.BuildTree(true).Get());
        Handover->Solid = solid;
        // SaveSolid refuses to save while this is 0.
        Handover->IndexForNewLook = 1;
        Place(kNorth);
    }
    ~BlockSolidEditor() override
    {
        // The editor must be closed while the scene and the camera that it uses are still there.
        Close();
        Game->GameScene = {};
        Game->GameCamera = {};
    }

    void Place(u32 dir)
    {
        // With squares of 32, the cells start at x = 4 * 32 = 128 and z = 5 * 32 = 160.
        Handover->Block = new CGameCtnBlock(*Model, { .Coord = { 4, 1, 5 }, .Dir = dir, .IsGround = true });
    }
    void Open()
    {
        // Ends the former visit, so a test can call Open repeatedly to edit the same Handover
        // again.
        Close();
        Editor = new CGameCtnEditorBlockSolid(*Handover);
        Editor->InitEditor(*Game);
        Editor->Activate();
        Status = EEditorStatus::Running;
        Run = RunToEnd();
        // Starts the routine. If there is nothing to edit, it runs to its end here and Status is
        // already LeaveSolid afterwards.
        Run.Resume();
        Frames(3);
    }
    CMwRoutine RunToEnd() { Status = co_await Editor->RunEditor(); }
    void Close()
    {
        // The routine is dropped first, because it works on the editor that is taken down below.
        Run = {};
        if (!Editor) return;
        Editor->Deactivate();
        Editor->UninitEditor();
        Editor = {};
    }
    static CFastStringInt GetText(CControlBase* control)
    {
        return control ? static_cast<CControlText*>(control)->GetText() : u"no control";
    }
    // Triggers an action by its name in the class table, as a control bound to it does.
    void Do(const char* action) { WriteMember(*Editor, action, static_cast<CMwNod*>(nullptr)); }
    std::vector<GmVec3> GetVertices() const
    {
        std::vector<GmVec3> places;
        for (const CCrystalVertex* vertex : Editor->EditorModel->GetMesh().Vertices) places.push_back(vertex->Position);
        // Sorted by x, then y, then z, so that comparisons do not depend on the order in the mesh.
        // The first entry is the lowest corner of the cube.
        std::ranges::sort(places, {}, [](const GmVec3& place) { return std::tuple(place.x, place.y, place.z); });
        return places;
    }

    SGameStage Stage;
    const CMwNodRef<CScene2d> Screen = NewEditorScreen(R"(Frame FrameSystem { Button ButtonQuit Button ButtonSave }
        Frame FrameComponentMode { Button ButtonVertexAndEdgeMode Button ButtonFaceMode Button ButtonPreviewMode }
        Frame FrameData { Entry EntryVertexCount Button ButtonEdges })");
    const CMwNodRef<CGameCtnBlockInfoClassic> Model = new CGameCtnBlockInfoClassic;
    const CMwNodRef<CGameCtnEditorBlockSolidParameters> Handover = new CGameCtnEditorBlockSolidParameters;
    CMwNodRef<CGameCtnEditorBlockSolid> Editor;
    CMwRoutine Run;
    // Stays Running until RunEditor returns, which is how the tests see whether the editor was
    // left.
    EEditorStatus Status = {};
};

} // namespace

TEST_F(BlockSolidEditor, CameraLimitsFollowTheCellsOfTheBlock)
{
    constexpr float kMargin = 96; // how far the point that the camera looks at may leave the cells
    // Facing north, the block covers 32 x 96, so x may go from 32 to 256 and z from 64 to 352.
    // Facing east, the sides are swapped, and the upper limits are 320 and 288.
    for (const auto& [dir, size] : { std::pair(kNorth, GmVec2{ 32, 96 }), { kEast, { 96, 32 } } }) {
        Place(dir);
        Open();
        const auto& limits = Editor->EditorModel->ControlCameraOrbital->GetLimits();
        EXPECT_NEAR(limits.TargetMinX, 4 * 32 - kMargin, 1e-3f);
        EXPECT_NEAR(limits.TargetMaxX, 4 * 32 + size.x + kMargin, 1e-3f);
        EXPECT_NEAR(limits.TargetMinZ, 5 * 32 - kMargin, 1e-3f);
        EXPECT_NEAR(limits.TargetMaxZ, 5 * 32 + size.y + kMargin, 1e-3f);
        // The pivot is in the block's own space, so it is the same for both directions.
        EXPECT_EQ(Editor->EditorModel->GetPivot(), (GmVec3{ 32, 0, 0 }));
    }
}

TEST_F(BlockSolidEditor, ASolidStaysWhereItIsHoweverOftenItIsEdited)
{
    // Gives the tree an offset of its own, which saving and loading must neither lose nor add
    // twice.
    Handover->Solid->GetTree()->SetLocation({ {}, { 1, 2, 3 } });
    Open();
    const std::vector<GmVec3> vertices = GetVertices();
    ASSERT_EQ(vertices.size(), 8u);
    EXPECT_EQ(vertices[0], (GmVec3{ 1, 2, 3 }));
    // Each round edits the solid that the round before has saved. If the offset were applied
    // again, the corner (1, 2, 3) would be at (2, 4, 6) after the first round.
    for (int i = 0; i < 3; ++i) {
        Do("ButtonSaveOnClick");
        Open();
        EXPECT_EQ(GetVertices(), vertices);
    }
    // Each visit has saved a file of its own. The message that is shown says that the map does not keep the solid.
    EXPECT_EQ(GetShown(Game->BasicDialogs->Dialogs), "FrameMessage");
    // The block has no name of its own here, so the files are called "Block".
    for (const char* const name : { "Block 1", "Block 2", "Block 3" })
        EXPECT_FALSE(Disk.Read(std::string("user/Blocks/") + name + ".Solid.Kvz").empty()) << name;
}

TEST_F(BlockSolidEditor, ClosesOnceTheSolidIsSavedOrDiscarded)
{
    const CMwNodRef<CPlugSolid> former = Handover->Solid;
    const SCameraOrbitalKey view = { 77, 1, 0.5f, { 130, 20, 170 } };
    // Starts a visit, quits with the button on the screen and answers the question. Returns
    // whether the editor is still open afterwards. The routine must be resumed to notice the new
    // status.
    const auto answer = [&](const char* button) {
        Open();
        Editor->EditorModel->ControlCameraOrbital->SetFromOrbitKey(view);
        FindControlByName(static_cast<CControlBase*>(Screen->Mobils[0].Get()), "ButtonQuit")->OnAction();
        Press(Menus->Dialogs, button);
        Run.Resume();
        return Status == EEditorStatus::Running;
    };
    EXPECT_TRUE(answer("ButtonCancel"));
    {
        // Leaves no room for the file until the end of this scope, so the save fails while
        // writing.
        const CFullDisk disk(0);
        EXPECT_TRUE(answer("ButtonSaveAndQuit")) << "nobody has the solid";
        EXPECT_EQ(GetShown(Game->BasicDialogs->Dialogs), "FrameMessage");
        EXPECT_EQ(GetText(Find(Game->BasicDialogs->Dialogs, "LabelMessage")), u"Could not save file.\nFile too large");
        EXPECT_TRUE(!Handover->HasSolidToApply && Handover->Solid == former);
        // Removes the message before the next visit asks its question.
        Game->BasicDialogs->HideDialogs();
    }
    EXPECT_FALSE(answer("ButtonSaveAndQuit"));
    EXPECT_EQ(Status, EEditorStatus::LeaveSolid);
    // The solid has no Fid because SaveSolid has separated it from its file.
    EXPECT_TRUE(Handover->HasSolidToApply && Handover->Solid != former && !Handover->Solid->Fid);
    EXPECT_EQ(Handover->Camera.Distance, view.Distance);
    EXPECT_FALSE(answer("ButtonDiscardAndQuit"));
    // The flag was still set from the visit before, so this shows that discarding clears it.
    EXPECT_FALSE(Handover->HasSolidToApply);

    // Without a solid, InitEditor stops before it makes a model.
    Handover->Solid = {};
    Open();
    EXPECT_EQ(Status, EEditorStatus::LeaveSolid) << "there is nothing to edit";
}

TEST_F(BlockSolidEditor, EscapeAsksBeforeQuittingAndReleasesHeldKeys)
{
    Open();
    const auto getHeight = [&] { return Member<float>(*Editor->EditorModel, "CursorCoordsY"); };
    // The cursor keeps rising for as long as the key is held.
    Key(SDL_SCANCODE_PAGEUP, true), Frames(2);
    EXPECT_GT(getHeight(), 0);
    Key(SDL_SCANCODE_LSHIFT, true), Frames(2);
    Key(SDL_SCANCODE_ESCAPE, true), Frames(3);
    EXPECT_EQ(GetShown(Menus->Dialogs), "FrameDialogQuitModeler");
    // The keys are released while the dialog is open, when the editor may not get the events. Only
    // ReleaseHeldInputs can then have ended the movement.
    for (const SDL_Scancode key : { SDL_SCANCODE_ESCAPE, SDL_SCANCODE_LSHIFT, SDL_SCANCODE_PAGEUP }) Key(key, false);
    Frames(2);
    Press(Menus->Dialogs, "ButtonCancel");
    Frames(2);
    const float height = getHeight();
    // If the key still counted as held, the height would have grown visibly over so many frames.
    Frames(100);
    EXPECT_EQ(getHeight(), height) << "nobody holds the key";
    EXPECT_EQ(GetShown(Menus->Dialogs), "") << "it was asked for once";
}

TEST_F(BlockSolidEditor, CtrlHHidesAndShowsTheRestOfTheScene)
{
    const CMwNodRef<CSceneMobil> hidden = NewMobil();
    Stage.Scene->AddObject(*hidden);
    // This mobil is hidden before the editor opens, so showing the rest of the scene must not
    // reveal it.
    hidden->Item->SetVIdFlags(kVIdHideAlways);
    Open();
    const auto press = [&] {
        // The first pass presses Ctrl and taps H, the second lets go of Ctrl. H is released while
        // Ctrl is still down, which must not switch a second time.
        for (const bool isPressed : { true, false }) {
            Key(SDL_SCANCODE_LCTRL, isPressed), Frames(2);
            if (isPressed) Key(SDL_SCANCODE_H, true), Frames(2), Key(SDL_SCANCODE_H, false), Frames(2);
        }
    };
    const auto isHidden = [](const CSceneMobil& mobil) { return (mobil.Item->VIdFlags & kVIdHideAlways) != 0; };
    press();
    EXPECT_TRUE(isHidden(*Stage.Mobil) && isHidden(*hidden) && !isHidden(*Editor->EditorModel->GetMobilHelper()));
    press();
    EXPECT_TRUE(!isHidden(*Stage.Mobil) && isHidden(*hidden));
    // Hides the scene a third time, so that Close has to restore it.
    press();
    Close();
    EXPECT_TRUE(!isHidden(*Stage.Mobil) && isHidden(*hidden));
}

TEST_F(BlockSolidEditor, ScreenShowsTheModeAndTheVertexCount)
{
    const auto find = [&](const char* name) {
        return FindControlByName(static_cast<CControlBase*>(Screen->Mobils[0].Get()), name);
    };
    // Bound before Open, so that Load finds a control that has a member but no owner.
    find("ButtonEdges")->BindMember(nullptr, "ComponentModeEdge"); // as the file of the screen does
    Open();
    EXPECT_EQ(GetText(find("EntryVertexCount")), u"8");
    const auto getModes = [&] {
        return std::array{ find("ButtonVertexAndEdgeMode")->IsSelected, find("ButtonFaceMode")->IsSelected,
                           find("ButtonPreviewMode")->IsSelected };
    };
    // This is the mode that InitEditor chooses at the end.
    EXPECT_EQ(getModes(), (std::array{ true, false, false }));
    find("ButtonFaceMode")->OnAction();
    EXPECT_EQ(getModes(), (std::array{ false, true, false }));
    EXPECT_EQ(Editor->EditorModel->ComponentMode, CGameEditorModel::kFaces);
    find("ButtonEdges")->OnAction();
    // The button acts on the model directly, and the model runs its commands in its update once
    // per frame.
    Frames(1);
    EXPECT_EQ(Editor->EditorModel->ComponentMode, CGameEditorModel::kEdges);
    find("ButtonPreviewMode")->OnAction();
    // The mode is still kEdges; the preview only hides the helpers and sets the highlight.
    EXPECT_EQ(getModes(), (std::array{ true, false, false }));
    EXPECT_FALSE(Editor->EditorModel->HelpersShown);
    Close();
    // Load does not find the root under this id and binds nothing.
    Screen->Mobils[0]->Id = CMwId("Other");
    Open(); // the menu file may lack all controls of the editor
    // This is a new model, so the value shows that choosing the first mode also works without a
    // root.
    EXPECT_TRUE(Editor->EditorModel->HelpersShown);
}
