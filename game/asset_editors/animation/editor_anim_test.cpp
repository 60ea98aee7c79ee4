/*
 * Drives the animation editor inside a small running game and checks the clips, spots, items and
 * files that result. A test normally calls StartMap, then Open, sends commands with Do and replies
 * to dialogs with Answer. The editor is a routine that advances when Frame resumes it, so Open, Do
 * and Answer run frames before the test looks at the outcome. The fixture holds the game, the map,
 * the editor and an optional screen. Items and animations go to a temporary disk, where tests
 * compare their bytes and open them again.
 */
#include "game/asset_editors/animation/editor_anim.h"

#include "control/editors/time_line.h"
#include "control/label.h"
#include "control/lists/list_card.h"
#include "control/lists/list_item.h"
#include "control/lookup.h"
#include "game/application/maps/map_start.h"
#include "game/asset_editors/animation/editor_anim_clip.h"
#include "game/asset_editors/animation/spots/edited_item.h"
#include "game/cameras/editor_camera.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/document/challenge.h"
#include "game/menus/load_progress.h"
#include "game/resources.h"
#include "game/scene/game_scene.h"
#include "hms/mgr_vis_dyna.h"
#include "hms/zone.h"
#include "plug/container/file_zip.h"
#include "plug/physics/surface.h"
#include "tests/application.h"
#include "tests/full_disk.h"
#include "tests/members.h"
#include "tests/menus.h"
#include "tests/skinned_vehicles.h"
#include "tests/staged_map.h"

#include <gtest/gtest.h>

#include <set>

namespace {

using Layer = SPlugAnimEditionClip::ELayer;

// An editor in a game with one character, over a map of 8 x 16 x 8 cells. The test is its user.
struct AnimEditor : testing::Test, SGameProgram {
    AnimEditor()
    {
        CreateUserFolders();
        SetDevicesAndConfig(*Game);
        Game->LoadProgress->Overlay = NewScene<CScene2d>();
        Characters.AddCharacter(*Game, "Runner");
        Game->GlobalCatalog->Chapters.push_back(Environment.Chapter);
        Game->Start();
        // GetQuestion and Answer look controls up by these names in the current frame, so a
        // renamed label or button here breaks the lookups of the tests.
        Game->BasicDialogs->Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk\n"
                                              "FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo\n"
                                              "FrameDialogSaveAs: Label LabelMessage, Button ButtonSave, "
                                              "Button ButtonCancel, Entry EntryFileName, ListCard ListCardFiles");
        Frames(20); // the game takes inputs only some frames after its window has got the focus
    }
    ~AnimEditor() override
    {
        // The editor was initialised with the game and works on its map, so it is closed before
        // either goes away. If the test has closed it already, this does nothing more.
        Close();
        Game->UnloadChallenge();
        Game->Shutdown();
    }
    // Gives the editor a screen, as the game's files do.
    void GiveScreen()
    {
        // Call this before Open, so that the editor finds the screen when it starts. Tests that
        // skip it run the editor without these controls.
        Screen = CreateControl<CControlFrame>();
        for (const char* const list : { "ListCardClip", "ListCardSpot", "ListCardPose" })
            AddToScreen(list, CreateControl<CControlListCard>().Get());
        AddToScreen("TimeLine2", CreateControl<CControlTimeLine2>().Get());
        for (const char* const button : { "ButtonExit", "ButtonSpotAdd", "ButtonSpotRemove", "ButtonAnimNew" })
            AddToScreen(button, CreateControl(ClassIdOf<CControlButton>).Get());
        Game->SetResources(CMwNodRef<CGameResources>(new CGameResources).Get());
        CSystemFid& file = Environment.Files->GetDataFolder()->AddFid(u"Anim.ControlFrame.Kvz");
        file.AttachNod(*Screen);
        // The frame reaches the editor through this file entry, while Screen keeps a reference of
        // its own. Find can therefore inspect the same controls that the editor fills.
        Game->Resources->EditorAnimInterfaceFid.Fid = &file;
    }
    void AddToScreen(const char* name, CControlBase* control) const
    {
        control->Id = CMwId(name);
        Screen->AddControl(*control);
    }
    CControlBase* Find(const char* name) const { return FindControlByName(Screen.Get(), name); }
    const CTemporaryFolder& GetDisk() const { return Environment.Files.Disk; }
    void StartMap()
    {
        // Starting a map is a routine that is spread over several game frames. The loop gives the
        // game a frame between its steps and ends when Resume returns false.
        CMwRoutine start = StartChallengeMinimal(*Game, Map, false);
        while (start.Resume()) SGameProgram::Frame();
    }
    void Open(CGameEditorAnim::SStart start = {})
    {
        // Closing first lets a test call Open again for a new visit, while the game, the map and
        // the disk stay as the last visit left them. The two frames at the end let the routine
        // take its first steps before the test looks at the editor.
        Close();
        Editor = new CGameEditorAnim(std::move(start));
        Editor->InitEditor(*Game);
        Editor->Activate();
        Run = Editor->RunEditor();
        Frame();
        Frame();
    }
    void Close()
    {
        // The routine goes first, because it runs on the editor and must not outlive it. The other
        // calls undo those of Open in reverse order. A second call finds no editor and returns
        // early.
        Run = {};
        if (!Editor) return;
        Editor->Deactivate();
        Editor->UninitEditor();
        Editor = {};
    }
    bool Frame() // returns false if the user has left the editor
    {
        // The editor takes its step before the game's frame, and the result tells how that step
        // ended, not what the game did afterwards.
        const bool isRunning = Run.Resume();
        SGameProgram::Frame();
        return isRunning;
    }
    bool Do(const char* command)
    {
        // Commands are members of the editor, so writing a null node to the member of that name
        // runs the command. If the command asks something, Do returns with the dialog still open,
        // and the test goes on with GetQuestion and Answer.
        WriteMember(*Editor, command, static_cast<CMwNod*>(nullptr));
        Frame();
        return Frame();
    }
    CFastStringInt GetQuestion() const
    {
        // An empty text means that no dialog is open. Tests compare with u"" to check that a
        // command did its work without asking.
        if (!Game->BasicDialogs->IsDialogShown()) return {};
        CControlBase* const frame = Game->BasicDialogs->Dialogs->GetCurrentFrame();
        return FindNamed<CControlLabel>(frame, "LabelMessage")->GetText();
    }
    bool Answer(const char* button)
    {
        CControlBase* const control = FindControlByName(Game->BasicDialogs->Dialogs->GetCurrentFrame(), button);
        EXPECT_TRUE(control) << button;
        // A missing button fails the test, but the frames still run and the test goes on. The
        // result is false once the answer has made the user leave the editor, as ButtonYes does
        // after Exit.
        if (control) control->OnAction();
        Frame();
        return Frame();
    }
    void Answer(const char* button, const char16_t* file)
    {
        // The name must be in place before the button is pressed, because the frames that follow
        // let the editor read it.
        Game->BasicDialogs->String = file;
        Answer(button);
    }

