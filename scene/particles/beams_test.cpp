/*
 * Checks the shapes of beams and shields through the particle manager, mostly by counting
 * vertices. The fixture sets up a scene, and its Add registers the model and creates a beam along
 * z; each Draw then runs one update and returns the visual of the first beam group. Tests edit the
 * model or the beam between two calls of Draw, which works because the groups read both anew in
 * each update.
 */
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "scene/particles/mgr_particle.h"
#include "tests/nearly.h"
#include "tests/scenes.h"

namespace {

using CModel = CPlugBeamEmitterModel;

struct Beams : testing::Test {
    // Needs a registered model, since it takes the first group. A change of display type replaces
    // the visual, so a reference from an earlier call should not be kept across one.
    const CPlugVisual& Draw(u32 time = 0)
    {
        Particles.Update(time);
        return *Particles.GetBeamGroups()[0]->GetTree().Visual;
    }
    std::shared_ptr<SSceneBeam> Add(CModel::EDisplayType type, float length)
    {
        // Set before the model is registered, because the new group makes its visuals for the type
        // it finds.
        Model->DisplayType = type;
        Particles.AddBeamModel(*Model);
        const auto beam = Particles.NewBeam(*Model);
        *beam = { .IsActive = true, .Start = { 1, 2, 3 }, .End = { 1, 2, 3 + length } };
        return beam;
    }
    // Must be declared before Particles, which is initialized from it.
    const CMwNodRef<CScene3d> Scene = NewScene<CScene3d>();
    CSceneMgrParticle& Particles = *Scene->GetManager<CSceneMgrParticle>();
    const CMwNodRef<CModel> Model = new CModel;
};

} // namespace

TEST_F(Beams, AreDrawnWhileActiveAndReferenced)
{
    auto beam = Add(CModel::Cylinder, 10);
    // Two rings of 5 + 1 vertices.
    EXPECT_EQ(Draw().GetVertexCount(), 12u);
    EXPECT_FLOAT_EQ(Particles.GetBeamGroups()[0]->GetTree().BBox.HalfDiag.z, 5);
    beam->IsActive = false;
    EXPECT_EQ(Draw().GetVertexCount(), 0u);
    beam->IsActive = true;
    // The model now has two users, so one release leaves the group and its beam in place.
    Particles.AddBeamModel(*Model);
    Particles.ReleaseBeamModel(*Model);
    EXPECT_EQ(Draw().GetVertexCount(), 12u);
    // The group holds only a weak pointer, so dropping this one removes the beam.
    beam = nullptr;
    EXPECT_EQ(Draw().GetVertexCount(), 0u);
    // The last release deletes the group, and a model without a group gives no beam.
    Particles.ReleaseBeamModel(*Model);
    EXPECT_FALSE(Particles.NewBeam(*Model));
}

TEST_F(Beams, ChangeShapeWhenTheirModelIsEdited)
{
    const auto beam = Add(CModel::LinesWide, 10);
    EXPECT_EQ(Draw().GetVertexCount(), 2u);
    Model->DisplayType = CModel::Cylinder; // a tool may change this while the beam is shown
    const struct {
        u32 SideCount, VertexCount;
    } cases[] = { { 5, 12 }, { 0, 0 }, { 1, 0 }, { 0xFFFFFFFF, 0 } };
    // The last count checks that adding 1 to it does not wrap to a small number.
    for (const auto& [sideCount, vertexCount] : cases) {
        Model->CylinderSideCount = sideCount;
        EXPECT_EQ(Draw().GetVertexCount(), vertexCount) << sideCount;
    }
}

TEST_F(Beams, HelicesInATubeAreSeenFromBothSides)
{
    Model->Material = new CPlugMaterial(new CPlugShaderApply);
    const auto beam = Add(CModel::HelixWithCylinder, 10);
    // Only the tube is counted here; the helices are in the child tree.
    EXPECT_EQ(Draw().GetVertexCount(), 12u);
    const CPlugTree& tree = Particles.GetBeamGroups()[0]->GetTree();
    ASSERT_EQ(tree.GetChilds().size(), 1u);
    EXPECT_FALSE(tree.GetShader()->RenderFlags.IsDoubleSided);
    EXPECT_TRUE(tree.GetChilds()[0]->GetShader()->RenderFlags.IsDoubleSided);
}

