/*
 * Plays votes through on a host and on machines that join it, and compares what comes out. A
 * request arrives as a tool's remote call through Call or CallVoteEx, or as a player's routine
 * that Ask drives until it answers. The host reports each step of a vote to the fixture, which
 * gathers the reports in one text, so that checks cover their order as well as their content.
 * Forms need time to reach other machines, so tests call Run before they look there. The host
 * holds one vote at a time: a test that leaves a vote undecided cancels it before it opens the
 * next.
 */
#include "game/session/tools/votes.h"

#include "game/map/lists/challenge_info.h"
#include "game/session/listener.h"
#include "game/session/messages/call_vote_form.h"
#include "game/session/rounds/map_list.h"
#include "game/session/sending.h"
#include "game/session/tools/remote_call.h"
#include "net/remote/server_calls.h"
#include "tests/game_tools.h"

namespace {

// The fixture is its own listener: events of the host and calls of Echo land in the same text.
// This shows whether a passed vote really made its call, and whether that happened before or after
// the event.
class GameVotes : public CGameToolsTest, public CGameRemoteControlListener {
protected:
    GameVotes() { (*Host)->EventListener = this; }
    // Host belongs to the base class and outlives this part of the object, so it must not keep a
    // pointer to the listener.
    ~GameVotes() override { (*Host)->EventListener = nullptr; }

    void OnVoteUpdated(const CFastString& state, const CFastString& caller, const CFastString& method,
                       const CFastString& parameter) override
    {
        // One line for each event. An empty caller, as in a tool's vote, leaves two spaces in a
        // row: "NewVote  Echo a". An empty parameter leaves a space at the end of the line.
        Heard += state + ' ' + caller + ' ' + method + ' ' + parameter + '\n';
    }
    // The listener gets the two texts in reverse order. They are swapped back here, so Echo("a",
    // "b") is heard as "ab".
    void OnEcho(const CFastString& second, const CFastString& first) override { Heard += first + second + '\n'; }
    // Empties the record as it returns it, so that the next check sees later events only.
    CFastString TakeHeard() { return std::exchange(Heard, {}); }

    // Hands the ballot straight to the host's handler, without the network. Players from AddPlayer
    // can thus vote although no machine of theirs takes part. The ballot carries the id of the
    // vote that is open now, so a vote must be started first.
    void Vote(const CGameNetPlayerInfo& player, bool isYes)
    {
        CGameNetFormCallVote form(CGameNetFormCallVote::Ballot);
        form.Sender = player.GetPlayerId();
        form.VoteId = (*Host)->CallVote.Id;
        form.IsYesOrPassed = isYes;
        Host->Do([&] { OnCallVoteForm(**Host, form); });
    }
    CFastString CallVoteEx(const CFastString& request, const char* ratio, s64 timeOut = 0, s64 voters = 1)
    {
        return Call("CallVoteEx", { Escape(request), Double(ratio), Int(timeOut), Int(voters) });
    }
    // The request is XML that travels as a text inside another XML request. Without the escape,
    // its tags would be read as part of the outer request.
    static CFastString Escape(CFastString text)
    {
        Replace(text, "<", "&lt;", 0, kReplaceAll);
        return text;
    }
    // Runs a player's request for a vote, and returns why it was refused.
    CFastString Ask(CNetMachine<>& machine, CMwRoutineOf<CFastString> routine)
    {
        CFastString answer;
        // The routine and the pointer are parameters, not captures: parameters live as long as the
        // coroutine, while the lambda itself is gone after this statement. `answer` is declared
        // before `run`, so it outlives the coroutine that writes to it.
        CMwRoutine run = [](CMwRoutineOf<CFastString> asked, CFastString* out) -> CMwRoutine {
            *out = co_await std::move(asked);
        }(std::move(routine), &answer);
        // Resume returns true while the routine still waits. Each Run(1) lets the host and the
        // other machines work in between. The limit keeps a routine that never ends from hanging
        // the test.
        for (int i = 0; i < 100 && machine.Do([&] { return run.Resume(); }); ++i) Run(1);
        return answer;
    }
    static CRpcValue NoParameters()
    {
        CRpcEnv fault;
        return CRpcValue(xmlrpc_array_new(fault));
    }

    const CFastString Echo = Request("Echo", { "a", "b" });
    CFastString Heard;
};

} // namespace

