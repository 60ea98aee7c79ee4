/*
 * Runs the routines that save a map on a disk of the test's own, answers their dialogs with named
 * buttons, and checks the map, its file and the replays and ghosts beside it. The fixture first
 * saves a new map as "A" and makes it the current one, so a test starts with a map that has a file
 * and an identity. Run takes a routine to its end, with one button for each dialog; Messages then
 * holds the texts of that run alone. Tests that look at an open dialog call Resume themselves,
 * which returns true while the routine waits for an answer.
 */
#include "game/application/maps/save.h"

#include "core/log.h"
#include "game/application/maps/checks.h"
#include "game/application/maps/default_ghosts.h"
#include "game/application/maps/load.h"
#include "game/application/maps/map_facts.h"
#include "game/application/maps/map_start.h"
#include "game/application/module.h"
#include "game/application/replays.h"
#include "game/replays/replay_record.h"
#include "hms/lightmap/cache/cache_small.h"
#include "hms/lightmap/light_map.h"
#include "system/archive_nod.h"
#include "tests/full_disk.h"
#include "tests/map_documents.h"

namespace {

struct SaveChallengeTest : MapDocuments {
    SaveChallengeTest()
    {
        // Without this flag even a save under the same name gives the map a new identity, and
        // tests that compare with Id would fail.
        Map->ChallengeParameters->IsValidatedForScriptModes = true;
        EXPECT_TRUE(Run(SaveChallenge(*App, Map, { .Name = u"A" })));
        // Read after the save, because saving under a new name changes the identity.
        Id = Map->Identifier.Id;
        // SaveInOwnFile and SaveEditorChallenge take no map, they work on the current one.
        SetCurrentChallengeForEditor(*App, *Map);
    }
    // The name may contain folders below "Maps", as in "My Maps/Red_Rock".
    std::string Read(const char* name) const { return Files.Disk.Read(std::string("user/Maps/") + name + ".Map.Kvz"); }
    // For use after a save that returned false: name, identity and file must be those from the
    // constructor. The assertion on Fid only ends this method, which is enough to protect the line
    // after it.
    void ExpectFormerMap() const
    {
        EXPECT_EQ(Map->MapName, u"A");
        EXPECT_EQ(Map->Identifier.Id, Id);
        ASSERT_TRUE(Map->Fid);
        EXPECT_EQ(Map->Fid->FileName, u"A.Map.Kvz");
    }

    // Declared before Map, so it already exists when NewMap runs.
    const CLogCapture Quiet;
    const CMwNodRef<CGameCtnChallenge> Map = NewMap();
    CMwId Id;
};

// An editor that takes a picture of each saved map, and adds it to the map's file.
struct CPictureTaker : CGameEditorModule {
    explicit CPictureTaker(CGameCtnChallenge& map) : Map(map) {}
    void InitEditor(CGameCtnApp&) override {}
    void Activate() override {}
    void Suspend() override {}
    void Resume() override {}
    void Deactivate() override {}
    void UninitEditor() override {}
    // Writes the whole map a second time into the file that was just saved. A digest taken before
    // this call no longer fits the file, so the save has to take it afterwards.
    void OnMapSaved() override
    {
        Map.ThumbnailJpeg.push_back(4);
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFid(*Map.Fid, Map));
    }

    CGameCtnChallenge& Map;
};

} // namespace

// A save can end without success at the question or while writing. Both times the map and the file
// that was to be replaced must stay as they were.
TEST_F(SaveChallengeTest, FailedOrDeclinedSaveChangesNothing)
{
    Files.Disk.Write("user/Maps/B.Map.Kvz", "former");
    EXPECT_FALSE(Run(SaveChallenge(*App, Map, { .Name = u"B" }), { "ButtonNo" }));
    EXPECT_EQ(Messages[0], u"The file \"$<B.Map.Kvz$>\" already exists.\nOverwrite it?");
    EXPECT_EQ(Read("B"), "former");
    ExpectFormerMap();

    {
        // The map needs more than 100 bytes, so writing fails after the user has agreed to
        // overwrite. "B" must still have its former contents, so it may not be emptied before the
        // new file is complete.
        const CFullDisk disk(100);
        // The first button answers the question about overwriting, the second closes the error,
        // which is therefore Messages[1].
        EXPECT_FALSE(Run(SaveChallenge(*App, Map, { .Name = u"B" }), { "ButtonYes", "ButtonOk" }));
    }
    EXPECT_EQ(Messages[1], u"Could not save the map!\nFile too large");
    EXPECT_EQ(Read("B"), "former");
    ExpectFormerMap();

    // Also shows that the failed saves have not moved the map to "B": its own file is still "A".
    EXPECT_TRUE(Run(SaveInOwnFile(*App), { "ButtonOk" }));
    EXPECT_EQ(Messages[0], u"Saved with identical ID.");
    ExpectFormerMap();
    // Reads the identity from the file, since the map in memory could be right while the file is
    // not.
    EXPECT_EQ(LoadChallengeQuietly(*App, UserFolders().FindFid(kMapsFolder, u"A.Map.Kvz")).Map->Identifier.Id, Id);
}

