/*
 * Checks vectors, matrices, turns, boxes, planes and triangles. Many tests reach the same result
 * in two ways, such as by a product of two places and by applying one after the other, and others
 * use numbers that are easy to work out by hand. Where a function can fail, the tests often also
 * check what it leaves in its output. The places and the point below are shared by many tests and
 * never change.
 */
#include "core/gm/gm.h"

#include "core/gm/gm_box.h"
#include "core/gm/gm_plane.h"
#include "core/gm/gm_triangle.h"
#include "tests/fixtures.h"
#include "tests/nearly.h"

static const GmVec3 kPoint = { 1, 2, 3 };
// Both places only turn and move, without any scale, and their axes are not aligned with the
// world's. A wrong order of factors therefore shows in the results.
static const GmIso4 kPlace = { GmMat3().RotateX(0.3f).RotateY(-1.2f).RotateZ(2), { 4, -5, 6 } };
static const GmIso4 kOther = { GmMat3().RotateZ(0.7f).RotateX(0.4f), { -1, 0.5f, 2 } };

TEST(Places, LookAtPointsTheZAxisAtTheTarget)
{
    // Looking along z with y up is the place that changes nothing, so the axes must come out
    // exactly as they went in.
    const GmIso4 place = GmIso4().SetLookAtUp({}, { 0, 0, 5 }, { 0, 1, 0 });
    EXPECT_EQ(GmVec3({ 1, 0, 0 }).MultIso4(place), GmVec3({ 1, 0, 0 }));
    EXPECT_EQ(GmVec3({ 0, 0, 1 }).MultIso4(place), GmVec3({ 0, 0, 1 }));
    EXPECT_EQ(GmIso4().SetLookAt({ 1, 1, 1 }, { 3, 1, 1 }).GetAxisZ(), GmVec3({ 1, 0, 0 }));
}

// Functions that make a matrix from directions give a turn, not a mirror. The matrix keeps the first direction, unless
// the second one is parallel to it.
TEST(Places, AxesMadeFromDirectionsAreOrthonormal)
{
    const GmVec3 up = { 0, 1, 0 }, dir = { 1, 2, -3 };
    GmVec3 unit = dir;
    ASSERT_TRUE(unit.Normalize());
    // The three functions differ in the axis that takes the first direction: z for SetFromDirUp
    // and SetFromDirSide, y for SetFromUpDir.
    EXPECT_NEARLY(GmMat3().SetFromDirUp(dir, up).GetAxisZ(), unit);
    EXPECT_NEARLY(GmMat3().SetFromUpDir(dir, up).GetAxisY(), unit);
    EXPECT_NEARLY(GmMat3().SetFromDirSide(dir, up).GetAxisZ(), unit);
    for (const GmMat3& rot :
         { GmMat3().SetFromDirUp(dir, up), GmMat3().SetFromUpDir(dir, up), GmMat3().SetFromDirSide(dir, up),
           GmMat3().SetFromDir(up), GmMat3().SetFromDir({ 1, 1, 0 }, true), GmMat3().SetFromDir({ 3, 1, 0 }, true) }) {
        EXPECT_TRUE(rot.IsOrthonormal());
        EXPECT_FALSE(rot.IsMirroring());
        // Orthonormalize must bring back the unit length of the axes even when they have shrunk to
        // a thousandth.
        EXPECT_NEARLY(GmMat3(rot).Scale(0.001f).Orthonormalize(), rot);
    }
    // Two parallel directions leave the side axis open. The result is then the identity, and
    // nothing of the earlier kPlace remains.
    EXPECT_EQ(GmMat3(kPlace).SetFromDirUp(up, up), GmMat3());
    // The direction {1, 1, 0} is as far from the world's x axis as from its y axis. SetFromDir then brings the x axis
    // of the matrix as near to the world's x axis as possible.
    EXPECT_NEARLY(GmMat3().SetFromDir({ 1, 1, 0 }, true).GetAxisY(), GmVec3({ 0, 0, -1 }));
}

