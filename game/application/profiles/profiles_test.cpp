/*
 * Runs the profile functions on a small program with its own disk, and checks both the list in the
 * application and the files that result. Most tests make profiles with Create, which also saves
 * them, and then call LoadPlayerProfiles to see what a restart would find. What another program
 * does meanwhile is imitated by writing to the files directly. The dialog for choosing a profile
 * takes its answers from a queue, and a test resumes the routines by hand, so an answer must be
 * queued before the routine asks for it.
 */
#include "game/application/profiles/profiles.h"

#include "control/label.h"
#include "control/lookup.h"
#include "core/class_registry.h"
#include "game/application/maps/running_map.h"
#include "game/application/profiles/choose_profile.h"
#include "game/application/profiles/input_bindings.h"
#include "game/application/profiles/local_scores.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/game_stats.h"
#include "game/profile/chunks/held_objects.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/profile/profile.h"
#include "input/bindings_config.h"
#include "input/device.h"
#include "platform/environment.h"
#include "platform/files.h"
#include "script/traits/containers.h"
#include "tests/application.h"
#include "tests/fixtures.h"
#include "tests/full_disk.h"
#include "tests/members.h"
#include "tests/menus.h"

#include <gtest/gtest.h>

#include <set>
#include <sys/stat.h>

namespace {

// An application whose title is always "Race" and whose profile dialog answers itself. Tests that
// set scores bind their profiles to the same title, because scores and script variables are kept
// for each title.
class CTitleApp : public CGameCtnApp {
public:
    CMwId GetCurrentTitleId() const override { return CMwId("Race"); }
    CMwRoutineOf<SProfileAnswer> DialogChooseProfile(SProfileQuestion question) override
    {
        Question = question;
        // Not a coroutine itself, so the question is stored at the call, whenever the returned
        // routine begins to run.
        return Give(this);
    }
    static CMwRoutineOf<SProfileAnswer> Give(CTitleApp* app)
    {
        // With no answers left, the default answer is given. It ends the dialog, so a test need
        // not queue an answer for closing it.
        if (app->Answers.empty()) co_return {};
        // Must be a copy, because the erasure below would invalidate a reference to the first
        // element.
        const SProfileAnswer answer = app->Answers.front();
        app->Answers.erase(app->Answers.begin());
        co_return answer;
    }

    // The question that was asked last. Each call replaces it.
    SProfileQuestion Question;
    std::vector<SProfileAnswer> Answers;
};

struct Profiles : testing::Test {
    Profiles() { Program.SetDevicesAndConfig(*App); }

    // Saves at once, so the name is taken on the disk as well as in the list. What a test changes
    // in the profile afterwards is in memory only, until something saves it. A failure is reported
    // with EXPECT, because ASSERT cannot be used in a function that returns a value.
    CMwNodRef<CGamePlayerProfile> Create(const char16_t* nickName)
    {
        const auto profile = CreatePlayerProfile(*App, nickName);
        EXPECT_TRUE(SavePlayerProfile(*profile));
        return profile;
    }
    // Keeps the order of the list. The brackets separate the names, so that "[player][player2]"
    // cannot be confused with another division of the same letters.
    std::string ListProfiles() const
    {
        std::string names;
        for (const auto& profile : App->PlayerProfiles) names += "[" + profile->ProfileName + "]";
        return names;
    }
    // The path on the host, for system calls such as stat. Program.Disk.Read and Write take paths
    // such as "user/Config/..." instead.
    std::string GetPath(const std::string& name) const { return (Program.Disk.Host / "user/Config" / name).string(); }

    // Must stand before App: members are built in this order and destroyed in reverse, so the
    // application is gone before the program it runs in.
    SGameProgram Program;
    const CMwNodRef<CTitleApp> App = new CTitleApp;
};

} // namespace

TEST_F(Profiles, HaveFilesNamedAfterTheNickName)
{
    // Letters become lower case, the space is dropped, and other characters become the hexadecimal
    // digits of their UTF-8 bytes: "ö" is C3 B6 and "Ü" is C3 9C, which gives "jc3b6rg" + "c39c" +
    // "nder".
    Create(u"Jörg Ünder");
    struct stat status = {};
    ASSERT_EQ(stat(GetPath("jc3b6rgc39cnder.Profile.Kvz").c_str(), &status), 0);
    // Only the owner may read and write the file.
    EXPECT_EQ(status.st_mode & 0777, 0600u);
    Create(u"player");
    // "Player" becomes "player" too, which is taken, so it gets the first free number, 2. The name
    // "***" loses all its characters and falls back to "player", where 2 is taken by then, so it
    // gets 3.
    EXPECT_EQ(Create(u"Player")->ProfileName, "player2");
    EXPECT_EQ(Create(u"***")->ProfileName, "player3") << "nothing is left of it";
    EXPECT_EQ(ListProfiles(), "[jc3b6rgc39cnder][player][player2][player3]");
    LoadPlayerProfiles(*App);
    // Only the number is compared, because loading sorts by the time of saving. Profiles that are
    // already in the list must not appear twice.
    EXPECT_EQ(App->PlayerProfiles.size(), 4u);
    CGamePlayerProfile* const stars = FindPlayerProfile(*App, "player3");
    ASSERT_TRUE(stars);
    SetAndRememberProfile(*App, *stars);
    EXPECT_EQ(App->Game.Profile.Get(), stars);
    // Only the file name is simplified. The nickname keeps the characters that the player has
    // typed.
    EXPECT_EQ(stars->AccountSettings->NickName, u"***");
}

