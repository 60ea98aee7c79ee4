/*
 * Tests the player profile dialog through its buttons, with a hosted network that records kicks
 * instead of carrying them out. The fixture builds the dialog's frame by hand, lists three players
 * and opens the dialog. The tests then press buttons, run two frames and read the outcome from the
 * shown player, the controls or the recorded kicks. The angle of the turntable is tested apart
 * from this, as a plain function of time.
 */
#include "game/menu_pages/platform/player_profile.h"

#include "control/label.h"
#include "game/players/player_info.h"
#include "game/scores/league_manager.h"
#include "game/session/ctn_network.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_img.h"
#include "scene/objects/mobil.h"
#include "system/packs/data.h"
#include "tests/game_menus.h"

namespace {
class CKickingNetwork : public CGameCtnNetwork {
public:
    using CGameCtnNetwork::CGameCtnNetwork;
    // The space after the login keeps several kicks apart, so one comparison shows who was kicked,
    // how often and in which order.
    void OnPlayerKicked(CGameNetPlayerInfo& player) override { Kicked += player.GetLogin() + ' '; }
    CFastString Kicked;
};

struct PlayerProfiles : testing::Test, SGameMenus {
    PlayerProfiles()
    {
        Menus->Dialogs =
            NewMenu("FramePlayerProfile: Button ButtonOk, Button ButtonPrev, Button ButtonNext, Button ButtonKick, "
                    "Frame FrameZone");
        Menus->Network = Network.Get();
        Network->IsHosting = true;
        for (const char* login : { "ann", "relay", "bob" }) {
            const CMwNodRef<CGamePlayerInfo> player = new CGamePlayerInfo;
            player->SetLogin(login);
            player->PlayerType = CGameNetPlayerInfo::EPlayerType::Net;
            // The relay stands between the two others in the list, so that stepping from ann to
            // bob has to pass over it.
            player->IsRelay = player->GetLogin() == "relay";
            Network->PlayerInfos.push_back(player.Get());
        }
        Menus->RunAction("DialogPlayerProfile");
        Frames(2);
    }
    // Closes the dialog while `Network` still exists: the members are destroyed only after this
    // body has run.
    ~PlayerProfiles() override { Menus->RunAction("DialogPlayerProfile_OnOk"); }
    CFastString GetPlayer() const
    {
        const CGamePlayerInfo* const player = Menus->Part<CSessionPlayersDialog>().GetShownPlayer();
        return player ? player->GetLogin() : "";
    }
    void Press(const char* button)
    {
        SGameMenus::Press(Menus->Dialogs, button);
        Frames(2);
    }

    // Initialised after the base `SGameMenus`, whose `Game` it needs, and before the constructor's
    // body, which hands it to the menus.
    const CMwNodRef<CKickingNetwork> Network = new CKickingNetwork(nullptr, Game.Get());
};
} // namespace

TEST_F(PlayerProfiles, ButtonsCycleThroughThePlayers)
{
    EXPECT_EQ(GetPlayer(), "ann");
    Press("ButtonNext");
    EXPECT_EQ(GetPlayer(), "bob");
    // The relay does not count, so bob is the last player and the next step wraps round to ann.
    // The step back from ann wraps the other way.
    Press("ButtonNext");
    EXPECT_EQ(GetPlayer(), "ann");
    Press("ButtonPrev");
    EXPECT_EQ(GetPlayer(), "bob");
    // With only relays left there is nobody to step to, and the dialog must keep the player it
    // shows.
    for (const auto& player : Network->PlayerInfos) player->IsRelay = true;
    Press("ButtonPrev");
    EXPECT_EQ(GetPlayer(), "bob");
    Press("ButtonOk");
    EXPECT_EQ(GetShown(Menus->Dialogs), "");
}

TEST_F(PlayerProfiles, KickingAppliesToThePlayerShownAtTheClick)
{
    Press("ButtonKick");
    // The question about the kick is still open while the dialog moves on to bob. The later "yes"
    // must still hit ann.
    Press("ButtonNext");
    EXPECT_EQ(GetPlayer(), "bob");
    SGameMenus::Press(Game->BasicDialogs->Dialogs, "ButtonYes");
    Frames(2);
    EXPECT_EQ(Network->Kicked, "ann ");
}

// The profile shows the flag of the player's smallest zone that has one. It may arrive while the profile is open.
TEST_F(PlayerProfiles, ShowTheirFlag)
{
    const CMwNodRef<CGameLeagueManager> zones = new CGameLeagueManager;
    Game->Game.WorldZones = zones.Get();
    const CMwNodRef<CPlugFileImg> flag = new CPlugFileImg;
    for (const char16_t* path : { u"World", u"World|France", u"World|France|Bretagne" }) {
        const CMwNodRef<CGameLeague> zone = new CGameLeague;
        zone->Path = SplitZonePath(path).Parent;
        zone->Name = SplitZonePath(path).Name;
        zones->AddLeague(zone);
    }
    // Only ann gets a zone. Bob has none, which is why the frame is expected to be hidden for him
    // at the end.
    static_cast<CGamePlayerInfo&>(*Network->PlayerInfos[0]).ZonePath = u"World|France|Bretagne";
    auto* const frame = static_cast<CControlContainer*>(Find(Menus->Dialogs, "FrameZone"));
    const auto picture = CreateControl<CControlLabel>();
    frame->AddControl(*picture);
    Frames(2);
    // The zone is known but no league has a logo yet, so the frame is visible and its picture is
    // not.
    EXPECT_TRUE(frame->GetIsVisible());
    EXPECT_FALSE(picture->GetIsVisible());
    const CMwNodRef<CSystemData> logo = new CSystemData;
    logo->Data = flag.Get();
    // The logo goes to the parent of the player's zone, so the picture can only appear if the
    // search climbs from Bretagne to France.
    zones->FindLeagueByZonePath(u"World|France")->Logo = logo;
    Frames(2);
    ASSERT_TRUE(picture->GetIsVisible());
    EXPECT_EQ(picture->Bitmap->Image, flag);
    Press("ButtonNext");
    EXPECT_FALSE(frame->GetIsVisible());
}

TEST(PlayerProfile, VehicleTurnsOnceInTwentySeconds)
{
    // A full turn takes 20000 ms, so 5000 ms is a quarter of it. 25000 ms is one turn and the same
    // quarter, which shows that the angle starts again after a turn.
    EXPECT_FLOAT_EQ(CSessionPlayersDialog::GetTurntableAngle(5000), kPi / 2);
    EXPECT_FLOAT_EQ(CSessionPlayersDialog::GetTurntableAngle(25000), kPi / 2);
}
