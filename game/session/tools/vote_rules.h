#pragma once

#include "core/text/text.h"
#include "game/session/network.h"

#include <optional>

// On what players may vote, and how many of them have to agree.

// Describes a vote as players read it. Returns nothing if the vote names a player who is not there.
std::optional<CFastStringInt> DescribeCallVote(const CGameNetwork& session, const CFastString& method,
                                               const CFastString& parameter);
bool IsVoteOnMap(const CFastString& method); // whether the method's parameter is the index of a map
// Only players are limited: tools may also ask for a vote on other calls.
bool MayPlayersAskFor(const CGameNetwork& session, const CFastString& method, const CFastString& parameter);

bool IsVoteRatio(float ratio); // also true for the ratio that means no votes
float GetCallVoteRatioFor(const CGameNetwork& session, const CFastString& method);

// Makes the caller of the open vote wait before calling another one. Call it when players have rejected the vote, or
// the owner of the server has cancelled it. A vote that a new map cuts off may be called again at once.
void StartCallVoteCooldown(CGameNetwork& session);

// The SetCallVote functions return why they have refused. Then nothing has changed.
CFastString SetCallVoteRatio(CGameNetwork& session, double ratio); // for methods without a ratio of their own
CFastString SetCallVoteRatios(CGameNetwork& session, std::vector<SGameVoteRules::SRatio> ratios); // "*": all others
CFastString SetCallVoteTimeOut(CGameNetwork& session, s32 timeOut);                               // ms; 0: no votes
