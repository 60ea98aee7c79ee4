#pragma once

#include "system/file_operations.h"

// Lines that tell the user which files and folders the engine cannot tell from others, and which ones it cannot name.
struct SUnseenFiles {
    std::vector<CFastStringInt> CaseDuplicates, CaseDuplicateFolders, Unnameable;
};
SUnseenFiles DescribeUnseenFiles(std::u16string_view folder, const SFolderListing& listing,
                                 std::u16string_view pattern = u"*");

// Set by the game, which can only report such files in the log. Each line is written once, however often the folder is
// read.
inline bool g_LogsUnseenFiles = false;
void LogUnseenFiles(std::u16string_view folder, const SFolderListing& listing);
