#include "game/playground/net_playground.h"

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

// A vote has its line as long as it runs, then its outcome is told.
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

    EXPECT_EQ(Session.NetPlayground->MakeReplay(false), running.ReplayRecord);
    Game->Switcher->SwitchModule(CGameSwitcher::EMode::None);
    EXPECT_EQ(Session.NetPlayground, nullptr);
}

// Servers record, too, although nobody plays there at first.
TEST_F(NetPlaygrounds, RecordWhoComesLater)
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
        EXPECT_TRUE(ghosts.back()->GetIsRecording());
        guest->WishSpectator = true;
        Frames(2);
    }
}

TEST_F(NetPlaygrounds, KeepTheLastRaceOfWhoWatchesForAWhile)
{
    const CMwNodRef<CGameCtnReplayRecord> driven = Play().ReplayRecord;
    for (const bool watches : { true, false }) {
        Player->WishSpectator = watches;
        Frames(2);
        EXPECT_EQ(Session.NetPlayground->MakeReplay(true), driven) << watches;
    }
}
