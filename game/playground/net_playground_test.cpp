#include "game/playground/net_playground.h"

#include "game/clips/blocks/ghost.h"
#include "game/clips/replay_clip.h"
#include "game/replays/replay_record.h"
#include "game/session/role.h"
#include "tests/net_machines.h"
#include "tests/playground.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

struct NetPlaygrounds : testing::Test, SPlayedGame<> {
    NetPlaygrounds()
    {
        Vote->Id = CMwId("CallVoteLabel");
        static_cast<CControlContainer&>(*Screen->GetInterfaceRoot()).AddControl(*Vote);
        SetUpNetwork(Session);
        EnableNetwork(Session, true);
        HostGame(Session);
        SetGameState(Session, kNetPlaying, true);
    }
    ~NetPlaygrounds() override { Session.ShutdownNetwork(); }

    CGameCtnNetwork& Session = static_cast<CGameCtnNetwork&>(*Game->Network);
    const CMwNodRef<CControlLabel> Vote = static_cast<CControlLabel*>(CreateControl(ClassIdOf<CControlLabel>).Get());
};

} // namespace

// A vote's line is shown as long as the vote runs. Then a message tells the outcome.
TEST_F(NetPlaygrounds, ShowVotes)
{
    CTestPlayground& running = Play();
    Frames(2);
    EXPECT_FALSE(Vote->GetIsVisible());
    Session.CallVote = { .IsOpen = true, .CallerName = u"Bob", .Text = u"Restart map" };
    Frames(2);
    EXPECT_TRUE(Vote->GetIsVisible());
    EXPECT_NE(ToUtf8(Vote->Label).find("$<Bob$> asks: Restart map?"), std::string::npos) << ToUtf8(Vote->Label);
    Session.OnVoteEnded(true);
    Session.CallVote = {};
    Frames(2);
    EXPECT_FALSE(Vote->GetIsVisible());
    EXPECT_EQ(static_cast<CControlLabel*>(Find("LabelMessage"))->Label, u"$0F0Vote passed.");

    EXPECT_EQ(Session.NetPlayground->GetReplay(false), running.ReplayRecord);
    Game->Switcher->SwitchModule(CGameSwitcher::EMode::None);
    EXPECT_EQ(Session.NetPlayground, nullptr);
}

// The replay of a server begins even if nobody plays yet, and records the players who join later.
TEST_F(NetPlaygrounds, RecordPlayersWhoJoinLater)
{
    Player->WishSpectator = true;
    const CTestPlayground& running = Play();
    ASSERT_TRUE(running.ReplayRecord && running.ReplayRecord->Ghosts.empty());
    const CMwNodRef<CGamePlayerInfo> guest = new CGamePlayerInfo;
    guest->SetLogin("bob");
    Session.PlayerInfos.emplace_back(guest.Get());
    const auto& ghosts = running.ReplayRecord->Ghosts;
    for (size_t visits = 1; visits <= 70; ++visits) {
        guest->WishSpectator = false;
        Frames(2);
        ASSERT_EQ(ghosts.size(), std::min<size_t>(visits, 64));
        EXPECT_TRUE(running.ReplayRecord->FindGhostByLogin("bob")->GetIsRecording());
        guest->WishSpectator = true;
        Frames(2);
    }
}

// A player who has lost the line may come back before the former connection has ended. The player's record in the
// session is the same one then, but has another id.
TEST_F(NetPlaygrounds, RecordPlayersWhoReconnectAtOnce)
{
    const CTestPlayground& running = Play();
    const CMwNodRef<CGamePlayerInfo> guest = new CGamePlayerInfo;
    guest->SetLogin("bob");
    Session.PlayerInfos.emplace_back(guest.Get());
    for (const u8 id : { 5, 6 }) {
        guest->SetPlayerId(id);
        Frames(2);
        CGameCtnGhost& run = *running.ReplayRecord->FindGhostByLogin("bob");
        EXPECT_TRUE(run.GetIsRecording()) << u32(id);
        EXPECT_TRUE(running.FindPlayerByNumber(id));
        EXPECT_EQ(running.Players.size(), 2u);
        run.StopRecord(); // the player has reached the finish
    }
}

// A player who watches for a while and then drives again has two runs in the replay. FindGhostByLogin gives the latest
// one, so that the kind of game can store the result there.
TEST_F(NetPlaygrounds, RecordAllRunsOfAPlayerWhoWatchesForAWhile)
{
    const CMwNodRef<CGameCtnReplayRecord> replay = Play().ReplayRecord;
    const CMwNodRef<CGameCtnGhost> finished = replay->FindGhostByLogin("ann");
    Frames(20);
    finished->Result.RaceTime = 1234;
    for (const bool watches : { true, false }) {
        Player->WishSpectator = watches;
        Frames(20); // a recorded run ends only when its next sample is due
        ASSERT_EQ(Session.NetPlayground->GetReplay(false), replay);
        const CGameCtnGhost* const found = replay->FindGhostByLogin("ann");
        EXPECT_EQ(found == finished.Get(), watches);
        EXPECT_EQ(found->GetIsRecording(), !watches);
    }
    EXPECT_EQ(replay->Ghosts.size(), 2u);
    EXPECT_EQ(replay->GetBestGhost(), finished.Get());
    for (const char* const viewer : { "ann", "bob" }) {
        Player->SetLogin(viewer);
        const CMwNodRef<CGameCtnMediaClip> film = GetReplayClip(*replay, { .WithCamera = true });
        ASSERT_GT(film->LocalPlayerGhostId, 0u) << viewer;
        EXPECT_EQ(film->CollectGhostBlocks()[film->LocalPlayerGhostId - 1]->GetRaceGhost(), finished.Get())
            << "the film begins with this run for " << viewer;
    }
}

TEST_F(NetPlaygrounds, KeepTheRunsOfPlayersWhoAreStillThere)
{
    const CMwNodRef<CGameCtnReplayRecord> replay = Play().ReplayRecord;
    std::vector<CMwNodRef<CGameCtnGhost>> kept{ replay->FindGhostByLogin("ann") };
    kept[0]->Result.RaceTime = 1234;
    Player->WishSpectator = true;
    for (int i = 0; i < 70; ++i) {
        const CMwNodRef<CGamePlayerInfo> guest = new CGamePlayerInfo;
        guest->SetLogin("guest" + std::to_string(i));
        Session.PlayerInfos.emplace_back(guest.Get());
        Frames(2);
        CGameCtnGhost* const run = replay->FindGhostByLogin(guest->GetLogin());
        ASSERT_TRUE(run);
        // this guest leaves, too, but the replay drops the runs without a result first
        if (i == 0) run->Result.RaceTime = 2000;
        if (i == 1) guest->WishSpectator = true; // this guest has given up, and stays to watch
        if (i < 2) kept.emplace_back(run);
        if (i != 1) Session.PlayerInfos.pop_back();
        Frames(2);
    }
    EXPECT_EQ(replay->Ghosts.size(), 64u);
    for (const auto& run : kept)
        EXPECT_NE(std::ranges::find(replay->Ghosts, run), replay->Ghosts.end()) << run->Driver.Login;
}
