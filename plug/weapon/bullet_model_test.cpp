/*
 * Checks how bullet models are saved and loaded, how data of old versions is converted, and how
 * bullets fly. The tests of old data build a chunk word by word, load it into a bullet and compare
 * members, many of them written as text such as "Speed=7". The flight tests compare
 * GetLocationAtTime with numbers worked out beforehand.
 */
#include "plug/weapon/bullet_model.h"

#include "core/log.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"
#include "plug/shading/decals/decal_model.h"
#include "plug/shading/effects/particle_models.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/members.h"
#include "tests/nearly.h"

// Returns a stored bullet with settings of an old version: the version number, then `wordCount` values. `given` holds
// some of these values, with their places behind the version number. All others are kNone.
static std::vector<u8> OldSettings(u32 version, u32 wordCount, std::vector<std::pair<u32, SWord>> given)
{
    // The version is inserted last, so place 0 is the first value behind it. Each place has to be
    // below `wordCount`.
    std::vector<SWord> words(wordCount, kNone);
    for (const auto& [place, word] : given) words[place] = word;
    words.insert(words.begin(), version);
    return MakeStoredObject(0x03015001, words);
}

TEST(BulletModel, MembersSurviveAFile)
{
    ExpectMembersSurviveFile(CPlugBulletModel::ClassInfo, { "WarmUp" });

    // One unusual duration is enough to have version 3 of chunk 0x007 written. With the defaults,
    // the durations would not be in the file at all.
    CPlugBulletModel bullet, loaded;
    bullet.Bo_SpChargeDuration = 6000;
    ASSERT_TRUE(Load(loaded, Save(bullet)));
    EXPECT_EQ(loaded.Bo_SpChargeDuration, 6000u);
}

TEST(BulletModel, RefusesDataOfNewerPrograms)
{
    // The chunk holds nothing but the version 99, so the refusal has to come from the version
    // number itself.
    for (u32 chunk : { 0x090CD003, 0x090CD006, 0x090CD007 }) {
        CPlugBulletModel bullet;
        const CLogCapture log;
        EXPECT_FALSE(Load(bullet, MakeStoredObject(chunk, { 99 })));
        EXPECT_TRUE(log.Text.starts_with("Physics data was saved by a newer program")) << log.Text;
    }
}

TEST(BulletModel, DropsATriLaserCrosshairWithoutSprites)
{
    CPlugBulletModel bullet;
    // A failed load counts as not kept, too. The last check, which expects true, shows that
    // loading works.
    const auto isKept = [&] {
        CPlugBulletModel loaded;
        return Load(loaded, Save(bullet)) && loaded.BitmapCrosshairTriLaser;
    };
    bullet.BitmapCrosshairTriLaser = new CPlugBitmap;
    EXPECT_FALSE(isKept());
    bullet.BitmapCrosshairTriLaser->Atlas = new CPlugBitmapAtlas;
    EXPECT_FALSE(isKept());
    bullet.BitmapCrosshairTriLaser->Atlas->Sprites.resize(1);
    EXPECT_TRUE(isKept());
}

