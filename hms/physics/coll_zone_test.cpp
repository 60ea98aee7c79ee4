/*
 * Tests the searches of a collision zone and its water queries. A scene is built by adding items,
 * perhaps changing their locations afterwards, and calling an update method, which turns items
 * into the leaves that the searches look through. A removal must take effect at once, without an
 * update. The first test checks the searches against a plain loop over random leaves, while the
 * later ones use small scenes whose results can be worked out by hand. The water test needs no
 * items and sets the zone's fields directly.
 */
#include "hms/physics/coll_zone.h"

#include "core/gm/gm_random.h"
#include "plug/physics/gm_surf_compound.h"
#include "tests/collision_shapes.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

#include <set>

using enum EHmsCollCategory;

namespace {

struct CollZone : testing::Test {
    SHmsCollItem* Add(GmSurfRef surf, const GmVec3& at, EHmsCollCategory category = Static, u32 group = 4, u32 kind = 0)
    {
        return Zone.AddItem(std::move(surf), kind, nullptr, category, group, { {}, at });
    }
    // Looks straight down from y = 5 to y = -5. The top of a ball of radius 1 at y = 0 is met at
    // time (5 - 1) / 10 = 0.4. Null means that nothing was hit.
    SHmsCollItem* ItemBelow(float x) { return Zone.FindFirstContact({}, { { x, 5, 0 }, { 0, -10, 0 } }).GetItem(); }
    float Random(float a, float b) { return GmRandRealSeeded(&Seed, a, b); }
    // Braces evaluate their elements from left to right, so x, y and z draw from Seed in a fixed
    // order with any compiler.
    GmVec3 RandomVector(float a, float b) { return { Random(a, b), Random(a, b), Random(a, b) }; }

    CHmsCollZone Zone;
    // Googletest makes a new fixture for each test, so each test starts with this seed and repeats
    // the same numbers on each run.
    u32 Seed = 1;
};

// Returns true if the moving box meets the other one. Compares the times at which it enters and leaves the other box
// along each axis.
bool MeetsOnItsWay(const GmBoxAligned& box, const GmVec3& motion, const GmBoxAligned& other)
{
    // Times are fractions of the motion. With a gap of 6, a reach of 2 and a motion of 8, the
    // boxes touch from 4 / 8 = 0.5 to 8 / 8 = 1.
    double enter = 0, leave = 1;
    for (u32 axis = 0; axis < 3; ++axis) {
        const double gap = other.Center[axis] - box.Center[axis], reach = box.HalfDiag[axis] + other.HalfDiag[axis];
        // A motion of 0 gives infinities. If the boxes overlap on this axis they have opposite
        // signs and limit nothing; if not, they have the same sign and the result is false.
        const double a = (gap - reach) / motion[axis], b = (gap + reach) / motion[axis];
        enter = std::max(enter, std::min(a, b));
        leave = std::min(leave, std::max(a, b));
    }
    return enter <= leave;
}

} // namespace

TEST_F(CollZone, QueriesEqualALoopOverAllLeaves)
{
    std::vector<SHmsCollItem*> items;
    for (u32 i = 0; i < 75; ++i) {
        const GmSurfRef surf = i % 2 ? Ball(Random(0.5f, 3)) : Floor(Random(1, 4));
        items.push_back(Add(surf, RandomVector(0, 20), EHmsCollCategory(i % 5 % 3), i % 4));
        items[i]->Location.RotateX(Random(0, 3));
        // The location changes after the item was added, so that moving items have a displacement
        // for the searches to deal with.
        items[i]->Location.Transl += RandomVector(-2, 2);
    }
    Zone.UpdateAll();
    u32 hitCount = 0;
    for (u32 i = 0; i < 10000; ++i) {
        // The owner is left out of the results, and each item takes its turn as owner. The first
        // number has a bit for each category to search.
        const SHmsCollFilter filter = { u32(Random(1, 8)), items[i % 75], u32(Random(1, 8)) };
        const bool isBox = i % 3 == 0, isSegment = i % 3 == 1;
        const GmBoxAligned box = { RandomVector(0, 20), isSegment ? GmVec3() : RandomVector(0, 2) };
        const GmVec3 motion = isBox ? GmVec3() : RandomVector(-8, 8);
        // The box around the whole path, from the start to the end of the motion.
        const GmBoxAligned bounds = GmBoxAligned(box).AddBox({ box.Center + motion, box.HalfDiag });
        const SGmRay ray = { box.Center, motion };

        std::multiset<const SHmsCollLeaf*> expected;
        SGmSurfHitSet hits;
        for (EHmsCollCategory category : { Static, Continuous, Discrete }) {
            if (!(filter.Categories >> u32(category) & 1)) continue;
            for (const SHmsCollLeaf& leaf : Zone.GetLeaves(category)) {
                if (leaf.Item == filter.Owner || !(leaf.Item->GetGroupMask() & filter.GroupMask)) continue;
                // Static leaves are expected as soon as they touch the bounds of the path, even if
                // a slanted motion passes them by. Leaves of the other categories must really be
                // met.
                if (category == Static ? leaf.Box.Intersects(bounds) : MeetsOnItsWay(box, motion, leaf.Box))
                    expected.insert(&leaf);
                // Casts at leaves that fail the box test too, so that a hit lost by the coarse
                // search shows up as a different best time.
                if (isSegment) GmSurfCastRay({}, ray, leaf, leaf.Displacement, &hits);
            }
        }
        const CHmsCollZone::Leaves found = isBox       ? Zone.QueryBox(box, filter)
                                           : isSegment ? Zone.QuerySegment(ray, filter)
                                                       : Zone.QuerySweptBox(box, motion, filter);
        // A multiset ignores the order of the leaves but not their number, so a leaf that is found
        // twice fails.
        ASSERT_EQ(std::multiset(found.begin(), found.end()), expected) << i;
        if (!isSegment) continue;
        ASSERT_EQ(Zone.FindFirstContact(filter, ray).Time, hits.GetBestTime()) << i;
        hitCount += u32(hits.Hits.size());
    }
    // Makes sure that the comparisons above did not merely compare misses.
    EXPECT_GT(hitCount, 100u);
}