TEST(Places, ProductEqualsApplyingBothInTurn)
{
    // kPlace comes first and kOther second. SetMult takes them in this order, MultLeft adds the
    // later place, and MultRight adds the earlier one.
    const GmVec3 expected = GmVec3(kPoint).MultIso4(kPlace).MultIso4(kOther);
    EXPECT_NEARLY(GmVec3(kPoint).MultIso4(GmIso4().SetMult(kPlace, kOther)), expected);
    EXPECT_NEARLY(GmVec3(kPoint).MultIso4(GmIso4(kPlace).MultLeft(kOther)), expected);
    EXPECT_NEARLY(GmVec3(kPoint).MultIso4(GmIso4(kOther).MultRight(kPlace)), expected);
    // The inverses are applied in the opposite order, the last place first.
    EXPECT_NEARLY(GmVec3(expected).InverseTransform(kOther).InverseTransform(kPlace), kPoint);
    EXPECT_NEARLY(GmIso4(kPlace).MultLeftInverse(kPlace), GmIso4());
}

// Normals must stay right even where the matrix stretches a cube into a long pole.
TEST(Places, NormalMatrixKeepsNormalsPointingOutwards)
{
    // The last size also mirrors along x. The x normal must then flip to -x, while the y and z
    // normals keep their signs.
    for (const GmVec3 size : { GmVec3{ 1, 1, 1 }, { 0.01f, 0.01f, 10 }, { 0.001f, 1, 1000 }, { -5000, 0.1f, 0.1f } }) {
        GmMat3 ofPoints;
        ofPoints.SetFromAxes({ size.x, 0, 0 }, { 0, size.y, 0 }, { 0, 0, size.z });
        for (const GmVec3 normal : { GmVec3{ 1, 0, 0 }, { 0, 1, 0 }, { 0, 0, 1 } }) {
            // Multiplying a normal by the matrix of the points is right here only because each
            // normal lies along an axis of the stretching.
            GmVec3 turned = normal, outwards = GmVec3(normal).MultMat3(ofPoints);
            turned.MultMat3(GmMat3().SetForNormals(ofPoints));
            EXPECT_TRUE(turned.Normalize());
            EXPECT_NEARLY(turned, outwards / Length(outwards));
        }
    }
}

TEST(Places, PositiveAnglesRotateCounterClockwise)
{
    const float quarter = kPi / 2;
    EXPECT_NEARLY(GmVec3({ 0, 1, 0 }).MultMat3(GmMat3().RotateX(quarter)), GmVec3({ 0, 0, 1 }));
    EXPECT_NEARLY(GmVec3({ 0, 0, 1 }).MultMat3(GmMat3().RotateY(quarter)), GmVec3({ 1, 0, 0 }));
    EXPECT_NEARLY(GmVec3({ 1, 0, 0 }).MultMat3(GmMat3().RotateZ(quarter)), GmVec3({ 0, 1, 0 }));
    // The counts go beyond a full turn to show that they wrap: 5 quarter turns equal 1, and 25
    // steps of 15 degrees equal one step.
    for (u32 i = 0; i < 30; ++i) {
        EXPECT_NEARLY(GmMat3().SetRotXQuarterTurns(i), GmMat3().RotateX(float(i % 4) * quarter));
        EXPECT_NEARLY(GmMat3().SetRotYQuarterTurns(i), GmMat3().RotateY(float(i % 4) * quarter));
        EXPECT_NEARLY(GmMat3().SetRotY15DegSteps(i), GmMat3().RotateY(float(i % 24) * kPi / 12));
    }
}

TEST(Places, InvertSkewedAndScaledMatrices)
{
    const GmMat3 skewed = { 2, 0.5f, 0, 1, 3, -1, 0, 0.25f, 4 };
    GmMat3 inverse = skewed;
    ASSERT_TRUE(inverse.Invert());
    EXPECT_NEARLY(GmMat3().SetMult(skewed, inverse), GmMat3());
    // The determinant is only 1e-6. Invert refuses it and must leave the matrix as it was.
    GmMat3 flat = GmMat3().Scale(0.01f);
    EXPECT_FALSE(flat.Invert());
    EXPECT_EQ(flat, GmMat3().Scale(0.01f));

    GmIso4 place = kPlace, back;
    place.Transl = {};
    place.Scale(0.001f);
    back = place;
    // InvertAffine has to cope with smaller scales than Invert: here the determinant is about
    // 1e-9. Only a scale of 0, below, has no way back.
    ASSERT_TRUE(back.InvertAffine());
    EXPECT_NEARLY(GmVec3(kPoint).MultIso4(place).MultIso4(back), kPoint);
    place.Scale(0);
    EXPECT_FALSE(place.InvertAffine());
}

