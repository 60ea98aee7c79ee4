/*
 * Tests how the map editor runs its script plug-ins and the script of a map's type, from reading
 * their files to undo, validation and saving. A test usually writes script texts to the stage's
 * disk, lets the plug-in manager read them with ReloadAll, opens them with Toggle and then steps
 * frames, because scripts run only within a frame. Map type scripts start without a Toggle, in the
 * frame after the map's type has changed. Most scripts answer through CustomSelectionRGB, which
 * the test reads back as the editor's CustomSelectionColor. The map and the profile outlive an
 * editor, so a test can replace the editor to see what the next one restores.
 */
#include "game/map_editor/script/plugins.h"

#include "control/label.h"
#include "control/lookup.h"
#include "core/log.h"
#include "core/members/member_tags.h"
#include "game/application/maps/undo_stack.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/script/map_type_handler.h"
#include "game/map_editor/script/plugin_pages.h"
#include "game/map_editor/script/script_saves.h"
#include "game/profile/chunks/editor_settings.h"
#include "game/profile/profile.h"
#include "game/resources.h"
#include "game/user_folders.h"
#include "plug/engine.h"
#include "plug/file/file_text_script.h"
#include "scene/engine.h"
#include "script/engine.h"
#include "tests/fixtures.h"
#include "tests/map_editor_screen.h"
#include "tests/map_placement.h"
#include "tests/menus.h"

#include <filesystem>
#include <gtest/gtest.h>

namespace {

// '@' stands for the name of the scripts' context class, to which the enumerations belong.
std::string ToScript(std::string text)
{
    const std::string context = "CGameCtnEditorPluginScriptHandler";
    // The search goes on from the place of the last replacement. This ends because the inserted
    // name has no '@' itself. For example, "@EditMode::Place" becomes
    // "CGameCtnEditorPluginScriptHandler::EditMode::Place". An '@' inside a text literal of the
    // script would be replaced too.
    for (size_t at = 0; (at = text.find('@')) != text.npos;) text.replace(at, 1, context + "::");
    return "#RequireContext " + context + '\n' + text;
}
// A script made this way ends after its last statement, so it is gone after one frame unless the
// statements contain a yield.
std::string InMain(const std::string& statements) { return ToScript("main() {\n" + statements + "\n}"); }
// The yield hands control back until the next frame. Without it the loop would never leave its
// first run.
std::string EachFrame(const std::string& statements) { return ToScript("while(True) { " + statements + " yield; }"); }

// A map editor that can run scripts. `Write` saves a plug-in in the user's folder.
struct EditorPlugins : testing::Test, SPlacementStage {
    EditorPlugins()
    {
        // The engines must be registered before the editor is made at the end of this constructor,
        // since the editor compiles scripts and builds pages with them.
        Engines.RegisterEngine(std::make_unique<CPlugEngine>());
        Engines.RegisterEngine(std::make_unique<CScriptEngine>());
        Engines.RegisterEngine(std::make_unique<CSceneEngine>());
        CreateUserFolders();
        App->Resources = new CGameResources;
        App->Resources->InterfaceEditorFid.Nod = NewEditorScreen("Frame FrameDrovalinkOverlay");
        // GetMessage looks for a label with the name LabelMessage in the frame that is shown, so
        // each frame that a test reads needs one.
        App->BasicDialogs->Dialogs = NewMenu(R"(FrameMessage: Label LabelMessage, Button ButtonOk
                FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo)");
        Profile->EditorSettings = new CGamePlayerProfileChunk_EditorSettings;
        CurrentGame().Profile = Profile.Get();
        // This comes last because a new editor takes its screen from the resources and its open
        // plug-ins from the profile. A test that changes either of them afterwards has to call Use
        // again.
        Use(new CTestMapEditor);
    }

    void Write(const std::string& name, const std::string& text) const
    {
        // This changes only the disk. The manager learns of a new file in ReloadAll; for a file
        // that it knows already, opening the plug-in is enough to get the new text.
        Environment.Files.Disk.Write("user/Scripts/EditorPlugins/" + name + ".Script.txt", text);
    }
    CGameCtnEditorPluginScriptHandler* Find(std::u16string_view name) const
    {
        // Only running plug-ins are searched, so null means that the plug-in was never opened, did
        // not compile, was closed or has ended. The pointer belongs to EditorPlugins: a test that
        // needs the plug-in after it has closed must hold a reference of its own.
        for (const auto& plugin : Edit->EditorPlugins)
            if (plugin->GetScript()->Fid->FileName == CFastStringInt(name) + u".Script.txt") return plugin.Get();
        return nullptr;
    }
    // The manager knows plug-ins by their file names, hence the added extension. The call opens a
    // closed plug-in and closes an open one, so its effect depends on what ran before.
    void Toggle(std::u16string_view name) const { Edit->PluginManager->Toggle(CFastStringInt(name) + u".Script.txt"); }
    // Runs `statements` as a plug-in, for some frames. Scripts answer by setting the colour of the selection.
    GmVec3 Run(const std::string& statements, u32 frames = 1)
    {
        // Black is the answer "no": a script that fails or never reaches its assignment leaves the
        // colour at zero, and the result of an earlier run cannot be mistaken for that of this
        // one.
        Edit->CustomSelectionColor = {};
        Write("Test", InMain(statements));
        Edit->PluginManager->ReloadAll();
        Toggle(u"Test");
        EXPECT_TRUE(Find(u"Test")) << statements;
        Frames(frames);
        // A script that has come to its end is no longer in the list, and Toggle would then open
        // it again. The colour is read after closing, which works because closing a plug-in leaves
        // the colour alone.
        if (Find(u"Test")) Toggle(u"Test");
        return GetColor();
    }
    GmVec3 GetColor() const
    {
        const GmColor& color = Edit->CustomSelectionColor;
        return { color.r, color.g, color.b };
    }
    std::string GetMessage() const
    {
        // The result is empty both when no dialog is shown and when the frame has no such label,
        // so a comparison with "" checks that nobody was asked or told anything.
        auto* const label = FindNamed<CControlLabel>(App->BasicDialogs->Dialogs->GetCurrentFrame(), "LabelMessage");
        return App->BasicDialogs->IsDialogShown() && label ? ToUtf8(label->GetText()) : "";
    }

    // The capture lives as long as the test, so Text holds the messages of all scripts that the
    // test has run. Errors of running scripts are looked up here, whereas compilation errors are
    // shown in a dialog.
    const CLogCapture Lines;
    // One profile serves all editors of a test. What one editor stores about its plug-ins is
    // therefore there when Use makes the next one.
    const CMwNodRef<CGamePlayerProfile> Profile = new CGamePlayerProfile;
};

// Binds both calls to the implementations of CGameCtnEditorCommon, past those of CTestMapEditor,
// so that the undo tests work with the application's real undo stack.
struct CUndoingEditor : CTestMapEditor {
    void AutoSave() override { CGameCtnEditorCommon::AutoSave(); }
    void UndoRedo(bool isUndo) override { CGameCtnEditorCommon::UndoRedo(isUndo); }
};

// The script is compiled but not run. The compile settings come from a plug-in handler, so the
// names and types that are accepted are those that a real plug-in sees. A failure adds the
// compiler's log to the test's output, as the returned value alone would not tell which statement
// was refused.
bool Compiles(const std::string& statements)
{
    const CMwNodRef<CGameCtnEditorPluginScriptHandler> handler = new CGameCtnEditorPluginScriptHandler;
    SScriptCompilationLog log;
    CScript* const script =
        CScriptEngine::Get()->CompileScript(InMain(statements), handler->GetCompileSettings(), &log);
    if (!script) ADD_FAILURE() << log.GetText();
    return script;
}

} // namespace

