/*
 * Runs a mover through whole frames of the command core, first without an object, then with a
 * mobil, then with a camera, and at last without a controller. The controller's X shows whether it
 * was asked, and the object's place shows whether the answer arrived.
 */
#include "scene/pocs/mover.h"

#include "core/commands/cmd_buffer_core.h"
#include "scene/pocs/camera.h"
#include "scene/pocs/controller.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

namespace {
// Moves an object along x, and leaves all other values of `desc` as the mover has set them.
struct CWalkingController : CSceneController {
    void Update(u32 timeMs, float period) override { X += float(timeMs) * period; }
    void GetCameraDesc(SHmsCameraDesc* desc) override { desc->Location.Transl.x = X; }
    float X = 5;
};
} // namespace

TEST(SceneMover, PlacesItsObjectWhereItsControllerSays)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    core->SetFixedStep(true, 100);
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneMobil> mobil = NewMobil();
    const CMwNodRef<CSceneCamera> camera = new CSceneCamera;
    scene->AddObject(*mobil);
    scene->AddObject(*camera);
    // The controller does not set these two, so they must come through the mover's update
    // unchanged.
    camera->GetHmsCamera().SetNearZ(0.5f);
    camera->GetHmsCamera().SetFarZ(700);

    const CMwNodRef<CWalkingController> controller = new CWalkingController;
    // Declared after the core, so it is destroyed first and can still stop its command.
    CSceneMover mover;
    mover.SetController(controller.Get());
    core->Frame();
    EXPECT_EQ(controller->X, 5); // the mover does not ask the controller while it has no object
    mover.SetObject(mobil.Get());
    core->Frame();
    EXPECT_GT(controller->X, 5);
    EXPECT_EQ(mobil->GetLocation().Transl.x, controller->X);

    // The mover goes straight from one object to the next, without being stopped in between.
    mover.SetObject(camera.Get());
    core->Frame();
    const CHmsCamera& view = camera->GetHmsCamera();
    // The mover does not ask for the change at once, so the target location is compared.
    EXPECT_EQ(view.GetTargetLocation().Transl.x, controller->X);
    EXPECT_NEAR(view.GetFov(), 90, 1e-3f);
    EXPECT_EQ(view.DofFocusZ, 10);
    EXPECT_EQ(view.DofLensSize, 0.02f);
    EXPECT_EQ(view.GetNearZ(), 0.5f);
    EXPECT_EQ(view.GetFarZ(), 700);

    mover.SetController(nullptr);
    const float last = controller->X;
    core->Frame();
    EXPECT_EQ(controller->X, last);
}
