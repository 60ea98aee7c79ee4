/*
 * Asks the platform layer for folders and brings each answer into one canonical form, so that
 * callers can compare and extend the paths alike.
 */
#include "system/machine/known_folders.h"

#include "platform/environment.h"
#include "system/paths.h"

// Long paths are not cut, because the rest would name another folder.
static CFastStringInt Canonical(std::u16string_view folder)
{
    return PathSanitize(folder, kPathFolder | kPathSeparators | kPathDrive | kPathQuestion | kPathLong);
}

// An empty name means that the folder is unknown, so it is tested before the path is put into
// canonical form.
static CFastStringInt OrCurrent(std::u16string_view folder)
{
    return folder.empty() ? GetCurrentDirectoryFolder() : Canonical(folder);
}

CFastStringInt GetExeFolder() { return Canonical(PathGetFolder(GetHostProgramPath())); }
CFastStringInt GetCurrentDirectoryFolder() { return Canonical(GetHostCurrentFolder()); }
CFastStringInt GetUserProfileFolder() { return OrCurrent(GetHostHomeFolder()); }
CFastStringInt GetDocumentsFolder() { return OrCurrent(GetHostDocumentsFolder()); }
CFastStringInt GetCommonAppDataFolder() { return OrCurrent(GetHostDataFolder()); }
