#include "core/log.h"
#include "core/text/xml_tree.h"
#include "game/session/downloads/updater_list.h"
#include "game/session/web/web_resources.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "plug/container/file_zip.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

#include <algorithm>

static constexpr std::u16string_view kPackPrefix = u"Drovalinks_";

static bool IsPackName(std::u16string_view name)
{
    // A name shorter than the prefix is compared as a whole, so it simply does not match.
    return EqualsNoCase(name.substr(0, kPackPrefix.size()), kPackPrefix);
}

static std::vector<CSystemFid*> CollectPacks(CSystemFids* data, CSystemFids& user, bool withUserFolder)
{
    CSystemFids& cache = GetPacksCacheFolder();
    std::vector<CSystemFid*> packs;
    const auto collect = [&](CSystemFids* folder, bool isCache) {
        // The cache may be the same folder as one of the others. Without this check, its archives
        // would be collected twice, and those without the prefix would get in.
        if (!folder || (!isCache && folder == &cache)) return;
        folder->Browse(false);
        for (CSystemFid* const fid : folder->GetAllChildFidByClassId(ClassIdOf<CPlugFileZip>))
            if (fid->Folder == folder && (!isCache || IsPackName(fid->FileName))) packs.push_back(fid);
    };
    collect(&cache, true);
    collect(data, false);
    if (withUserFolder && &user != data) collect(&user, false);
    // Archives whose names differ only in case stay in the order of collection: cache, data, user.
    std::ranges::stable_sort(
        packs, [](const CSystemFid* a, const CSystemFid* b) { return CompareNoCase(a->FileName, b->FileName) < 0; });
    return packs;
}

// `withUserFolder` only decides whether archives are collected from the user's folder. That folder
// is the target of the installation and is searched for files either way.
void CGameWebResources::InstallDrovalinkResourcePacks(bool withUserFolder)
{
    CSystemFids* const user = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kDrovalinksFolder);
    if (!user) return;
    CSystemFids* const data = UserFolders().GetFolder(SSystemStdFolders::kInData, kDrovalinksFolder);
    for (CSystemFid* const fid : CollectPacks(data, *user, withUserFolder)) {
        CFastStringInt name = PathGetFileNameNoExt(fid->FileName);
        // "Drovalinks_Loadscreens.zip" goes into "Loadscreens", and "Drovalinks_.zip" leaves an
        // empty name and is skipped.
        if (IsPackName(name)) name.erase(0, kPackPrefix.size());
        // An archive that failed is not in m_Containers, so the next call tries it again.
        if (name.empty() || std::ranges::any_of(m_Containers, [&](const auto& each) { return each->Fid == fid; }))
            continue;
        const CMwNodRef<CMwNod> nod = CSystemArchiveNod::LoadNodFromFid(*fid);
        auto* const zip = dynamic_cast<CPlugFileZip*>(nod.Get());
        if (zip && zip->Install(&user->GetOrCreateFolderByPath(name), false))
            m_Containers.emplace_back(zip);
        else
            Log("Damaged: " + ToUtf8(fid->GetFullFileName()));
    }
    for (const char16_t* const name : { u"loadscreens\\", u"resources\\" }) {
        CSystemFids* const folder = user->GetFolderByPath(name);
        if (!folder) continue;
        folder->Browse(true);
        for (CSystemFid* const fid : folder->CollectFids()) RegisterFile(*fid, *user);
    }
}

// Lets pages use a file by its address. Does nothing if the address is known already.
void CGameWebResources::RegisterFile(CSystemFid& fid, const CSystemFids& root)
{
    CFastStringInt path;
    fid.GetRelativePath(root, &path);
    std::ranges::replace(path, u'\\', u'/');
    const CFastStringInt name = u"Media/Drovalinks/" + path, key = u"file://" + name;
    const CFastString url = ToUtf8(key);
    if (!StringIntEndsWithNoCase(name, ".xml")) {
        CSystemPackManager* const packs = CSystemPackManager::s_Instance;
        // Both checks come before the operator[] below, which would otherwise leave a null entry
        // that the destructor dereferences.
        if (!packs || m_LocalFiles.contains(url)) return;
        CMwNodRef<CSystemPackDesc>& desc = m_LocalFiles[url];
        desc = packs->GetOrCreatePackDesc({}, PathSanitize(name, kPathSeparators | kPathLong));
        desc->SetFid(&fid);
        desc->Url = url;
        desc->IsValid = true;
        return;
    }
    // ForgetAccount clears the documents but not m_LocalFiles, so a later call loads XML files
    // anew and keeps the other entries.
    if (FindResourceByUrl(url)) return;
    const std::unique_ptr<CClassicBuffer> file = fid.OpenForReading();
    const auto document = std::make_shared<CXmlTree>();
    if (!file || !document->LoadFromBuffer(*file) || !document->RootElement()) return;
    const CMwNodRef<CGameDrovaNetResource> resource = new CGameDrovaNetResource(key, url);
    resource->Content.Document = document;
    // The document never expires, because load screens do not load it again before they show it.
    resource->Content.ExpiryTime = 0xFFFFFFFF;
    resource->Content.Kind = DrovaNetResourceKindFromName(document->RootElement()->ValueStr());
    AddResource(resource);
}
