/*
 * Checks scene objects through their public use: what they write to files and read back, how
 * mobils, links, zones and motion managers follow each other when objects are added and removed,
 * and how objects outlive one another. Tests build small scenes with helpers such as NewScene,
 * NewMobil and PlaceAt, act on them and compare the state afterwards. The random tests use fixed
 * seeds, so a failing sequence comes again in the next run. Tests that need time to pass or frames
 * to run create the global command buffer core first and keep a reference to it.
 */
#include "core/commands/cmd_buffer_core.h"
#include "core/log.h"
#include "curve/keys_path.h"
#include "hms/item.h"
#include "motion/player.h"
#include "motion/tracks/mobil_move.h"
#include "motion/wind/manager_meteo.h"
#include "motion/wind/wind_blocker.h"
#include "scene/config.h"
#include "scene/mood.h"
#include "scene/objects/link.h"
#include "scene/objects/location.h"
#include "scene/objects/solid_mobil.h"
#include "scene/pocs/camera.h"
#include "scene/pocs/light.h"
#include "scene/pocs/listener.h"
#include "scene/scene2d.h"
#include "tests/fixtures.h"
#include "tests/recording_viewport.h"
#include "tests/scenes.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <zlib.h>

// Pins the bytes that freshly created objects write. A changed default value, chunk or chunk order
// shows up here, even if loading and saving still agree with each other.
TEST(SceneFiles, StoredFormOfNewObjectsStaysTheSame)
{
    EXPECT_EQ(ToHex(Save(*CMwNodRef<CMwNod>(new CSceneMobil))),
              ToHex(Hex("01 50 00 0A 03 00 00 00 FF FF FF FF 03 50 00 0A FF FF FF FF"
                        "03 10 01 0A 00 00 00 00 05 10 01 0A"
                        "01 30 00 06 FF FF FF FF 11 30 00 06 00 00 80 18 00 C0 F1 FF 00 00 01 DE CA FA"
                        "01 DE CA FA")));
    // The larger objects are compared by size and checksum instead of by their full bytes. If the
    // size still fits and the checksum does not, a value changed and not the layout's length.
    const struct {
        const CMwClassInfo& Class;
        size_t Size;
        u32 Crc;
    } cases[] = {
        { CScene3d::ClassInfo, 196, 0xACEDAFB6 },
        { CScene2d::ClassInfo, 104, 0x02B04B40 },
        { CSceneObjectLink::ClassInfo, 96, 0x978C18DA },
        { CSceneLocationCamera::ClassInfo, 73, 0x2D4BD059 },
    };
    for (const auto& [info, size, crc] : cases) {
        SCOPED_TRACE(info.Name);
        const std::vector<u8> file = Save(*CMwNodRef<CMwNod>(info.Factory()));
        EXPECT_EQ(file.size(), size);
        EXPECT_EQ(crc32(0, file.data(), u32(file.size())), crc);
    }
}

