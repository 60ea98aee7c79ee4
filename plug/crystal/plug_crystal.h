#pragma once

#include "plug/crystal/crystal.h"
#include "plug/crystal/tessellation.h"
#include "plug/model/tree_generator.h"

// An editable mesh as a resource, which is saved with the materials of its faces. The resource generates a tree that
// shows the mesh and collides like it. Without a mesh, it generates no tree, and saves an empty mesh.
class CPlugCrystal : public CPlugTreeGenerator {
    MW_CLASS(CPlugCrystal, CPlugTreeGenerator)

    CPlugCrystal();
    void OnCreate() override;

    CCrystal* GetCrystal() const { return m_Crystal.get(); }
    void SetCrystal(std::unique_ptr<CCrystal> crystal);
    // Adds the triangles of the tree's visible parts, joined where they meet.
    void AddTree(const CPlugTree& tree, const GmIso4& location);

    // Also adds the UV layers that the material needs, up to kMaxUvLayers. Layers that the material does not need stay,
    // for the next material.
    static void SetFaceMaterial(SCrystalFace& face, CPlugMaterial* material);
    std::vector<SCrystalFace*> GetFacesWithMaterial(const CPlugMaterial* material) const; // empty for null

    // The functions from here to BuildCollision only use enabled faces that are in no plane group.
    std::vector<CPlugMaterial*> GetMaterials() const; // contains null if some face has no material
    bool HasCollidableFace() const;
    void Generate(CPlugTree& tree) override;
    void ClearGenerated(CPlugTree& tree) override;
    // Builds a tree that shows the mesh and collides like it. In a permanent tree, curved faces are as round as the
    // mesh wants them, unless that gives too many triangles. Without `isPermanent`, the tree is one that Generate
    // makes, and can be made anew for copies and after loading. The curved faces of such a tree are not divided: if its
    // shape changed, replays of older maps would no longer fit.
    CMwNodRef<CPlugTree> BuildTree(bool isPermanent);
    // Builds a permanent tree that takes the place of `former`. The new mesh replaces the visible meshes of `former`
    // and their surfaces; the rest of `former` moves to the new tree.
    CMwNodRef<CPlugTree> BuildTreeReplacingMeshesOf(const CMwNodRef<CPlugTree>& former);
    CMwNodRef<CPlugModelMesh> BuildModelMesh(u32 level = 0); // `level` tells how finely curved faces are divided
    // Gives the tree a surface to collide with if the mesh has a collidable face. A surface that the tree has already
    // is filled anew if it is a mesh, and else left alone.
    void BuildCollision(CPlugTree& tree, u32 level = 0);

    // The editor shows all enabled faces of a crystal, from both sides, in a tree `display`, where each child has one
    // material. SFaceLook tells how AppendFaceToVisual draws a face.
    struct SFaceLook {
        bool WithTexCoords = true;
        bool IsFlipped = false;
        GmVec4 Colour = { 1, 1, 1, 1 };
        bool UseFaceNormal = false;
    };
    void RebuildDisplay(CPlugTree& display, u32 level, CPlugMaterial* backMaterial, CPlugMaterial* portalMaterial);
    static CPlugTree* FindOrCreateDisplayChild(CPlugTree& display, CPlugMaterial* material);
    // Returns false if `visual` has no room for the face.
    bool AppendFaceToVisual(SCrystalFace& face, u32 level, CPlugVisualIndexedTriangles& visual, const SFaceLook& look);

private:
    std::vector<SCrystalFace*> GetFacesForTree() const;
    std::vector<SCrystalFace*> GetCollidableFaces() const;
    u32 GetSubdivisionLevel() const;
    const SCrystalFaceTessellation& Tessellate(SCrystalFace& face, u32 level); // valid until the next call

    void ArchiveCrystal(CClassicArchive& archive);
    const CCrystalList<SCrystalFace>& GetFacesForChunk(CClassicArchive& archive) const;
    u32 GetVertexCount() const { return m_Crystal ? m_Crystal->Vertices.GetCount() : 0; }
    u32 GetEdgeCount() const { return m_Crystal ? m_Crystal->Edges.GetCount() : 0; }
    u32 GetFaceCount() const { return m_Crystal ? m_Crystal->Faces.GetCount() : 0; }

    std::unique_ptr<CCrystal> m_Crystal;
    SCrystalFaceTessellation m_FaceTessellation;
};
