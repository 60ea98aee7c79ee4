/*
 * Checks the packer of a zone against simple models: which objects are merged into batches, how
 * cells, lights and statistics follow changes, and what queries and picking return. Each test
 * fills the fixture's zone with generated meshes, lets the packer react, and compares the outcome.
 * CheckPacker is the common thread: it recomputes from the item trees what should be packed and
 * holds it against the cells and the batch meshes. Add runs it after each item, while random
 * scenery is checked once it is complete or after each step. An item leaves the zone when `Items`
 * drops it.
 */
#include "hms/packer/zone_vpacker.h"

#include "core/members/member_path.h"
#include "function/tree.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/shading/shader_apply.h"
#include "tests/fixtures.h"
#include "tests/nearly.h"
#include "tests/scenery.h"

#include <map>
#include <set>

namespace {

constexpr SHmsVIdFilter kNoFilter = { 0, 0 };
// Objects at x = 10 share the cell of this point, while those at x = 18 or 24 do not; several
// tests count on that.
constexpr GmVec3 kInACell = { 8, 8, 8 };
const GmBoxAligned kEverywhere = { {}, { 1000, 1000, 1000 } };

using Trees = std::multiset<const CPlugTree*>;

// The result is a multiset, so a tree that is returned twice makes a comparison fail.
Trees TreesOf(const CHmsVPackerOutput& output)
{
    Trees trees;
    for (const auto& record : output.GetRecords()) trees.insert(record.Tree);
    return trees;
}

// Checks that the mesh of the batch holds the vertices and triangles of all its entries, at the places where the nodes
// of the entries would put them.
void CheckBatch(SHmsVPackerBatch& batch)
{
    const CPlugVisual& mesh = *batch.GetTree().Visual;
    const auto entries = batch.GetEntries();
    ASSERT_EQ(mesh.SubVisuals.size(), entries.size());
    ASSERT_EQ(mesh.GetVertexCount(), batch.GetVertexCount());
    ASSERT_LE(mesh.GetVertexCount(), 65535u);
    const auto merged = mesh.FindVertexData<GmVec3>(EPlugVertexUsage::Position);
    // Both counts run on across the entries, which must lie in the mesh without gaps and in the
    // order of GetEntries. If the first entry has 4 vertices, corner 2 of the second must become
    // index 6.
    u32 vertex = 0, index = 0;
    for (u32 i = 0; i < entries.size(); ++i) {
        const SHmsVPackerObject& object = *entries[i];
        ASSERT_EQ(object.Batch, &batch);
        // Entries from levels of detail must come after the drawn ones, since a drawn count can
        // only cut off the tail.
        ASSERT_EQ(!object.LodNode, i < batch.GetDrawnEntryCount());
        ASSERT_EQ(mesh.SubVisuals[i].FirstVertex, vertex);
        ASSERT_EQ(mesh.SubVisuals[i].Words[0], u32(object.IsVisible));
        for (u16 corner : object.Visual->GetIndexArray()) ASSERT_EQ(mesh.GetIndexArray()[index++], vertex + corner);
        // The place is worked out anew from the tree and the corpus, not taken from
        // `object.Location`, so a wrong stored place shows up.
        const GmIso4 location = object.Tree->GetLocationToAncestor().MultLeft(object.Corpus->Location);
        // Both positions are compared in the zone's space; the tolerance absorbs rounding from the
        // way into and out of the batch's space.
        for (GmVec3 position : object.Visual->FindVertexData<GmVec3>(EPlugVertexUsage::Position))
            ASSERT_LT(Length(GmVec3(merged[vertex++]).MultIso4(batch.GetLocation()) - position.MultIso4(location)),
                      1e-3f);
    }
    ASSERT_EQ(vertex, mesh.GetVertexCount());
    ASSERT_EQ(index, mesh.GetIndexCount());
}

// Lists the trees that have a visual. If a tree has levels of detail, only the coarsest level counts.
void ListShown(const CPlugTree& tree, Trees& trees)
{
    if (tree.Visual) trees.insert(&tree);
    // The last level is taken without a test, so a tree with levels must have at least one.
    if (auto* mip = dynamic_cast<const CPlugTreeVisualMip*>(&tree)) ListShown(*mip->GetLevels().back(), trees);
    for (const auto& child : tree.GetChilds()) ListShown(*child, trees);
}

// googletest builds a new fixture for each test, so the zone starts empty and `Random` gives the
// same numbers in each run.
class ZoneVPacker : public testing::Test {
protected:
    ZoneVPacker() { Zone.SetupVertexPacker(kSmallMapCells); }

