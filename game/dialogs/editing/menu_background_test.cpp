/*
 * Checks how the menu background pairs files, takes turns among pictures, counts hiding, plays a
 * map and speeds up between pages. The fixture writes tiny pictures to the test's disk and reaches
 * the background through the menus. Tests then change its settings and look at the label's bitmap
 * or at the application's map and viewer.
 */
#include "control/label.h"
#include "game/application/maps/map_start.h"
#include "game/clips/blocks/time.h"
#include "game/clips/clip_viewer.h"
#include "game/dialogs/editing/menu_background.h"
#include "game/replays/replay_record.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_tga.h"
#include "system/engine.h"
#include "tests/fixtures.h"
#include "tests/game_menus.h"
#include "tests/played_clip.h"
#include "tests/staged_map.h"

namespace {

struct MenuBackground : testing::Test, SGameMenus {
    // Writes TGA data whatever the extension, so a ".bik" made here is a film by name only.
    void AddPicture(const std::string& name, u8 color)
    {
        const CMwNodRef<CPlugFileTga> picture = new CPlugFileTga;
        // One pixel of four components takes four bytes, all of them `color`.
        picture->SetPixels({ .Format = EPlugImgFormat::Bgra, .NbComp = 4, .Width = 1, .Height = 1 },
                           std::vector<u8>(4, color));
        CClassicBufferMemory file;
        ASSERT_TRUE(picture->WriteToBuffer(file));
        Disk.Write("user/Backgrounds/" + name, { reinterpret_cast<const char*>(file.Bytes.data()), file.Bytes.size() });
    }
    CSystemFids& GetFolder()
    {
        CSystemFids& folder = CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFolderByPath(u"Backgrounds\\");
        // The folder is browsed on each call, so a test adds its pictures before it calls this.
        folder.Browse(true);
        return folder;
    }
    // The base class SGameMenus is constructed before this member, so `Menus` can be used here.
    CMenuBackground& Background = Menus->Part<CMenuBackground>();
};

} // namespace

TEST_F(MenuBackground, AnIntroBelongsToThePictureOfItsName)
{
    for (const char* name : { "Dawn.tga", "IntroDawn.bik", "introsea.bik" }) AddPicture(name, 1);
    const auto pairs = CMenuBackground::PairFiles(GetFolder());
    // Three files make two pairs, sorted by the keys "dawn" and "sea". The lower case of
    // "introsea" does not matter, and its pair has no picture.
    ASSERT_EQ(pairs.size(), 2u);
    EXPECT_EQ(pairs[0].Loop->FileName, u"Dawn.tga");
    EXPECT_EQ(pairs[0].Intro->FileName, u"IntroDawn.bik");
    EXPECT_FALSE(pairs[1].Loop);
}

TEST_F(MenuBackground, PicturesTakeTurns)
{
    Menus->Menus = NewMenu("FrameTemplate: Label QuadBg");
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    const CMwNodRef<CPlugFileImg> ofMenus = new CPlugFileTga;
    // This image stands for the one from the menus' file. Update saves it, and the last check
    // expects it back.
    bitmap->SetImage(ofMenus);
    static_cast<CControlLabel*>(FindControlByName(Menus->FindPage("FrameTemplate"), "QuadBg"))->Bitmap = bitmap;
    for (const char* name : { "Dawn.tga", "Noon.tga", "Dusk.bik" })
        AddPicture(name, 1); // "Dusk.bik" is a film, which nothing here can decode
    Background.SetFolder(&GetFolder());
    CMwNodRef<CPlugFileImg> former;
    // Each round stops and starts the background. After "Dawn", the candidates are "Noon" and
    // "Dusk"; if "Dusk" is drawn it fails to load, and "Noon" follows before "Dawn" could return.
    for (int i = 0; i < 10; ++i) {
        Background.SetEnabled(true);
        ASSERT_TRUE(bitmap->Image);
        EXPECT_NE(bitmap->Image, former);
        // Holding a reference keeps the old image alive, so a new one cannot have the same address
        // and pass for it.
        former = bitmap->Image;
        Background.SetEnabled(false);
    }
    // Each call that hides the background needs a call that shows it again. A call that shows it while it is not hidden
    // changes nothing.
    Background.SetEnabled(true);
    // The count goes 0, 1, 2, 1, so one more false is needed to show the background.
    for (const bool isHidden : { false, true, true, false }) Background.HideOrUndoHide(isHidden);
    former = bitmap->Image;
    Background.Update();
    EXPECT_EQ(bitmap->Image, former) << "it is hidden";
    Background.HideOrUndoHide(false);
    EXPECT_NE(bitmap->Image, former);

    CSystemFid* const noon = GetFolder().GetOrCreateFidByPath(u"Noon.tga");
    // A single picture is shown again although it was also the last one, because there is no other
    // to take. In the second round SetPicture finds the same file and returns at once.
    for (int i = 0; i < 2; ++i) {
        Background.SetPicture(noon); // as for a title that has a picture for its menus
        EXPECT_EQ(bitmap->Image->Fid->FileName, noon->FileName);
        Background.SetEnabled(false);
        Background.SetEnabled(true);
    }
    Background.SetPicture(nullptr);
    // With neither picture nor folder there are no pairs, so the image of the menus returns.
    Background.SetFolder(nullptr); // as for a title that has neither
    EXPECT_EQ(bitmap->Image, ofMenus);
}

