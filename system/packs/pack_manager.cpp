#include "system/packs/pack_manager.h"

#include "platform/text.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/packs/author_files.h"
#include "system/packs/copied_contents.h"
#include "system/packs/sharing.h"
#include "system/packs/used_files.h"
#include "system/paths.h"

#include <algorithm>

MW_CLASS_TABLE(CSystemPackManager) = {
    .ClassId = 0x0B014000,
};

constexpr u32 kNameFlags = kPathSeparators | kPathDrive | kPathQuestion | kPathLong;
constexpr std::string_view kFileScheme = "file://";
// the most descriptions of one name that FindByName looks at, because strangers can send any number
constexpr u32 kMaxSameName = 100;

static SSha256 ComputeDescChecksum(const CSystemFid* fid)
{
    if (fid && fid->HasBytesElsewhere()) return CSystemPackDesc::kInContainer;
    return fid && !IsLightMapName(fid->FileName) ? ComputeFidChecksum(*fid) : SSha256();
}

CSystemPackManager::CSystemPackManager()
{
    static const SSystemStdFolders s_NoFolders;
    m_StdFolders = &s_NoFolders;
    s_Instance = this;
}

CSystemPackManager::~CSystemPackManager()
{
    RemoveAllRequests();
    ClearPackDescs();
    if (s_Instance == this) s_Instance = nullptr;
}

void CSystemPackManager::SetStdFolders(const SSystemStdFolders& folders, s32 fileUrlFolderKind)
{
    m_StdFolders = &folders;
    m_FileUrlFolderKind = fileUrlFolderKind;
}

CSystemPackDesc* CSystemPackManager::FindPackDescByChecksum(const SSha256& checksum,
                                                            std::u16string_view requiredName) const
{
    if (checksum == SSha256()) return nullptr;
    for (const bool isMissing : { false, true }) {
        const auto [begin, end] =
            requiredName.empty()
                ? m_ByContent.FindRange(std::pair(checksum, isMissing))
                : m_ByContent.FindRange(SIndexKey{ checksum, CFastStringInt(requiredName), isMissing });
        if (begin == end) continue;
        const auto isOwn = [&](const auto& entry) { return isMissing || !IsInCacheFolder(*entry.second); };
        const auto own = std::find_if(begin, end, isOwn);
        return (own == end ? begin : own)->second;
    }
    return nullptr;
}

CSystemPackDesc* CSystemPackManager::FindByFid(const CSystemFid* fid) const
{
    if (!fid) return nullptr;
    const auto [begin, end] = m_ByFid.FindRange(fid);
    if (begin == end) return nullptr;
    if (std::next(begin) == end) return begin->second;
    return std::ranges::find_if(PackDescs, [=](const auto& desc) { return desc->GetFid() == fid; })->Get();
}

std::vector<CSystemPackDesc*> CSystemPackManager::CollectByFid(const CSystemFid& fid) const
{
    std::vector<CSystemPackDesc*> found;
    const auto [begin, end] = m_ByFid.FindRange(&fid);
    for (auto entry = begin; entry != end; ++entry) found.push_back(entry->second);
    return found;
}

std::vector<CSystemPackDesc*> CSystemPackManager::CollectAutoUpdate() const
{
    std::vector<CSystemPackDesc*> found;
    for (const auto& desc : PackDescs)
        if (desc->AutoUpdate && !desc->Url.empty() && !IsInCacheFolder(*desc)) found.push_back(desc.Get());
    return found;
}

CSystemFid* CSystemPackManager::FileUrlToFid(std::string_view url) const
{
    if (!EqualsNoCase(url.substr(0, kFileScheme.size()), kFileScheme)) return nullptr;
    const CFastStringInt path = PathSanitize(FromUtf8(url.substr(kFileScheme.size())), kPathSeparators);
    const std::u16string_view base = m_StdFolders->GetPath(m_FileUrlFolderKind);
    if (!EqualsNoCase(path.substr(0, base.size()), base)) return nullptr;
    return m_StdFolders->FindFid(m_FileUrlFolderKind, path.substr(base.size()));
}

