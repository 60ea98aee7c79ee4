/*
 * Tests scene objects: attaching them through links, storing mobils, copying their solids, lamps
 * and sounds, and running the commands of a toy. Typically a test builds a small scene, adds or
 * attaches objects, lets frames run and compares the resulting places or lists. Where links are
 * followed, the offsets lie on different axes, so that each can be recognised in the sum. Tests
 * that depend on frames first create the global core and enable it, then make the scene.
 */
#include "scene/objects/mobil.h"

#include "core/class_registry.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "core/log.h"
#include "function/tree.h"
#include "plug/engine.h"
#include "plug/geometry/tree_light.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/shading/material.h"
#include "plug/sound/sound.h"
#include "scene/objects/link.h"
#include "scene/objects/mobil_ptr.h"
#include "scene/objects/solid_mobil.h"
#include "scene/objects/toy.h"
#include "scene/pocs/light.h"
#include "scene/pocs/sound_source.h"
#include "system/archive_nod.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/members.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

TEST(SceneObjectLink, CanBeCreatedByItsFormerClassId)
{
    const CLogCapture quiet;
    const CMwNodRef<CMwNod> link = CreateNodByClassId(0x0A00F000);
    EXPECT_TRUE(link && link->IsKindOf(ClassIdOf<CSceneObjectLink>));
    EXPECT_FALSE(CreateNodByClassId(0x0A001000)); // only CScene2d and CScene3d can be created
}

TEST(Scenes, MobilsCannotCarryEachOther)
{
    const CLogCapture log;
    const CMwNodRef<CSceneMobil> a = NewMobil(), b = NewMobil();
    EXPECT_TRUE(a->AttachLinkedObject(*b));
    // Since a already carries b, this link would close a ring, and null is returned instead of a
    // link.
    EXPECT_FALSE(b->AttachLinkedObject(*a));
    EXPECT_FALSE(a->AttachLinkedObject(*a));
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    scene->AddObject(*a);
    EXPECT_EQ(scene->Mobils.size(), 2u);
}

TEST(Scenes, PlaceAMobilOnceItHasASolid)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    // Without a solid the mobil gets no sector, but the place is remembered and takes effect when
    // SetSolid gives it something to place.
    scene->AddObject(*mobil, { PlaceAt({ 4, 5, 6 }) });
    EXPECT_FALSE(mobil->GetSector());
    mobil->SetSolid(NewSolid().Get());
    EXPECT_EQ(mobil->GetSector(), scene->GetDefaultSector());
    EXPECT_EQ(mobil->GetLocation().Transl, (GmVec3{ 4, 5, 6 }));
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
    // The link is given the name of the tree, not the tree itself, which lets it find a tree in
    // another model later.
    link.SetMobilTreeId(arm.Name);
    scene->AddObject(*mobil);
    mobil->SetLocation(PlaceAt({ 5, 0, 0 }));
    core->Frame();
    // Mobil, arm and link add up: (5, 0, 0) + (0, 1, 0) + (0, 0, 1).
    EXPECT_EQ(light->GetLocation().Transl, (GmVec3{ 5, 1, 1 }));

    const CMwNodRef<CPlugTree> other = new CPlugTree; // another model, in which the link finds its tree by the name
    CMwNodRef<CPlugTree> second = new CPlugTree;
    second->Name = arm.Name;
    second->SetLocation(PlaceAt({ 0, 3, 0 }));
    other->AddChild(second.Get());
    mobil->SetTree(other.Get());
    core->Frame();
    EXPECT_EQ(light->GetLocation().Transl, (GmVec3{ 5, 3, 1 }));

    // The parent is hidden, not the tree that the link names, so visibility must be inherited down
    // the branch.
    link.UseTreeVisibilityForPoc = true;
    for (const bool isVisible : { false, true }) {
        other->Flags.IsVisible = isVisible;
        core->Frame();
        EXPECT_EQ(light->GetIsActive(), isVisible);
    }
    other->DeleteChild(second.Get());
    core->Frame();
    // The tree has left the mobil, but still exists: the light stays linked, and follows the mobil itself.
    EXPECT_EQ(light->GetLocation().Transl, (GmVec3{ 5, 0, 1 }));
    // This was the last reference to the tree. Once the tree is destroyed the link goes too, and
    // the light leaves the scene with it.
    second = nullptr;
    EXPECT_TRUE(mobil->GetLinks().empty());
    EXPECT_FALSE(light->Scene);
}

