#pragma once

#include "core/id.h"

#include <optional>

class CSystemFid;

// What the author of a title wrote about it. Names of files and folders count from the title's folder, or from folders
// of the user and of the game.
struct SDrovaTitleDesc {
    CMwId Id;
    CFastStringInt Name, Desc;
    CFastString Url;
    CMwId BaseId;
    CFastStringInt Cover, Logos;
    CFastString Collection;
    s32 SortIndex = 0; // the place of the title within its `Collection`
    CFastStringInt BackgroundImage, BackgroundReplay, MenuMusic, MenuHeader;
    CFastString DrovalinkUrl;
    CFastStringInt MenuStyle;
    s32 Medals = -1;
    CFastStringInt SoloPlaylist, SoloCampaignFolder, SoloMode;
    CFastStringInt NetPlaylist, NetMode;
    CFastStringInt SplitScreenPlaylist, SplitScreenMode;
    CFastStringInt MapType;
    CFastStringInt MusicFolder;
    CFastStringInt Mod;
    s32 GameplayFeatures = 0;

    bool operator==(const SDrovaTitleDesc&) const = default;
};

// A file or folder that a pack shall hold, too. Its path counts from the user's folder.
struct STitlePackItem {
    CFastStringInt Path;
    bool IsPublic = false, IsInternal = false;

    bool operator==(const STitlePackItem&) const = default;
};
struct STitlePackItems {
    std::vector<STitlePackItem> Files, Folders;
};

bool ReadTitleDescXml(const CSystemFid& fid, SDrovaTitleDesc* desc, CFastString* error,
                      STitlePackItems* items = nullptr);
// Writes a descriptor into its file, and keeps whatever else others wrote there. Returns false if the file cannot be
// written, or read: then it stays as it is. `files` take the place of those that are listed there.
using FTitlePackFiles = std::optional<std::span<const STitlePackItem>>;
bool WriteTitleDescXml(CSystemFid& fid, const SDrovaTitleDesc& desc, FTitlePackFiles files = {});
