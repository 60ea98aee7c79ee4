/*
 * Builds an environment's entry from the header chunks of its collection file, without loading the
 * collection, and then manages its articles and music. Articles holds the references in catalogue
 * order, while m_ArticlesOfIds maps name keys to plain pointers into the same set. Both must
 * change together, and no pointer may stay in the map once its article can be freed. Music lists
 * are filled by AddMusic and played in a circle by PickMusic, which remembers its place in each
 * list.
 */
#include "game/map/catalog/chapter.h"

#include "core/class_registry.h"
#include "core/gm/gm_random.h"
#include "core/log.h"
#include "platform/text.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/sound_multi.h"
#include "system/engine.h"
#include "system/paths.h"
#include "system/read_header_chunk.h"
#include "system/redirects.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameCtnChapter) = {
    .ClassId = 0x0301D000,
    .Factory = MwNew<CGameCtnChapter>,
    .Members = {
        NODE(CollectionFid, CSystemFid, .Access = kRead),
        FIELD(LongDesc, .Access = kRead),
        NODE(Articles, CGameCtnArticle, .Access = kRead),
        FIELD(MapCoordElem),
        FIELD(MapCoordIcon),
        FIELD(MapCoordDesc),
        NODE(Icon, CSystemFid, .Access = kRead),
        FIELD(Unlocked, .Access = kRead),
    },
};
// clang-format on

CMwNodRef<CGameCtnChapter> CGameCtnChapter::CreateForCollectionId(CMwId collectionId)
{
    const CMwNodRef<CGameCtnChapter> chapter = new CGameCtnChapter;
    chapter->CollectionId = collectionId;
    // Without an assigned id the chapter stays locked, as there is no header that could say
    // otherwise.
    chapter->Unlocked = collectionId.IsAssigned();
    return chapter;
}

CMwNodRef<CGameCtnChapter> CGameCtnChapter::CreateFromCollectionFid(CSystemFid& fid)
{
    const CMwNodRef<CGameCtnChapter> chapter = new CGameCtnChapter;
    chapter->CollectionFid = &fid;
    // Must come before the fuller chunk below, whose id then replaces this one. If that chunk is
    // absent, the other fields keep their defaults and the chapter stays locked.
    ReadHeaderChunk(fid, 0x03033000, chapter->CollectionId); // old files have only this chunk
    if (SGameCtnCollectionHeader header; ReadHeaderChunk(fid, 0x03033001, header)) {
        chapter->CollectionId = header.CollectionId;
        chapter->MapCoordElem = header.MapCoordElem;
        chapter->MapCoordIcon = header.MapCoordIcon;
        chapter->MapCoordDesc = header.MapCoordDesc;
        chapter->Unlocked = !header.NeedUnlock;
        chapter->LongDesc = header.LongDesc;
        // The icon path is relative to the data folder, which does not exist before the engine
        // does.
        CSystemFids* const root = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetDataFolder() : nullptr;
        if (root && !header.IconPath.empty()) chapter->Icon = root->GetFidByPath(header.IconPath);
        // Moved last, because the lines above still read from the header.
        chapter->Header = std::move(header);
    }
    SGameCtnMenusIconsFolder icons;
    // Needs CollectionId to be set already, since the message about missing banners names it. A
    // file without this chunk gets no banners and no message.
    if (ReadHeaderChunk(fid, 0x03033003, icons)) chapter->FindBanners(icons.Folder.Get());
    return chapter;
}

void CGameCtnChapter::FindBanners(CSystemFids* folder)
{
    // A null folder makes all three lookups fail, so all three banners are reported as missing.
    const auto find = [&](const char16_t* name) { return folder ? folder->GetFidByPath(name) : nullptr; };
    EnvBanner = find(u"BannerEnv.Texture.Kvz");
    MapBanner = find(u"BannerChallenge.Texture.Kvz");
    MapBannerGrey = find(u"BannerChallengeGrey.Texture.Kvz");
    CFastString missing;
    if (!EnvBanner) missing += "BannerEnv, ";
    if (!MapBanner) missing += "BannerChallenge, ";
    if (!MapBannerGrey) missing += "BannerChallengeGrey";
    if (!missing.empty()) Log("In Chapter \"" + CollectionId.GetText() + "\", " + missing + " textures are missing");
}

