/*
 * Tests how CPlugTreeGenSolid adds, corrects, merges, limits and refuses copies. The fixture's
 * generator shows one named tree, the post, and scenes of three nodes share this generator. Most
 * tests change the post or the generator's settings, generate, and then compare child names, node
 * counts or points. In the name lists a star marks generated trees, so own and generated content
 * can be told apart.
 */
#include "plug/model/tree_gen_solid.h"

#include "core/class_registry.h"
#include "core/log.h"
#include "curve/func.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/tree_light.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/model/model.h"
#include "plug/model/model_tree.h"
#include "plug/physics/surface.h"
#include "plug/shading/material.h"
#include "tests/collision_shapes.h"
#include "tests/fixtures.h"
#include "tests/surfaces.h"

#include <gtest/gtest.h>

#include <set>

namespace {

// With `isRooted` false, the child looks like generated content, which lets tests imitate copies
// from earlier runs.
CPlugTree* AddChild(CPlugTree& parent, const char* name, bool isRooted = true)
{
    CPlugTree* const child = new CPlugTree;
    child->Name = CMwId(name);
    child->Flags.IsRooted = isRooted;
    parent.AddChild(child);
    return child;
}

// Returns the names of the children, with a star behind those that were generated.
std::string ChildsOf(const CPlugTree& tree)
{
    std::string names;
    // Each name is followed by a space, also the last, so expected texts end in one: "Post2 Post*
    // ".
    for (const auto& child : tree.GetChilds()) names += child->GetIdName() + (child->IsRooted() ? " " : "* ");
    return names;
}

// `cuts` divides the square more finely. One cut gives two triangles, while 150 give a visual too
// large for three instances to be merged.
CMwNodRef<CPlugVisual> MakeSquareVisual(u32 cuts = 1)
{
    return MakeSurface(cuts, cuts, [](float u, float v) { return GmVec3{ u, v, 0 }; }).Get();
}

// The generator shows a post: a square that stands away from its origin.
class TreeGenSolid : public testing::Test {
protected:
    TreeGenSolid()
    {
        // The solid has no tree yet, so SetSolid finds nothing that could show the generator and
        // accepts it.
        m_Generator->SetSolid(new CPlugSolid);
        m_Generator->GetSolid()->SetTree(m_Post);
        m_Post->Name = CMwId("Post");
        m_Post->SetVisual(MakeSquareVisual().Get());
        // The turn and the offset make errors visible if merging leaves out the post's own
        // location.
        m_Post->SetLocation({ GmMat3().SetRotXQuarterTurns(1), { 0, 5, 0 } });
    }
    void SetSurface(GmSurfRef surf)
    {
        m_Post->Surface = new CPlugSurface;
        m_Post->Surface->SetGmSurf(surf);
    }
    // Makes a scene of three nodes with the generator, each in another place, turned another way, and of another size.
    // `merges` sets MergeInstances.
    CMwNodRef<CPlugTree> MakeScene(bool merges)
    {
        m_Generator->SolidFlags.MergeInstances = merges;
        const CMwNodRef<CPlugTree> scene = new CPlugTree;
        for (u32 i = 0; i < 3; ++i) {
            CPlugTree* const node = AddChild(*scene, "Node");
            // The nodes get 0, 1 and 2 quarter turns, the scales 1, 2 and 4, and the x positions
            // 10, 20 and 30, so no two instances coincide.
            node->SetLocation({ GmMat3().SetRotYQuarterTurns(i).Scale(float(1 << i)), { 10.f * float(i + 1), 0, 0 } });
            // With false, the nodes stay empty until a test calls Generate.
            node->SetGenerator(m_Generator.Get(), false);
        }
        return scene;
    }

    const CMwNodRef<CPlugTreeGenSolid> m_Generator = new CPlugTreeGenSolid;
    // A plain pointer, because the solid of `m_Generator` holds the post once the constructor has
    // called SetTree.
    CPlugTree* const m_Post = new CPlugTree;
};

// Returns the vertices of all visuals and surfaces, in the coordinates of `scene`.
std::multiset<std::array<float, 3>> PointsOf(CPlugTree& scene)
{
    // A multiset ignores the order of the vertices but still notices a point that is missing or
    // present twice. Coordinates are compared exactly, without a tolerance.
    std::multiset<std::array<float, 3>> points;
    for (CPlugTree* tree : scene.GetHierarchy()) {
        const auto add = [&](const auto& positions) {
            for (GmVec3 at : positions) {
                at.MultIso4(tree->GetLocationToAncestor());
                points.insert({ at.x, at.y, at.z });
            }
        };
        if (tree->Visual) add(tree->Visual->FindVertexData<GmVec3>(EPlugVertexUsage::Position));
        // The cast requires a mesh surface, so tests with another shape, such as a ball, must not
        // call this function.
        if (tree->Surface) add(static_cast<GmSurfMesh*>(tree->Surface->GetGmSurf())->Vertices);
    }
    return points;
}

} // namespace

