#pragma once

#include "game/application/ctn_app.h"
#include "game/dialogs/player/profile_page.h"

class CGamePlayerProfileChunk_AccountSettings;

// The player's account on the master server. The profile remembers it.

CGamePlayerProfileChunk_AccountSettings* GetAccount(const CGameCtnApp& app); // null without a profile

// Makes the key that proves the player's login to servers, if there is none.
void EnsureAccountRsaKey(CGamePlayerProfileChunk_AccountSettings& account);

// Asks for the account to sign in with, unless the game may connect without a question, and gives it to the client of
// the master server. Returns false if there is no account, or if the player cancels. The account is also stored in
// `tried`. If the sign-in fails, the caller passes `tried` again, and the player can correct it.
CMwRoutineOf<bool> ConnectToInternetAccount(CGameCtnApp& app, bool hasAccount, bool canCancel,
                                            CGameCtnApp::SLogin& tried);

// Sends and keeps what the player has changed on the profile page. Returns false if the master server did not take it,
// and the player wants to try again.
CMwRoutineOf<bool> CommitMenuProfileRemoteData(CGameCtnApp& app, SGameAccountPage page);

// Asks for a new password. Returns an empty text if the player cancels, or, after a message, if something is wrong with
// the passwords.
CMwRoutineOf<CFastString> ChangeOnlineAccountPassword(CGameCtnApp& app);
