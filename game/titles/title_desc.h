#pragma once

#include "core/id.h"
#include "platform/result.h"

#include <optional>

class CSystemFid;

// What the author of a title wrote about it. The paths in this description are looked up in several folders, such as
// that of the title: see `Resolve` in title.cpp.
struct SDrovaTitleDesc {
    CMwId Id;
    CFastStringInt Name, Desc;
    CFastString Url;
    CMwId BaseId;
    CFastStringInt Cover, Logos;
    CFastString Collection;
    // the order within `Collection`: titles with a higher value come first
    s32 SortIndex = 0;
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

// A file or folder that the author of a title adds to its pack. `Path` counts from the user's folder.
struct STitlePackItem {
    CFastStringInt Path;
    bool IsSeenWithoutPack = false, IsInternal = false;

    bool operator==(const STitlePackItem&) const = default;
};
struct STitlePackItems {
    std::vector<STitlePackItem> Files, Folders;
};

bool ReadTitleDescXml(const CSystemFid& fid, SDrovaTitleDesc* desc, CFastString* error,
                      STitlePackItems* items = nullptr);
using FTitlePackFiles = std::optional<std::span<const STitlePackItem>>;
// Writes a descriptor into its file, and keeps whatever else others wrote there. `files` replace the files that are
// listed there; without a value, that list stays. Fails if the file cannot be written, or if it holds invalid XML:
// then it stays as it is.
SResult WriteTitleDescXml(CSystemFid& fid, const SDrovaTitleDesc& desc, FTitlePackFiles files = {});