    CHmsZoneVPacker& Packer() { return *Zone.GetVertexPacker(); }
    CMwNodRef<CPlugTree> Node(u32 vertexCount = 3, float reach = 1)
    {
        return NodeOf(RandomMesh(vertexCount, reach), *Shader);
    }
    CHmsItem& Add(const CMwNodRef<CPlugTree>& root, const GmIso4& location = PlaceAt(kInACell))
    {
        Zone.AddItem(*Items.emplace_back(StaticItemOf(root)), location);
        CheckPacker();
        return *Items.back();
    }
    CHmsLight& AddLight(GxLight* description, const GmVec3& position)
    {
        CHmsLight& light = *Lights.emplace_back(new CHmsLight);
        light.SetMainGxLight(description);
        light.SetUpdateType(CHmsLight::Static);
        light.PlaceInZone(&Zone, PlaceAt(position));
        return light;
    }

    // Adds an item of one to three parts. Some parts have two levels of detail, and the finer level is mostly the
    // larger one.
    void AddRandomItem(float reach)
    {
        const auto part = [&](float size) {
            return NodeOf(RandomMesh(3 + u32(Random() % 2), size, u32(Random())), *Shaders[Random() % 3]);
        };
        const CMwNodRef<CPlugTree> root = new CPlugTree;
        for (u32 count = 1 + u32(Random() % 3); count > 0; --count) {
            // About one part in eight is ten times as large, which spreads objects over cells of
            // several sizes.
            CMwNodRef<CPlugTree> child = part(Random() % 8 ? 2 : 20);
            if (Random() % 4 == 0) {
                auto* const mip = new CPlugTreeVisualMip;
                mip->AddLevel(part(12).Get(), 50);
                // The part must be a level of the mip before `child` is pointed at the mip, or its
                // last reference would be lost.
                mip->AddLevel(child.Get(), 100);
                child = mip;
            }
            child->SetLocation(PlaceAt(RandomPoint(Random, 3), 1));
            root->AddChild(child.Get());
        }
        GmVec3 position = RandomPoint(Random, reach);
        position.y = 8;
        Zone.AddItem(*Items.emplace_back(StaticItemOf(root)), PlaceAt(position, float(Random() % 7)));
    }
    void AddRandomScenery()
    {
        for (u32 i = 0; i < 300; ++i) AddRandomItem(70);
        CheckPacker();
    }

    // Compares sets built in two ways: `wanted` from the trees of the static corpora, `found` from
    // the cells. An object that is missing, left behind or packed twice makes them differ.
    void CheckPacker()
    {
        Trees wanted, found;
        for (const CHmsCorpus* corpus : Zone.GetStaticCorpora()) ListShown(*corpus->Item->GetTree(), wanted);
        u32 vertexCount = 0;
        for (const CHmsVPackerCell* cell : Packer().GetCells()) {
            ASSERT_TRUE(cell->IsInUse());
            // A copy, to which the entries of the batches are added. The sizes then agree only if
            // each object is either single or in a batch.
            std::vector<SHmsVPackerObject*> objects = cell->SingleObjects;
            for (const SHmsVPackerObject* object : objects) ASSERT_FALSE(object->Batch);
            for (const auto& batch : cell->Batches) {
                // An ASSERT leaves only the function it stands in, so the failure has to be passed
                // on here.
                ASSERT_NO_FATAL_FAILURE(CheckBatch(*batch));
                vertexCount += batch->GetTree().Visual->GetVertexCount();
                std::ranges::copy(batch->GetEntries(), std::back_inserter(objects));
            }
            ASSERT_EQ(objects.size(), cell->Objects.size());
            for (const SHmsVPackerObject* object : objects) {
                found.insert(object->Tree.Get());
                ASSERT_TRUE(Packer().GetKey(object->Tree.Get()) == cell->Key);
                ASSERT_TRUE(!object->LodNode || std::ranges::count(cell->LodNodes, object->LodNode) == 1);
            }
            for (const SHmsVPackerLodNode* node : cell->LodNodes) ASSERT_TRUE(node->Corpus->Item);
        }
        ASSERT_EQ(found, wanted);
        ASSERT_EQ(Packer().GetUsageStats().PackedVertexCount, vertexCount);
    }

