#pragma once

#include "system/std_folders.h"

// Fills UserFolders() with the folders in which the game keeps its files, and creates those of the user on the disk.
void CreateUserFolders(CSystemFids* dataFolder = nullptr); // null stands for the game's data folder

// The folders for the kinds of files that the game keeps. A table in user_folders.cpp has a row for each.
SSystemStdFolders& UserFolders();
inline constexpr s32 kMapsFolder = 0, kDownloadedMapsFolder = 1, kMatchSettingsFolder = 3, kCampaignsFolder = 4,
                     kReplaysFolder = 5, kDownloadedReplaysFolder = 6, kAutosavesFolder = 7, kDefaultGhostsFolder = 8,
                     kCreatedGhostsFolder = 9, kMediaFolder = 10, kImagesFolder = 11, kSoundsFolder = 12,
                     kDrovalinksFolder = 13, kMusicsFolder = 14, kMenuMusicsFolder = 15, kPainterFolder = 16,
                     kSkinsFolder = 17, kAvatarsFolder = 18, kHornsFolder = 19, kCrosshairsFolder = 20,
                     kScriptsFolder = 22, kBlocksFolder = 23, kPacksFolder = 24, kConfigFolder = 25,
                     kIntroSlidesFolder = 26, kExitSlidesFolder = 27, kScreenShotsFolder = 28, kTemporaryFolder = 29;
