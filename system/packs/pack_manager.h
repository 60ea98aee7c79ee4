#pragma once

#include "core/archive.h"
#include "core/nod_link.h"
#include "platform/text.h"
#include "system/packs/desc_index.h"
#include "system/packs/pack_desc.h"
#include "system/std_folders.h"

#include <functional>
#include <optional>
#include <unordered_set>

class TiXmlElement;

// Knows every shared content and where it is: in the standard folders, or in the download cache, whose files are named
// after their checksums. An index spares computing these at each start.
class CSystemPackManager : public CMwNod {
    MW_CLASS(CSystemPackManager, CMwNod)

    static inline CSystemPackManager* s_Instance = nullptr; // the System engine's

    CSystemPackManager();
    ~CSystemPackManager() override;

    // Names of old references and "file://" addresses lie below the folder of that kind.
    void SetStdFolders(const SSystemStdFolders& folders, s32 kind = SSystemStdFolders::kRoots);

    // One whose file is here goes before the others, and one outside the cache before those within.
    CSystemPackDesc* FindPackDescByChecksum(const SSha256& checksum, std::u16string_view name = {}) const;
    CSystemPackDesc* FindByName(std::u16string_view name, CFastString url = {}, bool anyFile = true) const;
    CSystemPackDesc* FindByFid(const CSystemFid* fid) const;
    std::vector<CSystemPackDesc*> CollectByFid(const CSystemFid& fid) const;
    std::vector<CSystemPackDesc*> CollectAutoUpdate() const; // that have an address, outside the cache
    bool IsInCacheFolder(const CSystemPackDesc& desc) const { return m_CacheFolder && desc.Folder == m_CacheFolder; }
    CSystemFid* FileUrlToFid(std::string_view url) const;

    CSystemPackDesc& FindOrCreatePackDesc(const SSha256& checksum, std::u16string_view name, CSystemFid* fid,
                                          const SPackedDateTime* lastUse = nullptr, bool byName = false);
    CSystemPackDesc* GetOrCreatePackDesc(const SSha256& checksum, std::u16string_view name); // null for neither
    // Which file is meant by a reference: that of its author, the same bytes, what its address has, or what was made of
    // it since. Perhaps one that has still to come; null for no reference.
    CSystemPackDesc* GetMeantPackDesc(const SSha256& checksum, std::u16string_view name, const CFastString& url);
    CSystemPackDesc& GetPackDescForFid(CSystemFid& fid); // or for a locator; notices that the file was replaced
    CSystemPackDesc& GetPackDescForNameAndUrl(std::u16string_view name, const CFastString& url,
                                              CSystemFids* folder = nullptr, bool searchStdFolders = false);
    CSystemPackDesc& GetPackDescForUrlAndFolder(const CFastString& url, std::u16string_view folderName,
                                                CSystemFids* folder);
    CSystemPackDesc* GetPackDescForUrl(std::string_view url, std::string_view extension = {}); // null for other schemes

    bool RemovePackDesc(CSystemPackDesc& desc); // false while it is in use or held
    bool RemovePackDescsOfFid(const CSystemFid& fid);
    // Of those that came after so many others. Who is held stays.
    void RemovePackDescsWithoutFile(u32 after = 0);
    u32 GetCreatedCount() const { return m_CreatedCount; } // ever
    void ClearPackDescs();

    // Names are separated by ';': the first that a content's archive holds, or without a content the file tree. After
    // a leading '*', and for ".", a content that is a single file of the class will do too.
    struct SResolved {
        CSystemFid* Fid = nullptr;
        bool IsMissing = false; // for good; else it may still come
    };
    SResolved ResolveFidFromNames(CSystemPackDesc* desc, std::string_view names, u32 classId, bool checkValid = true);
    CSystemFids* ResolveFolderInPack(CSystemPackDesc* desc, std::string_view path, CSystemFids* defaultFolder);
    // While the file may still come, the fallback stands in; a listener, a CSystemFidListener, is told by an update.
    CSystemFid* RequestFid(CSystemPackDesc* desc, std::string_view names, u32 classId, CSystemFid* fallback = nullptr,
                           CMwNod* listener = nullptr);
    void UpdateRequests(bool releaseUnused); // released: the archives of which nothing is in use
    bool HasPendingRequest(const CSystemPackDesc& desc) const;
    void RemoveAllRequests();

