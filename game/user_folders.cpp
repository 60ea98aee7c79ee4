#include "game/user_folders.h"

#include "system/engine.h"

enum EPlace { kInData = 1, kOfUser = 2, kBoth = 3 };

// Others ask for a folder by its row.
constexpr struct {
    const char16_t* Path;
    EPlace Place;
} kFolders[] = {
    { u"Maps\\", kBoth },
    { u"Maps\\Downloaded\\", kOfUser },
    { u"Maps\\My Maps\\", kOfUser },
    { u"Maps\\MatchSettings\\", kBoth },
    { u"Maps\\Campaigns\\", kInData },
    { u"Replays\\", kBoth },
    { u"Replays\\Downloaded\\", kOfUser },
    { u"Replays\\Autosaves\\", kOfUser },
    { u"Replays\\ZizuzUzevedaGhosts\\", kOfUser },
    { u"Replays\\CreatedGhosts\\", kOfUser },
    { u"Media\\", kBoth },
    { u"Media\\Images\\", kBoth },
    { u"Media\\Sounds\\", kBoth },
    { u"Media\\Drovalinks\\", kBoth },
    { u"Media\\Musics\\", kBoth },
    { u"Media\\Musics\\Menu\\", kBoth },
    { u"Media\\Painter\\", kBoth },
    { u"Skins\\", kBoth },
    { u"Skins\\Avatars\\", kBoth },
    { u"Skins\\Horns\\", kBoth },
    { u"Skins\\Crosshairs\\", kBoth },
    { u"Skins\\Vehicles\\ArenaPlayer\\", kBoth },
    { u"Scripts\\", kBoth },
    { u"Blocks\\", kBoth },
    { u"Packs\\", kOfUser },
    { u"Config\\", kOfUser },
    { u"IntroSlides\\", kInData },
    { u"ExitSlides\\", kInData },
    { u"ScreenShots\\", kOfUser },
    { u"Tmp\\", kOfUser },
};

void CreateUserFolders()
{
    const CSystemEngine& system = *CSystemEngine::s_Instance;
    for (const auto& [path, place] : kFolders) {
        if (place & kInData) system.GetDataFolder()->GetOrCreateFolderByPath(path);
        if (place & kOfUser) system.GetUserFolder()->GetOrCreateFolderByPath(path).CreateOnDisk();
    }
}
