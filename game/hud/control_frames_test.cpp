/*
 * Feeds the HUD's message list, player cards and score table with made-up data and reads back what
 * they show. Each test builds a model card with just the parts it looks at, and AddFrame writes it
 * into the frame's model member, hangs the frame under Root and draws it. The frames copy the
 * model into child controls, so the checks go through those children. Time is handed in as plain
 * milliseconds, so nothing waits for a clock.
 */
#include "control/label.h"
#include "control/lookup.h"
#include "control/quad.h"
#include "game/current_game.h"
#include "game/hud/control_bo_players.h"
#include "game/hud/control_messages.h"
#include "game/hud/control_scores.h"
#include "game/players/avatar.h"
#include "game/players/player_info.h"
#include "game/players/player_services.h"
#include "game/scores/high_score.h"
#include "plug/file/bitmap.h"
#include "system/packs/pack_desc.h"
#include "tests/controls.h"
#include "tests/members.h"

namespace {

struct HudFrames : ControlScene {
    // A card as designers make it, with these parts.
    CMwNodRef<CControlBase> NewCard(std::initializer_list<const char*> labels)
    {
        const auto card = CreateControl<CControlFrame>();
        for (const char* name : labels) {
            const auto label = CreateControl<CControlLabel>();
            label->Id = CMwId(name);
            label->SetSize({ 0.1f, 0.1f });
            card->AddControl(*label);
        }
        return card.Get();
    }
    template <class T> CMwNodRef<T> AddFrame(const char* modelMember, CMwNodRef<CControlBase> model)
    {
        const auto frame = CreateControl<T>();
        // The model must be in place before Draw, since the message list makes its lines there and
        // makes none without a model.
        WriteMember(*frame, modelMember, model.Nod());
        Root->AddControl(*frame);
        frame->Draw();
        return frame;
    }
    static CFastStringInt TextOf(CControlFrame& frame, u32 child)
    {
        CControlBase& card = *frame.GetChilds()[child];
        const auto* const label =
            static_cast<CControlLabel*>(static_cast<CControlContainer&>(card).FindControlById(CMwId("LabelMessage")));
        // A hidden card counts as empty, because its label keeps the old text when a message runs
        // out.
        return card.GetIsVisible() ? label->Label : u"";
    }
};

} // namespace

TEST_F(HudFrames, MessagesShrinkAndDisappearOverTime)
{
    const auto frame = AddFrame<CGamePlaygroundControlMessages>("MessageModel", NewCard({ "LabelMessage" }));
    ASSERT_EQ(frame->GetChilds().size(), 5u);
    frame->AddMessage(1000, u"Go");
    // With the defaults, a message goes from 1.15 to 1 in its first 300 ms, so age 150 gives 1.15
    // - 0.15 / 2 = 1.075. In the last 300 of its 5000 ms it shrinks to 0, so age 4850 leaves 150
    // ms and gives 0.5.
    for (const auto& [age, scale] : { std::pair(0u, 1.15f), { 150u, 1.075f }, { 300u, 1.f }, { 4850u, 0.5f } }) {
        frame->Update(1000 + age);
        EXPECT_EQ(TextOf(*frame, 0), u"Go");
        EXPECT_NEAR(frame->GetChildPlace(0).GetAxisX().x, scale, 1e-5f) << age;
    }
    frame->Update(6000);
    EXPECT_EQ(TextOf(*frame, 0), u"");

    for (char16_t name = 'A'; name < 'G'; ++name) frame->AddMessage(7000, { name });
    frame->Update(7000);
    EXPECT_EQ(TextOf(*frame, 0) + TextOf(*frame, 4), u"FB");
}

