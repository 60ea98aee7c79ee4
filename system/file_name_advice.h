#pragma once

#include "system/file_operations.h"

// Lines that tell the user which files and folders the engine cannot tell from others, and which files it cannot name.
struct SFileNameAdvice {
    std::vector<CFastStringInt> CaseDuplicateLines, CaseDuplicateFolderLines, UnnameableFileLines;
};
SFileNameAdvice GetFileNameAdvice(std::u16string_view folder, const SFolderListing& listing,
                                  std::u16string_view pattern = u"*");

// True in the game, which reports such files only in its log. Each line is written once, however often the folder is
// read.
inline bool g_LogsFileNameAdvice = false;
void LogFileNameAdvice(std::u16string_view folder, const SFolderListing& listing);
