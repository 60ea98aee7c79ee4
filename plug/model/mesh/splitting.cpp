#include "plug/model/mesh/splitting.h"

#include "plug/model/mesh/materials.h"
#include "plug/model/model_mesh.h"

#include <algorithm>

CMeshSplitter::CMeshSplitter(const CPlugModelMesh& mesh) : m_Mesh(mesh), m_Numbers(mesh.GetVertexCount(), kUnused) {}

u32 CMeshSplitter::Use(u32 vertex)
{
    u32& number = m_Numbers[vertex];
    if (number == kUnused) {
        number = u32(m_Used.size());
        m_Used.push_back(vertex);
    }
    return number;
}

void CMeshSplitter::ForgetUses()
{
    for (const u32 vertex : m_Used) m_Numbers[vertex] = kUnused;
    m_Used.clear();
}

std::vector<SMeshSelection> CMeshSplitter::SelectByMaterial() const
{
    const u32 slotCount = u32(m_Mesh.Materials.size());
    std::vector<SMeshSelection> selections(slotCount + 1);
    const auto selectionOf = [&](const std::vector<u32>& materials, bool isUsed, u32 i) -> SMeshSelection& {
        if (slotCount <= 1) return selections[0]; // an only material is that of everything
        return selections[isUsed ? std::min(materials[i], slotCount) : slotCount];
    };
    for (u32 i = 0, count = m_Mesh.GetPolyCount(); i < count; ++i)
        selectionOf(m_Mesh.PolyMaterialIndices, m_Mesh.PolyFormat.IsMaterialIndex, i).Polygons.push_back(i);
    for (u32 i = 0; i < m_Mesh.SpriteVertexIndices.size(); ++i)
        selectionOf(m_Mesh.SpriteMaterialIndices, m_Mesh.SpriteFormat.Flags.SpriteIsMaterialIndex, i)
            .Sprites.push_back(i);
    for (u32 i = 0; i < m_Mesh.Lines.size(); ++i) selections[0].Lines.push_back(i);
    if (slotCount && selections.back().Polygons.empty() && selections.back().Sprites.empty()) selections.pop_back();
    return selections;
}

std::vector<SMeshSelection> CMeshSplitter::LimitVertices(const SMeshSelection& selection, u32 limit)
{
    if (m_Mesh.GetVertexCount() < limit) return { selection };
    // The first element with which the vertices in use reach the limit.
    const auto findEnd = [&](std::span<const u32> elements, auto use) {
        return std::ranges::find_if(elements, [&](u32 element) { return use(element), m_Used.size() >= limit; });
    };
    const auto usePolygon = [&](u32 polygon) {
        const auto [lists, first, end] = m_Mesh.GetPoly(polygon);
        for (u32 corner = first; corner < end; ++corner) Use(lists.VertexIndices[corner]);
    };
    const auto useSprite = [&](u32 sprite) { Use(m_Mesh.SpriteVertexIndices[sprite]); };
    const auto useLine = [&](u32 line) { Use(m_Mesh.Lines[line].Vertex0), Use(m_Mesh.Lines[line].Vertex1); };

    ForgetUses();
    findEnd(selection.Polygons, usePolygon);
    findEnd(selection.Sprites, useSprite);
    findEnd(selection.Lines, useLine);
    if (m_Used.size() < limit) return { selection };

    // A visual shows polygons, sprites or lines: each kind goes into meshes of its own.
    std::vector<SMeshSelection> parts;
    const auto cut = [&](std::vector<u32> SMeshSelection::*list, auto use) {
        for (std::span<const u32> left = selection.*list; !left.empty();) {
            ForgetUses();
            use(left[0]); // also one that is too large
            const auto end = findEnd(left.subspan(1), use);
            (parts.emplace_back().*list).assign(left.begin(), end);
            left = { end, left.end() };
        }
    };
    cut(&SMeshSelection::Polygons, usePolygon);
    cut(&SMeshSelection::Sprites, useSprite);
    cut(&SMeshSelection::Lines, useLine);
    return parts;
}

CMwNodRef<CPlugModelMesh> CMeshSplitter::Extract(const SMeshSelection& selection)
{
    const CMwNodRef<CPlugModelMesh> part(new CPlugModelMesh);
    part->SetFormat(m_Mesh);
    part->AddPolygons(m_Mesh, selection.Polygons);
    part->AddSprites(m_Mesh, selection.Sprites);
    for (const u32 line : selection.Lines) {
        part->Lines.push_back(m_Mesh.Lines[line]);
        part->LineColors.push_back(m_Mesh.LineColors[line]);
    }
    SetUsedMaterials(*part, m_Mesh.Materials);

    ForgetUses();
    part->ForVertexIndices([&](u32& vertex) { vertex = Use(vertex); });
    part->SetVertices(m_Mesh, m_Used);
    if (m_Mesh.VertexInfluenceCount) part->InfluenceIds = m_Mesh.InfluenceIds;

    // A shape moves those of its vertices that the part has.
    part->BlendShapesId = m_Mesh.BlendShapesId;
    for (const SPlugModelMeshBlendShape& whole : m_Mesh.BlendShapes) {
        SPlugModelMeshBlendShape& shape = part->BlendShapes.emplace_back();
        shape.Name = whole.Name;
        for (const SPlugModelMeshBlendTarget& target : whole.Targets) shape.Targets.push_back({ target.Weight, {} });
        for (u32 i = 0; i < whole.VertexIndices.size(); ++i) {
            const u32 vertex = m_Numbers[whole.VertexIndices[i]];
            if (vertex == kUnused) continue;
            shape.VertexIndices.push_back(vertex);
            for (u32 j = 0; j < shape.Targets.size(); ++j)
                shape.Targets[j].Positions.push_back(whole.Targets[j].Positions[i]);
        }
    }
    return part;
}