// Maps can be saved even if the folder of replays is missing, for example because its disk is not connected.
TEST_F(SaveChallengeTest, NeedsNoFolderOfReplays)
{
    const std::filesystem::path replays = Files.Disk.Host / "user/Replays";
    std::filesystem::remove_all(replays);
    // The link leads to a folder that nothing here creates, so the path exists but cannot be used.
    // The real folder has to go first, because a link cannot be made over it.
    std::filesystem::create_symlink("away", replays);
    CreateUserFolders();
    EXPECT_TRUE(Run(SaveChallenge(*App, Map, { .Name = u"B" })));
    EXPECT_FALSE(Read("B").empty());
}

// The Enter key saves the map again in its own file, but never replaces another file.
TEST_F(SaveChallengeTest, DefaultAnswerOverwritesOnlyTheMapsOwnFile)
{
    Files.Disk.Write("user/Maps/B.Map.Kvz", "other");
    for (const char16_t* const name : { u"A", u"B" }) {
        const CLogCapture quiet;
        CMwRoutineOf<bool> saving = SaveChallenge(*App, Map, { .Name = name });
        // Runs up to the question and leaves it open. The routine is destroyed unanswered at the
        // end of the pass, which closes the dialog, so the second pass finds its own.
        ASSERT_TRUE(saving.Resume());
        const CControlBase* const no = FindControlByName(App->BasicDialogs->Dialogs->GetCurrentFrame(), "ButtonNo");
        ASSERT_TRUE(no);
        // Compares the text and not the pointers. For "A", the map's own file, "No" must not have
        // the focus; for "B" it must.
        EXPECT_EQ(no->HasFocus(), name == CFastStringInt(u"B"));
    }
}

// The author may build at two computers that share the folder of maps, or have the map open in two programs.
TEST_F(SaveChallengeTest, AsksBeforeItReplacesWhatAnotherProgramHasSaved)
{
    Files.Disk.Write("user/Maps/A.Map.Kvz", "newer");
    // IsSilent does not suppress this question: a silent save may replace the map's own file
    // unasked only while its contents are those this program wrote.
    for (const bool isSilent : { false, true }) {
        EXPECT_FALSE(Run(SaveChallenge(*App, Map, { .Name = u"A", .IsSilent = isSilent }), { "ButtonNo" }));
        EXPECT_EQ(Messages[0], u"Another program has changed the file \"$<A.Map.Kvz$>\" meanwhile.\nOverwrite it?");
        EXPECT_EQ(Read("A"), "newer");
    }
    // After this save the file is known again, so the silent save that follows needs no button.
    EXPECT_TRUE(Run(SaveChallenge(*App, Map, { .Name = u"A" }), { "ButtonYes" }));
    EXPECT_TRUE(Run(SaveChallenge(*App, Map, { .Name = u"A", .IsSilent = true }))) << "this program has saved it last";
}

// A new name gives a new identity, and another save under that name keeps it, unless the map is no
// longer validated. Then the same name gets a new identity too.
TEST_F(SaveChallengeTest, SavingUnderAnotherNameChangesTheIdentity)
{
    Map->IsModified = true;
    Files.Disk.Write("user/Maps/B.Map.Kvz", "former");
    EXPECT_TRUE(Run(SaveChallenge(*App, Map, { .Name = u"B" }), { "ButtonYes" }));
    // Holds because the save is not silent; a silent one would leave the map marked as modified.
    EXPECT_FALSE(Map->IsModified);
    const CMwId second = Map->Identifier.Id;
    EXPECT_NE(second, Id);
    // The map's info has a copy of the identity, which must change together with it.
    EXPECT_EQ(Map->MapInfo->MapIdent.Id, second);
    EXPECT_EQ(Map->FileDigest, ComputeSha256(Read("B")));
    EXPECT_TRUE(Run(SaveChallenge(*App, Map, { .Name = u"B" }), { "ButtonYes" }));
    EXPECT_EQ(Map->Identifier.Id, second);
    Map->ChallengeParameters->IsValidatedForScriptModes = false;
    EXPECT_TRUE(Run(SaveChallenge(*App, Map, { .Name = u"B", .IsSilent = true })));
    EXPECT_NE(Map->Identifier.Id, second) << "nobody has driven it as it is now";
    // The map's file is "B" by now, so "C" belongs to another map and even a silent save asks.
    Files.Disk.Write("user/Maps/C.Map.Kvz", "another map");
    EXPECT_FALSE(Run(SaveChallenge(*App, Map, { .Name = u"C", .IsSilent = true }), { "ButtonNo" }));
    EXPECT_EQ(Read("C"), "another map");
}

