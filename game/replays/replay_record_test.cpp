/*
 * Builds small replays, sends them through saving, loading, merging and naming, and checks what
 * comes back. Old layouts are put together word by word with MakeStoredObject, since they have to
 * hold exact chunk numbers and values. Helpers make a minimal ghost and map, and a test then
 * changes just the fields that it is about. The ghosts take a sample every 100 ms, so a sample
 * count times 100 gives the duration that the tests expect. Tests that need files on disk share
 * the fixture ReplayFiles, which prepares the user folders and the catalog before a test body
 * runs.
 */
#include "game/replays/replay_record.h"

#include "core/text/xml_tree.h"
#include "game/clips/blocks/time.h"
#include "game/clips/clip_group.h"
#include "game/clips/replay_clip.h"
#include "game/current_game.h"
#include "game/map/blocks/block.h"
#include "game/map/catalog/catalog.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/replay_record_info.h"
#include "game/replays/net_ghost_recorder.h"
#include "game/replays/replay_merge.h"
#include "game/replays/replay_names.h"
#include "game/user_folders.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/played_clip.h"

namespace {

using CReplayRef = CMwNodRef<CGameCtnReplayRecord>;

// Gives the replay one more ghost with `sampleCount` blank samples of four bytes. The replay holds
// the ghost, so the returned reference can be used as long as the ghost stays in `Ghosts`, also
// when more ghosts are added.
CGameCtnGhost& AddGhost(CGameCtnReplayRecord& replay, u32 raceTime, u32 sampleCount = 0)
{
    CGameCtnGhost& ghost = *replay.Ghosts.emplace_back(new CGameCtnGhost);
    ghost.Result.RaceTime = raceTime;
    // The period turns sample counts into durations: 40 samples last 4000 ms. It is set even
    // without samples, so that a test can add some later.
    ghost.EditSamples().Period = 100;
    while (sampleCount-- > 0) ghost.EditSamples().Add(std::vector<u8>(4));
    return ghost;
}

CMwNodRef<CGameCtnChallenge> NewMap(const char* name = "Hill")
{
    const CMwNodRef<CGameCtnChallenge> map = new CGameCtnChallenge;
    map->Identifier = { CMwId::FromUniqueName(name), CMwId("Moon"), CMwId("ann") };
    map->MapName = Widen(name);
    // Two checkpoints make the header test expect "3" for a lap, which is one more than this
    // count.
    map->CheckpointCoords.resize(2);
    return map;
}

// Saves the replay and gets one header chunk back without reading the body. The chunk with this id
// has to exist, because the result of Find is used unchecked. The data is returned as a copy,
// since `chunks` ends with the function.
std::vector<u8> HeaderChunk(CGameCtnReplayRecord& replay, u32 id)
{
    CClassicBufferMemory file(SaveFile(replay));
    u32 classId;
    SSystemHeaderChunks chunks;
    EXPECT_TRUE(CSystemArchiveNod::ReadHeaderOnly(file, &classId, &chunks));
    return chunks.Find(id)->Data;
}

} // namespace

TEST(ReplayRecord, EmptyReplayKeepsItsStoredHeader)
{
    const CReplayRef replay = new CGameCtnReplayRecord;
    // Comparing the whole chunk pins the size, order and default of its fields at once. A change
    // in the header's layout fails here even if the program can still read its own files.
    EXPECT_EQ(ToHex(HeaderChunk(*replay, 0x03093000)),
              "08 00 00 00 03 00 00 00 FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF FF 00 00 00 00 00 00 00 00 "
              "01 FF FF FF FF ");
    EXPECT_EQ(replay->GetDuration(), 0u);
    // Without ghosts there is nothing to disagree about, so the answer is the current format 8 and
    // not kNone.
    EXPECT_EQ(replay->GetCommonGhostFormat(), 8u);
    EXPECT_FALSE(replay->GetBestGhost());
}

