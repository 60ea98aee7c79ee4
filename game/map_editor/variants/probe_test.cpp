// Throw-away probe.
#include "core/log.h"
#include "game/application/maps/undo_stack.h"
#include "game/cameras/game_camera.h"
#include "game/map/catalog/collection.h"
#include "game/map_editor/cursor/cursor.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/script/plugins.h"
#include "game/map_editor/selection/selection.h"
#include "game/map_editor/variants/editor_free.h"
#include "game/profile/chunks/editor_settings.h"
#include "game/profile/profile.h"
#include "game/resources.h"
#include "game/user_folders.h"
#include "plug/engine.h"
#include "scene/engine.h"
#include "scene/pocs/camera.h"
#include "script/engine.h"
#include "tests/fixtures.h"
#include "tests/game_stage.h"
#include "tests/map_editor_screen.h"
#include "tests/map_placement.h"

#include <gtest/gtest.h>
#include <iostream>
#include <random>

namespace {

// A map of 20 x 16 x 20 cells with a free editor running on it. The tests act on it mostly as a
// user would, with keys, the mouse, interface buttons and script plug-ins, and then compare the
// map, its validation and the undo stack.
struct ProbeBuilding : testing::Test, SPlacementStage {
    ProbeBuilding() : SPlacementStage({ 20, 16, 20 })
    {
        Engines.RegisterEngine(std::make_unique<CPlugEngine>());
        Engines.RegisterEngine(std::make_unique<CScriptEngine>());
        Engines.RegisterEngine(std::make_unique<CSceneEngine>());
        CreateUserFolders();
        App->Resources = new CGameResources;
        App->Resources->InterfaceEditorFid.Nod = NewEditorScreen("Frame FrameDrovalinkOverlay");
        Profile->EditorSettings = new CGamePlayerProfileChunk_EditorSettings;
        CurrentGame().Profile = Profile.Get();
        Close();
        Map->ChallengeParameters->MapType = u"Race";
        // Free holds the reference that keeps the editor; Edit is the plain pointer to it that the
        // helpers use, and is valid only as long as Free is set.
        Free = new CGameCtnEditorFree;
        Edit = Free.Get();
        Edit->InitEditor(*App);
        Edit->StartEditing(Edit->GetDefaultSetup());
        Edit->Activate();
        EditorRun = Edit->RunEditor();
        EditorRun.Resume();
        Edit->GameCamera = Camera.Get();
        Stage.Scene->AddObject(*Camera->SceneCamera);
        App->Editor = Edit;
        Frames(2);
        // Lets go of what the set-up may have left held, so that a test does not begin in the
        // middle of a drag.
        Edit->GetInputs().ReleaseHeldInputs();
    }
    // Undoes the set-up from the end: the run goes first because it works on the editor, then App
    // lets go of the editor, and Free is cleared last because Edit is still needed for the two
    // calls before it.
    ~ProbeBuilding() override
    {
        EditorRun = {};
        App->Editor = {};
        Edit->Deactivate();
        Edit->UninitEditor();
        Free = {};
    }
    // Installs a script and switches it on. The file is written before ReloadAll, which has to
    // find it. The name comes without its ending: "Test" becomes Test.Script.txt, both on disk and
    // for Toggle.
    void Plug(const std::string& name, const std::string& text)
    {
        Environment.Files.Disk.Write("user/Scripts/EditorPlugins/" + name + ".Script.txt", text);
        Edit->PluginManager->ReloadAll();
        Edit->PluginManager->Toggle(FromUtf8(name) + u".Script.txt");
    }
    // Sends a press and a release with two frames after each. A test that needs a key to stay down
    // uses Tell instead.
    void Press(EMapAction key)
    {
        for (const bool isDown : { true, false }) Tell(key, isDown), Frames(2);
    }
    // Looks up the button as a member path of the editor and sets it without a value, so the name
    // must be that of the member and not a label on the screen.
    void ClickButton(const char* button)
    {
        SMwMemberPath path;
        path.SetFromText(*Edit, button);
        Edit->ParamSetByPath(path, nullptr);
    }
    GmNat3 GetCell() const { return Edit->GetCursor()->Place.Coord; }
    // Puts the camera 150 above the cell, looking down at it. The shift of -10 in z keeps the view
    // from being exactly vertical, where a look-at with a vertical up axis has no defined roll.
    void PointAt(const GmNat3& cell)
    {
        const GmVec3 target = Grid().CoordToWorld(cell) + GmVec3{ 0, 1, 0 };
        Camera->SceneCamera->SetLocation(GmIso4().SetLookAt(target + GmVec3{ 0, 150, -10 }, target));
    }
    // Aims the camera at the cell instead of moving the pointer, then sends the event. Any text
    // other than "move" stands for the left button.
    void Mouse(const GmNat3& cell, const char* what, bool isDown)
    {
        PointAt(cell);
        Edit->OnInputEvent({ std::string_view(what) == "move" ? Input("_MouseX") : Input("_MouseButLeft"), isDown });
    }
    // Writes the map as a set of text lines, so that two states can be compared whatever the order
    // of their blocks. It is a multiset because two equal blocks must count as two.
    static std::multiset<std::string> Describe(const CGameCtnChallenge& map, bool withClips)
    {
        std::multiset<std::string> all;
        // Joins the values with a space after each: 4, 2, 4 and true give "4 2 4 1 ". Enums have
        // to be cast to u32 first, as std::to_string takes numbers only.
        const auto add = [&](auto... values) {
            std::string text;
            ((text += std::to_string(values) + ' '), ...);
            return text;
        };
        for (const auto& block : map.Blocks) {
            if (block->IsClip() && !withClips) continue;
            const CGameCtnBlock::SFlags& flags = block->Flags;
            if (block->IsClip())
                all.insert("clip " + add(block->Coord.x, block->Coord.y, block->Coord.z, flags.IsGround));
            else
                all.insert(block->Identifier.Id.GetText() + ' ' +
                           add(block->Coord.x, block->Coord.y, block->Coord.z, u32(block->Dir), u32(flags.MobilIndex),
                               u32(flags.MobilVariantIndex), u32(flags.VariantIndex), flags.IsGround, flags.IsPillar,
                               flags.Editable));
        }
        for (const auto& item : map.AnchoredObjects) {
            const GmVec3 at = item->GetPosition();
            all.insert("item " + add(at.x, at.y, at.z, item->Yaw, item->GetLinkedObjects().size()));
        }
        for (const auto& column : map.TerrainCells)
            all.insert("ground " + add(column->Zones.size(), column->CurrentIndex, column->Dir, column->TopHeight));
        return all;
    }
    // Lists what only `a` has with a minus and what only `b` has with a plus, at most six of each.
    // std::set_difference needs sorted input, which a multiset gives. Equal sets give an empty
    // text, on which F4MixDeleteTakesTheClips relies.
    static std::string Difference(const std::multiset<std::string>& a, const std::multiset<std::string>& b)
    {
        std::vector<std::string> gone, added;
        std::ranges::set_difference(a, b, std::back_inserter(gone));
        std::ranges::set_difference(b, a, std::back_inserter(added));
        std::string text;
        for (size_t i = 0; i < std::min<size_t>(gone.size(), 6); ++i) text += "  - " + gone[i] + '\n';
        for (size_t i = 0; i < std::min<size_t>(added.size(), 6); ++i) text += "  + " + added[i] + '\n';
        return text;
    }

