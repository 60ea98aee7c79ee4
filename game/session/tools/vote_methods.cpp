/*
 * Connects the remote methods about votes to the functions that open, cancel and describe them.
 * Tools open votes by CallVote and CallVoteEx, which pass on the caller's level. InternalCallVote
 * opens them for a player, whose login comes from the connection and not from the call. AnswerTool
 * turns the text that StartCallVote or SetCallVoteRatios returns into the answer, and kMethods
 * ties each function to its name, signature, level and kind of session.
 */
#include "core/text/format.h"
#include "game/players/net_player_info.h"
#include "game/session/game_server.h"
#include "game/session/tools/vote_rules.h"
#include "game/session/tools/votes.h"

#include <algorithm>

// If the vote passes, the call is made with the rights of the tool that has asked for the vote.
static xmlrpc_value* CallVote(CGameNetwork& session, const SToolCall& call, const CFastString& request)
{
    // Ratio, time limit and voters keep the defaults of SNewCallVote.
    return AnswerTool(call, StartCallVote(session, { .Request = request, .Level = call.Caller.Level }));
}

static xmlrpc_value* CallVoteEx(CGameNetwork& session, const SToolCall& call, const CFastString& request, double ratio,
                                s32 timeOut, s32 allowedVoters)
{
    // A negative time becomes a very large u32: -1 gives 4294967295, and StartCallVote then limits
    // the end to the largest u32. A negative `allowedVoters` is passed on as it is, because
    // StartCallVote takes it for any player.
    return AnswerTool(call, StartCallVote(session, { .Request = request,
                                                     .Level = call.Caller.Level,
                                                     .Ratio = float(ratio),
                                                     .TimeOut = u32(timeOut),
                                                     .AllowedVoters = allowedVoters }));
}

// Returns the login of the player who calls. Null if the caller is a tool.
static const CFastString* FindCallingPlayer(const CGameNetwork& session, const SRpcUser& caller)
{
    // A caller with a login or a password is taken for a tool.
    if (!caller.Login.empty() || !caller.Password.empty()) return nullptr;
    if (caller.Level == kRpcSuperAdmin) return &session.LocalPlayer->GetLogin();
    if (!session.Server) return nullptr;
    // Compares addresses, not contents: `caller` has to be the very object kept in the player's
    // connection. A copy of it would not be found.
    const auto isIt = [&](const SNetServerConnectionRef& player) { return &InfoOf(*player).Caller == &caller; };
    const auto& players = session.Server->Players;
    const auto found = std::ranges::find_if(players, isIt);
    // Points into the data of the connection, so the result must not be kept after the player has
    // left.
    return found == players.end() ? nullptr : &InfoOf(**found).Login;
}

// Ignores the login in the call, because the caller could name anybody.
static xmlrpc_value* InternalCallVote(CGameNetwork& session, const SToolCall& call, const CFastString& /*login*/,
                                      const CFastString& request)
{
    const CFastString* const player = FindCallingPlayer(session, call.Caller);
    // No level is passed on here, so the voted call runs with the default level of SNewCallVote.
    return AnswerTool(call, player ? StartCallVote(session, { .Request = request, .Caller = *player })
                                   : "Internal use only.");
}

static xmlrpc_value* CancelVote(CGameNetwork& session, const SToolCall& call)
{
    // Kept for the answer, because the vote is already cleared when the answer is built.
    const bool isOpen = session.CallVote.IsOpen && session.IsServer;
    // BlockVoteCaller reads the caller from the open vote, so it has to run before CancelCallVote
    // clears the vote.
    if (isOpen) BlockVoteCaller(session), CancelCallVote(session);
    return xmlrpc_bool_new(call, isOpen);
}

static xmlrpc_value* GetCurrentCallVote(CGameNetwork& session, const SToolCall& call)
{
    const SGameCallVote& vote = session.CallVote;
    return BuildRpcValue(call, "{s:s,s:s,s:s}", "CallerLogin", vote.Caller, "CmdName", vote.Method, "CmdParam",
                         vote.Parameter);
}

static xmlrpc_value* SetRatios(CGameNetwork& session, const SToolCall& call, xmlrpc_value* list)
{
    std::vector<SGameVoteRules::SRatio> ratios;
    const bool isRead = ForEachToolElement(call, list, [&](xmlrpc_value* element) {
        CFastString method;
        double ratio = 0;
        // Only an element with both members readable gets into the list.
        if (ReadToolMembers(call, element, SToolMember{ "Command", &method }, SToolMember{ "Ratio", &ratio }))
            ratios.push_back({ method, float(ratio) });
    });
    // The rules are touched only after the whole list has been read, so an unreadable list leaves
    // the old ratios in force.
    return isRead ? AnswerTool(call, SetCallVoteRatios(session, std::move(ratios))) : nullptr;
}

static xmlrpc_value* GetCallVoteRatios(CGameNetwork& session, const SToolCall& call)
{
    // A copy, because the entry for the default ratio must not get into the rules.
    std::vector<SGameVoteRules::SRatio> ratios = session.VoteRules.Ratios;
    // SetCallVoteRatios takes the default ratio under the same name "*", so a tool can send back
    // the list it has got.
    ratios.push_back({ "*", session.VoteRules.DefaultRatio });
    return BuildToolList(call, ratios, [&](const SGameVoteRules::SRatio& each) {
        return BuildRpcValue(call, "{s:s,s:d}", "Command", each.Method, "Ratio", each.Ratio);
    });
}

std::span<const SToolMethod> GetVoteMethods()
{
    // Static, because the returned span points to this table after the function has ended.
    static constexpr SToolMethod kMethods[] = {
        { 3, "CallVote", "b:s", kRpcAdmin, kServersOnly, kRun<CallVote>,
          "Call a vote for a cmd. The command is a XML string corresponding to an XmlRpc request. Only available to "
          "Admin." },
        { 4, "CallVoteEx", "b:sdii", kRpcAdmin, kServersOnly, kRun<CallVoteEx>,
          "Extended call vote. Same as CallVote, but you can additionally supply specific parameters for this vote: a "
          "ratio, a time out and who is voting. Special timeout values: a ratio of '-1' means default; a timeout of "
          "'0' means default, '1' means indefinite; Voters values: '0' means only active players, '1' means any "
          "player, '2' is for everybody, pure spectators included. Only available to Admin." },
        { 5, "InternalCallVote", "b:", kRpcPlayer, kServersOnly, kRun<InternalCallVote>, "Used internally by game." },
        { 6, "CancelVote", "b:", kRpcAdmin, kServersOnly, kRun<CancelVote>,
          "Cancel the current vote. Only available to Admin." },
        { 7, "GetCurrentCallVote", "S:", kRpcUser, kAnySession, kRun<GetCurrentCallVote>,
          "Returns the vote currently in progress. The returned structure is { CallerLogin, CmdName, CmdParam }." },
        { 12, "SetCallVoteRatios", "b:A", kRpcAdmin, kServersOnly, kRun<SetRatios>,
          "Set new ratios for passing specific votes. The parameter is an array of structs {string <i>Command</i>, "
          "double <i>Ratio</i>}, ratio is in [0,1] or -1 for vote disabled. Only available to Admin." },
        { 13, "GetCallVoteRatios", "A:", kRpcUser, kServersOnly, kRun<GetCallVoteRatios>,
          "Get the current ratios for passing votes." },
    };
    return kMethods;
}
