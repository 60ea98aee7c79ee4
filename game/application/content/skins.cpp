#include "game/application/content/skins.h"

#include "core/class_registry.h"
#include "game/application/content/media.h"
#include "game/application/ctn_app.h"
#include "game/map/catalog/catalog.h"
#include "game/online/advertising/advertising.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "plug/skin/game_skin.h"
#include "system/config/config.h"
#include "system/file_kinds.h"
#include "system/paths.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace {

// Returns the path of the skin folder `name` below "Skins\", with folded case. Returns an empty text if `name` is
// empty, or leads out of "Skins\".
CFastStringInt GetSkinFolder(const CFastString& name)
{
    const CFastStringInt folder = FoldCase(PathCanonical(Widen(name), true));
    return LeadsDown(folder) ? folder : CFastStringInt();
}

// Returns the folders in which skins of this kind lie. There are up to two, because `skin` can also name an alternative
// folder.
std::vector<CFastStringInt> GetSkinFolders(const CPlugGameSkin* skin)
{
    std::vector<CFastStringInt> folders;
    if (skin) folders = { GetSkinFolder(skin->DirName), GetSkinFolder(skin->DirNameAlt) };
    std::erase(folders, u"");
    return folders;
}

struct SSkinClass {
    u32 ClassId = 0xFFFFFFFF;
    bool IsArchive() const
    {
        return IsClassIdKindOf(ClassId, ClassIdOf<CPlugFileZip>) || IsClassIdKindOf(ClassId, ClassIdOf<CPlugFilePack>);
    }
    bool Fits(const CPlugGameSkin& skin) const
    {
        return IsArchive() || std::ranges::any_of(skin.CustomizableClassIds,
                                                  [this](u32 wanted) { return IsClassIdKindOf(ClassId, wanted); });
    }
};

struct SSkinFile {
    CSystemPackDesc& Desc;
    CFastStringInt Folder;     // below "Skins\"
    SSkinClass Class, Located; // `Located`: if the file is a locator, the class of the file that it names
};

// Returns the folder below "Skins\" in which the file lies. For a file in the cache, takes the folder from the
// content's name.
CFastStringInt GetFolderOfFile(const CSystemFid& file, const CSystemPackDesc& desc)
{
    CFastStringInt path;
    if (!UserFolders().GetFidRelativePath(file, kSkinsFolder, &path)) {
        const std::u16string_view skins = UserFolders().GetPath(kSkinsFolder);
        if (EqualsNoCase(desc.Name.substr(0, skins.size()), skins)) path = desc.Name.substr(skins.size());
    }
    return FoldCase(PathGetFolder(path));
}

// Finds the articles of a chapter by the folder of a skin, without a search through all of them, because there may be
// thousands of articles and of skins.
class CSkinnedArticles {
public:
    CSkinnedArticles(const CGameCtnChapter& chapter, bool hasVehicles) : m_Chapter(chapter), m_HasVehicles(hasVehicles)
    {
        const auto& articles = chapter.GetArticles();
        for (u32 i = 0; i < articles.size(); ++i) {
            for (const CFastStringInt& folder : GetSkinFolders(articles[i]->GameSkin.Get()))
                m_IndicesOfFolders[folder].push_back(i);
        }
    }

    void Attach(const SSkinFile& file) const
    {
        if (file.Desc.IsKnownByPlace()) return;
        for (const u32 index : FindIndices(file.Folder)) {
            CGameCtnArticle& article = *m_Chapter.GetArticles()[index];
            const CPlugGameSkin& skin = *article.GameSkin;
            if (!file.Class.Fits(skin) && (m_HasVehicles || !file.Located.Fits(skin))) continue;
            article.AddSkin(file.Desc);
            if (file.Desc.ContentKind == 0) file.Desc.ContentKind = GetKind(article);
        }
    }

private:
    // Returns the indices of the articles whose skin folder is `folder` or one above it, in ascending order.
    std::vector<u32> FindIndices(std::u16string_view folder) const
    {
        std::vector<u32> indices;
        for (size_t end = folder.find(u'\\'); end != folder.npos; end = folder.find(u'\\', end + 1)) {
            const auto found = m_IndicesOfFolders.find(CFastStringInt(folder.substr(0, end + 1)));
            if (found != m_IndicesOfFolders.end()) std::ranges::copy(found->second, std::back_inserter(indices));
        }
        std::ranges::sort(indices);
        const auto repeated = std::ranges::unique(indices);
        indices.erase(repeated.begin(), repeated.end());
        return indices;
    }

    static u32 GetKind(const CGameCtnArticle& article)
    {
        if (article.IsVehicle()) return CSystemConfig::VehicleSkin + 1;
        if (article.IsBlockInfo()) return CSystemConfig::MapSkin + 1;
        return article.IsCollectorOfClass(ClassIdOf<CGameCtnDecoration>) ? CSystemConfig::MapMod + 1 : 0;
    }

    const CGameCtnChapter& m_Chapter;
    const bool m_HasVehicles;
    std::unordered_map<CFastStringInt, std::vector<u32>> m_IndicesOfFolders;
};

CSkinnedArticles ListSkinned(const CGameCtnApp& app, const CGameCtnChapter& chapter)
{
    return { chapter, app.VehicleCollection.IsAssigned() && chapter.CollectionId == app.VehicleCollection };
}

bool Install(CSystemFid& file, CSystemPackDesc* known, std::span<const CSkinnedArticles> chapters)
{
    CSystemPackDesc* const desc = GetMediaPackDesc(file, known);
    if (!desc) return false;
    SSkinFile skin = { *desc, GetFolderOfFile(file, *desc), { file.GetContentClassId() }, {} };
    if (!skin.Class.IsArchive() && StringIntEndsWithNoCase(file.FileName, ".loc")) {
        CFastStringInt named = file.FileName;
        PathRemoveLastExtension(named);
        skin.Located.ClassId = ClassIdFromFileName(named);
    }
    for (const CSkinnedArticles& chapter : chapters) chapter.Attach(skin);
    return true;
}