TEST(BulletModel, OldSettingsAreConverted)
{
    // The places follow the lines of ArchiveSettings and ArchiveLaterSettings. In version 7, place
    // 10 is ImpactBouncingN and place 11 the mode of explosion. From version 30 on, the type comes
    // first and the id takes places 1 and 2, so Speed moves to place 3.
    const struct {
        std::vector<u8> Chunk;
        const char* Members;
    } cases[] = {
        { OldSettings(0, 4, { { 0, 7.f }, { 2, 2.9f } }),
          "Speed=7 ExplosionDamage=2 ExplosionEnergyFromLifeTime.RealInterp=2" },
        { OldSettings(0, 4, { { 2, 1e20f } }), "ExplosionDamage=2147483647" },
        { OldSettings(0, 4, {}), "ExplosionDamage=0" },
        { OldSettings(7, 12, { { 10, 0.5f }, { 11, 0 } }),
          "ImpactBouncingT=0.5 ExplosionOnEndLife=1 ExplosionOnImpactCount=0" },
        { OldSettings(7, 12, { { 11, 1 } }), "ExplosionOnEndLife=1 ExplosionOnImpactCount=1" },
        { OldSettings(7, 12, { { 11, 2 } }), "ExplosionOnEndLife=0 ExplosionOnImpactCount=0" },
        { OldSettings(7, 12, { { 11, 7 } }), "ExplosionOnEndLife=0 ExplosionOnImpactCount=5" },
        { OldSettings(21, 27, { { 6, 4.f } }), "ExplosionBlowRadius=4 ExplosionDamageRadius=0" },
        { OldSettings(22, 27, { { 6, 4.f }, { 26, 0 } }), "ExplosionDamageRadius=4" },
        { OldSettings(22, 27, { { 6, 4.f }, { 26, 1 } }), "ExplosionDamageRadius=0" },
        { OldSettings(31, 39, { { 0, 3 }, { 1, 3 }, { 38, 0.25f } }),
          "BulletType=3 TriLaserRadiusAtOneMeter_Zoom0=0.25 TriLaserRadiusAtOneMeter_Zoom1=0.25" },
        { OldSettings(36, 47, { { 1, 3 }, { 44, 1 }, { 45, 0.5f }, { 46, -0.5f } }),
          "FireBulletPattern[0].x=0.5 FireBulletPattern[0].y=-0.5 FireBulletPattern[0].z=1" },
        { OldSettings(45, 54, { { 1, 3 }, { 42, 0 }, { 48, 1 }, { 49, 9 }, { 53, 0.5f } }),
          "ExplosionOnEndLife=1 ExplosionOnImpactCount=1 BulletVsRadiusMargin=0.5" },
    };
    for (const auto& [chunk, members] : cases) {
        SCOPED_TRACE(members);
        CPlugBulletModel bullet;
        // These values differ from the defaults, so that the case with the unknown mode 7 can show
        // that both members are left alone.
        bullet.ExplosionOnEndLife = false;
        bullet.ExplosionOnImpactCount = 5;
        ASSERT_TRUE(Load(bullet, chunk));
        ExpectMembers(bullet, members);
    }
}

TEST(BulletModel, ConvertsOldEffectsToImpactModels)
{
    constexpr u32 kSound = ClassIdOf<CPlugSound>, kParticles = ClassIdOf<CPlugParticleEmitterModel>;
    CPlugBulletModel bullet;
    ASSERT_TRUE(Load(bullet, MakeStoredObject(0x090CD003, { 1, kNone, kNone, kNone, kNone })));
    // The size of 3 is dropped here, because there is neither a picture nor an impact model.
    ASSERT_TRUE(Load(bullet, MakeStoredObject(0x090CD004, { 0, kNone, 3.f })));
    EXPECT_FALSE(bullet.ExplosionBullet || bullet.ImpactBounce);
    EXPECT_EQ(EvaluateCurve(bullet.SoundAlivePitchFromRemainingLifeTime, 5), 1);

    // Now the explosion has a sound and thus an impact model, so the next chunk can store its size
    // of 3 without a picture.
    ASSERT_TRUE(Load(bullet, MakeStoredObject(0x090CD003, { 1, kNone, 1, kSound, kEnd, kNone, kNone })));
    ASSERT_TRUE(
        Load(bullet, MakeStoredObject(0x090CD004, { 1, kNone, 3.f, 1, ClassIdOf<CPlugBitmap>, kEnd, 4.f, 0, 0 })));
    ASSERT_TRUE(Load(bullet, MakeStoredObject(0x090CD005, { 1, kNone, kNone, kNone, 1, kParticles, kEnd })));
    const CPlugParticleImpactModel& explosion = *bullet.ExplosionBullet->ImpactModels[0];
    const CPlugParticleImpactModel& bounce = *bullet.ImpactBounce->ImpactModels[0];
    EXPECT_TRUE(explosion.Sound && !explosion.Decal2dModel && !explosion.ParticleModel);
    EXPECT_EQ(explosion.Decal2dSize, 3);
    EXPECT_TRUE(!bounce.Sound && bounce.Decal2dModel->DiffuseA && bounce.ParticleModel);
    EXPECT_EQ(bounce.Decal2dSize, 4);
}

