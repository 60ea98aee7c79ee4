/*
 * Checks frustums, the matrices and planes made from them, and cones, partly against numbers
 * worked out by hand and partly against one another. Both views in kViews have the same window at
 * depth 1 and the same depth range, 1 to 100, so one set of sample points serves both. Tests that
 * change or archive a view do so on a copy, because kViews is shared.
 */
#include "core/gm/gm_frustum.h"

#include "core/archive.h"
#include "core/gm/gm_cone.h"
#include "core/gm/gm_mat4.h"
#include "tests/nearly.h"

// A view in perspective and an orthographic one. Each is lopsided, so that no two of its sides are alike.
static const GmFrustum kViews[] = {
    GmFrustum().SetPerspectiveRect({ -1, -0.5f, 2, 0.25f }, 1, 100),
    GmFrustum().SetOrtho(GmBoxAligned().SetMinMax({ -1, -0.5f, 1 }, { 2, 0.25f, 100 })),
};

TEST(Frustums, WindowFollowsFieldOfViewAndAspect)
{
    // Half of 90 degrees has a tangent of 1, so the window reaches 1 up and down at depth 1, and
    // the aspect of 2 makes that 2 to each side. With FovX the angle fixes the width instead: 2 to
    // each side at depth 2, and half of that up and down.
    EXPECT_NEARLY(GmFrustum().SetPerspectiveFovY(90, 2, 1, 100).GetWindowAtDepth(1), GmRect({ -2, -1, 2, 1 }));
    EXPECT_NEARLY(GmFrustum().SetPerspectiveFovX(90, 2, 1, 100).GetWindowAtDepth(2), GmRect({ -2, -1, 2, 1 }));
    // Both calls keep the window's centre, (0.5, -0.125). The width doubles from 3 to 6, then the
    // aspect sets the height to 6 / 3 = 2.
    EXPECT_NEARLY(GmFrustum(kViews[0]).ScaleWindow(2, 1).SetAspectFromX(3).GetWindowAtDepth(1),
                  GmRect({ -2.5f, -1.125f, 3.5f, 0.875f }));
}

// Planes, corners, projection and box tests must agree, because they describe the same space.
TEST(Frustums, PlanesProjectionAndBoxTestsAgree)
{
    for (const GmFrustum& view : kViews) {
        SCOPED_TRACE(view.IsOrtho);
        const GmMat4 gl = GmMat4().SetProjection(view, false), dx = GmMat4().SetProjection(view, true);
        const auto near = view.GetCornersAtDepth(view.ZNear), far = view.GetCornersAtDepth(view.ZFar);
        // Corners are numbered along x first, then y: 0 has both minima, 1 the greatest x, 2 the
        // greatest y, 3 both maxima.
        EXPECT_NEARLY(GmVec3().SetProjected(near[0], gl), GmVec3({ -1, -1, -1 }));
        EXPECT_NEARLY(GmVec3().SetProjected(far[3], gl), GmVec3({ 1, 1, 1 }));
        EXPECT_NEARLY(GmVec3().SetProjected(near[1], dx), GmVec3({ 1, -1, 0 }));
        EXPECT_NEARLY(GmVec3().SetProjected(far[2], dx), GmVec3({ -1, 1, 1 }));
        // The steps of 0.37 and 0.17 keep samples off the side planes, where rounding could make
        // the tests disagree. Depths 0.5 and 101 lie just outside the depth range.
        for (s32 i = -8; i < 11; ++i) {
            for (s32 j = -6; j < 6; ++j) {
                for (float z : { 0.5f, 1.5f, 50.0f, 101.0f }) {
                    const GmVec3 point = { float(i) * 0.37f, float(j) * 0.17f, z };
                    const bool isInside = view.ContainsPoint(point);
                    bool isBehindAll = true;
                    // The planes face outwards, so a point inside has no positive distance to any
                    // of them.
                    for (const GmPlane& plane : view.GetPlanes()) isBehindAll &= plane.GetDistance(point) <= 0;
                    EXPECT_EQ(isInside, isBehindAll);
                    EXPECT_EQ(isInside, view.IntersectsBox({ point, {} }));
                    const GmVec3 p = GmVec3().SetProjected(point, gl);
                    EXPECT_EQ(isInside, std::max({ std::fabs(p.x), std::fabs(p.y), std::fabs(p.z) }) <= 1);
                    const GmRect shown = view.ProjectBox({ point, {} });
                    if (isInside) {
                        EXPECT_NEARLY(shown, GmRect({ p.x, p.y, p.x, p.y }));
                    }
                }
            }
        }
    }
}

