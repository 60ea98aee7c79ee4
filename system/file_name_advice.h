#pragma once

#include "system/file_operations.h"

// Lines that tell the user which files and folders the engine confuses, because their names differ only in case, and
// which files it cannot use, because their paths are too long or have characters that it does not know.
struct SFileNameAdvice {
    std::vector<CFastStringInt> CaseDuplicateLines, CaseDuplicateFolderLines, UnnameableFileLines;
};
SFileNameAdvice GetFileNameAdvice(std::u16string_view folder, const SFolderListing& listing,
                                  std::u16string_view pattern = u"*");

// The game sets this flag, because it tells the lines of an SFileNameAdvice only in its log. CSystemFids::Browse then
// logs each line once, however often the folder is read.
inline bool g_LogsFileNameAdvice = false;
void LogFileNameAdvice(std::u16string_view folder, const SFolderListing& listing);
