// The download cache and its index.
#include "core/text/encode.h"
#include "core/text/format.h"
#include "core/text/xml_document.h"
#include "platform/text.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/pack_manager.h"
#include "system/paths.h"

#include <algorithm>

constexpr std::string_view kVersion = "5.0";

namespace {

// A file by its drive and the path below it: only of the drives that every installation has.
struct SRootPath {
    CFastString Root;
    CFastStringInt Path;
};
constexpr std::string_view kRoots[] = { "shared", "data", "user" };

// Splits a path into drive and rest: ":user:\\Maps\\a" gives "user" and "Maps\\a", where the 3
// covers two colons and a backslash. A file on another drive gives two empty texts, and
// ReadCacheEntry drops an entry without a path.
SRootPath GetRootRelativePath(const CSystemFid& fid)
{
    const CFastStringInt path = fid.GetFullFileName(true); // ":user:\\Maps\\a"
    for (std::string_view root : kRoots)
        if (path.starts_with(u':' + Widen(root) + u":\\")) return { CFastString(root), path.substr(root.size() + 3) };
    return {};
}

// The root is read from the index, so it must be one of kRoots before a path is built from it.
CSystemFid* ResolveRootRelativePath(std::u16string_view path, std::string_view root)
{
    if (std::ranges::find(kRoots, root) == std::end(kRoots)) return nullptr;
    return CSystemEngine::s_Instance->GetFidByPath(u':' + Widen(root) + u":\\" + CFastStringInt(path));
}

// A light map belongs to what its name tells; its bytes differ from machine to machine.
bool IsLightMap(const CSystemFid& fid) { return StringIntEndsWithNoCase(fid.FileName, ".LightMap.zip"); }

CFastString HexOf(const SSha256& checksum) { return CSystemPackDesc::ChecksumToText(checksum).substr(2); }

// Cut to 32 bits. SaveCache writes and ReadCacheEntry compares the same cut value, so a file of 4
// GiB and 3 bytes counts as 3 in both.
u32 SizeOf(const CSystemFid& fid) { return u32(GetFileSize64(fid.GetFullFileName())); }

u64 TimeOf(const CSystemFid& fid)
{
    u64 time = ~0ull; // unreadable: newer than anything
    GetFileLastWriteTime(fid.GetFullFileName(), &time);
    return time;
}

CFastString ChildText(const TiXmlElement& entry, const char* name)
{
    return XmlReadElementText(entry.FirstChildElement(name));
}

} // namespace

// A light map gets its checksum, a '_' and its encoded name, which ScanFolder can turn back.
// Another file gets 64 hex digits of checksum and 32 of the reversed MD5 of its name, so one
// content under two names makes two files.
CFastStringInt CSystemPackManager::MakeCacheFileName(const CFastStringInt& name, const SSha256& checksum)
{
    const CFastString encoded = UrlEncode(name);
    if (StringIntEndsWithNoCase(name, ".LightMap.zip")) return Widen(HexOf(checksum) + "_" + encoded);
    SMd5 digest = ComputeMd5(encoded);
    std::ranges::reverse(digest);
    CFastStringInt extension = PathSplit(name).Extensions;
    if (extension.size() > 14) extension = PathGetLastExtension(name);
    return Widen(HexOf(checksum) + BytesToHex({ reinterpret_cast<char*>(digest.data()), digest.size() })) +
           PathSanitize(extension, 0);
}

void CSystemPackManager::SetCacheFolder(CSystemFids* folder, u64 maxBytes)
{
    m_CacheFolder = folder;
    m_CacheMaxBytes = maxBytes;
}

// Keeps what was read on Done and forgets all descs otherwise, but empties the folder on disk for
// another version alone. An index that cannot be read thus costs no files.
void CSystemPackManager::LoadCache()
{
    if (!m_CacheFolder) return;
    const ERead result = ReadCacheIndex();
    if (result == Done) return;
    PackDescs.clear();
    if (result != OtherVersion) return;
    DeleteFolder(m_CacheFolder->GetFullDirName(), false, false); // nobody knows what its files hold
    m_CacheFolder->CreateOnDisk();
    m_CacheFolder->Browse(true);
}

CSystemPackManager::ERead CSystemPackManager::ReadCacheIndex()
{
    const CSystemFid* const index = CSystemEngine::s_Instance->FindConfigFile(CacheFileName);
    const std::unique_ptr<CClassicBuffer> file = index ? index->OpenForReading() : nullptr;
    CXmlDocument document;
    if (!file || !document.LoadFromBuffer(*file) || !document.RootElement()) return Unreadable;
    const TiXmlElement& cache = *document.RootElement();
    // A root element of another name counts as Done: no entry is read, but nothing is cleared or
    // deleted either.
    if (cache.ValueStr() != "cache") return Done;
    const char* const version = cache.Attribute("version");
    if (!version || version != kVersion) return OtherVersion;
    IsChanged = false;
    const u64 indexTime = TimeOf(*index);
    for (auto* entry = cache.FirstChildElement("packdesc"); entry; entry = entry->NextSiblingElement("packdesc"))
        ReadCacheEntry(*entry, indexTime);
    return Done;
}

