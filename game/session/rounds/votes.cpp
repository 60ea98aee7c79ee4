/*
 * Turns the running vote into a line of text and carries out a decision about the round. The text
 * comes from the session's CallVote and does not change it. The commands do not load a map
 * themselves: they choose the next index in the session's Maps and raise RoundMustEnd, which
 * leaves the change to the end of the round.
 */
#include "game/session/rounds/votes.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/text/format.h"
#include "game/application/translated.h"
#include "game/players/net_player_info.h"
#include "game/session/ctn_network.h"
#include "game/session/rounds/map_list.h"
#include "game/session/rounds/seats.h"
#include "game/session/tools/votes.h"

#include <algorithm>
#include <charconv>

// Returns the text for Yes or No: the key to press for this answer, and how many players have given it. The answer that
// the local player has given is coloured, and has no key.
static CFastStringInt FormatBallots(const SGameCallVote& vote, bool isYes)
{
    const CFastStringInt count = Translated(isYes ? u"Yes" : u"No") + Widen(Format("=%u", isYes ? vote.Yes : vote.No));
    // With 3 votes against 1 and the local player's Yes given, the two parts read "$<$0FFYes=3$>"
    // and "[F2]No=1". The outer marks keep the colour from running on into the rest of the line.
    return vote.OwnBallot == isYes ? u"$<$0FF" + count + u"$>" : (isYes ? u"[F1]" : u"[F2]") + count;
}

CFastStringInt FormatVoteLine(const CGameCtnNetwork& session)
{
    const SGameCallVote& vote = session.CallVote;
    const CFastStringInt question = GetCallVoteQuestion(session) + u' ';
    if (!CanPlayerVote(session, *session.LocalPlayer)) return question + Translated(u"You cannot vote.");
    const CFastStringInt line = question + FormatBallots(vote, true) + u", " + FormatBallots(vote, false);
    if (vote.EndTime <= SGameCallVote::kNoEnd) return line;
    const u32 now = CMwCmdBufferCore::s_Instance->GetGameTime();
    // Whole seconds, rounded down: 7500 milliseconds left give {7s}. The comparison comes first
    // because the times are unsigned, and a subtraction after the end would give a huge number.
    return line + Widen(Format(", {%us}", vote.EndTime > now ? (vote.EndTime - now) / 1000 : 0));
}

bool RunRoundCommand(CGameCtnNetwork& session, const CFastString& name, const std::vector<CFastString>& parameters)
{
    CGameMapList& maps = *session.Maps;
    const auto is = [&](std::initializer_list<const char*> names) {
        return std::ranges::any_of(names, [&](const char* each) { return EqualsNoCase(each, name); });
    };
    const bool isOnlyNext = is({ "SetNextMapIndex" });
    if (is({ "AutoTeamBalance" })) return BalanceTeams(session), true;
    if (is({ "RestartMap", "ChallengeRestart", "RestartChallenge" }))
        maps.SetNextIndex(maps.GetCurrentServerMap());
    else if (isOnlyNext || is({ "JumpToMapIndex" })) {
        u32 index = 0;
        // The reference keeps the temporary text alive to the end of the block, so the pointers
        // given to from_chars stay valid.
        const CFastString& text = parameters.empty() ? CFastString() : parameters.front();
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), index);
        // The whole text has to be a number within the list, so an empty text, "-1" and "3x" are
        // refused before anything has changed.
        if (error != std::errc() || end != text.data() + text.size() || index >= maps.Get().size()) return false;
        maps.SetNextIndex(index);
    } else if (!is({ "NextMap", "NextChallenge" }))
        return false;
    // SetNextMapIndex only chooses the map and lets the round go on. The |= keeps a request to end
    // the round that was made earlier.
    session.RoundMustEnd |= !isOnlyNext;
    return true;
}
