/*
 * Checks the map editor's screen from outside: a test describes some controls as text, starts an
 * editor on them, then clicks, types or chooses rows and compares what the editor shows and
 * reports. Show builds the screen and starts the editor, so blocks and stock have to be set up
 * before it for the inventory to see them. Calling Use again swaps the editor but keeps the
 * screen, which lets some tests check what one editor leaves behind for the next.
 */
#include "game/map_editor/interface/editor_interface.h"

#include "control/button.h"
#include "control/lookup.h"
#include "game/application/maps/undo_stack.h"
#include "game/cameras/free_camera.h"
#include "game/map/catalog/collector_list.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/interface/inventory.h"
#include "game/resources.h"
#include "hms/item.h"
#include "scene/engine.h"
#include "tests/fixtures.h"
#include "tests/game_stage.h"
#include "tests/map_editor_screen.h"
#include "tests/map_placement.h"
#include "tests/recording_viewport.h"

#include <gtest/gtest.h>

namespace {

using enum EMapAction;

struct EditorInterface : testing::Test, SPlacementStage {
    EditorInterface()
    {
        Engines.RegisterEngine(std::make_unique<CSceneEngine>());
        App->Resources = new CGameResources;
    }
    // A default argument is evaluated anew at each call, so two calls without an editor get two
    // separate editors.
    void Show(const std::string& controls, CMwNodRef<CTestMapEditor> editor = new CTestMapEditor)
    {
        App->Resources->InterfaceEditorFid.Nod = NewEditorScreen(controls);
        Use(editor);
    }
    CControlBase* Find(std::string_view name) const { return FindControlByName(Edit->FrameRoot.Get(), name); }
    // The control must be on the screen, because the result of Find is used without a check for
    // null.
    bool IsShown(std::string_view name) const { return Find(name)->GetIsVisible(); }
    // Asks the current editor at each call, because Use brings in another one with an inventory of
    // its own.
    CEditorInventory& GetInventory() const
    {
        return *static_cast<CGameCtnEditorCommonInterface*>(Edit->EditorInterface.Nod())->GetInventory();
    }
    // Adds a block that the inventory can offer. A page such as "Road/Curves" names the
    // directories that lead to it. With a count of 0 the block gets no entry in the map's stock,
    // so a puzzle does not offer it.
    CMwNodRef<CGameCtnArticle> AddBlock(const char* name, const char* page, u32 count = 0)
    {
        const auto model = AddModel<CGameCtnBlockInfoClassic>(name);
        const CMwNodRef<CGameCtnArticle> article = Environment.Ground.Collection->ArticleBlockInfoList.back();
        article->Desc.IsInternal = false;
        article->SetPage(page);
        if (count) Map->BlockStock->SetCount(article->Ident, s32(count));
        return article;
    }
};

} // namespace

// Runs each pair in two new editors, one that gets the key and one whose button is clicked, and
// compares the resulting states. The expected effect is not spelled out, so a key may change its
// effect as long as its button follows.
TEST_F(EditorInterface, ButtonsDoWhatTheirKeysDo)
{
    constexpr std::pair<const char*, EMapAction> kButtons[] = {
        { "ButtonQuit", Menu },
        { "ButtonSave", SaveChallenge },
        { "ButtonValidate", Validate },
        { "ButtonUndo", Undo },
        { "ButtonRedo", Redo },
        { "ButtonBackStep", StepBack },
        { "ButtonTest", ModeTest },
        { "ButtonOffZone", ModeOffZone },
        { "ButtonCursorDown", CursorLower },
        { "ButtonCursorUp", CursorRaise },
        { "ButtonUnderGround", UndergroundMode },
        { "ButtonMacroBlockTool", ModeCopyPaste },
        { "ButtonBlocSkin", ModeSkins },
        { "ButtonBlockProperty", ModeBlockProperties },
        { "ButtonEraser", EraserMode },
        { "ButtonPicker", SelectMode },
        { "ButtonFreeLook", ToggleFreeLook },
        { "ButtonInventoryBlocks", ModeBlocks },
        { "ButtonInventoryTerraform", ModeTerraforming },
        { "ButtonInventoryObjects", ModeObjects },
        { "ButtonInventoryPlugins", ModePlugins },
        { "ButtonInventoryMacroBlocks", ModeMacroBlocks },
    };
    const auto getState = [&] {
        const SMapEditorModes modes = Edit->GetModes();
        return Editor->TakeLog() + std::to_string(u32(modes.Place)) + ' ' + std::to_string(u32(modes.Edit)) + ' ' +
               std::to_string(u32(Edit->GetStatus())) + (Edit->IsUnderground ? " below" : "");
    };
    std::string controls;
    for (const auto& [button, key] : kButtons) controls += std::string("Button ") + button + ' ';
    for (const auto& [button, key] : kButtons) {
        SCOPED_TRACE(button);
        Show(controls);
        // Drops what the start of the editor has logged, so that the log in the state comes from
        // the key alone.
        Editor->TakeLog();
        Edit->Press(key);
        const std::string byKey = getState();
        // Starts afresh, because a toggle that is switched by key and then by button would cancel
        // itself out.
        Show(controls);
        Editor->TakeLog();
        // the editor may have disabled the button, for example because there is nothing to undo
        SetControlReadOnly(Find(button), false);
        Find(button)->OnAction();
        EXPECT_EQ(getState(), byKey);
    }
}

