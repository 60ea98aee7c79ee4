#include "game/players/player_info.h"
#include "game/players/player_services.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/profile/profile.h"
#include "system/packs/pack_manager.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

TEST(LocalPlayer, IsWhoTheProfileSays)
{
    CInstallation files;
    files->OnRegistered();
    const CMwNodRef<CGamePlayerProfile> profile(new CGamePlayerProfile);
    profile->Init();
    CGamePlayerProfileChunk_AccountSettings& account = profile->EnsureAccountSettings();
    account.OnlineLogin = "alice";
    account.ClubLinkUrl = "http://club";
    CGamePlayerInfo player;
    player.FillFromProfile(*profile);
    EXPECT_EQ(player.Name, u"alice");
    account.NickName = u"$f00Alice";
    ASSERT_TRUE(profile->VehiclesSettings);
    const SGameCtnIdentifier car = { .Id = CMwId("Car"), .Collection = kVehiclesCollection };
    profile->VehiclesSettings->GetVehicle(car).Skin = { .Name = u"Skins\\Blue.zip", .Checksum = { 7 } };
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
    EXPECT_EQ(pack->Checksum, SSha256{ 7 });
}
