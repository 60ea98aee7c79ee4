// Titles as players get them: their blocks, cars and maps come from packs.
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/titles/title_desc.h"
#include "plug/container/file_pack.h"
#include "plug/skin/game_skin.h"
#include "tests/short_race.h"
#include "tests/title_game.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {

// Builds a pack of blocks and two title packs, then launches and plays the titles from them.
// SPackedFiles makes the packs under a short-lived program of its own and keeps only their bytes,
// which PackedTitles writes to the disk of the program that runs the game. CPackedCore has the
// base title played with CShortRace. A title goes into a station first, since one that is neither
// loaded nor in a station is refused at launch.
struct CPackedCore : CGameDrovaTitleCore {
    CMwNodRef<CGamePlaygroundModule> CreatePlaygroundModule() override { return new CShortRace; }
};

// The titles "Desert" and "Oasis" are based on the title "Racing", and bring a map and a car each. The environment of
// "Racing" is a file on the disk, but its blocks and scenery are in the pack Racing.pak.
struct SPackedFiles {
    SPackedFiles()
    {
        // These locals end with the constructor, so no node or file may outlive it: the results
        // leave as plain bytes in Files and Car.
        SGameProgram program;
        SStagedEnvironment environment;
        CSystemFids& data = *CSystemEngine::s_Instance->GetDataFolder();
        CSystemFids& user = *CSystemEngine::s_Instance->GetUserFolder();
        environment.Save();

        CPlugFilePack blocks;
        EXPECT_TRUE(blocks.OpenForWriting(*user.GetOrCreateFidByPath(u"Racing.pak")));
        EXPECT_TRUE(blocks.AddFile(*data.GetFidByPath(u"Day.Scene3d.Kvz"), u"GameData\\Day.Scene3d.Kvz"));
        for (const auto& article : environment.Chapter->GetArticles()) {
            CSystemFid& file = *article->CollectorFid;
            // The collectors land in one flat folder, so their file names must differ: X.Kvz
            // becomes GameData\Moon\X.Kvz, whatever folder it came from.
            EXPECT_TRUE(blocks.AddFile(file, u"GameData\\Moon\\" + file.FileName));
        }
        EXPECT_TRUE(blocks.CloseWriting());

        // The car is made after the pack of blocks is closed, so it can reach the game only
        // through the title packs or as a file of the user.
        const CMwNodRef<CGameCtnObjectInfo> car = new CGameCtnObjectInfo;
        car->Ident = SMapEnvironment::Ident(CMwId("Car"));
        car->Skin = new CPlugGameSkin;
        // The same folder as that of Red.tga in Files, the one skin that CountSkinsOfCar is
        // expected to find.
        car->Skin->DirName = "Vehicles\\Car";
        car->Skin->AddEntry(nullptr, "Diffuse", ClassIdOf<CPlugFileImg>);
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Car.Kvz", *car, &user));
        const CMwNodRef<CGameCtnChallenge> map = environment.NewMap();
        map->ChallengeParameters->MapType = u"Race";
        map->CreateUid();
        map->SetAuthorResult(60'000, 0);
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Bay.Map.Kvz", *map, &user));
        for (const char* const name : { "Desert", "Oasis" }) {
            SDrovaTitleDesc desc;
            desc.Id = CMwId(name);
            desc.Name = Widen(name);
            desc.BaseId = CMwId("Racing");
            desc.SoloCampaignFolder = desc.Name + u'\\';
            CSystemFid& descriptor = *user.GetOrCreateFidByPath(desc.Name + u".xml");
            CPlugFilePack pack;
            pack.Header.UsageSubDir = "TitlePack";
            pack.Header.TitleId = name;
            // The order in this chain matters: the descriptor must be written before it is added,
            // and && stops at the first step that fails.
            EXPECT_TRUE(WriteTitleDescXml(descriptor, desc) &&
                        pack.OpenForWriting(*user.GetOrCreateFidByPath(desc.Name + u".pak")) &&
                        pack.AddFile(descriptor, u"DrovaSphereTitle.xml") &&
                        pack.AddFile(*car->Fid, u"Blocks\\Moon\\Car.Kvz") &&
                        pack.AddFile(*map->Fid, u"Maps\\" + desc.Name + u"\\A\\Bay.Map.Kvz") && pack.CloseWriting());
        }
        const CTemporaryFolder& disk = environment.Files.Disk;
        const char* const collection = "app/GameData/Collections/Moon.Collection.Kvz";
        // Read only now, when each pack is closed and complete. The packs also change their places
        // here: user/Desert.pak becomes user/Packs/Desert.Title.Pack.Kvz.
        Files = { { collection, disk.Read(collection) },
                  { "app/Packs/Racing.pak", disk.Read("user/Racing.pak") },
                  { "user/Packs/Desert.Title.Pack.Kvz", disk.Read("user/Desert.pak") },
                  { "user/Packs/Oasis.Title.Pack.Kvz", disk.Read("user/Oasis.pak") },
                  { "user/Skins/Vehicles/Car/Red.tga", "red" } };
        // Kept apart from Files, so that only a test that writes it itself has a car of the user.
        Car = disk.Read("user/Car.Kvz");
    }
    std::vector<std::pair<std::string, std::string>> Files;
    std::string Car;
};

// The order of the bases counts: SPackedFiles is finished with its own program before
// STitleProgram is constructed.
struct PackedTitles : testing::Test, SPackedFiles, STitleProgram {
    PackedTitles()
    {
        // The files must be on the disk before Browse below, and Browse must come before the
        // collection is looked up by its path.
        for (const auto& [name, content] : Files) Disk.Write(name, content);
        CSystemFids& data = *CSystemEngine::s_Instance->GetDataFolder();
        CoreFile->AttachNod(*TitleCore);
        const CMwNodRef<CGameDrovaTitle> title = new CGameDrovaTitle;
        title->Id = CMwId("Racing");
        title->TitleCoreFid = CoreFile.Get();
        title->VehicleIdent = SMapEnvironment::Ident(CMwId("Car"));
        data.Browse(true);
        title->CollectionFids.emplace_back(data.GetFidByPath(u"Collections\\Moon.Collection.Kvz"));
        TitlesFolder = &data.GetOrCreateFolderByPath(u"Titles\\");
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Racing.Title.Kvz", *title, TitlesFolder.Get()));
    }
    int CountSkinsOfCar() const // returns -1 if there is no car
    {
        const CGameCtnChapter* const chapter = Game->GlobalCatalog->FindChapterByCollection(CMwId("Moon"));
        // A missing chapter gives -1 just as a missing car does, while a car without skins gives
        // 0.
        const CGameCtnArticle* const car =
            chapter ? chapter->FindArticle(SMapEnvironment::Ident(CMwId("Car"))) : nullptr;
        return car ? int(car->SkinPackDescs.size()) : -1;
    }
    void PutIntoStation(const char* name)
    {
        // Takes the first station without a title, so a second call in the same test fills another
        // station.
        const auto free = std::ranges::find_if(Game->Stations, [](const auto& each) { return !each->HasTitle(); });
        ASSERT_NE(free, Game->Stations.end());
        CMwRoutineOf<bool> loading = Game->InstallTitleInStation(Game->FindTitle(CMwId(name)), *free);
        // The installation is a routine that goes on only when resumed, so it is resumed until it
        // reports its end.
        EXPECT_TRUE(RunUntil([&] { return !loading.Resume(); })) << GetState();
        Game->RefreshStations();
    }
    void Play(const char* name)
    {
        SCOPED_TRACE(name);
        ASSERT_TRUE(Launch(Game->FindTitle(CMwId(name)))) << GetState();
        // Still 1 for the second title, so the skins of the shared car must not add up from one
        // title to the next.
        EXPECT_EQ(CountSkinsOfCar(), 1);
        ASSERT_TRUE(Game->TitleCampaign && Game->TitleCampaign->GetMapCount() == 1);
        ChooseMap(Game->TitleCampaign->GetMapByGlobalIndex(0));
        EXPECT_TRUE(Drive()) << GetState();
        EXPECT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
        // Leaving takes the player back to the start page but doesn't unload the title, so the
        // next launch starts with the previous title still loaded.
        Choose(EMenuResult::LeaveTitle);
    }

