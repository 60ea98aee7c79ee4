#pragma once

#include "core/text/text.h"
#include "game/session/network.h"

#include <optional>

// On what players may vote, and how many of them have to agree.

// As players read it. Nothing when it names somebody who is not there.
std::optional<CFastStringInt> DescribeCallVote(const CGameNetwork& session, const CFastString& method,
                                               const CFastString& parameter);
bool IsVoteOnMap(const CFastString& method); // its parameter is the number of one
// Tools may ask for a vote on anything.
bool MayPlayersAskFor(const CGameNetwork& session, const CFastString& method, const CFastString& parameter);

bool IsVoteRatio(float ratio); // also the one for no votes
float GetCallVoteRatioFor(const CGameNetwork& session, const CFastString& method);

// Players have decided on the open vote, or the owner has. Until then its caller may call it again: a new map cuts it
// off.
void EndTurnToVote(CGameNetwork& session);

// The answer is why not; then nothing has changed.
CFastString SetCallVoteRatio(CGameNetwork& session, double ratio); // of calls without one of their own
CFastString SetCallVoteRatios(CGameNetwork& session, std::vector<SGameVoteRules::SRatio> ratios); // "*": likewise
CFastString SetCallVoteTimeOut(CGameNetwork& session, s32 timeOut);                               // ms; 0: no votes
