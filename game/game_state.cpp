/*
 * Turns the number of a game state into a name by searching a table from the top. A number without
 * a row still gives a readable text that contains it, so kStateReplayClipEditor becomes "Unknown
 * (10)".
 */
#include "game/game_state.h"

#include "core/text/format.h"

static constexpr struct {
    u32 State;
    const char* Name;
} kGameStates[] = {
    { kStateNone, "None" },
    { kStateStartUp, "StartUp" },
    { kStateMenus, "Menus" },
    { kStateBench, "Bench" },
    { kStateQuit, "Quit" },
    { kStateLocalInit, "Local_Challenge_Init" },
    { kStateLocalEditor, "Local_Challenge_Editor" },
    { kStateLocalPlaying, "Local_Challenge_Playing" },
    { kStateLocalPlayingEnd, "Local_Challenge_PlayingEnd" },
    { kStateReplayEditor, "Local_Challenge_ReplayEditor" },
    { kStateReplay, "Local_Challenge_Replay" },
    { kStateLocalEnd, "Local_Challenge_End" },
    { kStateOpponent, "Local_Challenge_DirectOpponent" },
    { kStateScoreRequest, "Local_Challenge_DirectScore" },
    { kStateCampaignRequest, "Local_Challenge_CampaignOpponent" },
    { kStateQuickReplay, "Local_Challenge_QuickReplay" },
    { kNetMenus, "Net_Menus" },
    { kNetRoundStart, "Net_Challenge_Init" },
    { kNetPlaying, "Net_Challenge_Playing" },
    { kNetRoundEnd, "Net_Challenge_ExitRound" },
    { kNetTitleSync, "NetSKPlaying_Sync" },
    { kNetTitlePlaying, "NetSKPlaying_Play" },
    { kNetTitleRoundEnd, "NetSKPlaying_Exit" },
};

CFastString GetGameStateName(u32 state)
{
    // The whole number must match. The states of a game with others are bits, but a mask of
    // several, such as kNetInRound, equals no row and ends in the fallback below.
    for (const auto& [number, name] : kGameStates)
        if (number == state) return name;
    return "Unknown (" + Grouped(state) + ")";
}
