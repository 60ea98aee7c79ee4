#pragma once

#include "core/class_ids.h"
#include "core/nod.h"

// What is played or edited without a server, and how it came to that.
enum ELocalGame : u32 {
    kNoLocalGame,
    kLocalMap = 1, // that was chosen from a list
    kLocalCampaignMap = 2,
    kLocalReplayOpponent = 3,
    kLocalScoreRequest = 4, // of another player, who is to be beaten
    kLocalEditor = 6,
    kLocalTestRun = 7,
    kLocalGhost = 8, // is recorded for its editor
    kLocalOtherEditor = 9,
    kLocalReplay = 12,
    kLocalPlaylist = 13,
    kLocalSplitScreen = 14,
    kLocalServerMode = 15, // with the rules of the last server
};

constexpr bool IsPlayMode(ELocalGame kind)
{
    return (kLocalMap <= kind && kind <= kLocalScoreRequest) || kind == kLocalGhost;
}
constexpr bool HasOpponent(ELocalGame kind) { return kind == kLocalReplayOpponent || kind == kLocalScoreRequest; }
constexpr bool HasSeveralPlayers(ELocalGame kind) { return kind == kLocalPlaylist || kind == kLocalSplitScreen; }
constexpr bool IsEditMode(ELocalGame kind) // no map in a pack
{
    return kind == kLocalEditor || kind == kLocalTestRun || kind == kLocalOtherEditor;
}

// A map, and all that follows from how it was chosen. It goes from the page to the end of the game as a whole: nothing
// of the former choice stays.
struct SMapChoice {
    CMwNodRef<CGameCtnChallengeInfo> Map = {}; // null: a new one, or none
    CMwNodRef<CGameCtnCampaign> Campaign = {}; // that it was chosen in, whose mode holds; null: none
    ELocalGame Kind = kNoLocalGame;
};