// Saves a scene with four mobils and two lights, loads it, and saves the loaded scene again. The
// two files must be equal, so nothing that is written may depend on whether the scene was built or
// loaded.
TEST(SceneFiles, KeepTheMobilsAndLightsOfAScene)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    ASSERT_EQ(scene->Sectors.size(), 1u);
    EXPECT_EQ(scene->Sectors[0]->Id.GetText(), "Sector0");
    ASSERT_EQ(scene->Lights.size(), 1u);
    EXPECT_EQ(scene->Lights[0]->GetGxLight()->Color, (GmColor{ 0.35f, 0.35f, 0.35f }));

    // The model itself is not added to the scene. Its two copies are, and after loading they must
    // still share one model.
    const CMwNodRef<CSceneMobil> model = NewMobil(), lamp = NewMobil();
    for (float x : { 1.f, 2.f }) {
        const CMwNodRef<CSceneMobil> copy = model->Duplicate();
        ASSERT_TRUE(copy);
        scene->AddObject(*copy, { PlaceAt({ x, 0, 0 }) });
    }
    const CMwNodRef<CSceneLight> light = new CSceneLight;
    light->CreateBall({ 1, 0, 0 });
    ASSERT_TRUE(lamp->AttachLinkedObject(*light));
    scene->AddObject(*lamp, { PlaceAt({ 3, 0, 0 }) });
    // The scene had one light of its own. Adding the lamp also brings in the light linked to it,
    // which makes two.
    EXPECT_EQ(scene->Lights.size(), 2u);

    // This mobil has no solid, which covers the case that a mobil is stored without one.
    const CMwNodRef<CSceneMobil> bare = new CSceneMobil;
    scene->AddObject(*bare, { PlaceAt({ 4, 0, 0 }) });
    // A CSceneMobilSolid is not saved with its scene.
    scene->AddObject(*new CSceneMobilSolid(CSceneSolidVisModelHandle::OfModel(*NewSolid())));

    const std::vector<u8> file = SaveFile(*scene);
    const CMwNodRef<CScene3d> loaded = LoadFile<CScene3d>(file);
    ASSERT_TRUE(loaded);
    ASSERT_EQ(loaded->Mobils.size(), 4u);
    EXPECT_EQ(loaded->Lights.size(), 2u);
    // A loaded light must also be registered with the zone again, not just be listed in the scene.
    EXPECT_EQ(loaded->Sectors[0]->GetZone()->CorpusLights[GxLight::Ambient].size(), 1u);
    // Giving the loaded mobil a solid afterwards must not disturb its location, which the next
    // line compares.
    loaded->Mobils[3]->SetSolid(NewSolid().Get());
    // The objects were added at x = 1, 2, 3 and 4, so the mobil with index 2, the lamp, is
    // expected at x = 3. This also checks that the order is kept.
    for (u32 i = 0; i < 4; ++i) EXPECT_EQ(loaded->Mobils[i]->GetLocation(), PlaceAt({ float(i + 1), 0, 0 }));
    // The fourth mobil now has a solid in the loaded scene but none in the first one. It leaves
    // both scenes, as the files compared below would differ otherwise.
    loaded->Mobils[3]->RemoveFromScene();
    bare->RemoveFromScene();
    EXPECT_TRUE(loaded->Mobils[0]->GetModel());
    EXPECT_EQ(loaded->Mobils[0]->GetModel(), loaded->Mobils[1]->GetModel());
    EXPECT_EQ(ToHex(SaveFile(*loaded)), ToHex(SaveFile(*scene)));
}

// After any sequence of steps, the mobils, their links, their scenes and their zones agree with each other.
TEST(Scenes, KeepMobilsLinksAndZonesConsistent)
{
    const CLogCapture quiet;
    // std::mt19937 gives the same numbers for the same seed on all platforms, so the step at which
    // a check fails can be reached again.
    std::mt19937 random(3);
    const CMwNodRef<CScene3d> scenes[2] = { NewScene<CScene3d>(), NewScene<CScene3d>() };
    std::vector<CMwNodRef<CSceneMobil>> mobils;
    for (u32 i = 0; i < 12; ++i) mobils.push_back(NewMobil());
    // Finds the carrier by searching the links of all mobils, without using the Carrier field, so
    // that the field can be checked against the result.
    const auto carrierOf = [&](const CSceneMobil& object) -> CSceneMobil* {
        for (const auto& mobil : mobils)
            for (const auto& link : mobil->GetLinks())
                if (link->Object.Get() == &object) return mobil.Get();
        return nullptr;
    };
    const auto objectOf = [](const auto& link) { return link->Object.Get(); };
    for (u32 step = 0; step < 10000; ++step) {
        // Both picks may be the same mobil, and one may already carry the other. Attaching a mobil
        // to itself or in a circle is thus among the steps tried.
        CSceneMobil& mobil = *mobils[random() % mobils.size()];
        CSceneMobil& other = *mobils[random() % mobils.size()];
        CScene3d& scene = *scenes[random() % 2];
        switch (random() % 4) {
        case 0:
            scene.AddObject(mobil);
            break;
        case 1:
            // The mobil may be in the other scene or in none. The checks below must hold after
            // such a call too.
            scene.RemoveObject(mobil);
            break;
        case 2:
            mobil.AttachLinkedObject(other);
            break;
        case 3:
            if (!mobil.GetLinks().empty()) mobil.RemoveLink(0);
            break;
        }
        for (const auto& each : mobils) {
            const CSceneMobil* const carrier = carrierOf(*each);
            ASSERT_EQ(each->Carrier.Get(), carrier);
            // The carrier must hold exactly one link to the object; attaching the same object
            // twice must not leave two.
            ASSERT_EQ(carrier ? std::ranges::count(carrier->GetLinks(), each.Get(), objectOf) : 0, carrier ? 1 : 0);
            ASSERT_EQ(each->IsInScene, each->Scene != nullptr);
            ASSERT_EQ(each->Item->GetCorpora().size(), each->Scene ? 1u : 0u);
            if (each->Scene) ASSERT_EQ(each->GetZone(), each->Scene->GetDefaultZone());
            // A mobil is listed once in its own scene and not at all in the other one, also after
            // it was added to both in turn.
            for (const auto& in : scenes)
                ASSERT_EQ(std::ranges::count(in->Mobils, each), each->Scene == in.Get() ? 1 : 0);
        }
    }
}