// Returns a file with this name. One with IsKnownByPlace() comes first, then one with IsPreferred, then those with the
// address `url`, then those without an address. Of several files with the same address, or of several without one,
// returns the file that has this name on the disk, or else the one that was written last.
CSystemPackDesc* CSystemPackManager::FindByName(std::u16string_view name, CFastString url, bool evenIfMissing) const
{
    if (name.empty()) return nullptr;
    NormalizeUrlString(url);
    CSystemPackDesc* preferred = nullptr;
    std::vector<CSystemPackDesc*> sameUrl, withoutUrl;
    const auto [begin, end] = m_ByName.FindRange(name);
    u32 looks = kMaxSameName;
    for (auto entry = begin; entry != end && looks-- != 0; ++entry) {
        CSystemPackDesc* const desc = entry->second;
        if (!evenIfMissing && !desc->GetFid()) continue;
        if (desc->IsKnownByPlace()) return desc;
        if (desc->IsPreferred) preferred = desc;
        if (desc->Url == url)
            sameUrl.push_back(desc);
        else if (desc->Url.empty())
            withoutUrl.push_back(desc);
    }
    const std::vector<CSystemPackDesc*>& matches = sameUrl.empty() ? withoutUrl : sameUrl;
    if (preferred || matches.empty()) return preferred;
    const CFastStringInt fileName = PathGetFileName(name);
    const auto timeOf = [&](const CSystemPackDesc* desc) {
        u64 time = 0;
        if (desc->GetFid() && EqualsNoCase(desc->GetFid()->FileName, fileName)) return ~u64(0);
        if (desc->GetFid()) GetFileLastWriteTime(desc->GetFid()->GetFullFileName(), &time);
        return time;
    };
    return *std::ranges::max_element(matches, {}, timeOf);
}

CSystemPackDesc& CSystemPackManager::FindOrCreatePackDesc(const SSha256& checksum, std::u16string_view name,
                                                          CSystemFid* fid, const SPackedDateTime* lastUse,
                                                          bool alsoByName)
{
    const bool hasChecksum = checksum != SSha256();
    CSystemPackDesc* const found = FindByFid(fid);
    if (found && (!hasChecksum || found->Checksum == checksum)) return *found;
    if (!found && fid && hasChecksum) return CreatePackDesc(checksum, name, fid, lastUse);
    CSystemPackDesc* const same = hasChecksum  ? FindAlike(checksum, name, fid)
                                  : alsoByName ? FindWithoutChecksum(name)
                                               : nullptr;
    return same ? *same : CreatePackDesc(checksum, name, fid, lastUse);
}

// With `fid`, finds the description of that file with this checksum. Without `fid`, finds the description of a missing
// file. A missing file has a description for each of its names, because a map may need it in two folders. If `checksum`
// is kAdImage or kInContainer, only the name tells the files apart.
CSystemPackDesc* CSystemPackManager::FindAlike(const SSha256& checksum, std::u16string_view name,
                                               const CSystemFid* fid) const
{
    if (fid) {
        const std::vector<CSystemPackDesc*> descs = CollectByFid(*fid);
        const auto same = std::ranges::find(descs, checksum, &CSystemPackDesc::Checksum);
        return same == descs.end() ? nullptr : *same;
    }
    const bool isByContent = checksum != CSystemPackDesc::kInContainer && checksum != CSystemPackDesc::kAdImage;
    if (isByContent && name.empty()) {
        CSystemPackDesc* const any = FindPackDescByChecksum(checksum);
        return any && !any->GetFid() ? any : nullptr;
    }
    const auto findMissing = [&](std::u16string_view each) {
        const auto [begin, end] = m_ByContent.FindRange(SIndexKey{ checksum, CFastStringInt(each), true });
        return begin == end ? nullptr : begin->second;
    };
    CSystemPackDesc* const same = findMissing(name);
    return same || !isByContent ? same : findMissing({});
}

// Finds the description of a file of that name whose checksum is not known yet.
CSystemPackDesc* CSystemPackManager::FindWithoutChecksum(std::u16string_view name) const
{
    const auto [begin, end] = m_ByName.FindRange(name);
    const auto found = std::find_if(begin, end, [](const auto& entry) { return entry.second->Checksum == SSha256(); });
    return found == end ? nullptr : found->second;
}

void CSystemPackManager::Index(CSystemPackDesc& desc)
{
    const SIndexKey key{ desc.Checksum, desc.Name, !desc.GetFid(), desc.m_CreationNumber };
    m_ByFid.Set(desc, desc.GetFid());
    m_ByContent.Set(desc, key);
    m_ByName.Set(desc, key);
}

CSystemPackDesc& CSystemPackManager::CreatePackDesc(const SSha256& checksum, std::u16string_view name, CSystemFid* fid,
                                                    const SPackedDateTime* lastUse)
{
    IsChanged = true;
    CSystemPackDesc& desc = *PackDescs.emplace_back(new CSystemPackDesc(checksum, name, fid, lastUse));
    desc.m_Manager = this;
    desc.m_CreationNumber = ++m_CreatedCount;
    Index(desc);
    if (OnPackDescCreated) OnPackDescCreated(desc);
    return desc;
}