// SaveChallenge keeps the players' records of a map if only its comments have changed. After a change of the course,
// the map begins without records, unless SaveInOwnFile saves it.
TEST_F(SaveChallengeTest, KeepsRecordsUntilTheCourseChanges)
{
    Map->ChallengeParameters->MapType = u"Race";
    App->PlayerProfiles = { Profile };
    Profile->BindTitle("T");
    const SGamePlayerMapScore run{ .Map = Map->Identifier, .BestTime = 25000, .Medal = u32(EMedal::Gold) };
    Profile->MergeScoreRecords({ &run, 1 });
    // Looks for the record under the identity the map has now. After a change of the course this
    // is a new one, so the info exists but has no time and no medal.
    const auto expectRecord = [&](bool isThere) {
        const CGameCtnChallengeInfo* const info = MapInfoCache().FindByUid(Map->Identifier.Id);
        ASSERT_TRUE(info);
        EXPECT_EQ(info->BestTime, isThere ? 25000 : kNoScore);
        EXPECT_EQ(info->Medal, isThere ? EMedal::Gold : EMedal::None);
        EXPECT_EQ(Map->Identifier.Id == Id, isThere);
    };
    const auto driveAnew = [&] {
        // The flag is set after the change is reported, so the map counts as driven in any case.
        // If the record is lost at the end, the changed course is the reason, not a missing
        // validation.
        OnChallengeModified(*App);
        Map->ChallengeParameters->IsValidatedForScriptModes = true;
    };
    const auto save = [&] { EXPECT_TRUE(Run(SaveChallenge(*App, Map, { .Name = u"A" }), { "ButtonYes" })); };
    // The second pass compares with a file that was itself written by such a save, so the identity
    // must last over several saves.
    for (const char16_t* const comments : { u"Mind the gap", u"Mind the big gap" }) {
        Map->Comments = comments;
        save();
        expectRecord(true);
    }
    // The backup gets an identity of its own. When the same course is then saved as "A" again, the
    // identity of "A" must come back, and the record with it.
    EXPECT_TRUE(Run(SaveChallenge(*App, Map, { .Name = u"A backup" })));
    EXPECT_NE(Map->Identifier.Id, Id);
    save();
    expectRecord(true);
    driveAnew();
    EXPECT_TRUE(Run(SaveInOwnFile(*App), { "ButtonOk" })) << "as its maker wants it";
    // The changed course is now the one stored in "A" under the old identity, so an ordinary save
    // finds no difference and keeps the record.
    save();
    expectRecord(true);
    driveAnew();
    save();
    expectRecord(false);
}

// The player's map gets the name of another map, which already has a replay.
TEST_F(SaveChallengeTest, DoesNotReplaceTheReplayOfAnotherMap)
{
    const std::string folder = "user/Replays/Autosaves/";
    Files.Disk.Write(folder + ToUtf8(GetDefaultReplayName(*App, u"A")), "own");
    Files.Disk.Write(folder + ToUtf8(GetDefaultReplayName(*App, u"Gift")), "other");
    // In the first pass "Gift" already has a replay, which stays "other" and does not become
    // "own". In the second the map is called "Gift" and "Mine" has no replay, so "Mine" gets a
    // copy of "other".
    for (const auto& [name, kept] : { std::pair(u"Gift", "other"), { u"Mine", "other" } }) {
        EXPECT_TRUE(Run(SaveChallenge(*App, Map, { .Name = name, .IsSilent = true })));
        EXPECT_EQ(Files.Disk.Read(folder + ToUtf8(GetDefaultReplayName(*App, name))), kept);
    }
}

