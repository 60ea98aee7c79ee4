#include "core/text/encode.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/editor_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/chunks/game_stats.h"
#include "game/profile/chunks/stations.h"
#include "game/session/account/going_online.h"
#include "game/session/account/profile_chunks.h"
#include "game/session/tuning.h"
#include "net/socket/address.h"
#include "net/socket/sockets.h"
#include "tests/fixtures.h"
#include "tests/web_game.h"

namespace {

class GoingOnline : public CWebGame {
protected:
    // The queue has to be marked as required, because CheckMasterServerWaitingQueue otherwise
    // returns true without asking the server.
    GoingOnline()
    {
        App->Game.Dialogs = Dialogs.Get();
        App->Game.Profile = Profile.Get();
        Profile->Init();
        Profile->EnsureAccountSettings().IsQueueRequired = true;
    }
    const CMwNodRef<CGamePlayerProfile> Profile = new CGamePlayerProfile;
};

} // namespace

TEST_F(GoingOnline, TellsHowLongToWait)
{
    Client->WaitingTime = 150;
    Client->QueueMessage = u"Wait:";
    CMwRoutineOf<bool> waiting = WaitInMasterServerQueue(false);
    // Each number is the step added to the time before it, not the time since the start. After 0
    // ms, 150000 ms are left, which is shown as 151 seconds. The steps of 31000 and 29999 leave
    // 119000 and 89001, shown as 120 and 90 seconds. The last two leave 59001 and 500, shown as 60
    // seconds and 1 second.
    const std::pair<u32, const char*> times[] = { { 0, "Wait: 2 minutes 31 seconds" },
                                                  { 31000, "Wait: 2 minutes " },
                                                  { 29999, "Wait: 1 minute 30 seconds" },
                                                  { 30000, "Wait: 60 seconds" },
                                                  { 58501, "Wait: 1 second" } };
    for (const auto& [ms, text] : times) {
        Core->SetFixedStep(true, ms);
        Core->Frame();
        ASSERT_TRUE(waiting.Resume());
        EXPECT_EQ(GetMessage(), text);
    }
    // Only 500 ms are left, but the clock does not move again, so it is the button that ends the
    // waiting and makes the result false.
    Press("ButtonAbort");
    EXPECT_FALSE(waiting.Resume());
    EXPECT_FALSE(Dialogs->IsDialogShown());
}

TEST_F(GoingOnline, WaitsInTheQueueOfTheMasterServer)
{
    // Asks with a given answer from the server. Requests, messages and IsAdmitted are reset first,
    // so what is checked afterwards comes from this call alone.
    const auto check = [&](const char* answer, bool isSilent = false) {
        Server.Answers["GetWaitingParams"] = answer;
        Server.TakeRequestNames();
        Messages.clear();
        Client->IsAdmitted = false;
        return Run(CheckMasterServerWaitingQueue(isSilent, false), { "ButtonOk", "ButtonAbort" });
    };
    EXPECT_TRUE(check("<c/>"));
    EXPECT_TRUE(Client->IsAdmitted);
    // The dialog is cancelled during the 60 seconds, so the routine returns before it accepts the
    // parameters and IsAdmitted stays false.
    EXPECT_FALSE(check("<c><w>60</w></c>"));
    EXPECT_FALSE(Client->IsAdmitted);
    // A silent call has no dialog that could be cancelled. It waits out its second, and that sets
    // IsQueuePassed for the next check.
    EXPECT_TRUE(check("<c><w>1</w></c>", true));
    EXPECT_TRUE(Messages.empty());
    EXPECT_TRUE(check("<c><w>60</w></c>")) << "the player has waited before";
    EXPECT_TRUE(Server.TakeRequestNames().empty());
    // With the mark still set, the following call would return true without a request, and the
    // error would not be seen.
    Profile->AccountSettings->IsQueuePassed = false;
    EXPECT_FALSE(check("<e><v>7</v><m>Full</m></e>"));
    EXPECT_EQ(Messages, std::vector<std::string>{ "Could not connect: \nFull" });
    // A dedicated server gets no dialogs, so the same failure is reported by the result only.
    App->Game.IsDedicatedServer = true;
    Messages.clear();
    EXPECT_FALSE(check("<e><v>7</v></e>"));
    EXPECT_TRUE(Messages.empty());
    // Without a queue the routine returns before it asks, so the prepared error does no harm and
    // no request is recorded.
    g_GameNetTuning.HasSignInQueue = false;
    EXPECT_TRUE(check("<e><v>7</v></e>"));
    // The tuning is global and would otherwise stay changed for whatever runs later in the
    // process.
    g_GameNetTuning.HasSignInQueue = true;
    EXPECT_TRUE(Server.TakeRequestNames().empty());
}