TEST_F(EditorPlugins, ScriptsCanUseTheMembersOfTheirHandler)
{
    // Since nothing here runs, null models and cells without blocks do no harm. What counts is
    // that each name exists, takes these arguments and gives a value of the expected type; the
    // assignments to Ok, for instance, demand a Boolean.
    EXPECT_TRUE(Compiles(R"(
        declare Map2 <=> Map;
        if (Now < 0) { ComputeShadows(); Undo(); Redo(); Quit(); Help(); Validate(); AutoSave(); OpenToolsMenu(); }
        if (Now < 0) { SaveMap("Name", "Folder"); }
        PlaceMode = @PlaceMode::Block;
        EditMode = @EditMode::Place;
        UndergroundMode = False;
        BlockStockMode = False;
        CursorCoord = <1, 2, 3>;
        CursorDir = @CardinalDirections::East;
        declare Model <=> CursorBlockModel;
        CursorBlockModel = Null;
        CursorTerrainBlockModel = Null;
        CursorMacroblockModel = Null;
        CameraVAngle = 0.5;
        CameraHAngle = 0.5;
        CameraToTargetDistance = 100.;
        TargetedPosition = <1., 2., 3.>;
        if (Now < 0) { RemoveAllBlocks(); RemoveAllTerrain(); RemoveAllOffZone(); RemoveAllObjects(); RemoveAll(); }
        if (Now < 0) { RemoveAllBlocksAndTerrain(); ShowCustomSelection(); HideCustomSelection(); }
        if (Now < 0) { CopyPaste_Copy(); CopyPaste_Cut(); CopyPaste_Remove(); CopyPaste_SelectAll(); }
        CopyPaste_ResetSelection();
        declare Ground = False;
        declare Variant = 0;
        declare Ok = CanPlaceBlock(Model, <1, 2, 3>, @CardinalDirections::North, Ground, Variant);
        Ok = PlaceBlock(Model, <1, 2, 3>, @CardinalDirections::North);
        Ok = CanPlaceBlock_NoDestruction(Model, <1, 2, 3>, @CardinalDirections::North, Ground, Variant);
        Ok = PlaceBlock_NoDestruction(Model, <1, 2, 3>, @CardinalDirections::North);
        Ok = CanPlaceRoadBlocks(Model, <1, 2, 3>, <1, 2, 3>);
        Ok = PlaceRoadBlocks(Model, <1, 2, 3>, <1, 2, 3>);
        Ok = CanPlaceTerrainBlocks(Model, <1, 2, 3>, <1, 2, 3>);
        Ok = PlaceTerrainBlocks(Model, <1, 2, 3>, <1, 2, 3>);
        Ok = PlaceTerrainBlocks_NoDestruction(Model, <1, 2, 3>, <1, 2, 3>);
        declare Macroblock <=> CursorMacroblockModel;
        Ok = CanPlaceMacroblock(Macroblock, <1, 2, 3>, @CardinalDirections::North);
        Ok = PlaceMacroblock(Macroblock, <1, 2, 3>, @CardinalDirections::North);
        Ok = CanPlaceMacroblock_NoDestruction(Macroblock, <1, 2, 3>, @CardinalDirections::North);
        Ok = PlaceMacroblock_NoDestruction(Macroblock, <1, 2, 3>, @CardinalDirections::North);
        declare Block <=> GetBlock(<1, 2, 3>);
        Ok = RemoveBlock(<1, 2, 3>);
        Ok = RemoveTerrainBlocks(<1, 2, 3>, <1, 2, 3>);
        declare Height = GetBlockGroundHeight(Model, 1, 2, @CardinalDirections::North);
        declare Start <=> GetStartLineBlock();
        CopyPaste_AddOrSubSelection(<1, 2, 3>, <1, 2, 3>);
        Ok = CopyPaste_Symmetrize();
        SaveMacroblock(Macroblock);
        declare Count = Blocks.count + BlockModels.count + TerrainBlockModels.count + MacroblockModels.count;
        foreach (Anchor in AnchorData) { Anchor.Tag = Anchor.DefaultTag; Anchor.Order = Anchor.DefaultOrder; }
        foreach (Event in PendingEvents) { if (Event.Type == CGameCtnEditorPluginScriptEvent::Type::MapModified) yield; }
        CustomSelectionCoords.add(<1, 2, 3>);
        CustomSelectionRGB = <1., 0., 0.>;
        declare Layer <=> UILayerCreate();
        Count = UILayers.count;
        UILayerDestroy(Layer);
        UILayerDestroyAll();
        DrovalinkText = "<frame/>";
        declare Page <=> DrovalinkPage;
    )"));
    // The counterpart of the check above: a name that does not exist must be refused, otherwise
    // the long script would prove nothing.
    SScriptCompilationLog log;
    const CMwNodRef<CGameCtnEditorPluginScriptHandler> handler = new CGameCtnEditorPluginScriptHandler;
    EXPECT_FALSE(CScriptEngine::Get()->CompileScript(InMain("Fly();"), handler->GetCompileSettings(), &log));

    std::map<u32, std::string> members;
    // The callback returns false to go on to the next member, so the search visits all of them and
    // finds none. The map is sorted by id, which makes its first and last entries the lowest and
    // the highest id.
    CGameCtnEditorPluginScriptHandler::ClassInfo.FindOwnMember([&](const SMwMemberInfo& member) {
        members[member.Id()] = member.Name;
        return false;
    });
    // Two members with the same id would share an entry and lower the count. The ids run from 0x00
    // to 0x47, which is 71, so they have room for exactly 72 members: together these three checks
    // show that there is neither a gap nor a duplicate.
    EXPECT_EQ(members.size(), 72u);
    EXPECT_EQ(members.begin()->first, 0x03160000u);
    EXPECT_EQ(members.rbegin()->first, 0x03160047u);
    // Samples across the range, because a wrong order of members would pass the checks above. Id
    // 0x25, for example, is looked up as 0x03160025. An id without a member yields an empty name
    // and fails the comparison.
    for (const auto& [id, name] : { std::pair(0x08u, "SaveMap"),
                                    { 0x25u, "CanPlaceBlock" },
                                    { 0x39u, "SaveMacroblock" },
                                    { 0x3Au, "Blocks" },
                                    { 0x41u, "CustomSelectionRGB" },
                                    { 0x42u, "UILayers" } })
        EXPECT_EQ(members[0x03160000 + id], name);
}

TEST_F(EditorPlugins, RunOnceInEachFrame)
{
    Write("New", "#RequireContext CGameCtnEditorPluginScriptHandler\n\nwhile(True)\n{\n\tyield;\n}");
    Write("Count", EachFrame("CustomSelectionRGB = CustomSelectionRGB + <1., 0., 0.>;"));
    Write("Units",
          "#RequireContext CGameCtnEditorPluginScriptHandler\n#Include \"MapUnits\" as Units\nmain() { yield; }");
    // The script named Count adds 1 to red in each run, so red counts its runs only if it starts
    // from zero.
    Edit->CustomSelectionColor = {};
    Edit->PluginManager->ReloadAll();
    for (const char16_t* name : { u"New", u"Count", u"Units" }) Toggle(name);
    EXPECT_EQ(Edit->EditorPlugins.size(), 3u);
    Frames(7);
    EXPECT_EQ(GetColor().x, 7);
    // The script that includes the library yields once and ends in its second frame, yet the
    // library is still there after seven. It goes when the editor closes.
    EXPECT_TRUE(CScriptEngine::Get()->GetLibrary("MapUnits"));
    Close();
    EXPECT_FALSE(CScriptEngine::Get()->GetLibrary("MapUnits"));
}

TEST_F(EditorPlugins, TakeTheirMarksWithThemWhenTheyClose)
{
    Write("Marks", InMain("CustomSelectionCoords.add(<1, 2, 3>); while (True) { HideCustomSelection(); yield; }"));
    Write("Reads", EachFrame("declare Count = CustomSelectionCoords.count;"));
    Edit->PluginManager->ReloadAll();
    for (const char16_t* name : { u"Marks", u"Reads" }) Toggle(name);
    Frames(2);
    EXPECT_EQ(Edit->CustomSelectionCoords.size(), 1u);
    // Reads is still open here and only looks at the cells. Closing Marks must nevertheless remove
    // the cells that Marks has added and undo its call of HideCustomSelection, so that marked
    // cells are visible again.
    Toggle(u"Marks");
    EXPECT_TRUE(Edit->CustomSelectionCoords.empty() && Edit->ShowsCustomSelection);
}

TEST_F(EditorPlugins, CanRemoveBlocksWhileIteratingOverThem)
{
    ASSERT_TRUE(Place(*Environment.House, { 3, 2, 3 }));
    ASSERT_TRUE(Place(*Environment.Tower, { 8, 2, 8 }));
    // Counts what has to remain: all blocks less the two that were just placed and less the clips,
    // which disappear along with the blocks that they belong to. RemoveBlock leaves the terrain,
    // although the script calls it for the cells of terrain blocks too.
    const u32 ground = u32(Map->Blocks.size()) - 2 -
                       u32(std::ranges::count_if(Map->Blocks, [](const auto& block) { return block->IsClip(); }));
    // The second loop reads the list again in the frame of the removals. A coordinate below zero
    // would set Count to 0 and so break the check that the first number is larger than the second.
    // After the yield, the script counts what is left in a new frame.
    const GmVec3 counts = Run(R"(
        declare Count = Blocks.count;
        foreach (Block in Blocks) { declare Ok = RemoveBlock(Block.Coord); }
        foreach (Block in Blocks) { if (Block.Coord.X < 0) Count = 0; }
        yield;
        CustomSelectionRGB = <1. * Count, 1. * Blocks.count, 0.>;)",
                              2);
    EXPECT_GT(counts.x, counts.y);
    EXPECT_EQ(counts.y, ground);
    for (const auto& block : Map->Blocks) EXPECT_TRUE(block->IsTerrain());
}

