#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "core/text/text.h"

class CGameDialogs;
class CSystemFid;

// DeleteFileAndForget and DeleteFileAndRemoveFid also delete files that are read-only. They return false, and change
// nothing, if the file cannot be deleted.
bool DeleteFileAndForget(CSystemFid& file);    // also makes the pack manager forget it
bool DeleteFileAndRemoveFid(CSystemFid& file); // like DeleteFileAndForget; also removes it from the file tree

// Returns whether the file is read-only, in an archive, or outside of the folders where the user may change files.
bool IsWriteProtected(const CSystemFid& file);
// Returns whether `file` may be written. If it exists already, the player is asked whether to overwrite it, or is told
// that it is read-only. `isOpenedFile` says that the player has opened this very file: to save it again, the player
// only has to press Enter.
CMwRoutineOf<bool> ConfirmOverwrite(CMwNodRef<CGameDialogs> dialogs, CMwNodRef<CSystemFid> file,
                                    CFastStringInt shownName, bool isOpenedFile = false);
// Asks whether to overwrite the file, without looking whether it exists or is read-only.
CMwRoutineOf<bool> AskToOverwrite(CMwNodRef<CGameDialogs> dialogs, CFastStringInt shownName, bool isOpenedFile = false);
// Asks whether to overwrite the file that is edited, although another program has written it since.
CMwRoutineOf<bool> AskToOverwriteExternalChanges(CMwNodRef<CGameDialogs> dialogs, CFastStringInt shownName);
