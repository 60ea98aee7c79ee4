/*
 * Tests how the map editor works with its dialogs, with test drives and with the other editors,
 * inside a local game. The fixture opens a scripted editor that takes its statuses from the shared
 * Statuses list. A typical test sets a status, lets some frames pass and presses buttons in menus
 * that are built from short descriptions. The states of the flow, the map and the files then show
 * the result. Tests that need the game's own map editor let MakeEditor return null and call
 * OpenNextEditor.
 */
#include "control/lookup.h"
#include "game/application/maps/undo_stack.h"
#include "game/application/replays.h"
#include "game/asset_editors/animation/editor_anim.h"
#include "game/asset_editors/modeller/editor_block_solid.h"
#include "game/asset_editors/modeller/editor_model.h"
#include "game/cameras/editor_camera.h"
#include "game/cameras/game_camera.h"
#include "game/clips/blocks/time.h"
#include "game/clips/clip.h"
#include "game/clips/tracker_context.h"
#include "game/flow/editing/block_solids.h"
#include "game/flow/editing/next_editor.h"
#include "game/flow/editing/tasks.h"
#include "game/map/catalog/collector_list.h"
#include "game/map/collection_names.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/script/plugins.h"
#include "game/media_tracker/editor.h"
#include "game/players/player_info.h"
#include "game/replays/replay_record.h"
#include "game/scene/stage/map_stage.h"
#include "game/titles/title.h"
#include "input/keys.h"
#include "plug/traffic/traffic_graph.h"
#include "tests/fixtures.h"
#include "tests/full_disk.h"
#include "tests/local_play.h"
#include "tests/members.h"
#include "tests/messages.h"

namespace {

struct MapEditing : SLocalPlay {
    // The playground type decides what a test drive yields: CShortVisit by default, or CRun for
    // tests that need a recorded run. Both factories are set before the frames run, so the first
    // editor is already the scripted one, as GetEditor requires.
    template <class Playground = CShortVisit> void OpenEditor()
    {
        Edit({});
        Game->MakePlayground = [] { return CMwNodRef<CGamePlaygroundModule>(new Playground); };
        Game->MakeEditor = [this] { return CMwNodRef<CGameEditorModule>(new CScriptedMapEditor(Statuses)); };
        // The tests find controls by these names in the frame that is shown. A button that is
        // missing in this text cannot be pressed, and Press then fails with its name.
        Game->BasicDialogs->Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk\n"
                                              "FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo\n"
                                              "FrameDialogSaveAs: Label LabelMessage, Button ButtonSave, "
                                              "Button ButtonCancel, Entry EntryFileName, ListCard ListCardFiles");
        ASSERT_TRUE(FramesUntil([&] { return Game->Switcher->GetMode() == CGameSwitcher::EMode::Editor; }))
            << Lines.Text;
    }
    // The cast is not checked. It holds only while the scripted editor is open, so tests that
    // visit another editor first check that the map editor is back.
    CScriptedMapEditor& GetEditor() const { return *static_cast<CScriptedMapEditor*>(Game->Editor.Nod()); }

    // The action only triggers the control. The five frames afterwards give the routines that wait
    // for an answer time to go on, so callers can check the result at once.
    void Press(const CMwNodRef<CGameMenu>& menu, const char* button)
    {
        CControlBase* const control = FindControlByName(menu->GetCurrentFrame(), button);
        ASSERT_TRUE(control) << button;
        control->OnAction();
        Frames(5);
    }
    // Questions and messages appear in BasicDialogs, while the menus of the editor are in
    // Menus->Dialogs, which Choose serves. For SystemDialogs, tests call Press themselves.
    void Answer(const char* button) { Press(Game->BasicDialogs->Dialogs, button); }
    void Choose(const char* button) { Press(Menus->Dialogs, button); }
};

// A game that has a recorded run of its player as soon as it begins.
class CRun : public CShortVisit {
    void Begin(const SStart& start) override
    {
        CShortVisit::Begin(start);
        const CMwNodRef<CGameCtnGhost> ghost = new CGameCtnGhost;
        ghost->Driver.Login = App->Game.LocalPlayer->GetLogin();
        // AMapIsDrivenToValidateIt expects this time as the author time of the map.
        ghost->Result.RaceTime = 1234;
        ghost->EditSamples().Period = 100;
        for (u32 i = 0; i < 20; ++i) ghost->EditSamples().Add(std::vector<u8>(40));
        ReplayRecord = new CGameCtnReplayRecord;
        ReplayRecord->Ghosts = { ghost };
    }
};

} // namespace

