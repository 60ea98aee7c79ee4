/*
 * Checks the camera through its methods and through members set by name, mostly with numbers that
 * can be worked out by hand. The tests of movement and of the frame rate first create the global
 * command buffer and keep a reference to it: one moves the active camera by calling Frame(), the
 * other counts FrameCount up itself. The other tests create none.
 */
#include "hms/view/camera.h"

#include "core/commands/cmd_buffer_core.h"
#include "hms/view/camera_map_array.h"
#include "hms/view/private_render_scene.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_render.h"
#include "tests/chunk_words.h"
#include "tests/nearly.h"

TEST(HmsCamera, ClampsPlanesAndFieldOfViewToValidValues)
{
    // The planes stay 0.01 apart, and the one being set gives way: NearZ 2000 becomes 1500 - 0.01
    // = 1499.99, and FarZ 0.1 becomes 0.5 + 0.01 = 0.51.
    const struct {
        const char* Member;
        const char16_t* Text;
        const char* After;
    } cases[] = {
        { "PickEnable", u"1", "NearZ=0.5 FarZ=1500 Fov=60 RatioXY=1 iPrecalcRender=0 ClearColor.r=1 ClearZBuffer=0" },
        { "NearZ", u"2000", "NearZ=1499.99 Fov=60" },
        { "FarZ", u"0.1", "FarZ=0.51" },
        { "Fov", u"500", "Fov=180 RatioXY=1" },
        { "Fov", u"0", "Fov=0.01" },
        { "RatioXY", u"2", "RatioXY=2 Fov=60" },
        { "ScissorRectMax.y", u"3", "ScissorRectMax.y=1" },
        { "ScissorRectMin.x", u"-0.5", "ScissorRectMin.x=-0.5 ScissorRectMin.y=-1 ScissorRectMax.x=1" },
        { "FovRectMax.y", u"3", "FovRectMax.y=3 DrawRectMax.y=1" },
    };
    for (const auto& [member, text, after] : cases) {
        SCOPED_TRACE(member);
        CHmsCamera camera;
        ASSERT_EQ(camera.SetMemberText(member, text), kParamDone);
        ExpectMembers(camera, after);
    }
    EXPECT_EQ(CHmsCamera::ClassInfo.FindMember("TargetFpsZClipMinValue")->Id(), 0x06001000u + 39);
}

TEST(HmsCamera, KeepsItsFieldOfViewWhenTheAspectChanges)
{
    CHmsCamera camera, other;
    camera.ViewportRatio = other.ViewportRatio = CHmsCamera::FovX;
    // The draw rectangle keeps the full width but half the height, so a viewport aspect of 1.5
    // gives a ratio of 1.5 * 2 = 3. The NaN that follows must leave it at 3.
    camera.DrawRect.YMin = 0;
    camera.UpdateAspect(1.5f);
    camera.UpdateAspect(NAN);
    ExpectMembers(camera, "Fov=60 RatioXY=3");

    // NearZ 2000 lies beyond the default far plane of 1500. Checked against that old plane it
    // would end up at 1499.99, so both planes have to be taken over as a pair.
    camera.SetFromCameraDesc({ .Location = { {}, { 1, 2, 3 } }, .Fov = 90, .NearZ = 2000, .FarZ = 3000 }, false);
    ExpectMembers(camera, "Fov=90 RatioXY=3 NearZ=2000 FarZ=3000");
    other.SetFromCameraDesc(camera.GetCameraDesc(false, true), true);
    ExpectMembers(other, "Fov=90 NearZ=0.5 FarZ=3000");
    // Without atOnce the camera has not moved yet. Its description still passed (1, 2, 3) on to
    // the other camera, so it holds the target location.
    EXPECT_EQ(camera.Location, GmIso4());
    EXPECT_EQ(other.ViewIso.Transl, (GmVec3{ -1, -2, -3 }));
}

TEST(HmsCamera, MovesOnceAFrameWhileItIsActive)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    CMwNodRef<CHmsZone> zone = new CHmsZone;
    CMwNodRef<CHmsCamera> camera = new CHmsCamera;
    camera->Activate();
    EXPECT_FALSE(camera->IsActive) << "in no zone";

    camera->PlaceInZone(zone.Get(), {});
    camera->Activate();
    camera->SetTargetLocation({ GmMat3().RotateY(1), { 0, 8, 0 } });
    zone->UpdateTime(40, 0.04f);
    core->Frame();
    // The frame lasts 0.04 s, twice s_AsyncPrevDeltaTimeMax, so the previous view lies halfway: at
    // y = 4, turned by 0.5, and then inverted. Vel holds the remaining 8 - 4 = 4, not a speed per
    // second.
    EXPECT_EQ(camera->Vel, (GmVec3{ 0, 4, 0 }));
    EXPECT_EQ(camera->Location, camera->NextLocation);
    EXPECT_NEARLY(camera->PrevViewIso, (GmIso4{ GmMat3().RotateY(-0.5f), { 0, -4, 0 } }));

    camera->Deactivate();
    camera->ResetLocation();
    core->Frame();
    EXPECT_EQ(camera->Location.Transl.y, 8);

    camera->Activate();
    zone = {};
    core->Frame();
    EXPECT_EQ(camera->Vel, (GmVec3{ 0, -8, 0 }));
    // Nothing is compared after this. The last frame only has to run through although the active
    // camera has been released.
    camera = {};
    core->Frame();
}

