/*
 * Starts the whole program on a small folder of titles and checks where the start leads: to a
 * title's page, to the first page or to the end. Each test first fills the folder and the command
 * line, because Start reads both, and then lets frames pass until the expected page, message or
 * end is there. Messages wait for their button, so tests press it themselves through OnAction. Log
 * lines are captured and printed when a wait fails.
 */
#include "control/label.h"
#include "control/lookup.h"
#include "core/class_registry.h"
#include "core/log.h"
#include "game/application/drova_sphere.h"
#include "game/application/profiles/profiles.h"
#include "game/flow/titles/known_titles.h"
#include "game/profile/profile.h"
#include "tests/application.h"
#include "tests/menus.h"

#include <gtest/gtest.h>

namespace {

// The program as a player has it, with a folder for titles.
struct Platform : testing::Test, SGameProgram {
    Platform()
    {
        SetDevicesAndConfig(*Game);
        // The end of the program only sets a flag here, so the test process lives on and can look
        // at the state afterwards.
        Game->TerminateTarget = { *HasEnded, &CFlag::Set };
        Game->CommandLine.Options.push_back({ "/profile", u"Ann" });
        Game->DrovaTitlesFolder = &Titles;
        Game->Menus->Menus = NewMenu("FrameMain: Button CardBack\nFrameMenuCustom: Frame FrameDrovalinkPageContainer");
        Game->Menus->Dialogs = NewMenu("");
        Game->Menus->SystemDialogs = NewMenu("");
        Game->BasicDialogs->Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk");
    }
    ~Platform() override { Game->Shutdown(); }

    // Runs at most `frames` frames and asks isDone before each one. It asks once more at the end,
    // so a condition that the last frame fulfils still counts, and isDone may be called again
    // after it was true.
    template <class F> bool RunUntil(F isDone, u32 frames = 3000)
    {
        while (frames-- > 0 && !isDone()) Frame();
        return isDone();
    }
    CFastString GetPage() const
    {
        const CMwNodRef<CGameMenu>& menu = Game->Menus->Menus;
        return menu->IsDisplayed && menu->GetCurrentFrame() ? menu->GetCurrentFrame()->GetIdName() : "";
    }
    // A title with an empty page counts as not playable when it is launched, which the test of a
    // failing title uses.
    void AddTitle(const char* name, const char* page = "")
    {
        const CMwNodRef<CGameDrovaTitle> title = new CGameDrovaTitle;
        title->Id = CMwId(name);
        title->Name = Widen(name);
        title->MenuMainDrovalinkUrl = page;
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(Widen(name) + u".Title.Kvz", *title, &Titles));
    }

    struct CFlag : CMwNod {
        void Set() { IsSet = true; }
        bool IsSet = false;
    };
    const CMwNodRef<CFlag> HasEnded = new CFlag;
    const CLogCapture Lines;
    CSystemFids& Titles = CSystemEngine::s_Instance->GetDataFolder()->GetOrCreateFolderByPath(u"Titles\\");
    const CMwNodRef<CGameDrovaSphere> Game = static_cast<CGameDrovaSphere*>(CreateNodByClassId(0x03013000));
};

} // namespace

TEST_F(Platform, LoadsTheOnlyTitleAndShowsItsPage)
{
    AddTitle("Oasis", "file://Oasis.xml");
    Game->Start();
    ASSERT_TRUE(RunUntil([&] { return GetPage() == "FrameMenuCustom"; })) << Lines.Text << GetPage();
    ASSERT_TRUE(Game->LoadedDrovaTitle);
    EXPECT_EQ(Game->LoadedDrovaTitle->Name, u"Oasis");
    EXPECT_EQ(Game->Game.Title.Nod(), Game->LoadedDrovaTitle.Nod());

    Game->Menus->MenuResult = EMenuResult::Quit;
    ASSERT_TRUE(RunUntil([&] { return HasEnded->IsSet; })) << Lines.Text;
    // The packs and the title are checked only after Shutdown, which unloads them.
    Game->Shutdown();
    EXPECT_FALSE(Game->LoadedDrovaTitle || Game->Game.Title);
    EXPECT_TRUE(Game->Packs.Get().empty());
}

