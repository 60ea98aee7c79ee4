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

// Keeps the descriptions of files that players share, and finds these files: in the standard folders, or in the
// download cache, whose files are named after their checksums. An index spares computing the checksums at each start.
class CSystemPackManager : public CMwNod {
    MW_CLASS(CSystemPackManager, CMwNod)

    static inline CSystemPackManager* s_Instance = nullptr; // belongs to CSystemEngine

    CSystemPackManager();
    ~CSystemPackManager() override;

    // `fileUrlFolderKind` is the standard folder in which FileUrlToFid looks. The names of old references are paths
    // below it.
    void SetStdFolders(const SSystemStdFolders& folders, s32 fileUrlFolderKind = SSystemStdFolders::kRoots);

    // Returns the description of a file with this checksum. A file that is here comes before a missing one, and a file
    // outside the cache before one inside.
    CSystemPackDesc* FindPackDescByChecksum(const SSha256& checksum, std::u16string_view requiredName = {}) const;
    CSystemPackDesc* FindByName(std::u16string_view name, CFastString url = {}, bool evenIfMissing = true) const;
    CSystemPackDesc* FindByFid(const CSystemFid* fid) const;
    std::vector<CSystemPackDesc*> CollectByFid(const CSystemFid& fid) const;
    // Returns the descriptions with AutoUpdate that have an address and whose files lie or belong outside the cache.
    std::vector<CSystemPackDesc*> CollectAutoUpdate() const;
    bool IsInCacheFolder(const CSystemPackDesc& desc) const { return m_CacheFolder && desc.Folder == m_CacheFolder; }
    CSystemFid* FileUrlToFid(std::string_view url) const;

    CSystemPackDesc& FindOrCreatePackDesc(const SSha256& checksum, std::u16string_view name, CSystemFid* fid,
                                          const SPackedDateTime* lastUse = nullptr, bool alsoByName = false);
    CSystemPackDesc* GetOrCreatePackDesc(const SSha256& checksum, std::u16string_view name); // null if both are empty
    // Returns the file that a reference in a map, a replay or a profile stands for. The rules are in pack_manager.cpp.
    // The file may not have been downloaded yet. Returns null if the reference is empty.
    CSystemPackDesc* ResolvePackDescRef(const SSha256& checksum, std::u16string_view name, const CFastString& url);
    // Returns the description of a file, and makes one if there is none yet. For a locator, returns the description of
    // the file whose address the locator has. Takes the checksum anew if the file was replaced.
    CSystemPackDesc& GetPackDescForFid(CSystemFid& fid);
    CSystemPackDesc& GetPackDescForNameAndUrl(std::u16string_view name, const CFastString& url,
                                              CSystemFids* folder = nullptr, bool searchStdFolders = false);
    CSystemPackDesc& GetPackDescForUrlAndFolder(const CFastString& url, std::u16string_view folderName,
                                                CSystemFids* folder);
    // Returns null for schemes other than HTTP and "file://", and for a "file://" address without a file.
    CSystemPackDesc* GetPackDescForUrl(std::string_view url, std::string_view extension = {});

    bool RemovePackDesc(CSystemPackDesc& desc); // returns false if the file is in use, or if other code holds `desc`
    bool RemovePackDescsOfFid(const CSystemFid& fid);
    // Removes the descriptions of files that are not here. Descriptions that are in use or held stay, and so do the
    // first `after` ones that this manager has created.
    void RemovePackDescsWithoutFile(u32 after = 0);
    u32 GetCreatedCount() const { return m_CreatedCount; } // how many descriptions were ever created
    void ClearPackDescs();

