/*
 * Runs a host and several player machines in one process and checks what each side knows after
 * messages have passed between them. A test joins players through the fixture, changes something
 * on one machine, lets frames run so that the forms travel, and then compares the host's record
 * with the player's own. The frames are what moves the messages, so a check made without running
 * them would see the old state. The machines write down the game forms they receive, which lets
 * tests check exact bytes, count answers, or show that a form was stopped before it was handled.
 */
#include "control/entry.h"
#include "control/label.h"
#include "control/lookup.h"
#include "game/application/ctn_app.h"
#include "game/map/document/challenge.h"
#include "game/online/master_server_session.h"
#include "game/session/admission.h"
#include "game/session/messages/ctn_form.h"
#include "game/session/rounds/map_file.h"
#include "game/session/rounds/questions.h"
#include "game/session/rounds/seats.h"
#include "game/session/sending.h"
#include "game/session/server_lists.h"
#include "input/desc.h"
#include "tests/fixtures.h"
#include "tests/menus.h"
#include "tests/net_machines.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// Writes down the messages about maps, seats and teams that it receives.
class CHearingNetwork : public CGameCtnNetwork {
public:
    using CGameCtnNetwork::CGameCtnNetwork;

    // Writes the form down before the base class handles it, so a form that the handler ignores is
    // still in Heard. An empty Heard therefore means that the form did not get as far as this
    // method.
    bool OnGameFormReceived(CGameNetForm& form) override
    {
        if (form.IsKindOf(ClassIdOf<CGameCtnNetForm>)) {
            CClassicBufferMemory body;
            CClassicArchive archive(body, CClassicArchive::Writes);
            form.Archive(archive);
            Heard.push_back(ToHex(body.Bytes));
        }
        return CGameCtnNetwork::OnGameFormReceived(form);
    }
    // Compares whole bodies, not parts of them. The expected text goes through Hex and ToHex, so
    // that its spacing does not have to match the way Heard is written.
    bool HasHeard(const char* body) const { return std::ranges::find(Heard, ToHex(Hex(body))) != Heard.end(); }

    // One text of hex digits for each form, in the order of arrival. Equal forms stay separate
    // entries, so tests can count repeated answers. Tests that need a clean start clear it
    // themselves.
    std::vector<std::string> Heard;
};
using CPlayer = CNetMachine<CHearingNetwork>;

class NetSeats : public ControlScene {
protected:
    NetSeats() { Host.Host(); }

    // Joins, waits until the player is admitted, and then moves the player's own machine to the
    // start of a round. The machine is held by a unique_ptr, so the returned reference stays valid
    // when later calls make Players grow.
    CPlayer& Join(const char* login, EGameRole role = EGameRole::Player, const char* password = "")
    {
        CPlayer& player = *Players.emplace_back(std::make_unique<CPlayer>(login));
        player.Join(Host, role, password);
        Run(20);
        player.Do([&] { SetGameState(*player, kNetRoundStart, true); });
        Run(60);
        return player;
    }
    void Run(int frames)
    {
        // In each turn the host has its frame first, then the players in the order in which they
        // joined.
        while (frames--) {
            Host.Frame();
            for (const auto& player : Players) player->Frame();
        }
    }
    static u8 IdOf(const CPlayer& player) { return player->LocalPlayer->GetPlayerId(); }
    // The host's record of this player, unlike TeamOf, which reads the player's own machine. The
    // result of the search is used without a check, so the player must still be on the host.
    CGamePlayerInfo& OnHost(const CPlayer& player) const
    {
        return static_cast<CGamePlayerInfo&>(*FindPlayerInfoById(*Host, IdOf(player)));
    }
    // Reads the record on the player's own machine. A team that the host has set shows up here
    // only after its message has arrived.
    static u32 TeamOf(const CPlayer& player)
    {
        return static_cast<const CGamePlayerInfo&>(*player->LocalPlayer).PlaygroundTeamRequested;
    }