// While the player has switched off the pictures of players, new messages and lists show none. Once the player
// has switched them on again, new messages and lists show them.
TEST_F(HudFrames, ShowAvatarsOnlyIfThePlayerWantsThem)
{
    const CMwNodRef<CPlugBitmap> picture = new CPlugBitmap;
    CurrentGame().DefaultAvatar = picture.Get();
    const CMwNodRef<CGamePlayerInfo> bob = new CGamePlayerInfo;
    bob->Avatar = new CGameAvatar;
    const auto messages = AddFrame<CGamePlaygroundControlMessages>("MessageModel", NewCard({ "IconAvatar" }));
    const auto players = AddFrame<CGamePlaygroundControlBoPlayers>("CardModelPlayer", NewCard({ "IconPlayerAvatar" }));
    const auto scores = AddFrame<CGamePlaygroundControlScores>("CardModelPlayer", NewCard({ "IconPlayerAvatar" }));
    const auto isSeen = [](CControlFrame& frame, const char* name) {
        return FindControlByName(static_cast<CControlContainer*>(frame.GetChilds()[0].Get()), name)->GetIsVisible();
    };
    const auto before = g_PlayerServices.ShowsAvatars;
    u32 now = 0;
    for (const bool isWanted : { true, false, true }) {
        g_PlayerServices.ShowsAvatars = [=] { return isWanted; };
        messages->AddMessage(now += 1000, u"Hi", bob.Get());
        messages->Update(now);
        // Each pass hands over an equal entry, so the empty list in between makes the next one a
        // change.
        players->SetPlayers({});
        players->SetPlayers({ { bob, false } });
        scores->SetPlayers({ { .Player = bob } }, false);
        EXPECT_EQ(isSeen(*messages, "IconAvatar"), isWanted);
        EXPECT_EQ(isSeen(*players, "IconPlayerAvatar"), isWanted);
        EXPECT_EQ(isSeen(*scores, "IconPlayerAvatar"), isWanted);
    }
    // The hook is global and must not leak into later tests. The checks above are EXPECTs, which
    // go on after a failure, so this is still reached.
    g_PlayerServices.ShowsAvatars = before;
    CurrentGame().DefaultAvatar = nullptr;
}

TEST_F(HudFrames, NextMessageWaitsForMinDuration)
{
    const auto frame = AddFrame<CGamePlaygroundControlMessages>("MessageModel", NewCard({ "LabelMessage" }));
    WriteMember(*frame, "MinDuration", 1000u);
    for (const char16_t* text : { u"A", u"B", u"C" }) frame->AddMessage(0, text);
    CFastStringInt seen;
    for (u32 now = 500; now < 4000; now += 500) {
        frame->Update(now);
        seen += TextOf(*frame, 0);
    }
    // One letter for each update from 500 to 3500. A comes at 500. At 1500 exactly 1000 ms have
    // passed, which is not yet more than MinDuration, so B comes at 2000 and, likewise, C at 3500.
    EXPECT_EQ(seen, u"AAABBBC");
}

TEST_F(HudFrames, PlayersStandInColumns)
{
    const auto frame = AddFrame<CGamePlaygroundControlBoPlayers>("CardModelPlayer", NewCard({ "LabelPlayerName" }));
    ASSERT_EQ(frame->GetChilds().size(), 6u);
    const CMwNodRef<CGamePlayerInfo> ann = new CGamePlayerInfo;
    ann->Name = u"Ann";
    // The second entry has no player, yet its card is expected to be visible.
    frame->SetPlayers({ { ann, true }, { {}, false } });
    for (u32 i = 0; i < 6; ++i) EXPECT_EQ(frame->GetChilds()[i]->GetIsVisible(), i < 2);
    const GmVec3 first = frame->GetChildPlace(0).Transl, second = frame->GetChildPlace(1).Transl;
    EXPECT_NEAR(first.x - second.x, 0.015f, 1e-5f) << "who is not selected stands back";
    EXPECT_NEAR(second.y - first.y, 0.1f, 1e-5f);
}

