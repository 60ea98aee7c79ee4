/*
 * Checks the lists of guns and bullets, and compares the laser's aim with hand-placed balls and
 * with a separate search through random ones. The fixture has a gun at the origin that points
 * along z, with a range of 100 and a zoom halfway between its two spreads. Tests aim through Aim,
 * which updates the zone before AimTest searches it.
 */
#include "scene/bullets/mgr_bullet_phy.h"

#include "core/gm/gm_random.h"
#include "hms/physics/coll_zone.h"
#include "plug/weapon/bullet_model.h"
#include "scene/scene_phy.h"
#include "tests/collision_shapes.h"
#include "tests/nearly.h"

namespace {

struct Bullets : testing::Test {
    Bullets()
    {
        Model->BeamMaxLength = 100;
        Model->TriLaserRadiusAtOneMeter_Zoom0 = 0.1f;
        Model->TriLaserRadiusAtOneMeter_Zoom1 = 0.02f;
        // The model gets index 0, which is the ModelIndex of a new gun.
        Manager.BulletModels->Add(Model.Get());
        Gun.LaserZoom = 0.5f;
    }
    SHmsCollItem* AddBall(float radius, const GmVec3& at, u32 group)
    {
        const auto category = group == SHmsCollItem::Actor ? EHmsCollCategory::Continuous : EHmsCollCategory::Static;
        return Zone.AddItem(Ball(radius), 0, nullptr, category, group, { {}, at });
    }
    SSceneAim Aim()
    {
        Zone.UpdateAll();
        return Manager.AimTest(Zone, Gun);
    }

    CMwNodRef<CPlugBulletModel> Model = new CPlugBulletModel;
    CSceneMgrBulletPhy Manager;
    // Members are constructed in the order of their declaration, so Manager must come before this
    // reference to a gun that it owns.
    SSceneGun& Gun = Manager.AddGun(0x0FF00003);
    CHmsCollZone Zone;
};

} // namespace

TEST_F(Bullets, AreRemovedWithTheirGun)
{
    std::vector<SSceneGun*> guns;
    for (u32 i = 0; i < 5; ++i) guns.push_back(&Manager.AddGun(0x0FF00000 + i));
    // The index runs through 0, 2, 4, 1, 3 and starts again, so each of the five guns gets ten
    // bullets, and they lie mixed in the list.
    for (u32 i = 0; i < 50; ++i) Manager.AddBullet(*guns[i * 7 % 5]);
    Manager.RemoveBullet(*Manager.GetBullets()[3]); // this bullet belongs to the second gun
    Manager.RemoveGun(*guns[1]);
    // Of 50 bullets, one was removed by itself and the other nine of that gun went with it.
    ASSERT_EQ(Manager.GetBullets().size(), 40u);
    for (u32 i = 0; i < 40; ++i) {
        EXPECT_EQ(Manager.GetBullets()[i]->IndexInManager, i);
        EXPECT_NE(Manager.GetBullets()[i]->Gun, guns[1]);
    }
    for (u32 i = 0; i < Manager.GetGuns().size(); ++i) EXPECT_EQ(Manager.GetGuns()[i]->IndexInManager, i);
    EXPECT_EQ(guns[3]->Id, 0x0FF03000u);
}

TEST_F(Bullets, LaserAimsWithThreeDivergingRays)
{
    const auto rays = CSceneMgrBulletPhy::GetLaserRays(*Model, Gun);
    // The spread of 0.06 over a range of 100 gives 6. The other two rays have 6 * 0.866 = 5.196 to
    // the side and 6 * -0.5 = -3 in height.
    EXPECT_LT(Distance(rays[0].Displacement, GmVec3{ 0, 6, 100 }), 1e-3f);
    EXPECT_LT(Distance(rays[1].Displacement, GmVec3{ 5.196f, -3, 100 }), 1e-3f);
    EXPECT_LT(Distance(rays[2].Displacement, GmVec3{ -5.196f, -3, 100 }), 1e-3f);

    const SSceneAim aim = Aim(); // the gun aims at the open sky
    EXPECT_FALSE(aim);
    EXPECT_NEARLY(aim.LaserEnd, (GmVec3{ 0, 0, 100 }));
    Gun.ModelIndex = 1; // the list has no model with this index
    EXPECT_FALSE(Aim());
}

TEST_F(Bullets, LasersHitBulletsOnlyIfLaserVsBulletIsSet)
{
    AddBall(10, { 0, 0, 60 }, 4);
    // The first two bullets have a radius of 0.2 but lie 0.3 from the axis, so they are hit only
    // because the model's margin adds to their reach.
    Manager.BulletCapsules = { { { { 0, 0.3f, 40 }, { 1, 0, 0 }, 1 }, 0.2f, 1 }, // 0.3 m off the gun's axis: a hit
                               { { { 0.5f, 0.3f, 20 }, { 1, 0, 0 }, 1 }, 0.2f, 2 },
                               { { { 0, 0, 90 }, { 1, 0, 0 }, 1 }, 5, 1 } }; // this bullet is behind the ball
    EXPECT_EQ(Aim().BulletCapsuleIndex, 0xFFFFFFFF);
    Manager.LaserVsBullet = true;
    SSceneAim aim = Aim();
    EXPECT_TRUE(aim);
    EXPECT_EQ(aim.BulletCapsuleIndex, 1u);
    // The capsule runs from x = -0.5 to 1.5 and the laser crosses it at 0, which is 0.5 of its
    // length of 2.
    EXPECT_FLOAT_EQ(aim.FractionAlongBulletCapsule, 0.25f);
    EXPECT_NEARLY(aim.Point, (GmVec3{ 0, 0, 20 }));
    EXPECT_EQ(aim.SurfaceId, ESurfaceId::Bullet);
    // Mask 2 hides the bullet at 20, so the next one, at 40, is hit. Mask 3 below hides all the
    // bullets, and the laser reaches the ball.
    Gun.IgnoredBulletMask = 2;
    EXPECT_EQ(Aim().BulletCapsuleIndex, 0u);
    Gun.IgnoredBulletMask = 3;
    aim = Aim();
    EXPECT_TRUE(aim);
    EXPECT_EQ(aim.BulletCapsuleIndex, 0xFFFFFFFF);
}