    struct SResolved {
        CSystemFid* Fid = nullptr;
        bool WillNotCome = false; // true: nobody needs to wait for the file; false: it is here, or may still come
    };
    // Finds the first of `names`, which are separated by ';', in the archive of `desc`, or in the file tree if `desc`
    // is null. If `names` begins with '*' or is ".", `desc` may also be a single file of the class.
    SResolved ResolveFidFromNames(CSystemPackDesc* desc, std::string_view names, u32 classId, bool checkValid = true);
    CSystemFids* ResolveFolderInPack(CSystemPackDesc* desc, std::string_view path, CSystemFids* defaultFolder);
    // Returns the file, or `fallback` if the file is not here. A file that is not validated yet, because the web may
    // have a newer version, is only returned if there is a `fallback`, or if RequireValidation is off. If there is a
    // `fallback` and the right file may still come, UpdateRequests tells `listener`, a CSystemFidListener, when it is
    // here.
    CSystemFid* RequestFid(CSystemPackDesc* desc, std::string_view names, u32 classId, CSystemFid* fallback = nullptr,
                           CMwNod* listener = nullptr);
    // Tells the listeners of RequestFid which of their files have come.
    void UpdateRequests(bool releaseUnusedArchives);
    bool HasPendingRequest(const CSystemPackDesc& desc) const;
    void RemoveAllRequests();

    // Reads or writes a reference to a shared file, as maps, replays and profiles store it. Without a manager it reads
    // null.
    static void ArchivePackDescRef(CClassicArchive& archive, CMwNodRef<CSystemPackDesc>* desc, bool createFromName);

    void SetCacheFolder(CSystemFids* folder, u64 maxBytes);
    void SetCacheMaxBytes(u64 maxBytes) { m_CacheMaxBytes = maxBytes; }
    u64 GetCacheMaxBytes() const { return m_CacheMaxBytes; }
    u32 GetMaxDownloadFileSize() const; // in bytes
    u64 GetCacheSize();                 // in bytes; files that were deleted since may still count
    // Returns the size of the cached files that no other file here needs. Only these count for the limit of the cache.
    u64 MeasureSpareFiles();
    u64 GetFreeBytesOfCacheDisk() const;
    void AddToCacheSize(const CSystemFid& file); // counts the size of a new file, if it lies in the cache
    void LoadCache();
    void SaveCache();
    // If the cache is over its limit, deletes the files that were not used for longest. Files that are in use, or that
    // the user's own files need, stay. Looking through the cache takes a while. With `canWait`, that is put off until
    // the cache is a quarter over its limit.
    void TrimCache(bool canWait = false);
    // Makes descriptions for files that have none: with `forZips` for archives, otherwise for light
    // maps. Without `forZips`, also deletes what interrupted downloads have left.
    void ScanFolder(CSystemFids& folder, bool forZips);
    void RescanCache();
    static CFastStringInt MakeCacheFileName(const CFastStringInt& name, const SSha256& checksum);

    // The shared files that a file was made with, see CUsedFilesRecorder.
    using FContents = std::vector<CMwNodRef<CSystemPackDesc>>;
    void NoteFilesUsedBy(const CSystemFid& file, const FContents& contents);
    // Leaves out files that are gone. With `isByUser`, returns the present version of those files of the user that were
    // changed after `file` was saved. All others are returned as they were then.
    FContents FindFilesUsedBy(const CSystemFid& file, bool isByUser);

    // Locators are small files that lie where a shared file belongs, and tell its address. A locator list creates many
    // of them.
    CSystemPackDesc& GetPackDescForLocator(CSystemFid& locator);
    bool ReadLocatorList(CClassicBuffer& file, u64 listTime = 0);
    bool LoadLocatorList();

    std::vector<CMwNodRef<CSystemPackDesc>> PackDescs;
    CFastStringInt CacheFileName = u"checksum.txt";
    bool IsChanged = false;        // SaveCache has to write the index again
    bool RequireValidation = true; // without a `fallback`, RequestFid returns no file that still has to be validated
    bool RestrictRemoteOnly = false;

