#pragma once

#include "core/text/text.h"

// What a machine is busy with, as players see it in each other's records: menus, a map that the player has for himself,
// or a game with others. The states of the latter are bits.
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
    kNetPreparing = 0x400,
    kNetPlaying = 0x800,
    kNetRoundEnd = 0x1000,
    kNetTitleSync = 0x2000, // of titles with rounds of their own
    kNetTitlePlaying = 0x4000,
    kNetTitleRoundEnd = 0x8000,
};

// Who is "in a round" depends on the question. Each mask holds the one before.
constexpr u32 kNetInPlay = kNetPlaying | kNetTitleSync | kNetTitlePlaying |
                           kNetTitleRoundEnd;            // who has come to play: others are told, and he may vote
constexpr u32 kNetInRound = kNetInPlay | kNetPreparing;  // of the server: its players may come along
constexpr u32 kNetOnMap = kNetInRound | kNetRoundEnd;    // who counts as playing, unless he watches
constexpr u32 kNetBeyondMenus = kNetOnMap | kNetSetUp;   // who hears of others
constexpr u32 kNetAnyGame = kNetBeyondMenus | kNetMenus; // of the server: there is a game to join

CFastString GetGameStateName(u32 state);

// A map that the player has for himself: he edits it, drives on it, or looks at a replay.
constexpr bool IsLocalChallengeGameState(u32 state)
{
    return state == kStateLocalEditor || state == kStateLocalPlaying || state == kStateReplayEditor;
}
constexpr bool IsLocalChallengeEndState(u32 state) { return state == kStateLocalEnd; }