TEST_F(EditorPlugins, CellsOutsideTheMapAreRefused)
{
    Edit->SelectBlockModel(AsBlockInfoUnchecked(Environment.House.Nod()).Get());
    Edit->SelectTerrainBlockModel(Environment.Ground.Collection->FindZone(CMwId("Cliff"))->GetBlockInfo().Get());
    // Puts the question into the condition of an if and returns whether the script coloured the
    // selection. A script that stops with an error also gives false; one that does not compile is
    // reported by Run.
    const auto ask = [&](const std::string& question) {
        return Run("declare House <=> CursorBlockModel; declare Cliff <=> CursorTerrainBlockModel;"
                   "declare Ground = False; declare Variant = 0; if (" +
                   question + ") CustomSelectionRGB = <1., 0., 0.>;")
                   .x == 1;
    };
    EXPECT_TRUE(ask("CanPlaceBlock(House, <4, 2, 4>, @CardinalDirections::North, Ground, Variant)"));
    EXPECT_FALSE(ask("CanPlaceBlock(House, <4, 0, 4>, @CardinalDirections::North, Ground, Variant)"));
    EXPECT_FALSE(ask("CanPlaceBlock(House, <-1, 2, 4>, @CardinalDirections::North, Ground, Variant)"));
    EXPECT_FALSE(ask("PlaceTerrainBlocks(Cliff, <-1, 0, 4>, <4, 0, 4>)"));
    // The height of -5 is accepted here, while the call above fails for its column at x = -1. So
    // terrain is checked against the map's width and depth but not refused for its height.
    EXPECT_TRUE(ask("PlaceTerrainBlocks(Cliff, <4, -5, 4>, <6, -5, 6>)"));
    // For a column outside the map, the height is -1 rather than an error that would end the
    // script.
    EXPECT_TRUE(ask("GetBlockGroundHeight(House, -1, 4, @CardinalDirections::North) == -1"));
    // The cell is remembered because a refused cursor must stay where it was, not move to the
    // nearest edge. The second assignment shows that the cursor can be moved at all.
    const GmNat3 cell = GetCell();
    Run("CursorCoord = <99, 2, 2>;");
    EXPECT_EQ(GetCell(), cell);
    Run("CursorCoord = <3, 2, 2>;");
    EXPECT_EQ(GetCell(), (GmNat3{ 3, 2, 2 }));
}

// The ramp needs a hill that is larger than its own column. In the simple editor, the blocks around the ramp came with
// the map and must stay, so the ramp is not placed. A free editor removes the blocks that are in the way.
TEST_F(EditorPlugins, BlocksWithoutTheirGroundAreNotPlaced)
{
    const auto hut = AddModel<CGameCtnBlockInfoClassic>("Hut");
    // Places huts on the eight cells around (9, 9) and leaves the middle free, so the ramp's own
    // cell is never what prevents it.
    for (u32 x = 8; x <= 10; ++x)
        for (u32 z = 8; z <= 10; ++z)
            if (x != 9 || z != 9) ASSERT_TRUE(Place(*hut, { x, 2, z }));
    const auto ramp = Environment.AddModel<CGameCtnBlockInfoClassic>("Ramp");
    CGameCtnBlockInfoVariantGround& variant = *ramp->VariantBaseGround;
    variant.AutoTerrainPlaceType = EAutoTerrainPlace::Force;
    variant.AutoTerrains.push_back(new CGameCtnAutoTerrain);
    variant.AutoTerrains[0]->Offset = {};
    variant.AutoTerrains[0]->CreateGenealogy(CMwId("Cliff"), 9, kNorth);
    using enum CGameCtnEditorCommon::EMapEditor;
    // Simple has to come first. It leaves the huts as they are for the second round, while Free
    // removes those that are in the way.
    for (const auto kind : { Simple, Free }) {
        Use(new CTestMapEditor(kind));
        Edit->SelectBlockModel(ramp.Get());
        const GmVec3 answers = Run("declare Ground = False; declare Variant = 0; declare Ramp <=> CursorBlockModel;"
                                   "if (CanPlaceBlock(Ramp, <9, 2, 9>, @CardinalDirections::North, Ground, Variant))"
                                   "    CustomSelectionRGB = <1., 0., 0.>;"
                                   "if (PlaceBlock(Ramp, <9, 2, 9>, @CardinalDirections::North))"
                                   "    CustomSelectionRGB = <1., 1., 0.>;");
        // Red is 1 in both editors, since CanPlaceBlock agrees in both; only PlaceBlock adds
        // green. This gives (1, 0, 0) for the simple editor, where the answer was yes but nothing
        // was placed, and (1, 1, 0) for the free one.
        EXPECT_EQ(answers, (GmVec3{ 1, float(kind == Free), 0 }));
        EXPECT_EQ(Grid().GetBlockAt({ 9, 2, 9 })->IsTerrain(), kind == Simple);
    }
}

// If a plug-in asks to save a second macroblock before the user has answered, the question is about the second one, and
// the first one is not saved.
TEST_F(EditorPlugins, SaveMacroblocksOnlyIfTheUserAgrees)
{
    const auto makeMacroblock = [&](const char* name) {
        const CMwNodRef<CGameCtnMacroBlockInfo> macroblock = new CGameCtnMacroBlockInfo;
        macroblock->Ident = SMapEnvironment::Ident(CMwId(name));
        macroblock->Name = FromUtf8(name);
        macroblock->Blocks = { { .Ident = Environment.House->Ident } };
        return macroblock;
    };
    const auto isSaved = [&](const std::string& name) {
        return std::filesystem::exists(Environment.Files.Disk.Host / "user/Blocks" / (name + ".Macroblock.Kvz"));
    };
    // This plug-in stays open during the whole test and shows how many macroblock models scripts
    // can see. The number must follow a save without the plug-in being started again.
    Write("Count", EachFrame("CustomSelectionRGB = <1. * MacroblockModels.count, 0., 0.>;"));
    Edit->PluginManager->ReloadAll();
    Toggle(u"Count");
    Frame();
    EXPECT_EQ(GetColor().x, 0);
    // The refusal comes first, because after an accepted save the file and the article would be
    // there and a refusal could no longer be seen.
    for (const bool isAllowed : { false, true }) {
        SCOPED_TRACE(isAllowed);
        const auto first = makeMacroblock("First"), second = makeMacroblock("Second");
        AskSaveMacroblockFromScript(*Edit, *first);
        // This frame brings up the question about the first macroblock, so the second request
        // arrives while a question is already open.
        Frame();
        AskSaveMacroblockFromScript(*Edit, *second);
        Frame();
        EXPECT_NE(GetMessage().find("the macroblock Second"), std::string::npos) << GetMessage();
        App->Editor = Edit;
        SMwMemberPath answer;
        answer.SetFromText(*App->BasicDialogs, isAllowed ? "AskYesNo_Yes" : "AskYesNo_No");
        ASSERT_EQ(App->BasicDialogs->ParamSetByPath(answer, nullptr), kParamDone);
        Frames(3);
        App->Editor = {};
        EXPECT_FALSE(isSaved("First"));
        EXPECT_EQ(isSaved("Second"), isAllowed);
        EXPECT_EQ(GetColor().x, isAllowed);
        EXPECT_EQ(Environment.Ground.Collection->ArticleMacroBlockInfoList.size(), size_t(isAllowed));
    }
    // The macroblock cannot be saved, because a folder has the name of its file.
    const auto& articles = Environment.Ground.Collection->ArticleMacroBlockInfoList;
    // Holds the article from the successful round, so that the check below can tell whether the
    // failed save has replaced it by another one with the same name.
    const CMwNodRef<CGameCtnArticle> former = articles[0];
    const auto path = Environment.Files.Disk.Host / "user/Blocks/Second.Macroblock.Kvz";
    std::filesystem::remove(path);
    // The inner folder keeps the outer one from being empty. An empty folder could be removed like
    // a file, and the save might then succeed.
    std::filesystem::create_directories(path / "InTheWay");
    AskSaveMacroblockFromScript(*Edit, *makeMacroblock("Second"));
    Frame();
    SMwMemberPath answer;
    answer.SetFromText(*App->BasicDialogs, "AskYesNo_Yes");
    ASSERT_EQ(App->BasicDialogs->ParamSetByPath(answer, nullptr), kParamDone);
    Frames(3);
    EXPECT_EQ(GetMessage(), "Could not save the macroblock!\nThere is a folder in place of the file");
    EXPECT_TRUE(articles.size() == 1 && articles[0] == former);
    // The error message has to be gone, and the task behind it finished, before the next request.
    // Otherwise the last check would see the old dialog.
    App->BasicDialogs->HideDialogs();
    Frames(3);

    // A name that leads out of the folder for macroblocks is dropped before the user is asked, so
    // no dialog appears.
    AskSaveMacroblockFromScript(*Edit, *makeMacroblock("..\\Third"));
    Frame();
    EXPECT_FALSE(App->BasicDialogs->IsDialogShown());
}

