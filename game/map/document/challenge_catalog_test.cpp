/*
 * Checks what a map makes of the catalogue, the pack manager and the files around it: missing
 * models, layouts, vehicles, dependencies, pictures on signs, music and old cut scene triggers.
 * The fixture builds an installation with a one-chapter catalogue and makes it the current game's
 * catalogue, and the tests then put small maps or signs together in memory. Tests about signs save
 * a sign or its descriptor, clear the pack manager's descriptors and read it back, so that the
 * picture has to be found anew. Much of the state is shared through CurrentGame() and
 * CSystemPackManager::s_Instance, so the order of steps within a test matters.
 */
#include "core/log.h"
#include "game/clips/blocks/camera_map.h"
#include "game/clips/clip_group.h"
#include "game/current_game.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/block.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/blocks/block_skin.h"
#include "game/map/catalog/catalog.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/map/object_info.h"
#include "game/user_folders.h"
#include "plug/container/file_zip.h"
#include "plug/sound/sound_multi.h"
#include "system/packs/pack_manager.h"
#include "tests/installation.h"
#include "tests/played_clip.h"
#include "tests/test_classes.h"
#include "tests/write_zip.h"

#include <filesystem>
#include <gtest/gtest.h>

namespace {

// The chapter, the identifiers and the maps must share this collection, or GetChapter finds no
// chapter for the maps.
const CMwId kMoon("Moon");

// A catalogue with the block "Road" and the item "Lamp".
struct MapAndCatalogue : testing::Test {
    MapAndCatalogue()
    {
        Files->OnRegistered();
        // GetChapter rejects a chapter without a collection file. Without this entry, each map
        // would be reported as lacking its collection.
        Chapter->CollectionFid = &Files->GetDataFolder()->AddFid(u"Moon.Collection.Kvz");
        // HasSameLayout leaves out blocks with this Id, so "Grass" plays the part of the ground in
        // these tests.
        Chapter->Header.DefaultZoneBlockId = CMwId("Grass");
        AddArticle("Road", CMwNodRef<CMwNod>(new CGameCtnBlockInfoRoad));
        const CMwNodRef<CGameCtnObjectInfo> lamp = new CGameCtnObjectInfo;
        lamp->ObjectInfoType = EObjectInfoType::Ornament;
        AddArticle("Lamp", CMwNodRef<CMwNod>(lamp.Get()));
        Catalog->Chapters.push_back(Chapter);
        CurrentGame().Catalog = Catalog.Get();
    }

    static SGameCtnIdentifier Ident(const char* name) { return { CMwId(name), kMoon, kMakerId }; }

    void AddArticle(const char* name, const CMwNodRef<CMwNod>& collector)
    {
        // The article refers to its model through a file, so the model is saved first and then
        // looked up by the same path. If saving fails, ASSERT_TRUE leaves just this function, and
        // the constructor goes on without the article.
        const CFastStringInt path = Files.Disk.Path + u"app\\GameData\\" + Widen(name) + u".Kvz";
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(path, *collector));
        const CMwNodRef<CGameCtnArticle> article = new CGameCtnArticle;
        article->Ident = Ident(name);
        article->CollectorFid = Files->GetFidByPath(path);
        Chapter->AddArticleSorted(*article);
    }

    static CMwNodRef<CGameCtnChallenge> NewMap(std::initializer_list<const char*> blocks)
    {
        const CMwNodRef<CGameCtnChallenge> map = new CGameCtnChallenge;
        map->Identifier.Collection = kMoon;
        for (const char* name : blocks) {
            CGameCtnBlock& block = *map->Blocks.emplace_back(new CGameCtnBlock);
            block.Identifier = Ident(name);
            // The block is already in the list, so the size counts it: the first block lies at (1,
            // 1, 5), the second at (2, 1, 5). Maps made from the same names therefore have the
            // same layout.
            block.Coord = { u32(map->Blocks.size()), 1, 5 };
        }
        return map;
    }

