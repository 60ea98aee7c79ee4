#include "game/asset_editors/packs/former_pack.h"

#include "core/class_registry.h"
#include "game/application/files.h"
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

static bool IsSame(const CSystemFid& a, const CSystemFid& b)
{
    return a.GetSize() == b.GetSize() && ComputeFileDigest(a) == ComputeFileDigest(b);
}

// What the pack of a skin, or of a file of media, was made of.
static CSystemFid& FindSourceBeside(CSystemFid& pack)
{
    const CFastStringInt name = GetOwnName(pack);
    const auto source = std::ranges::find_if(pack.Folder->Leaves, [&](const auto& other) {
        return other != &pack && EqualsNoCase(GetOwnName(*other), name) && other->Exists();
    });
    return source == pack.Folder->Leaves.end() ? pack : **source;
}

namespace {

// Files that the descriptor lists, and those in folders that all players have, count from the user's own folder. Of the
// others, those that it names lie beside it, and the rest in a folder that is listed there. That may have such folders,
// too.
class CPlacesOfTitle {
public:
    CPlacesOfTitle(const CSystemFid& packed, const CSystemFid& descriptor) : m_Descriptor(descriptor)
    {
        SDrovaTitleDesc desc;
        CFastString error;
        const std::unique_ptr<CClassicBuffer> file = packed.OpenForReading();
        if (!file || !ReadTitleDescXml(packed, &desc, &error, &m_Items)) return;
        CFastString text(file->GetSize(), '\0');
        if (file->ReadAll(text.data(), u32(text.size()))) m_Text = FoldCase(FromUtf8(text));
        std::erase_if(m_Items.Folders, [](const STitlePackItem& folder) { return folder.Path.empty(); });
    }
    struct SPlace {
        CSystemFids *Folder, *Unneeded = nullptr; // the latter if the title does not need it there
    };
    SPlace Find(const CFastStringInt& path) const
    {
        const auto isThis = [&](const STitlePackItem& file) { return EqualsNoCase(file.Path, path); };
        if (std::ranges::any_of(m_Items.Files, isThis)) return { &m_User };
        const bool isShared =
            UserFolders().IsSharedName(path) || EqualsNoCase(path.substr(0, path.find(u'\\')), u"WorkBlocks");
        const bool isNamed =
            EqualsNoCase(path, m_Descriptor.FileName) || m_Text.find(FoldCase(u'"' + path + u'"')) != m_Text.npos;
        const std::vector<STitlePackItem>& folders = m_Items.Folders;
        if (isNamed || folders.empty()) return { isShared ? &m_User : m_Descriptor.Folder };
        const auto isIn = [&](const CFastStringInt& folder) {
            return FileExists(m_User.GetFullDirName() + folder + path);
        };
        const auto found = std::ranges::find_if(folders, isIn, &STitlePackItem::Path);
        const bool isFound = found != folders.end(); // then the title has taken it from there
        CSystemFids& listed = m_User.GetOrCreateFolderByPath(isFound ? found->Path : folders[0].Path);
        if (isFound || !isShared) return { &listed };
        return { &m_User, isIn({}) ? nullptr : &listed };
    }

private:
    CSystemFids& m_User = *CSystemEngine::s_Instance->GetUserFolder();
    const CSystemFid& m_Descriptor;
    STitlePackItems m_Items;
    CFastStringInt m_Text;
};

} // namespace

CFormerPack::CFormerPack(CSystemFid& file, const CSystemFid* descriptor) : m_Pack(CGamePacks::Read(file))
{
    if (!m_Pack) return;
    if (!descriptor && !m_Pack->Header.UsageSubDir.empty()) {
        m_Files.push_back({ nullptr, &FindSourceBeside(file) });
        return;
    }
    CSystemFids* const user = CSystemEngine::s_Instance->GetUserFolder();
    CSystemFids* const folder = CSystemEngine::s_Instance->CreateFolderByPath(u":temp:\\FormerPack\\");
    if (!m_Pack->Install(folder, false)) return;
    std::optional<CPlacesOfTitle> places;
    if (descriptor) places.emplace(*folder->GetOrCreateFidByPath(descriptor->FileName), *descriptor);
    const CFastStringInt campaign = FromUtf8(m_Pack->Header.TitleId) + u".Campaign.Kvz"; // it is made anew
    for (CSystemFid* const each : m_Pack->ListFids()) {
        CFastStringInt path;
        if (!each->GetRelativePath(*folder, &path) || (descriptor && EqualsNoCase(path, campaign))) continue;
        const auto place = places ? places->Find(path) : CPlacesOfTitle::SPlace{ user };
        CSystemFid* const unneeded = place.Unneeded ? place.Unneeded->GetOrCreateFidByPath(path) : nullptr;
        if (CSystemFid* const here = place.Folder->GetOrCreateFidByPath(path))
            m_Files.push_back({ each, here, unneeded });
    }
    // It tells that the files are here.
    std::ranges::stable_partition(m_Files, [=](const SFile& each) { return each.Here.Get() != descriptor; });
    // A title's folder is as new as the pack that was made of it: then its author has deleted what it lacks.
    const u64 ofFolder = descriptor ? GetWriteTime(*descriptor) : 0;
    const bool isOlder = ofFolder != 0 && ofFolder < GetPackDate();
    m_IsNewer = std::ranges::any_of(
        m_Files, [=, this](const SFile& each) { return IsOutdated(each) || (isOlder && !each.Here->Exists()); });
    // Then he has changed a file without what the other computer has made of it.
    if (descriptor && ofFolder < GetPackDate())
        for (SFile& each : m_Files)
            each.IsChangedHere =
                !each.Here->IsInContainer() && GetWriteTime(*each.Here) >= GetPackDate() && IsOther(each);
}