TEST_F(Profiles, NamedOnTheCommandLineAreCreatedOnce)
{
    // `All` lists the profiles that must exist after the row, so the rows build on each other.
    // Nothing is left of "***" or "!!!", and both lead to "player". Only the nickname stored in
    // the profile tells them apart, hence "player2" for the second.
    const struct {
        const char16_t* Wished;
        std::string Name, All;
    } players[] = { { u"Bob", "bob", "[bob]" },
                    { u"***", "player", "[bob][player]" },
                    { u"!!!", "player2", "[bob][player][player2]" } };
    for (const auto& [wished, name, all] : players) {
        App->CommandLine.Options = { { "/profile", wished } };
        // The first start creates the profile, and the other two must find it again instead of
        // creating a "bob2".
        for (int start = 0; start < 3; ++start) {
            LoadPlayerProfiles(*App);
            CMwRoutineOf<bool> creation = ChooseOrCreateCurrentProfile(*App, false);
            creation.Resume();
            std::string known = ListProfiles();
            // Compares lengths, because the order depends on which profile was saved last. One
            // profile too many would make the text longer.
            EXPECT_EQ(known.size(), all.size()) << known;
            EXPECT_EQ(App->Game.Profile->ProfileName, name);
        }
        // The next start without a name on the command line can then choose the same player.
        EXPECT_EQ(Program.Config->ProfileName, name);
    }
}

// A profile is found by its nickname in any alphabet, or by a name that leads to the same file, such as "one lee" for
// "One Lee". A nickname with one letter more finds no profile.
TEST_F(Profiles, AreFoundByTheirNickNameInAnyAlphabet)
{
    for (const char16_t* name : { u"Александр", u"Søren", u"One Lee" }) Create(name);
    // An empty second text means that no profile may be found. The last case passes the file name
    // itself: "ø" has the UTF-8 bytes C3 B8, so "Søren" is stored as "sc3b8ren".
    const std::pair<const char16_t*, const char16_t*> cases[] = { { u"Александр", u"Александр" },
                                                                  { u"Александра", u"" },
                                                                  { u"Søren", u"Søren" },
                                                                  { u"one lee", u"One Lee" },
                                                                  { u"sc3b8ren", u"Søren" } };
    for (const auto& [name, found] : cases) {
        CGamePlayerProfile* const profile = FindProfileOfNickName(*App, name);
        EXPECT_EQ(profile ? profile->AccountSettings->NickName : u"", found) << ToUtf8(name);
    }
}

// If the command line names no player, CreateDefaultCurrentProfile creates a profile with `NoSave`, even if an earlier
// player has a profile with the name of this machine's user.
TEST_F(Profiles, DefaultProfileIsNewUnlessTheCommandLineNamesOne)
{
    const CMwNodRef<CGamePlayerProfile> first = Create(GetHostLoginName().c_str());
    CreateDefaultCurrentProfile(*App);
    EXPECT_NE(App->Game.Profile.Get(), first.Get());
    EXPECT_TRUE(App->Game.Profile->NoSave && !first->NoSave);
    // Only the profile with `NoSave` goes. The player's saved profile stays in the list.
    RemoveUnsavedProfiles(*App);
    EXPECT_EQ(ListProfiles(), "[" + first->ProfileName + "]");
    // Now the command line names the player, so the existing profile must be taken, and it must
    // not be turned into one with `NoSave`.
    App->CommandLine.Options.push_back({ "/profile", first->AccountSettings->NickName });
    CreateDefaultCurrentProfile(*App);
    EXPECT_TRUE(App->Game.Profile.Get() == first.Get() && !first->NoSave);
}

TEST_F(Profiles, OfADedicatedServerKeepTheSameLogin)
{
    // The two starts as a server must share one login, and the start as a player must add another,
    // which makes 2. A server whose login changed at each start would make 3, and a player with
    // the server's login would make 1.
    std::set<CFastString> logins;
    for (const bool isServer : { true, true, false }) {
        App->Game.IsDedicatedServer = isServer;
        CreateDefaultCurrentProfile(*App);
        logins.insert(App->Game.Profile->AccountSettings->GetLogin());
        // Forces the next turn to create its profile anew, so that an equal login cannot come from
        // a profile that was still in the list.
        RemoveUnsavedProfiles(*App);
    }
    EXPECT_EQ(logins.size(), 2u) << "who plays here is somebody else";
}

