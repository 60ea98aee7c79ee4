#include "game/game_state.h"

#include "core/text/format.h"

static constexpr struct {
    u32 State;
    const char* Name;
} kGameStates[] = {
    { 0, "None" },
    { 1, "StartUp" },
    { 2, "Menus" },
    { 3, "Bench" },
    { 4, "Quit" },
    { 5, "Local_Challenge_Init" },
    { 6, "Local_Challenge_Editor" },
    { 7, "Local_Challenge_Playing" },
    { 8, "Local_Challenge_PlayingEnd" },
    { 9, "Local_Challenge_ReplayEditor" },
    { 11, "Local_Challenge_Replay" },
    { 12, "Local_Challenge_End" },
    { 13, "Local_Challenge_DirectOpponent" },
    { 14, "Local_Challenge_DirectScore" },
    { 15, "Local_Challenge_CampaignOpponent" },
    { 16, "Local_Challenge_QuickReplay" },
    { 0x100, "Net_Menus" },
    { 0x400, "Net_Challenge_Init" },
    { 0x800, "Net_Challenge_Playing" },
    { 0x1000, "Net_Challenge_ExitRound" },
    { 0x2000, "NetSKPlaying_Sync" },
    { 0x4000, "NetSKPlaying_Play" },
    { 0x8000, "NetSKPlaying_Exit" },
};

CFastString GetGameStateName(u32 state)
{
    for (const auto& [number, name] : kGameStates)
        if (number == state) return name;
    return "Unknown (" + Grouped(state) + ")";
}