    // Saves an item that has a collision shape and nothing else.
    CSystemFid& SaveItem(const char16_t* name)
    {
        const CMwNodRef<CGameCtnObjectInfo> item = new CGameCtnObjectInfo;
        item->ObjectInfoType = EObjectInfoType::Ornament;
        const CMwNodRef<CPlugSurface> surface = new CPlugSurface;
        surface->OnCreate();
        item->PhyModel = surface.Get();
        CSystemFid& file = *UserFolders().FindFid(kBlocksFolder, CFastStringInt(name) + u".ObjectInfo.Kvz", true);
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFid(file, *item));
        return file;
    }
    void ImportItem(const char16_t* name)
    {
        // The file has to exist before the dialog can open it. Importing the same name again
        // writes the file anew.
        SaveItem(name);
        OpenItem(name);
    }
    void OpenItem(const char16_t* name)
    {
        // Takes the user's way: the command, a file name, then the button. It does not answer a
        // question about unsaved changes, so tests that have such changes call Open first.
        Do("ObjectInfoOpen");
        Answer("ButtonSave", (CFastStringInt(name) + u".ObjectInfo.Kvz").c_str());
        Frame();
    }

    SStagedEnvironment Environment;
    SSkinnedVehicles Characters;
    const CMwNodRef<CGameCtnApp> Game = new CGameCtnApp;
    // The initialiser uses Environment, which is therefore declared before it.
    const CMwNodRef<CGameCtnChallenge> Map = Environment.NewMap();
    // Null unless GiveScreen was called. It outlives the editors, so the tests can see what Close
    // leaves in its lists.
    CMwNodRef<CControlFrame> Screen;
    CMwNodRef<CGameEditorAnim> Editor;
    // Belongs to the current Editor: Open sets it after making the editor, and Close clears it
    // before letting the editor go.
    CMwRoutineOf<EEditorStatus> Run;
};

} // namespace

// Without a file to start from, the editor offers one clip of 0.2 seconds and selects it. The zone
// holds one visual instance while the editor is open and none after Close, so a character left
// behind in the scene would be noticed.
TEST_F(AnimEditor, ShowsTheClipsOfTheCharacter)
{
    StartMap();
    Open();
    ASSERT_TRUE(Editor->ClipEditor);
    EXPECT_EQ(Editor->ClipEditor->GetClip()->Duration, 0.2f) << "it was made to be edited";
    EXPECT_EQ(Editor->ClipList_Items.size(), 1u);
    EXPECT_EQ(Member<u32>(*Editor, "ClipIndex"), 0u);
    EXPECT_EQ(Game->GameScene->GetZone()->GetMgrVisDyna().GetInstances().size(), 1u);
    Close();
    EXPECT_TRUE(Game->GameScene->GetZone()->GetMgrVisDyna().GetInstances().empty());
}

