/*
 * Puts a walking character into a small game scene and checks what the first- and the third-person
 * camera make of it. `SWalking` builds the character, and a test then changes its `State` or
 * `View` and calls `Look` to run one frame. `Look` takes the id to follow, so the same camera can
 * go from the character to a plain mobil.
 */
#include "game/cameras/character_cameras.h"

#include "plug/character/char_phy_model.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/characters/toy_character.h"
#include "tests/character_model.h"
#include "tests/collision_shapes.h"
#include "tests/game_stage.h"
#include "tests/nearly.h"

namespace {

// A character whose eyes are 2 m above its feet.
struct SWalking : SGameStage {
    SWalking()
    {
        Scene->CreateManager(ClassIdOf<CSceneMgrCharVis>);
        Toy->CharVisModelHandle = CSceneGlobalMgrCharVis::Get().GetHandle(*Model);
        PhyModel->CamTpsFovFromHSpeed = MakeCurve({ { 0, 60 }, { 10, 80 } });
        Toy->CharPhyModel = new CMwRefBuffer;
        Toy->CharPhyModel->Add(PhyModel.Get());
        Id = Add(*Toy);
        Char = Toy->GetCharVis();
        // The player index starts at bit 20: with 5 << 20 | 3, the camera reports player 5.
        Char->State.Id = 5 << 20 | 3;
        Char->View = { .Pos = { 0, 2, 0 }, .Fov = 90 };
    }
    // The toy leaves the scene first, while its models and the scene of the base class still
    // exist.
    ~SWalking() { Toy->RemoveFromScene(); }
    SCameraDesc Look(CGameControlCamera& camera, u32 id)
    {
        camera.GameScene = Game;
        camera.FollowedGameMobilId = id;
        camera.Update(0, 0.01f);
        SCameraDesc desc;
        camera.GetDesc(&desc);
        return desc;
    }

    const CMwNodRef<CPlugCharVisModel> Model = MakeCharVisModel();
    const CMwNodRef<CPlugCharPhyModel> PhyModel = new CPlugCharPhyModel;
    const CMwNodRef<CSceneToyCharacter> Toy = new CSceneToyCharacter;
    u32 Id;
    SCharVisInstance* Char;
};

} // namespace

TEST(FirstPersonCamera, SeesThroughTheEyes)
{
    SWalking stage;
    const CMwNodRef<CGameControlCameraFirstPerson> camera = new CGameControlCameraFirstPerson;
    stage.Char->State.Pos = { 1, 0, 0 };
    // The yaw of the body and of the eyes add up: 0.5 + 0.25 = 0.75. The eyes are at (1, 0, 0) +
    // (0, 2, 0).
    stage.Char->State.Yaw = 0.5f, stage.Char->View.Yaw = 0.25f;
    stage.Char->State.Pitch = 0.25f, stage.Char->View.Roll = 0.125f;
    const SCameraDesc desc = stage.Look(*camera, stage.Id);
    EXPECT_NEARLY(desc.Location, (SCameraFreeKey{ { 1, 2, 0 }, 0.25f, 0.75f, 0.125f }.GetLocation()));
    EXPECT_EQ(desc.Lens.Fov, 90);
    EXPECT_NEAR(desc.Lens.NearZ, 0.1132f, 1e-4f) << "its corners are 0.2 away";
    EXPECT_EQ(camera->FollowedPlayerIndex, 5);

    stage.Char->State.ZoomRatio = 65535; // the player has zoomed in
    EXPECT_FLOAT_EQ(stage.Look(*camera, stage.Id).Lens.Fov, 45);

    EXPECT_EQ(stage.Look(*camera, stage.MobilId).Location, stage.Mobil->GetLocation());
    EXPECT_EQ(camera->FollowedPlayerIndex, kNoPlayerIndex);
}

TEST(ThirdPersonCamera, StaysOutOfWalls)
{
    SWalking stage;
    const CMwNodRef<CGameControlCameraThirdPerson> camera = new CGameControlCameraThirdPerson;
    // Only the level part counts for the angle of view: 3 and 4 make 5 km/h, halfway along the
    // curve from 60 to 80 degrees, so 70. The 7 upward changes nothing.
    stage.Char->State.Vel = GmVec3{ 3, 7, 4 } / float(kKmhPerMps);
    const SCameraDesc free = stage.Look(*camera, stage.Id);
    EXPECT_NEARLY(free.Location, (GmIso4{ {}, { 0, 2, -3.5f } }));
    EXPECT_FLOAT_EQ(free.Lens.Fov, 70);

    CHmsCollZone& zone = stage.MakeCollisionZone();
    // The quarter turn stands the floor upright, 1 m behind the eyes. The camera then stops at 0.8
    // m instead of 3.5 m.
    const GmIso4 behind = { GmMat3().RotateX(kPi / 2), { 0, 2, -1 } };
    SHmsCollItem* const wall =
        zone.AddItem(Floor(50), 1, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build, behind);
    // the character's own body, which does not stop the camera
    zone.AddItem(Ball(1), 1, nullptr, EHmsCollCategory::Continuous, 6, {});
    zone.UpdateAll();
    EXPECT_NEARLY(stage.Look(*camera, stage.Id).Location.Transl, (GmVec3{ 0, 2, -0.8f }));
    zone.RemoveItem(wall);
    zone.UpdateAll();
    EXPECT_NEARLY(stage.Look(*camera, stage.Id).Location.Transl, (GmVec3{ 0, 2, -3.5f }));

    stage.Char->State.Pos.x = NAN; // other players may send such a position
    stage.Look(*camera, stage.Id);

    // This position shows that `GetDesc` leaves the caller's view alone if the followed mobil is
    // no character.
    SCameraDesc unchanged = { { {}, { 7, 7, 7 } }, {} };
    camera->FollowedGameMobilId = stage.MobilId; // this mobil is no character
    camera->GetDesc(&unchanged);
    EXPECT_EQ(unchanged.Location.Transl, (GmVec3{ 7, 7, 7 }));
}