// Servers of older programs kept the variables of their modes in the profile of their owner.
TEST_F(Profiles, OfADedicatedServerBeginsWithTheVariablesOfItsOwner)
{
    const CMwNodRef<CGamePlayerProfile> ann = Create(u"Ann");
    // Looks the container up at each call instead of keeping a reference, because the variables
    // belong to the server's profile once OpenServerProfile has run.
    const auto visits = [&]() -> CScriptTraitStorage& {
        return GetPlayerVariables(ann.Get())->GetContainer("Player bob");
    };
    const auto count = [&](s32 value) {
        CScriptTypes types;
        visits().Set("Visits", *types.Get(EScriptType::Integer), { .Integer = value });
    };
    // The title must be bound before the variables are used, since they are kept for each title.
    ann->BindTitle("Race");
    count(7);
    ASSERT_TRUE(SavePlayerProfile(*ann));
    const std::string content = Program.Disk.Read("user/Config/ann.Profile.Kvz");
    // Each turn is a run of the server. The first finds Ann's 7 and leaves 8, the second finds 8
    // and leaves 9, the third finds 9. So Ann's variables are taken over only once, and later runs
    // continue with the server's own.
    for (s32 evening = 0; evening < 3; ++evening) {
        OpenServerProfile(*App, ann.Get());
        GetServerProfile()->BindTitle("Race");
        ASSERT_TRUE(visits().Find("Visits"));
        EXPECT_EQ(visits().Find("Visits")->Value.Integer, 7 + evening);
        count(8 + evening);
        // Even when Ann is the current profile and is saved, her file must keep its bytes, which
        // the last check of this loop compares. The server's own file must show up neither among
        // the players nor among the unreadable profiles.
        SetCurrentProfile(*App, ann.Get());
        ASSERT_TRUE(App->SaveCurrentProfile());
        LoadPlayerProfiles(*App);
        EXPECT_EQ(ListProfiles(), "[ann]");
        EXPECT_TRUE(ListUnreadableProfiles(*App).empty());
        EXPECT_EQ(Program.Disk.Read("user/Config/ann.Profile.Kvz"), content);
    }
}

TEST_F(Profiles, TakeTheirNameFromTheFile)
{
    Create(u"bob");
    const std::string bob = Program.Disk.Read("user/Config/bob.Profile.Kvz");
    // Eve's file holds a copy of Bob's profile. Its name must still be "eve", or saving it would
    // write to Bob's file.
    Program.Disk.Write("user/Config/eve.Profile.Kvz", bob);
    // Makes Bob's file the older one, so that the expected order, last saved first, is certain.
    SetLastWriteTime(Program.Disk.Path + u"user\\Config\\bob.Profile.Kvz", CurrentFileTime() - 100000000);
    // A copy in a subfolder must not be listed as a further profile.
    Program.Disk.Write("user/Config/Backup/bob.Profile.Kvz", bob);
    CSystemEngine::s_Instance->GetUserFolder()->GetFolderByPath(u"Config")->Browse(false);
    LoadPlayerProfiles(*App);
    EXPECT_EQ(ListProfiles(), "[eve][bob]");
    // The first profile is Eve's. The changed play time makes sure that saving alters the file, so
    // the two checks below show which file was written.
    App->PlayerProfiles[0]->TotalPlayTime = 5;
    EXPECT_TRUE(SavePlayerProfile(*App->PlayerProfiles[0]));
    EXPECT_EQ(Program.Disk.Read("user/Config/bob.Profile.Kvz"), bob);
    EXPECT_NE(Program.Disk.Read("user/Config/eve.Profile.Kvz"), bob);
}

TEST_F(Profiles, ThatCannotBeReadAreKept)
{
    for (const char* content : { "damaged", "damaged again" }) {
        Program.Disk.Write("user/Config/bob.Profile.Kvz", content);
        // Forgets the Bob of the previous turn, so that his name is not taken by a profile in
        // memory.
        App->PlayerProfiles.clear();
        LoadPlayerProfiles(*App);
        EXPECT_EQ(ListProfiles(), "");
        const auto unreadable = ListUnreadableProfiles(*App);
        ASSERT_EQ(unreadable.size(), 1u);
        EXPECT_EQ(unreadable[0].Name, "bob");
        EXPECT_NE(unreadable[0].Why, u"");
        // An unreadable file does not reserve its name. It is moved to a numbered backup before
        // the new profile is written, and no longer counts as unreadable.
        EXPECT_EQ(Create(u"Bob")->ProfileName, "bob");
        EXPECT_TRUE(ListUnreadableProfiles(*App).empty());
    }
    // The second backup gets the next number, so it does not replace the first.
    EXPECT_EQ(Program.Disk.Read("user/Config/bob.Unreadable01.bak"), "damaged");
    EXPECT_EQ(Program.Disk.Read("user/Config/bob.Unreadable02.bak"), "damaged again");
    LoadPlayerProfiles(*App);
    EXPECT_EQ(ListProfiles(), "[bob]");
}

