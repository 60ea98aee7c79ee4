#include "game/titles/packs.h"

#include "core/class_registry.h"
#include "core/text/encode.h"
#include "core/text/format.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "plug/container/file_zip.h"
#include "system/archive_nod.h"
#include "system/config/config.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/paths.h"
#include "system/ref_file.h"

#include <algorithm>
#include <map>
#include <unordered_map>

bool IsTitlePack(const CPlugFilePack& pack) { return pack.Header.UsageSubDir == "TitlePack"; }

// Reads a pack or an archive from its file, even if it was loaded before, because the file may have been replaced
// since.
static CMwNodRef<CPlugFileFidContainer> Open(CSystemFid& file)
{
    const u32 classId = file.GetContentClassId();
    CMwNodRef<CPlugFileFidContainer> container;
    if (IsClassIdKindOf(classId, ClassIdOf<CPlugFilePack>)) container = new CPlugFilePack;
    if (IsClassIdKindOf(classId, ClassIdOf<CPlugFileZip>)) container = new CPlugFileZip;
    if (!container || !container->LoadFromFid(file)) return {};
    file.GetOrCreateUnusedFid().AttachNod(*container);
    return container;
}

static CGamePacks::FPack OpenPack(CSystemFid& file)
{
    const auto container = Open(file);
    return NodAs<CPlugFilePack>(container.Get());
}

// Returns whether packs may replace a file. The player's settings and profiles are closed to them.
static bool IsOpenToPacks(const CSystemFid& file)
{
    const CSystemFids& closed = CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFolderByPath(u"Config\\");
    return !file.Folder || !closed.IsAncestorOrSelfOf(*file.Folder);
}

// Installs the files of a pack among those of the user: below `place`, or right in the user's folder if `place` is
// empty.
static bool InstallForUser(CPlugFilePack& pack, std::string_view place,
                           const std::function<bool(const CSystemFid&)>& mayHide)
{
    CSystemFids& user = *CSystemEngine::s_Instance->GetUserFolder();
    const CFastStringInt path = PathSanitize(FromUtf8(place), kPathSeparators | kPathFolder);
    CSystemFids& folder = path.empty() ? user : user.GetOrCreateFolderByPath(path);
    if (!pack.Install(&folder, false, mayHide)) return false;
    for (CSystemFid* const file : pack.ListFids())
        if (!IsOpenToPacks(*file)) file->SetLoader(nullptr);
    return true;
}

// Packs.

static bool IsOfData(const CPlugFilePack& pack)
{
    constexpr std::string_view kData = ":data:";
    return EqualsNoCase(std::string_view(pack.Header.UsageSubDir).substr(0, kData.size()), kData);
}

static std::vector<CSystemFid*> ListPackFiles()
{
    CSystemFids& cache = CSystemEngine::s_Instance->GetSharedFolder()->GetOrCreateFolderByPath(u"PacksCache\\");
    cache.Browse(true);
    std::vector<CSystemFid*> files = UserFolders().ListFids(kPacksFolder, ClassIdOf<CPlugFilePack>);
    for (CSystemFid* const file : cache.GetAllChildFidByClassId(ClassIdOf<CPlugFilePack>))
        if (StringIntEndsWithNoCase(file->FileName, ".Pack.Kvz")) files.push_back(file);
    return files;
}

void CGamePacks::ScanAndInstall()
{
    UninstallAll();
    std::vector<FPack> packs;
    for (CSystemFid* const file : ListPackFiles())
        if (FPack pack = OpenPack(*file)) packs.push_back(std::move(pack));
    std::ranges::stable_sort(packs, {}, [](const FPack& pack) {
        return std::pair((pack->Header.Flags & CPlugFilePack::kIsTitleStub) == 0, pack->Header.CreationDate);
    });
    std::unordered_map<CFastString, const CPlugFilePack*> best;
    for (const FPack& pack : packs) best[pack->Header.TitleId] = pack.Get();
    for (const FPack& pack : packs)
        if (pack->Header.TitleId.empty() || best[pack->Header.TitleId] == pack.Get()) InstallFiles(pack);
}

// Returns the installed pack that a file comes from. Returns null for files that come from none, such as files on the
// disk and files of the open title.
const CPlugFilePack* CGamePacks::FindInstalledPackHolding(const CSystemFid& file) const
{
    const CSystemFid* const container = file.HasBytesElsewhere() ? file.GetLoader()->GetFidWithBytes() : nullptr;
    const auto found = std::ranges::find(m_InstalledPacks, container, [](const FPack& pack) { return pack->Fid; });
    return container && found != m_InstalledPacks.end() ? found->Get() : nullptr;
}

