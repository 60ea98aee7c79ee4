#pragma once

#include "core/nod_link.h"
#include "hms/lightmap/cache/cache.h"
#include "plug/file/file_img.h"
#include "system/zip/zip_reader.h"

// A stored result: a zip archive in a cache folder, with the images and a description of what they were computed for.
// Its file name tells a checksum of that, and the map.
class CHmsLightMapContainer {
public:
    static CFastStringInt MakeName(const SHmsLightMapCacheKey& key); // by which players exchange them
    static CFastStringInt MakeFileName(CHmsLightMapCache& description);
    // For what belongs to the same result but is kept by itself: "x.Bump.LightMap.zip" to "x.Bump.SH.LightMap.zip".
    static CFastStringInt AddToName(std::u16string_view fileName, std::u16string_view part);
    // The newest, in that folder or among those that titles bring along.
    static CMwNodRef<CSystemFid> Find(CSystemFids& folder, const SHmsLightMapCacheKey& key);
    static inline CMwNodLink<CSystemFids> s_OfTitles;

    static std::shared_ptr<CHmsLightMapContainer> Open(const CSystemFid& file); // null unless it can be read

    template <class T> CMwNodRef<T> LoadDescription() const
    {
        const CMwNodRef<CMwNod> nod = LoadNod();
        return nod && nod->IsKindOf(ClassIdOf<T>) ? static_cast<T*>(nod.Get()) : nullptr;
    }
    bool Has(std::string_view name) const { return FindEntry(name); }
    CMwNodRef<CPlugFileImg> LoadImage(std::string_view name) const; // by the kind that the name tells

private:
    const CZipReader::SEntry* FindEntry(std::string_view name) const;
    CMwNodRef<CMwNod> LoadNod() const;

    std::shared_ptr<CZipReader> m_Archive;
};

// Writes one. What fails to be added makes the whole fail, and the old file stays.
class CHmsLightMapContainerWriter {
public:
    void AddDescription(CMwNod& description);
    void AddImage(const CFastString& name, const CPlugFileImg* image); // null: it is missing
    bool Close(CSystemFid& target);

private:
    struct SEntry {
        CFastString Name;
        std::vector<u8> Content;
    };
    std::vector<SEntry> m_Entries;
    bool m_IsComplete = true;
};
