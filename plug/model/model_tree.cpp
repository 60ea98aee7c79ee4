/*
 * Loads, saves and edits the nodes of an imported model's tree. The class table shows the members
 * to tools and lists the chunks: old chunks are only read and are converted to the current lists,
 * while the saved ones use the same function for both directions. Parent pointers are not in
 * files, so they are set again whenever a list of children passes through. Tools add children
 * through a check against loops, which the plain AddChild leaves out.
 */
#include "plug/model/model_tree.h"

#include "core/bits.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"

#include <algorithm>

namespace {

// Reading and writing share this code, so the order of the four calls is the order in the file.
void DoPlace(CPlugModelTree& tree, CClassicArchive& archive)
{
    tree.Id.Archive(archive);
    tree.Location.Archive(archive);
    tree.RotationPivot.Archive(archive);
    tree.ScalePivot.Archive(archive);
}

// The list may hold null entries, which have no parent to set.
void DoChilds(CPlugModelTree& tree, CClassicArchive& archive)
{
    archive.DoNodList(&tree.Childs);
    for (const CMwNodRef<CPlugModelTree>& child : tree.Childs)
        if (child) child->Parent = &tree;
}

// Reads a node of the oldest files, which has at most one mesh. With `isMeshExpected`, a node without a mesh gets a lod
// mesh all the same, whose only mesh is null.
void ReadOldTree(CPlugModelTree& tree, CClassicArchive& archive, bool isMeshExpected)
{
    DoPlace(tree, archive);
    CMwNodRef<CPlugModelMesh> mesh;
    archive.DoNodRef(&mesh);
    // Clearing first leaves one lod mesh at most, whatever the list held before.
    tree.LodMeshes.clear();
    if (mesh || isMeshExpected) tree.LodMeshes.push_back({ new CPlugModelLodMesh(mesh.Get()), {} });
    DoChilds(tree, archive);
}

void DoChildGens(CPlugModelTree& tree, CClassicArchive& archive, bool withIds)
{
    // A record takes at least 52 bytes: 48 for the twelve floats of its location and 4 for the
    // node reference.
    archive.DoCount(&tree.ChildGens, 52);
    for (SPlugModelChildGen& child : tree.ChildGens) {
        child.Location.Archive(archive);
        archive.DoNodRef(&child.GeneratorOrLight);
        if (withIds) child.Id.Archive(archive);
    }
}

// Reads a string and drops it, which moves the archive on to what follows.
void SkipString(CClassicArchive& archive)
{
    CFastString unused;
    archive.DoRawString(&unused);
}

// One column of a list of records, shown to tools as a list of its own.
template <class Row, auto Column>
constexpr SMwArrayOps ColumnOps = {
    [](const void* array) { return u32(static_cast<const CFastBuffer<Row>*>(array)->size()); },
    [](void* array, u32 index) -> void* {
        // The result points into the row itself, so it lasts only until the list changes. An index
        // past the end gives null.
        auto& rows = *static_cast<CFastBuffer<Row>*>(array);
        return index < rows.size() ? &(rows[index].*Column) : nullptr;
    },
    [](void* array, const void* value) {
        // Adding to one column appends a whole row whose other columns keep their defaults, so all
        // columns of a list stay equally long. A null value gives a row of defaults.
        Row row;
        if (value) row.*Column = *static_cast<const std::remove_reference_t<decltype(row.*Column)>*>(value);
        static_cast<CFastBuffer<Row>*>(array)->push_back(std::move(row));
        return true;
    },
    VectorOps<CFastBuffer<Row>>.Remove,
};

} // namespace

// clang-format off
#define COLUMN(name, list, column, ...)                                                                       \
    ROW(name, ParamKind<CFastBuffer<decltype(decltype(Self::list)::value_type::column)>>,                     \
        .Offset = offsetof(Self, list),                                                                       \
        .Array = &ColumnOps<decltype(Self::list)::value_type, &decltype(Self::list)::value_type::column>,     \
        .Slot = NodSlot<decltype(decltype(Self::list)::value_type::column)>                                   \
        __VA_OPT__(,) __VA_ARGS__)
// A column of nodes that tools may extend and shorten. Removing an entry removes its row, so its
// location goes with it.
#define NODE_COLUMN(name, list, column, target) \
    COLUMN(name, list, column, .Target = ClassIdOf<target>, .Access = kReadWrite | kAdd | kRemove)
// clang-format on