TEST_F(Beams, RingCountDependsOnTheBeamLength)
{
    // the share of their sides that distant rings keep; without a camera near them, all rings are distant
    Model->BeamWithCylinders_CoeffLowDef = 0.2f;
    // A distant band keeps four sides and so has five vertices in each of its eight rows.
    constexpr u32 kCylinder = 2 * 6, kRing = 8 * 5;
    const struct {
        float Length;
        u32 RingCount;
    } cases[] = { { 0.009f, 0 }, { 0.5f, 1 }, { 0.72f, 2 }, { 7000, (0x10000 - kCylinder) / kRing }, { 1e9f, 0 } };
    const auto beam = Add(CModel::BeamWithCylinders, 1);
    for (const auto& [length, ringCount] : cases) {
        beam->End.z = beam->Start.z + length;
        const auto& mesh = Draw();
        EXPECT_EQ(mesh.GetVertexCount(), kCylinder + ringCount * kRing) << length;
        // At length 7000 the mesh is nearly full: 12 + 1638 * 40 = 65532 vertices, close to the
        // end of what a u16 can index.
        for (const u16 index : mesh.GetIndexArray()) ASSERT_LT(index, mesh.GetVertexCount());
    }
    for (const float step : { 0.f, -1.f, NAN }) {
        Model->BeamWithCylinders_StepSize = step;
        EXPECT_EQ(Draw().GetVertexCount(), kCylinder) << step;
    }
}

TEST_F(Beams, HelixWindsAroundTheBeamAxis)
{
    const auto beam = Add(CModel::DoubleHelix, 1);
    Model->Helix_VerticesCountPerTurn = 30;
    Model->Helix_MaxHelixCount = 0; // leaves only the second helix
    const auto& mesh = static_cast<const CPlugVisual3D&>(Draw());
    // 30 vertices per turn are 10 rows of three. Five turns and the closing row make 51 rows.
    ASSERT_EQ(mesh.GetVertexCount(), 3 * (5 * 10 + 1u));
    for (const SPlugVisual3DVertex& vertex : mesh.GetVertexArray()) {
        const GmVec3 from = vertex.Pos - beam->Start;
        // The ribbon reaches from radius 0.05 to 0.07, and the tolerance covers both edges.
        EXPECT_NEAR(std::hypot(from.x, from.y), 0.06f, 0.0101f);
        EXPECT_LE(from.z, 1.0001f);
    }
    // The tiny length is positive and passes the first check, so it is the vertex limit that has
    // to stop it.
    for (const float turnLength : { 0.f, -1.f, 1e-30f, NAN }) {
        Model->Helix_TurnLength = turnLength;
        EXPECT_EQ(Draw().GetVertexCount(), 0u) << turnLength;
    }
    // A usable length again, so that the next result depends on the vertex count alone.
    Model->Helix_TurnLength = 0.2f;
    Model->Helix_VerticesCountPerTurn = 0xFFFFFFFF;
    EXPECT_EQ(Draw().GetVertexCount(), 0u);
}

TEST_F(Beams, ShieldsPlayTheirTextureAtlasAsAnAnimation)
{
    const CMwNodRef<CPlugShieldEmitterModel> model = new CPlugShieldEmitterModel;
    Particles.AddShieldModel(*model);
    const auto shield = Particles.NewShield(*model);
    shield->IsActive = true;
    const auto getCell = [&](u32 time) {
        Particles.Update(time);
        const CPlugTree& tree = *Particles.ItemParticles->GetTree()->GetChilds()[0];
        EXPECT_TRUE(tree.Flags.IsVisible);
        // The atlas has 4 x 4 pictures, and the first vertex shows the middle of one of them.
        const auto uvs = tree.Visual->FindVertexData<GmVec2>(EPlugVertexUsage::TexCoord0);
        // Taking off half a cell, 0.125, turns the middle of a picture into its corner.
        return uvs ? GmVec2{ uvs[0].x - 0.125f, uvs[0].y - 0.125f } : GmVec2{ -1, -1 };
    };
    // Each time is the middle of a 100 ms picture. Frame 16 is past the last one and must show
    // picture 0 again.
    for (u32 frame = 0; frame < 17; ++frame)
        EXPECT_NEARLY(getCell(frame * 100 + 50),
                      (GmVec2{ float(frame % 4) * 0.25f, float(3 - frame % 16 / 4) * 0.25f }));
    model->IsPingPong = true;
    // the pictures run back from the last one to the first, and then forward again
    EXPECT_NEARLY(getCell(50), (GmVec2{ 0.75f, 0 }));
    // Just before the turning point at 800 ms, half of the 1600 ms cycle, the first picture is
    // shown.
    EXPECT_NEARLY(getCell(799), (GmVec2{ 0, 0.75f }));
}