    // Returns the number of drawn entries for each record: 0 if the record's tree is not the mesh of a batch.
    std::vector<u32> DrawnBatchEntryCounts()
    {
        CHmsVPackerOutput output;
        Packer().QueryAll(output, kNoFilter);
        std::vector<u32> counts;
        for (const auto& record : output.GetRecords()) counts.push_back(record.BatchEntryCountToDraw);
        return counts;
    }
    size_t CountLights(const GmBoxAligned& box = kEverywhere, u32 flags = 0)
    {
        CHmsZoneVPacker::BallLights balls;
        CHmsZoneVPacker::SpotLights spots;
        Packer().QueryLights(balls, &spots, box, flags, CHmsCorpusLight::kDiffuse);
        return balls.size() + spots.size();
    }
    void Write(const char* member, const char16_t* text) { ASSERT_EQ(Zone.SetMemberText(member, text), kParamDone); }

    // Declared before the items and lights, so that it is destroyed after them.
    CHmsZone Zone;
    const CMwNodRef<CPlugShader> Shader = new CPlugShaderApply;
    const CMwNodRef<CPlugShader> Shaders[3] = { Shader, new CPlugShaderApply, new CPlugShaderApply };
    std::vector<CMwNodRef<CHmsItem>> Items;
    std::vector<CMwNodRef<CHmsLight>> Lights;
    std::mt19937 Random{ 1 };
};
using Counts = std::vector<u32>;

} // namespace

TEST_F(ZoneVPacker, ObjectsOfOneShaderInOneCellAreMerged)
{
    Add(Node());
    EXPECT_EQ(DrawnBatchEntryCounts(), Counts{ 0 });
    Add(Node(), PlaceAt({ 10, 8, 8 }, 1));
    EXPECT_EQ(DrawnBatchEntryCounts(), Counts{ 2 });
    Add(Node());
    Add(NodeOf(RandomMesh(3), *Shaders[1]));
    Add(Node(), PlaceAt({ 24, 8, 8 }));
    // Three objects share shader and cell. The fourth has another shader and the fifth another
    // cell, so both stay single with a count of 0.
    EXPECT_EQ(DrawnBatchEntryCounts(), (Counts{ 3, 0, 0 }));

    const CPlugTree& tree = Packer().GetCells()[0]->Batches[0]->GetTree();
    EXPECT_EQ(tree.GetIdName(), "HmsPackedTree");
    EXPECT_EQ(tree.Visual->GetIdName(), "PackedVisual");
    std::u16string text;
    Zone.GetMemberText("VPackerObjectInside", &text);
    EXPECT_EQ(text, u"5");
    // The grid has 8 x 8 x 8 cells and three coarser levels of 64, 8 and 1, together 585, of which
    // 2 are in use.
    EXPECT_FLOAT_EQ(Packer().GetUsageStats().PercentCellUsed, 100.f * 2 / (512 + 64 + 8 + 1));
}

TEST_F(ZoneVPacker, NoMeshHasMoreVerticesThanIndicesCanName)
{
    // A mesh can hold 65535 vertices: 40000 + 25535 just fits and 40000 + 25536 does not. In the
    // last case 65000 is reached, 600 more would make 65600, and so the two small objects form a
    // second batch.
    const std::pair<Counts, Counts> cases[] = {
        { { 40000, 40000 }, { 0, 0 } },
        { { 40000, 40000, 25535 }, { 2, 0 } },
        { { 40000, 25536 }, { 0, 0 } },
        { { 40000, 25000, 600, 600 }, { 2, 2 } },
    };
    for (const auto& [vertexCounts, drawn] : cases) {
        Items.clear();
        for (u32 count : vertexCounts) Add(Node(count));
        EXPECT_EQ(DrawnBatchEntryCounts(), drawn);
    }
}

