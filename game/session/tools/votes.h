#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "game/session/tools/method.h"

class CGameNetFormCallVote;
class CGameNetPlayerInfo;

// Players decide by a vote whether a remote call is made: to go to the next map, or to send somebody away. The server
// opens a vote, counts the ballots and makes the call; all others show it. vote_rules.h tells on what they may vote.

std::span<const SToolMethod> GetVoteMethods();
inline constexpr const char* kVotedCallOrigin = "a vote"; // whose word it is

// On the server. The answer is why not; empty: the vote is open.
struct SNewCallVote {
    CFastString Request;   // XML
    CFastString Caller;    // the player who asks for it; empty: a tool
    u32 Level = kRpcAdmin; // with whose rights the call is made
    float Ratio = -1;      // that of the rules
    u32 TimeOut = 0;       // ms; 0: that of the rules, 1: none
    s32 Voters = 1;        // SGameCallVote::EVoters
};
CFastString StartCallVote(CGameNetwork& session, const SNewCallVote& asked);
void UpdateCallVote(CGameNetwork& session); // each frame
void SendCallVoteTo(CGameNetwork& session, const CGameNetPlayerInfo& player);
void CancelCallVote(CGameNetwork& session);

// On all machines
void TakeCallVoteForm(CGameNetwork& session, const CGameNetFormCallVote& form);
bool CanPlayerVote(const CGameNetwork& session, const CGameNetPlayerInfo& player);
bool CanLocalPlayerVote(const CGameNetwork& session); // once in a while
void CastLocalVote(CGameNetwork& session, bool isYes);
CFastStringInt GetCallVoteQuestion(const CGameNetwork& session);

// The local player asks for a vote, also on a server of others. The answer is why not; empty: the vote is open.
CMwRoutineOf<CFastString> CallVoteOn(CMwNodRef<CGameNetwork> session, CFastString method, CRpcValue parameters);
CMwRoutineOf<CFastString> CallVoteKick(CMwNodRef<CGameNetwork> session, CFastString login);
CMwRoutineOf<CFastString> CallVoteBan(CMwNodRef<CGameNetwork> session, CFastString login);
CFastStringInt FormatCallVoteError(const CFastString& reason);