// Calls `take` for each file in the folder `path` and below it: first for the game's own files, then for the user's.
// Leaves out the files of closed packs, of which only the names are left.
void ForEachFile(s32 kind, const CFastStringInt& path, auto take)
{
    for (const auto place : { SSystemStdFolders::kInData, SSystemStdFolders::kOfUser }) {
        CSystemFids* const folder = UserFolders().GetFolder(place, kind);
        CSystemFids* const found = folder ? folder->GetFolderByPath(path) : nullptr;
        if (!found) continue;
        for (CSystemFid* const file : found->CollectFids())
            if (file->Exists()) take(*found, *file);
    }
}

void InstallFolder(const CFastStringInt& folder, std::span<const CSkinnedArticles> chapters)
{
    ForEachFile(kSkinsFolder, folder, [&](CSystemFids&, CSystemFid& file) { Install(file, nullptr, chapters); });
}

void ScanMusics(CGameCtnChapter& chapter, const CFastStringInt& collection)
{
    chapter.ClearMusicLists();
    if (!chapter.CollectionFid || !chapter.Header.IsEditable) return;
    constexpr const char16_t* kLists[] = { u"Race\\", u"Editor\\", u"Replay\\" };
    static_assert(std::size(kLists) == CGameCtnChapter::MusicListCount);
    CSystemFids* const ofUser = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kMusicsFolder);
    for (u32 i = 0; i < std::size(kLists); ++i) {
        const CFastStringInt path = collection + kLists[i];
        for (const char16_t* mood : { u"Day\\", u"Night\\", u"Sunrise\\", u"Sunset\\" })
            if (ofUser) ofUser->GetOrCreateFolderByPath(path + mood).CreateOnDisk();
        ForEachFile(kMusicsFolder, path, [&](CSystemFids& musics, CSystemFid& file) {
            chapter.AddMusic(CGameCtnChapter::EMusicList(i), musics, file);
        });
    }
    chapter.RandomizeMusicStarts();
}

} // namespace

bool IsSkinUnobtainable(const CSystemPackDesc& skin)
{
    return skin.Url.empty() && !(skin.GetFid() && skin.GetFid()->Exists());
}

// Removes the skins whose files are gone, unless an address is known to get them from.
static void RemoveUnobtainableSkins(CGameCtnArticle& article)
{
    for (size_t i = article.SkinPackDescs.size(); i-- != 0;)
        if (const CSystemPackDesc* const skin = article.SkinPackDescs[i].Get(); skin && IsSkinUnobtainable(*skin))
            article.RemoveSkin(*skin);
}

void ScanSkinsAndMusics(CGameCtnApp& app)
{
    UserFolders().Refresh(kSkinsFolder);
    UserFolders().Refresh(kMusicsFolder);
    CSystemFids* const ofUser = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kSkinsFolder);
    std::vector<CFastStringInt> shared = { u"horns\\", u"crosshairs\\" };
    std::unordered_set<CFastStringInt> known(shared.begin(), shared.end());
    std::vector<CSkinnedArticles> chapters;
    for (const CMwNodRef<CGameCtnChapter>& chapter : app.GlobalCatalog->Chapters) {
        const CFastStringInt collection = Widen(GetCollectionName(chapter->CollectionId)) + u'\\';
        chapters.push_back(ListSkinned(app, *chapter));
        for (const CMwNodRef<CGameCtnArticle>& article : chapter->GetArticles()) {
            RemoveUnobtainableSkins(*article);
            const CPlugGameSkin* const skin = article->GameSkin.Get();
            for (const CFastStringInt& folder : GetSkinFolders(skin))
                if (!folder.starts_with(FoldCase(collection)) && known.insert(folder).second) shared.push_back(folder);
            if (!skin || GetSkinFolder(skin->DirName).empty()) continue;
            const CFastStringInt path = PathCanonical(Widen(skin->DirName), true);
            if (ofUser) ofUser->GetOrCreateFolderByPath(path).CreateOnDisk();
            if (app.Advertising)
                for (CSystemPackDesc* const ad : app.Advertising->GetSkinPackDescs(path)) article->AddSkin(*ad);
        }
        InstallFolder(collection, std::span(&chapters.back(), 1));
        ScanMusics(*chapter, collection);
    }
    for (const CFastStringInt& folder : shared) InstallFolder(folder, chapters);
}

// Lists the articles of `chapter`, or those of all chapters if it is null.
static std::vector<CSkinnedArticles> ListChapters(const CGameCtnApp& app, const CGameCtnChapter* chapter)
{
    std::vector<CSkinnedArticles> chapters;
    for (const CMwNodRef<CGameCtnChapter>& each : app.GlobalCatalog->Chapters)
        if (!chapter || each.Get() == chapter) chapters.push_back(ListSkinned(app, *each));
    return chapters;
}

bool InstallSkinFile(CGameCtnApp& app, CSystemFid& file, CSystemPackDesc* desc, CGameCtnChapter* chapter)
{
    return Install(file, desc, ListChapters(app, chapter));
}

void RefreshSkins(CGameCtnApp& app, CGameCtnArticle& article)
{
    UserFolders().Refresh(kSkinsFolder, true);
    RemoveUnobtainableSkins(article);
    for (const CFastStringInt& folder : GetSkinFolders(article.GameSkin.Get()))
        InstallFolder(folder, ListChapters(app, nullptr));
}
