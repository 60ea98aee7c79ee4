#pragma once

#include "core/text/text.h"

// What a machine is busy with, such as menus, a local map, or a game with others. Players and servers tell the other
// machines their state. The states of a game with others are bits.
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
    kStateAnimationEditor,
    kStateSkinEditor,

    kNetMenus = 0x100,
    kNetSetUp = 0x200,
    kNetRoundStart = 0x400,
    kNetPlaying = 0x800,
    kNetRoundEnd = 0x1000,
    kNetTitleSync = 0x2000, // no code here sets this state and the next two, but other programs may
    kNetTitlePlaying = 0x4000,
    kNetTitleRoundEnd = 0x8000,
};

// Masks of states, because different code counts different states as "in a round". Each mask contains the one before.

// A player who comes into one of these states has joined the game, and the other players are told so.
constexpr u32 kNetInPlay = kNetPlaying | kNetTitleSync | kNetTitlePlaying | kNetTitleRoundEnd;
constexpr u32 kNetInRound = kNetInPlay | kNetRoundStart; // states of a server whose players may join the round
constexpr u32 kNetOnMap = kNetInRound | kNetRoundEnd;    // players in these states count as playing, unless they watch
constexpr u32 kNetBeyondMenus = kNetOnMap | kNetSetUp;   // all states in which a game has been set up
constexpr u32 kNetAnyGame = kNetBeyondMenus | kNetMenus; // all states of games with others, also before one begins

CFastString GetGameStateName(u32 state);

// Returns whether the player edits a map or plays on it without a server, or edits a replay in the full editor.
constexpr bool IsLocalChallengeGameState(u32 state)
{
    return state == kStateLocalEditor || state == kStateLocalPlaying || state == kStateReplayEditor;
}
constexpr bool IsLocalChallengeEndState(u32 state) { return state == kStateLocalEnd; }
