/*
 * Keeps the list of shared contents and finds them by checksum, fid, name or address. The
 * functions that get or create search first and then turn to FindOrCreatePackDesc, which adds the
 * new desc and marks the index as changed. A checksum of zeros means not known throughout, so it
 * is kept from matching as if it were a content. Stored references are resolved by the same
 * searches in ArchivePackDescRef.
 */
#include "system/pack_manager.h"

#include "platform/text.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/paths.h"

#include <algorithm>

MW_CLASS_TABLE(CSystemPackManager) = {
    .ClassId = 0x0B014000,
};

// The constructor of CSystemPackDesc cleans names with the same flags, so a name cleaned here can
// equal a stored one.
constexpr u32 kNameFlags = kPathSeparators | kPathDrive | kPathQuestion | kPathLong;

// Takes the first match in list order. The pointer survives growth of the list, which moves
// references and not the descs.
template <class Condition> static CSystemPackDesc* FindFirst(const auto& descs, Condition condition)
{
    const auto found = std::ranges::find_if(descs, [&](const auto& desc) { return condition(*desc); });
    return found == descs.end() ? nullptr : found->Get();
}

CSystemPackDesc* CSystemPackManager::FindPackDescByChecksum(const SSha256& checksum, std::u16string_view name) const
{
    // Zeros would match any desc whose checksum is not known yet.
    if (checksum == SSha256()) return nullptr;
    const auto matches = [&](const CSystemPackDesc& desc) {
        return desc.Checksum == checksum && (name.empty() || EqualsNoCase(desc.Name, name));
    };
    const auto isHere = [&](const CSystemPackDesc& desc) { return matches(desc) && desc.GetFid(); };
    // Up to three passes: a file outside the cache, then any file, then a desc without one.
    CSystemPackDesc* found =
        FindFirst(PackDescs, [&](const CSystemPackDesc& desc) { return isHere(desc) && !IsInCacheFolder(desc); });
    if (!found) found = FindFirst(PackDescs, isHere);
    return found ? found : FindFirst(PackDescs, matches);
}

CSystemPackDesc* CSystemPackManager::FindByFid(const CSystemFid* fid) const
{
    // A null fid would otherwise match the first desc without a file.
    return fid ? FindFirst(PackDescs, [&](const CSystemPackDesc& desc) { return desc.GetFid() == fid; }) : nullptr;
}

// Of several the preferred one; else one of the same address, or without any; of these the latest file.
CSystemPackDesc* CSystemPackManager::FindByName(std::u16string_view name, CFastString url, bool anyFile) const
{
    if (name.empty()) return nullptr;
    NormalizeUrlString(url);
    CSystemPackDesc* preferred = nullptr;
    std::vector<CSystemPackDesc*> sameUrl, withoutUrl;
    for (const auto& desc : PackDescs) {
        if ((!anyFile && !desc->GetFid()) || !EqualsNoCase(desc->Name, name)) continue;
        // A desc known by address alone is returned at once, whatever its Url and even before a
        // preferred one.
        if (desc->Checksum == CSystemPackDesc::kByUrl) return desc.Get();
        if (desc->IsPreferred) preferred = desc.Get();
        // A desc with a different address joins neither list. With an empty url, sameUrl therefore
        // holds the descs without address, and a name known only at some address gives null unless
        // that desc is preferred.
        if (desc->Url == url)
            sameUrl.push_back(desc.Get());
        else if (desc->Url.empty())
            withoutUrl.push_back(desc.Get());
    }
    const std::vector<CSystemPackDesc*>& matches = sameUrl.empty() ? withoutUrl : sameUrl;
    if (preferred || matches.empty()) return preferred;
    const CFastStringInt fileName = PathGetFileName(name);
    const auto timeOf = [&](const CSystemPackDesc* desc) {
        u64 time = 0;
        // A file that bears the wanted name itself beats every write time; a desc without a file
        // ranks as 0.
        if (desc->GetFid() && EqualsNoCase(desc->GetFid()->FileName, fileName)) return ~u64(0);
        if (desc->GetFid()) GetFileLastWriteTime(desc->GetFid()->GetFullFileName(), &time);
        return time;
    };
    return *std::ranges::max_element(matches, {}, timeOf);
}

