/*
 * Keeps a list of objects and merges their meshes into the mesh of one tree. The object given to
 * the constructor decides the kind of mesh and the batch's location; CanTake tells whether another
 * one fits. Add, Remove and SetShader only mark the batch as changed, and GetTree merges when the
 * mesh is not up to date. The parts of the mesh follow the order of GetEntries, so
 * UpdateVisibility can show or hide an object without a new merge.
 */
#include "hms/packer/batch.h"

#include "hms/corpus.h"
#include "hms/engine.h"
#include "hms/packer/vertex_lighting.h"
#include "plug/geometry/light_map_uvs.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "system/fid_parameters.h"

namespace {

// The mesh of a batch, merged from other visuals. Its name tells it from these, which have none.
template <class Kind> class CPackedVisual : public Kind {
public:
    explicit CPackedVisual(CPlugVisual* settings = nullptr)
    {
        // Copied first, so that the settings below are not overwritten by those of the other
        // visual.
        if (settings) this->CopyFromByArchive(*settings);
        this->SetIsGeometryStatic(true);
        this->SetIsIndexationStatic(true);
        this->m_Flags.IndexModeForRenderer = 1;
    }
    CMwId* GetIdPtr() override { return &m_Name; }

private:
    CMwId m_Name{ CHmsEngine::kPackedVisualName };
};

CPlugVisual* NewMesh(CPlugVisual& model)
{
    if (!model.IsKindOf(ClassIdOf<CPlugVisualSprite>)) return new CPackedVisual<CPlugVisualIndexedTriangles>;
    auto* const sprites = new CPackedVisual<CPlugVisualSprite>(&model);
    sprites->SecondTexCoords.clear();
    return sprites;
}

CMwNodRef<CPlugShader> LoadSplitVariant(CPlugShader& shader)
{
    CSystemFidParameters parameters;
    parameters.SetParam(CSystemFidParameters::SParam_Id(CMwId("VSplitIndex"), 1));
    const CMwNodRef<CPlugShader> variant = ReloadShaderWithParams(shader, parameters);
    // Falls back on the shader itself if there is no variant.
    return variant ? variant : &shader;
}

GmScaleOffset2 GetLightMapPlace(const CHmsCorpus& corpus, const CPlugShader& shader)
{
    if (!corpus.VisCst) return {};
    const bool isOfSurface = shader.VIdFlags.VIdLightGenP;
    const auto place = isOfSurface ? corpus.VisCst->GetLightMapTransform() : corpus.VisCst->GetAllocTransform();
    return place.value_or(GmScaleOffset2());
}

u32 GetSplitStamp(const CHmsCorpus& corpus)
{
    const u32 slot = corpus.VisCst ? corpus.VisCst->SplitIndex & 0xFF : 0;
    // For slot 5 this is 5 | 2 << 8 = 0x205.
    return slot | slot / 2 << 8;
}

} // namespace

SHmsVPackerBatch::SHmsVPackerBatch(const SHmsVPackerObject& model)
    : HasLightMapCoords(model.HasLightMapCoords), m_HasSplitIndexInVertices(model.Shader->HasGpuParam("VSplitIndex"))
{
    // Inverts a copy just to see whether it can be done, because WriteMesh needs the inverse of
    // m_Location. In other cases the batch keeps the default location.
    if (model.GetRequiredVertexSpace() == model.kPlaneY && GmIso4(model.Location).InvertAffine())
        m_Location = model.Location;
    m_Tree->Name = CMwId("HmsPackedTree");
    m_Tree->Flags.IsPickable = true;
    m_Tree->Visual = NewMesh(*model.Visual);
    SetShader(*model.Shader);
}

void SHmsVPackerBatch::SetShader(CPlugShader& shader)
{
    m_Tree->Shader = m_HasSplitIndexInVertices ? LoadSplitVariant(shader) : &shader;
    MarkChanged();
}

bool SHmsVPackerBatch::CanTake(const SHmsVPackerObject& object) const
{
    // The batch must have an object by now, as front() of an empty list is undefined.
    const SHmsVPackerObject& first = *(m_Drawn.empty() ? m_OfLodNodes : m_Drawn).front();
    return object.HasLightMapCoords == HasLightMapCoords && object.CanMergeWith(first, m_Location, m_VertexCount);
}

void SHmsVPackerBatch::Add(SHmsVPackerObject& object)
{
    (object.LodNode ? m_OfLodNodes : m_Drawn).push_back(&object);
    object.Batch = this;
    m_VertexCount += object.VertexCount;
    MarkChanged();
}

void SHmsVPackerBatch::Remove(SHmsVPackerObject& object)
{
    // LodNode must be as it was in Add, or the object stays in the other list. VertexCount must
    // not have changed either, or the total is off.
    std::erase(object.LodNode ? m_OfLodNodes : m_Drawn, &object);
    object.Batch = nullptr;
    m_VertexCount -= object.VertexCount;
    MarkChanged();
}

std::vector<SHmsVPackerObject*> SHmsVPackerBatch::GetEntries() const
{
    std::vector<SHmsVPackerObject*> entries = m_Drawn;
    entries.insert(entries.end(), m_OfLodNodes.begin(), m_OfLodNodes.end());
    return entries;
}

CPlugTree& SHmsVPackerBatch::GetTree()
{
    if (!m_IsWritten) WriteMesh();
    return *m_Tree;
}

void SHmsVPackerBatch::WriteMesh()
{
    GmIso4 toBatch = m_Location;
    toBatch.InvertAffine();
    std::vector<SPlugVisualMergeEntry> entries;
    for (const SHmsVPackerObject* object : GetEntries()) {
        SPlugVisualMergeEntry& entry = entries.emplace_back();
        entry.Visual = static_cast<CPlugVisual3D*>(object->Visual.Get());
        // Leads from the object to the world, and from there into the space of the batch.
        entry.Location.SetMult(object->Location, toBatch);
        entry.Shader = object->Shader.Get();
        entry.LightMapPlace = GetLightMapPlace(*object->Corpus, *object->Shader);
        if (m_HasSplitIndexInVertices) entry.VertexStamp = GetSplitStamp(*object->Corpus);
    }
    // If the merge fails, m_IsWritten is false: UpdateVisibility does nothing, and the next
    // GetTree tries again.
    m_IsWritten = static_cast<CPlugVisual3D&>(*m_Tree->Visual).MergeVisuals(entries);
    m_Tree->UpdateBBox();
    UpdateVisibility();
}

void SHmsVPackerBatch::UpdateVisibility()
{
    if (!m_IsWritten) return;
    SPlugSubVisual* part = m_Tree->Visual->SubVisuals.data();
    // Part n belongs to entry n, which holds only while the lists are as they were at the merge.
    for (const SHmsVPackerObject* object : GetEntries()) part++->Words[0] = object->IsVisible;
}