TEST_F(GameVotes, AreDecidedByTheirRatio)
{
    // A vote passes early only with more than its share: 7 of 10 at 0.7 goes on, 8 pass. It fails
    // once the share is out of reach: after 4 No of 10, at most 6 Yes are left. When all have
    // voted, 3 of 3 at ratio 1 is enough, and 2 to 2 at 0.5 is not. When time is up, the ballots
    // cast decide: a single Yes of 4 voters passes, no ballot at all fails.
    const struct {
        const char* Ratio;
        int Voters, Yes, No;
        const char* Outcome; // null: the vote goes on
        bool IsTimeUp = false;
    } cases[] = {
        { "0.5", 4, 3, 0, "VotePassed" },
        { "0.5", 4, 2, 2, "VoteFailed" },
        { "0.5", 4, 1, 2, nullptr },
        { "0.7", 10, 7, 0, nullptr },
        { "0.7", 10, 8, 0, "VotePassed" },
        { "0.7", 10, 0, 4, "VoteFailed" },
        { "0", 4, 1, 0, "VotePassed" },
        { "1", 3, 2, 0, nullptr },
        { "1", 3, 3, 0, "VotePassed" },
        { "0.5", 4, 0, 0, nullptr },
        { "0.5", 4, 1, 0, "VotePassed", true },
        { "0.5", 4, 0, 0, "VoteFailed", true },
    };
    // Players stay from case to case, since the host keeps them. After a case with ten voters, a
    // case with four turns the other six into referees.
    std::vector<CGameNetPlayerInfo*> players;
    for (const auto& [ratio, voters, yes, no, outcome, isTimeUp] : cases) {
        SCOPED_TRACE(std::string(ratio) + " of " + std::to_string(voters) + ": " + std::to_string(yes) + " to " +
                     std::to_string(no));
        while (int(players.size()) < voters) {
            const u8 id = u8(players.size() + 1);
            players.push_back(&AddPlayer("player" + std::to_string(id), id));
        }
        for (int i = 0; i < int(players.size()); ++i)
            players[size_t(i)]->IsReferee = i >= voters; // players beyond `voters` become referees, who do not vote
        ASSERT_TRUE(Has(CallVoteEx(Echo, ratio, 1000), kAnswersTrue));
        // Drops the NewVote event, so that only the outcome is compared below.
        TakeHeard();
        for (int i = 0; i < yes + no; ++i) Vote(*players[size_t(i)], i < yes);
        // 101 steps take the vote past its limit of 1000 ms; 2 steps are enough to count the
        // ballots and stay far below it.
        Run(isTimeUp ? 101 : 2);
        EXPECT_EQ((*Host)->CallVote.IsOpen, !outcome);
        // The call is made before the outcome is reported, so "ab" comes first. A failed vote must
        // not make the call at all.
        if (outcome)
            EXPECT_EQ(TakeHeard(),
                      (outcome == std::string("VotePassed") ? "ab\n" : "") + CFastString(outcome) + "  Echo a\n");
        else
            Call("CancelVote");
    }
}

