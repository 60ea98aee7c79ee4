/*
 * Edits the vertices of visuals in space, which are either the visual's own records with separate
 * tangent lists, or vertex streams. FindData hides the difference by giving address, stride and
 * count for a usage, and most edits loop over what it finds. Blend shapes belong to one visual at
 * a time and go through the same renumbering and transformations as its vertices. Methods that
 * change existing vertices finish with MarkChanged.
 */
#include "plug/geometry/visuals/visual_3d.h"

#include "core/archive.h"
#include "plug/geometry/visuals/blend_shapes.h"
#include "plug/geometry/visuals/rest_shape.h"
#include "plug/geometry/visuals/vertex_stream.h"
#include "plug/shading/shader_generic.h"

#include <algorithm>
#include <cstring>

MW_CLASS_TABLE(CPlugVisual3D) = {
    .ClassId = 0x0902C000,
    .Members = {
        VALUE(bool, UseTgtU, GET(UseTgtU), SET(SetUseTgtU)),
        VALUE(bool, UseTgtV, GET(UseTgtV), SET(SetUseTgtV)),
        NODE(BlendShapes, CPlugBlendShapes, SET(SetBlendShapes)),
        ACTION(NegNormals),
        ACTION(ComputeFaceCull),
        ACTION(ComputeOccBox),
    },
    .Chunks = {
        {0x000, kReadOnly},
        {0x001, kReadOnly, [](Self& visual, CClassicArchive& archive) {
            visual.ReadOldVertices(archive, { &visual.m_TangentsU });
        }},
        {0x002, kSaved, [](Self& visual, CClassicArchive& archive) {
            // This runs for both reading and writing. SetBlendShapes silently refuses shapes that
            // another visual owns, so the comparison afterwards is what detects them. When
            // writing, it sets the same shapes again, which changes nothing.
            CMwNodRef<CPlugBlendShapes> shapes = visual.BlendShapes;
            archive.DoNodRef(&shapes);
            visual.SetBlendShapes(shapes.Get());
            if (visual.BlendShapes.Get() != shapes.Get()) archive.ThrowCorrupted("Two visuals share their blend shapes");
        }},
        {0x003, kReadOnly, [](Self& visual, CClassicArchive& archive) {
            visual.ReadOldVertices(archive, { &visual.m_TangentsU, &visual.m_TangentsV });
        }},
        {0x004, kSaved, [](Self& visual, CClassicArchive& archive) { visual.ArchiveVertices(archive); }},
    },
};

// The triangle tree is not copied, so the copy starts without one. Blend shapes can have only one
// owner, so the copy gets its own duplicate instead of a second reference.
CPlugVisual3D::CPlugVisual3D(const CPlugVisual3D& source)
    : CPlugVisual(source), m_Vertices(source.m_Vertices), m_TangentsU(source.m_TangentsU),
      m_TangentsV(source.m_TangentsV), m_FaceCull(source.m_FaceCull)
{
    CPlugRestShape::Restore(source, *this);
    if (source.BlendShapes) SetBlendShapes(new CPlugBlendShapes(*source.BlendShapes));
}

CPlugVisual3D::~CPlugVisual3D()
{
    // The shapes may outlive this visual through other references, so their pointer to the owner
    // must be cleared.
    SetBlendShapes(nullptr);
    DropTriangleTree();
}

void CPlugVisual3D::SetVertexArray(CFastBuffer<SPlugVisual3DVertex> vertices)
{
    // Brings the other lists, such as tangents and texture coordinates, to the new count. The size
    // has to be read before the vertices are moved away.
    ResizeVertexArrays(u32(vertices.size()));
    m_Vertices = std::move(vertices);
    MarkChanged();
}

void CPlugVisual3D::FillVertexColor(const GmVec4& color)
{
    // Colours can be four floats or one packed word, and each loop serves one of these forms.
    for (GmVec4& value : FindVertexData<GmVec4>(EPlugVertexUsage::Color0)) value = color;
    for (u32& word : FindVertexData<u32>(EPlugVertexUsage::Color0)) word = PackColor(color);
    MarkChanged();
}

void CPlugVisual3D::ResizeVertexArrays(u32 count)
{
    // `width` is the number of list elements for each vertex. Empty tangent lists are not visited,
    // so resizing does not create tangents.
    ForEachVertexList([&](auto& list, u32 width) { list.resize(size_t(count) * width); });
}

void CPlugVisual3D::RemapVertices(std::span<const u32> sources)
{
    const auto remap = [&](auto& list, u32 width) {
        // The old list is taken out first because sources may repeat or go backwards: { 2, 0, 2 }
        // makes three vertices from the old 2, 0 and 2. With width 2, source 2 copies elements 4
        // and 5. Each source must be below the old count.
        const auto old = std::exchange(list, {});
        list.reserve(sources.size() * width);
        for (u32 source : sources)
            list.insert(list.end(), &old[size_t(source) * width], &old[size_t(source) * width] + width);
    };
    for (const auto& stream : VertexStreams) stream->RemapVertices(sources);
    if (VertexStreams.empty()) ForEachVertexList(remap);
    if (BlendShapes) BlendShapes->RemapVertices(sources);
    MarkChanged();
}

