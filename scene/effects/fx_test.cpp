/*
 * Checks chains of effect nodes: how they load and save, how they switch, draw and move between
 * scenes, and what some of the effects draw. Most drawing tests build an SEffectsScene, give it a
 * chain with SetChain, switch nodes and compare the text that Draw returns. Each step in that text
 * is a source, ">" and a destination, so "Scene>Color0 B>Screen" means that the scene went into a
 * bitmap and B then drew to the screen. CTestFx puts its own name into this record, which shows
 * the order in which the nodes ran.
 */
#include "core/class_registry.h"
#include "scene/effects/camera_blend.h"
#include "scene/effects/depth/depth_of_field.h"
#include "scene/effects/overlay.h"
#include "tests/effects_scene.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

namespace {

// An effect of any class, which draws its name over its input.
struct CTestFx : CSceneFx {
    // The class info belongs to the object, so one test effect can pass for another class by its
    // id, as "Samples" does below. Its base is still CSceneFx.
    explicit CTestFx(const char* name, u32 classId = 0) : Name(name), Info{ .ClassId = classId }
    {
        Info.Base = &CSceneFx::ClassInfo;
    }
    const CMwClassInfo& GetClassInfo() const override { return Info; }
    bool IsAlwaysActive() const override { return IsAlways; }
    std::span<const u32> GetLeastDeviceLevels() const override { return Levels; }
    void Render(CSceneFxNod& nod, CHmsTextureTarget& target) override
    {
        // The request is made before the input is rendered, so when the scene itself is drawn, the
        // requests of all active nodes are in the list. With A and B active, that makes 2.
        target.BitmapRequests.push_back({ target.kDepth, new CPlugBitmap, 0 });
        nod.RenderInput(target);
        if (!target.AreEffectsDrawn) return;
        static_cast<CRecordingViewport::STarget&>(target).Draw(Name, target.CurrentEffectDestination);
    }

    const char* Name;
    CMwClassInfo Info;
    std::vector<u32> Levels;
    bool IsAlways = false;
};

constexpr u32 kSuperSample = ClassIdOf<CSceneFxSuperSample>;

} // namespace

