#pragma once

#include "game/menus/ctn_menus.h"

// Asks the master server about a login. Returns true if nobody uses the login yet (`Free`), or if it exists and is
// valid (`Known`). Otherwise tells the player why not, and returns false. Also returns false if the player cancels.
enum class ELoginWanted : u32 { Free, Known };
CMwRoutineOf<bool> DoCheckLogin(CMwNodRef<CGameCtnMenus> menus, CFastString login, ELoginWanted wanted,
                                bool tellsSuccess);