    // As the first member it exists before the constructor's body runs, and it is destroyed after
    // the other members below.
    const CLogCapture Quiet;
    const CMwNodRef<CGamePlayerProfile> Profile = new CGamePlayerProfile;
    const CMwNodRef<CGameCamera> Camera = new CGameCamera;
    SGameStage Stage;
    CMwNodRef<CGameCtnEditorFree> Free;
};

// Puts the required context in front of a script and replaces each @ by the context's name and
// "::", so "@CardinalDirections::North" becomes
// "CGameCtnEditorPluginScriptHandler::CardinalDirections::North". The search may go on from the
// same place, because the inserted text has no @ itself. A script cannot use @ for anything else.
std::string ProbeScript(std::string text)
{
    const std::string context = "CGameCtnEditorPluginScriptHandler";
    for (size_t at = 0; (at = text.find('@')) != text.npos;) text.replace(at, 1, context + "::");
    return "#RequireContext " + context + '\n' + text;
}

} // namespace

// A script takes hold of two blocks, removes the first, waits a frame and removes the second by
// the coordinates it reads from its variable. The houses at 4 and 10 must go while those at 7 and
// 13 stay, which shows that B still means the same block after A is gone.
TEST_F(ProbeBuilding, F1PluginKeepsItsBlock)
{
    for (const u32 x : { 4, 7, 10, 13 }) ASSERT_TRUE(Place(*Environment.House, { x, 2, x }));
    Edit->CommitChange();
    Plug("Test", ProbeScript("main() { declare A <=> GetBlock(<4, 2, 4>); declare B <=> GetBlock(<10, 2, 10>);"
                             " declare Ok = RemoveBlock(A.Coord); yield; Ok = RemoveBlock(B.Coord); if (A != Null) log(\"A is still there\"); }"));
    // The yield spreads the script over more than one frame, so a single frame would end before B
    // is removed.
    Frames(5);
    // An empty cell is expected to give a terrain block, not null: the result is used without a
    // check.
    const auto stands = [&](u32 x) { return !Grid().GetBlockAt({ x, 2, x })->IsTerrain(); };
    EXPECT_FALSE(stands(4));
    EXPECT_TRUE(stands(7));
    EXPECT_FALSE(stands(10));
    EXPECT_TRUE(stands(13));
    // Shows what the script logged about A, for which the test has no expectation.
    std::cerr << Quiet.Text;
}

