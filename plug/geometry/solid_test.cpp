/*
 * Tests solids and the trees they are made of: saving and loading, parents and cycles, locations
 * and boxes, visibility, levels of detail and generators. MakeSquare, MakeTree and MakeHouse build
 * the hierarchies, so the expected numbers follow from unit squares and simple moves. Loading is
 * tried with complete, shortened and altered data. CTestGenerator stands for a generator with one
 * predictable child, which lets the tests tell by the number of children whether it ran or was
 * cleared.
 */
#include "plug/geometry/solid.h"

#include "core/log.h"
#include "plug/geometry/tree_light.h"
#include "plug/geometry/tree_visual_mip.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/model/tree_generator.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "tests/fixtures.h"
#include "tests/surfaces.h"

#include <gtest/gtest.h>

namespace {

GmIso4 MovedBy(GmVec3 way)
{
    GmIso4 place;
    place.Transl = way;
    return place;
}

// A unit square at the height z, with two texture layers and tangents.
CMwNodRef<CPlugVisual> MakeSquare(float z)
{
    const CMwNodRef<CPlugVisualIndexedTriangles> visual = new CPlugVisualIndexedTriangles;
    const GmVec4 white = { 1, 1, 1, 1 };
    visual->SetVertexArray({ { { 0, 0, z }, { 0, 0, 1 }, white },
                             { { 1, 0, z }, { 0, 0, 1 }, white },
                             { { 1, 1, z }, { 0, 0, 1 }, white },
                             { { 0, 1, z }, { 0, 0, 1 }, white } });
    visual->GetIndices() = { 0, 1, 2, 0, 2, 3 };
    for (u32 layer : { 0, 1 }) {
        visual->AddTexCoordLayer();
        const auto uvs = visual->FindVertexData<GmVec2>(TexCoordUsage(layer));
        // Both layers take x and y as their coordinates, so the square fills the texture exactly
        // once.
        for (u32 i = 0; i < 4; ++i) uvs[i] = { visual->GetVertexArray()[i].Pos.x, visual->GetVertexArray()[i].Pos.y };
    }
    // Tangents follow from texture coordinates, so the layers have to be filled before this.
    EXPECT_TRUE(visual->ComputeTangents(0, true, true));
    visual->ComputeBBox();
    return visual.Get();
}

// Without a visual this gives a plain node that only groups its children.
CMwNodRef<CPlugTree> MakeTree(const char* name, CMwNodRef<CPlugVisual> visual = {})
{
    CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->Name = CMwId(name);
    tree->SetVisual(visual.Get());
    return tree;
}

// Makes a house with a sign. The walls of the house are one square from near and another one from afar.
CMwNodRef<CPlugSolid> MakeHouse()
{
    const auto root = MakeTree("House"), sign = MakeTree("Sign", MakeSquare(0));
    sign->SetLocation(MovedBy({ 0, 5, 0 }));
    root->AddChild(sign.Get());
    const CMwNodRef<CPlugTreeVisualMip> walls = new CPlugTreeVisualMip;
    // Added from far to near, so the levels do not arrive in the order in which they are used up
    // close.
    walls->AddLevel(MakeTree("Far", MakeSquare(2)).Get(), 500);
    walls->AddLevel(MakeTree("Near", MakeSquare(1)).Get(), 50);
    root->AddChild(walls.Get());

    CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(root.Get());
    solid->SetVisualFlags(true);
    return solid;
}

} // namespace

