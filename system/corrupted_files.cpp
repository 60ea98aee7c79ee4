#include "system/corrupted_files.h"

#include "core/log.h"
#include "platform/file_times.h"
#include "platform/files.h"
#include "platform/text.h"
#include "system/engine.h"
#include "system/file.h"
#include "system/file_operations.h"
#include "system/paths.h"

#include <algorithm>

constexpr std::u16string_view kList = u"CorruptedFiles.txt"; // holds the full path of the last damaged file

static CFastStringInt s_Marked; // the path of the last file noted as damaged in this run, perhaps in a container

// Returns the path of the list on the drive of a file, or an empty path for files outside the user's folders.
static CFastStringInt GetListPath(const CSystemFid& fid)
{
    const bool isUsers =
        !fid.HasBytesElsewhere() && CSystemEngine::s_Instance && CSystemEngine::s_Instance->IsInUserFolders(fid);
    return isUsers ? fid.Folder->GetRoot().GetFullDirName() + CFastStringInt(kList) : CFastStringInt();
}

void MarkFileCorrupted(CSystemFid& fid, std::string_view why)
{
    const CSystemFid& file = fid.GetFidOnDisk();
    const CFastString path = HostPath(file.GetFullFileName());
    Log(CFastString(why) + " \"" + path + "\"");
    const CFastStringInt listPath = GetListPath(file);
    if (listPath.empty()) return Log("This file is located in a read-only folder => file can't be corrupted !!");
    CSystemFile list(listPath, CSystemFile::Replaces);
    list.WriteAll(path.data(), u32(path.size()));
    s_Marked = fid.GetFullFileName();
}

void UnmarkFileCorrupted(CSystemFid& fid)
{
    if (s_Marked.empty() || fid.GetFullFileName() != s_Marked) return;
    s_Marked.clear();
    DeleteFileForced(GetListPath(fid.GetFidOnDisk()), true);
}

CCrashNote MarkFileCorruptedOnCrash(CSystemFid& fid)
{
    const CSystemFid& file = fid.GetFidOnDisk();
    return CCrashNote("loading \"" + HostPath(fid.GetMaster().GetFullFileName()) + "\"", HostPath(GetListPath(file)),
                      HostPath(file.GetFullFileName()));
}

void ProcessCorruptedFiles(const CSystemFids& drive)
{
    const CFastStringInt root = drive.GetFullDirName(), listPath = root + CFastStringInt(kList);
    CSystemFile list(listPath, CSystemFile::Reads);
    if (!list.IsOpen()) return;
    CFastString text(std::min<u32>(list.GetSize(), 0x10000), '\0');
    if (!list.ReadAll(text.data(), u32(text.size()))) return;
    list.Close();
    CFastStringInt path = FromUtf8(text);
    std::ranges::replace(path, u'/', u'\\');
    if (!EqualsNoCase(path.substr(0, root.size()), root) || !FileExists(path)) return;
    // The list must not name a file outside the drive, not even through a linked folder: other users who can write to
    // the drive might have changed the list.
    const CFastStringInt name = path.substr(root.size());
    if (!LeadsDown(name) || !LeadsIntoFolder(PathGetFolder(path), root)) return;
    // If the file has changed since it was listed, it may be good now.
    const bool isNew = HasChangedSince(path, listPath);
    if (!isNew) SetReadOnly(path, false);
    const CFastStringInt target = root + u"CorruptedFiles\\" + name;
    const bool isMoved = !isNew && MoveFileEnsuringFolder(path, target);
    if (isMoved) Log("\"" + HostPath(path) + "\" is damaged, and was moved to \"" + HostPath(target) + '"');
    if (isNew || isMoved) DeleteFileForced(listPath, true);
}