// No key loads the solution of a puzzle. Only the file of the screen says which button does.
TEST_F(EditorInterface, PuzzlesHaveAButtonThatLoadsTheirSolution)
{
    const CMwNodRef<CScene2d> screen = NewEditorScreen("Button ButtonSolution");
    auto* const root = static_cast<CControlContainer*>(screen->GetInterfaceRoot());
    CControlBase* const load = FindControlByName(root, "ButtonSolution");
    load->BindMember(nullptr, "ButtonLoadOnClick"); // as the file does
    App->Resources->InterfaceEditorFid.Nod = screen;
    for (const char* const puzzle : { "first", "second" }) {
        // In the second round, this keeps the first puzzle's editor alive while the second one
        // uses the same button. The click must reach the new editor all the same.
        const CMwNodRef<CTestMapEditor> former = Editor; // an editor can outlive its screen
        Use(new CTestMapEditor(CGameCtnEditorCommon::EMapEditor::Puzzle));
        load->OnAction();
        EXPECT_EQ(Edit->GetStatus(), EEditorStatus::LoadSolution) << puzzle;
    }
}

// If the background let clicks through, a click between two buttons would place a block on the map.
TEST_F(EditorInterface, ItsBackgroundCatchesThePointer)
{
    Show("Frame FrameBackground { Quad QuadBg }");
    EXPECT_TRUE(FocusControl(*Find("QuadBg")));
    EXPECT_TRUE(Edit->HasInterfaceFocus());
}

TEST_F(EditorInterface, WorksIfControlsAreMissingFromTheScreen)
{
    // Nothing can be found on an empty screen, so the interface has to get through frames, a
    // change of mode and a chosen row without its controls.
    Show("");
    Frames(3);
    Edit->SetPlaceMode(EPlaceMode::Plugin);
    Edit->GetScreen()->ChooseRow(2);
    EXPECT_EQ(Edit->GetStatus(), EEditorStatus::Running);

    Show("Frame FrameScriptTools Frame FrameCopyPasteTools Button ButtonEraser Label LabelValidated Button ButtonUndo");
    Edit->SetPlaceMode(EPlaceMode::Plugin);
    EXPECT_TRUE(IsShown("FrameScriptTools"));
    EXPECT_FALSE(IsShown("FrameCopyPasteTools"));
    EXPECT_FALSE(IsShown("LabelValidated"));
    // The test does not set the place mode back, so the frame of the plug-in tools has to depend
    // on the edit mode as well.
    Edit->SetEditMode(EEditMode::Erase, true);
    EXPECT_FALSE(IsShown("FrameScriptTools"));
    EXPECT_TRUE(Find("ButtonEraser")->IsSelected);
    Frame();
    EXPECT_TRUE(Find("ButtonUndo")->IsReadOnly);
    for (int i = 0; i < 2; ++i) App->UndoStack->PushState();
    Frame();
    EXPECT_FALSE(Find("ButtonUndo")->IsReadOnly);
}

// Keys that are typed into an entry must not act as shortcuts: "U" would undo, and Backspace would ask whether to
// remove all blocks.
TEST_F(EditorInterface, TypingInAnEntryTriggersNoShortcuts)
{
    Show("Entry EntryChallengeName");
    Map->MapName = u"Cup";
    Map->IsModified = false;
    Frames(2);
    FocusControl(*Find("EntryChallengeName"));
    Frames(2);
    EXPECT_EQ(Port->CurrentActionMap, Port->MenuInputsMap);
    Do({ { Input("_TextChar"), u'u' } });
    Do({ { Input("_Return"), 1 } });
    EXPECT_EQ(Map->MapName, u"Cupu");
    EXPECT_TRUE(Map->IsModified);
    // When the entry is done, the same key must undo again. A port that stayed with the menu's
    // inputs would pass the checks above and fail here.
    Frames(2);
    EXPECT_EQ(Do({ { GetInput(Undo), 1 } }), "undo,");
}