    // Other code can set these functions, as the file transfer does with most of them.
    std::function<void(CSystemPackDesc&)> OnPackDescCreated, OnPackDescRemoved, OnPackDescUnused, OnContentMissing;
    std::function<bool(const CSystemPackDesc&)> IsPackDescFetched; // tells whether a download holds the description
    std::function<bool(CSystemFid&)> KeepCacheFile;
    // called for images that advertisements may replace; returns `found`, or another file to use
    std::function<CSystemFid*(CSystemPackDesc&, CMwNod* listener, CSystemFid* found)> ContentHook;
    std::function<CSystemPackDesc*(std::string_view url)> FileAddressHook;

private:
    friend CSystemPackDesc;
    CSystemPackDesc& CreatePackDesc(const SSha256& checksum, std::u16string_view name, CSystemFid* fid,
                                    const SPackedDateTime* lastUse);
    CSystemPackDesc* FindAlike(const SSha256& checksum, std::u16string_view name, const CSystemFid* fid) const;
    CSystemPackDesc* FindWithoutChecksum(std::u16string_view name) const;
    bool RemoveFromIndexIfUnused(CSystemPackDesc& desc);
    // Among files of the same name or checksum, those that are here come first, because strangers name any number of
    // files that nobody has.
    struct SIndexKey {
        SSha256 Checksum;
        CFastStringInt Name;
        bool IsMissing;
        u32 CreationNumber = 0; // descriptions of the same name that were created earlier come first
    };
    struct SIsNameLess {
        using is_transparent = void;
        bool operator()(const SIndexKey& a, const SIndexKey& b) const
        {
            const int order = CompareNoCase(a.Name, b.Name);
            return order != 0 ? order < 0
                              : std::pair(a.IsMissing, a.CreationNumber) < std::pair(b.IsMissing, b.CreationNumber);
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
        using FOfAnyName = std::pair<SSha256, bool>; // the checksum, and whether the file is missing
        bool operator()(const SIndexKey& a, const FOfAnyName& b) const
        {
            return FOfAnyName(a.Checksum, a.IsMissing) < b;
        }
        bool operator()(const FOfAnyName& a, const SIndexKey& b) const
        {
            return a < FOfAnyName(b.Checksum, b.IsMissing);
        }
    };
    void Index(CSystemPackDesc& desc); // to be called whenever the file, the checksum or the name has changed
    CPackDescIndex<const CSystemFid*> m_ByFid;
    CPackDescIndex<SIndexKey, SIsContentLess> m_ByContent;
    CPackDescIndex<SIndexKey, SIsNameLess> m_ByName;
    u32 m_CreatedCount = 0;

    struct SPackRequest {
        CSystemPackDesc* PackDesc;
        CFastString Names;
        u32 ClassId;
        CMwNodRef<CSystemFid> Result; // the file that the listener has been given so far
        CMwNodWatch<CMwNod> Listener;
        bool Retried; // `Result` is the wanted file, but it has not been found valid yet
    };
    CSystemPackDesc& DropRequest(size_t index);
    void OnListenerEnds(CMwNod*);
    void RemoveRequestsOf(const CSystemPackDesc& desc);
    void ReportMissing(CSystemPackDesc& desc);
    bool IsWithheldFromRequests(const CSystemPackDesc& desc) const;
    CSystemPackDesc* GetPackDescForFileUrl(std::string_view url, std::u16string_view name);
    CSystemPackDesc* FindByContent(const SSha256& checksum, std::u16string_view name, const CFastString& url);

    enum ERead { Done, Unreadable, OtherVersion };
    ERead ReadCacheIndex(bool skipKnownFiles = false); // `skipKnownFiles` skips files that are known here already
    void JoinCacheIndex();
    void ReadCacheEntry(const TiXmlElement& entry, u64 indexTime, bool skipKnownFiles);
    bool MayTrim(CSystemFid& fid) const;
    CSystemFid* FindCacheFile(const SSha256& checksum, std::u16string_view name);
    CSystemPackDesc* FindInCache(const SSha256& checksum, std::u16string_view name);
    void WriteInCache(const CFastStringInt& path, std::span<const u8> bytes);
    CSystemPackDesc* FindOwn(std::u16string_view name); // the user's own file of that name
    std::unordered_set<const CSystemFid*> CollectNeededByFiles();
    void TidyNotes();
    void UpdateLocatorFromList(const TiXmlElement& locator, u64 listTime);

    const SSystemStdFolders* m_StdFolders;
    s32 m_FileUrlFolderKind = SSystemStdFolders::kNone;
    std::vector<SPackRequest> m_Requests;
    CMwNodRef<CSystemFids> m_CacheFolder;
    u64 m_CacheMaxBytes = 0;
    std::optional<u64> m_CacheSize;
    u64 m_SizeNeededByFiles = 0; // how many bytes of the cache the user's files needed when this was last measured
    u64 m_IndexTime = 0;         // the date of the index file when this program last read or wrote it
};

CFastString ReadLocatorFile(const CSystemFid& locator); // returns the address; empty if the file cannot be read
