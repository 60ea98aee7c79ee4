// The download cache and its index.
#include "core/text/encode.h"
#include "core/text/format.h"
#include "core/text/xml_tree.h"
#include "platform/file_times.h"
#include "platform/files.h"
#include "platform/machine.h"
#include "platform/text.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

#include <algorithm>

constexpr std::string_view kVersion = "5.0";

namespace {

// A file as its drive and the path below it. Only the drives in kRoots are used.
struct SRootPath {
    CFastString Root;
    CFastStringInt Path;
};
constexpr std::string_view kRoots[] = { "shared", "data", "user" };

SRootPath GetRootRelativePath(const CSystemFid& fid)
{
    const CFastStringInt path = fid.GetFullFileName(true); // ":user:\\Maps\\a"
    for (std::string_view root : kRoots)
        if (path.starts_with(u':' + Widen(root) + u":\\")) return { CFastString(root), path.substr(root.size() + 3) };
    return {};
}

CSystemFid* ResolveRootRelativePath(std::u16string_view path, std::string_view root)
{
    if (std::ranges::find(kRoots, root) == std::end(kRoots)) return nullptr;
    return CSystemEngine::s_Instance->GetFidByPath(u':' + Widen(root) + u":\\" + CFastStringInt(path));
}

CFastString HexOf(const SSha256& checksum) { return CSystemPackDesc::ChecksumToText(checksum).substr(2); }

// Tells whether a file was put into its folder or changed after the index was written. The date of the file alone would
// not tell, because a file may come with the date that it had elsewhere.
bool IsNewerThan(const CSystemFid& fid, u64 indexTime) { return GetFileChangeTime(fid.GetFullFileName()) > indexTime; }

CFastString ChildText(const TiXmlElement& entry, const char* name)
{
    return XmlReadElementText(entry.FirstChildElement(name));
}

// Tells whether a file of this name would pass for an unfinished download or a locator.
bool IsMadeByDownloads(const CFastStringInt& name)
{
    return PathGetLastExtension(name).empty() || StringIntEndsWithNoCase(name, ".tmp") ||
           StringIntEndsWithNoCase(name, ".loc");
}

} // namespace

CFastStringInt CSystemPackManager::MakeCacheFileName(const CFastStringInt& name, const SSha256& checksum)
{
    const CFastString encoded = UrlEncode(name);
    if (IsLightMapName(name)) return Widen(HexOf(checksum) + "_" + encoded);
    SMd5 digest = ComputeMd5(encoded);
    std::ranges::reverse(digest);
    CFastStringInt extension = PathSplit(name).Extensions;
    // Keeps the name short enough for a disk.
    if (extension.size() > 14) extension = PathGetLastExtension(name).substr(0, 50);
    const CFastStringInt cached =
        Widen(HexOf(checksum) + BytesToHex({ reinterpret_cast<char*>(digest.data()), digest.size() })) +
        PathSanitize(extension, 0);
    return IsMadeByDownloads(cached) ? cached + u".bin" : cached;
}

// Finds a file in the cache by the name that the file has there. Also finds files that are missing in the index,
// because another program has fetched them, or because this program was killed.
CSystemFid* CSystemPackManager::FindCacheFile(const SSha256& checksum, std::u16string_view name)
{
    const bool isByContent =
        checksum != SSha256() && checksum != CSystemPackDesc::kAdImage && checksum != CSystemPackDesc::kInContainer;
    if (!m_CacheFolder || !isByContent || name.empty()) return nullptr;
    CSystemFid* const file = m_CacheFolder->GetFidByPath(MakeCacheFileName(CFastStringInt(name), checksum));
    if (file && file->Exists()) return file;
    if (IsLightMapName(name)) return nullptr;
    // The same content may lie there under another name, because it is downloaded only once. The names of all files in
    // the cache begin with the checksum.
    const CFastStringInt start = Widen(HexOf(checksum));
    const auto& files = m_CacheFolder->Leaves; // ordered by name
    const auto isBefore = [](const auto& a, const auto& b) { return CompareNoCase(a, b) < 0; };
    const auto getName = [](const auto& file) -> std::u16string_view { return file->FileName; };
    auto same = std::ranges::lower_bound(files, start, isBefore, getName);
    for (; same != files.end() && (*same)->FileName.starts_with(start); ++same)
        if (!IsMadeByDownloads((*same)->FileName) && (*same)->Exists()) return same->Get();
    return nullptr;
}

