/*
 * Fills the application's lists of avatars, music, images and sounds, from whole folders or one
 * file at a time. The scans empty a list and pass what they find to the same Add functions that
 * take single files, so both ways apply the same checks. Except for menu music, a file is first
 * turned into its shared entry, and the lists compare these entries by address. The scans pass no
 * error string, so they skip refused files silently.
 */
#include "game/application/content/media.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/gm/gm_random.h"
#include "core/text/format.h"
#include "game/application/content/media_list.h"
#include "game/application/content/skins.h"
#include "game/application/ctn_app.h"
#include "game/application/menu_sounds.h"
#include "game/application/translated.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/sound_multi.h"
#include "system/config/config.h"
#include "system/fid_nod_ref.h"
#include "system/file_operations.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

#include <algorithm>

bool CMediaList::Add(CSystemPackDesc& desc)
{
    // m_Known holds bare addresses. They stay valid because m_Descs refers to the same contents,
    // so both must be filled and emptied together.
    if (!m_Known.insert(&desc).second) return false;
    m_Descs.emplace_back(&desc);
    return true;
}

void CMediaList::Clear()
{
    m_Descs.clear();
    m_Known.clear();
}

// Values of CSystemPackDesc::Kind.
constexpr u32 kAvatarKind = CSystemConfig::Avatar + 1, kMediaKind = CSystemConfig::MapSkin + 1;

static bool Refuse(CFastStringInt* error, const CFastStringInt& reason)
{
    if (error) *error = reason;
    return false;
}

bool IsLocatorOfPresentFile(const CSystemFid& file)
{
    // "Song.ogg.loc" loses its last extension, and "Song.ogg" is then looked for on the disk.
    if (!StringIntEndsWithNoCase(file.FileName, ".loc")) return false;
    CFastStringInt path = file.GetFullFileName();
    PathRemoveLastExtension(path);
    return FileExists(path);
}

CSystemPackDesc* GetMediaPackDesc(CSystemFid& file, CSystemPackDesc* known)
{
    if (!CSystemPackManager::s_Instance || IsLocatorOfPresentFile(file)) return nullptr;
    CSystemPackDesc& desc = known ? *known : CSystemPackManager::s_Instance->GetPackDescForFid(file);
    if (desc.LocatorFid || file.HasBytesElsewhere() || !file.Folder) return &desc;
    CSystemFid* const locator = file.Folder->GetFidByPath(file.FileName + u".loc", false);
    // If SetLocator returns false, the entry is still returned, but AutoUpdate is left as it was.
    if (!locator || !desc.SetLocator(*locator, ReadLocatorFile(*locator))) return &desc;
    desc.AutoUpdate = true;
    if (!desc.GetFid()) desc.Folder = locator->Folder;
    return &desc;
}

void SaveLocator(CSystemPackDesc& desc, const CFastString& url)
{
    // The file is written first. If that fails, the address and AutoUpdate are not set here, so
    // the entry promises nothing that the disk lacks.
    if (!desc.WriteLocator(url)) return;
    desc.AutoUpdate = true;
    desc.SetUrl(url);
}

CSystemPackDesc& PreferUrlToOwnFile(const CGameCtnApp& app, CSystemPackDesc& named, const CFastString& url)
{
    const bool isOfPlayer =
        named.GetFid() && named.Url.empty() && !named.IsKnownByPlace() && !named.IsPreferred && !url.empty();
    if (!isOfPlayer) return named;
    CSystemPackDesc& desc = CSystemPackManager::s_Instance->FindOrCreatePackDesc({}, named.Name, nullptr);
    desc.Folder = app.CacheFolder;
    desc.SetUrl(url);
    return desc;
}

// Adding single files to the lists of media.

bool AddAvatar(CGameCtnApp& app, const SNewMedia& media, CFastStringInt* error, CSystemPackDesc** added)
{
    if (added) *added = nullptr;
    constexpr u32 kLargest = 200000;
    // A file of exactly 200000 bytes is still taken. The message shows 200000 / 1024 = 195,
    // rounded down.
    if (media.File.GetSize() > kLargest)
        return Refuse(error, FormatArgs(Translated(u"File too large for an avatar (%1 Kb max)"),
                                        { Widen(std::to_string(kLargest / 1024)) }));
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    CSystemPackDesc* desc = media.Desc;
    // An entry given by the caller keeps its ContentKind. One that is looked up here becomes an
    // avatar, even if it is then refused as a duplicate.
    if (!desc && packs) {
        desc = &packs->GetPackDescForFid(media.File);
        desc->ContentKind = kAvatarKind;
    }
    if (!desc) return false;
    // With SucceedsIfListed, a duplicate goes on to the lines below, so the caller still receives
    // its entry.
    if (!app.AvatarFids.Add(*desc) && !media.SucceedsIfListed) return Refuse(error, u"Duplicate avatar");
    if (added) *added = desc;
    return true;
}