MW_CLASS_TABLE(CPlugModelTree) = {
    .ClassId = 0x09072000,
    .Factory = MwNew<CPlugModelTree>,
    .Members = {
        NODE(Childs, CPlugModelTree, .Access = kReadWrite | kAdd | kRemove, ADD(AddChildUnlessAncestor)),
        NODE_COLUMN(LodMeshes, LodMeshes, Nod, CPlugModelLodMesh),
        COLUMN(LodMeshesLocs, LodMeshes, Location),
        NODE_COLUMN(Surfaces, Surfaces, Nod, CPlugModelMesh),
        COLUMN(SurfaceLocs, Surfaces, Location),
        FIELD(RotationPivot),
        FIELD(ScalePivot),
        FIELD(Location),
        NODE_COLUMN(ChildGens, ChildGens, GeneratorOrLight, CMwNod),
        COLUMN(ChildGensLocs, ChildGens, Location),
        COLUMN(ChildGensIds, ChildGens, Id),
        BITS(OptimIsKeepTree, Flags),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& tree, CClassicArchive& archive) { ReadOldTree(tree, archive, false); }},
        {0x001, kReadOnly, [](Self&, CClassicArchive& archive) { SkipString(archive); }},
        {0x002, kReadOnly, [](Self& tree, CClassicArchive& archive) {
            ReadOldTree(tree, archive, false);
            // The float is not kept, but its bytes must be passed over to reach the next chunk.
            archive.SkipData(sizeof(float));
        }},
        {0x003, kReadOnly, [](Self&, CClassicArchive& archive) { SkipString(archive); }},
        {0x004, kReadOnly, [](Self& tree, CClassicArchive& archive) { ReadOldTree(tree, archive, true); }},
        {0x005, kReadOnly, [](Self& tree, CClassicArchive& archive) {
            DoPlace(tree, archive);
            // This chunk brings its own levels, so the node gets exactly one lod mesh, placed at
            // the default location, and the levels read next go into it.
            tree.LodMeshes.assign(1, { new CPlugModelLodMesh, {} });
            tree.LodMeshes[0].Nod->Levels = ReadOldLodLevels(archive);
            DoChilds(tree, archive);
        }},
        {0x006, kSaved, [](Self& tree, CClassicArchive& archive) {
            DoPlace(tree, archive);
            DoPlacedList(&tree.LodMeshes, archive);
            DoChilds(tree, archive);
        }},
        {0x007, kReadOnly, [](Self& tree, CClassicArchive& archive) { DoChildGens(tree, archive, false); }},
        {0x008, kSaved, [](Self& tree, CClassicArchive& archive) { DoPlacedList(&tree.Surfaces, archive); }},
        {0x009, kReadOnly, [](Self& tree, CClassicArchive& archive) { DoBits(archive, &tree.Flags); }},
        {0x00A, kSaved, [](Self& tree, CClassicArchive& archive) { DoBits(archive, &tree.Flags); }},
        {0x00B, kSaved, [](Self& tree, CClassicArchive& archive) { archive.DoNodList(&tree.AuxNods); }},
        {0x00C, kSaved, [](Self& tree, CClassicArchive& archive) { DoChildGens(tree, archive, true); }},
    },
};

// Does not look for loops and does not take the child out of another parent's list. The child's
// Parent then names this node only.
void CPlugModelTree::AddChild(CPlugModelTree* child)
{
    if (!child) return;
    child->Parent = this;
    Childs.push_back(child);
}

// Collects everything below `child` and gives up if this node is among it. If root holds a node
// and root is to be added to that node, the list becomes root, node, and the second entry ends the
// search. Listing each node once makes the search end even if a loop exists already. The loop
// counts by index because the list grows while it runs.
void CPlugModelTree::AddChildUnlessAncestor(CPlugModelTree* child)
{
    std::vector<const CPlugModelTree*> inside = { child }; // `child` and all nodes below it, each once
    for (size_t i = 0; i < inside.size(); ++i) {
        if (!inside[i]) continue;
        if (inside[i] == this) return;
        for (const auto& below : inside[i]->Childs)
            if (!std::ranges::count(inside, below.Get())) inside.push_back(below.Get());
    }
    AddChild(child);
}

GmIso4 CPlugModelTree::GetGlobalLocation() const
{
    // Goes from the node up to the root, putting each ancestor's location to the left of the
    // product so far. A node without a parent gives its own location.
    GmIso4 location = Location;
    for (const CPlugModelTree* ancestor = Parent; ancestor; ancestor = ancestor->Parent)
        location.MultLeft(ancestor->Location);
    return location;
}

CPlugModelTree* SPlugModelTreeIterator::Next()
{
    if (Pending.empty()) return nullptr;
    CPlugModelTree* const node = Pending.back();
    Pending.pop_back();
    // The last child goes in first, so the first child lies on top. For a root with a and b, where
    // a holds a1, the order is root, a, a1, b. The children are taken before the node is returned,
    // so later changes to its Childs do not alter the walk. Pending holds plain pointers, so the
    // waiting nodes must stay alive.
    for (auto child = node->Childs.rbegin(); child != node->Childs.rend(); ++child) Pending.push_back(child->Get());
    return node;
}
