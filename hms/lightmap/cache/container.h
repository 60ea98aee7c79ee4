#pragma once

#include "core/nod_link.h"
#include "hms/lightmap/cache/cache.h"
#include "plug/file/file_img.h"
#include "system/zip/zip_reader.h"

// The stored result of a light-map computation: a zip archive with the images and a description of what they were
// computed for.
class CHmsLightMapContainer {
public:
    // the name that all results for `key` have in common; MakeFileName puts a checksum in front of it
    static CFastStringInt MakeNameWithoutChecksum(const SHmsLightMapCacheKey& key);
    static CFastStringInt MakeFileName(CHmsLightMapCache& description);
    // Returns the name for a part of the same result that is stored in a file of its own: "x.Bump.LightMap.zip" becomes
    // "x.Bump.SH.LightMap.zip".
    static CFastStringInt MakeFileNameOfPart(std::u16string_view fileName, std::u16string_view part);
    // Returns the newest container for `key`: one from `folder`, or one that a title brings along.
    static CMwNodRef<CSystemFid> FindInCacheOrTitle(CSystemFids& folder, const SHmsLightMapCacheKey& key);
    static inline CMwNodLink<CSystemFids> s_TitleLightMapFolder;

    static std::shared_ptr<CHmsLightMapContainer> Open(const CSystemFid& file); // null if the file cannot be read

    template <class T> CMwNodRef<T> LoadDescription() const
    {
        const CMwNodRef<CMwNod> nod = LoadNod();
        return NodAs<T>(nod.Get());
    }
    bool Has(std::string_view name) const { return FindEntry(name); }
    CMwNodRef<CPlugFileImg> LoadImage(std::string_view name) const; // the extension of `name` tells the format

private:
    const CZipReader::SEntry* FindEntry(std::string_view name) const;
    CMwNodRef<CMwNod> LoadNod() const;

    std::shared_ptr<CZipReader> m_Archive;
};

// Writes a container. If anything could not be added, Close fails and the old file stays.
class CHmsLightMapContainerWriter {
public:
    void AddDescription(CMwNod& description);
    // If `image` is null or cannot be encoded, Close will fail.
    void AddImage(const CFastString& name, const CPlugFileImg* image);
    bool Close(CSystemFid& target);

private:
    struct SEntry {
        CFastString Name;
        std::vector<u8> Content;
    };
    std::vector<SEntry> m_Entries;
    bool m_IsComplete = true;
};
