/*
 * Runs a scripted game frame by frame to test playing and editing on this machine. The tests of
 * whole sessions hand over the results that the editor reports one after the other, let frames
 * pass, and compare `Flow->States`, the log of the states entered, with the expected sequence. In
 * that log 2 is the main menu, 6 the editor and 7 a trial drive. The remaining tests open a game,
 * set fields of `Game` and `Flow` by hand, and call a single function or object directly, such as
 * `GetModeScriptName` or `CLocalPlayers`.
 */
#include "control/entry.h"
#include "control/label.h"
#include "control/lookup.h"
#include "core/stream.h"
#include "game/flow/local_players.h"
#include "game/flow/mode_play.h"
#include "game/local_game.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/replay_record_info.h"
#include "game/players/player_info.h"
#include "game/profile/profile.h"
#include "game/replays/race_ghost.h"
#include "game/replays/replay_record.h"
#include "game/session/network.h"
#include "input/port.h"
#include "tests/fixtures.h"
#include "tests/local_play.h"
#include "tests/members.h"
#include "tests/tiny_picture.h"

namespace {

struct LocalPlay : SLocalPlay {
    // Returns the messages that are shown until `isDone`, and answers each with "Ok".
    template <class F> std::string ReadUntil(F isDone)
    {
        std::string said;
        const CGameDialogs& dialogs = *Game->BasicDialogs;
        // The dialog is answered before `isDone` is asked, so a message that is open when the
        // condition comes true is still recorded.
        EXPECT_TRUE(FramesUntil([&] {
            if (dialogs.IsDialogShown()) {
                CGameMenuFrame* const frame = dialogs.Dialogs->GetCurrentFrame();
                said += ToUtf8(FindNamed<CControlLabel>(frame, "LabelMessage")->GetText());
                FindControlByName(frame, "ButtonOk")->OnAction();
            }
            return isDone();
        })) << Lines.Text;
        return said;
    }
};

} // namespace

TEST_F(LocalPlay, AMapIsEditedAndTried)
{
    Edit({ EEditorStatus::Test, EEditorStatus::Quit });
    Play(1000);
    // In the middle, 6 7 6 is the editor, the trial and the editor again. There the second status,
    // `Quit`, ends the session, and 12 2 leads back to the main menu.
    EXPECT_EQ(Flow->States, "0 1 2 5 5 6 7 6 12 2") << Lines.Text;
    ASSERT_TRUE(Game->Game.Profile);
    EXPECT_EQ(Game->Game.Profile->TotalPlayTime, 1u);
    EXPECT_FALSE(Game->GetChallenge() || Game->GameScene || Game->Editor || Game->CurrentPlayground);
}

// After a trial drive, the map comes back to the editor with its undo steps, whether it was saved or not.
TEST_F(LocalPlay, AMapComesBackFromItsTrialToItsEditor)
{
    Edit({ EEditorStatus::Test });
    ASSERT_TRUE(FramesUntil([&] { return bool(Game->Editor) && Game->GetChallenge(); })) << Lines.Text;
    const CMwNodRef<CGameCtnChallenge> map = Game->GetChallenge();
    const CMwNodRef<CMwNod> editor = Game->Editor.Nod();
    for (const bool isModified : { true, false }) {
        map->IsModified = isModified;
        // The first round uses the `Test` given to `Edit` above. It is spent by then, so the
        // second round needs a new one.
        if (!isModified) Statuses = { EEditorStatus::Test };
        // After the first round the log already ends with "7 6". Without the comparison with
        // `former`, the second round would count as finished before its trial began.
        const std::string former = Flow->States;
        const auto isBack = [&] { return Flow->States != former && Flow->States.ends_with("7 6"); };
        ASSERT_TRUE(FramesUntil(isBack)) << Flow->States;
        Frames(3);
        // The same editor object must come back, not an equal one, because a newly made editor
        // would have no undo steps.
        EXPECT_TRUE(Game->Editor.Nod() == editor.Get() && Game->GetChallenge() == map);
    }
    Statuses = { EEditorStatus::Quit };
    Play();
    EXPECT_EQ(Flow->States, "0 1 2 5 5 6 7 6 7 6 12 2");
}

// The intro waits until the game has looked through its blocks, maps and replays, because a slide of the intro can be a
// replay, whose map needs the blocks.
TEST_F(LocalPlay, TheIntroComesOnceThereIsContent)
{
    // With the list emptied here, whatever it holds when the intro begins was found during this
    // start.
    ReplayRecordInfos().DeleteAll();
    Environment.Files.Disk.Write("app/GameData/IntroSlides/a.tga", TinyPicture());
    Edit({}, {});
    const auto isIntro = [this] {
        // The intro hides the mouse, which serves here as the sign that it is running.
        return Member<EMouseVisibility>(*Game->InputPort, "MouseVisibility") == EMouseVisibility::ForceHide;
    };
    ASSERT_TRUE(FramesUntil(isIntro)) << Lines.Text;
    EXPECT_FALSE(ReplayRecordInfos().GetInfos().empty()) << "at least folders";
    // The intro comes before the first visit to the menus, so the count must still be zero.
    EXPECT_EQ(Menus->VisitCount, 0u);
    ASSERT_TRUE(FramesUntil([&] { return Menus->VisitCount > 0; }));
    EXPECT_FALSE(isIntro());
}

