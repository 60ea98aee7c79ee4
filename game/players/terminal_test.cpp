/*
 * Checks the link between a player and its user, and how a terminal picks cameras from its set.
 * The terminal tests build an SSeat, which joins a terminal, a small camera set and a fake
 * keyboard, and then send it play actions through Press. What they check is the set's current
 * camera and the terminal's public state.
 */
#include "game/players/terminal.h"

#include "game/cameras/free_camera.h"
#include "game/play_actions.h"
#include "input/keys.h"
#include "scene/pocs/camera.h"
#include "tests/camera_user.h"
#include "tests/fixtures.h"
#include "tests/nearly.h"

namespace {

struct CRacer : CGamePlayer {
    bool IsParticipating() const override { return true; }
};

struct CKeyboard : CInputPortNull {
    // Just one key can be held at a time; the initial value of Held means none.
    bool IsKeyDown(u32 key) const override { return key == Held; }
    u32 Held = 0xFFFFFFFF;
};

// Puts the cameras into the set in the order of `ids`, so a test knows their places. Engines is a
// member because the input engine that hands out the keyboard must live as long as the seat.
struct SSeat {
    SSeat(std::initializer_list<CMwId> ids = { kCameraThirdPerson, kCameraFree, kCameraSpectator })
    {
        for (const CMwId id : ids) {
            const CMwNodRef<CGameControlCamera> camera =
                id == kCameraFree ? new CGameControlCameraFree : new CGameControlCamera;
            camera->Id = id;
            Set->CamsMaster->ManagedCams.push_back(camera);
        }
        // Types are matched to cameras by place: in the default set, 1 is third person, 7 is free
        // and 2 is spectator.
        Set->CamTypes = { 1, 7, 2 };
        // Comes after the cameras are added, because the terminal looks up its indices once, in
        // this call.
        Terminal->SetCameraSet(Set.Get());
        Terminal->GameCamera = new CGameCamera;
        Engines.RegisterEngine(std::make_unique<CInputEngine>()).Port = Keyboard.Get();
    }
    bool Press(SCommonPlayActionName action, CGameTerminal::ESlot slot = CGameTerminal::kPlaying)
    {
        return Terminal->OnInputEvent(slot, { GetCommonPlayAction(action), 1 });
    }

    CMwEngineMain Engines;
    const CMwNodRef<CKeyboard> Keyboard = new CKeyboard;
    const CMwNodRef<CGamePlayerCameraSet> Set = new CGamePlayerCameraSet;
    const CMwNodRef<CGameTerminal> Terminal = new CGameTerminal;
};

} // namespace

TEST(Player, IsLinkedOnlyToItsCurrentUser)
{
    const CMwNodRef<CGamePlayerInfo> first = new CGamePlayerInfo, second = new CGamePlayerInfo;
    const CMwNodRef<CGamePlayer> player = new CRacer;
    first->SetPlayerId(3);
    first->SetLogin("joe");
    player->SetUser(first.Get());
    EXPECT_EQ(first->PlayerLink.Get(), player.Get());
    // The player id stands above the lower 20 bits: 3 << 20 is 0x300000.
    EXPECT_EQ(player->GetMobilIdBase(), 0x300000u);
    EXPECT_EQ(Member<CFastString>(*player, "Login"), "joe");

    // A base given explicitly decides the index: 0x500000 >> 20 is 5. The former user must lose
    // its link.
    player->SetUser(second.Get(), 0x500000);
    EXPECT_FALSE(first->PlayerLink);
    EXPECT_EQ(player->GetPlayerIndex(), 5u);
    player->SetUser(nullptr);
    EXPECT_FALSE(second->PlayerLink);
    // Without a user the new base is ignored, and the index stays 5.
    player->SetUser(nullptr, 0x700000);
    EXPECT_EQ(player->GetPlayerIndex(), 5u) << "nobody left";
}