// This program does not use a profile with parts that only a newer one can read, because it could not save the player's
// results in it.
TEST_F(Profiles, OfANewerProgramAreNeitherUsedNorReplaced)
{
    const std::string path = "user/Config/bob.Profile.Kvz", chunk("\x00\xC0\x08\x03", 4);
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Config\\bob.Profile.Kvz", *Create(u"Bob"),
                                                 CSystemEngine::s_Instance->GetUserFolder(), 0));
    App->PlayerProfiles.clear();
    std::string newer = Program.Disk.Read(path);
    // Puts a file on the disk that the list does not know. Creating Ann must therefore look at the
    // disk as well, and goes on to "ann2".
    Program.Disk.Write("user/Config/ann.Profile.Kvz", newer);
    EXPECT_EQ(Create(u"Ann")->ProfileName, "ann2") << "another program has made her meanwhile";
    const size_t start = newer.rfind(chunk);
    ASSERT_NE(start, newer.npos);
    // The id, mark and size take 4 bytes each, so the version begins at 12. A version this high
    // makes the chunk unreadable for this program, while the rest of the file stays intact.
    newer.at(start + 12) = 100; // the chunk's version, which stands behind its id, mark and size
    Program.Disk.Write(path, newer);
    LoadPlayerProfiles(*App);
    EXPECT_EQ(ListProfiles().find("[bob]"), std::string::npos);
    // Unlike a damaged file, the file of a newer program keeps its name, so the new Bob gets a
    // number and the file stays as it is.
    EXPECT_EQ(Create(u"Bob")->ProfileName, "bob2");
    EXPECT_EQ(Program.Disk.Read(path), newer);
}

// Two programs use the same profile. One of them may run on another computer that shares the folder.
TEST_F(Profiles, MergeTheResultsOfTwoPrograms)
{
    // Sets a variable as scripts do.
    const auto keep = [](CScriptTraitsPersistent& traits, const char* name, s32 value, const char* variable = "Last") {
        CScriptTypes types;
        traits.GetContainer(name).Set(variable, *types.Get(EScriptType::Integer), { .Integer = value });
    };
    // One drive on a map: it sets the best time in the title "Race", adds 5 to the play time, and
    // stores the time in a script variable in a container named after the map.
    const auto drive = [keep](CGamePlayerProfile& player, const char* map, u32 time) {
        player.BindTitle("Race");
        player.GameScores->Maps.Get({ CMwId(map), {}, {} })->BestTime = time;
        player.AddPlayStatistics({ .Map = { CMwId(map), {}, {} }, .PlayTime = 5 });
        keep(*player.ScriptPersistentTraits->ScriptPersistentTraits, map, s32(time));
    };
    const CMwNodRef<CGamePlayerProfile> ann = Create(u"Ann");
    // The common starting point of both programs: 50000 on both maps and a play time of 10.
    drive(*ann, "Bay", 50000);
    drive(*ann, "Dune", 50000);
    ASSERT_TRUE(SavePlayerProfile(*ann));

    CSystemFid& file = *UserFolders().FindFid(kConfigFolder, u"ann.Profile.Kvz");
    // Builds the profile from the bytes of the file, so each call gives a separate object that
    // shares nothing with `ann`, as in another process.
    const auto read = [&file] { // reads the profile as the other program does
        const CMwNodRef<CMwNod> nod = CSystemArchiveNod::LoadNodFromBuffer(*file.OpenForReading());
        return CMwNodRef<CGamePlayerProfile>(static_cast<CGamePlayerProfile*>(nod.Get()));
    };
    const auto other = read();
    drive(*other, "Bay", 40000);
    drive(*other, "Oasis", 30000);
    keep(*other->ScriptPersistentTraits->ScriptPersistentTraits, "Dune", 1, "Other");
    other->GetGameSettings().ServerName = u"Hall";
    CClassicBufferMemory saved;
    // Writes the bytes directly, because SavePlayerProfile would merge them with the file already.
    // From here on, `ann` in memory is older than her file.
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToBuffer(saved, *other) && file.WriteContent(saved.Bytes));

    // The script cache is a second file of the profile and must be merged as well: "hall" is in
    // the file only, "den" in memory only.
    CSystemFid& pages = *UserFolders().FindFid(kConfigFolder, u"ann.ScriptCache.Kvz");
    CScriptTraitsPersistent traits;
    keep(traits, "hall", 1);
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(pages, traits));
    keep(*ann->ScriptPersistentTraits_NoTitle, "den", 1);
    drive(*ann, "Dune", 20000);
    // The second save meets a file that already contains everything, and must not add the play
    // times again.
    for (int twice = 0; twice < 2; ++twice) {
        ASSERT_TRUE(SavePlayerProfile(*ann));
        const auto loaded = read();
        loaded->BindTitle("Race");
        // Bay was improved only in the file, Dune only in memory, and Oasis exists only in the
        // file. In each case the better time wins, and the script variable follows the side that
        // has changed it.
        for (const auto& [map, time] : { std::pair("Bay", 40000u), { "Dune", 20000u }, { "Oasis", 30000u } }) {
            const SGamePlayerMapScore* const score = loaded->GameScores->Maps.Find(CMwId(map));
            EXPECT_TRUE(score && score->BestTime == time) << map;
            const auto* const last =
                loaded->ScriptPersistentTraits->ScriptPersistentTraits->GetContainer(map).Find("Last");
            EXPECT_TRUE(last && last->Value.Integer == s32(time)) << map;
        }
        // Containers are merged by variable: "Other" comes from the file, although Ann has changed
        // "Last" in the same container.
        EXPECT_TRUE(loaded->ScriptPersistentTraits->ScriptPersistentTraits->GetContainer("Dune").Find("Other"));
        EXPECT_EQ(loaded->GameStats->Maps.Find(CMwId("Bay"))->Played.Times.InSolo, 10u);
        // Both programs began with 10. The other one added 10 and Ann added 5, which makes 25.
        // Simply adding the file's 20 to the 15 in memory would count the beginning twice and give
        // 35.
        EXPECT_EQ(loaded->TotalPlayTime, 25u);
        // Only the other program has changed this setting, so its value wins over the old one in
        // memory. Below, Ann changes it herself, and then hers wins.
        EXPECT_EQ(loaded->GetGameSettings().ServerName, u"Hall");
        const CMwNodRef<CMwNod> kept = CSystemArchiveNod::LoadNodFromBuffer(*pages.OpenForReading());
        EXPECT_EQ(static_cast<CScriptTraitsPersistent&>(*kept).GetCount(), 2u);
    }
    ann->GetGameSettings().ServerName = u"Den";
    ASSERT_TRUE(SavePlayerProfile(*ann));
    const auto last = read();
    last->BindTitle("Race");
    EXPECT_EQ(last->GetGameSettings().ServerName, u"Den");
}