    // Saves a model, `item`, that refers to the files `parts`. Returns the names of the files that guests get with a
    // map that has this model.
    std::string ListFilesOf(const CFastStringInt& item, std::initializer_list<CFastStringInt> parts)
    {
        const auto save = [](const CFastStringInt& name, const CMwNodRef<CTestFamily>& nod) {
            EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(u":user:\\" + name + u".Test.Kvz", *nod));
        };
        const CMwNodRef<CTestFamily> whole(new CTestFamily);
        // The parts are saved before the whole, so that each of them has its own file when the
        // model that refers to them is written.
        for (const CFastStringInt& part : parts) save(part, whole->Children.emplace_back(new CTestFamily));
        save(item, whole);
        const CFastString name = ToUtf8(item);
        const CMwNodRef<CGameCtnArticle> article = new CGameCtnArticle;
        // The identifier is the item's path, such as "Blocks\Bench", so a test can name the same
        // model again in another map.
        article->Ident = Ident(name.c_str());
        article->CollectorFid = Files->GetFidByPath(u":user:\\" + item + u".Test.Kvz");
        Chapter->AddArticleSorted(*article);
        std::string names;
        for (const auto& file : NewMap({ name.c_str() })->CollectDependencies().Files)
            names += ToUtf8(file->FileName) + ' ';
        return names;
    }

    // Must stay the first member: members are made in this order and destroyed in reverse, so the
    // installation is there before the chapter and the catalogue, and outlives them.
    CInstallation Files;
    const CMwNodRef<CGameCtnChapter> Chapter = CGameCtnChapter::CreateForCollectionId(kMoon);
    const CMwNodRef<CGameCtnCatalog> Catalog = new CGameCtnCatalog;
};

} // namespace

TEST_F(MapAndCatalogue, MissingModelsAreNamedOnce)
{
    // "Lamp" is an item placed as a block here, and "Road" below is a block placed as an item.
    // Both are in the catalogue, but of the wrong kind for their place.
    const CMwNodRef<CGameCtnChallenge> map = NewMap({ "Road", "Loop", "Loop", "Lamp" });
    for (const char* name : { "Lamp", "Road", "Tree" })
        map->AnchoredObjects.emplace_back(new CGameCtnAnchoredObject)->Identifier = Ident(name);
    // Blocks come first: "Road" is found, "Loop" is missing and listed once, and "Lamp" is no
    // block. Of the items, "Lamp" is found, "Road" is no item, and "Tree" is missing.
    EXPECT_EQ(map->CollectMissingModels(), (std::vector{ Ident("Loop"), Ident("Lamp"), Ident("Road"), Ident("Tree") }));
    // The catalogue has no chapter for this collection, so the result is a single entry that
    // stands for the collection, and no model is looked up.
    map->Identifier.Collection = CMwId("Mars");
    EXPECT_EQ(map->CollectMissingModels()[0].Id.GetText(), "<collection>");
    EXPECT_TRUE(NewMap({ "Road" })->CollectMissingModels().empty());
}

TEST_F(MapAndCatalogue, LayoutsAreComparedWithoutTheGround)
{
    // "Grass" lies at x = 3. If it were not left out, it would raise the count from 2 to 3 and
    // stretch the bounds.
    const auto map = NewMap({ "Road", "Loop" }), same = NewMap({ "Road", "Loop", "Grass" }), other = NewMap({ "Road" });
    EXPECT_TRUE(CGameCtnChallenge::HasSameLayout(*map, *same));
    EXPECT_FALSE(CGameCtnChallenge::HasSameLayout(*map, *other));
    // Moves all blocks from x = 1, 2, 3 to 2, 3, 4. The shape stays the same, but layouts are
    // compared by absolute coordinates, so they must differ now.
    for (const auto& block : same->Blocks) ++block->Coord.x;
    EXPECT_FALSE(CGameCtnChallenge::HasSameLayout(*map, *same));
}

