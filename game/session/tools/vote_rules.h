#pragma once

#include "core/text/text.h"
#include "game/session/network.h"

#include <optional>

// What players may vote on, and how many of them have to agree.

// Describes a vote as players read it. Returns nothing if the player who would be kicked or banned is not there.
std::optional<CFastStringInt> DescribeCallVote(const CGameNetwork& session, const CFastString& method,
                                               const CFastString& parameter);
bool TakesMapIndex(const CFastString& method); // whether the method's parameter is the index of a map
// Returns whether players may ask for a vote on a call. Tools may also ask for a vote on other calls.
bool MayPlayersAskFor(const CGameNetwork& session, const CFastString& method, const CFastString& parameter);

// Returns true for ratios from 0 to 1, and for -1. In the vote rules, -1 forbids votes, except those for which a tool
// gives another ratio. In a request for a vote, -1 stands for the ratio of the vote rules.
bool IsVoteRatio(float ratio);
float GetCallVoteRatioFor(const CGameNetwork& session, const CFastString& method);

// Makes the caller of the open vote wait before calling another one. Call it when the vote has failed, or the owner of
// the server has cancelled it. A vote that a new map cuts off may be called again at once.
void BlockVoteCaller(CGameNetwork& session);

// The SetCallVote functions return why they have refused. Then nothing has changed.
CFastString SetCallVoteRatio(CGameNetwork& session, float ratio); // for methods without a ratio of their own
CFastString SetCallVoteRatios(CGameNetwork& session, std::vector<SGameVoteRules::SRatio> ratios); // "*": all others
CFastString SetCallVoteTimeOut(CGameNetwork& session, s32 timeOut);                               // ms; 0: no votes