CSystemPackDesc* CSystemPackManager::FindInCache(const SSha256& checksum, std::u16string_view name)
{
    CSystemFid* const file = FindCacheFile(checksum, name);
    if (!file || (!IsLightMapName(name) && ComputeFidChecksum(*file) != checksum)) return nullptr;
    CSystemPackDesc* const awaited = FindPackDescByChecksum(checksum, name);
    if (!awaited) return &CreatePackDesc(checksum, name, file, nullptr);
    awaited->SetFid(file);
    awaited->IsValid = true;
    return awaited;
}

void CSystemPackManager::SetCacheFolder(CSystemFids* folder, u64 maxBytes)
{
    m_CacheFolder = folder;
    m_CacheSize.reset();
    m_SizeNeededByFiles = 0;
    m_CacheMaxBytes = maxBytes;
}

u32 CSystemPackManager::GetMaxDownloadFileSize() const
{
    // One file may take an eighth of a large cache, so that it never drives all others out. In a smaller cache, one
    // file may take 256 MiB, or the whole cache if that is smaller.
    constexpr u64 kParts = 8, kUsual = 256 << 20;
    const u64 most = std::max(m_CacheMaxBytes / kParts, std::min(m_CacheMaxBytes, kUsual));
    return m_CacheMaxBytes == 0 ? 0xFFFFFFFF : u32(std::min<u64>(most, 0xFFFFFFFF));
}

static u64 SumSizes(const auto& fids)
{
    u64 sum = 0;
    for (const CSystemFid* fid : fids) sum += fid->HasBytesElsewhere() ? 0 : fid->GetSize();
    return sum;
}

// Returns the size of all files in the cache. There may be thousands of files, so the sum is kept. The sum is only
// computed anew when the cache may have become too large.
u64 CSystemPackManager::GetCacheSize()
{
    if (!m_CacheFolder) return 0;
    if (!m_CacheSize) {
        m_CacheFolder->Browse(true);
        m_CacheSize = SumSizes(m_CacheFolder->CollectFids());
    }
    return *m_CacheSize;
}

u64 CSystemPackManager::MeasureSpareFiles()
{
    const u64 size = GetCacheSize();
    if (m_CacheFolder) m_SizeNeededByFiles = SumSizes(CollectNeededByFiles());
    return size - std::min(size, m_SizeNeededByFiles);
}

u64 CSystemPackManager::GetFreeBytesOfCacheDisk() const
{
    return m_CacheFolder ? GetFreeBytes(m_CacheFolder->GetFullDirName()) : 0;
}

void CSystemPackManager::AddToCacheSize(const CSystemFid& file)
{
    if (m_CacheSize && file.Folder && m_CacheFolder->IsAncestorOrSelfOf(*file.Folder)) *m_CacheSize += file.GetSize();
}

void CSystemPackManager::LoadCache()
{
    if (!m_CacheFolder) return;
    const ERead result = ReadCacheIndex();
    if (result == Done) return;
    ClearPackDescs();
    if (result != OtherVersion) return;
    // Empties the cache, because its index was written in another version of the format.
    DeleteFolder(m_CacheFolder->GetFullDirName());
    m_CacheFolder->CreateOnDisk();
    m_CacheFolder->Browse(true);
}

