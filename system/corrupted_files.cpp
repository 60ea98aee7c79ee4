#include "system/corrupted_files.h"

#include "core/log.h"
#include "platform/files.h"
#include "platform/text.h"
#include "system/engine.h"
#include "system/file.h"
#include "system/file_operations.h"

#include <algorithm>

constexpr std::u16string_view kList = u"CorruptedFiles.txt"; // the full path of the last one

void MarkFileCorrupted(CSystemFid& fid, std::string_view why)
{
    const CFastString path = HostPath(fid.GetMaster().GetFullFileName());
    Log(CFastString(why) + " \"" + path + "\"");
    if (!CSystemEngine::s_Instance || !CSystemEngine::s_Instance->IsUserContent(fid)) return;
    CSystemFile list(fid.Folder->GetRoot().GetFullDirName() + CFastStringInt(kList), CSystemFile::Replaces);
    list.WriteAll(path.data(), u32(path.size()));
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
    SetReadOnly(path, false);
    if (MoveFileEnsuringFolder(path, root + u"CorruptedFiles\\" + path.substr(root.size())))
        DeleteFileForced(listPath, true);
}