TEST_F(MapEditing, AsksBeforeLeavingAChangedMap)
{
    Edit({ kBackToEditor, kBackToEditor, kBackToEditor, EEditorStatus::Quit });
    // The frames stop as soon as the editor has a map, so that the map is marked as modified
    // before the script reaches Quit.
    ASSERT_TRUE(FramesUntil([&] { return bool(Game->Editor) && Game->GetChallenge(); })) << Lines.Text;
    Game->GetChallenge()->IsModified = true;
    const auto answer = [&](const char* button) {
        ASSERT_TRUE(FramesUntil([&] { return Game->BasicDialogs->IsDialogShown(); }, 20));
        FindControlByName(Game->BasicDialogs->Dialogs->GetCurrentFrame(), button)->OnAction();
    };
    ASSERT_TRUE(FramesUntil([&] { return Game->BasicDialogs->IsDialogShown(); }, 20));
    Frames(5);
    const CControlBase* const focused = Game->BasicDialogs->Dialogs->GetCurrentFrame()->GetDeepestFocused();
    EXPECT_EQ(focused ? focused->GetIdName() : "", "ButtonNo") << "the author may just be placing blocks";
    answer("ButtonNo");
    Frames(10);
    EXPECT_TRUE(Game->Editor);
    // The refusal has used up the first Quit. A new one raises the question again, and the helper
    // waits until it is shown.
    Statuses = { EEditorStatus::Quit };
    answer("ButtonYes");
    Play();
    // The refused attempt leaves no trace in the states:
    // LeavingASolidOrACutSceneReopensTheMapEditor expects the same sequence.
    EXPECT_EQ(Flow->States, "0 1 2 5 5 6 12 2");
}

TEST_F(MapEditing, NewMapsGetTheDecorationOfTheEnvironment)
{
    Edit({}, { EMenuResult::MakeMap });
    ASSERT_TRUE(FramesUntil([&] { return Game->Editor && Game->GetChallenge(); })) << Lines.Text;
    EXPECT_EQ(Game->GetChallenge()->DecorationIdentifier, Environment.Decoration->Ident);
}

TEST_F(MapEditing, AMapIsDrivenToValidateIt)
{
    OpenEditor<CRun>();
    const CMwNodRef<CGameCtnChallenge> map = Game->GetChallenge();
    map->ChallengeParameters->MapType = u"Race";
    Statuses = { EEditorStatus::TestWithParameter };
    Frames(5);
    // This is the counter-check. Without the parameter that is set below, the same status does not
    // start a test drive, and the flow stays in state 6.
    EXPECT_TRUE(Flow->States.ends_with("6")) << "its user wants something else";
    GetEditor().ExitParameter = 3;
    Statuses = { EEditorStatus::TestWithParameter };
    // The states have to show the whole way from the editor (6) to the drive (7) and back. Waiting
    // for 6 alone would succeed at once, because the editor is already open.
    ASSERT_TRUE(FramesUntil([&] { return Flow->States.ends_with("6 7 6"); })) << Flow->States;
    EXPECT_TRUE(map->IsValidated() && map->IsModified);
    EXPECT_EQ(map->ChallengeParameters->AuthorTime, 1234u);

    Statuses = { EEditorStatus::SaveInOwnFile };
    Frames(5);
    Answer("ButtonOk");
    Statuses = { EEditorStatus::Quit };
    // The local reference keeps the map after the editor has closed, so its ghost can still be
    // looked up.
    ASSERT_TRUE(FramesUntil([&] { return !Game->Editor; })) << Flow->States;
    EXPECT_TRUE(LoadDefaultGhost(*map, false)) << "for the author's films, tomorrow";
    // The saved run took 1234, so with an author time of 1000 it no longer belongs to the result
    // of the map.
    map->SetAuthorResult(1000, 0);
    EXPECT_FALSE(LoadDefaultGhost(*map, false)) << "somebody has driven it anew";
}

TEST_F(MapEditing, AMapIsValidatedOnlyForTheDrivenLapCount)
{
    OpenEditor();
    CGameCtnChallenge& map = *Game->GetChallenge();
    map.ChallengeParameters->MapType = u"Race";
    map.IsLapRace = true;
    // The result is set directly, so this test needs no drive and the default playground is
    // enough.
    map.SetAuthorResult(1234, 0);
    Game->UndoStack->Reset();
    Game->UndoStack->PushState(); // AutoSave of this test's editor adds no undo step
    Menus->Dialogs = NewMenu("FrameDialogEditorSetChallengeType: Button ButtonOk");
    const u32 driven = map.NbLaps;
    // If the map begins with 3 laps, the rounds use 3, 5 and 3. The last round shows that a
    // changed lap count only suspends the validation, which holds again once the driven count is
    // back.
    for (const u32 lapCount : { driven, driven + 2, driven }) {
        Statuses = { EEditorStatus::ChooseMapType };
        Frames(5);
        // The count is written while the dialog is open, in place of an entry by the user.
        // Pressing the button then ends the wait in ChooseMapType, which compares the rules.
        WriteMember(*Menus, "ChallengeType_NbLaps", lapCount);
        Choose("ButtonOk");
        EXPECT_EQ(map.IsValidated(), lapCount == driven);
    }
}