CSystemPackManager::ERead CSystemPackManager::ReadCacheIndex(bool skipKnownFiles)
{
    const CSystemFid* const index = CSystemEngine::s_Instance->FindConfigFile(CacheFileName);
    const std::unique_ptr<CClassicBuffer> file = index ? index->OpenForReading() : nullptr;
    CXmlTree document;
    if (!file || !document.LoadFromBuffer(*file) || !document.RootElement()) return Unreadable;
    const TiXmlElement& cache = *document.RootElement();
    if (cache.ValueStr() != "cache") return Done;
    const char* const version = cache.Attribute("version");
    if (!version || version != kVersion) return OtherVersion;
    IsChanged = false;
    u64 indexTime = 0;
    GetFileLastWriteTime(index->GetFullFileName(), &indexTime);
    m_IndexTime = indexTime;
    for (auto* entry = cache.FirstChildElement("packdesc"); entry; entry = entry->NextSiblingElement("packdesc"))
        ReadCacheEntry(*entry, indexTime, skipKnownFiles);
    return Done;
}

void CSystemPackManager::ReadCacheEntry(const TiXmlElement& entry, u64 indexTime, bool skipKnownFiles)
{
    // IsChanged makes SaveCache write the index again. It gets its former value back below if this entry is taken over
    // as it stands.
    const bool wasChanged = std::exchange(IsChanged, true);
    const CFastStringInt name = FromUtf8(ChildText(entry, "name")), path = FromUtf8(ChildText(entry, "file"));
    SSha256 checksum = ChecksumFromText(ChildText(entry, "checksum"));
    CFastString url = ChildText(entry, "url");
    const CFastString root = ChildText(entry, "root"), date = ChildText(entry, "lastuse");
    CSystemFid* const fid = path.empty() ? nullptr : ResolveRootRelativePath(path, root);
    if (name.empty() || checksum == SSha256() || !fid || (skipKnownFiles && FindByFid(fid))) return;

    bool isSame = true;
    u32 size = 0;
    ParseNatural(ChildText(entry, "size"), &size);
    u64 changed = 0;
    ParseNatural(ChildText(entry, "changed"), &changed);
    if (!IsLightMapName(fid->FileName) &&
        (size != u32(fid->GetSize()) || changed != GetFileChangeTime(fid->GetFullFileName()))) {
        checksum = ComputeFidChecksum(*fid);
        if (checksum == SSha256()) return; // the file cannot be read now, but perhaps later
        isSame = false;
    }
    if (fid->Folder == m_CacheFolder.Get() && !EqualsNoCase(ToAscii(fid->FileName).substr(0, 64), HexOf(checksum))) {
        fid->DeleteOnDisk(false);
        return;
    }
    CSystemFid* const locator = ResolveRootRelativePath(path + u".loc", root);
    NormalizeUrlString(url);
    bool isOfNeighbour = entry.FirstChildElement("neighbour");
    if (locator && (url.empty() || IsNewerThan(*locator, indexTime)))
        if (const CFastString told = ReadLocatorFile(*locator); !told.empty() && told != url) {
            url = told;
            isOfNeighbour = isSame = false;
        }
    SPackedDateTime lastUse;
    if (!ParsePackedTimeDmyHm(lastUse, date)) PackedTimeFromFileTime(lastUse, 0);
    CSystemPackDesc& desc = FindOrCreatePackDesc(checksum, name, fid, date.empty() ? nullptr : &lastUse, true);
    desc.LocatorFid = locator;
    if (!url.empty() && url != desc.Url) {
        desc.SetUrl(url);
        desc.MayUrlBeInPrivateNetwork = isOfNeighbour;
        desc.IsValid = !desc.NeedsValidation;
        desc.AutoUpdate = !IsInCacheFolder(desc);
    }
    IsChanged = wasChanged || !isSame;
}

// Adds what another program that uses the same folder has written into the index since this program last read or wrote
// it, so that the files of the other program stay known.
void CSystemPackManager::JoinCacheIndex()
{
    const CSystemFid* const index = CSystemEngine::s_Instance->FindConfigFile(CacheFileName);
    u64 time = 0;
    if (!index || !GetFileLastWriteTime(index->GetFullFileName(), &time) || time == m_IndexTime) return;
    ReadCacheIndex(true);
    IsChanged = true;
}

