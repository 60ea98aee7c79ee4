#include "scene/scene3d.h"

#include "core/class_registry.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/log.h"
#include "hms/item.h"
#include "motion/wind/manager_meteo.h"
#include "motion/wind/wind_blocker.h"
#include "plug/engine.h"
#include "plug/geometry/tree_light.h"
#include "plug/sound/sound.h"
#include "scene/config.h"
#include "scene/mood.h"
#include "scene/object_list.h"
#include "scene/objects/link.h"
#include "scene/objects/location.h"
#include "scene/objects/solid_mobil.h"
#include "scene/pocs/camera.h"
#include "scene/pocs/light.h"
#include "scene/pocs/listener.h"
#include "scene/pocs/sound_manager.h"
#include "scene/pocs/sound_source.h"
#include "scene/scene2d.h"
#include "tests/fixtures.h"
#include "tests/recording_viewport.h"
#include "tests/scenery.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <zlib.h>

namespace {

CMwNodRef<CPlugSolid> NewSolid()
{
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(new CPlugTree);
    return solid;
}

CMwNodRef<CSceneMobil> NewMobil()
{
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    mobil->SetSolid(NewSolid().Get());
    return mobil;
}

template <class T> CMwNodRef<T> NewScene()
{
    const CMwNodRef<T> scene = new T;
    scene->OnCreate();
    return scene;
}

} // namespace

TEST(SceneFiles, HoldNewObjectsAsTheyAlwaysDid)
{
    EXPECT_EQ(ToHex(Save(*CMwNodRef<CMwNod>(new CSceneMobil))),
              ToHex(Hex("01 50 00 0A 03 00 00 00 FF FF FF FF 03 50 00 0A FF FF FF FF"
                        "03 10 01 0A 00 00 00 00 05 10 01 0A"
                        "01 30 00 06 FF FF FF FF 11 30 00 06 00 00 80 18 00 C0 F1 FF 00 00 01 DE CA FA"
                        "01 DE CA FA")));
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

TEST(SceneFiles, KeepWhatStandsInAScene)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    ASSERT_EQ(scene->Sectors.size(), 1u);
    EXPECT_EQ(scene->Sectors[0]->Id.GetText(), "Sector0");
    ASSERT_EQ(scene->Lights.size(), 1u);
    EXPECT_EQ(scene->Lights[0]->GetGxLight()->Color, (GmColor{ 0.35f, 0.35f, 0.35f }));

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
    EXPECT_EQ(scene->Lights.size(), 2u);

    const std::vector<u8> file = SaveFile(*scene);
    const CMwNodRef<CScene3d> loaded = LoadFile<CScene3d>(file);
    ASSERT_TRUE(loaded);
    ASSERT_EQ(loaded->Mobils.size(), 3u);
    EXPECT_EQ(loaded->Lights.size(), 2u);
    EXPECT_EQ(loaded->Sectors[0]->GetZone()->CorpusLights[GxLight::Ambient].size(), 1u);
    for (u32 i = 0; i < 3; ++i) EXPECT_EQ(loaded->Mobils[i]->GetLocation(), PlaceAt({ float(i + 1), 0, 0 }));
    EXPECT_TRUE(loaded->Mobils[0]->GetModel());
    EXPECT_EQ(loaded->Mobils[0]->GetModel(), loaded->Mobils[1]->GetModel());
    EXPECT_EQ(ToHex(SaveFile(*loaded)), ToHex(file));
}