TEST(Places, ReflectMirrorsPointsAtAPlane)
{
    const GmPlane floor = { { 0, 1, 0 }, -2 };
    const GmIso4 mirrored = GmIso4(kPlace).Reflect(floor);
    GmVec3 expected = GmVec3(kPoint).MultIso4(kPlace);
    // The plane lies at y = 2, because its normal times the point plus -2 is 0 there. A height y
    // is mirrored to 2 * 2 - y.
    expected.y = 4 - expected.y;
    EXPECT_NEARLY(GmVec3(kPoint).MultIso4(mirrored), expected);
    EXPECT_TRUE(mirrored.IsMirroring());
    // The point has the height 3 in the place's own coordinates, and this is its distance from the
    // plane through the origin of the place across its y axis.
    EXPECT_NEAR(kPlace.GetAxisPlane(1).GetDistance(GmVec3({ 7, 3, 8 }).MultIso4(kPlace)), 3, 1e-5);
}

TEST(Turns, QuaternionsAndMatricesAgree)
{
    // Yaw, pitch and roll. Three of these rotations turn by nearly 180 degrees, each mainly about another axis. In the
    // last two, the roll is a quarter turn, so that yaw and pitch turn about the same axis.
    const GmVec3 eulers[] = { { 0.3f, 0.5f, -0.4f }, { 0.1f, 0.2f, 1.5f }, { 0.2f, 3, 0.1f },    { 3, 0.1f, 0.2f },
                              { 3, 3, 0 },           { 2, 0, kPi / 2 },    { 0.3f, 0, -kPi / 2 } };
    for (const auto& [a, b, c] : eulers) {
        SCOPED_TRACE(a);
        const GmQuat turn = GmQuat().SetFromEuler(a, b, c);
        const GmMat3 rot = GmMat3().SetFromQuat(turn);
        // Roll and pitch come before yaw: `a` turns about y, `b` about x and `c` about z.
        EXPECT_NEARLY(rot, GmMat3().RotateX(b).RotateZ(c).RotateY(a));
        EXPECT_NEARLY(GmVec3(kPoint).RotateByQuat(turn), GmVec3(kPoint).MultMat3(rot));
        // This compares matrices, not quaternions, because a quaternion and its negative are the
        // same turn.
        EXPECT_NEARLY(GmMat3().SetFromQuat(GmQuat().SetFromMat3(rot)), rot);
        // In the last two samples, only yaw and pitch together are determined. Their pitch of 0
        // requires that GetEuler gives the whole angle to the yaw.
        EXPECT_LT(Distance(turn.GetEuler(), { a, b, c }), 1e-4f);
    }
    EXPECT_EQ(GmQuat().SetRotZ(kPi / 2).GetEuler(), GmVec3({ 0, 0, kPi / 2 }));
}

TEST(Turns, InterpolateTheShortWay)
{
    const GmQuat a = GmQuat().SetRotX(0.4f), b = GmQuat().SetRotX(1.4f), back = { -b.w, -b.x, -b.y, -b.z };
    // A quarter of the way from 0.4 to 1.4 is 0.65.
    EXPECT_NEARLY(GmQuat().Slerp(a, b, 0.25f), GmQuat().SetRotX(0.65f));
    // `back` is the same turn as `b`, the long way round. The result must still lie on the short way.
    EXPECT_NEARLY(GmMat3().SetFromQuat(GmQuat().Slerp(a, back, 0.25f)), GmMat3().RotateX(0.65f));
    // The angle between equal turns is 0, and dividing by its sine would give NaN. The result must
    // be exactly `a`.
    EXPECT_EQ(GmQuat().Slerp(a, a, 0.5f), a);
    // Between evenly spaced rotations, the interpolation is even, too.
    const auto turn = [](float angle) { return GmQuat().SetRotY(angle); };
    // The segment runs between the two middle turns, so its middle is at 0.75. The outer turns
    // only shape the curve.
    EXPECT_NEARLY(GmQuat().SquadSegment(turn(0), turn(0.5f), turn(1), turn(1.5f), 0.5f), turn(0.75f));
    EXPECT_NEARLY(GmIso4().SetInterpolated(kPlace, kOther, 1), kOther);
    EXPECT_EQ(GmIso4().SetInterpolated(kPlace, kOther, 0), kPlace);
}

