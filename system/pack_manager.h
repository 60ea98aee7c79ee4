#pragma once

#include "core/archive.h"
#include "system/pack_desc.h"
#include "system/std_folders.h"

#include <tinyxml.h>

// Knows every shared content and where it is: in the standard folders, or in the download cache, whose files are named
// after their checksums. An index spares computing these at each start.
class CSystemPackManager : public CMwNod {
    MW_CLASS(CSystemPackManager, CMwNod)

    explicit CSystemPackManager(SSystemStdFolders& folders) : m_StdFolders(folders) {}

    // One whose file is here goes before the others, and one outside the cache before those within.
    CSystemPackDesc* FindPackDescByChecksum(const SSha256& checksum, std::u16string_view name = {}) const;
    CSystemPackDesc* FindByName(std::u16string_view name, CFastString url = {}, bool anyFile = true) const;
    CSystemPackDesc* FindByFid(const CSystemFid* fid) const;
    CSystemPackDesc& FindOrCreatePackDesc(const SSha256& checksum, std::u16string_view name, CSystemFid* fid,
                                          const SPackedDateTime* lastUse = nullptr, bool byName = false);
    CSystemPackDesc* GetOrCreatePackDesc(const SSha256& checksum, std::u16string_view name); // null for neither
    CSystemPackDesc& GetPackDescForFid(CSystemFid& fid);                                     // or for a locator
    CSystemPackDesc& GetPackDescForNameAndUrl(std::u16string_view name, const CFastString& url,
                                              CSystemFids* folder = nullptr, bool searchStdFolders = false);
    CSystemPackDesc* GetPackDescForUrl(std::string_view url, std::string_view extension = {}); // null for other schemes
    bool RemovePackDesc(CSystemPackDesc& desc); // false while it is in use
    void RemovePackDescsWithoutFile();

    // A reference to a content, as maps, replays and profiles hold it.
    void ArchivePackDescRef(CClassicArchive& archive, CMwNodRef<CSystemPackDesc>* desc, bool createFromName);

    void SetCacheFolder(CSystemFids* folder, u64 maxBytes);
    void LoadCache();
    void SaveCache();
    void TrimCache(); // what was not used for longest goes, until the rest is small enough
    void ScanFolder(CSystemFids& folder);
    static CFastStringInt MakeCacheFileName(const CFastStringInt& name, const SSha256& checksum);

    // Locators are small files that lie where a content belongs and tell its address; a list of them makes many.
    CSystemPackDesc& GetPackDescForLocator(CSystemFid& locator);
    bool ReadLocatorList(CClassicBuffer& file, u64 timeLimit = 0);
    bool LoadLocatorList();

    std::vector<CMwNodRef<CSystemPackDesc>> PackDescs;
    CFastStringInt CacheFileName = u"checksum.txt";
    bool IsChanged = false;                        // the index is to be written
    s32 StdFolderKind = SSystemStdFolders::kRoots; // that the names of old references are below

private:
    bool IsInCacheFolder(const CSystemPackDesc& desc) const
    {
        return m_CacheFolder && desc.Folder.Get() == m_CacheFolder.Get();
    }
    enum ERead { Done, Unreadable, OtherVersion };
    ERead ReadCacheIndex();
    void ReadCacheEntry(const TiXmlElement& entry, u64 indexTime);
    void ReadLocator(const TiXmlElement& locator, u64 timeLimit);

    SSystemStdFolders& m_StdFolders;
    CMwNodRef<CSystemFids> m_CacheFolder;
    u64 m_CacheMaxBytes = 0;
};

CFastString ReadLocatorFile(const CSystemFid& locator); // the address; empty when it cannot be read