TEST_F(ZoneVPacker, IncompatibleObjectsAreNotMerged)
{
    using Change = void (*)(CPlugTree&, GmIso4&);
    // A case sets `VertexSpace` on the shader that both objects share and applies a change through
    // the first node. With 1 or 3 nothing merges; with 2, a tilt or a difference of 0.2 in height
    // prevents it.
    const struct {
        u32 VertexSpace;
        Change OfFirst;
        bool Merges = false;
    } cases[] = {
        { 0, [](CPlugTree& node, GmIso4&) { node.Shader->VisibleMaxDistAtFov90 = 10; } },
        { 0, [](CPlugTree& node, GmIso4&) { node.Shader->VisibleMinScreenHeight01 = 0.1f; } },
        { 0, [](CPlugTree& node, GmIso4&) { node.Flags.UseRenderBefore = true; } },
        { 0,
          [](CPlugTree& node, GmIso4&) {
              node.Visual = new CPlugVisualSprite, node.Visual->SetBBox({ {}, {} });
          } },
        { 1, [](CPlugTree&, GmIso4&) {} },
        { 3, [](CPlugTree&, GmIso4&) {} },
        { 2, [](CPlugTree&, GmIso4& location) { location.RotateZ(10 * kPi / 180), location.Transl.x = 0.7f; } },
        { 2, [](CPlugTree&, GmIso4& location) { location.Transl.y += 0.2f; } },
        { 2,
          [](CPlugTree&, GmIso4& location) {
              // Other values of x and z do no harm, and 0.05 in height is still within what is
              // merged, unlike the 0.2 above.
              location = PlaceAt({ 5, 8.05f, 4 }, 2);
          },
          true },
    };
    for (const auto& [space, change, merges] : cases) {
        Items.clear();
        const CMwNodRef<CPlugShader> shader = new CPlugShaderApply;
        shader->RenderFlags2.VertexSpace = space;
        const CMwNodRef<CPlugTree> first = NodeOf(RandomMesh(3, 0.1f), *shader);
        GmIso4 location = PlaceAt(kInACell);
        change(*first, location);
        Add(first, location);
        Add(NodeOf(RandomMesh(3), *shader));
        // Both objects must share a cell, because otherwise the place and not the change would
        // keep them apart.
        ASSERT_EQ(Packer().GetGridCellCount(), 1u);
        EXPECT_EQ(DrawnBatchEntryCounts(), merges ? Counts{ 2 } : Counts(2, 0));
        // Odd values count both objects as unpackable: 1 and 3 give 2, while 0 and 2 give 0.
        EXPECT_EQ(Packer().GetUsageStats().NbUnpackableVSpace, space % 2 * 2);
    }

    Items.clear();
    // At x = 100 both objects lie outside the grid, where even objects of one shader are not
    // merged.
    for (int i = 0; i < 2; ++i) Add(Node(), PlaceAt({ 100, 0, 0 }));
    EXPECT_EQ(DrawnBatchEntryCounts(), Counts(2, 0));
    EXPECT_EQ(Packer().GetUsageStats().PercentObjectOutside, 100);
}

TEST_F(ZoneVPacker, MergedSpritesKeepTheirAtlas)
{
    const CMwNodRef<CPlugVisualSprite> sprites = new CPlugVisualSprite;
    sprites->AddSprite({});
    sprites->SetAtlasGrid(4, 1);
    sprites->ComputeBBox();
    for (int i = 0; i < 2; ++i) {
        const CMwNodRef<CPlugTree> node = new CPlugTree;
        node->SetVisual(sprites.Get(), Shader.Get());
        Add(node);
    }
    const auto& merged = dynamic_cast<CPlugVisualSprite&>(*Packer().GetCells()[0]->Batches.at(0)->GetTree().Visual);
    // Four columns make each cell a quarter wide, so cell 1 starts at 0.25.
    EXPECT_EQ(merged.GetAtlasGridCell(1).XMin, 0.25f);
}

TEST_F(ZoneVPacker, StaysConsistentWhileItemsAreAddedAndRemoved)
{
    Shaders[2]->RenderFlags2.VertexSpace = SHmsVPackerObject::kPlaneY;
    // This light outlives the items and keeps one cell in use, which the end of the test relies
    // on.
    AddLight(new GxLightBall, kInACell);
    u32 mostBatches = 0;
    for (u32 step = 0; step < 5000 && !HasFailure(); ++step) {
        // With n items, one is removed with a chance of n in 20, so the number hovers around 10
        // and cannot pass 20. With none, an item is always added.
        if (Random() % 20 < Items.size())
            Items.erase(Items.begin() + std::ptrdiff_t(Random() % Items.size()));
        else
            AddRandomItem(step % 8 ? 12 : 80);
        CheckPacker();
        mostBatches = std::max(mostBatches, Packer().GetUsageStats().BatchCount);
    }
    // Guards against a run in which hardly anything was merged, where the checks would prove
    // little.
    EXPECT_GT(mostBatches, 5u);
    Items.clear();
    EXPECT_EQ(Packer().GetUsageStats().BatchCount + Packer().GetUsageStats().PackedVertexCount, 0u);
    ASSERT_EQ(Packer().GetCells().size(), 1u);
    EXPECT_EQ(Packer().GetCells()[0]->BallLights.size(), 1u);
}