TEST(SceneObjectLink, ObjectsOnStaticMobilsArePlacedOnlyOnce)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneMobil> mobil = NewMobil(), carried = NewMobil();
    // The mobil is made static before it enters the scene, so that its link is placed once on
    // entry and does not become dynamic.
    mobil->Item->SetVisionStatic(true);
    CSceneObjectLink& link = *mobil->AttachLinkedObject(*carried);
    link.RelativeLocation = PlaceAt({ 0, 0, 1 });
    scene->AddObject(*mobil, { PlaceAt({ 5, 0, 0 }) });
    EXPECT_EQ(carried->GetLocation(), PlaceAt({ 5, 0, 1 }));
    EXPECT_FALSE(Member<bool>(link, "IsDynamic"));
    mobil->SetLocation(PlaceAt({ 6, 0, 0 }));
    core->Frame();
    EXPECT_EQ(carried->GetLocation(), PlaceAt({ 5, 0, 1 }));
}

TEST(SceneObjectLink, AttachesAnObjectToOnlyOneMobil)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneMobil> first = NewMobil(), carried = NewMobil();
    CMwNodRef<CSceneMobil> second = NewMobil();
    scene->AddObject(*second);
    const CSceneObjectLink* const link = first->AttachLinkedObject(*carried);
    // Attaching again to the same mobil returns the existing link instead of making a second one.
    EXPECT_EQ(first->AttachLinkedObject(*carried), link);
    EXPECT_EQ(first->GetLinks().size(), 1u);
    // The object moves over: its link leaves the first mobil, and as the second one is in the
    // scene, the object enters it too.
    EXPECT_TRUE(second->AttachLinkedObject(*carried));
    EXPECT_TRUE(first->GetLinks().empty());
    EXPECT_EQ(carried->Scene, scene.Get());
    // Leaving the scene and then dropping the reference destroys the mobil, which must clear the
    // carrier of the object.
    second->RemoveFromScene();
    second = nullptr;
    EXPECT_FALSE(carried->Carrier); // an object without a carrier is saved by its scene

    // Holding a reference keeps the link usable after it is taken out of the list of its mobil.
    const CMwNodRef<CSceneObjectLink> kept = first->AttachLinkedObject(*carried);
    SMwMemberPath mobil;
    ASSERT_EQ(mobil.SetFromText(*kept, "Mobil"), 0u);
    // Writing null to the Mobil member must detach the object on both sides: in the list of the
    // mobil and in its own Carrier.
    ASSERT_EQ(kept->ParamSetByPath(mobil, nullptr), kParamDone);
    EXPECT_TRUE(first->GetLinks().empty()) << "a tool has emptied it";
    EXPECT_FALSE(carried->Carrier);
}

// A mobil with a state of its own, beside that of CSceneMobil.
class CTestStateMobil : public CSceneMobil {
    MW_CLASS(CTestStateMobil, CSceneMobil)
    u32 GetStateVersion(u32 classId) const override { return classId == ClassInfo.ClassId ? 7 : 0; }
    // Answers only for its own class id. The version 7 from GetStateVersion must arrive here both
    // when writing and when reading.
    bool ArchiveClassState(CClassicArchive& archive, u32 classId, u32 version) override
    {
        if (classId != ClassInfo.ClassId) return false;
        EXPECT_EQ(version, 7u);
        archive.DoNat32(&State);
        return true;
    }
    u32 State = 0;
};
MW_CLASS_TABLE(CTestStateMobil) = { .ClassId = 0x01FF9000, .Factory = MwNew<CTestStateMobil> };

TEST(SceneMobil, StoresTheStateOfEachClassWithItsVersion)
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
    // The data names a class that a plain CSceneMobil does not have, so reading must fail rather
    // than skip the state.
    EXPECT_THROW(run(plain, foreign, CClassicArchive::Reads), CClassicBufferException);

    CClassicBufferMemory first(Hex("00 00 00 00  03 00 00 00 07 00 00 00")); // the first version stores only the name
    run(plain, first, CClassicArchive::Reads);
    EXPECT_EQ(plain.Id, CMwId::FromNumber(7));
    // Reaching the end exactly shows that neither too much nor too little is taken from the old
    // format.
    EXPECT_EQ(first.GetPosition(), first.GetSize());
}

TEST(SceneMobil, RepeatedReferencesStoreOnlyATableIndex)
{
    const CMwNodRef<CSceneMobil> model = NewMobil();
    CMwNodRef<CSceneMobil> copy = model->Duplicate(), read[2];
    CClassicBufferMemory buffer;
    {
        CSystemArchiveNod archive(buffer, CClassicArchive::Writes);
        DoMobilPtr(archive, &copy, true);
        const size_t once = buffer.GetSize();
        DoMobilPtr(archive, &copy, true);
        // The second reference adds just the u32 with the place, here 0; the model and the state
        // are not written again.
        EXPECT_EQ(buffer.GetSize(), once + 4);
    }
    // The table of a fresh archive is empty, so 0 is the only place it accepts, and the damaged
    // number is neither 0 nor one of the two markers.
    CClassicBufferMemory stored(buffer.Bytes), damaged(Hex("00 28 6B EE"));
    CSystemArchiveNod archive(stored, CClassicArchive::Reads), ofDamaged(damaged, CClassicArchive::Reads);
    for (CMwNodRef<CSceneMobil>& each : read) DoMobilPtr(archive, &each, true);
    EXPECT_TRUE(read[0] && read[0] == read[1]);
    EXPECT_THROW(DoMobilPtr(ofDamaged, &read[0], true), CClassicBufferException);
}

