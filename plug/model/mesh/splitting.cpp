#include "plug/model/mesh/splitting.h"

#include "plug/model/mesh/materials.h"
#include "plug/model/model_mesh.h"

#include <algorithm>

CMeshSplitter::CMeshSplitter(const CPlugModelMesh& mesh) : m_Mesh(mesh), m_Numbers(mesh.GetVertexCount(), kUnused) {}

void CMeshSplitter::Use(u32 vertex)
{
    if (m_Numbers[vertex] != kUnused) return;
    m_Numbers[vertex] = u32(m_Used.size());
    m_Used.push_back(vertex);
}

void CMeshSplitter::UsePolygon(u32 polygon)
{
    const auto [lists, first, end] = m_Mesh.GetPoly(polygon);
    for (u32 corner = first; corner < end; ++corner) Use(lists.VertexIndices[corner]);
}

void CMeshSplitter::UseSprite(u32 sprite) { Use(m_Mesh.SpriteVertexIndices[sprite]); }

void CMeshSplitter::UseLine(u32 line)
{
    Use(m_Mesh.Lines[line].Vertex0);
    Use(m_Mesh.Lines[line].Vertex1);
}

void CMeshSplitter::UseOnly(const SMeshSelection& selection)
{
    for (const u32 vertex : m_Used) m_Numbers[vertex] = kUnused;
    m_Used.clear();
    for (const u32 polygon : selection.Polygons) UsePolygon(polygon);
    for (const u32 sprite : selection.Sprites) UseSprite(sprite);
    for (const u32 line : selection.Lines) UseLine(line);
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
    UseOnly(selection);
    if (m_Used.size() < limit) return { selection };

    // A visual shows polygons, sprites or lines: each kind goes into meshes of its own.
    std::vector<SMeshSelection> parts;
    const auto cut = [&](std::vector<u32> SMeshSelection::*list, void (CMeshSplitter::*use)(u32)) {
        for (bool isFirst = true; const u32 element : selection.*list) {
            (this->*use)(element);
            if (std::exchange(isFirst, false) || m_Used.size() >= limit) {
                parts.emplace_back();
                UseOnly({});
                (this->*use)(element);
            }
            (parts.back().*list).push_back(element);
        }
    };
    cut(&SMeshSelection::Polygons, &CMeshSplitter::UsePolygon);
    cut(&SMeshSelection::Sprites, &CMeshSplitter::UseSprite);
    cut(&SMeshSelection::Lines, &CMeshSplitter::UseLine);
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

    UseOnly(selection);
    part->ForVertexIndices([&](u32& vertex) { vertex = m_Numbers[vertex]; });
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