TEST(ReplayRecord, ReadsOldFileLayouts)
{
    constexpr u32 k = 0x03093000, kGhost = 0x03092000;
// The words of a list with one ghost: after the leading 10 come the count, the index of the
// object, its class, and the end mark of a body without chunks. An index that was read before
// needs no class or body, which is how the last case below repeats its ghost.
#define ONE_GHOST 10, 1, 1, kGhost, kEnd
    const struct {
        std::vector<u8> File;
        u32 Format;
    } cases[] = {
        { MakeStoredObject(k | 1, { ONE_GHOST, 5, 1, 2, 3 }), 0 },
        { MakeStoredObject(k | 4, { 5, ONE_GHOST, 5, 0 }), 5 },
        { MakeStoredObject(k | 0x14, { ONE_GHOST, 5, 1, 2, 3 }), 6 },
        { MakeStoredObject(k | 0x14, { 10, 3, 1, kGhost, kEnd, 1, 1, 0, 0 }), 6 }, // the same ghost three times
    };
    // Just the second case has its format in the file, as the 5 in front of the list. In the
    // others the chunk number decides: chunk 1 means format 0, and chunk 0x14 means format 6.
    for (const auto& [file, format] : cases) {
        const CReplayRef replay = new CGameCtnReplayRecord;
        ASSERT_TRUE(Load(*replay, file));
        // Also holds for the case with a count of three, because repeated references to one ghost
        // have to end up as a single entry.
        ASSERT_EQ(replay->Ghosts.size(), 1u);
        EXPECT_EQ(replay->GetReplayFormat(), format);
    }

    // A file with many chunks that are no longer written. Most of these chunks are skipped. The inputs of a race once
    // stood beside the only ghost of the replay. The ghost gets these inputs.
    std::vector<u8> file;
    const auto add = [&](u32 chunk, std::vector<SWord> words) {
        const std::vector<u8> bytes = MakeStoredObject(k | chunk, std::move(words));
        // MakeStoredObject closes its object with an end mark of four bytes. The mark is cut off
        // here so that further chunks can follow in the same object, and one mark is added after
        // the last chunk.
        file.insert(file.end(), bytes.begin(), bytes.end() - 4);
    };
    add(0x14, { ONE_GHOST, 0, 0 });
    // One input with two states: the first is empty, the second is 2.5.
    add(0x03, { 700, 0, 1, 3, 0, 0, 2, 0, 1, 0, 2.5f });
    add(0x05, std::vector<SWord>(1, 0));
    // Two old chunks with the same bytes. Each holds an empty text, and a list with one record of 72 bytes.
    std::vector<SWord> record(22, 0);
    // The record has 22 words, or 88 bytes. The skip mark and the size take 8 of them, which
    // leaves the 80 that the size word gives: 4 for the empty text, 4 for the count of 1, and 72
    // for the record itself.
    record[0] = kSkip, record[1] = 80, record[3] = 1;
    for (const u32 chunk : { 6, 8 }) add(chunk, record);
    add(0x09, { 2, 1.f, 2.f });
    add(0x0A, { 10, 0 });
    for (const u32 chunk : { 0x0B, 0x0E, 0x10 }) add(chunk, { kNone });
    add(0x0D, { 900, 0, 0, 0, 0 });
    // The five words after the size make its 20 bytes. The 5 and the 7 among them are expected
    // below as the checksum and the CpuKind of the ghost's inputs.
    add(0x0F, { kSkip, 20, 0, 5, 6, 7, 0 });
    add(0x11, {});
    add(0x12, { 1, 2, 3, 4, 5 });
    add(0x13, { kSkip, 4, 0 });
    add(0x16, { kNone, kNone });
    add(0x17, { kSkip, 4, 0 });
    // The clip gets the index 2, because the ghost has used 1. With 1 again, the reader would take
    // it as a reference to the ghost.
    add(0x0C, { 2, 0x03079000, kEnd });
    file.insert(file.end(), { 0x01, 0xDE, 0xCA, 0xFA });
    const CReplayRef replay = new CGameCtnReplayRecord;
    ASSERT_TRUE(Load(*replay, file));
    const SGhostInputEvents& events = replay->Ghosts[0]->Events;
    // The 900 comes from chunk 0x0D, which is read after chunk 0x03 with its 700. The later value
    // has to win.
    EXPECT_EQ(events.Duration, 900u);
    EXPECT_EQ(events.GetExeChecksum(), 5u);
    EXPECT_EQ(events.CpuKind, 7u);
    EXPECT_TRUE(replay->Clip);
}

