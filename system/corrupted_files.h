#pragma once

#include "platform/crash_report.h"
#include "system/fids.h"

// A damaged file of the user would fail again at every start. It is noted when its loading fails or crashes, and the
// next start moves it to the folder "CorruptedFiles" of its drive, a file in a container with all of that; but not a
// new one that has taken its place.
void MarkFileCorrupted(CSystemFid& fid, std::string_view why);
void UnmarkFileCorrupted(CSystemFid& fid); // it has been loaded after all
void ProcessCorruptedFiles(const CSystemFids& drive);
CCrashNote NoteLoading(CSystemFid& fid); // while it lives, a crash is the file's fault