CPlugFilePack* CGamePacks::InstallFiles(FPack pack)
{
    const CSystemEngine& system = *CSystemEngine::s_Instance;
    if (IsOfData(*pack)) return nullptr;
    // Puts the content of title packs from different folders into different places, because a downloaded pack may have
    // the same name as one that the user has made.
    const CFastStringInt titles = u":temp:\\Titles\\" + pack->Fid->GetMaster().Folder->DirName + u'\\';
    const auto isNewer = [&](const CSystemFid& file) {
        const CPlugFilePack* const other = FindInstalledPackHolding(file);
        return other && other->Header.CreationDate < pack->Header.CreationDate;
    };
    const bool isInstalled = IsTitlePack(*pack) ? pack->Install(system.CreateFolderByPath(titles), true)
                                                : InstallForUser(*pack, pack->Header.UsageSubDir, isNewer);
    if (!isInstalled) return nullptr;
    return m_InstalledPacks.emplace_back(std::move(pack)).Get();
}

CGamePacks::FPack CGamePacks::Read(CSystemFid& file)
{
    FPack pack = new CPlugFilePack; // a new object, so that one that was loaded before stays as it is
    const bool isPack = IsClassIdKindOf(file.GetContentClassId(), ClassIdOf<CPlugFilePack>) && pack->LoadFromFid(file);
    return isPack && !IsOfData(*pack) ? pack : nullptr;
}

bool IsFromOnlineStorage(const CSystemFid& file, const CPlugFilePack& pack)
{
    const std::string_view checksum(reinterpret_cast<const char*>(pack.Checksum.data()), pack.Checksum.size());
    return EqualsNoCase(file.FileName, Widen(BytesToHex(checksum)) + u".Pack.Kvz");
}

// Deletes the former versions of a title that have come from the online storage. Does nothing while a title is open, or
// if the new pack is a stub, which holds only the title's description and pictures (kIsTitleStub). Only packs by the
// same author are versions, because others may use the same id.
static void DeleteFormerVersions(CGamePacks& packs, const CSystemFid& last, const CPlugFilePack::SHeader& header)
{
    const bool isWhole = !header.TitleId.empty() && (header.Flags & CPlugFilePack::kIsTitleStub) == 0;
    if (!isWhole || !packs.GetFilesInOpenTitle().empty()) return;
    for (CSystemFid* const file : ListPackFiles()) {
        const CGamePacks::FPack pack = &file->GetMaster() == &last ? nullptr : CGamePacks::Read(*file);
        if (!pack || pack->Header.TitleId != header.TitleId || pack->Header.AuthorLogin != header.AuthorLogin ||
            !IsFromOnlineStorage(*file, *pack))
            continue;
        packs.Uninstall(*file);
        file->DeleteOnDisk(true);
    }
}

CPlugFilePack* CGamePacks::Install(CSystemFid& file, FPack pack)
{
    file.GetOrCreateUnusedFid().AttachNod(*pack);
    Uninstall(file);
    CPlugFilePack* const installed = InstallFiles(std::move(pack));
    if (installed && IsFromOnlineStorage(file, *installed))
        DeleteFormerVersions(*this, file.GetMaster(), installed->Header);
    return installed;
}

// Returns a function that tells whether a pack was installed from `file`. If the file was written anew since, the Fid
// of the pack is null. A title pack is then recognized by the place where InstallFiles has put its content: a folder
// with the name of the file, inside one with the name of the file's folder.
static auto IsOf(const CSystemFid& file)
{
    return [&file = file.GetMaster()](const CGamePacks::FPack& pack) {
        if (pack->Fid) return &pack->Fid->GetMaster() == &file;
        const CSystemFids* const root = IsTitlePack(*pack) ? pack->GetRootFolder() : nullptr;
        return root && root->Parent && file.Folder && EqualsNoCase(root->DirName, file.FileName) &&
               EqualsNoCase(root->Parent->DirName, file.Folder->DirName);
    };
}

bool CGamePacks::IsInstalled(const CSystemFid& file) const { return std::ranges::any_of(m_InstalledPacks, IsOf(file)); }

bool CGamePacks::Uninstall(const CSystemFid& file)
{
    // If `file` is the open title's own pack, closes the title. The pack of a title on which the open one is based
    // stays open until the open title is closed.
    if (!m_OpenTitlePacks.empty() && IsOf(file)(m_OpenTitlePacks.front())) CloseTitle();
    return std::erase_if(m_InstalledPacks, IsOf(file)) != 0;
}