TEST_F(GoingOnline, SilentConnectTriesABusyServerThreeTimes)
{
    const auto connect = [&](bool isSilent) {
        SGameMasterResult end;
        // The values are passed as arguments because a coroutine keeps copies of its parameters,
        // whereas captures would live in the lambda object, which is gone after this expression.
        Run([](bool silent, SGameMasterResult* out) -> CMwRoutine {
            *out = co_await MainLoop_InternetConnect(silent, "old");
        }(isSilent, &end));
        return end.Error;
    };
    Server.Answers["OpenSession"] = "<e><v>20</v></e>";
    EXPECT_EQ(connect(true), 20);
    // Error 20 means busy. Each attempt ends at OpenSession, so the request that would follow it
    // does not appear in the list.
    EXPECT_EQ(Server.TakeRequestNames(), std::vector<std::string>(3, "OpenSession"));
    EXPECT_FALSE(Client->IsConnected);
    // This answer opens no way in: the request itself succeeds, hence error 0, but admission is
    // refused. With dialogs the player gets one message and is kept offline.
    Server.Answers["OpenSession"] = "<c><x>1</x></c>";
    EXPECT_EQ(connect(false), 0);
    EXPECT_EQ(Messages.size(), 1u);
    EXPECT_TRUE(Client->MustStayOffline);
    Server.Answers.erase("OpenSession");
    EXPECT_EQ(connect(false), 0);
    EXPECT_TRUE(Client->IsConnected);
}

// A busy server is asked again after a pause, in which the player may cancel.
TEST_F(GoingOnline, WaitsForABusyServer)
{
    Server.Answers["OpenSession"] = "<e><v>20</v></e>";
    CMwRoutineOf<SGameMasterResult> connecting = MainLoop_InternetConnect(false, "");
    size_t attempts = 0;
    u32 frames = 0;
    // Runs until a second attempt is seen. The limit on frames makes a missing retry fail the test
    // instead of hanging it.
    for (; attempts < 2 && frames < 10000; ++frames) {
        ASSERT_TRUE(connecting.Resume());
        EXPECT_TRUE(GetMessage().starts_with("Connecting to ")) << GetMessage();
        Frame();
        attempts += Server.TakeRequestNames().size();
    }
    EXPECT_GE(frames, 500u); // 5 seconds, in frames of 10 ms
    // The button is pressed while the routine is still running and the last answer was the busy
    // one.
    FramesUntil([&] { return connecting.Resume() && Client->LastError == 20; });
    Press("ButtonAbort");
    FramesUntil([&] { return !connecting.Resume(); });
    EXPECT_FALSE(Dialogs->IsDialogShown()) << GetMessage();
}

TEST_F(GoingOnline, AbortLeavesNoDialogOrDownload)
{
    // One second of queue and a busy server lead the two routines through their waits: the queue
    // dialog in the first, the pause between attempts in the second.
    Server.Answers["GetWaitingParams"] = "<c><w>1</w></c>";
    Server.Answers["OpenSession"] = "<e><v>20</v></e>";
    // The outer lambda creates a fresh routine whenever it is called. The inner one drops the
    // result, which turns a routine with a value into a plain one; it captures nothing, so it may
    // be called as a temporary.
    AbortAtEachWait([] { return []() -> CMwRoutine { co_await CheckMasterServerWaitingQueue(false, false); }(); });
    AbortAtEachWait([] { return []() -> CMwRoutine { co_await MainLoop_InternetConnect(false, ""); }(); });
}

namespace {

class ProfileChunks : public GoingOnline {
protected:
    using CEditor = CGamePlayerProfileChunk_EditorSettings;