TEST_F(AnimEditor, ItsScreenListsClipsAndRunsCommands)
{
    StartMap();
    GiveScreen();
    // Both visits use the same Screen. Whatever the first leaves on the controls, such as old
    // cards or hidden buttons, would make the checks of the second fail.
    for (u32 i = 0; i < 2; ++i) {
        Open();
        const auto getRows = [&](const char* list) {
            return static_cast<CControlListCard*>(Find(list))->GetListCardCount();
        };
        EXPECT_EQ(getRows("ListCardClip"), 1u);
        EXPECT_TRUE(static_cast<CControlListCard*>(Find("ListCardClip"))->IsCardSelected(0)) << "it is edited";
        EXPECT_FALSE(Find("ButtonSpotAdd")->GetIsVisible()) << "characters have none";
        EXPECT_FALSE(Find("ButtonAnimNew")->GetIsVisible());
        // The clip list goes from one row to three: the phases of the item's spot take the place
        // of the character's clip and are not added to it.
        ImportItem(u"Bench");
        EXPECT_EQ(getRows("ListCardClip"), 3u) << "the phases of the first spot";
        Find("ButtonSpotAdd")->OnAction();
        // A button pressed directly needs the same two frames that Do gives a command.
        Frame(), Frame();
        EXPECT_EQ(getRows("ListCardSpot"), 2u);
        Editor->SelectSpot(0);
        // Removal asks both times. The count is still 2 while the question is open, also in the
        // second round, which shows that No removed nothing. Yes then leaves one row.
        for (const char* const answer : { "ButtonNo", "ButtonYes" }) {
            Find("ButtonSpotRemove")->OnAction();
            Frame(), Frame();
            EXPECT_EQ(getRows("ListCardSpot"), 2u) << "all its keys would be gone";
            Answer(answer);
        }
        EXPECT_EQ(getRows("ListCardSpot"), 1u);

        // Each round presses and releases Tab once. The first hides the screen and the second
        // shows it again, so the next visit starts with a visible screen.
        for (const bool isFull : { true, false }) {
            for (const bool isPressed : { true, false }) Key(SDL_SCANCODE_TAB, isPressed), Frame(), Frame();
            EXPECT_EQ(Screen->GetIsVisible(), !isFull) << "keys are for the editor while no control has the focus";
        }
        Find("ButtonExit")->OnAction();
        Frame(), Frame();
        EXPECT_EQ(GetQuestion(), u"Return to menu?");
        Answer("ButtonYes");
        Close();
        // The screen stays when the editor goes, so the lists must be emptied on closing.
        // Otherwise the next visit would begin with the rows of this one.
        EXPECT_EQ(getRows("ListCardSpot"), 0u);
    }
}

// After an undo, selecting the phases of a spot does not change the animations.
TEST_F(AnimEditor, SelectingPhasesDoesNotChangeTheAnimations)
{
    StartMap();
    Open();
    ImportItem(u"Bench");
    // Two of the three phases get a key. The clips then differ, and one written over another would
    // change the saved bytes.
    for (const u32 phase : { 0, 1 }) {
        Editor->SelectPhase(phase);
        Frame();
        Editor->ClipEditor->KeySet();
    }
    Editor->SelectPhase(0);
    Frame();
    // A reference of its own, because the file is saved once more after Close has let the editor
    // go.
    const CMwNodRef<CPlugAnimFile> file = Editor->AnimFile;
    const std::vector<u8> before = Save(*file);
    // The undo has to bring back the removed keys, although a switch to the trigger lies in
    // between. The bytes match at the end only if it does and if the selections that follow write
    // nothing.
    Editor->ClipEditor->KeysRemoveAll();
    Do("SwitchToTrigger");
    Do("Undo");
    // Ends on phase 0, which was also selected when the first bytes were saved.
    for (const u32 phase : { 1, 2, 0 }) {
        Editor->SelectPhase(phase);
        Frame();
    }
    Close();
    EXPECT_EQ(Save(*file), before);
}

// A clip from another program may have a BakedClip, but no EditionClip. The editor must convert it before the user can
// edit it.
TEST_F(AnimEditor, PhasesThatAreMerelyBakedAreOpened)
{
    StartMap();
    Open();
    CPlugAnimFile& file = *Editor->AnimFile;
    file.AddPhasedClip("Lean");
    const u32 clip = file.FindPhasedClipPhase(0, 1);
    // Stops the test if the phase was not found, before the index is used on the list.
    ASSERT_LT(clip, file.Clips.size());
    SPlugAnimClip baked = file.Clips[clip];
    // The clip now has a valid baked index and no edition index. The baked clip itself may be
    // empty, as the test only asks whether selecting the clip yields a ClipEditor.
    baked.EditionClip = kNoAnimIndex;
    baked.BakedClip = file.AddBakedClip({}, {}, 0);
    file.Clips[clip] = baked;
    Editor->SelectClip(clip);
    Frame();
    EXPECT_TRUE(Editor->ClipEditor);
}