void CPlugVisual3D::CopyTexCoordsFrom(CPlugVisual3D& sourceOfWholeVertices, std::span<const u16> targets)
{
    // The old layers go before the resize, and the new ones are added after it, when the vertex
    // count is already right.
    m_TexCoordLayers.clear();
    ResizeVertexArrays(sourceOfWholeVertices.GetOwnVertexCount());
    for (const SPlugTexCoordLayer& layer : sourceOfWholeVertices.m_TexCoordLayers) AddTexCoordLayer(layer.Format);
    // FindData finds no tangents in an empty list, so these need their size before the loop.
    // Resizing them later would also invalidate the pointers it returned.
    m_TangentsU.resize(sourceOfWholeVertices.m_TangentsU.size());
    m_TangentsV.resize(sourceOfWholeVertices.m_TangentsV.size());
    for (u32 usage = 0; usage < u32(EPlugVertexUsage::Count); ++usage) {
        const SPlugVertexData from = sourceOfWholeVertices.FindData(EPlugVertexUsage(usage)),
                              to = FindData(EPlugVertexUsage(usage));
        for (u32 i = 0; i < std::min(from.Count, to.Count); ++i) {
            // Vertices to be left out get the index `to.Count`, which fails the test below. With
            // targets { 1, 0xFFFF, 0 }, vertex 0 goes to 1, vertex 1 is dropped and vertex 2 goes
            // to 0. Unless `targets` is empty, it needs an entry for each vertex copied.
            const u32 target = targets.empty() ? i : targets[i] == 0xFFFF ? to.Count : targets[i];
            if (target < to.Count)
                std::memcpy(to.Data + size_t(target) * to.Stride, from.Data + size_t(i) * from.Stride, to.ElementSize);
        }
    }
    MarkChanged();
}

std::span<const SPlugVisual3DVertex> CPlugVisual3D::NextVertexBlock(s32* cursor) const
{
    *cursor = -1;
    // All vertices form a single block here, so the cursor reports the end at once, even if there
    // are none.
    return m_Vertices;
}

void CPlugVisual3D::CopyVerticesTo(SPlugVisual3DVertex* vertices) const
{
    // Each copy returns where the next block must go, so overrides with several blocks work too.
    // `vertices` needs room for all of them.
    for (s32 cursor = 0; cursor >= 0;) vertices = std::ranges::copy(NextVertexBlock(&cursor), vertices).out;
}

void CPlugVisual3D::ShowVertexColors(CPlugShader* shader)
{
    if (auto* const generic = NodAs<CPlugShaderGeneric>(shader)) generic->SetVertexColorLighting(false, false);
}

SPlugVertexData CPlugVisual3D::FindData(EPlugVertexUsage usage)
{
    const auto inRecords = [&](auto& value) -> SPlugVertexData {
        // `value` is a field of the first record, and the stride leads to the same field in the
        // next. Colour begins at byte 24, so that of vertex 2 is at 24 + 2 * 40 = 104.
        return { reinterpret_cast<u8*>(&value), sizeof value, sizeof(SPlugVisual3DVertex), GetOwnVertexCount() };
    };
    const auto inList = [](CFastBuffer<GmVec3>& list) -> SPlugVertexData {
        if (list.empty()) return {};
        return { reinterpret_cast<u8*>(list.data()), sizeof(GmVec3), sizeof(GmVec3), u32(list.size()) };
    };
    // The records must not be empty, since the cases below take addresses in element 0. Other
    // usages, and visuals with streams, go to the base class.
    if (VertexStreams.empty() && !m_Vertices.empty()) switch (usage) {
        case EPlugVertexUsage::Position:
            return inRecords(m_Vertices[0].Pos);
        case EPlugVertexUsage::Normal:
            return inRecords(m_Vertices[0].Normal);
        case EPlugVertexUsage::Color0:
            return inRecords(m_Vertices[0].Color);
        case EPlugVertexUsage::TangentU:
            return inList(m_TangentsU);
        case EPlugVertexUsage::TangentV:
            return inList(m_TangentsV);
        default:
            break;
        }
    return CPlugVisual::FindData(usage);
}

u32 CPlugVisual3D::GetVertexFormat() const
{
    u32 format = CPlugVisual::GetVertexFormat();
    // Hidden tangents stay in memory but are left out of the format.
    if (!VertexStreams.empty() || m_Flags.HidesTangents) return format;
    if (!m_TangentsU.empty()) format |= VertexFormatBit(EPlugVertexUsage::TangentU);
    if (!m_TangentsV.empty()) format |= VertexFormatBit(EPlugVertexUsage::TangentV);
    return format;
}

