// A title as its player has it, from the first start of the program to the second.
#include "control/label.h"
#include "control/lookup.h"
#include "core/class_registry.h"
#include "game/application/drova_sphere.h"
#include "game/application/title_core.h"
#include "game/flow/quick_save.h"
#include "game/flow/titles/stations.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/map/lists/replay_record_info.h"
#include "game/map/object_info.h"
#include "game/profile/chunks/game_scores.h"
#include "tests/menus.h"
#include "tests/short_race.h"

#include <gtest/gtest.h>

namespace {

// A kind of game, as titles want one.
class CRacingCore : public CGameDrovaTitleCore {
public:
    CMwNodRef<CGamePlaygroundModule> CreatePlaygroundModule() override { return new CShortRace; }
    CMwRoutineOf<CGameFlow::SPlayed> LocalLoopAfterPlay(CGameFlow& flow) override
    {
        const CGameFlow::SPlayed played = co_await flow.CGameFlow::LocalLoopAfterPlay();
        co_await QuickSavePlayerBestGhost(flow.App, false, false);
        co_return played;
    }
};

struct WholeTitle : testing::Test, SGameProgram {
    ~WholeTitle() override { Close(); }

    void Open()
    {
        Close();
        Game = static_cast<CGameDrovaSphere*>(CreateNodByClassId(0x03013000));
        Equip(*Game);
        Game->TerminateTarget = { *End, &CEnd::Set };
        End->IsSet = false;
        Game->CommandLine.Options.push_back({ "/profile", u"Ann" });
        Game->Menus->Menus = NewMenu("FrameMain: Button CardBack\nFrameSolo: Button CardBack");
        Game->Menus->Dialogs = NewMenu("");
        Game->Menus->SystemDialogs = NewMenu("");
        Game->BasicDialogs->Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk");
        Game->Start();
        ASSERT_TRUE(RunUntil([&] { return GetPage() == "FrameMain"; })) << GetState();
        // As if all of it lay in the folders of the game.
        Game->GlobalCatalog->Chapters.push_back(Environment.Chapter);
        Game->DrovaTitles.push_back(Title);
        Game->Game.Profile->Get<CGamePlayerProfileChunk_DrovaSphereStations>()->AddOrUpdateStation(7, 0, Title->Id, {},
                                                                                                   0);
        Game->RefreshStations();
    }
    void Close()
    {
        if (Game) Game->Shutdown();
        Game = nullptr;
    }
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
    CFastString GetMessage() const
    {
        const auto* const label =
            FindNamed<CControlLabel>(Game->BasicDialogs->Dialogs->GetCurrentFrame(), "LabelMessage");
        return label ? ToUtf8(label->GetText()) : "";
    }
    CFastString GetState() const { return Lines.Text + GetPage() + ": " + GetMessage(); }
    void Choose(u32 result) // as the pages do
    {
        Game->Menus->MenuResult = result;
        Frames(10);
    }
    bool Launch() // as the start page does
    {
        static_cast<CGameCtnMenusDrovaSphere&>(*Game->Menus).TitleToLaunch = Title;
        Choose(62);
        const bool isLoaded = RunUntil([&] { return Game->LoadedDrovaTitle && !Game->BasicDialogs->IsDialogShown(); });
        Frames(10);
        return isLoaded && GetPage() == "FrameMain";
    }

    struct CEnd : CMwNod {
        void Set() { IsSet = true; }
        bool IsSet = false;
    };
    const CMwNodRef<CEnd> End = new CEnd;
    const CLogCapture Lines;
    SStagedEnvironment Environment;
    const CMwNodRef<CGameCtnObjectInfo> Car = new CGameCtnObjectInfo;
    const CMwNodRef<CGameDrovaTitle> Title = new CGameDrovaTitle;
    const CMwNodRef<CRacingCore> Core = new CRacingCore;
    CMwNodRef<CGameDrovaSphere> Game;
};

} // namespace