// Saving a plug-in under another name makes a new plug-in. The former plug-in stays as it was.
TEST_F(MapEditing, SavingAPluginUnderANewNameCopiesIt)
{
    OpenEditor();
    Menus->SystemDialogs = NewMenu("FrameDialogEditScript: Button ButtonOk, Button ButtonSave");
    // Each call opens the script editor by a status and presses the buttons in order. Whenever a
    // press brings up the question for a file name, the given name is entered. A press without
    // such a question goes straight on to the next button.
    const auto edit = [&](EEditorStatus status, std::initializer_list<const char*> buttons, const char16_t* name) {
        Statuses = { status };
        Frames(5);
        for (const char* const button : buttons) {
            Press(Menus->SystemDialogs, button);
            if (!Game->BasicDialogs->IsDialogShown()) continue;
            Game->BasicDialogs->String = name;
            Answer("ButtonSave");
        }
    };
    edit(EEditorStatus::CreatePlugin, { "ButtonOk" }, u"One");
    edit(EEditorStatus::EditPlugin, { "ButtonSave", "ButtonOk" }, u"Two");
    CMapEditorPlugins& plugins = *GetEditor().PluginManager;
    ASSERT_TRUE(GetEditor().PluginToEdit);
    EXPECT_EQ(GetEditor().PluginToEdit->FileName, u"Two.Script.txt");
    EXPECT_TRUE(plugins.IsOpen(u"Two.Script.txt"));
    // Toggle would close a plug-in that is open, so it is only called if the first one is closed.
    // Being able to open it shows that it still exists beside its copy.
    if (!plugins.IsOpen(u"One.Script.txt")) plugins.Toggle(u"One.Script.txt");
    EXPECT_TRUE(plugins.IsOpen(u"One.Script.txt"));
}

TEST_F(MapEditing, MacroblocksAreSavedByName)
{
    OpenEditor();
    const CMwNodRef<CGameCtnMacroBlockInfo> block = new CGameCtnMacroBlockInfo;
    // The collection is needed because its name gives the folder in which the files are expected
    // below.
    block->Ident.Collection = CMwId("Brevik");
    constexpr rlim_t kEnough = RLIM_INFINITY;
    // The first two rounds have to fail, one for an empty name and one for a disk with space for
    // 1. The third saves under a plain name, and the fourth under a name that already has the
    // ending.
    for (const auto& [name, space] :
         { std::pair(u"", kEnough), { u"Tree", 1 }, { u"Tree", kEnough }, { u"Bush.Macroblock.Kvz", kEnough } }) {
        GetEditor().MacroBlockInfoToSave = block.Get();
        Statuses = { EEditorStatus::SaveMacroblock };
        ASSERT_TRUE(FramesUntil([&] { return Game->BasicDialogs->IsDialogShown(); }));
        Game->BasicDialogs->String = name;
        // The limit ends with the round, so the next round starts with its own.
        const CFullDisk disk(space);
        Answer("ButtonSave");
        EXPECT_EQ(Game->BasicDialogs->IsDialogShown(), !*name || space == 1) << "it asks again";
        // The dialogs are hidden twice with frames in between, so that no dialog is left for the
        // next round even if closing the first one brings up another.
        Game->BasicDialogs->HideDialogs();
        Frames(5);
        Game->BasicDialogs->HideDialogs();
        Frames(5);
    }
    const CFastStringInt folder = Widen(GetCollectionName(block->Ident.Collection)) + u"\\";
    // Both names have the ending exactly once, although it was typed for only one of them.
    for (const char16_t* const name : { u"Tree.Macroblock.Kvz", u"Bush.Macroblock.Kvz" }) {
        const CSystemFid* const file = UserFolders().FindFid(kBlocksFolder, folder + name);
        EXPECT_TRUE(file && file->Exists()) << ToUtf8(name);
    }
}

TEST_F(MapEditing, LeavingASolidOrACutSceneReopensTheMapEditor)
{
    u32 count = 0;
    Edit({ EEditorStatus::LeaveSolid, EEditorStatus::LeaveCutScene, EEditorStatus::EditSolid, kBackToEditor,
           EEditorStatus::Quit });
    Game->MakeEditor = [&] { return ++count, CMwNodRef<CGameEditorModule>(new CScriptedEditor(Statuses)); };
    Play();
    EXPECT_EQ(Flow->States, "0 1 2 5 5 6 12 2");
    // The first editor counts 1, and leaving the solid and leaving the cut scene add one each.
    // EditSolid adds none: MakeSolidEditorForChosenBlock returns null without a chosen block.
    EXPECT_EQ(count, 3u) << "no block was chosen";
}

