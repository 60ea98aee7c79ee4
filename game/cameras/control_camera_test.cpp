/*
 * Checks the plain camera controller from its stored form to the picture in the scene. Chunks
 * built from words are loaded and compared member by member, and a camera from the newest layout
 * has to save the same bytes as one from an old layout. The tests of the view use `SFollowing`,
 * whose mobil starts at (10, 20, 30): they change the camera or the mobil, and `Look` runs one
 * update and returns the view.
 */
#include "game/cameras/game_camera.h"

#include "scene/pocs/camera.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/game_stage.h"
#include "tests/nearly.h"

namespace {

struct SFollowing : SGameStage {
    SFollowing()
    {
        Camera->GameScene = Game;
        Camera->IsFollowing = true;
        Camera->FollowedGameMobilId = MobilId;
    }
    GmIso4 Look()
    {
        Camera->Update(0, 0.01f);
        SCameraDesc desc;
        Camera->GetDesc(&desc);
        return desc.Location;
    }

    const CMwNodRef<CGameControlCamera> Camera = new CGameControlCamera;
};

constexpr float kHalfTurn = 3.1415927f;

} // namespace

TEST(ControlCamera, ReadsItsOldChunks)
{
    // The floats rise from 1 to 23 over these lists, so a value that lands in the wrong member is
    // noticed. The second of the three flags here belongs to no member.
    const std::vector<SWord> following = { 1.f, 2.f, 3.f, 1, 1, 1, 4.f, 5.f, 6.f, 7.f, 8.f, 9.f };
    const char* const kFollowing = "RelativeFollowedPos.y=2 IsFirstPerson=1 IsFollowing=1 MaxSpeed=4 PlaneDist=5 "
                                   "MinDist=6 MaxDist=7 Fov=8 DefaultFov=9 ";
    const std::vector<SWord> place = { 1, 1.f, 0, 0, 0, 1.f, 0, 0, 0, 1.f, 10.f, 11.f, 12.f };
    const std::string kPlace = "UseForcedLocation=1 ";
    const std::vector<SWord> limits = { 13.f, 14.f, 1, 15.f, 16.f, 17.f };
    const std::string kLimits = "MinFov=13 MaxFov=14 UseForcedUp=1 ForcedUp.z=17 ";
    // Chunk 7 has the same numbers after its flag, but in another order: 19 is `MinNearZ` here and
    // `DefaultFarZ` there.
    const std::vector<SWord> planes = { 18.f, 19.f, 20.f, 21.f, 22.f, 23.f };
    const std::string kPlanes = "DefaultNearZ=18 MinNearZ=19 MaxNearZ=20 DefaultFarZ=21 MinFarZ=22 MaxFarZ=23 ";
    const auto join = [](std::initializer_list<std::vector<SWord>> parts) {
        std::vector<SWord> words;
        for (const auto& part : parts) words.insert(words.end(), part.begin(), part.end());
        return words;
    };
    const std::vector<SWord> id = { 3, 0xFFFFFFFF }; // an empty id in a file: the version of ids, then "no id"
    // Chunk 7 with a flag of 0 ends there, so the planes keep their -1. In chunk 9, the single 0
    // after the id is an empty name, which has to leave the id as it is.
    const struct {
        u32 Chunk;
        std::vector<SWord> Words;
        std::string Members;
    } cases[] = {
        { 0, following, kFollowing },
        { 1, join({ following, place }), kFollowing + kPlace },
        { 2, { 1 }, "UseOnlyFollowedMobilPosition=1" },
        { 5, { 13.f, 14.f }, "MinFov=13 MaxFov=14" },
        { 6, { 1, 15.f, 16.f, 17.f }, "UseForcedUp=1 ForcedUp.x=15 ForcedUp.z=17" },
        { 7, { 0 }, "DefaultNearZ=-1 MaxFarZ=-1" },
        { 7,
          { 1, 18.f, 19.f, 20.f, 21.f, 22.f, 23.f },
          "DefaultNearZ=18 DefaultFarZ=19 MinNearZ=20 MinFarZ=21 MaxNearZ=22 MaxFarZ=23" },
        { 8, { 1 }, "UseFollowedOrientation=1" },
        { 9, join({ following, place, { 1 }, id, { 0 }, limits, planes, { 1 } }),
          kFollowing + kPlace + "UseOnlyFollowedMobilPosition=1 " + kLimits + kPlanes + "UseFollowedOrientation=1" },
        { 11, join({ following, place, { 1 }, limits, planes, { 1 } }),
          kFollowing + kPlace + "UseOnlyFollowedMobilPosition=1 " + kLimits + kPlanes + "UseFollowedOrientation=1" },
    };
    CMwNodRef<CGameControlCamera> fromOld;
    for (const auto& [chunk, words, members] : cases) {
        SCOPED_TRACE(chunk);
        const CMwNodRef<CGameControlCamera> camera = new CGameControlCamera;
        EXPECT_TRUE(Load(*camera, MakeStoredObject(0x0306B000 + chunk, words)));
        ExpectMembers(*camera, members.c_str());
        EXPECT_FALSE(camera->IsSpectatorCam);
        if (chunk == 9) fromOld = camera;
    }
    const CMwNodRef<CGameControlCamera> fromNew = new CGameControlCamera;
    EXPECT_TRUE(Load(*fromNew, MakeStoredObject(0x0306B00C, join({ following, place, { 1 }, limits, planes, { 1 } }))));
    // `std::exchange` returns the flag for the check and clears it, because the camera from chunk
    // 9 doesn't have it set and the saved bytes below have to match.
    EXPECT_TRUE(std::exchange(fromNew->IsSpectatorCam, false)) << "only new files know it";
    EXPECT_EQ(ToHex(Save(*fromNew)), ToHex(Save(*fromOld)));
}