TEST(Solid, SavesWhatItLoads)
{
    const CMwNodRef<CPlugSolid> solid = MakeHouse();
    // The values differ from the defaults, so a part that is dropped from the file would show up
    // in the comparison.
    solid->PreLight.emplace().UnitsPerUv = 3;
    solid->PreLight->BoxesLitAsSprites.resize(2);
    solid->LodDistances = { 50 };
    const std::vector<u8> file = SaveFile(*solid);
    const CMwNodRef<CPlugSolid> loaded = LoadFile<CPlugSolid>(file);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(ToHex(SaveFile(*loaded)), ToHex(file));

    const std::vector<CPlugTree*> trees = loaded->GetTree()->GetHierarchy(), saved = solid->GetTree()->GetHierarchy();
    // House, Sign, the walls and their two levels. The levels count as part of the hierarchy
    // although they are added by AddLevel.
    ASSERT_EQ(trees.size(), 5u);
    for (size_t i = 0; i < trees.size(); ++i) {
        SCOPED_TRACE(saved[i]->GetIdName());
        EXPECT_EQ(trees[i]->Name, saved[i]->Name);
        EXPECT_EQ(trees[i]->Location, saved[i]->Location);
        EXPECT_EQ(trees[i]->BBox, saved[i]->BBox);
        // The root comes first in the list and is the one tree without a parent.
        EXPECT_EQ(trees[i]->GetParent() != nullptr, i != 0);
        // Has to stop the test on a mismatch, since the lines below use both visuals.
        ASSERT_EQ(bool(trees[i]->Visual), bool(saved[i]->Visual));
        if (!trees[i]->Visual) continue;
        // MakeTree passes no shader, so this is the kind that a tree with a visual ends up with
        // after loading.
        EXPECT_EQ(trees[i]->Shader->GetClassId(), ClassIdOf<CPlugShaderApply>);
        EXPECT_EQ(trees[i]->Visual->GetVertexFormat(), saved[i]->Visual->GetVertexFormat());
        std::vector<u16> room;
        EXPECT_TRUE(std::ranges::equal(trees[i]->Visual->GetTriangles(room), saved[i]->Visual->GetTriangles(room)));
        EXPECT_TRUE(trees[i]->Visual->FindVertexData<GmVec3>(EPlugVertexUsage::TangentU));
    }
}

TEST(Solid, DamagedFilesDoNotLoad)
{
    CLogCapture log;
    const std::vector<u8> file = SaveFile(*MakeHouse());
    // Tries each length up to 50 bytes and then takes growing steps: 2 from 50 on, 3 from 100 on.
    // The start of the file is thus covered closely, without a load for each byte of the rest. The
    // full length is not reached.
    for (size_t size = 0; size < file.size(); size += 1 + size / 50)
        EXPECT_FALSE(LoadFile<CPlugSolid>({ file.begin(), file.begin() + ptrdiff_t(size) })) << size;
}

TEST(Tree, RefusesASecondParentAndCycles)
{
    CLogCapture log;
    const auto root = MakeTree("Root"), child = MakeTree("Child");
    ASSERT_TRUE(root->AddChild(child.Get()));
    // The root is already the parent of the child, so this would close a circle.
    EXPECT_FALSE(child->AddChild(root.Get()));
    // A child that has a parent is refused even if it is the same parent again.
    EXPECT_FALSE(root->AddChild(child.Get()));

    // The file ends with the list of the child's children. Puts the root into that list, so that the tree contains
    // itself.
    std::vector<u8> file = Save(*root);
    const std::vector<u8> end = Hex("01 00 00 00  00 00 00 00  01 DE CA FA  01 DE CA FA");
    // Takes off 12 bytes and appends 16, so the list gains one entry of 4 bytes. AddChild cannot
    // build such a tree, so the bytes have to be changed by hand.
    file.resize(file.size() - 12);
    file.insert(file.end(), end.begin(), end.end());
    const CMwNodRef<CPlugTree> loaded = new CPlugTree;
    EXPECT_FALSE(Load(*loaded, file));
}

