/*
 * Tests how cameras, listeners and sounds behave in a scene. The tests build small scenes, drive
 * them with explicit times, and then read the results from the scene's lists, from its zones or
 * from the objects of the audio side. Most sound tests go through CSceneSoundManager, which
 * decides whether a shot gets a source at all, and which one.
 */
#include "audio/port.h"
#include "core/commands/cmd_buffer_core.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/sound.h"
#include "scene/pocs/camera.h"
#include "scene/pocs/listener.h"
#include "scene/pocs/sound_manager.h"
#include "scene/pocs/sound_source.h"
#include "scene/scene2d.h"
#include "tests/fixtures.h"
#include "tests/recording_viewport.h"
#include "tests/scenes.h"

#include <algorithm>
#include <gtest/gtest.h>

TEST(Scenes, ShowTheFirstFourCameras)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    std::vector<CMwNodRef<CSceneCamera>> cameras;
    // All five cameras are active, but only the first four get a view. The fourth view therefore
    // has ratio 1.5, and the greatest ratio is 3: the camera with 9 does not count.
    for (float ratio : { 1.f, 3.f, 2.f, 1.5f, 9.f }) {
        cameras.emplace_back(new CSceneCamera);
        scene->AddObject(*cameras.back());
        cameras.back()->Activate();
        cameras.back()->GetHmsCamera().SetRatioXY(ratio);
    }
    scene->Update(100, 0.01f);
    ASSERT_EQ(scene->GetCameraViews().size(), 4u);
    EXPECT_NEAR(scene->GetCameraViews()[3].Ratio, 1.5f, 1e-5f);
    EXPECT_NEAR(scene->GetMaxViewRatio(), 3, 1e-5f);

    scene->RemoveObject(*cameras[0]);
    // Removal switches the camera off, and joining the scene again restores the state that it had
    // before.
    EXPECT_FALSE(cameras[0]->GetIsActive());
    scene->AddObject(*cameras[0]);
    EXPECT_TRUE(cameras[0]->GetIsActive());
}

TEST(SceneListener, EstimatesItsVelocity)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    core->StartSimulation(false);
    core->Timer.MaxStepMs = 1000;
    core->SetFixedStep(true, 100);
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    CSceneListener listener;
    listener.AddToSector(*scene->GetDefaultSector(), {});
    u32 time = 0;
    // Runs one frame of `ms` milliseconds that ends with the listener at `x`. The velocity passed
    // in is zero, so a velocity read back afterwards was estimated from the positions.
    const auto moveTo = [&](float x, u32 ms) {
        core->Frame();
        scene->BeginFrame(time += ms, float(ms) / 1000);
        listener.SetLocation(PlaceAt({ x, 0, 0 }), nullptr);
        listener.SetVelocity({});
        return listener.GetHmsListener().Vel.x;
    };
    // The listener moves by 2 m at a time, and then jumps to 100. The velocity stays 20 m/s: a jump is no movement.
    for (float x : { 0.f, 2.f, 4.f, 100.f }) EXPECT_NEAR(moveTo(x, 100), x == 0 ? 0 : 20, 0.01f);

    // The velocity also stays 20 m/s in cut scenes: in slow motion, while time stands still, and when a video with
    // motion blur combines many short frames into one picture.
    for (u32 frame = 0; frame < 10; ++frame) moveTo(100 + 0.4f * float(frame), 20);
    // The loop ended at 100 + 0.4 * 9 = 103.6. The step to 104 is again 0.4 m in 20 ms, which is
    // 20 m/s.
    EXPECT_NEAR(moveTo(104, 20), 20, 0.1f);
    // A frame of 0 ms gives no speed of its own, so the last estimate has to stay.
    EXPECT_NEAR(moveTo(104, 0), 20, 0.1f);
    // Frames of 1 ms and 0 ms take turns, and each moves the listener by 0.01 m. Two frames make
    // 0.02 m in 1 ms, so only an estimate over several frames gives 20 m/s.
    for (u32 frame = 1; frame <= 200; ++frame) EXPECT_NEAR(moveTo(104 + float(frame) * 0.01f, frame % 2), 20, 1);

    // While the game is paused, the listener's velocity soon falls to 0, and sounds have none at all.
    CSceneSoundSource engine;
    core->SetGamePaused(true);
    // The listener stays at 106, where the loop above left it. The velocity may take a few frames
    // to fall, so only the sixth is checked.
    for (u32 frame = 0; frame < 5; ++frame) moveTo(106, 0);
    EXPECT_EQ(moveTo(106, 0), 0);
    engine.SetVelocity({ 20, 0, 0 });
    EXPECT_EQ(engine.GetHmsSource().Vel, GmVec3());
    core->SetGamePaused(false);
    // The core runs a frame after the pause before the source is expected to accept a velocity
    // again.
    core->Frame();
    engine.SetVelocity({ 20, 0, 0 });
    EXPECT_EQ(engine.GetHmsSource().Vel.x, 20);
}