TEST_F(ZoneVPacker, QueriesFindTheSameTreesAsAPlainLoop)
{
    Shaders[1]->VIdFlags.VIdVehicle = true;
    AddRandomScenery();
    // Maps each tree that a query should return to its box. The objects drawn by a batch all fall
    // on the batch's one tree, and those of a level of detail on their node.
    std::map<const CPlugTree*, GmBoxAligned> drawn;
    for (const CHmsCorpus* corpus : Zone.GetStaticCorpora())
        for (const SHmsVPackerObject& object : Packer().GetObjects(*corpus)) {
            // AddRandomItem makes each level a single node, so its parent is the node with the
            // levels.
            const CPlugTree* own = object.LodNode ? object.Tree->GetParent() : object.Tree.Get();
            // The box of a node with levels goes through the corpus's place, because in this
            // scenery its parent is the root, which has no place of its own.
            if (object.Batch && !object.LodNode)
                drawn[&object.Batch->GetTree()] = object.Batch->GetBox();
            else
                drawn[own] = GmBoxAligned(object.LodNode ? own->BBox : own->Visual->GetBBox())
                                 .Transform(object.LodNode ? corpus->Location : object.Location);
        }
    const auto loop = [&](auto isWanted) {
        Trees trees;
        for (const auto& [tree, box] : drawn)
            if (isWanted(const_cast<CPlugTree&>(*tree), box)) trees.insert(tree);
        return trees;
    };

    CHmsVPackerOutput output, kept;
    Packer().QueryAll(output, kNoFilter);
    EXPECT_EQ(TreesOf(output), loop([](auto&, auto&) { return true; }));
    Packer().QueryAll(output, { kVIdVehicle, kVIdVehicle });
    EXPECT_EQ(TreesOf(output), loop([&](CPlugTree& tree, auto&) {
                  return std::ranges::count(tree.GetHierarchy(), Shaders[1], &CPlugTree::Shader) > 0;
              }));

    std::set<const CPlugTree*> all;
    for (u32 i = 0; i < 200; ++i) {
        // Half diagonals must not be negative, hence Abs. Odd steps query the box and even steps
        // the cone.
        const GmBoxAligned box = { RandomPoint(Random, 70), Abs(RandomPoint(Random, 30)) };
        GmCone cone = { RandomPoint(Random, 70), RandomPoint(Random, 1), 0.9f, 60 };
        cone.Dir.Normalize();
        GmBoxAligned bounds, around;
        const Trees wanted = loop([&](auto&, const GmBoxAligned& own) {
            return i % 2 ? own.Intersects(box) : cone.IntersectsSphere(own.Center, Length(own.HalfDiag));
        });
        i % 2 ? Packer().QueryBox(true, output, box, kNoFilter, &bounds)
              : Packer().QueryCone(true, output, cone, kNoFilter, &bounds);
        i % 2 ? Packer().QueryBox(false, kept, box, kNoFilter) : Packer().QueryCone(false, kept, cone, kNoFilter);
        ASSERT_EQ(TreesOf(output), wanted) << i;
        all.insert(wanted.begin(), wanted.end());
        ASSERT_EQ(TreesOf(kept), Trees(all.begin(), all.end())) << i;
        for (const CPlugTree* tree : wanted) around.AddBox(drawn[tree]);
        EXPECT_LT(Distance(bounds, around), 1e-2f);
    }
    // Shows that the queries reached many trees, so equal results are not just empty ones.
    EXPECT_GT(all.size(), drawn.size() / 2);
}

