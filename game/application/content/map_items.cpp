#include "game/application/content/map_items.h"

#include "core/class_registry.h"
#include "game/application/ctn_app.h"
#include "game/map/catalog/catalog.h"
#include "game/map/object_files.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "system/engine.h"
#include "system/packs/pack_desc.h"

#include <algorithm>

namespace {

// Gives the bytes of a file that lies elsewhere, under another name.
class CFileElsewhere : public CSystemLoader {
public:
    explicit CFileElsewhere(CSystemFid& file) : m_File(&file) {}
    u64 GetSize() const override { return m_File->GetSize(); }
    std::unique_ptr<CClassicBuffer> Open() const override { return m_File->OpenForReading(); }
    CSystemFid* GetContainerFid() const override { return m_File.Get(); }

private:
    const CMwNodRef<CSystemFid> m_File;
};

void Remove(CGameCtnCatalog& catalog, const CGameCtnArticle& article)
{
    CGameCtnChapter* const chapter = catalog.FindChapterByCollection(article.Ident.Collection);
    if (chapter && chapter->FindArticle(article.Ident) == &article)
        chapter->RemoveArticleAt(chapter->IndexOfArticle(article.Ident));
}

} // namespace

bool CMapItems::IsPart(const CSystemPackDesc& file)
{
    constexpr std::u16string_view kWork = u"Work"; // what artists make their items of: some need it
    const std::u16string_view folder = UserFolders().GetPath(kBlocksFolder);
    const auto startsWith = [](std::u16string_view name, std::u16string_view start) {
        return EqualsNoCase(name.substr(0, start.size()), start);
    };
    std::u16string_view name = file.Name;
    if (startsWith(name, kWork)) name.remove_prefix(kWork.size());
    return startsWith(name, folder);
}

CMapItems::CMapItems(CGameCtnApp& app, std::span<const CMwNodRef<CSystemPackDesc>> files) : m_App(&app)
{
    if (std::ranges::none_of(files, [](const auto& file) { return IsPart(*file); })) return;
    CSystemFids* const folder = CSystemEngine::s_Instance->CreateFolderByPath(kFolderOfMapItems);
    std::vector<CSystemFid*> sources;
    for (const CMwNodRef<CSystemPackDesc>& file : files) {
        CSystemFid* const source = file->GetFid();
        CSystemFid* const place = source && folder ? folder->GetOrCreateFidByPath(file->Name) : nullptr;
        if (!place || place->IsInContainer()) continue;
        place->SetLoader(std::make_unique<CFileElsewhere>(*source));
        m_Files.emplace_back(place);
        sources.push_back(source);
    }
    for (size_t i = 0; i < m_Files.size(); ++i) Offer(*m_Files[i], *sources[i]);
}

void CMapItems::Offer(CSystemFid& file, const CSystemFid& source)
{
    if (!IsClassIdKindOf(file.GetContentClassId(), ClassIdOf<CGameCtnCollector>)) return;
    CGameCtnCatalog& catalog = *m_App->GlobalCatalog;
    const CMwNodRef<CGameCtnArticle> article = CGameCtnArticle::CreateFromFid(file);
    const CMwNodRef<CGameCtnArticle> own = article ? catalog.FindArticle(article->Ident) : nullptr;
    if (!article || (own && own->CollectorFid && &own->CollectorFid->GetMaster() == &source.GetMaster())) return;
    if (own) Remove(catalog, *own);
    if (catalog.AddArticle(*article))
        m_Exchanges.push_back({ article, own });
    else if (own)
        catalog.AddArticle(*own);
}

CMapItems::~CMapItems()
{
    if (CGameCtnCatalog* const catalog = m_App ? m_App->GlobalCatalog.Get() : nullptr)
        for (const auto& [guest, own] : m_Exchanges) {
            Remove(*catalog, *guest);
            if (own) catalog->AddArticle(*own);
        }
    m_Exchanges.clear();
    for (const CMwNodRef<CSystemFid>& file : m_Files) {
        file->SetLoader(nullptr);
        if (file->Folder) file->Folder->RemoveFid(*file);
    }
}
