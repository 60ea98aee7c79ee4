/*
 * Checks the leaves by what they draw: trees are put into a scene, frames are run, and the corners
 * of the leaves are read back from the visual. The fixture seeds the random numbers and fixes the
 * time step, so that the same leaves fall in each run. The tests call UpdateLeaves themselves,
 * with a view that they can move.
 */
#include "scene/environment/mobil_leaves.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/gm/gm_random.h"
#include "core/members/member_path.h"
#include "hms/zone.h"
#include "motion/emitters/emitter_leaves.h"
#include "plug/file/bitmap_render.h"
#include "plug/geometry/visuals/visual_quads.h"
#include "plug/shading/shader_apply.h"
#include "tests/fixtures.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

namespace {

struct Leaves : testing::Test {
    Leaves()
    {
        GmRandSeed(1);
        Core->IsEnabled = true;
        Core->StartSimulation(false);
        Core->Timer.MaxStepMs = 100;
        Core->SetFixedStep(true, 100, 1);
        // The camera stays at the origin and looks along positive z, so a tree at z = 20 is in
        // view until a test moves the camera.
        View.Frustum.SetPerspectiveFovY(60, 1, 0.5f, 1000);
    }
    CMwNodRef<CMotionEmitterLeaves> AddTree(const GmVec3& position, const GmVec3& radius = { 1, 0, 1 })
    {
        const CMwNodRef<CMotionEmitterLeaves> emitter = new CMotionEmitterLeaves;
        emitter->Radius = radius;
        emitter->SetManagerModel(Model.Get());
        const CMwNodRef<CSceneMobil> tree = NewMobil();
        tree->SetMotion(emitter.Get());
        Scene->AddObject(*tree, { PlaceAt(position) });
        return emitter;
    }
    // Returns null until the first tree is added, because the scene makes the mobil for the leaves
    // only then.
    CSceneMobilLeaves* FindMobil() const
    {
        for (const auto& mobil : Scene->Mobils)
            if (auto* const leaves = NodAs<CSceneMobilLeaves>(mobil.Get())) return leaves;
        return nullptr;
    }
    // Runs the clock before each update, so that the leaves move on. With 0 frames it only reads
    // what the last update wrote. The span points into the visual, so a later update may change
    // what it shows.
    std::span<const SPlugVisual3DVertex> Draw(u32 frames = 1)
    {
        for (; frames; --frames) {
            Core->Frame();
            FindMobil()->UpdateLeaves(View);
        }
        return static_cast<const CPlugVisualQuads&>(*FindMobil()->GetTree()->Visual).GetVertexArray();
    }

    // Members are made in this order, so the core exists before the scene that needs it, and its
    // reference is released last.
    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    const CMwNodRef<CScene3d> Scene = NewScene<CScene3d>();
    const CMwNodRef<CMotionManagerLeaves> Model = new CMotionManagerLeaves;
    SPlugTreeView View;
};

} // namespace

TEST(LeavesFiles, DoNotStoreTheItemOfTheMobil)
{
    const std::vector<u8> file = Save(*CMwNodRef<CMwNod>(new CSceneMobilLeaves));
    const std::string hex = ToHex(file);
    EXPECT_NE(hex.find(ToHex(Hex("03 E0 05 0A"))), std::string::npos);
    EXPECT_EQ(hex.find(ToHex(Hex("05 10 01 0A"))), std::string::npos);
}

TEST_F(Leaves, FallFromTreesInView)
{
    EXPECT_FALSE(FindMobil());
    AddTree({ 0, 5, 20 });
    ASSERT_TRUE(FindMobil());
    EXPECT_EQ(FindMobil()->GetZone(), Scene->GetDefaultZone());
    const auto vertices = Draw(5);
    EXPECT_TRUE(View.IsShown);
    // One tree reaches the default LeafEmitterMaxCount of 20, and each leaf has 4 corners.
    ASSERT_EQ(vertices.size(), 20u * 4);
    for (const SPlugVisual3DVertex& vertex : vertices) EXPECT_TRUE(std::isfinite(vertex.Pos.x));

    View.Camera.Transl = { 0, 0, 1000 };
    Draw();
    EXPECT_FALSE(View.IsShown);
}

