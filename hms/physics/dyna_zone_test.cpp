/*
 * Checks how bodies move and collide against results worked out by hand. SWorld connects a
 * collision zone to a dynamic zone and keeps the clock: its Step() updates the discrete items,
 * steps the bodies and then advances the time. Several tests switch gravity off and take a single
 * step, so that the expected place follows from speed, overlap and ReplacementEpsilon. The last
 * test compares two whole runs byte by byte.
 */
#include "hms/physics/dyna_zone.h"

#include "core/gm/gm_random.h"
#include "hms/physics/contact_response.h"
#include "tests/collision_shapes.h"

#include <gtest/gtest.h>

namespace {

struct SWorld {
    SWorld() { Dyna.Init(Coll, 10); }
    SHmsCollItem* AddStatic(GmSurfRef surf, u32 group = SHmsCollItem::Build, const GmIso4& location = {})
    {
        SHmsCollItem* item = Coll.AddItem(std::move(surf), 0, nullptr, EHmsCollCategory::Static, group, location);
        Coll.UpdateStatic();
        return item;
    }
    SHmsDynaItem& AddBall(const GmIso4& location, u32 group = SHmsCollItem::Actor2,
                          ESurfaceId id = ESurfaceId::Concrete)
    {
        SHmsCollItem* item = Coll.AddItem(Ball(1, id), 0, nullptr, EHmsCollCategory::Discrete, group, location);
        return *Dyna.AddBody(Params, item, nullptr, location);
    }
    void Step(float dt = 0.01f)
    {
        Coll.UpdateDiscrete();
        Dyna.Step(Time, dt);
        Time += u32(dt * 1000);
    }
    float GetHighest(const SHmsDynaItem& body, u32 steps, float dt = 0.01f)
    {
        float highest = 0;
        for (; steps > 0; --steps, Step(dt)) highest = std::max(highest, body.Location.Transl.y);
        return highest;
    }

    // Members are destroyed in reverse order, so the bodies in Dyna go before the parameters that
    // they point to.
    SHmsDynaParams Params;
    CHmsCollZone Coll;
    CHmsDynaZone Dyna;
    u32 Time = 0;
};
struct DynaZone : testing::Test, SWorld {};

GmIso4 At(float x, float y, float z) { return { {}, { x, y, z } }; }

#define EXPECT_VECTOR(actual, ...) EXPECT_LT(Length((actual)-GmVec3{ __VA_ARGS__ }), 1e-3f)

} // namespace

TEST_F(DynaZone, BodiesMoveWithTheVelocityFromBeforeTheStep)
{
    const SHmsDynaItem& body = *Dyna.AddBody(Params, nullptr, nullptr, {});
    Step(0.1f);
    EXPECT_EQ(body.LinearVelocity, (GmVec3{ 0, -1, 0 }));
    EXPECT_EQ(body.Location.Transl, GmVec3());
    Step(0.1f);
    EXPECT_EQ(body.Location.Transl.y, -0.1f);
}

TEST_F(DynaZone, FastBodiesTakeSubsteps)
{
    const struct {
        float Speed, Length;
        // The count is Speed * 0.02 / Length, rounded down, plus 1: 100 * 0.02 / 0.5 = 4 gives 5.
        // A length of 0 makes the quotient infinite, and a speed of 1e15 makes it huge, so both
        // end at the limit.
        size_t Count;
    } cases[] = { { 100, 0.5f, 5 }, { 1, 0.5f, 1 }, { 100, 0, 1000 }, { 1e15f, 0.5f, 1000 } };
    for (const auto& [speed, length, count] : cases) {
        Params.MaxDistPerStep = length;
        SHmsDynaItem& body = AddBall({});
        body.LinearVelocity.x = speed;
        std::vector<u64> times;
        body.ApplyForces = [&](u64 time, float, u32, SHmsDynaItem&) { times.push_back(time); };
        Time = 5000;
        Step(0.02f);
        EXPECT_EQ(times.size(), count);
        EXPECT_NEAR(double(times.back()), 5.02e9 - 2e7 / double(count), 10);
        EXPECT_NEAR(body.Location.Transl.x / speed, 0.02f, 1e-6f);
        Dyna.RemoveBody(&body);
    }
}