// Runs all commands on the character's own animations, first without a map, then with one. Then runs them on a nearly
// empty file, and on an empty one.
TEST_F(AnimEditor, NoCommandCrashesWithoutMapOrAnimations)
{
    for (u32 i = 0; i < 4; ++i) {
        // The map stays loaded, so the passes with the nearly empty and the empty file have one as
        // well.
        if (i == 1) StartMap();
        const CMwNodRef<CPlugAnimFile> file = new CPlugAnimFile;
        if (i == 2) file->AddSkel(CMwId("Skel")), file->AddPhasedClip("Lean");
        Open({ .AnimFile = i >= 2 ? file : nullptr, .Spot = i == 2 ? 0 : kNoAnimIndex });
        // One editor serves all commands of a pass, so each command meets the state that those
        // before it have left.
        for (u32 command = 0; command < Editor->kCommandCount; ++command) {
            SCOPED_TRACE(Editor->GetCommandName(command));
            Do(Editor->GetCommandName(command));
            // Takes away a question without answering it, so that it does not block the next
            // command. The frame after it lets the editor carry on.
            Game->BasicDialogs->HideDialogs();
            Frame();
        }
    }
}

TEST_F(AnimEditor, TheMapKeepsItsItems)
{
    StartMap();
    for (u32 i = 0; i < 3; ++i) Map->AnchoredObjects.emplace_back(new CGameCtnAnchoredObject);
    // A copy, because the editor adds to the map's own list while it is open. After Close the two
    // lists must be equal again.
    const auto items = Map->AnchoredObjects;
    Open();
    // The second name has a letter outside ASCII. It checks the way from UTF-16 to the UTF-8 name
    // of the spot, and back again for the row.
    for (const char16_t* const name : { u"Bench", u"Stühle" }) {
        ImportItem(name);
        // Three items of the map and the edited one make 4. The second import gives 4 as well,
        // because its object replaces that of the first.
        EXPECT_EQ(Map->AnchoredObjects.size(), 4u);
        ASSERT_TRUE(Editor->IsSpotSelected());
        EXPECT_EQ(Editor->AnimFile->PhasedClips[0].Name.GetText(), ToUtf8(name));
        EXPECT_EQ(Widen(Editor->SpotList_Items[0]->Str1), name) << "as its row shows it";
        CGameControlCameraEditorOrbital& view = *Editor->ClipEditor->OrbitalCamera;
        view.SetTargetedPosition(view.GetOrbitKey().Target); // as when the user drags the view
        // The edited item is the last object in the list. The view must still aim within 3 units
        // of it after the target was set by hand.
        EXPECT_LT(Length(view.GetOrbitKey().Target - Map->AnchoredObjects.back()->GetPosition()), 3);
    }
    Close();
    EXPECT_TRUE(Map->AnchoredObjects == items);
}

TEST_F(AnimEditor, ItemsAreSavedWithTheirSpots)
{
    StartMap();
    Open();
    ImportItem(u"Bench");
    CSystemFid& fid = *UserFolders().FindFid(kBlocksFolder, u"Bench.ObjectInfo.Kvz");
    // The key, the copied pose and the added spot are what the checks of the loaded copy count
    // below: one key time, one pose and two spots.
    Editor->ClipEditor->KeySet();
    Do("PoseListCopy");
    Do("SpotAdd");
    ASSERT_EQ(Editor->AnimFile->PhasedClips.size(), 2u);
    auto& triggers = Editor->GetItemModel()->AnimPlacements;
    ASSERT_EQ(triggers.size(), 2u);
    // No spot has this name, so saving must drop the trigger. It stands in front, so the check of
    // the first saved trigger also shows that the right one was dropped.
    triggers.insert(triggers.begin(), MakeTrigger(CMwId("Gone")));
    Do("ObjectInfoSaveAs");
    EXPECT_EQ(GetQuestion(), u"");

    const std::string bytes = GetDisk().Read("user/Blocks/Bench.ObjectInfo.Kvz");
    CClassicBufferMemory buffer;
    buffer.Bytes.assign(bytes.begin(), bytes.end());
    // Loads from the bytes and not through the file entry, which could give back a node that is
    // already in memory. The checks therefore see what was really written.
    const CMwNodRef<CMwNod> copy = CSystemArchiveNod::LoadNodFromBuffer(buffer);
    ASSERT_TRUE(copy);
    const CPlugMapObjectPhyModel& model = *GetAnimatableModel(static_cast<CGameCtnObjectInfo*>(copy.Get()));
    ASSERT_EQ(model.AnimPlacements.size(), 2u) << "without that of a spot that is gone";
    EXPECT_EQ(model.AnimPlacements[0].ClipName, Editor->AnimFile->PhasedClips[0].Name);
    EXPECT_EQ(model.AnimFile->PhasedClips.size(), 2u);
    // Two spots with three phases each make 6 clips.
    EXPECT_EQ(model.AnimFile->Clips.size(), 6u);
    EXPECT_EQ(model.AnimFile->SkelPoses.size(), 1u);
    EXPECT_EQ(model.AnimFile->EditionClips[0].GetKeyTimes(Layer::JointLayer).size(), 1u);

    // If the disk is full, the file stays as it was.
    {
        // The block limits the full disk to this one save, so that the saves further down can
        // write again.
        const CFullDisk full(100);
        Do("ObjectInfoSaveAs");
    }
    EXPECT_EQ(GetDisk().Read("user/Blocks/Bench.ObjectInfo.Kvz"), bytes);

    // A read-only file is only written if the user agrees to make it writable.
    const std::filesystem::path path = GetDisk().Host / "user/Blocks/Bench.ObjectInfo.Kvz";
    std::filesystem::permissions(path, std::filesystem::perms::owner_read);
    // A key at another time makes the animations differ from the saved ones. Without it, the last
    // check could not tell a new file from the old one.
    Editor->ClipEditor->SetTime(0.5f);
    Editor->ClipEditor->KeySet();
    for (const char* const button : { "ButtonNo", "ButtonYes" }) {
        // In the second round this shows that No left the file alone. What Yes does is checked
        // after the loop.
        EXPECT_EQ(GetDisk().Read("user/Blocks/Bench.ObjectInfo.Kvz"), bytes);
        Do("ObjectInfoSaveAs");
        EXPECT_EQ(GetQuestion(), u"Make writable?\n" + fid.GetFullFileName());
        Answer(button);
    }
    EXPECT_NE(GetDisk().Read("user/Blocks/Bench.ObjectInfo.Kvz"), bytes);
}

