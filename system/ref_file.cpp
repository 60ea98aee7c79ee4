/*
 * Installs the new version of a file that lies beside it or under an explicit name. The two files
 * are first compared by kind, size and time, and the resulting action then copies, moves or
 * deletes.
 */
#include "system/ref_file.h"

#include "system/file_operations.h"
#include "system/paths.h"

enum class EAction { Install, Delete, Nothing, Drop };

static EAction CompareWithRefFile(std::u16string_view target, std::u16string_view ref, bool evenIfOlder)
{
    const SFileStatus newer = GetFileStatus(ref), old = GetFileStatus(target);
    if (newer.Kind != SFileStatus::File) return EAction::Nothing;
    if (newer.Size == 0) return EAction::Delete;
    if (old.Kind != SFileStatus::File || evenIfOlder) return EAction::Install;
    // Equal times go on to the next check, where the size decides.
    if (newer.LastWriteTime < old.LastWriteTime) return EAction::Nothing;
    const bool isSame = !FileTimesDiffer(newer.LastWriteTime, old.LastWriteTime) && newer.Size == old.Size;
    return isSame ? EAction::Drop : EAction::Install;
}

CFastStringInt RefFileName(std::u16string_view explicitName, std::u16string_view target)
{
    return explicitName.empty() ? CFastStringInt(target) + u".ref" : CFastStringInt(explicitName);
}

bool InstallRefFile(std::u16string_view target, bool keepRef, std::u16string_view explicitName, bool evenIfOlder)
{
    const CFastStringInt ref = RefFileName(explicitName, target);
    // Looks at the name of the ref file, not of the target, so an explicit name with another
    // ending is not kept.
    keepRef |= StringIntEndsWithNoCase(ref, ".exe.ref") || StringIntEndsWithNoCase(ref, ".dll.ref");
    switch (CompareWithRefFile(target, ref, evenIfOlder)) {
    case EAction::Install:
        return bool(keepRef ? CopyFileEnsuringFolder(ref, target, false) : MoveFileEnsuringFolder(ref, target));
    case EAction::Delete:
        // The ref file goes only once the target is deleted, so after a failure a later call can
        // try again.
        return DeleteFileForced(target, true) && (keepRef || DeleteFileForced(ref, true));
    case EAction::Drop:
        // The move also replaces the target; with `keepRef`, both files stay untouched.
        return keepRef || MoveFileEnsuringFolder(ref, target);
    default:
        return true;
    }
}
