/*
 * Tests how vehicles in a scene get their looks from skin packs, and what happens while the file
 * of a skin is missing, arrives, changes or turns out to be faulty. The fixture builds a catalog
 * with a single car, a scene for it, and callbacks that write each request for a skin into Events.
 * Tests create skins with NewSkin, with or without a file from WriteSkin, and put them on ghosts
 * or cars. They then call UpdatePacksAvailabilityAndUse, which makes the cars take up new content
 * and drops looks that nobody wears. MobilFactory->Looks shows which looks exist.
 */
#include "game/map/catalog/catalog.h"
#include "game/map/object_info.h"
#include "game/mobils/skinned_mobils.h"
#include "game/mobils/skins.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/profile/profile.h"
#include "game/replays/scene_ghosts.h"
#include "game/scene/game_scene.h"
#include "plug/skin/game_skin.h"
#include "system/packs/pack_manager.h"
#include "tests/application.h"
#include "tests/car_scene.h"
#include "tests/player_files.h"
#include "tests/tiny_picture.h"
#include "tests/write_zip.h"

#include <gtest/gtest.h>

namespace {

// A game that has one car, and a scene for it.
struct SkinnedMobils : testing::Test {
    SkinnedMobils()
    {
        Program.SetDevicesAndConfig(*App);
        Info->Ident = Car;
        Info->ObjectInfoType = EObjectInfoType::Vehicle;
        Info->PhyModel = new STestCarModel;
        Info->VisModel = new CPlugVehicleVisModel;
        Info->Skin = new CPlugGameSkin;
        // The car has one skin entry, so a picture named Diffuse in a zip is what the tests on
        // flaws depend on.
        Info->Skin->AddEntry(nullptr, "Diffuse", ClassIdOf<CPlugFileImg>, true);
        const CMwNodRef<CGameCtnArticle> article = new CGameCtnArticle;
        article->Ident = Car;
        article->CollectorFid = &CSystemEngine::s_Instance->GetDataFolder()->AddFid(u"Car.ObjectInfo.Kvz");
        // Attaches the object info to its file entry in memory, so the catalog leads from the
        // identifier to Info although no such file is written.
        article->CollectorFid->AttachNod(*Info);
        const auto chapter = CGameCtnChapter::CreateForCollectionId(Car.Collection);
        chapter->AddArticleSorted(*article);
        App->GlobalCatalog->Chapters.push_back(chapter);

        // The managers are created before Setup hands the 3D scene to the game scene.
        Scene3d->ScenePhy->CreateManagers();
        Scene3d->CreateManager(ClassIdOf<CSceneMgrVehicleVis>);
        Scene->Setup(Scene3d.Get(), {}, {});
        Packs.OnContentMissing = [this](CSystemPackDesc& skin) { Events += "want " + ToUtf8(skin.Name) + "\n"; };
        Packs.OnPackDescUnused = [this](CSystemPackDesc& skin) { Events += "forget " + ToUtf8(skin.Name) + "\n"; };
    }
    // The callbacks capture this fixture, but the pack manager is shared. Events is the last
    // member and so is destroyed first, and a skin released by a later member must not write to
    // it.
    ~SkinnedMobils() override { Packs.OnContentMissing = Packs.OnPackDescUnused = nullptr; }

    // Writes the zip to the test disk and browses the folder again, so that the new file can be
    // found by its path. The default content has no picture at all, which is enough for a skin
    // without flaws.
    CSystemFid* WriteSkin(const std::string& name, const std::string& content = ZipOf({ { "Readme.txt", "" } }))
    {
        Program.Disk.Write("user/Skins/" + name, content);
        CSystemFids* const folder = CSystemEngine::s_Instance->GetUserFolder()->GetFolderByPath(u"Skins");
        folder->Browse(false);
        return folder->GetFidByPath(Widen(name));
    }
    // The checksum tells skins apart, so each test gives different skins different numbers. A null
    // `file` makes a skin that is known but not here yet.
    CMwNodRef<CSystemPackDesc> NewSkin(u8 checksum, const char16_t* name, CSystemFid* file)
    {
        return &Packs.FindOrCreatePackDesc({ checksum }, name, file);
    }

    SGameProgram Program;
    const CMwNodRef<CGameCtnApp> App = new CGameCtnApp;
    CSystemPackManager& Packs = *CSystemPackManager::s_Instance;
    const SGameCtnIdentifier Car = { CMwId("Car"), CMwId("Vehicles"), kMakerId };
    const CMwNodRef<CGameCtnObjectInfo> Info = new CGameCtnObjectInfo;
    const CMwNodRef<CScene3d> Scene3d = NewScene<CScene3d>();
    const CMwNodRef<CGameScene> Scene = new CGameScene;
    std::string Events;
};

} // namespace

