/*
 * Runs votes from the request to the result. On the server, StartCallVote checks the request,
 * stores it in session.CallVote and sends a Started form; UpdateCallVote counts the ballots, makes
 * the call if enough agree, and sends Tally or Result forms. OnCallVoteForm handles these forms:
 * it shows the vote, collects ballots on the server, and clears the vote on a Result. The Request
 * marks the machine that opened the vote, since only that one counts and decides. EndCallVote just
 * sends the Result, so the vote stays in place until the form is handled or CancelCallVote clears
 * it.
 */
#include "game/session/tools/votes.h"

#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/log.h"
#include "core/text/i18n.h"
#include "core/text/user_text.h"
#include "game/online/server_info.h"
#include "game/players/net_player_info.h"
#include "game/session/listener.h"
#include "game/session/messages/call_vote_form.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/sending.h"
#include "game/session/server_lists.h"
#include "game/session/tools/player_methods.h"
#include "game/session/tools/remote_call.h"
#include "game/session/tools/vote_rules.h"
#include "net/master/account_rules.h"
#include "net/remote/server_calls.h"

#include <algorithm>

// the game time, which is the same on all machines
static u32 Now() { return CMwCmdBufferCore::s_Instance->GetGameTime(); }

// Reads the vote from the session, so it has to be called before the vote is cleared.
static void ReportVote(const CGameNetwork& session, const char* state)
{
    const SGameCallVote& vote = session.CallVote;
    if (session.EventListener) session.EventListener->OnVoteUpdated(state, vote.Caller, vote.Method, vote.Parameter);
}

// What the server does about a vote.

// Returns whether `caller` still has to wait after a vote that has failed, or that a tool has cancelled. The wait gives
// other players their turn.
static bool IsBlockedCaller(SGameVoteRules& rules, const CFastString& caller)
{
    // in ms: how long a caller has to wait, which is twice the usual time limit of a vote
    constexpr u32 kPause = 120'000;
    // Blocks that are over are removed first, so any entry left means waiting. A block from 1000
    // ends at 121000, and the unsigned difference stays right when the game time wraps.
    std::erase_if(rules.BlockStartsByCaller, [](const auto& each) { return Now() - each.second >= kPause; });
    return rules.BlockStartsByCaller.contains(caller);
}

void BlockVoteCaller(CGameNetwork& session)
{
    // Votes of the server or a tool have no caller, so they never block anyone.
    if (const CFastString& caller = session.CallVote.Caller; !caller.empty())
        session.VoteRules.BlockStartsByCaller[caller] = Now();
}