TEST_F(MapEditing, OldPuzzlesOpenInThePuzzleEditor)
{
    using enum CGameEditorModule::EMapEditor;
    OpenEditor();
    const CMwNodRef<CGameCtnChallenge> map = Game->GetChallenge();
    Game->MakeEditor = [] { return CMwNodRef<CGameEditorModule>(); };
    // The stock is set once for both rounds, so only the kind of the map can make the difference
    // between the two editors.
    map->BlockStock->SetCount(Environment.House->Ident, 2);
    for (const auto& [kind, editor] : { std::pair(EMapKind::Custom, Free), std::pair(EMapKind::OldPuzzle, Puzzle) }) {
        map->Kind = kind;
        OpenNextEditor(*Game, EEditorStatus::LeaveSolid);
        EXPECT_EQ(Game->Editor->GetMapEditor(), editor);
    }
}

TEST_F(MapEditing, TrafficLanesAreSavedWithTheMap)
{
    OpenEditor();
    const CMwNodRef<CGameCtnChallenge> map = Game->GetChallenge();
    Game->MakeEditor = [] { return CMwNodRef<CGameEditorModule>(); };
    // This status makes the flow open a map editor again, and since the factory returns null, it
    // is not the scripted one. The traffic mode is then tested in that editor.
    OpenNextEditor(*Game, EEditorStatus::LeaveSolid);
    CGameCtnEditorCommon& editor = *static_cast<CGameCtnEditorCommon*>(Game->Editor.Nod());
    editor.Press(EMapAction::ModeTraffic);
    ASSERT_TRUE(editor.EditorTraffic);
    // The code of the key is in the upper 16 bits of the value, hence the shift. The mouse button
    // below simply passes 1.
    editor.OnInputEvent({ ::Input("_TextChar"), SInputKey("SPACE") << 16 });
    editor.OnInputEvent({ ::Input("_MouseButLeft"), 1 });
    editor.Press(EMapAction::ModeBlocks);
    EXPECT_FALSE(editor.EditorTraffic);
    // The data is read into a new map, so the lane that is counted must come from what was saved
    // and not from the map in the editor.
    const CMwNodRef<CGameCtnChallenge> loaded = new CGameCtnChallenge;
    ASSERT_TRUE(Load(*loaded, Save(*map)));
    EXPECT_EQ(loaded->Traffic.Graph->Splines.size(), 1u);
}

TEST_F(MapEditing, CutScenesAreRemovedOnceTheUserIsSure)
{
    OpenEditor();
    const CMwNodRef<CGameCtnChallenge> map = Game->GetChallenge();
    // The map needs a clip, as otherwise there would be nothing to remove.
    map->ClipIntro = new CGameCtnMediaClip;
    Menus->Dialogs = NewMenu("FrameDialogEditorMTSequences: Button ButtonIntroRemove, Button ButtonOk");
    Statuses = { EEditorStatus::EditEndRaceReplay };
    Frames(5);
    for (const char* const button : { "ButtonNo", "ButtonYes" }) {
        // In the second round this line checks the outcome of the first: after No, the clip is
        // still there and the map is unmodified. Pressing the button again also shows that the
        // dialog has come back.
        EXPECT_TRUE(map->ClipIntro && !map->IsModified);
        Choose("ButtonIntroRemove");
        Answer(button);
    }
    EXPECT_TRUE(!map->ClipIntro && map->IsModified);
    Choose("ButtonOk");
    EXPECT_TRUE(Game->ActiveMenus.empty());
}

// The user can record a run before opening the clips of the map, or while editing them.
TEST_F(MapEditing, RunsCanBeRecordedForCutScenes)
{
    OpenEditor<CRun>();
    const CMwNodRef<CGameCtnChallenge> map = Game->GetChallenge();
    map->ChallengeParameters->MapType = u"Race";
    Menus->Dialogs = NewMenu(
        "FrameDialogEditorMTSequences: Button ButtonIntroEdit, Button ButtonRecordZizuzUzevedaGhost, Button ButtonOk");
    Statuses = { EEditorStatus::EditEndRaceReplay };
    Frames(5);
    // There is no run yet, so the one that is found after the drive must come from this recording.
    EXPECT_FALSE(LoadDefaultGhost(*map, true));
    // The dialog itself starts this drive: ShowCutScenesDialog sets the kind of test and returns
    // Play. The second half of the test records from within the editor of the clips instead.
    Choose("ButtonRecordZizuzUzevedaGhost");
    ASSERT_TRUE(FramesUntil([&] { return Flow->States.ends_with("6 7 6"); })) << Flow->States;
    EXPECT_TRUE(LoadDefaultGhost(*map, true));

    Statuses = { EEditorStatus::EditEndRaceReplay };
    Frames(5);
    Choose("ButtonIntroEdit");
    const CMwNodRef<CGameCtnZizuzUzeveda> tracker = dynamic_cast<CGameCtnZizuzUzeveda*>(Game->Editor.Nod());
    ASSERT_TRUE(tracker);
    EXPECT_EQ(tracker->GhostList.size(), 1u);
    // Writing null to this member serves as a press of the button. The member written below ends
    // the waiting in the same way.
    WriteMember(*tracker, "ButRecordGhost", static_cast<CMwNod*>(nullptr));
    Frames(3);
    ASSERT_EQ(tracker->EditionMode, tracker->kRecordGhost);
    WriteMember(*tracker, "RecordGhostModeStopWait", static_cast<CMwNod*>(nullptr));
    using enum CGameSwitcher::EMode;
    // The order matters: the game has to reach the playground first and the editor afterwards.
    // Waiting for the editor alone would succeed before the drive has begun.
    for (const CGameSwitcher::EMode mode : { Playground, Editor })
        ASSERT_TRUE(FramesUntil([&] { return Game->Switcher->GetMode() == mode; }));
    Frames(3);
    // The tracker is the node from before the drive, so this shows that the same editor goes on
    // with the same clip. The recorded run then has to be the only track in it.
    EXPECT_EQ(tracker->EditedClip, map->ClipIntro) << "the author goes on";
    ASSERT_EQ(map->ClipIntro->Tracks.size(), 1u);
    EXPECT_EQ(map->ClipIntro->GetGhosts().size(), 1u);
}

