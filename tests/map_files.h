/*
 * Makes maps in memory and writes them as files to the disk of a test installation, creating the
 * user's folders first and emptying the map cache at the end.
 */
#pragma once

#include "game/map/document/challenge.h"
#include "game/map/lists/map_info_cache.h"
#include "game/user_folders.h"
#include "tests/fixtures.h"
#include "tests/installation.h"

// Maps in the user's folder, and a list of maps that knows none of them yet.
struct CMapFiles {
    CMapFiles() { CreateUserFolders(); }
    // The cache is not a member of this object, so its entries would otherwise stay behind for the
    // next test.
    ~CMapFiles() { MapInfoCache().ClearCache(); }

    static CMwNodRef<CGameCtnChallenge> MakeMap(const char* uid, const CFastStringInt& name)
    {
        CMwNodRef<CGameCtnChallenge> map(new CGameCtnChallenge);
        map->OnCreate();
        map->Identifier = { CMwId::FromUniqueName(uid), CMwId("Vorrit"), CMwId::FromUniqueName("ada") };
        map->MapName = name;
        map->ChallengeParameters->IsValidatedForScriptModes = true;
        return map;
    }
    void Write(const std::string& path, CGameCtnChallenge& map)
    {
        const std::vector<u8> file = SaveFile(map);
        Files.Disk.Write(path, { reinterpret_cast<const char*>(file.data()), file.size() });
    }

    CInstallation Files;
};