static bool AddTo(CMediaList& list, const SNewMedia& media, CFastStringInt* error, const char16_t* ifThere)
{
    // Null means that there is no pack manager, or that this is a ".loc" file whose own file is
    // present. No reason is written for either.
    CSystemPackDesc* const desc = GetMediaPackDesc(media.File, media.Desc);
    if (!desc) return false;
    if (!list.Add(*desc)) return media.SucceedsIfListed || Refuse(error, ifThere);
    desc->ContentKind = kMediaKind;
    return true;
}

bool AddMusic(CGameCtnApp& app, const SNewMedia& media, CFastStringInt* error)
{
    return AddTo(app.MusicFids, media, error, u"Duplicate music");
}
bool AddImage(CGameCtnApp& app, const SNewMedia& media, CFastStringInt* error)
{
    return AddTo(app.ImageFids, media, error, u"Duplicate image");
}
bool AddSound(CGameCtnApp& app, const SNewMedia& media, CFastStringInt* error)
{
    return AddTo(app.SoundFids, media, error, u"Duplicate sound");
}

bool AddMenuMusic(CGameCtnApp& app, const SNewMedia& media, CFastStringInt* error)
{
    const auto file = LoadNodRefFromFid<CPlugFileSnd>(media.File);
    if (!file) return Refuse(error, u"Unable to read music");
    auto& musics = app.Sounds->SlotThreeList.Musics;
    // Files count as the same if loading them gave the same CPlugFileSnd object. Names are not
    // compared.
    if (std::ranges::any_of(musics, [&](const auto& music) { return music->PlugFile == file; }))
        return media.SucceedsIfListed || Refuse(error, u"Duplicate sound");
    const CMwNodRef<CPlugMusic> music = musics.emplace_back(new CPlugMusic);
    music->PlugFile = file;
    return true;
}

// Searching whole folders for media.

void ScanAvatars(CGameCtnApp& app)
{
    UserFolders().Refresh(kAvatarsFolder, true);
    app.AvatarFids.Clear();
    constexpr u32 kArchives[] = { ClassIdOf<CPlugFileZip>, ClassIdOf<CPlugFilePack> };
    for (CSystemFid* const fid : UserFolders().ListFids(kAvatarsFolder, ClassIdOf<CPlugFileImg>, kArchives))
        AddAvatar(app, { *fid }, nullptr);
}

static void ScanMenuMusics(CGameCtnApp& app)
{
    CGameMenuSounds::SPlayList& list = app.Sounds->SlotThreeList;
    list.Musics.clear();
    // AddMenuMusic would try to load a ".loc" file as a sound, so these are left out by name.
    for (CSystemFid* const fid : UserFolders().ListFids(kMenuMusicsFolder, ClassIdOf<CPlugFileSnd>))
        if (!StringIntEndsWithNoCase(fid->FileName, ".loc")) AddMenuMusic(app, { *fid }, nullptr);
    // Picks a random track to start with: for 3 tracks the bounds are 0 and 2. An empty list gets
    // 0, because its upper bound would be -1.
    list.Position = list.Musics.empty() ? 0 : GmRandInt(0, s32(list.Musics.size()) - 1);
}

void ScanUserMedia(CGameCtnApp& app)
{
    // The function in a row must add to the list of the same row, because the loop clears that
    // list just before it calls the function.
    const struct {
        CMediaList& List;
        s32 Folder;
        u32 ClassId;
        bool (*Add)(CGameCtnApp&, const SNewMedia&, CFastStringInt*);
    } lists[] = {
        { app.MusicFids, kMusicsFolder, ClassIdOf<CPlugFileSnd>, AddMusic },
        { app.ImageFids, kImagesFolder, ClassIdOf<CPlugFileImg>, AddImage },
        { app.SoundFids, kSoundsFolder, ClassIdOf<CPlugFileSnd>, AddSound },
    };
    for (const auto& [list, folder, classId, add] : lists) {
        list.Clear();
        for (CSystemFid* const fid : UserFolders().ListFids(folder, classId)) add(app, { *fid }, nullptr);
    }
    ScanMenuMusics(app);
    ScanSkinsAndMusics(app);
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    for (const auto& skin : app.AdditionalSkinsFids)
        if (packs && skin.Fid) packs->GetPackDescForFid(*skin.Fid);
    if (CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance) core->HighFreqTick(0);
}

// Extensions of media files.

bool IsMediaFileExtension(std::u16string_view extension)
{
    constexpr const char16_t* kExtensions[] = {
        u".jpg", u".jpeg", u".tga", u".png", u".dds", u".avi", u".bik", u".zip"
    };
    // Compares whole extensions with their dot and ignores case: ".JPG" matches, "jpg" does not.
    return std::ranges::any_of(kExtensions, [=](const char16_t* each) { return EqualsNoCase(extension, each); });
}
bool IsZipExtension(std::u16string_view extension) { return EqualsNoCase(extension, u".zip"); }