// Two copies of a mobil with two copies of another, and so on: the file holds each model once, but all copies that are
// made while it is read count for the limit of objects.
TEST(SceneMobil, CopiesCountTowardsTheObjectLimitOfAFile)
{
    CMwNodRef<CSceneMobil> mobil = NewMobil();
    for (u32 level = 0; level < 4; ++level) {
        const CMwNodRef<CSceneMobil> carrier = NewMobil();
        // Each level doubles the one below: after four, 2 + 4 + 8 + 16 = 30 mobils hang below the
        // topmost one.
        for (u32 i = 0; i < 2; ++i) carrier->AttachLinkedObject(*mobil->Duplicate());
        mobil = carrier;
    }
    CClassicBufferMemory buffer;
    CSystemArchiveNod writer(buffer, CClassicArchive::Writes);
    DoMobilPtr(writer, &mobil, true);
    const auto read = [&](u32 objectsBefore) {
        CFileBudget budget;
        while (objectsBefore-- != 0) budget.TakeObject();
        CClassicBufferMemory stored(buffer.Bytes);
        CSystemArchiveNod reader(stored, CClassicArchive::Reads);
        // The archive holds a pointer to the budget, which is declared first and so outlives it.
        reader.Budget = &budget;
        CMwNodRef<CSceneMobil> copy;
        DoMobilPtr(reader, &copy, true);
    };
    EXPECT_NO_THROW(read(0));
    // Only 200 objects are left here. The copies with their parts need more, so the read must stop
    // partway.
    EXPECT_THROW(read(kMaxNodeCount - 200), CClassicBufferException);
}

TEST(SceneMobil, CopiesOfSceneryShareItsMesh)
{
    const CMwNodRef<CSceneMobil> model = NewMobil();
    model->GetTree()->SetVisual(new CPlugVisualIndexedTriangles, nullptr);
    const CMwNodRef<CSceneMobil> copy = model->Duplicate(), second = copy->Duplicate();
    for (const auto& each : { copy, second }) {
        // A copy of a copy refers to the first model as well, so no chain of models arises.
        EXPECT_EQ(each->GetSolid()->Model.Get(), model->GetSolid());
        EXPECT_NE(each->GetTree(), model->GetTree());
        EXPECT_EQ(each->GetTree()->Visual, model->GetTree()->Visual);
    }
}

// Scenery is copied with the skin that is on if its solid has no file of its own. Such a solid comes from the block
// modeller, or lies inside the file of a model.
TEST(SceneMobil, CopiesOfSceneryWearTheSkinThatIsOn)
{
    CInstallation files;
    CMwNodRef<CPlugMaterial> materials[2];
    for (auto& material : materials) {
        material = new CPlugMaterial;
        const CFastStringInt name = &material == materials ? u"Plain.kvz" : u"Sign.kvz";
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(name, *material, files->GetDataFolder()));
    }
    const CMwNodRef<CSceneMobil> model = NewMobil();
    model->GetTree()->SetVisual(new CPlugVisualIndexedTriangles, nullptr, materials[0].Get());
    CSystemFidParameters skin;
    skin.SetParam(CSystemFidParameters::SParam_Fid(*materials[0]->Fid, materials[1]->Fid));
    const CMwNodRef<CSceneMobil> plain = model->Duplicate();
    // The skin is on from here to the end of the test; plain was copied before and stays without
    // it.
    const CSystemFidParameters::CPush worn(skin);
    // Covers a copy of the model, a copy of a copy made without the skin, and a copy of one made
    // with it.
    for (const auto& each : { model->Duplicate(), plain->Duplicate(), model->Duplicate()->Duplicate() }) {
        EXPECT_EQ(each->GetTree()->Material, materials[1]);
        EXPECT_EQ(each->GetTree()->Visual, model->GetTree()->Visual) << "the mesh is shared";
    }
    EXPECT_EQ(plain->GetTree()->Material, materials[0]);
}