TEST_F(EditorInterface, ArticlesStandInTheirDirectories)
{
    AddBlock("Road", "");
    AddBlock("Bend", "Road/Curves");
    const CMwNodRef<CGameCtnArticle> few = AddBlock("Few", "", 0), many = AddBlock("Many", "", 999);
    Show("");
    CGameCtnArticleNodeDirectory& root = *GetInventory().GetRoot(EInventory::Blocks);
    // The block Road and the directory Road share a name but are separate children: the block is
    // child 0, and the directory made for Bend is child 1.
    const auto* const roads = root.GetChildDirectory(1);
    ASSERT_TRUE(roads);
    EXPECT_EQ(roads->Name, "Road");
    ASSERT_TRUE(roads->GetChildDirectory(0));
    EXPECT_EQ(roads->GetChildDirectory(0)->GetChildArticle(0)->Name, "Bend");

    Map->IsCourseModified = false;
    // Both calls succeed although they change nothing: 0 cannot go lower, and 999 is the most. The
    // map's rules stay the same, so it must not count as modified.
    EXPECT_TRUE(GetInventory().ChangeStock(few.Get(), false));
    EXPECT_TRUE(GetInventory().ChangeStock(many.Get(), true));
    EXPECT_FALSE(Map->IsCourseModified);
    EXPECT_EQ(few->NbAvailableCurrent, 0u);
    EXPECT_EQ(many->NbAvailableCurrent, 999u);
    EXPECT_TRUE(GetInventory().ChangeStock(many.Get(), false));
    EXPECT_TRUE(Map->IsCourseModified) << "by a click, as by a key";
    EXPECT_EQ(many->NbAvailableMax, 998u) << "which the list shows, too";
    EXPECT_FALSE(Edit->GetScreen()->ChangeStock(true)) << "none is selected";

    // The simple editor groups the blocks in stock by how many of each are left. A block of which 45 are left is in
    // group 3. This group is the only one, and is open from the beginning.
    Map->BlockStock->SetCount(many->Ident, 45);
    App->Resources->InterfaceEditorSimpleFid.Nod = NewEditorScreen("Frame FrameInventoryDirectories "
                                                                   "Frame FrameInventoryArticlesBlocks");
    Use(new CTestMapEditor(CGameCtnEditorCommon::EMapEditor::Simple));
    // Few has none in stock. If it were offered, its group 1 would be child 0 in place of group 3.
    const auto* const third = GetInventory().GetRoot(EInventory::Blocks)->GetChildDirectory(0);
    ASSERT_TRUE(third);
    EXPECT_EQ(third->Name, "3");
    EXPECT_EQ(third->GetChildArticle(0)->Name, "Many");
    EXPECT_FALSE(IsShown("FrameInventoryDirectories"));
    EXPECT_TRUE(IsShown("FrameInventoryArticlesBlocks"));
    ASSERT_TRUE(Edit->CurrentBlockInfo);
    EXPECT_EQ(Edit->CurrentBlockInfo->Ident.Id, CMwId("Many"));

    Edit->SetPlaceMode(EPlaceMode::BlockProperty); // the simple editor offers blocks in this mode, too
    EXPECT_FALSE(Edit->CurrentBlockInfo);
    // The open directory takes the row, not the list of groups, so row 0 is the block Many.
    GetInventory().ChooseRow(0);
    EXPECT_EQ(Edit->GetModes().Place, EPlaceMode::Block);
    EXPECT_TRUE(Edit->CurrentBlockInfo);
}

