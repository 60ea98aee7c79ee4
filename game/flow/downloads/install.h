#pragma once

#include "game/application/ctn_app.h"

// Functions that add downloaded files to those of the user. Those with a result return false if that fails, after a
// message, or if the player keeps the file that is there.

struct SDownloadedMap {
    CMwNodRef<CSystemFid> File;
    CFastStringInt Folder = {}; // a folder of the user: "Maps\Cup\"; empty: by type, environment and author of the map
    bool AsksToPlay = true;
};
CMwRoutineOf<bool> InstallDownloadedMap(CGameCtnApp& app, SDownloadedMap map);
CMwRoutineOf<bool> InstallDownloadedReplay(CGameCtnApp& app, CMwNodRef<CSystemFid> file);

// Installs a light map that others have computed for the map, unless there is one already. `file` is gone afterwards.
void InstallLightMapFile(CGameCtnApp& app, CSystemFid& map, CSystemFid& file);

// Adds a skin, an avatar or a media file, which already lies where it belongs. `url`, if there is one, tells where to
// look for newer versions.
CMwRoutineOf<bool> InstallDownloadedSkin(CGameCtnApp& app, CMwNodRef<CSystemFid> file, CFastString url);