TEST_F(TreeGenSolid, GeneratedTreesCanBeAddedCopiedSavedAndRemoved)
{
    using F = void (*)(CPlugTree&);
    // The expected result "Made* " shows that CopyFrom replaces the node's generated trees with
    // those of the source but does not take over the source's own child.
    const auto copyTo = [](CPlugTree& node) {
        CPlugTree source;
        source.SetGenerator(node.GetGenerator(), false);
        AddChild(source, "Theirs");
        AddChild(source, "Made", false);
        node.CopyFrom(source);
    };
    const auto saveWithout = [](CPlugTree& node) {
        // This changes the fixture's shared generator and is not undone, so rows that save with
        // generated trees have to come before this one.
        node.GetGenerator()->Flags.IsSaveGenerated = false;
        AddChild(node, "Own");
        EXPECT_TRUE(Load(node, Save(node)));
    };
    const struct {
        bool IsGenerated;
        F Change;
        // Generate(false) leaves a node with content as it is. Generate(true) keeps one old copy
        // and adds a new one, so the list stops at two copies however often it runs.
        const char* Childs;
        bool KeepsGenerator = true;
    } cases[] = {
        { false, [](CPlugTree& node) { node.Generate(false); }, "Post* " },
        { true, [](CPlugTree& node) { node.Generate(false); }, "Post* " },
        { true, [](CPlugTree& node) { node.Generate(true); }, "Post* Post* " },
        { true, [](CPlugTree& node) { node.Generate(true), node.Generate(true); }, "Post* Post* " },
        { true, [](CPlugTree& node) { node.SetGenerator(nullptr, false); }, "Post ", false },
        { true, [](CPlugTree& node) { node.SetGenerator(nullptr, true); }, "", false },
        { true, copyTo, "Made* " },
        { true, [](CPlugTree& node) { node.CopyFrom(node); }, "Post* " },
        { true, [](CPlugTree& node) { EXPECT_TRUE(Load(node, Save(node))); }, "Post* " },
        { true, saveWithout, "Own " },
    };
    for (const auto& each : cases) {
        // Shows the index of the row in failure messages.
        SCOPED_TRACE(&each - cases);
        CPlugTree node;
        node.SetGenerator(m_Generator.Get(), each.IsGenerated);
        each.Change(node);
        EXPECT_EQ(ChildsOf(node), each.Childs);
        EXPECT_EQ(bool(node.GetGenerator()), each.KeepsGenerator);
    }
}

TEST_F(TreeGenSolid, GeneratingKeepsOnlyOneEarlierCopy)
{
    CPlugTree own, mixed;
    // All three are own children. "Post_" matches first, so it is renamed to "Post" and marked,
    // the old "Post" is deleted, and "Post2" stays because its name does not match.
    for (const char* name : { "Post2", "Post_", "Post" }) AddChild(own, name);
    m_Generator->Generate(own);
    EXPECT_EQ(ChildsOf(own), "Post2 Post* Post* ");
    AddChild(mixed, "Post");
    // Here marked copies exist. "Post_1" is the first of them and keeps its name; the unmarked
    // "Post" and "Post_2" are deleted before the new copy is added.
    for (const char* name : { "Post_1", "Post_2" }) AddChild(mixed, name, false);
    m_Generator->Generate(mixed);
    EXPECT_EQ(ChildsOf(mixed), "Post_1* Post* ");
}

// A node that is saved and loaded again and again does not get more and more copies.
TEST_F(TreeGenSolid, RepeatedSavesDoNotAccumulateCopies)
{
    for (const char* name : { "Post", "" }) {
        // An unassigned id switches CorrectCopies off, so this round shows that the number stays
        // stable without help from the name.
        m_Post->Name = *name ? CMwId(name) : CMwId();
        CPlugTree node;
        AddChild(node, "Own");
        node.SetGenerator(m_Generator.Get(), true);
        std::vector<u8> file = Save(node);
        size_t count = 0;
        for (int run = 0; run < 4; ++run) {
            CPlugTree loaded;
            ASSERT_TRUE(Load(loaded, file));
            loaded.Generate(false);
            // The first two runs may still change the number of children. From the third on, it
            // must equal that of the run before.
            if (run > 1) EXPECT_EQ(loaded.GetChilds().size(), count) << name;
            count = loaded.GetChilds().size();
            file = Save(loaded);
        }
    }
}

