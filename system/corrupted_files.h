#pragma once

#include "system/fids.h"

// A damaged file of the user would fail again at every start. It is noted when its loading fails, and the next start
// moves it to the folder "CorruptedFiles" of its drive.
void MarkFileCorrupted(CSystemFid& fid, std::string_view why);
void ProcessCorruptedFiles(const CSystemFids& drive);
