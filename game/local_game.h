#pragma once

#include "core/class_ids.h"
#include "core/nod.h"

// What is played or edited without a server, and for which purpose.
enum ELocalGame : u32 {
    kNoLocalGame,
    kLocalMap = 1, // a map that the player has chosen in the menus, or opened by a link
    kLocalCampaignMap = 2,
    kLocalReplayOpponent = 3,
    kLocalScoreRequest = 4, // the player runs against the score of another player
    kLocalEditor = 6,
    kLocalTestEditor = 7,
    kLocalGhost = 8, // the player records a ghost
    kLocalOtherEditor = 9,
    kLocalReplay = 12,
    kLocalHotSeat = 13,
    kLocalSplitScreen = 14,
    kLocalServerMode = 15, // played with the title's mode for servers
};

constexpr bool IsPlayMode(ELocalGame kind)
{
    return (kLocalMap <= kind && kind <= kLocalScoreRequest) || kind == kLocalGhost;
}
constexpr bool HasOpponent(ELocalGame kind) { return kind == kLocalReplayOpponent || kind == kLocalScoreRequest; }
constexpr bool HasSeveralPlayers(ELocalGame kind) { return kind == kLocalHotSeat || kind == kLocalSplitScreen; }
constexpr bool IsEditMode(ELocalGame kind) // true for kinds that open the map in an editor
{
    return kind == kLocalEditor || kind == kLocalTestEditor || kind == kLocalOtherEditor;
}

// What is played or edited without a server: the map, the campaign and the kind of game. A new choice replaces all
// three, so that nothing of an earlier one stays.
struct SMapChoice {
    CMwNodRef<CGameCtnChallengeInfo> Map = {}; // null if none was chosen: a new one is made, or a replay brings its own
    // The campaign in which the map was chosen, or which has this map; or null. In solo games, the map is played by the
    // campaign's mode, or else by the title's.
    CMwNodRef<CGameCtnCampaign> Campaign = {};
    ELocalGame Kind = kNoLocalGame;
};