TEST_F(Profiles, KeepAllThatAnotherProgramHasChanged)
{
    const CMwNodRef<CGamePlayerProfile> ann = Create(u"Ann");
    // Creates every kind of chunk, so that a new chunk class is covered by this test without
    // changing it.
    for (const CMwClassInfo* const info : AllClasses())
        if (info->IsKindOf(ClassIdOf<CGamePlayerProfileChunk>)) ann->GetChunk(info->ClassId, "0", "Race");
    ASSERT_TRUE(SavePlayerProfile(*ann));

    CSystemFid& file = *UserFolders().FindFid(kConfigFolder, u"ann.Profile.Kvz");
    // Otherwise loading could return the object that is linked to the file already, and `other`
    // would not be separate from `ann`.
    file.UnlinkNod();
    const CMwNodRef<CGamePlayerProfile> other = LoadNodRefFromFid<CGamePlayerProfile>(file);
    auto held = GiveMembersOwnValues(*other, false);
    for (const auto& chunk : other->GetChunks()) {
        // The chunk must be loaded before its members get values, or loading it later would
        // overwrite them.
        chunk->LoadIfNeeded();
        std::ranges::move(GiveMembersOwnValues(*chunk, false), std::back_inserter(held));
    }
    other->HotSeat.Players[0] = "zoe";
    ASSERT_TRUE(SavePlayerProfile(*other));
    const std::string content = Program.Disk.Read("user/Config/ann.Profile.Kvz");
    for (int twice = 0; twice < 2; ++twice) {
        // Ann has changed nothing since her last save, so saving her must leave every value of the
        // other program in place, down to the same bytes.
        ASSERT_TRUE(SavePlayerProfile(*ann));
        EXPECT_EQ(Program.Disk.Read("user/Config/ann.Profile.Kvz"), content);
    }
}

TEST_F(Profiles, CanBeCreatedSelectedAndDeletedInTheDialog)
{
    using SAnswer = CGameCtnApp::SProfileAnswer;
    App->BasicDialogs->Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk");
    // Creating a profile does not end the dialog. It asks again, takes the second answer, and ends
    // with the default answer when the queue is empty.
    App->Answers = { { .Kind = SAnswer::Create, .NickName = u"ann" }, { .Kind = SAnswer::Create, .NickName = u"bob" } };
    CMwRoutineOf<SChosenProfile> choice = ChooseOrCreateProfileDialog(*App, {});
    EXPECT_FALSE(choice.Resume());
    EXPECT_EQ(ListProfiles(), "[ann][bob]");
    const CMwNodRef<CGamePlayerProfile> ann = App->PlayerProfiles[0], bob = App->PlayerProfiles[1];
    SetAndRememberProfile(*App, *ann);
    // Makes sure that Bob has files, so that their absence at the end proves the deletion.
    ASSERT_TRUE(SavePlayerProfile(*bob));
    // Bob is deleted. Ann is the current player, so her deletion is refused with a message, and
    // the routine waits there. The third answer is used only after the message has gone.
    App->Answers = { { .Kind = SAnswer::Delete, .Profile = bob },
                     { .Kind = SAnswer::Delete, .Profile = ann },
                     { .Kind = SAnswer::Select, .Profile = ann } };
    CMwRoutineOf<bool> selection = ChooseOrCreateCurrentProfile(*App, true);
    // True means that the routine is still waiting, here for the message to be closed.
    EXPECT_TRUE(selection.Resume());
    const auto* const label = FindNamed<CControlLabel>(App->BasicDialogs->Dialogs->GetCurrentFrame(), "LabelMessage");
    ASSERT_TRUE(label);
    EXPECT_EQ(label->GetText(), u"Cannot delete profile of the current player!");
    EXPECT_FALSE(App->Question.CanCancel);
    App->BasicDialogs->HideDialogs();
    EXPECT_FALSE(selection.Resume());
    EXPECT_EQ(ListProfiles(), "[ann]");
    ann->AccountSettings->OnlineLogin = "former";
    App->Answers = { { .Kind = SAnswer::TakeOtherAccount, .Profile = ann } };
    EXPECT_FALSE(ChooseOrCreateCurrentProfile(*App, true).Resume());
    EXPECT_FALSE(ann->HasOnlineAccount()) << "the player signs in with another one";
    for (const char16_t* const file : { u"bob.Profile.Kvz", u"bob.ScriptCache.Kvz" })
        EXPECT_NE(GetFileStatus(Program.Disk.Path + u"user\\Config\\" + file).Kind, SFileStatus::File);
}

