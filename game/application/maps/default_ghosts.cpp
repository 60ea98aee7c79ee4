/*
 * Names, copies and deletes the ghost files in the user's folder for default ghosts. The ghost of
 * the map that is being edited has a prefix of its own in its file name, which lets
 * DeleteInternalDefaultGhosts find such files by a pattern. When a map is saved, KeepDefaultGhosts
 * carries its ghost from the former names to the new ones.
 */
#include "game/application/maps/default_ghosts.h"

#include "game/map/document/challenge.h"
#include "game/user_folders.h"
#include "system/file_operations.h"
#include "system/paths.h"

// Returns an empty text if there is no such folder. Callers must test for this, or they would
// build paths without a folder.
static CFastStringInt GetFolder()
{
    const CSystemFids* const folder = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kDefaultGhostsFolder);
    return folder ? folder->GetFullDirName() : CFastStringInt();
}

CFastStringInt GetDefaultGhostFileName(std::u16string_view mapName, bool isForEditedMap)
{
    const CFastStringInt name = isForEditedMap ? u"_internalDefaultZizuzUzeveda" : u"ZizuzUzeveda";
    // A map "Oasis" gives "ZizuzUzevedaOasis.Ghost.kvz", or
    // "_internalDefaultZizuzUzevedaOasis.Ghost.kvz" while it is edited.
    return PathSanitize(name + CFastStringInt(mapName) + u".Ghost.kvz", 0);
}

CMwId GetCourseTag(const CGameCtnChallenge& map)
{
    // An author's time of 60000 gives the tag "60000". A map without parameters gets "0".
    return CMwId(std::to_string(map.ChallengeParameters ? map.ChallengeParameters->AuthorTime : 0));
}

CFastStringInt GetNameWithFolders(const CGameCtnChallenge& map)
{
    CFastStringInt path;
    if (map.Fid) UserFolders().GetFidRelativePath(*map.Fid, SSystemStdFolders::kRoots, &path);
    // A map without a file has no folder, so only its name is returned.
    return PathGetFolder(path) + map.MapName;
}

SResult KeepDefaultGhosts(std::u16string_view formerName, std::u16string_view formerNameWithFolders,
                          const CGameCtnChallenge& map)
{
    const CFastStringInt folder = GetFolder(), driven = folder + GetDefaultGhostFileName(formerName, true);
    SResult kept;
    if (folder.empty()) return kept;
    // The order is a ranking: the ghost of the edited map comes first, then the one under the name
    // with folders, then the one under the plain name. The first that exists is copied, and the
    // others are ignored.
    for (const CFastStringInt& former : { driven, folder + GetDefaultGhostFileName(formerNameWithFolders, false),
                                          folder + GetDefaultGhostFileName(formerName, false) }) {
        if (!FileExists(former)) continue;
        const auto copyTo = [&](const CFastStringInt& name) {
            const CFastStringInt copy = folder + GetDefaultGhostFileName(name, false);
            // If the name has not changed, the file is already in place and counts as copied.
            return copy == former ? SResult() : CopyFileEnsuringFolder(former, copy, false);
        };
        kept = copyTo(map.MapName);
        if (copyTo(GetNameWithFolders(map))) kept = {}; // one of the two is enough for LoadDefaultGhost
        // Must follow the copies, because they read from this file.
        if (former == driven) MoveFileEnsuringFolder(driven, folder + GetDefaultGhostFileName(map.MapName, true));
        break;
    }
    return kept;
}

void DeleteInternalDefaultGhosts()
{
    const CFastStringInt folder = GetFolder();
    // A missing folder and a failed listing both end up as no list.
    const auto files = folder.empty() ? std::nullopt : ListFiles(folder, u"_internalDefault*.Ghost.kvz");
    if (!files) return;
    for (const CFastStringInt& name : *files) DeleteFileForced(folder + name, true);
}