    ProfileChunks() { SetFeature(true); }
    // Sets the server's answer and fetches it at once, because the client only learns of the
    // change by asking for its parameters.
    void SetFeature(bool isOn)
    {
        Server.Answers["GetConnectionAndGameParams"] =
            isOn ? "<c><nv><i><n>OnlineProfileChunks</n><v>1</v></i></nv></c>" : "<c/>";
        Run([](CGameMasterServer& client) -> CMwRoutine {
            co_await client.GetMSConnectionAndGameParams(1000, 500);
        }(*Client));
    }
    // Puts the content of a chunk on the master server, and returns its entry in the server's list.
    SProfileChunkInfo Publish(CGamePlayerProfileChunk& chunk, u32 timeStamp)
    {
        chunk.IsOnlineSave = true;
        EXPECT_TRUE(chunk.SaveToBuffer());
        const std::string bytes(chunk.Buffer.begin(), chunk.Buffer.end());
        // The file starts with 8 bytes, of which the last four hold the size, lowest byte first. A
        // size of 0x1234 puts 0x34 and 0x12 at positions 4 and 5, and zeros after them.
        std::string frame(8, '\0');
        for (size_t i = 0; i < 4; ++i) frame[4 + i] = char(bytes.size() >> 8 * i);
        // The number of files so far keeps the paths of successive chunks apart.
        const std::string path = "/chunk" + std::to_string(Server.Files.size());
        Server.Files[path] = frame + bytes;
        // The checksum covers the content without the 8 bytes in front of it.
        const SSha256 digest = ComputeSha256(bytes);
        return { .ClassId = chunk.GetClassId(),
                 .ChunkName = chunk.ChunkName,
                 .GameName = chunk.GameName,
                 .Checksum = BytesToHex({ reinterpret_cast<const char*>(digest.data()), digest.size() }),
                 .TimeStamp = timeStamp,
                 .Url = GetUrl(path) };
    }
    void Synchronize(std::vector<SProfileChunkInfo> online)
    {
        Messages.clear();
        Run(SynchronizeProfileChunks(Profile, "T", std::move(online)));
    }
};

} // namespace

TEST_F(ProfileChunks, TheNewerCopyWins)
{
    const CMwNodRef<CEditor> online(new CEditor);
    online->GameName = "T";
    online->EditorSettingsName = "online";
    const SProfileChunkInfo info = Publish(*online, 100);
    SProfileChunkInfo damaged = info;
    // One changed bit is enough to make the downloaded content fail its check.
    damaged.Checksum[0] ^= 1;
    // The same checksum in capital letters has to count as equal.
    CFastString sameChecksum = info.Checksum;
    for (char& c : sameChecksum) c = char(std::toupper(c));
    // The published copy has time 100, and each row gives the state here before synchronising and
    // the outcome. With equal times the checksum decides whether there is a local change to keep.
    // A chunk that was never synchronised loses even with the later time 101, and a damaged
    // download leaves the local content in place.
    const struct {
        const char* What;
        bool IsSynchronized;
        u32 TimeStamp;
        CFastString Checksum;
        const SProfileChunkInfo& Info;
        const char* Name;
        bool IsStillSynchronized, IsModified;
    } cases[] = {
        { "newer here", true, 101, sameChecksum, info, "local", true, true },
        { "the same", true, 100, sameChecksum, info, "local", true, false },
        { "changed here", true, 100, "other", info, "local", true, true },
        { "newer there", true, 99, "other", info, "online", true, false },
        { "never synchronised", false, 101, "other", info, "online", true, false },
        { "damaged", true, 99, "other", damaged, "local", false, true },
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.What);
        // The cases share one chunk, so its fields are set anew after the former case has changed
        // them.
        auto& chunk = *Profile->Get<CEditor>({}, "T");
        chunk.EditorSettingsName = "local";
        chunk.IsSynchronizedFromMS = each.IsSynchronized;
        chunk.TimeStamp = each.TimeStamp;
        chunk.Checksum = each.Checksum;
        // Set in each case, so a false value afterwards shows that the synchronisation has cleared
        // it.
        chunk.IsModified = true;
        Synchronize({ each.Info });
        EXPECT_EQ(chunk.EditorSettingsName, each.Name);
        EXPECT_EQ(chunk.IsSynchronizedFromMS, each.IsStillSynchronized);
        EXPECT_EQ(chunk.IsModified, each.IsModified);
        // The player is told exactly when the chunk could not be synchronised, which is the
        // damaged case.
        EXPECT_EQ(Messages.size(), each.IsStillSynchronized ? 0u : 1u);
    }
    Synchronize({});
    EXPECT_TRUE(Profile->Get<CEditor>({}, "T")->IsModified) << "nobody has it but this machine";
    // An entry marked as deleted needs no checksum or address. It removes the chunk here, and the
    // next list that offers it brings it back.
    Synchronize({ { .ClassId = info.ClassId, .GameName = "T", .IsDeleted = true } });
    EXPECT_FALSE(Profile->FindChunk(info.ClassId, {}, "T"));
    Synchronize({ info });
    EXPECT_EQ(Profile->Get<CEditor>({}, "T")->EditorSettingsName, "online");
}

