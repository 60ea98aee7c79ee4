/*
 * Answers questions about files and folders by their paths, and creates, copies, moves, lists and
 * deletes them through the platform's calls. The queries ask for the status anew each time, so an
 * answer may be outdated when the next call runs. Of the functions here, FileExists and ListFolder
 * check HiddenFiles, and ListFiles does so through ListFolder.
 */
#include "system/file_operations.h"

#include "platform/text.h"
#include "system/paths.h"

#include <algorithm>

bool IsHiddenFile(std::u16string_view path)
{
    return std::ranges::any_of(HiddenFiles, [path](const CFastStringInt& end) {
        // The sizes are compared first, because for an entry longer than the path the subtraction
        // would wrap around and `substr` would throw.
        return path.size() >= end.size() && EqualsNoCase(path.substr(path.size() - end.size()), end);
    });
}

bool FileExists(std::u16string_view path)
{
    const SFileStatus::EKind kind = GetFileStatus(path).Kind;
    // A file that is there but cannot be read still exists.
    return (kind == SFileStatus::File || kind == SFileStatus::Unreadable) && !IsHiddenFile(path);
}

bool IsDirectory(std::u16string_view path) { return GetFileStatus(path).Kind == SFileStatus::Folder; }
bool GetReadOnlyAttribute(std::u16string_view path) { return GetFileStatus(path).IsReadOnly; }
u64 GetFileSize64(std::u16string_view path) { return GetFileStatus(path).Size; }

bool GetFileLastWriteTime(std::u16string_view path, u64* time)
{
    const SFileStatus status = GetFileStatus(path);
    *time = status.LastWriteTime;
    // Relies on the order of EKind: kinds before File give false. `time` is written in either
    // case.
    return status.Kind >= SFileStatus::File;
}

bool GetFileLatestTime(std::u16string_view path, u64* time)
{
    const SFileStatus status = GetFileStatus(path);
    *time = std::max(status.LastWriteTime, status.CreationTime);
    return status.Kind >= SFileStatus::File;
}

bool SetFileLastWriteTime(std::u16string_view path, u64 time)
{
    // Opening with Appends creates the file. The temporary CHostFile is gone before the time is
    // set below.
    if (GetFileStatus(path).Kind == SFileStatus::Missing && !CHostFile().Open(path, CHostFile::Appends)) return false;
    return SetLastWriteTime(path, time);
}

bool TouchFile(std::u16string_view path) { return SetFileLastWriteTime(path, CurrentFileTime()); }

// The times are unsigned, so the smaller one is subtracted from the larger. A difference of
// exactly 1000000 still counts as none.
bool FileTimesDiffer(u64 a, u64 b) { return std::max(a, b) - std::min(a, b) > 1000000; }

bool DeleteFileForced(std::u16string_view path, bool evenReadOnly)
{
    const SFileStatus status = GetFileStatus(path);
    // A missing file is a success. A write-protected one is left alone, and the result is false,
    // unless `evenReadOnly` is set.
    return status.Kind == SFileStatus::Missing || ((evenReadOnly || !status.IsReadOnly) && RemoveFile(path));
}

SResult CreateDirectoryRecursive(std::u16string_view path)
{
    // If the innermost folder is there, so are all above it.
    if (IsDirectory(PathGetFolder(path))) return {};
    SResult result;
    std::u16string_view component;
    // `path.substr(0, at)` grows by one component per round, so parents come before their
    // subfolders. A component of separators alone names no folder to create. The first failure
    // ends the loop and is returned.
    for (size_t at = 0; result && NextPathComponent(path, &component, &at);)
        if (component.find_first_not_of(u'\\') != component.npos) result = CreateFolder(path.substr(0, at));
    return result;
}

bool IsFolderEmpty(std::u16string_view folder) { return IsFolderPath(folder) && !HasEntries(folder); }

bool DeleteFolder(std::u16string_view folder, SFolderDeletion how)
{
    if (!RemoveFolder(folder, !how.OnlyIfEmpty)) return false;
    CFastStringInt parent(folder);
    PathRemoveLastFolder(parent);
    // Climbs until a parent still holds something or no parent is left. The recursion passes
    // OnlyIfEmpty, so a file that appears in a parent meanwhile is not deleted with it. If an
    // empty parent cannot be removed, the result is false although `folder` itself is gone.
    return !how.WithEmptyParents || parent.empty() || !IsFolderEmpty(parent) ||
           DeleteFolder(parent, { .OnlyIfEmpty = true, .WithEmptyParents = true });
}

CFastStringInt CreateTempFileName(std::u16string_view folder, std::string_view prefix)
{
    return CreateDirectoryRecursive(folder) ? CreateTemporaryFile(folder, prefix) : CFastStringInt();
}

SResult CopyFileEnsuringFolder(std::u16string_view source, std::u16string_view target, bool failIfExists)
{
    SResult folder = CreateDirectoryRecursive(target);
    return folder ? CopyFile(source, target, !failIfExists) : folder;
}

SResult MoveFileEnsuringFolder(std::u16string_view source, std::u16string_view target, bool failIfExists)
{
    SResult folder = CreateDirectoryRecursive(target);
    return folder ? RenameFile(source, target, !failIfExists) : folder;
}

std::optional<std::vector<CFastStringInt>> ListFiles(std::u16string_view folder, std::u16string_view pattern)
{
    std::optional<SFolderListing> listing = ListFolder(folder, pattern);
    if (!listing) return {};
    std::vector<CFastStringInt> names;
    for (SFileEntry& file : listing->Files) names.push_back(std::move(file.Name));
    return names;
}

std::optional<SFolderListing> ListFolder(std::u16string_view folder, std::u16string_view pattern)
{
    SFolderListing listing;
    std::optional<std::vector<SFileEntry>> entries = ReadFolder(folder, pattern, &listing.Unnameable);
    // Returning nothing, not an empty listing, lets callers tell an unreadable folder from an
    // empty one.
    if (!entries) return {};
    for (SFileEntry& entry : *entries)
        if (entry.IsFolder)
            listing.Folders.push_back(std::move(entry));
        else if (HiddenFiles.empty() || !IsHiddenFile(CFastStringInt(folder) + entry.Name))
            listing.Files.push_back(std::move(entry));
    return listing;
}