// The same removal as in the test above, but B is bound again to an element of the Blocks list, so
// the reference must also outlive the loop it was taken from.
TEST_F(ProbeBuilding, F1PluginKeepsABlockOfTheList)
{
    for (const u32 x : { 4, 7, 10, 13 }) ASSERT_TRUE(Place(*Environment.House, { x, 2, x }));
    Edit->CommitChange();
    Plug("Test", ProbeScript("main() { declare A <=> GetBlock(<4, 2, 4>); declare B <=> GetBlock(<10, 2, 10>);"
                             " foreach (Block in Blocks) if (Block.Coord == <10, 2, 10>) { B <=> Block; break; }"
                             " declare Ok = RemoveBlock(A.Coord); yield; Ok = RemoveBlock(B.Coord); }"));
    Frames(5);
    const auto stands = [&](u32 x) { return !Grid().GetBlockAt({ x, 2, x })->IsTerrain(); };
    EXPECT_FALSE(stands(4));
    EXPECT_TRUE(stands(7));
    EXPECT_FALSE(stands(10));
    EXPECT_TRUE(stands(13));
    std::cerr << Quiet.Text;
}

// Placing a road where the same road already stands must leave no trace, whether the key or a
// plug-in does it: no new undo state for the key, and the map stays validated for both. Drawing on
// to the next cell is a real change and must end the validation.
TEST_F(ProbeBuilding, F2SpaceOnARoad)
{
    Edit->SelectBlockModel(Environment.Road.Get());
    Press(EMapAction::CursorUp);
    Press(EMapAction::CursorPlace);
    // Gives the map an author result, which makes it validated. Since a change takes the
    // validation away, IsValidated then tells whether the steps below counted as a change.
    Map->SetAuthorResult(1000, 0);
    const size_t steps = App->UndoStack->GetStateCount();
    Press(EMapAction::CursorPlace);
    EXPECT_EQ(App->UndoStack->GetStateCount(), steps);
    EXPECT_TRUE(Map->IsValidated());
    const GmNat3 cell = GetCell();
    // Writes the cell of the cursor into the script: a cell of 9, 2, 9 gives
    // PlaceBlock(CursorBlockModel, <9, 2, 9>, and so on. That is the cell of the road just placed.
    Plug("Test", ProbeScript("main() { declare Ok = PlaceBlock(CursorBlockModel, <" + std::to_string(cell.x) + ", " +
                             std::to_string(cell.y) + ", " + std::to_string(cell.z) +
                             ">, @CardinalDirections::North); log(Ok); }"));
    Frames(3);
    EXPECT_TRUE(Map->IsValidated());
    // drawing on from there
    Tell(EMapAction::CursorPlace), Frames(2);
    // The place key is still down here, as Tell has sent only its press, so this move draws the
    // road on to the next cell instead of just moving the cursor.
    Press(EMapAction::CursorUp);
    Tell(EMapAction::CursorPlace, false), Frames(2);
    // One road from the first press and one from the drag; the repeated placements in between must
    // not have added any.
    EXPECT_EQ(std::ranges::count(Map->Blocks, Environment.Road.Nod(),
                                 [](const auto& block) { return block->BlockInfo.Nod(); }),
              2);
    EXPECT_FALSE(Map->IsValidated());
    std::cerr << Quiet.Text;
}