TEST_F(DynaZone, BodiesTurnAboutTheirCentreOfMass)
{
    Dyna.Gravity = {};
    Params.CenterOfMass = { 0, 0, 1 };
    Params.InvInertia.SetFromAxes({ 1, 0, 0 }, { 0, 2, 0 }, { 0, 0, 3 });
    SHmsDynaItem& body = *Dyna.AddBody(Params, nullptr, nullptr, {});
    body.AngularVelocity = { 0, kPi / 4, 0 };
    for (int i = 0; i < 100; ++i) Step();
    // The turn of pi / 4 per second lasts 100 * 0.01 = 1 s, which makes 45 degrees. The origin
    // swings round the centre of mass, which stays put.
    EXPECT_VECTOR(body.Location.GetAxisZ(), 0.7071f, 0, 0.7071f);
    EXPECT_VECTOR(body.GetCenterOfMass(), 0, 0, 1);
    EXPECT_VECTOR(body.AngularVelocity, 0, kPi / 4, 0);

    body.StopMotion();
    // The arm from the centre of mass is (1, 0, 0), so the angular impulse is (0, 0, 1), and the
    // inverse inertia of 3 makes a turn of 3. The point then moves at 1 from the push plus 3 from
    // the turn.
    body.ApplyLocalImpulseAtLocalPoint({ 0, 1, 0 }, { 1, 0, 1 });
    EXPECT_VECTOR(body.GetLocalAngularVelocity(), 0, 0, 3);
    EXPECT_VECTOR(body.GetLocalPointVelocity({ 1, 0, 1 }), 0, 4, 0);

    body.StopMotion();
    body.ApplyForces = [](u64, float, u32, SHmsDynaItem& self) { self.AddLocalTorque({ 1000, 0, 0 }); };
    // The body reads these parameters through a pointer, so the change counts at once. Without it,
    // the speed would reach 1000 * 0.01 = 10.
    Params.AngularSpeedClamp = 2;
    Step();
    EXPECT_VECTOR(body.GetLocalAngularVelocity(), 2, 0, 0);
}

TEST_F(DynaZone, ABallBouncesRestsAndCanBeThrownUp)
{
    AddStatic(Floor(50));
    SHmsDynaItem& ball = AddBall(At(9, 17, 0));
    // The 900 steps end just after the first bounce, which leaves the ball a quarter of its speed.
    GetHighest(ball, 900, 0.002f);
    // The ball falls 16 before it touches the floor, and a quarter of the speed reaches a
    // sixteenth of the height.
    EXPECT_NEAR(GetHighest(ball, 400, 0.002f), 1 + 16.f / 16, 0.03f);
    GetHighest(ball, 200);
    EXPECT_NEAR(ball.Location.Transl.y, 1, Dyna.ReplacementEpsilon);
    ball.SetLocation(At(9, 0.99f, 0));
    ball.LinearVelocity = { 0, 0.8f, 0 };
    // A step moves the ball by the speed from before it, so the rise above 0.99 is 0.01 * (0.8 +
    // 0.7 + ... + 0.1) = 0.036, although the ball starts in contact with the floor.
    EXPECT_NEAR(GetHighest(ball, 20), 1.026f, 0.002f);
}

TEST_F(DynaZone, FrictionSetsABallRollingExceptOnIce)
{
    AddStatic(Floor(5), SHmsCollItem::Build);
    AddStatic(Floor(5, ESurfaceId::Ice), SHmsCollItem::Build, At(0, 0, 20));
    SHmsDynaItem &rolling = AddBall(At(-3, 1, 3)), &sliding = AddBall(At(-3, 1, 23));
    rolling.LinearVelocity = sliding.LinearVelocity = { 3, 0, 0 };
    GetHighest(rolling, 100);
    // With a radius of 1, the lowest point moves at velocity x plus turn z, and in rolling it
    // stands still.
    EXPECT_NEAR(rolling.AngularVelocity.z, -rolling.LinearVelocity.x, 0.02f);
    EXPECT_GT(rolling.LinearVelocity.x, 0.3f);
    EXPECT_VECTOR(sliding.LinearVelocity, 3, 0, 0);
}