TEST_F(TreeGenSolid, MergedCopyHasTheGeometryOfAllInstances)
{
    SetSurface(Floor(1));
    CPlugVisualSprite* const sparks = new CPlugVisualSprite;
    sparks->AddSprite({ .Position = { 1, 2, 3 }, .Size = 7 });
    m_Post->AddVisualChild(sparks)->AddChild(new CPlugTreeLight);
    // The unmerged scene serves as the reference for where all points have to be.
    const auto plain = MakeScene(false);
    plain->Generate(false);

    // The merged geometry is stored in the coordinates of the node that generates first, so two
    // different nodes take this role.
    for (const u32 first : { 0, 1 }) {
        const auto scene = MakeScene(true);
        scene->GetChilds()[first]->Generate(false);
        // Merging has filled all three nodes, so generating the whole scene again must add
        // nothing.
        scene->Generate(true);
        EXPECT_EQ(PointsOf(*scene), PointsOf(*plain));
        for (u32 i = 0; i < 3; ++i) {
            ASSERT_EQ(ChildsOf(*scene->GetChilds()[i]), "Post* ");
            const CPlugTree& copy = *scene->GetChilds()[i]->GetChilds()[0];
            // The first node holds 3 instances of 2 triangles each, which makes 6. The other nodes
            // hold no visual of their own.
            EXPECT_EQ(copy.Visual ? copy.Visual->GetIndexCount() / 3 : 0, i == first ? 6u : 0u);
            // Every node keeps a light, at the same depth below its copy as in the post.
            EXPECT_TRUE(copy.GetChilds().at(0)->GetChilds().at(0)->IsKindOf(ClassIdOf<CPlugTreeLight>));
        }
        const auto& merged = scene->GetChilds()[first]->GetChilds()[0]->GetChilds()[0]->Visual;
        // Each instance contributes one sprite, so index 2 is the third. Its size stays 7 although
        // the nodes have different scales.
        EXPECT_EQ(static_cast<CPlugVisualSprite&>(*merged).GetSprite(2).Size, 7);
    }
}

TEST_F(TreeGenSolid, GivesEachNodeACopyIfMergingIsImpossible)
{
    // Each round has one obstacle: first a visual that is too large, then a ball as the surface.
    for (const bool isLarge : { true, false }) {
        m_Post->Visual = MakeSquareVisual(isLarge ? 150 : 1);
        if (!isLarge) SetSurface(Ball(1));
        const auto scene = MakeScene(true);
        scene->Generate(false);
        for (const auto& node : scene->GetChilds()) {
            ASSERT_EQ(ChildsOf(*node), "Post* ");
            // The copies share the visual and the surface with the post instead of duplicating
            // them.
            EXPECT_TRUE(node->GetChilds()[0]->Visual == m_Post->Visual &&
                        node->GetChilds()[0]->Surface == m_Post->Surface);
            EXPECT_FALSE(node->BBox.IsEmpty());
        }
    }
}

TEST_F(TreeGenSolid, LimitsTheNumberOfUnmergedCopies)
{
    const CLogCapture quiet;
    m_Post->Visual = MakeSquareVisual(150); // 300 copies of this square are too large for one visual
    // One copy has 1001 nodes. Copies for all 303 instances would need 303303, more than the
    // 262144 checked below, so the test passes only if copies are held back.
    for (u32 i = 0; i < 1000; ++i) AddChild(*m_Post, "Part");
    const auto scene = MakeScene(true);
    for (u32 i = 0; i < 300; ++i) AddChild(*scene, "Node")->SetGenerator(m_Generator.Get(), false);
    scene->Generate(false);
    EXPECT_LT(scene->GetHierarchy().size(), 1u << 18);
}

