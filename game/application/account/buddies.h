#pragma once

#include "game/application/ctn_app.h"
#include "game/drovalink/host.h"

// The player's friends. The master server has the list; the profile follows what that confirms.

using EBuddyAction = SGameDrovalinkHost::EBuddyAction; // invited by an address
using SBuddyEnd = SGameDrovalinkHost::SBuddyResult;
CMwRoutineOf<SBuddyEnd> BuddyDo(CGameCtnApp& app, CFastString login, EBuddyAction action, bool isSilent);
// Buddies get a letter in the player's name. Without his word no page sends any; one question does for all of them.
CMwRoutineOf<bool> AskToInvite(CGameCtnApp& app, std::vector<CFastString> receivers);
CMwRoutineOf<bool> BuddyDoAndTell(CGameCtnApp& app, CFastString login, EBuddyAction action);
CMwRoutine BuddyShowWarningsMessages(CGameCtnApp& app); // when there are too many

CMwRoutineOf<bool> FavouriteAddOrRemove(CGameCtnApp& app, CFastString server, bool adds); // of the player's servers

// In the background, one at a time: a player of a list becomes a friend, or is one no longer; likewise a server.
void StartBuddySwitch(CGameCtnApp& app, CMwNodRef<CGameCtnNetServerInfo> player);
void StartFavouriteSwitch(CGameCtnApp& app, CMwNodRef<CGameCtnNetServerInfo> server);
