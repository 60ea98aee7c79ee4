#pragma once

#include "core/text/text.h"

#include <optional>
#include <unordered_map>

// A vote of the players on a remote call: votes.h
struct SGameCallVote {
    bool IsOpen = false;
    u16 Id = 0;
    CFastString Method, Parameter, Caller; // Caller: the login of the player who called the vote; empty for a tool
    CFastStringInt CallerName, Text;       // as players see them
    static constexpr u32 kNoEnd = 1;
    u32 EndTime = kNoEnd; // in ms of game time
    enum EVoters : u8 { ActivePlayers, AnyPlayer, Everybody } AllowedVoters = AnyPlayer;
    u32 Yes = 0, No = 0;
    std::optional<bool> OwnBallot;
    u32 OwnBallotTime = 0;

    // Only set on the server
    CFastString Request; // the remote call that the vote is about, as XML
    u32 RequestRpcLevel = 0;
    float Ratio = 0;
    std::unordered_map<CFastString, bool> Ballots; // by login
    bool IsTallyDue = false;
};

struct SGameVoteRules {
    struct SRatio {
        CFastString Method;
        // A vote passes if more than this part of the voters agrees, or with a ratio of 1, if all of them agree. When
        // the time is up, only those who have voted count. With a ratio below 0, there is no vote on this method,
        // unless a tool names another ratio for the vote.
        float Ratio;
    };
    std::vector<SRatio> Ratios;
    float DefaultRatio = 0.5f;
    u32 TimeOut = 60000; // ms; 0: no votes at all
    // by login: when a vote of this player was last rejected, or cancelled by a tool, in ms of game time
    std::unordered_map<CFastString, u32> BlockStartsByCaller;
    u16 LastId = 0;
};