TEST_F(LocalPlay, PackedMapsAreNotEdited)
{
    // Serves the bytes of a map from memory. `GetFidWithBytes` returns null, so the map has no
    // file of its own that holds its bytes.
    class CPacked : public CSystemLoader {
    public:
        explicit CPacked(const std::string& bytes) : m_Bytes(bytes.begin(), bytes.end()) {}
        u64 GetSize() const override { return m_Bytes.size(); }
        std::unique_ptr<CClassicBuffer> Open() const override
        {
            return std::make_unique<CClassicBufferMemory>(m_Bytes);
        }
        CSystemFid* GetFidWithBytes() const override { return nullptr; }

    private:
        const std::vector<u8> m_Bytes;
    };
    Edit({});
    // The loader hands out the same bytes as the file on the disk, so the map itself stays
    // loadable and only its origin differs.
    UserFolders()
        .FindFid(kMapsFolder, u"Oasis.Map.Kvz")
        ->SetLoader(std::make_unique<CPacked>(Environment.Files.Disk.Read("user/Maps/Oasis.Map.Kvz")));
    // The second visit to the menus means that the attempt to edit is over.
    EXPECT_EQ(ReadUntil([&] { return Menus->VisitCount == 2; }), "You cannot edit a packed map.");
    // There is no 6 in the log: the editor was never entered.
    EXPECT_EQ(Flow->States, "0 1 2 5 5 12 2");
}

TEST_F(LocalPlay, PlayTimeIsCountedWhenThePlayerQuitsTheGame)
{
    Edit({ EEditorStatus::Test });
    ASSERT_TRUE(FramesUntil([&] { return bool(Game->CurrentPlayground); })) << Lines.Text;
    Frames(150);
    // The time is added when the trial ends, not while it runs, so it is still zero after 150
    // frames.
    EXPECT_EQ(Game->Game.Profile->TotalPlayTime, 0u);
    Game->TerminateGame();
    // `TerminateGame` only asks for the end. The trial is left, and its time counted, during the
    // frames that follow.
    Frames(10);
    EXPECT_EQ(Game->Game.Profile->TotalPlayTime, 1u);
}

TEST_F(LocalPlay, MayEndAtAnyFrame)
{
    // Shuts the game down after 0, 23, 46 and more frames, each time in a new session, until a
    // session gets as far as its second visit to the menus. That last session is checked as well.
    for (u32 frames = 0, hasEnded = 0; !hasEnded; frames += 23) {
        Edit({ EEditorStatus::Test, EEditorStatus::Quit });
        Frames(frames);
        hasEnded = Menus->VisitCount == 2;
        Game->Shutdown();
        ASSERT_FALSE(Game->GetChallenge() || Game->GameScene || Game->Editor || Game->CurrentPlayground) << frames;
        ASSERT_FALSE(Game->BasicDialogs->IsDialogShown() || !Game->ActiveMenus.empty()) << frames;
        ASSERT_TRUE(Viewport.GetLayerSet().Cameras.empty()) << frames;
    }
}

TEST_F(LocalPlay, TheModeScriptDependsOnGameKindAndCampaign)
{
    Open({});
    const CMwNodRef<CGameCtnCampaign> campaign = new CGameCtnCampaign;
    Game->SoloModeScriptName = u"Solo";
    // Each case has a campaign, and an empty `OfCampaign` means that it names no script. A local
    // map then falls back to "Solo", while "Cup" takes precedence over it. The editor and replays
    // get no script even if the campaign names one, and the server mode takes the network's script
    // instead of "Cup".
    const struct {
        ELocalGame Kind;
        const char16_t *OfCampaign, *Name;
    } cases[] = { { kLocalMap, u"", u"Solo" },          { kLocalMap, u"Cup", u"Cup" },
                  { kLocalGhost, u"Cup", u"Cup" },      { kLocalEditor, u"Cup", u"" },
                  { kLocalReplay, u"Cup", u"" },        { kLocalHotSeat, u"", u"" },
                  { kLocalServerMode, u"Cup", u"Net" }, { kLocalSplitScreen, u"", u"SKSplitScreen_Competition" } };
    Flow->NetworkModeScriptName = u"Net";
    for (const auto& [kind, ofCampaign, name] : cases) {
        Game->LocalGame = { .Campaign = campaign, .Kind = kind };
        campaign->ModeScriptName = ofCampaign;
        EXPECT_EQ(GetModeScriptName(*Game), name) << kind;
    }
    // `LocalGame` still holds the last case, the split screen, so only the mode changes here.
    Flow->SplitScreen.Mode = CGameFlow::SSplitScreen::kPartyMode;
    EXPECT_EQ(GetModeScriptName(*Game), u"SKSplitScreen_Party");
}