CSystemPackDesc& CSystemPackManager::FindOrCreatePackDesc(const SSha256& checksum, std::u16string_view name,
                                                          CSystemFid* fid, const SPackedDateTime* lastUse, bool byName)
{
    const bool hasChecksum = checksum != SSha256();
    CSystemPackDesc* found = FindByFid(fid);
    // A desc of this fid with a different checksum is not reused: the file then holds other
    // content than the desc stands for.
    if (found && (!hasChecksum || found->Checksum == checksum)) return *found;
    found = hasChecksum ? FindFirst(PackDescs, [&](const CSystemPackDesc& desc) { return desc.Checksum == checksum; })
                        : FindFirst(PackDescs, [&](const CSystemPackDesc& desc) {
                              return byName && desc.Checksum == checksum && EqualsNoCase(desc.Name, name);
                          });
    // With a checksum, the fid has to agree too, null for null, so the same bytes in two places
    // get two descs. Without one, a desc is reused only by name and only if its own checksum is
    // unknown.
    if (found && (!hasChecksum || found->GetFid() == fid)) return *found;
    IsChanged = true;
    return *PackDescs.emplace_back(new CSystemPackDesc(checksum, name, fid, lastUse));
}

CSystemPackDesc* CSystemPackManager::GetOrCreatePackDesc(const SSha256& checksum, std::u16string_view name)
{
    if (checksum == SSha256() && name.empty()) return nullptr;
    CSystemPackDesc* const found = checksum == SSha256() ? FindByName(name) : FindPackDescByChecksum(checksum, name);
    return found ? found : &FindOrCreatePackDesc(checksum, name, nullptr);
}

// A locator leads to the desc of the content it stands for. Another file is read whole for its
// checksum, but only if no desc has its fid yet.
CSystemPackDesc& CSystemPackManager::GetPackDescForFid(CSystemFid& fid)
{
    if (StringIntEndsWithNoCase(fid.FileName, ".loc")) return GetPackDescForLocator(fid);
    if (CSystemPackDesc* found = FindByFid(&fid)) return *found;
    CFastStringInt name;
    m_StdFolders.GetFidRelativePath(fid, SSystemStdFolders::kRoots, &name);
    return FindOrCreatePackDesc(ComputeFidChecksum(fid), name, &fid, nullptr, true);
}

CSystemPackDesc& CSystemPackManager::GetPackDescForNameAndUrl(std::u16string_view name, const CFastString& url,
                                                              CSystemFids* folder, bool searchStdFolders)
{
    CSystemPackDesc* desc = FindByName(name, url);
    if (!desc) {
        // A name starting with ':' is a full path and overrules the folder; the folder overrules
        // the standard folders. If no fid results, the desc starts with an unknown checksum.
        CSystemFid* const fid = name.starts_with(u':') ? CSystemEngine::s_Instance->GetFidByPath(name)
                                : folder               ? folder->GetFidByPath(name)
                                : searchStdFolders     ? m_StdFolders.FindFid(SSystemStdFolders::kRoots, name)
                                                       : nullptr;
        desc = &FindOrCreatePackDesc(fid ? ComputeFidChecksum(*fid) : SSha256(), name, fid);
    }
    // Comes before SetUrl, which decides by Folder whether to take the address.
    if (!desc->Folder) desc->Folder = folder ? folder : m_CacheFolder.Get();
    if (!url.empty()) desc->SetUrl(url);
    return *desc;
}