// Once the course was changed, the editor of cut scenes no longer offers the run that had validated the map, because a
// new block may stand in its way.
TEST_F(MapEditing, CutScenesOfferNoRunFromBeforeACourseChange)
{
    OpenEditor<CRun>();
    const CMwNodRef<CGameCtnChallenge> map = Game->GetChallenge();
    map->ChallengeParameters->MapType = u"Race";
    GetEditor().ExitParameter = 3;
    Statuses = { EEditorStatus::TestWithParameter };
    ASSERT_TRUE(FramesUntil([&] { return Flow->States.ends_with("6 7 6"); })) << Flow->States;
    ASSERT_TRUE(map->IsValidated());
    // This reports a change of the course directly, without placing a block.
    GetEditor().MarkChanged(CGameCtnEditorCommon::EChange::Course);
    Menus->Dialogs = NewMenu("FrameDialogEditorMTSequences: Button ButtonIntroEdit, Button ButtonOk");
    Statuses = { EEditorStatus::EditEndRaceReplay };
    Frames(5);
    Choose("ButtonIntroEdit");
    const CMwNodRef<CGameCtnZizuzUzeveda> tracker = dynamic_cast<CGameCtnZizuzUzeveda*>(Game->Editor.Nod());
    ASSERT_TRUE(tracker);
    // RunsCanBeRecordedForCutScenes is the counterpart: there the course stays the same, and the
    // list has one run.
    EXPECT_TRUE(tracker->GhostList.empty());
}

TEST_F(MapEditing, TheMapEditorIsAsBeforeAfterAVisitToTheCutSceneEditor)
{
    OpenEditor();
    const CMwNodRef<CGameCtnChallenge> map = Game->GetChallenge();
    // This flag and the view below are set before the visit and compared after it, because another
    // editor takes the place of the map editor in the meantime.
    GetEditor().Map.HackMixMapping = true;
    const SCameraOrbitalKey view = { 120, 1, 0.5f, { 100, 20, 60 } };
    GetEditor().OrbitalCameraControl->SetFromOrbitKey(view);
    Menus->Dialogs = NewMenu("FrameDialogEditorMTSequences: Button ButtonIntroEdit, Button ButtonOk");
    Statuses = { EEditorStatus::EditEndRaceReplay };
    Frames(5);
    Choose("ButtonIntroEdit");
    const CMwNodRef<CGameCtnZizuzUzeveda> tracker = dynamic_cast<CGameCtnZizuzUzeveda*>(Game->Editor.Nod());
    ASSERT_TRUE(tracker);
    EXPECT_EQ(std::ranges::count(tracker->ZizuzUzevedaContext->BlockKinds, ClassIdOf<CGameCtnMediaBlockTime>), 0)
        << "a race has its own time";
    const GmVec3 eye = view.GetLocation().Transl;
    // The cut-scene editor has to start from the view of the map editor. Positions are compared
    // with a tolerance, as the orbit key is converted to a location and back.
    EXPECT_LT(Length(Game->GameCamera->GetCameraState().Desc.Location.Transl - eye), 0.1f);
    // The map had no intro clip before. The track gives the visit a result, so afterwards the map
    // has to own the clip and be marked as modified.
    tracker->AddTrack(new CGameCtnMediaTrack);
    tracker->SetStatus(EEditorStatus::LeaveCutScene);
    Frames(5);
    // This check has to come before GetEditor is used again, since its cast is only valid if the
    // map editor is back.
    ASSERT_TRUE(GetMapEditor(*Game));
    EXPECT_LT(Length(GetEditor().OrbitalCameraControl->GetOrbitKey().GetLocation().Transl - eye), 0.1f);
    EXPECT_TRUE(GetEditor().Map.HackMixMapping);
    ASSERT_TRUE(map->ClipIntro);
    EXPECT_EQ(map->ClipIntro->Tracks.size(), 1u);
    EXPECT_TRUE(map->IsModified);
}