TEST(SceneFiles, OldCameraPlacementsGiveTheirRange)
{
    const struct {
        const char* Stored;
        float NearZ, FarZ;
    } cases[] = {
        { "01 00 00 00  00 00 00 00 00 00 00 00 00 00 C8 42  00 00 00 00 00 00 00 00 00 00 48 42", 50, 150 },
        { "00 00 00 00  00 00 00 00 00 00 00 00 00 00 80 3F  00 00 00 00 00 00 00 00 00 00 48 44", 1, 800 },
    };
    for (const auto& [stored, nearZ, farZ] : cases) {
        CSceneLocationCamera placement;
        ASSERT_TRUE(Load(placement, std::string("00 60 03 0A ") + stored + "01 DE CA FA"));
        EXPECT_EQ(placement.GetCameraDesc().NearZ, nearZ);
        EXPECT_EQ(placement.GetCameraDesc().FarZ, farZ);
        EXPECT_EQ(placement.GetCameraDesc().DofLensSize, 3);
    }
}

// After any sequence of steps, the lists, places and zones are those that a plain model has.
TEST(Scenes, KeepTheirListsInStep)
{
    const CLogCapture quiet;
    std::mt19937 random(3);
    const CMwNodRef<CScene3d> scenes[2] = { NewScene<CScene3d>(), NewScene<CScene3d>() };
    std::vector<CMwNodRef<CSceneMobil>> mobils;
    for (u32 i = 0; i < 12; ++i) mobils.push_back(NewMobil());
    const auto carrierOf = [&](const CSceneMobil& object) -> CSceneMobil* {
        for (const auto& mobil : mobils)
            for (const auto& link : mobil->GetLinks())
                if (link->Object.Get() == &object) return mobil.Get();
        return nullptr;
    };
    for (u32 step = 0; step < 10000; ++step) {
        CSceneMobil& mobil = *mobils[random() % mobils.size()];
        CSceneMobil& other = *mobils[random() % mobils.size()];
        CScene3d& scene = *scenes[random() % 2];
        switch (random() % 4) {
        case 0:
            scene.AddObject(mobil);
            break;
        case 1:
            scene.RemoveObject(mobil);
            break;
        case 2:
            if (!carrierOf(other)) mobil.AttachLinkedObject(other);
            break;
        case 3:
            if (!mobil.GetLinks().empty()) mobil.RemoveLink(0);
            break;
        }
        for (const auto& each : mobils) {
            const CSceneMobil* const carrier = carrierOf(*each);
            ASSERT_EQ(each->IsLinked, carrier != nullptr);
            ASSERT_EQ(each->IsInScene, each->Scene != nullptr);
            ASSERT_EQ(each->Item->GetCorpora().size(), each->Scene ? 1u : 0u);
            if (each->Scene) ASSERT_EQ(each->GetZone(), each->Scene->GetDefaultZone());
            for (const auto& in : scenes)
                ASSERT_EQ(std::ranges::count(in->Mobils, each), each->Scene == in.Get() ? 1 : 0);
        }
    }
}

TEST(Scenes, RefuseCirclesOfMobils)
{
    const CLogCapture log;
    const CMwNodRef<CSceneMobil> a = NewMobil(), b = NewMobil();
    EXPECT_TRUE(a->AttachLinkedObject(*b));
    EXPECT_FALSE(b->AttachLinkedObject(*a));
    EXPECT_FALSE(a->AttachLinkedObject(*a));
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    scene->AddObject(*a);
    EXPECT_EQ(scene->Mobils.size(), 2u);
}

TEST(Scenes, MayEndInAnyOrder)
{
    for (u32 first = 0; first < 4; ++first) {
        CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
        CMwNodRef<CScene2d> layer = NewScene<CScene2d>();
        CMwNodRef<CSceneCamera> camera = new CSceneCamera;
        CMwNodRef<CSceneMobil> mobil = NewMobil();
        const CMwNodRef<CSceneObjectLink> link = mobil->AttachLinkedObject(*NewMobil());
        scene->AddObject(*camera);
        scene->AddObject(*mobil);
        camera->AddOverlay(*layer);
        if (first == 0) scene = nullptr;
        if (first == 1) layer = nullptr;
        if (first == 2) scene->RemoveObject(*camera), camera = nullptr;
        if (first == 3) scene->RemoveObject(*mobil), mobil = nullptr;
        EXPECT_EQ(layer ? 1u : 0u, camera ? Member<CFastArray<CScene2d*>>(*camera, "Overlays").size() : 1u);
        link->Update();
    }
}

