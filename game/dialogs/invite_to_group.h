#pragma once

#include "game/menus/ctn_menus.h"

#include <functional>

// Asks for a login until that player could be invited. False: nobody was.
using FInvite = std::function<CMwRoutineOf<bool>(CFastString login)>;
CMwRoutineOf<bool> DialogInviteToGroup(CMwNodRef<CGameCtnMenus> menus, FInvite invite);