TEST(SceneCamera, SortsItsOverlaysByPriority)
{
    CRecordingViewport viewport;
    const CMwNodRef<CSceneCamera> camera = new CSceneCamera;
    CMwNodRef<CScene2d> layers[3] = { NewScene<CScene2d>(), NewScene<CScene2d>(), NewScene<CScene2d>() };
    camera->AddOverlay(*layers[0], 18); // the camera has no viewport yet
    camera->SetViewport(&viewport);
    camera->AddOverlay(*layers[1], 18);
    camera->AddOverlay(*layers[2], 5);
    const auto& shown = viewport.GetLayerSet().Overlays;
    ASSERT_EQ(shown.size(), 3u);
    // The expected order is layers 2, 0, 1: priority 5 comes first, and the two layers with
    // priority 18 keep the order in which they were added.
    for (u32 i = 0; i < 3; ++i) EXPECT_EQ(shown[i].Get(), layers[(i + 2) % 3]->GetZone());
    // Releasing the scene here must also take it out of the camera's list and the viewport's, with
    // no empty link left behind.
    layers[0] = nullptr;
    EXPECT_EQ(Member<CFastArray<CScene2d*>>(*camera, "Overlays").size(), 2u);
    EXPECT_EQ(std::ranges::count(shown, nullptr, &CMwNodLink<CHmsZoneOverlay>::Nod), 0);
    camera->SetViewport(nullptr);
    EXPECT_TRUE(shown.empty());
}

TEST(SceneSounds, EachSoundHasAtMostFortySourcesAndReusesThem)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    auto& manager = *scene->GetManager<CSceneSoundManager>();
    const CMwNodRef<CPlugSound> sound = new CPlugSound;
    const CMwNodRef<CSceneMobil> mobil = NewMobil();
    scene->AddObject(*mobil);
    // The last of the 41 shots finds 40 busy sources and is dropped.
    for (u32 i = 0; i < 41; ++i) manager.PlaySound({ .Sound = sound.Get(), .Mobil = mobil.Get(), .IsAttached = true });
    EXPECT_EQ(scene->Sounds.size(), 40u);
    // An attached source does not move together with its mobil at once, but in UpdateVis, which
    // Update calls.
    mobil->SetLocation(PlaceAt({ 7, 0, 0 }));
    scene->Update(10, 0.01f);
    EXPECT_EQ(scene->Sounds[39]->GetLocation().Transl.x, 7);

    EXPECT_EQ(scene->GetDefaultZone()->Sounds.size(), 40u); // the audio port finds the sounds in this list

    // Stopping one source makes it the only silent one, so the next shot takes it over. The list
    // stays at 40, and source 3 is now at the place of the new shot.
    scene->Sounds[3]->Stop();
    manager.PlaySound({ .Sound = sound.Get(), .Location = PlaceAt({ 1, 2, 3 }) });
    EXPECT_EQ(scene->Sounds.size(), 40u);
    EXPECT_EQ(scene->Sounds[3]->GetLocation().Transl.z, 3);

    scene->NewSector(); // a new sector must not replace the sound manager
    EXPECT_EQ(scene->GetManager<CSceneSoundManager>(), &manager);
    // The manager switches off the sources attached to a mobil when the mobil leaves the scene.
    scene->RemoveObject(*mobil);
    EXPECT_FALSE(scene->Sounds[39]->IsBusy());
}

