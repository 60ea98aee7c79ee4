#pragma once

#include "game/map/catalog/article.h"
#include "game/map/catalog/collection_header.h"

#include <unordered_map>

// The catalogue's entry for one environment: what its file tells without being loaded, the articles of its blocks and
// items, and music for its maps.
class CGameCtnChapter : public CMwNod {
    MW_CLASS(CGameCtnChapter, CMwNod)

    static CMwNodRef<CGameCtnChapter> CreateFromCollectionFid(CSystemFid& fid);
    static CMwNodRef<CGameCtnChapter> CreateForCollectionId(CMwId collectionId); // makes a chapter that has no file
    static CMwId ReadCollectionIdFromFid(CSystemFid* fid); // returns an unassigned id if the file is no collection
    CMwNodRef<CMwNod> LoadCollection() const;              // null if the loading fails
    // The order in which players are offered the environments for a new map.
    static bool CompareBySortIndex(const CGameCtnChapter& a, const CGameCtnChapter& b)
    {
        return a.Header.SortIndex < b.Header.SortIndex;
    }

    // Articles are ordered by CatalogPosition. If several have the same position, the last added comes first. No two
    // articles have the same name, even if their authors differ.
    static constexpr u32 kNone = 0xFFFFFFFF;
    const CFastBuffer<CMwNodRef<CGameCtnArticle>>& GetArticles() const { return Articles; }
    u32 AddArticleSorted(CGameCtnArticle& article); // returns the article's index, or kNone if its name is taken
    u32 IndexOfArticle(const SGameCtnIdentifier& ident) const;
    CGameCtnArticle* FindArticle(const SGameCtnIdentifier& ident) const;
    CGameCtnArticle* FindArticleByCollectorFid(const CSystemFid* fid) const;
    u32 CountVisibleArticles() const;
    CGameCtnArticle* GetVisibleArticle(u32 index) const;
    CGameCtnArticle* GetSingleDecorationArticle() const; // null unless there is exactly one decoration
    void RemoveArticleAt(u32 index);
    void RemoveArticlesWithoutCollector();
    void ClearArticles();

    enum EMusicList { RaceMusic, EditorMusic, ReplayMusic, MusicListCount };
    void AddMusic(EMusicList list, const CSystemFids& root, CSystemFid& fid); // ignores files that are no sounds
    void ClearMusicLists();
    void RandomizeMusicStarts();
    // Returns the next piece of music whose folder is `folderName`, or that lies in no folder. An empty `folderName`
    // stands for any folder. Null if nothing can be played.
    CMwNodRef<CPlugMusic> PickMusic(EMusicList list, std::u16string_view folderName);

    CMwNodLink<CSystemFid> CollectionFid;
    CFastStringInt LongDesc;
    bool Unlocked = false;
    SGameCtnCollectionHeader Header;
    CMwId CollectionId;
    GmVec2 MapCoordElem, MapCoordIcon, MapCoordDesc; // places on the map of the world
    CMwNodLink<CSystemFid> Icon;
    CMwNodLink<CSystemFid> EnvBanner, MapBanner, MapBannerGrey;

private:
    void FindBanners(CSystemFids* folder);

    CFastBuffer<CMwNodRef<CGameCtnArticle>> Articles;
    // Finds articles quickly, because there may be thousands.
    std::unordered_multimap<u32, CGameCtnArticle*> m_ArticlesOfIds;

    struct SMusic {
        CMwNodLink<CSystemFid> Fid;
        // the folder directly below the `root` of AddMusic in which the music lies; empty if it lies in `root` itself
        CFastStringInt FolderName;
    };
    struct SMusicList {
        std::vector<SMusic> Entries;
        s32 CurrentIndex = -1; // nothing was picked yet
    } m_MusicLists[MusicListCount];
};
