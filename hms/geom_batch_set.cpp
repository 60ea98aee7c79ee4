/*
 * Merges instances of models into one mesh per model and material, all under a single item.
 * AddModel makes a hidden tree for a model, with a child for each material. For each frame,
 * ResetGeometry empties the meshes, AppendInstance copies transformed vertices into them, and
 * HideEmptyBatches shows the trees that got an instance. RemoveModel drops a tree once it has been
 * called as often as AddModel.
 */
#include "hms/geom_batch_set.h"

#include "hms/item.h"
#include "plug/geometry/solid2_model.h"
#include "plug/geometry/visuals/vertex_stream.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/shading/material.h"

using enum EPlugVertexUsage;

namespace {

CPlugTree* NewTree()
{
    auto* const tree = new CPlugTree;
    // No code keeps the tree's box up to date, so visibility must not depend on it.
    tree->Flags.TestBBoxVisibility = false;
    return tree;
}

CPlugVisual* NewMesh()
{
    auto* const mesh = new CPlugVisualIndexedTriangles;
    // The format must match SVertex in Append, which writes the stream as an array of that type.
    const u32 format =
        VertexFormatBit(Position) | VertexFormatBit(Normal) | VertexFormatBit(Color0) | VertexFormatBit(TexCoord0);
    mesh->VertexStreams.emplace_back(new CPlugVertexStream)->SetFormat(format, 0);
    return mesh;
}

// Valid only for the children that AddModel makes, whose visuals come from NewMesh.
CPlugVisualIndexed& MeshOf(const CPlugTree& tree) { return static_cast<CPlugVisualIndexed&>(*tree.Visual); }

bool Fits(const CPlugSolid2Model& model, s32 material, const CPlugVisual& mesh)
{
    constexpr u64 kMaxVertices = 0x10000; // indices of 16 bits reach no more vertices
    // Sums up what the whole instance adds for this material: with 65000 vertices present, 500
    // more fit and 600 more do not.
    u64 count = mesh.GetVertexCount();
    for (const CPlugSolid2Model::SShadedGeom& geom : model.ShadedGeoms) {
        const CPlugVisual& source = *geom.Visual;
        if (geom.MaterialIndex != material || source.GetVertexCount() == 0) continue;
        count += source.GetVertexCount();
        if (!source.FindVertexData<GmVec3>(Position) || !source.FindVertexData<GmVec3>(Normal) ||
            !source.FindVertexData<GmVec2>(TexCoord0))
            return false;
    }
    return count <= kMaxVertices;
}

void Append(CPlugVisualIndexed& mesh, const CPlugVisual& source, const GmIso4& location, u32 color)
{
    struct SVertex { // a vertex, as the stream of the mesh holds it
        GmVec3 Position, Normal;
        u32 Color;
        GmVec2 Uv;
    };
    // Taken before the insertion, this offsets the new indices: with 100 vertices present, index 2
    // becomes 102. The check in Fits keeps the sum within 16 bits.
    const u32 first = mesh.GetVertexCount();
    const auto positions = source.FindVertexData<GmVec3>(Position), normals = source.FindVertexData<GmVec3>(Normal);
    const auto uvs = source.FindVertexData<GmVec2>(TexCoord0);
    CPlugVertexStream& stream = *mesh.VertexStreams[0];
    stream.InsertVertices(first, positions.Count);
    // The pointer must be taken after InsertVertices, which changes the storage.
    auto* const rows = reinterpret_cast<SVertex*>(stream.FindVertexData(Position).Data);
    // For normals MultMat3 leaves out the translation, which must not affect a direction.
    for (u32 i = 0; i < positions.Count; ++i)
        rows[first + i] = { GmVec3(positions[i]).MultIso4(location), GmVec3(normals[i]).MultMat3(location), color,
                            uvs[i] };

    std::vector<u16> room;
    for (u16 index : source.GetTriangles(room)) mesh.GetIndices().push_back(u16(first + index));
    mesh.MarkChanged();
    mesh.MarkIndexationChanged();
}

} // namespace

SHmsGeomBatchSet::SHmsGeomBatchSet() : Corpus(new CHmsCorpus), Item(new CHmsItem)
{
    Item->SetSolid(new CPlugSolid);
    Item->GetSolid()->SetTree(NewTree());
}

// The returned pointer holds only until m_Entries grows or an entry is erased.
SHmsGeomBatchSet::SHmsGeomBatch* SHmsGeomBatchSet::Find(const CPlugSolid2Model& model)
{
    for (SHmsGeomBatch& entry : m_Entries)
        if (entry.Model.Get() == &model) return &entry;
    return nullptr;
}

CPlugTree& SHmsGeomBatchSet::AddModel(CPlugSolid2Model& model)
{
    SHmsGeomBatch* entry = Find(model);
    if (!entry) {
        entry = &m_Entries.emplace_back(SHmsGeomBatch{ &model, NewTree() });
        // The children follow the order of the materials, so a child's index is the MaterialIndex
        // that AppendInstance looks up.
        for (const CMwNodRef<CPlugMaterial>& material : model.Materials) {
            CPlugTree* const child = NewTree();
            child->SetVisual(NewMesh(), nullptr, material.Get());
            entry->Tree->AddChild(child);
        }
        entry->Tree->Flags.IsVisible = false;
        Item->GetSolid()->AddChildTree(entry->Tree.Get());
    }
    ++entry->RefCount;
    return *entry->Tree;
}

void SHmsGeomBatchSet::RemoveModel(const CPlugSolid2Model& model)
{
    SHmsGeomBatch* const entry = Find(model);
    if (!entry || --entry->RefCount > 0) return;
    // This must come before the erase, which takes away the entry and its reference to the tree.
    Item->GetTree()->DeleteChild(entry->Tree.Get());
    m_Entries.erase(m_Entries.begin() + (entry - m_Entries.data()));
}

// The meshes keep their memory for the next frame.
void SHmsGeomBatchSet::ResetGeometry()
{
    for (SHmsGeomBatch& entry : m_Entries) {
        entry.InstanceCount = 0;
        for (const CMwNodRef<CPlugTree>& child : entry.Tree->GetChilds()) {
            CPlugVisualIndexed& mesh = MeshOf(*child);
            mesh.VertexStreams[0]->RemoveVertices(0, mesh.GetVertexCount());
            mesh.GetIndices().clear();
            mesh.MarkIndexationChanged();
        }
    }
}

bool SHmsGeomBatchSet::AppendInstance(const CPlugSolid2Model& model, const GmIso4& location, const GmVec4& color)
{
    SHmsGeomBatch* const entry = Find(model);
    if (!entry) return false;
    const auto& children = entry->Tree->GetChilds();
    // All materials are checked before anything is copied, so a refused instance leaves no part
    // behind.
    for (size_t material = 0; material < children.size(); ++material)
        if (!Fits(model, s32(material), MeshOf(*children[material]))) return false;
    // A MaterialIndex of -1 becomes a huge size_t and fails the bound, so that geometry is
    // skipped.
    for (const CPlugSolid2Model::SShadedGeom& geom : model.ShadedGeoms)
        if (const size_t material = size_t(geom.MaterialIndex); material < children.size())
            Append(MeshOf(*children[material]), *geom.Visual, location, PackColor(color));
    ++entry->InstanceCount;
    return true;
}

void SHmsGeomBatchSet::HideEmptyBatches()
{
    // This has to run after the last AppendInstance of a frame, since a new tree stays hidden
    // until then.
    for (const SHmsGeomBatch& entry : m_Entries) entry.Tree->Flags.IsVisible = entry.InstanceCount != 0;
}
