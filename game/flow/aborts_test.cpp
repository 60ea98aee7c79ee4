// Tests in which the player quits the game in the middle of a task. Nothing of the task may be left behind.
#include "control/lookup.h"
#include "game/clips/blocks/shoot.h"
#include "game/clips/cameras/camera_game.h"
#include "game/flow/bench/bench.h"
#include "game/flow/local_play.h"
#include "game/flow/replays.h"
#include "game/flow/slide_show.h"
#include "game/local_game.h"
#include "game/map/lists/replay_record_info.h"
#include "game/media_tracker/editor.h"
#include "game/menus/load_progress.h"
#include "game/players/player_info.h"
#include "game/profile/profile.h"
#include "game/replays/replay_record.h"
#include "game/session/network.h"
#include "game/user_folders.h"
#include "input/port.h"
#include "tests/local_play.h"
#include "tests/played_clip.h"
#include "tests/tiny_picture.h"

namespace {

// Stands in for the player: it answers the dialogs of the replay flow at once or after one frame,
// so that the tests need no input there.
class CReplayFlow : public CLoggingFlow {
public:
    using CLoggingFlow::CLoggingFlow;
    CMwRoutineOf<u32> DialogViewReplay() override
    {
        // This wait gives the tests a frame in which the dialog counts as open, and so a point at
        // which to end the task.
        co_await NextFrame();
        co_return Action;
    }
    CMwRoutineOf<bool> AskShootParams() override { co_return true; }
    // Takes one frame in place of the shooting, so the task for a video soon ends by itself.
    CMwRoutine ShootClip(CMwNodRef<CGameCtnMediaClip>) override { co_await NextFrame(); }
    u32 Action = kWatch;
};

// Prepares a game that stands in its menus, with a short replay, a picture and a list of replays
// among the user's files. Each test then starts one task and ends it at its waits.
struct Aborts : SLocalPlay {
    Aborts()
    {
        const CMwNodRef<CGameCtnReplayRecord> replay = new CGameCtnReplayRecord;
        replay->SetChallenge(Environment.NewMap().Get());
        const CMwNodRef<CGameCtnMediaBlockShoot> block = new CGameCtnMediaBlockShoot;
        block->SetEnd(0.3f);
        replay->Clip = MakeClip(*block);
        // this ghost is a part of the clip, as in replays that an editor has saved
        const CMwNodRef<CGameCtnGhost> ghost = new CGameCtnGhost;
        ghost->Driver.Vehicle = Environment.Decoration->Ident; // need not be a vehicle, but must exist
        ghost->EditSamples().Period = 100;
        for (u32 i = 0; i < 4; ++i) ghost->EditSamples().Add(std::vector<u8>(40));
        replay->Clip->AddGhosts({ &ghost, 1 });
        // The first copy serves the tests of replays and the bench, the second the slide show.
        for (const char16_t* const name : { u"Replays\\a.Replay.kvz", u"Slides\\a.Replay.kvz" })
            CSystemArchiveNod::SaveNodToFile(name, *replay, CSystemEngine::s_Instance->GetUserFolder());
        Files.Write("user/Slides/b.tga", TinyPicture());
        Files.Write("user/list.txt", "a.Replay.kvz\r\n");
        // With a fixed step, the number of frames that a task takes does not depend on the speed
        // of the machine. EndAtEachWait counts in frames.
        Core->SetFixedStep(true, 100);
        Edit({}, {});
        m_FormerFlow = Game->Flow; // kept alive, because the main loop has begun with this object
        Game->Flow = std::make_shared<CReplayFlow>(*Game);
        Frames(60); // the menus are shown by then
    }