TEST_F(ZoneVPacker, SingleNodesAreReturnedWithTheLocationOfTheirParent)
{
    const CMwNodRef<CPlugTree> node = Node();
    node->SetLocation(PlaceAt({ 1, 2, 3 }, 1));
    const CHmsItem& item = Add(node);
    CHmsVPackerOutput output;
    Packer().QueryAll(output, kNoFilter);
    // The node's own offset of (1, 2, 3) must not be in the record, which holds the place of the
    // corpus.
    EXPECT_NEARLY(output.GetRecords().at(0).Location, PlaceAt(kInACell));
    EXPECT_EQ(output.GetRecords()[0].Corpus, item.FindCorpus(&Zone));
}

// Two windmills stand at the same place. The blades of the second one are moved away, and must be found at their new
// place.
TEST_F(ZoneVPacker, NodesMovedByFunctionsAreFoundAtTheirNewPlace)
{
    CMwNodRef<CPlugTree> blades[2];
    for (auto& each : blades) {
        const CMwNodRef<CPlugTree> mast = Node();
        each = Node();
        const CMwNodRef<CPlugTree> hub = new CPlugTree;
        // The function sits on the hub, so the blade below it counts as moving while the mast is
        // packed as a fixed object.
        hub->FuncTree = new CFuncTreeRotate;
        hub->AddChild(each.Get());
        mast->AddChild(hub.Get());
        Add(mast);
    }
    CHmsVPackerOutput output;
    const auto isFound = [&](const GmVec3& place) {
        Packer().QueryBox(true, output, { place, { 3, 3, 3 } }, kNoFilter);
        return TreesOf(output).contains(blades[1].Get());
    };
    EXPECT_TRUE(isFound(kInACell));
    // The hub is moved without telling the packer; the query has to work out the blade's place
    // from the tree.
    blades[1]->GetParent()->SetLocation(PlaceAt({ 20, 0, 0 }));
    EXPECT_FALSE(isFound(kInACell));
    ASSERT_TRUE(isFound(kInACell + GmVec3{ 20, 0, 0 }));
    const auto shown = std::ranges::find(output.GetRecords(), blades[1].Get(), &CHmsVPackerOutput::SRecord::Tree);
    EXPECT_NEARLY(shown->Location.Transl, (kInACell + GmVec3{ 20, 0, 0 }));
    Packer().QueryAll(output, kNoFilter);
    EXPECT_EQ(output.GetRecords().size(), 3u) << "both masts are one mesh";
    Zone.RemoveItem(*Items.back());
    Packer().QueryAll(output, kNoFilter);
    EXPECT_FALSE(TreesOf(output).contains(blades[1].Get()));
}

TEST_F(ZoneVPacker, MovedLevelsOfDetailAreFoundAtTheirNewPlace)
{
    const CMwNodRef<CPlugTreeVisualMip> gate = new CPlugTreeVisualMip;
    // The functions sit on the levels and not on the gate, yet the gate is what queries return, so
    // it must be treated as moving.
    for (const float farZ : { 50.f, 100.f }) {
        const CMwNodRef<CPlugTree> wing = new CPlugTree;
        wing->FuncTree = new CFuncTreeTranslate;
        wing->AddChild(Node().Get());
        gate->AddLevel(wing.Get(), farZ);
    }
    const CMwNodRef<CPlugTree> root = new CPlugTree;
    root->AddChild(gate.Get());
    Add(root);
    CHmsVPackerOutput output;
    const auto isFound = [&](const GmVec3& place) {
        Packer().QueryBox(true, output, { place, { 3, 3, 3 } }, kNoFilter);
        return TreesOf(output).contains(gate.Get());
    };
    EXPECT_TRUE(isFound(kInACell));
    // The gate's own box is now out of date; the query brings it up to date because the gate's
    // parent is its fixed ancestor.
    for (const auto& wing : gate->GetLevels()) wing->SetLocation(PlaceAt({ 20, 0, 0 }));
    EXPECT_FALSE(isFound(kInACell));
    EXPECT_TRUE(isFound(kInACell + GmVec3{ 20, 0, 0 }));
}