    // A reference to a content, as maps, replays and profiles hold it. Without a manager there is none to refer to.
    static void ArchivePackDescRef(CClassicArchive& archive, CMwNodRef<CSystemPackDesc>* desc, bool createFromName);

    void SetCacheFolder(CSystemFids* folder, u64 maxBytes);
    void SetCacheMaxBytes(u64 maxBytes) { m_CacheMaxBytes = maxBytes; }
    u64 GetCacheMaxBytes() const { return m_CacheMaxBytes; }
    u32 GetMaxFileSize() const;                 // of others
    u64 GetCacheSize();                         // in bytes: at least what its files take
    u64 MeasureSpareFiles();                    // of that what counts for the limit
    u64 GetFreeBytesOfCache() const;            // on its disk
    void NoteCacheFile(const CSystemFid& file); // that has come; of other folders none counts
    void LoadCache();
    void SaveCache();
    void TrimCache(); // what was not used for longest goes, until the rest is small enough
    void ScanFolder(CSystemFids& folder,
                    bool zipsOnly); // deletes stray files, and takes up archives that it does not know
    void RescanCache();
    static CFastStringInt MakeCacheFileName(const CFastStringInt& name, const SSha256& checksum);

    // What a file was made with, see CMadeWith, as far as it is still here. In the user's own files that is what he has
    // worked at since.
    using FContents = std::vector<CMwNodRef<CSystemPackDesc>>;
    void KeepContentsOfFile(const CSystemFid& file, const FContents& contents);
    FContents FindContentsOfFile(const CSystemFid& file, bool isByUser);

    // Locators are small files that lie where a content belongs and tell its address; a list of them makes many.
    CSystemPackDesc& GetPackDescForLocator(CSystemFid& locator);
    bool ReadLocatorList(CClassicBuffer& file, u64 timeLimit = 0);
    bool LoadLocatorList();

    std::vector<CMwNodRef<CSystemPackDesc>> PackDescs;
    CFastStringInt CacheFileName = u"checksum.txt";
    bool IsChanged = false;        // the index is to be written
    bool RequireValidation = true; // content is not handed out before it was found valid
    bool RestrictRemoteOnly = false;