bool CFormerPack::IsOther(const SFile& file)
{
    // Archives are packed anew, so their bytes tell nothing.
    return GetSharing(*file.Here) != ESharing::Never &&
           !IsClassIdKindOf(file.Packed->GetContentClassId(), ClassIdOf<CPlugFileFidContainer>) &&
           !IsSame(*file.Packed, *file.Here);
}

bool CFormerPack::IsOutdated(const SFile& file) const
{
    const u64 time = GetWriteTime(*file.Here);
    return time != 0 && time < GetPackDate() && IsOther(file);
}

u64 CFormerPack::GetDateHere() const
{
    const bool isSkin = !m_Files.empty() && !m_Files[0].Packed;
    u64 date = isSkin || m_IsNewer ? 0 : GetPackDate();
    for (const SFile& each : m_Files)
        if (each.Here != m_Pack->Fid) date = std::max(date, GetWriteTime(*each.Here));
    return date == 0 ? GetPackDate() : date;
}

std::vector<CSystemFid*> CFormerPack::ListFiles() const
{
    std::vector<CSystemFid*> files;
    for (const SFile& each : m_Files) files.push_back(each.Here.Get());
    return files;
}

std::vector<CSystemFid*> CFormerPack::ListChangedHere() const
{
    std::vector<CSystemFid*> files;
    for (const SFile& each : m_Files)
        if (each.IsChangedHere) files.push_back(each.Here.Get());
    return files;
}

bool CFormerPack::Unpack(const CSystemFid& packed, CSystemFid& here, const CFastStringInt& kept,
                         bool replacesNewer) const
{
    const CSystemFids& user = *CSystemEngine::s_Instance->GetUserFolder();
    const CFastStringInt path = here.GetFullFileName();
    const u64 time = GetWriteTime(here);
    const bool isNewerHere = here.IsInContainer() || time >= GetPackDate();
    if (isNewerHere && !replacesNewer) return true;
    if (!here.Folder->CreateOnDisk()) return false; // where it leads is known only then
    if (GetSharing(here) == ESharing::Never) return true;
    if (time == 0 || !IsSame(packed, here)) {
        CFastStringInt name;
        here.GetRelativePath(user, &name);
        const bool isKept = time == 0 || CopyFileEnsuringFolder(path, user.GetFullDirName() + kept + name, false);
        if (!isKept || !here.CanWrite() || !packed.CopyContentTo(here)) return false;
    }
    SetFileLastWriteTime(path, GetPackDate()); // the next one may be from another computer again
    return true;
}

bool CFormerPack::Unpack(const CFastStringInt& kept, bool replacesChanged) const
{
    const auto unpack = [&](const SFile& file, CSystemFid* here) {
        const bool replacesNewer = replacesChanged && file.IsChangedHere && here == file.Here;
        return !file.Packed || !here || Unpack(*file.Packed, *here, kept, replacesNewer);
    };
    return std::ranges::all_of(
        m_Files, [&](const SFile& each) { return unpack(each, each.Here.Get()) && unpack(each, each.Unneeded.Get()); });
}

std::vector<CSystemFid*> CFormerPack::ListSpare(const std::function<bool(const CSystemFid&)>& isNeeded) const
{
    std::vector<CSystemFid*> spare;
    for (const SFile& each : m_Files)
        if (each.Unneeded && GetWriteTime(*each.Here) != 0 && GetWriteTime(*each.Unneeded) != 0)
            spare.push_back(isNeeded(*each.Here) ? each.Unneeded.Get() : each.Here.Get());
    return spare;
}
