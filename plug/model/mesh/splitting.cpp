/*
 * Sorts the elements of a mesh into selections, then makes a new mesh of each. The way leads from
 * SelectByMaterial through SplitByVertexCount to Extract. Selections hold only element numbers, so
 * no geometry is copied before Extract. The last two steps share the vertex numbering of Use and
 * begin it afresh with ForgetUses, so they can alternate on one splitter but must not run at the
 * same time.
 */
#include "plug/model/mesh/splitting.h"

#include "plug/model/mesh/materials.h"
#include "plug/model/model_mesh.h"

#include <algorithm>

CMeshSplitter::CMeshSplitter(const CPlugModelMesh& mesh) : m_Mesh(mesh), m_NumberInPart(mesh.GetVertexCount(), kUnused)
{
}

u32 CMeshSplitter::Use(u32 vertex)
{
    u32& number = m_NumberInPart[vertex];
    if (number == kUnused) {
        // The number is the place that push_back fills next: after a reset, Use(7), Use(3), Use(7)
        // return 0, 1, 0.
        number = u32(m_Used.size());
        m_Used.push_back(vertex);
    }
    return number;
}

void CMeshSplitter::ForgetUses()
{
    // Resets only the entries that were set, so a small part of a large mesh costs little. This
    // needs the list, which is therefore cleared last.
    for (const u32 vertex : m_Used) m_NumberInPart[vertex] = kUnused;
    m_Used.clear();
}

std::vector<SMeshSelection> CMeshSplitter::SelectByMaterial() const
{
    const u32 slotCount = u32(m_Mesh.Materials.size());
    std::vector<SMeshSelection> selections(slotCount + 1);
    const auto select = [&](CIndexRuns SMeshSelection::*list, u32 count, const std::vector<u32>* materials) {
        const auto slotOf = [&](u32 i) {
            if (slotCount <= 1) return 0u; // with one material or none, everything is in the first selection
            // Indices past the last slot, such as kNoMaterial, go to the extra selection at the
            // end, and so does everything if there are no indices.
            return materials ? std::min((*materials)[i], slotCount) : slotCount;
        };
        for (u32 first = 0, end = 0; first < count; first = end) {
            // Neighbours in the same slot become one run: slots 0, 0, 1 give the runs 0 to 2 and 2
            // to 3, ends excluded.
            const u32 slot = slotOf(first);
            while (end < count && slotOf(end) == slot) ++end;
            (selections[slot].*list).Add({ first, end });
        }
    };
    select(&SMeshSelection::Polygons, m_Mesh.GetPolyCount(),
           m_Mesh.PolyFormat.IsMaterialIndex ? &m_Mesh.PolyMaterialIndices : nullptr);
    select(&SMeshSelection::Sprites, u32(m_Mesh.SpriteVertexIndices.size()),
           m_Mesh.SpriteFormat.Flags.SpriteIsMaterialIndex ? &m_Mesh.SpriteMaterialIndices : nullptr);
    selections[0].Lines = CIndexRuns(u32(m_Mesh.Lines.size()));
    // Only the extra selection may go. Empty ones before it stay, so that a selection's place is
    // still its slot.
    if (slotCount && selections.back().Polygons.IsEmpty() && selections.back().Sprites.IsEmpty()) selections.pop_back();
    return selections;
}

std::vector<SMeshSelection> CMeshSplitter::SplitByVertexCount(const SMeshSelection& selection, u32 tooManyVertices)
{
    if (m_Mesh.GetVertexCount() < tooManyVertices) return { selection };
    const auto usePolygon = [&](u32 polygon) {
        for (const u32 vertex : m_Mesh.GetPoly(polygon).GetVertices()) Use(vertex);
    };
    const auto useSprite = [&](u32 sprite) { Use(m_Mesh.SpriteVertexIndices[sprite]); };
    const auto useLine = [&](u32 line) { Use(m_Mesh.Lines[line].Vertex0), Use(m_Mesh.Lines[line].Vertex1); };

    ForgetUses();
    const auto useUpToLimit = [&](const CIndexRuns& elements, auto use) {
        elements.ForEach([&](u32 element) {
            if (m_Used.size() < tooManyVertices) use(element);
        });
    };
    useUpToLimit(selection.Polygons, usePolygon);
    useUpToLimit(selection.Sprites, useSprite);
    useUpToLimit(selection.Lines, useLine);
    if (m_Used.size() < tooManyVertices) return { selection };

    // Each part has only polygons, only sprites or only lines.
    std::vector<SMeshSelection> parts;
    const auto cut = [&](CIndexRuns SMeshSelection::*list, auto use) {
        CIndexRuns* part = nullptr;
        (selection.*list).ForEach([&](u32 element) {
            // Counted before the check, so the element that reaches the limit goes to the next
            // part. With a limit of 6, a strip of triangles is cut after three, which have 5
            // vertices, because the fourth brings the sixth.
            use(element);
            if (!part || m_Used.size() >= tooManyVertices) {
                part = &(parts.emplace_back().*list);
                ForgetUses();
                use(element); // the element begins the new part, even if it is too large by itself
            }
            part->Add(element);
        });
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
    selection.Lines.ForEach([&](u32 line) {
        part->Lines.push_back(m_Mesh.Lines[line]);
        part->LineColors.push_back(m_Mesh.LineColors[line]);
    });
    CopyUsedMaterials(*part, m_Mesh.Materials);

    ForgetUses();
    // The indices still name vertices of the whole mesh here. Replacing them fills m_Used, which
    // SetVertices then takes.
    part->ForEachVertexIndex([&](u32& vertex) { vertex = Use(vertex); });
    part->SetVertices(m_Mesh, m_Used);
    if (m_Mesh.VertexInfluenceCount) part->InfluenceIds = m_Mesh.InfluenceIds;

    // Each blend shape of the part keeps only the vertices that the part has.
    part->BlendShapesId = m_Mesh.BlendShapesId;
    for (const SPlugModelMeshBlendShape& whole : m_Mesh.BlendShapes) {
        SPlugModelMeshBlendShape& shape = part->BlendShapes.emplace_back();
        shape.Name = whole.Name;
        for (const SPlugModelMeshBlendTarget& target : whole.Targets) shape.Targets.push_back({ target.Weight, {} });
        for (u32 i = 0; i < whole.VertexIndices.size(); ++i) {
            // This is still the numbering made above, so ForgetUses must not come in between. A
            // skipped vertex is left out of VertexIndices and of the targets' Positions alike,
            // which keeps them parallel.
            const u32 vertex = m_NumberInPart[whole.VertexIndices[i]];
            if (vertex == kUnused) continue;
            shape.VertexIndices.push_back(vertex);
            for (u32 j = 0; j < shape.Targets.size(); ++j)
                shape.Targets[j].Positions.push_back(whole.Targets[j].Positions[i]);
        }
    }
    return part;
}