// Progress is not lost while the master server does not synchronise profiles.
TEST_F(ProfileChunks, ChangesWhileSynchronizationIsOffAreUploadedLater)
{
    CEditor& chunk = *Profile->Get<CEditor>({}, "T");
    chunk.EditorSettingsName = "before";
    const SProfileChunkInfo info = Publish(chunk, 100);
    // Both sides now agree on content and time, so a later difference can only come from the
    // change made here.
    chunk.SetFromMasterServer(info.Checksum, 100);
    SetFeature(false);
    Synchronize({});
    // IsModified is deliberately not touched: the change has to be noticed although nobody has
    // marked it.
    chunk.EditorSettingsName = "after";
    SetFeature(true);
    // The server still offers the old content with time 100. It must not overwrite the change,
    // which then has to be among the chunks to upload.
    Synchronize({ info });
    EXPECT_EQ(chunk.EditorSettingsName, "after");
    const auto upload = Profile->CollectChunksToUpload("T").Chunks;
    EXPECT_TRUE(std::ranges::any_of(upload, [&](const auto& each) { return each.Get() == &chunk; }));
}

TEST_F(ProfileChunks, ScoresThatWereNotSentAreKept)
{
    using CMaps = CGamePlayerProfileChunk_ChallengesScores;
    const auto map = [](const char* uid) { return SGameCtnIdentifier{ CMwId(uid), {}, {} }; };
    Profile->BindTitle("T");
    SGamePlayerMapScore* const own = Profile->GameScores->Maps.Get(map("own"));
    // An unsent result exists nowhere else, so no copy from the server may replace it.
    own->IsUnsent = true;
    own->Medal = 2;
    const CMwNodRef<CMaps> online(new CMaps);
    online->ChunkName = "0";
    online->GameName = "T";
    online->Records.resize(1);
    online->Records[0].Map = map("old");
    const SProfileChunkInfo info = Publish(*online, 100);
    SProfileChunkInfo damaged = info;
    // The text is 8 bytes long, which is only as much as the part in front of the content, so no
    // chunk can come out of it.
    Server.Files["/damaged"] = "no chunk";
    damaged.Url = GetUrl("/damaged");
    Synchronize({ damaged });
    EXPECT_TRUE(Profile->GameScores->Maps.Find(CMwId("own"))->IsUnsent);
    // The download works now, and both maps have to be there: the unsent one from here and the one
    // from the server.
    Synchronize({ info });
    ASSERT_TRUE(Profile->GameScores->Maps.Find(CMwId("own")));
    EXPECT_EQ(Profile->GameScores->Maps.Find(CMwId("own"))->Medal, 2u);
    EXPECT_TRUE(Profile->GameScores->Maps.Find(CMwId("old")));

    // Read in advance, since the deletion may replace or drop the object.
    const u32 kind = Profile->GameScores->GetClassId();
    Synchronize({ { .ClassId = kind, .GameName = "T", .IsDeleted = true } });
    ASSERT_TRUE(Profile->GameScores) << "results are still kept";
    EXPECT_TRUE(Profile->GameScores->Maps.Find(CMwId("own")));
}