TEST_F(CollZone, ARemovedItemIsNeverFoundAgain)
{
    for (EHmsCollCategory category : { Static, Continuous, Discrete }) {
        SHmsCollItem* items[3];
        for (u32 i = 0; i < 3; ++i) items[i] = Add(Ball(1), { 10.f * float(i), 0, 0 }, category);
        Zone.UpdateAll();
        Zone.RemoveItem(items[0]);
        SHmsCollItem* added = Add(Ball(1), { 30, 0, 0 }, category);
        // There was no update since the removal, so the search still runs on the old tree. It must
        // skip the removed item and still find its neighbours.
        EXPECT_EQ(ItemBelow(0), nullptr);
        EXPECT_EQ(ItemBelow(20), items[2]);
        Zone.UpdateAll();
        EXPECT_EQ(Zone.GetLeaves(category)[0].Item, items[2]); // the last item has taken the place of the removed one
        for (SHmsCollItem* item : { items[2], added, items[1] }) Zone.RemoveItem(item);
        EXPECT_TRUE(Zone.QueryBox({ {}, { 99, 99, 99 } }, {}).empty());
    }
}

// Items are added and removed while others stay. The results must be the same as if the whole tree was built each time.
TEST_F(CollZone, UpdateNewStaticAddsItemsToTheExistingTree)
{
    std::vector<SHmsCollItem*> items;
    // Item i stands at x = 10 * i. Removed items leave a null in their slot, so that the index
    // keeps matching the position.
    const auto add = [&] { items.push_back(Add(Ball(1), { 10.f * float(items.size()), 0, 0 })); };
    for (u32 i = 0; i < 100; ++i) add();
    Zone.UpdateStatic();
    for (u32 round = 0; round < 150; ++round) {
        add(), add();
        // Removes 0, 1 or 2 items a round while two are added. The same slot can be drawn again,
        // and RemoveItem then gets null.
        for (u32 each = 0; each < round % 3; ++each)
            Zone.RemoveItem(std::exchange(items[size_t(Random(0, float(items.size())))], nullptr));
        Zone.UpdateNewStatic();
        for (size_t i = 0; i < items.size(); ++i) ASSERT_EQ(ItemBelow(10.f * float(i)), items[i]) << round;
    }
}

TEST_F(CollZone, CompoundsAreFlattened)
{
    const auto pair = std::make_shared<GmSurfCompound>(), car = std::make_shared<GmSurfCompound>();
    pair->AddSurface(Ball(1), {});
    pair->AddSurface(Ball(1), { {}, { 0, 0, 3 } });
    car->AddSurface(Ball(1), {});
    car->AddSurface(pair, {});
    const auto instance = std::make_shared<GmSurfCompoundInstance>();
    instance->SetCompound(car);
    // Moves the pair within this instance. The quarter turn takes its second ball from z = 3 to x
    // = 3, so that ball is at x = 5 + 3 = 8 from the item.
    instance->Locations[1] = { GmMat3().SetRotYQuarterTurns(1), { 5, 0, 0 } };
    SHmsCollItem* item = Add(instance, { 100, 0, 0 }, Discrete);
    Add(Ball(1), {}, Discrete, 0);
    EXPECT_EQ(Zone.UpdateDiscrete(), 2u);
    // The car has three balls, and the ball in group 0 adds no surface.
    EXPECT_EQ(Member<u32>(Zone, "cSurfaceDiscrete"), 3u);

    item->Location.Transl.x = 200;
    // Refreshes the leaves of this item alone. The search must then find the ball at 200 + 8 =
    // 208.
    Zone.UpdateItemLeaves(*item);
    const SHmsCollHit hit = Zone.FindFirstContact({}, { { 208, 5, 0 }, { 0, -10, 0 } });
    ASSERT_TRUE(hit);
    EXPECT_FLOAT_EQ(hit.Time, 0.4f);
    EXPECT_EQ(SHmsCollLeaf::CastUnchecked(hit.Surf)->PartId, 1u);
}