// The game has loaded the item, because a map shows it. Changes that were not saved must not appear there.
TEST_F(AnimEditor, UnsavedChangesDoNotAffectTheLoadedItem)
{
    StartMap();
    CSystemFid& file = SaveItem(u"Bench");
    // Keeps the loaded item in memory during both visits, as a map would.
    const auto shown = LoadNodRefFromFid<CGameCtnObjectInfo>(file);
    // The second visit must find one spot and no keys again, since the key and the spot of the
    // first were never saved.
    for (u32 visit = 0; visit < 2; ++visit) {
        Open();
        OpenItem(u"Bench");
        EXPECT_EQ(Editor->AnimFile->PhasedClips.size(), 1u);
        EXPECT_EQ(Editor->ClipEditor->GetClip()->GetKeyTimes(Layer::JointLayer).size(), 0u);
        Editor->ClipEditor->KeySet();
        Do("SpotAdd");
        EXPECT_EQ(LoadNodRefFromFid<CGameCtnObjectInfo>(file), shown);
        // SaveItem gave the item a plain surface, so there is no animatable model unless the
        // editor has put its own into the loaded item.
        EXPECT_FALSE(GetAnimatableModel(shown.Get()));
    }
    Do("ObjectInfoSaveAs");
    const auto saved = LoadNodRefFromFid<CGameCtnObjectInfo>(file);
    ASSERT_TRUE(GetAnimatableModel(saved.Get()));
    // At this point two spots are saved and the editor gets a third. The saved item must stay at
    // 2, so it may not share its animations with the editor after a save either.
    Do("SpotAdd");
    EXPECT_EQ(GetAnimatableModel(saved.Get())->AnimFile->PhasedClips.size(), 2u);
}

// The shape and the animations of an item may be files of their own, which other items use. The editor must not change
// them.
TEST_F(AnimEditor, DoesNotChangeFilesThatItemsShare)
{
    StartMap();
    Open();
    ImportItem(u"Bench");
    Do("ObjectInfoSaveAs");
    CSystemFid& file = *UserFolders().FindFid(kBlocksFolder, u"Bench.ObjectInfo.Kvz");
    const auto item = LoadNodRefFromFid<CGameCtnObjectInfo>(file);
    const CMwNodRef<CPlugMapObjectPhyModel> shared = GetAnimatableModel(item.Get());
    const CMwNodRef<CPlugAnimFile> animations = shared->AnimFile;
    // The inner parts are saved first. Once the animations and the shape have files of their own,
    // the item, saved last, can refer to them. The assertion after the loop checks that both have
    // a file.
    for (const auto& [name, part] : { std::pair(u"Bench.Anim.Kvz", CMwNodRef<CMwNod>(animations.Get())),
                                      { u"Bench.Shape.Kvz", CMwNodRef<CMwNod>(shared.Get()) },
                                      { u"Bench.ObjectInfo.Kvz", CMwNodRef<CMwNod>(item.Get()) } })
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(*UserFolders().FindFid(kBlocksFolder, name, true), *part));
    ASSERT_TRUE(shared->Fid && animations->Fid);
    for (u32 visit = 0; visit < 2; ++visit) {
        Open();
        OpenItem(u"Bench");
        EXPECT_EQ(Editor->AnimFile->PhasedClips.size(), 1u);
        EXPECT_EQ(Editor->GetItemModel()->AnimPlacements.size(), 1u);
        Editor->ClipEditor->KeySet();
        Do("SpotAdd");
        // The editor now has two spots, while the shared nodes in memory must still have one spot
        // and one trigger.
        EXPECT_EQ(animations->PhasedClips.size(), 1u);
        EXPECT_EQ(shared->AnimPlacements.size(), 1u);
    }
    // The second visit still holds its added spot. Saving it and opening the item again must give
    // both spots, even though the shared files were not to be touched.
    Do("ObjectInfoSaveAs");
    Open();
    OpenItem(u"Bench");
    EXPECT_EQ(Editor->AnimFile->PhasedClips.size(), 2u) << "it was said to be saved";
}