TEST_F(LocalPlay, SplitScreenPlayersAreListedWhileTheyPlay)
{
    Open({});
    Play();
    const auto list = [this] {
        std::string players;
        for (const auto& player : Game->Network->PlayerInfos)
            players += player == Game->Network->LocalPlayer
                           ? "local "
                           : player->GetLogin() + ":" + std::to_string(player->GetPlayerId()) + " ";
        return players;
    };
    Game->LocalGame.Kind = kLocalSplitScreen;
    // A single profile is no split screen, so the usual player stays. Three profiles replace that
    // player with three others, whose ids count up from 100.
    for (const auto& [count, players] :
         { std::pair(1, "local "), { 3, "*splitscreen_0*:100 *splitscreen_1*:101 *splitscreen_2*:102 " } }) {
        // Two seats, each with an empty entry that must not become a player. This also drops the
        // profiles of the round before.
        Flow->SplitScreen.ProfilesBySeat.assign(2, { nullptr });
        for (int i = 0; i < count; ++i) {
            const CMwNodRef<CGamePlayerProfile> profile = new CGamePlayerProfile;
            profile->Init();
            // With three profiles, seat 0 gets the first and the third, seat 1 the second. Players
            // are numbered seat by seat, so the third profile becomes "*splitscreen_1*".
            Flow->SplitScreen.ProfilesBySeat[i % 2].push_back(profile);
        }
        {
            // The players exist only inside this block. At its end the destructor puts the usual
            // player back, which the check after it relies on.
            const CLocalPlayers shared(*Game);
            EXPECT_EQ(list(), players);
        }
        EXPECT_EQ(list(), "local ");
    }
}

// The dialog estimates from the length of the replay how long the computer will need to make the video.
TEST_F(LocalPlay, TheVideoDialogTellsHowLongTheWorkTakes)
{
    Open({});
    const CMwNodRef<CGameCtnGhost> ghost = new CGameCtnGhost;
    ghost->EditSamples().Period = 100;
    // The number of samples and their period give the ghost, and with it the replay, its length.
    for (u32 i = 0; i < 100; ++i) ghost->EditSamples().Add(std::vector<u8>(40));
    Game->CurrentReplay = new CGameCtnReplayRecord;
    Game->CurrentReplay->Ghosts = { ghost };
    Menus->Dialogs = NewMenu("FrameDialogShootVideo: Entry EntryEstimatedTime, Button ButtonOk");
    auto asking = Game->Flow->AskShootParams();
    // The first `Resume` runs the routine up to its first wait. It returns true because the dialog
    // is still open, and `asking` has to stay alive while the text is read.
    ASSERT_TRUE(asking.Resume());
    Frames(2);
    CGameMenuFrame* const frame = Menus->Dialogs->GetCurrentFrame();
    EXPECT_EQ(FindNamed<CControlEntry>(frame, "EntryEstimatedTime")->GetText(), u"00:00:20") << "60 frames a second";
}

// `Replays` is a list of file names, separated by ";". Each replay becomes a video.
TEST_F(LocalPlay, TheGameQuitsAfterMakingVideosOfReplays)
{
    // Stands in for the dialog and for the work on the video: it accepts the settings at once, and
    // logs whether a map was loaded when a clip was to be shot.
    class CShootingFlow : public CLoggingFlow {
    public:
        using CLoggingFlow::CLoggingFlow;
        CMwRoutineOf<bool> AskShootParams() override { co_return true; }
        CMwRoutine ShootClip(CMwNodRef<CGameCtnMediaClip>) override
        {
            States += App.GetChallenge() ? " shot" : " nothing";
            co_return;
        }
    };
    // The file "c.Replay.kvz" is never written. Its case shows that a replay that cannot be loaded
    // leads to a message, and that the game quits all the same.
    const struct {
        const char16_t* Replays;
        const char *States, *Message;
    } cases[] = { { u"a.Replay.kvz;b.Replay.kvz", "0 1 11 shot shot", "" },
                  { u"a.Replay.kvz;c.Replay.kvz", "0 1 11 shot", "Could not load replay!" } };
    for (const auto& [replays, states, message] : cases) {
        for (const char16_t* const name : { u"Replays\\a.Replay.kvz", u"Replays\\b.Replay.kvz" }) {
            const CMwNodRef<CGameCtnReplayRecord> replay = new CGameCtnReplayRecord;
            replay->SetChallenge(Environment.NewMap().Get());
            CSystemArchiveNod::SaveNodToFile(name, *replay, CSystemEngine::s_Instance->GetUserFolder());
        }
        Environment.Save();
        // The flow is exchanged before the main loop starts, because `RunGame` keeps a reference
        // to it from its first step on. The fixture's own `Flow` pointer has to follow.
        Open({}, false, [&, &replays = replays] {
            Game->Flow = std::make_shared<CShootingFlow>(*Game);
            Flow = static_cast<CLoggingFlow*>(Game->Flow.get());
            Flow->ReplaysForVideos = replays;
            Game->BasicDialogs->Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk");
        });
        EXPECT_EQ(ReadUntil([&] { return Game->TerminateCount != 0; }), message);
        EXPECT_EQ(Flow->States, states);
        EXPECT_EQ(Game->TerminateCount, 1u);
    }
}