TEST_F(Profiles, TellOnceThatTheDiskIsFull)
{
    App->BasicDialogs->Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk");
    SetCurrentProfile(*App, Create(u"Ann").Get());
    Program.Core->IsEnabled = true;
    for (const bool isFirst : { true, false }) {
        {
            // The disk is full only within this block, so the frames below run with a normal one.
            const CFullDisk disk(10);
            EXPECT_FALSE(App->SaveCurrentProfile());
        }
        // The message about the full disk comes again until the player has answered it, because loading a map, for
        // example, closes all messages.
        for (int i = 0; i < 2; ++i) {
            Program.Frames(3);
            EXPECT_EQ(App->BasicDialogs->IsDialogShown(), isFirst);
            // Closing the dialogs is not an answer by the player, so after the next frames the
            // message must be there again.
            App->BasicDialogs->CloseAllDialogs();
        }
        Program.Frames(3);
        ASSERT_EQ(App->BasicDialogs->IsDialogShown(), isFirst);
        if (isFirst) {
            CGameMenuFrame* const frame = App->BasicDialogs->Dialogs->GetCurrentFrame();
            EXPECT_TRUE(FindNamed<CControlLabel>(frame, "LabelMessage")->GetText().ends_with(u"\nFile too large"));
            // This is the answer. From now on further failures stay silent, which the second turn
            // of the outer loop checks.
            FindControlByName(frame, "ButtonOk")->OnAction();
        }
        Program.Frames(3);
        EXPECT_FALSE(App->BasicDialogs->IsDialogShown());
    }
    // A successful save ends the silence, so the next failure is reported again.
    ASSERT_TRUE(App->SaveCurrentProfile());
    const CFullDisk disk(10);
    EXPECT_FALSE(App->SaveCurrentProfile());
    Program.Frames(3);
    EXPECT_TRUE(App->BasicDialogs->IsDialogShown()) << "there has been room meanwhile";
}

TEST_F(Profiles, CurrentProfileSetsThePlayersNameAndSkins)
{
    const CMwNodRef<CGamePlayerInfo> player = new CGamePlayerInfo;
    App->Game.LocalPlayer = player.Get();
    const CMwNodRef<CGamePlayerProfile> ann = Create(u"Ann"), bob = Create(u"Bob");
    bob->AccountSettings->OnlineLogin = "bob.online";
    bob->VehiclesSettings->GetVehicle({ CMwId("Car"), CMwId("Vehicles"), {} }).Skin = { u"Skins\\Red.zip", { 1 } };
    SetCurrentProfile(*App, ann.Get());
    // Nothing here binds the title, so the scores exist only because becoming the current profile
    // has done it.
    ASSERT_TRUE(ann->GameScores);
    EXPECT_EQ(player->Name, u"Ann");
    const std::string before = Program.Disk.Read("user/Config/ann.Profile.Kvz");
    // A change that is not saved yet. Switching to Bob must save Ann first, or her play time would
    // be lost.
    ann->TotalPlayTime = 77;
    SetCurrentProfile(*App, bob.Get());
    EXPECT_NE(Program.Disk.Read("user/Config/ann.Profile.Kvz"), before);
    EXPECT_TRUE(bob->GameScores);
    // The online login is used as the player's login when the profile has one.
    EXPECT_EQ(player->GetLogin(), "bob.online");
    ASSERT_EQ(player->Skins.size(), 1u);
    EXPECT_EQ(player->Skins[0].Skin.Name, u"Skins\\Red.zip");

    const auto keyboard = Program.Input->FindDeviceByKind(EInputDeviceKind::Keyboard, 0).Device;
    const auto set = GetInputBindingsConfig(*App, "PlaygroundCommon");
    ASSERT_TRUE(keyboard && set && set->Parent);
    EXPECT_TRUE(set->Parent->HasDevice(keyboard->InstanceId));
    // After this removal, only the reset below can bring the keyboard back to the parent set.
    set->Parent->RemoveDevice({});
    ResetInputBindings(*App, "PlaygroundCommon", true);
    EXPECT_TRUE(set->Parent->HasDevice(keyboard->InstanceId));
}

