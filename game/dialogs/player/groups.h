#pragma once

#include "game/application/ctn_app.h"

// Groups of players who are ranked among themselves. Each function that returns a bool returns true if it has
// succeeded.
CMwRoutineOf<bool> DoSubscribeToGroup(CGameCtnApp& app, CFastString login, CFastString password);
CMwRoutineOf<bool> DoInviteToGroup(CGameCtnApp& app, CFastString player, CMwNodRef<CGameLeague> group, bool isByMail);
CMwRoutineOf<bool> DoCreateAGroup(CGameCtnApp& app, CFastStringInt name, CFastString login, CFastString password);
CMwRoutineOf<bool> DoUnsubscribeFromGroup(CGameCtnApp& app, CMwNodRef<CGameLeague> group);
CMwRoutineOf<bool> SetAsDefaultGroup(CGameCtnApp& app, CMwNodRef<CGameLeague> group);

// Asks the master server for the player's groups, if they are not up to date. Returns false if the master server cannot
// be asked, or reports an error.
CMwRoutineOf<bool> EnsureSubscribedGroups(CGameCtnApp& app);
CMwRoutine GroupShowWarningsMessages(CGameCtnApp& app); // warns about too many groups, once per loaded profile