TEST_F(AnimEditor, AsksBeforeOverwritingAnItemChangedElsewhere)
{
    StartMap();
    Open();
    ImportItem(u"Bench");
    const char* const path = "user/Blocks/Bench.ObjectInfo.Kvz";
    // Writes to the disk directly, so the game learns nothing of the change and has to notice it
    // when it saves.
    GetDisk().Write(path, "newer");
    for (const char* const answer : { "ButtonNo", "ButtonYes" }) {
        EXPECT_EQ(GetDisk().Read(path), "newer");
        Do("ObjectInfoSaveAs");
        EXPECT_TRUE(GetQuestion().starts_with(u"Another program has changed the file")) << ToUtf8(GetQuestion());
        Answer(answer);
    }
    // The text "newer" has 5 bytes, so more than 100 show that the item has replaced it.
    EXPECT_GT(GetDisk().Read(path).size(), 100u);
    // The editor's own save must not count as a change from elsewhere, so saving again asks
    // nothing.
    Do("ObjectInfoSaveAs");
    EXPECT_EQ(GetQuestion(), u"");
}

TEST_F(AnimEditor, AnAddedTriggerCanBeTakenBack)
{
    StartMap();
    Open();
    ImportItem(u"Bench");
    // A reference, so that the checks see the list as the commands change it.
    auto& triggers = Editor->GetItemModel()->AnimPlacements;
    Do("TriggerAdd");
    EXPECT_EQ(triggers.size(), 1u) << "there is one already";
    Do("SwitchToTrigger");
    // The trigger is moved before another is added. The undo may take back the addition alone: one
    // trigger is left, and its x is still 5.
    triggers[0].Position.x = 5;
    Do("SwitchToTrigger");
    Do("TriggerAdd");
    EXPECT_EQ(triggers.size(), 2u);
    Do("Undo");
    ASSERT_EQ(triggers.size(), 1u);
    EXPECT_EQ(triggers[0].Position.x, 5);
}

TEST_F(AnimEditor, SavingAnArchivedItemAsksAboutTheArchive)
{
    StartMap();
    SaveItem(u"Bench");
    const CTemporaryFolder& disk = GetDisk();
    // The archive holds the bytes of the saved item under another name, so Chair can be loaded
    // only from the archive.
    disk.Write("user/Blocks/All.zip",
               ZipOf({ { "Chair.ObjectInfo.Kvz", disk.Read("user/Blocks/Bench.ObjectInfo.Kvz") } }));
    const std::string before = disk.Read("user/Blocks/All.zip");
    CSystemFids* const folder = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kBlocksFolder);
    // The archive was written to the disk directly, so the folder must be read again before it can
    // find the file.
    folder->Browse(false);
    const auto zip = LoadNodRefFromFid<CPlugFileZip>(*folder->GetFidByPath(u"All.zip"));
    ASSERT_TRUE(zip && zip->Install(folder, true));
    const auto item =
        LoadNodRefFromFid<CGameCtnObjectInfo>(*zip->GetRootFolder()->GetFidByPath(u"Chair.ObjectInfo.Kvz"));
    ASSERT_TRUE(item);
    Open();
    // Hands over the loaded item without a dialog, together with its file entry inside the
    // archive. That entry is what makes the save ask.
    Editor->ImportItem(item, *item->Fid);
    Frame();
    Do("ObjectInfoSaveAs");
    EXPECT_TRUE(GetQuestion().ends_with(u"All.zip")) << ToUtf8(GetQuestion());
    Answer("ButtonYes");
    // Even after the answer Yes, the archive keeps its bytes.
    EXPECT_EQ(disk.Read("user/Blocks/All.zip"), before);
}

TEST_F(AnimEditor, APreviewOfASpotEnds)
{
    StartMap();
    Open();
    ImportItem(u"Bench");
    for (const bool removesRootMotion : { false, true }) {
        Editor->ClipEditor->State.Options.RemoveRootMotion = removesRootMotion;
        Do("SpotPreviewStart");
        std::vector<u32> clips;
        // The limit of 1000 frames turns a preview that never ends into a failed check of IsBusy,
        // where the test would otherwise hang.
        for (u32 frame = 0; frame < 1000 && Editor->IsBusy(); ++frame) {
            // Notes a clip only when it differs from the last one noted: frames that show 0, 0, 1,
            // 1, 2 give 0, 1, 2. The phases must be played in this order, each once.
            if (clips.empty() || clips.back() != Editor->ClipIndex) clips.push_back(Editor->ClipIndex);
            Frame();
        }
        EXPECT_EQ(clips, (std::vector<u32>{ 0, 1, 2 }));
        EXPECT_FALSE(Editor->IsBusy());
    }
    Do("Exit");
    EXPECT_EQ(GetQuestion(), u"Return to menu?");
    // Answer tells whether the editor still runs: No keeps the user in it, and Yes ends it.
    EXPECT_TRUE(Answer("ButtonNo"));
    Do("Exit");
    EXPECT_FALSE(Answer("ButtonYes"));
}

