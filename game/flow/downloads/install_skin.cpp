/*
 * Registers a downloaded skin, avatar or media file with the game, and then offers to select it
 * for the player's profile. The folder in the name of its pack description decides how it is
 * treated; the file itself is not moved. `Install` does the work without asking anything and
 * reports through `SNewSkin`, while `InstallDownloadedSkin` shows the messages and questions. An
 * empty `Error` is what tells success from failure between the two.
 */
#include "core/class_registry.h"
#include "core/text/format.h"
#include "game/application/avatars.h"
#include "game/application/content/media.h"
#include "game/application/content/skins.h"
#include "game/application/files.h"
#include "game/application/translated.h"
#include "game/flow/downloads/install.h"
#include "game/map/catalog/catalog.h"
#include "game/menus/dialog_answers.h"
#include "game/players/avatar.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/profile/own_content.h"
#include "game/profile/profile.h"
#include "platform/text.h"
#include "plug/file/file_img.h"
#include "plug/skin/game_skin.h"
#include "plug/sound/file_snd.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

#include <algorithm>

namespace {

// `Avatar` and `Vehicle` stay null unless there is something to select, and then the matching
// question is left out.
struct SNewSkin {
    CMwNodRef<CSystemPackDesc> Desc;
    CMwNodRef<CSystemPackDesc> Avatar = {};
    CMwNodRef<CGameCtnArticle> Vehicle = {};
    CFastStringInt Error = {}; // empty: the skin is installed
};

bool IsBelow(const CFastStringInt& path, std::u16string_view folder)
{
    // `folder` has to end with a backslash, or "Skins\Avatars" would also match
    // "Skins\AvatarsOld\". A path shorter than `folder` is simply unequal, as `substr` stops at
    // its end.
    return EqualsNoCase(std::u16string_view(path).substr(0, folder.size()), folder);
}

CGameCtnArticle* FindVehicleOf(const CGameCtnChapter& vehicles, const CFastStringInt& folder)
{
    for (const auto& article : vehicles.GetArticles()) {
        const CPlugGameSkin* const skin = article->IsVehicle() ? article->GameSkin.Get() : nullptr;
        if (!skin) continue;
        // A vehicle can have two folder names, and either may match. The whole folder is compared,
        // so a skin in a subfolder finds no vehicle.
        for (const CFastString* const name : { &skin->DirName, &skin->DirNameAlt })
            if (!name->empty() && EqualsNoCase(u"Skins\\" + PathCanonical(Widen(*name), true), folder))
                return article.Get();
    }
    return nullptr;
}

void InstallAsSkin(CGameCtnApp& app, CSystemFid& file, SNewSkin& skin)
{
    const CFastStringInt folder = PathGetFolder(skin.Desc->Name);
    CGameCtnChapter* chapter = nullptr;
    for (const auto& each : app.GlobalCatalog->Chapters) {
        const CFastStringInt own = u"Skins\\" + FromUtf8(GetCollectionName(each->CollectionId)) + u'\\';
        // The first chapter whose folder contains the skin wins. If none does, `chapter` stays
        // null and the skin is still installed.
        if (!chapter && IsBelow(folder, own)) chapter = each.Get();
    }
    InstallSkinFile(app, file, skin.Desc.Get(), chapter);
    // A vehicle is only looked up if the chapter belongs to the app's vehicle collection.
    // Otherwise the skin is installed, but not offered for selection.
    if (chapter && app.VehicleCollection.IsAssigned() && chapter->CollectionId == app.VehicleCollection)
        skin.Vehicle = FindVehicleOf(*chapter, folder);
}

SNewSkin Install(CGameCtnApp& app, CSystemFid& file)
{
    SNewSkin skin = { &CSystemPackManager::s_Instance->GetPackDescForFid(file) };
    constexpr u32 kPicture = ClassIdOf<CPlugFileImg>, kSound = ClassIdOf<CPlugFileSnd>;
    // The first match wins, so a folder must stand before the one that contains it:
    // "Media\Musics\Menu\a" also begins with "Media\Musics\". Avatars have no `Add`, because
    // `AddAvatar` takes one more argument.
    constexpr struct {
        std::u16string_view Folder;
        u32 ClassId;
        bool (*Add)(CGameCtnApp&, const SNewMedia&, CFastStringInt*);
    } kLists[] = {
        { u"Skins\\Avatars\\", kPicture, nullptr }, { u"Media\\Musics\\Menu\\", kSound, AddMenuMusic },
        { u"Media\\Musics\\", kSound, AddMusic },   { u"Media\\Images\\", kPicture, AddImage },
        { u"Media\\Sounds\\", kSound, AddSound },
    };
    const auto list =
        std::ranges::find_if(kLists, [&](const auto& each) { return IsBelow(skin.Desc->Name, each.Folder); });
    // The list is tried before the general "Skins\" folder below, which would otherwise take the
    // avatars as well.
    if (list != std::end(kLists)) {
        const SNewMedia media = { file, skin.Desc.Get(), true };
        CSystemPackDesc* avatar = nullptr;
        // The class is checked first, so a file whose content does not suit its folder is not
        // added.
        const bool isAdded =
            IsClassIdKindOf(file.GetContentClassId(), list->ClassId) &&
            (list->Add ? list->Add(app, media, &skin.Error) : AddAvatar(app, media, &skin.Error, &avatar));
        skin.Avatar = avatar;
        // The caller judges by `Error` alone. It is therefore cleared after success, and gets a
        // general text if the failure left none.
        if (isAdded)
            skin.Error.clear();
        else if (skin.Error.empty())
            skin.Error = Translated(u"Invalid file format");
    } else if (IsBelow(skin.Desc->Name, u"Skins\\"))
        InstallAsSkin(app, file, skin);
    else if (!IsBelow(skin.Desc->Name, u"Media\\Painter\\"))
        skin.Error = Translated(u"Invalid file name");
    // A file below "Media\Painter\" arrives here without an error and without being added to a
    // list, so it counts as installed.
    return skin;
}

} // namespace

CMwRoutineOf<bool> InstallDownloadedSkin(CGameCtnApp& app, CMwNodRef<CSystemFid> file, CFastString url)
{
    const SNewSkin skin = Install(app, *file);
    if (!skin.Error.empty()) {
        co_await ShowMessage(app.BasicDialogs, skin.Error);
        co_return false;
    }
    // The address is stored only after the file has been accepted.
    if (!url.empty()) SaveLocator(*skin.Desc, url);
    // A link, not a reference that keeps the profile alive: the player may leave it while a
    // question is open. This is why `profile` is tested before and again after each question.
    const CMwNodLink<CGamePlayerProfile> profile = app.Game.Profile;
    if (profile && skin.Vehicle &&
        co_await AskYesNo(app.BasicDialogs, { Translated(u"Do you want to select this skin for your profile?") }) &&
        profile) {
        // The profile stores the skin by name and checksum, in the entry of the vehicle that it
        // was made for.
        profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->GetVehicle(skin.Vehicle->Ident).Skin = {
            skin.Desc->Name, skin.Desc->Checksum
        };
        // Tells the others about the new choice; changing the profile alone does not call it.
        PublishLocalPlayer();
    }
    if (profile && skin.Avatar &&
        co_await AskYesNo(app.BasicDialogs, { Translated(u"Do you want to select this avatar for your profile?") }) &&
        profile) {
        profile->EnsureAccountSettings().AvatarName = skin.Avatar->Name;
        PublishLocalPlayer();
    }
    // Declining a question does not undo the installation, so the result is still true.
    co_return true;
}