// The button is in a dialog that stays open.
TEST_F(MapEditing, RemovedBlocksDisappearAtOnce)
{
    OpenEditor();
    Menus->Dialogs = NewMenu("FrameDialogEditorEraseAll: Button ButtonRemoveAll, Button ButtonReturn");
    const CMwNodRef<CGameCtnBlock> house = GetEditor().Map.PlaceBlock(*Environment.House, { 1, 2, 1 }, kNorth);
    Game->GameScene->Stage->UpdateChallengeBlockMobils(); // as in each frame
    // An index from 0 on means that the block has an object in the scene. The test ends by
    // expecting a negative one.
    ASSERT_TRUE(house && house->SceneIndex >= 0);
    Statuses = { EEditorStatus::EditTools };
    Frames(5);
    Choose("ButtonRemoveAll");
    // The dialog is still shown, so the block has to vanish without the menu being closed first.
    EXPECT_TRUE(Menus->Dialogs->GetCurrentFrame());
    EXPECT_LT(house->SceneIndex, 0);
}

TEST_F(MapEditing, EditingTheSolidOfABlockChangesOnlyThatBlock)
{
    OpenEditor();
    const SCameraOrbitalKey view = { 120, 1, 0.5f, { 100, 20, 60 } };
    GetEditor().OrbitalCameraControl->SetFromOrbitKey(view);
    std::vector<CMwNodRef<CGameCtnBlock>> houses;
    for (const u32 x : { 1, 3, 5 })
        houses.emplace_back(GetEditor().Map.PlaceBlock(*Environment.House, { x, 2, 1 }, kNorth));
    // A block that was queued for a rebuild only gets its new object in this update, so the height
    // is read after it. A block without an object counts as 0 high.
    const auto getHeight = [&](const CMwNodRef<CGameCtnBlock>& block) {
        Game->GameScene->Stage->UpdateChallengeBlockMobils();
        return block && block->Mobil ? block->Mobil->GetTree()->BBox.HalfDiag.y : 0;
    };
    const float height = getHeight(houses[0]);
    ASSERT_GT(height, 0);
    houses[2]->SetMobilVariantIndex(2); // as if the look had been edited in an earlier run of the game
    for (const float scale : { 2.f, 3.f }) {
        // The scale also picks the house: 2 changes houses[0] and 3 changes houses[1]. The last
        // house is never edited.
        CGameCtnBlock& house = *houses[size_t(scale) - 2];
        WriteMember(GetEditor(), "BlockEditor2_Block", static_cast<CMwNod*>(&house));
        // Choosing a block is enough for the editor to report this status. The scripted status
        // below then makes the flow act on it.
        ASSERT_EQ(GetEditor().GetStatus(), EEditorStatus::EditSolid);
        Statuses = { EEditorStatus::EditSolid };
        Frames(5);
        const CMwNodRef<CGameCtnEditorBlockSolid> editor = dynamic_cast<CGameCtnEditorBlockSolid*>(Game->Editor.Nod());
        ASSERT_TRUE(editor && editor->EditorModel);
        for (CCrystalVertex* vertex : editor->EditorModel->GetMesh().Vertices) vertex->Position.y *= scale;
        // The positions were changed directly in the vertices, so the mesh has to be told that its
        // derived data is out of date.
        editor->EditorModel->GetMesh().MarkDirty();
        WriteMember(*editor, "SaveAndQuit_OnYes", static_cast<CMwNod*>(nullptr));
        Frames(5);
        ASSERT_TRUE(GetMapEditor(*Game)) << "it is back";
        EXPECT_TRUE(Game->BasicDialogs->IsDialogShown()) << "the map does not keep it";
        Game->BasicDialogs->HideDialogs();
        const SCameraOrbitalKey now = GetEditor().OrbitalCameraControl->GetOrbitKey();
        EXPECT_LT(Length(now.GetLocation().Transl - view.GetLocation().Transl), 0.1f);
    }
    EXPECT_NEAR(getHeight(houses[0]), 2 * height, 0.01f * height);
    // Had the first edit reached the shared model, this house would have started at double height
    // and ended at 6 times the original one.
    EXPECT_NEAR(getHeight(houses[1]), 3 * height, 0.01f * height);
    // The rebuild makes the block resolve its look number 2 again. If the model begins with one
    // look, the edits take numbers 1 and 3, because 2 is in use, and AddLook fills 2 with a copy
    // of the first look. Hence the original height.
    Game->GetChallenge()->Grid->Scene.QueueBlockToRebuild(houses[2].Get());
    EXPECT_EQ(getHeight(houses[2]), height);
    EXPECT_TRUE(Game->GetChallenge()->IsModified);
}

