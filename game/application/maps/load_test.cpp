/*
 * Checks the way from a map file on the disk to a map that can be edited: loading it, and asking
 * for its password, its mood and its editor. Most tests build a map in memory, and those about
 * files turn it into bytes with SaveFile and store them with WriteMap. Run then drives the routine
 * under test to its end; the names given to it are the buttons that answer the dialogs, and
 * Messages holds the texts that were shown. Other answers, such as a password or a mood, are put
 * into App before the run.
 */
#include "game/application/maps/load.h"

#include "core/log.h"
#include "game/application/maps/choices.h"
#include "game/application/maps/default_ghosts.h"
#include "game/map/blocks/anchored_object.h"
#include "game/menus/ctn_menus.h"
#include "game/replays/replay_record.h"
#include "tests/map_documents.h"

namespace {

struct LoadChallengeTest : MapDocuments {
    const CLogCapture Quiet;
};

} // namespace

TEST_F(LoadChallengeTest, TellsWhyAMapCannotBeLoaded)
{
    // `strange` lacks two things at once, a block and a vehicle, so that one message has to name
    // both.
    const CMwNodRef<CGameCtnChallenge> map = NewMap(), strange = NewMap();
    AddBlock(*strange, CMwId("Castle"), { 3, 2, 3 });
    strange->VehicleIdentifier = { CMwId("Boat\nv2"), kVehiclesCollection, {} };
    std::vector<u8> newer = SaveFile(*map);
    // In the file, a version and a size stand before this text, of 4 bytes each.
    u8* const family = std::ranges::search(newer, std::string_view("<header")).data() - 8;
    // Stops the test before a wrong byte is changed, in case the bytes are laid out in another
    // way. The 6 found here is the one in "SKc.6" of the message, and the 7 set below the one in
    // "SKc.7".
    ASSERT_EQ(*family, 6);
    *family = 7;
    std::vector<u8> ofNewerFormat = SaveFile(*map);
    ++ofNewerFormat[3]; // the version of the file's format
    const struct {
        const char* Name;
        std::vector<u8> Content;
        const char16_t* Message;
    } cases[] = {
        { "replay", SaveFile(*CMwNodRef<CGameCtnReplayRecord>(new CGameCtnReplayRecord)), u"This file is not a map!" },
        { "empty", {}, u"Could not load map!\nThe file is damaged" },
        { "newer format", ofNewerFormat, u"Could not load map!\nThe file was saved by a newer program" },
        { "newer", newer, u"Map version SKc.7\nis not compatible with the current\ngame version SKc.6." },
        { "strange", SaveFile(*strange),
          u"Could not load map!\nYou need these Blocks:\n - Castle (in Moon)\n\nYou don't have the vehicle "
          u"'Boat'\n(v2)" },
    };
    for (const auto& [name, content, message] : cases) {
        SCOPED_TRACE(name);
        CSystemFid* const file = WriteMap(std::string(name) + ".Map.Kvz", content);
        // Only missing content leaves the user a choice, so only "strange" is answered by Yes or
        // No. The other cases end with Ok.
        const bool asks = std::string_view(name) == "strange";
        EXPECT_FALSE(Run(LoadChallenge(*App, file), { asks ? "ButtonNo" : "ButtonOk" }));
        EXPECT_EQ(ToUtf8(Messages[0]), ToUtf8(message));
        EXPECT_EQ(ToUtf8(LoadChallengeQuietly(*App, file).ErrorOrMissingContent), ToUtf8(message));
        if (!asks) continue;
        EXPECT_TRUE(Run(LoadChallenge(*App, file), { "ButtonYes" }));
        // On a server nobody can answer: this run gets no button, and the map is refused although
        // Yes would have loaded it.
        App->Game.IsDedicatedServer = true;
        EXPECT_FALSE(Run(LoadChallenge(*App, file)));
        App->Game.IsDedicatedServer = false;
    }
    EXPECT_FALSE(Run(LoadChallenge(*App, nullptr), { "ButtonOk" }));
}