    // Declared before Players, so it is destroyed after them: the players' machines go first,
    // while the host still exists.
    CPlayer Host{ "host" };
    std::vector<std::unique_ptr<CPlayer>> Players;
};

} // namespace

TEST_F(NetSeats, TeamsAreBalancedByRank)
{
    for (const char* login : { "a", "b", "c", "d", "e" }) Join(login);
    u32 rank = 10;
    Host.Do([&] {
        for (const auto& player : Host->PlayingPlayers) {
            auto& info = static_cast<CGamePlayerInfo&>(*player);
            // The rank number falls from player to player, so those later in the list have the
            // better rank.
            info.Ladder.LadderRank = rank--;
            info.PlaygroundTeamRequested = 1;
        }
        // The host only watches, so that the five who joined are the ones to be spread over the
        // teams.
        Host->LocalPlayer->WishSpectator = true;
        Host->PlayingPlayers.clear(); // at the beginning of a map, nobody plays yet
    });
    // The players' own records start in team 1 as well. A 2 seen there later must have come from
    // the host.
    for (const auto& player : Players)
        player->Do([&] { static_cast<CGamePlayerInfo&>(*(*player)->LocalPlayer).PlaygroundTeamRequested = 1; });
    Host.Do([&] { BalanceTeams(*Host); });
    Run(5);
    std::vector<u32> teams; // the players' teams, from the last player, who has the best rank, to the first one
    // Inserting at the front turns the order a to e into e to a, which is from the best rank to
    // the worst.
    for (const auto& player : Players) teams.insert(teams.begin(), TeamOf(*player));
    // The best player goes to team 1, the next two to team 2 and the next to team 1 again. So team
    // 1 has e, b and a, and team 2 has d and c.
    EXPECT_EQ(teams, (std::vector<u32>{ 1, 2, 2, 1, 1 }));
}

TEST_F(NetSeats, NewcomersStrengthenTheSmallerTeam)
{
    CPlayer &ada = Join("ada"), &bob = Join("bob");
    // Puts Ada in the given team and the host in team 2, lets the host choose a team for Bob, and
    // returns the team that Bob's machine was told.
    const auto setTeams = [&](u32 ofAda) {
        OnHost(ada).PlaygroundTeamRequested = ofAda;
        static_cast<CGamePlayerInfo&>(*Host->LocalPlayer).PlaygroundTeamRequested = 2;
        Host.Do([&] { AssignTeam(*Host, IdOf(bob)); });
        Run(5);
        return TeamOf(bob);
    };
    Host->LocalPlayer->WishSpectator = true;
    EXPECT_EQ(setTeams(2), 1u);
    // Ada is in team 1, and the host in team 2 only watches. If watchers counted, the teams would
    // be equal and Bob would get team 1, as in the last check. The expected 2 shows that they do
    // not count.
    EXPECT_EQ(setTeams(1), 2u);
    // Now Ada watches too, so both teams count as empty, and a tie gives team 1.
    OnHost(ada).WishSpectator = true;
    EXPECT_EQ(setTeams(1), 1u) << "they are equal";
}

TEST_F(NetSeats, PlayersWhoJoinAtOnceAreSplitIntoBothTeams)
{
    // The fixture's Join is not used here, because it would finish admitting one player before the
    // next one starts. If each player were placed by the same old counts, all four would land in
    // one team.
    for (const char* login : { "a", "b", "c", "d" }) Players.emplace_back(std::make_unique<CPlayer>(login))->Join(Host);
    Run(20);
    for (const auto& player : Players) player->Do([&] { SetGameState(**player, kNetRoundStart, true); });
    Run(100);
    EXPECT_EQ(std::ranges::count_if(Players, [](const auto& player) { return TeamOf(*player) == 2; }), 2);
}