TEST(BulletModel, DerivesTheBulletTypeFromOldBeamData)
{
    constexpr u32 kBeam = ClassIdOf<CPlugBeamEmitterModel>;
    // A beam model alone gives type 1, Laser. If the flag in front is set, the type is 2, Beam.
    // Version 0 makes a beam model but leaves the type at 0.
    const struct {
        std::vector<SWord> Words;
        const char* Members;
    } cases[] = {
        { { 0, 0, 9.f, 3.f, 1, ClassIdOf<CPlugMaterial>, kEnd }, "BulletType=0 BeamVisualModel.Radius=1.5" },
        { { 1, 0, 9.f, kNone }, "BulletType=0 BeamMaxLength=9" },
        { { 2, 0, 9.f, 1, kBeam, kEnd, 1.f, 2.f, 3.f }, "BulletType=1 VisualOffsetFirstPerson.z=3" },
        { { 2, 1, 9.f, 1, kBeam, kEnd, 1.f, 2.f, 3.f }, "BulletType=2" },
    };
    for (const auto& [words, members] : cases) {
        CPlugBulletModel bullet;
        ASSERT_TRUE(Load(bullet, MakeStoredObject(0x090CD006, words))) << members;
        ExpectMembers(bullet, members);
    }
}

TEST(BulletFlight, FollowsGravityAndDrag)
{
    CPlugBulletModel bullet;
    bullet.Mass = 9.81f;
    bullet.FluidFriction = 0.5f;
    // SlowedTime is (1 - exp(-1)) / 0.5 = 1.2642, so x is 50 * 1.2642 = 63.21. SlowedFall is (2 -
    // 1.2642) / 0.5 = 1.4715, so y is 12.642 - 9.81 * 1.4715 = -1.793.
    const auto [location, velocity] = bullet.GetLocationAtTime(false, {}, { 50, 10, 0 }, 2);
    EXPECT_LT(Distance(location.Transl, GmVec3(63.2121f, -1.7932f, 0)), 2e-4f);
    EXPECT_LT(Distance(velocity, GmVec3(18.3940f, -8.7234f, 0)), 2e-4f);
    EXPECT_NEARLY(location.GetAxisZ(), velocity / Length(velocity));

    // The drags 1e-30 and 1e-6 use the power series, while 1e-4 gives a product of 2e-4 with the
    // time and uses the exact formula.
    for (const auto [drag, height] :
         { GmVec2(0, -19.62f), { 1e-30f, -19.62f }, { 1e-6f, -19.62f }, { 1e-4f, -19.6187f } }) {
        bullet.FluidFriction = drag;
        EXPECT_NEAR(bullet.GetLocationAtTime(false, {}, {}, 2).Location.Transl.y, height, 1e-4f) << drag;
    }

    const auto fixed = bullet.GetLocationAtTime(true, { 1, 2, 3 }, { 5, 0, 0 }, 2);
    EXPECT_EQ(fixed.Location.Transl, GmVec3(1, 2, 3));
    EXPECT_NEARLY(fixed.Location.GetAxisZ(), GmVec3(1, 0, 0));
    EXPECT_EQ(fixed.Velocity, GmVec3());
}

TEST(BulletFlight, ReturnsToItsStartAfterAUTurn)
{
    CPlugBulletModel bullet;
    bullet.TrajectoryUTurnDistance = 10;
    bullet.Speed = 5;
    // The bullet turns after 10 / 5 = 2 seconds. At 3 seconds it is where it was at 1 second, x =
    // 1 + 5 = 6. At 5 seconds the time is held at 0, so it rests at its start.
    for (const auto [time, x] : { GmVec2(1, 6), { 2, 11 }, { 3, 6 }, { 5, 1 } })
        EXPECT_EQ(bullet.GetLocationAtTime(false, { 1, 0, 0 }, { 5, 0, 0 }, time).Location.Transl, GmVec3(x, 0, 0));
}
