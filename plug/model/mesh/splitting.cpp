#include "plug/model/mesh/splitting.h"

#include "plug/model/mesh/materials.h"
#include "plug/model/model_mesh.h"

#include <algorithm>

namespace {

// Numbers things in the order of their first use.
class CNumbering {
public:
    explicit CNumbering(size_t count) : m_Numbers(count, kNone) {}

    static constexpr u32 kNone = 0xFFFFFFFF;

    u32 Add(u32 thing)
    {
        if (m_Numbers[thing] == kNone) {
            m_Numbers[thing] = u32(m_Things.size());
            m_Things.push_back(thing);
        }
        return m_Numbers[thing];
    }
    u32 operator[](u32 thing) const { return m_Numbers[thing]; } // kNone for a thing that was not used
    const std::vector<u32>& GetThings() const { return m_Things; }
    void Clear()
    {
        for (const u32 thing : m_Things) m_Numbers[thing] = kNone;
        m_Things.clear();
    }

private:
    std::vector<u32> m_Numbers, m_Things;
};

template <class Do> void ForCorners(const CPlugModelMesh& mesh, u32 polygon, Do call)
{
    const auto poly = mesh.GetPoly(polygon);
    for (u32 corner = poly.First; corner < poly.End; ++corner) call(poly.Lists.VertexIndices[corner]);
}

// A shape moves those of its vertices that the part has.
SPlugModelMeshBlendShape ExtractBlendShape(const SPlugModelMeshBlendShape& shape, const CNumbering& vertices)
{
    SPlugModelMeshBlendShape part{ shape.Name, {}, {} };
    for (const SPlugModelMeshBlendTarget& target : shape.Targets) part.Targets.push_back({ target.Weight, {} });
    for (u32 i = 0; i < shape.VertexIndices.size(); ++i) {
        const u32 vertex = vertices[shape.VertexIndices[i]];
        if (vertex == CNumbering::kNone) continue;
        part.VertexIndices.push_back(vertex);
        for (u32 j = 0; j < part.Targets.size(); ++j)
            part.Targets[j].Positions.push_back(shape.Targets[j].Positions[i]);
    }
    return part;
}

} // namespace

CMeshList ExtractSubMeshes(const CPlugModelMesh& mesh, std::span<const SMeshSelection> selections)
{
    CMeshList parts;
    CNumbering vertices(mesh.GetVertexCount());
    for (const SMeshSelection& selection : selections) {
        const CMwNodRef<CPlugModelMesh>& part = parts.emplace_back(new CPlugModelMesh);
        part->SetFormat(mesh);
        part->AddPolygons(mesh, selection.Polygons);
        part->AddSprites(mesh, selection.Sprites);
        for (const u32 line : selection.Lines) {
            part->Lines.push_back(mesh.Lines[line]);
            part->LineColors.push_back(mesh.LineColors[line]);
        }

        vertices.Clear();
        for (const u32 polygon : selection.Polygons)
            ForCorners(mesh, polygon, [&](u32 vertex) { vertices.Add(vertex); });
        part->ForVertexIndices([&](u32& vertex) { vertex = vertices.Add(vertex); });
        part->SetVertices(mesh, vertices.GetThings());
        if (mesh.VertexInfluenceCount) part->InfluenceIds = mesh.InfluenceIds;
        part->BlendShapesId = mesh.BlendShapesId;
        for (const SPlugModelMeshBlendShape& shape : mesh.BlendShapes)
            part->BlendShapes.push_back(ExtractBlendShape(shape, vertices));

        SetUsedMaterials(*part, mesh.Materials);
    }
    return parts;
}

CMeshList SplitMeshByMaterial(CPlugModelMesh& mesh)
{
    const u32 slotCount = u32(mesh.Materials.size());
    if (slotCount <= 1) return { &mesh };

    std::vector<SMeshSelection> selections(slotCount + 1);
    const auto selectionOf = [&](const std::vector<u32>& materials, bool isUsed, u32 i) -> SMeshSelection& {
        return selections[isUsed ? std::min(materials[i], slotCount) : slotCount];
    };
    for (u32 i = 0; i < mesh.GetPolyCount(); ++i)
        selectionOf(mesh.PolyMaterialIndices, mesh.PolyFormat.IsMaterialIndex, i).Polygons.push_back(i);
    for (u32 i = 0; i < mesh.SpriteVertexIndices.size(); ++i)
        selectionOf(mesh.SpriteMaterialIndices, mesh.SpriteFormat.Flags.SpriteIsMaterialIndex, i).Sprites.push_back(i);
    for (u32 i = 0; i < mesh.Lines.size(); ++i) selections[0].Lines.push_back(i);
    if (selections.back().Polygons.empty() && selections.back().Sprites.empty()) selections.pop_back();
    return ExtractSubMeshes(mesh, selections);
}

CMeshList SplitMeshByVertexLimit(CPlugModelMesh& mesh, u32 limit)
{
    if (mesh.GetVertexCount() < limit) return { &mesh };

    // A visual shows polygons, sprites or lines: each kind goes into meshes of its own.
    std::vector<SMeshSelection> selections;
    CNumbering vertices(mesh.GetVertexCount());
    const auto select = [&](std::vector<u32> SMeshSelection::*list, size_t count, auto forVertices) {
        vertices.Clear();
        for (u32 i = 0; i < count; ++i) {
            const auto add = [&](u32 vertex) { vertices.Add(vertex); };
            forVertices(i, add);
            if (i == 0 || vertices.GetThings().size() >= limit) {
                const bool isAlone = i && (selections.back().*list).empty();
                if (!isAlone) selections.emplace_back();
                vertices.Clear();
                forVertices(i, add);
            }
            (selections.back().*list).push_back(i);
        }
    };
    select(&SMeshSelection::Polygons, mesh.GetPolyCount(), [&](u32 i, auto add) { ForCorners(mesh, i, add); });
    select(&SMeshSelection::Sprites, mesh.SpriteVertexIndices.size(),
           [&](u32 i, auto add) { add(mesh.SpriteVertexIndices[i]); });
    select(&SMeshSelection::Lines, mesh.Lines.size(), [&](u32 i, auto add) {
        add(mesh.Lines[i].Vertex0);
        add(mesh.Lines[i].Vertex1);
    });
    return ExtractSubMeshes(mesh, selections);
}