// In the second case third person replaces the missing spectator camera, and the last camera the
// missing free one. In the third neither preferred id is present, so the spectator gets place 0.
// An empty set has neither.
TEST(Terminal, FindsSpectatorAndFreeCameraInItsSet)
{
    const struct {
        std::initializer_list<CMwId> Ids;
        u32 Spectator, Free;
    } cases[] = {
        { { kCameraThirdPerson, kCameraFree, kCameraSpectator }, 2, 1 },
        { { kCameraFirstPerson, kCameraThirdPerson }, 1, 1 },
        { { kCameraFirstPerson, kCameraThirdPersonTop }, 0, 1 },
        { {}, kNoCam, kNoCam },
    };
    for (const auto& [ids, spectator, free] : cases) {
        const SSeat seat(ids);
        EXPECT_EQ(seat.Terminal->SpectatorCamIndex, spectator);
        EXPECT_EQ(seat.Terminal->FreeCamIndex, free);
    }
}

TEST(Terminal, KeysChooseTheCamera)
{
    SSeat seat;
    EXPECT_TRUE(seat.Press("Camera 2"));
    EXPECT_EQ(seat.Set->GetCurrentCamIndex(), 2u);
    // Type 3 is not in CamTypes, so the key is used up but the view stays as it was.
    EXPECT_TRUE(seat.Press("Camera 3"));
    EXPECT_EQ(seat.Set->GetCurrentCamIndex(), 2u) << "there is no such camera";
    EXPECT_FALSE(seat.Press("Chat"));
    // The value 0 is a release, which must not choose a camera.
    EXPECT_FALSE(seat.Terminal->OnInputEvent(CGameTerminal::kPlaying, { GetCommonPlayAction("Camera 1"), 0 }));
    seat.Keyboard->Held = SInputKey("LCONTROL");
    EXPECT_FALSE(seat.Press("Camera 1"));
    seat.Keyboard->Held = 0xFFFFFFFF;

    EXPECT_TRUE(seat.Press("Camera 1", CGameTerminal::kWatching));
    EXPECT_EQ(seat.Terminal->SpectatorCameraType, ESpectatorCameraType::Follow);
    // Follow is 1, and (1 + 1) % 3 is 2, Free. The target starts as Auto, so (1 + 1) % 2 wraps
    // around to Manual.
    EXPECT_EQ(seat.Terminal->GetNextWantedCameraType(), ESpectatorCameraType::Free);
    EXPECT_EQ(seat.Terminal->GetNextWantedCameraTarget(), ESpectatorCameraTarget::Manual);
}

TEST(Terminal, TheFreeCameraStartsAtTheView)
{
    SSeat seat;
    const SCameraFreeKey seen = { { 1, 2, 3 }, 0.3f, 0.5f, 0 };
    seat.Terminal->GameCamera->SetCameraState({ .Desc = { seen.GetLocation(), { .Fov = 50 } } });
    // Makes another camera current first, because the free camera takes over the view only when it
    // is switched to.
    seat.Press("Camera 1");
    seat.Press("Camera free");
    const SCameraFree key = static_cast<CGameControlCameraFree*>(seat.Set->GetCurrentCam())->GetCameraKey();
    // The eye starts one unit behind the view, from the distance -1.
    EXPECT_NEARLY(key.Key.Position, seen.Position - seen.GetLocation().GetAxisZ());
    EXPECT_NEARLY((GmVec3{ key.Key.Pitch, key.Key.Yaw, key.Key.Roll }), (GmVec3{ 0.3f, 0.5f, 0 }));
    EXPECT_FLOAT_EQ(key.Lens.Fov, 50);
    EXPECT_TRUE(seat.Terminal->KeysMoveFreeCam);
    // The camera is already free, so this press hands the keys back to the mobil.
    seat.Press("Camera free");
    EXPECT_FALSE(seat.Terminal->KeysMoveFreeCam);
}