TEST_F(GameVotes, AreRefusedIfInvalidOrDisabled)
{
    EXPECT_TRUE(Has(Call("CallVote", { "" }), "No command in callvote"));
    EXPECT_TRUE(Has(Call("CallVote", { "x" }), "Wrong xml-rpc request"));
    // 3 lies beyond the known groups of voters. A negative value is no error: -1 is accepted
    // further down.
    EXPECT_TRUE(Has(CallVoteEx(Echo, "0.5", 0, 3), "Invalid AllowedVoters"));
    EXPECT_TRUE(Has(CallVoteEx(Echo, "1.5"), "Invalid ratio."));
    EXPECT_TRUE(Has(CallVoteEx(Request("Kick", { "nobody" }), "0.5"), "Login unknown."));
    EXPECT_FALSE((*Host)->CallVote.IsOpen);
    AddPlayer("bob", 1).Name = u"Bob";
    // The question shows the player's name instead of the login, and leaves out the second
    // parameter.
    EXPECT_TRUE(Has(CallVoteEx(Request("Kick", { "bob", "too slow" }), "0.5"), kAnswersTrue));
    Run(2);
    EXPECT_EQ((*Host)->CallVote.Text, u"Kick $<Bob$>");
    Call("CancelVote");
    Run(2);
    // Clears the events of Bob's vote, because the check after the next vote expects an exact
    // list.
    TakeHeard();

    // Sends a list with a single entry. Each accepted list replaces the one before, while a
    // refused one changes nothing.
    const auto setRatio = [&](const char* method, const char* ratio) {
        return Call("SetCallVoteRatios",
                    { CFastString("<array><data><value><struct><member><name>Command</name><value>") + method +
                      "</value></member><member><name>Ratio</name><value>" + Double(ratio) +
                      "</value></member></struct></value></data></array>" });
    };
    EXPECT_TRUE(Has(setRatio("NextChallenge", "0.7"), kAnswersTrue));
    EXPECT_TRUE(Has(setRatio("ab", "0.5"), "invalid voteratio command."));
    EXPECT_TRUE(Has(setRatio("*x", "0.5"), "invalid voteratio command."));
    for (const char* const wrong : { "1.5", "-1e300" })
        EXPECT_TRUE(Has(setRatio("Echo", wrong), "invalid voteratio ratio."));
    // NextChallenge is kept under the name NextMap. The entry is still there after the four
    // refused lists.
    EXPECT_TRUE(Has(Call("GetCallVoteRatios"), "NextMap"));
    // A ratio of -1 disables votes on this method. The new list also drops the entry for NextMap.
    EXPECT_TRUE(Has(setRatio("Echo", "-1"), kAnswersTrue));
    EXPECT_FALSE(Has(Call("GetCallVoteRatios"), "NextMap"));
    // Any ratio below 0 that is accepted here, not just -1, means the ratio of the rules, which is
    // now "disabled" for Echo.
    EXPECT_TRUE(Has(CallVoteEx(Echo, "-0.95"), "This vote is disabled."));
    // The entry "*" sets the ratio for methods without an entry of their own. As it replaces the
    // list, Echo is allowed again.
    EXPECT_TRUE(Has(setRatio("*", "0.25"), kAnswersTrue));
    EXPECT_TRUE(Has(Call("GetCallVoteRatio"), "0.25"));

    (*Host)->VoteRules.LastId = 0xFFFF;
    EXPECT_TRUE(Has(CallVoteEx(Echo, "-0.95", 0, -1), kAnswersTrue));
    EXPECT_EQ((*Host)->CallVote.Ratio, 0.25f);
    // After 0xFFFF the ids start again at 1, leaving out 0.
    EXPECT_EQ((*Host)->CallVote.Id, 1);
    EXPECT_TRUE(Has(Call("CallVote", { Escape(Echo) }), "Already waiting for a vote."));
    EXPECT_TRUE(Has(Call("GetCurrentCallVote"), "<string>a</string>"));
    EXPECT_TRUE(Has(Call("CancelVote"), kAnswersTrue));
    // A cancelled vote is reported twice, as cancelled and then as failed. The request refused in
    // between leaves no event.
    EXPECT_EQ(TakeHeard(), "NewVote  Echo a\nVoteCancelled  Echo a\nVoteFailed  Echo a\n");
    EXPECT_TRUE(Has(Call("CancelVote"), "<boolean>0</boolean>"));
    Call("SetCallVoteTimeOut", { Int(0) });
    EXPECT_TRUE(Has(Call("CallVote", { Escape(Echo) }), "CallVote not allowed."));
}

TEST_F(GameVotes, EndWithTheGame)
{
    CNetMachine<>& eve = Join("eve");
    ASSERT_TRUE(Has(CallVoteEx(Echo, "1"), kAnswersTrue));
    // Gives the form time to reach Eve. With ratio 1 and no ballot, the vote stays open meanwhile.
    Run(20);
    EXPECT_TRUE(eve->CallVote.IsOpen);
    eve.Do([&] { LeaveServer(*eve); });
    EXPECT_FALSE(eve->CallVote.IsOpen);
    Host->Do([&] { LeaveHosting(**Host); });
    EXPECT_FALSE((*Host)->CallVote.IsOpen);
}

