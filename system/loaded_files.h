#pragma once

#include "system/fids.h"

// The user's files whose objects are in memory are watched, because their authors may write them anew while the program
// runs.
void WatchUserFile(CSystemFid& fid); // call this before the file is read, and after it was saved
// Returns whether any loaded file of the user below `folder` has changed since its object was read. Each change is
// reported once.
bool TakeLoadedFileChanges(const CSystemFids& folder);