TEST(SceneFx, NodesOfOldFilesTakeTheFirstInput)
{
    CSceneFxNod fresh;
    const std::string stored = "02 A0 03 0A  00 00 00 00  FF FF FF FF  FF FF FF FF  01 DE CA FA";
    EXPECT_EQ(ToHex(Save(fresh)), ToHex(Hex(stored)));

    // A node takes the first input from the list in an old file, whatever the stored index says.
    CSceneFxNod old;
    ASSERT_TRUE(Load(old, R"(
        01 A0 03 0A  02 00 00 00                            // two inputs
        01 00 00 00  00 A0 03 0A                            // a node
            00 A0 03 0A  02 00 00 00  00 40 07 0A  01 DE CA FA // the effect of this node is an overlay
            01 DE CA FA
        03 00 00 00  00 A0 03 0A  01 DE CA FA               // a node without an effect
        01 00 00 00                                         // the index of the input that was in use
        01 DE CA FA)"));
    ASSERT_TRUE(old.GetInput());
    // Of the two nodes in the list only the first has an effect, so a non-null effect proves which
    // one was taken.
    EXPECT_TRUE(old.GetInput()->GetFx());
}

TEST(SceneFx, RefusesDamagedChains)
{
    const std::string begin = "02 A0 03 0A  00 00 00 00  ";
    const struct {
        const char *Why, *Rest;
    } cases[] = {
        { "an effect where a node is expected", "FF FF FF FF  01 00 00 00 00 40 07 0A  01 DE CA FA  01 DE CA FA" },
        { "a chain that names itself",
          "FF FF FF FF  01 00 00 00 00 A0 03 0A  02 A0 03 0A  00 00 00 00  FF FF FF FF  01 00 00 00  01 DE CA FA "
          "01 DE CA FA" },
        { "a node where an effect is expected", "01 00 00 00 00 A0 03 0A  01 DE CA FA  FF FF FF FF  01 DE CA FA" },
    };
    for (const auto& [why, rest] : cases) {
        CSceneFxNod node;
        EXPECT_FALSE(Load(node, begin + rest)) << why;
    }

    const CMwNodRef<CSceneFxNod> first = new CSceneFxNod, second = new CSceneFxNod;
    EXPECT_TRUE(first->SetInput(second.Get()));
    // As `first` already leads to `second`, this would close a ring. A node that is its own input
    // is the shortest such ring.
    EXPECT_FALSE(second->SetInput(first.Get()));
    EXPECT_FALSE(first->SetInput(first.Get()));
}

// Old chunks are read to their end. The chunks of this test change nothing, because their values are empty or no longer
// used.
TEST(SceneFx, ReadsOldChunks)
{
    // Each text has 13 characters: four bytes, with a space at both ends. So reals12.substr(14)
    // below cuts off the first value and the leading space of the second, which leaves 11 values.
    // That case holds 12 + 12 + 11 = 35 values, one fewer than the 36 of the case after it.
    const std::string none = " FF FF FF FF ", zero = " 00 00 00 00 ",
                      reals12 = zero + zero + zero + zero + zero + zero + zero + zero + zero + zero + zero + zero;
    const struct {
        u32 ClassId;
        std::string Chunks;
    } cases[] = {
        { ClassIdOf<CSceneFxOverlay>, "00 20 07 0A" + none + "01 20 07 0A 02 00 00 00" + none + none + zero },
        { ClassIdOf<CSceneFxColors>, "00 40 03 0A  01 40 03 0A  03 40 03 0A  04 40 03 0A  06 40 03 0A  07 40 03 0A" },
        { ClassIdOf<CSceneFxColors>, "05 40 03 0A" + none + none },
        { ClassIdOf<CSceneFxColors>, "08 40 03 0A" + reals12 + reals12 + reals12.substr(14) },
        { ClassIdOf<CSceneFxColors>, "09 40 03 0A" + reals12 + reals12 + reals12 },
        { ClassIdOf<CSceneFxSuperSample>, "02 50 03 0A" + none },
        { ClassIdOf<CSceneFxStereoscopy>, "00 30 04 0A" + none + none },
    };
    for (const auto& [classId, chunks] : cases) {
        const CMwNodRef<CMwNod> effect = CreateNodByClassId(classId), fresh = CreateNodByClassId(classId);
        EXPECT_TRUE(Load(*effect, chunks + " 01 DE CA FA")) << chunks;
        // Comparing with a new object of the same class shows that the old chunks left no trace in
        // anything that is saved.
        EXPECT_EQ(ToHex(Save(*effect)), ToHex(Save(*fresh))) << chunks;
    }
}

TEST(SceneFx, ScenesSaveAndLoadTheirEffectChain)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneFxNod> root = new CSceneFxNod, input = new CSceneFxNod;
    root->SetInput(input.Get());
    input->SetFx(new CSceneFxOverlay);
    scene->SetFxRoot(root.Get());

    const CMwNodRef<CScene3d> loaded = LoadFile<CScene3d>(SaveFile(*scene));
    ASSERT_TRUE(loaded && loaded->GetFxRoot());
    CSceneFxNod* found = nullptr;
    EXPECT_TRUE(loaded->GetSceneFx(ClassIdOf<CSceneFxOverlay>, &found));
    // The root has no effect of its own, so the search must go on to its input.
    EXPECT_EQ(found, loaded->GetFxRoot()->GetInput());

    scene->SetFxRoot(nullptr);
    EXPECT_FALSE(scene->GetSceneFxMgr());
    // `found` still points to a node from the lookup above, so this also checks that a failed
    // lookup sets it to null.
    EXPECT_FALSE(scene->GetSceneFx(ClassIdOf<CSceneFxOverlay>, &found));
    EXPECT_FALSE(found);
}

TEST(SceneFx, EachActiveEffectGetsThePictureOfTheNext)
{
    SEffectsScene world;
    const auto nodes = world.SetChain({ new CTestFx("A"), new CTestFx("B"), new CTestFx("C") });
    EXPECT_EQ(world.Draw(), "Scene>Screen");
    EXPECT_TRUE(nodes[1]->SetIsActive(true));
    EXPECT_EQ(world.Draw(), "Scene>Color0 B>Screen");
    // A asks for its input first, which leads to B, and B asks for the scene. The record therefore
    // runs from the deepest active node to the first, and only the first draws to the screen. C
    // stays off and is passed over.
    EXPECT_TRUE(nodes[0]->SetIsActive(true));
    EXPECT_EQ(world.Draw(), "Scene>Color0 B>Color0 A>Screen");
    EXPECT_EQ(world.Target().RequestCountAtDraw, 2u) << "one of each, and none of the frame before";
    nodes[1]->SetFx(new CTestFx("D"));
    EXPECT_EQ(world.Draw(), "Scene>Color0 D>Color0 A>Screen") << "a new effect takes over at once";
}