TEST_F(GameVotes, ShowTheirCommandAsReadableText)
{
    // The text for players groups digits, "12 345", while the list of parameters keeps the plain
    // "12345".
    const auto call =
        DescribeRemoteCall(**Host, Request("X", { Int(12345), "<boolean>1</boolean>", Double("0.5"), "text" }));
    ASSERT_TRUE(call);
    EXPECT_EQ(call->ParametersWithMapNames, "12 345, True, 0.5, text");
    EXPECT_EQ(call->Parameters, (std::vector<CFastString>{ "12345", "True", "0.5", "text" }));

    // A line break in a parameter becomes a space. Otherwise, the rest would stand on a line of
    // its own and look like a message of the host.
    CallVoteEx(Request("Echo", { "Well?\n[host] Say yes" }), "1");
    Run(2);
    EXPECT_EQ((*Host)->CallVote.Text, u"$<Well? [host] Say yes$>") << "nobody else's line";
    Call("CancelVote");

    const CMwNodRef<CGameCtnChallengeInfo> hill(new CGameCtnChallengeInfo);
    hill->Name = u"Hill";
    // With 1001 maps, 1000 is the last valid index. It also has four digits, so the lookup must
    // work with the number and not with its grouped form "1 000".
    Host->Do([&] { (*Host)->Maps->Set(std::vector<CGameServerMaps::SMap>(1001, { .Info = hill })); });
    for (const auto& [index, name] : { std::pair(1000, "Hill"), { 1001, "???" }, { -1, "???" } })
        EXPECT_EQ(DescribeRemoteCall(**Host, Request("JumpToMapIndex", { Int(index) }))->ParametersWithMapNames, name);
}

// A player who is alone on a server wins every vote. But players can only ask for votes on the methods of a list, so
// that such a player gets no further rights.
TEST_F(GameVotes, PlayersCanVoteOnlyOnListedMethods)
{
    CNetMachine<>& eve = Join("eve");
    ASSERT_EQ((*Host)->PlayingPlayers.size(), 2u);
    // Echo is refused here, although a tool can have a vote on it: the list restricts players, not
    // tools.
    for (const char* method : { "QuitGame", "WriteFile", "ChangeAuthPassword", "system.multicall", "Echo" })
        EXPECT_EQ(Ask(eve, CallVoteOn(&*eve, method, NoParameters())), "This vote is disabled.") << method;
    EXPECT_EQ(TakeHeard(), "");
    EXPECT_TRUE(Has(Call("InternalCallVote", { "eve", Escape(Echo) }, kRpcNoRights), "Internal use only."));

    {
        // The routine is destroyed while it waits for the server. Its late answer must do no harm,
        // and the same request below must still get an answer of its own.
        CMwRoutineOf<CFastString> abandoned = CallVoteKick(&*eve, "nobody");
        EXPECT_TRUE(eve.Do([&] { return abandoned.Resume(); }));
    }
    EXPECT_EQ(Ask(eve, CallVoteKick(&*eve, "nobody")), "Login unknown.");
    // Logins are found regardless of case. Events repeat the parameter as it was given, "Eve",
    // while the question shows the player's name, "eve".
    EXPECT_EQ(Ask(eve, CallVoteKick(&*eve, "Eve")), "");
    EXPECT_TRUE(eve->CallVote.IsOpen);
    EXPECT_EQ(ToUtf8(GetCallVoteQuestion(*eve)), "$0F0$<eve$> asks: Kick $<eve$>?");
    // The test casts no ballot: having asked is enough for Eve to win, as no other vote is
    // awaited. Only the host is left afterwards.
    Run(20);
    EXPECT_EQ(TakeHeard(), "NewVote eve Kick Eve\nVotePassed eve Kick Eve\n");
    EXPECT_EQ(Host->ListPlayers().size(), 1u);
}

TEST_F(GameVotes, CannotBanTheServerOrReferees)
{
    CNetMachine<>& eve = Join("eve");
    AddPlayer("ref", 7).IsReferee = true;
    EXPECT_EQ(Ask(eve, CallVoteKick(&*eve, "host")), "Can't kick server.");
    EXPECT_EQ(Ask(eve, CallVoteBan(&*eve, "host")), "Can't ban server.");
    EXPECT_EQ(Ask(eve, CallVoteBan(&*eve, "ref")), "Can't ban referees.");
    EXPECT_FALSE((*Host)->CallVote.IsOpen);
}

