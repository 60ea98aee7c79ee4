// Several players at one computer, from the menus to their results.
#include "game/application/profiles/profiles.h"
#include "game/map/lists/map_info_cache.h"
#include "game/play_actions.h"
#include "game/profile/chunks/game_scores.h"
#include "input/bindings_config.h"
#include "input/device.h"
#include "input/keys.h"
#include "tests/short_race.h"
#include "tests/title_game.h"

#include <gtest/gtest.h>

namespace {

// Pads drive by their first button.
class CPadRace : public CShortRace {
    SInputActionMap* CreateActionMap(CInputPort& port) override
    {
        SInputActionMap* const map = CShortRace::CreateActionMap(port);
        for (u32 i = 0; i < port.ConnectedDevices.size(); ++i)
            if (const CInputDevice& device = *port.ConnectedDevices[i]; device.GetKind() == EInputDeviceKind::Pad)
                port.AddBinding(*map, Input("_Up"), i, device.FindObject(EInputObjectKind::Button, 0));
        return map;
    }
};

class CPadCore : public CGameDrovaTitleCore {
public:
    CMwNodRef<CGamePlaygroundModule> CreatePlaygroundModule() override { return new CPadRace; }
};

struct LocalPlayers : testing::Test, STitleGame {
    LocalPlayers() : STitleGame(new CPadCore)
    {
        Pages += "\nFrameSplitScreen: Button CardBack, Button ButtonContinue\nFramePlayChallenge2: Button CardBack";
        MapId = Environment.SaveRaceMap(u"Oasis")->Identifier.Id;
        Open();
        if (!Launch()) throw std::runtime_error(GetState());
        Ann = Game->Game.Profile.Get();
        Bob = CreatePlayerProfile(*Game, u"Bob");
        Map = MapInfoCache().GetOrCreateForFid(*UserFolders().FindFid(kMapsFolder, u"Oasis.Map.Kvz"));
    }
    ~LocalPlayers() override
    {
        Map = {};
        Close();
        while (GetSdl()->NumJoysticks() > 0 && GetSdl()->JoystickDetachVirtual(0) == 0) {
        }
    }
    u32 GetRecord(const CGamePlayerProfile& player) const
    {
        const SGamePlayerMapScore* const score = player.GameScores ? player.GameScores->Maps.Find(MapId) : nullptr;
        return score ? score->BestTime : kNoScore;
    }
    bool IsCalled(const char* name)
    {
        return RunUntil([&] { return GetDialog() == "FrameMessage" && GetMessage() == name; });
    }
    bool IsInMenus()
    {
        return RunUntil([&] { return !Game->CurrentPlayground && Game->Menus->Menus->IsDisplayed; });
    }
    void PlayHotSeat(u8 mode)
    {
        Ann->HotSeat.Players = { "ann", "bob" };
        Ann->HotSeat.Mode = mode;
        Ann->HotSeat.Rounds = 2;
        Ann->HotSeat.Time = 8000;
        Game->Menus->CurrentPage = EMenuPage::HotSeat;
        PlayMap(Map);
    }
    CPadRace& ShareScreen()
    {
        Game->Menus->ShowPage(EMenuPage::SplitScreenControls);
        for (const char* const next : { "FrameSplitScreen", "FramePlayChallenge2" }) {
            Answer(Game->Menus->Menus, "ButtonContinue");
            EXPECT_EQ(GetPage(), next);
        }
        Game->Menus->SelectedChallengeInfo = Map;
        Choose(EMenuResult::PlayMap);
        if (!RunUntil([&] { return IsIn(CGameSwitcher::EMode::Playground); })) throw std::runtime_error(GetState());
        Frames(5);
        return static_cast<CPadRace&>(*Game->CurrentPlayground);
    }

    CMwId MapId;
    CMwNodRef<CGameCtnChallengeInfo> Map;
    CMwNodRef<CGamePlayerProfile> Ann, Bob;
};

} // namespace

TEST_F(LocalPlayers, TakeTurns)
{
    PlayHotSeat(1);
    for (const char* const name : { "Ann", "Bob", "Ann", "Bob" }) {
        ASSERT_TRUE(IsCalled(name)) << GetState();
        Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
        Frames(5);
        EXPECT_EQ(ToUtf8(Game->Game.LocalPlayer->Name), name);
        Key(SDL_SCANCODE_UP, true);
        ASSERT_TRUE(RunUntil([&] { return Game->CurrentPlayground && Game->BasicDialogs->IsDialogShown(); }) ||
                    IsInMenus())
            << GetState();
        Key(SDL_SCANCODE_UP, false);
    }
    ASSERT_TRUE(IsInMenus()) << GetState();
    EXPECT_EQ(Game->Game.Profile.Get(), Ann.Get());
    for (const auto& player : { Ann, Bob }) {
        EXPECT_GT(GetRecord(*player), 500u) << player->ProfileName;
        EXPECT_LT(GetRecord(*player), 10000u) << player->ProfileName;
        EXPECT_GT(player->TotalPlayTime, 0u) << player->ProfileName;
    }
}

