#include "control/label.h"
#include "control/lookup.h"
#include "core/commands/clock.h"
#include "game/application/local_game.h"
#include "game/editors/editor.h"
#include "game/flow/mode_rules.h"
#include "game/map/collection_names.h"
#include "game/map/document/challenge.h"
#include "game/map/document/challenge_parameters.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/map/lists/replay_record_info.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/players/player_info.h"
#include "game/playground/playground_basic.h"
#include "game/profile/profile.h"
#include "game/replays/replay_record.h"
#include "game/scene/game_scene.h"
#include "game/session/network.h"
#include "game/user_folders.h"
#include "tests/map_editor.h"
#include "tests/menus.h"
#include "tests/scripted_game.h"
#include "tests/staged_map.h"

#include <gtest/gtest.h>

namespace {

// Its user does one thing after the other.
class CScriptedEditor : public CGameCtnEditor {
public:
    explicit CScriptedEditor(std::vector<u32>& statuses) : Statuses(statuses) {}
    CMwRoutineOf<EEditorStatus> RunEditor() override
    {
        while (Statuses.empty()) co_await NextFrame();
        const u32 status = Statuses.front();
        Statuses.erase(Statuses.begin());
        co_return EEditorStatus(status);
    }
    std::vector<u32>& Statuses;
};

class CScriptedMapEditor : public CTestMapEditor {
public:
    explicit CScriptedMapEditor(std::vector<u32>& statuses) : Statuses(statuses) {}
    CMwRoutineOf<EEditorStatus> RunEditor() override
    {
        while (Statuses.empty()) co_await NextFrame();
        co_return EEditorStatus(std::exchange(Statuses, {})[0]);
    }
    std::vector<u32>& Statuses;
};

// The player leaves it after a while.
class CShortVisit : public CGamePlaygroundBasic {
public:
    void Begin(const SStart& start) override
    {
        CGamePlaygroundBasic::Begin(start);
        m_Start = MwGetTime(EMwClock::Computer);
    }
    void Update() override
    {
        CGamePlaygroundBasic::Update();
        if (MwGetTime(EMwClock::Computer) - m_Start >= 1950) IsQuitRequested = true;
    }

private:
    u32 m_Start = 0;
};

struct LocalPlay : testing::Test, SScriptedGame {
    LocalPlay() { CreateUserFolders(); }
    ~LocalPlay() override { MapInfoCache().ClearCache(); }

    CSystemFid& SaveMap(const CMwNodRef<CGameCtnChallenge>& map)
    {
        EXPECT_TRUE(
            CSystemArchiveNod::SaveNodToFile(u"Maps\\Oasis.Map.Kvz", *map, CSystemEngine::s_Instance->GetUserFolder()));
        return *UserFolders().FindFid(kMapsFolder, u"Oasis.Map.Kvz");
    }
    // The player chooses the map, and does that in its editor.
    void Edit(std::vector<u32> statuses, std::vector<u32> results = { 1 })
    {
        Statuses = std::move(statuses);
        const CMwNodRef<CGameCtnChallenge> map = Environment.NewMap();
        map->CreateUid();
        CSystemFid& file = SaveMap(map);
        Open(std::move(results), false, [&] {
            Game->IsVehicleOptional = true;
            Game->MakeEditor = [this] { return CMwNodRef<CGameEditorModule>(new CScriptedEditor(Statuses)); };
            Game->MakePlayground = [] { return CMwNodRef<CGamePlaygroundModule>(new CShortVisit); };
            Game->BasicDialogs->Dialogs =
                NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk\n"
                        "FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo");
            Menus->CurrentPage = 11;
            Menus->SelectedChallengeInfo = MapInfoCache().GetOrCreateForFid(file);
            Flow->OnStarted = [this] { Game->GlobalCatalog->Chapters = { Environment.Chapter }; };
        });
    }
    template <class F> bool FramesUntil(F isDone, u32 frames = 1000)
    {
        while (frames-- > 0 && !isDone()) Frame();
        return isDone();
    }

    SStagedEnvironment Environment;
    std::vector<u32> Statuses;
};

} // namespace

TEST_F(LocalPlay, AMapIsEditedAndTried)
{
    Edit({ 3 });
    Play(1000);
    EXPECT_EQ(Flow->States, "0 1 2 5 5 6 7 12 2") << Lines.Text;
    ASSERT_TRUE(Game->Game.Profile);
    EXPECT_EQ(Game->Game.Profile->TotalPlayTime, 1u);
    EXPECT_FALSE(Game->GetChallenge() || Game->GameScene || Game->Editor || Game->CurrentPlayground);
}