CFastString StartCallVote(CGameNetwork& session, const SNewCallVote& asked)
{
    // This form of the login goes into the vote as its caller, so later blocks are stored under
    // the same key that is looked up here.
    const CFastString caller = NormalizeLogin(asked.Caller, false);
    if (!session.IsServer) return "Only server can receive a callvote";
    if (asked.Request.empty()) return "No command in callvote";
    if (session.CallVote.IsOpen) return "Already waiting for a vote.";
    if (!caller.empty() && session.Lists->Ignored.Has(caller)) return "CallVote ignored.";
    if (IsBlockedCaller(session.VoteRules, caller)) return "You have just called a vote: wait two minutes.";
    if (!session.ServerInfo->CallVoteEnabled) return "CallVote not allowed.";
    // Negative values pass and are turned into AnyPlayer below.
    if (asked.AllowedVoters > SGameCallVote::Everybody) return "Invalid AllowedVoters";
    if (!IsVoteRatio(asked.Ratio)) return "Invalid ratio.";
    const std::optional<SRemoteCallText> call = DescribeRemoteCall(session, asked.Request);
    if (!call || call->Method.empty() || call->Method.size() > CGameNetFormCallVote::kMaxCommand)
        return "Wrong xml-rpc request";
    constexpr float kOfRules = -0.9f, kDisabled = -0.1f;
    // A request with -1 takes the ratio of the rules. If that is -1 too, the vote is refused
    // below, while a tool that asks with 0.5 gets its vote in spite of the rules.
    const float ratio = asked.Ratio < kOfRules ? GetCallVoteRatioFor(session, call->Method) : asked.Ratio;
    // Tools, which have no caller, may ask for a vote on any method.
    const bool isAllowed = caller.empty() || MayPlayersAskFor(session, call->Method, call->ParametersWithMapNames);
    if (ratio < kDisabled || !isAllowed) return "This vote is disabled.";
    // ShowVote describes the vote in the same way and would cancel it if the player were missing.
    if (!DescribeCallVote(session, call->Method, call->ParametersWithMapNames)) return "Login unknown.";
    const CFastString obstacle =
        call->Parameters.empty() ? "" : CheckKickOrBan(session, call->Method, call->Parameters[0]);
    if (!obstacle.empty()) return obstacle;
    if (call->IsMapUnknown) return "Map not found.";

    // The counter skips 0 when it wraps, so no vote gets the id 0.
    if (++session.VoteRules.LastId == 0) ++session.VoteRules.LastId;
    // Has to be set before the form is sent: ShowVote keeps the former contents only if there is a
    // Request. The assignment also drops the ballots of the last vote.
    session.CallVote = { .IsOpen = true,
                         .Id = session.VoteRules.LastId,
                         .Request = asked.Request,
                         .RequestRpcLevel = asked.Level,
                         .Ratio = ratio };
    const u32 timeOut = asked.TimeOut != 0 ? asked.TimeOut : session.VoteRules.TimeOut;
    CGameNetFormCallVote form(CGameNetFormCallVote::Started);
    form.VoteId = session.CallVote.Id;
    form.Command = call->Method;
    // Tools use the method "Echo" to ask questions of their own. Players then see only the first parameter, the
    // question.
    const bool isOwnQuestion = call->Method == "Echo" && !call->Parameters.empty();
    form.Parameter = isOwnQuestion ? call->Parameters[0] : call->ParametersWithMapNames;
    form.Caller = caller;
    // At game time 5000, a limit of 60000 gives the end 65000. A limit of 1 means no end, and the
    // 64-bit sum keeps a huge limit from wrapping to an early end.
    form.EndTime = timeOut > 1 ? u32(std::min<u64>(u64(Now()) + timeOut, 0xFFFFFFFF)) : SGameCallVote::kNoEnd;
    form.AllowedVoters = asked.AllowedVoters < 0 ? SGameCallVote::AnyPlayer : u8(asked.AllowedVoters);
    SendGameFormToAll(session, form);
    return {};
}

// Makes the call that the players have voted for. Some calls are commands of the online game, and no remote methods.
static void MakeVotedCall(CGameNetwork& session)
{
    const SGameCallVote vote = session.CallVote; // a copy, because the call may end the vote
    const std::optional<SRemoteCallText> call = DescribeRemoteCall(session, vote.Request);
    // A command that the game has run itself must not be made a second time as a remote call.
    if (call && session.RunVotableCommand(call->Method, call->Parameters)) return;
    // The call runs with the level of the one who asked for the vote, not with that of the server.
    SRpcUser caller{ .Level = vote.RequestRpcLevel, .Origin = kVotedCallOrigin };
    CFastString response, fault;
    RpcProcessRequest(vote.Request, &response, caller);
    CRpcValue result;
    // The answer is read only to find out whether the call has failed.
    RpcTryToReadAnswer(response, &result, &fault);
    if (!fault.empty()) Log("CallVote command execution failed: " + fault);
}

static void EndCallVote(CGameNetwork& session, bool hasPassed)
{
    // Does nothing if the voted call has already ended the vote.
    if (!session.CallVote.IsOpen || !session.IsServer) return;
    CGameNetFormCallVote form(CGameNetFormCallVote::Result);
    form.VoteId = session.CallVote.Id;
    form.IsYesOrPassed = hasPassed;
    SendGameFormToAll(session, form);
}

// Returns whether the player holds one of the places for players, and only has to watch until the round starts.
static bool WaitsForStart(const CGameNetPlayerInfo& player)
{
    // Such players count as active although they are spectators at the moment.
    return player.ForcedSpectator && player.HasPlayerPlace && !player.WishSpectator;
}

// Returns whether the player takes part in the game. Unless the vote is only for active players, this is also true for
// those who watch.
static bool IsThere(const CGameNetwork& session, const CMwNodRef<CGameNetPlayerInfo>& player)
{
    if (session.CallVote.AllowedVoters != SGameCallVote::ActivePlayers && player->State & kNetOnMap) return true;
    return WaitsForStart(*player) || std::ranges::find(session.PlayingPlayers, player) != session.PlayingPlayers.end();
}