TEST(SceneFx, ANewChainReplacesTheOld)
{
    SEffectsScene world;
    CTestFx* const always = new CTestFx("Always");
    always->IsAlways = true;
    // This reference keeps the old chain alive once the scene has let go of it, so that its nodes
    // can still be examined below.
    const CMwNodRef<CSceneFxNod> old = world.SetChain({ always, new CTestFx("B") })[0];
    EXPECT_TRUE(old->GetIsActive());
    EXPECT_TRUE(old->GetInput()->SetIsActive(true));

    world.SetChain({ new CTestFx("New") })[0]->SetIsActive(true);
    EXPECT_EQ(world.Draw(), "Scene>Color0 New>Screen");
    for (const CSceneFxNod* node : { old.Get(), old->GetInput() }) {
        EXPECT_FALSE(node->GetIsActive());
        EXPECT_FALSE(node->IsAttached());
    }
    old->SetIsActive(true);
    EXPECT_FALSE(old->GetIsActive()) << "nothing to draw for";
    // Writing the member gives kParamDone although the effect stays off, so this result does not
    // tell whether the effect runs.
    EXPECT_EQ(old->SetMemberText("IsActive", u"true"), kParamDone);
    EXPECT_FALSE(old->GetIsActive());
}

TEST(SceneFx, OnlyScenesOfMapsHaveEffects)
{
    SEffectsScene world;
    CTestFx* const always = new CTestFx("Always");
    always->IsAlways = true;
    world.Scene->GetDefaultZone()->VisVolumes = nullptr;
    CSceneFxNod& node = *world.SetChain({ always })[0];
    node.SetIsActive(true);
    EXPECT_FALSE(node.GetIsActive());
    world.Scene->GetDefaultZone()->VisVolumes = new CHmsMgrVisVolume;
    // The refresh makes the chain look at the scene again, and the effect comes on without another
    // call of SetIsActive.
    world.Scene->GetSceneFxMgr()->Refresh();
    EXPECT_TRUE(node.GetIsActive());
}

TEST(SceneFx, ActiveEffectsReturnWhenFxAreEnabledAgain)
{
    SEffectsScene world;
    const auto nodes = world.SetChain({ new CTestFx("A"), new CTestFx("B") });
    nodes[1]->SetIsActive(true);
    world.Scene->RefreshFx();
    EXPECT_EQ(world.Draw(), "Scene>Color0 B>Screen");
    world.Scene->SetFxEnabled(false);
    EXPECT_EQ(world.Draw(), "Scene>Screen");
    nodes[0]->SetIsActive(true);
    EXPECT_EQ(world.Draw(), "Scene>Screen") << "for later";
    world.Scene->SetFxEnabled(true);
    // B was on before effects were disabled and A was switched on meanwhile; both wishes must have
    // been kept.
    EXPECT_EQ(world.Draw(), "Scene>Color0 B>Color0 A>Screen");
}

// Two scenes can name the same file of effects, but the chain of effects in it serves only one scene at a time. While
// the camera of a menu in another scene is active, the map has no effects. The map must get its effects back
// afterwards.
TEST(SceneFx, SharedChainReturnsToTheMapAfterAMenu)
{
    SEffectsScene map;
    CTestFx* const always = new CTestFx("Always");
    always->IsAlways = true;
    const auto nodes = map.SetChain({ always, new CTestFx("B"), new CTestFx("C") });
    nodes[1]->SetIsActive(true);
    const std::string shown = "Scene>Color0 B>Color0 Always>Screen";
    EXPECT_EQ(map.Draw(), shown);
    {
        const CMwNodRef<CScene3d> menu = NewScene<CScene3d>();
        menu->SetFxRoot(nodes[0]);
        const CMwNodRef<CSceneCamera> camera = new CSceneCamera;
        menu->AddObject(*camera);
        camera->SetViewport(&map.Viewport);
        camera->Activate();
        // This wish counts for the menu's scene only. `shown` has no C in it, so the comparison
        // after the return to the map would fail if the wish were carried over.
        nodes[2]->SetIsActive(true);
        for (const CSceneFxNod* node : nodes) EXPECT_FALSE(node->GetIsActive()) << "no map";
        camera->Deactivate();
        map.Camera->Deactivate();
        map.Camera->Activate();
        EXPECT_EQ(map.Draw(), shown);
        camera->Activate();
        EXPECT_FALSE(nodes[0]->GetIsActive());
        // This time the menu's camera leaves the viewport without being deactivated, and the map's
        // camera is not activated again, so the chain has to find its way back by itself.
        camera->SetViewport(nullptr);
        menu->RemoveObject(*camera);
    }
    map.Draw(); // in this frame, the chain of effects returns to the map's camera
    EXPECT_EQ(map.Draw(), shown);
}

