/*
 * Checks how files in the user's folder become media that can be chosen: which are listed, which
 * are refused, and which skins and music reach articles and chapters. The tests write files to the
 * disk of a test program, run a scan or an Add function on the application, and then compare the
 * lists. Most files hold just "-", because listing goes by path and extension. Menu music has to
 * be loaded, so it needs real sound files.
 */
#include "game/application/content/media.h"

#include "game/application/avatars.h"
#include "game/application/content/skins.h"
#include "game/application/ctn_app.h"
#include "game/application/menu_sounds.h"
#include "game/map/catalog/catalog.h"
#include "game/map/object_info.h"
#include "game/players/avatar.h"
#include "game/players/player_services.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/profile.h"
#include "game/user_folders.h"
#include "plug/container/file_zip.h"
#include "plug/skin/game_skin.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/sound_multi.h"
#include "system/archive_nod.h"
#include "system/config/config.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"
#include "tests/application.h"
#include "tests/write_zip.h"

#include <gtest/gtest.h>

namespace {

// Program is declared before App, so it is built first and destroyed last. Both exist when the
// constructor's body runs, which uses the pack manager's instance.
struct UserMedia : testing::Test {
    UserMedia() { CSystemPackManager::s_Instance->SetStdFolders(UserFolders()); }

    // Takes a path with "/" below the user folder and returns the file's node. Writing the same
    // path again replaces the content, which the tests of duplicates and of changed pictures rely
    // on.
    CSystemFid& Write(const std::string& path, const std::string& content = "-")
    {
        Program.Disk.Write("user/" + path, content);
        return *CSystemEngine::s_Instance->GetUserFolder()->GetFidByPath(ToFolderPath(path));
    }
    // Write puts the file in place, and SaveAsWav then replaces its content with a sound that can
    // be loaded.
    void WriteMusic(const std::string& path)
    {
        Write(path);
        CPlugFileSndGen().SaveAsWav(Program.Disk.Path + u"user\\" + ToFolderPath(path));
    }
    static CFastStringInt ToFolderPath(const std::string& path)
    {
        CFastStringInt result = Widen(path);
        std::ranges::replace(result, u'/', u'\\');
        return result;
    }

    // An article that wears the skins of a folder.
    CGameCtnArticle& AddArticle(const char* collection, const char* name, const char* skinFolder)
    {
        CGameCtnCatalog& catalog = *App->GlobalCatalog;
        // Articles of the same collection share one chapter, so it is created only for the first
        // of them.
        if (!catalog.FindChapterByCollection(CMwId(collection)))
            catalog.Chapters.push_back(CGameCtnChapter::CreateForCollectionId(CMwId(collection)));
        const auto article = CGameCtnArticle::CreateFromIdent(nullptr, { CMwId(name), CMwId(collection), {} }, "");
        article->GameSkin = new CPlugGameSkin;
        article->GameSkin->DirName = skinFolder;
        article->GameSkin->CustomizableClassIds = { ClassIdOf<CPlugFileImg> };
        // This is EXPECT_TRUE because ASSERT_TRUE cannot be used in a function that returns a
        // value. The catalogue must take the article, as the local reference ends here while the
        // caller goes on using the result.
        EXPECT_TRUE(catalog.AddArticle(*article));
        return *article;
    }
    static std::string SkinsOf(const CGameCtnArticle& article)
    {
        // Each name is followed by a space, also the last one, and the order is that of the
        // article's list. The expected strings therefore check the order too.
        std::string names;
        for (const auto& skin : article.SkinPackDescs) names += ToUtf8(PathGetFileName(skin->Name)) + " ";
        return names;
    }

    SGameProgram Program;
    const CMwNodRef<CGameCtnApp> App = new CGameCtnApp;
};

} // namespace