TEST_F(EditorPlugins, PlaceRoadBlocksUsesTheGivenModel)
{
    // The cursor holds the house while the script passes each model of the list in turn. Roads in
    // the four cells therefore prove that the argument was used and not the cursor's model.
    Edit->SelectBlockModel(AsBlockInfoUnchecked(Environment.House.Nod()).Get());
    Run("foreach (Model in BlockModels) { declare Ok = PlaceRoadBlocks(Model, <10, 2, 10>, <13, 2, 10>); }");
    for (u32 x = 10; x <= 13; ++x) {
        const CGameCtnBlock* const block = Grid().GetBlockAt({ x, 2, 10 });
        EXPECT_TRUE(block && block->BlockInfo.Get() == Environment.Road.Get()) << x;
    }
}

TEST_F(EditorPlugins, FindBlockModelsByNameAndPlaceThem)
{
    Environment.House->Name = u"My house";
    Run("foreach (Model in BlockModels) if (Model.Name == \"My house\" && !Model.IsRoad &&"
        " Model.WayPointType == CGameCtnBlockInfo::EWayPointType::None)"
        " { declare Ok = PlaceBlock(Model, <3, 2, 3>, @CardinalDirections::North); }");
    const CGameCtnBlock* const block = Grid().GetBlockAt({ 3, 2, 3 });
    EXPECT_TRUE(block && block->BlockInfo.Get() == Environment.House.Get());
}

// Plug-ins put the names of blocks and the tags of waypoints into their pages as they read them. Strangers may have
// chosen both.
TEST_F(EditorPlugins, NamesOfStrangersAddNothingToTheirPages)
{
    // The text closes its attribute and its element and then begins another one. Pasted unchanged
    // between the quotes of a label, it would give <label text="Rock'n'Roll"/><label id="Forged"
    // text=""/>, so the page would have a second label with the id Forged.
    const char* const forged = "Rock'n'Roll\"/><label id=\"Forged\" text=\"";
    Environment.House->Name = FromUtf8(forged);
    // The waypoint property makes each house an anchor, so the placed one appears in AnchorData
    // and the script can read a tag from it and from its model.
    Environment.House->WaypointSpecialProperty = new CGameWaypointSpecialProperty;
    Environment.House->WaypointSpecialProperty->Tag = forged;
    CGameCtnBlock* const block = Place(*Environment.House, { 3, 2, 3 });
    ASSERT_TRUE(block);
    Map->IsModified = false;
    // The label Own shows that the page could be read at all; without it, a page rejected as a
    // whole would also lack the label Forged. The script also writes the tag back as it has read
    // it, which must neither change the stored tag nor mark the map as modified.
    EXPECT_EQ(Run(R"(
        declare Page = "<label id=\"Own\"/>";
        foreach (Model in BlockModels) Page = Page ^ "<label text=\"" ^ Model.Name ^ "\"/>";
        foreach (Anchor in AnchorData) {
            Page = Page ^ "<label text=\"" ^ Anchor.Tag ^ Anchor.DefaultTag ^ "\"/>";
            Anchor.Tag = Anchor.Tag;
        }
        DrovalinkText = Page;
        if (AnchorData.count == 1 && DrovalinkPage.GetFirstChild("Own") != Null &&
            DrovalinkPage.GetFirstChild("Forged") == Null) CustomSelectionRGB = <1., 0., 0.>;)")
                  .x,
              1);
    EXPECT_FALSE(Map->IsModified) << "the tag stays as it is";
}

TEST_F(EditorPlugins, EditsOfAFrameReachEachPluginAsOneEvent)
{
    constexpr const char* kColors[] = { "<1., 0., 0.>", "<0., 1., 0.>", "<0., 0., 1.>" };
    // Each plug-in adds 1 to a colour channel of its own for each event that it gets, so the three
    // channels are three separate counters.
    const auto count = [&](u32 color, const std::string& answer) {
        return EachFrame("foreach (Event in PendingEvents) { CustomSelectionRGB = CustomSelectionRGB + " +
                         std::string(kColors[color]) + "; " + answer + " }");
    };
    Write("A", count(0, ""));
    // The limit of 3 ends the test even if each removal caused an event. With the house in place,
    // the first event finds green at 1 and removes it. The second finds green at 2 and tries
    // again, but the cell is empty, so no third event follows.
    Write("B", count(1, "if (CustomSelectionRGB.Y < 3.) { declare Ok = RemoveBlock(<3, 2, 3>); }"));
    Write("C", count(2, ""));
    ASSERT_TRUE(Place(*Environment.House, { 3, 2, 3 }));
    Edit->CustomSelectionColor = {};
    Edit->PluginManager->ReloadAll();
    for (const char16_t* name : { u"A", u"B", u"C" }) Toggle(name);
    Frame();
    EXPECT_EQ(GetColor(), GmVec3());
    Edit->OnMapModified();
    Edit->OnMapModified();
    Frame();
    // Two changes before the frame arrive as one event. Blue is 1 as well, so what the second
    // plug-in removes in this frame reaches the others only in the next one.
    EXPECT_EQ(GetColor(), (GmVec3{ 1, 1, 1 }));
    Frame();
    EXPECT_EQ(GetColor(), (GmVec3{ 2, 2, 2 })) << "what the second one did";
    Frames(3);
    EXPECT_EQ(GetColor(), (GmVec3{ 2, 2, 2 }));
}

TEST_F(EditorPlugins, CannotSetModesWhileThePlaceModeIsPlugin)
{
    Run("PlaceMode = @PlaceMode::Macroblock; PlaceMode = @PlaceMode::Terraform; EditMode = @EditMode::Erase;");
    EXPECT_EQ(Edit->GetModes().Place, EPlaceMode::Terraform);
    EXPECT_EQ(Edit->GetModes().Edit, EEditMode::Erase);
    Edit->SetPlaceMode(EPlaceMode::Plugin);
    Run("PlaceMode = @PlaceMode::Block; EditMode = @EditMode::Pick;");
    EXPECT_EQ(Edit->GetModes().Place, EPlaceMode::Plugin);
    // The edit mode was Erase before. Changing to Plugin has set it to Place, and the script's
    // Pick does not get through.
    EXPECT_EQ(Edit->GetModes().Edit, EEditMode::Place);
}