CSystemPackDesc* CSystemPackManager::GetOrCreatePackDesc(const SSha256& checksum, std::u16string_view name)
{
    if (checksum == SSha256() && name.empty()) return nullptr;
    CSystemPackDesc* const found = checksum == SSha256() ? FindByName(name) : FindPackDescByChecksum(checksum, name);
    return found ? found : &FindOrCreatePackDesc(checksum, name, nullptr);
}

CSystemPackDesc& CSystemPackManager::GetPackDescForFid(CSystemFid& fid)
{
    if (StringIntEndsWithNoCase(fid.FileName, ".loc")) return GetPackDescForLocator(fid);
    if (CSystemPackDesc* found = FindByFid(&fid)) {
        if (found->HasFileChanged()) found->RecomputeChecksum();
        return *found;
    }
    CFastStringInt name;
    m_StdFolders->GetFidRelativePath(fid, SSystemStdFolders::kRoots, &name);
    return FindOrCreatePackDesc(ComputeDescChecksum(&fid), name, &fid, nullptr, true);
}

CSystemPackDesc& CSystemPackManager::GetPackDescForNameAndUrl(std::u16string_view name, const CFastString& url,
                                                              CSystemFids* folder, bool searchStdFolders)
{
    CSystemPackDesc* desc = FindByName(PathSanitize(name, kNameFlags), url);
    if (!desc) {
        CSystemFid* const fid = name.starts_with(u':') ? CSystemEngine::s_Instance->GetFidByPath(name)
                                : folder               ? folder->GetFidByPath(name)
                                : searchStdFolders && m_StdFolders->CanBeNamedByOthers(name)
                                    ? m_StdFolders->FindFid(SSystemStdFolders::kRoots, name)
                                    : nullptr;
        desc = &FindOrCreatePackDesc(ComputeDescChecksum(fid), name, fid);
        if (name.starts_with(u':')) folder = CSystemEngine::s_Instance->CreateFolderByPath(PathGetFolder(name));
    }
    if (!desc->Folder) desc->Folder = folder ? folder : m_CacheFolder.Get();
    if (!url.empty()) desc->SetUrl(url);
    return *desc;
}

CSystemPackDesc& CSystemPackManager::GetPackDescForUrlAndFolder(const CFastString& url, std::u16string_view folderName,
                                                                CSystemFids* folder)
{
    const CFastStringInt fileName = Widen(url.substr(url.find_last_of("/\\") + 1));
    return GetPackDescForNameAndUrl(CFastStringInt(folderName) + PathSanitize(fileName, kPathQuestion), url, folder);
}

CSystemPackDesc* CSystemPackManager::GetPackDescForUrl(std::string_view url, std::string_view extension)
{
    for (std::string_view scheme : { "http://", "https://", kFileScheme.data() }) {
        if (!EqualsNoCase(url.substr(0, scheme.size()), scheme) || url.size() <= scheme.size()) continue;
        CFastStringInt name = Widen(url.substr(scheme.size()));
        if (!extension.empty())
            PathEnsureExtension(name, CFastString(extension.starts_with('.') ? "" : ".").append(extension));
        name = PathSanitize(name, kNameFlags);
        if (scheme == kFileScheme) return GetPackDescForFileUrl(url, name);
        CSystemPackDesc& desc = GetPackDescForNameAndUrl(name, CFastString(url));
        if (!desc.Url.empty()) desc.IsValid = !desc.NeedsValidation;
        return &desc;
    }
    return nullptr;
}

CSystemPackDesc* CSystemPackManager::GetPackDescForFileUrl(std::string_view url, std::u16string_view name)
{
    CSystemPackDesc* desc = FileAddressHook ? FileAddressHook(url) : nullptr;
    if (!desc) desc = FindByName(name, CFastString(url), false);
    if (CSystemFid* const fid = desc ? nullptr : FileUrlToFid(url)) desc = &GetPackDescForFid(*fid);
    if (desc) desc->IsValid = true;
    return desc;
}

bool CSystemPackManager::RemovePackDesc(CSystemPackDesc& desc)
{
    if (!RemoveFromIndexIfUnused(desc)) return false;
    std::erase_if(PackDescs, [&](const auto& each) { return each.Get() == &desc; });
    return true;
}