// A block can choose from about 60 looks of its model. A look that another block or an undo step needs is never
// replaced.
TEST_F(MapEditing, LooksThatOtherBlocksUseAreNotReplaced)
{
    OpenEditor();
    const auto place = [&](u32 x) { return GetEditor().Map.PlaceBlock(*Environment.House, { x, 2, 1 }, kNorth); };
    const CMwNodRef<CGameCtnBlock> often = place(1), once = place(3);
    // This does the work of an edit without the user interface: it makes the editor, puts a new
    // solid into its handover and applies that to the map. It returns false once no number for a
    // look is left.
    const auto edit = [&](CGameCtnBlock& house) {
        WriteMember(GetEditor(), "BlockEditor2_Block", static_cast<CMwNod*>(&house));
        const CMwNodRef<CGameEditorModule> editor = MakeSolidEditorForChosenBlock(*Game);
        CGameCtnEditorBlockSolidParameters& result = *static_cast<CGameCtnEditorBlockSolid&>(*editor).Handover;
        if (!result.IndexForNewLook) return false;
        result.Solid = new CPlugSolid;
        result.HasSolidToApply = true;
        ApplyBlockSolid(GetEditor(), result);
        return Game->UndoStack->PushState(); // needed because AutoSave of this test's editor adds no undo step
    };
    // This block gets its own look first and keeps it. The many edits of the other block must
    // never take over its number.
    ASSERT_TRUE(edit(*once));
    u32 count = 0;
    while (count < 70 && edit(*often)) ++count;
    // Each edit leaves an undo step that still needs its look, so no number becomes free and the
    // edits stop between 51 and 61. The loop's limit of 70 only keeps it from running on if the
    // numbers never ran out.
    EXPECT_GT(count, 50u);
    EXPECT_LT(count, 62u);
    EXPECT_NE(often->Flags.MobilVariantIndex, once->Flags.MobilVariantIndex);
    // Without the undo steps, the looks that only they needed can be replaced, so one more edit
    // succeeds. The look of the other block is still in use and must be passed over.
    Game->UndoStack->Clear();
    EXPECT_TRUE(edit(*often));
    EXPECT_NE(often->Flags.MobilVariantIndex, once->Flags.MobilVariantIndex);
}

TEST_F(MapEditing, ScriptsSaveTheMapWhereTheyWant)
{
    OpenEditor();
    const auto save = [&] {
        // The request is set anew for each save. It consists of a name and a folder, which
        // together give the path that is read below.
        GetEditor().ScriptSave = { u"Mine", u"Cup\\" };
        Statuses = { EEditorStatus::SaveFromScript };
        Frames(5);
        return Environment.Files.Disk.Read("user/Maps/Cup/Mine.Map.Kvz");
    };
    const std::string saved = save();
    EXPECT_FALSE(saved.empty());
    // From here to the end of the test there is little space on the disk. The second save must
    // fail without damage to the file of the first, so the same content is expected.
    const CFullDisk disk(100);
    EXPECT_EQ(save(), saved);
    EXPECT_EQ(TakeMessage(*Game->BasicDialogs), "Could not save the map!\nFile too large");
}

TEST_F(MapEditing, AMapIsTriedInAModeOfItsUsersChoice)
{
    Environment.Files.Disk.Write("user/Scripts/Modes/Short.Script.txt", "main() {}");
    OpenEditor();
    Menus->Dialogs = NewMenu("FrameDialogEditorAdditionalMenu: Button ButtonPlayMapWithMode");
    const auto choose = [&] {
        Statuses = { EEditorStatus::AdditionalTools };
        Frames(5);
        Choose("ButtonPlayMapWithMode");
    };
    // The first attempt stops at the message, because the map is not validated yet. Its answer
    // returns to the editor, and the status has to be set again for the second attempt.
    choose();
    Answer("ButtonOk"); // closes the message that the map must be validated first
    Game->GetChallenge()->ChallengeParameters->IsValidatedForScriptModes = true;
    choose();
    Game->BasicDialogs->String = u"Short.Script.txt";
    Answer("ButtonSave");
    EXPECT_TRUE(Flow->States.ends_with("6 7"));
    EXPECT_EQ(Flow->EditorModeScriptName, u"Short");
}

// The animation editor opens on the map that the title has for it, or without any map.
TEST_F(MapEditing, TheMenusOpenTheEditorOfAnimations)
{
    // Without a map file in the title, the routine gets no map and builds the empty scene. Both
    // rounds therefore expect a scene and a camera, but only the first a map.
    for (const bool hasMap : { true, false }) {
        Edit({}, { EMenuResult::EditAnimations });
        const CMwNodRef<CGameDrovaTitle> title = new CGameDrovaTitle;
        if (hasMap) title->AnimEditor_DefaultChallengeFid.Fid = UserFolders().FindFid(kMapsFolder, u"Oasis.Map.Kvz");
        Game->Game.Title = title.Get();
        const auto getEditor = [&] { return dynamic_cast<CGameEditorAnim*>(Game->Editor.Nod()); };
        ASSERT_TRUE(FramesUntil([&] { return getEditor() && getEditor()->GetStatus() == EEditorStatus::Running; }));
        EXPECT_EQ(bool(Game->GetChallenge()), hasMap);
        EXPECT_TRUE(Game->GameScene && Game->GameCamera);
        for (const char* const button : { "ButtonNo", "ButtonYes" }) {
            // In the second round this shows that No has kept the editor open.
            ASSERT_TRUE(getEditor());
            WriteMember(*getEditor(), "Exit", static_cast<CMwNod*>(nullptr));
            Frames(5);
            Answer(button);
        }
        EXPECT_TRUE(Flow->States.ends_with(" 2 18 2")) << Flow->States;
        // The cleanup at the end of OpenAnimationEditor must have removed the map and the scene,
        // whether there was a map or not.
        EXPECT_FALSE(Game->Editor || Game->GetChallenge() || Game->GameScene);
    }
}

