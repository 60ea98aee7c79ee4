#pragma once

#include "game/application/ctn_app.h"

// Functions that add downloaded files to the user's files. A function with a result returns false if it fails, after a
// message, or if the player keeps the former file instead of the new one.

struct SDownloadedMap {
    CMwNodRef<CSystemFid> File;
    // A folder of the user, such as "Maps\Cup\". If it is empty, the map's type, environment and author name the
    // folder.
    CFastStringInt Folder = {};
    bool AsksToPlay = true;
};
CMwRoutineOf<bool> InstallDownloadedMap(CGameCtnApp& app, SDownloadedMap map);
CMwRoutineOf<bool> InstallDownloadedReplay(CGameCtnApp& app, CMwNodRef<CSystemFid> file);

// Installs a light map that others have computed for the map, unless there is one already. `file` is gone afterwards.
void InstallLightMapFile(CGameCtnApp& app, CSystemFid& map, CSystemFid& file);

// Adds a skin, an avatar or a media file, which already lies where it belongs. `url`, if there is one, tells where to
// look for newer versions.
CMwRoutineOf<bool> InstallDownloadedSkin(CGameCtnApp& app, CMwNodRef<CSystemFid> file, CFastString url);