TEST(Turns, RotateOneDirectionOntoAnother)
{
    const GmVec3 x = { 1, 0, 0 }, y = { 0, 1, 0 };
    const GmQuat turn = GmQuat().SetFromTwoVectors(x, y);
    EXPECT_NEARLY(GmVec3(x).RotateByQuat(turn), y);
    GmVec3 axis;
    EXPECT_NEAR(turn.GetAxisAngle(&axis), kPi / 2, 1e-5);
    EXPECT_NEARLY(axis, GmVec3({ 0, 0, 1 }));
    // Without a turn there is no axis to find. The x axis is then written, in place of the z axis
    // from the call before.
    EXPECT_EQ(GmQuat().GetAxisAngle(&axis), 0);
    EXPECT_EQ(axis, x);
    GmQuat arc;
    // The first point is the centre of the arc. The distances 3 and 2 of the others do not matter,
    // only their directions.
    EXPECT_TRUE(arc.SetFromArc(kPoint, kPoint + x * 3, kPoint + y * 2));
    EXPECT_NEARLY(arc, turn);
    // The start of the arc is its centre, and so gives no direction.
    EXPECT_FALSE(arc.SetFromArc(kPoint, kPoint, kPoint + y));
}

TEST(Vectors, NearlyEqualUsesARelativeTolerance)
{
    EXPECT_TRUE(GmVec3({ 1.000005f, 0, 0 }).IsNearlyEqual({ 1, 0, 0 }));
    // The tolerance shrinks with the vectors, so next to zero even 1e-9 is a difference, whichever
    // side it is on.
    EXPECT_FALSE(GmVec3().IsNearlyEqual({ 1e-9f, 0, 0 }));
    EXPECT_FALSE(GmVec3({ 1e-9f, 0, 0 }).IsNearlyEqual({}));
    // The sign agrees with RotateY, which turns z towards x for positive angles. From x to z it is
    // therefore negative.
    EXPECT_NEAR(GmVec3({ 1, 0, 0 }).GetSignedAngleAroundY({ 0, 0, 1 }), -kPi / 2, 1e-4);
}

// Returns the bytes that Archive writes as hex text, so that a failed comparison can be read.
template <class T> static std::string Stored(T value)
{
    CClassicBufferMemory buffer;
    CClassicArchive archive(buffer, CClassicArchive::Writes);
    value.Archive(archive);
    return ToHex(buffer.Bytes);
}

TEST(Geometry, QuaternionsAreStoredWithWLast)
{
    // Files store w last.
    EXPECT_EQ(Stored(GmQuat{ 4, 1, 2, 3 }), ToHex(Hex("00 00 80 3F 00 00 00 40 00 00 40 40 00 00 80 40")));
    // The nine numbers of the matrix come first and then the translation, with nothing between or
    // after them.
    const std::string place = Stored(GmIso4{ { 1, 2, 3, 4, 5, 6, 7, 8, 9 }, { 10, 11, 12 } });
    const float inOrder[] = { 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12 };
    EXPECT_EQ(place, ToHex({ reinterpret_cast<const u8*>(inOrder), sizeof inOrder }));
}

TEST(Boxes, FormUnionsAndIntersections)
{
    // A box is given by its centre and half its size: `far` reaches from {4, -2, -3} to {6, 2, 3}.
    const GmBoxAligned unit = { {}, { 1, 1, 1 } }, far = { { 5, 0, 0 }, { 1, 2, 3 } };
    // A default box adds nothing to a union, on either side, so a union can start from it.
    EXPECT_EQ(GmBoxAligned().AddBox(far), far);
    EXPECT_EQ(GmBoxAligned(far).AddBox({}), far);
    EXPECT_EQ(GmBoxAligned(unit).AddBox(far), GmBoxAligned().SetMinMax({ -1, -2, -3 }, { 6, 2, 3 }));
    GmBoxAligned common = unit;
    EXPECT_FALSE(common.Intersect(far));
    // Boxes that do not meet leave the default box behind, not the old value.
    EXPECT_EQ(common, GmBoxAligned());
    common = { { 1, 1, 1 }, { 1, 1, 1 } };
    EXPECT_TRUE(common.Intersect(unit));
    EXPECT_EQ(common, GmBoxAligned().SetMinMax({ 0, 0, 0 }, { 1, 1, 1 }));
}