// The profile keeps the results of ladder matches. So after a restart, the player's card still shows how many matches
// the player has won.
TEST_F(Profiles, LadderMatchesStillCountAfterARestart)
{
    const CMwNodRef<CGamePlayerInfo> player = new CGamePlayerInfo;
    App->Game.LocalPlayer = player.Get();
    const auto ann = Create(u"Ann"), bob = Create(u"Bob");
    // Two wins and one loss.
    for (const bool isWon : { true, true, false })
        ann->AccountSettings->LadderResults.push_back({ {}, 0, isWon, 0, !isWon });
    ASSERT_TRUE(SavePlayerProfile(*ann));
    // From here on the profiles are looked up by name, so that the results come from what was
    // loaded rather than from the objects filled above.
    LoadPlayerProfiles(*App);
    const auto look = [&](const char* name) {
        SetCurrentProfile(*App, FindPlayerProfile(*App, name));
        CFastString seen;
        for (const char* const member : { "StrLadderWins", "StrLadderLosses" })
            seen += Member<CFastString>(*player, member) + ' ';
        return seen;
    };
    // Wins come first, then losses. Looking at Bob in between shows that Ann's numbers do not stay
    // on the card, and the third look that they come back.
    EXPECT_EQ(look("ann"), "2 1 ");
    EXPECT_EQ(look("bob"), "0 0 ");
    EXPECT_EQ(look("ann"), "2 1 ");
}

TEST_F(Profiles, ScoresOfAllProfilesAreListedForTheMap)
{
    const CMwNodRef<CGameCtnChallengeInfo> map = new CGameCtnChallengeInfo;
    map->MapIdent.Id = CMwId("uid");
    map->MapType = u"Race";
    MapInfoCache().AddToCache(*map);
    const auto add = [&](const char16_t* name, u32 time) {
        const auto profile = Create(name);
        profile->BindTitle("Race");
        profile->GameScores->Maps.Get(map->MapIdent)->BestTime = time;
        return profile;
    };
    const auto ann = add(u"Ann", 50000), bob = add(u"Bob", 40000);
    // Set directly instead of with SetCurrentProfile, so that only the refresh below can fill the
    // scores of the map.
    App->Game.Profile = ann.Get();
    // A second refresh must replace the rows, not add them again.
    for (int twice = 0; twice < 2; ++twice) {
        RefreshChallengeInfos(*App);
        ASSERT_EQ(map->SoloScores.size(), 2u);
        EXPECT_EQ(map->SoloScores[0]->Time, 40000u);
        EXPECT_EQ(map->SoloScores[1]->Time, 50000u);
        // The rows are sorted by time over all players, but BestTime belongs to the current one:
        // Ann's 50000, not Bob's 40000.
        EXPECT_EQ(map->BestTime, 50000u);
    }

    App->Answers = { { .Kind = CGameCtnApp::SProfileAnswer::Delete, .Profile = bob } };
    EXPECT_FALSE(ChooseOrCreateProfileDialog(*App, {}).Resume());
    ASSERT_EQ(map->SoloScores.size(), 1u) << "the other player's are lost";
    EXPECT_EQ(map->SoloScores[0]->Time, 50000u);
    // Both times were driven in "Race", so under another title the map has no rows.
    ann->BindTitle("Other");
    RefreshChallengeInfos(*App);
    EXPECT_TRUE(map->SoloScores.empty());
}

// A player may have copies of a map in several folders. The entries of all copies show the record, so that campaigns
// count it whichever copy they hold.
TEST_F(Profiles, RecordIsShownForAllCopiesOfAMap)
{
    const CMwNodRef<CGamePlayerProfile> ann = Create(u"Ann");
    ann->BindTitle("Race");
    App->Game.Profile = ann.Get();
    std::vector<CMwNodRef<CGameCtnChallengeInfo>> files;
    for (int i = 0; i < 2; ++i) {
        CGameCtnChallengeInfo& map = *files.emplace_back(new CGameCtnChallengeInfo);
        map.MapIdent.Id = CMwId("uid");
        map.MapType = u"Race";
        MapInfoCache().AddToCache(map);
    }
    ann->GameScores->Maps.Get(files[0]->MapIdent)->BestTime = 2000;
    // Only one of the two entries is passed, yet both must show the time, because they have the
    // same id.
    UpdateChallengeInfoLocalScores(*App, *MapInfoCache().FindByUid(CMwId("uid")));
    for (const auto& map : files) EXPECT_EQ(map->BestTime, 2000u);
}

// The records show Ann's best time, not the slower one that she has driven as the author of the maps. The first map
// names her by the login that older programs made from her nickname.
TEST_F(Profiles, AuthorTimeDoesNotReplaceABetterTime)
{
    const CMwNodRef<CGamePlayerProfile> ann = Create(u"Ann"), bob = Create(u"Bob");
    for (const CFastString& author : { CFastString("ann"), ann->AccountSettings->GetLogin() }) {
        const CMwNodRef<CGameCtnChallengeInfo> map = new CGameCtnChallengeInfo;
        // The author is part of the id, so each turn has a map of its own and cannot find the
        // times of the turn before.
        map->MapIdent = { CMwId("Of " + author), {}, CMwId(author) };
        map->MapType = u"Race";
        map->AuthorTime = 2000;
        map->GoldTime = 3000;
        MapInfoCache().AddToCache(*map);
        for (const auto& [player, time] : { std::pair(ann, 1900), { bob, 2500 } }) {
            player->BindTitle("Race");
            player->GameScores->Maps.Get(map->MapIdent)->BestTime = time;
        }
        for (const auto& player : { ann, bob }) {
            App->Game.Profile = player.Get();
            RefreshChallengeInfos(*App);
            // Two rows, not three: Ann's author time of 2000 is recognized as hers and gives way
            // to her 1900, whoever is the current player.
            ASSERT_EQ(map->SoloScores.size(), 2u) << author;
            EXPECT_EQ(map->SoloScores[0]->Time, 1900u) << author << player->ProfileName;
        }
    }
}

