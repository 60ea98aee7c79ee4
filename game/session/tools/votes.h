#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "game/session/tools/method.h"

class CGameNetFormCallVote;
class CGameNetPlayerInfo;

// Players decide by a vote whether a remote call is made, for example to go to the next map, or to send somebody away.
// The server opens a vote, counts the ballots and makes the call; all machines show it. vote_rules.h tells what they
// may vote on.

std::span<const SToolMethod> GetVoteMethods();
inline constexpr const char* kVotedCallOrigin = "a vote"; // marks remote calls that a vote has decided on

// What StartCallVote needs to open a vote on the server. StartCallVote returns why there is no vote, or an empty text
// if the vote is open.
struct SNewCallVote {
    CFastString Request;   // the remote call to make, as XML
    CFastString Caller;    // the login of the player who asks for the vote; empty: a tool
    u32 Level = kRpcAdmin; // the level of rights with which the call is made
    float Ratio = -1;      // -1: the ratio of the vote rules
    u32 TimeOut = 0;       // ms; 0: as the vote rules say, 1: no time limit
    s32 AllowedVoters = 1; // one of SGameCallVote::EVoters; below 0: AnyPlayer
};
CFastString StartCallVote(CGameNetwork& session, const SNewCallVote& asked);
void UpdateCallVote(CGameNetwork& session); // called each frame
void SendCallVoteTo(CGameNetwork& session, const CGameNetPlayerInfo& player);
void CancelCallVote(CGameNetwork& session);

// What the server and the machines of all players do in a vote.
void OnCallVoteForm(CGameNetwork& session, const CGameNetFormCallVote& form);
bool CanPlayerVote(const CGameNetwork& session, const CGameNetPlayerInfo& player);
// like CanPlayerVote, but false for ten seconds after the player has voted; after that, the answer can be changed
bool CanLocalPlayerVote(const CGameNetwork& session);
void CastLocalVote(CGameNetwork& session, bool isYes);
CFastStringInt GetCallVoteQuestion(const CGameNetwork& session);

// The CallVote functions ask for a vote in the name of the local player, also on a server of others. They return why
// there is no vote, or an empty text if the vote is open.
CMwRoutineOf<CFastString> CallVoteOn(CMwNodRef<CGameNetwork> session, CFastString method, CRpcValue parameters);
CMwRoutineOf<CFastString> CallVoteKick(CMwNodRef<CGameNetwork> session, CFastString login);
CMwRoutineOf<CFastString> CallVoteBan(CMwNodRef<CGameNetwork> session, CFastString login);
CFastStringInt FormatCallVoteError(const CFastString& reason);