TEST_F(DynaZone, SpheresArePushedOutOfBoxes)
{
    Dyna.Gravity = {};
    for (const GmIso4& place : { At(0, 0, 0), At(1.2f, 1.3f, 0), At(0, 0, 9), At(0.1f, 0, 9) })
        AddStatic(std::make_shared<GmSurfAabb>(), SHmsCollItem::Build, place);
    const SHmsDynaItem &inCorner = AddBall(At(0, 1.1f, 0)), &onTwo = AddBall(At(0, 1.1f, 9));
    Step();
    // One box pushes up by 0.4 and the other sideways by 0.3, a push of length 0.5. Leaving 0.01
    // of it scales both parts by 0.98.
    EXPECT_VECTOR(inCorner.Location.Transl, -0.3f * 0.98f, 1.1f + 0.4f * 0.98f, 0);
    // Two boxes that push the same way by 0.4 do not add up to 0.8.
    EXPECT_VECTOR(onTwo.Location.Transl, 0, 1.49f, 9);
}

TEST_F(DynaZone, GroupsDecideOnContactCallbacksAndBounces)
{
    const struct {
        u32 Own, Other;
        bool IsTold, IsOtherTold, Bounces;
    } cases[] = {
        { 6, 7, true, false, false },  { 7, 6, false, true, false },  { 6, 4, false, false, true },
        { 3, 4, true, false, true },   { 5, 4, true, false, true },   { 2, 2, true, true, true },
        { 2, 3, true, false, false },  { 5, 2, false, true, false },  { 3, 1, false, true, false },
        { 3, 3, false, false, false }, { 0, 4, false, false, false }, { 8, 8, false, false, false },
    };
    for (const auto& [own, other, isTold, isOtherTold, bounces] : cases) {
        SCOPED_TRACE(own * 10 + other);
        SWorld world;
        world.Dyna.Gravity = {};
        bool told[2] = {};
        SHmsDynaItem& ball = world.AddBall(At(0, 1.9f, 0), own);
        ball.LinearVelocity = { 0, -1, 0 };
        for (u32 side = 0; SHmsCollItem * item : { ball.CollItem1, world.AddStatic(Ball(1), other) })
            item->ContactCallback = [&flag = told[side++]](u64, float, SHmsCollContactInfo& contact) {
                flag = true;
                EXPECT_NEAR(Dot(contact.RelativeVelocity, contact.Normal), -1, 1e-5f);
            };
        world.Step();
        EXPECT_EQ(std::pair(told[0], told[1]), std::pair(isTold, isOtherTold));
        EXPECT_NEAR(ball.LinearVelocity.y, bounces ? 0.25f : -1, 1e-5f);
        // The step brings the ball to 1.89, an overlap of 0.11. A bounce comes with a push of 0.11
        // - 0.01; otherwise the ball passes on through.
        EXPECT_NEAR(ball.Location.Transl.y, bounces ? 1.99f : 1.89f, 1e-5f);
    }
}

TEST_F(DynaZone, ContactCallbackGetsLocalValuesAndCanPreventABounce)
{
    Dyna.Gravity = {};
    AddStatic(Floor(50, ESurfaceId::Grass));
    SHmsDynaItem& ball = AddBall({ GmMat3().SetRotXQuarterTurns(1), { 9, 0.9f, 0 } }, SHmsCollItem::Actor);
    const GmVec3 up = GmVec3{ 0, 1, 0 }.MultMat3Transposed(ball.Location);
    ball.LinearVelocity = { 0, -10, 0 };
    ball.CollItem1->ContactCallback = [&](u64, float, SHmsCollContactInfo& contact) {
        EXPECT_EQ(contact.OtherSurfaceId, u8(ESurfaceId::Grass));
        EXPECT_VECTOR(contact.Normal, up);
        EXPECT_VECTOR(contact.PointA, -up);
        // The step has brought the centre to 0.9 - 10 * 0.01 = 0.8 above the floor, hence the
        // overlap of 0.2.
        EXPECT_VECTOR(contact.PointB, up * -0.8f);
        EXPECT_VECTOR(contact.PushOut, up * 0.2f);
        contact.PushOut *= 0.5f;
        contact.Accept = false;
    };
    Step();
    EXPECT_VECTOR(ball.LinearVelocity, 0, -10, 0);
    // Refusing the contact prevents the bounce but not the push: the halved 0.1 less 0.01 lifts
    // the ball from 0.8 to 0.89.
    EXPECT_VECTOR(ball.Location.Transl, 9, 0.89f, 0);
}