TEST(SceneCamera, MovesItsListenerAlong)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneCamera> camera = new CSceneCamera;
    scene->AddObject(*camera);
    camera->Listener = new CSceneListener;
    // The listener was never added to the scene itself. It gets its sector and its location from
    // the camera, and loses the sector when the camera is removed.
    camera->SetLocation(PlaceAt({ 1, 2, 3 }));
    EXPECT_EQ(camera->Listener->GetSector(), scene->GetDefaultSector());
    EXPECT_EQ(camera->Listener->GetLocation(), PlaceAt({ 1, 2, 3 }));
    camera->RemoveFromScene();
    EXPECT_FALSE(camera->Listener->GetSector());
}

TEST(SceneSounds, MoveToAnotherSector)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    CSceneSector& other = scene->NewSector();
    const CMwNodRef<CSceneSoundSource> source = new CSceneSoundSource;
    scene->AddObject(*source);
    // The source must leave the list of its old zone when it enters the new one, or it would be
    // listed twice.
    source->SetLocation(PlaceAt({ 1, 0, 0 }), &other);
    EXPECT_TRUE(scene->GetDefaultZone()->Sounds.empty());
    EXPECT_EQ(other.GetZone()->Sounds.size(), 1u);
    EXPECT_EQ(source->GetLocation(), PlaceAt({ 1, 0, 0 }));
    source->RemoveFromScene();
    EXPECT_TRUE(other.GetZone()->Sounds.empty());
}

TEST(SceneSounds, AreHeardThroughTheListenerOfACamera)
{
    const CMwNodRef<CAudioPort> port = new CAudioPortNull;
    port->SetFixedTime(1000);
    const CMwNodRef<CPlugFileSndGen> second = new CPlugFileSndGen;
    second->AllocPcm(1000, 1, true, 1000);
    const CMwNodRef<CPlugSound> sound = new CPlugSound;
    sound->PlugFile = second.Get();

    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneCamera> camera = new CSceneCamera;
    camera->Listener = new CSceneListener;
    scene->AddObject(*camera);
    scene->GetManager<CSceneSoundManager>()->PlaySound({ .Sound = sound.Get() });
    // The first update notes that the shot has not begun, and the second one cancels it. After a
    // single update the source would still be busy.
    for (u32 frame = 0; frame < 2; ++frame) scene->Update(frame * 10, 0.01f);
    port->AddHmsListener(&camera->Listener->GetHmsListener());
    port->AdvanceFixedTime(10);
    EXPECT_FALSE(scene->Sounds[0]->IsBusy()) << "it was over before anybody listened";
    // This time a listener is present and the scene is not updated, so nothing cancels the shots:
    // they begin and end in the audio port alone. The second round shows that a finished source
    // can play again.
    for (u32 shot = 0; shot < 2; ++shot) {
        scene->GetManager<CSceneSoundManager>()->PlaySound({ .Sound = sound.Get() });
        ASSERT_EQ(scene->Sounds.size(), 1u) << "one that has finished is used again";
        port->AdvanceFixedTime(10);
        EXPECT_TRUE(scene->Sounds[0]->GetHmsSource().AudioSoundMain);
        port->AdvanceFixedTime(1100);
        port->AdvanceFixedTime(10);
        EXPECT_FALSE(scene->Sounds[0]->IsBusy());
    }
}
