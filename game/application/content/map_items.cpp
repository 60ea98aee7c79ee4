/*
 * Makes the blocks and items that come with a map available for as long as a `CInstalledMapItems`
 * lives. Files are not copied: each gets a place in the file tree whose loader reads the original.
 * The articles made from them then enter the catalogue, in exchange for existing ones with the
 * same identifier where needed. `m_Files` and `m_Exchanges` record these changes, and the
 * destructor uses them to undo everything.
 */
#include "game/application/content/map_items.h"

#include "core/class_registry.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/load.h"
#include "game/map/catalog/catalog.h"
#include "game/map/document/challenge.h"
#include "game/map/object_files.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "system/engine.h"
#include "system/packs/pack_manager.h"

#include <algorithm>
#include <ranges>
#include <unordered_set>

namespace {

// With this loader, a file in the file tree has the content of another file.
class CFileElsewhere : public CSystemLoader {
public:
    explicit CFileElsewhere(CSystemFid& file) : m_File(&file) {}
    u64 GetSize() const override { return m_File->GetSize(); }
    std::unique_ptr<CClassicBuffer> Open() const override { return m_File->OpenForReading(); }
    CSystemFid* GetFidWithBytes() const override { return m_File.Get(); }

private:
    // The reference keeps the original file's node alive as long as the loader is in use.
    const CMwNodRef<CSystemFid> m_File;
};

void Remove(CGameCtnCatalog& catalog, const CGameCtnArticle& article)
{
    CGameCtnChapter* const chapter = catalog.FindChapterByCollection(article.Ident.Collection);
    // The catalogue may hold another article with the same identifier by now. It must stay, so the
    // address is compared too.
    if (chapter && chapter->FindArticle(article.Ident) == &article)
        chapter->RemoveArticleAt(chapter->IndexOfArticle(article.Ident));
}

} // namespace

bool CInstalledMapItems::BelongsToBlockOrItem(const CSystemPackDesc& file)
{
    // Blocks and items lie in "Blocks\". Their parts may also lie in "WorkBlocks\", the working folder of artists.
    constexpr std::u16string_view kWork = u"Work";
    const std::u16string_view folder = UserFolders().GetPath(kBlocksFolder);
    const auto startsWith = [](std::u16string_view name, std::u16string_view start) {
        // `substr` stops at the end of the name, so a name shorter than `start` simply compares as
        // different.
        return EqualsNoCase(name.substr(0, start.size()), start);
    };
    std::u16string_view name = file.Name;
    if (startsWith(name, kWork)) name.remove_prefix(kWork.size());
    return startsWith(name, folder);
}

CInstalledMapItems::CInstalledMapItems(const CGameCtnApp& app, const CGameCtnChallenge& map)
    : m_Catalog(app.GlobalCatalog.Get())
{
    // A guest in a network game goes by the files that the services report, if there are any,
    // rather than by those in the map.
    const auto* const told = app.NetworkGameServices ? app.NetworkGameServices->GetFilesOfMapAsGuest() : nullptr;
    m_CustomContents = told ? *told : map.CustomContents;
    if (std::ranges::none_of(m_CustomContents, [](const auto& file) { return BelongsToBlockOrItem(*file); })) return;
    // All files are placed before the first is tried, because `HasSameModelFiles` compares a
    // model's needs with the complete `m_Files`.
    for (const auto& content : m_CustomContents) Place(content, false);
    for (const SFile& file : m_Files) TryToMakeAvailable(file);
}

void CInstalledMapItems::Place(const CMwNodRef<CSystemPackDesc>& content, bool isFromMacroblock)
{
    CSystemFids* const folder = CSystemEngine::s_Instance->CreateFolderByPath(kFolderOfMapItems);
    CSystemFid* const source = content->GetFid();
    CSystemFid* const place = source && folder ? folder->GetOrCreateFidByPath(content->Name) : nullptr;
    if (!place) return;
    const bool isFree = !place->HasBytesElsewhere();
    // An occupied place is skipped if this object has already recorded it or if it shows a
    // different file. If it shows the same file, it is recorded, but with `isFree` false, so that
    // the destructor leaves it in place.
    if (!isFree && (FindContent(*place) || &place->GetFidOnDisk() != &source->GetFidOnDisk())) return;
    if (isFree) place->SetLoader(std::make_unique<CFileElsewhere>(*source));
    // Notes whether the user's own folders lead to the very same file. If so, it cannot differ
    // from what existing articles use.
    const CSystemFid* const own = UserFolders().FindFid(SSystemStdFolders::kRoots, content->Name);
    m_Files.push_back({ place, content, own && &own->GetMaster() == &source->GetMaster(), isFromMacroblock, isFree });
}

