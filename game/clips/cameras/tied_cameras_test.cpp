/*
 * Checks path and custom cameras by playing them in a clip: the shape of their curves, their
 * timing, and how they follow a player. The film fixture owns a clip with one camera block; a test
 * sets keys, starts the clip and reads the shot at a time. Tests that need no player work on a
 * bare block instead. FollowAPlayer is shared, because both kinds of camera get their ties to
 * players from the same base class.
 */
#include "game/clips/cameras/camera_custom.h"
#include "game/clips/cameras/camera_path.h"
#include "tests/fixtures.h"
#include "tests/game_stage.h"
#include "tests/played_clip.h"

#include <gtest/gtest.h>

#include <random>

namespace {

template <class Block> struct SFilm : SPlayedClip {
    // Camera is initialized before this body runs, so it can be added here already.
    SFilm() { Add(*Camera); }
    // Puts the keys one second apart, starting at 0 for a camera without keys.
    void SetKeys(std::initializer_list<GmVec3> places)
    {
        for (const GmVec3& place : places) {
            auto& key = Camera->Keys.Keys.emplace_back();
            key.Time = float(Camera->GetKeyCount() - 1);
            key.Value.Pos = place;
        }
    }
    // The result refers to the shot inside the context, which the next call changes. Copy it to
    // keep it for longer.
    const SCameraDesc& SeeAt(float time)
    {
        SPlayedClip::SeeAt(time);
        return Player->GetBlockContext().CameraShot.Desc;
    }

    const CMwNodRef<Block> Camera = new Block;
};
using CPathFilm = SFilm<CGameCtnMediaBlockCameraPath>;
using CCustomFilm = SFilm<CGameCtnMediaBlockCameraCustom>;

} // namespace

// The expected lengths are the distance divided by the sum of the weights at both ends: 10 / (1 +
// 1) = 5 with weight 1, and 10 / (1 + 3) = 2.5 with weight 3. A weight of 0 or NaN has to count as
// 1.
TEST(CameraPath, KeyWeightsChangeLengthsButNotThePath)
{
    for (const auto& [weight, first, second] :
         { std::tuple{ 1.f, 5.f, 10.f }, { 3.f, 2.5f, 5.f }, { 0.f, 5.f, 10.f }, { NAN, 5.f, 10.f } }) {
        SCOPED_TRACE(weight);
        CPathFilm film;
        film.SetKeys({ {}, { 10, 0, 0 }, { 30, 0, 0 } });
        film.Camera->Keys.Keys[1].Weight = weight;
        film.Start(1);
        // The same for all weights. It fits a cubic with slopes of 5 at the first key and 15 at
        // the second: 5 + (5 - 15) / 8 = 3.75. Looking at the camera also makes it compute the
        // lengths that are read next.
        EXPECT_FLOAT_EQ(film.SeeAt(0.5f).Location.Transl.x, 3.75f);
        const auto lengths = Member<CFastArray<float>>(*film.Camera, "Lengths");
        ASSERT_EQ(lengths.size(), 2u);
        EXPECT_FLOAT_EQ(lengths[0], first);
        EXPECT_FLOAT_EQ(lengths[1], second);
        EXPECT_FLOAT_EQ(Member<float>(*film.Camera, "CurveLength"), first + second);
    }
}

TEST(CameraPath, TurnsOnTheSpot)
{
    CPathFilm film;
    film.SetKeys({ {}, { 10, 0, 0 }, { 10, 0, 0 }, { 20, 0, 0 } });
    for (const u32 i : { 2, 3 }) {
        film.Camera->Keys.Keys[i].Value.Yaw = 1;
        // The key holds its orientation separately from Yaw, so it has to be brought up to date by
        // hand.
        film.Camera->Keys.Keys[i].UpdateOrientation();
    }
    film.Start(1);
    // The second and third key share a place, so this stretch has no length. The camera must still
    // turn evenly: halfway from yaw 0 to yaw 1 is 0.5.
    const GmVec3 ahead = film.SeeAt(1.5f).Location.GetAxisZ();
    EXPECT_NEAR(std::atan2(ahead.x, ahead.z), 0.5f, 1e-4f);
}

