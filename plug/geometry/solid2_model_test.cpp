/*
 * Tests the flat model by saving it to memory and loading it again, and tests the figures for
 * baked light on a single triangle. MakeModel supplies a small valid model, and the tests then
 * change the part they are about. Whole models are compared through the bytes they save, so a
 * field that is lost or altered on the way shows up without a comparison of its own.
 */
#include "plug/geometry/solid2_model.h"

#include "core/log.h"
#include "core/members/member_path.h"
#include "plug/anim/skel.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

namespace {

// A right-angled triangle of 4 by 2 m, which takes a quarter of the texture's width and half its height.
CMwNodRef<CPlugVisual> MakeTriangle()
{
    const CMwNodRef<CPlugVisualIndexedTriangles> visual = new CPlugVisualIndexedTriangles;
    const GmVec4 white = { 1, 1, 1, 1 };
    visual->SetVertexArray(
        { { {}, { 0, 0, 1 }, white }, { { 4, 0, 0 }, { 0, 0, 1 }, white }, { { 0, 2, 0 }, { 0, 0, 1 }, white } });
    visual->GetIndices() = { 0, 1, 2 };
    // The layer has to be added before FindVertexData can return it. Vertex 0 keeps the
    // coordinates 0, 0.
    visual->AddTexCoordLayer();
    const auto uvs = visual->FindVertexData<GmVec2>(TexCoordUsage(0));
    uvs[1] = { 0.25, 0 };
    uvs[2] = { 0, 0.5 };
    // GetBox of the model reads this stored box instead of looking at the vertices.
    visual->ComputeBBox();
    return visual.Get();
}

CMwNodRef<CPlugSolid2Model> MakeModel()
{
    CMwNodRef<CPlugSolid2Model> model = new CPlugSolid2Model;
    // Materials stays empty, so the valid material indices follow from these two ids.
    model->MaterialIds = { CMwId("Rock"), CMwId("Grass") };
    model->ShadedGeoms.resize(2);
    for (s32 i : { 0, 1 }) {
        model->ShadedGeoms[size_t(i)].MaterialIndex = i;
        model->ShadedGeoms[size_t(i)].Visual = MakeTriangle();
    }
    model->LodDistances = { 20 };
    return model;
}

} // namespace

TEST(Solid2Model, SavesWhatItLoads)
{
    const CMwNodRef<CPlugSolid2Model> model = MakeModel();
    // The box is given as centre and half size: 0 to 4 and 0 to 2 become 2, 1 and 2, 1.
    EXPECT_EQ(model->GetBox(), GmBoxAligned({ 2, 1, 0 }, { 2, 1, 0 }));
    // One default element in each list, and a PreLight, make the file include the parts that
    // MakeModel leaves empty.
    model->Locators.resize(1);
    model->Lights.resize(1);
    model->PreLight.emplace();
    const std::vector<u8> file = SaveFile(*model);
    const CMwNodRef<CPlugSolid2Model> loaded = LoadFile<CPlugSolid2Model>(file);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(ToHex(SaveFile(*loaded)), ToHex(file));
    EXPECT_EQ(loaded->ShadedGeoms[1].MaterialIndex, 1);

    CClassicBufferMemory buffer(file);
    u32 classId = 0;
    SSystemHeaderChunks header;
    ASSERT_TRUE(CSystemArchiveNod::ReadHeaderOnly(buffer, &classId, &header));
    ASSERT_TRUE(header.Find(0x090BB000));
    EXPECT_EQ(ToHex(header.Find(0x090BB000)->Data), "02 00 00 00 ") << "players take no newer one";
}

TEST(Solid2Model, RefusesFilesWithInvalidMaterialIndices)
{
    CLogCapture log;
    const CMwNodRef<CPlugSolid2Model> model = MakeModel();
    // With two materials, 2 is the first index past the end and -2 the first below the permitted
    // -1.
    for (s32 index : { 2, -2 }) {
        model->ShadedGeoms[0].MaterialIndex = index;
        EXPECT_FALSE(LoadFile<CPlugSolid2Model>(SaveFile(*model)));
    }
}

TEST(Solid2Model, CopyHasItsOwnVisualsSharedAsInTheSource)
{
    const CMwNodRef<CPlugSolid2Model> model = MakeModel(), copy = new CPlugSolid2Model;
    // The third geometry shares its visual with the first. A copy that duplicated it twice would
    // save different bytes.
    model->ShadedGeoms.push_back(model->ShadedGeoms[0]);
    copy->CopyFrom(*model);
    EXPECT_NE(copy->ShadedGeoms[0].Visual, model->ShadedGeoms[0].Visual);
    EXPECT_EQ(ToHex(SaveFile(*copy)), ToHex(SaveFile(*model)));
}

TEST(Solid2Model, SortingTheSkeletonUpdatesSkinJointIndices)
{
    const CMwNodRef<CPlugSolid2Model> model = MakeModel();
    model->Skel = new CPlugSkel;
    // Added in reverse order, so that sorting swaps the two joints.
    for (const char* name : { "b", "a" }) model->Skel->AddJoint(CMwId(name), kNoJoint, {});
    CPlugVisual& visual = *model->ShadedGeoms[0].Visual;
    visual.SetSkinInfluenceCount(1);
    auto& joints = visual.GetSkin()->Joints;
    // The first entry is found by its name and goes from 1 to 0. The second has an unknown name,
    // so its old number 0 leads to "b", which is joint 1 after sorting.
    joints = { { CMwId("a"), 1 }, { CMwId("Renamed"), 0 } };
    SMwMemberPath path;
    // The method is private, so the test runs it through the member table.
    path.SetFromText(*model, "SkelJointsSort");
    ASSERT_EQ(model->ParamSetByPath(path, nullptr), kParamDone);
    EXPECT_EQ(joints[0].Index, 0);
    EXPECT_EQ(joints[1].Index, 1);
    EXPECT_TRUE(LoadFile<CPlugSolid2Model>(SaveFile(*model)));
}

TEST(PreLight, ComputesUnitsPerUvAndTheUsedRectangle)
{
    const auto triangle = MakeTriangle();
    SPlugPreLight light;
    CFastString error;
    const SPlugPreLight::SGeom geom = { triangle.Get(), 0, GmIso4().SetDiagTrans({ 2, 2, 2 }, {}) };
    ASSERT_TRUE(light.SetUp({ &geom, 1 }, &error));
    // Scaled by 2, the triangle measures 8 by 4, an area of 16. It covers 0.25 * 0.5 / 2 = 0.0625
    // of the texture. The ratio is 256, and its root is 16 units per texture width.
    EXPECT_FLOAT_EQ(light.UnitsPerUv, 16);
    EXPECT_EQ(light.FirstUvRect.Max, GmVec2(0.25, 0.5));

    // The third corner now has the coordinates of the first, so the triangle has no area in the
    // texture.
    triangle->FindVertexData<GmVec2>(TexCoordUsage(0))[2] = {};
    EXPECT_FALSE(light.SetUp({ &geom, 1 }, &error));
    // Asks for layer 1, but the triangle has only layer 0.
    const SPlugPreLight::SGeom without = { triangle.Get(), 1, {} };
    EXPECT_FALSE(light.SetUp({ &without, 1 }, &error));
    // Both messages are there because SetUp appends to the text.
    EXPECT_EQ(error, "The texture coordinates for the baked light cover no area.\r\n"
                     "No texture coordinates for the baked light.\r\n");
}