// After other modes, the editor places the block that was chosen last, be it in the inventory or with the picker.
TEST_F(EditorInterface, KeepsTheLastChosenBlockAfterOtherModes)
{
    AddBlock("Bend", "");
    Show("");
    GetInventory().ChooseRow(0);
    ASSERT_TRUE(Edit->CurrentBlockInfo && Edit->CurrentBlockInfo->Ident.Id == CMwId("Bend"));
    CGameCtnBlockInfo* const house = Environment.House.Get();
    ASSERT_TRUE(Place(*house, { 5, 2, 5 }));
    SGameStage stage;
    CRecordingViewport viewport; // reports that the house is under the mouse
    App->Viewport = &viewport;
    viewport.Picker->Result.Corpus = stage.Mobil->Item->GetCorpora()[0];
    viewport.Picker->Result.PickPosZ = Grid().CoordToWorld({ 5, 2, 5 });
    Edit->SetEditMode(EEditMode::Pick, false);
    for (const u32 isPressed : { 1, 0 }) Edit->OnInputEvent({ Input("_MouseButLeft"), isPressed });
    EXPECT_EQ(Edit->CurrentBlockInfo.Get(), house);
    // Each loop leaves a mode and comes back to it. If the row chosen before the pick still
    // counted, Bend would return in place of the house.
    for (const EEditMode mode : { EEditMode::Erase, EEditMode::Place }) Edit->SetEditMode(mode, false);
    EXPECT_EQ(Edit->CurrentBlockInfo.Get(), house);
    for (const EPlaceMode mode : { EPlaceMode::Test, EPlaceMode::Block }) Edit->SetPlaceMode(mode);
    EXPECT_EQ(Edit->CurrentBlockInfo.Get(), house);
    Edit->GetScreen()->CloseDirectoryOrDeselect();
    EXPECT_FALSE(GetInventory().GetSelected(EInventory::Blocks) || Edit->CurrentBlockInfo);
    // The viewport is a local variable, so the application must let go of it before the test ends.
    // No ASSERT may stand between setting it and this line, since a failing one leaves the
    // function at once.
    App->Viewport = nullptr;
}

TEST_F(EditorInterface, OffersItemsOfTheCommonCollection)
{
    const auto item = AddItem("Lamp", {});
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Lamp.Item.Kvz", *item, Environment.Files->GetDataFolder()));
    const CMwNodRef<CGameCtnArticle> lamp = CGameCtnArticle::CreateFromCollector(*item);
    ASSERT_TRUE(lamp);
    lamp->Ident.Collection = CMwId("Common");
    lamp->Desc.IsInternal = false;
    const CMwNodRef<CGameCtnChapter> common = CGameCtnChapter::CreateForCollectionId(CMwId("Common"));
    common->AddArticleSorted(*lamp);
    Environment.Catalog->Chapters.push_back(common);
    // With an empty id, no chapter counts as the common one, and the page must be empty. This
    // shows that the lamp of the second round comes from the common chapter.
    for (const bool isCommon : { false, true }) {
        Environment.Catalog->CommonCollectionId = isCommon ? CMwId("Common") : CMwId();
        Show("");
        EXPECT_EQ(Edit->HasArticles(EInventory::Items), isCommon);
    }
}

TEST_F(EditorInterface, PuzzleEditorOffersOnlyBlocksInStock)
{
    AddBlock("Endless", "");
    const CMwNodRef<CGameCtnArticle> counted = AddBlock("Counted", "", 5);
    Show("Button ButtonInventoryBlocks Button ButtonInventoryTerraform",
         new CTestMapEditor(CGameCtnEditorCommon::EMapEditor::Puzzle));
    EXPECT_EQ(GetInventory().GetRoot(EInventory::Blocks)->ChildNodes.size(), 1u);
    EXPECT_FALSE(Edit->HasArticles(EInventory::Terrain));
    EXPECT_TRUE(IsShown("ButtonInventoryBlocks"));
    EXPECT_FALSE(IsShown("ButtonInventoryTerraform"));
    EXPECT_FALSE(GetInventory().ChangeStock(counted.Get(), true));
    counted->NbAvailableCurrent = 2; // as if three of the five blocks were on the map
    // A new inventory would take the stock again and set the amount back to 5, so the present one
    // has to survive the pause.
    Edit->Suspend();
    Edit->Resume();
    EXPECT_EQ(counted->NbAvailableCurrent, 2u);
}