// An empty clip is attached to a saved replay by means of the old chunk 0x0C. The clip has no
// tracks of its own, so the one track found after loading must come from the replay's ghost.
TEST(ReplayRecord, AddsTheGhostsToTheClipsOfOldFiles)
{
    const CReplayRef replay = new CGameCtnReplayRecord;
    AddGhost(*replay, 500, 5);
    std::vector<u8> file = Save(*replay);
    const std::vector<u8> clip = MakeStoredObject(0x0309300C, { 9, 0x03079000, 0xFACADE01 });
    // Removes the end mark of the saved object. The appended chunk brings its own, so the result
    // is one object again.
    file.resize(file.size() - 4);
    file.insert(file.end(), clip.begin(), clip.end());
    const CReplayRef loaded = new CGameCtnReplayRecord;
    ASSERT_TRUE(Load(*loaded, file));
    EXPECT_EQ(loaded->Clip->Tracks.size(), 1u);
}

TEST(ReplayRecord, FindsTheBestGhostAndItsTime)
{
    const CReplayRef replay = new CGameCtnReplayRecord;
    AddGhost(*replay, kNone, 40);
    EXPECT_FALSE(replay->GetBestGhost());
    // No ghost has a result yet, so the time falls back to the duration, 40 samples of 100 ms.
    EXPECT_EQ(replay->GetBestTimeAndRespawns().Time, 4000u) << "its duration";
    AddGhost(*replay, 52000);
    CGameCtnGhost& best = AddGhost(*replay, 48000);
    EXPECT_EQ(replay->GetBestGhost(), &best);
    // kNone is the highest u32 and the first ghost still has it as its time. It stands for no
    // result, so 48000 is the lowest time that counts.
    EXPECT_EQ(replay->GetBestTimeAndRespawns().Time, 48000u);
    EXPECT_EQ(replay->GetDuration(), 4000u) << "ghosts without samples last no time";

    best.Result.StuntsScore = 7;
    // As a plain number kNone would beat the 7. The best score is a maximum, so ghosts without a
    // score have to be left out of it.
    replay->Ghosts[0]->Result.StuntsScore = kNone;
    EXPECT_EQ(replay->GetBestStuntsScore(), 7u);
    Save(*replay);
    EXPECT_EQ(replay->Ghosts[0]->Result.StuntsScore, kNone) << "also once it is saved";
    best.GhostFormat = 5;
    // One ghost now has format 5 and the others have 8. The latest of them is still 8, but there
    // is no common one.
    EXPECT_EQ(replay->GetReplayFormat(), 8u);
    EXPECT_EQ(replay->GetCommonGhostFormat(), kNone);
}