bool CInstalledMapItems::AddFromMacroblock(const std::vector<CMwNodRef<CSystemPackDesc>>& contents)
{
    // Only files that `Place` adds from here on are tried. Those recorded earlier have had their
    // turn.
    const size_t fileCount = m_Files.size(), contentCount = m_CustomContents.size();
    for (const auto& content : contents) Place(content, true);
    for (size_t i = fileCount; i < m_Files.size(); ++i)
        if (TryToMakeAvailable(m_Files[i])) m_CustomContents.push_back(m_Files[i].Content);
    return m_CustomContents.size() > contentCount;
}

CSystemPackDesc* CInstalledMapItems::FindContent(const CSystemFid& file) const
{
    const auto found =
        std::ranges::find_if(m_Files, [&](const SFile& each) { return each.Place.Get() == &file.GetMaster(); });
    return found == m_Files.end() ? nullptr : found->Content.Get();
}

// Returns true if the article `own` already shows `file`, with the same versions of the files that it needs, such as
// its mesh.
bool CInstalledMapItems::HasSameModelFiles(const SFile& file, const CGameCtnArticle& own) const
{
    if (!own.CollectorFid) return false;
    const CSystemFid* const other = &own.CollectorFid->GetMaster();
    if (other == file.Place.Get()) return true; // `own` is the article of `file` itself
    // The existing article comes from a different file than the map's, so its model may differ.
    if (other != &file.Content->GetFid()->GetMaster()) return false;
    // Collects the placed files that the user lacks or has in another version. If the model needs
    // one of them, the existing article would look different from the map's.
    std::unordered_set<const CSystemFid*> others;
    for (const SFile& each : m_Files)
        if (!each.UserHasSameFile) others.insert(each.Place.Get());
    if (others.empty()) return true;
    std::vector<CFastStringInt> missing;
    return std::ranges::none_of(CollectFilesOfModel(*file.Place, &missing),
                                [&](const auto& needed) { return others.contains(&needed->GetMaster()); });
}

// Returns true if `article` belongs to the game itself. Maps cannot replace such articles.
static bool IsOfGame(const CGameCtnArticle& article)
{
    // An article without a file does not count as the game's, so a map can replace it.
    const CSystemFid* const file = article.CollectorFid.Get();
    return file && !IsMadeByPlayers(*file);
}

bool CInstalledMapItems::TryToMakeAvailable(const SFile& file)
{
    // Files that are no collectors, such as meshes, get no article. Being in place is enough for
    // them.
    if (!IsClassIdKindOf(file.Place->GetContentClassId(), ClassIdOf<CGameCtnCollector>))
        return BelongsToBlockOrItem(*file.Content);
    const CMwNodRef<CGameCtnArticle> article = CGameCtnArticle::CreateFromFid(*file.Place);
    const CMwNodRef<CGameCtnArticle> own = article ? m_Catalog->FindArticle(article->Ident) : nullptr;
    // Files from a macroblock never replace an existing article, whereas those of a map may
    // replace it unless it is the game's.
    if (!article || (own && (file.IsFromMacroblock || IsOfGame(*own)))) return false;
    if (own && HasSameModelFiles(file, *own)) return true;
    // The old article has to go first, since the new one has the same identifier. `own` is a
    // reference that keeps it alive for the exchange.
    if (own) Remove(*m_Catalog, *own);
    if (m_Catalog->AddArticle(*article))
        m_Exchanges.push_back({ article, own });
    else if (own)
        m_Catalog->AddArticle(*own);
    return true;
}

CInstalledMapItems::~CInstalledMapItems()
{
    // The exchanges are undone from last to first. If B replaced A and C then replaced B, C makes
    // way for B, and B for A. In the other order, B would not be found in the catalogue.
    if (m_Catalog)
        for (const auto& [incoming, own] : std::views::reverse(m_Exchanges)) {
            Remove(*m_Catalog, *incoming);
            if (own) m_Catalog->AddArticle(*own);
        }
    // The references to the articles are dropped before their files lose their loaders.
    m_Exchanges.clear();
    for (const SFile& file : m_Files) {
        // This place was already in use before, so its loader belongs to someone else.
        if (!file.IsAddedByThisObject) continue;
        file.Place->SetLoader(nullptr);
        if (file.Place->Folder) file.Place->Folder->RemoveFid(*file.Place);
    }
}