// Players who join later see how many players have voted. All players learn whether votes are allowed.
TEST_F(GameVotes, PlayersWhoJoinLaterSeeTheTally)
{
    AddPlayer("ada", 7);
    CNetMachine<>& eve = Join("eve");
    ASSERT_TRUE(Has(CallVoteEx(Echo, "1"), kAnswersTrue));
    // Bob joins before the ballot and Cat after it. Bob has to get the new count while the vote
    // runs, Cat has to get it on joining. Ada never votes, which keeps the vote open at ratio 1.
    CNetMachine<>& bob = Join("bob");
    eve.Do([&] { CastLocalVote(*eve, true); });
    Run(20);
    CNetMachine<>& cat = Join("cat");
    Run(20);
    for (const CNetMachine<>* const player : { &bob, &cat }) EXPECT_EQ((*player)->CallVote.Yes, 1u);
    Call("CancelVote");
    for (const int timeOut : { 0, 60000 }) {
        Call("SetCallVoteTimeOut", { Int(timeOut) });
        Run(20);
        EXPECT_EQ(eve->ServerInfo->CallVoteEnabled, timeOut != 0);
    }
}

// A player whose vote has failed, or was cancelled by a tool, must wait before calling the next one. Otherwise, a
// player could call votes without a pause, so that the others could never vote to send this player away.
TEST_F(GameVotes, PlayerMustWaitAfterAToolCancelsTheVote)
{
    CNetMachine<>&eve = Join("eve"), &bob = Join("bob");
    // Asks for a vote from the caller's machine, ends it on the host, and returns the answer to
    // the request. `isMapOver` ends the vote through CancelCallVote instead of a tool's call. If
    // the request was refused, there is no vote to cancel, and CancelVote changes nothing.
    const auto call = [&](CNetMachine<>& caller, bool isMapOver = false) {
        CFastString answer;
        caller->Client->OnRemoteAnswer = [&](u32, bool, const CFastString& text) { answer = text; };
        caller.Do([&] { caller->Client->CallRpc(2, Request("InternalCallVote", { "", Escape(Request("NextMap")) })); });
        Run(20);
        isMapOver ? Host->Do([&] { CancelCallVote(**Host); }) : void(Call("CancelVote"));
        Run(2);
        return answer;
    };
    const char* const refusal = "You have just called a vote: wait two minutes.";
    // The first vote ends without a tool, so Eve may ask again at once. The tool cancels her
    // second vote, which starts her wait. Bob can still ask, because the wait is kept for each
    // player.
    EXPECT_TRUE(Has(call(eve, true), kAnswersTrue));
    EXPECT_TRUE(Has(call(eve), kAnswersTrue)) << "nobody had the time to answer";
    EXPECT_TRUE(Has(call(eve), refusal));
    EXPECT_TRUE(Has(call(bob), kAnswersTrue));
    // 1200 frames of 100 ms are 120 s, the two minutes of the refusal. All three machines advance
    // together.
    for (int i = 0; i < 1200; ++i)
        for (CNetMachine<>* const machine : { &*Host, &eve, &bob }) machine->Frame(100);
    EXPECT_TRUE(Has(call(eve), kAnswersTrue));
}

TEST_F(GameVotes, LeadToAnotherMap)
{
    CNetMachine<>& eve = Join("eve");
    CGameMapList& maps = *(*Host)->Maps;
    Host->Do([&] { maps.Set({ { new CGameCtnChallengeInfo }, { new CGameCtnChallengeInfo } }); });
    CRpcEnv fault;
    const auto call = [&](int map) {
        return CallVoteOn(&*eve, "JumpToMapIndex", CRpcValue(xmlrpc_build_value(fault, "(i)", xmlrpc_int32(map))));
    };
    // Two maps have the indices 0 and 1, so 2 is refused before a vote opens.
    EXPECT_EQ(Ask(eve, call(2)), "Map not found.");
    EXPECT_EQ(Ask(eve, call(1)), "");
    Run(20);
    // The winning vote only picks the next map and asks for the end of the round. TakeHeard runs
    // just when the check fails, and then shows the events.
    EXPECT_EQ(maps.GetNextIndex(), 1u) << TakeHeard();
    EXPECT_TRUE((*Host)->RoundMustEnd);
    // A vote that has passed starts no wait, so Eve can ask again directly.
    EXPECT_EQ(Ask(eve, call(0)), "") << "nobody was against the first one";
}

