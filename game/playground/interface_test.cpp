/*
 * Tests what a running game shows and plays for the vehicle being driven, and how its grid of
 * players follows the session. The fixture gives the environment one vehicle with test models. A
 * test changes that vehicle or the screen, starts the game again with PlayAnew, and then looks at
 * the new interface, the listener or the visible controls.
 */
#include "game/playground/interface.h"

#include "game/hud/control_bo_players.h"
#include "game/map/object_info.h"
#include "plug/sound/audio_environment.h"
#include "scene/pocs/listener.h"
#include "tests/fixtures.h"
#include "tests/menus.h"
#include "tests/playground.h"

#include <gtest/gtest.h>

namespace {

// A game in a truck. Its maker has given it what a test puts into `Truck`.
struct PlayedTruck : testing::Test, SPlayedGame<> {
    PlayedTruck()
    {
        Truck->PhyModel = new STestCarModel;
        Truck->VisModel = new STestCarLook;
        Environment.AddVehicle(*Truck);
    }
    // Leaves the running game first, so that Play builds a new interface from the present state of
    // Truck. The reference must not be used after the next call, which ends this game too.
    CGamePlaygroundInterface& PlayAnew()
    {
        Game->Switcher->SwitchModule(CGameSwitcher::EMode::None);
        CGamePlaygroundInterface& interface = *Play().GetInterface();
        Frames(3);
        return interface;
    }
    const CMwNodRef<CGameCtnObjectInfo> Truck = new CGameCtnObjectInfo;
};

} // namespace

TEST_F(PlayedTruck, BringsItsOwnInterface)
{
    const auto getRoot = [&] { return Member<CMwNodLink<CControlContainer>>(PlayAnew(), "InterfaceRoot").Get(); };
    const CMwNodRef<CScene2d> gauges = MakeScreen();
    EXPECT_EQ(getRoot(), Screen->GetInterfaceRoot());
    // The file has a name but no content yet, so the game must fall back to the common screen.
    // AttachNod below supplies the content.
    Truck->RaceInterfaceFid.Fid = &Environment.Files->GetDataFolder()->AddFid(u"Truck.Scene2d.Kvz");
    EXPECT_EQ(getRoot(), Screen->GetInterfaceRoot()) << "the file is missing";
    Truck->RaceInterfaceFid.Fid->AttachNod(*gauges);
    EXPECT_EQ(getRoot(), gauges->GetInterfaceRoot());
    auto& root = static_cast<CControlContainer&>(*gauges->GetInterfaceRoot());
    Key(SDL_SCANCODE_TAB, true), Frames(3);
    EXPECT_TRUE(FindControlByName(&root, "FrameScores")->GetIsVisible());
    Key(SDL_SCANCODE_TAB, false);
    // A scene without the scores is still accepted, but one that also lacks the container for
    // pages is not.
    root.RemoveControl(*FindControlByName(&root, "FrameScores"));
    EXPECT_EQ(getRoot(), gauges->GetInterfaceRoot());
    Key(SDL_SCANCODE_TAB, true), Frames(3);
    root.RemoveControl(*FindControlByName(&root, "FrameDrovalinkPageContainer"));
    EXPECT_EQ(getRoot(), Screen->GetInterfaceRoot()) << "there is no place for the pages of the mode";
}

TEST_F(PlayedTruck, SoundsDifferentFromInside)
{
    Truck->AudioEnvironmentInCar = new CPlugAudioEnvironment;
    for (const bool hasRoom : { true, false }) {
        if (!hasRoom) Truck->AudioEnvironmentInCar = nullptr;
        CMwRoutine start = StartChallengeMinimal(*Game, Map, false);
        while (start.Resume()) Frame();
        PlayAnew();
        // Key 2 looks from inside and key 1 from outside. Going inside first shows that the sound
        // of the room ends again on leaving it.
        for (const auto& [key, isInside] : { std::pair(SDL_SCANCODE_2, true), { SDL_SCANCODE_1, false } }) {
            Press(key);
            const CPlugAudioEnvironment* const heard =
                Game->GameCamera->SceneCamera->Listener->GetHmsListener().AudioEnvironment.Get();
            ASSERT_TRUE(heard);
            EXPECT_EQ(heard == Truck->AudioEnvironmentInCar.Get(), hasRoom && isInside);
        }
    }
}

TEST_F(PlayedTruck, ListsThePlayersInAGrid)
{
    const auto grid = CreateControl(ClassIdOf<CGamePlaygroundControlBoPlayers>);
    const auto card = CreateControl<CControlFrame>();
    const auto name = CreateControl(ClassIdOf<CControlLabel>);
    name->Id = CMwId("LabelPlayerName");
    card->AddControl(*name);
    WriteMember(*grid, "CardModelPlayer", card.Nod());
    static_cast<CControlContainer&>(*Screen->GetInterfaceRoot()).AddControl(*grid);
    PlayAnew();
    const CMwNodRef<CGamePlayerInfo> bob = new CGamePlayerInfo;
    bob->SetLogin("bob");
    // Gives one text for all visible cards, such as "Ann drives, Bob is out, ", in the order of
    // the grid's children. Hidden cards do not count, so the grid may keep spare ones.
    const auto read = [&] {
        Frames(3);
        std::string seen;
        for (const auto& each : static_cast<CControlContainer&>(*grid).GetChilds())
            if (each->GetIsVisible()) {
                const auto& label = *FindNamed<CControlLabel>(each.Get(), "LabelPlayerName");
                seen += ToUtf8(label.Label) + (label.TextMode == ETextMode::GrayedOut ? " is out, " : " drives, ");
            }
        return seen;
    };
    EXPECT_EQ(read(), "Ann drives, ");
    bob->Name = u"Bob";
    bob->WishSpectator = true;
    Game->Network->PlayerInfos.emplace_back(bob.Get());
    EXPECT_EQ(read(), "Ann drives, Bob is out, ");
    bob->Name = u"Bobby";
    EXPECT_EQ(read(), "Ann drives, Bobby is out, ");
    Game->Network->PlayerInfos.pop_back();
    EXPECT_EQ(read(), "Ann drives, ");
}
