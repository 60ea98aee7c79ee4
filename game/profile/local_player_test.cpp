/*
 * Checks how a player info is filled from a profile. The first test covers the fallback from
 * nickname to login, and a skin for which no file was written; the second covers files whose
 * content differs from the stored checksum.
 */
#include "game/players/player_info.h"
#include "game/players/player_services.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/profile/profile.h"
#include "game/user_folders.h"
#include "system/packs/pack_manager.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

TEST(LocalPlayer, GetsNameAndSkinsFromTheProfile)
{
    CInstallation files;
    files->OnRegistered();
    const CMwNodRef<CGamePlayerProfile> profile(new CGamePlayerProfile);
    profile->Init();
    CGamePlayerProfileChunk_AccountSettings& account = profile->EnsureAccountSettings();
    account.OnlineLogin = "alice";
    account.ClubLinkUrl = "http://club";
    CGamePlayerInfo player;
    // No nickname is set yet, so the name must come from the login.
    player.FillFromProfile(*profile);
    EXPECT_EQ(player.Name, u"alice");
    account.NickName = u"$f00Alice";
    ASSERT_TRUE(profile->VehiclesSettings);
    const SGameCtnIdentifier car = { .Id = CMwId("Car"), .Collection = kVehiclesCollection };
    profile->VehiclesSettings->GetVehicle(car).Skin = { .Name = u"Skins\\Blue.zip", .Checksum = { 7 } };
    // A vehicle without a skin; it still takes a place in Skins, with an empty reference.
    profile->VehiclesSettings->GetVehicle({ .Id = CMwId("Boat") });
    profile->VehiclesSettings->LightTrailColor = { 0, 0, 1 };
    player.FillFromProfile(*profile);
    EXPECT_EQ(player.Name, u"$f00Alice");
    EXPECT_EQ(player.ClubLink, "http://club");
    ASSERT_EQ(player.Skins.size(), 2u);
    EXPECT_EQ(player.Skins[0].Skin.Name, u"Skins\\Blue.zip");
    EXPECT_EQ(player.Skins[1].Skin, SGameSkinRef());
    const CSystemPackDesc* const pack = player.GetSkinPack(car);
    ASSERT_TRUE(pack);
    // No file for the skin was written, so the pack is known by the checksum from the profile.
    EXPECT_EQ(pack->Checksum, SSha256{ 7 });
}

TEST(LocalPlayer, UsesTheNewVersionOfAChangedSkinFile)
{
    CInstallation files;
    files->OnRegistered();
    CreateUserFolders();
    CSystemPackManager::s_Instance->SetStdFolders(UserFolders());
    const CMwNodRef<CGamePlayerProfile> profile(new CGamePlayerProfile);
    profile->Init();
    const SGameCtnIdentifier car = { .Id = CMwId("Car"), .Collection = kVehiclesCollection };
    auto& skin = profile->VehiclesSettings->GetVehicle(car).Skin;
    // The stored checksums belong to other content than the files get below, as if the player had
    // replaced the files after choosing them.
    skin = { .Name = u"Skins\\Red.zip", .Checksum = ComputeSha256("former") };
    profile->VehiclesSettings->Horn = { .Name = u"Skins\\Horn.ogg", .Checksum = ComputeSha256("former") };
    for (const char* name : { "user/Skins/Red.zip", "user/Skins/Horn.ogg" }) files.Disk.Write(name, "new");
    CGamePlayerInfo player;
    player.FillFromProfile(*profile);
    // The new checksum must arrive in the profile as well as in the player info.
    for (const SSha256& checksum : { skin.Checksum, player.Skins.at(0).Skin.Checksum, player.Horn.Checksum })
        EXPECT_EQ(checksum, ComputeSha256("new"));
    EXPECT_TRUE(player.GetSkinPack(car)->GetFid());
}
