#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "core/text/text.h"

class CGameDialogs;
class CSystemFid;

// Also one that is read-only. False, and all stays as it was, when the host refuses.
bool DeleteFileAndForget(CSystemFid& file);    // shared content no longer counts it
bool DeleteFileAndRemoveFid(CSystemFid& file); // nor does the file tree

bool IsWriteProtected(const CSystemFid& file); // by its host, or because it is not the user's
// Whether something new may take its place: the player is asked, or told why not. Nobody is when there is no file yet.
// Itself: it is what was opened there. Whoever saves that again only has to press Enter.
CMwRoutineOf<bool> MayOverwrite(CMwNodRef<CGameDialogs> dialogs, CMwNodRef<CSystemFid> file, CFastStringInt shownName,
                                bool isItself = false);
CMwRoutineOf<bool> AskToOverwrite(CMwNodRef<CGameDialogs> dialogs, CFastStringInt shownName, // whatever protects it
                                  bool isItself = false);
// For the file that is edited, and that another program has written since.
CMwRoutineOf<bool> MayOverwriteNewer(CMwNodRef<CGameDialogs> dialogs, CFastStringInt shownName);