void CGamePacks::UninstallAll()
{
    CloseTitle();
    m_InstalledPacks.clear();
}

bool CGamePacks::OpenTitle(std::span<CSystemFid* const> files, const FIsOwnLogin& isOwnLogin)
{
    CloseTitle();
    for (CSystemFid* const file : files) {
        FPack pack = OpenPack(*file);
        const CPlugFilePack* const own = m_OpenTitlePacks.empty() ? pack.Get() : m_OpenTitlePacks.front().Get();
        const bool isAuthor = own && isOwnLogin && isOwnLogin(own->Header.AuthorLogin);
        const auto mayHide = [&](const CSystemFid& file) {
            return file.HasBytesElsewhere() ? FindInstalledPackHolding(file) != nullptr
                                            : !isAuthor && IsOpenToPacks(file);
        };
        if (!pack || !InstallForUser(*pack, {}, mayHide)) {
            CloseTitle();
            return false;
        }
        m_OpenTitlePacks.push_back(std::move(pack));
    }
    return true;
}

std::vector<CSystemFid*> CGamePacks::GetFilesInOpenTitle() const
{
    std::vector<CSystemFid*> files;
    for (const FPack& pack : m_OpenTitlePacks) std::ranges::copy(pack->ListFids(), std::back_inserter(files));
    return files;
}

std::vector<CSystemFid*> CGamePacks::GetFilesHiddenByTitle() const
{
    std::vector<CSystemFid*> files;
    for (const FPack& pack : m_OpenTitlePacks)
        for (const auto& file : pack->GetHiddenFids()) files.push_back(file.Get());
    return files;
}

// Data files of titles.

// Some older titles were once games of their own. Returns the name of that game, because the names of the title's data
// files may begin with it. Returns an empty text for all other titles.
static std::string_view GetProductName(std::string_view title)
{
    const auto begins = [title](std::string_view text) { return EqualsNoCase(title.substr(0, text.size()), text); };
    return begins("SK") ? "Skarnvelde" : begins("BO") ? "Borrakvist" : "";
}

static std::vector<CSystemFid*> FindDataFiles(std::string_view title, std::span<CSystemFids* const> folders)
{
    const CSystemConfig* const config = CSystemConfig::s_Instance;
    const u32 detail = config ? config->SkinTextureDefinitionMode : 0;
    const auto isWanted = [&](const CFastStringInt& name) {
        const auto begins = [&](std::string_view text) {
            return !text.empty() && EqualsNoCase(std::u16string_view(name).substr(0, text.size()), Widen(text));
        };
        return (begins(title) || begins(GetProductName(title))) && (detail == 2 || name.find(u"_HD") == name.npos) &&
               (detail == 1 || name.find(u"_LD") == name.npos);
    };
    struct SFound {
        CSystemFid* File;
        u64 Time;
    };
    std::map<CFastStringInt, SFound> found; // the newest file of each name, in the order of the names
    const auto add = [&](CSystemFid& file) {
        const CFastStringInt path = file.GetFullFileName();
        InstallRefFile(path, true);
        const u64 time = GetFileStatus(path).LastWriteTime;
        const auto [known, isNew] = found.try_emplace(FoldCase(file.FileName), &file, time);
        if (!isNew && time > known->second.Time) known->second = { &file, time };
    };
    for (CSystemFids* const folder : folders) {
        folder->Browse(true);
        for (CSystemFid* const file : folder->GetAllChildFidByClassId(ClassIdOf<CPlugFileFidContainer>))
            if (isWanted(file->FileName)) add(*file);
    }
    std::vector<CSystemFid*> files;
    for (const auto& [name, file] : found) files.push_back(file.File);
    return files;
}

std::vector<CSystemFid*> CGameTitleData::Install(std::string_view title, std::span<CSystemFids* const> folders)
{
    std::vector<CSystemFid*> files;
    CSystemFids* const data = CSystemEngine::s_Instance->GetFolderByPath(u":data:");
    if (title.empty() || !data) return files; // an empty title would match all names
    for (CSystemFid* const file : FindDataFiles(title, folders)) {
        const auto container = Open(*file);
        if (!container) continue;
        std::erase_if(m_Containers, [=](const auto& former) {
            return former->Fid && &former->Fid->GetMaster() == &file->GetMaster();
        });
        if (!container->Install(data, false)) continue;
        m_Containers.push_back(container);
        std::ranges::copy(container->ListFids(), std::back_inserter(files));
    }
    return files;
}