TEST(SceneFx, FollowsItsCameraToAnotherViewport)
{
    SEffectsScene world;
    CRecordingViewport second;
    const CMwNodRef<CSceneFxCameraBlend> effect = new CSceneFxCameraBlend;
    world.Activate(effect);
    // Holding the former bitmap keeps its address in use, so a new bitmap cannot get the same
    // address and make the comparison below fail by chance.
    const CMwNodRef<CPlugBitmap> former = effect->GetBitmaps()[0].Bitmap;
    world.Camera->SetViewport(&second);
    EXPECT_EQ(effect->Viewport.Get(), &second);
    EXPECT_NE(effect->GetBitmaps()[0].Bitmap, former);
    EXPECT_EQ(std::ranges::count(second.Created, effect->GetBitmaps()[0].Bitmap.Get()), 2) << "then drawn into";
    // `second` is declared after `world` and so is destroyed before it; the camera must let go of
    // it first.
    world.Camera->SetViewport(nullptr);
}

TEST(SceneFx, SuperSamplingUsesTheDeeperDepthOfFieldEffect)
{
    SEffectsScene world;
    const CMwNodRef<CSceneFxDepthOfField> first = new CSceneFxDepthOfField, second = new CSceneFxDepthOfField;
    const CMwNodRef<CPlugFilePHlsl> program = world.NewProgram("");
    // Only `first` gets a program for now. Without one `second` cannot take over, which is what
    // the check after the next draws relies on.
    first->Programs[0].Set(program.Get());
    const auto nodes = world.SetChain({ first.Get(), new CTestFx("Samples", kSuperSample), second.Get() });
    EXPECT_TRUE(nodes[0]->SetIsActive(true));
    world.NameParts(*first);
    EXPECT_EQ(world.Draw(), "Scene>FxDOF RGBA DepthOfField>Screen");
    nodes[1]->SetIsActive(true);
    world.Draw();
    EXPECT_TRUE(nodes[0]->GetIsActive()) << "until the other one can take over";
    second->Programs[0].Set(program.Get());
    world.Draw();
    world.NameParts(*second);
    EXPECT_FALSE(nodes[0]->GetIsActive());
    EXPECT_EQ(world.Draw(), "Scene>FxDOF RGBA DepthOfField>Color0 Samples>Screen");

    // Code that knows only `first` can set and switch `second` through it.
    first->SetLens(60, 1);
    world.Draw();
    // Since -x / y is 60, x + y * depth is zero at a depth of 60, the first argument of SetLens.
    EXPECT_FLOAT_EQ(-world.Target().DepthBlur.x / world.Target().DepthBlur.y, 60);
    EXPECT_TRUE(nodes[0]->SetIsActive(false));
    EXPECT_EQ(world.Draw(), "Scene>Color0 Samples>Screen");
    EXPECT_TRUE(nodes[0]->SetIsActive(true));
    world.Draw();
    EXPECT_TRUE(nodes[2]->GetIsActive());
    // The lens set through `first` is gone after switching off and on again.
    EXPECT_FLOAT_EQ(world.Target().DepthBlur.x, 0) << "the camera has no lens";

    nodes[1]->SetIsActive(false);
    EXPECT_EQ(world.Draw(), "Scene>FxDOF RGBA DepthOfField>Screen");
    EXPECT_TRUE(nodes[0]->GetIsActive());
}

