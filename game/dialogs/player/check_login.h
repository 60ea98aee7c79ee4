#pragma once

#include "game/menus/ctn_menus.h"

// Asks the master server about a login; the player can cancel that. Returns true if the login is as wanted. Otherwise
// the player was told why not, or has cancelled.
enum class ELoginWanted : u32 { Free, Known };
CMwRoutineOf<bool> DoCheckLogin(CMwNodRef<CGameCtnMenus> menus, CFastString login, ELoginWanted wanted,
                                bool tellsSuccess);
