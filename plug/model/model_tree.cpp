#include "plug/model/model_tree.h"

#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"
#include "plug/model/tree_generator.h"

namespace {

// One column of a list of records, shown to tools as a list of its own.
template <class Row, auto Column>
constexpr SMwArrayOps ColumnOps = {
    [](const void* array) { return u32(static_cast<const CFastBuffer<Row>*>(array)->size()); },
    [](void* array, u32 index) -> void* {
        auto& rows = *static_cast<CFastBuffer<Row>*>(array);
        return index < rows.size() ? &(rows[index].*Column) : nullptr;
    },
    [](void* array, const void* value) {
        Row row;
        row.*Column = *static_cast<const std::remove_reference_t<decltype(row.*Column)>*>(value);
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
        .Array = &ColumnOps<decltype(Self::list)::value_type, &decltype(Self::list)::value_type::column>      \
        __VA_OPT__(,) __VA_ARGS__)
#define NODE_COLUMN(name, list, column, target) \
    COLUMN(name, list, column, .Target = ClassIdOf<target>, .Access = kReadWrite | kAdd | kRemove)
// clang-format on

MW_CLASS_TABLE(CPlugModelTree) = {
    .ClassId = 0x09072000,
    .Factory = MwNew<CPlugModelTree>,
    .Members = {
        NODE(Childs, CPlugModelTree, .Access = kReadWrite | kAdd | kRemove, ADD(AddChild)),
        NODE_COLUMN(LodMeshes, LodMeshes, Nod, CPlugModelLodMesh),
        COLUMN(LodMeshesLocs, LodMeshes, Location),
        NODE_COLUMN(Surfaces, Surfaces, Nod, CPlugModelMesh),
        COLUMN(SurfaceLocs, Surfaces, Location),
        FIELD(RotationPivot),
        FIELD(ScalePivot),
        FIELD(Location),
        NODE_COLUMN(ChildGens, ChildGens, Generator, CPlugTreeGenerator),
        COLUMN(ChildGensLocs, ChildGens, Location),
        COLUMN(ChildGensIds, ChildGens, Id),
        VALUE(bool, OptimIsKeepTree, GET(IsKeepTree), SET(SetIsKeepTree)),
    },
};

void CPlugModelTree::AddChild(CPlugModelTree* child)
{
    if (!child) return;
    child->Parent = this;
    Childs.push_back(child);
}

CPlugModelTree* SPlugModelTreeIterator::Next()
{
    if (Pending.empty()) return nullptr;
    CPlugModelTree* const node = Pending.back();
    Pending.pop_back();
    for (auto child = node->Childs.rbegin(); child != node->Childs.rend(); ++child) Pending.push_back(child->Get());
    return node;
}