void CSystemPackManager::ReadCacheEntry(const TiXmlElement& entry, u64 indexTime)
{
    const bool wasChanged = std::exchange(IsChanged, true); // unless the entry is taken as it stands
    const CFastStringInt name = FromUtf8(ChildText(entry, "name")), path = FromUtf8(ChildText(entry, "file"));
    SSha256 checksum = ChecksumFromText(ChildText(entry, "checksum"));
    CFastString url = ChildText(entry, "url");
    const CFastString root = ChildText(entry, "root"), date = ChildText(entry, "lastuse");
    CSystemFid* const fid = path.empty() ? nullptr : ResolveRootRelativePath(path, root);
    // Returning here leaves IsChanged true, so the next save writes an index without the dropped
    // entry.
    if (name.empty() || checksum == SSha256() || !fid) return;

    bool isSame = true;
    u32 size = 0;
    ParseNatural(ChildText(entry, "size"), &size);
    // The recorded checksum stands if the size is equal and the file is no newer than the index,
    // which spares reading it. Three bytes replaced by three others after the save are still
    // noticed by the time. A light map keeps its recorded checksum in any case.
    if (!IsLightMap(*fid) && (size != SizeOf(*fid) || TimeOf(*fid) > indexTime)) {
        checksum = ComputeFidChecksum(*fid);
        isSame = false;
    }
    // A file directly in the cache folder has to begin with the 64 digits of its checksum. One
    // whose content changed no longer does, and goes. Files in subfolders are not held to this.
    if (fid->Folder == m_CacheFolder.Get() && !EqualsNoCase(ToAscii(fid->FileName).substr(0, 64), HexOf(checksum))) {
        fid->DeleteOnDisk(false);
        return;
    }
    CSystemFid* const locator = ResolveRootRelativePath(path + u".loc", root);
    NormalizeUrlString(url);
    // The address from the index stands unless it is empty or the locator is newer. An empty
    // answer from the locator changes nothing.
    if (locator && (url.empty() || TimeOf(*locator) > indexTime))
        if (const CFastString told = ReadLocatorFile(*locator); !told.empty() && told != url) {
            url = told;
            isSame = false;
        }
    SPackedDateTime lastUse;
    // A date that does not parse becomes time zero. With no date at all, null is passed below and
    // a new desc takes the file's write time.
    if (!ParsePackedTimeDmyHm(lastUse, date)) PackedTimeFromFileTime(lastUse, 0);
    CSystemPackDesc& desc = FindOrCreatePackDesc(checksum, name, fid, date.empty() ? nullptr : &lastUse, true);
    // Has to be set before SetUrl, which refuses an address for a file under :user: that has no
    // locator.
    desc.LocatorFid = locator;
    if (!url.empty() && url != desc.Url) {
        desc.SetUrl(url);
        desc.IsValid = !desc.NeedsValidation;
        desc.AutoUpdate = !IsInCacheFolder(desc);
    }
    // FindOrCreatePackDesc sets IsChanged when it adds a desc. That is undone here if the entry
    // was taken as it stood and no earlier one had changed anything.
    IsChanged = wasChanged || !isSame;
}

void CSystemPackManager::SaveCache()
{
    if (!m_CacheFolder || !IsChanged) return;
    CFastString text = "<?xml version=\"1.0\" encoding=\"utf-8\" ?>\n<cache version=" + CFastString(kVersion) + ">\n";
    for (const auto& desc : PackDescs) {
        CSystemFid* const fid = desc->GetFid();
        if (!fid || fid->GetContentClassId() == 0xFFFFFFFF || desc->Checksum == CSystemPackDesc::kByUrl) continue;
        // A checksum not known so far is computed now. If the file cannot be read it stays zeros,
        // and ReadCacheEntry will pass over the entry.
        if (desc->Checksum == SSha256()) desc->Checksum = ComputeFidChecksum(*fid);
        const auto& [root, path] = GetRootRelativePath(*fid);
        text += "\t<packdesc>\n\t\t<name>";
        XmlAppendEncodedInt(text, desc->Name);
        text += "</name>\n\t\t<root>" + root + "</root>\n\t\t<file>";
        XmlAppendEncodedInt(text, path);
        text += "</file>\n\t\t<checksum>" + CSystemPackDesc::ChecksumToText(desc->Checksum) +
                "</checksum>\n\t\t<size>" + std::to_string(SizeOf(*fid)) + "</size>\n";
        if (!desc->Url.empty()) {
            text += "\t\t<url>";
            XmlAppendEncoded(text, desc->Url);
            text += "</url>\n";
        }
        constexpr u64 kFirstDate = 0x01C3000100000000; // in 2003; before it nothing was ever used
        if (u64 time = 0; PackedTimeToFileTime(desc->LastUse, &time) && time >= kFirstDate)
            text += "\t\t<lastuse>" + FormatPackedTimeDmyHm(desc->LastUse) + "</lastuse>\n";
        text += "\t</packdesc>\n";
    }
    text += "</cache>";
    CSystemFid* const index = CSystemEngine::s_Instance->CreateConfigFile(CacheFileName);
    const std::unique_ptr<CSystemFile> file = index->CanWrite() ? index->OpenForWriting() : nullptr;
    // Unless opening, writing and closing all succeed, the flag stays set and the next call tries
    // again.
    IsChanged = !(file && file->WriteAll(text.data(), u32(text.size())) && file->Close());
}

