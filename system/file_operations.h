#pragma once

#include "core/text/text.h"
#include "platform/files.h"

// Operations on whole files and folders. File times count 100 ns since 1601, in UTC.

// The paths of files that an update has withdrawn. A file whose path ends with one of these counts as absent.
inline std::vector<CFastStringInt> HiddenFiles;
bool IsHiddenFile(std::u16string_view path);

// Set while an update is unpacked. Write-protected files are then overwritten everywhere, not only in the user's
// folders.
inline bool AllowWriteAnyDrive = false;

bool FileExists(std::u16string_view path);
bool IsDirectory(std::u16string_view path);
bool GetReadOnlyAttribute(std::u16string_view path);
u64 GetFileSize64(std::u16string_view path);
bool GetFileLastWriteTime(std::u16string_view path, u64* time);
bool GetFileLatestTime(std::u16string_view path, u64* time);   // the later of the times of writing and of creation
bool SetFileLastWriteTime(std::u16string_view path, u64 time); // creates a missing file
bool TouchFile(std::u16string_view path);
bool FileTimesDiffer(u64 a, u64 b); // ignores differences of up to 0.1 s, which come from the rounding of file systems

// Returns true if the file is gone afterwards.
bool DeleteFileForced(std::u16string_view path, bool evenReadOnly);
// Creates every folder of a path that is missing. The text after the last separator is the name of a file.
SResult CreateDirectoryRecursive(std::u16string_view path);
bool IsFolderEmpty(std::u16string_view folder);
struct SFolderDeletion {
    bool OnlyIfEmpty = false;
    bool WithEmptyParents = false;
};
bool DeleteFolder(std::u16string_view folder, SFolderDeletion how = {}); // with all that it holds, unless `OnlyIfEmpty`
CFastStringInt CreateTempFileName(std::u16string_view folder, std::string_view prefix);
SResult CopyFileEnsuringFolder(std::u16string_view source, std::u16string_view target, bool failIfExists);
SResult MoveFileEnsuringFolder(std::u16string_view source, std::u16string_view target, bool failIfExists = false);

// Returns the names of the files, sorted without regard to case. Leaves out HiddenFiles, and what ReadFolder leaves
// out. Returns nothing if the folder cannot be read.
std::optional<std::vector<CFastStringInt>> ListFiles(std::u16string_view folder, std::u16string_view pattern = u"*");
struct SFolderListing {
    std::vector<SFileEntry> Folders, Files;
    std::vector<std::string> Unnameable; // names that no path of the engine can hold
};
std::optional<SFolderListing> ListFolder(std::u16string_view folder, std::u16string_view pattern = u"*");