TEST_F(MapAndCatalogue, VehicleOfTheMapOverridesAllDefaults)
{
    const auto map = NewMap({});
    const auto vehicle = [&] { return map->GetEffectiveVehicle().Id.GetText(); };
    // The sources are set from the weakest to the strongest, and the weaker ones stay set. Each
    // check thus shows that the new source overrides those before it.
    Chapter->Header.Vehicle.Id = CMwId("Rover");
    EXPECT_EQ(vehicle(), "Rover");
    // As soon as the map has a loaded collection, the chapter's header is no longer asked.
    map->Collection = new CGameCtnCollection;
    map->Collection->VehicleIdent.Id = CMwId("Buggy");
    EXPECT_EQ(vehicle(), "Buggy");
    CurrentGame().DefaultVehicle.Id = CMwId("Truck");
    EXPECT_EQ(vehicle(), "Truck");
    CurrentGame().DefaultVehicle = {};
    map->VehicleIdentifier.Id = CMwId("Bike");
    EXPECT_EQ(vehicle(), "Bike");
}

TEST_F(MapAndCatalogue, DependenciesAreListedOnce)
{
    const auto pack = [](const char16_t* name) {
        return &CSystemPackManager::s_Instance->GetPackDescForNameAndUrl(name, {});
    };
    const auto map = NewMap({ "Road", "Road" });
    // Both blocks get the same picture and the same parent pack, which the list must name once.
    for (const auto& block : map->Blocks) {
        block->Skin = new CGameCtnBlockSkin;
        block->Skin->PackDesc = pack(u"Skins\\Ad.dds");
        block->Skin->ParentPackDesc = pack(u"Skins\\Ads.zip");
    }
    map->CustomMusicPackDesc = pack(u"Media\\Own.ogg");
    const CMwNodRef<CGameCtnMediaBlockFxCameraMap> picture = new CGameCtnMediaBlockFxCameraMap;
    picture->ImageFile = pack(u"Media\\Cam.png");
    map->ClipIntro = MakeClip(*picture);
    for (u32 i = 0; i < 2; ++i)
        map->AnchoredObjects.emplace_back(new CGameCtnAnchoredObject)->Identifier = Ident("Lamp");
    SGameCtnMapOverrides overrides{ .Mods = { { kMoon, pack(u"Skins\\Snow.zip") } }, .Music = pack(u"Media\\All.ogg") };
    // Keeps the order in which the packs are collected, and cuts off the folder: "Skins\Ad.dds"
    // becomes "Ad.dds".
    const auto list = [&] {
        std::string names;
        for (const auto& dependency : map->CollectDependencies(overrides).Packs)
            names += ToUtf8(dependency->Name.substr(dependency->Name.find(u'\\') + 1)) + ' ';
        return names;
    };
    // The mod for the map's collection is listed, but the music from the overrides is not, as long
    // as the map's own music is not replaced.
    EXPECT_EQ(list(), "Ad.dds Ads.zip Snow.zip Own.ogg Cam.png ");
    overrides.IsMapMusicReplaced = true;
    EXPECT_EQ(list(), "Ad.dds Ads.zip Snow.zip All.ogg Cam.png ");
    // The map has two blocks and two items, yet a single file is listed.
    EXPECT_EQ(map->CollectDependencies().Files.size(), 1u);
}

// An item by another player may name any file, also by a path that leads up and into the user's folder. With such an
// item, guests only get files from the shared folders: Skins, Media, Blocks and WorkBlocks.
TEST_F(MapAndCatalogue, ItemsBringOnlyFilesFromSharedFolders)
{
    const CLogCapture log;
    // The item itself comes first. Of its five parts, those in Blocks and WorkBlocks follow. The
    // parts in Config, in Maps and directly in the user's folder are left out.
    EXPECT_EQ(
        ListFilesOf(u"Blocks\\Bench", { u"Blocks\\Near", u"Config\\Key", u"Maps\\Old", u"WorkBlocks\\Far", u"Key" }),
        "Bench.Test.Kvz Near.Test.Kvz Far.Test.Kvz ");
    NewMap({ "Blocks\\Bench" })->CollectDependencies(); // logs nothing, because each file is logged only once
    // There is one line for each of the three files that were left out: Config\Key, Maps\Old and
    // Key.
    EXPECT_EQ(std::ranges::count(log.Text, '\n'), 3) << log.Text;
}