TEST_F(ZoneVPacker, ChangingTheGridKeepsObjectsAndLights)
{
    AddRandomScenery();
    for (u32 i = 0; i < 20; ++i) AddLight(i % 2 ? new GxLightSpot : new GxLightBall, RandomPoint(Random, 70));
    const auto state = [&] {
        CheckPacker();
        // Sets and totals do not depend on how objects are spread over cells, so they must be
        // equal for each grid.
        std::set<const CPlugTree*> lodNodes;
        for (const CHmsVPackerCell* cell : Packer().GetCells())
            for (const SHmsVPackerLodNode* node : cell->LodNodes) lodNodes.insert(node->Tree.Get());
        return std::pair(lodNodes, CountLights());
    };
    const auto before = state();
    const SHmsVPackerUsageStats usage = Packer().GetUsageStats();
    ASSERT_EQ(before.second, 20u);

    Write("VPackerPowerX", u"5");
    EXPECT_EQ(Packer().GetCellCountExponents(), (GmNat3{ 5, 3, 3 }));
    EXPECT_NE(Packer().GetUsageStats().AverageObjectPerCell, usage.AverageObjectPerCell);
    EXPECT_EQ(state(), before);
    Write("VPackerPowerX", u"3");
    EXPECT_EQ(Packer().GetUsageStats().PackedVertexCount, usage.PackedVertexCount);
    EXPECT_EQ(Packer().GetUsageStats().BatchCount, usage.BatchCount);

    Packer().Build({ 3, 3, 3 });
    EXPECT_GT(Packer().GetBox().HalfDiag.x, 64);
    EXPECT_EQ(state(), before);
    Items.clear();
    Lights.clear();
    EXPECT_TRUE(Packer().GetCells().empty());
}

TEST_F(ZoneVPacker, HidingAnItemHidesAllItsParts)
{
    Add(Node());
    const CMwNodRef<CPlugTree> root = Node(), edge = Node();
    edge->SetLocation(PlaceAt({ 10, 0, 0 })); // this part of the item lies in the next cell
    root->AddChild(edge.Get());
    const CHmsItem& item = Add(root);
    for (bool isVisible : { false, true }) {
        Packer().SetSolidObjectsVisible(item, isVisible);
        const auto cells = Packer().GetCells();
        const auto& entries = cells[0]->Batches.at(0)->GetTree().Visual->SubVisuals;
        // Entry 0 belongs to the first item, which must stay visible while the other is hidden.
        EXPECT_EQ(entries[0].Words[0], 1u);
        EXPECT_EQ(entries[1].Words[0], u32(isVisible));
        EXPECT_EQ(cells.at(1)->SingleObjects.at(0)->IsVisible, isVisible);
    }
}

TEST_F(ZoneVPacker, OnlyStaticVisibleItemsArePacked)
{
    struct SCallback : CHmsItem::CCallback {
        u32 GetIndex() const override { return 0; }
        void Release() override {}
    } callback;
    CHmsItem &updated = Add(Node()), &next = Add(Node()), &hidden = Add(Node());
    updated.SetCallback(0, &callback);
    hidden.SetVIdFlags(kVIdHideAlways);
    // The zone is packed afresh; the callback makes `updated` not static and `hidden` is not
    // drawn, so only `next` remains.
    Zone.SetupVertexPacker(kSmallMapCells);
    EXPECT_FALSE(updated.Flags.IsVisionStatic);
    EXPECT_EQ(Packer().GetGridObjectCount(), 1u);
    EXPECT_TRUE(Packer().GetKey(next.GetTree()));

    next.SetVisionStatic(false);
    EXPECT_EQ(Packer().GetGridObjectCount(), 0u);
    next.SetVisionStatic(true);
    next.SetShadowTexCast(1, true);
    EXPECT_EQ(Packer().GetGridObjectCount(), 1u);

    CHmsZone other;
    other.SetupVertexPacker(kSmallMapCells);
    other.AddItem(next, PlaceAt({ -8, 8, 8 }));
    EXPECT_FALSE(other.GetVertexPacker()->GetKey(next.GetTree()) == Packer().GetKey(next.GetTree()));
    other.AddItem(updated, {});
    // The item with the callback does not become static on request, so one of the two corpora
    // counts.
    updated.SetVisionStatic(true);
    EXPECT_EQ(other.GetStaticCorpora().size(), 1u);
    // The items must go while `callback` and `other` still exist, because these locals are
    // destroyed before the fixture's members.
    Items.clear();
}