// He may drive as often as he can, and only he who leaves ends the game.
TEST_F(LocalPlayers, HaveTheirTime)
{
    PlayHotSeat(0);
    ASSERT_TRUE(IsCalled("Ann")) << GetState();
    Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
    ASSERT_TRUE(IsCalled("Bob")) << GetState();
    Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
    Frames(5);
    Key(SDL_SCANCODE_UP, true);
    ASSERT_TRUE(RunUntil([&] { return GetRecord(*Bob) != kNoScore; })) << GetState();
    Key(SDL_SCANCODE_UP, false);
    Frames(20);
    EXPECT_TRUE(Game->CurrentPlayground && !Game->BasicDialogs->IsDialogShown()) << "it is still his turn";
    EXPECT_EQ(GetRecord(*Ann), kNoScore);
    ASSERT_TRUE(IsInMenus()) << GetState();
    PlayHotSeat(0);
    ASSERT_TRUE(IsCalled("Ann")) << GetState();
    Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
    Frames(5);
    Press(SDL_SCANCODE_ESCAPE);
    EXPECT_TRUE(IsInMenus()) << GetState();
}

TEST_F(LocalPlayers, DriveSideBySide)
{
    SDL_VirtualJoystickDesc pad = { .version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION,
                                    .type = SDL_JOYSTICK_TYPE_GAMECONTROLLER,
                                    .naxes = 2,
                                    .nbuttons = 10 };
    pad.name = "Pad";
    ASSERT_EQ(GetSdl()->JoystickAttachVirtualEx(&pad), 0);
    Frames(5);
    CPadRace& race = ShareScreen();
    ASSERT_EQ(race.Players.size(), 2u);
    ASSERT_EQ(race.GameTerminals.size(), 2u);
    for (u32 i = 0; i < 2; ++i) EXPECT_EQ(race.GameTerminals[i]->ControlledPlayer.Get(), race.Players[i].Get());
    const auto placeOf = [&](u32 player) { return race.Drivers[player]->Car->GetLocationPtr()->Transl; };

    const GmVec3 starts[] = { placeOf(0), placeOf(1) };
    SDL_Joystick* const joystick = GetSdl()->JoystickOpen(0);
    GetSdl()->JoystickSetVirtualButton(joystick, 0, true);
    Frames(100);
    EXPECT_LT(Length(placeOf(0) - starts[0]), 2);
    EXPECT_GT(Length(placeOf(1) - starts[1]), 2);
    const auto eyeOf = [&](u32 screen) {
        return race.GameTerminals[screen]->GameCamera->SceneCamera->GetLocation().Transl;
    };
    for (u32 i = 0; i < 2; ++i) {
        EXPECT_LT(Length(eyeOf(i) - placeOf(i)), 12) << i;
        EXPECT_TRUE(race.GameTerminals[i]->GameCamera->SceneCamera->GetIsActive()) << i;
    }
    Key(SDL_SCANCODE_UP, true);
    ASSERT_TRUE(IsInMenus()) << GetState();
    Key(SDL_SCANCODE_UP, false);
    GetSdl()->JoystickSetVirtualButton(joystick, 0, false);
    GetSdl()->JoystickClose(joystick);
    EXPECT_LT(GetRecord(*Bob), GetRecord(*Ann));
    EXPECT_LT(GetRecord(*Ann), kNoScore);
    EXPECT_EQ(Game->Network->PlayerInfos.size(), 1u);
}

// The second player has keys of his own there.
TEST_F(LocalPlayers, ShareAKeyboard)
{
    const CInputDevice& keyboard = *Input->FindDeviceByKind(EInputDeviceKind::Keyboard, 0).Device;
    Ann->GetInputBindings("PlaygroundCommon", false)->Bind(PlayAction("Camera 1"), keyboard, 1, SInputKey("W"));
    const CPadRace& race = ShareScreen();
    const auto getHeld = [&] {
        std::string held;
        for (const auto& player : race.Players)
            held += race.GetInputState(*player, PlayAction("Camera 1")).Value ? '1' : '0';
        return held;
    };
    for (const auto& [key, held] : { std::pair(SDL_SCANCODE_1, "10"), { SDL_SCANCODE_W, "01" } }) {
        Key(key, true);
        Frames(3);
        EXPECT_EQ(getHeld(), held);
        Key(key, false);
        Frames(3);
    }
}
