#pragma once

#include "game/application/ctn_app.h"
#include "game/dialogs/player/profile_page.h"

class CGamePlayerProfileChunk_AccountSettings;

// The player's account on the master server. His profile remembers it.

CGamePlayerProfileChunk_AccountSettings* GetAccount(const CGameCtnApp& app); // null without a player

void EnsureAccountRsaKey(CGamePlayerProfileChunk_AccountSettings& account); // by which others know him

// Who goes online? The client of the master server knows it then. False: nobody. With what was tried before he is
// asked.
CMwRoutineOf<bool> ConnectToInternetAccount(CGameCtnApp& app, bool hasAccount, bool canCancel,
                                            CGameCtnApp::SLogin& tried);

// What he has changed on the page of his profile. False: the master server did not take it, and he wants to try again.
CMwRoutineOf<bool> CommitMenuProfileRemoteData(CGameCtnApp& app, SGameAccountPage page);

// The new password, once it is good. Empty: he keeps his.
CMwRoutineOf<CFastString> ChangeOnlineAccountPassword(CGameCtnApp& app);
