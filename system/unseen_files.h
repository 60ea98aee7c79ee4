#pragma once

#include "system/file_operations.h"

// A line for each file or folder that the engine cannot tell from another, and for each that it cannot name.
struct SUnseenFiles {
    std::vector<CFastStringInt> Twins, TwinFolders, Nameless;
};
SUnseenFiles DescribeUnseenFiles(std::u16string_view folder, const SFolderListing& listing,
                                 std::u16string_view pattern = u"*");

// The game can only tell this in the log. Each line is written once, however often the folder is read.
inline bool s_LogsUnseenFiles = false;
void LogUnseenFiles(std::u16string_view folder, const SFolderListing& listing);