TEST(ReplayNames, ContainThePlayerTheMapAndTheTime)
{
    constexpr struct {
        u32 Version;
        const char* Name;
    } kVersions[] = {
        { 8, "SKr.8" }, { 10002, "QORr.3" }, { 9999, "Unknown" }, { 0, "Unknown" }, { kNone, "Unknown" }
    };
    for (const auto& [version, name] : kVersions) EXPECT_EQ(FormatReplayVersion(version), name);
    // The format alone does not decide. Format 9 is newer than the current 8 and is refused. The
    // old format 2 is refused for "Sennit" but accepted for "Moon".
    EXPECT_TRUE(IsPlayableReplayFormat(8, CMwId("Sennit")));
    EXPECT_FALSE(IsPlayableReplayFormat(9, CMwId("Sennit")));
    EXPECT_FALSE(IsPlayableReplayFormat(2, CMwId("Sennit")));
    EXPECT_TRUE(IsPlayableReplayFormat(2, CMwId("Moon")));

    const CReplayRef replay = new CGameCtnReplayRecord;
    // Without a map and ghosts there is nothing to name, and the prefix alone does not make a
    // name.
    EXPECT_EQ(BuildReplayName(*replay, { .Prefix = u"x" }), u"");
    replay->SetChallenge(NewMap("$f00Hill").Get());
    AddGhost(*replay, 83456).Driver.Nickname = u"$oAnn";
    // The style codes "$f00" and "$o" are left out. The time 83456 ms is 1 minute, 23 seconds and
    // 456 ms, and its last digit is cut off: rounding would give 46 instead of 45.
    EXPECT_EQ(BuildReplayName(*replay, { .WithPlayerName = true, .WithMapName = true }), u"Hill_Ann(01'23''45)");
    replay->GetChallenge()->MapName = u"Hill $$ace"; // in a name, "$$" stands for a dollar, and begins no colour
    EXPECT_EQ(BuildReplayName(*replay, { .WithMapName = true }), u"Hill $ace(01'23''45)");

    // The map takes 165 bytes and the nickname below 75. With the underscore, 11 bytes for the
    // time and 11 for the extension, that makes 263, which is 8 too many. At least three letters
    // of the map have to go, while the nickname stays whole.
    replay->GetChallenge()->MapName = CFastStringInt(55, u'\u5C71'); // each letter takes three bytes in UTF-8
    replay->Ghosts[0]->Driver.Nickname = CFastStringInt(25, u'\u5C71');
    const CFastStringInt name = BuildReplayName(*replay, { .WithPlayerName = true, .WithMapName = true });
    EXPECT_LE(ToUtf8(name + u".Replay.Kvz").size(), 255u);
    EXPECT_TRUE(name.ends_with(replay->Ghosts[0]->Driver.Nickname + u"(01'23''45)"));
    // Now the nickname alone needs 300 bytes, so it is shortened too. The time has to survive,
    // right behind a whole letter.
    replay->Ghosts[0]->Driver.Nickname = CFastStringInt(100, u'\u5C71');
    const CFastStringInt shortened = BuildReplayName(*replay, { .WithPlayerName = true, .WithMapName = true });
    EXPECT_LE(ToUtf8(shortened + u".Replay.Kvz").size(), 255u);
    EXPECT_TRUE(shortened.ends_with(u"\u5C71(01'23''45)"));
}

TEST(ReplayRecord, TheHeaderIsProperXml)
{
    const CReplayRef replay = new CGameCtnReplayRecord;
    // These characters would break an attribute if they were written as they are. The parsed title
    // must equal this one, so they have to be escaped on the way.
    replay->TitleId = CMwId("\"`<&");
    replay->SetChallenge(NewMap().Get());
    AddGhost(*replay, 1234).Events.Duration = 5;
    const std::vector<u8> chunk = HeaderChunk(*replay, 0x03093001);
    CXmlTree xml;
    // The text of the chunk stands behind a length of four bytes, which is not part of the XML.
    ASSERT_TRUE(xml.LoadFromMemory({ reinterpret_cast<const char*>(chunk.data()) + 4, chunk.size() - 4 }));
    const TiXmlElement& header = *xml.RootElement();
    EXPECT_STREQ(header.Attribute("title"), "\"`<&");
    EXPECT_STREQ(header.FirstChildElement("map")->Attribute("uid"), "Hill");
    EXPECT_STREQ(header.FirstChildElement("times")->Attribute("best"), "1234");
    // The ghost's respawns were never set, and the header shows that as -1.
    EXPECT_STREQ(header.FirstChildElement("times")->Attribute("respawns"), "-1");
    EXPECT_STREQ(header.FirstChildElement("times")->Attribute("validable"), "1");
    EXPECT_STREQ(header.FirstChildElement("checkpoints")->Attribute("onelap"), "3");
}