    // Names everything that a task has left behind, or returns an empty text if there is nothing.
    // The frame rate and the keys are compared with what EndAtEachWait has set and noted, so the
    // result has a meaning only after that.
    std::string GetTraces() const
    {
        std::string traces;
        const auto note = [&](bool isThere, const char* what) { traces += isThere ? what : ""; };
        note(Game->GetChallenge(), "map ");
        note(bool(Game->GameScene), "scene ");
        note(bool(Game->Editor), "editor ");
        note(bool(Game->CurrentPlayground), "playground ");
        note(bool(Game->ClipViewer), "clip ");
        note(Game->BasicDialogs->IsDialogShown() || Game->BasicDialogs->KeepsAnsweredWaitMessages, "dialog ");
        note(!Game->ActiveMenus.empty(), "menu ");
        note(Game->LoadProgress->GetState() != CGameLoadProgress::EState::Idle, "load screen ");
        note(!Viewport.GetLayerSet().Cameras.empty() || !Viewport.GetLayerSet().Overlays.empty(), "picture ");
        note(Config->Display->MaxFps != 77, "frame rate ");
        // Having no action map is accepted; a map other than the one from before the task is not.
        note(Game->InputPort->CurrentActionMap && Game->InputPort->CurrentActionMap != m_Keys, "keys ");
        // Reports every player but the local one. The count below also notices when the local
        // player is missing or listed twice.
        for (const auto& player : Game->Network->PlayerInfos) note(player != Game->Network->LocalPlayer, "player ");
        note(Game->Network->PlayerInfos.size() != 1, "players ");
        return traces;
    }
    // Starts the routine again and again, and ends it after one frame, then after two, and so on. Nothing may be left
    // behind each time. `isEndless`: the routine never ends by itself.
    void EndAtEachWait(const std::function<CMwRoutine()>& start, bool isEndless = false)
    {
        // An endless routine would use up any number of rounds, so 25 must do. For the others, 300
        // is a limit at which the test fails if they have not ended by then.
        const u32 most = isEndless ? 25 : 300;
        m_Keys = Game->InputPort->CurrentActionMap;
        // An odd value that differs from a usual limit, so a task that sets its own and does not
        // put this one back is noticed.
        Config->Display->MaxFps = 77;
        // Traces from before the first start would otherwise be blamed on the task.
        ASSERT_EQ(GetTraces(), "");
        bool isOver = false;
        u32 count = 0;
        for (; !isOver && count < most; ++count) {
            CMwRoutine routine = start();
            // Round 0 resumes the routine once, round 1 twice. A routine that ends at its fifth
            // call of Resume is cut off after one to four calls, runs to its end in round 4, and
            // leaves `count` at 5.
            for (u32 frames = 0; frames <= count && !isOver; ++frames) {
                isOver = !routine.Resume();
                Frame();
            }
            // Drops the routine wherever it is waiting. No frame runs before the check below, so
            // the cleaning up must happen in the destructors and not in a later frame.
            routine = {};
            ASSERT_EQ(GetTraces(), "") << "after " << count;
        }
        // A routine must end by itself exactly if it is not endless. The next check makes sure
        // that it had more than three steps, as a task that gives up at once would leave no traces
        // either.
        EXPECT_NE(isOver, isEndless);
        EXPECT_GT(count, 3u);
    }
    const CTemporaryFolder& Files = Environment.Files.Disk;
    // Drops the result, as EndAtEachWait takes routines without one. The inner routine is a
    // parameter taken by value, so it lives in the frame of this one and ends together with it.
    static CMwRoutine Ignore(CMwRoutineOf<EMenuNext> routine) { co_await std::move(routine); }
    static CMwRoutine Ignore(CMwRoutineOf<bool> routine) { co_await std::move(routine); }

private:
    const SInputActionMap* m_Keys = nullptr;
    std::shared_ptr<CGameFlow> m_FormerFlow;
};

} // namespace

TEST_F(Aborts, EditorLeavesNothingBehind)
{
    const CMwNodRef<CGameCtnChallengeInfo> info = Menus->SelectedChallengeInfo;
    EndAtEachWait([&] {
        // Set again for each start, so that every round goes the same way: one test drive, then
        // out of the editor.
        Statuses = { EEditorStatus::Test, EEditorStatus::Quit };
        Game->LocalGame = { .Map = info, .Kind = kLocalEditor };
        return GameState_LocalLoop(*Game);
    });
}

TEST_F(Aborts, SplitScreenLeavesNothingBehind)
{
    Game->LocalGame.Kind = kLocalSplitScreen;
    // Each of the two seats gets a profile of its own.
    for (int i = 0; i < 2; ++i) {
        const CMwNodRef<CGamePlayerProfile> profile = new CGamePlayerProfile;
        profile->Init();
        Game->Flow->SplitScreen.ProfilesBySeat.push_back({ profile });
    }
    Game->Flow->Playlist = { Menus->SelectedChallengeInfo };
    EndAtEachWait([&] { return GameState_LocalLoop(*Game); });
}