TEST_F(EditorInterface, ChoosingRowsOpensDirectoriesAndSelectsArticles)
{
    // The screen has no list for the block's own folder, so the list of the folder Curves must show the block.
    AddBlock("Bend", "Roads/Curves/Wide/Left");
    Show("Frame FrameInventoryArticlesBlocks { ListCard ListCardArticles } "
         "Frame FrameInventoryArticlesSubDir1 { ListCard ListCardArticles } "
         "Frame FrameInventoryArticlesSubDir2 { ListCard ListCardArticles }");
    EXPECT_TRUE(IsShown("FrameInventoryArticlesBlocks"));
    EXPECT_FALSE(IsShown("FrameInventoryArticlesSubDir1"));
    // A chosen row belongs to the deepest open directory or, if none is open, to the page itself.
    // Here it opens Roads in the first panel.
    GetInventory().ChooseRow(0);
    EXPECT_TRUE(IsShown("FrameInventoryArticlesSubDir1"));
    Edit->GetScreen()->CloseDirectoryOrDeselect();
    EXPECT_FALSE(IsShown("FrameInventoryArticlesSubDir1"));
    EXPECT_FALSE(Edit->CurrentBlockInfo);
    // the first row is the directory Roads, then the directory Curves, then the block
    for (int i = 0; i < 3; ++i) GetInventory().ChooseRow(0);
    ASSERT_TRUE(Edit->CurrentBlockInfo);
    EXPECT_EQ(Edit->CurrentBlockInfo->Ident.Id, CMwId("Bend"));
}

// The pointer opens a directory as soon as it is over its row. The first click must not close the directory again.
TEST_F(EditorInterface, ADirectoryStaysOpenWhenItIsClicked)
{
    AddBlock("Bend", "Roads");
    Show("Frame FrameInventoryArticlesBlocks { ListCard ListCardArticles } "
         "Frame FrameInventoryArticlesSubDir1 { ListCard ListCardArticles }");
    // The test needs something in a row to focus and click, so the list gets a model for its rows
    // that contains a button.
    const CMwNodRef<CControlFrame> row = CreateControl<CControlFrame>();
    std::istringstream button("Button ButtonSelection");
    AddControls(*row, button);
    auto& list = *FindNamed<CControlListCard>(Find("FrameInventoryArticlesBlocks"), "ListCardArticles");
    list.CardsModels.emplace_back(row.Get());
    // Starts another editor on the same screen, because the list was filled before it had this
    // model.
    Use(new CTestMapEditor);
    Frames(2);
    CControlBase& roads = *FindControlByName(list.GetListCard(0), "ButtonSelection");
    ASSERT_TRUE(FocusControl(roads, true));
    EXPECT_TRUE(IsShown("FrameInventoryArticlesSubDir1"));
    // The focus has opened Roads and set IsOpenByFocus. The first click just clears that flag; the
    // second finds it cleared and closes the directory.
    roads.OnAction();
    EXPECT_TRUE(IsShown("FrameInventoryArticlesSubDir1"));
    roads.OnAction();
    EXPECT_FALSE(IsShown("FrameInventoryArticlesSubDir1"));
}

// All directories share a list, and all editors share the screen.
TEST_F(EditorInterface, EachDirectoryOpensBesideItsRowAndOnItsFirstPage)
{
    // Makes three directories of two blocks each: Bends with A and B, Roads with C and D, Walls
    // with E and F.
    for (const char* const name : { "A", "B", "C", "D", "E", "F" })
        AddBlock(name, name[0] < 'C' ? "Bends" : name[0] < 'E' ? "Roads" : "Walls");
    Show("Frame FrameInventoryArticlesBlocks { ListCard ListCardArticles } "
         "Frame FrameInventoryArticlesSubDir1 { ListCard ListCardArticles }");
    CControlBase* const panel = Find("FrameInventoryArticlesSubDir1");
    auto& list = *FindNamed<CControlListCard>(panel, "ListCardArticles");
    list.NbColumnsPerPage = 1;
    // With rows of height 0.5, the directory in row 1 must open at -0.5 and the one in row 2 at
    // -1.
    FindNamed<CControlListCard>(Find("FrameInventoryArticlesBlocks"), "ListCardArticles")->GridSize.y = 0.5f;
    const auto& screen = static_cast<const CControlFrame&>(*panel->GetParent());
    // The second editor reads the panel's place from the screen that the first one has used. If
    // the panel had been left at -1, row 1 would now open at -1.5.
    for (int editor = 0; editor < 2; ++editor) {
        for (const u32 row : { 1, 2 }) {
            // Without this, the row would be looked up in the directory that is still open.
            Edit->GetScreen()->CloseDirectoryOrDeselect();
            GetInventory().ChooseRow(row);
            EXPECT_EQ(screen.GetChildPlace(screen.FindIndex(panel)).Transl.y, -0.5f * float(row)) << editor;
            EXPECT_EQ(list.GetCurrentPage(), 0u);
            // Leaves the shared list on its second page, so that the next directory has to turn it
            // back.
            list.OnNextPage();
            EXPECT_EQ(list.GetCurrentPage(), 1u);
        }
        Use(new CTestMapEditor);
    }
}

