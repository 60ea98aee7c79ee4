/*
 * Tests what the game does around a drive: it chooses the next map and the slides, computes and
 * names benchmark results, reads the options for joining a server, and saves and loads the best
 * run. Each test fills the application of the shared fixture with the maps, players and titles
 * that it needs, calls the function and looks at the result or at the files on the test disk.
 * Within a test, the steps build on each other: files, times and identifiers from earlier steps
 * decide what later ones expect, so their order matters.
 */
#include "core/gm/gm_random.h"
#include "core/log.h"
#include "game/application/flow.h"
#include "game/clips/replay_clip.h"
#include "game/editors/editor.h"
#include "game/flow/bench/bench.h"
#include "game/flow/local_play.h"
#include "game/flow/quick_save.h"
#include "game/flow/slide_show.h"
#include "game/flow/start_up.h"
#include "game/local_game.h"
#include "game/map/lists/challenge_info.h"
#include "game/players/player_info.h"
#include "game/playground/playground_basic.h"
#include "game/replays/replay_record.h"
#include "game/titles/title.h"
#include "tests/map_documents.h"
#include "tests/recording_viewport.h"
#include "tests/tiny_picture.h"

#include <set>

namespace {

// Captures the log for as long as a test runs, on top of the application and files that
// MapDocuments provides.
struct GameFlow : MapDocuments {
    const CLogCapture Quiet;
};

struct CSeat : CGamePlaygroundBasic {};

} // namespace

TEST_F(GameFlow, PlaylistsGoRoundInOrderOrAtRandom)
{
    CGameFlow& flow = *App->Flow;
    const auto next = [&](CGameFlow::SPlaylistPlace& place) {
        auto choice = flow.ChooseNextPlaylistChallenge(place);
        // Resumed once: the choice has to be made without waiting for a frame. It comes back
        // through `place`.
        choice.Resume();
        return s32(place.Index);
    };
    CGameFlow::SPlaylistPlace none;
    // An empty playlist has no next map, which reads as -1.
    EXPECT_EQ(next(none), -1);
    for (int i = 0; i < 3; ++i) flow.Playlist.push_back(new CGameCtnChallengeInfo);
    CGameFlow::SPlaylistPlace place;
    // After the last of the three maps, the first one follows again.
    for (const s32 expected : { 0, 1, 2, 0 }) EXPECT_EQ(next(place), expected);
    place.RepeatsMap = true;
    // The place was at 0 after the loop, and repeating keeps it there.
    EXPECT_EQ(next(place), 0);
    place.RepeatsMap = flow.IsPlaylistOrdered = false;
    std::set<s32> seen;
    // `former` begins at 0, because that is where the ordered part left the place. No random
    // choice may bring the same map twice in a row.
    for (s32 i = 0, former = 0; i < 50; ++i) {
        const s32 index = next(place);
        ASSERT_NE(index, former);
        seen.insert(former = index);
    }
    // With two maps left to choose from each time, 50 draws make it all but certain that all three
    // turn up.
    EXPECT_EQ(seen, (std::set{ 0, 1, 2 }));
}

TEST_F(GameFlow, FileNamesChooseAndOrderTheSlides)
{
    // Writes the pictures and returns the file names of the slides in their order, the replay of a
    // slide before its picture, each name followed by a space.
    const auto list = [this](const std::string& folder, std::initializer_list<const char*> names) {
        for (const char* name : names) Files.Disk.Write("user/" + folder + "/" + name, TinyPicture());
        std::string slides;
        for (const SGameSlide& slide :
             ListSlides(*CSystemEngine::s_Instance->GetUserFolder()->GetFolderByPath(Widen(folder + "\\"))))
            for (const auto& file : { slide.Replay, slide.Picture })
                if (file) slides += ToUtf8(file->FileName) + " ";
        return slides;
    };
    std::set<std::string> random;
    // Repeated 40 times, so that both results of the random choice turn up. Just one of the two
    // "#Rand" pictures is shown each time, after c.tga, and x#Fr.tga is left out.
    for (int i = 0; i < 40; ++i) random.insert(list("Some", { "a#Rand.tga", "b#Rand.tga", "c.tga", "x#Fr.tga" }));
    EXPECT_EQ(random, (std::set<std::string>{ "c.tga a#Rand.tga ", "c.tga b#Rand.tga " }));
    CSystemArchiveNod::SaveNodToFile(u"Others\\r.Replay.kvz", *CMwNodRef<CMwNod>(new CGameCtnReplayRecord),
                                     CSystemEngine::s_Instance->GetUserFolder());
    // R.tga has the name of the replay but for its case, and is listed with it. The picture
    // other.tga, which belongs to no replay, is not.
    EXPECT_EQ(list("Others", { "R.tga", "other.tga" }), "r.Replay.kvz R.tga ");
    // Both times lie 250 from an end of the slide, halfway through a fade of 500. The expected
    // value is 0.5 to the fourth power, where a linear fade would give 0.5.
    for (const u32 time : { 250u, 4750u }) EXPECT_FLOAT_EQ(GetSlideOpacity(time, 5000, 500), 0.0625f);
    EXPECT_EQ(GetSlideOpacity(2000, 5000, 500), 1);
    // Without a fade, the slide is fully visible from the start, and nothing may be divided by the
    // zero length.
    EXPECT_EQ(GetSlideOpacity(0, 5000, 0), 1);
}