TEST(Boxes, MeetPointsBoxesAndSegments)
{
    const GmBoxAligned unit = { {}, { 1, 1, 1 } };
    // Points on the surface belong to the box, but the next float above 1 is already outside.
    EXPECT_TRUE(unit.ContainsPoint({ 1, -1, 1 }));
    EXPECT_FALSE(unit.ContainsPoint({ 1, -1, 1.0000001f }));
    // The boxes touch along an edge, and this counts. With the height 0.9, the second begins at y
    // = 1.1.
    EXPECT_TRUE(unit.Intersects({ { 2, 2, -2 }, { 1, 1, 1 } }));
    EXPECT_FALSE(unit.Intersects({ { 2, 2, -2 }, { 1, 0.9f, 1 } }));
    // A default box has no limits here: it contains even a distant point.
    EXPECT_TRUE(GmBoxAligned().ContainsPoint({ 100, 0, 0 }));
    EXPECT_TRUE(unit.IntersectsSegment({ 1, 1, 0 }, { 3, -3, 0 }));
    // This segment misses the box, although the extents of segment and box overlap on each axis.
    EXPECT_FALSE(unit.IntersectsSegment({ 1.1f, 1.1f, 0 }, { 3, -3, 0 }));
    // The line would hit the box, but the segment ends at 1.9, before the face at 1.
    EXPECT_FALSE(unit.IntersectsSegment({ 3, 0, 0 }, { 1.9f, 0, 0 }));
}

TEST(Boxes, TransformedBoxesEncloseTheirCorners)
{
    const GmBoxAligned box = { { 1, 2, 3 }, { 0.5f, 1, 2 } };
    GmVec3 min = { 1e9f, 1e9f, 1e9f }, max = -min;
    for (const GmVec3& corner : box.GetCorners()) {
        const GmVec3 placed = GmVec3(corner).MultIso4(kPlace);
        min = Min(min, placed);
        max = Max(max, placed);
    }
    // The result must be the smallest box around the placed corners, not just one that contains
    // them.
    EXPECT_NEARLY(GmBoxAligned(box).Transform(kPlace), GmBoxAligned().SetMinMax(min, max));
    EXPECT_NEARLY(GmBoxOriented().SetFromBoxAligned(box).GetBoxAligned(), box);
}

TEST(Planes, MeetRaysAndPlanes)
{
    GmPlane plane;
    // The order of the points decides where the normal points: (0, 0, 1) x (1, 0, 0) is (0, 1, 0).
    ASSERT_TRUE(plane.SetFromPoints({ 0, 2, 0 }, { 0, 2, 1 }, { 1, 2, 0 }));
    EXPECT_EQ(plane, GmPlane({ { 0, 1, 0 }, -2 }));
    // Points on one line have no plane. The checks below rely on `plane` still being y = 2 after
    // this failure.
    EXPECT_FALSE(plane.SetFromPoints({}, { 1, 1, 1 }, { 2, 2, 2 }));
    float t = 0;
    EXPECT_TRUE(plane.IntersectRay({}, { 1, -1, 0 }, &t));
    // The whole line counts, not just the part ahead: y = -t reaches 2 at t = -2, behind the
    // origin.
    EXPECT_EQ(t, -2);
    EXPECT_FALSE(plane.IntersectRay({}, { 1, 0, 0 }, &t));
    GmVec3 met;
    EXPECT_TRUE(plane.IntersectRayPoint({ 0, 0, 5 }, { 1, -1, 0 }, &met));
    EXPECT_FALSE(plane.IntersectRayPoint({}, { 1, 0, 0 }, &met));
    // The first call found 5 * z - 2 * (1, -1, 0), and the failed one has not touched it.
    EXPECT_EQ(met, GmVec3(-2, 2, 5));

    GmPlane placed = GmPlane(plane).Transform(kPlace);
    EXPECT_NEAR(placed.GetDistance(GmVec3({ 7, 2, 9 }).MultIso4(kPlace)), 0, 1e-5);
    GmLine line;
    ASSERT_TRUE(plane.IntersectPlane(placed, &line));
    // If two points of a line lie in both planes, the whole line does.
    for (const GmVec3& point : { line.Point, line.Point + line.Dir * 10 }) {
        EXPECT_NEAR(plane.GetDistance(point), 0, 1e-4);
        EXPECT_NEAR(placed.GetDistance(point), 0, 1e-4);
    }
    EXPECT_FALSE(plane.IntersectPlane(plane, &line));
}