TEST_F(EditorPlugins, ShowPagesOfTheirOwn)
{
    auto* const screen = Edit->GetScreen()->GetPluginFrame();
    ASSERT_TRUE(screen);
    // The first run replaces its own page 20 times and adds three layers, each with one label. The
    // second removes all layers if it finds its own page, then creates empty ones up to 1,000. The
    // third tries to create one more.
    Write("Pages", InMain(R"(
        for (I, 1, 20) DrovalinkText = "<label text=\"" ^ I ^ "\"/>";
        DrovalinkText = """<label id="Main" text="Hello"/>""";
        for (I, 1, 3) {
            declare Layer <=> UILayerCreate();
            Layer.DrovalinkPage = "<label text=\"More\"/>";
        }
        yield;
        if (DrovalinkPage.GetFirstChild("Main") != Null) UILayerDestroyAll();
        while (UILayers.count < 1000) { declare Layer <=> UILayerCreate(); }
        yield;
        declare Layer <=> UILayerCreate();)"));
    Edit->PluginManager->ReloadAll();
    Toggle(u"Pages");
    // The reference keeps the handler alive, because getNumbers reads it independently of the
    // editor's list.
    const CMwNodRef<CGameCtnEditorPluginScriptHandler> plugin = Find(u"Pages");
    ASSERT_TRUE(plugin);
    const auto getNumbers = [&] {
        std::vector<u32> numbers;
        for (const auto& layer : *static_cast<const CGameUILayers*>(MemberValue(*plugin, "UILayers")))
            numbers.push_back(layer->GetNumber());
        return numbers;
    };
    Frame();
    EXPECT_EQ(getNumbers(), (std::vector<u32>{ 5, 6, 7 }));
    const auto count = [&] {
        std::vector<CControlBase*> labels;
        screen->CollectDescendantsOfClass(ClassIdOf<CControlLabel>, labels);
        return labels.size();
    };
    // One label from the plug-in's own page and three from its layers. The 20 earlier pages must
    // have left nothing behind.
    EXPECT_EQ(count(), 4u);
    Frame();
    EXPECT_EQ(getNumbers().size(), 1000u);
    EXPECT_EQ(count(), 1u) << "its own page stays";
    Frame();
    // The layer beyond the 1,000th is refused with this error in the log.
    EXPECT_NE(Lines.Text.find("Unable to create Layer."), std::string::npos);
    Toggle(u"Pages");
    EXPECT_TRUE(screen->GetChilds().empty());

    // Numbers have 16 bits and start over at the end of their range. After 65533 comes 65534, and
    // the next one is 3: the numbers 65535 and 0 to 2 are left out.
    CGameUILayers layers;
    u16 last = 65533;
    for (const u16 number : { 65534, 3 }) {
        CGamePlaygroundUILayer* layer = nullptr;
        ASSERT_EQ(CreateUILayer(layers, &last, layer), kParamDone);
        EXPECT_EQ(layer->GetNumber(), number);
    }
}

TEST_F(EditorPlugins, DrovalinkPageFollowsDrovalinkTextAtOnce)
{
    // Twelve doublings make a page of 4,096 labels, which is replaced in the same frame. The
    // script must then find the label of the second text without a yield, so the page it reads
    // cannot be left over from the first.
    const GmVec3 color = Run(R"(
        declare Many = "<label/>";
        for (I, 1, 12) Many = Many ^ Many;
        DrovalinkText = Many;
        DrovalinkText = """<label id="Next"/>""";
        if (DrovalinkPage.GetFirstChild("Next") != Null) CustomSelectionRGB = <1., 0., 0.>;)");
    EXPECT_EQ(color, (GmVec3{ 1, 0, 0 }));
}

TEST_F(EditorPlugins, OpenPluginsAndTheirPositionsAreRestored)
{
    for (const char* name : { "Stays", "Goes", "goes" }) Write(name, EachFrame(""));
    Write("Clears", InMain("RemoveAll();"));
    Edit->PluginManager->ReloadAll();
    for (const char16_t* name : { u"Stays", u"Goes", u"Clears" }) Toggle(name);
    Frame();
    Edit->PluginManager->ChooseToEdit(u"Stays.Script.txt");
    SMwMemberPath offset;
    ASSERT_EQ(offset.SetFromText(*Edit, "PluginOffsetX"), 0u);
    const s32 way = 100;
    // Setting the offset through its member path moves the window as a change in the editor's
    // interface would. An offset of 100 becomes the window position -2, and choosing the plug-in
    // in the next editor turns this back into 100.
    EXPECT_EQ(Edit->ParamSetByPath(offset, &way), kParamDone);
    EXPECT_EQ(Find(u"Stays")->GetPages()->GetWindowPosition().x, -2);
    Toggle(u"Goes");
    Use(new CTestMapEditor);
    ASSERT_TRUE(Find(u"Stays"));
    EXPECT_EQ(Edit->EditorPlugins.size(), 1u) << "Clears has ended, and would clear this map too";
    EXPECT_EQ(Find(u"Stays")->GetPages()->GetWindowPosition().x, -2);
    // The profile keeps an entry for a plug-in that was opened and closed again, but does not
    // reopen it. Names that differ only in case have separate entries.
    ASSERT_TRUE(Profile->EditorSettings->FindPlugin(u"Goes.Script.txt"));
    EXPECT_FALSE(Profile->EditorSettings->FindPlugin(u"goes.Script.txt")) << "that is another one";
    Edit->PluginManager->ChooseToEdit(u"Stays.Script.txt");
    EXPECT_EQ(Edit->PluginOffset.x, 100);
    Edit->PluginManager->UnloadForEdit();
    EXPECT_FALSE(Find(u"Stays"));
    Edit->PluginManager->LoadAgainAfterEdit();
    EXPECT_TRUE(Find(u"Stays"));

    // This script ends in its first frame and so is not running when it is unloaded for editing.
    // Reading all files again must not start it, or it would clear the map a second time.
    Toggle(u"Clears");
    Frame();
    Edit->PluginManager->ChooseToEdit(u"Clears.Script.txt");
    Edit->PluginManager->UnloadForEdit();
    Edit->PluginManager->ReloadAll(); // because the user has saved the edited script under another name
    EXPECT_FALSE(Find(u"Clears"));

    Profile->EditorSettings->ReopensPlugins = false;
    Use(new CTestMapEditor);
    EXPECT_TRUE(Edit->EditorPlugins.empty());
}

TEST_F(EditorPlugins, AreMarkedInTheirListWhileTheyAreOpen)
{
    App->Resources->InterfaceEditorFid.Nod =
        NewEditorScreen("Frame FrameInventoryArticlesPlugins { ListCard ListCardArticles }");
    for (const char* name : { "A", "B" }) Write(name, EachFrame(""));
    // The entry has to be in the profile before Use, because the new editor decides at its start
    // which plug-ins to open.
    Profile->EditorSettings->SetPlugin({ u"B.Script.txt", true, {} });
    Use(new CTestMapEditor);
    auto* const list = FindNamed<CControlListCard>(Edit->FrameRoot.Get(), "ListCardArticles");
    // Several plug-ins can be open at once, so several rows must be able to carry a mark.
    list->AllowMultipleSelection = true;
    const auto getMarks = [&] { return std::pair(list->IsCardSelected(0), list->IsCardSelected(1)); };
    Edit->SetPlaceMode(EPlaceMode::Plugin);
    EXPECT_EQ(getMarks(), std::pair(false, true));
    // Choosing a row works like Toggle: row 0 opens A and leaves the mark of B, and row 1 then
    // closes B, which was already open.
    Edit->GetScreen()->ChooseRow(0);
    EXPECT_EQ(getMarks(), std::pair(true, true));
    Edit->GetScreen()->ChooseRow(1);
    EXPECT_EQ(getMarks(), std::pair(true, false));
    EXPECT_TRUE(Find(u"A"));
    EXPECT_FALSE(Find(u"B"));
}

TEST_F(EditorPlugins, FailingPluginDoesNotStopTheOthers)
{
    Write("Broken", InMain("Fly();"));
    Write("Ends", InMain("yield; declare Zero = 0; Zero = 1 / Zero;"));
    Write("Goes", EachFrame("CustomSelectionRGB = CustomSelectionRGB + <1., 0., 0.>;"));
    // The profile says that this plug-in was open, so ReloadAll tries to start it. Its error must
    // not open a dialog then, since the user has asked for nothing; the same error is shown when
    // the user opens it.
    Profile->EditorSettings->SetPlugin({ u"Broken.Script.txt", true, {} });
    Edit->CustomSelectionColor = {};
    Edit->PluginManager->ReloadAll();
    EXPECT_EQ(GetMessage(), "");
    Toggle(u"Broken");
    EXPECT_EQ(GetMessage(), "Compilation Error in: Broken.Script.txt");
    App->BasicDialogs->HideDialogs();
    for (const char16_t* name : { u"Ends", u"Goes" }) Toggle(name);
    Frames(5);
    // The script named Ends fails at its division by zero in the second frame. The other one must
    // go on, but may miss a frame or two of the five.
    EXPECT_GE(GetColor().x, 3);
    const size_t first = Lines.Text.find("EditorPlugin:Ends");
    EXPECT_NE(first, std::string::npos) << Lines.Text;
    // The error may appear only once. A second one would mean that the failed script was run
    // again.
    EXPECT_EQ(Lines.Text.find("EditorPlugin:Ends", first + 1), std::string::npos);
}

// One undo step takes back what a script has built until it failed, and nothing that the user has built.
TEST_F(EditorPlugins, UndoRevertsWhatAFailedPluginHasChanged)
{
    Use(new CUndoingEditor);
    // The stack then holds two states: the map without the house and the map with it. If the
    // script's changes had no step of their own, one undo would lead back to the first state and
    // take the user's house away as well.
    App->UndoStack->Reset();
    Edit->AutoSave();
    ASSERT_TRUE(Place(*Environment.House, { 3, 2, 3 }));
    Edit->AutoSave();
    Environment.Tower->Name = u"My tower";
    Run("foreach (Model in BlockModels) if (Model.Name == \"My tower\")"
        " { declare Ok = PlaceBlock(Model, <8, 2, 8>, @CardinalDirections::North); }"
        " declare Zero = 0; Zero = 1 / Zero;");
    const auto stands = [&](const GmNat3& cell, const CMwNodRef<CGameCtnBlockInfo>& model) {
        const CGameCtnBlock* const block = Grid().GetBlockAt(cell);
        return block && block->BlockInfo.Get() == model.Get();
    };
    // A failure by itself takes nothing back: the tower stands until the user undoes it.
    ASSERT_TRUE(stands({ 8, 2, 8 }, Environment.Tower.Get()));
    Edit->UndoRedo(true);
    EXPECT_FALSE(stands({ 8, 2, 8 }, Environment.Tower.Get()));
    EXPECT_TRUE(stands({ 3, 2, 3 }, Environment.House.Get()));
    Run("RemoveAll(); declare Zero = 0; Zero = 1 / Zero;");
    ASSERT_FALSE(stands({ 3, 2, 3 }, Environment.House.Get()));
    Edit->UndoRedo(true);
    EXPECT_TRUE(stands({ 3, 2, 3 }, Environment.House.Get()));
}

// A plug-in that was left open runs before its user has touched the map.
TEST_F(EditorPlugins, UndoRevertsWhatAReopenedPluginHasChanged)
{
    ASSERT_TRUE(Place(*Environment.House, { 3, 2, 3 }));
    // The script saves an undo step only after it has cleared the map. One undo can bring the
    // house back only if the editor has stored the map before the script's first run.
    Write("Clears", InMain("RemoveAll(); AutoSave(); while(True) yield;"));
    Profile->EditorSettings->SetPlugin({ u"Clears.Script.txt", true, {} });
    App->UndoStack->Reset();
    Use(new CUndoingEditor);
    const auto stands = [&] {
        const CGameCtnBlock* const block = Grid().GetBlockAt({ 3, 2, 3 });
        return block && block->Identifier == Environment.House->Ident;
    };
    EXPECT_FALSE(stands());
    Edit->UndoRedo(true);
    EXPECT_TRUE(stands());
}

TEST_F(EditorPlugins, GetBlockFindsABlockPlacedInTheSameFrame)
{
    Environment.House->Name = u"My house";
    EXPECT_EQ(Run("foreach (Model in BlockModels) if (Model.Name == \"My house\")"
                  " { declare Ok = PlaceBlock(Model, <8, 2, 8>, @CardinalDirections::North); }"
                  " declare House <=> GetBlock(<8, 2, 8>);"
                  " if (House != Null) CustomSelectionRGB = <1., 0., 0.>;")
                  .x,
              1);
}

TEST_F(EditorPlugins, KeepTheirBlocksWhenOthersAreRemoved)
{
    for (const u32 x : { 4, 7, 10, 12 }) ASSERT_TRUE(Place(*Environment.House, { x, 2, x }));
    // Three variables refer to blocks while two of these are removed. The first becomes Null. The
    // second refers to the house that was rebuilt in the same cell within the same frame, and the
    // third keeps its block although the list has changed. The yield puts the check into a later
    // frame, so that references are tested across frames.
    EXPECT_EQ(Run(R"(
        declare Removed <=> GetBlock(<4, 2, 4>);
        declare Rebuilt <=> GetBlock(<7, 2, 7>);
        declare Other <=> GetBlock(<10, 2, 10>);
        declare House <=> Rebuilt.BlockModel;
        declare Ok = RemoveBlock(<4, 2, 4>) && RemoveBlock(<7, 2, 7>);
        Ok = Ok && PlaceBlock(House, <7, 2, 7>, @CardinalDirections::North);
        yield;
        if (Ok && Removed == Null && Rebuilt.Coord == <7, 2, 7> && Other.Coord == <10, 2, 10>)
            CustomSelectionRGB = <1., 0., 0.>;)",
                  2)
                  .x,
              1)
        << Lines.Text;
}