TEST(Frustums, ComplementXBeginsAtTheEdgeOfTheView)
{
    const GmFrustum& view = kViews[0];
    const GmFrustum beside = GmFrustum().SetComplementX(view);
    // The corner has x = 6 and z = 3. Three quarter turns about y make x / z equal to -3 / 6, so
    // XMin must be -0.5.
    const GmVec3 corner = view.GetCornersAtDepth(3)[3];
    const GmVec3 turned = GmVec3(corner).MultMat3(GmMat3().SetRotYQuarterTurns(3));
    EXPECT_NEAR(turned.x / turned.z, beside.XMin, 1e-5);
}

TEST(Frustums, OrthographicViewsAreStoredAsBoxes)
{
    for (const GmFrustum& view : kViews) {
        CClassicBufferMemory buffer;
        CClassicArchive writer(buffer, CClassicArchive::Writes);
        GmFrustum(view).Archive(writer);
        // The number behind IsOrtho in the file: for an orthographic view x of the box's centre, for a view in
        // perspective XMin.
        const float first = view.IsOrtho ? 0.5f : -1;
        // Four bytes for IsOrtho and six floats.
        ASSERT_EQ(buffer.Bytes.size(), 28u);
        EXPECT_TRUE(std::ranges::equal(std::span(buffer.Bytes).subspan(4, 4), std::bit_cast<std::array<u8, 4>>(first)));
        buffer.SetPosition(0);
        CClassicArchive reader(buffer, CClassicArchive::Reads);
        GmFrustum read;
        read.Archive(reader);
        // Exact equality holds because centre and half size of this box, such as 0.5 and 1.5 in x,
        // have exact binary values.
        EXPECT_EQ(read, view);
    }
}

TEST(Frustums, PlanesMoveWithTheCamera)
{
    const GmIso4 camera = GmIso4().SetLookAt({ 5, 6, 7 }, { 1, 2, 3 });
    const GmFrustumPlanes planes = GmFrustumPlanes().SetFromFrustum(kViews[0], camera);
    ASSERT_EQ(planes.Count, 6u);
    for (u32 i = 0; i < 6; ++i) {
        // The point looked at is about 6.9 from the camera, on its axis, and so strictly between
        // the near and far planes.
        EXPECT_LT(planes.Planes[i].GetDistance({ 1, 2, 3 }), 0);
        EXPECT_GE(planes.AbsNormals[i].x, 0);
    }
}

TEST(Cones, MeetSpheres)
{
    const GmCone spot = { { 0, 0, 0 }, { 0, 0, 1 }, std::cos(kPi / 6), 10 };
    const GmCone wide = { { 0, 0, 0 }, { 0, 0, 1 }, std::cos(kPi * 0.75f), 10 };
    const struct {
        GmVec3 Center;
        bool BySpot, ByWide;
    } cases[] = {
        { { 0, 0, 10.9f }, true, true },   { { 0, 0, 11.1f }, false, false }, { { 4, 0, 5 }, true, true },
        { { 4.2f, 0, 5 }, false, true },   { { 0, 0, -0.9f }, true, true },   { { 0, 0, -1.1f }, false, true },
        { { 0, 0, -1.5f }, false, false },
    };
    // The sphere at x = 4, z = 5 is 4 * cos 30 - 5 * sin 30 = 0.96 from the side of `spot`, less
    // than its radius; at x = 4.2 it is 1.14. Behind the tip, `wide` leaves out only a cone of 45
    // degrees, so z = -1.1 is 0.78 from its side.
    for (const auto& [center, bySpot, byWide] : cases) {
        SCOPED_TRACE(testing::Message() << center.x << ", " << center.z);
        EXPECT_EQ(spot.IntersectsSphere(center, 1), bySpot);
        EXPECT_EQ(wide.IntersectsSphere(center, 1), byWide);
    }
    // The length of 10 is measured along the side, too, so the half width is 10 * sin 30 = 5.
    EXPECT_NEARLY(spot.GetBoundingBox(10), GmBoxAligned().SetMinMax({ -5, -5, 0 }, { 5, 5, 10 }));
}