TEST(SceneFx, EffectLevelsNeedACapableDevice)
{
    SEffectsScene world;
    world.Viewport.Device.EffectLevel = 512;
    const CMwNodRef<CTestFx> effect = new CTestFx("A");
    world.SetChain({ effect.Get() });
    EXPECT_TRUE(effect->SetLevel(7)) << "without a list, any level will do";
    effect->SetLevel(0);
    // The index is the effect's level and the entry is the least device level for it. On a device
    // of 512, level 0 passes, level 1 fails because it needs 768, and level 2 fails because the
    // list ends before it. Once level 1 is set, going back to a device of 512 means that the
    // effect cannot be active.
    effect->Levels = { 0, 768 };
    EXPECT_TRUE(effect->CanBeActive());
    EXPECT_FALSE(effect->SetLevel(1));
    EXPECT_FALSE(effect->SetLevel(2));
    world.Viewport.Device.EffectLevel = 768;
    EXPECT_TRUE(effect->SetLevel(1));
    world.Viewport.Device.EffectLevel = 512;
    EXPECT_FALSE(effect->CanBeActive());
}

TEST(SceneFx, SceneCameraAndEffectsCanBeDestroyedInAnyOrder)
{
    for (u32 order = 0; order < 24; ++order) {
        SEffectsScene world;
        world.SetChain({ new CTestFx("A"), new CSceneFxCameraBlend })[0]->SetIsActive(true);
        CMwNodRef<CMwNod> held[] = { world.Scene.Get(), world.Camera.Get(), world.Scene->GetSceneFxMgr(),
                                     world.Scene->GetFxRoot() };
        // The view is held separately because it is still examined after the scene camera has been
        // released.
        const CMwNodRef<CHmsCamera> view = &world.Camera->GetHmsCamera();
        world.Scene = nullptr;
        world.Camera = nullptr;
        std::vector<u32> rest = { 0, 1, 2, 3 };
        // Each `order` from 0 to 23 gives one of the 4! = 24 orders of release: the remainder
        // picks from what is left, and the quotient goes on to the next pick. For 5: 5 % 4 = 1
        // releases 1, then 5 / 4 = 1 and 1 % 3 = 1 releases 2 from {0, 2, 3}, then 0 and 3 follow.
        for (u32 count = 4, code = order; count > 0; code /= count--) {
            held[rest[code % count]] = nullptr;
            rest.erase(rest.begin() + code % count);
            // Drawing a frame between releases makes the objects that remain work without those
            // already gone.
            if (view->PostEffects) world.Viewport.Frame();
        }
        EXPECT_FALSE(view->PostEffects);
    }
}

TEST(CameraBlend, LaysTheLastPictureOverTheLiveOne)
{
    SEffectsScene world;
    GraphicsAdapter.LinkedGpuCount = 2;
    CSceneFxCameraBlend& blend = world.Activate<CSceneFxCameraBlend>(new CSceneFxCameraBlend);
    blend.CaptureWeight = 0.25f;
    EXPECT_EQ(world.Draw(), "Scene>FxBlend Copy>Screen");
    blend.SetCaptureEnable(false);
    EXPECT_EQ(world.Draw(), "Scene>Screen") << "one processor has no picture yet";
    world.Scene->Update(0, 0);
    world.Draw(), world.Draw();
    world.Scene->BeginFrame(0, 0);
    blend.ShowsCapture = true;
    world.Scene->UpdateVis();
    // The live scene now goes straight to the screen with the blend on top, and the weight of 0.25
    // arrives as the diffuse alpha of the second shader.
    EXPECT_EQ(world.Draw(), "Scene>Screen Blend>Screen");
    EXPECT_EQ(blend.GetShaders()[1].Shader->Colors.DiffuseAlpha, 0.25f);
    EXPECT_EQ(world.Target().DrawFlags, 3u);
}

TEST(Overlay, DrawsItsShaderOverThePicture)
{
    SEffectsScene world;
    const CMwNodRef<CSceneFxOverlay> overlay = new CSceneFxOverlay;
    CSceneFxNod& node = *world.SetChain({ overlay.Get() })[0];
    EXPECT_FALSE(node.SetIsActive(true)) << "without a shader";
    overlay->Shader = new CPlugShaderApply;
    world.Viewport.Names[overlay->Shader.Get()] = "Frost";
    EXPECT_TRUE(node.SetIsActive(true));
    EXPECT_EQ(world.Draw(), "Scene>Screen Frost>Screen");
    // The shader is taken away while the node is switched on; the picture must still reach the
    // screen.
    overlay->Shader = nullptr;
    EXPECT_EQ(world.Draw(), "Scene>Screen");
}