TEST_F(EditorPlugins, PlacingARoadThatIsThereKeepsTheValidation)
{
    ASSERT_TRUE(Place(*Environment.Road, { 4, 2, 4 }));
    // A change of the map discards its validation. The road placed above is therefore announced
    // before the author's result is set, not after it.
    Edit->OnMapModified();
    Map->ChallengeParameters->MapType = u"Race";
    Map->SetAuthorResult(1000, 0);
    Edit->SelectBlockModel(Environment.Road.Get());
    const auto place = [&](const char* cell) {
        return Run("declare Ok = PlaceBlock(CursorBlockModel, " + std::string(cell) +
                   ", @CardinalDirections::North); if (Ok) CustomSelectionRGB = <1., 0., 0.>;")
            .x;
    };
    // PlaceBlock reports success for a road that is already there, but nothing changes and the
    // result stays. The road in the empty cell is a real change and ends the validation.
    EXPECT_EQ(place("<4, 2, 4>"), 1);
    EXPECT_TRUE(Map->IsValidated());
    EXPECT_EQ(place("<8, 2, 8>"), 1);
    EXPECT_FALSE(Map->IsValidated());
}

TEST_F(EditorPlugins, CanPlaceBlocksWhileIteratingOverThem)
{
    Environment.House->WaypointSpecialProperty = new CGameWaypointSpecialProperty;
    for (const u32 z : { 3, 8 }) ASSERT_TRUE(Place(*Environment.House, { 3, 2, z }));
    Edit->SelectBlockModel(AsBlockInfoUnchecked(Environment.House.Nod()).Get());
    // The houses at (3, 3) and (3, 8) each get a copy five cells further in x. The loop must not
    // reach the copies that it has placed: they would place copies as well and raise Seen above 2.
    // In the next frame, the four houses are four anchors, and Blocks shows the new total.
    const GmVec3 counts = Run(R"(
        declare House <=> CursorBlockModel;
        declare Seen = 0;
        foreach (Block in Blocks) if (Block.BlockModel == House) {
            declare Cell = Block.Coord + <5, 0, 0>;
            declare Ok = PlaceBlock(House, Cell, @CardinalDirections::North);
            declare Placed <=> GetBlock(Cell);
            if (Placed.BlockModel == House && Placed.Coord == Cell) Seen += 1;
        }
        yield;
        CustomSelectionRGB = <1. * Seen, 1. * AnchorData.count, 1. * Blocks.count>;)",
                              2);
    EXPECT_EQ(counts, (GmVec3{ 2, 4, float(Map->Blocks.size()) })) << Lines.Text;
}

TEST_F(EditorPlugins, IncludeScriptsOfTheUserAndOfTheGame)
{
    const auto& disk = Environment.Files.Disk;
    disk.Write("app/GameData/Scripts/Libs/Both.Script.txt", "Integer Get() { return 1; }");
    disk.Write("app/GameData/Scripts/Libs/Game.Script.txt", "Integer Get() { return 2; }");
    // This file has a byte order mark, as some text editors write it.
    disk.Write("user/Scripts/Libs/Both.Script.txt", "\xEF\xBB\xBFInteger Get() { return 3; }");
    disk.Write("user/x.Script.txt", "Integer Get() { return 4; }");
    // The files were written behind the program's back, so the folder of the game's scripts has to
    // be read again before an include can find them.
    UserFolders().GetFolder(SSystemStdFolders::kInData, kScriptsFolder)->Browse(true);
    const auto include = [&](const std::string& name) {
        Write("Test", "#RequireContext CGameCtnEditorPluginScriptHandler\n#Include \"" + name +
                          "\" as Lib\nmain() { CustomSelectionRGB = <1. * Lib::Get(), 0., 0.>; }");
        Edit->CustomSelectionColor = {};
        Edit->PluginManager->ReloadAll();
        // ReloadAll opens the plug-in itself if it was still running, and Toggle would then close
        // it.
        if (!Find(u"Test")) Toggle(u"Test");
        Frame();
        return GetColor().x;
    };
    // Both folders have a file with this name, and the user's wins. A name that only the game has
    // is still found. The path that leads out of the scripts folder is refused, so the script does
    // not start and the colour stays 0.
    EXPECT_EQ(include("Libs/Both.Script.txt"), 3);
    EXPECT_EQ(include("Libs/Game.Script.txt"), 2);
    EXPECT_EQ(include("../x.Script.txt"), 0);
    disk.Write("user/Scripts/Libs/Count.Script.txt", "Integer Get() { return Blocks.count; }");
    EXPECT_EQ(include("Libs/Count.Script.txt"), Map->Blocks.size()) << "what it includes sees the map, too";
}

TEST_F(EditorPlugins, MapTypeScriptRunsUnlessTheTypeIsRace)
{
    Environment.Files.Disk.Write(
        "user/Scripts/MapTypes/Hunt.Script.txt",
        "#RequireContext CGameCtnEditorMapTypeScriptHandler\n"
        "main() { ValidationStatus = CGameCtnEditorMapTypeScriptHandler::ValidationStatus::Validable; while(True) {"
        " foreach (Event in PendingEvents) if (Event.Type == CGameCtnEditorPluginScriptEvent::Type::StartValidation)"
        " ValidabilityRequirementsMessage = ValidabilityRequirementsMessage ^ \"Go\"; yield; } }");
    // The type is only written into the map; the editor notices the change in the next frame, ends
    // the former script and starts the new one.
    const auto choose = [&](const char16_t* type) {
        Map->ChallengeParameters->MapType = type;
        Frame();
        return Edit->EditorMapType;
    };
    // The type for races is recognised in any case and also behind a folder name. It has no
    // script, so there is no handler.
    for (const char16_t* race : { u"Race", u"RACE", u"Skarnvelde\\race" }) EXPECT_FALSE(choose(race));
    const CMwNodRef<CGameCtnEditorMapTypeScriptHandler> hunt = choose(u"Hunt");
    ASSERT_TRUE(hunt);
    EXPECT_EQ(hunt->ValidationStatus, CGameCtnEditorMapTypeScriptHandler::EValidation::Validable);
    // The click only queues the event, so the list that scripts see is still empty until the next
    // run. The script appends "Go" for each event, so a second delivery would show as "GoGo".
    const auto validate = [&] {
        Click("ButtonValidateOnClick");
        EXPECT_TRUE(Member<CFastBuffer<CMwNodRef<CMwNod>>>(*hunt, "PendingEvents").empty()) << "it has not run yet";
        Frames(2);
        return ToUtf8(Member<CFastStringInt>(*hunt, "ValidabilityRequirementsMessage"));
    };
    EXPECT_EQ(validate(), "Go");
    ASSERT_TRUE(Place(*Environment.House, { 3, 2, 3 }));
    Map->IsModified = false;
    Run("RemoveAllBlocks();");
    EXPECT_TRUE(Map->IsModified);
    // A change made by a plug-in counts like one by the user and resets the status. The script
    // sets Validable only once, at its start, so the next click finds a map that cannot be
    // validated and sends no event.
    EXPECT_EQ(hunt->ValidationStatus, CGameCtnEditorMapTypeScriptHandler::EValidation::NotValidable);
    EXPECT_EQ(validate(), "Go") << "not once more";
    EXPECT_FALSE(choose(u"Race"));
    EXPECT_FALSE(hunt->GetScript()) << "it has ended";
}