TEST(HmsCamera, TheFarPlaneFollowsTheFrameRate)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    CHmsCamera camera;
    camera.TargetFpsEnable = true;
    // The distance is multiplied by 1 + 0.2 * (Ratio - 1): 200 * 1.2 = 240, later 240 * 0.802 =
    // 192.48. Infinity, NaN and 0 leave it alone, and the last step stops at 1515, just past the
    // far plane, where the whole depth range is used again.
    const struct {
        float Ratio, Distance;
    } frames[] = { { 2, 240 }, { INFINITY, 240 }, { NAN, 240 }, { 0, 240 }, { 0.01f, 192.48f }, { 100, 1515 } };
    for (const auto& [ratio, distance] : frames) {
        ++core->FrameCount;
        camera.UpdateTargetFpsZClip(ratio);
        camera.UpdateTargetFpsZClip(ratio);
        EXPECT_FLOAT_EQ(camera.ZClipValue, distance);
        SHmsViewRect rect;
        EXPECT_FLOAT_EQ(camera.BuildRenderProjection(&rect, true, true).ZFar, std::min(distance, 1500.f));
        EXPECT_EQ(rect.DepthEnd, distance < 1500 ? 0.95f : 1);
    }
}

TEST(HmsCamera, DrawAndScissorRectsCutTheProjection)
{
    for (bool isOrtho : { false, true }) {
        CHmsCamera camera;
        camera.Projection = { isOrtho, -4, -2, 0, 4, 2, 100 };
        camera.DrawRect = { 0, -1, 1, 1 };
        camera.FovRectEnable = true;
        camera.SetScissorRect({ -1, 0, 0, 1 });
        SHmsViewRect rect;
        // FovRect is the whole screen, so x from -4 to 4 spans the screen and the right half keeps
        // 0 to 4.
        EXPECT_EQ(camera.BuildRenderProjection(&rect, true, false), (GmFrustum{ isOrtho, 0, -2, 0, 4, 2, 100 }));
        // The scissor is relative to the draw rectangle. Its left and upper halves leave 0 to 2 on
        // both axes.
        GmFrustum projection = camera.BuildRenderProjection(&rect, true, true);
        EXPECT_EQ(projection, (GmFrustum{ isOrtho, 0, 0, 0, 2, 2, 100 }));
        EXPECT_EQ(rect.Rect, (GmRect{ 0, 0, 0.5f, 1 }));
        EXPECT_EQ(rect.InvScaleOffset.Map({ 0.5f, 0 }), (GmVec2{ 1, -1 }));
        EXPECT_EQ(rect.ToPixels({ 640, 480 }, true), (SHmsPixelRect{ 160, 240, 160, 240 }));

        camera.SubSampleGrid = { 2, 2 }; // the first cell lies (-3/8, -1/8) pixels off the pixel's middle
        camera.ApplySubSampleJitter(&projection, { 4, 2 });
        EXPECT_EQ(projection.GetWindowAtDepth(1), (GmRect{ -0.375f, -0.125f, 1.625f, 1.875f }));
    }
    EXPECT_EQ(SHmsViewRect().ToPixels({ 640, 480 }), (SHmsPixelRect{ 0, 0, 640, 480 }));
}

TEST(HmsCamera, StereoEyesSeeTheSameWindowAtConvergence)
{
    for (bool isRight : { false, true }) {
        // Each eye moves by 0.1 * 8 = 0.8 and its frustum leans back by as much, so at depth 8
        // both windows end at x = 8.
        const SHmsStereoView eye = CHmsCamera::GetStereoEye({ {}, {}, 0.1f, 8 }, isRight);
        EXPECT_FLOAT_EQ(eye.Location.Transl.x, isRight ? -0.8f : 0.8f);
        EXPECT_FLOAT_EQ(eye.Location.Transl.x + eye.Frustum.GetWindowAtDepth(8).XMax, 8);
        EXPECT_EQ(CHmsCamera::GetSplitScreenRect(isRight, 1).Offset.x, isRight ? 0.5f : -0.5f);
        EXPECT_EQ(CHmsCamera::GetSplitScreenRect(isRight, 3).Offset.y, isRight ? -0.5f : 0.5f);
    }
}

TEST(HmsCamera, RenderBitmapLosesItsLinkToADestroyedCamera)
{
    // Declared outside the block so that the maps, and the bitmap they hold, outlive the scene and
    // its camera.
    CHmsCameraMapArray maps;
    {
        SHmsPrivateRenderScene scene;
        EXPECT_EQ(scene.Camera.Zone, &scene.Zone);
        EXPECT_EQ(static_cast<CPlugBitmapRenderCamera&>(*scene.Bitmap->Render).Camera.Get(), &scene.Camera);
        EXPECT_FLOAT_EQ(maps.AddMap({}, 90, 1, 10, *scene.Bitmap, &scene).Frustum.XMax, 1);
    }
    EXPECT_FALSE(static_cast<CPlugBitmapRenderCamera&>(*maps.Maps[0].Bitmap->Render).Camera);
}