TEST_F(Leaves, FallOnWhileAnotherPlayerLooksElsewhere)
{
    AddTree({ 0, 5, 20 });
    AddTree({ 0, 5, 1020 });
    // A copy, because the updates below write into the same vertices.
    const GmVec3 before = Draw(5)[0].Pos;
    SPlugTreeView other = View;
    other.Camera.Transl = { 0, 0, 1000 };
    FindMobil()->UpdateLeaves(other);
    EXPECT_TRUE(other.IsShown);
    // No frame has passed since `before`, so the leaves of this view must stand exactly where they
    // stood.
    FindMobil()->UpdateLeaves(View);
    EXPECT_EQ(Draw(0)[0].Pos, before);
}

TEST_F(Leaves, OtherTreesKeepTheirLeavesWhenOneIsRemoved)
{
    const CMwNodRef<CMotionEmitterLeaves> first = AddTree({ -10, 5, 30 });
    AddTree({ 0, 5, 30 });
    AddTree({ 10, 5, 30 });
    // Three trees with 20 leaves each stay below the default LeafMaxCount of 100, so the common
    // limit takes no leaf away.
    ASSERT_EQ(Draw(10).size(), 60u * 4);
    static_cast<CSceneObject&>(first->GetSceneObject()->GetNod()).RemoveFromScene();
    // By the last frame, the leaves of the first tree are gone. Each other tree has 20 leaves, the most possible.
    const auto vertices = Draw(100);
    ASSERT_EQ(vertices.size(), 40u * 4);
    u32 left = 0;
    // The trees that remain stand at x = 0 and x = 10, so this counts the corners of the middle
    // one: 20 * 4 = 80.
    for (const SPlugVisual3DVertex& vertex : vertices) left += vertex.Pos.x < 5;
    EXPECT_EQ(left, 80u);
}

TEST_F(Leaves, StillFallFromTheirTreeAfterTheClockIsSetBack)
{
    AddTree({ 0, 5, 20 });
    Core->InitSimulationSchedule(60000);
    Draw(5);
    // The leaves now have ends that lie about a minute ahead. They must not be drawn as if they
    // had yet to reach their tree from above.
    Core->InitSimulationSchedule(0);
    for (const SPlugVisual3DVertex& vertex : Draw(5)) EXPECT_LT(vertex.Pos.y, 6);
}

TEST_F(Leaves, FadeWithTheDistance)
{
    AddTree({ 0, 2, 49 });
    for (const SPlugVisual3DVertex& vertex : Draw(3)) {
        EXPECT_GE(vertex.Color.w, 0);
        EXPECT_LT(vertex.Color.w, 0.31f); // the tree is 49 m away, but leaves that sway may come as near as 46 m
    }
}

TEST_F(Leaves, GetLightFromTheMapIfTheirShaderSamplesIt)
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->AddBitmapApply(new CPlugBitmap, CPlugBitmapApply::Modulate, 0);
    shader->BitmapApply[0]->Bitmap->Render = new CPlugBitmapRender(CPlugBitmapRender::LightFromMap);
    const CMwNodRef<CSceneMobilLeaves> leaves = new CSceneMobilLeaves;
    *static_cast<CMwNodRef<CPlugShader>*>(const_cast<void*>(MemberValue(*leaves, "LeafShader"))) = shader.Get();
    // The shader must be in place by now, since the test expects the zone to list the mobil as
    // soon as it is added.
    Scene->AddObject(*leaves);
    EXPECT_EQ(Scene->GetDefaultZone()->LightFromMapCorpora.size(), 1u);
}