// As long as the map is not saved, its ghost is in a file that will be deleted.
TEST_F(SaveChallengeTest, KeepsTheGhostOfItsCutScenes)
{
    const std::string folder = "user/Replays/ZizuzUzevedaGhosts/";
    Files.Disk.Write(folder + ToUtf8(GetDefaultGhostFileName(u"A", true)), "run");
    for (const char16_t* const name : { u"A", u"B" }) {
        EXPECT_TRUE(Run(SaveChallenge(*App, Map, { .Name = name, .IsSilent = true })));
        // Each save must leave the ghost under both file names, the internal one and the lasting
        // one.
        for (const bool isInternal : { true, false })
            EXPECT_EQ(Files.Disk.Read(folder + ToUtf8(GetDefaultGhostFileName(name, isInternal))), "run");
    }
    DeleteInternalDefaultGhosts(); // happens when another map is edited later
    // The internal files are gone, so the ghost for "C" can only come from the lasting file of
    // "B".
    EXPECT_TRUE(Run(SaveChallenge(*App, Map, { .Name = u"C", .IsSilent = true })));
    EXPECT_EQ(Files.Disk.Read(folder + ToUtf8(GetDefaultGhostFileName(u"C", false))), "run");
    // The file system takes this name, but not with the folder before it. The ghost is there, so no message appears.
    const CFastStringInt longName(230, 'D');
    EXPECT_TRUE(Run(SaveChallenge(*App, Map, { .Name = longName, .IsSilent = true })));
    EXPECT_EQ(Files.Disk.Read(folder + ToUtf8(GetDefaultGhostFileName(longName, false))), "run");
}

// The disk has room for the map, but not for its ghost. The user is told, deletes something, and saves the map again.
TEST_F(SaveChallengeTest, TellsIfTheGhostOfItsCutScenesIsNotSaved)
{
    const std::string folder = "user/Replays/ZizuzUzevedaGhosts/", run(1 << 20, 'r');
    Files.Disk.Write(folder + ToUtf8(GetDefaultGhostFileName(u"A", true)), run);
    {
        // The limit is one byte less than the ghost: 1048575 against 1048576. The map is smaller
        // and fits.
        const CFullDisk disk(run.size() - 1);
        // The result is true although a message appears, because it tells only whether the map was
        // saved.
        EXPECT_TRUE(Run(SaveChallenge(*App, Map, { .Name = u"B" }), { "ButtonOk" }));
        EXPECT_EQ(Messages[0], u"The map is saved, but not the ghost for its cut scenes!\nFile too large");
        // A later save tries the ghost again and reports the failure again, instead of taking it
        // as done.
        EXPECT_TRUE(Run(SaveInOwnFile(*App), { "ButtonOk" }));
        EXPECT_EQ(Messages[0], u"The map is saved, but not the ghost for its cut scenes!\nFile too large");
    }
    EXPECT_TRUE(Run(SaveInOwnFile(*App), { "ButtonOk" }));
    EXPECT_EQ(Messages[0], u"Saved with identical ID.");
    EXPECT_EQ(Files.Disk.Read(folder + ToUtf8(GetDefaultGhostFileName(u"B", false))), run);
}

// The names of the ghost files come from the map's name, which two maps in different folders can
// share. The tag of the course has to tell the ghosts apart.
TEST_F(SaveChallengeTest, MapsWithTheSameNameKeepTheirOwnGhosts)
{
    std::vector<CMwNodRef<CGameCtnChallenge>> maps;
    for (const char16_t* const folder : { u"", u"Cup\\" }) {
        // The reference is valid only until the next emplace_back, which may move the elements.
        const auto& map = maps.emplace_back(NewMap());
        // The size already counts this map, so the times are 1001 and 1002. They show in a failure
        // which map has lost its ghost.
        map->SetAuthorResult(1000 + u32(maps.size()), 0);
        const CMwNodRef<CGameCtnGhost> run = new CGameCtnGhost;
        run->GhostTag = GetCourseTag(*map);
        // Neither map has a name yet, so both use the same internal file. The second pass
        // overwrites it, and by then the first map's ghost must be kept elsewhere.
        CSystemFid& file = *UserFolders().FindFid(kDefaultGhostsFolder, GetDefaultGhostFileName({}, true), true);
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(file, *run, kSaveWithoutEditorData));
        file.UnlinkNod();
        EXPECT_TRUE(Run(SaveChallenge(*App, map, { .Name = u"Oasis", .Folder = folder, .IsSilent = true })));
    }
    const auto expectGhosts = [&] {
        for (const auto& map : maps) EXPECT_TRUE(LoadDefaultGhost(*map, false)) << map->ChallengeParameters->AuthorTime;
    };
    expectGhosts();
    DeleteInternalDefaultGhosts(); // happens when another map is edited later
    // The maps are renamed one after the other. Between the two saves one is "Bay" and the other
    // still "Oasis", and both must find their ghosts then as well.
    for (const auto& [map, folder] : { std::pair(maps[0], u""), { maps[1], u"Cup\\" } }) {
        EXPECT_TRUE(Run(SaveChallenge(*App, map, { .Name = u"Bay", .Folder = folder, .IsSilent = true })));
        expectGhosts();
    }
}