TEST_F(AnimEditor, PosesCanBeCopiedAndPasted)
{
    StartMap();
    Open();
    // A reference to the pose being edited, so that turn changes it in place and the checks see
    // what the commands do to it.
    SPlugAnimPose& pose = Editor->ClipEditor->State.Edited.Pose;
    const CPlugSkel& skel = *Editor->ClipEditor->GetSkel();
    const auto turn = [&](float angle) {
        pose.Locals[3].Rot = GmQuat().SetFromEuler(angle, 0, 0);
        // The global places follow from the local ones, so they are computed anew after a joint
        // has turned.
        pose.UpdateGlobals(skel);
    };
    // Joint limits are off so that they cannot alter the angles set here.
    Editor->ClipEditor->State.Options.JointLimits = false;
    turn(0.2f);
    const SPlugAnimPose copied = pose;
    Do("PoseCopy");
    Do("PoseListCopy");
    EXPECT_EQ(Editor->AnimFile->SkelPoses.size(), 1u);
    // The copied pose has the angle 0.2, and the joint now goes to 0.4. Pasting brings back 0.2,
    // and the undo must leave that pose again.
    turn(0.4f);
    Do("PosePaste");
    EXPECT_TRUE(pose.Equals(copied));
    Do("Undo");
    EXPECT_FALSE(pose.Equals(copied));
}

// The user saves the animations of the character, and those of an item, and opens them again.
TEST_F(AnimEditor, SavedAnimationsCanBeOpenedAgain)
{
    StartMap();
    Open();
    const auto countKeys = [&] {
        // Gives 0 when there is no clip to edit, so that a failed opening shows up as a wrong
        // count and does not end in a null access.
        return Editor->ClipEditor ? Editor->ClipEditor->GetClip()->GetKeyTimes(Layer::JointLayer).size() : 0;
    };
    const auto save = [&](const char16_t* name) {
        Editor->ClipEditor->SetTime(0.123f);
        Editor->ClipEditor->KeySet();
        Do("AnimSaveAs");
        Answer("ButtonSave", name);
        const size_t count = countKeys();
        // The keys are removed in the editor after the save. Keys that are counted after the next
        // opening can then only come from the file.
        Editor->ClipEditor->KeysRemoveAll();
        return count;
    };
    const size_t count = save(u"Sit");
    EXPECT_GT(count, 0u);
    EXPECT_EQ(countKeys(), 0u);
    Open(); // begins another visit to the editor
    Do("AnimOpen");
    // The file was saved as "Sit", and the editor added the extension. To open it, the full name
    // is given.
    Answer("ButtonSave", u"Sit.Anim.Kvz");
    Frame();
    EXPECT_EQ(countKeys(), count);
    EXPECT_EQ(Editor->GetOwnFile(), Editor->AnimFile.Get());

    ImportItem(u"Bench");
    const size_t countOfBench = save(u"Bench");
    Open();
    Do("AnimOpen");
    Answer("ButtonSave", u"Bench.Anim.Kvz");
    Frame();
    EXPECT_EQ(Editor->AnimFile->PhasedClips.size(), 1u);
    EXPECT_EQ(countKeys(), countOfBench);
}

TEST_F(AnimEditor, ClipsWithoutASpotCanStillBeSelected)
{
    StartMap();
    Open();
    Editor->ClipEditor->KeySet();
    const std::vector<float> keys = Editor->ClipEditor->GetClip()->GetKeyTimes(Layer::JointLayer);
    Do("AnimSaveAs");
    Answer("ButtonSave", u"Sit");
    for (u32 i = 0; i < 2; ++i) {
        // The first round opens the file in the visit that saved it, the second in a new one.
        if (i == 1) Open(); // begins another visit to the editor
        Do("AnimOpen");
        Answer("ButtonSave", u"Sit.Anim.Kvz");
        Frame();
        Do("SpotAdd");
        EXPECT_EQ(Editor->ClipIndex, 1u);
        // The clip without a spot is clip 0, and the three phases of the new spot are clips 1 to
        // 3. That makes 4 rows, and the first phase is selected.
        EXPECT_EQ(Editor->ClipList_Items.size(), 4u);
        // From clip 1 the steps go to 2 and 3 and then round to 0, the clip that belongs to no
        // spot.
        for (u32 step = 0; step < 3; ++step) Do("ClipNext");
        EXPECT_FALSE(Editor->IsSpotSelected());
        EXPECT_EQ(Editor->ClipEditor->GetClip()->GetKeyTimes(Layer::JointLayer), keys);
        // Clears the keys, so that the next round can find them only in the file.
        Editor->ClipEditor->KeysRemoveAll();
    }
    // Goes from clip 0 to clip 1, a phase of the spot, because SpotRemove needs a selected spot.
    // After the removal clip 0 is left and selected.
    Do("ClipNext");
    ASSERT_TRUE(Editor->IsSpotSelected());
    Do("SpotRemove");
    Answer("ButtonYes");
    EXPECT_FALSE(Editor->IsSpotSelected()) << "there is another clip to edit";
    EXPECT_EQ(Editor->ClipIndex, 0u);
    EXPECT_EQ(Editor->AnimFile->Clips.size(), 1u);
}