TEST_F(GameFlow, BenchesComputeFrameRatesAndNumberTheirReports)
{
    std::vector<float> samples(900, 50.f);
    samples.insert(samples.end(), 100, 25.f);
    const SBenchFigures figures = ComputeBenchFigures(samples, 22);
    // 900 frames at 50 per second take 18 s and 100 frames at 25 take 4 s, together the 22 s
    // passed above. So the average is 1000 / 22 = 45.45, and not 47.5, the mean of the samples.
    EXPECT_NEAR(figures.Average, 45.4545f, 1e-3);
    // Measured from the average of 45.45: the root of 0.9 * 4.55² + 0.1 * 20.45², about 60.4.
    // Around the mean of 47.5 it would be 7.5.
    EXPECT_NEAR(figures.Deviation, 7.77f, 0.01);
    // The 100 slow samples are 10 percent of 1000. The limits fall from left to right, so at first
    // all samples lie below them, then the slow ones, then none.
    EXPECT_EQ(std::vector(std::begin(figures.SlowFramePercents), std::end(figures.SlowFramePercents)),
              (std::vector<float>{ 100, 100, 10, 10, 0, 0, 0 }));
    EXPECT_EQ(ComputeBenchFigures({}, 22).Average, 0);

    const CFastStringInt folder = Files.Disk.Path + u"bench\\";
    // The files of earlier passes stay, so the highest number counts: Benchxyz.txt has none and
    // leaves the result at 008. Numbers have at least three digits and go on past 999.
    for (const auto& [file, next] : { std::pair("Bench007.txt", u"Bench008.txt"),
                                      { "Benchxyz.txt", u"Bench008.txt" },
                                      { "Bench012.txt", u"Bench013.txt" },
                                      { "Bench1000.txt", u"Bench1001.txt" } }) {
        Files.Disk.Write(std::string("bench/") + file, "");
        EXPECT_EQ(MakeBenchReportName(folder), next);
    }
}

TEST_F(GameFlow, CommandLineOptionsChooseTheServerAndTheTeam)
{
    // Joining wins over spectating when both are given, the team is read regardless of case, an
    // unknown team changes nothing, "disabled" turns the local network off, and the join password
    // is taken rather than the server password.
    const struct {
        std::vector<CSystemCommandLine::SOption> Options;
        const char* Request; // what the program must ask for: role, server, password, local network
        u32 Team;
    } cases[] = {
        { {}, "", 1 },
        { { { "/join", u"x" }, { "/spectate", u"y" }, { "/team", u"RED" } }, "1 x  0", 2 },
        { { { "/spectate", u"y" }, { "/lan", u"" }, { "/team", u"green" } }, "2 y  1", 1 },
        { { { "/join", u"x" }, { "/lan", u"disabled" }, { "/joinpassword", u"a" }, { "/serverpassword", u"b" } },
          "1 x a 0",
          1 },
    };
    const CMwNodRef<CGamePlayerInfo> player = new CGamePlayerInfo;
    App->Game.LocalPlayer = player.Get();
    for (const auto& [options, request, team] : cases) {
        // Actions and team are reset for each case, so that nothing is left over from the one
        // before.
        App->PendingDrovaCodeActions.clear();
        App->CommandLine.Options = options;
        player->PlaygroundTeamRequested = 1;
        ReadJoinAndOpenOptions(*App);
        std::string queued;
        // Joins all the queued actions, so that an unexpected second one would show as well.
        for (const SGamePendingAction& each : App->PendingDrovaCodeActions)
            queued += std::to_string(u32(each.Server.Role)) + " " + each.Server.Server + " " + each.Server.Password +
                      " " + std::to_string(each.Server.IsLan);
        EXPECT_EQ(queued, request);
        EXPECT_EQ(player->PlaygroundTeamRequested, team);
    }
}