TEST_F(NetSeats, SpectatorsWhoStartPlayingJoinTheSmallerTeam)
{
    std::vector<u32> teams;
    for (const char* login : { "a", "b", "c", "d" }) Join(login, EGameRole::Spectator);
    for (const auto& player : Players) {
        player->Do([&] {
            // Sends the bare request and changes the local wish at once, without a dialog and
            // without waiting for the answer.
            CGameCtnNetForm form(CGameCtnNetForm::SeatRequest);
            form.Payload.Write(false, MakeCheckValue(""));
            SendGameFormToServer(**player, form);
            SetWishSpectator(**player, *(*player)->LocalPlayer, false);
        });
        // The host must have counted this player before the next one asks, or the expected order
        // of teams would not come out.
        Run(60);
        teams.push_back(TeamOf(*player));
    }
    // With the host alone in team 1, a goes to team 2, which makes it one each. The tie puts b
    // into team 1, c evens the teams out in team 2, and the next tie puts d into team 1.
    EXPECT_EQ(teams, (std::vector<u32>{ 2, 1, 2, 1 })) << "the host is in the first";
}

TEST_F(NetSeats, ReturningPlayerKeepsItsTeam)
{
    Join("ada"), Join("bob");
    CPlayer& cleo = Join("cleo");
    // Marks the players' own records as changed just before the host sets the teams, so that both
    // kinds of news are on their way together. The check below shows that the host's choice
    // survives this.
    for (const auto& player : Players) player->Do([&] { (*player)->LocalPlayer->MarkChanged(); });
    Host.Do([&] {
        for (const auto& player : Players) SetTeam(*Host, IdOf(*player), 2);
    });
    Run(20);
    ASSERT_EQ(OnHost(cleo).PlaygroundTeamRequested, 2u);
    cleo.Do([&] { LeaveServer(*cleo); });
    Run(60);
    // Ada and Bob are both in team 2, so a newcomer would be sent to the smaller team 1. Getting
    // team 2 shows that the former team was remembered under the login.
    CPlayer& again = Join("cleo");
    Run(20);
    EXPECT_EQ(TeamOf(again), 2u);
}

TEST_F(NetSeats, TeamAndMapMessagesKeepTheirBytes)
{
    CPlayer& ada = Join("ada");
    Host.Do([&] { SetTeam(*Host, IdOf(ada), 2); });
    ada.Do([&] { ada->MapFile->Request(CMwId::FromUniqueName("Unknown")); });
    // Stops as soon as the refusal arrives. The limit of 1000 frames turns a missing answer into a
    // failed check below instead of an endless loop.
    for (int i = 0; i < 1000 && ada->MapFile->Answer != CGameMapExchange::EAnswer::Refused; ++i) Run(1);
    char head[16];
    // The id is only known once Ada has joined, so this part of the expected bytes is put together
    // at run time.
    std::snprintf(head, sizeof head, "%02X FE ", IdOf(ada));
    EXPECT_TRUE(ada->HasHeard((head + std::string("11 06 00 01 00 02 00 00 00")).c_str()));
    EXPECT_TRUE(ada->HasHeard((head + std::string("05 08 00 00 00 03 00 00 00 FF FF FF FF")).c_str()));
    EXPECT_EQ(TeamOf(ada), 2u);
    EXPECT_EQ(ada->MapFile->Answer, CGameMapExchange::EAnswer::Refused);
}

