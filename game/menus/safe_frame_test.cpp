/*
 * Checks Zoom, the place of the target picture and the camera's projection for several sizes of
 * screen and target, then that a disabled frame leaves the projection alone.
 */
#include "game/menus/safe_frame.h"

#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "tests/recording_viewport.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

TEST(SafeFrame, FitsTheTargetPictureIntoTheWindow)
{
    // In the third case Zoom is min(960 / 540, 540 / 540) = 1, and the target fills 540 / 960 =
    // 0.5625 of the width. Sizes of 0 are raised to 1, which gives a full view.
    const struct {
        SHmsNat2 Screen, Target;
        float Zoom;
        GmVec2 Corner;
    } cases[] = {
        { { 1024, 768 }, { 1920, 1080 }, 0.53333f, { 1, 0.75f } },
        { { 960, 540 }, { 1920, 1080 }, 0.5f, { 1, 1 } },
        { { 960, 540 }, { 540, 540 }, 1, { 0.5625f, 1 } },
        { { 0, 0 }, { 0, 0 }, 1, { 1, 1 } },
    };
    for (const auto& [screen, target, zoom, corner] : cases) {
        SCOPED_TRACE(screen.x);
        const auto scene = NewScene<CScene3d>();
        CRecordingViewport viewport;
        viewport.Device.WindowSize = screen;
        viewport.Frame();
        CGameSafeFrame frame;
        frame.SetEnabled(true);
        frame.FramedCamera = new CSceneCamera;
        frame.Viewport = &viewport;
        frame.SafeFrameSizeX = target.x;
        frame.SafeFrameSizeY = target.y;
        frame.Update();
        frame.ApplyToCamera();
        EXPECT_NEAR(frame.Zoom, zoom, 1e-5f);
        const GmRect inner = frame.GetTargetRectInView();
        EXPECT_NEAR(inner.XMin, -corner.x, 1e-5f);
        EXPECT_NEAR(inner.YMin, -corner.y, 1e-5f);
        EXPECT_NEAR(inner.XMax, corner.x, 1e-5f);
        EXPECT_NEAR(inner.YMax, corner.y, 1e-5f);
        const GmFrustum view = frame.FramedCamera->GetHmsCamera().Projection;
        EXPECT_NEAR(view.XMax, frame.GetTargetWindow().XMax / corner.x, 1e-5f) << "the camera shows all of it";

        frame.SetEnabled(false);
        // This size would change the view if the disabled frame still touched the camera, so the
        // comparison below can fail.
        frame.SafeFrameSizeX = 1;
        frame.Update();
        frame.ApplyToCamera();
        EXPECT_EQ(frame.FramedCamera->GetHmsCamera().Projection, view);
    }
}