TEST(Triangles, MeetRays)
{
    // Seen from `front`, the corners run counter-clockwise. This is the side from which the
    // one-sided function reports hits.
    const GmVec3 p0 = { 0, 0, 0 }, p1 = { 2, 0, 0 }, p2 = { 0, 2, 0 }, front = { 0.5f, 1, 3 }, back = { 0.5f, 1, -3 };
    GmTriangleHit hit;
    ASSERT_TRUE(GmIntersectRayTriangle(front, { 0, 0, -1 }, p0, p1, p2, &hit));
    // `u` is the weight of p1 and `v` that of p2. Here they are 0.25 and 0.5, which gives (0.5, 1,
    // 0).
    EXPECT_NEARLY(front - GmVec3({ 0, 0, hit.t }), GmTriangleInterpolate(p0, p1, p2, hit.u, hit.v));
    EXPECT_FALSE(GmIntersectRayTriangle(back, { 0, 0, 1 }, p0, p1, p2, &hit));
    ASSERT_TRUE(GmIntersectRayTriangleTwoSided(back, { 0, 0, 1 }, p0, p1, p2, &hit));
    EXPECT_NEARLY(back + GmVec3({ 0, 0, hit.t }), GmTriangleInterpolate(p0, p1, p2, hit.u, hit.v));
    EXPECT_FALSE(GmIntersectRayTriangleTwoSided(front, { 1, 0, 0 }, p0, p1, p2, &hit));
    // A ray also hits a very thin triangle, here at a right angle.
    const GmVec3 kerb[] = { { 0, 0, 0 }, { 32, 0, 0 }, { 0, 0.1f, 0 } };
    EXPECT_TRUE(GmIntersectRayTriangleTwoSided({ 1, 0.05f, 3 }, { 0, 0, -1 }, kerb[0], kerb[1], kerb[2], &hit));
    // `u` is 0.75 and `v` is 0.5. Each is within 0 to 1, but their sum of 1.25 puts the point
    // beyond the slanted edge.
    EXPECT_FALSE(GmIntersectRayTriangleTwoSided({ 1.5f, 1, 3 }, { 0, 0, -1 }, p0, p1, p2, &hit));
    // A triangle shrunk to a point makes both sides of the angle comparison 0, so the determinant
    // is also checked for 0 itself.
    EXPECT_FALSE(GmIntersectRayTriangleTwoSided(front, { 0, 0, -1 }, p0, p0, p0, &hit));
}

TEST(Triangles, UvGradientsFollowTheTextureCoordinates)
{
    const std::array<GmVec3, 3> positions = { kPoint, kPoint + GmVec3{ 2, 0, 0 }, kPoint + GmVec3{ 0, 3, 0 } };
    GmUvGradients g;
    ASSERT_TRUE(GmTriangleUvGradients(positions, { { { 0, 0 }, { 0.5f, 0 }, { 0, 1 } } }, &g));
    // `u` grows by 0.5 over 2 units of x, so a whole unit of `u` spans 4.
    EXPECT_EQ(g.AlongU, GmVec3({ 4, 0, 0 }));
    EXPECT_EQ(g.AlongV, GmVec3({ 0, 3, 0 }));
    EXPECT_TRUE(g.IsCounterClockwise);
    // Swapping `u` and `v` mirrors the texture, and the determinant becomes -1.
    ASSERT_TRUE(GmTriangleUvGradients(positions, { { { 0, 0 }, { 0, 1 }, { 1, 0 } } }, &g));
    EXPECT_FALSE(g.IsCounterClockwise);
    EXPECT_FALSE(GmTriangleUvGradients(positions, { { { 0, 0 }, { 1, 1 }, { 2, 2 } } }, &g));
    // The texture coordinates lie on one line, so the determinant is 0 at each corner. The
    // gradients are then cleared and do not keep the values of the call before.
    EXPECT_EQ(g.AlongU, GmVec3());
}
