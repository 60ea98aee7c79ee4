#pragma once

#include "game/map/catalog/chapter.h"
#include "game/map/catalog/collector_list.h"

// All that the game offers for maps: a chapter for each environment. Menus, editors and maps look it up in the current
// one, which the application makes.
class CGameCtnCatalog : public CMwNod {
    MW_CLASS(CGameCtnCatalog, CMwNod)

    // Null for what is not there.
    CGameCtnChapter* FindChapterByCollection(CMwId collectionId) const;
    CGameCtnChapter* FindChapterByCollectionFid(const CSystemFid* fid) const;
    CGameCtnArticle* FindArticle(const SGameCtnIdentifier& ident) const;
    CGameCtnArticle* FindArticleByCollectorFid(CSystemFid& fid) const;
    CMwNodRef<CGameCtnObjectInfo> FindObjectInfo(const SGameCtnIdentifier& ident) const; // loads it

    bool AddArticle(CGameCtnArticle& article); // false without its chapter, or when that has one of the same name
    std::vector<CGameCtnArticle*> ListObjectInfoArticles(EObjectInfoType type, CMwId collectionId) const;
    // How many there are of each: none of those that are not listed.
    void ApplyArticleAvailability(std::span<const CGameCtnCollectorList::SStock> stocks);

    // Pictures of an environment and of its maps, also when the catalogue does not know it.
    static CSystemFid* GetEnvBanner(CMwId collectionId);
    struct SMapBanners {
        CSystemFid *Banner = nullptr, *Grey = nullptr;
    };
    static SMapBanners GetMapBanners(CMwId collectionId);

    CFastBuffer<CMwNodRef<CGameCtnChapter>> Chapters;
    CMwId VehicleCollectionId;                     // of the application itself, if it has one
    CMwId CommonCollectionId;                      // whose items stand in all environments of the title
    CMwNodRef<CSystemFids> FolderGlobalEnvBanners; // for environments without their own
};