TEST_F(LocalPlay, AChangedMapComesBackFromItsTrial)
{
    Edit({ 3 });
    ASSERT_TRUE(FramesUntil([&] { return bool(Game->Editor) && Game->GetChallenge(); })) << Lines.Text;
    const CMwNodRef<CGameCtnChallenge> map = Game->GetChallenge();
    map->IsModified = true;
    ASSERT_TRUE(FramesUntil([&] { return Flow->States.ends_with("7 6"); })) << Flow->States;
    Frames(3);
    EXPECT_TRUE(Game->Editor && Game->GetChallenge() == map);
    map->IsModified = false;
    Statuses = { 11 };
    Play();
    EXPECT_EQ(Flow->States, "0 1 2 5 5 6 7 6 12 2");
}

TEST_F(LocalPlay, TimeCountsAlsoWhenThePlayerQuitsTheGame)
{
    Edit({ 3 });
    ASSERT_TRUE(FramesUntil([&] { return bool(Game->CurrentPlayground); })) << Lines.Text;
    Frames(150);
    EXPECT_EQ(Game->Game.Profile->TotalPlayTime, 0u);
    Game->TerminateGame();
    Frames(10);
    EXPECT_EQ(Game->Game.Profile->TotalPlayTime, 1u);
}

TEST_F(LocalPlay, AnEditorIsLeftOnceItsUserIsSure)
{
    Edit({ 77, 77, 77, 11 });
    ASSERT_TRUE(FramesUntil([&] { return bool(Game->Editor) && Game->GetChallenge(); })) << Lines.Text;
    Game->GetChallenge()->IsModified = true;
    const auto answer = [&](const char* button) {
        ASSERT_TRUE(FramesUntil([&] { return Game->BasicDialogs->IsDialogShown(); }, 20));
        FindControlByName(Game->BasicDialogs->Dialogs->GetCurrentFrame(), button)->OnAction();
    };
    answer("ButtonNo");
    Frames(10);
    EXPECT_TRUE(Game->Editor);
    Statuses = { 11 };
    answer("ButtonYes");
    Play();
    EXPECT_EQ(Flow->States, "0 1 2 5 5 6 12 2");
}

TEST_F(LocalPlay, AMapIsDrivenToValidateIt)
{
    Edit({});
    Game->MakeEditor = [this] { return CMwNodRef<CGameEditorModule>(new CScriptedMapEditor(Statuses)); };
    ASSERT_TRUE(FramesUntil([&] { return Game->Switcher->GetMode() == CGameSwitcher::EMode::Editor; })) << Lines.Text;
    for (const auto& [parameter, state] : { std::pair(0u, "6"), { 3u, "7" } }) {
        static_cast<CScriptedMapEditor*>(Game->Editor.Nod())->ExitParameter = parameter;
        Statuses = { 4 };
        Frames(5);
        EXPECT_TRUE(Flow->States.ends_with(state)) << Flow->States;
    }
}

TEST_F(LocalPlay, MacroblocksAreSavedByName)
{
    Edit({});
    Game->MakeEditor = [this] { return CMwNodRef<CGameEditorModule>(new CScriptedMapEditor(Statuses)); };
    Game->BasicDialogs->Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk\n"
                                          "FrameDialogSaveAs: Label LabelMessage, Button ButtonSave, "
                                          "Button ButtonCancel, Entry EntryFileName, ListCard ListCardFiles");
    ASSERT_TRUE(FramesUntil([&] { return Game->Switcher->GetMode() == CGameSwitcher::EMode::Editor; })) << Lines.Text;
    const CMwNodRef<CGameCtnMacroBlockInfo> block = new CGameCtnMacroBlockInfo;
    block->Ident.Collection = CMwId("Brevik");
    for (const char16_t* const name : { u"", u"Tree", u"Bush.Macroblock.Kvz" }) {
        static_cast<CScriptedMapEditor*>(Game->Editor.Nod())->MacroBlockInfoToSave = block.Get();
        Statuses = { 25 };
        ASSERT_TRUE(FramesUntil([&] { return Game->BasicDialogs->IsDialogShown(); }));
        Game->BasicDialogs->String = name;
        FindControlByName(Game->BasicDialogs->Dialogs->GetCurrentFrame(), "ButtonSave")->OnAction();
        Frames(5);
        EXPECT_EQ(Game->BasicDialogs->IsDialogShown(), !*name) << "it needs a name";
        Game->BasicDialogs->HideDialogs();
        Frames(5);
        Game->BasicDialogs->HideDialogs();
        Frames(5);
    }
    const CFastStringInt folder = Widen(GetCollectionName(block->Ident.Collection)) + u"\\";
    for (const char16_t* const name : { u"Tree.Macroblock.Kvz", u"Bush.Macroblock.Kvz" }) {
        const CSystemFid* const file = UserFolders().FindFid(kBlocksFolder, folder + name);
        EXPECT_TRUE(file && file->Exists()) << ToUtf8(name);
    }
}