// The replay keeps the bytes of its map as they came, whatever they are: a map, an object of
// another class, or three bytes that are no object at all. The same replay loads the three images
// in turn, so a load also has to replace what the load before it left behind.
TEST(ReplayRecord, MapsStayAsTheyWereRead)
{
    const CReplayRef inner = new CGameCtnReplayRecord, loaded = new CGameCtnReplayRecord;
    const std::vector<u8> map = SaveFile(*NewMap()), other = SaveFile(*inner), nothing = { 1, 2, 3 };
    for (const auto& image : { map, other, nothing }) {
        std::vector<u8> file = MakeStoredObject(0x03093002, { u32(image.size()) });
        // The image goes behind its length and in front of the end mark, which is the last four
        // bytes.
        file.insert(file.end() - 4, image.begin(), image.end());
        ASSERT_TRUE(Load(*loaded, file));
        const auto isKept = [&] {
            const std::vector<u8> saved = SaveFile(*loaded, kSaveEmbedded);
            return std::ranges::search(saved, image).begin() != saved.end();
        };
        EXPECT_TRUE(isKept());
        // Just the first image gives a map. The other two load without an error, but GetChallenge
        // returns null for them.
        EXPECT_EQ(loaded->GetChallenge() != nullptr, image == map);
        if (CGameCtnChallenge* const shown = loaded->GetChallenge()) {
            // The shown map now differs from the image and is marked incomplete. Saving must then
            // write the bytes that were read, or whatever the map could not hold would be lost.
            shown->Comments = u"Something is missing";
            shown->MarkIncomplete();
        }
        EXPECT_TRUE(isKept()) << "also after it was asked for";
    }
}

TEST(ReplayRecord, ValidationCopyHasInputsButNoSamples)
{
    const CReplayRef replay = new CGameCtnReplayRecord;
    replay->SetChallenge(NewMap().Get());
    replay->GetChallenge()->ClipIntro = new CGameCtnMediaClip;
    // There is no ghost yet, and a copy needs exactly one.
    EXPECT_FALSE(replay->CreateValidationCopy());
    AddGhost(*replay, 100, 10).Events.Duration = 100;
    EXPECT_FALSE(replay->IsValidationReplay());
    const CReplayRef copy = replay->CreateValidationCopy();
    ASSERT_TRUE(copy);
    EXPECT_TRUE(copy->IsValidationReplay());
    // The copy does without the intro clip that the map of the replay has.
    EXPECT_FALSE(copy->GetChallenge()->ClipIntro);
    // The copy needs a ghost of its own. If both replays shared one, dropping its samples would
    // empty the original as well.
    EXPECT_EQ(replay->Ghosts[0]->GetSamples().GetCount(), 10u);
}

TEST(ReplayRecord, UnfinishedRacesUnderFiveSecondsAreNotSaved)
{
    const CReplayRef replay = new CGameCtnReplayRecord;
    // 49 samples last 4900 ms, just under the limit. The sample added below makes it 5000 ms,
    // which is enough.
    AddGhost(*replay, kNone, 49);
    EXPECT_TRUE(replay->IsNothingToSave());
    replay->SetChallenge(NewMap().Get());
    EXPECT_TRUE(replay->IsNothingToSave());
    replay->Ghosts[0]->EditSamples().Add(std::vector<u8>(4));
    EXPECT_FALSE(replay->IsNothingToSave());
}

// A player who joins late is seen from that time on.
TEST(NetGhostRecorder, SampleTimesCountFromTheStartOfTheReplay)
{
    const CReplayRef replay = new CGameCtnReplayRecord;
    CNetGhostRecorder recorder;
    recorder.Start(*replay);
    const std::vector<u8> state(4);
    CGameCtnGhost& ghost = AddGhost(*replay, kNone);
    recorder.AddGhost(3, ghost, 0, 12, 100);
    recorder.OnNetworkSample(5000, 3, state);
    EXPECT_EQ(ghost.GetSamples().GetCount(), 0u) << "not recording";
    replay->Ghosts.clear();
    replay->SetupRecording(nullptr, 10000);
    replay->Ghosts.push_back(&ghost);
    // With the start at 10000, the sample at 9000 is too early, and 42050 comes just 50 ms after
    // 42000. That leaves 42000 and 42100, which become 32000 and 32100 in the ghost.
    for (const u32 time : { 9000u, 42000u, 42050u, 42100u }) recorder.OnNetworkSample(time, 3, state);
    // No ghost was added for player 4, so this sample goes nowhere.
    recorder.OnNetworkSample(42300, 4, state);
    const SGhostSamples& samples = ghost.GetSamples();
    ASSERT_EQ(samples.GetCount(), 2u);
    EXPECT_EQ(samples.GetTime(0), 32000u);
    EXPECT_EQ(samples.GetTime(1), 32100u);
}

