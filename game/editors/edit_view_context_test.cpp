/*
 * Tests the view context against cameras and overlays set up by hand, with no picture drawn.
 * Picking is checked by projecting points of a ray back to the screen, gizmo sizes by projecting
 * the ends of a unit model, and the cursor test by moving a mouse over an overlay's rectangle.
 */
#include "game/editors/edit_view_context.h"

#include "hms/zone_overlay.h"
#include "input/device.h"
#include "input/port.h"
#include "scene/pocs/camera.h"
#include "tests/camera_user.h"

#include <gtest/gtest.h>

#include <random>

namespace {

GmVec2 Project(const GmMat4& matrix, const GmVec3& point)
{
    const GmVec4 at = GmVec4().SetMultMat4({ point.x, point.y, point.z, 1 }, matrix);
    // The division by w makes distant things small, so the point must not lie in the camera's
    // plane.
    return { at.x / at.w, at.y / at.w };
}

} // namespace

TEST(EditViewContext, PickRayPassesThroughItsScreenPoint)
{
    std::mt19937 random(1);
    const auto draw = [&](float from, float to) { return std::uniform_real_distribution<float>(from, to)(random); };
    const auto point = [&] { return GmVec3{ draw(-50, 50), draw(-50, 50), draw(-50, 50) }; };
    const CMwNodRef<CSceneCamera> camera = new CSceneCamera;
    const SGameEditViewContext view{ .Camera = camera.Get() };
    for (u32 i = 0; i < 200; ++i) {
        // The minimums are negative and the maximums positive, so the window is never empty but
        // mostly off centre, which catches code that assumes symmetry.
        const GmRect window{ draw(-2, -0.5f), draw(-2, -0.5f), draw(0.5f, 2), draw(0.5f, 2) };
        GmFrustum& frustum = camera->GetHmsCamera().Projection;
        frustum.SetPerspectiveRect(window, draw(0.1f, 1), draw(20, 200));
        // Odd rounds test the orthographic branch of GetPickRay, even ones the perspective branch.
        frustum.IsOrtho = i % 2;
        camera->GetHmsCamera().SetTargetLocation(GmIso4().SetLookAt(point(), point()));
        const GmVec2 screen{ draw(-1, 1), draw(-1, 1) };
        const auto [origin, direction] = view.GetPickRay(screen);
        EXPECT_NEAR(Length(direction), 1, 1e-5f);
        // Any point along the ray must land on the same screen position, hence the random
        // distance.
        const GmVec2 seen = Project(view.GetViewProjectionMatrix(), origin + direction * draw(5, 20));
        EXPECT_NEAR(seen.x, screen.x, 2e-3f) << i;
        EXPECT_NEAR(seen.y, screen.y, 2e-3f) << i;
    }
}

TEST(EditViewContext, GizmosLookAsLargeWhereverTheyStand)
{
    const CMwNodRef<CSceneCamera> camera = new CSceneCamera;
    camera->GetHmsCamera().Projection.SetPerspectiveRect({ -1, -1, 1, 1 }, 2, 1000);
    const SGameEditViewContext view{ .Camera = camera.Get() }, flat{ .Is2D = true };
    for (float distance : { 5.f, 500.f }) {
        GmIso4 location;
        location.Transl = { 1, 0, distance };
        float size = 0;
        const GmMat4 matrix = view.GetScreenSizedMatrix(location, 0.25f, &size);
        // The window is 2 by 2 at depth 1, so 10 by 10 at depth 5: 0.25 * (10 + 10) * 0.25 = 1.25.
        EXPECT_NEAR(size, 0.25f * distance, 1e-3f);
        // Takes a difference because the model stands at x = 1. At distance 5 its ends are seen at
        // 0.2 and 0.45.
        EXPECT_NEAR(Project(matrix, { 1, 0, 0 }).x - Project(matrix, {}).x, 0.25f, 1e-4f);
        EXPECT_NEAR(Project(flat.GetScreenSizedMatrix({}, 0.25f, &size), { 0, 1, 0 }).y, 0.25f, 1e-6f);
    }
    // Depth -10 is raised to the near plane's 2, where the window is 4 by 4.
    EXPECT_EQ(view.GetWorldSizeForScreenSize(1, { 0, 0, -10 }), 2) << "behind the camera: as on the near plane";
}

TEST(EditViewContext, ThePointerIsInViewUpToTheEdges)
{
    const CMwNodRef<CInputPort> port = new CInputPort;
    const CMwNodRef<CInputDeviceMouse> mouse = new SCameraUserStage::CMouse(*port);
    const CMwNodRef<CHmsZoneOverlay> overlay = new CHmsZoneOverlay;
    overlay->DrawRectMin = { -0.3f, 0.1f };
    overlay->DrawRectMax = { 0.7f, 0.9f };
    const SGameEditViewContext view{ .InputPort = port.Get(), .Is2D = true, .Overlay = overlay.Get() };
    GmVec2 point;
    EXPECT_FALSE(view.IsCursorInView(&point)) << "without a mouse";
    port->Mouse = mouse.Get();
    // The overlay is 1 wide and 0.8 high around (0.2, 0.5). A pointer at x = 0.701 is 1.001 from
    // the left edge, which gives -1 + 2 * 1.001 = 1.002.
    const struct {
        GmVec2 Pointer, Point;
        bool IsInView;
    } cases[] = {
        { { 0.7f, 0.1f }, { 1, -1 }, true },
        { { 0.2f, 0.5f }, { 0, 0 }, true },
        { { 0.701f, 0.5f }, { 1.002f, 0 }, false },
    };
    for (const auto& [pointer, expected, isInView] : cases) {
        mouse->PosInViewport = pointer;
        EXPECT_EQ(view.IsCursorInView(&point), isInView) << pointer.x;
        EXPECT_NEAR(point.x, expected.x, 1e-5f);
        EXPECT_NEAR(point.y, expected.y, 1e-5f);
    }
    // GetPickRay takes view coordinates, so the overlay's rectangle plays no part here.
    const auto [origin, direction] = view.GetPickRay({ 0.5f, -0.25f });
    EXPECT_EQ(origin, (GmVec3{ 0.5f, -0.25f, -1 }));
    EXPECT_EQ(direction, (GmVec3{ 0, 0, 1 }));
}