TEST_F(GameFlow, TheBestRunOnAMapIsSavedAndLoadedAgain)
{
    const CMwNodRef<CGameCtnChallenge> map = NewMap();
    map->MapName = u"Oasis";
    map->CreateUid();
    App->SetChallenge(map.Get());
    const CMwNodRef<CGameDrovaTitle> title = new CGameDrovaTitle;
    title->Id = CMwId("Race");
    App->Game.Title = title.Get();
    Profile->ProfileName = "Ann";
    const CMwNodRef<CGamePlayerInfo> player = new CGamePlayerInfo;
    player->SetLogin("ann");
    App->Game.LocalPlayer = player.Get();
    const CMwNodRef<CSeat> playground = new CSeat;
    App->CurrentPlayground.SetNod(playground.Get());
    playground->ReplayRecord = new CGameCtnReplayRecord;
    // The first ghost has no login. The second bears the player's login, and its time is the one
    // expected from each load.
    playground->ReplayRecord->Ghosts = { new CGameCtnGhost, new CGameCtnGhost };
    playground->ReplayRecord->Ghosts[1]->Driver.Login = "ann";
    playground->ReplayRecord->Ghosts[1]->Result.RaceTime = 1234;
    playground->ReplayRecord->Ghosts[1]->Driver.Vehicle = Car->Ident;
    // This is the same ghost and no copy, so the times set below change here too.
    map->ChallengeParameters->RaceValidateGhost = playground->ReplayRecord->Ghosts[1];

    // Returns 0 if no run is found. `buttons` are those to press in the messages that are expected
    // meanwhile.
    const auto load = [&](std::vector<const char*> buttons = {}) {
        const auto ghost = Run(QuickLoadPlayerBestGhost(*App), std::move(buttons));
        return ghost ? ghost->Result.RaceTime : 0;
    };
    const auto save = [&](bool isAskedFor = true) {
        // The lambda takes its values as parameters, which a coroutine keeps in its own frame,
        // whereas captures would live in the lambda. The list holds one "ButtonOk" if the save was
        // asked for, and is empty otherwise.
        Run(
            [](CGameCtnApp& app, bool isAskedFor) -> CMwRoutineOf<bool> {
                co_await QuickSavePlayerBestGhost(app, false, isAskedFor);
                co_return true;
            }(*App, isAskedFor),
            std::vector<const char*>(isAskedFor, "ButtonOk"));
    };
    // Nothing is saved yet, and the ghost that validates the map does not count as a saved run.
    EXPECT_EQ(load(), 0u);
    save();
    EXPECT_FALSE(Files.Disk.Read("user/Replays/Autosaves/Ann_Oasis.Replay.kvz").empty());
    EXPECT_EQ(load(), 1234u);
    title->Id = CMwId("Other");
    EXPECT_EQ(load(), 0u) << "it was driven with other cars";
    title->Id = CMwId("Race");
    // A run over another number of laps does not count. The number is put back afterwards for the
    // next steps.
    ++map->NbLaps;
    EXPECT_EQ(load(), 0u);
    --map->NbLaps;

    // Slower than the saved 1234, so a save that nobody asked for must leave the file alone.
    playground->ReplayRecord->Ghosts[1]->Result.RaceTime = 1500;
    save(false);
    EXPECT_EQ(load(), 1234u) << "the better one";
    playground->ReplayRecord->Ghosts[1]->Result.RaceTime = 900;
    // With an editor present, the quicker time of 900 must not be saved by itself.
    App->Editor = new CGameCtnEditor;
    save(false);
    App->Editor = {};
    EXPECT_EQ(load(), 1234u) << "a test drive may begin just before the finish";
    // The same 900 without an editor. The saved run still stays, because the player had asked for
    // it.
    save(false);
    EXPECT_EQ(load(), 1234u) << "only the player replaces a saved solution";

    const CMwId former = map->Identifier.Id;
    map->CreateUid(); // with a new id, this is another map of the same name
    const CMwId second = map->Identifier.Id;
    EXPECT_EQ(load(), 0u);
    playground->ReplayRecord->Ghosts[1]->Result.RaceTime = 2000;
    save();
    EXPECT_EQ(load(), 2000u);
    // Back to the first map: the run of its namesake has not replaced its own.
    map->Identifier.Id = former;
    EXPECT_EQ(load(), 1234u);
    // 1500 is slower than 1234, yet a save on request replaces it.
    playground->ReplayRecord->Ghosts[1]->Result.RaceTime = 1500;
    save();
    EXPECT_EQ(load(), 1500u) << "the player has asked for it";

    map->Identifier.Id = second;
    CSystemFid* const file = UserFolders().FindFid(kReplaysFolder, u"Autosaves\\Ann_Oasis 2.Replay.kvz");
    const auto film = LoadNodRefFromFid<CGameCtnReplayRecord>(*file);
    film->Ghosts[0]->Result.RaceTime = 1500;
    // Two samples, at the start and at the finish, give the ghost a length of 1500 for the clip.
    for (const u32 time : { 0, 1500 }) film->Ghosts[0]->EditSamples().Add(std::vector<u8>(4), time);
    film->Clip = GetReplayClip(*film, { .WithCamera = true });
    // Has to follow GetReplayClip, which reads the ghosts. Afterwards the run is found in the clip
    // alone.
    film->Ghosts.clear();
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(*file, *film, kSaveWithoutEditorData));
    // Unlinks the object in memory, so that the next load has to read the file.
    file->UnlinkNod();
    EXPECT_EQ(load(), 1500u) << "the player has saved a film there";
    CSystemFid& named = *UserFolders().FindFid(kReplaysFolder, u"Autosaves\\Ann_Oasis in the snow.Replay.kvz", true);
    // The player has chosen the name of this file. So the game must neither load a run from it nor replace it, although
    // it lies among the runs that the game has saved.
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(named, *film, kSaveWithoutEditorData));
    named.UnlinkNod();

    const CMwNodRef<CGameCtnReplayRecord> mixed = new CGameCtnReplayRecord;
    mixed->SetChallenge(map.Get());
    mixed->Ghosts = playground->ReplayRecord->Ghosts;
    // The first ghost now has another format than the second. The load must show a message, closed
    // by "ButtonOk", and return no run. A result of 1500 would mean that the file named by the
    // player had been read.
    mixed->Ghosts[0]->GhostFormat = 3;
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(*file, *mixed, kSaveWithoutEditorData));
    file->UnlinkNod();
    EXPECT_EQ(load({ "ButtonOk" }), 0u) << "of several programs";

    // Leaves a gap at the first name, while "Ann_Oasis 2" is still there.
    std::filesystem::remove(Files.Disk.Host / "user/Replays/Autosaves/Ann_Oasis.Replay.kvz");
    playground->ReplayRecord->Ghosts[1]->Result.RaceTime = 1800;
    save();
    EXPECT_EQ(load(), 1800u) << "also when a file before it was deleted";
    title->Id = CMwId("Other");
    playground->ReplayRecord->Ghosts[1]->Result.RaceTime = 900;
    // Under the other title, 900 is saved without a request, beside the 1800 and not in its place.
    // Each title then loads its own run.
    save(false);
    EXPECT_EQ(load(), 900u);
    title->Id = CMwId("Race");
    EXPECT_EQ(load(), 1800u) << "the cars of the other title are quicker";
    // The same ghost is saved again in the loop below, which expects 1800.
    playground->ReplayRecord->Ghosts[1]->Result.RaceTime = 1800;

    // The name of the file is shortened, because disks take names of at most 255 bytes.
    for (const CFastStringInt& name : { CFastStringInt(100, u'\u4e2d'), CFastStringInt(300, u'x') }) {
        map->MapName = name;
        // Saves twice, so that the shortened name must also work when its file exists already.
        for (int i = 0; i < 2; ++i) save();
        EXPECT_EQ(load(), 1800u);
    }
    App->CurrentPlayground = {};
}

// The measured speed of the graphics adapter is saved, because the game chooses its graphics settings by it.
TEST_F(GameFlow, BenchesSaveTheSpeedOfTheGraphicsAdapter)
{
    // The adapter is a global that other tests see too, so it is copied here and put back at the
    // end.
    const SGraphicsAdapter before = GraphicsAdapter;
    GraphicsAdapter.VendorId = GraphicsAdapter.DeviceId = 0x10DE;
    GraphicsAdapter.HasSpeeds = true;
    CRecordingViewport viewport;
    // The third measurement is the one looked for in the file below, written with two decimals as
    // 2.10.
    viewport.NextMeasurements = { 1, 2, 2.1f };
    App->Viewport = &viewport;
    RunBench(*App).Resume();
    EXPECT_NE(Files.Disk.Read("user/Config/GfxDevicePerfs.txt").find(" 2.10 "), std::string::npos);
    // The viewport lives on the stack of this test, so the application must let go of it first.
    App->Viewport = nullptr;
    GraphicsAdapter = before;
}
