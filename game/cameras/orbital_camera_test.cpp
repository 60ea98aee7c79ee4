/*
 * Checks that the target camera and the orbital camera take the right view, against numbers worked
 * out by hand. A stage couples one camera with one mobil; a test changes public fields or sends
 * input, runs an update, and compares the resulting location or the fields that the update
 * changed. State stays in the camera between updates, so the steps within a test depend on their
 * order. The last test builds stored objects from words and compares the loaded members.
 */
#include "game/cameras/orbital_camera.h"

#include "plug/character/char_phy_model.h"
#include "scene/characters/bodies/mgr_body.h"
#include "scene/characters/mgr_char_vis.h"
#include "tests/camera_user.h"
#include "tests/character_model.h"
#include "tests/chunk_words.h"
#include "tests/collision_shapes.h"
#include "tests/fixtures.h"
#include "tests/game_stage.h"
#include "tests/nearly.h"

namespace {

// A mobil at x = 10 with a camera of type `T` that has it as its target. Input events of the stage
// go through `Listener` to the camera, which the lambda reaches through `this`.
template <class T> struct SWatching : SCameraUserStage, SGameStage {
    SWatching()
    {
        Camera->GameScene = Game;
        Camera->SetTargetGameMobilId(MobilId);
        Mobil->SetLocation({ {}, { 10, 0, 0 } });
        Listener = [this](const SInputValue& event) { Camera->OnInputEvent(event); };
    }
    // Runs one update before it reads the view, so fields changed since the last call take effect.
    // `time` stays 0 unless a test needs smoothing, which moves on only when the time grows.
    GmIso4 Look(u32 time = 0)
    {
        Camera->Update(time, 0.01f);
        SCameraDesc desc;
        Camera->GetDesc(&desc);
        return desc.Location;
    }

    const CMwNodRef<T> Camera = new T;
};

} // namespace

TEST(TargetCamera, LooksAtItsTarget)
{
    SWatching<CGameControlCameraTarget> stage;
    EXPECT_NEARLY(stage.Look().GetAxisZ(), (GmVec3{ 1, 0, 0 }));
    EXPECT_NEARLY(stage.Look().GetAxisY(), (GmVec3{ 0, 1, 0 }));
    // The offset puts the point to look at to { 10, 10, 0 }, so from the origin the camera looks
    // up at 45 degrees.
    stage.Camera->RelativeTargetLocation.Transl = { 0, 10, 0 };
    EXPECT_NEARLY(stage.Look().GetAxisZ(), GmVec3({ 1, 1, 0 }) / std::sqrt(2.f));
    stage.Camera->IsUpLinked = true;
    stage.Mobil->SetLocation({ GmMat3().RotateX(kPi / 2), { 10, 0, 0 } }); // the upward axis of the mobil lies along z
    // The offset turns with the mobil, so the point is now { 10, 0, 10 } and the direction { 1, 0,
    // 1 } / sqrt(2). What remains of the z axis at a right angle to it is { -0.5, 0, 0.5 }, which
    // has this unit vector.
    EXPECT_NEARLY(stage.Look().GetAxisY(), (GmVec3{ -std::sqrt(0.5f), 0, std::sqrt(0.5f) }));

    stage.Mobil->RemoveFromScene();
    // Two updates in a row must agree: without a target in the scene, `TargetLocation` is neither
    // set anew nor moved by the offset again.
    const GmIso4 last = stage.Look();
    EXPECT_NEARLY(stage.Look(), last) << "what has left the scene stays where it was";
}

TEST(TargetCamera, LagsBehindTheFollowedMobil)
{
    SWatching<CGameControlCameraTarget> stage;
    const CMwNodRef<CSceneMobil> cart = NewMobil();
    stage.Camera->IsFollowing = stage.Camera->Interpolate = true;
    stage.Camera->FollowedGameMobilId = stage.Add(*cart, { {}, { 0, 0, 100 } });
    // `Interpolate` must be set before this call, because smoothing starts at the change from
    // inactive to active. It begins at the present location, here z = 0.
    stage.Camera->SetIsActive(true);
    // The first smoothed frame only records the time and the wanted position, so the camera has
    // not moved yet.
    float z = stage.Look(0).Transl.z;
    EXPECT_EQ(z, 0);
    u32 time = 0;
    while (time < 10000 && z < 99.5f) {
        const float former = z;
        // At 30 units in a second, a frame of 20 ms moves the camera by 0.6.
        z = stage.Look(time += 20).Transl.z;
        EXPECT_LE(z - former, 0.6001f) << "30 units in a second";
    }
    // After 166 frames, at 3320 ms, the camera is at 99.6 and the loop ends. The full way would
    // take 100 / 30 s, or 3333 ms.
    EXPECT_NEAR(float(time), 3333, 40);
    // At most 0.5 from the goal, smoothing has switched itself off, so the next update takes the
    // followed position as it is.
    EXPECT_EQ(stage.Look(time + 20).Transl.z, 100);
}