// Players may only ask the server for something. If they send messages that only the server may send, nothing changes.
TEST_F(NetSeats, HostIgnoresServerMessagesFromPlayers)
{
    const CMwNodRef<CGameCtnApp> app(new CGameCtnApp);
    CPlayer &ada = Join("ada"), &bob = Join("bob");
    Host.Do([&] {
        // Gives the host known values that the forms below would change if they were obeyed, such
        // as the seed 7 against the 8 that Ada sends.
        Host->App = app.Get();
        Host->ValidationSeed = 7;
        Host->InGetReplaysMode = true;
        Host->MapFile->Bytes = { 1, 2, 3 };
    });
    const u32 seats = Host->GetCtnServerInfo().Places.Players;
    // Ada's program claims that Ada does not take up a place for players. If the host believed this, one player too
    // many could join.
    ada->LocalPlayer->HasPlayerPlace = false;
    ada->LocalPlayer->MarkChanged();
    Run(60);
    // Counts again from the host's records, so that a claim the host had believed would show in
    // the number.
    Host.Do([&] { Host->UpdatePlayerCounts(); });
    EXPECT_EQ(Host->GetCtnServerInfo().Places.Players, seats);
    // Sends a form of this kind to the server from the sender's machine, with the values written
    // one after the other in the order given, and leaves 5 frames for it to arrive.
    const auto send = [&](CPlayer& sender, CGameCtnNetForm::EKind kind, auto... values) {
        sender.Do([&] {
            CGameCtnNetForm form(kind);
            form.Payload.Write(values...);
            SendGameFormToServer(*sender, form);
        });
        Run(5);
    };
    Host->Heard.clear();
    const SSha256 none = {};
    send(ada, CGameCtnNetForm::MapFile, CMwId());
    send(ada, CGameCtnNetForm::ValidationSeed, 8u);
    send(ada, CGameCtnNetForm::ForcedMods, true, 1u, CFastString("Moon"), u8(3), none, CFastStringInt(), CFastString());
    send(ada, CGameCtnNetForm::ForcedMusic, true, u8(3), none, CFastStringInt(), CFastString());
    // Heard is filled before any handling, so its being empty shows that the host dropped the
    // forms before OnGameFormReceived. The checks after it confirm that no value changed.
    EXPECT_TRUE(Host->Heard.empty());
    EXPECT_EQ(Host->ValidationSeed, 7u);
    EXPECT_TRUE(Host->InGetReplaysMode);
    EXPECT_EQ(Host->MapFile->Bytes.size(), 3u);
    EXPECT_FALSE(Host->ServerMapOverrides);

    // Both become referees and Ada loses the role again, so Bob is the only referee of the two
    // when the forms are sent.
    Host.Do([&] {
        for (CPlayer* player : { &ada, &bob }) SetRefereeRole(*Host, OnHost(*player), true);
        SetRefereeRole(*Host, OnHost(ada), false);
    });
    send(ada, CGameCtnNetForm::RefereeLeft, IdOf(bob));
    EXPECT_TRUE(OnHost(bob).IsReferee);
    // The same form that was ignored from Ada takes effect when Bob sends it about himself.
    send(bob, CGameCtnNetForm::RefereeLeft, IdOf(bob));
    EXPECT_FALSE(OnHost(bob).IsReferee);

    // The other direction: a request for a map, which players send to the server, now comes from
    // the server. Ada's machine drops it before it is handled.
    ada->Heard.clear();
    Host.Do([&] {
        CGameCtnNetForm form(CGameCtnNetForm::MapRequest);
        form.Payload.Write(CMwId::FromUniqueName("His"));
        SendGameForm(*Host, form, IdOf(ada), true);
    });
    Run(5);
    EXPECT_TRUE(ada->Heard.empty());
    // The host belongs to the fixture and outlives app, which ends with this test, so the pointer
    // is taken back first.
    Host.Do([&] { Host->App = {}; });
}

// The first answer of the master server names a player who has joined. A name that the player takes later stays,
// whatever the master server answers then.
TEST_F(NetSeats, OnlyTheFirstMasterServerAnswerNamesAPlayer)
{
    // Eve is the witness. Her machine learns Ada's name only from the host, so isCalled checks
    // both what the host holds and what it passes on.
    CPlayer &ada = Join("ada"), &eve = Join("eve");
    const auto tell = [&](const char16_t* name) {
        Host.Do([&] { Host->OnPlayerOnlineInfos({ .Login = "ada", .Name = name }); });
        Run(60);
    };
    const auto isCalled = [&](const char16_t* name) {
        const CGameNetPlayerInfo* const seen = FindPlayerInfoByLogin(*eve, "ada");
        EXPECT_TRUE(seen && seen->Name == name) << ToUtf8(seen ? seen->Name : u"nobody");
        EXPECT_EQ(OnHost(ada).Name, name);
    };
    tell(u"");
    isCalled(u"ada");
    // Clearing this flag makes the next answer count as the first one again.
    Host.Do([&] { static_cast<CGamePlayerInfo&>(OnHost(ada)).Ladder.IsFromMasterServer = false; });
    tell(u"Ada");
    isCalled(u"Ada");
    ada->LocalPlayer->Name = u"Lady";
    // The level decides how much of a record is written, so it is set along with the mark for the
    // new name to be sent.
    ada->LocalPlayer->NetLevel = kPlayerScores;
    ada->LocalPlayer->MarkChanged();
    Run(60);
    tell(u"Ada");
    isCalled(u"Lady");
}