TEST_F(DynaZone, LighterBodyIsPushedFurtherAndSpeedsAreNotExchanged)
{
    Dyna.Gravity = {};
    SHmsDynaParams heavy;
    heavy.Mass = 3;
    const SHmsDynaItem& light = AddBall(At(0, 0, 0), SHmsCollItem::TrafficSimple);
    SHmsDynaItem& other = AddBall(At(1.6f, 0, 0), SHmsCollItem::TrafficSimple);
    other.Params = &heavy;
    other.LinearVelocity = { -4, 0, 0 };
    Step();
    EXPECT_VECTOR(light.LinearVelocity, 0, 0, 0);
    EXPECT_VECTOR(other.LinearVelocity, 1, 0, 0);
    // `other` has already bounced in the step of `light`, and moves on with its new velocity.
    EXPECT_VECTOR(other.Location.Transl, 1.6f + 0.01f + 0.39f / 4 - 0.01f, 0, 0);
    // The masses share the overlap of 0.4: the light ball takes 3 / 4 of it, less 0.01. Its item
    // stays at 0 until the body is placed again, which is why `other`, after its move of 0.01,
    // still finds an overlap of 0.39.
    EXPECT_VECTOR(light.Location.Transl, -0.29f, 0, 0);
}

TEST(ContactMaterial, SurfaceThatDoesNotBounceDecidesTheRestitution)
{
    using enum ESurfaceId;
    const auto of = [](ESurfaceId a, ESurfaceId b) { return SHmsContactMaterial(u8(a), u8(b)).Restitution; };
    EXPECT_EQ(of(Concrete, GolfWall), 0.4f);
    EXPECT_EQ(of(GolfBall, SlidingRubber), -0.5f);
    EXPECT_EQ(of(Ice, ESurfaceId(200)), 0);
    EXPECT_EQ(of(SlidingRubber, SlidingRubber), -1);
}

TEST_F(DynaZone, BodyWithAnInvalidForceStaysWhereItWas)
{
    SHmsDynaItem& ball = AddBall(At(1, 2, 3));
    ball.LinearVelocity = { 100, 0, 0 };
    // The sub-step at time 0 is valid and moves the ball, so stopping it would not be enough: it
    // has to return to the snapshot.
    ball.ApplyForces = [](u64 time, float, u32, SHmsDynaItem& self) { self.Force.x = time ? std::nanf("") : 0; };
    Step();
    EXPECT_EQ(ball.Location, At(1, 2, 3));
    EXPECT_EQ(ball.CollItem1->Location, At(1, 2, 3));
    EXPECT_EQ(ball.LinearVelocity, GmVec3());

    Coll.RemoveItem(ball.CollItem1);
    EXPECT_EQ(ball.CollItem1, nullptr);
}

TEST(DynaZoneRuns, GiveTheSameBytesTwice)
{
    const auto run = [] {
        SWorld world;
        world.AddStatic(Floor(500), SHmsCollItem::TrafficSimple);
        u32 seed = 1;
        const auto random = [&](float a, float b) { return GmRandRealSeeded(&seed, a, b); };
        std::vector<const SHmsDynaItem*> bodies;
        while (bodies.size() < 50) {
            SHmsDynaItem& body =
                world.AddBall(At(random(-12, 12), random(2, 9), random(-12, 12)), SHmsCollItem::TrafficSimple);
            body.LinearVelocity = { random(-9, 9), 0, random(-9, 9) };
            bodies.push_back(&body);
        }
        for (int i = 0; i < 1000; ++i) world.Step();
        std::string bytes;
        // This base type holds the motion without the pointers of the body, which may differ
        // between runs.
        for (const SHmsDynaState* body : bodies) {
            EXPECT_NEAR(body->Location.Transl.y, 1, 0.5f);
            bytes.append(reinterpret_cast<const char*>(body), sizeof *body);
        }
        return bytes;
    };
    EXPECT_EQ(run(), run());
}
