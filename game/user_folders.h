#pragma once

#include "system/std_folders.h"

// Makes the folders that the game keeps its files in, below the user's folder and in the file tree.
void CreateUserFolders();

// Their kinds are the rows of a table.
SSystemStdFolders& UserFolders();
inline constexpr s32 kMapsFolder = 0, kCampaignsFolder = 4, kReplaysFolder = 5, kImagesFolder = 11, kBlocksFolder = 23;