// The card shows the columns that are switched on, for the players who have something to show there.
TEST_F(HudFrames, ScoresAreSortedAndHaveTheChosenColumns)
{
    const auto frame = AddFrame<CGamePlaygroundControlScores>(
        "CardModelPlayer", NewCard({ "LabelRank", "LabelPlayerName", "LabelScore", "LabelLadderRank",
                                     "LabelLadderPointsGain", "LabelIsLocalPlayer", "LabelIsSpectator" }));
    std::vector<SDrovalinkPlayer> players;
    for (const auto& [name, time] :
         { std::pair(u"Ann", 62'030u), { u"Bob", 61'500u }, { u"Cid", 62'030u }, { u"Eve", kNoScore } }) {
        CGamePlayerInfo& player =
            *players.emplace_back(SDrovalinkPlayer{ .Player = new CGamePlayerInfo, .RaceTime = time }).Player;
        player.Name = name;
        player.PlayerType = CGameNetPlayerInfo::EPlayerType::Net;
    }
    players[1].Player->PlayerType = CGameNetPlayerInfo::EPlayerType::Human;
    players[1].Player->Ladder = { .LadderRank = 7, .LadderLastPoints = 2.5f };
    players[3].Player->WishSpectator = true;
    const auto read = [&] {
        // SetPlayers takes the list by value, so its sorting leaves `players` and the indices used
        // above as they are.
        frame->SetPlayers(players, false);
        std::string seen;
        for (const auto& card : frame->GetChilds()) {
            if (!card->GetIsVisible()) continue;
            for (const auto& part : static_cast<CControlContainer&>(*card).GetChilds()) {
                // The columns for the local player and for spectators set no text. Their label
                // still reads "Label" and is reported by its id instead.
                const std::string text = ToUtf8(static_cast<CControlLabel&>(*part).Label);
                if (part->GetIsVisible() && !text.empty()) seen += (text == "Label" ? part->GetIdName() : text) + " ";
            }
            seen += "| ";
        }
        return seen;
    };
    // Ann and Cid have the same time, so both are 2nd and keep the order in which they were added.
    // Eve has no time and so neither rank nor score, and comes last. Only Bob has ladder points
    // other than 0.
    EXPECT_EQ(read(),
              "1 Bob 1:01.50 7 +2.50 LabelIsLocalPlayer | 2 Ann 1:02.03 | 2 Cid 1:02.03 | Eve LabelIsSpectator | ");
    for (const char* column : { "Rank", "Score", "LadderRank", "LadderPointsGain", "IsLocalPlayer", "IsSpectator" })
        WriteMember(*frame, column, false);
    EXPECT_EQ(read(), "Bob | Ann | Cid | Eve | ");
}

TEST_F(HudFrames, ScoresAreSplitIntoPages)
{
    const auto frame = AddFrame<CGamePlaygroundControlScores>("CardModelPlayer", NewCard({ "LabelPlayerName" }));
    const auto next = Add(*frame, "ButtonNextPage");
    std::vector<SDrovalinkPlayer> players;
    // Twenty players: a, b and c are in team 2, the other 17 in team 1. Their times are equal, so
    // the stable sort keeps them in alphabetical order.
    for (char16_t name = 'a'; name <= 't'; ++name) {
        CGamePlayerInfo& player = *players.emplace_back(SDrovalinkPlayer{ .Player = new CGamePlayerInfo }).Player;
        player.Name = { name };
        player.PlaygroundTeamRequested = name < 'd' ? 2 : 1;
    }
    const auto read = [&](bool areInTeams) {
        frame->SetPlayers(players, areInTeams);
        CFastStringInt seen;
        for (const CMwNodRef<CControlBase>& card : frame->GetChilds())
            if (const auto* const name = FindNamed<CControlLabel>(card.Get(), "LabelPlayerName"))
                seen += card->GetIsVisible() ? name->Label : u"-";
        return ToUtf8(seen);
    };
    EXPECT_EQ(read(false), "abcdefghijklmnop");
    // Each team has one column of 8 cells: team 1 shows its first 8 players, team 2 its 3 players
    // and 5 hidden cards.
    EXPECT_EQ(read(true), "defghijkabc-----");
    // Team 1 needs 3 pages for 17 players. Steps beyond the last page are ignored, so five of them
    // end on the third, where only t is left.
    for (int i = 0; i < 5; ++i) frame->NextPage();
    EXPECT_EQ(read(true), "t---------------");
    EXPECT_TRUE(next->IsReadOnly);
    players.resize(3);
    EXPECT_EQ(read(false), "abc-------------") << "who was on the last page sees them, too";
}
