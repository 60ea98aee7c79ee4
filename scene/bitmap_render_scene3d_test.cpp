/*
 * Checks that repeated CreateCamera calls leave one camera in one scene, that the camera goes away
 * with its render, and that a stored view becomes a working camera and is saved back unchanged.
 */
#include "scene/bitmap_render_scene3d.h"

#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(BitmapRenderScene3d, HasOneCamera)
{
    CMwNodRef<CPlugBitmapRenderScene3d> render = new CPlugBitmapRenderScene3d;
    for (u32 i = 0; i < 5; ++i) render->CreateCamera();
    // This reference keeps the scene alive after the render is gone, so that its cameras can still
    // be checked.
    const CMwNodRef<CScene3d> scene = render->Scene3d;
    ASSERT_EQ(scene->Cameras.size(), 1u);
    EXPECT_EQ(&scene->Cameras[0]->GetHmsCamera(), render->Camera.Get());
    EXPECT_EQ(scene->Sectors.size(), 1u);
    scene->Update(10, 0.01f);
    EXPECT_EQ(scene->GetCameraViews().size(), 1u);

    const GmFrustum& view = render->Camera->Projection;
    EXPECT_TRUE(view.IsOrtho);
    EXPECT_EQ(view.GetBoundingBox().HalfDiag, (GmVec3{ 1, 0.75f, 1 }));

    render = nullptr;
    EXPECT_TRUE(scene->Cameras.empty());
}

// The file holds a view in perspective: the sides of its window, and the distances at which the view begins and ends. A
// view without perspective would be stored as a box.
TEST(BitmapRenderScene3d, KeepsItsCameraViewInFiles)
{
    // The floats are little-endian: 00 00 40 40 is 3, so the row above the id places the camera at
    // 3, 4, 5. The window runs from -0.5 to 0.5 and from -0.4 to 0.4, and the view from 0.1 to
    // 100.
    constexpr const char* kStored = R"(
        00 D0 01 0A  FF FF FF FF                                      // no scene
        01 D0 01 0A  00 00 80 3F  00 00 00 00  00 00 00 00            // location
                     00 00 00 00  00 00 80 3F  00 00 00 00
                     00 00 00 00  00 00 00 00  00 00 80 3F
                     00 00 40 40  00 00 80 40  00 00 A0 40
                     03 00 00 00  FF FF FF FF                         // no id
                     00 00 00 00  00 00 00 BF  CD CC CC BE  CD CC CC 3D
                     00 00 00 3F  CD CC CC 3E  00 00 C8 42
        01 DE CA FA)";
    CPlugBitmapRenderScene3d render;
    ASSERT_TRUE(Load(render, kStored));
    // The file names no scene, so this camera exists only because OnArchiveRead made both.
    ASSERT_TRUE(render.Camera);
    EXPECT_EQ(render.Camera->Location.Transl, (GmVec3{ 3, 4, 5 }));
    EXPECT_FALSE(render.Camera->Projection.IsOrtho);
    EXPECT_EQ(render.Camera->Projection.ZFar, 100);
    // The render has a scene by now, but one of its own making, so the file again says that there
    // is none.
    EXPECT_EQ(ToHex(Save(render)), ToHex(Hex(kStored)));
}