TEST(OrbitalCamera, CirclesItsTarget)
{
    SWatching<CGameControlCameraOrbital3d> stage;
    // With a longitude of 0, the camera is on the negative z side of the target, at a distance of
    // `Radius` = 7.
    EXPECT_NEARLY(stage.Look(), (GmIso4{ {}, { 10, 0, -7 } }));
    // Half a unit is a quarter turn, which leads to the negative x side: 10 - 7 = 3.
    stage.Camera->Longitude = 0.5f;
    EXPECT_NEARLY(stage.Look().Transl, (GmVec3{ 3, 0, 0 }));
    stage.Camera->Latitude = 1;
    EXPECT_NEARLY(stage.Look().Transl, (GmVec3{ 10, 7, 0 }));

    stage.Camera->Longitude = 0.9f;
    // `RotateSpeed.x` scales the turn: 0.9 + 0.25 * 0.8 = 1.1, which wraps around to -0.9.
    stage.Camera->RotateLongitude(0.25f);
    EXPECT_NEAR(stage.Camera->Longitude, -0.9f, 1e-5f);
    // A negative argument raises the latitude, which is already at `LatitudeMax` and must stay
    // there.
    stage.Camera->RotateLatitude(-9);
    EXPECT_EQ(stage.Camera->Latitude, 1);

    const auto roll = [&](float notches) { return stage.Camera->OnInputEvent(RealInput(Input("_MouseZ"), notches)); };
    // Makes room for a notch of the wheel, which changes the radius by 15: 7 + 15 = 22 would
    // exceed the default maximum of 10.
    stage.Camera->RadiusMax = 100;
    EXPECT_TRUE(roll(-1));
    EXPECT_FLOAT_EQ(stage.Camera->Radius, 22);
    // Two notches forward would lead to 22 - 30 = -8. Even with a negative `RadiusMin`, the radius
    // must stay positive, so it ends at 0.1.
    stage.Camera->RadiusMin = -5;
    roll(1), roll(1);
    EXPECT_EQ(stage.Camera->Radius, 0.1f);
    stage.Camera->CanCameraZoom = false;
    EXPECT_FALSE(roll(-1));
}

TEST(OrbitalCamera, BorderRotationDoesNotDependOnFrameRate)
{
    // Both runs cover half a second, in long or short frames. The time passed is 0 throughout, so
    // the turn must come from the period: 0.8 * 0.5 = 0.4 and 1 * 0.5 = 0.5.
    for (const u32 frames : { 20, 240 }) {
        SWatching<CGameControlCameraOrbital3d> stage;
        stage.Camera->UsingBorderToRotate = true;
        stage.Point({ 0.99f, -0.99f });
        for (u32 i = 0; i < frames; ++i) stage.Camera->Update(0, 0.5f / float(frames));
        EXPECT_NEAR(stage.Camera->Longitude, 0.4f, 1e-4f);
        EXPECT_NEAR(stage.Camera->Latitude, 0.5f, 1e-4f);
    }
}

