#pragma once

#include "game/application/ctn_app.h"
#include "game/dialogs/player/profile_page.h"

class CGamePlayerProfileChunk_AccountSettings;

// The player's account on the master server. His profile remembers it.

CGamePlayerProfileChunk_AccountSettings* GetAccount(const CGameCtnApp& app); // null without a player

void EnsureAccountRsaKey(CGamePlayerProfileChunk_AccountSettings& account); // by which others know him

// Asks for the account to sign in with, unless it is known, and gives it to the client of the master server. False:
// there is none. An account that was tried before is shown again.
CMwRoutineOf<bool> ConnectToInternetAccount(CGameCtnApp& app, bool hasAccount, bool canCancel,
                                            CGameCtnApp::SLogin& tried);

// What he has changed on the page of his profile. False: the master server did not take it, and he wants to try again.
CMwRoutineOf<bool> CommitMenuProfileRemoteData(CGameCtnApp& app, SGameAccountPage page);

// The new password, once it is good. Empty: he keeps his.
CMwRoutineOf<CFastString> ChangeOnlineAccountPassword(CGameCtnApp& app);