// In the simple editor, a new map begins as a copy of a map of the title. If the title has several maps for this, the
// player chooses one by its map type.
TEST_F(MapEditing, TheSimpleEditorCopiesAMapOfTheTitle)
{
    const CMwNodRef<CGameDrovaTitle> title = new CGameDrovaTitle;
    for (const char16_t* const type : { u"Melee", u"Battle" }) {
        const CMwNodRef<CGameCtnChallenge> map = Environment.NewMap();
        map->MapName = map->Comments = type;
        // The source gets a password and an identifier on purpose, so that the checks below can
        // show that the copy takes over neither.
        map->HashedPassword[0] = 1;
        map->CreatedWithEditorSimple = true;
        map->BlockStock = new CGameCtnCollectorList;
        map->CreateUid();
        const CFastStringInt path = u"Maps\\" + CFastStringInt(type) + u".Map.Kvz";
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(path.c_str(), *map, CSystemEngine::s_Instance->GetUserFolder()));
        // The list grows with each round: the first has one map and must not ask, while the second
        // has two and must show the choice.
        title->EditorSimpleChallengeFids.emplace_back().Fid =
            CSystemEngine::s_Instance->GetUserFolder()->GetFidByPath(path);

        Edit({}, { EMenuResult::MakeMap });
        Game->Game.Title = title.Get();
        Game->IsEditorSimple = true;
        Menus->Dialogs = NewMenu("FrameDialogChooseMapTypeForEditorSimple: Frame Grid");
        CGameMenuFrame& screen = *Menus->Dialogs->GetFrames()[0];
        auto& grid = static_cast<CControlContainer&>(*FindControlByName(&screen, "Grid"));
        for (const char* const name : { "ButtonMelee", "ButtonBattle" }) {
            const CMwNodRef<CControlBase> button = grid.CreateControlByTypeName("Button");
            button->Id = CMwId(name);
            grid.AddControl(*button);
        }
        if (title->EditorSimpleChallengeFids.size() > 1) {
            ASSERT_TRUE(FramesUntil([&] { return Menus->Dialogs->IsDisplayed; })) << Lines.Text;
            // Choose only triggers the action of the button and does not move the focus, so the
            // focus is set here first.
            grid.FocusChild(FindControlByName(&grid, "ButtonBattle"));
            Choose("ButtonBattle");
        }
        ASSERT_TRUE(FramesUntil([&] { return Game->Editor && Game->GetChallenge(); })) << Lines.Text;
        const CGameCtnChallenge& made = *Game->GetChallenge();
        // The comments tell which map was copied, because they are kept while the name is not.
        EXPECT_EQ(made.Comments, type);
        EXPECT_NE(made.MapName, type);
        EXPECT_FALSE(made.Identifier.Id.IsAssigned() || made.Fid) << "saved, it is a map of the player's";
        EXPECT_EQ(made.HashedPassword, SMd5());
        EXPECT_TRUE(Game->IsEditorSimple);
    }
}

// The simple editor makes new maps only from a map of the title. Without one, its user could place nothing.
TEST_F(MapEditing, TheSimpleEditorNeedsAMapOfTheTitle)
{
    Edit({}, { EMenuResult::MakeMap });
    Game->IsEditorSimple = true;
    ASSERT_TRUE(FramesUntil([&] { return Game->BasicDialogs->IsDialogShown(); })) << Lines.Text;
    EXPECT_EQ(TakeMessage(*Game->BasicDialogs), "Could not load map!");
    Frames(5);
    EXPECT_FALSE(Game->Editor);
}

TEST_F(MapEditing, ClosingTheAnimationEditorReopensTheMapEditor)
{
    OpenEditor();
    const CMwNodRef<CGameEditorAnim> animations = new CGameEditorAnim({ .IsFromMapEditor = true });
    Game->Switcher->SetEditor(animations.Get());
    Game->Switcher->SwitchModule(CGameSwitcher::EMode::Editor);
    // This is meant for the map editor that opens after the animation editor is closed, and keeps
    // it open until the last check.
    Statuses = { kBackToEditor };
    Frames(5);
    EXPECT_FALSE(GetMapEditor(*Game));
    WriteMember(*animations, "Exit", static_cast<CMwNod*>(nullptr));
    Frames(5);
    Answer("ButtonYes");
    EXPECT_TRUE(GetMapEditor(*Game));
}
