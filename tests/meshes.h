#pragma once

#include "core/gm/gm_box.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"
#include "plug/model/model_tree.h"

// Small meshes for tests.

// Returns a square of two triangles from (0, 0, 0) to (1, 1, 0).
inline CMwNodRef<CPlugModelMesh> MakeSquare()
{
    const CMwNodRef<CPlugModelMesh> mesh(new CPlugModelMesh);
    mesh->Positions = { { 0, 0, 0 }, { 1, 0, 0 }, { 1, 1, 0 }, { 0, 1, 0 } };
    mesh->AddPolygons(3, 2);
    mesh->PolyGroups[0].VertexIndices = { 0, 1, 2, 0, 2, 3 };
    return mesh;
}

// Returns a cube of six quads around the origin, with normals.
inline CMwNodRef<CPlugModelMesh> MakeCube()
{
    const CMwNodRef<CPlugModelMesh> mesh(new CPlugModelMesh);
    for (const GmVec3& corner : GmBoxAligned{ {}, { 1, 1, 1 } }.GetCorners()) mesh->Positions.push_back(corner);
    mesh->PolyFormat.IsVertexNormal = true;
    mesh->AddPolygons(4, 6);
    SPlugModelMeshPolyGroup& quads = mesh->PolyGroups[0];
    quads.VertexIndices = { 0, 4, 6, 2, 1, 3, 7, 5, 0, 1, 5, 4, 2, 6, 7, 3, 0, 2, 3, 1, 4, 5, 7, 6 };
    for (u32 corner = 0; corner < 24; ++corner) quads.Normals[corner][corner / 8] = corner / 4 % 2 ? 1.f : -1.f;
    return mesh;
}

// Returns whether a polygon faces away from `point`, by the order of its corners and by its normals.
inline bool FacesAwayFrom(const CPlugModelMesh& mesh, u32 polygon, const GmVec3& point)
{
    const auto poly = mesh.GetPoly(polygon);
    const auto corner = [&](u32 i) { return mesh.Positions[poly.Lists.VertexIndices[poly.First + i]]; };
    const GmVec3 face = Cross(corner(1) - corner(0), corner(2) - corner(0)), outward = corner(0) - point;
    bool isAway = Dot(face, outward) > 0;
    for (u32 i = poly.First; i < poly.End; ++i) {
        const GmVec3& normal = poly.Lists.Normals[i];
        isAway &= Dot(normal, outward) > 0 && std::fabs(Length(normal) - 1) < 1e-3f;
    }
    return isAway;
}

// Returns the first mesh that a tree shows.
inline const CPlugModelMesh& MeshOf(const CPlugModelTree& tree)
{
    return *tree.LodMeshes[0].Nod->Levels[0].Meshes[0].Nod;
}