// An artist may keep items in a folder elsewhere, to which a link leads. Such an item brings along files from its own
// folder, but not from behind other links, because archives by other players may contain links, too.
TEST_F(MapAndCatalogue, ItemsBehindASymlinkBringFilesOfTheirFolder)
{
    // Both folders lie outside the user's folder and are reached through links in user/Blocks. One
    // will hold the item, the other stands for a private folder.
    for (const char* const name : { "Mine", "Photos" }) {
        create_directories(Files.Disk.Host / name);
        create_directories(Files.Disk.Host / "user/Blocks");
        std::filesystem::create_directory_symlink(Files.Disk.Host / name, Files.Disk.Host / "user/Blocks" / name);
    }
    // The item and Leg lie behind the same link, so Leg is listed. Me lies behind another link and
    // is not.
    EXPECT_EQ(ListFilesOf(u"Blocks\\Mine\\Bench", { u"Blocks\\Mine\\Mesh\\Leg", u"Blocks\\Photos\\Me" }),
              "Bench.Test.Kvz Leg.Test.Kvz ");
    // An item that lies behind no link does not open the way to a linked folder either.
    EXPECT_EQ(ListFilesOf(u"Blocks\\Table", { u"Blocks\\Photos\\Me" }), "Table.Test.Kvz ");
}

// The author of a sign has the sign's picture in the user's folder. Other players have the picture in a pack, and the
// author may get the map back from them.
TEST_F(MapAndCatalogue, SignFindsItsPictureInAPackOrTheUserFolder)
{
    CreateUserFolders();
    CSystemPackManager& packs = *CSystemPackManager::s_Instance;
    packs.SetStdFolders(UserFolders());
    CSystemFids& user = *Files->GetUserFolder();
    const std::filesystem::path own = Files.Disk.Host / "user/Skins/Ad.txt", aside = Files.Disk.Host / "Ad.txt";
    Files.Disk.Write("user/Skins/Ad.txt", "ad");
    // The archive holds the picture under the same path and with the same content as the user's
    // own file, so either can stand in for the other.
    Files.Disk.Write("user/Ads.zip", ZipOf({ { "Skins/Ad.txt", "ad" } }));
    // Browsing follows each change on the disk in this test, so that the folder's entries match
    // the files before they are looked up.
    user.Browse(true);
    CMwNodRef<CGameCtnBlockSkin> sign = new CGameCtnBlockSkin;
    sign->PackDesc = &packs.GetPackDescForFid(*user.GetFidByPath(u"Skins\\Ad.txt"));
    CClassicBufferMemory file;
    // Empties the buffer first, because a shorter second save would leave old bytes at the end.
    // Clearing the descriptors afterwards makes load() find the picture from what was saved.
    const auto save = [&] {
        file.Bytes.clear();
        file.SetPosition(0);
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToBuffer(file, *sign));
        packs.ClearPackDescs();
    };
    // Replaces the sign by the one from the buffer. The result is null if the sign cannot be
    // loaded, has no descriptor, or has one without a file.
    const auto load = [&]() -> const CSystemFid* {
        file.SetPosition(0);
        sign = static_cast<CGameCtnBlockSkin*>(CSystemArchiveNod::LoadNodFromBuffer(file).Get());
        return sign && sign->PackDesc ? sign->PackDesc->GetFid() : nullptr;
    };
    save();
    // From here on, the pack alone offers the picture, as for a player who does not have the
    // author's file.
    rename(own, aside);
    user.Browse(true);
    const auto pack = LoadNodRefFromFid<CPlugFileZip>(*user.GetFidByPath(u"Ads.zip"));
    ASSERT_TRUE(pack && pack->Install(&user, false));
    ASSERT_TRUE(load());
    EXPECT_TRUE(sign->PackDesc->GetFid()->HasBytesElsewhere());

    // A host tells the other players which picture the sign shows. The other players have the same pack, and find the
    // picture there.
    CClassicBufferMemory form;
    // Both archives work on the same buffer, which therefore has to be set back to its start
    // between writing and reading.
    CClassicArchive sent(form, CClassicArchive::Writes), received(form, CClassicArchive::Reads);
    CSystemPackManager::ArchivePackDescRef(sent, &sign->PackDesc, false);
    CMwNodRef<CSystemPackDesc> heard;
    // The sign lets go of its descriptor and the manager forgets its own, so that the received one
    // must be found from the bytes.
    sign->PackDesc = nullptr;
    packs.ClearPackDescs();
    form.SetPosition(0);
    CSystemPackManager::ArchivePackDescRef(received, &heard, false);
    EXPECT_TRUE(heard && heard->GetFid());
    sign->PackDesc = heard;

    // Now the way back: the sign is saved with the picture from the pack, then the pack goes and
    // the author's file returns.
    save();
    pack->UninstallAndDeleteFids();
    rename(aside, own);
    user.Browse(true);
    // The result is not needed. The call gives the manager a descriptor for the author's own file
    // before the sign is loaded.
    packs.GetPackDescForFid(*user.GetFidByPath(u"Skins\\Ad.txt"));
    EXPECT_TRUE(load());
}