bool CSystemPackManager::RemoveFromIndexIfUnused(CSystemPackDesc& desc)
{
    const u32 ownRefs = IsPackDescFetched && IsPackDescFetched(desc) ? 2 : 1;
    if (desc.IsInUse() || desc.GetRefCount() > ownRefs) return false;
    if (OnPackDescRemoved) OnPackDescRemoved(desc); // also ends the download of `desc`
    RemoveRequestsOf(desc);
    IsChanged = true;
    m_ByFid.Remove(desc);
    m_ByContent.Remove(desc);
    m_ByName.Remove(desc);
    return true;
}

bool CSystemPackManager::RemovePackDescsOfFid(const CSystemFid& fid)
{
    bool areGone = true;
    for (CSystemPackDesc* desc : CollectByFid(fid)) {
        desc->SetFid(nullptr);
        areGone &= RemovePackDesc(*desc);
    }
    return areGone;
}

void CSystemPackManager::RemovePackDescsWithoutFile(u32 after)
{
    std::erase_if(PackDescs, [&](const auto& desc) {
        const CSystemFid* const fid = desc->GetFid();
        return desc->m_CreationNumber > after && !(fid && fid->Exists()) && RemoveFromIndexIfUnused(*desc);
    });
}

void CSystemPackManager::ClearPackDescs()
{
    for (const auto& desc : std::exchange(PackDescs, {})) {
        if (OnPackDescRemoved) OnPackDescRemoved(*desc);
        RemoveRequestsOf(*desc);
        desc->m_Manager = nullptr;
    }
    m_ByFid = {};
    m_ByContent = {};
    m_ByName = {};
}

// Finds a file by its checksum and name. If the file was changed after its checksum was computed, or is gone, updates
// its description and looks again.
static CSystemPackDesc* FindSame(const CSystemPackManager& packs, const SSha256& checksum, std::u16string_view name)
{
    CSystemPackDesc* const known = packs.FindPackDescByChecksum(checksum, name);
    const bool isGone = known && known->GetFid() && !known->GetFid()->Exists();
    if (!known || (!isGone && !known->HasFileChanged())) return known;
    isGone ? known->SetFid(nullptr) : known->RecomputeChecksum();
    return packs.FindPackDescByChecksum(checksum, name);
}

// Returns the file with this checksum and name if it is here. Otherwise, if `url` is not empty, returns the file that
// FindByName finds. If that file has another address or none, it only counts if one of the two checksums is not known,
// or if it has IsPreferred or IsKnownByPlace().
static CSystemPackDesc* FindReferred(const CSystemPackManager& packs, const SSha256& checksum, std::u16string_view name,
                                     const CFastString& url)
{
    CSystemPackDesc* const same = FindSame(packs, checksum, name);
    if (same && same->GetFid()) return same;
    CSystemPackDesc* const named = url.empty() ? nullptr : packs.FindByName(name, url);
    const bool isOther = named && named->Url != url && !named->IsPreferred && !named->IsKnownByPlace() &&
                         named->Checksum != SSha256() && checksum != SSha256();
    return isOther ? nullptr : named;
}

// Finds the file that has the same place in the folders of this machine as in those of the author, on the disk or in a
// pack. The file must have the checksum. References of older programs may only say kInContainer: then any version in a
// pack will do.
static CSystemPackDesc* FindAtSamePlace(CSystemPackManager& packs, const SSystemStdFolders& folders,
                                        const SSha256& checksum, std::u16string_view name)
{
    if (checksum == SSha256() || !folders.CanBeNamedByOthers(name)) return nullptr;
    CSystemFid* const file = folders.FindFid(SSystemStdFolders::kRoots, name);
    if (!file || !file->Exists()) return nullptr;
    CSystemPackDesc& content = packs.GetPackDescForFid(*file);
    const bool isAnyVersion = checksum == CSystemPackDesc::kInContainer && file->HasBytesElsewhere();
    return isAnyVersion || content.GetOrComputeChecksum() == checksum ? &content : nullptr;
}

CSystemPackDesc* CSystemPackManager::FindByContent(const SSha256& checksum, std::u16string_view name,
                                                   const CFastString& url)
{
    CSystemPackDesc* desc = FindReferred(*this, checksum, name, url);
    if (!desc) desc = FindInCache(checksum, name);
    return desc ? desc : FindAtSamePlace(*this, *m_StdFolders, checksum, name);
}