TEST_F(WholeTitle, IsPlayedAndRemembered)
{
    const CMwNodRef<CGameCtnChallenge> map = Environment.NewMap();
    map->MapName = u"Oasis";
    map->ChallengeParameters->MapType = u"Race";
    map->CreateUid();
    CSystemFids* const user = CSystemEngine::s_Instance->GetUserFolder();
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Maps\\Cup\\A\\Oasis.Map.Kvz", *map, user));
    Environment.AddArticle(*Car, Environment.Ident(CMwId("Car")));
    Title->Id = CMwId("Racing");
    Title->Name = u"Racing";
    Title->RootTitleIdText = "Racing";
    Title->TitleCoreFid = &Environment.Files->GetDataFolder()->AddFid(u"Racing.TitleCore.Kvz");
    Title->TitleCoreFid.Fid->AttachNod(*Core);
    Title->TitleCoreFid.Set(Core.Get());
    Title->CollectionFids.emplace_back().Set(Environment.Ground.Collection.Get());
    Title->VehicleIdent = Environment.Ident(CMwId("Car"));

    Open();
    Title->GeneratedCampaign = CGameCtnCampaign::CreateFromFolder(user->GetFolderByPath(u"Maps\\Cup\\"), {}, Title->Id);
    ASSERT_TRUE(Launch()) << GetState();
    EXPECT_EQ(Game->LoadedCore.Nod(), Core.Nod());
    Choose(63);
    ASSERT_TRUE(RunUntil([&] { return GetPage() == "FrameSolo"; })) << GetState();
    ASSERT_TRUE(Game->TitleCampaign);
    ASSERT_TRUE(Game->CurrentCampaign);
    ASSERT_EQ(Game->CurrentCampaign->GetMapCount(), 1u);

    Game->Menus->SelectedChallengeInfo = Game->CurrentCampaign->GetMapByGlobalIndex(0);
    Choose(1);
    ASSERT_TRUE(RunUntil([&] { return Game->Switcher->GetMode() == CGameSwitcher::EMode::Playground; })) << GetState();
    Frames(5);
    Key(SDL_SCANCODE_UP, true);
    ASSERT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
    Key(SDL_SCANCODE_UP, false);
    const auto findScore = [&] {
        const auto& scores = Game->Game.Profile->GameScores;
        return scores ? scores->Maps.Find(map->Identifier.Id) : nullptr;
    };
    ASSERT_TRUE(findScore());
    const u32 time = findScore()->BestTime;
    EXPECT_GT(time, 500u);
    Choose(9);
    ASSERT_TRUE(RunUntil([&] { return End->IsSet; })) << GetState();

    Open();
    ASSERT_EQ(Game->PlayerProfiles.size(), 1u);
    ASSERT_TRUE(Launch()) << GetState();
    ASSERT_TRUE(findScore());
    EXPECT_EQ(findScore()->BestTime, time);
    CSystemFid* const replay = UserFolders().FindFid(kReplaysFolder, u"Autosaves\\ann_Oasis.Replay.kvz");
    EXPECT_TRUE(replay && replay->Exists());
}

// Each time it is chosen.
TEST_F(WholeTitle, WithoutAnEnvironmentIsRefused)
{
    Title->Id = CMwId("Racing");
    Title->Name = u"Racing";
    Title->TitleCoreFid = &Environment.Files->GetDataFolder()->AddFid(u"Racing.TitleCore.Kvz");
    Title->TitleCoreFid.Fid->AttachNod(*Core);
    Title->TitleCoreFid.Set(Core.Get());
    Open();
    for (int i = 0; i < 2; ++i) {
        static_cast<CGameCtnMenusDrovaSphere&>(*Game->Menus).TitleToLaunch = Title;
        Choose(62);
        ASSERT_TRUE(RunUntil([&] { return GetMessage() == "This title isn't playable."; })) << GetState();
        FindControlByName(Game->BasicDialogs->Dialogs->GetCurrentFrame(), "ButtonOk")->OnAction();
        ASSERT_TRUE(RunUntil([&] { return !Game->LoadedDrovaTitle; })) << GetState();
        Frames(10);
        EXPECT_FALSE(Game->LoadedCore);
        EXPECT_FALSE(Core->DrovaSphere);
    }
}