    // The test creates the core itself, because no file can hold an object of this class.
    const CMwNodRef<CPackedCore> TitleCore = new CPackedCore;
    // Initialized after the bases, when the data folder of the running program exists, and before
    // the constructor body, which attaches the core to it.
    const CMwNodRef<CSystemFid> CoreFile = &CSystemEngine::s_Instance->GetDataFolder()->AddFid(u"Racing.TitleCore.Kvz");
};

} // namespace

TEST_F(PackedTitles, ArePlayedAlsoWhenAnotherIsRemoved)
{
    Open();
    for (const char* const name : { "Desert", "Oasis" }) PutIntoStation(name);
    const auto isMap = [](const auto& info) { return !info->IsFolder(); };
    EXPECT_TRUE(std::ranges::none_of(MapInfoCache().GetInfos(), isMap)) << "no title is open";
    for (const char* const name : { "Desert", "Oasis" }) Play(name);
    Close();
    // Removed between Close and Open, so the game meets the change at its next start.
    ASSERT_TRUE(std::filesystem::remove(Disk.Host / "user/Packs/Desert.Title.Pack.Kvz"));
    Open();
    EXPECT_FALSE(Game->FindTitle(CMwId("Desert")));
    Play("Oasis");
}

TEST_F(PackedTitles, NameTheirBaseTitleIfItIsMissing)
{
    Open();
    PutIntoStation("Desert");
    Close();
    // Only the file of the base title goes. The pack of "Desert" and Racing.pak stay.
    ASSERT_TRUE(std::filesystem::remove(Disk.Host / "app/GameData/Titles/Racing.Title.Kvz"));
    Open();
    EXPECT_FALSE(Launch(Game->FindTitle(CMwId("Desert"))));
    EXPECT_EQ(GetMessage(), "This title isn't playable.\nIt is based on '$<Racing$>' by $<$>, which you don't have.");
}

// The user has a car at the same path as the car of the title. The user's car is back when the title is gone.
TEST_F(PackedTitles, RestoreTheUsersCarAndSkinsWhenUnloaded)
{
    // Written before Open, so the user's car is there before a title brings its own.
    Disk.Write("user/Blocks/Moon/Car.Kvz", Car);
    Open();
    PutIntoStation("Desert");
    ASSERT_TRUE(Launch(Game->FindTitle(CMwId("Desert")))) << GetState();
    Choose(EMenuResult::LeaveTitle);
    // "Desert" is still loaded at this point, and installing another title has to unload it.
    PutIntoStation("Oasis");
    EXPECT_FALSE(Game->LoadedDrovaTitle);
    // The result would be -1 if the user's car had gone together with the title.
    EXPECT_EQ(CountSkinsOfCar(), 1);
}