// If the only title cannot be played, the first page opens. From there, the player can get to the pack editor, and mend
// an own title.
TEST_F(Platform, AnOnlyTitleThatFailsLeadsToTheFirstPage)
{
    AddTitle("Oasis");
    Game->Start();
    const auto getFrame = [&] { return Game->BasicDialogs->Dialogs->GetCurrentFrame(); };
    ASSERT_TRUE(RunUntil([&] {
        const auto* const label = getFrame() ? FindNamed<CControlLabel>(getFrame(), "LabelMessage") : nullptr;
        return label && label->GetText() == u"This title isn't playable.";
    })) << Lines.Text;
    FindControlByName(getFrame(), "ButtonOk")->OnAction();
    ASSERT_TRUE(RunUntil([&] { return GetPage() == "FrameMain"; })) << Lines.Text;
    // The failed title must not become the startup title, or the program would go on as one that
    // is for this title alone.
    EXPECT_FALSE(HasEnded->IsSet || Game->OffersOnlyOneTitle());
}

TEST_F(Platform, QuitsIfTheRequestedTitleIsMissing)
{
    AddTitle("Oasis", "file://Oasis.xml");
    Game->CommandLine.Options.push_back({ "/title", u"Desert" });
    Game->Start();
    const auto getLabel = [&] {
        CControlContainer* const dialog = Game->BasicDialogs->Dialogs->GetCurrentFrame();
        return dialog ? FindNamed<CControlLabel>(dialog, "LabelMessage") : nullptr;
    };
    ASSERT_TRUE(RunUntil([&] { return getLabel() && getLabel()->Label == u"Could not find the title Desert."; }))
        << Lines.Text;
    FindControlByName(Game->BasicDialogs->Dialogs->GetCurrentFrame(), "ButtonOk")->OnAction();
    ASSERT_TRUE(RunUntil([&] { return HasEnded->IsSet; })) << Lines.Text;
    EXPECT_FALSE(Game->LoadedDrovaTitle);
}

TEST_F(Platform, ServersSayWhyTheyEnd)
{
    Game->Game.IsDedicatedServer = true;
    Game->CommandLine.Options.push_back({ "/title", u"Desert" });
    Game->Start();
    // No button is pressed here: a server has to get past its message alone, and the reason must
    // be found in the log.
    ASSERT_TRUE(RunUntil([&] { return HasEnded->IsSet; })) << Lines.Text;
    EXPECT_NE(Lines.Text.find("Could not find the title Desert."), CFastString::npos) << Lines.Text;
}

TEST_F(Platform, NewPlayersGetFourTitlesAndAFreeStation)
{
    // With two titles, neither is loaded by itself, so the start stops at the first page.
    AddTitle("Oasis"), AddTitle("Desert");
    Game->Start();
    ASSERT_TRUE(RunUntil([&] { return GetPage() == "FrameMain"; })) << Lines.Text;
    CFastString stations;
    for (const auto& station : Game->Stations)
        stations +=
            std::to_string(station->ProfileRecord->StationId) + ' ' + station->ProfileRecord->TitleId.GetText() + ' ';
    EXPECT_EQ(stations, "1000000 SKVelkan 1000001 BOKyrel 1000002 SKDorlen 1000003 SKArvenna 1000004 Unassigned ");
}

TEST_F(Platform, ComputingLightMapsNeedsARenderer)
{
    // The old file must survive, because the run is refused before it touches the folder of
    // copies.
    Disk.Write("user/LightmapsCopy/old", "1");
    Game->CommandLine.Options.push_back({ "/computeallshadows", u"" });
    Game->Start();
    const auto getLabel = [&] {
        return FindNamed<CControlLabel>(Game->BasicDialogs->Dialogs->GetCurrentFrame(), "LabelMessage");
    };
    ASSERT_TRUE(RunUntil([&] {
        return getLabel() && getLabel()->GetText() == u"Video caps are too low to compute LightMaps!";
    })) << Lines.Text;
    FindControlByName(Game->BasicDialogs->Dialogs->GetCurrentFrame(), "ButtonOk")->OnAction();
    ASSERT_TRUE(RunUntil([&] { return HasEnded->IsSet; })) << Lines.Text;
    EXPECT_EQ(Disk.Read("user/LightmapsCopy/old"), "1");
}