TEST_F(ProfileChunks, StatsCountOnceIfTheAnswerToTheUploadWasLost)
{
    auto& maps = *Profile->Get<CGamePlayerProfileChunk_ChallengesStats>("0", "T");
    // Played is the total and Unsent the part of it that the server has not confirmed. Here all 3
    // resets are unconfirmed.
    maps.Records.push_back({ .Map = { CMwId("own"), {}, {} }, .Played = { .Resets = 3 }, .Unsent = { .Resets = 3 } });
    ASSERT_TRUE(maps.UpdateChecksum());
    const CMwNodRef<CGamePlayerProfileChunk_ChallengesStats> online(new CGamePlayerProfileChunk_ChallengesStats);
    online->ChunkName = "0";
    online->GameName = "T";
    // The server has the very same records, as after an upload that arrived.
    online->Records = maps.Records;
    Server.Web.TakeRequests();
    Synchronize({ Publish(*online, 100) });
    // The checksums match, so nothing is downloaded. The 3 resets become confirmed and are not
    // added again, which would give 6.
    EXPECT_TRUE(Server.Web.TakeRequests().empty()) << "it is here";
    EXPECT_EQ(maps.TimeStamp, 100u);
    EXPECT_FALSE(maps.IsModified);
    ASSERT_EQ(maps.Records.size(), 1u);
    EXPECT_EQ(maps.Records[0].Played.Resets, 3u);
    EXPECT_EQ(maps.Records[0].Unsent.Resets, 0u);

    // Now the player has played on after an upload whose answer was lost.
    maps.Records[0].Played.Resets = 5;
    maps.Records[0].Unsent.Resets = 2;
    ASSERT_TRUE(maps.UpdateChecksum());
    online->Records = maps.Records;
    // The server now holds a total of 5, and one more reset follows here. The result has to be 6,
    // the server's 5 and the one it lacks; adding all 3 unsent ones to the 5 would give 8.
    maps.Records[0].Played.Resets = 6;
    maps.Records[0].Unsent.Resets = 3;
    Synchronize({ Publish(*online, 200) });
    EXPECT_EQ(maps.Records[0].Played.Resets, 6u);
    EXPECT_TRUE(maps.IsModified) << "the rest is to be sent";
}

TEST_F(ProfileChunks, StatsCountOnceAfterSeveralLostAnswers)
{
    using FStats = CGamePlayerProfileChunk_ChallengesStats;
    const SGameCtnIdentifier map{ CMwId("own"), {}, {} };
    u32 played = 0;
    const auto play = [&](CGamePlayerProfile& profile) {
        profile.GameStats->Add({ .Map = map, .Played = { .Resets = 3 } });
        profile.RefreshScoresAndStats();
        played += 3;
    };
    const auto upload = [&] {
        Run([](CGameMasterServer& client, CGamePlayerProfile& profile) -> CMwRoutine {
            co_await AskMasterServer(client.UpdateOnlineProfile(profile, profile.CollectChunksToUpload("T"), 3));
        }(*Client, *Profile));
    };
    // The connection is closed on each upload, so the game never learns whether its data has
    // arrived.
    Server.Mischief["UpdateOnlineProfile"] = CStandInMasterServer::Closes;
    Profile->BindTitle("T");
    u32 timeStamp = 100;
    // The first round ends with 3 played and none unsent. The second uploads a total of 6, plays
    // on to 12 and keeps 6 unsent; the third uploads 15, plays on to 21 and again keeps 6.
    for (const bool hasPlayedOn : { false, true, true }) {
        SCOPED_TRACE(timeStamp);
        play(*Profile);
        upload();
        const FStats& maps = *Profile->GameStats->Maps.Chunks.at(0);
        const CMwNodRef<FStats> online(new FStats);
        online->ChunkName = maps.ChunkName;
        online->GameName = "T";
        // Copies what the first upload carried, before further play changes the records.
        online->Records = maps.Records;
        if (hasPlayedOn) {
            play(*Profile);
            // The first upload has arrived, and only its answer was lost. This second one does not arrive.
            upload();
            play(*Profile);
            // Saving and loading in between shows that the knowledge of what was sent survives a
            // restart. The title has to be bound again afterwards.
            ASSERT_TRUE(Load(*Profile, Save(*Profile)));
            Profile->BindTitle("T");
        }
        Server.Web.TakeRequests();
        Synchronize({ Publish(*online, ++timeStamp) });
        if (!hasPlayedOn) EXPECT_TRUE(Server.Web.TakeRequests().empty()) << "it is here";
        const SGamePlayerMapStats* const record = Profile->GameStats->Maps.Find(map.Id);
        ASSERT_TRUE(record);
        EXPECT_EQ(record->Played.Resets, played);
        EXPECT_EQ(record->Unsent.Resets, hasPlayedOn ? 6u : 0u);
        EXPECT_EQ(Profile->GameStats->Maps.Chunks[0]->TimeStamp, timeStamp);
    }
}