// A sign on a block must find its picture even after the content of the picture has changed. Copies of the sign, and
// signs in files that are no maps, must find their pictures, too.
TEST_F(MapAndCatalogue, SignFindsItsPictureAfterThePictureChanges)
{
    CreateUserFolders();
    CSystemPackManager& packs = *CSystemPackManager::s_Instance;
    packs.SetStdFolders(UserFolders());
    CSystemFids& user = *Files->GetUserFolder();
    Files.Disk.Write("user/Skins/Ad.tga", "ad");
    user.Browse(true);
    CMwNodRef<CGameCtnBlockSkin> sign = new CGameCtnBlockSkin;
    sign->PackDesc = &packs.GetPackDescForFid(*user.GetFidByPath(u"Skins\\Ad.tga"));
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Blocks\\Sign.kvz", *sign, &user));
    // The sign is already saved, so whatever its file says about the picture's content dates from
    // before this change.
    Files.Disk.Write("user/Skins/Ad.tga", "another ad");
    // Compares pointers: the copy must share the descriptor and not get another one for the same
    // picture.
    EXPECT_EQ(CloneNodViaArchive(*sign)->PackDesc, sign->PackDesc);
    // The file's entry must let go of the sign, and so must the variable below. Otherwise the sign
    // in memory could come back instead of being read from the file.
    sign->Fid->UnlinkNod();
    sign = nullptr;
    packs.ClearPackDescs();
    sign = LoadNodRefFromFid<CGameCtnBlockSkin>(*user.GetFidByPath(u"Blocks\\Sign.kvz"));
    ASSERT_TRUE(sign && sign->PackDesc);
    EXPECT_TRUE(sign->PackDesc->GetFid());
}