TEST(OrbitalCamera, StopsAtAWall)
{
    SWatching<CGameControlCameraOrbital3d> stage;
    CHmsCollZone& zone = stage.MakeCollisionZone();
    // The quarter turn about x sets the floor upright at z = -4, between the target at z = 0 and
    // the camera at z = -7.
    const GmIso4 upright = { GmMat3().RotateX(kPi / 2), { 10, 0, -4 } }; // the wall faces the target
    SHmsCollItem* const wall =
        zone.AddItem(Floor(50), 1, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build, upright);
    zone.UpdateAll();
    // A ball with a radius of 5 around the target already reaches through the wall, which is only
    // 4 away. The camera still has to stay on the near side, here 0.2 in front of the wall.
    EXPECT_NEARLY(stage.Look().Transl, (GmVec3{ 10, 0, -3.8f })) << "nearer than the ball is wide";
    // This ball fits in between. Its center stops 1 before the wall, at -4 + 1 = -3.
    stage.Camera->OcclusionTargetRadius = 1;
    EXPECT_NEARLY(stage.Look().Transl, (GmVec3{ 10, 0, -3 }));
    stage.Camera->OcclusionIsEnable = false;
    EXPECT_NEARLY(stage.Look().Transl, (GmVec3{ 10, 0, -7 }));
    // Occlusion is on again before the wall goes, so the full distance afterwards shows that
    // nothing but the wall held the camera back.
    stage.Camera->OcclusionIsEnable = true;
    zone.RemoveItem(wall);
    zone.UpdateAll();
    EXPECT_NEARLY(stage.Look().Transl, (GmVec3{ 10, 0, -7 }));
}

TEST(OrbitalCamera, IsNotBlockedByItsTargetCharacter)
{
    SWatching<CGameControlCameraOrbital3d> stage;
    CHmsCollZone& zone = stage.MakeCollisionZone();
    stage.Scene->CreateManager(ClassIdOf<CSceneMgrCharVis>);
    auto& bodies = static_cast<CSceneMgrBody&>(*stage.Scene->CreateManager(ClassIdOf<CSceneMgrBody>));
    const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
    const CMwNodRef<CPlugBodyGraph> graph = new CPlugBodyGraph;
    graph->AddVertex(0);
    auto* const visuals = new CSceneBodyVisParams(*stage.Scene, *CSceneGlobalMgrCharVis::Get().GetHandle(*model));
    bodies.Init({ .CollZone = &zone,
                  .PhyModel = new CPlugCharPhyModel,
                  .VisParams = visuals,
                  .Graph = graph.Get(),
                  .AnimFile = new CPlugAnimFile });
    bodies.StartBodies();
    bodies.Simulate(25, 25, {});
    ASSERT_EQ(bodies.GetBodies().size(), 1u);
    SBody& body = *bodies.GetBodies()[0];
    // gives the character a ball as its collision shape, because the ball that the camera moves cannot hit a cylinder
    zone.RemoveItem(body.CollItem);
    body.CollItem =
        zone.AddItem(Ball(1), 1, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build, { {}, { 0, 1, 0 } });
    zone.UpdateAll();
    const GmVec3 aboveHead = { 0, 3, 0 };
    stage.Camera->RelativeTargetLocation.Transl = aboveHead;
    stage.Camera->OcclusionTargetRadius = 0.1f;
    // Puts the camera straight below its target, at 3 - 7 = -4. The ball of the character fills
    // the heights from 0 to 2 and so lies in between.
    stage.Camera->Latitude = -1;
    stage.Mobil->SetLocation({});
    EXPECT_GT(stage.Look().Transl.y, 0) << "it is in the way to somebody else";
    // A mobil found by its id takes precedence over `TargetMobil`, so the id must be cleared for
    // the character to become the target.
    stage.Camera->SetTargetGameMobilId(0xFFFFFFFF);
    stage.Camera->TargetMobil = body.Toy.Get();
    EXPECT_NEARLY(stage.Look().Transl, aboveHead - GmVec3({ 0, 7, 0 }));
}

TEST(OrbitalCamera, FitsItsWholeTargetIntoTheView)
{
    SWatching<CGameControlCameraOrbital3d> stage;
    struct CBox : CSceneMobil {
        // A box with unequal sides and a center away from the origin of the mobil, so that a
        // mix-up of the two would show. The half diagonal is sqrt(4 + 4 + 1) = 3 long.
        void GetBBox(GmBoxAligned* box) const override { *box = { { 0, 5, 0 }, { 2, 2, 1 } }; }
    };
    const CMwNodRef<CBox> box = new CBox;
    box->SetSolid(NewSolid().Get());
    stage.Camera->SetTargetGameMobilId(stage.Add(*box, { {}, { 1, 0, 0 } }));
    stage.Camera->UseAutoRadiusFromTargets = true;
    stage.Look();
    // Half of the field of view of 50 degrees is 25, which gives a radius of about 6.43.
    EXPECT_NEAR(stage.Camera->Radius, 3 / std::tan(25 * kPi / 180), 1e-4f);
    EXPECT_EQ(stage.Camera->TargetLocation.Transl, (GmVec3{ 1, 5, 0 }));

    stage.Camera->UseFollowedOrientation = true;
    stage.Camera->Longitude = 0.5f; // the camera looks at the mobil from its side
    const float radius = stage.Camera->Radius;
    // Repeated updates must give the same place, so the orientation of the target must not add up
    // from frame to frame.
    for (u32 i = 0; i < 3; ++i) EXPECT_NEARLY(stage.Look().Transl, (GmVec3{ 1 - radius, 5, 0 }));
    // A quarter turn about y takes the negative x side of the mobil to positive z, and the camera
    // goes along.
    box->SetLocation({ GmMat3().RotateY(kPi / 2), { 1, 0, 0 } });
    EXPECT_NEARLY(stage.Look().Transl, (GmVec3{ 1, 5, radius })) << "it turns with its target";
}

