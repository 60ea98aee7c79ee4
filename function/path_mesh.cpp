/*
 * Builds a walkable mesh from the triangles of a visual and registers the classes for loading and
 * saving. Both setters end in Rebuild, which filters the triangles, adds them to the mesh and then
 * links them.
 */
#include "function/path_mesh.h"

#include "core/archive.h"
#include "plug/geometry/visuals/visual_3d.h"

// clang-format off
MW_CLASS_TABLE(CFuncPathMeshLocation) = {
    .ClassId = 0x05021000,
    .Factory = MwNew<CFuncPathMeshLocation>,
    .Members = {FIELD(Name), FIELD(Location)},
    .Chunks = {
        {0x000, kSaved, [](Self& location, CClassicArchive& archive) {
            archive.DoString(&location.Name);
            location.Location.Archive(archive);
        }},
    },
};

MW_CLASS_TABLE(CFuncPathMesh) = {
    .ClassId = 0x05020000,
    .Factory = MwNew<CFuncPathMesh>,
    .Members = {
        NODE(Visual, CPlugVisual3D, SET(SetVisual)),
        FIELD(OffsetVisualPos, SET(SetOffsetVisualPos)),
        NODE(Locations, CFuncPathMeshLocation, .ElementName = "Location"),
    },
    .Chunks = {
        {0x000, kReadOnly},
        {0x001, kSaved, [](Self& mesh, CClassicArchive& archive) { archive.DoUnversionedNodList(&mesh.Locations); }},
    },
};
// clang-format on

void CFuncPathMesh::SetVisual(CPlugVisual3D* visual)
{
    Visual = visual;
    Rebuild();
}

void CFuncPathMesh::SetOffsetVisualPos(const GmVec3& offsetForTools)
{
    OffsetVisualPos = offsetForTools;
    Rebuild();
}

// Triangles get new ids on each rebuild, so ids obtained earlier from FindCell or FindPath no
// longer match.
void CFuncPathMesh::Rebuild()
{
    if (!Visual) return;
    m_Mesh.Clear();
    const auto points = Visual->FindVertexData<GmVec3>(EPlugVertexUsage::Position);
    std::vector<u16> room;
    const std::span<const u16> indices = Visual->GetTriangles(room);
    for (size_t i = 0; points && i + 3 <= indices.size(); i += 3) {
        const GmVec3 &a = points[indices[i]], &b = points[indices[i + 1]], &c = points[indices[i + 2]];
        // Must come before the angle test, which lets a zero-length edge through because 0 > 0 is
        // false.
        if (a.IsNearlyEqual(b) || b.IsNearlyEqual(c) || c.IsNearlyEqual(a)) continue;
        const GmVec3 ab = b - a, ac = c - a;
        // Compares the cosine of the angle at `a` with 0.99, so angles below about 8 degrees are
        // dropped.
        if (Dot(ab, ac) > Length(ab) * 0.99f * Length(ac)) continue; // leaves out triangles that are very narrow at `a`
        m_Mesh.AddTriangle(a, b, c);
    }
    // Without links, a path could not leave its first triangle.
    m_Mesh.LinkNeighbours();
}
