#pragma once

#include "game/application/ctn_app.h"
#include "game/drovalink/host.h"

// The player's friends. The master server keeps the list. The profile takes over the changes that the server has
// confirmed.

using EBuddyAction = SGameDrovalinkHost::EBuddyAction; // for Invite, the `login` of BuddyDo is an e-mail address
using SBuddyResult = SGameDrovalinkHost::SBuddyResult;
CMwRoutineOf<SBuddyResult> BuddyDo(CGameCtnApp& app, CFastString login, EBuddyAction action, bool isSilent);
// Asks the player whether a page may invite `receivers` as friends, because they get a letter in the player's name. One
// question is asked for all of them.
CMwRoutineOf<bool> AskBeforeInviting(CGameCtnApp& app, std::vector<CFastString> receivers);
CMwRoutineOf<bool> BuddyDoAndTell(CGameCtnApp& app, CFastString login, EBuddyAction action);
// Warns a player who has more friends than the master server allows.
CMwRoutine BuddyShowWarningsMessages(CGameCtnApp& app);

CMwRoutineOf<bool> FavouriteAddOrRemove(CGameCtnApp& app, CFastString server, bool adds);

// For the online lists of players and servers. StartBuddySwitch makes `player` a friend, or ends the friendship if
// there is one. StartFavouriteSwitch adds `server` to the favourites, or removes it from them. Only one such change
// runs in the background at a time: until it has ended, further calls of the two functions do nothing.
void StartBuddySwitch(CGameCtnApp& app, CMwNodRef<CGameCtnNetServerInfo> player);
void StartFavouriteSwitch(CGameCtnApp& app, CMwNodRef<CGameCtnNetServerInfo> server);
