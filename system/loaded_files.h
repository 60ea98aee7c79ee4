#pragma once

#include "system/fids.h"

// The user's files whose objects are in memory. Their makers may write them anew beside the running program.
void NoteLoadedFile(CSystemFid& fid); // before it is read, and after it was saved
// Any below that folder, since its object was read. True once for each change.
bool HaveLoadedFilesChanged(const CSystemFids& folder);