TEST_F(SkinnedMobils, GhostsWearMissingSkinsOnceTheyArrive)
{
    const CMwNodRef<CGameCtnGhost> ghost = new CGameCtnGhost;
    ghost->Driver.Vehicle = Car;
    ghost->Driver.Skins = { NewSkin(1, u"Red.zip", WriteSkin("Red.zip")), NewSkin(2, u"Stripes.zip", nullptr) };
    ghost->Driver.Skins[0]->IsValid = false; // as if the skin was downloaded some days ago, and not checked since
    CSceneGhosts& ghosts = CSceneGhosts::Of(*Scene);
    CGameCtnGhost& shown = ghosts.Add(*ghost, kMobilOfGhost);
    ASSERT_TRUE(shown.SceneGhost);
    shown.AddToScene(0);
    auto& car = static_cast<CSceneVehicleCar&>(*shown.SceneGhost->SceneMobil);
    // Looks are shared by key: object info, list of skins and detail level. The car wears the
    // given skins if the look under that key is the very model it holds.
    const auto isWorn = [&](std::vector<CMwNodRef<CSystemPackDesc>> skins) {
        return App->MobilFactory->Looks.FindByKey({ Info.Get(), std::move(skins), car.VisParams.DetailLevel }) ==
               car.VehicleVisModelhandle.Get();
    };
    // Stripes.zip has no file yet, so the car wears Red.zip alone instead of waiting for both.
    EXPECT_TRUE(isWorn({ ghost->Driver.Skins[0] }));
    CGameCtnGhost& second = ghosts.Add(*ghost, kMobilOfGhost);
    // Two ghosts use both skins, yet each skin is requested once. Red.zip is requested although
    // its file exists, because it is marked as not valid.
    EXPECT_EQ(Events, "want Red.zip\nwant Stripes.zip\n") << "there may be a newer one";

    // Moves the car away from the origin, to show below that it keeps its location when its model
    // is replaced.
    car.SetLocation({ {}, { 7, 0, 0 } });
    ghost->Driver.Skins[1]->SetFid(WriteSkin("Stripes.zip"));
    App->UpdatePacksAvailabilityAndUse(true);
    EXPECT_TRUE(isWorn(ghost->Driver.Skins));
    // Both ghosts have changed to the look with two skins, so the one with only Red.zip is gone.
    EXPECT_EQ(App->MobilFactory->Looks.GetCount(), 1u) << "nobody wears the first one";
    ASSERT_TRUE(car.GetVis());
    EXPECT_EQ(car.GetLocationPtr()->Transl.x, 7);
    // Holds a reference to the old model. Otherwise it could be freed and the new one be created
    // at the same address, and the comparison below would mean nothing.
    const CMwNodRef<CMwNod> former = car.VehicleVisModelhandle.Get();
    // The list still holds the same skin objects, so the look must be rebuilt because of the
    // checksum alone.
    ghost->Driver.Skins[1]->SetChecksum({ 3 }); // a newer file was found at the skin's address
    App->UpdatePacksAvailabilityAndUse(true);
    EXPECT_NE(car.VehicleVisModelhandle.Get(), former.Get());
    EXPECT_TRUE(isWorn(ghost->Driver.Skins));

    ghosts.Remove(second);
    ghosts.Remove(shown);
    App->UpdatePacksAvailabilityAndUse(true);
    EXPECT_EQ(App->MobilFactory->Looks.GetCount(), 0u);
}

TEST_F(SkinnedMobils, RequestsAMissingSkinOnlyWhileAMobilNeedsIt)
{
    const auto skin = NewSkin(2, u"Stripes.zip", nullptr);
    const auto add = [&] {
        return App->MobilFactory->CreateVehicleFromMobilDesc({ Car, { skin }, kMobilOfOther }, *Scene);
    };
    CMwNodRef<CSceneMobil> first = add();
    const CMwNodRef<CSceneMobil> second = add();
    // Releasing one of two cars gives no event, since the other still needs the skin. Only when
    // that one is unregistered too is the skin reported as unused.
    first = nullptr;
    EXPECT_EQ(Events, "want Stripes.zip\n");
    App->MobilFactory->UnregisterSkinnedMobil(*second);
    EXPECT_EQ(Events, "want Stripes.zip\nforget Stripes.zip\n");
    // A dedicated server still creates the car, but gives it no visual model.
    App->Game.IsDedicatedServer = true;
    const CMwNodRef<CSceneMobil> onServer = add();
    ASSERT_TRUE(onServer);
    EXPECT_FALSE(static_cast<CSceneVehicleCar&>(*onServer).VehicleVisModelhandle);
    // No catalog entry exists for this identifier, so nothing is created.
    EXPECT_FALSE(App->MobilFactory->CreateVehicleFromMobilDesc({ { CMwId("Boat"), Car.Collection, {} } }, *Scene));
}