// Places ramps that bring their own piece of ground, then presses delete in the terraforming mode.
// Two ways of placing with 14 patterns make 28 rounds. Whatever delete does in a round, the map,
// its validation and the undo stack must agree on whether something changed.
TEST_F(ProbeBuilding, F3DeleteOnTheHillOfABlock)
{
    u32 same = 0;
    for (const EAutoTerrainPlace place : { EAutoTerrainPlace::Force, EAutoTerrainPlace::DoNotDestroy })
        for (u32 pattern = 0; pattern < 14; ++pattern) {
            const auto ramp = Environment.AddModel<CGameCtnBlockInfoClassic>(("Ramp" + std::to_string(pattern)).c_str());
            CGameCtnBlockInfoVariantGround& variant = *ramp->VariantBaseGround;
            variant.AutoTerrainPlaceType = place;
            variant.AutoTerrains.push_back(new CGameCtnAutoTerrain);
            variant.AutoTerrains[0]->Offset = {};
            variant.AutoTerrains[0]->CreateGenealogy(CMwId("Cliff"), pattern, kNorth);
            Environment.Ground.Collection->PrepareBlockInfo(ramp.Get());
            Press(EMapAction::ModeBlocks);
            Edit->SelectBlockModel(ramp.Get());
            // Sets both the cursor and the last coordinate, so that every round starts from the
            // same cell and the move that follows leads to the same neighbour.
            Edit->GetCursor()->Place.Coord = Edit->LastCursorCoord = { 9, 2, 9 };
            Press(EMapAction::CursorUp);
            Press(EMapAction::CursorPlace);
            const auto before = Describe(*Map, true);
            Map->SetAuthorResult(1000, 0);
            const size_t steps = App->UndoStack->GetCurrentStateNumber();
            // Some patterns may not be placeable. Such a round is printed with a dash and skips
            // the expectations, as there is no ramp to test.
            const bool isThere = std::ranges::any_of(
                Map->Blocks, [&](const auto& block) { return block->BlockInfo.Nod() == ramp.Nod(); });
            Press(EMapAction::ModeTerraforming);
            Press(EMapAction::CursorDelete);
            const bool isSame = before == Describe(*Map, true);
            std::cerr << u32(place) << ' ' << pattern << (isThere ? " placed" : " -") << (isSame ? " same" : " changed")
                      << (Map->IsValidated() ? " validated" : " lost")
                      << (App->UndoStack->GetCurrentStateNumber() != steps ? " step" : "") << '\n';
            same += isThere && isSame;
            // Compares the two answers instead of expecting one: an unchanged map has to stay
            // validated, and a changed one has to lose its validation. The next line asks the same
            // of the undo stack.
            if (isThere) EXPECT_EQ(isSame, Map->IsValidated());
            if (isThere) EXPECT_EQ(isSame, steps == App->UndoStack->GetCurrentStateNumber());
            // If delete left the ramp and its ground alone, sweeping the terrain is tried as well.
            // The author result is set again so that this check does not depend on what delete did
            // to it.
            if (isSame && isThere) {
                Map->SetAuthorResult(1000, 0);
                ClickButton("SweepTerrainAndSave");
                const bool isSame = before == Describe(*Map, true);
                std::cerr << "    sweep" << (isSame ? " same" : " changed") << (Map->IsValidated() ? " validated" : " lost")
                          << '\n';
                EXPECT_EQ(isSame, Map->IsValidated());
            }
            // Clears the blocks and then the ground, so that the next ramp does not meet what this
            // round has left.
            ClickButton("SweepBlocksAndSave");
            ClickButton("SweepTerrainAndSave");
        }
    // Makes sure that at least one round took the unchanged path; otherwise the expectations about
    // it would have tested nothing.
    EXPECT_GT(same, 0u);
}