// In the first case the colour code "$f00" is dropped and the slash becomes "_", so no folder
// "Red" appears. In the second the steps upwards are dropped, which leaves "Config" below "Maps".
// In the third nothing remains of the name, so the map is not saved.
TEST_F(SaveChallengeTest, WritesOnlyIntoTheUsersMapsFolder)
{
    const struct {
        const char16_t *Name, *Folder;
        const char* Path; // the file in "Maps", without its ending; null if the map is not saved
    } cases[] = { { u"$f00Red/Rock", u"My Maps", "My Maps/Red_Rock" },
                  { u"x", u"..\\..\\Config\\", "Config/x" },
                  { u"$f00", u"", nullptr } };
    for (const auto& [name, folder, path] : cases) {
        SCOPED_TRACE(ToUtf8(name));
        // Makes an empty list if the map should be saved, as no dialog is expected then, or one
        // "ButtonOk" for the message.
        const std::vector<const char*> buttons(path ? 0 : 1, "ButtonOk");
        EXPECT_EQ(Run(SaveChallenge(*App, Map, { .Name = name, .Folder = folder }), buttons), path != nullptr);
        if (path) EXPECT_FALSE(Read(path).empty());
    }
    Files.Disk.Write("app/GameData/Maps/Built in.Map.Kvz", "the game's");
    EXPECT_FALSE(Run(SaveChallenge(*App, Map, { .Name = u"Built in" }), { "ButtonOk" }));
    EXPECT_EQ(Messages[0], u"\"$<Built in.Map.Kvz$>\"\n is read-only.");
}

// The editor adds its picture after the map is written. The test follows this from the dialog to
// the loaded file.
TEST_F(SaveChallengeTest, KeepsPictureAndLightMapOfAMapSavedInTheEditor)
{
    Map->ThumbnailJpeg = { 1, 2, 3 };
    Decoration->DecoMood->HmsLightMap.Nod = new CHmsLightMap;
    SHmsLightMapCacheSmall& light = *Map->LightMapCacheSmall;
    light.Cache = new CHmsLightMapCache;
    // Ties the light map to the present contents of the map, so that it counts as up to date when
    // the map is saved.
    light.Cache->Key.ChallengeJointId = Map->GetContentHash();
    light.Diffuse = { 4, 5, 6 };
    light.Bump = { 7, 8 };
    const std::string former = Read("A");
    App->Editor.SetNod(new CPictureTaker(*Map));
    CMwRoutineOf<bool> save = SaveEditorChallenge(*App, true);
    ASSERT_TRUE(save.Resume());
    EXPECT_EQ(GetMessage(), u"Save map");
    // Stands for what the user types into the dialog; the button's action then lets the routine go
    // on.
    App->BasicDialogs->String = u"Cave";
    FindControlByName(App->BasicDialogs->Dialogs->GetCurrentFrame(), "ButtonSave")->OnAction();
    EXPECT_FALSE(save.Resume());
    App->Editor = {};
    EXPECT_EQ(Map->FileDigest, ComputeSha256(Read("Cave"))) << "otherwise the next save tells of another program";
    const auto loaded = LoadChallengeQuietly(*App, UserFolders().FindFid(kMapsFolder, u"Cave.Map.Kvz")).Map;
    ASSERT_TRUE(loaded);
    // Both must be 1, 2, 3, 4. The 4 is there only if the second write reached the file.
    EXPECT_EQ(loaded->ThumbnailJpeg, Map->ThumbnailJpeg);
    EXPECT_EQ(loaded->LightMapCacheSmall->Diffuse, CFastBuffer<u8>({ 4, 5, 6 }));
    EXPECT_EQ(loaded->LightMapCacheSmall->Bump, CFastBuffer<u8>({ 7, 8 }));
    EXPECT_EQ(Read("A"), former);
}

// A routine that is destroyed while its question is open counts as declined: the dialog goes and
// nothing is saved.
TEST_F(SaveChallengeTest, AbortedSaveClosesItsDialog)
{
    Files.Disk.Write("user/Maps/B.Map.Kvz", "former");
    {
        CMwRoutineOf<bool> save = SaveChallenge(*App, Map, { .Name = u"B" });
        ASSERT_TRUE(save.Resume());
        EXPECT_TRUE(App->BasicDialogs->IsDialogShown());
    }
    EXPECT_FALSE(App->BasicDialogs->IsDialogShown());
    ExpectFormerMap();
}