// Max has the profile "max", and a stranger has the login "max".
TEST_F(Profiles, AuthorTimeIsListedWhateverTheAuthorsLogin)
{
    const CMwNodRef<CGamePlayerProfile> max = Create(u"Max"), bob = Create(u"Bob");
    // The nickname and the account change, but the profile is still named "max". So "maxi" is his
    // login now, and the login "max" belongs to somebody else.
    max->AccountSettings->SetNickName(u"Maxi");
    max->AccountSettings->SetAccount("maxi");
    for (const char* const author : { "eve", "max", "maxi" }) {
        const CMwNodRef<CGameCtnChallengeInfo> map = new CGameCtnChallengeInfo;
        map->MapIdent = { CMwId(CFastString("By ") + author), {}, CMwId(author) };
        map->MapType = u"Race";
        map->AuthorTime = 2000;
        map->GoldTime = 3000;
        MapInfoCache().AddToCache(*map);
        for (const auto& [player, time] : { std::pair(max, 2500), { bob, 2600 } }) {
            player->BindTitle("Race");
            player->GameScores->Maps.Get(map->MapIdent)->BestTime = time;
        }
        App->Game.Profile = max.Get();
        for (int twice = 0; twice < 2; ++twice) {
            RefreshChallengeInfos(*App);
            CFastString rows;
            for (const auto& score : map->SoloScores) rows += ToUtf8(score->GetName()) + Format(" %u ", score->Time);
            // The author's time gets a row of its own unless the author is Max himself. So "eve"
            // and "max" give "eve 2000 " or "max 2000 " before the two players, while "maxi" gives
            // only his driven 2500.
            const CFastString ofAuthor = author == std::string("maxi") ? "" : author + CFastString(" 2000 ");
            EXPECT_EQ(rows, ofAuthor + "Maxi 2500 Bob 2600 ");
        }
    }
}

// Older programs saved a hot seat that ends after 15 seconds with each profile, also if nobody had ever set it up.
TEST_F(Profiles, AHotSeatThatNobodyHasSetUpHasWholeRounds)
{
    for (const char16_t* const name : { u"Ann", u"Bob" }) {
        // Not made with Create, because the old hot seat must be in place before the first save.
        const CMwNodRef<CGamePlayerProfile> profile = CreatePlayerProfile(*App, name);
        profile->HotSeat.Mode = 0;
        if (name[0] == u'B') profile->HotSeat.Players = { "Bob", "Eve" };
        ASSERT_TRUE(SavePlayerProfile(*profile));
    }
    LoadPlayerProfiles(*App);
    // Only Ann's hot seat has no players, so loading gives it whole rounds. Bob's was set up, and
    // his choice of mode 0 stays.
    EXPECT_EQ(FindPlayerProfile(*App, "ann")->HotSeat.Mode, 1);
    EXPECT_EQ(FindPlayerProfile(*App, "bob")->HotSeat.Mode, 0);
}

TEST_F(Profiles, KeepOwnCampaigns)
{
    const CMwNodRef<CGamePlayerProfile> profile = Create(u"Ann");
    const CMwId vorrit("Vorrit");
    // The campaign is created at the first request, with five groups, and later requests return
    // it. The empty groups must survive saving and loading too.
    const CMwNodRef<CGameCtnCampaign> campaign = profile->GetOwnCampaign(vorrit);
    EXPECT_EQ(campaign->ChallengeGroups.size(), 5u);
    const CMwNodRef<CGameCtnChallengeInfo> map = new CGameCtnChallengeInfo;
    map->MapIdent.Id = CMwId("uid");
    // The map goes into two campaigns, so that the removal at the end has to go through both.
    for (const auto& each : { campaign, profile->GetOwnCampaign(CMwId("Mostel")) })
        each->GetGroup(0)->AddChallenge(*map, false);
    EXPECT_TRUE(profile->IsInOwnCampaign(*map));
    SavePlayerProfile(*profile);
    LoadPlayerProfiles(*App);
    const CMwNodRef<CGamePlayerProfile> loaded = App->PlayerProfiles[0];
    EXPECT_EQ(loaded->GetOwnCampaign(vorrit)->ChallengeGroups.size(), 5u);
    EXPECT_EQ(loaded->GetOwnCampaign(vorrit)->GetGroup(0)->MapEntries.size(), 1u);
    MapInfoCache().AddToCache(*map);
    App->Game.Profile = loaded.Get();
    // Connects the loaded entries with the map in the cache, so the map must be added there first.
    RefreshCampaigns(*App);
    EXPECT_TRUE(loaded->IsInOwnCampaign(*map));
    loaded->RemoveMap(*map);
    EXPECT_FALSE(loaded->IsInOwnCampaign(*map));
}