TEST_F(Aborts, ReplaysLeaveNothingBehind)
{
    CSystemFid* const file = UserFolders().FindFid(kReplaysFolder, u"a.Replay.kvz");
    for (const u32 action :
         { CGameFlow::kWatch, CGameFlow::kWatchAsBench, CGameFlow::kEdit, CGameFlow::kSimpleEdit, CGameFlow::kVideo }) {
        // Names the action in the messages of all failures below.
        SCOPED_TRACE(action);
        static_cast<CReplayFlow&>(*Game->Flow).Action = action;
        const auto show = [&] {
            Menus->ChosenReplays = { &ReplayRecordInfos().GetOrCreateReplayInfo(*file, false) };
            return Ignore(OfferReplayActions(*Game));
        };
        EndAtEachWait(show, action != CGameFlow::kVideo); // only the video ends without an input of the player
        // GetTraces does not look at the current replay, so it is cleared here before the next
        // action.
        Game->CurrentReplay = {};
    }
}

// The simple editor opens a film with all its tracks if the first one is a track of game cameras. For any other film,
// the player is asked whether to begin a new one.
TEST_F(Aborts, SimpleEditorAsksUnlessTheFilmStartsWithAGameCamera)
{
    static_cast<CReplayFlow&>(*Game->Flow).Action = CGameFlow::kSimpleEdit;
    const CMwNodRef<CGameCtnReplayRecord> replay =
        LoadNodRefFromFid<CGameCtnReplayRecord>(*UserFolders().FindFid(kReplaysFolder, u"a.Replay.kvz"));
    // The tracks saved in a.Replay.kvz and the one for the camera, which is put in front of them
    // below. The editor must open them all.
    const size_t trackCount = replay->Clip->Tracks.size() + 1;
    const CMwNodRef<CGameCtnMediaBlockCameraGame> camera = new CGameCtnMediaBlockCameraGame;
    camera->EndTime = 0.3f;
    replay->Clip->Tracks.insert(replay->Clip->Tracks.begin(), MakeClip(*camera)->Tracks[0]);
    CSystemArchiveNod::SaveNodToFile(u"Replays\\b.Replay.kvz", *replay, CSystemEngine::s_Instance->GetUserFolder());
    for (const auto& [name, beginsWithCamera] : { std::pair(u"a.Replay.kvz", false), { u"b.Replay.kvz", true } }) {
        CSystemFid* const file = UserFolders().FindFid(kReplaysFolder, name);
        ASSERT_TRUE(file);
        Menus->ChosenReplays = { &ReplayRecordInfos().GetOrCreateReplayInfo(*file, false) };
        CMwRoutine run = Ignore(OfferReplayActions(*Game));
        ASSERT_TRUE(FramesUntil([&] {
            // The condition also drives the routine: it is resumed once for each check, until an
            // editor or a question shows up.
            run.Resume();
            return bool(Game->Editor) || Game->BasicDialogs->IsDialogShown();
        }));
        // Null if the question is shown instead, or if another kind of editor has opened.
        const auto* const editor = dynamic_cast<const CGameCtnZizuzUzeveda*>(Game->Editor.Nod());
        ASSERT_EQ(bool(editor), beginsWithCamera);
        if (editor) EXPECT_EQ(Game->CurrentReplay->Clip->Tracks.size(), trackCount);
        // The routine still waits in the editor or in the question. It is ended before the replay
        // is taken away.
        run = {};
        Game->CurrentReplay = {};
    }
}

TEST_F(Aborts, SlideShowLeavesNothingBehind)
{
    // Holds a replay and a picture, so the show is ended in slides of both kinds.
    CSystemFids* const folder = CSystemEngine::s_Instance->GetUserFolder()->GetFolderByPath(u"Slides\\");
    EndAtEachWait([&] { return Ignore(ShowSlides(*Game, { .Folder = folder, .DurationMs = 500, .FadeMs = 100 })); });
}

TEST_F(Aborts, BenchLeavesNothingBehind)
{
    Game->Flow->Bench.ReplayList = Files.Path + u"user\\list.txt";
    EndAtEachWait([&] {
        // The bench writes its results into this list, so each round needs a fresh one.
        Files.Write("user/list.txt", "// of today\r\n\r\na.Replay.kvz\r\na.Replay.kvz\r\n");
        return RunBench(*Game);
    });
    const std::string list = Files.Read("user/list.txt");
    // The last round ran to its end. The comment, the two replays and a line of results after each
    // make 1 + 2 + 2 = 5 lines; the empty line is gone.
    EXPECT_EQ(std::ranges::count(list, '\n'), 5) << list;
    EXPECT_TRUE(list.starts_with("// of today\r\na.Replay.kvz\r\n// [")) << list;
    EXPECT_TRUE(Files.Read("user/Bench/Bench000.txt").empty());
}