TEST_F(ZoneVPacker, ShadowCastersAndChangesAreNoted)
{
    using enum CHmsZoneVPacker::EShadowCasters;
    Add(Node());
    EXPECT_EQ(Packer().GetCells()[0]->ChangedPart, GmOctreeCell::EChangedPart::None);
    Packer().MarksChangedCells = true;
    const CMwNodRef<CHmsItem> caster = StaticItemOf(Node());
    caster->SetShadowTexCast(1, true);
    caster->SetCastShadowGroups(2);
    Zone.AddItem(*caster, PlaceAt({ 100, 0, 0 }));
    EXPECT_EQ(Packer().ShadowCasters, Some);
    EXPECT_EQ(Packer().ShadowCastersInGrid, None);
    EXPECT_NEAR(Packer().ShadowCasterBox.Center.x, 100, 1);
    EXPECT_EQ(Packer().GetOutsideCell()->ChangedPart, GmOctreeCell::EChangedPart::Whole);
}

TEST_F(ZoneVPacker, StaticLightsAreFoundUntilTheyLeave)
{
    auto* const small = new GxLightBall;
    small->SetRadius(2);
    small->Flags.IsShadowGen = false;
    CHmsLight& light = AddLight(small, kInACell);
    AddLight(new GxLightDirectional, {});
    // this large mesh lies in a coarser cell, which contains the light's cell
    Add(Node(30, 12), PlaceAt({ 16, 16, 16 }));
    // The light at x = 8 reaches 2 to x = 10. This box starts at 9 and is met; the next one starts
    // at 11 and is not.
    const GmBoxAligned near = { { 10, 8, 8 }, { 1, 1, 1 } };
    EXPECT_EQ(CountLights(near), 1u);
    EXPECT_EQ(CountLights({ { 12, 8, 8 }, { 1, 1, 1 } }), 0u);
    EXPECT_EQ(CountLights(near, 4), 0u); // 4 asks for lights that cast shadows

    light.SetUpdateType(CHmsLight::Dynamic);
    EXPECT_EQ(CountLights(), 0u);
    light.SetUpdateType(CHmsLight::Static);
    Zone.SetupVertexPacker(kSmallMapCells);
    // Written as text, the type does not take the light out of the packer, unlike SetUpdateType;
    // it is gone only after RemoveCorpusLight.
    ASSERT_EQ(light.SetMemberText("UpdateType", u"Dynamic"), kParamDone);
    EXPECT_EQ(CountLights(), 1u);
    Zone.RemoveCorpusLight(light);
    EXPECT_EQ(CountLights(), 0u);
}

TEST_F(ZoneVPacker, PickingFindsMergedAndSingleObjectsAndFinestLevels)
{
    const CMwNodRef<CPlugTree> finest = Node(30, 12);
    const CMwNodRef<CPlugTreeVisualMip> mip = new CPlugTreeVisualMip;
    mip->AddLevel(finest.Get(), 50);
    mip->AddLevel(Node().Get(), 100);
    Add(mip.Get());
    Add(Node(), PlaceAt({ 12, 8, 8 }));
    const CHmsItem& single = Add(Node(), PlaceAt({ -40, 8, 8 }));
    Zone.PreparePackerPicking();

    const auto pick = [&](const GmVec3& point) {
        std::set<std::pair<const CPlugTree*, u32>> found;
        for (GmBoxTreeBoxQuery query(Packer().PickTree, { point, { 1, 1, 1 } }); query.Next();)
            found.insert({ Packer().PickList[query.Current].Tree, Packer().PickList[query.Current].BatchEntryIndex });
        return found;
    };
    // The coarsest level is merged with the second item. As an entry from a level of detail it
    // comes last, so the item has entry 0.
    const CPlugTree* batch = &Packer().GetObjects(*Items[1]->FindCorpus(&Zone))[0].Batch->GetTree();
    EXPECT_EQ(Packer().PickList.size(), 3u);
    // The finest level is so large that it is met at x = 12 too. Trees that are not batches have
    // no entry index and give kNoPlace.
    EXPECT_EQ(pick({ 12, 8, 8 }), (decltype(pick({})){ { batch, 0 }, { finest.Get(), kNoPlace } }));
    EXPECT_EQ(pick({ -40, 8, 8 }), (decltype(pick({})){ { single.GetTree(), kNoPlace } }));
    Items.pop_back();
    // The removed item must be gone without picking being prepared again.
    EXPECT_TRUE(pick({ -40, 8, 8 }).empty());
}