TEST(Scenes, PlaceAMobilOnceItHasASolid)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    scene->AddObject(*mobil, { PlaceAt({ 4, 5, 6 }) });
    EXPECT_FALSE(mobil->GetSector());
    mobil->SetSolid(NewSolid().Get());
    EXPECT_EQ(mobil->GetSector(), scene->GetDefaultSector());
    EXPECT_EQ(mobil->GetLocation().Transl, (GmVec3{ 4, 5, 6 }));
}

TEST(Scenes, ShowTheFirstFourCameras)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    std::vector<CMwNodRef<CSceneCamera>> cameras;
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
    EXPECT_FALSE(cameras[0]->GetIsActive());
    scene->AddObject(*cameras[0]);
    EXPECT_TRUE(cameras[0]->GetIsActive());
}

TEST(SceneObjectLink, FollowsItsMobilAndItsTree)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneMobil> mobil = NewMobil();
    CPlugTree& arm = mobil->FindOrCreateTree(CMwId("Arm"));
    arm.SetLocation(PlaceAt({ 0, 1, 0 }));
    const CMwNodRef<CSceneLight> light = new CSceneLight;
    light->CreateBall({});
    CSceneObjectLink& link = *mobil->AttachLinkedObject(*light);
    link.RelativeLocation = PlaceAt({ 0, 0, 1 });
    link.SetMobilTreeId(arm.Name);
    scene->AddObject(*mobil);
    mobil->SetLocation(PlaceAt({ 5, 0, 0 }));
    core->Frame();
    EXPECT_EQ(light->GetLocation().Transl, (GmVec3{ 5, 1, 1 }));

    const CMwNodRef<CPlugTree> other = new CPlugTree; // it finds its tree again by name
    const CMwNodRef<CPlugTree> second = new CPlugTree;
    second->Name = arm.Name;
    second->SetLocation(PlaceAt({ 0, 3, 0 }));
    other->AddChild(second.Get());
    const CMwNodRef<CPlugTree> former = mobil->GetTree();
    mobil->SetTree(other.Get());
    core->Frame();
    EXPECT_EQ(light->GetLocation().Transl, (GmVec3{ 5, 3, 1 }));
}

// The state that the tests' class adds to a mobil's.
class CTestStateMobil : public CSceneMobil {
    MW_CLASS(CTestStateMobil, CSceneMobil)
    u32 GetStateVersion(u32 classId) const override { return classId == ClassInfo.ClassId ? 7 : 0; }
    bool ArchiveClassState(CClassicArchive& archive, u32 classId, u32 version) override
    {
        if (classId != ClassInfo.ClassId) return false;
        EXPECT_EQ(version, 7u);
        archive.DoNat32(&State);
        return true;
    }
    u32 State = 0;
};
MW_CLASS_TABLE(CTestStateMobil) = { .ClassId = 0x01FF8000, .Factory = MwNew<CTestStateMobil> };

TEST(SceneMobil, KeepsItsStateByClass)
{
    const auto run = [](CSceneMobil& mobil, CClassicBufferMemory& buffer, CClassicArchive::EDirection direction) {
        CSystemArchiveNod archive(buffer, direction);
        mobil.ArchiveState(archive);
    };
    CTestStateMobil source, target;
    CSceneMobil plain;
    source.State = 5;
    source.Id = CMwId("A");
    CClassicBufferMemory buffer;
    run(source, buffer, CClassicArchive::Writes);
    CClassicBufferMemory again(buffer.Bytes), foreign(buffer.Bytes);
    run(target, again, CClassicArchive::Reads);
    EXPECT_EQ(target.State, 5u);
    EXPECT_EQ(target.Id, source.Id);
    EXPECT_THROW(run(plain, foreign, CClassicArchive::Reads), CClassicBufferException);
}