TEST_F(UserMedia, LargeAndDuplicateAvatarsAreRefused)
{
    CFastStringInt error;
    EXPECT_TRUE(AddAvatar(*App, { Write("Skins/Avatars/A.tga", std::string(200000, 'a')) }, &error));
    // One byte more than the limit, while the file above has exactly the largest size allowed.
    EXPECT_FALSE(AddAvatar(*App, { Write("Skins/Avatars/B.tga", std::string(200001, 'b')) }, &error));
    EXPECT_EQ(error, u"File too large for an avatar (195 Kb max)");
    // The path is the same as before, so this leads to the entry that is already listed.
    EXPECT_FALSE(AddAvatar(*App, { Write("Skins/Avatars/A.tga", std::string(200000, 'a')) }, &error));
    EXPECT_EQ(error, u"Duplicate avatar");
    // B.tga is still on the disk, so the scan meets it again and must refuse it by its size as
    // well.
    ScanAvatars(*App);
    ASSERT_EQ(App->AvatarFids.Get().size(), 1u);
    EXPECT_EQ(App->AvatarFids.Get()[0]->Name, u"Skins\\Avatars\\A.tga");
}

// Other players refuse a picture that does not have the checksum that they were told.
TEST_F(UserMedia, AnAvatarThatWasPaintedAnewHasItsNewChecksum)
{
    ASSERT_TRUE(AddAvatar(*App, { Write("Skins/Avatars/A.tga", "old") }, nullptr));
    Write("Skins/Avatars/A.tga", "new");
    // "old" and "new" are equally long, and both writes may fall within one tick of the file
    // system's clock. A time one hour ahead makes sure that the change can be noticed.
    std::filesystem::last_write_time(Program.Disk.Host / "user/Skins/Avatars/A.tga",
                                     std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
    EXPECT_EQ(CreateAvatar(*App, 0)->GetSkin().Checksum, ComputeSha256("new"));
}

TEST_F(UserMedia, AvatarsOfPlayersAreFoundByUrl)
{
    // Stands in for an application that knows the avatar of one player, "ada".
    struct CServedApp : CGameCtnApp {
        const CGameAvatar* FindAvatarOfPlayer(const CFastString& login) const override
        {
            return login == "ada" ? Avatar.Get() : nullptr;
        }
        CMwNodRef<CGameAvatar> Avatar;
    };
    const CMwNodRef<CServedApp> app = new CServedApp;
    CSystemPackManager& packs = *CSystemPackManager::s_Instance;
    CSystemPackDesc& picture = packs.GetPackDescForFid(Write("Skins/Avatars/Ada.tga"));
    app->Avatar = CGameAvatar::CreateFromPack(&picture);
    const auto find = [&](const char* url) { return packs.GetPackDescForUrl(url, ""); };
    // Upper and lower case make no difference in "FILE" and "avatars".
    EXPECT_EQ(find("FILE://avatars/ada/default"), &picture);
    // These addresses have, in turn, an unknown player, another last part, no player, nothing
    // after the folder, and another folder.
    for (const char* url : { "file://Avatars/bob/default", "file://Avatars/ada/other", "file://Avatars/default",
                             "file://Avatars/", "file://Flags/ada/default" })
        EXPECT_NE(find(url), &picture) << url;

    // A player who wants no pictures of other players sees them nowhere.
    const CMwNodRef<CGamePlayerProfile> profile = new CGamePlayerProfile;
    profile->Init();
    const CMwNodRef<CSystemConfig> config = new CSystemConfig;
    app->SetConfig(config.Get());
    app->Game.Profile = profile.Get();
    // The setting is switched off and then on for the same address, so an answer remembered from
    // the first round would fail the second.
    for (const bool isWanted : { false, true }) {
        profile->GetGameSettings().EnableAvatars = isWanted;
        EXPECT_EQ(find("file://Avatars/ada/default") == &picture, isWanted);
        EXPECT_EQ(g_PlayerServices.ShowsAvatars(), isWanted);
    }
}

TEST_F(UserMedia, AreListedOnce)
{
    CSystemFid& song = Write("Media/Musics/Song.ogg");
    Write("Media/Musics/Song.ogg.loc", "http://example.org/Song.ogg");
    Write("Media/Musics/Far.ogg.loc", "http://example.org/Far.ogg");
    Write("Media/Images/Sky.tga");
    Write("Media/Images/Notes.txt");
    ScanUserMedia(*App);
    // The two are Song.ogg and Far.ogg, which has only an address so far. Song.ogg.loc is no third
    // one, because its own file is present.
    ASSERT_EQ(App->MusicFids.Get().size(), 2u);
    const CSystemPackDesc& found = *App->MusicFids.Get()[1];
    EXPECT_EQ(found.GetFid(), &song);
    EXPECT_EQ(found.Url, "http://example.org/Song.ogg");
    EXPECT_TRUE(found.AutoUpdate);
    EXPECT_EQ(App->ImageFids.Get().size(), 1u);

    CFastStringInt error;
    EXPECT_FALSE(AddMusic(*App, { song }, &error));
    EXPECT_EQ(error, u"Duplicate music");
    // The third value is SucceedsIfListed: the call succeeds, but the list does not grow.
    EXPECT_TRUE(AddMusic(*App, { song, nullptr, true }, &error));
    EXPECT_EQ(App->MusicFids.Get().size(), 2u);
}

// The test still holds a file of the pack while the pack is uninstalled, as other code may do.
TEST_F(UserMedia, DisappearWhenTheirPackIsUninstalled)
{
    const auto pack = LoadNodRefFromFid<CPlugFileZip>(Write("a.zip", ZipOf({ { "Media/Musics/Song.ogg", "-" } })));
    CSystemFids* const user = CSystemEngine::s_Instance->GetUserFolder();
    ASSERT_TRUE(pack && pack->Install(user, false));
    ScanUserMedia(*App);
    EXPECT_EQ(App->MusicFids.Get().size(), 1u);
    // This reference keeps the node alive after the pack is gone, so the second scan cannot rely
    // on the node having been destroyed.
    const CMwNodRef<CSystemFid> song = user->GetFidByPath(u"Media\\Musics\\Song.ogg");
    pack->UninstallAndDeleteFids();
    ScanUserMedia(*App);
    EXPECT_TRUE(App->MusicFids.Get().empty());
}

TEST_F(UserMedia, MenusPlayTheMusicOfTheMenuFolder)
{
    WriteMusic("Media/Musics/Menu/A.wav");
    WriteMusic("Media/Musics/Menu/B.wav");
    ScanUserMedia(*App);
    const auto& list = App->Sounds->SlotThreeList;
    EXPECT_EQ(list.Musics.size(), 2u);
    // The position is random, so only its range is checked. The cast turns a negative position
    // into a huge number, which fails too.
    EXPECT_LT(u32(list.Position), 2u);
}

TEST_F(UserMedia, ArticlesGetTheSkinsOfTheirFolder)
{
    App->VehicleCollection = CMwId("Vehicles");
    // The folders are spelled with either slash, with or without one at the end, and in different
    // case. Lamp in "Tharn" and Lamp in "Moon" name the same folder, while Bad leads out of the
    // skins' folder and must get nothing.
    CGameCtnArticle& car = AddArticle("Vehicles", "Car", "Vehicles/Car");
    CGameCtnArticle& sign = AddArticle("Tharn", "Sign", "Orvast\\Signs\\");
    CGameCtnArticle& elsewhere = AddArticle("Tharn", "Lamp", "Any\\Lamps\\");
    CGameCtnArticle& same = AddArticle("Moon", "Lamp", "any\\lamps");
    CGameCtnArticle& bad = AddArticle("Moon", "Bad", "..\\..\\Bad");
    Write("Skins/Vehicles/Car/Red.zip");
    Write("Skins/Vehicles/Car/Blue.tga.loc", "http://example.org/Blue.tga");
    Write("Skins/Vehicles/Car/Notes.txt");
    // Stop.tga lies one folder deeper and is still found. Here.tga has both a file and an address
    // but must appear once.
    Write("Skins/Orvast/Signs/Deep/Stop.tga");
    Write("Skins/Orvast/Signs/Go.tga.loc", "http://example.org/Go.tga");
    Write("Skins/Orvast/Signs/Here.tga.loc", "http://example.org/Here.tga");
    Write("Skins/Orvast/Signs/Here.tga");
    Write("Skins/Any/Lamps/Bright.tga");
    ScanSkinsAndMusics(*App);
    EXPECT_EQ(SkinsOf(car), "Red.zip ") << "vehicles take no skins that are elsewhere";
    EXPECT_EQ(SkinsOf(sign), "Go.tga Here.tga Stop.tga ");
    EXPECT_EQ(SkinsOf(elsewhere), "Bright.tga ");
    EXPECT_EQ(SkinsOf(same), "Bright.tga ");
    EXPECT_EQ(SkinsOf(bad), "");

    // Skins also come from the article's alternative folder.
    same.GameSkin->DirNameAlt = "Shared";
    Write("Skins/Shared/Old.tga");
    ScanSkinsAndMusics(*App);
    EXPECT_EQ(SkinsOf(same), "Bright.tga Old.tga ");
    // Removes Old.tga from the article but not from the disk, so RefreshSkins finds it again.
    same.RemoveSkin(*same.SkinPackDescs[1]);
    RefreshSkins(*App, same);
    EXPECT_EQ(SkinsOf(same), "Bright.tga Old.tga ");
    // Takes Old.tga out for good by also clearing the alternative folder, so that the checks below
    // start from Bright.tga alone.
    same.RemoveSkin(*same.SkinPackDescs[1]);
    same.GameSkin->DirNameAlt.clear();

    // The folder in which a skin's file lies decides which items get the skin, even if the file is known under a name
    // in another folder.
    CSystemFid& soft = Write("Skins/Any/Lamps/Soft.tga");
    CSystemPackDesc& named = *CSystemPackManager::s_Instance->GetOrCreatePackDesc({ 7 }, u"Elsewhere.tga");
    named.SetFid(&soft);
    EXPECT_TRUE(InstallSkinFile(*App, soft));
    EXPECT_EQ(SkinsOf(same), "Bright.tga Elsewhere.tga ");

    // InstallSkinFile adds no skin for an image that advertisements may replace (kAdImage).
    CSystemFid& dark = Write("Skins/Any/Lamps/Dark.tga");
    CSystemPackDesc& desc = CSystemPackManager::s_Instance->GetPackDescForFid(dark);
    desc.SetChecksum(CSystemPackDesc::kAdImage);
    // The call reports success although the article gets no skin.
    EXPECT_TRUE(InstallSkinFile(*App, dark, &desc));
    EXPECT_EQ(SkinsOf(same).find("Dark"), std::string::npos);
}

TEST_F(UserMedia, ChaptersHaveMusicForTheTimeOfDay)
{
    const CMwNodRef<CGameCtnChapter> chapter = CGameCtnChapter::CreateForCollectionId(CMwId("Vorrit"));
    const CMwNodRef<CSystemFid> collection = new CSystemFid;
    chapter->CollectionFid = collection.Get();
    App->GlobalCatalog->Chapters.push_back(chapter);
    // The music lies below "Night" in a further folder and still counts as night music for races.
    WriteMusic("Media/Musics/Vorrit/Race/Night/Deep/x.wav");
    ScanSkinsAndMusics(*App);
    EXPECT_TRUE(chapter->PickMusic(CGameCtnChapter::RaceMusic, u"Night"));
    EXPECT_FALSE(chapter->PickMusic(CGameCtnChapter::RaceMusic, u"Day"));
    EXPECT_FALSE(chapter->PickMusic(CGameCtnChapter::EditorMusic, u"Night"));
    // Nothing above wrote to this folder, so the scan itself must have created it.
    EXPECT_TRUE(std::filesystem::is_directory(Program.Disk.Host / "user/Media/Musics/Vorrit/Replay/Sunset"));
}

// Needs no fixture, because these functions only compare strings.
TEST(MediaFiles, AreRecognisedByTheirWholeExtension)
{
    EXPECT_TRUE(IsMediaFileExtension(u".JPG"));
    EXPECT_FALSE(IsMediaFileExtension(u".jpgx"));
    EXPECT_FALSE(IsMediaFileExtension(u""));
    EXPECT_TRUE(IsZipExtension(u".Zip"));
}