TEST_F(EditorInterface, ThumbnailCameraChangesOnlyWithButtonOk)
{
    Show("Frame FrameEditSnapCamera { Button ButtonOk Button ButtonCancel Button ButtonSnap }");
    // Opens the camera, changes its view and clicks the button. Returns whether the map counts as
    // modified and whether its thumbnail camera has moved.
    const auto choose = [&](const char* button) {
        Map->IsModified = false;
        const GmVec3 former = Map->ThumbnailCamera.Position;
        Edit->GetScreen()->EditSnapCamera();
        // The reference keeps the camera alive, so a new camera cannot appear at the same address
        // and pass the comparison below.
        const CMwNodRef<CGameControlCameraFree> camera = Edit->FreeCameraControl;
        Edit->GetScreen()->EditSnapCamera();
        EXPECT_EQ(Edit->FreeCameraControl, camera) << "it is open once";
        EXPECT_TRUE(IsShown("FrameEditSnapCamera"));
        SCameraFree view = camera->GetCameraKey();
        EXPECT_EQ(view.Lens.Fov, Map->ThumbnailCamera.Lens.Fov);
        view.Lens.Fov = 35;
        view.Key.Position.x += 5;
        camera->SetFromCameraKey(view);
        Find(button)->OnAction();
        EXPECT_FALSE(IsShown("FrameEditSnapCamera"));
        EXPECT_FALSE(Edit->FreeCameraControl);
        return std::pair(Map->IsModified, Map->ThumbnailCamera.Position != former);
    };
    EXPECT_EQ(choose("ButtonCancel"), std::pair(false, false));
    EXPECT_EQ(choose("ButtonOk"), std::pair(true, true));
    EXPECT_EQ(Map->ThumbnailCamera.Lens.Fov, 35);
}

TEST_F(EditorInterface, KeysMoveTheThumbnailCamera)
{
    Show("Frame FrameEditSnapCamera { Button ButtonOk Button ButtonCancel Button ButtonSnap }");
    Edit->GetScreen()->EditSnapCamera();
    const CMwNodRef<CGameControlCameraFree> camera = Edit->FreeCameraControl;
    Frames(3);
    ASSERT_EQ(Port->CurrentActionMap, Port->MenuInputsMap);
    for (const SInputName key : { SInputName("_Up"), SInputName("_Left"), SInputName("_Prior") }) {
        const GmVec3 before = camera->GetCameraKey().Key.Position;
        // Holds the key for ten frames, then releases it and waits two more, so that the next key
        // is measured alone.
        Tell(::Input(key)), Frames(10), Tell(::Input(key), false), Frames(2);
        EXPECT_GT(Length(camera->GetCameraKey().Key.Position - before), 0.01f) << key.IndexInInputs;
    }
}

TEST_F(EditorInterface, MacroblocksAreSavedWithTheirIcon)
{
    Show("Frame FrameEditSnapCamera { Button ButtonOk Button ButtonCancel Button ButtonSnap Button ButtonRotateIcon }");
    ASSERT_TRUE(Place(*Environment.House, { 5, 2, 5 }));
    Edit->SetPlaceMode(EPlaceMode::CopyPaste);
    Edit->SelectedCoords = { { 5, 2, 5 } };
    // Starts saving, turns the icon by a quarter, clicks the button and returns the editor's
    // status. The rotation must be 1 in both runs, so each has to begin with an icon that is not
    // turned.
    const auto save = [&](const char* button) {
        Click("ButtonSelectionBoxSaveNewOnClick");
        EXPECT_TRUE(IsShown("FrameEditSnapCamera"));
        Find("ButtonRotateIcon")->OnAction();
        EXPECT_EQ(Edit->MacroBlockInfoToSave->IconQuarterRotationY, 1u);
        Find(button)->OnAction();
        EXPECT_FALSE(IsShown("FrameEditSnapCamera"));
        return Edit->GetStatus();
    };
    EXPECT_EQ(save("ButtonCancel"), EEditorStatus::Running);
    EXPECT_FALSE(Edit->MacroBlockInfoToSave);
    EXPECT_EQ(save("ButtonOk"), EEditorStatus::SaveMacroblock);
}