CSystemPackDesc* CSystemPackManager::GetPackDescForUrl(std::string_view url, std::string_view extension)
{
    const CFastString address(url);
    for (std::string_view scheme : { "http://", "https://", "file://" }) {
        if (!EqualsNoCase(url.substr(0, scheme.size()), scheme) || url.size() <= scheme.size()) continue;
        CFastStringInt name = Widen(url.substr(scheme.size()));
        if (!extension.empty())
            PathEnsureExtension(name, CFastString(extension.starts_with('.') ? "" : ".").append(extension));
        name = PathSanitize(name, kNameFlags);
        if (scheme != "file://") {
            CSystemPackDesc& desc = GetPackDescForNameAndUrl(name, address);
            if (!desc.Url.empty()) desc.IsValid = !desc.NeedsValidation;
            return &desc;
        }
        // A file address makes no download: it asks for a desc whose file is here, then for a file
        // in the standard folders, and else gives null.
        CSystemPackDesc* desc = FindByName(name, {}, false);
        if (!desc)
            if (CSystemFid* fid = m_StdFolders.FindFid(SSystemStdFolders::kRoots, name))
                desc = &GetPackDescForFid(*fid);
        if (desc) desc->IsValid = true;
        return desc;
    }
    return nullptr;
}

bool CSystemPackManager::RemovePackDesc(CSystemPackDesc& desc)
{
    // One reference is the list's own; more mean that something else still holds the desc. After
    // true the desc is destroyed with its last reference, so the caller must not touch it again.
    if (desc.IsInUse() || desc.GetRefCount() > 1) return false;
    IsChanged = true;
    std::erase_if(PackDescs, [&](const auto& each) { return each.Get() == &desc; });
    return true;
}

void CSystemPackManager::RemovePackDescsWithoutFile()
{
    const auto removed = std::erase_if(PackDescs, [](const auto& desc) {
        // A fid whose file no longer exists counts as no file, but a desc in use or held elsewhere
        // stays.
        return !(desc->GetFid() && desc->GetFid()->Exists()) && !desc->IsInUse() && desc->GetRefCount() == 1;
    });
    IsChanged |= removed != 0;
}

// Version 0 stores the name, version 1 adds the address if there is a name, version 2 changes what
// names are relative to, and version 3 puts the checksum first and stores the address in any case.
// Writing uses version 3, with zeros and empty texts for a null reference.
void CSystemPackManager::ArchivePackDescRef(CClassicArchive& archive, CMwNodRef<CSystemPackDesc>* desc,
                                            bool createFromName)
{
    u8 version = 3;
    SSha256 checksum = {};
    CFastStringInt name;
    CFastString url;
    if (archive.IsWriting && *desc) {
        checksum = (*desc)->Checksum;
        name = (*desc)->Name;
        url = (*desc)->Url;
    }
    archive.DoNat8(&version);
    if (version >= 3) archive.DoData(checksum.data(), u32(checksum.size()));
    archive.DoStringInt(&name);
    if (version >= 3 || (version >= 1 && !name.empty())) archive.DoString(&url);
    if (archive.IsWriting) return;

    // Names before version 2 are relative to the folder of StdFolderKind, so its path goes in
    // front.
    if (version < 2 && !name.empty()) name.insert(0, m_StdFolders.GetPath(StdFolderKind));
    name = PathSanitize(name, kNameFlags);
    NormalizeUrlString(url);
    // Here the name and address decide and the stored checksum is not searched for; it only fills
    // a gap below.
    if (createFromName)
        *desc = name.empty() && url.empty() ? nullptr : &GetPackDescForNameAndUrl(name, url, nullptr, true);
    else {
        *desc = url.empty() ? nullptr : FindByName(name, url);
        // Reached without an address or when no desc fits it. The checksum decides if it is known,
        // else the name alone, and a desc is created if neither finds one.
        if (!*desc) *desc = GetOrCreatePackDesc(checksum, name);
    }
    if (!*desc) return;
    // Fills in what the desc lacks; a checksum or address it already has is kept.
    if ((*desc)->Checksum == SSha256()) (*desc)->Checksum = checksum;
    if ((*desc)->Url.empty()) (*desc)->SetUrl(url);
}
