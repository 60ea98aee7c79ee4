/*
 * Tests the checks on merged replays and the saving of replays through the dialogs that a player
 * would answer. The fixture builds replays on a fresh map and plays the part of the player, and
 * the tests then compare the messages, the files on disk and the list of replay infos. Within the
 * saving test the steps build on each other, since later saves overwrite the file of the first.
 */
#include "game/application/replays.h"

#include "core/log.h"
#include "game/application/maps/default_ghosts.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/replay_record_info.h"
#include "game/nod.h"
#include "game/replays/replay_record.h"
#include "system/archive_nod.h"
#include "tests/full_disk.h"
#include "tests/map_documents.h"

namespace {

struct Replays : MapDocuments {
    // Adds one ghost for each entry of `formats`. They drive the fixture's car, so that the check
    // of the vehicle finds what it needs.
    CMwNodRef<CGameCtnReplayRecord> NewReplay(u32 raceTime, std::vector<u32> formats = { 8 })
    {
        const CMwNodRef<CGameCtnReplayRecord> replay = new CGameCtnReplayRecord;
        replay->SetChallenge(NewMap().Get());
        for (const u32 format : formats) {
            CGameCtnGhost& ghost = *replay->Ghosts.emplace_back(new CGameCtnGhost);
            ghost.GhostFormat = format;
            ghost.Result.RaceTime = raceTime;
            ghost.Driver.Vehicle = Car->Ident;
        }
        return replay;
    }
    // Saves the replay as the menus do: the player types `name`, and answers each dialog by the next of `buttons`.
    bool Save(CMwNodRef<CGameCtnReplayRecord> replay, const char16_t* name, std::vector<const char*> buttons)
    {
        CMwRoutineOf<CMwNodRef<CSystemFid>> saving = SaveReplay(*App, replay, u"Save");
        // Runs the routine up to the save dialog, which fills in the proposed name. The name must
        // be typed after that, or the proposal would replace it.
        saving.Resume();
        App->BasicDialogs->String = name;
        return bool(Run(std::move(saving), std::move(buttons)));
    }
    std::string Read(const char* name) const { return Files.Disk.Read(std::string("user/Replays/") + name); }
    static u32 GetListedTime(const char16_t* name)
    {
        CSystemFid* const file = UserFolders().FindFid(kReplaysFolder, name);
        const CGameCtnReplayRecordInfo* const info = file ? ReplayRecordInfos().FindByFid(*file) : nullptr;
        // A replay that is not listed gives 0, which differs from the times used in these tests.
        return info ? info->Summary.BestTime : 0;
    }
};

} // namespace

TEST_F(Replays, OfIncompatibleVersionsAreRefused)
{
    // The last two rows differ only in the collection: format 1 is refused on "Vorrit" but can be
    // played on "Moon".
    const struct {
        std::vector<u32> Formats;
        const char *Collection, *Error;
    } cases[] = {
        { { 8, 3 }, "Mostel", "Cannot merge replays in versions SKr.3 and SKr.8." },
        { { 1 }, "Vorrit", "Replay version SKr.1\nis not compatible with the current\ngame version SKr.8." },
        { { 1 }, "Moon", "" },
    };
    for (const auto& [formats, collection, error] : cases) {
        const auto replay = NewReplay(1000, formats);
        replay->GetChallenge()->Identifier.Collection = CMwId(collection);
        EXPECT_EQ(ToUtf8(CheckMergedReplay(*App, *replay)), error);
    }
}

TEST_F(Replays, AreSavedUnderTheChosenName)
{
    EXPECT_TRUE(Save(NewReplay(1000), u"Run", { "ButtonSave", "ButtonOk" }));
    EXPECT_EQ(Messages[1], u"Replay saved");
    EXPECT_TRUE(Save(NewReplay(1000), u"x.REPLAY.KVZ", { "ButtonSave", "ButtonOk" }));
    EXPECT_FALSE(Read("x.REPLAY.KVZ").empty());

    const std::string former = Read("Run.Replay.Kvz");
    EXPECT_FALSE(former.empty());
    // The name is taken, so a question about overwriting follows. Answering "No" must end the save
    // without a further message.
    EXPECT_FALSE(Save(NewReplay(2000), u"Run", { "ButtonSave", "ButtonNo" }));
    const CLogCapture quiet;
    {
        // The disk is full only within this block, so the later saves succeed again.
        const CFullDisk disk(100);
        EXPECT_FALSE(Save(NewReplay(2000), u"Run", { "ButtonSave", "ButtonYes", "ButtonOk" }));
    }
    // The save dialog and the question about overwriting come first, so the result is the third
    // message.
    EXPECT_EQ(Messages[2], u"Could not save the replay!\nFile too large");
    // A failed save must leave both the former file and its listed time of 1000 untouched.
    EXPECT_EQ(Read("Run.Replay.Kvz"), former);
    EXPECT_EQ(GetListedTime(u"Run.Replay.Kvz"), 1000u);

    const auto second = NewReplay(2000);
    const CMwNodRef<CGameNod> playground = new CGameNod;
    playground->SetIdName("Rounds");
    App->CurrentPlayground.SetNod(playground.Get());
    EXPECT_TRUE(Save(second, u"Run", { "ButtonSave", "ButtonYes", "ButtonOk" }));
    EXPECT_EQ(GetListedTime(u"Run.Replay.Kvz"), 2000u);
    EXPECT_EQ(Member<CFastString>(*second->Ghosts[0], "Validate_RaceSettings"), "<id>Rounds</id>");
    App->CurrentPlayground = {};
    // The replay now has the saved file as its only source, so the dialog must propose "Run",
    // without the ending. The routine is left waiting there.
    CMwRoutineOf<CMwNodRef<CSystemFid>> again = SaveReplay(*App, second, u"Save");
    again.Resume();
    EXPECT_EQ(App->BasicDialogs->String, u"Run");
}

TEST_F(Replays, DefaultGhostFilesAreNamedAfterTheMap)
{
    // The slash of the map name becomes an underscore, so that it does not act as a folder within
    // the path.
    EXPECT_EQ(GetDefaultGhostFileName(u"A/B", true), u"_internalDefaultZizuzUzevedaA_B.Ghost.kvz");
}