TEST_F(CollZone, TheSurroundingsAreIgnoredInsideTheirBox)
{
    SHmsCollItem* first = Add(Ball(9), {}, Static, 4, SHmsCollItem::kSurroundingsKind);
    SHmsCollItem* second = Add(Ball(9), {}, Static, 4, SHmsCollItem::kSurroundingsKind);
    Zone.UpdateStatic();
    Zone.RemoveItem(first);
    EXPECT_EQ(Zone.GetSurroundingsItem(), second);
    EXPECT_EQ(Zone.QueryBox({ {}, { 0.4f, 0.4f, 0.4f } }, {}).size(), 0u);
    // Only the half height differs from the box above, so leaving the inner box along one axis is
    // enough to find the surroundings.
    EXPECT_EQ(Zone.QueryBox({ {}, { 0.4f, 0.6f, 0.4f } }, {}).size(), 1u);
    EXPECT_EQ(Member<u32>(Zone, "cItemStatic"), 0u);
}

TEST_F(CollZone, FindsContactsBetweenMovingObjects)
{
    SHmsCollItem* crossing = Add(Ball(1), { 10, 0, -10 }, Continuous);
    crossing->Location.Transl.z = 10;
    Add(Ball(1), { 0, 5, -10 }, Continuous);
    Zone.UpdateAll();
    const GmSurfRef ball = Ball(1);
    const SHmsCollHit hit = Zone.FindFirstSurfaceContact({}, { { ball.get(), {} }, { 20, 0, 0 } });
    EXPECT_EQ(hit.GetItem(), crossing);
    // Both balls reach x = 10, z = 0 at time 0.5, closing in at sqrt(20² + 20²) = sqrt(800). They
    // touch when their centres are 2 apart, at about 0.429.
    EXPECT_NEAR(hit.Time, 0.5f - 2 / std::sqrt(800.f), 1e-4f);

    const GmSegment shot = { { 0, 1.5f, -10 }, { 1, 0, 0 }, 20 };
    // The resting ball reaches down to y = 4 and the swept sphere up to 1.5 + 3 = 4.5, so these
    // two overlap from the start.
    EXPECT_EQ(Zone.SweepContinuous({}, shot, 3).size(), 2u);
    EXPECT_FLOAT_EQ(Zone.SweepSphere({}, shot, 3).value().Distance, 0.5f);
    EXPECT_FALSE(Zone.SweepSphere({ .Categories = SHmsCollFilter::kStatic }, shot, 3));
}

TEST_F(CollZone, ABallFeelsNoEdgesInAFlatFloor)
{
    Add(Floor(10), {});
    const GmSurfRef ball = Ball(1);
    // The ball is 0.1 deep in the floor and cuts a disc of radius sqrt(1 - 0.81), about 0.44, from
    // it. At 0.2 from the middle it still reaches across to the other side.
    const SHmsCollItem* item = Add(ball, { 0.2f, 0.9f, 0 }, Discrete);
    Zone.UpdateAll();
    CHmsCollZone::Contacts all, felt;
    // The ball is itself in the zone, so it must be named as the owner or it would meet itself.
    EXPECT_TRUE(Zone.CollectOverlaps({ .Owner = item }, { ball.get(), item->Location }, &all));
    Zone.CollideDiscreteItem(*item, 0xFF, &felt);
    EXPECT_EQ(all.size(), 2u);
    ASSERT_EQ(felt.size(), 1u);
    EXPECT_TRUE(felt[0].IsOnFace);
}

