#pragma once

#include "game/menus/menus_part.h"

// Some actions have a number that others know them by, wherever they stand in their table.
//   AtNumber(0x12D, ACTION(MenuInternetLeague_OnFilterGameMode)),
consteval SMwMemberInfo AtNumber(u32 number, SMwMemberInfo action)
{
    action.FixedId = ClassIdOf<CGameCtnMenus> | number;
    return action;
}