    // For the application.
    std::function<void(CSystemPackDesc&)> OnPackDescCreated, OnPackDescRemoved, OnPackDescUnused, OnContentMissing;
    std::function<bool(const CSystemPackDesc&)> IsPackDescFetched; // it is held for that alone
    std::function<bool(CSystemFid&)> KeepCacheFile;
    std::function<CSystemFid*(CSystemPackDesc&, CMwNod* listener, CSystemFid* found)>
        ContentHook; // known by address alone
    std::function<CSystemPackDesc*(std::string_view url)> FileAddressHook;

private:
    friend CSystemPackDesc;
    CSystemPackDesc& CreatePackDesc(const SSha256& checksum, std::u16string_view name, CSystemFid* fid,
                                    const SPackedDateTime* lastUse);
    CSystemPackDesc* FindAlike(const SSha256& checksum, std::u16string_view name, const CSystemFid* fid) const;
    CSystemPackDesc* FindUnknown(std::u16string_view name) const;
    bool LetGo(CSystemPackDesc& desc);
    // Strangers name any number of files that nobody has. What is here comes before these.
    struct SIndexKey {
        SSha256 Checksum;
        CFastStringInt Name;
        bool IsMissing;
        u32 Number = 0; // the earlier ones first
    };
    struct SIsNameLess {
        using is_transparent = void;
        bool operator()(const SIndexKey& a, const SIndexKey& b) const
        {
            const int order = CompareNoCase(a.Name, b.Name);
            return order != 0 ? order < 0 : std::pair(a.IsMissing, a.Number) < std::pair(b.IsMissing, b.Number);
        }
        bool operator()(const SIndexKey& a, std::u16string_view b) const { return CompareNoCase(a.Name, b) < 0; }
        bool operator()(std::u16string_view a, const SIndexKey& b) const { return CompareNoCase(a, b.Name) < 0; }
    };
    struct SIsContentLess {
        using is_transparent = void;
        bool operator()(const SIndexKey& a, const SIndexKey& b) const
        {
            if (a.Checksum != b.Checksum) return a.Checksum < b.Checksum;
            return a.IsMissing != b.IsMissing ? b.IsMissing : CompareNoCase(a.Name, b.Name) < 0;
        }
        using FOfAnyName = std::pair<SSha256, bool>; // and whether it is missing
        bool operator()(const SIndexKey& a, const FOfAnyName& b) const
        {
            return FOfAnyName(a.Checksum, a.IsMissing) < b;
        }
        bool operator()(const FOfAnyName& a, const SIndexKey& b) const
        {
            return a < FOfAnyName(b.Checksum, b.IsMissing);
        }
    };
    void Index(CSystemPackDesc& desc); // whenever one of these has changed
    CPackDescIndex<const CSystemFid*> m_ByFid;
    CPackDescIndex<SIndexKey, SIsContentLess> m_ByContent;
    CPackDescIndex<SIndexKey, SIsNameLess> m_ByName;
    u32 m_CreatedCount = 0;

    struct SPackRequest {
        CSystemPackDesc* PackDesc;
        CFastString Names;
        u32 ClassId;
        CMwNodRef<CSystemFid> Result; // what the listener has so far
        CMwNodWatch<CMwNod> Listener;
        bool Retried; // that is the file itself, not yet found valid
    };
    CSystemPackDesc& DropRequest(size_t index);
    void OnListenerEnds(CMwNod*);
    void RemoveRequestsOf(const CSystemPackDesc& desc);
    void ReportMissing(CSystemPackDesc& desc);
    bool IsRestricted(const CSystemPackDesc& desc) const;
    CSystemPackDesc* GetPackDescForFileUrl(std::string_view url, std::u16string_view name);
    CSystemPackDesc* FindBytes(const SSha256& checksum, std::u16string_view name, const CFastString& url);

    enum ERead { Done, Unreadable, OtherVersion };
    ERead ReadCacheIndex(bool isNewsOnly = false); // what this program knows by itself stays
    void JoinCacheIndex();
    void ReadCacheEntry(const TiXmlElement& entry, u64 indexTime, bool isNewsOnly);
    bool MayTrim(CSystemFid& fid) const;
    CSystemFid* FindCacheFile(const SSha256& checksum, std::u16string_view name);
    CSystemPackDesc* FindInCache(const SSha256& checksum, std::u16string_view name);
    void WriteInCache(const CFastStringInt& path, std::span<const u8> bytes);
    CSystemPackDesc* FindOwn(std::u16string_view name); // the user's file at that place
    std::unordered_set<const CSystemFid*> CollectNeededByFiles();
    void ForgetContentsWithoutFiles();
    void ReadLocator(const TiXmlElement& locator, u64 timeLimit);

    const SSystemStdFolders* m_StdFolders;
    s32 m_StdFolderKind = SSystemStdFolders::kNone;
    std::vector<SPackRequest> m_Requests;
    CMwNodRef<CSystemFids> m_CacheFolder;
    u64 m_CacheMaxBytes = 0;
    std::optional<u64> m_CacheSize;
    u64 m_NeededSize = 0; // of that what the user's files need when it was last trimmed
    u64 m_IndexTime = 0;  // when the index was last read or written
};

CFastString ReadLocatorFile(const CSystemFid& locator); // the address; empty when it cannot be read
