/*
 * Lists the game's folders and registers them with the one SSystemStdFolders object that
 * UserFolders returns. The constants in the header are row numbers of kFolders, so a row that is
 * added, removed or moved shifts the meaning of those after it: kMatchSettingsFolder is 3 because
 * its row is the fourth. Rows 2 and 21 have no constant, but still count.
 */
#include "game/user_folders.h"

#include "system/engine.h"

using enum SSystemStdFolders::EPlace;

// Other code asks for a folder by its row in this table.
constexpr SSystemStdFolders::SDesc kFolders[] = {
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

SSystemStdFolders& UserFolders()
{
    // Built at the first call, so it exists whichever code asks first.
    static SSystemStdFolders s_Folders;
    return s_Folders;
}

void CreateUserFolders(CSystemFids* dataFolder)
{
    // The engine and its user folder must exist before this call, even if `dataFolder` is given.
    const CSystemEngine& system = *CSystemEngine::s_Instance;
    UserFolders().Register(dataFolder ? *dataFolder : *system.GetDataFolder(), *system.GetUserFolder(), kFolders);
}