TEST(ControlCamera, OldNamesBecomeIds)
{
    const CMwNodRef<CGameControlCamera> camera = new CGameControlCamera;
    EXPECT_TRUE(Load(*camera, "04 B0 06 03  03 00 00 00  54 6F 70  01 DE CA FA"));
    EXPECT_EQ(camera->Id, CMwId("Top"));
    // The same camera is loaded again, so that the empty name finds an id to remove.
    EXPECT_TRUE(Load(*camera, "04 B0 06 03  00 00 00 00  01 DE CA FA"));
    EXPECT_FALSE(camera->Id.IsAssigned());
}

TEST(ControlCamera, FollowsItsMobil)
{
    SFollowing stage;
    // After a quarter turn, the z axis of the mobil lies along x, and the 2 of the offset goes to
    // x: 10 + 2 = 12.
    stage.Mobil->SetLocation({ GmMat3().RotateY(kHalfTurn / 2), { 10, 20, 30 } });
    stage.Camera->RelativeFollowedPos = { 0, 1, 2 }; // the mobil looks along x
    EXPECT_NEARLY(stage.Look().Transl, (GmVec3{ 12, 21, 30 }));
    EXPECT_NEARLY(stage.Look().GetAxisZ(), (GmVec3{ 1, 0, 0 }));

    // Now the offset counts along the map, and the 2 goes to z: 30 + 2 = 32.
    stage.Camera->UseOnlyFollowedMobilPosition = true;
    EXPECT_NEARLY(stage.Look(), (GmIso4{ {}, { 10, 21, 32 } }));
    stage.Camera->FollowedGameMobilId = kNoMobil;
    stage.Mobil->SetLocation({});
    EXPECT_NEARLY(stage.Look().Transl, (GmVec3{ 10, 21, 32 })) << "it stays where it was";
}

TEST(ControlCamera, UsesItsForcedLocationAndUpVector)
{
    SFollowing stage;
    stage.Camera->UseForcedUp = true;
    EXPECT_EQ(stage.Look(), (GmIso4{ {}, { 10, 20, 30 } })) << "it is upright already";

    stage.Camera->ForcedUp = { 1, 1, 0 };
    EXPECT_NEARLY(stage.Look().GetAxisY(), (GmVec3{ std::sqrt(0.5f), std::sqrt(0.5f), 0 }));
    EXPECT_NEARLY(stage.Look().GetAxisZ(), (GmVec3{ 0, 0, 1 }));

    // `UseForcedUp` is still set, but the forced location wins, and the up vector is that of the
    // rotation about x.
    stage.Camera->UseForcedLocation = true;
    stage.Camera->ForcedLocation = { GmMat3().RotateX(1), { 1, 2, 3 } };
    EXPECT_EQ(stage.Look(), (GmIso4{ GmMat3().RotateX(1), { 11, 22, 33 } }));
    // Without following, nothing is added, and (1, 2, 3) is a place on the map.
    stage.Camera->IsFollowing = false;
    EXPECT_EQ(stage.Look(), stage.Camera->ForcedLocation);
}

TEST(GameCamera, AppliesTheCameraStateToItsSceneCamera)
{
    SFollowing stage;
    stage.Camera->IsFirstPerson = true;
    stage.Camera->FollowedPlayerIndex = 3;
    stage.Camera->Speed = { 0, 0, 7 };
    // `GetCameraState` only reads the view that an update has left, so one has to run first.
    stage.Look();
    SGameCameraState state;
    stage.Camera->GetCameraState(&state);
    EXPECT_EQ(state.Desc.Lens.StereoScreenDist, 0.5f);
    EXPECT_EQ(state.FirstPersonMobilId, stage.MobilId);
    EXPECT_EQ(state.FirstPersonPlayerIndex, 3);

    const CMwNodRef<CGameCamera> camera = new CGameCamera;
    stage.Scene->AddObject(*camera->SceneCamera);
    camera->SetCameraState(state);
    EXPECT_EQ(camera->SceneCamera->GetLocation().Transl, (GmVec3{ 10, 20, 30 }));
    // The controller left both planes at -1, so 0.2 and 50000 are chosen on the way to the
    // picture.
    const SHmsCameraDesc shown = camera->SceneCamera->GetCameraDesc(true, true);
    EXPECT_FLOAT_EQ(shown.Fov, 75);
    EXPECT_EQ(shown.NearZ, 0.2f);
    EXPECT_EQ(shown.FarZ, 50000);

    stage.Camera->IsFirstPerson = false;
    // The same state is filled again: the 0.5 and the player index of the first call must not
    // survive.
    stage.Camera->GetCameraState(&state);
    EXPECT_EQ(state.Desc.Lens.StereoScreenDist, -1);
    EXPECT_EQ(state.FirstPersonPlayerIndex, kNoPlayerIndex);
    EXPECT_EQ(state.FollowedMobilId, stage.MobilId);
}