TEST(OrbitalCamera, ReadsItsOldChunks)
{
    // The words that begin each chunk with an orbit. The numbers differ from one another, so that
    // members read in the wrong order would be noticed.
    const std::vector<SWord> header = { 1.f, 2.f, 3.f, 4.f, 5.f, 0, 0, 1 };
    const std::vector<SWord> orbit = { 10.f, 11.f, 12.f, 13.f, 14.f, 15.f, 16.f, 17.f, 18.f };
    // The latitude of 13 lies outside its limits of 17 and 18: loading is expected to keep stored
    // values as they are.
    const std::string kOrbit = "RadiusScale.z=3 RotateSpeed.y=5 OcclusionIsEnable=0 CanCameraMove=0 "
                               "UsingBorderToRotate=1 MouseBorderMoveSize=6 OcclusionTargetRadius=10 "
                               "OcclusionDistFromHit=11 Radius=12 Latitude=13 Longitude=14 RadiusMin=15 RadiusMax=16 "
                               "LatitudeMin=17 LatitudeMax=18 ";
    // Puts the words that differ between chunks in their places, between the two common parts and
    // after them.
    const auto join = [&](std::vector<SWord> between, std::vector<SWord> after = {}) {
        std::vector<SWord> words = header;
        for (const auto& part : { between, orbit, after }) words.insert(words.end(), part.begin(), part.end());
        return words;
    };
    // The members are those expected after loading. Chunk 6 stores a hundredth of the sensitivity,
    // so 0.25 becomes 25.
    const struct {
        u32 Chunk;
        std::vector<SWord> Words;
        std::string Members;
    } cases[] = {
        { 0, join({ 1, 1, 6.f, 0, 0, 0, 0, 0, 7.f, 8.f }), kOrbit + "MinFov=7 MaxFov=8" },
        { 1, join({ 6.f, 7.f, 8.f }), kOrbit + "MinFov=7 MaxFov=8" },
        { 3, { 2.f }, "WheelSensitivity=2" },
        { 4, { 2.f }, "FovKeySensitivity=2" },
        { 5, join({ 6.f }, { 19.f, 20.f, 21.f }), kOrbit + "WheelSensitivity=20 FovKeySensitivity=21" },
        { 6, { 0.25f }, "ZoomKeySensitivity=25" },
    };
    for (const auto& [chunk, words, members] : cases) {
        SCOPED_TRACE(chunk);
        // A new camera for each chunk, so that values from the chunk before cannot satisfy the
        // check.
        const CMwNodRef<CGameControlCameraOrbital3d> camera = new CGameControlCameraOrbital3d;
        EXPECT_TRUE(Load(*camera, MakeStoredObject(0x0306E000 + chunk, words)));
        ExpectMembers(*camera, members.c_str());
    }
    const CMwNodRef<CGameControlCameraTarget> camera = new CGameControlCameraTarget;
    EXPECT_TRUE(Load(*camera, MakeStoredObject(0x03072000, { 1.f, 2.f, 3.f, 1, 1, 4.f })));
    // The oldest chunk of the target camera stores only a translation, so the rotation must remain
    // the identity.
    EXPECT_EQ(camera->RelativeTargetLocation, (GmIso4{ {}, { 1, 2, 3 } }));
    ExpectMembers(*camera, "IsUpLinked=1 Interpolate=1 LookAtFactor=4");
}