TEST_F(CollZone, EdgesCountOnlyIfTheirFacesDifferEnoughInSlope)
{
    Add(Floor(10), { 0, 0, 5 });
    SHmsCollItem* ramp = Add(Floor(10), {});
    SHmsCollItem* item = Add(Ball(1), { 0, 0.5f, 0 }, Discrete);
    // The ball cuts the floor in a disc of radius sqrt(1 - 0.25), about 0.87, and so reaches the
    // ramp's edge at 0.7. A bend of 5 degrees counts only with FeelsSlightEdges, one of 15 degrees
    // in any case.
    for (auto [degrees, feelsSlight, count] : { std::tuple(5.f, false, 1u), { 5, true, 2 }, { 15, false, 2 } }) {
        ramp->Location = { GmMat3().RotateZ(degrees * kPi / 180), {} };
        // The ramp begins 0.7 m beside the centre of the ball.
        ramp->Location.Transl = GmVec3{ 0.7f, 0, 0 } + ramp->Location.GetAxisX() * 10;
        item->FeelsSlightEdges = feelsSlight;
        Zone.UpdateAll();
        CHmsCollZone::Contacts contacts;
        Zone.CollideDiscreteItem(*item, 0xFF, &contacts);
        EXPECT_EQ(contacts.size(), count) << degrees;
    }
}

TEST_F(CollZone, CountsTheLinesOfSightThatAreClear)
{
    // Halfway along, the beam extends 2 to each side, the mean of 1 and 3, and 1.414 is 2 *
    // sin(45°). Each ball blocks one line, which leaves 3 of 5.
    for (float y : { -1.414f, 1.414f }) Add(Ball(0.3f), { 1.414f, y, 5 });
    Zone.UpdateAll();
    const SHmsSightBeam beam = { {}, { 0, 0, 10 }, { -1, -1, 1, 1 }, { -3, -3, 3, 3 } };
    std::vector<SHmsSightBeam::SLine> lines;
    EXPECT_EQ(Zone.GetVisibleFraction(beam, 0xFF, nullptr, &lines), 0.6f);
    EXPECT_TRUE(lines.at(1).IsBlocked);
    // The mask 1 leaves out group 4, where Add puts the balls.
    EXPECT_EQ(Zone.GetVisibleFraction(beam, 1, nullptr), 1);
}

TEST_F(CollZone, KnowsWhereWaterIs)
{
    // Without any cells the depth is 0, whereas a dry point in a filled grid gives -1.
    EXPECT_EQ(Zone.GetWaterDepth({}), 0);
    // Cells are 10 wide. Kind 1 is deep, kind 2 shallow, 0 is dry, and the unknown 9 counts as
    // dry.
    Zone.WaterGrid = { { 10, 10 }, {}, 2, 2, 0, { 1, 2, 0, 9 } };
    Zone.WaterTop = 8, Zone.WaterBottomDeep = 0, Zone.WaterBottomShallow = 6, Zone.AlwaysWaterBelow = -50;
    // The ball has radius 1. At y = 8.5 its centre is above the top at 8 but its lowest point,
    // 7.5, is in the water; at y = 9 it only touches. Below -50 a point within the grid is in
    // water even over a dry cell.
    const struct {
        GmVec3 Point;
        float Depth;
        bool IsBallInWater;
    } cases[] = {
        { { 5, 3, 5 }, 5, true },     { { -5, 3, 5 }, 5, true },     { { -15, 3, 5 }, -1, false },
        { { 5, 8.5f, 5 }, -1, true }, { { 5, 9, 5 }, -1, false },    { { 15, 7, 5 }, 1, true },
        { { 15, 3, 5 }, -1, false },  { { 5, 7, 15 }, -1, false },   { { 15, 7, 15 }, -1, false },
        { { 5, -60, 15 }, -1, true }, { { 5, -60, 25 }, -1, false },
    };
    for (const auto& [point, depth, isInWater] : cases) {
        SCOPED_TRACE(testing::Message() << point.x << ' ' << point.y << ' ' << point.z);
        EXPECT_EQ(Zone.GetWaterDepth(point), depth);
        EXPECT_EQ(Zone.IsInWater(point, 1), isInWater);
    }

    // The plane puts the top at 100 and keeps the depth of 8, so the bottom is at 92. A ball at y
    // = 90 reaches only 91, but outside the grid there is no bottom. Kind 2 has no plane and so no
    // water.
    Zone.WaterPlanes = { { { 0, 1, 0 }, -100 } };
    Zone.WaterGrid.Default = 1;
    float top = 0;
    EXPECT_TRUE(Zone.IsInWater({ 5, 95, 5 }, 1, &top));
    EXPECT_EQ(top, 100);
    EXPECT_FALSE(Zone.IsInWater({ 5, 90, 5 }, 1));
    EXPECT_TRUE(Zone.IsInWater({ 50, 90, 5 }, 1));
    EXPECT_FALSE(Zone.HasWaterAt({ 15, 7, 5 }));
}