void UpdateCallVote(CGameNetwork& session)
{
    SGameCallVote& vote = session.CallVote;
    const bool isOwn = !vote.Request.empty(); // votes that a relay only passes on for its server have no Request
    if (!vote.IsOpen || !session.IsServer || !isOwn) return;
    const std::pair told(vote.Yes, vote.No);
    // Counts anew each time from the stored ballots, so those who have left or may no longer vote
    // drop out of both the counts and the number of voters.
    vote.Yes = vote.No = 0;
    u32 voters = 0;
    for (const auto& player : session.PlayerInfos) {
        if (!IsThere(session, player) || !CanPlayerVote(session, *player)) continue;
        ++voters;
        const auto ballot = vote.Ballots.find(player->GetLogin());
        if (ballot != vote.Ballots.end()) ++(ballot->second ? vote.Yes : vote.No);
    }
    const u32 count = vote.Yes + vote.No;
    const bool isTimeUp = vote.EndTime > SGameCallVote::kNoEnd && IsTimeReached(Now(), vote.EndTime);
    // Without voters, only the time limit can end the vote here.
    const bool isOver = isTimeUp || (voters > 0 && count >= voters);
    const auto end = [&](bool hasPassed) {
        // Comes first, because it reads the caller from the vote that the Result will clear.
        if (!hasPassed) BlockVoteCaller(session);
        EndCallVote(session, hasPassed);
    };
    // While the vote runs, those who have not voted count too; once it is over, only the ballots
    // cast matter.
    const u32 base = isOver ? count : voters;
    const auto isEnough = [&](u32 ballots, float ratio) {
        // With 10 voters and a ratio of 0.75, u32(8.5) = 8 must say yes, or u32(3.5) = 3 no, since
        // then at most 7 could agree. A ratio of 1 would ask for 11, so the number is held at 10.
        // Asking for at least one ballot keeps a vote without ballots from passing.
        return ballots >= 1 && ballots >= std::min(base, u32(float(base) * ratio + 1));
    };
    if (isEnough(vote.Yes, vote.Ratio)) {
        MakeVotedCall(session);
        end(true);
    } else if (isOver || isEnough(vote.No, 1 - vote.Ratio))
        end(false);
    else if (std::exchange(vote.IsTallyDue, false) || told != std::pair(vote.Yes, vote.No)) {
        // Reached when the counts have changed or a tally was asked for. The flag is cleared as
        // soon as it is read.
        CGameNetFormCallVote form(CGameNetFormCallVote::Tally);
        form.VoteId = vote.Id;
        form.YesCount = u8(vote.Yes);
        form.NoCount = u8(vote.No);
        SendGameFormToAll(session, form);
    }
}

void SendCallVoteTo(CGameNetwork& session, const CGameNetPlayerInfo& player)
{
    SGameCallVote& vote = session.CallVote;
    if (!session.IsServer || !vote.IsOpen) return;
    // The Started form carries no counts, so the next UpdateCallVote has to send them even if they
    // have not changed.
    vote.IsTallyDue = true;
    CGameNetFormCallVote form(CGameNetFormCallVote::Started);
    form.VoteId = vote.Id;
    form.Command = vote.Method;
    form.Parameter = vote.Parameter;
    form.Caller = vote.Caller;
    // The player gets no time limit; the server still ends the vote at its own EndTime.
    form.EndTime = SGameCallVote::kNoEnd;
    form.AllowedVoters = vote.AllowedVoters;
    SendGameForm(session, form, player.GetPlayerId(), true);
}

void CancelCallVote(CGameNetwork& session)
{
    if (session.CallVote.IsOpen) {
        // The report and EndCallVote need the vote, so it is cleared last. On a machine that is
        // not the server, EndCallVote sends nothing, and the vote ends only there.
        ReportVote(session, "VoteCancelled");
        session.OnVoteChanged();
        EndCallVote(session, false);
    }
    session.CallVote = {};
}

// What all machines do about a vote.

static CFastStringInt GetCallerName(const CGameNetwork& session, const CFastString& caller)
{
    if (caller.empty()) return CFastStringInt(CClassicI18n::s_Instance.Translate(u"The server"));
    const CGameNetPlayerInfo* const player = FindPlayerInfoByLogin(session, caller);
    return player ? player->Name : u"???";
}