// Several files may have the name that a map, replay, macroblock, film, ghost or title gives. Which of them counts:
//   in the game of another host        what the host tells, and nothing else
//   in the player's own files          what stood there when the file was saved, until the player changes the file
//                                      that has this name now: the player goes on working at it
//   in files of others                 what they were made with, as CUsedFilesRecorder noted it when they were
//                                      written; then the file of that name with the checksum, wherever it lies
//   if none of these files is left     the file of that name that lies here, beside the one that names it
// Copies in memory, and undo, have the very contents of their original (CMemoryCopyContents). Blocks and items, which
// maps name without checksums, follow the same rows in CInstalledMapItems.
CSystemPackDesc* CSystemPackManager::ResolvePackDescRef(const SSha256& checksum, std::u16string_view name,
                                                        const CFastString& url)
{
    // True if CAuthorFiles has found the file by its name. Then the player sees the file even if it lies behind a link,
    // because such a link only keeps the file from other players.
    bool isForFile = false;
    const auto findByName = [&](CAuthorFiles::ESearchStep step) {
        CSystemPackDesc* const found = url.empty() ? CAuthorFiles::Find(*m_StdFolders, checksum, name, step) : nullptr;
        isForFile = found;
        return found;
    };
    // Returns whether `known` must be withheld: a file that is not shared by name is not given to those who know its
    // name but not its checksum.
    const auto isKept = [&](CSystemPackDesc& known) {
        return known.Checksum != checksum && known.GetFid() && !IsInCacheFolder(known) &&
               (isForFile ? GetSharingIgnoringLinks : GetSharing)(*known.GetFid()) != ESharing::ByName;
    };
    CSystemPackDesc* desc = findByName(CAuthorFiles::BeforeChecksums);
    if (!desc) desc = FindReferred(*this, checksum, name, url);
    if (desc && isKept(*desc)) desc = nullptr;
    CSystemPackDesc* const same = desc ? nullptr : FindByContent(checksum, name, {});
    if (same) return same;
    if (!desc) desc = findByName(CAuthorFiles::AfterChecksums);
    if (!desc) desc = GetOrCreatePackDesc(checksum, name);
    return desc && isKept(*desc) ? &FindOrCreatePackDesc(checksum, name, nullptr) : desc;
}

void CSystemPackManager::ArchivePackDescRef(CClassicArchive& archive, CMwNodRef<CSystemPackDesc>* desc,
                                            bool createFromName)
{
    u8 version = 3;
    SSha256 checksum = {};
    CFastStringInt name;
    CFastString url;
    if (archive.IsWriting && CMemoryCopyContents::WriteReference(archive, desc->Get())) return;
    if (archive.IsWriting && *desc) {
        checksum = (*desc)->GetOrComputeChecksum();
        name = (*desc)->Name;
        url = (*desc)->Url;
        // Notes that the written file needs this content, so that the cache keeps it.
        if (s_Instance && s_Instance->IsInCacheFolder(**desc)) CUsedFilesRecorder::Add(**desc);
    }
    archive.DoNat8(&version);
    if (!archive.IsWriting && version == CMemoryCopyContents::kMark &&
        CMemoryCopyContents::ReadReference(archive, desc))
        return;
    if (version >= 3) archive.DoData(checksum.data(), u32(checksum.size()));
    archive.DoStringInt(&name);
    if (version >= 3 || (version >= 1 && !name.empty())) archive.DoString(&url);
    if (archive.IsWriting) return;

    CSystemPackManager* const packs = s_Instance;
    *desc = nullptr;
    if (!packs) return;
    if (version < 2 && !name.empty()) name.insert(0, packs->m_StdFolders->GetPath(packs->m_FileUrlFolderKind));
    name = PathSanitize(name, kNameFlags);
    NormalizeUrlString(url);
    if (createFromName)
        *desc = name.empty() && url.empty() ? nullptr : &packs->GetPackDescForNameAndUrl(name, url, nullptr, true);
    else
        *desc = packs->ResolvePackDescRef(checksum, name, url);
    if (!*desc) return;
    (*desc)->WasReferredToByChecksum |= (*desc)->Checksum == checksum;
    if ((*desc)->Checksum == SSha256()) (*desc)->SetChecksum(checksum);
    // Several references may give different addresses for one checksum. The latest address is taken, because it may
    // still work.
    const bool isWanted = (*desc)->Url.empty() || ((*desc)->IsUrlForChecksum && !url.empty());
    if (isWanted && (*desc)->SetUrl(url)) (*desc)->IsUrlForChecksum = checksum != SSha256() && !url.empty();
}
