#pragma once

#include "game/application/ctn_app.h"

// What has come from the network finds its place among the files of the user. False when it did not, after a message,
// or because the player keeps the file that is there: then all stays as it was.

struct SDownloadedMap {
    CMwNodRef<CSystemFid> File;
    CFastStringInt Folder = {}; // of the user, "Maps\Cup\"; empty: by what the map says of itself
    bool AsksToPlay = true;
};
CMwRoutineOf<bool> InstallDownloadedMap(CGameCtnApp& app, SDownloadedMap map);
CMwRoutineOf<bool> InstallDownloadedReplay(CGameCtnApp& app, CMwNodRef<CSystemFid> file);

// What others have computed for the map, unless it is here already. The file goes in any case.
void InstallLightMapFile(CGameCtnApp& app, CSystemFid& map, CSystemFid& file);

// Skins, avatars and media already lie where they belong. The address, if there is one, tells where to look for newer
// ones.
CMwRoutineOf<bool> InstallDownloadedSkin(CGameCtnApp& app, CMwNodRef<CSystemFid> file, CFastString url);
