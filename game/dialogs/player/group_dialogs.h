#pragma once

#include "game/application/ctn_app.h"

// The player's groups, who rank among themselves.
CMwRoutine DialogCreateGroup(CGameCtnApp& app);
CMwRoutine DialogAddGroup(CGameCtnApp& app); // he joins one, or makes his own
CMwRoutineOf<CMwNodRef<CGameLeague>> DialogSelectGroup(CGameCtnApp& app, bool canCancel); // null: none

// One of them. Who clicks on a member who plays wants to join him: that is then the result of the menus.
CMwRoutine DialogManageGroup(CGameCtnApp& app, CMwNodRef<CGameLeague> group);
CMwNodRef<CGameBuddy> TakeClickedMember(CGameCtnMenus& menus); // once; null: it was somebody else
CMwRoutine DialogViewPlayersInGroup(CGameCtnApp& app, CMwNodRef<CGameLeague> group);
CMwRoutine DialogInviteToGroup(CGameCtnApp& app, CMwNodRef<CGameLeague> group);