TEST_F(EditorPlugins, BrokenMapTypeScriptIsReportedAndKept)
{
    Environment.Files.Disk.Write("user/Scripts/MapTypes/Hunt.Script.txt", "main() { Fly(); }");
    Map->ChallengeParameters->MapType = u"Hunt";
    Frame();
    EXPECT_EQ(GetMessage(), "Compilation Error in: Hunt.Script.txt");
    // A plug-in that does not compile is not kept in the list, but the handler of a map type stays
    // with its script, so that the script can be opened and corrected.
    ASSERT_TRUE(Edit->EditorMapType);
    EXPECT_TRUE(Edit->EditorMapType->GetScript()) << "its author mends it there";
}

TEST_F(EditorPlugins, OnlyTheMapTypeScriptCanWriteMapMetadata)
{
    // Both scripts have the same body and differ only in their context class, so nothing else can
    // explain why one compiles and the other does not.
    const std::string write = "main() { declare metadata Integer Goals for Map; Goals += 3; while(True) yield; }";
    Write("Test", "#RequireContext CGameCtnEditorPluginScriptHandler\n" + write);
    Edit->PluginManager->ReloadAll();
    Toggle(u"Test");
    EXPECT_FALSE(Find(u"Test"));
    Environment.Files.Disk.Write("user/Scripts/MapTypes/Hunt.Script.txt",
                                 "#RequireContext CGameCtnEditorMapTypeScriptHandler\n" + write);
    Map->ChallengeParameters->MapType = u"Hunt";
    Frame();
    ASSERT_TRUE(Map->GetScriptTraits()->Metadata->Find("Goals"));
}

TEST_F(EditorPlugins, MapTypeValidationLastsUntilTheMapChanges)
{
    Environment.Files.Disk.Write(
        "user/Scripts/MapTypes/Hunt.Script.txt",
        "#RequireContext CGameCtnEditorMapTypeScriptHandler\n"
        "main() { while(True) {"
        " if (ValidationStatus == CGameCtnEditorMapTypeScriptHandler::ValidationStatus::NotValidable)"
        " ValidationStatus = CGameCtnEditorMapTypeScriptHandler::ValidationStatus::Validable;"
        " foreach (Event in PendingEvents) if (Event.Type == CGameCtnEditorPluginScriptEvent::Type::StartValidation)"
        " ValidationStatus = CGameCtnEditorMapTypeScriptHandler::ValidationStatus::Validated; yield; } }");
    Map->ChallengeParameters->MapType = u"Hunt";
    // The first two frames let the script raise its status from NotValidable to Validable, without
    // which the click would have no effect. The next two let it handle the event and answer with
    // Validated.
    const auto validate = [&] {
        Frames(2);
        EXPECT_FALSE(Map->IsValidated());
        Click("ButtonValidateOnClick");
        Frames(2);
        return Map->IsValidated();
    };
    EXPECT_TRUE(validate());
    Edit->OnMapModified();
    EXPECT_TRUE(validate());
    Edit->PluginManager->StartMapType(); // starts the map type as if the map had been opened again
    // No frame has passed, so the status comes from the map itself and not from a run of the new
    // script.
    EXPECT_EQ(Edit->EditorMapType->ValidationStatus, CGameCtnEditorMapTypeScriptHandler::EValidation::Validated);
    Map->ChallengeParameters->MapType = u"Race";
    Frame();
    EXPECT_FALSE(Map->IsValidated()) << "nobody has driven it";
}

TEST_F(EditorPlugins, RecheckKeepsTheValidationIfMetadataIsUnchanged)
{
    const std::string type = "CGameCtnEditorMapTypeScriptHandler";
    // The script yields before anything else and then reports Validable in each frame, as if it
    // did not know of an earlier validation. Goals is written only when the user asks for
    // validation: it goes from 0 to 3, and this change of metadata is what ends the validation.
    Environment.Files.Disk.Write("user/Scripts/MapTypes/Hunt.Script.txt",
                                 "#RequireContext " + type +
                                     "\nmain() { while(True) { yield; ValidationStatus = " + type +
                                     "::ValidationStatus::Validable; declare metadata Integer Goals for Map;"
                                     " foreach (Event in PendingEvents) if (Event.Type == "
                                     "CGameCtnEditorPluginScriptEvent::Type::StartValidation) Goals = 3; } }");
    Map->ChallengeParameters->MapType = u"Hunt";
    Frame();
    Map->ChallengeParameters->IsValidatedForScriptModes = true; // the map's file says that the map is validated
    Edit->PluginManager->StartMapType();
    Map->IsModified = false;
    Frames(3);
    EXPECT_TRUE(Map->IsValidated());
    EXPECT_FALSE(Map->IsModified) << "its user has only opened it";
    // The script looks at the map again, as after an undo. It finds the goals that it has validated, so the map stays
    // validated.
    Edit->EditorMapType->OnMapModified();
    Frames(2);
    EXPECT_TRUE(Map->IsValidated());
    Click("ButtonValidateOnClick");
    Frames(2);
    EXPECT_FALSE(Map->IsValidated()) << "nobody has reached these goals";
}

// A user who has mended a plug-in in another program gets the new text by opening the plug-in.
TEST_F(EditorPlugins, OpeningAPluginReadsItsCurrentFile)
{
    Write("Test", EachFrame("CustomSelectionRGB = <1., 0., 0.>;"));
    Edit->PluginManager->ReloadAll();
    // The text is written after ReloadAll, so only opening the plug-in can read it. The result is
    // -1 if the plug-in did not start. The colour is not reset between the calls, and the distinct
    // numbers 2 and 3 tell the texts apart.
    const auto open = [&](const std::string& text) {
        Write("Test", text);
        Toggle(u"Test");
        Frames(2);
        const bool isOpen = Find(u"Test");
        if (isOpen) Toggle(u"Test");
        App->BasicDialogs->HideDialogs();
        return isOpen ? GetColor().x : -1;
    };
    EXPECT_EQ(open(EachFrame("CustomSelectionRGB = <2., 0., 0.>;")), 2);
    EXPECT_EQ(open(InMain("Fly();")), -1);
    // The broken text in between must not stay behind: the plug-in can be opened again as soon as
    // its file is correct.
    EXPECT_EQ(open(EachFrame("CustomSelectionRGB = <3., 0., 0.>;")), 3);
}

TEST_F(EditorPlugins, ClosingAPluginRemovesItsCustomSelection)
{
    Write("Hides", InMain("HideCustomSelection(); while(True) yield;"));
    Write("Marks", InMain("CustomSelectionCoords.add(<1, 2, 3>); while(True) yield;"));
    Edit->PluginManager->ReloadAll();
    Toggle(u"Marks");
    Frames(2);
    EXPECT_EQ(Edit->CustomSelectionCoords.size(), 1u);
    Toggle(u"Marks");
    EXPECT_TRUE(Edit->CustomSelectionCoords.empty());
    Write("Reads", EachFrame("declare Count = CustomSelectionCoords.count;"));
    Edit->PluginManager->ReloadAll();
    // Marks has run for two frames before Reads is opened, so the cell is already marked when the
    // second plug-in first looks at the list. Looking at it must not make Reads the one whose
    // closing removes the marks.
    for (const char16_t* const name : { u"Marks", u"Reads" }) Toggle(name), Frames(2);
    Toggle(u"Reads");
    EXPECT_EQ(Edit->CustomSelectionCoords.size(), 1u) << "the marks of another plug-in";
    Toggle(u"Marks");
    EXPECT_TRUE(Edit->CustomSelectionCoords.empty());
    // the first call opens a plug-in that hides marked cells, the second one closes it
    for (const bool isShown : { false, true }) {
        Toggle(u"Hides");
        Frames(2);
        EXPECT_EQ(Edit->ShowsCustomSelection, isShown);
    }

    Environment.Files.Disk.Write("user/Scripts/MapTypes/Hunt.Script.txt",
                                 "#RequireContext CGameCtnEditorMapTypeScriptHandler\n"
                                 "main() { CustomSelectionCoords.add(<1, 2, 3>); while(True) yield; }");
    for (const char16_t* const type : { u"Hunt", u"Race" }) {
        Map->ChallengeParameters->MapType = type;
        Frames(2);
        // The cell is marked while the script of Hunt runs. Changing to Race ends that script, and
        // its marks go with it, as those of a plug-in do.
        EXPECT_EQ(Edit->CustomSelectionCoords.empty(), Map->IsRaceMapType());
    }
}

