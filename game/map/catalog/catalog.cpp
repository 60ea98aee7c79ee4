/*
 * Finds articles across the chapters of the catalogue and sets how many copies of each are
 * available. An identifier leads first to the chapter of its collection, which then does the
 * search itself, and most lookups here go this way. The banner functions are static: they ask the
 * catalogue of the current game and turn to a folder of general pictures if it has no chapter for
 * the collection.
 */
#include "game/map/catalog/catalog.h"

#include "game/current_game.h"
#include "game/map/object_info.h"
#include "system/read_header_chunk.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameCtnCatalog) = {
    .ClassId = 0x0301E000,
    .Factory = MwNew<CGameCtnCatalog>,
    .Members = {
        NODE(Chapters, CGameCtnChapter, .Access = kRead),
    },
};
// clang-format on

static CGameCtnChapter* FindChapter(const auto& chapters, auto isWanted)
{
    // Dereferences each chapter, so the list must not hold null.
    const auto found = std::ranges::find_if(chapters, [&](const auto& chapter) { return isWanted(*chapter); });
    return found == chapters.end() ? nullptr : found->Get();
}

CGameCtnChapter* CGameCtnCatalog::FindChapterByCollection(CMwId collectionId) const
{
    // Otherwise an unassigned id would match a chapter that has no collection either.
    if (!collectionId.IsAssigned()) return nullptr;
    return FindChapter(Chapters, [=](const auto& chapter) { return chapter.CollectionId == collectionId; });
}

CGameCtnChapter* CGameCtnCatalog::FindChapterByCollectionFid(const CSystemFid* fid) const
{
    return FindChapter(Chapters, [=](const auto& chapter) { return fid && chapter.CollectionFid.Get() == fid; });
}

CGameCtnArticle* CGameCtnCatalog::FindArticle(const SGameCtnIdentifier& ident) const
{
    const CGameCtnChapter* const chapter = FindChapterByCollection(ident.Collection);
    return chapter ? chapter->FindArticle(ident) : nullptr;
}

CMwNodRef<CGameCtnObjectInfo> CGameCtnCatalog::FindObjectInfo(const SGameCtnIdentifier& ident) const
{
    CGameCtnArticle* const article = FindArticle(ident);
    // Loads the file if needed, and the article then holds the object until Purge.
    CMwNod* const item = article ? article->GetCollector() : nullptr;
    return NodAs<CGameCtnObjectInfo>(item);
}

// Finds the article by the header of the file if possible. Otherwise searches all chapters, which is slow.
CGameCtnArticle* CGameCtnCatalog::FindArticleByCollectorFid(CSystemFid& fid) const
{
    // The header and the comparisons below both use the master, so a fid that has another one as
    // its master finds the same article.
    const CSystemFid* const master = &fid.GetMaster();
    if (SGameCtnCollectorDesc desc; ReadHeaderChunk(fid.GetMaster(), 0x0301A003, desc)) {
        // A vehicle is looked up by its file first and by its identifier only after that.
        const CGameCtnChapter* const own =
            desc.Ident.Collection == VehicleCollectionId ? FindChapterByCollection(VehicleCollectionId) : nullptr;
        if (CGameCtnArticle* const article = own ? own->FindArticleByCollectorFid(master) : nullptr) return article;
        if (CGameCtnArticle* const article = FindArticle(desc.Ident)) return article;
    }
    // Reached if the header cannot be read or its identifier is not in the catalogue.
    for (const auto& chapter : Chapters)
        if (CGameCtnArticle* const article = chapter->FindArticleByCollectorFid(master)) return article;
    return nullptr;
}

bool CGameCtnCatalog::AddArticle(CGameCtnArticle& article)
{
    // Keeps an article that nobody else holds alive during the call. If no chapter takes it, it is
    // gone on return.
    const CMwNodRef<CGameCtnArticle> held = &article;
    CGameCtnChapter* const chapter = FindChapterByCollection(article.Ident.Collection);
    return chapter && chapter->AddArticleSorted(article) != CGameCtnChapter::kNone;
}

std::vector<CGameCtnArticle*> CGameCtnCatalog::ListObjectInfoArticles(EObjectInfoType type, CMwId collectionId) const
{
    std::vector<CGameCtnArticle*> articles;
    // An unassigned `collectionId` lets all chapters through.
    for (const auto& chapter : Chapters)
        for (const auto& article : chapter->GetArticles())
            if ((!collectionId.IsAssigned() || chapter->CollectionId == collectionId) &&
                article->GetObjectInfoType() == type)
                articles.push_back(article.Get());
    return articles;
}

void CGameCtnCatalog::ApplyArticleAvailability(std::span<const CGameCtnCollectorList::SStock> stocks)
{
    // Clears all amounts first, so that articles missing from `stocks` end up with 0.
    for (const auto& chapter : Chapters)
        for (const auto& article : chapter->GetArticles()) article->NbAvailableCurrent = article->NbAvailableMax = 0;
    // Stocks without an article are passed over. If two name the same article, the later count
    // replaces the earlier one and is not added to it.
    for (const auto& stock : stocks)
        if (CGameCtnArticle* const article = FindArticle(stock))
            article->NbAvailableCurrent = article->NbAvailableMax = stock.Count;
}

CSystemFid* CGameCtnCatalog::GetEnvBanner(CMwId collectionId)
{
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    if (!catalog) return nullptr;
    // A chapter settles the matter even if its banner is null. The folder is only for collections
    // without a chapter.
    if (const CGameCtnChapter* const chapter = catalog->FindChapterByCollection(collectionId))
        return chapter->EnvBanner.Get();
    CSystemFids* const folder = catalog->FolderGlobalEnvBanners.Get();
    if (!folder) return nullptr;
    // A collection "Snow" leads to "BannerEnvSnow.Texture.Kvz", and to the unknown banner if there
    // is no such file.
    CSystemFid* const banner = folder->GetFidByPath(Widen("BannerEnv" + collectionId.GetText() + ".Texture.Kvz"));
    return banner ? banner : folder->GetFidByPath(u"BannerEnvUnknown.Texture.Kvz");
}

CGameCtnCatalog::SMapBanners CGameCtnCatalog::GetMapBanners(CMwId collectionId)
{
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    if (!catalog) return {};
    if (const CGameCtnChapter* const chapter = catalog->FindChapterByCollection(collectionId))
        return { chapter->MapBanner.Get(), chapter->MapBannerGrey.Get() };
    CSystemFids* const folder = catalog->FolderGlobalEnvBanners.Get();
    if (!folder) return {};
    // Without a chapter, all collections share this one pair of pictures.
    return { folder->GetFidByPath(u"BannerChallengeUnknown.Texture.Kvz"),
             folder->GetFidByPath(u"BannerChallengeGreyUnknown.Texture.Kvz") };
}
