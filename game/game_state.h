#pragma once

#include "core/text/text.h"

// What the application is busy with: in menus, in a map of its own, on a server (game/session/role.h). As players see
// it in each other's records.
enum EGameState : u32 {
    kStateNone,
    kStateStartUp,
    kStateMenus,
    kStateBench,
    kStateQuit,
    kStateLocalInit,
    kStateLocalEditor,
    kStateLocalPlaying,
    kStateLocalPlayingEnd,
    kStateReplayEditor,
    kStateReplayClipEditor,
    kStateReplay,
    kStateLocalEnd,
    kStateOpponent,
    kStateScoreRequest,
    kStateCampaignRequest,
    kStateQuickReplay,
    kStateModeScript,
};
CFastString GetGameStateName(u32 state);

// A map that the player has for himself: he edits it, drives on it, or looks at a replay.
constexpr bool IsLocalChallengeGameState(u32 state)
{
    return state == kStateLocalEditor || state == kStateLocalPlaying || state == kStateReplayEditor;
}
constexpr bool IsLocalChallengeEndState(u32 state) { return state == kStateLocalEnd; }