TEST_F(TreeGenSolid, ReplacesMaterialAndFunctionOnlyInItsCopies)
{
    m_Post->FuncTree.SetNod(CreateNodByClassId(ClassIdOf<CFuncTreeRotate>));
    m_Post->FuncTree->Period = 2;
    m_Generator->SolidReplaceMaterial = new CPlugMaterial;
    m_Generator->SolidFlags.UseCustomFuncTree = true;
    m_Generator->CustomFuncTreePhase = 1.5f;
    m_Generator->CustomFuncTreePeriodScale = 3;
    CPlugTree node;
    const CPlugTree* const own = node.AddVisualChild(MakeSquareVisual().Get());
    // The second call keeps the copy of the first and adds another, so the copies are children 1
    // and 2 behind the node's own child.
    for (u32 i = 0; i < 2; ++i) m_Generator->Generate(node);
    for (const u32 i : { 1, 2 }) {
        const CPlugTree& copy = *node.GetChilds().at(i);
        EXPECT_EQ(copy.Material, m_Generator->SolidReplaceMaterial);
        // Both copies have the period 2 * 3 = 6, so the second call did not scale the first copy
        // again. The phase 1.5 arrives as 1.
        EXPECT_EQ(std::pair(copy.FuncTree->Period, copy.FuncTree->Phase), std::pair(6.f, 1.f));
    }
    EXPECT_FALSE(own->Material || m_Post->Material);
}

TEST_F(TreeGenSolid, RefusesNestedSolidsWithTooManyNodes)
{
    const CLogCapture quiet;
    // Builds solids that each show the generator of the level below twice, starting with the post,
    // and returns the node count of a scene with the topmost one.
    const auto nodesOfLevels = [&](u32 levels, bool withModels = false) {
        CMwNodRef<CPlugTreeGenSolid> generator = m_Generator;
        for (u32 level = 0; level < levels; ++level) {
            const CMwNodRef<CPlugSolid> pair = new CPlugSolid;
            pair->SetTree(new CPlugTree);
            // With `withModels`, `model` shows the generator twice. Otherwise each of two children shows it once.
            const CMwNodRef<CPlugModel> model = new CPlugModel;
            model->ModelTree = new CPlugModelTree;
            model->ModelTree->ChildGens.assign(2, { generator.Get(), {}, {} });
            if (withModels) pair->GetTree()->SetGenerator(model.Get(), false);
            for (const char* name : { "Left", "Right" })
                if (!withModels) AddChild(*pair->GetTree(), name)->SetGenerator(generator.Get(), false);
            // The new pair still refers to the previous generator, directly or through the model,
            // so the variable can be reused for the next level.
            generator = new CPlugTreeGenSolid;
            generator->SetSolid(pair.Get());
        }
        const CMwNodRef<CPlugTree> scene = new CPlugTree;
        scene->SetGenerator(generator.Get(), true);
        return scene->GetHierarchy().size();
    };
    // A level has a root, two children and two copies of the level below: 1, 5, 13, then 29 nodes,
    // plus the scene node.
    EXPECT_EQ(nodesOfLevels(3), 30u);
    // Forty levels would double the content forty times. Nothing is generated, and only the scene
    // node remains.
    EXPECT_EQ(nodesOfLevels(40), 1u);
    // Through models, a level adds 4 nodes to two copies of the level below: 1, 6, 16, then 36,
    // plus the scene node.
    EXPECT_EQ(nodesOfLevels(3, true), 37u);
    EXPECT_EQ(nodesOfLevels(40, true), 1u);
}

TEST_F(TreeGenSolid, PreventsSolidsFromContainingThemselves)
{
    // The generator shows the post itself, so the post must not accept it.
    m_Post->SetGenerator(m_Generator.Get(), true);
    EXPECT_FALSE(m_Post->GetGenerator());

    const CLogCapture quiet;
    const CMwNodRef<CPlugModel> model = new CPlugModel;
    model->ModelTree = new CPlugModelTree;
    // Here the ring is indirect: the model shows the generator, whose solid contains the post.
    model->ModelTree->ChildGens = { { m_Generator.Get(), {}, {} } };
    m_Post->Visual = nullptr;
    m_Post->SetGenerator(model.Get(), true);
    EXPECT_TRUE(m_Post->GetChilds().empty());
    m_Post->SetGenerator(nullptr, true);

    const CMwNodRef<CPlugSolid> fence = new CPlugSolid;
    fence->SetTree(MakeScene(false).Get());
    // The nodes in the fence already use this generator, so SetSolid has to keep the old solid.
    m_Generator->SetSolid(fence.Get());
    EXPECT_NE(m_Generator->GetSolid(), fence.Get());

    // Closes the ring after SetSolid has accepted the solid, which only the check in Generate can
    // notice. The 5 nodes are the post, the scene and its three nodes, without any copy.
    m_Post->AddChild(MakeScene(false).Get());
    m_Post->Generate(false);
    EXPECT_EQ(m_Post->GetHierarchy().size(), 5u);
    // The post holds nodes whose generator holds the solid with the post. Deleting the children
    // opens this ring, so that the objects can be freed.
    m_Post->DeleteChilds();
}