static void ShowVote(CGameNetwork& session, const CGameNetFormCallVote& form)
{
    const std::optional<CFastStringInt> text = DescribeCallVote(session, form.Command, form.Parameter);
    // On the server this ends the vote for all machines.
    if (!text) return CancelCallVote(session);
    SGameCallVote& vote = session.CallVote;
    // If there is no Request, another machine has opened the vote, and nothing of the former vote may stay.
    if (vote.Request.empty()) vote = {};
    vote.IsOpen = true;
    // Ballots and later forms are matched by this id.
    vote.Id = form.VoteId;
    vote.Method = form.Command;
    vote.Parameter = form.Parameter;
    vote.Caller = form.Caller;
    vote.CallerName = GetCallerName(session, form.Caller);
    vote.Text = *text;
    MakeOneLine(vote.Text);
    vote.EndTime = form.EndTime;
    vote.AllowedVoters = SGameCallVote::EVoters(form.AllowedVoters);
    ReportVote(session, "NewVote");
    session.OnVoteChanged();
    // Whoever calls a vote agrees to it at once. This comes last, because CastLocalVote needs the
    // open vote and its id.
    if (!vote.Caller.empty() && vote.Caller == session.LocalPlayer->GetLogin()) CastLocalVote(session, true);
}

void OnCallVoteForm(CGameNetwork& session, const CGameNetFormCallVote& form)
{
    SGameCallVote& vote = session.CallVote;
    if (form.Kind == CGameNetFormCallVote::Started) return ShowVote(session, form);
    // Drops late forms that belong to an earlier vote.
    if (!vote.IsOpen || form.VoteId != vote.Id) return;
    if (form.Kind == CGameNetFormCallVote::Ballot && session.IsServer) {
        const CGameNetPlayerInfo* const player = FindPlayerInfoById(session, form.Sender);
        if (!player) return;
        // A second ballot replaces the first, so each login counts once. Whether the player may
        // vote is checked when UpdateCallVote counts.
        vote.Ballots[player->GetLogin()] = form.IsYesOrPassed;
        // The server's own player has already raised the count in CastLocalVote, so a recount may
        // show no change. The flag makes sure that the others still get the tally.
        vote.IsTallyDue = true;
    } else if (form.Kind == CGameNetFormCallVote::Result) {
        ReportVote(session, form.IsYesOrPassed ? "VotePassed" : "VoteFailed");
        session.OnVoteEnded(form.IsYesOrPassed);
        vote = {};
    } else if (form.Kind == CGameNetFormCallVote::Tally && vote.Request.empty()) {
        // Only for machines without the Request; the one that opened the vote has counted for
        // itself.
        vote.Yes = form.YesCount;
        vote.No = form.NoCount;
        session.OnVoteChanged();
    }
}

// Who may vote depends on the open vote, so without one the answer is false. A player who holds a
// place and has kNetInPlay set, but wishes to watch, may vote under AnyPlayer, which is the
// default case, but not under ActivePlayers.
bool CanPlayerVote(const CGameNetwork& session, const CGameNetPlayerInfo& player)
{
    using EType = CGameNetPlayerInfo::EPlayerType;
    const bool isHuman = player.PlayerType == EType::Human || player.PlayerType == EType::Net;
    if (!session.CallVote.IsOpen || !player.IsPerson() || player.IsReferee || !isHuman) return false;
    const bool isPlaying =
        player.State & kNetInPlay && !player.WishSpectator && (!player.ForcedSpectator || WaitsForStart(player));
    switch (session.CallVote.AllowedVoters) {
    case SGameCallVote::ActivePlayers:
        return player.HasPlayerPlace && isPlaying;
    case SGameCallVote::Everybody:
        return true;
    default:
        return player.HasPlayerPlace && player.State & kNetInPlay;
    }
}

bool CanLocalPlayerVote(const CGameNetwork& session)
{
    constexpr u32 kPause = 10000;
    const SGameCallVote& vote = session.CallVote;
    // Exactly 10000 ms after OwnBallotTime the player still has to wait; at 10001 another ballot
    // is possible.
    return CanPlayerVote(session, *session.LocalPlayer) && !(vote.OwnBallot && Now() - vote.OwnBallotTime <= kPause);
}

void CastLocalVote(CGameNetwork& session, bool isYes)
{
    SGameCallVote& vote = session.CallVote;
    if (!vote.IsOpen) return;
    // Shows the ballot before the server has answered. After a change of mind both counts include
    // the player until the next count or tally corrects them.
    ++(isYes ? vote.Yes : vote.No);
    vote.OwnBallot = isYes;
    vote.OwnBallotTime = Now();
    CGameNetFormCallVote form(CGameNetFormCallVote::Ballot);
    form.VoteId = vote.Id;
    form.IsYesOrPassed = isYes;
    SendGameFormToServer(session, form);
    session.OnVoteChanged();
}
