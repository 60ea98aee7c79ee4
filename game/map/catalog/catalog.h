#pragma once

#include "game/map/catalog/chapter.h"
#include "game/map/catalog/collector_list.h"

// Everything that the game offers for maps, with a chapter for each environment. Menus, editors and maps use the
// current catalogue, which the application makes.
class CGameCtnCatalog : public CMwNod {
    MW_CLASS(CGameCtnCatalog, CMwNod)

    // Null if there is no such entry.
    CGameCtnChapter* FindChapterByCollection(CMwId collectionId) const;
    CGameCtnChapter* FindChapterByCollectionFid(const CSystemFid* fid) const;
    CGameCtnArticle* FindArticle(const SGameCtnIdentifier& ident) const;
    CGameCtnArticle* FindArticleByCollectorFid(CSystemFid& fid) const;
    CMwNodRef<CGameCtnObjectInfo> FindObjectInfo(const SGameCtnIdentifier& ident) const; // also loads the item

    // Returns false if the article's chapter is missing, or already has an article of the same name.
    bool AddArticle(CGameCtnArticle& article);
    std::vector<CGameCtnArticle*> ListObjectInfoArticles(EObjectInfoType type, CMwId collectionId) const;
    // Sets how many of each article are available: none of those that are not in `stocks`.
    void ApplyArticleAvailability(std::span<const CGameCtnCollectorList::SStock> stocks);

    // Pictures of an environment and of its maps, also for environments that the catalogue does not know.
    static CSystemFid* GetEnvBanner(CMwId collectionId);
    struct SMapBanners {
        CSystemFid *Banner = nullptr, *BannerGrey = nullptr;
    };
    static SMapBanners GetMapBanners(CMwId collectionId);

    CFastBuffer<CMwNodRef<CGameCtnChapter>> Chapters;
    CMwId VehicleCollectionId; // collection of the application's vehicles, if it has any
    CMwId CommonCollectionId;  // the collection whose items can stand in all environments of the title
    CMwNodRef<CSystemFids> FolderGlobalEnvBanners; // banners for environments unknown to the catalogue
};