TEST(Tree, ComputesLocationsToAncestorsAndBoundingBoxes)
{
    const auto root = MakeTree("Root"), arm = MakeTree("Arm"), hand = MakeTree("Hand", MakeSquare(0));
    root->SetLocation(MovedBy({ 100, 0, 0 }));
    arm->SetLocation(GmIso4().SetDiagTrans({ 2, 2, 2 }, { 10, 0, 0 }));
    hand->SetLocation(MovedBy({ 0, 1, 0 }));
    root->AddChild(arm.Get());
    arm->AddChild(hand.Get());

    // The hand's offset 0, 1, 0 is doubled by the arm and moved by 10. The location of the named
    // ancestor itself is not included.
    EXPECT_EQ(hand->GetLocationToAncestor(root.Get()).Transl, GmVec3(10, 2, 0));
    // With false the tree's own location is left out, and just the arm's offset remains.
    EXPECT_EQ(hand->GetLocationToAncestor(root.Get(), false).Transl, GmVec3(10, 0, 0));
    // Without an ancestor the root's location counts too, which adds 100 to x.
    EXPECT_EQ(hand->GetLocationToAncestor().Transl, GmVec3(110, 2, 0));

    root->UpdateBBox();
    // A box lies in the space of the parent: the square from 0 to 1 is moved up by 1, so y runs
    // from 1 to 2.
    EXPECT_EQ(hand->BBox, GmBoxAligned({ 0.5, 1.5, 0 }, { 0.5, 0.5, 0 }));
    // The hand's box, doubled and moved by 10 and 100, runs from 110 to 112 in x and from 2 to 4
    // in y. Centre and half size are therefore 111, 3 and 1, 1.
    EXPECT_EQ(root->BBox, GmBoxAligned({ 111, 3, 0 }, { 1, 1, 0 }));
    EXPECT_EQ(Member<GmVec3>(*root, "BoundingBoxMax"), GmVec3(112, 4, 0));
}

TEST(Tree, PruneVisibilityFlagsHidesEmptyTrees)
{
    const auto root = MakeTree("Root"), empty = MakeTree("Empty"), square = MakeTree("Square", MakeSquare(0));
    // Has a visual, but one without vertices, which is to count as empty too.
    const auto hollow = MakeTree("Hollow", new CPlugVisualIndexedTriangles);
    square->Flags.IsShadowCaster = false;
    for (const auto& child : { empty, square, hollow }) root->AddChild(child.Get());
    root->PruneVisibilityFlags();
    EXPECT_TRUE(root->Flags.IsVisible && square->Flags.IsVisible);
    EXPECT_FALSE(empty->Flags.IsVisible || hollow->Flags.IsVisible);
    // The square is the one child that stays visible, and it casts no shadow, so the root loses
    // the flag as well.
    EXPECT_FALSE(root->Flags.IsShadowCaster);
}

TEST(TreeVisualMip, ShowsTheLevelForADistance)
{
    const CMwNodRef<CPlugTreeVisualMip> mip = new CPlugTreeVisualMip;
    // Without levels there is nothing to select, and the result is null.
    EXPECT_FALSE(mip->SelectLevel(1));
    // The levels come unsorted, and two of them have the same distance.
    for (auto [name, farZ] : { std::pair("Far", 100.f), { "Near", 10.f }, { "AlsoFar", 100.f } })
        mip->AddLevel(MakeTree(name).Get(), farZ);
    // At 10 "Near" has already ended, so a level's distance is not part of its range. Of the two
    // levels for 100 the one added first is shown up to there, and beyond it the last level stays.
    for (auto [distance, name] : { std::pair(0.f, "Near"), { 10.f, "Far" }, { 99.f, "Far" }, { 1000.f, "AlsoFar" } })
        EXPECT_EQ(mip->SelectLevel(distance)->GetIdName(), name) << distance;
}

namespace {

// A generator that makes one child.
class CTestGenerator : public CPlugTreeGenerator {
    MW_CLASS(CTestGenerator, CPlugTreeGenerator)

    void Generate(CPlugTree& tree) override
    {
        const auto made = MakeTree("Made");
        // Marks the child as generated. ClearGenerated deletes by this flag, so without it the
        // child would be kept like one the user added.
        made->Flags.IsRooted = false;
        tree.AddChild(made.Get());
    }
    void ClearGenerated(CPlugTree& tree) override { tree.DeleteNonRootedChildren(); }
};
// Loading a tree with this generator needs the class id and the factory to make the object again.
MW_CLASS_TABLE(CTestGenerator) = { .ClassId = 0x01FF5000, .Factory = MwNew<CTestGenerator> };

} // namespace