u32 CPlugVisual3D::GetVertexSizeBytes() const
{
    u32 size = CPlugVisual::GetVertexSizeBytes();
    if (!VertexStreams.empty()) return size;
    // Counts tangents even when the format hides them. Both lists and the record add 12 + 12 + 40
    // = 64 bytes to the base size.
    for (const CFastBuffer<GmVec3>* tangents : { &m_TangentsU, &m_TangentsV })
        if (!tangents->empty()) size += sizeof(GmVec3);
    return size + u32(sizeof(SPlugVisual3DVertex));
}

void CPlugVisual3D::NegNormals()
{
    for (GmVec3& normal : FindVertexData<GmVec3>(EPlugVertexUsage::Normal)) normal = -normal;
    if (BlendShapes) BlendShapes->NegNormals();
    MarkChanged();
}

void CPlugVisual3D::TransformVertices(const GmIso4& place)
{
    for (GmVec3& position : FindVertexData<GmVec3>(EPlugVertexUsage::Position)) position.MultIso4(place);
    // As `place` neither scales nor shears, normals can use the same matrix as tangents, and
    // lengths stay as they are.
    for (auto usage : { EPlugVertexUsage::Normal, EPlugVertexUsage::TangentU, EPlugVertexUsage::TangentV })
        for (GmVec3& direction : FindVertexData<GmVec3>(usage)) direction.MultMat3(place);
    if (BlendShapes) BlendShapes->TransformRigid(place);
    MarkChanged();
}

void CPlugVisual3D::TransformByLocation(const GmIso4& matrix)
{
    // Mirroring turns the triangles inside out, so Inverse turns them back. The normals already point outwards:
    // NegNormals undoes what Inverse does to them. Strips cannot be turned back, so their normals then point inwards.
    if (matrix.IsMirroring()) {
        Inverse();
        NegNormals();
    }
    // Uneven scaling would tilt normals off the surface if they used the matrix of the positions.
    // If x is doubled, the surface direction (1, -1, 0) becomes (2, -1, 0), and its normal (1, 1,
    // 0) must become a multiple of (1, 2, 0). Tangents lie in the surface, so they use `matrix`
    // itself.
    const GmMat3 forNormals = GmMat3().SetForNormals(matrix);
    for (GmVec3& position : FindVertexData<GmVec3>(EPlugVertexUsage::Position)) position.MultIso4(matrix);
    for (GmVec3& normal : FindVertexData<GmVec3>(EPlugVertexUsage::Normal)) normal.MultMat3(forNormals).Normalize();
    for (auto usage : { EPlugVertexUsage::TangentU, EPlugVertexUsage::TangentV })
        for (GmVec3& tangent : FindVertexData<GmVec3>(usage)) tangent.MultMat3(matrix).Normalize();
    if (BlendShapes) BlendShapes->TransformByMatrix(matrix);
    MarkChanged();
}

void CPlugVisual3D::SetBlendShapes(CPlugBlendShapes* shapes)
{
    if (shapes && shapes->m_Owner && shapes->m_Owner != this) return;
    // The old owner is cleared before the new one is set, so passing the current shapes again
    // leaves them owned. The reference changes last, because that may free the old shapes. Null
    // only detaches.
    if (BlendShapes) BlendShapes->m_Owner = nullptr;
    if (shapes) shapes->m_Owner = this;
    BlendShapes = shapes;
}

CPlugBlendShapes* CPlugVisual3D::GetBlendShapes() const { return BlendShapes.Get(); }

void CPlugVisual3D::AddTexCoordLayersForShader(const CPlugShader& shader)
{
    const u32 wanted = shader.GetVertexRequirements(), missing = wanted & ~GetVertexFormat();
    if (!VertexStreams.empty()) return;
    // Adds layers in sequence until the shader does not want the next one: a visual with one layer
    // gets a second if layer 1 is wanted.
    while (GetTexCoordLayerCount() < kMaxTexCoordLayers &&
           VertexElementSize(wanted, TexCoordUsage(GetTexCoordLayerCount())))
        AddTransformedTexCoordLayer(1, 1, 0, 0);
    if (missing & VertexFormatBit(EPlugVertexUsage::Normal)) SetUseVertexNormal(true);
    if (missing & VertexFormatBit(EPlugVertexUsage::Color0)) SetUseVertexColor(true);
    const u32 tangentU = VertexFormatBit(EPlugVertexUsage::TangentU),
              tangentV = VertexFormatBit(EPlugVertexUsage::TangentV);
    // ComputeTangents replaces both lists, so it is told what is wanted, not what is missing.
    // Otherwise, adding V alone would remove a U that the shader also needs. It comes last because
    // it reads layer 0, which may have just been added.
    if (missing & (tangentU | tangentV)) ComputeTangents(0, wanted & tangentU, wanted & tangentV);
}
