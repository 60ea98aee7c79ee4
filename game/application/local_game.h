#pragma once

#include "platform/types.h"

// What is played or edited without a server, and how it came to that: CGameCtnApp::LocalGameKind.
enum ELocalGame : u32 {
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

constexpr bool IsPlayMode(u32 kind) { return (kind >= kLocalMap && kind <= kLocalScoreRequest) || kind == kLocalGhost; }
constexpr bool IsMode3Or4(u32 kind) { return kind == kLocalReplayOpponent || kind == kLocalScoreRequest; }
constexpr bool IsMode6Or7(u32 kind) { return kind == kLocalEditor || kind == kLocalTestRun; }
constexpr bool IsEditMode(u32 kind) { return IsMode6Or7(kind) || kind == kLocalOtherEditor; } // no map in a pack
