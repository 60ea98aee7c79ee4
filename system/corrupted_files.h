#pragma once

#include "platform/crash_report.h"
#include "system/fids.h"

// A damaged file of the user would fail again at every start. The last file of a run that is found damaged, or during
// whose loading the program crashes, is therefore noted. The next start moves it to the folder "CorruptedFiles" of its
// drive. If it is in a container, the whole container is moved. A new file that has taken its place stays.
void MarkFileCorrupted(CSystemFid& fid, std::string_view why);
void UnmarkFileCorrupted(CSystemFid& fid); // call this when the file has been loaded after all
void ProcessCorruptedFiles(const CSystemFids& drive);
// Returns a note to keep while the file is loaded. If the program crashes while this is the latest note, the file
// counts as damaged, provided that it lies in the user's folders.
CCrashNote MarkFileCorruptedOnCrash(CSystemFid& fid);