TEST_F(GameVotes, OnlyTheServerCanStartAndEndVotes)
{
    CNetMachine<>&eve = Join("eve"), &bob = Join("bob");
    // Each kind is tried without a vote and during one: a player's form must neither open a vote
    // nor end or change one.
    for (const auto kind : { CGameNetFormCallVote::Started, CGameNetFormCallVote::Result, CGameNetFormCallVote::Tally })
        for (const bool isOpen : { false, true }) {
            if (isOpen) CallVoteEx(Echo, "1");
            Run(20);
            EXPECT_EQ(bob->CallVote.IsOpen, isOpen);
            CGameNetFormCallVote form(kind);
            // The id is the current one, so the forms cannot be turned down merely for an outdated
            // id. A count of 9 would show up in Yes if a machine accepted it.
            form.VoteId = (*Host)->CallVote.Id;
            form.Command = "NextMap";
            form.YesCount = 9;
            eve.Do([&] {
                // Eve sends the form both to everybody and to the server alone, so that both ways
                // are covered.
                SendGameForm(*eve, form, CGameNetForm::kToAll);
                SendGameFormToServer(*eve, form);
            });
            Run(20);
            for (const CGameNetwork* machine : { &**Host, &*bob }) {
                EXPECT_EQ(machine->CallVote.IsOpen, isOpen) << kind;
                EXPECT_EQ(machine->CallVote.Yes, 0u) << kind;
            }
            Call("CancelVote");
        }
}

TEST_F(GameVotes, HostCanCallAVote)
{
    // Bob has not voted, so the vote is still undecided and NewVote is the only event.
    AddPlayer("bob", 7);
    CNetMachine<>& host = *Host;
    EXPECT_EQ(Ask(host, CallVoteOn(&*host, "NextMap", NoParameters())), "");
    EXPECT_EQ(TakeHeard(), "NewVote host NextMap \n");
}

// Players who watch count in the votes in which they are asked. Nobody sits at a dedicated server, so no vote waits for
// the server's own answer.
TEST_F(GameVotes, CountThoseWhoWatch)
{
    CGameNetPlayerInfo &ada = AddPlayer("ada", 1), &bob = AddPlayer("bob", 2);
    (*Host)->LocalPlayer->HasPlayerPlace = false;
    using enum SGameCallVote::EVoters;
    const struct {
        bool KeepsPlace; // Bob only watches for a while
        SGameCallVote::EVoters Voters;
        bool Counts;
    } cases[] = { { false, AnyPlayer, false },
                  { false, Everybody, true },
                  { true, ActivePlayers, false },
                  { true, AnyPlayer, true } };
    for (const auto& [keepsPlace, voters, counts] : cases) {
        bob.HasPlayerPlace = keepsPlace;
        // The wish to watch takes effect only when UpdatePlayingPlayers applies it. The host's own
        // player has no place and watches as well.
        for (CGameNetPlayerInfo* const each : { &*(*Host)->LocalPlayer, &bob }) {
            each->WishSpectator = true;
            Host->Do([&] { (*Host)->UpdatePlayingPlayers(*each); });
        }
        // At ratio 1, Ada's Yes ends the vote at once if Bob does not count. If he does, 1 of 2 is
        // not enough and the vote waits for him.
        ASSERT_TRUE(Has(CallVoteEx(Echo, "1", 0, voters), kAnswersTrue));
        Vote(ada, true);
        Run(2);
        EXPECT_EQ((*Host)->CallVote.IsOpen, counts);
        if (counts) Vote(bob, true);
        Run(2);
        EXPECT_FALSE((*Host)->CallVote.IsOpen);
    }
}

// Before a round starts, all players watch. Then their machines let them play, one after the other. Players who still
// watch have a vote, too.
TEST_F(GameVotes, CountPlayersWhoWaitForTheRoundStart)
{
    CGameNetPlayerInfo& first = AddPlayer("ada", 1);
    CGameNetPlayerInfo& second = AddPlayer("bob", 2);
    // Bob watches because he is made to, not by his own wish, and so he must still be counted.
    second.ForcedSpectator = true;
    Host->Do([&] { (*Host)->UpdatePlayingPlayers(second); });
    // One Yes of two voters is exactly half, which does not pass early at 0.5. If Bob were left
    // out, Ada's 1 of 1 would already decide the vote.
    ASSERT_TRUE(Has(CallVoteEx(Echo, "0.5"), kAnswersTrue));
    Vote(first, true);
    Run(2);
    EXPECT_TRUE((*Host)->CallVote.IsOpen);
    Vote(second, true);
    Run(2);
    EXPECT_FALSE((*Host)->CallVote.IsOpen);
}