// A title may show a map in place of pictures, with a replay.
TEST_F(MenuBackground, AMapPlaysItsIntroUntilAnotherOneStarts)
{
    const SStagedEnvironment environment;
    Game->GlobalCatalog->Chapters.push_back(environment.Chapter);
    const CMwNodRef<CGameCtnChallenge> behind = environment.NewMap(), played = environment.NewMap();
    const CMwNodRef<CGameCtnMediaBlockTime> block = new CGameCtnMediaBlockTime;
    block->OnCreate();
    behind->ClipIntro = MakeClip(*block);
    Menus->Background = &Background;
    Background.SetMap(behind);
    EXPECT_FALSE(Game->GetChallenge()) << "nobody sees the menus yet";
    // The second round shows that the map comes back after another map was started and unloaded.
    for (int i = 0; i < 2; ++i) {
        Menus->ShowPageFrame(Menus->FindPage("FrameMain"));
        ASSERT_EQ(Game->GetChallenge(), behind);
        // The rounds use different pages, because a page equal to the last one starts no warp.
        Menus->CurrentPage = i == 0 ? EMenuPage::Profile : EMenuPage::PlayerPage; // the player has gone to another page
        Menus->ShowPageFrame(Menus->FindPage("FrameMain"));
        Frames(20);
        Background.Update();
        // The speed is at least 5.5 from 0.05 s to 1.05 s after the change of page, and the frames
        // above let the time pass.
        EXPECT_GT(Member<float>(*Game->ClipViewer, "PlaySpeed"), 5);

        CMwRoutine start = StartChallengeMinimal(*Game, played, false);
        while (start.Resume()) Frame();
        EXPECT_EQ(Game->GetChallenge(), played);
        EXPECT_FALSE(Game->ClipViewer);
        Game->UnloadChallenge();
    }
    Menus->ShowPageFrame(Menus->FindPage("FrameMain"));
    const CMwNodRef<CGameCtnReplayRecord> replay = new CGameCtnReplayRecord;
    replay->Clip = new CGameCtnMediaClip;
    replay->Clip->Name = u"Film";
    // The map is the same, but a different replay is enough to start anew, now with the replay's
    // clip in place of the intro.
    Background.SetMap(behind, replay);
    const auto getFilm = [&] { return Member<CMwNodRef<CGameCtnMediaClip>>(*Game->ClipViewer, "Clip"); };
    EXPECT_EQ(getFilm()->Name, u"Film");
    const CMwNodRef<CGameCtnReplayRecord> run = new CGameCtnReplayRecord; // a replay that nobody has made a film of
    const CMwNodRef<CGameCtnGhost> car = new CGameCtnGhost;
    car->EditSamples().Period = 100;
    for (u32 i = 0; i < 20; ++i) car->EditSamples().Add(std::vector<u8>(40));
    run->Ghosts = { car };
    Background.SetMap(behind, run);
    ASSERT_TRUE(getFilm());
    // The clip made for a replay without one contains its ghost.
    EXPECT_EQ(getFilm()->GetGhosts().size(), 1u);
    Game->CloseMenus();
    EXPECT_FALSE(Game->GetChallenge() || Game->GameScene);
}

TEST_F(MenuBackground, TheViewFliesFasterBetweenPages)
{
    // Halfway up, at the top, halfway down, at the end of the fall (0.3 + 1.5 s), and long after
    // it.
    for (const auto& [seconds, speed] : { std::pair(0.05f, 5.5f), std::pair(0.2f, 10.f), std::pair(1.05f, 5.5f),
                                          std::pair(1.8f, 1.f), std::pair(100.f, 1.f) })
        EXPECT_NEAR(CMenuBackground::GetWarpSpeed(seconds), speed, 0.001f) << seconds;
}