// A player's machine may claim any number of points. Once the master server has told the player's points, only these
// count.
TEST_F(NetSeats, LadderPointsComeFromTheMasterServer)
{
    CGameCtnNetServerInfo& server = Host->GetCtnServerInfo();
    server.LadderMode = CGameCtnNetServerInfo::ELadderMode::Forced;
    server.LadderServerLimitMin = 100;
    for (const u32 points : { 10, 200 }) {
        // The first visit is refused in both rounds, because the player has no points yet. The
        // variable is called eve, but in the second round it stands for Ada.
        CPlayer& eve = Join(points < 100 ? "eve" : "ada");
        EXPECT_EQ(ToUtf8(eve->ErrorText), "You do not have enough ladder points to connect to this server.");
        auto& record = static_cast<CGamePlayerInfo&>(*eve->LocalPlayer);
        // Claims 1000 points on the player's own machine. That is above the limit of 100, so the
        // second visit succeeds.
        record.Ladder.LadderScore = 1000;
        eve.Do([&] { LeaveServer(*eve); });
        eve.Join(Host);
        Run(60);
        // The host and this player. In the second round Eve has already been sent away, so the
        // number is 2 again.
        ASSERT_EQ(Host.ListPlayers().size(), 2u);
        Host.Do([&] {
            Host->OnPlayerOnlineInfos(
                { .Login = eve->LocalPlayer->GetLogin(), .Name = u"Eve", .LadderPoints = points });
        });
        // Sends the claim of 1000 once more, after the master server's answer. The host must go on
        // using the answer.
        record.NetLevel = kPlayerScores;
        record.MarkChanged();
        Run(60);
        // With 10 points the player falls below the limit and has to leave, so only the host
        // remains. With 200 the player stays, and the host's record shows 200, not 1000.
        if (points < 100)
            EXPECT_EQ(Host.ListPlayers().size(), 1u);
        else {
            EXPECT_EQ(OnHost(eve).Ladder.LadderScore, 200);
            Host.Do([&] { Host->OnPlayerOnlineInfos({ .Login = "ada", .Name = u"Ada", .LadderPoints = 98 }); });
            Run(60);
            EXPECT_EQ(Host.ListPlayers().size(), 2u) << "who loses some stays";
        }
    }
}

TEST_F(NetSeats, PlayerCannotClaimToBeARelayOrServer)
{
    CPlayer& eve = Join("eve");
    eve->LocalPlayer->IsRelay = eve->LocalPlayer->IsServer = true;
    // Sends the whole record at once, at the level that includes everything, so that both claims
    // are sure to be in the message.
    eve.Do([&] { SendLocalPlayerInfo(*eve, kPlayerAll); });
    Run(20);
    EXPECT_FALSE(OnHost(eve).IsRelay || OnHost(eve).IsServer);
}