TEST_F(LoadChallengeTest, FindsItemsThatWereAddedWhileTheGameRuns)
{
    const CMwNodRef<CGameCtnChallenge> map = NewMap();
    map->AnchoredObjects.emplace_back(new CGameCtnAnchoredObject)->Identifier =
        Ident(CMwId("Moon\\Lamp.ObjectInfo.kvz"));
    CSystemFid* const file = WriteMap("Oasis.Map.Kvz", SaveFile(*map));
    // The item's file does not exist yet, so the first load has to fail. That failure must not be
    // remembered, because the second load has to succeed although the test never browses the
    // folder anew.
    EXPECT_FALSE(LoadChallengeQuietly(*App, file).ErrorOrMissingContent.empty());
    const std::vector<u8> lamp = SaveFile(*CMwNodRef<CGameCtnObjectInfo>(new CGameCtnObjectInfo));
    Files.Disk.Write("user/Blocks/Moon/Lamp.ObjectInfo.kvz",
                     { reinterpret_cast<const char*>(lamp.data()), lamp.size() });
    EXPECT_EQ(ToUtf8(LoadChallengeQuietly(*App, file).ErrorOrMissingContent), "");
}

TEST_F(LoadChallengeTest, ShowsOneMessageForATruncatedMapFile)
{
    const CMwNodRef<CGameCtnChallenge> map = NewMap();
    const std::vector<u8> whole = SaveFile(*map);
    // Tests only some of the lengths, because all of them would take too long. All were tested once.
    for (size_t size = 0; size < whole.size(); size += 1 + size / 16) {
        // Below 16 bytes each length is tested. From there the step grows with the size: it is 2
        // at 16 and 11 at 160.
        SCOPED_TRACE(size);
        CSystemFid* const file = WriteMap("cut.Map.Kvz", std::span(whole).first(size));
        ASSERT_FALSE(Run(LoadChallenge(*App, file), { "ButtonOk" }));
    }
    EXPECT_TRUE(Run(LoadChallenge(*App, WriteMap("cut.Map.Kvz", whole))));
}

TEST_F(LoadChallengeTest, ReloadsTheSavedMapDespiteUnsavedChanges)
{
    CMwNodRef<CGameCtnChallenge> map = NewMap();
    map->MapName = u"Oasis";
    map->CreatedWithEditorSimple = true;
    map->BlockStock = new CGameCtnCollectorList;
    map->BlockStock->Add(House->Ident, 5);
    CSystemFid* const file = WriteMap("Oasis.Map.Kvz", SaveFile(*map));
    map = Run(LoadChallenge(*App, file));
    ASSERT_TRUE(map);
    EXPECT_TRUE(map->BlockStock->Stocks.empty()) << "another editor than the simple one has all blocks";
    // Needed twice: its SHA-256 has to be the map's digest, and its first half is written back
    // below as a damaged file.
    const std::string content = Files.Disk.Read("user/Maps/Oasis.Map.Kvz");
    EXPECT_EQ(map->FileDigest, ComputeSha256(content));

    map->MapName = u"Changed";
    const CMwNodRef<CGameCtnChallenge> again = Run(LoadChallenge(*App, file));
    EXPECT_EQ(again->MapName, u"Oasis") << "what was changed and not saved is another map";
    EXPECT_EQ(again->Fid, file);
    // A file belongs to one map at a time: the newly loaded map takes it over, and the changed one
    // is left without.
    EXPECT_FALSE(map->Fid);
    WriteMap("Oasis.Map.Kvz", std::span(reinterpret_cast<const u8*>(content.data()), content.size() / 2));
    EXPECT_FALSE(Run(LoadChallenge(*App, file), { "ButtonOk" }));
    EXPECT_EQ(again->Fid, file) << "where it can still be saved";
}