void CSystemPackManager::SaveCache()
{
    if (!m_CacheFolder || !IsChanged) return;
    JoinCacheIndex();
    CFastString text = "<?xml version=\"1.0\" encoding=\"utf-8\" ?>\n<cache version=" + CFastString(kVersion) + ">\n";
    for (const auto& desc : PackDescs) {
        CSystemFid* const fid = desc->GetFid();
        if (!fid || fid->GetContentClassId() == 0xFFFFFFFF || desc->IsKnownByPlace()) continue;
        if (desc->Checksum == SSha256()) desc->SetChecksum(ComputeFidChecksum(*fid));
        const auto& [root, path] = GetRootRelativePath(*fid);
        text += "\t<packdesc>\n\t\t<name>";
        XmlAppendEncodedInt(text, desc->Name);
        text += "</name>\n\t\t<root>" + root + "</root>\n\t\t<file>";
        XmlAppendEncodedInt(text, path);
        text += "</file>\n\t\t<checksum>" + CSystemPackDesc::ChecksumToText(desc->Checksum) +
                "</checksum>\n\t\t<size>" + std::to_string(u32(fid->GetSize())) + "</size>\n";
        if (!desc->Url.empty() && !desc->IsUrlForChecksum) {
            text += "\t\t<url>";
            XmlAppendEncoded(text, desc->Url);
            text += "</url>\n";
            if (desc->MayUrlBeInPrivateNetwork && !IsInCacheFolder(*desc)) text += "\t\t<neighbour/>\n";
        }
        constexpr u64 kFirstDate = 0x01C3000100000000; // in 2003; an earlier date means that the file was never used
        if (u64 time = 0; PackedTimeToFileTime(desc->LastUse, &time) && time >= kFirstDate)
            text += "\t\t<lastuse>" + FormatPackedTimeDmyHm(desc->LastUse) + "</lastuse>\n";
        // The date of the index would not tell whether the checksum is right: the file may have changed before the
        // index was written, but after the checksum was taken.
        text += "\t\t<changed>" + std::to_string(desc->m_FileTime) + "</changed>\n\t</packdesc>\n";
    }
    text += "</cache>";
    CSystemFid* const index = CSystemEngine::s_Instance->CreateConfigFile(CacheFileName);
    IsChanged = !index->WriteContent(text);
    GetFileLastWriteTime(index->GetFullFileName(), &m_IndexTime);
}

bool CSystemPackManager::MayTrim(CSystemFid& fid) const
{
    const CFastStringInt& name = fid.FileName;
    if (EqualsNoCase(name, CacheFileName) || EqualsNoCase(name, u"locators.txt") ||
        StringIntEndsWithNoCase(name, ".tmp") || StringIntEndsWithNoCase(name, ".loc") ||
        (KeepCacheFile && KeepCacheFile(fid)))
        return false;
    const std::vector<CSystemPackDesc*> descs = CollectByFid(fid);
    if (descs.empty()) return fid.Folder == m_CacheFolder.Get();
    return std::ranges::none_of(descs,
                                [&](CSystemPackDesc* desc) { return desc->IsInUse() || HasPendingRequest(*desc); });
}

static bool IsYoungerThan(const CSystemFid& fid, u64 seconds)
{
    return GetFileUseTime(fid.GetFullFileName()) > CurrentFileTime() - seconds * 10'000'000;
}

