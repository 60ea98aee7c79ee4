// From the start page into a title and back, by keyboard.
#include "core/class_registry.h"
#include "core/log.h"
#include "game/application/drova_sphere.h"
#include "game/flow/titles/stations.h"
#include "game/menu_pages/platform/start_page.h"
#include "game/profile/profile.h"
#include "game/resources.h"
#include "tests/application.h"
#include "tests/menus.h"

#include <gtest/gtest.h>

// Starts the whole game with two saved titles and a bare set of menu frames, puts one title into a
// station of the profile, and then enters and leaves it twice with Return and Escape. The helpers
// run the program frame by frame and tell the page by the name of the current frame.
TEST(StartPageInTheGame, LeadsIntoATitleAndBack)
{
    SGameProgram program;
    const CLogCapture lines;
    program.Disk.Write("user/Media/Drovalinks/Home.xml", "<drovalink/>");
    CSystemFids& folder = CSystemEngine::s_Instance->GetDataFolder()->GetOrCreateFolderByPath(u"Titles\\");
    // Only "Oasis" gets a station below. "Desert" is there so that the name check can tell a wrong
    // title.
    for (const char16_t* name : { u"Desert", u"Oasis" }) {
        const CMwNodRef<CGameDrovaTitle> title = new CGameDrovaTitle;
        title->Id = CMwId(ToUtf8(name));
        title->Name = name;
        title->MenuMainDrovalinkUrl = "file://Media/Drovalinks/Home.xml";
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(CFastStringInt(name) + u".Title.Kvz", *title, &folder));
    }
    const auto game = CMwNodRef(static_cast<CGameDrovaSphere*>(CreateNodByClassId(0x03013000)));
    program.SetDevicesAndConfig(*game);
    game->CommandLine.Options.push_back({ "/profile", u"Ann" });
    // The folder, the resources and the menus are all set before Start, which runs the game with
    // them.
    game->DrovaTitlesFolder = &folder;
    game->CoverFlowDesc = new CGameCoverFlowDesc;
    game->SetResources(new CGameResources);
    CGameCtnMenus& menus = *game->Menus;
    menus.Menus = NewMenu(R"(FrameMain: Button CardBack
        FrameMenuCustom: Frame FrameDrovalinkPageContainer
        FrameDrovaSphereMain: Button ButtonBack)");
    menus.Dialogs = NewMenu("");
    menus.SystemDialogs = NewMenu("");
    game->BasicDialogs->Dialogs = NewMenu(R"(FrameMessage: Label LabelMessage, Button ButtonOk
        FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo)");
    game->Start();

    // Gives an empty name while the menus are hidden or have no current frame, so waitFor goes on
    // waiting.
    const auto getPage = [&]() -> CFastString {
        CGameMenuFrame* const frame = menus.Menus->GetCurrentFrame();
        return menus.Menus->IsDisplayed && frame ? frame->GetIdName() : "";
    };
    // Waits at most 3000 frames, then runs 10 more and looks again, so a page that shows only in
    // passing doesn't count.
    const auto waitFor = [&](const char* page) {
        for (u32 i = 0; i < 3000 && getPage() != page; ++i) program.Frame();
        program.Frames(10);
        return getPage() == page;
    };
    // One press takes 6 frames: 3 with the key down and 3 after its release.
    const auto press = [&](SDL_Scancode key) {
        for (const bool isDown : { true, false }) program.Key(key, isDown), program.Frames(3);
    };
    ASSERT_TRUE(waitFor("FrameDrovaSphereMain")) << lines.Text << getPage();
    // The station goes into the profile first, RefreshStations then brings it into the game, and
    // RefillScene into the page that is already open.
    game->Game.Profile->Get<CGamePlayerProfileChunk_DrovaSphereStations>()->AddOrUpdateStation(7, 0, CMwId("Oasis"), {},
                                                                                               0);
    game->RefreshStations();
    auto& page = menus.Part<CStartPage>();
    page.RefillScene();
    // The second round enters "Oasis" while it is still loaded, so its menu has to come back
    // without a change of title.
    for (u32 round = 0; round < 2; ++round) {
        const CMwNodRef<CGameStation> station = FindStation(*game, CMwId("Oasis"));
        CPlatformScene& scene = *page.GetScene();
        // Return acts on the focused item, so the station is focused anew in each round.
        scene.MenuScene.FocusGroup(scene.GetStations(), scene.GetStations()->FindItemByNode(station.Get()));
        press(SDL_SCANCODE_RETURN);
        ASSERT_TRUE(waitFor("FrameMenuCustom")) << lines.Text << getPage();
        EXPECT_EQ(game->LoadedDrovaTitle->Name, u"Oasis");
        press(SDL_SCANCODE_ESCAPE);
        ASSERT_TRUE(waitFor("FrameDrovaSphereMain")) << lines.Text << getPage();
    }
    game->Shutdown();
}
