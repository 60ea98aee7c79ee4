/*
 * Builds the catalogue of blocks and items from files. Chapters are made first, one per
 * collection, and `CCollectorFolders` then scans their folders and offers the articles to the
 * catalogue, which may refuse them. The same path refills a single chapter later, while
 * `AddCollectors` adds single files without a scan. Pages come from `GetPageName` in both cases.
 * After a change on the disk, the user's models are released but their articles stay.
 */
#include "game/application/content/catalog.h"

#include "core/class_registry.h"
#include "game/application/ctn_app.h"
#include "game/map/blocks/block_info.h"
#include "game/map/catalog/catalog.h"
#include "game/map/object_info.h"
#include "game/resources.h"
#include "game/user_folders.h"
#include "system/engine.h"
#include "system/fid_nod_ref.h"
#include "system/loaded_files.h"
#include "system/read_header_chunk.h"

#include <algorithm>
#include <unordered_map>

namespace {

// Fills the chapters of the catalogue with articles for the blocks, items and other collectors in folders. Several
// chapters can name the same folder, but each folder is read from the disk only once. Each file has at most one
// article, which is in one chapter at most.
class CCollectorFolders {
public:
    explicit CCollectorFolders(CGameCtnCatalog& catalog) : m_Catalog(catalog) {}

    void FillChapter(CGameCtnChapter& chapter);

private:
    // The page is kept beside the article and not in it, because it depends on the folder that was
    // scanned. When one scanned folder lies in another, the same file can have a different page in
    // each.
    struct SItem {
        CMwNodRef<CGameCtnArticle> Article;
        CFastString PageName;
    };
    const std::vector<SItem>& ReadFolder(CSystemFids& folder);
    const CMwNodRef<CGameCtnArticle>& GetArticle(CSystemFid& fid);

    CGameCtnCatalog& m_Catalog;
    // References to elements of an `unordered_map` stay valid when it grows, so both maps can hand
    // out references while more entries are added.
    std::unordered_map<const CSystemFids*, std::vector<SItem>> m_Folders;
    std::unordered_map<const CSystemFid*, CMwNodRef<CGameCtnArticle>> m_Articles;
};

// Only a positive mark in the file's header hides an object. Collectors of other classes, and
// objects whose mark cannot be read, are shown.
bool IsHidden(CSystemFid& fid)
{
    s32 mark = 0;
    return IsClassIdKindOf(fid.GetContentClassId(), ClassIdOf<CGameCtnObjectInfo>) &&
           ReadHeaderChunk(fid, 0x0301C001, mark) && mark > 0;
}

// Returns the page of the catalogue for `article`. If an item or macroblock lies below the folder of its collection,
// the page is the path from the collection's folder to the folder of the file.
CFastString GetPageName(const CGameCtnArticle& article, CSystemFids& scanned)
{
    const bool followsFolders = article.IsMacroBlock() || article.IsPlaceableItem();
    // Example: for an item of collection Moon in `Blocks\Moon\Trees\Big`, scanned from `Blocks`,
    // the base is `Blocks\Moon` and the page is made from `Trees\Big`, with forward slashes.
    const CSystemFids* const base =
        followsFolders ? scanned.GetFolderByPath(Widen(GetCollectionName(article.Ident.Collection)), false) : nullptr;
    CFastStringInt path;
    if (!base || !article.CollectorFid->Folder->GetDirNameRelativeTo(*base, &path)) return article.Desc.PageName;
    std::ranges::replace(path, u'\\', u'/');
    return ToStoredText(path);
}

const CMwNodRef<CGameCtnArticle>& CCollectorFolders::GetArticle(CSystemFid& fid)
{
    const auto [place, isNew] = m_Articles.try_emplace(&fid);
    // A hidden file leaves a null entry behind, so it is not examined again when another folder
    // contains it.
    if (isNew && !IsHidden(fid)) place->second = CGameCtnArticle::CreateFromFid(fid);
    return place->second;
}

const std::vector<CCollectorFolders::SItem>& CCollectorFolders::ReadFolder(CSystemFids& folder)
{
    const auto [place, isNew] = m_Folders.try_emplace(&folder);
    std::vector<SItem>& items = place->second;
    // An entry exists from the first visit on, even for a folder without any collectors, so an
    // empty folder is not scanned twice either.
    if (!isNew) return items;
    folder.Browse(true);
    for (CSystemFid* const fid : folder.GetAllChildFidByClassId(ClassIdOf<CGameCtnCollector>))
        if (const auto& article = GetArticle(*fid)) items.push_back({ article, GetPageName(*article, folder) });
    return items;
}

void CCollectorFolders::FillChapter(CGameCtnChapter& chapter)
{
    // A chapter without a collection is left as it is, including its articles.
    if (!chapter.CollectionId.IsAssigned()) return;
    chapter.ClearArticles();
    SGameCtnCollectionFolders folders;
    // If the header cannot be read, whatever was filled in is thrown away. The chapter then gets
    // articles from the blocks folders of the user and the data alone.
    if (chapter.CollectionFid && !ReadHeaderChunk(*chapter.CollectionFid, 0x03033002, folders)) folders = {};
    // The order decides between files of the same name: the first is listed and later ones are
    // refused. The collection's blocks thus come before the user's, and those before the blocks in
    // the data folder.
    const CMwNodRef<CSystemFids> inOrder[] = {
        folders.BlockInfo,
        UserFolders().GetFolder(SSystemStdFolders::kOfUser, kBlocksFolder),
        UserFolders().GetFolder(SSystemStdFolders::kInData, kBlocksFolder),
        folders.ObjectInfo,
        folders.Decoration,
        folders.CardEventInfo,
        folders.MacroBlockInfo,
        folders.MacroDecals,
    };
    for (const CMwNodRef<CSystemFids>& folder : inOrder) {
        if (!folder) continue;
        // The page is set only when the catalogue accepts the article, so an article that is
        // refused keeps the page it has.
        for (const SItem& item : ReadFolder(*folder))
            if (m_Catalog.AddArticle(*item.Article)) item.Article->SetPage(item.PageName);
    }
}

} // namespace