TEST_F(LocalPlay, MayEndAtAnyFrame)
{
    for (u32 frames = 0, hasEnded = 0; !hasEnded; frames += 23) {
        Edit({ 3 });
        Frames(frames);
        hasEnded = Menus->VisitCount == 2;
        Game->Shutdown();
        ASSERT_FALSE(Game->GetChallenge() || Game->GameScene || Game->Editor || Game->CurrentPlayground) << frames;
        ASSERT_FALSE(Game->BasicDialogs->IsDialogShown() || !Game->ActiveMenus.empty()) << frames;
        ASSERT_TRUE(Viewport.GetLayerSet().Cameras.empty()) << frames;
    }
}

TEST_F(LocalPlay, ModesHaveTheirScripts)
{
    Open({});
    const CMwNodRef<CGameCtnCampaign> campaign = new CGameCtnCampaign;
    Game->SoloModeScriptName = u"Solo";
    const struct {
        u32 Kind;
        const char16_t *OfCampaign, *Name;
    } cases[] = { { kLocalMap, u"", u"Solo" },          { kLocalMap, u"Cup", u"Cup" },
                  { kLocalGhost, u"Cup", u"Cup" },      { kLocalEditor, u"Cup", u"" },
                  { kLocalReplay, u"Cup", u"" },        { kLocalPlaylist, u"", u"" },
                  { kLocalServerMode, u"Cup", u"Net" }, { kLocalSplitScreen, u"", u"SKSplitScreen_Competition" } };
    Flow->NetworkModeScriptName = u"Net";
    for (const auto& [kind, ofCampaign, name] : cases) {
        Game->LocalGameKind = kind;
        campaign->ModeScriptName = ofCampaign;
        Game->CurrentCampaign = campaign;
        EXPECT_EQ(GetModeScriptName(*Game), name) << kind;
    }
    Flow->SplitScreen.Mode = CGameFlow::SSplitScreen::kParty;
    EXPECT_EQ(GetModeScriptName(*Game), u"SKSplitScreen_Party");
}

TEST_F(LocalPlay, PlayersShareAScreen)
{
    Open({});
    Play();
    const auto list = [this] {
        std::string players;
        for (const auto& player : Game->Network->PlayerInfos)
            players += player == Game->Network->LocalPlayer
                           ? "local "
                           : player->GetLogin() + ":" + std::to_string(player->GetPlayerId()) + " ";
        return players;
    };
    Game->LocalGameKind = kLocalSplitScreen;
    for (const auto& [count, players] :
         { std::pair(1, "local "), { 3, "*splitscreen_0*:100 *splitscreen_1*:101 *splitscreen_2*:102 " } }) {
        Flow->SplitScreen.Profiles.assign(2, { nullptr });
        for (int i = 0; i < count; ++i) {
            const CMwNodRef<CGamePlayerProfile> profile = new CGamePlayerProfile;
            profile->Init();
            Flow->SplitScreen.Profiles[i % 2].push_back(profile);
        }
        {
            const CSplitScreenPlayers shared(*Game);
            EXPECT_EQ(list(), players);
        }
        EXPECT_EQ(list(), "local ");
    }
}

// "a;b": a video of each.
TEST_F(LocalPlay, ReplaysAreShotAndTheGameQuits)
{
    class CShootingFlow : public CLoggingFlow {
    public:
        using CLoggingFlow::CLoggingFlow;
        CMwRoutineOf<bool> AskShootParams() override { co_return true; }
        CMwRoutine ShootClip(CMwNodRef<CGameCtnMediaClip>) override
        {
            States += App.GetChallenge() ? " shot" : " nothing";
            co_return;
        }
    };
    for (const auto& [replays, states] : { std::pair(u"a.Replay.kvz;b.Replay.kvz", "0 1 11 shot shot"),
                                           std::pair(u"a.Replay.kvz;c.Replay.kvz", "0 1 11 shot") }) {
        for (const char16_t* const name : { u"Replays\\a.Replay.kvz", u"Replays\\b.Replay.kvz" }) {
            const CMwNodRef<CGameCtnReplayRecord> replay = new CGameCtnReplayRecord;
            replay->SetChallenge(Environment.NewMap().Get());
            CSystemArchiveNod::SaveNodToFile(name, *replay, CSystemEngine::s_Instance->GetUserFolder());
        }
        Open({}, false, [&, &replays = replays] {
            Game->Flow = std::make_shared<CShootingFlow>(*Game);
            Flow = static_cast<CLoggingFlow*>(Game->Flow.get());
            Flow->Replays = replays;
            Flow->OnStarted = [this] { Game->GlobalCatalog->Chapters = { Environment.Chapter }; };
        });
        FramesUntil([&] { return Game->TerminateCount != 0; });
        EXPECT_EQ(Flow->States, states);
        EXPECT_EQ(Game->TerminateCount, 1u);
    }
}
