#pragma once

#include "core/commands/routine.h"
#include "core/text/text.h"

class CGameCtnApp;
class CGameMasterServer;
class CGamePlayerProfile;

// Forgets what the profile has of the former account, because the player has another one now. From now on, the online
// copies of the new account count.
void ForgetFormerAccount(CGamePlayerProfile& profile, const CGameMasterServer& server);

// Send what the player has done, so that it is there wherever the player plays next. Parts of the profile that do not
// arrive go with the next upload. DisconnectFromInternet also signs out. With an empty `title`, DisconnectFromTitle
// sends only what belongs to no title.
CMwRoutine DisconnectFromTitle(CGameCtnApp& app, CFastString title, u32 uploadOccasion);
CMwRoutine DisconnectFromInternet(CGameCtnApp& app);
