#include "game/asset_editors/packs/former_pack.h"

#include "core/class_registry.h"
#include "game/application/maps/load.h"
#include "game/asset_editors/packs/pack_files.h"
#include "game/titles/title_desc.h"
#include "game/user_folders.h"
#include "platform/files.h"
#include "platform/text.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/packs/sharing.h"

#include <algorithm>

// 0: it is not on the disk.
static u64 GetWriteTime(const CSystemFid& file) { return GetFileStatus(file.GetFullFileName()).LastWriteTime; }

// Of one that was fetched the descriptor alone does not tell: authors edit that.
static bool AreFilesHere(const CSystemFid& file, const CPlugFilePack& pack, const CSystemFid& descriptor)
{
    const u64 madeAt = pack.Header.CreationDate;
    return GetWriteTime(descriptor) >= madeAt && (!IsFromStorage(file, pack) || GetWriteTime(file) == madeAt);
}

void NoteFilesAreHere(CSystemFid& file, const CSystemFid& descriptor)
{
    if (const CGamePacks::FPack pack = CGamePacks::Read(file))
        SetFileLastWriteTime(file.GetFullFileName(), pack->Header.CreationDate);
    TouchFile(descriptor.GetFullFileName());
}

static bool IsOther(CSystemFid& packed, CSystemFid& here)
{
    // Archives are packed anew, so their bytes tell nothing.
    return GetSharing(here) != ESharing::Never &&
           !IsClassIdKindOf(packed.GetContentClassId(), ClassIdOf<CPlugFileFidContainer>) &&
           (packed.GetSize() != here.GetSize() || ComputeFileDigest(packed) != ComputeFileDigest(here));
}

// What the pack of a skin, or of a file of media, was made of: an archive, or the only file that it holds.
static CSystemFid& FindSourceBeside(CSystemFid& pack, std::span<CSystemFid* const> packed)
{
    const CFastStringInt name = GetOwnName(pack);
    const auto isSource = [&](CSystemFid& other) {
        return IsClassIdKindOf(other.GetContentClassId(), ClassIdOf<CPlugFileFidContainer>) ||
               (packed.size() == 1 && EqualsNoCase(packed[0]->FileName, other.FileName));
    };
    const auto source = std::ranges::find_if(pack.Folder->Leaves, [&](const auto& other) {
        return other != &pack && EqualsNoCase(GetOwnName(*other), name) && other->Exists() && isSource(*other);
    });
    return source == pack.Folder->Leaves.end() ? pack : **source;
}

namespace {

// Where the files of a pack count from. For a title: what its descriptor lists, or all players have, from the user's
// own folder. Of the rest, what it names lies beside it, and the others in a folder that is listed there.
class CPlaces {
public:
    CPlaces(CSystemFids& packed, const CSystemFid* descriptor) : m_Descriptor(descriptor)
    {
        CSystemFid* const file = descriptor ? packed.GetFidByPath(descriptor->FileName) : nullptr;
        const std::unique_ptr<CClassicBuffer> content = file ? file->OpenForReading() : nullptr;
        SDrovaTitleDesc desc;
        CFastString error;
        if (!content || !ReadTitleDescXml(*file, &desc, &error, &m_Items)) return;
        CFastString text(content->GetSize(), '\0');
        if (content->ReadAll(text.data(), u32(text.size()))) m_Text = FoldCase(FromUtf8(text));
        std::erase_if(m_Items.Folders, [](const STitlePackItem& folder) { return folder.Path.empty(); });
    }
    CSystemFids& Find(const CFastStringInt& path) const
    {
        CSystemFids& user = *CSystemEngine::s_Instance->GetUserFolder();
        const std::vector<STitlePackItem>& folders = m_Items.Folders;
        if (!m_Descriptor) return user;
        const auto found = std::ranges::find_if(folders, [&](const STitlePackItem& folder) {
            return FileExists(user.GetFullDirName() + folder.Path + path);
        });
        if (found != folders.end()) return user.GetOrCreateFolderByPath(found->Path); // it is packed from there
        const auto isThis = [&](const STitlePackItem& file) { return EqualsNoCase(file.Path, path); };
        if (std::ranges::any_of(m_Items.Files, isThis) || UserFolders().IsSharedName(path) ||
            EqualsNoCase(path.substr(0, path.find(u'\\')), u"WorkBlocks"))
            return user;
        const bool isNamed =
            EqualsNoCase(path, m_Descriptor->FileName) || m_Text.find(FoldCase(u'"' + path + u'"')) != m_Text.npos;
        return isNamed || folders.empty() ? *m_Descriptor->Folder : user.GetOrCreateFolderByPath(folders[0].Path);
    }

private:
    const CSystemFid* const m_Descriptor;
    STitlePackItems m_Items;
    CFastStringInt m_Text;
};

} // namespace

CFormerPack::CFormerPack(CSystemFid& file, const CSystemFid* descriptor)
    : m_Pack(CGamePacks::Read(file)), m_Descriptor(descriptor)
{
    if (!m_Pack || (descriptor && AreFilesHere(file, *m_Pack, *descriptor))) return;
    CSystemFids* const folder = CSystemEngine::s_Instance->CreateFolderByPath(u":temp:\\FormerPack\\");
    if (!m_Pack->Install(folder, false)) return;
    if (!descriptor && !m_Pack->Header.UsageSubDir.empty()) {
        m_Files.push_back({ nullptr, &FindSourceBeside(file, m_Pack->ListFids()) });
        return;
    }
    const CPlaces places(*folder, descriptor);
    const CFastStringInt campaign = FromUtf8(m_Pack->Header.TitleId) + u".Campaign.Kvz"; // it is made anew
    for (CSystemFid* const each : m_Pack->ListFids()) {
        CFastStringInt path;
        if (!each->GetRelativePath(*folder, &path) || (descriptor && EqualsNoCase(path, campaign))) continue;
        if (CSystemFid* const here = places.Find(path).GetOrCreateFidByPath(path)) m_Files.push_back({ each, here });
    }
    // It tells that the files are here.
    std::ranges::stable_partition(m_Files, [=](const SFile& each) { return each.Here.Get() != descriptor; });
}

std::vector<CSystemFid*> CFormerPack::ListFiles() const
{
    std::vector<CSystemFid*> files;
    for (const SFile& each : m_Files) files.push_back(each.Here.Get());
    return files;
}

std::vector<CSystemFid*> CFormerPack::ListOthersHere() const
{
    std::vector<CSystemFid*> files;
    for (const auto& [packed, here] : m_Files) {
        const u64 time = GetWriteTime(*here);
        if (packed && time != 0 && (m_Descriptor || time < m_Pack->Header.CreationDate) && IsOther(*packed, *here))
            files.push_back(here.Get());
    }
    return files;
}

bool CFormerPack::UnpackMissing() const
{
    return std::ranges::all_of(m_Files, [this](const SFile& each) {
        CSystemFid& here = *each.Here;
        if (!each.Packed || here.Exists()) return true;
        if (!here.Folder->CreateOnDisk()) return false; // where it leads is known only then
        if (GetSharing(here) == ESharing::Never) return true;
        if (!here.CanWrite() || !each.Packed->CopyContentTo(here)) return false;
        if (&here == m_Descriptor) // until all is noted as here
            SetFileLastWriteTime(here.GetFullFileName(), m_Pack->Header.CreationDate - 1);
        return true;
    });
}