TEST_F(ProfileChunks, AreRemovedWhenTheirTitleIsReplaced)
{
    using CStations = CGamePlayerProfileChunk_DrovaSphereStations;
    const auto list = [&] {
        CFastString games;
        for (const auto& chunk : Profile->GetChunks())
            if (chunk->IsKindOf(ClassIdOf<CEditor>)) games += chunk->GameName + " ";
        return games;
    };
    for (const char* game : { "", "Kept", "Gone", "Replaced" }) Profile->Get<CEditor>({}, game)->TitleStationValue = 3;
    // Without a list of stations there is nothing to judge the chunks by, so the first cleaning
    // keeps them all.
    if (auto* const stations = Profile->FindChunk(ClassIdOf<CStations>, {}, {})) Profile->RemoveChunk(*stations);
    CleanTitleProfileChunks(*Profile);
    EXPECT_EQ(list(), "DrovaSphere Kept Gone Replaced ");
    CStations& stations = *Profile->Get<CStations>();
    // The last arguments are compared with the 3 stored in the chunks. "Kept" matches, "Replaced"
    // has 4 and loses its chunk, and "Gone" has no station at all, which is no proof of a
    // replacement.
    stations.AddStation(1, 2, CMwId("Kept"), {}, 3);
    stations.AddStation(2, 2, CMwId("Replaced"), {}, 4);
    CleanTitleProfileChunks(*Profile);
    EXPECT_EQ(list(), "DrovaSphere Kept Gone ") << "its pack may only be missing today";
}

TEST_F(ProfileChunks, AbortedDownloadsEnd)
{
    const CMwNodRef<CEditor> online(new CEditor);
    online->GameName = "T";
    const SProfileChunkInfo info = Publish(*online, 100);
    // Each call makes a new routine with its own list, so an aborted run leaves nothing behind for
    // the next.
    AbortAtEachWait([&] { return SynchronizeProfileChunks(Profile, "T", { info }); });
}

// The game waits only once for a server that does not answer, not again for each part of the profile. The missing parts
// are downloaded next time.
TEST_F(ProfileChunks, SilentServerIsWaitedForOnlyOnce)
{
    CNetTcpUnconnectedServerSocket silent;
    u16 port = 0;
    ASSERT_TRUE(silent.Open(true, &port, { kLoopbackAddress }));
    // The socket listens but nobody accepts or answers, so a connection can be made and the
    // request then gets no reply.
    silent.Listen(1);
    std::vector<SProfileChunkInfo> online;
    for (const char* const name : { "one", "two", "three" }) {
        const CMwNodRef<CEditor> chunk(new CEditor);
        chunk->GameName = "T";
        chunk->ChunkName = name;
        online.push_back(Publish(*chunk, 100));
        // The published files are not used: all three entries lead to the same silent port.
        online.back().Url = "http://127.0.0.1:" + std::to_string(port) + "/chunk";
    }
    const u32 start = Core->Timer.NowMs;
    Core->SetFixedStep(true, 100);
    Synchronize(online);
    // One wait takes about 30 seconds of game time, in steps of 100 ms. Waiting anew for each of
    // the three chunks would take about 90.
    EXPECT_NEAR(Core->Timer.NowMs - start, 30000, 2000);
    // The chunk exists but stays unsynchronised, which is what lets a later synchronisation fetch
    // it.
    EXPECT_FALSE(Profile->FindChunk(ClassIdOf<CEditor>, "three", "T")->IsSynchronizedFromMS);
}
