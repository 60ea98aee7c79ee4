#pragma once

#include "core/text/text.h"
#include "platform/files.h"

// Whole files and folders, named by absolute paths. File times: 100 ns since 1601, UTC.

// Ends of the paths of files that an update has removed: whatever ends so counts as absent.
inline std::vector<CFastStringInt> HiddenFiles;
bool IsHiddenFile(std::u16string_view path);

// While an update is unpacked: files of the program itself are written, too, although they are write-protected.
inline bool AllowWriteAnyDrive = false;

bool FileExists(std::u16string_view path);
bool IsDirectory(std::u16string_view path);
bool GetReadOnlyAttribute(std::u16string_view path);
u64 GetFileSize64(std::u16string_view path);
bool GetFileLastWriteTime(std::u16string_view path, u64* time);
bool GetFileLatestTime(std::u16string_view path, u64* time);   // written or created
bool SetFileLastWriteTime(std::u16string_view path, u64 time); // creates a missing file
bool TouchFile(std::u16string_view path);
bool FileTimesDiffer(u64 a, u64 b); // by more than file systems round

// True when the file is gone afterwards.
bool DeleteFileForced(std::u16string_view path, bool evenReadOnly);
// Every folder of the path; the text after its last separator is a file's name.
ECreated CreateDirectoryRecursive(std::u16string_view path);
bool IsFolderEmpty(std::u16string_view folder);
bool DeleteFolder(std::u16string_view folder, bool removeOnlyEmpty, bool removeEmptyParents);
CFastStringInt CreateTempFileName(std::u16string_view folder, std::string_view prefix);
bool CopyFileEnsuringFolder(std::u16string_view source, std::u16string_view target, bool failIfExists);
bool MoveFileEnsuringFolder(std::u16string_view source, std::u16string_view target, bool failIfExists = false);

// Sorted without regard to case; see ReadFolder for the names left out. Nothing when the folder cannot be read.
std::optional<std::vector<CFastStringInt>> ListFiles(std::u16string_view folder, std::u16string_view pattern = u"*");
struct SFolderListing {
    std::vector<SFileEntry> Folders, Files;
    std::vector<std::string> Nameless; // left out: see ReadFolder
};
std::optional<SFolderListing> ListFolder(std::u16string_view folder, std::u16string_view pattern = u"*");
