#pragma once

#include "game/menus/menus_part.h"

// Gives a member a fixed number, wherever it stands in its table, because some files name members by their numbers.
//   AtNumber(0x12D, ACTION(MenuInternetLeague_OnFilterGameMode)),
consteval SMwMemberInfo AtNumber(u32 number, SMwMemberInfo action)
{
    action.FixedId = ClassIdOf<CGameCtnMenus> | number;
    return action;
}
