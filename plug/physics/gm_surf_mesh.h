#pragma once

#include "core/buffer.h"
#include "core/gm/gm_box_tree.h"
#include "core/gm/gm_plane.h"
#include "plug/physics/gm_surf.h"

// Triangles with their planes, and a tree of boxes by which a query finds the few that it may touch. Code that changes
// vertices or triangles calls Rebuild afterwards.
class GmSurfMesh : public GmSurf {
public:
    struct STriangle {
        GmPlane Plane; // the normal points to the front; it is not of length 1 if the triangle has no area
        u32 Vertices[3] = {};
        u8 SurfaceId = 0;
        u8 Unused = 0;
        u16 MaterialIndex = 0;
    };
    static_assert(sizeof(STriangle) == 32);
    struct SPlacedMesh {
        const GmSurfMesh* Mesh;
        GmIso4 Location;
    };

    GmSurfMesh() : GmSurf(EGmSurfType::Mesh) {}
    void Archive(CClassicArchive& archive, u32 depth) override;
    GmBoxAligned GetBox(const GmIso4& location) const override;
    u32 GetNeededMaterialCount() const override;
    void Rebuild() override;
    void SetSurfaceIdsFromMaterials(std::span<const u8> ids) override;
    void SetSurfaceId(u8 id) override;

    void BuildFromPlaced(std::span<const SPlacedMesh> sources);
    void Transform(const GmIso4& location);
    // Joins vertices that lie near each other and drops the triangles that lose a corner by it. Rebuild must be called
    // afterwards.
    void WeldVertices(float maxSquaredDistance);

    std::array<GmVec3, 3> GetCorners(const STriangle& triangle) const
    {
        const auto& [a, b, c] = triangle.Vertices;
        return { Vertices[a], Vertices[b], Vertices[c] };
    }
    const GmBoxTree& GetTree() const { return m_Tree; } // finds triangles by their boxes

    CFastBuffer<GmVec3> Vertices;
    CFastBuffer<STriangle> Triangles;

private:
    void ComputePlanes();
    void BuildTree();

    GmBoxTree m_Tree;
};