// Returns a scene and what belongs to it, so that the caller can let go of these objects in any order.
static std::vector<CMwNodRef<CMwNod>> SetAScene(CHmsViewport& viewport)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CScene2d> layer = NewScene<CScene2d>();
    const CMwNodRef<CSceneCamera> camera = new CSceneCamera;
    const CMwNodRef<CSceneMobil> mobil = NewMobil(), carried = NewMobil();
    const CMwNodRef<CSceneLight> light = new CSceneLight;
    const CMwNodRef<CPlugTree> arm = &mobil->FindOrCreateTree(CMwId("Arm"));
    // Builds a chain: the mobil carries a second mobil at its tree "Arm", and that one carries the
    // light. Releasing an object in the middle then affects both sides.
    const CMwNodRef<CSceneObjectLink> link = mobil->AttachLinkedObject(*carried);
    link->SetTree(arm.Get());
    carried->AttachLinkedObject(*light);
    camera->Listener = new CSceneListener;
    camera->SetViewport(&viewport);
    camera->AddOverlay(*layer);
    scene->AddObject(*camera);
    scene->AddObject(*mobil);
    camera->Activate();
    // The local references end with this function. Afterwards the returned vector holds one
    // reference to each of the ten objects, next to those they hold to each other.
    return { scene.Get(),
             layer.Get(),
             camera.Get(),
             mobil.Get(),
             carried.Get(),
             light.Get(),
             arm.Get(),
             link.Get(),
             camera->Listener.Get(),
             scene->Sectors[0].Get() };
}

TEST(Scenes, SceneObjectsCanBeDestroyedInAnyOrder)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    std::mt19937 random(1);
    for (u32 run = 0; run < 300; ++run) {
        // Declared before the held objects, so it outlives them; the camera was given a pointer to
        // it.
        CRecordingViewport viewport;
        std::vector<CMwNodRef<CMwNod>> held = SetAScene(viewport);
        std::ranges::shuffle(held, random);
        while (!held.empty()) {
            // About half of the scene objects are taken out of the scene before their release, the
            // others go while still in it. NodAs gives null for objects of other kinds, such as
            // the tree or the link.
            if (auto* const object = NodAs<CSceneObject>(held.back().Get()); object && random() % 2)
                object->RemoveFromScene();
            held.pop_back();
            // A frame after each release lets the core run with what is left, which would touch a
            // pointer that was not cleared.
            core->Frame();
        }
    }
}

TEST(Scenes, LocationsForgetTheSectorOfADestroyedScene)
{
    CSceneLocation place;
    // The scene is a temporary and is destroyed at the end of this statement, so the place must
    // have lost its sector by the next line.
    place.SetLocation(PlaceAt({ 1, 0, 0 }), NewScene<CScene3d>()->GetDefaultSector());
    EXPECT_FALSE(place.GetSector());
    EXPECT_EQ(place.GetSceneLocation().Location, GmIso4());
}

TEST(SceneMood, StoresNoPlaceOfAnAmbientLight)
{
    CSceneMood mood;
    const CMwNodRef<CSceneLight> light = new CSceneLight;
    mood.Entries.push_back({ .Light = light });
    light->CreateAmbient({});
    // The mood's size contains that of its light, which may differ between the kinds of light.
    // Subtracting the light's own size leaves what the mood adds, and for a ball light that is one
    // GmIso4 more.
    const size_t ofAmbient = Save(mood).size() - Save(*light).size();
    light->CreateBall({});
    EXPECT_EQ(Save(mood).size() - Save(*light).size(), ofAmbient + sizeof(GmIso4));
}

