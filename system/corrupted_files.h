#pragma once

#include "platform/crash_report.h"
#include "system/fids.h"

// A damaged file of the user would fail again at every start. MarkFileCorrupted therefore notes it, and the next start
// moves it to the folder "CorruptedFiles" of its drive. If it is in a container, the whole container is moved. A file
// is also noted if the program crashes while loading it. Each drive keeps only its latest note. A file that has changed
// since it was noted stays where it is.
void MarkFileCorrupted(CSystemFid& fid, std::string_view why);
// To be called when a file has loaded well. If the latest note of this run is on this file, deletes the note.
void UnmarkFileCorrupted(CSystemFid& fid);
void ProcessCorruptedFiles(const CSystemFids& drive);
// Returns a note to keep until the file is loaded. If the program crashes before that, the file counts as damaged,
// provided that it lies in the user's folders, and that no later CCrashNote exists.
CCrashNote MarkFileCorruptedOnCrash(CSystemFid& fid);