namespace {

struct ReplayFiles : testing::Test {
    ReplayFiles()
    {
        Files->OnRegistered();
        CreateUserFolders();
        // The maps from NewMap name "Moon" as their collection, so the catalog gets a chapter for
        // it.
        const CMwNodRef<CGameCtnChapter> chapter = CGameCtnChapter::CreateForCollectionId(CMwId("Moon"));
        chapter->CollectionFid = &Files->GetDataFolder()->AddFid(u"Moon.Collection.Kvz");
        Catalog->Chapters.push_back(chapter);
        CurrentGame().Catalog = Catalog.Get();
    }

    CSystemFid* Write(const char16_t* name, CGameCtnReplayRecord& replay)
    {
        const CFastStringInt path = Files.Disk.Path + u"user\\Replays\\" + name + u".Replay.Kvz";
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(path, replay));
        return Files->GetFidByPath(path);
    }
    // Writes a replay with one ghost that has inputs. A different `x` moves the only block, which
    // makes the map another one although its identifier is the same. A `sampleCount` of 0 gives a
    // validation replay.
    CSystemFid* WriteRun(const char16_t* name, u32 x, u32 sampleCount = 3, CGameCtnMediaClip* clip = nullptr)
    {
        const CReplayRef replay = new CGameCtnReplayRecord;
        const CMwNodRef<CGameCtnChallenge> map = NewMap();
        CGameCtnBlock& block = *map->Blocks.emplace_back(new CGameCtnBlock);
        block.Identifier.Id = CMwId("Road");
        block.Coord = { x, 1, 1 };
        replay->SetChallenge(map.Get());
        replay->Clip = clip;
        AddGhost(*replay, 100, sampleCount).Events.Duration = 100;
        return Write(name, *replay);
    }

    CInstallation Files;
    const CMwNodRef<CGameCtnCatalog> Catalog = new CGameCtnCatalog;
};

} // namespace

TEST_F(ReplayFiles, AreListedByTheirHeaders)
{
    const CReplayRef replay = new CGameCtnReplayRecord;
    replay->SetChallenge(NewMap().Get());
    // The author and the driver have different logins, so that a mix-up of the two shows.
    replay->Author.Login = "eve";
    SGhostDriver& driver = AddGhost(*replay, 48000).Driver;
    driver.Nickname = u"Ann";
    driver.Login = "ann";
    const CMwNodRef<CGameCtnReplayRecordInfo> info = new CGameCtnReplayRecordInfo;
    info->ReadFromFid(*Write(u"Run", *replay));
    EXPECT_EQ(info->Summary.Map, replay->GetChallenge()->Identifier);
    EXPECT_EQ(info->Summary.BestTime, 48000u);
    EXPECT_EQ(info->Summary.PlayerNickname, u"Ann");
    EXPECT_EQ(info->Summary.PlayerLogin, "ann");
    EXPECT_EQ(info->Author.Login, "eve");
}

