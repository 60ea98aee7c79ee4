#include "game/players/player_inputs.h"

#include <deque>

// No input is ever removed, because inputs are known by their addresses, and a replay of an earlier game may refer to
// one.
struct SInputOfPlayer : SInputDesc {
    u32 Player;
    const SInputDesc* Common;
};
static std::deque<SInputOfPlayer> s_Inputs;

const SInputDesc* CommonInput(const SInputDesc* input)
{
    const auto found = std::ranges::find(s_Inputs, input, [](const SInputOfPlayer& each) { return &each; });
    return found == s_Inputs.end() ? input : found->Common;
}

const SInputDesc* InputOfPlayer(u32 player, const SInputDesc* input)
{
    if (player == 0) return input;
    const auto found = std::ranges::find_if(
        s_Inputs, [=](const SInputOfPlayer& each) { return each.Player == player && each.Common == input; });
    return found == s_Inputs.end() ? &s_Inputs.emplace_back(SInputOfPlayer{ *input, player, input }) : &*found;
}