CMwId CGameCtnChapter::ReadCollectionIdFromFid(CSystemFid* fid)
{
    SGameCtnCollectionHeader header;
    // The class is checked first, so that the chunk is not looked for in files of other classes.
    const bool isCollection = fid && IsClassIdKindOf(fid->GetContentClassId(), ClassIdOf<CGameCtnCollection>);
    return isCollection && ReadHeaderChunk(*fid, 0x03033001, header) ? header.CollectionId : CMwId();
}

CMwNodRef<CMwNod> CGameCtnChapter::LoadCollection() const
{
    // Chapters from CreateForCollectionId have no file and give null as well.
    return CollectionFid ? LoadNodFromFidWithRedirects(*CollectionFid) : nullptr;
}

// Returns the key by which an article is found. Many items, such as those of players, are named by the paths of their
// files. The case of letters does not matter in such paths, because it may change when a file is copied to another
// disk.
static u32 GetKey(CMwId id)
{
    // Folding works on the wide text, not on UTF-8 bytes, so that accented letters lose their case
    // too.
    const CFastStringInt name = FromUtf8(id.GetText());
    // The folded path becomes an id of its own, whose value is the key. Other names keep their
    // case, so "A" and "a" are different articles.
    return IsKvzFileName(name) ? CMwId(ToUtf8(FoldCase(name))).Value : id.Value;
}

u32 CGameCtnChapter::AddArticleSorted(CGameCtnArticle& article)
{
    const CMwNodRef<CGameCtnArticle> held = &article;
    // FindArticle ignores authors, so the same name from another author is refused too.
    if (FindArticle(article.Ident)) return kNone;
    const auto getPosition = [](const auto& other) { return other->Desc.CatalogPosition; };
    // Finds the first article whose position is not less than the new one, which puts a newcomer
    // before its equals: adding positions 3, 1 and 3 as A, B and C gives B, C, A. The search
    // relies on the list being sorted, so CatalogPosition must not change while an article is in
    // the chapter.
    const auto place = std::ranges::lower_bound(Articles, article.Desc.CatalogPosition, {}, getPosition);
    m_ArticlesOfIds.emplace(GetKey(article.Ident.Id), &article);
    const auto inserted = Articles.insert(place, held);
    return u32(inserted - Articles.begin());
}

u32 CGameCtnChapter::IndexOfArticle(const SGameCtnIdentifier& ident) const
{
    const CGameCtnArticle* const article = FindArticle(ident);
    if (!article) return kNone;
    // The search cannot miss, because an article in the map is also in Articles.
    return u32(std::ranges::find(Articles, article, &CMwNodRef<CGameCtnArticle>::Get) - Articles.begin());
}

CGameCtnArticle* CGameCtnChapter::FindArticle(const SGameCtnIdentifier& ident) const
{
    if (!ident.Id.IsAssigned() || ident.Collection != CollectionId) return nullptr;
    const auto [begin, end] = m_ArticlesOfIds.equal_range(GetKey(ident.Id));
    // The key covers the id alone, so the collection of each candidate is compared here. The
    // author is left out.
    const auto found =
        std::find_if(begin, end, [&](const auto& entry) { return entry.second->Ident.Collection == ident.Collection; });
    return found == end ? nullptr : found->second;
}

void CGameCtnChapter::RemoveArticleAt(u32 index)
{
    const CGameCtnArticle* const article = Articles[index].Get();
    // Erases by pointer instead of by key, which works even if the article's name has changed
    // since it was added. The index must be below the number of articles; nothing checks it here.
    std::erase_if(m_ArticlesOfIds, [=](const auto& entry) { return entry.second == article; });
    Articles.erase(Articles.begin() + index);
}