TEST_F(EditorPlugins, ChangedMetadataMarksTheMapAsModified)
{
    const std::string type = "CGameCtnEditorMapTypeScriptHandler";
    Environment.Files.Disk.Write("user/Scripts/MapTypes/Hunt.Script.txt",
                                 "#RequireContext " + type + "\nmain() { ValidationStatus = " + type +
                                     "::ValidationStatus::Validable; while(True) { yield;"
                                     " declare metadata Integer Goals for Map;"
                                     " declare metadata Text[] Names for Map;"
                                     " foreach (Event in PendingEvents) if (Event.Type == "
                                     "CGameCtnEditorPluginScriptEvent::Type::StartValidation)"
                                     " { Goals = 3; Names = [\"Gate\"]; ValidationStatus = " +
                                     type + "::ValidationStatus::NotValidable; } } }");
    Map->ChallengeParameters->MapType = u"Hunt";
    Frame();
    Map->ChallengeParameters->IsValidatedForScriptModes = true; // the map's file says that the map is validated
    Edit->PluginManager->StartMapType();
    Map->IsModified = false;
    Frames(3);
    // Declaring metadata creates it with default values, which must not count as a change. Only
    // the values written after the click mark the map as modified and end its validation.
    EXPECT_FALSE(Map->IsModified) << "its user has only opened it";
    EXPECT_TRUE(Map->IsValidated());
    Click("ButtonValidateOnClick");
    Frames(2);
    EXPECT_TRUE(Map->IsModified);
    EXPECT_FALSE(Map->IsValidated()) << "nobody has reached these goals";
}

// For scripts, all items and the blocks with a waypoint are anchors. No item has the id of another anchor, even of one
// in the same place.
TEST_F(EditorPlugins, EachAnchorHasItsOwnId)
{
    Environment.House->WaypointSpecialProperty = new CGameWaypointSpecialProperty;
    const auto lamp = AddItem("Lamp", { 4, 4, 4 });
    ASSERT_TRUE(Place(*Environment.House, { 5, 2, 5 }));
    // All three lamps have the same position; one also names the cell of the house, and the other
    // two name none. Ids made from the cell or the position alone would therefore coincide.
    for (const GmNat3& cell : { GmNat3{ 5, 2, 5 }, CGameCtnAnchoredObject::kNoCell, CGameCtnAnchoredObject::kNoCell })
        ASSERT_TRUE(PlaceAnchoredObject(Edit->Map, *lamp, { .BlockCoord = cell, .Position = { 176, 20, 176 } }));
    Environment.Files.Disk.Write(
        "user/Scripts/MapTypes/Hunt.Script.txt",
        "#RequireContext CGameCtnEditorMapTypeScriptHandler\nmain() { CustomEditAnchorData = True; while(True) {"
        " foreach (Event in PendingEvents) if (Event.Type == CGameCtnEditorPluginScriptEvent::Type::EditAnchor)"
        " AnchorData[Event.EditedAnchorDataId].Order = 7; yield; } }");
    Map->ChallengeParameters->MapType = u"Hunt";
    Frame();
    CGameCtnBlock& gate = *Grid().GetBlockAt({ 5, 2, 5 });
    // The script needs the frame before this to set CustomEditAnchorData, so that it takes over
    // the editing. It then uses the id in the event as an index into AnchorData. The order 7 must
    // arrive at the house and not at the lamp in the same cell.
    ASSERT_TRUE(Edit->EditorMapType && Edit->EditorMapType->EditSpecialProperty(gate));
    Frames(2);
    ASSERT_TRUE(gate.WaypointSpecialProperty);
    EXPECT_EQ(gate.WaypointSpecialProperty->Order, 7u);
    std::set<u32> ids;
    for (const auto& anchor : Member<CFastBuffer<CMwNodRef<CMwNod>>>(*Edit->EditorMapType, "AnchorData"))
        ids.insert(anchor->GetIdPtr()->Value);
    // The set drops duplicates, so four entries mean that the house and the three lamps all have
    // different ids.
    EXPECT_EQ(ids.size(), 4u);
}

// A script that tries to save the map in each frame does not close the question that the user is reading.
TEST_F(EditorPlugins, SaveTheMapOnlyWhereTheUserAllows)
{
    Write("Asks", EachFrame(R"(SaveMap("Sub/Mine", "Cup");)"));
    Write("Counts", EachFrame("CustomSelectionRGB = CustomSelectionRGB + <1., 0., 0.>;"));
    Write("Climbs", InMain(R"(SaveMap("../Mine", "");)"));
    Edit->PluginManager->ReloadAll();
    Toggle(u"Climbs");
    Frames(3);
    EXPECT_FALSE(App->BasicDialogs->IsDialogShown());
    for (const char16_t* name : { u"Asks", u"Counts" }) Toggle(name);
    const auto answer = [&](const char* button) {
        Frames(3);
        EXPECT_EQ(GetMessage(),
                  "A script is trying to save the map\ndestination: CupSub\\Mine\nYou should save only if "
                  "you trust this script");
        SMwMemberPath path;
        path.SetFromText(*App->BasicDialogs, button);
        EXPECT_EQ(App->BasicDialogs->ParamSetByPath(path, nullptr), kParamDone);
        Frames(2);
        return Edit->GetStatus();
    };
    EXPECT_EQ(answer("AskYesNo_No"), EEditorStatus::Running);
    Frames(3);
    // The user agrees while driving a test. The permission is kept, and the save starts only once
    // the editor is back in its running state.
    Edit->SetStatus(EEditorStatus::Test);
    EXPECT_EQ(answer("AskYesNo_Yes"), EEditorStatus::Test) << "the author still drives";
    Edit->SetStatus(EEditorStatus::Running);
    Frames(2);
    EXPECT_EQ(Edit->GetStatus(), EEditorStatus::SaveFromScript);
    EXPECT_EQ(Edit->ScriptSave.Name, u"Mine");
    EXPECT_EQ(Edit->ScriptSave.Folder, u"CupSub\\");
}

TEST_F(EditorPlugins, SaveTheMapUnderTheNameThatItHas)
{
    Map->MapName = u"$336Rock'n'Roll"; // the name's colour could hide the warning
    Write("Asks", EachFrame(R"(SaveMap(Map.MapName, "Cup/");)"));
    Edit->PluginManager->ReloadAll();
    Toggle(u"Asks");
    Frames(3);
    // Here the separator comes from the folder's own text, "Cup/". The apostrophes of the name are
    // kept, so a map can be saved under its ordinary name.
    EXPECT_EQ(GetMessage(),
              "A script is trying to save the map\ndestination: Cup\\Rock'n'Roll\nYou should save only if "
              "you trust this script");
}

TEST_F(EditorPlugins, RemoveAllRemovesBlocksButRemoveAllTerrainDoesNot)
{
    const auto hasBlocks = [&] {
        return std::ranges::any_of(Map->Blocks, [](const auto& block) { return !block->IsTerrain(); });
    };
    for (const char* sweep : { "RemoveAllBlocks", "RemoveAll", "RemoveAllBlocksAndTerrain" }) {
        SCOPED_TRACE(sweep);
        ASSERT_TRUE(Place(*Environment.House, { 3, 2, 3 }));
        Map->IsModified = false;
        // The sweep runs inside a loop over the very list that it empties, and the break leaves
        // the loop before another block is fetched.
        Run("foreach (Block in Blocks) { declare Coord = Block.Coord; " + std::string(sweep) + "(); break; }");
        EXPECT_FALSE(hasBlocks());
        EXPECT_TRUE(Map->IsModified);
    }
    for (const char* sweep : { "RemoveAllTerrain", "RemoveAllOffZone", "RemoveAllObjects", "CopyPaste_Remove" }) {
        // The first round has to place a house, because the loop above has removed them all. Later
        // rounds reuse it, as none of these calls may remove it.
        ASSERT_TRUE(hasBlocks() || Place(*Environment.House, { 3, 2, 3 }));
        Run(std::string(sweep) + "();");
        EXPECT_TRUE(hasBlocks()) << sweep;
    }
}