// Adds up every file found in the folder, the index and temporary files too, though these are not
// candidates for deletion. Then it deletes candidates, the longest unused first, until the sum is
// below the limit.
void CSystemPackManager::TrimCache()
{
    if (!m_CacheFolder) return;
    m_CacheFolder->Browse(true);
    u64 used = 0;
    const std::vector<CSystemFid*> fids = m_CacheFolder->CollectFids();
    for (const CSystemFid* fid : fids) used += GetFileSize64(fid->GetFullFileName());

    struct SCandidate {
        CSystemFid* Fid;
        SPackedDateTime LastUse; // none for a file that nobody knows
    };
    std::vector<SCandidate> candidates;
    for (CSystemFid* fid : fids) {
        const CFastStringInt& name = fid->FileName;
        if (EqualsNoCase(name, CacheFileName) || EqualsNoCase(name, u"locators.txt") ||
            StringIntEndsWithNoCase(name, ".tmp") || StringIntEndsWithNoCase(name, ".loc"))
            continue;
        SCandidate candidate = { fid, {} };
        bool isKnown = false, isInUse = false;
        // Several descs can share one file: a single one in use keeps it, and the latest use of
        // them all counts.
        for (const auto& desc : PackDescs) {
            if (desc->GetFid() != fid) continue;
            isKnown = true;
            isInUse |= desc->IsInUse();
            if (ComparePackedTimes(desc->LastUse, candidate.LastUse) > 0) candidate.LastUse = desc->LastUse;
        }
        // A file without a desc is a candidate only directly in the cache folder; in a subfolder
        // it stays.
        if (!isInUse && (isKnown || fid->Folder == m_CacheFolder.Get())) candidates.push_back(candidate);
    }
    std::ranges::stable_sort(candidates, [](const SCandidate& a, const SCandidate& b) {
        return ComparePackedTimes(a.LastUse, b.LastUse) < 0;
    });
    for (const auto& [fid, lastUse] : candidates) {
        // The sum has to fall below the limit: at exactly the limit one more file goes. A file
        // that cannot be deleted is passed over and still counts.
        if (used < m_CacheMaxBytes) return;
        const u64 size = GetFileSize64(fid->GetFullFileName());
        if (!fid->DeleteOnDisk(false)) continue;
        used -= size;
        for (const auto& desc : PackDescs) {
            if (desc->GetFid() != fid) continue;
            // The desc outlives its file. SetFid(nullptr) also clears Folder, so the folder is put
            // back after it, not before.
            desc->SetFid(nullptr);
            desc->Folder = m_CacheFolder;
        }
    }
}

void CSystemPackManager::ScanFolder(CSystemFids& folder)
{
    folder.Browse(true);
    for (CSystemFid* fid : folder.CollectFids()) {
        const CFastStringInt& name = fid->FileName;
        if (PathGetLastExtension(name).empty() || StringIntEndsWithNoCase(name, ".tmp")) {
            fid->DeleteOnDisk(false);
            continue;
        }
        if (StringIntEndsWithNoCase(name, ".loc")) {
            CFastStringInt content = fid->GetFullFileName();
            // For "a.zip.loc" this leaves "a.zip"; a locator goes when the content it lies beside
            // is not there.
            PathRemoveLastExtension(content);
            if (!FileExists(content)) fid->DeleteOnDisk(false);
            continue;
        }
        // Among cached files, only a light map's name can be turned back into the content's name;
        // the others hold just a digest of it.
        if (!IsLightMap(*fid) || FindByFid(fid)) continue;
        // Its name begins with the checksum and a '_'.
        const CFastString encoded = ToAscii(name);
        // Digits 0 to 63 are the checksum, 64 is the '_' and the encoded name starts at 65. Too
        // short a name or a wrong digit gives zeros, and the file is deleted.
        const SSha256 checksum = ChecksumFromText(std::string_view(encoded).substr(0, 64));
        if (checksum == SSha256())
            fid->DeleteOnDisk(false);
        else if (encoded.size() > 65)
            FindOrCreatePackDesc(checksum, UrlDecode(std::string_view(encoded).substr(65)), fid, nullptr, true);
    }
}
