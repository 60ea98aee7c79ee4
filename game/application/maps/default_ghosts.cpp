#include "game/application/maps/default_ghosts.h"

#include "core/text/encode.h"
#include "game/application/maps/map_facts.h"
#include "game/map/document/challenge.h"
#include "game/user_folders.h"
#include "system/file_operations.h"
#include "system/paths.h"

#include <utility>

static CFastStringInt GetFolder()
{
    const CSystemFids* const folder = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kDefaultGhostsFolder);
    return folder ? folder->GetFullDirName() : CFastStringInt();
}

CFastStringInt GetDefaultGhostFileName(std::u16string_view mapName, bool isInternal)
{
    const CFastStringInt name = isInternal ? u"_internalDefaultZizuzUzeveda" : u"ZizuzUzeveda";
    return PathSanitize(name + CFastStringInt(mapName) + u".Ghost.kvz", 0);
}

CMwId GetCourseTag(CGameCtnChallenge& map)
{
    // Names are numbered in files, those of blocks after the map's id, which a new one does not have yet.
    const CMwId id = std::exchange(map.Identifier.Id, CMwId("Course"));
    const SMd5 digest = GetBlocksDigest(map);
    map.Identifier.Id = id;
    return CMwId(BytesToHex({ reinterpret_cast<const char*>(digest.data()), digest.size() }));
}

void KeepDefaultGhosts(std::u16string_view mapName, std::u16string_view newName)
{
    const CFastStringInt folder = GetFolder(), former = folder + GetDefaultGhostFileName(mapName, true);
    if (folder.empty()) return;
    const CFastStringInt kept = folder + GetDefaultGhostFileName(newName, false);
    if (FileExists(former)) {
        CopyFileEnsuringFolder(former, kept, false);
        MoveFileEnsuringFolder(former, folder + GetDefaultGhostFileName(newName, true));
    } else if (const CFastStringInt older = folder + GetDefaultGhostFileName(mapName, false);
               older != kept && FileExists(older))
        CopyFileEnsuringFolder(older, kept, false);
}

void DeleteInternalDefaultGhosts()
{
    const CFastStringInt folder = GetFolder();
    const auto files = folder.empty() ? std::nullopt : ListFiles(folder, u"_internalDefault*.Ghost.kvz");
    if (!files) return;
    for (const CFastStringInt& name : *files) DeleteFileForced(folder + name, true);
}