TEST_F(MapAndCatalogue, SignFindsItsPictureAfterItsPackIsReplaced)
{
    CreateUserFolders();
    CSystemPackManager& packs = *CSystemPackManager::s_Instance;
    packs.SetStdFolders(UserFolders());
    CSystemFids& user = *Files->GetUserFolder();
    // Keeps the first round's entry alive until the second round has its own. The two entries thus
    // cannot share an address, and the comparison below cannot succeed by chance.
    CMwNodRef<CSystemFid> held;
    // The path stays the same in both rounds, but the content and thus the digest differ.
    for (const char* content : { "old", "new" }) {
        Files.Disk.Write("user/Ads.zip", ZipOf({ { "Skins/Ad.txt", content } }));
        user.Browse(true);
        const auto pack = LoadNodRefFromFid<CPlugFileZip>(*user.GetFidByPath(u"Ads.zip"));
        ASSERT_TRUE(pack && pack->Install(&user, false));
        held = user.GetFidByPath(u"Skins\\Ad.txt");

        CClassicBufferMemory form;
        CClassicArchive sent(form, CClassicArchive::Writes), received(form, CClassicArchive::Reads);
        // This descriptor has a digest and a name but was not made from a file's entry, so the
        // receiver has to find the file in the installed pack.
        CMwNodRef<CSystemPackDesc> sign =
            new CSystemPackDesc(ComputeSha256(content), u"Skins\\Ad.txt", nullptr, nullptr);
        CSystemPackManager::ArchivePackDescRef(sent, &sign, false);
        form.SetPosition(0);
        CSystemPackManager::ArchivePackDescRef(received, &sign, false);
        EXPECT_TRUE(sign && sign->GetFid() == held) << content;
        packs.ClearPackDescs();
        pack->UninstallAndDeleteFids();
    }
}

TEST_F(MapAndCatalogue, RefusedMusicIsNotPlayed)
{
    CurrentGame().PlaceholderMusic = &Files->GetDataFolder()->AddFid(u"Usual.ogg");
    // The two rounds differ in this setting alone, so it must be what decides whether the map gets
    // music.
    for (const bool isRefused : { true, false }) {
        CurrentGame().RefusesCustomData = isRefused;
        const auto map = NewMap({});
        map->CustomMusicPackDesc = &CSystemPackManager::s_Instance->GetPackDescForNameAndUrl(u"Media\\Own.ogg", {});
        map->LoadCustomMusic();
        EXPECT_EQ(bool(map->CustomMusic), !isRefused);
    }
}

TEST_F(MapAndCatalogue, LoadsCustomMusicOnlyWhenItChanges)
{
    CurrentGame().PlaceholderMusic = &Files->GetDataFolder()->AddFid(u"Usual.ogg");
    const auto map = NewMap({});
    const auto load = [&](const char16_t* song) {
        map->CustomMusicPackDesc = song ? &CSystemPackManager::s_Instance->GetPackDescForNameAndUrl(song, {}) : nullptr;
        map->LoadCustomMusic();
        return map->CustomMusic;
    };
    const CMwNodRef<CPlugMusic> first = load(u"Media\\A.ogg");
    ASSERT_TRUE(first);
    // Compares objects: setting the same song again must not make new music, which would start
    // from the beginning.
    EXPECT_EQ(load(u"Media\\A.ogg"), first) << "it plays on";
    // The first music is still held here, so new music cannot have its address by chance.
    const CMwNodRef<CPlugMusic> second = load(u"Media\\B.ogg");
    EXPECT_TRUE(second && second != first);
    EXPECT_FALSE(load(nullptr));
}

// The triggers of cut scenes move when the blocks of an old map are moved.
TEST_F(MapAndCatalogue, CutSceneTriggersOfOldMapsAreShifted)
{
    const CMwNodRef<CGameCtnChallenge> map = NewMap({});
    map->Identifier.Collection = CMwId("Vorrit");
    map->Size = { 32, 32, 32 };
    map->ClipGroupInGame = new CGameCtnMediaClipGroup;
    map->ClipGroupInGame->AddClip(new CGameCtnMediaClip);
    // Adding a clip also adds its trigger, so there is a first trigger to set.
    map->ClipGroupInGame->Triggers[0].Coords = { { 5, 3, 5 } };
    // Called directly, as no file is read here. The trigger moves from 5 to 5 + 2 = 7 in x and z,
    // and from 3 to 3 + 1 + 1 = 5 in height.
    map->OnArchiveRead();
    // The content of this old map moves by (2, 1, 2), because its environment has grown, and then up by one more level.
    EXPECT_EQ(map->ClipGroupInGame->Triggers[0].Coords[0], (GmNat3{ 7, 5, 7 }));
}