TEST(CameraPath, ShowsAKeyAsSoonAsItIsThere)
{
    CPathFilm film;
    film.SetKeys({ {}, { 10, 0, 0 }, { 30, 0, 0 } });
    film.Start(1);
    // Makes the camera compute its path before the key is added, so that the test would notice if
    // the old path stayed in use.
    film.SeeAt(1.5f);
    const s32 index = film.Camera->InsertKeyAt(1.5f);
    ASSERT_EQ(index, 2);
    film.Camera->Keys.Keys[index].Value.Pos.y = 7;
    // Needed after writing to a key directly: it marks the path as out of date.
    film.Camera->OnKeysChanged();
    EXPECT_EQ(film.SeeAt(1.5f).Location.Transl.y, 7);
    EXPECT_FLOAT_EQ(film.SeeAt(2).Location.Transl.x, 30);
}

TEST(CameraCustom, InterpolatesByTheModeOfEachKey)
{
    // At a quarter of the way, FixedTangent with flat position tangents gives 10 * 0.15625 =
    // 1.5625. The tangents have the same type as the values, so their Fov is 60 by default, which
    // adds 60 * (0.140625 - 0.046875) = 5.625 to the field of view.
    constexpr struct {
        ECameraInterp Interp;
        float X, Fov;
    } kWays[] = {
        { ECameraInterp::None, 0, 60 },
        { ECameraInterp::Linear, 2.5f, 60 },
        { ECameraInterp::Hermite, 2.5f, 60 }, // the same as Linear, because there are only two keys
        { ECameraInterp::FixedTangent, 1.5625f, 65.625f },
    };
    for (const auto& [interp, x, fov] : kWays) {
        SCOPED_TRACE(u32(interp));
        CCustomFilm film;
        film.SetKeys({ {}, { 10, 0, 0 } });
        film.Camera->Keys.Keys[0].Interp = interp;
        film.Start(1);
        const SCameraDesc shot = film.SeeAt(0.25f);
        EXPECT_FLOAT_EQ(shot.Location.Transl.x, x);
        EXPECT_FLOAT_EQ(shot.Lens.Fov, fov) << "files give it a slope, too";
        EXPECT_EQ(film.SeeAt(1).Location.Transl.x, 10);
    }
}

TEST(CameraCustom, KeepsItsCurveWhenCut)
{
    // The fixed seed gives the same keys on each run.
    std::mt19937 random(3);
    std::uniform_real_distribution<float> number(-2, 2);
    const auto any = [&] { return number(random); };
    const auto anyPlace = [&] { return GmVec3{ any(), any(), any() }; };
    const CMwNodRef<CGameCtnMediaBlockCameraCustom> camera = new CGameCtnMediaBlockCameraCustom;
    for (u32 i = 0; i < 12; ++i) {
        SMediaCustomKey& key = camera->Keys.Keys.emplace_back();
        // The shift stays within 0.4 s, so neighbouring keys remain at least about 0.2 s apart and
        // in order.
        key.Time = float(i) + 0.2f * any();
        key.Interp = ECameraInterp(i % 4);
        for (SCameraTrackKey::SValue* const value : { &key.Value, &key.LeftTangent, &key.RightTangent })
            *value = { anyPlace(), any(), any(), any(), any(), any(), anyPlace() };
    }
    // Each range lies inside the one before, so the later rounds cut a curve that has been cut
    // already. The last one is shorter than the usual distance between keys.
    for (const auto& [min, max] : { std::pair{ 1.3f, 9.4f }, { 3.1f, 6.7f }, { 5.01f, 5.4f } }) {
        const auto look = [&, min = min, max = max] {
            std::vector<SCameraTrackKey::SValue> seen;
            for (u32 i = 0; i <= 100; ++i) seen.push_back(camera->GetKeyAt(min + (max - min) * float(i) / 100).Value);
            return seen;
        };
        const auto before = look();
        camera->CropToRange(min, max);
        EXPECT_FLOAT_EQ(camera->GetStart(), min);
        EXPECT_FLOAT_EQ(camera->GetEnd(), max);
        const auto after = look();
        for (size_t i = 0; i < before.size(); ++i) {
            EXPECT_NEAR(before[i].Pos.x, after[i].Pos.x, 1e-4f) << i;
            EXPECT_NEAR(before[i].Yaw, after[i].Yaw, 1e-4f) << i;
            EXPECT_NEAR(before[i].Fov, after[i].Fov, 1e-4f) << i;
        }
    }
    const CMwNodRef<CGameCtnMediaBlockCameraCustom> still = new CGameCtnMediaBlockCameraCustom;
    still->Keys.Keys.resize(3); // all keys have the same time
    // With no time between the keys, scaling a tangent by a ratio of durations could give NaN,
    // which would fail the comparison below.
    still->CropToRange(0.5f, 1);
    for (const SMediaCustomKey& key : still->Keys.Keys) EXPECT_EQ(key.LeftTangent.Pos, GmVec3());
}