void BuildCatalog(CGameCtnApp& app)
{
    CGameCtnCatalog& catalog = *app.GlobalCatalog;
    catalog.VehicleCollectionId = app.VehicleCollection;
    if (app.Resources) catalog.FolderGlobalEnvBanners = app.Resources->FolderGlobalEnvBanners;
    const auto addChapter = [&](CSystemFid& collection) {
        catalog.Chapters.push_back(CGameCtnChapter::CreateFromCollectionFid(collection));
    };
    if (!app.CollectionFids.empty() || app.UseListedCollectionsOnly) {
        for (const auto& collection : app.CollectionFids)
            if (collection.Fid) addChapter(*collection.Fid);
    } else if (const CMwNodRef<CSystemFids> folder =
                   CSystemEngine::s_Instance->GetDataFolder()->GetFolderByPath(u"Collections")) {
        folder->Browse(true);
        for (CSystemFid* const fid : folder->GetAllChildFidByClassId(ClassIdOf<CGameCtnCollection>)) addChapter(*fid);
    }
    // Vehicles get a chapter even if no collection file provides one. The test prevents a second
    // chapter for the same collection.
    if (app.VehicleCollection.IsAssigned() && !catalog.FindChapterByCollection(app.VehicleCollection))
        catalog.Chapters.push_back(CGameCtnChapter::CreateForCollectionId(app.VehicleCollection));
    // One reader serves all chapters, which is what lets them share the folders that have been
    // read.
    CCollectorFolders folders(catalog);
    for (const CMwNodRef<CGameCtnChapter>& chapter : catalog.Chapters) folders.FillChapter(*chapter);
}

void FillChapterArticles(CGameCtnApp& app, CGameCtnChapter& chapter)
{
    // A new reader remembers nothing, so files added since the last scan are found.
    CCollectorFolders(*app.GlobalCatalog).FillChapter(chapter);
}

void SetPageByFolder(CGameCtnArticle& article)
{
    CSystemFids* const blocks = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kBlocksFolder);
    if (blocks) article.SetPage(GetPageName(article, *blocks));
}

void AddCollectors(const CGameCtnApp& app, std::span<CSystemFid* const> files)
{
    for (CSystemFid* const file : files) {
        if (!IsClassIdKindOf(file->GetContentClassId(), ClassIdOf<CGameCtnCollector>) || IsHidden(*file)) continue;
        const CMwNodRef<CGameCtnArticle> article = CGameCtnArticle::CreateFromFid(*file);
        // The article needs its place in the catalogue first. A refused one is dropped here
        // without a page.
        if (article && app.GlobalCatalog->AddArticle(*article)) SetPageByFolder(*article);
    }
}

// Returns true if a loaded file of the user's models has changed on the disk, and reports each change only once. Meshes
// and pictures count too, because models use them.
static bool HaveModelFilesChanged()
{
    bool haveChanged = false;
    for (const char16_t* const name : { u"Blocks\\", u"WorkBlocks\\" })
        if (const CSystemFids* const folder = CSystemEngine::s_Instance->GetUserFolder()->GetFolderByPath(name))
            haveChanged |= TakeLoadedFileChanges(*folder);
    return haveChanged;
}

void ReleaseModelsIfChangedOnDisk(const CGameCtnApp& app)
{
    // The map is checked first on purpose: asking for the changes uses them up. While a map is
    // open they stay unreported, and the first call after it closes finds them.
    if (app.GetChallenge() || !HaveModelFilesChanged()) return;
    for (const auto& chapter : app.GlobalCatalog->Chapters)
        for (const auto& article : chapter->GetArticles())
            if (article->CollectorFid && CSystemEngine::s_Instance->IsInUserFolders(*article->CollectorFid)) {
                // This covers all articles from the user's folders, and not just those whose own
                // file has changed, since a changed mesh or picture does not tell which models use
                // it.
                article->Purge();
                article->RefreshBitmap();
            }
    CGameCtnBlockInfo::ReleaseUnusedCycles();
}

CGameCtnChapter* AddOrRefreshCollectionChapter(CGameCtnApp& app, CSystemFid* collection)
{
    CGameCtnCatalog& catalog = *app.GlobalCatalog;
    // A known collection file leads back to its chapter, which is refilled in place, so pointers
    // to the chapter stay good. The class is checked only before a new chapter is made.
    CGameCtnChapter* chapter = collection ? catalog.FindChapterByCollectionFid(collection) : nullptr;
    if (!chapter) {
        if (!collection || !IsClassIdKindOf(collection->GetContentClassId(), ClassIdOf<CGameCtnCollection>))
            return nullptr;
        chapter = catalog.Chapters.emplace_back(CGameCtnChapter::CreateFromCollectionFid(*collection)).Get();
    }
    FillChapterArticles(app, *chapter);
    return chapter;
}