// A player who requests a map many times at once gets it only once, because all players share the host's connection.
TEST_F(NetSeats, RepeatedMapRequestsAreAnsweredOnce)
{
    CPlayer& eve = Join("eve");
    const CMwId uid = CMwId::FromUniqueName("AnyMapOfThisServer000000001");
    Host->MapFile->Uid = uid;
    Host->MapFile->Bytes.resize(100'000);
    for (size_t round = 1; round <= 2; ++round) {
        eve.Do([&] {
            // All 60 requests leave before a single frame runs, so none of them can know of an
            // answer to another.
            for (int i = 0; i < 60; ++i) eve->MapFile->Request(uid);
        });
        Run(100);
        // A map of 100,000 bytes takes at least 200,000 hex digits, so only forms that carry the
        // map are this long. Heard is not cleared between the rounds, so the count is 1 and then
        // 2: a request made after the first answer is served again.
        EXPECT_EQ(std::ranges::count_if(eve->Heard, [](const std::string& form) { return form.size() > 200'000; }),
                  round);
        EXPECT_EQ(eve->MapFile->Received.size(), 100'000u);
    }
}

TEST_F(NetSeats, SwitchingToPlayerChecksPasswordPlacesAndPoints)
{
    CTestMenuContext context;
    const CMwNodRef<CGameDialogs> dialogs(new CGameDialogs);
    dialogs->MenuContext = &context;
    dialogs->Dialogs = NewMenu(R"(
        FrameMessage: Label LabelMessage, Button ButtonOk
        FrameAskString: Label LabelMessage, Entry Entry, Button ButtonOk, Button ButtonCancel)");
    // Finds a control in the frame on show. The result is null if no dialog is open or the frame
    // has no such control, which is how the code below tells the two frames apart.
    const auto shown = [&](const char* name) {
        return dialogs->IsDialogShown() ? FindControlByName(dialogs->Dialogs->GetCurrentFrame(), name) : nullptr;
    };
    CGameCtnNetServerInfo& server = Host->GetCtnServerInfo();
    server.SetRefereePassword("whistle");
    // Ada joins as a referee before the server has a player password, so she begins without a
    // player's seat and has to ask for one.
    CPlayer& ada = Join("ada", EGameRole::Referee, "whistle");
    ada.Game.Dialogs = dialogs.Get();
    const char* const password = "correct horse battery staple and one more word";
    server.SetPlayerPassword(password);
    Run(20);
    // Asks to change between playing and watching, and types the password if asked for it. Returns the last message
    // that the player gets, "?" if only the password was asked for, or an empty text if nothing was shown.
    const auto change = [&](const char* typed) -> std::string {
        CMwRoutine routine = ada.Do([&] { return SwitchSeat(&*ada); });
        std::string told;
        // Resume returns true while the routine still has work to do. The limit of 100 turns ends
        // the test if it gets stuck.
        for (int i = 0; i < 100 && ada.Do([&] { return routine.Resume(); }); ++i) {
            // Only the frame that asks for a text has this button, so it marks the question for
            // the password.
            if (shown("ButtonCancel")) {
                ada.Do([&] {
                    for (const char* letter = typed; *letter; ++letter)
                        static_cast<CControlEntry*>(shown("Entry"))->OnInputEvent({ Input("_TextChar"), u32(*letter) });
                    static_cast<CControlEntry*>(shown("Entry"))->OnInputEvent({ Input("_Return"), 1 });
                    // The Return key may have closed the dialog already, so the button is looked
                    // up again before it is pressed.
                    if (shown("ButtonOk")) shown("ButtonOk")->OnAction();
                });
                // A message that follows replaces this mark, so "?" is returned only if nothing
                // was said after the password.
                told = "?";
            } else if (auto* const label = static_cast<CControlLabel*>(shown("LabelMessage"));
                       label && ToUtf8(label->Label) != "Please wait...") {
                told = ToUtf8(label->Label);
                ada.Do([&] { shown("ButtonOk")->OnAction(); });
            }
            Run(1);
        }
        EXPECT_FALSE(dialogs->IsDialogShown());
        return told;
    };
    const std::string failed = "Unable to change.\n";
    EXPECT_EQ(change("wrong"), failed + "Incorrect password.");
    EXPECT_EQ(change(password), failed + "You are not permitted to switch to player mode.") << "not so fast";
    // The right password was refused because it came straight after a wrong one. Resetting the
    // throttle lets the next checks get past this point.
    g_PasswordThrottle = {};
    // From here on, each obstacle is removed before the next one is set up, so that every refusal
    // has one cause.
    server.Places.MaxPlayers = 1;
    EXPECT_EQ(change(password), failed + "There are too many players.");
    server.Places.MaxPlayers = 8;
    server.LadderMode = CGameCtnNetServerInfo::ELadderMode::Forced;
    server.LadderServerLimitMin = 100;
    EXPECT_EQ(change(password), failed + "You do not have enough ladder points to switch to player mode.");
    server.LadderServerLimitMin = 0;
    Host->IsHosting = false; // like a relay, which only passes on the game of another server
    EXPECT_EQ(change(password), failed + "You are not permitted to switch to player mode.");
    Host->IsHosting = true;
    EXPECT_TRUE(ada->LocalPlayer->WishSpectator);

    EXPECT_EQ(change(password), "?");
    EXPECT_FALSE(ada->LocalPlayer->WishSpectator);
    Run(60);
    EXPECT_FALSE(OnHost(ada).WishSpectator);
    EXPECT_FALSE(ada->LocalPlayer->IsReferee) << "a referee could not vote";
    EXPECT_EQ(change(""), "") << "nobody asks whether a player may watch";
    EXPECT_TRUE(ada->LocalPlayer->WishSpectator);
    EXPECT_EQ(change(""), "") << "and the player keeps the seat";
    EXPECT_FALSE(ada->LocalPlayer->WishSpectator);
}

// If the server never answers, or the player's request is ended early, no message stays on the screen.
TEST_F(NetSeats, UnansweredRequestsTimeOutAndCloseTheirDialog)
{
    CTestMenuContext context;
    const CMwNodRef<CGameDialogs> dialogs(new CGameDialogs);
    dialogs->MenuContext = &context;
    dialogs->Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk");
    CPlayer& ada = Join("ada");
    ada.Game.Dialogs = dialogs.Get();
    // Time passes only for the player. The frames of the host do not run, so that the host never answers.
    const auto waitAlone = [&](CMwRoutine routine, u32 most) {
        u32 seconds = 0;
        while (seconds < most && ada.Do([&] { return routine.Resume(); })) {
            ada.Frame(1000);
            ++seconds;
        }
        return seconds;
    };
    const auto askForMaps = [&]() -> CMwRoutine {
        // The session is a parameter, not a capture. Parameters are copied into the coroutine,
        // while captures would belong to the lambda, which is gone before the routine is first
        // resumed.
        return [](CMwNodRef<CGameCtnNetwork> session) -> CMwRoutine { co_await GetMapList(session); }(&*ada);
    };
    // Breaks both requests off after different times. Neither an open dialog nor a waiting flag
    // may be left behind, or the next request would find the old state.
    for (const u32 seconds : { 1, 3, 5 }) {
        waitAlone(ada.Do([&] { return SwitchSeat(&*ada); }), seconds);
        waitAlone(ada.Do(askForMaps), seconds);
        EXPECT_FALSE(dialogs->IsDialogShown());
        EXPECT_FALSE(ada->SeatRequest->IsWaiting);
        EXPECT_FALSE(ada->ServerAnswers->WaitsForMaps);
    }
    EXPECT_NEAR(waitAlone(ada.Do(askForMaps), 1000), 10, 1);
    CMwRoutine asking = ada.Do([&] { return SwitchSeat(&*ada); });
    u32 seconds = 0;
    // Only resumes the routine until its dialog appears. No frame runs here, so no time passes for
    // the player, whatever the counter says.
    for (; seconds < 1000 && !dialogs->IsDialogShown(); ++seconds) ada.Do([&] { asking.Resume(); });
    EXPECT_LE(waitAlone(std::move(asking), 1000), 121u) << "a minute for the answer, and one for the message";
    EXPECT_FALSE(dialogs->IsDialogShown());
}