// A lamp below a hidden node shines, unless its light is only for visible trees.
TEST(SceneMobil, HiddenLampsShineUnlessTheirTreeMustBeVisible)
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
        // The scene has one light from the start, so 2 means that the lamp has got one of its own.
        EXPECT_EQ(scene->Lights.size(), onlyWhenVisible ? 1u : 2u);
        scene->RemoveObject(*mobil);
        EXPECT_EQ(scene->Lights.size(), 1u);
        EXPECT_TRUE(mobil->GetLinks().empty());
    }
}

// The beam of a lighthouse turns with its lamp, though the block is scenery.
TEST(SceneMobil, LightsFollowMovingLampsOfScenery)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    core->StartSimulation(false);
    core->Timer.MaxStepMs = 100;
    // Each frame advances by 100 ms whatever the real time is, so the outcome after three frames
    // does not depend on the machine.
    core->SetFixedStep(true, 100);
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    for (const bool isMoved : { false, true }) {
        const CMwNodRef<CSceneMobil> mobil = NewMobil();
        mobil->Item->SetVisionStatic(true);
        const CMwNodRef<CPlugTree> arm = new CPlugTree;
        const CMwNodRef<CPlugTreeLight> lamp = new CPlugTreeLight;
        lamp->OnCreate();
        arm->AddChild(lamp.Get());
        if (isMoved) arm->FuncTree = new CFuncTreeTranslate; // moves the arm from 0 to 1 along x
        mobil->AddTree(arm.Get());
        scene->AddObject(*mobil);
        // The link to the light is made while the mobil is added, so it can be fetched only now.
        const CMwNodRef<CSceneObject> light = mobil->GetLinks().at(0)->Object;
        for (u32 i = 0; i < 3; ++i) core->Frame();
        EXPECT_EQ(light->GetLocation().Transl.x > 0, isMoved);
        scene->RemoveObject(*mobil);
    }
}

TEST(SceneMobilSolid, SharesItsModelAndIsSilentOnAServer)
{
    const CMwNodRef<CPlugSolid> model = NewSolid();
    model->Sounds.Models = { new CPlugSound };
    model->Sounds.ModelIndexs = { 5, 0, 0 }; // the first sound has no model, the last one no location
    model->Sounds.Locations = { {}, PlaceAt({ 0, 1, 0 }) };
    for (const bool isServer : { false, true }) {
        // The flag matters only while the scene is created, and is reset at once so that later
        // tests do not see it.
        CPlugEngine::s_IsDedicatedServer = isServer;
        const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
        CPlugEngine::s_IsDedicatedServer = false;
        const CMwNodRef<CSceneMobilSolid> mobils[2] = {
            new CSceneMobilSolid(CSceneSolidVisModelHandle::OfModel(*model)),
            new CSceneMobilSolid(CSceneSolidVisModelHandle::OfModel(*model)),
        };
        EXPECT_EQ(mobils[0]->Handle, mobils[1]->Handle);
        for (const auto& mobil : mobils) scene->AddObject(*mobil, { PlaceAt({ 1, 0, 0 }) });
        // Of the three sounds just the middle one has both a model and a location, which makes one
        // per mobil and two in all.
        EXPECT_EQ(scene->Sounds.size(), isServer ? 0u : 2u);
        mobils[0]->SetLocation(PlaceAt({ 2, 0, 0 }));
        scene->Update(10, 0.01f);
        // The sound follows its own mobil: (2, 0, 0) + (0, 1, 0). The other mobil stays at x = 1.
        if (!isServer) EXPECT_EQ(scene->Sounds[0]->GetLocation().Transl, (GmVec3{ 2, 1, 0 }));
        scene->RemoveObject(*mobils[0]);
        EXPECT_EQ(scene->Sounds.size(), isServer ? 0u : 1u);
        EXPECT_TRUE(mobils[0]->Item->GetCorpora().empty());
    }
}

TEST(SceneToy, RunsItsCommandsOnlyWhileInAScene)
{
    struct SClock : CSceneToy {
        // Tick is registered in the constructor, before there is a scene, so whether it runs must
        // depend on entering and leaving one.
        SClock() { Commands->AddFastCall(MwBind<&SClock::Tick>(*this), kMomentMovement); }
        void Tick() { ++TickCount; }
        u32 TickCount = 0;
    };
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    SClock* const clock = new SClock;
    // The reference keeps the toy alive between the two stays, when the scene does not hold it.
    const CMwNodRef<CSceneToy> held = clock;
    core->Frame();
    EXPECT_EQ(clock->TickCount, 0u);
    for (u32 stay = 1; stay <= 2; ++stay) {
        scene->AddObject(*clock);
        core->Frame();
        scene->RemoveObject(*clock);
        core->Frame();
        // One frame inside and one outside per stay: the count goes to 1, then 2, and the frames
        // outside add nothing.
        EXPECT_EQ(clock->TickCount, stay);
    }
}