TEST_F(LoadChallengeTest, OpensLockedMapsByTheirPassword)
{
    const CMwNodRef<CGameCtnChallenge> map = CreateNewChallenge(*App, CMwId("Moon"));
    EXPECT_EQ(map->Author.NickName, u"Ann");
    const struct {
        const char16_t *Password, *Typed;
        bool IsOpened;
    } cases[] = { { u"é1", u"é1", true }, { u"é1", u"e1", false }, { u"é1", u"", false }, { u"", u"", true } };
    for (const auto& [password, typed, isOpened] : cases) {
        SCOPED_TRACE(ToUtf8(typed));
        map->SetPassword(ToUtf8(password));
        App->Password = typed;
        EXPECT_EQ(
            Run(AskChallengePassword(*App, map), isOpened ? std::vector<const char*>() : std::vector{ "ButtonOk" }),
            isOpened);
        if (!isOpened) EXPECT_EQ(Messages[0], u"Wrong Password!");
    }
    EXPECT_EQ(map->HashedPassword, SMd5());
    // The user types only "old", without the three bytes of the mark, and still gets in. So the
    // check has to accept the hash of the password with the mark as well.
    map->HashedPassword = MakeCheckValue("\xEF\xBB\xBF"
                                         // some programs put the mark of UTF-8 files before the password that they hash
                                         "old");
    App->Password = u"old";
    EXPECT_TRUE(Run(AskChallengePassword(*App, map)));
    // Nothing is typed at all, which differs from a wrong password: the run ends without a
    // message, so no button is needed.
    App->Password.reset();
    EXPECT_FALSE(Run(AskChallengePassword(*App, map))) << "cancelled";
}

TEST_F(LoadChallengeTest, AsksForTheMoodOfANewMap)
{
    const CMwNodRef<CGameCtnChallenge> map = CreateNewChallenge(*App, CMwId("Moon"));
    EXPECT_FALSE(Run(ChooseChallengeMood(*App, map))) << "cancelled";
    EXPECT_EQ(map->DecorationIdentifier, SGameCtnIdentifier());
    // App->Choice stands for what the user picks. Until here it was not set, which counted as a
    // cancel and left the map without a decoration.
    App->Choice = { false, App->GlobalCatalog->FindArticle(Decoration->Ident) };
    EXPECT_TRUE(Run(ChooseChallengeMood(*App, map)));
    EXPECT_EQ(map->DecorationIdentifier, Decoration->Ident);
    Run(ChooseChallengeMood(*App, map));
    EXPECT_EQ(App->Question.Preselected, App->Choice.Article);
}

TEST_F(LoadChallengeTest, ChoosingAnEditorDeletesInternalDefaultGhosts)
{
    App->Menus = new CGameCtnMenus;
    App->Menus->SelectedChallengeInfo = new CGameCtnChallengeInfo;
    App->Menus->SelectedChallengeInfo->CreatedWithEditorSimple = true;
    const std::string folder = "user/Replays/ZizuzUzevedaGhosts/", kept = "ZizuzUzevedaOasis.Ghost.kvz";
    // In each round three files are written and one has to remain, whether the user chooses an
    // editor or cancels.
    for (const bool isCancelled : { false, true }) {
        for (const char16_t* name : { u"", u"Oasis" })
            Files.Disk.Write(folder + ToUtf8(GetDefaultGhostFileName(name, true)));
        Files.Disk.Write(folder + kept);
        App->ChosenMapEditor = isCancelled ? CGameCtnApp::EMapEditor::None : CGameCtnApp::EMapEditor::Simple;
        EXPECT_EQ(Run(ChooseEditorForChallenge(*App)), !isCancelled);
        EXPECT_TRUE(App->IsEditorSimple);
        const auto files = std::filesystem::directory_iterator(Files.Disk.Host / folder);
        EXPECT_EQ(std::distance(files, {}), 1);
    }
    // ChosenMapEditor is still None from the last round, where it meant a cancel. Without a
    // selected map the routine succeeds nevertheless, and the editor is not the simple one.
    App->Menus->SelectedChallengeInfo = {};
    EXPECT_TRUE(Run(ChooseEditorForChallenge(*App)));
    EXPECT_FALSE(App->IsEditorSimple);
}