// If the cache has become too large, removes the files that were not used for the longest time. Files that the user's
// own files need stay as long as those do, and do not count for the limit. A little more is removed than necessary,
// because looking through all files takes a while.
void CSystemPackManager::TrimCache(bool canWait)
{
    constexpr u64 kDay = 24 * 3600, kSpareParts = 16;
    const u64 grace = canWait ? m_CacheMaxBytes / 4 : 0;
    if (!m_CacheFolder || GetCacheSize() < m_CacheMaxBytes + m_SizeNeededByFiles + grace) return;
    m_CacheSize.reset();
    const std::unordered_set<const CSystemFid*> needed = CollectNeededByFiles();
    m_SizeNeededByFiles = SumSizes(needed);
    const u64 limit = m_CacheMaxBytes + m_SizeNeededByFiles;
    if (GetCacheSize() < limit) return;
    JoinCacheIndex();
    u64& used = *m_CacheSize;
    const std::vector<CSystemFid*> fids = m_CacheFolder->CollectFids();

    const auto remove = [&](CSystemFid& fid) {
        const u64 size = fid.GetSize();
        if (!fid.DeleteOnDisk(false)) return;
        used -= std::min(size, used);
        for (CSystemPackDesc* desc : CollectByFid(fid)) {
            desc->SetFid(nullptr);
            desc->Folder = m_CacheFolder;
            IsChanged = true;
        }
    };
    const auto isEarlier = [](const SPackedDateTime& a, const SPackedDateTime& b) {
        return ComparePackedTimes(a, b) < 0;
    };
    struct SCandidate {
        CMwNodRef<CSystemFid> Fid;
        SPackedDateTime LastUse;
    };
    std::vector<SCandidate> candidates;
    for (CSystemFid* fid : fids) {
        if (needed.contains(fid) || !MayTrim(*fid)) continue;
        const std::vector<CSystemPackDesc*> descs = CollectByFid(*fid);
        if (descs.empty()) {
            if (!IsYoungerThan(*fid, kDay)) remove(*fid); // no CSystemPackDesc belongs to the file
        } else
            candidates.push_back({ fid, std::ranges::max(descs, isEarlier, &CSystemPackDesc::LastUse)->LastUse });
    }
    std::ranges::stable_sort(candidates, isEarlier, &SCandidate::LastUse);
    for (const SCandidate& candidate : candidates)
        if (used >= limit - m_CacheMaxBytes / kSpareParts) remove(*candidate.Fid);
}

// Tells whether a file is the rest of an interrupted download, or the locator of a file that is gone. Files that were
// used in the last ten minutes do not count, because another program on this machine may be at work on them.
static bool IsStray(const CSystemFid& fid)
{
    if (IsYoungerThan(fid, 600)) return false;
    if (PathGetLastExtension(fid.FileName).empty() || StringIntEndsWithNoCase(fid.FileName, ".tmp")) return true;
    CFastStringInt content = fid.GetFullFileName();
    PathRemoveLastExtension(content);
    return StringIntEndsWithNoCase(fid.FileName, ".loc") && !FileExists(content);
}

void CSystemPackManager::ScanFolder(CSystemFids& folder, bool forZips)
{
    constexpr size_t kDigits = 64; // a light map's name in the cache: the checksum, '_', its own name
    folder.Browse(true);
    for (CSystemFid* fid : forZips ? folder.GetAllChildFidByClassId(ClassIdOf<CPlugFileZip>) : folder.CollectFids()) {
        if (IsStray(*fid)) {
            fid->DeleteOnDisk(false);
            continue;
        }
        const bool isLightMap = IsLightMapName(fid->FileName);
        if (!(forZips || isLightMap) || FindByFid(fid)) continue;
        const CFastString stored = ToAscii(fid->FileName);
        const SSha256 checksum = isLightMap ? ChecksumFromText(stored.substr(0, kDigits)) : ComputeFidChecksum(*fid);
        const CFastStringInt name = UrlDecode(stored.substr(std::min(stored.size(), kDigits + 1)));
        if (checksum != SSha256() && checksum != CSystemPackDesc::kAdImage)
            FindOrCreatePackDesc(checksum, name, fid, nullptr, true);
        else if (isLightMap) // an archive that cannot be read stays, because it may be readable next time
            fid->DeleteOnDisk(false);
    }
}

void CSystemPackManager::RescanCache()
{
    RemovePackDescsWithoutFile();
    if (!m_CacheFolder) return;
    ScanFolder(*m_CacheFolder, false);
    TidyNotes();
}