TEST(SceneMood, StoresNoPlaceOfAnAmbientLight)
{
    CSceneMood mood;
    mood.Entries.resize(1);
    mood.Entries[0].Light = new CSceneLight;
    mood.Entries[0].Light->CreateAmbient({});
    const size_t ambient = SaveFile(mood, 0).size();
    mood.Entries[0].Light->CreateBall({});
    EXPECT_GT(SaveFile(mood, 0).size(), ambient + 48);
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
    for (float x : { 0.f, 2.f, 4.f, 100.f }) {
        core->Frame();
        listener.SetLocation(PlaceAt({ x, 0, 0 }), nullptr);
        listener.SetVelocity({});
        EXPECT_NEAR(listener.GetHmsListener().Vel.x, x == 0 ? 0 : 20, 0.01f); // a jump is left out
    }
}

// A lamp below a hidden node.
TEST(SceneMobil, ShinesAsItsSolidSays)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    for (const bool onlyWhenVisible : { false, true }) {
        const CMwNodRef<CSceneMobil> mobil = NewMobil();
        const CMwNodRef<CPlugTree> hidden = new CPlugTree;
        const CMwNodRef<CPlugTreeLight> lamp = new CPlugTreeLight;
        const CMwNodRef<CPlugLight> resource = new CPlugLight;
        resource->MakeBall();
        resource->ResourceFlags.SceneLightOnlyWhenTreeVisible = onlyWhenVisible;
        lamp->SetLight(resource.Get());
        hidden->Flags.IsVisible = false;
        hidden->AddChild(lamp.Get());
        mobil->AddTree(hidden.Get());
        scene->AddObject(*mobil);
        EXPECT_EQ(scene->Lights.size(), onlyWhenVisible ? 1u : 2u);
        scene->RemoveObject(*mobil);
        EXPECT_EQ(scene->Lights.size(), 1u);
        EXPECT_TRUE(mobil->GetLinks().empty());
    }
}

TEST(SceneMobilSolid, SharesItsModelAndWorksOnAServer)
{
    const CMwNodRef<CPlugSolid> model = NewSolid();
    model->Sounds.Models = { new CPlugSound };
    model->Sounds.ModelIndexs = { 0 };
    model->Sounds.Locations = { PlaceAt({ 0, 1, 0 }) };
    for (const bool isServer : { false, true }) {
        CPlugEngine::s_NoGraphics = isServer;
        const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
        CPlugEngine::s_NoGraphics = false;
        const CMwNodRef<CSceneMobilSolid> mobils[2] = {
            new CSceneMobilSolid(CSceneSolidVisModelHandle::OfModel(*model)),
            new CSceneMobilSolid(CSceneSolidVisModelHandle::OfModel(*model)),
        };
        EXPECT_EQ(mobils[0]->Handle, mobils[1]->Handle);
        for (const auto& mobil : mobils) scene->AddObject(*mobil, { PlaceAt({ 1, 0, 0 }) });
        EXPECT_EQ(scene->Sounds.size(), isServer ? 0u : 2u);
        mobils[0]->SetLocation(PlaceAt({ 2, 0, 0 }));
        scene->Update(10, 0.01f);
        if (!isServer) EXPECT_EQ(scene->Sounds[0]->GetLocation().Transl, (GmVec3{ 2, 1, 0 }));
        scene->RemoveObject(*mobils[0]);
        EXPECT_EQ(scene->Sounds.size(), isServer ? 0u : 1u);
        EXPECT_TRUE(mobils[0]->Item->GetCorpora().empty());
    }
}