// In the mix mode a placed house brings clips along. Deleting the house must take them too and
// leave the map just as it was before.
TEST_F(ProbeBuilding, F4MixDeleteTakesTheClips)
{
    const auto count = [&] {
        return std::ranges::count_if(Map->Blocks, [](const auto& block) { return block->IsClip(); });
    };
    const auto before = Describe(*Map, true);
    ClickButton("ButtonMixMapOnClick");
    Edit->SelectBlockModel(Environment.House.Get());
    Press(EMapAction::CursorUp);
    Press(EMapAction::CursorPlace);
    EXPECT_GT(count(), 0);
    Press(EMapAction::CursorDelete);
    EXPECT_EQ(count(), 0);
    // Compares texts and not a bool, so that a failure prints which lines are missing or new.
    EXPECT_EQ(Difference(before, Describe(*Map, true)), "");
}

// Does random edits and checks after each one that the map, the undo stack, the validation and the
// modified mark tell the same story. PROBE_SEED and PROBE_STEPS choose the run, and PROBE_VERBOSE
// prints more examples of each problem. Problems are collected and turned into failures at the
// end, so one of them does not stop the run.
TEST_F(ProbeBuilding, Random)
{
    const char* const seedText = std::getenv("PROBE_SEED");
    const char* const countText = std::getenv("PROBE_STEPS");
    std::mt19937 random(seedText ? u32(std::atoi(seedText)) : 1);
    // std::atoi gives 0 for text that is not a number, in which case the loop does no steps at
    // all.
    const int stepCount = countText ? std::atoi(countText) : 5000;
    // Gives 0 to count - 1, so count must not be 0.
    const auto draw = [&](u32 count) { return u32(random() % count); };

    const auto ramp = Environment.AddModel<CGameCtnBlockInfoClassic>("Ramp");
    ramp->VariantBaseGround->AutoTerrainPlaceType = EAutoTerrainPlace::Force;
    ramp->VariantBaseGround->AutoTerrains.push_back(new CGameCtnAutoTerrain);
    ramp->VariantBaseGround->AutoTerrains[0]->Offset = {};
    ramp->VariantBaseGround->AutoTerrains[0]->CreateGenealogy(CMwId("Cliff"), 9, kNorth);
    Environment.Ground.Collection->PrepareBlockInfo(ramp.Get());
    const auto [bridge, post, shed] = AddBridge();
    const auto door = AddModel<CGameCtnBlockInfoClip>("Door");
    const auto gate = AddModel<CGameCtnBlockInfoClassic>("Gate"), wall = AddModel<CGameCtnBlockInfoClassic>("Wall");
    const auto square = AddModel<CGameCtnBlockInfoRectAsym>("Square");
    // Gives every variant of the gate a clip on its north side. UpdateDerived follows so that the
    // derived values take the clip into account.
    for (CGameCtnBlockInfoVariant* each : gate->GetVariants()) {
        each->BlockUnitInfos[0]->SetClip(kNorth, door);
        each->UpdateDerived(gate->GetKind());
    }
    const CMwNodRef<CSceneMobil> look = new CSceneMobil;
    // Fills the first slot up to three entries, so that a house has more than one look; Describe
    // shows the chosen one through its mobil indices.
    for (CGameCtnBlockInfoVariant* each : Environment.House->GetVariants())
        while (each->MobilSlots[0].size() < 3) each->AddMobil(0, look.Get());
    const auto lamp = AddItem("Lamp", { 4, 4, 4 });
    // The road is listed twice, which gives it 2 chances in 10.
    CGameCtnBlockInfo* const models[] = { Environment.House.Get(), Environment.Tower.Get(), Environment.Road.Get(),
                                          Environment.Road.Get(),  ramp.Get(),              bridge.Get(),
                                          shed.Get(),              gate.Get(),              wall.Get(),
                                          square.Get() };
    const char* const zones[] = { "Cliff", "Shore" };
    // Runs along with the whole test. It asks every frame whether the current block could be
    // placed, which must not change the map, and places it only when the test sets the red of the
    // selection colour. It clears the colour afterwards, so one signal gives one attempt, and it
    // saves a state only if the block was placed.
    Plug("Builds", ProbeScript(R"(while (True) {
        declare Model <=> CursorBlockModel;
        if (Model != Null) {
            declare Ground = False; declare Variant = 0;
            declare Ok = CanPlaceBlock_NoDestruction(Model, CursorCoord, CursorDir, Ground, Variant);
            if (CustomSelectionRGB.X > 0.5) {
                Ok = PlaceBlock_NoDestruction(Model, CursorCoord, CursorDir);
                if (Ok) AutoSave();
            }
        }
        CustomSelectionRGB = <0., 0., 0.>;
        yield;
    })"));
    ASSERT_FALSE(Edit->EditorPlugins.empty()) << Quiet.Text;
    Edit->SelectBlockModel(models[0]);
    Press(EMapAction::CursorUp);

    // Remembers what the map looked like at each undo state number, so that a later undo or redo
    // can be compared with it.
    std::map<size_t, std::multiset<std::string>> states;
    states[App->UndoStack->GetCurrentStateNumber()] = Describe(*Map, true);
    std::map<std::string, u32> problems, done;
    std::vector<std::string> recent;
    const bool isVerbose = std::getenv("PROBE_VERBOSE");
    bool isPlaceHeld = false, isDeleteHeld = false, isMouseHeld = false;
    for (int step = 0; step < stepCount; ++step) {
        // Gives x and z from 3 to 11. The height is 2, except that one time in four up to 5 is
        // added, so it reaches 7 at most and leaves room to the border for the boxes cut below.
        const auto cell = [&] { return GmNat3{ 3 + draw(9), 2 + (draw(4) == 0) * draw(6), 3 + draw(9) }; };
        const auto before = Describe(*Map, true);
        const size_t number = App->UndoStack->GetCurrentStateNumber();
        const bool couldRedo = App->UndoStack->CanRedo();
        // Sets the validation and clears the modified mark before each step, so that their values
        // afterwards show the effect of this step alone.
        Map->SetAuthorResult(1000, 0);
        Map->IsModified = false;
        std::string name;
        bool isUndo = false, isPlugin = false;
        // The limits below work as percentages: moves get 22 in 100. A branch whose extra
        // condition fails passes the number on to the next ones. With delete held, 30 cannot press
        // the place key and so releases delete; an 82 that does not sweep ends up as undo or redo.
        const u32 action = draw(100);
        if (action < 22) {
            constexpr EMapAction kMoves[] = { EMapAction::CursorUp, EMapAction::CursorRight, EMapAction::CursorDown,
                                              EMapAction::CursorLeft };
            name = "move", Press(kMoves[draw(4)]);
        } else if (action < 25)
            name = "level", Press(draw(2) ? EMapAction::CursorRaise : EMapAction::CursorLower);
        else if (action < 28)
            name = "turn", Press(EMapAction::CursorTurnCW);
        else if (action < 44 && !isDeleteHeld) {
            isPlaceHeld = !isPlaceHeld;
            name = isPlaceHeld ? "place down" : "place up";
            Tell(EMapAction::CursorPlace, isPlaceHeld), Frames(2);
        } else if (action < 52 && !isPlaceHeld && !isMouseHeld) {
            isDeleteHeld = !isDeleteHeld;
            name = isDeleteHeld ? "delete down" : "delete up";
            Tell(EMapAction::CursorDelete, isDeleteHeld), Frames(2);
        } else if (action < 66) {
            // While delete is held the mouse button is not pressed, and the delete key is not
            // pressed while the button is held, so removing and placing do not overlap. The place
            // key and the button may be down together.
            if (draw(3) == 0 || (isDeleteHeld && !isMouseHeld))
                name = "mouse move", Mouse(cell(), "move", true);
            else {
                isMouseHeld = !isMouseHeld;
                name = isMouseHeld ? "mouse down" : "mouse up";
                Mouse(cell(), "button", isMouseHeld);
            }
            Frames(2);
        } else if (action < 74) {
            name = "model";
            Edit->SelectBlockModel(models[draw(std::size(models))]);
            // Chooses a block, a ground and an item together, so that each of these modes has
            // something to place. Shore comes one time in three, Cliff otherwise.
            Edit->SelectTerrainBlockModel(
                Environment.Ground.Collection->FindZone(CMwId(zones[draw(3) == 0]))->GetBlockInfo().Get());
            Edit->SelectObjectModel(lamp.Get());
            Frames(1);
        } else if (action < 79) {
            constexpr EMapAction kModes[] = { EMapAction::ModeTerraforming, EMapAction::ModeBlocks,
                                              EMapAction::ModeBlocks, EMapAction::ModeBlocks };
            name = "mode", Press(kModes[draw(4)]);
        } else if (action < 81) {
            name = "eraser", Edit->SetEditMode(draw(3) ? EEditMode::Place : EEditMode::Erase, false);
        } else if (action == 81) {
            name = "mix";
            // Clicks each time while the mix mode is on, but only one time in three while it is
            // off, so that the mode is left sooner than it is entered.
            if (Edit->Map.HackMixMapping || draw(3) == 0) ClickButton("ButtonMixMapOnClick");
        } else if (action == 82 && draw(3) == 0) {
            const char* const kSweeps[] = { "SweepBlocksAndSave", "SweepTerrainAndSave", "SweepObjectsAndSave" };
            const char* const sweep = kSweeps[draw(3)];
            name = sweep, ClickButton(sweep);
        } else if (action == 83) {
            name = "cut";
            const GmNat3 from = cell();
            Edit->SetPlaceMode(EPlaceMode::CopyPaste);
            // The box is one to three cells long in each direction.
            SelectOrDeselectBoxByEditMode(*Edit, from, { from.x + draw(3), from.y + draw(3), from.z + draw(3) });
            ClickButton("ButtonSelectionBoxCutOnClick");
        } else if (action == 84) {
            name = "item mode", Edit->SetPlaceMode(EPlaceMode::Item), Frames(1);
        } else if (action < 93) {
            isUndo = true;
            name = draw(5) < 3 ? "undo" : "redo";
            Press(name == "undo" ? EMapAction::Undo : EMapAction::Redo);
        } else {
            isPlugin = true;
            name = "plug-in";
            // The signal that the script waits for; the frame after it lets the script see it and
            // act.
            Edit->CustomSelectionColor.r = 1;
            Frames(1);
        }
        ++done[name];
        recent.push_back(name + " " + std::to_string(GetCell().x) + ',' + std::to_string(GetCell().y) + ',' +
                         std::to_string(GetCell().z) + " " +
                         (Edit->CurrentBlockInfo ? Edit->CurrentBlockInfo->Ident.Id.GetText() : "") + " " +
                         std::to_string(u32(Edit->GetModes().Place)) + '/' + std::to_string(u32(Edit->GetModes().Edit)) +
                         (Edit->Map.HackMixMapping ? " mix" : ""));
        const auto after = Describe(*Map, true);
        const size_t now = App->UndoStack->GetCurrentStateNumber();
        const auto report = [&](const std::string& what, const std::string& detail) {
            // Counts every occurrence but prints only the first of each kind, or the first three
            // if verbose.
            if (problems[name + ": " + what]++ >= (isVerbose ? 3 : 1)) return;
            std::cerr << "STEP " << step << ' ' << name << ": " << what << '\n' << detail;
            // Shows the last eight steps. The size is compared first because it is unsigned and
            // subtracting 8 from a smaller one would wrap around.
            for (size_t i = recent.size() > 8 ? recent.size() - 8 : 0; i < recent.size(); ++i)
                std::cerr << "      " << recent[i] << '\n';
        };
        if (isUndo) {
            // Only a state that was recorded can be compared. If the number stays the same there
            // was nothing to undo or redo, and the map must not have changed either.
            if (now != number && states.contains(now) && after != states[now])
                report("undo gives another state", Difference(states[now], after));
            if (now == number && after != before) report("changed without a state", Difference(before, after));
        } else if (after == before) {
            // A step that left the map as it was may not cost anything: no undo state, no lost
            // validation and no lost redo.
            if (now != number) report("an undo step for nothing", "");
            if (!Map->IsValidated()) report("validation lost for nothing", "");
            if (couldRedo && !App->UndoStack->CanRedo()) report("redo lost for nothing", "");
        } else {
            // A step that changed the map must add exactly one undo state, end the validation and
            // mark the map as modified.
            if (now == number) report("no undo step", Difference(before, after));
            if (now > number + 1) report("several undo steps", Difference(before, after));
            if (Map->IsValidated()) report("still validated", Difference(before, after));
            if (!Map->IsModified) report("not marked as modified", Difference(before, after));
        }
        if (now != number && !isUndo) {
            // A new edit replaces the states that could have been redone. upper_bound(now - 1)
            // finds the first number from `now` on: with states 1 to 6 and an undo back to 3, the
            // next edit is number 4, so 4 to 6 are dropped and 4 is stored anew.
            states.erase(states.upper_bound(now - 1), states.end());
            states[now] = after;
        }
        // The plug-in places without destroying, so what the author built must still be there.
        // Additions are fine, which is why this tests inclusion and not equality.
        if (isPlugin) {
            const auto keys = [](const std::multiset<std::string>& all) {
                std::multiset<std::string> result;
                for (const std::string& text : all) {
                    if (text.starts_with("clip") || text.starts_with("ground")) continue;
                    size_t at = 0;
                    // Finds the fourth space, which ends the name and the three coordinates:
                    // "House 4 2 4 0 1 " is cut to "House 4 2 4". Direction, look and flags are
                    // left out of the comparison, so they may change.
                    for (int i = 0; i < 4 && at != text.npos; ++i) at = text.find(' ', at + 1);
                    const std::string name = text.substr(0, text.find(' '));
                    if (name != "Road" && name != "Grass" && name != "Rock" && name != "Lake" && name != "Cliff" && name != "Shore")
                        result.insert(text.substr(0, at));
                }
                return result;
            };
            const auto had = keys(before), has = keys(after);
            if (!std::ranges::includes(has, had)) report("a block of the author is gone", Difference(had, has));
        }
        // Saves and loads the map at steps 49, 99 and so on. The copy must be initialised before
        // it can be compared, and must match both in its contents and in the list of blocks for
        // the scene.
        if (step % 50 == 49) {
            const auto loaded = LoadFile<CGameCtnChallenge>(SaveFile(*Map));
            loaded->InitChallenge({}, false);
            if (const auto there = Describe(*loaded, true); there != after)
                report("another map after loading", Difference(after, there));
            if (ListBlocksToAdd(*Map) != ListBlocksToAdd(*loaded))
                report("another scene after loading", Difference(ListBlocksToAdd(*Map), ListBlocksToAdd(*loaded)));
        }
    }
    for (const auto& [name, count] : done) std::cerr << name << ' ' << count << "; ";
    std::cerr << '\n';
    // Adds one failure for each kind of problem, with the number of times it occurred.
    for (const auto& [name, count] : problems) ADD_FAILURE() << name << " x" << count;
    std::cerr << Quiet.Text.substr(0, 3000) << '\n';
}