TEST(Tree, GeneratorFlagsDecideWhetherItsChildrenAreSaved)
{
    const auto E = CClassicArchive::E, R = CClassicArchive::R;
    // KeepsGenerator says whether the generator itself is in the file, KeepsContent whether the
    // child it made is.
    const struct {
        bool IsSaveGenerated, IsToKeepInSaveAsRelease;
        CClassicArchive::EChunkAudience ChunkAudience;
        bool KeepsGenerator, KeepsContent;
    } cases[] = {
        { false, false, E, true, false }, { true, false, E, true, true }, { false, false, R, false, true },
        { false, true, R, true, false },  { true, true, R, true, true },
    };
    for (const auto& [isSaved, isKept, letter, keepsGenerator, keepsContent] : cases) {
        SCOPED_TRACE(testing::Message() << isSaved << isKept << letter);
        const auto tree = MakeTree("Root");
        tree->AddChild(MakeTree("Own").Get());
        const CMwNodRef<CTestGenerator> generator = new CTestGenerator;
        generator->Flags.IsSaveGenerated = isSaved;
        generator->Flags.IsToKeepInSaveAsRelease = isKept;
        // Runs the generator at once, so the tree has the children "Own" and "Made" before it is
        // saved.
        tree->SetGenerator(generator.Get(), true);

        const CMwNodRef<CPlugTree> loaded = new CPlugTree;
        ASSERT_TRUE(Load(*loaded, Save(*tree, letter), letter));
        EXPECT_EQ(loaded->GetChilds().size(), keepsContent ? 2u : 1u);
        loaded->Generate(false);
        // Two in each case: either the made child was in the file, or the loaded generator makes
        // it now.
        EXPECT_EQ(loaded->GetChilds().size(), 2u);
        loaded->Generate(true);
        // With true the generator runs again although its child exists, and the new one is added
        // as a third. Without a generator nothing changes.
        EXPECT_EQ(loaded->GetChilds().size(), keepsGenerator ? 3u : 2u);
    }
}

TEST(Tree, RemovingAGeneratorCanKeepItsChildren)
{
    const auto tree = MakeTree("Root"), copy = MakeTree("Copy");
    tree->SetGenerator(new CTestGenerator, true);
    copy->CopyFrom(*tree);
    EXPECT_EQ(copy->GetChilds().size(), 1u);
    // Removes the generated child together with the generator.
    copy->SetGenerator(nullptr, true);
    EXPECT_EQ(copy->GetChilds().size(), 0u);
    // With false the child stays and becomes rooted, so a later DeleteNonRootedChildren would
    // spare it.
    tree->SetGenerator(nullptr, false);
    ASSERT_EQ(tree->GetChilds().size(), 1u);
    EXPECT_TRUE(tree->GetChilds()[0]->Flags.IsRooted);
}

TEST(Solid, CreateSolidFromVisualTakesAMaterialOrShader)
{
    const auto visual = MakeSurface(4, 4, TorusAt);
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetVertexColor(shader->CopyVertex);
    const CMwNodRef<CPlugMaterial> material = new CPlugMaterial(shader.Get());
    const auto solid = CreateSolidFromVisual(*visual, *material);
    EXPECT_EQ(solid->GetTree()->Material, material);
    EXPECT_EQ(solid->GetTree()->BBox, visual->GetBBox());
    // The shader uses the colours of the vertices, and the call passes this setting on to the
    // visual.
    EXPECT_TRUE(visual->GetFlags().UseVertexColor);

    // Uses the same visual again, so the second call must also clear the flag that the first one
    // set.
    shader->SetVertexColor(shader->CopyGlobal);
    EXPECT_EQ(CreateSolidFromVisual(*visual, *shader)->GetTree()->Shader.Get(), shader.Get());
    EXPECT_FALSE(visual->GetFlags().UseVertexColor);
}