TEST_F(AnimEditor, EachSpotOfAMapHasClipsOfItsOwn)
{
    StartMap();
    const CMwNodRef<CPlugAnimFile> file = new CPlugAnimFile;
    file->AddSkel(CMwId("Skel"));
    file->AddPhasedClip("Lean");
    Open({ .AnimFile = file, .Spot = 0 });
    for (u32 i = 0; i < 2; ++i) Do("SpotAdd");
    std::set<CFastString> names;
    for (const SPlugAnimClip& clip : file->Clips) names.insert(clip.Name.GetText());
    // One spot from the start and two added ones make 3, with three phases each: 9 clips. The set
    // drops repeated names, so two clips with the same name would give fewer.
    EXPECT_EQ(names.size(), 9u);
}

// Opening a file replaces the edited animations. If they have unsaved changes, the editor asks first.
TEST_F(AnimEditor, AsksBeforeOpeningAFileDiscardsChanges)
{
    StartMap();
    Open();
    const auto open = [&](const char* command, const char16_t* file) {
        Do(command);
        Answer("ButtonSave", file);
        // Empty if the file was opened at once. Otherwise this is the question that the caller has
        // to answer.
        return GetQuestion();
    };
    float time = 0;
    const auto change = [&] {
        // Each call moves on, to 0.034, then 0.068 and so on, so it sets a key at a new time and
        // really changes the animations.
        Editor->ClipEditor->SetTime(time += 0.034f);
        Editor->ClipEditor->KeySet();
    };
    SaveItem(u"Bench");
    change();
    Do("AnimSaveAs");
    Answer("ButtonSave", u"Sit");
    EXPECT_EQ(open("AnimOpen", u"Sit.Anim.Kvz"), u"") << "it was saved";
    Open();
    for (const auto& [command, file] :
         { std::pair("AnimOpen", u"Sit.Anim.Kvz"), { "ObjectInfoOpen", u"Bench.ObjectInfo.Kvz" } }) {
        change();
        for (const char* const answer : { "ButtonNo", "ButtonYes" }) {
            // Holding the old animations keeps their address in use, so new ones cannot be
            // mistaken for them in the comparison below.
            const CMwNodRef<CPlugAnimFile> edited = Editor->AnimFile;
            EXPECT_TRUE(open(command, file).starts_with(u"You have modified these animations.")) << command;
            Answer(answer);
            Frame();
            // No must keep the same animations, still changed, so the second round asks again. Yes
            // must replace them.
            EXPECT_EQ(Editor->AnimFile == edited, answer == std::string("ButtonNo"));
        }
    }
    change();
    Do("ObjectInfoSaveAs");
    EXPECT_EQ(open("AnimSaveAs", u"Sit"), u"The file \"$<Sit.Anim.Kvz$>\" already exists.\nOverwrite it?");
    // Refusing to overwrite the other file does not undo the save of the item just before, so the
    // next opening has nothing to ask about.
    Answer("ButtonNo");
    EXPECT_EQ(open("ObjectInfoOpen", u"Bench.ObjectInfo.Kvz"), u"") << "it was saved";
}

// The editor is closed while it asks a question.
TEST_F(AnimEditor, CanBeClosedWhileItAsksAQuestion)
{
    StartMap();
    // Counted before the first visit. Each visit, although cut short, must bring both numbers back
    // to these.
    const size_t itemCount = Map->AnchoredObjects.size(), lookCount = Game->MobilFactory->Looks.GetCount();
    for (const char* const command : { "Exit", "ModelOpen", "ObjectInfoOpen", "ClipImport", "ConcatClips" }) {
        Open();
        ImportItem(u"Bench");
        Do(command);
        EXPECT_TRUE(Game->BasicDialogs->IsDialogShown()) << command;
        // Destroys the routine while it waits for the answer. The dialog has to vanish with it, as
        // nobody is left to read the answer.
        Run = {};
        EXPECT_FALSE(Game->BasicDialogs->IsDialogShown()) << command;
        Close();
        EXPECT_EQ(Map->AnchoredObjects.size(), itemCount);
        EXPECT_EQ(Game->MobilFactory->Looks.GetCount(), lookCount);
        EXPECT_TRUE(Game->GameScene->GetZone()->GetMgrVisDyna().GetInstances().empty());
    }
}