TEST(SceneConfig, UsesTheNextLowerVisionLevelIfOneIsMissing)
{
    CRecordingViewport viewport;
    const CMwNodRef<CHmsConfig> usual = viewport.Config;
    CSceneConfig config;
    config.VisionPC0 = new CSceneConfigVision;
    config.VisionPC3 = new CSceneConfigVision;
    // Level 2 is asked for, while levels 0 and 3 are set. The search must go down to 0 and not up
    // to 3.
    config.ApplyVision(viewport, 2);
    EXPECT_EQ(viewport.Config, config.VisionPC0->HmsConfig);
    config.UnapplyAll();
    EXPECT_NE(viewport.Config, config.VisionPC0->HmsConfig);
}

TEST(SceneMotions, ShareOneManagerWhileTheyAreInTheScene)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneMobil> boats[2] = { NewMobil(), NewMobil() };
    // Reads the member by its name on each call, so the count is always the present one.
    const auto managers = [&] {
        return Member<CFastBuffer<CMwNodRef<CMotionManager>>>(*scene, "MotionManagers").size();
    };
    for (const auto& boat : boats) {
        boat->SetMotion(new CMotionWindBlocker);
        scene->AddObject(*boat);
        EXPECT_EQ(managers(), 1u);
    }
    // The second boat still needs the manager; it goes when the last motion leaves the scene.
    scene->RemoveObject(*boats[0]);
    EXPECT_EQ(managers(), 1u);
    scene->RemoveObject(*boats[1]);
    EXPECT_EQ(managers(), 0u);
    // The motion manager also comes and goes when an object in the scene gets or loses its motion.
    scene->AddObject(*boats[1]);
    EXPECT_EQ(managers(), 1u);
    boats[1]->SetMotion(nullptr);
    EXPECT_EQ(managers(), 0u);
    boats[1]->SetMotion(new CMotionWindBlocker);
    EXPECT_EQ(managers(), 1u);
    boats[1]->RemoveFromScene();
    // boats[0] still has its motion from the loop above, so only the exclusion can keep the
    // manager from being created.
    scene->ExcludedMotionManagerClasses = { ClassIdOf<CMotionManagerMeteo> };
    scene->AddObject(*boats[0]);
    EXPECT_EQ(managers(), 0u);

    scene->ExcludedMotionManagerClasses.clear();
    scene->MotionManagerModels.emplace_back(); // a model whose file is gone
    // The search through the models must pass over the empty entry and still provide a manager.
    EXPECT_TRUE(scene->GetMotionManager(ClassIdOf<CMotionManagerMeteo>));
}

TEST(SceneFiles, KeepTheOverlayRectOfA2dScene)
{
    const CMwNodRef<CScene2d> scene = NewScene<CScene2d>();
    // All four numbers differ, so swapped corners or axes would be noticed after loading.
    scene->SetOverlayRect({ -0.5f, -0.25f }, { 0.5f, 0.25f });
    const CMwNodRef<CScene2d> loaded = LoadFile<CScene2d>(SaveFile(*scene));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->GetZone()->DrawRectMin, (GmVec2{ -0.5f, -0.25f }));
    EXPECT_EQ(loaded->GetZone()->DrawRectMax, (GmVec2{ 0.5f, 0.25f }));
}

TEST(SceneMotions, MoveAMobilAndItsLinkedObjects)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    core->StartSimulation(false);
    core->Timer.MaxStepMs = 500;
    // One frame is a fixed step of 500 ms. With keys at 0 and 1 s and a way of 2 along x, the
    // mobil must be halfway, at x = 1, after a single frame.
    core->SetFixedStep(true, 500, 1);
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneMobil> mobil = NewMobil();
    const CMwNodRef<CSceneLight> light = new CSceneLight;
    light->CreateBall({});
    mobil->AttachLinkedObject(*light);
    scene->AddObject(*mobil);
    const CMwNodRef<CMotionTrackMobilMove> track = new CMotionTrackMobilMove;
    track->KeysTrans = new CFuncKeysTransQuat;
    track->KeysTrans->AppendKey({ 0, {} });
    track->KeysTrans->AppendKey({ 1, { 2, 0, 0 } });
    mobil->SetMotion(track.Get())->Play();
    core->Frame();
    EXPECT_NEAR(mobil->GetLocation().Transl.x, 1, 1e-3f);
    // The light was linked without an offset, so it must follow to exactly the same location.
    EXPECT_EQ(light->GetLocation(), mobil->GetLocation());
}
