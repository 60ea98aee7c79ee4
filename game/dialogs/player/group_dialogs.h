#pragma once

#include "game/application/ctn_app.h"

// Dialogs for the groups of the player. The members of a group are ranked among themselves.
CMwRoutine DialogCreateGroup(CGameCtnApp& app);
CMwRoutine DialogAddGroup(CGameCtnApp& app); // lets the player join a group, or create one
CMwRoutineOf<CMwNodRef<CGameLeague>> DialogSelectGroup(CGameCtnApp& app, bool canCancel); // null: none was chosen

// Dialogs for one group. If the player clicks on a member who is playing, the menus then ask whether to join this
// member's server.
CMwRoutine DialogManageGroup(CGameCtnApp& app, CMwNodRef<CGameLeague> group);
// Returns the member that the player has clicked, and forgets the click. Returns null if no member was clicked.
CMwNodRef<CGameBuddy> TakeClickedMember(CGameCtnMenus& menus);
CMwRoutine DialogViewPlayersInGroup(CGameCtnApp& app, CMwNodRef<CGameLeague> group);
CMwRoutine DialogInviteToGroup(CGameCtnApp& app, CMwNodRef<CGameLeague> group);
