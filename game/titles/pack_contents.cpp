#include "game/titles/pack_contents.h"

#include "game/map/lists/campaign.h"
#include "game/map/lists/challenge_info.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "system/packs/sharing.h"
#include "system/paths.h"

#include <algorithm>

static CSystemFids& GetUserRoot()
{
    return *UserFolders().GetFolder(SSystemStdFolders::kOfUser, SSystemStdFolders::kRoots);
}

bool CPackContents::AddIfAllowed(CSystemFid* file, bool isSeenWithoutPack, bool isVisible, CSystemFids* baseFolder)
{
    CFastStringInt path;
    if (!file || !file->GetRelativePath(GetUserRoot(), &path)) return false;
    CSystemFid& master = file->GetMaster();
    if (GetSharing(master) == ESharing::Never) { // descriptors may come from other people, who may name any file
        if (std::ranges::find(m_Refused, path) == m_Refused.end()) m_Refused.push_back(path);
        return false;
    }
    const auto [place, isNew] = m_Places.try_emplace(&master, m_Entries.size());
    const bool isBelow = baseFolder && master.Folder && baseFolder->IsAncestorOrSelfOf(*master.Folder);
    if (isNew) m_Entries.push_back({ &master, isBelow ? baseFolder : &GetUserRoot() });
    SEntry& entry = m_Entries[place->second];
    entry.IsSeenWithoutPack |= isSeenWithoutPack;
    entry.IsVisible |= isVisible;
    return true;
}

void CPackContents::DropMissing()
{
    std::erase_if(m_Entries, [](const SEntry& entry) { return !entry.File->Exists(); });
    m_Places.clear();
    for (const SEntry& entry : m_Entries) m_Places.emplace(entry.File.Get(), m_Places.size());
}

void CPackContents::Clear() { *this = {}; }

static constexpr struct {
    CFastStringInt SDrovaTitleDesc::*Name;
    CGameDrovaTitle::FileRef CGameDrovaTitle::*File;
} kNamedFiles[] = {
    { &SDrovaTitleDesc::BackgroundReplay, &CGameDrovaTitle::MenuBgReplayFid },
    { &SDrovaTitleDesc::BackgroundImage, &CGameDrovaTitle::MenuBgFid },
    { &SDrovaTitleDesc::MenuMusic, &CGameDrovaTitle::MenuMusicFid },
    { &SDrovaTitleDesc::MenuHeader, &CGameDrovaTitle::MenuHeaderFid },
    { &SDrovaTitleDesc::MenuStyle, &CGameDrovaTitle::MenuStyleFid },
    { &SDrovaTitleDesc::SoloPlaylist, &CGameDrovaTitle::SoloPlaylistFid },
    { &SDrovaTitleDesc::NetPlaylist, &CGameDrovaTitle::NetPlaylistFid },
    { &SDrovaTitleDesc::SplitScreenPlaylist, &CGameDrovaTitle::SplitScreenPlaylistFid },
    { &SDrovaTitleDesc::MapType, &CGameDrovaTitle::EditorMapTypeFid },
    { &SDrovaTitleDesc::SoloMode, &CGameDrovaTitle::SoloModeFid },
    { &SDrovaTitleDesc::NetMode, &CGameDrovaTitle::NetModeFid },
    { &SDrovaTitleDesc::SplitScreenMode, &CGameDrovaTitle::SplitScreenModeFid },
    { &SDrovaTitleDesc::Mod, &CGameDrovaTitle::ModFid },
};

// Adds the files that the title uses. The files in the title's own folder, except for its maps, stand beside the
// descriptor in the pack, because the title looks for them there first.
static void AddFilesOfTitle(const CGameDrovaTitle& title, CSystemFid& descriptor, STitleContents* into)
{
    CPackContents* const contents = &into->OfTitle;
    CSystemFids* const own = descriptor.Folder;
    const auto add = [&](CSystemFid* file, bool isSeenWithoutPack, bool isVisible, CSystemFids* elsewhere) {
        const bool isOwn = file && file->Folder && own->IsAncestorOrSelfOf(*file->Folder);
        contents->AddIfAllowed(file, isSeenWithoutPack, isVisible, isOwn ? own : elsewhere);
    };
    // Other players see the descriptor, the logos, and the pictures on the title's box, such as the cover, before they
    // have the pack.
    CSystemFids* const images = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kImagesFolder);
    add(&descriptor, true, true, own);
    if (title.SkinnedBoxCase)
        for (const auto& image : title.SkinnedBoxCase->RemapFids) add(image.Fid.Get(), true, true, images);
    add(title.LogosFid.Fid.Get(), true, true, images);
    for (const auto& [name, member] : kNamedFiles) {
        CSystemFid* const file = (title.*member).Fid.Get();
        add(file, false, false, nullptr);
        // If the descriptor names a file that was not found, notes the name. The title then has no such file, or uses
        // that of its base title.
        const CFastStringInt& named = title.Descriptor.*name;
        if (!named.empty() && !(file && EqualsNoCase(file->FileName, PathGetFileName(named))))
            into->Missing.push_back(named);
    }
    if (const auto& campaign = title.GeneratedCampaign)
        for (u32 i = 0; i < campaign->GetMapCount(); ++i)
            if (const CGameCtnChallengeInfo* const map = campaign->GetMapByGlobalIndex(i))
                // passes no `baseFolder`, which would shorten the path by which the campaign finds the map
                contents->AddIfAllowed(map->GetFid(), false, false);
    for (const auto& music : title.MusicFids) add(music.Fid.Get(), false, true, nullptr);
}

static void AddListedFiles(const STitlePackItems& items, STitleContents* contents)
{
    for (const STitlePackItem& item : items.Files) {
        CSystemFid* const file = GetUserRoot().GetFidByPath(item.Path);
        if (!file || !file->Exists()) contents->Missing.push_back(item.Path);
        contents->Extra.AddIfAllowed(file, item.IsSeenWithoutPack, !item.IsInternal);
    }
    for (const STitlePackItem& item : items.Folders) {
        CSystemFids* const folder = item.Path.empty() ? nullptr : GetUserRoot().GetFolderByPath(item.Path);
        if (!folder || folder == &GetUserRoot()) continue;
        folder->Browse(true);
        for (CSystemFid* const file : folder->CollectFids())
            contents->OfTitle.AddIfAllowed(file, item.IsSeenWithoutPack, !item.IsInternal, folder);
    }
}

bool LoadPackContentsFromXml(CSystemFid& file, CGameDrovaTitle::List known, STitleContents* contents,
                             CFastString* error)
{
    *contents = {};
    STitlePackItems items;
    if (!ReadTitleDescXml(file, &contents->Desc, error, &items)) return false;
    const CMwNodRef<CGameDrovaTitle> title = new CGameDrovaTitle;
    title->SetupFromDesc(contents->Desc, {}, file.Folder, known);
    title->ResolveDescFiles();
    AddFilesOfTitle(*title, file, contents);
    AddListedFiles(items, contents);
    for (CPackContents* const files : { &contents->OfTitle, &contents->Extra })
        files->DropMissing(); // a folder also lists deleted files that are in use
    contents->GeneratedCampaign = title->GeneratedCampaign;
    if (contents->GeneratedCampaign) contents->GeneratedCampaignFile = title->SoloCampaignFid.Fid;
    return true;
}