TEST_F(SkinnedMobils, PlayerCannotWearSkinsWithoutMipMaps)
{
    const CMwNodRef<CGamePlayerProfile> profile = new CGamePlayerProfile;
    profile->Init();
    App->Game.Profile = profile.Get();
    const auto flat = NewSkin(3, u"Flat.zip", WriteSkin("Flat.zip", ZipOf({ { "Diffuse.tga", TinyPicture() } })));
    // Makes the skin the player's own choice, to see whether the profile is changed when the skin
    // is refused.
    profile->VehiclesSettings->GetVehicle(Car).Skin = { flat->Name, flat->Checksum };
    EXPECT_EQ(ChooseSkinPacks(*Info, { flat }, kMobilOfOther).size(), 1u) << "others wear what they like";
    EXPECT_EQ(profile->VehiclesSettings->GetVehicle(Car).Skin.Name, u"Flat.zip");
    // For the player's own car the skin is dropped from the result, and the choice in the profile
    // is cleared as well.
    EXPECT_EQ(ChooseSkinPacks(*Info, { flat }, kMobilOfPlayer).size(), 0u);
    EXPECT_EQ(profile->VehiclesSettings->GetVehicle(Car).Skin.Name, u"");

    // Continues after the checksum 3 of Flat.zip, so each case gets a skin and a file name of its
    // own: 4.zip, 5.zip and 6.zip.
    u8 number = 4;
    // An image without mip maps is refused, a complete one with them is worn, and one that lacks
    // its last byte is refused too.
    for (const auto& [hasMips, lost, isWorn] :
         { std::tuple(false, 0u, false), { true, 0u, true }, { true, 1u, false } }) {
        CClassicBufferMemory file;
        ASSERT_TRUE(MakeBlockImage(0, 0, 8, 8, hasMips)->WriteToBuffer(file));
        // Cuts `lost` bytes off the end. The smallest mip map is stored last in a DDS file, so
        // this damages the mip maps while the header still announces them.
        const std::string bytes(file.Bytes.begin(), file.Bytes.end() - lost), name = std::to_string(number) + ".zip";
        const auto skin = NewSkin(number++, Widen(name).c_str(), WriteSkin(name, ZipOf({ { "Diffuse.dds", bytes } })));
        EXPECT_EQ(ChooseSkinPacks(*Info, { skin }, kMobilOfPlayer).size(), isWorn) << hasMips << lost;
    }
}

TEST_F(SkinnedMobils, DetailFollowsTheSettings)
{
    const struct {
        u32 CarQuality;
        s32 Usage;
        u32 Level;
    } cases[] = { { 0, 1, 0 }, { 1, 1, 1 }, { 1, 4, 0 }, { 2, 3, 1 }, { 2, 5, 2 },
                  { 0, 8, 2 }, { 2, 8, 2 }, { 3, 3, 2 }, { 9, 1, 0 } };
    for (const auto& [quality, usage, level] : cases) {
        Program.Config->SkCarQuality = quality;
        SGameMobilSkinDesc desc = { .Usage = usage };
        PrepareMobilSkinDesc(desc);
        EXPECT_EQ(desc.DetailLevel, level) << quality << " " << usage;
    }
}

// Whether a skin has flaws is only known once its file is here.
TEST_F(SkinnedMobils, FaultySkinIsNotWornAfterItsDownload)
{
    const auto skin = NewSkin(2, u"Flat.zip", nullptr);
    const CMwNodRef<CSceneMobil> mobil =
        App->MobilFactory->CreateVehicleFromMobilDesc({ Car, { skin }, kMobilOfGhost }, *Scene);
    auto& car = static_cast<CSceneVehicleCar&>(*mobil);
    // The car was created while the skin had no file, so the missing mip maps can only be noticed
    // in the update that follows.
    skin->SetFid(WriteSkin("Flat.zip", ZipOf({ { "Diffuse.tga", TinyPicture() } })));
    App->UpdatePacksAvailabilityAndUse(true);
    // An empty list of skins is the key of the plain look, which the car must still wear.
    EXPECT_EQ(App->MobilFactory->Looks.FindByKey({ Info.Get(), {}, car.VisParams.DetailLevel }),
              car.VehicleVisModelhandle.Get());
}
