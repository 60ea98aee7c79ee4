/*
 * Draws a mesh for the editor, with a front and a back for each enabled face, in a tree whose
 * children are sorted by material. RebuildDisplay empties the visuals that the tree has already,
 * gives each side of a face to a child with room, and deletes the children that stay empty.
 * FindOrCreateDisplayChild finds or makes such a child, and AppendFaceToVisual writes the side
 * behind what the visual holds.
 */
#include "plug/crystal/plug_crystal.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/shading/material.h"

#include <unordered_map>

namespace {

// Returns the visual in which a child of the display shows faces, or null if the child has no such visual.
CPlugVisualIndexedTriangles* GetDisplayVisual(const CPlugTree& child)
{
    return NodAs<CPlugVisualIndexedTriangles>(child.Visual.Get());
}

// Tells whether the visual can take one more face. Even if that face is divided most finely, 16-bit indices still reach
// all vertices of the visual.
bool HasRoom(const CPlugVisual* visual) { return visual && visual->GetVertexCount() < 6000; }

} // namespace

void CPlugCrystal::RebuildDisplay(CPlugTree& display, u32 level, CPlugMaterial* backMaterial,
                                  CPlugMaterial* portalMaterial)
{
    // Visuals are emptied but kept, so that they can be filled again. Children with no indexed
    // triangle visual stay as they are.
    for (const auto& child : display.GetChilds())
        if (CPlugVisualIndexedTriangles* const visual = GetDisplayVisual(*child)) {
            visual->GetIndices().clear();
            visual->SetVertexCount(0);
        }

    // Remembers the visual that each material fills at present, which saves a search through the
    // children for each face. At four vertices per face, a visual is full after 1500 faces, and
    // the next face looks for another child.
    std::unordered_map<const CPlugMaterial*, CPlugVisualIndexedTriangles*> filling;
    const auto show = [&](SCrystalFace& face, CPlugMaterial* material, const SFaceLook& look) {
        CPlugVisualIndexedTriangles*& visual = filling[material];
        if (!HasRoom(visual)) visual = GetDisplayVisual(*FindOrCreateDisplayChild(display, material));
        AppendFaceToVisual(face, level, *visual, look);
    };
    if (m_Crystal) {
        m_Crystal->Update();
        for (SCrystalFace* face : m_Crystal->Faces) {
            if (!face->Enabled) continue;
            show(*face, face->PlaneGroupId == SCrystalFace::kNoPlaneGroup ? face->Material.Get() : portalMaterial, {});
            show(*face, backMaterial, { .IsFlipped = true, .UseFaceNormal = true });
        }
    }

    // Deleting a child changes the display's own list, so the loop runs over a copy of it.
    for (const auto& child : std::vector(display.GetChilds().begin(), display.GetChilds().end()))
        if (CPlugVisual* const visual = GetDisplayVisual(*child))
            visual->GetVertexCount() ? visual->ComputeBBox() : display.DeleteChild(child.Get());
    display.Flags.IsVisible = true;
    display.UpdateBBox();
}

CPlugTree* CPlugCrystal::FindOrCreateDisplayChild(CPlugTree& display, CPlugMaterial* material)
{
    for (const auto& child : display.GetChilds())
        if (child->Material.Get() == material && HasRoom(GetDisplayVisual(*child))) return child.Get();

    CPlugVisual* const visual = new CPlugVisualIndexedTriangles;
    visual->SetIsGeometryStatic(false);
    visual->SetIsIndexationStatic(false);
    visual->SetUseVertexColor(true);
    // Each visual gets all layers from the start, because faces with different numbers of layers
    // can share it.
    for (u32 layer = 0; layer < SCrystalFace::kMaxUvLayers; ++layer) visual->AddTexCoordLayer();
    CPlugTree* const child = new CPlugTree;
    child->SetVisual(visual, nullptr, material);
    child->Flags.TestBBoxVisibility = false;
    display.AddChild(child);
    return child;
}

bool CPlugCrystal::AppendFaceToVisual(SCrystalFace& face, u32 level, CPlugVisualIndexedTriangles& visual,
                                      const SFaceLook& look)
{
    const auto& [vertices, triangles] = Tessellate(face, level);
    const u32 first = visual.GetOwnVertexCount();
    // Indices have 16 bits and reach vertices 0 to 65535. The check comes before the first change,
    // so a visual without room stays as it was.
    if (first + vertices.size() > 0x10000) return false;
    visual.SetVertexCount(first + u32(vertices.size()));
    const auto records = visual.GetVertexArray().subspan(first);
    const std::array layers = { visual.FindVertexData<GmVec2>(TexCoordUsage(0)),
                                visual.FindVertexData<GmVec2>(TexCoordUsage(1)) };
    for (u32 i = 0; i < vertices.size(); ++i) {
        const GmVec3& normal = look.UseFaceNormal ? face.Normal : vertices[i].Normal;
        records[i] = { vertices[i].Position, look.IsFlipped ? -normal : normal, look.Colour };
        for (u32 layer = 0; look.WithTexCoords && layer < layers.size(); ++layer)
            if (layers[layer]) layers[layer][first + i] = vertices[i].Uvs[layer];
    }
    for (auto triangle : triangles) {
        // Swapping two corners makes the triangle face the other way: 1, 3, 2 becomes 1, 2, 3. The
        // loop variable is a copy, so the tessellation keeps its order.
        if (look.IsFlipped) std::swap(triangle[1], triangle[2]);
        for (const u32 index : triangle) visual.GetIndices().push_back(u16(first + index));
    }
    visual.MarkChanged();
    visual.MarkIndexationChanged();
    return true;
}
