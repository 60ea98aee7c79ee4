#pragma once

#include "core/commands/routine.h"
#include "game/online/master_server.h"

// The way into the master server. Silent, nothing is shown and nobody is asked: so it always is on a server, and where
// there are no dialogs.

// Waits in line where the master server wants it. False: it let nobody in, or the player has given up.
CMwRoutineOf<bool> CheckMasterServerWaitingQueue(bool isSilent, bool isRegistration);
CMwRoutineOf<bool> WaitInMasterServerQueue(bool isSilent);

// Logs in, with the session that may be resumed. Who is refused plays offline.
CMwRoutineOf<SGameMasterEnd> MainLoop_InternetConnect(bool isSilent, CFastString sessionId);
