/*
 * Decides which calls players may vote on, how a vote reads, and which share of the voters must
 * agree. kVotedCalls lists the calls that have a text of their own; others are shown by method and
 * parameter. Ratios are stored under the present name of a method and looked up through FindRatio,
 * with DefaultRatio for methods that have none. The SetCallVote functions change the rules in the
 * session, which StartCallVote reads for the next vote.
 */
#include "game/session/tools/vote_rules.h"

#include "core/text/format.h"
#include "core/text/i18n.h"
#include "game/online/server_info.h"
#include "game/players/net_player_info.h"
#include "game/session/tools/named_players.h"

#include <algorithm>
#include <cmath>

namespace {

// `Text` is translated, and its %1 becomes the parameter, or the player's name if `Names` is
// Player.
struct SVotedCall {
    const char* Method;
    const char16_t* Text;
    enum { Nothing, Player, Map } Names = Nothing;
    const char* Parameter = nullptr; // this row is only for calls with this parameter; null: for all calls
};
constexpr SVotedCall kVotedCalls[] = {
    { "Kick", u"Kick $<%1$>", SVotedCall::Player },
    { "Ban", u"Ban $<%1$>", SVotedCall::Player },
    { "ChallengeRestart", u"Restart map" },
    { "RestartMap", u"Restart map" },
    { "NextChallenge", u"Go to next map" },
    { "NextMap", u"Go to next map" },
    { "JumpToMapIndex", u"Go to map $<%1$>", SVotedCall::Map },
    { "SetNextMapIndex", u"Set next map to $<%1$>", SVotedCall::Map },
    { "AutoTeamBalance", u"Balance the teams" },
    { "SetModeScriptSettings", u"Change the settings: $<%1$>" },
    { "SetWarmUp", u"End warm-up", SVotedCall::Nothing, "False" },
    { "Echo", u"||$<%1$>" },
};

const SVotedCall* FindVotedCall(const CFastString& method, const CFastString& parameter)
{
    const auto isIt = [&](const SVotedCall& call) {
        // For example, "SetWarmUp" with "False" finds its row, but with "True" it finds none.
        return method == call.Method && (!call.Parameter || parameter == call.Parameter);
    };
    const auto found = std::ranges::find_if(kVotedCalls, isIt);
    return found == std::end(kVotedCalls) ? nullptr : found;
}

// Returns the present name of a method. Some methods have older names, too.
CFastString GetPresentName(const CFastString& method)
{
    // Because of this, a ratio set for "NextChallenge" also holds for "NextMap", and the other way
    // round.
    if (method == "ChallengeRestart" || method == "RestartChallenge") return "RestartMap";
    return method == "NextChallenge" ? "NextMap" : method;
}

const SGameVoteRules::SRatio* FindRatio(const CGameNetwork& session, const CFastString& method)
{
    const auto& ratios = session.VoteRules.Ratios;
    const auto found = std::ranges::find(ratios, GetPresentName(method), &SGameVoteRules::SRatio::Method);
    return found == ratios.end() ? nullptr : &*found;
}

} // namespace

std::optional<CFastStringInt> DescribeCallVote(const CGameNetwork& session, const CFastString& method,
                                               const CFastString& parameter)
{
    const SVotedCall* const call = FindVotedCall(method, parameter);
    // A call without a row reads like "SetWarmUp True". A parameter that starts with '<' is left
    // out.
    if (!call) return FromUtf8(method + (parameter.starts_with('<') ? "" : ' ' + parameter));
    // "bob,spam" gives "bob". Without a comma, find returns npos and substr keeps the whole text.
    const CFastString login = parameter.substr(0, parameter.find(',')); // a reason may follow the login
    const bool namesPlayer = call->Names == SVotedCall::Player;
    const CGameNetPlayerInfo* const player = namesPlayer ? FindNamedPlayer(session, login) : nullptr;
    // StartCallVote then refuses the vote, and a machine that is about to show it cancels it.
    if (namesPlayer && !player) return {};
    return FormatArgs(CClassicI18n::s_Instance.Translate(call->Text), { player ? player->Name : FromUtf8(parameter) });
}

bool TakesMapIndex(const CFastString& method)
{
    // An empty parameter is enough, because the rows with Map are not bound to a certain
    // parameter.
    const SVotedCall* const call = FindVotedCall(method, {});
    return call && call->Names == SVotedCall::Map;
}

// A method without a row, or "Echo", is open to players once it has a ratio of its own in the
// rules. If that ratio is -1, StartCallVote still refuses the vote.
bool MayPlayersAskFor(const CGameNetwork& session, const CFastString& method, const CFastString& parameter)
{
    // Tools talk to each other by "Echo". Players read only the first of its two texts, so a harmless question could
    // bring tools a command.
    return (FindVotedCall(method, parameter) && method != "Echo") || FindRatio(session, method);
}

// Leaves room for rounding around -1: -0.95 still counts as "no votes", while -0.5 is no valid
// ratio.
static constexpr float kMaxOfNoVotes = -0.9f;

bool IsVoteRatio(float ratio)
{
    // The XML-RPC library would crash when tools ask for an infinite ratio.
    return std::isfinite(ratio) && (ratio <= kMaxOfNoVotes || (0 <= ratio && ratio <= 1));
}

float GetCallVoteRatioFor(const CGameNetwork& session, const CFastString& method)
{
    const SGameVoteRules::SRatio* const own = FindRatio(session, method);
    return own ? own->Ratio : session.VoteRules.DefaultRatio;
}

CFastString SetCallVoteRatio(CGameNetwork& session, float ratio)
{
    if (!IsVoteRatio(ratio)) return "Ratio must be between 0 and 1, or -1";
    session.VoteRules.DefaultRatio = ratio;
    return {};
}

CFastString SetCallVoteRatios(CGameNetwork& session, std::vector<SGameVoteRules::SRatio> ratios)
{
    constexpr size_t kShortestName = 3;
    float ofOthers = session.VoteRules.DefaultRatio;
    // Works on the list that was passed in, and the session is written only after the loop, so a
    // refusal halfway changes nothing.
    for (SGameVoteRules::SRatio& each : ratios) {
        const bool isForOthers = each.Method == "*";
        if (!IsVoteRatio(each.Ratio)) return "invalid voteratio ratio.";
        if (!isForOthers && (each.Method.size() < kShortestName || each.Method.find('*') != each.Method.npos))
            return "invalid voteratio command.";
        // If "*" occurs more than once, the last one counts.
        if (isForOthers) ofOthers = each.Ratio;
        // For other methods the first entry counts, because FindRatio stops there. "NextChallenge"
        // followed by "NextMap" leaves the ratio of the former in force.
        each.Method = GetPresentName(each.Method);
    }
    std::erase_if(ratios, [](const SGameVoteRules::SRatio& each) { return each.Method == "*"; });
    session.VoteRules.Ratios = std::move(ratios);
    session.VoteRules.DefaultRatio = ofOthers;
    return {};
}

CFastString SetCallVoteTimeOut(CGameNetwork& session, s32 timeOut)
{
    session.VoteRules.TimeOut = u32(timeOut);
    const bool isEnabled = timeOut != 0;
    // Only switching votes on or off changes the server info; going from 60000 to 30000 does not.
    // An open vote keeps its end time.
    if (std::exchange(session.ServerInfo->CallVoteEnabled, isEnabled) != isEnabled)
        session.ServerInfo->UpgradeInfoLevel(EServerInfoUpdate::Settings);
    return {};
}
