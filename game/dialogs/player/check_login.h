#pragma once

#include "game/menus/ctn_menus.h"

// Asks the master server about a login, while the player waits or gives up. True: it is as wanted. Otherwise he was
// told why not.
enum class ELoginWanted : u32 { Free, Known };
CMwRoutineOf<bool> DoCheckLogin(CMwNodRef<CGameCtnMenus> menus, CFastString login, ELoginWanted wanted,
                                bool tellsSuccess);