template <class Film> static void FollowAPlayer()
{
    SGameStage stage;
    Film film;
    film.Context->GameScene = stage.Game;
    film.SetKeys({ { 0, 5, -10 }, { 0, 5, -10 } });
    // Index 0 is the local player. The positions of the keys are now offsets from that player: (x,
    // 20, 0) plus (0, 5, -10) is (x, 25, -10).
    for (auto& key : film.Camera->Keys.Keys) key.Anchor = key.Target = 0;
    film.Start(1);
    film.Player->SetLocalPlayerGameMobilId(stage.MobilId);
    for (const float x : { 0.f, 70.f }) {
        stage.Mobil->SetLocation({ {}, { x, 20, 0 } }, nullptr);
        const GmIso4 shot = film.SeeAt(0.5f).Location;
        EXPECT_EQ(shot.Transl, (GmVec3{ x, 25, -10 }));
        // Brings the player's place into the camera's space. After normalizing, z is 1 only if the
        // player is straight ahead.
        GmVec3 seen = GmVec3{ x, 20, 0 }.InverseTransform(shot);
        EXPECT_TRUE(seen.Normalize());
        EXPECT_NEAR(seen.z, 1, 1e-5f) << "in the middle of the picture";
    }
    film.Player->SetLocalPlayerGameMobilId(0xFFFFFFFF);
    const GmIso4 shot = film.SeeAt(0.5f).Location;
    // Without an anchor, the same numbers are a place on the map, and without a target the camera
    // keeps the key's own angles.
    EXPECT_EQ(shot, (GmIso4{ {}, { 0, 5, -10 } })) << "the player is gone";
}
TEST(CameraPath, FollowsAPlayer) { FollowAPlayer<CPathFilm>(); }
TEST(CameraCustom, FollowsAPlayer) { FollowAPlayer<CCustomFilm>(); }

TEST(CameraPath, MovesWithTheMap)
{
    const CMwNodRef<CGameCtnMediaBlockCameraPath> camera = new CGameCtnMediaBlockCameraPath;
    camera->OnCreate();
    for (SMediaPathKey& key : camera->Keys.Keys) key.Value.Pos = { 1, 0, 0 };
    camera->Keys.Keys[1].Anchor = 0;
    // The order matters: the key is first moved from x = 1 to x = 11 and then turned a quarter
    // about the origin of the map.
    camera->TransformPositions({ { 10, 0, 0 }, { 0, kPi / 2, 0 }, false });
    const SMediaPathKey& key = camera->Keys.Keys[0];
    EXPECT_TRUE(key.Value.Pos.IsNearlyEqual(GmVec3(11, 0, 0).MultMat3(GmMat3().RotateY(kPi / 2))));
    EXPECT_FLOAT_EQ(key.Value.Yaw, kPi / 2);
    EXPECT_EQ(camera->Keys.Keys[1].Value.Pos, (GmVec3{ 1, 0, 0 })) << "that one is the player's";
}