TEST_F(Bullets, AimTestMatchesASearchOfAllItems)
{
    struct SBall {
        SHmsCollItem* Item;
        float Radius;
        // Returns where a ray enters the ball, from 0 at its start to 1 at its end, or more than 1 if it does not meet
        // the ball.
        double Meet(const SGmRay& ray) const
        {
            const GmVec3 toBall = Item->Location.Transl - ray.Origin;
            // `along` is where the ray passes nearest to the ball's centre, as a fraction of the
            // ray, and `gap` is the squared distance there. What remains of the squared radius
            // tells how far before that point the ray enters.
            const double squared = SquaredLength(ray.Displacement), along = Dot(toBall, ray.Displacement) / squared;
            const double gap = SquaredLength(toBall) - along * along * squared, across = Radius * Radius - gap;
            return across < 0 ? 2 : along - std::sqrt(across / squared);
        }
    };
    u32 seed = 7, hitCounts[2] = {}, missCount = 0;
    const auto random = [&](float a, float b) { return GmRandRealSeeded(&seed, a, b); };
    for (u32 round = 0; round < 1000; ++round) {
        std::vector<SBall> balls;
        for (u32 i = 0; i < 8; ++i) {
            const float radius = random(1, 12);
            // A ball is at least 15 ahead and has a radius of at most 12, so the gun never starts
            // inside one.
            const GmVec3 at = { random(-9, 9), random(-9, 9), random(15, 85) };
            balls.push_back(
                { AddBall(radius, at, random(0, 1) < 0.7f ? SHmsCollItem::Actor : SHmsCollItem::Build), radius });
        }
        // The first ball owns the gun, so shots must pass through it. The search below gives it 2,
        // the value for a ball that is not met.
        Gun.OwnerItem = balls[0].Item;
        Gun.LaserZoom = random(0, 1);
        const SSceneAim aim = Aim();

        // A shot hits only if each of its three rays meets something. It hits a player only if no ray meets the map
        // first.
        const SHmsCollItem *nearestActor = nullptr, *map = nullptr;
        double nearestTime = 1;
        bool isHit = true;
        for (const SGmRay& ray : CSceneMgrBulletPhy::GetLaserRays(*Model, Gun)) {
            const auto meet = [&](const SBall& ball) { return ball.Item == Gun.OwnerItem ? 2 : ball.Meet(ray); };
            const SBall& first = std::ranges::min(balls, {}, meet);
            const double time = meet(first);
            if (time > 1)
                isHit = false;
            else if (first.Item->GetGroup() != SHmsCollItem::Actor)
                map = map ? map : first.Item;
            else if (time < nearestTime) {
                nearestTime = time;
                nearestActor = first.Item;
            }
        }
        ASSERT_EQ(bool(aim), isHit) << round;
        // `map` is the item met by the first ray, in their order, that reaches the map before a
        // player. It need not be the nearest, and AimTest chooses in the same way.
        ASSERT_EQ(aim.Item, !isHit ? nullptr : map ? map : nearestActor) << round;
        isHit ? ++hitCounts[map != nullptr] : ++missCount;
        // The zone is shared by all rounds, so balls left in it would disturb the next one.
        for (const SBall& ball : balls) Zone.RemoveItem(ball.Item);
    }
    // Makes sure that the random rounds cover each outcome: hits on players, hits on the map, and
    // misses.
    EXPECT_GT(std::min({ hitCounts[0], hitCounts[1], missCount }), 50u);
}

TEST_F(Bullets, AimTestReportsPlayersThatALaserNarrowlyMisses)
{
    // At a depth of 50 the third ray is at about (-2.6, -1.5), some 1.55 from the ball's centre,
    // so it misses the surface by about 0.55.
    SHmsCollItem* const player = AddBall(1, { -3, -3, 50 }, SHmsCollItem::Actor);
    EXPECT_EQ(Aim().NearlyHitPlayer, player);
    Gun.OwnerItem = player;
    EXPECT_FALSE(Aim().NearlyHitPlayer);
    Gun.OwnerItem = nullptr;
    // The ray now ends at the wall, at a depth of about 25, and the search for players ends there
    // too.
    AddBall(5, { 0, 0, 30 }, 4); // a wall between the gun and the player
    EXPECT_FALSE(Aim().NearlyHitPlayer);
}