TEST_F(ReplayFiles, CanBeMergedIfTheyHaveTheSameMap)
{
    CSystemFid* const first = WriteRun(u"A", 1);
    CSystemFid* const second = WriteRun(u"B", 1);
    CSystemFid* const elsewhere = WriteRun(u"C", 2);
    CSystemFid* const validation = WriteRun(u"D", 1, 0);
    CSystemFid* const empty = Write(u"E", *CReplayRef(new CGameCtnReplayRecord));
    Files.Disk.Write("user/Replays/F.Replay.Kvz", "KVZ");
    CSystemFid* const damaged = UserFolders().FindFid(kReplaysFolder, u"F.Replay.Kvz", true);
    // A ghost count of 0 means that merging has to fail with the given text. A single replay keeps
    // its inputs, hence the duration of 100, and may be a validation replay. Merging several drops
    // the inputs, hence 0.
    const struct {
        std::vector<CSystemFid*> Files;
        const char16_t* Error;
        u32 GhostCount = 0, EventsDuration = 0;
    } cases[] = {
        { {}, u"Could not load the replay." },
        { { damaged }, u"The file is damaged" },
        { { first }, u"", 1, 100 },
        { { validation }, u"", 1, 100 },
        { { empty, first, second }, u"", 2, 0 },
        { { first, validation }, u"Cannot merge validation replays." },
        { { first, elsewhere, second }, u"Selected maps are incompatible." },
        { { empty, empty }, u"Could not load the replay." },
    };
    for (const auto& [files, text, ghostCount, duration] : cases) {
        SCOPED_TRACE(&files - &cases[0].Files);
        const SMwNodResult<CGameCtnReplayRecord> replay = MergeReplays(files);
        EXPECT_EQ(replay.Why, text);
        ASSERT_EQ(bool(replay), ghostCount != 0);
        if (!replay) continue;
        EXPECT_EQ(replay->Ghosts.size(), ghostCount);
        // An empty replay adds neither a ghost nor a source file, so `empty`, `first` and `second`
        // give two of each.
        EXPECT_EQ(replay->SourceFiles.size(), ghostCount);
        for (const auto& ghost : replay->Ghosts) EXPECT_EQ(ghost->Events.Duration, duration);
    }
}

// Editors move the ghosts of a replay from `Ghosts` into its clip. MergeReplays has to find them there.
TEST_F(ReplayFiles, MergingAlsoFindsGhostsInsideClips)
{
    const auto writeCut = [this](const char16_t* name, u32 raceTime) {
        const CReplayRef replay = new CGameCtnReplayRecord;
        replay->SetChallenge(NewMap().Get());
        AddGhost(*replay, raceTime, 3);
        replay->Clip = new CGameCtnMediaClip;
        replay->Clip->AddGhosts(replay->Ghosts);
        // From here on just the clip holds the ghost, so the written file has none in `Ghosts`.
        replay->Ghosts.clear();
        return Write(name, *replay);
    };
    CSystemFid* const files[] = { writeCut(u"A", 500), writeCut(u"B", 400) };
    const CReplayRef one = MergeReplays(std::span(files, 1));
    ASSERT_TRUE(one && one->GetBestGhost());
    EXPECT_EQ(one->GetBestGhost()->Result.RaceTime, 500u);
    const CReplayRef both = MergeReplays(files);
    ASSERT_TRUE(both && both->Clip);
    EXPECT_EQ(both->Clip->CollectBlocksOfKind(ClassIdOf<CGameCtnMediaBlockGhost>).size(), 2u);
    EXPECT_EQ(both->GetBestGhost()->Result.RaceTime, 400u);
}

TEST_F(ReplayFiles, MergedClipHoldsTheGhostsOfAllReplays)
{
    const CMwNodRef<CGameCtnMediaBlockTime> time = new CGameCtnMediaBlockTime;
    time->OnCreate();
    CSystemFid* const plain = WriteRun(u"A", 1);
    CSystemFid* const cut = WriteRun(u"B", 1, 3, MakeClip(*time).Get());
    // The clip of `cut` holds a time block but no ghost. Both orders are tried, because the clip
    // may come from the first file or from a later one.
    for (const auto& files : { std::vector{ plain, cut }, { cut, plain } }) {
        const CReplayRef replay = MergeReplays(files);
        ASSERT_TRUE(replay && replay->Clip);
        EXPECT_EQ(replay->Clip->CollectBlocksOfKind(ClassIdOf<CGameCtnMediaBlockGhost>).size(), 2u);
    }
}
