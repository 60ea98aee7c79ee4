#pragma once

#include "core/commands/routine.h"
#include "game/online/master_server.h"

// How players and servers go online. If `isSilent` is true, nothing is shown and the player is not asked. Dedicated
// servers, and programs without dialogs, are always silent.

// Chooses the server for a sign-in, because no other server may get the player's password: the one where the account
// was used last, or if that has failed, the one of the settings file. A new account begins there. Returns whether it is
// the one where the account was used last.
CMwRoutineOf<bool> GoToServerOfAccount(bool isSilent);

// CheckMasterServerWaitingQueue and WaitInMasterServerQueue wait in the master server's queue, if the player has to,
// and return false if the player has given up. CheckMasterServerWaitingQueue also returns false if its request to the
// master server fails.
CMwRoutineOf<bool> CheckMasterServerWaitingQueue(bool isSilent, bool isRegistration);
CMwRoutineOf<bool> WaitInMasterServerQueue(bool isSilent);

// Logs in. The master server may resume the session `sessionId`. If the master server has no room, the player plays
// offline.
CMwRoutineOf<SGameMasterResult> MainLoop_InternetConnect(bool isSilent, CFastString sessionId);