TEST(SceneCamera, KeepsItsOverlaysByPriority)
{
    CRecordingViewport viewport;
    const CMwNodRef<CSceneCamera> camera = new CSceneCamera;
    CMwNodRef<CScene2d> layers[3] = { NewScene<CScene2d>(), NewScene<CScene2d>(), NewScene<CScene2d>() };
    camera->AddOverlay(*layers[0], 18); // before there is a viewport
    camera->SetViewport(&viewport);
    camera->AddOverlay(*layers[1], 18);
    camera->AddOverlay(*layers[2], 5);
    const auto& shown = viewport.GetLayerSet().Overlays;
    ASSERT_EQ(shown.size(), 3u);
    for (u32 i = 0; i < 3; ++i) EXPECT_EQ(shown[i].Get(), layers[(i + 2) % 3]->GetZone());
    layers[0] = nullptr;
    EXPECT_EQ(Member<CFastArray<CScene2d*>>(*camera, "Overlays").size(), 2u);
    EXPECT_EQ(std::ranges::count(shown, nullptr, &CMwNodLink<CHmsZoneOverlay>::Nod), 0);
    camera->SetViewport(nullptr);
    EXPECT_TRUE(shown.empty());
}

TEST(SceneSounds, StartFortyOfAKindAndUseSilentOnesAgain)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    auto& manager = *scene->GetManager<CSceneSoundManager>();
    const CMwNodRef<CPlugSound> sound = new CPlugSound;
    const CMwNodRef<CSceneMobil> mobil = NewMobil();
    scene->AddObject(*mobil);
    for (u32 i = 0; i < 41; ++i) manager.PlaySound({ .Sound = sound.Get(), .Mobil = mobil.Get(), .IsAttached = true });
    EXPECT_EQ(scene->Sounds.size(), 40u);
    mobil->SetLocation(PlaceAt({ 7, 0, 0 }));
    scene->Update(10, 0.01f);
    EXPECT_EQ(scene->Sounds[39]->GetLocation().Transl.x, 7);

    scene->Sounds[3]->Stop();
    manager.PlaySound({ .Sound = sound.Get(), .Location = PlaceAt({ 1, 2, 3 }) });
    EXPECT_EQ(scene->Sounds.size(), 40u);
    EXPECT_EQ(scene->Sounds[3]->GetLocation().Transl.z, 3);

    scene->NewSector(); // the manager stays, and what it plays
    EXPECT_EQ(scene->GetManager<CSceneSoundManager>(), &manager);
    scene->RemoveObject(*mobil);
    EXPECT_FALSE(scene->Sounds[39]->IsBusy());
}

TEST(SceneConfig, AppliesTheNextLowerLevel)
{
    CRecordingViewport viewport;
    const CMwNodRef<CHmsConfig> usual = viewport.Config;
    CSceneConfig config;
    config.VisionPC0 = new CSceneConfigVision;
    config.VisionPC3 = new CSceneConfigVision;
    config.ApplyVision(viewport, 2);
    EXPECT_EQ(viewport.Config, config.VisionPC0->HmsConfig);
    config.UnapplyAll();
    EXPECT_NE(viewport.Config, config.VisionPC0->HmsConfig);
}

TEST(SceneMotions, ShareManagersThatComeAndGo)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneMobil> boats[2] = { NewMobil(), NewMobil() };
    const auto managers = [&] {
        return Member<CFastBuffer<CMwNodRef<CMotionManager>>>(*scene, "MotionManagers").size();
    };
    for (const auto& boat : boats) {
        boat->SetMotion(new CMotionWindBlocker);
        scene->AddObject(*boat);
        EXPECT_EQ(managers(), 1u);
    }
    scene->RemoveObject(*boats[0]);
    EXPECT_EQ(managers(), 1u);
    scene->RemoveObject(*boats[1]);
    EXPECT_EQ(managers(), 0u);
    scene->ExcludedMotionManagerClasses = { ClassIdOf<CMotionManagerMeteo> };
    scene->AddObject(*boats[0]);
    EXPECT_EQ(managers(), 0u);
}
