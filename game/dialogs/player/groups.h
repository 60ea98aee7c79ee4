#pragma once

#include "game/application/ctn_app.h"

// Groups of players who rank among themselves. True: it is done, and the player was told so.
CMwRoutineOf<bool> DoSubscribeToGroup(CGameCtnApp& app, CFastString login, CFastString password);
CMwRoutineOf<bool> DoInviteToGroup(CGameCtnApp& app, CFastString player, CMwNodRef<CGameLeague> group, bool isInstall);
CMwRoutineOf<bool> DoCreateAGroup(CGameCtnApp& app, CFastStringInt name, CFastString login, CFastString password);
CMwRoutineOf<bool> DoUnsubscribeFromGroup(CGameCtnApp& app, CMwNodRef<CGameLeague> group);
CMwRoutineOf<bool> SetAsDefaultGroup(CGameCtnApp& app, CMwNodRef<CGameLeague> group);

CMwRoutineOf<bool> EnsureSubscribedGroups(CGameCtnApp& app); // his own, from the master server. False: unknown
CMwRoutine GroupShowWarningsMessages(CGameCtnApp& app);      // when there are too many