CGameCtnArticle* CGameCtnChapter::FindArticleByCollectorFid(const CSystemFid* fid) const
{
    // A null `fid` matches the first article that has no collector file.
    const auto found =
        std::ranges::find_if(Articles, [=](const auto& article) { return article->CollectorFid.Get() == fid; });
    return found == Articles.end() ? nullptr : found->Get();
}

static bool IsVisible(const CMwNodRef<CGameCtnArticle>& article)
{
    return !article->Desc.IsInternal && article->HasIcon();
}

u32 CGameCtnChapter::CountVisibleArticles() const { return u32(std::ranges::count_if(Articles, IsVisible)); }

CGameCtnArticle* CGameCtnChapter::GetVisibleArticle(u32 index) const
{
    for (const auto& article : Articles)
        if (IsVisible(article) && index-- == 0) return article.Get();
    return nullptr;
}

CGameCtnArticle* CGameCtnChapter::GetSingleDecorationArticle() const
{
    CGameCtnArticle* single = nullptr;
    for (const auto& article : Articles) {
        if (!article->IsCollectorOfClass(ClassIdOf<CGameCtnDecoration>)) continue;
        // A second decoration makes the choice ambiguous, so the search ends with null.
        if (single) return nullptr;
        single = article.Get();
    }
    return single;
}

void CGameCtnChapter::RemoveArticlesWithoutCollector()
{
    // The map goes first, because its test reads the articles through plain pointers, and erasing
    // from Articles may free them.
    std::erase_if(m_ArticlesOfIds, [](const auto& entry) { return !entry.second->CollectorFid; });
    std::erase_if(Articles, [](const auto& article) { return !article->CollectorFid; });
}

void CGameCtnChapter::ClearArticles()
{
    m_ArticlesOfIds.clear();
    Articles.clear();
}

void CGameCtnChapter::AddMusic(EMusicList list, const CSystemFids& root, CSystemFid& fid)
{
    if (!IsClassIdKindOf(fid.GetContentClassId(), ClassIdOf<CPlugFileSnd>)) return;
    CFastStringInt path;
    // Music outside `root` is treated like music directly in it: it has no folder name and so
    // suits any folder.
    if (!fid.Folder || !fid.Folder->GetDirNameRelativeTo(root, &path)) path.clear();
    // Keeps the part before the first backslash: music in Bar\Deep is filed under "Bar".
    m_MusicLists[list].Entries.push_back({ &fid, path.substr(0, path.find(u'\\')) });
}

void CGameCtnChapter::ClearMusicLists()
{
    // CurrentIndex is kept. PickMusic copes with an index beyond the end of a list that is filled
    // anew, by going back to 0.
    for (SMusicList& list : m_MusicLists) list.Entries.clear();
}

void CGameCtnChapter::RandomizeMusicStarts()
{
    for (SMusicList& list : m_MusicLists)
        list.CurrentIndex = list.Entries.empty() ? 0 : GmRandInt(0, s32(list.Entries.size()) - 1);
}

CMwNodRef<CPlugMusic> CGameCtnChapter::PickMusic(EMusicList list, std::u16string_view folderName)
{
    auto& [entries, current] = m_MusicLists[list];
    // Tries each entry at most once per call, so a list without a match ends in null instead of
    // looping for ever.
    for (size_t tried = 0; tried < entries.size(); ++tried) {
        // Moves on before looking, so the initial -1 leads to entry 0, and an index set by
        // RandomizeMusicStarts leads to the entry after it.
        current = current + 1 < s32(entries.size()) ? current + 1 : 0;
        const SMusic& entry = entries[current];
        if (!entry.Fid || (!folderName.empty() && !entry.FolderName.empty() && entry.FolderName != folderName))
            continue;
        const CMwNodRef<CPlugFileSnd> file = LoadNodRefFromFid<CPlugFileSnd>(*entry.Fid);
        // A sound that cannot be loaded is passed over, and the next one is tried.
        if (!file) continue;
        const CMwNodRef<CPlugMusic> music = new CPlugMusic;
        music->PlugFile = file;
        music->IsLooping = false;
        return music;
    }
    return {};
}
