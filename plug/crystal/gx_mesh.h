#pragma once

#include "core/gm/gm.h"

struct SGxMeshVertex {
    GmVec3 Position;
    GmVec3 Normal = {};
    GmVec4 Colour = { 1, 1, 1, 1 };
};

struct SGxMeshCorner {
    u32 PositionIndex = 0, NormalIndex = 0;
    GmVec4 Colour = { 1, 1, 1, 1 };
};

// Where a polygon's corners, layers and texture coordinates begin in the lists of its mesh.
struct SGxMeshFace {
    u32 CornerCount = 0, LayerCount = 0;
    u32 FirstCorner = 0, FirstLayer = 0, FirstUv = 0;
};

// Polygons as plain lists, without neighbours: what a crystal is built from, and how files hold its faces.
class GxMesh {
public:
    static constexpr u32 kMaxCorners = 8, kMaxLayers = 4;

    // `cornerIndices` holds the index of the vertex at each corner, face after face.
    void Build(std::span<const SGxMeshVertex> vertices, std::span<const u32> cornerIndices,
               std::span<const u32> cornerCounts);
    // For reading, the mesh must be empty. Reading throws if a corner names a missing position.
    void Archive(CClassicArchive& archive);

    SGxMeshFace& AddFace(u32 cornerCount);
    void AddLayer(u32 id); // adds a layer of texture coordinates to the last face
    std::span<GmVec2> GetLayerUvs(const SGxMeshFace& face, u32 layer)
    {
        return std::span(Uvs).subspan(face.FirstUv + layer * face.CornerCount, face.CornerCount);
    }
    std::span<const GmVec2> GetLayerUvs(const SGxMeshFace& face, u32 layer) const
    {
        return const_cast<GxMesh*>(this)->GetLayerUvs(face, layer);
    }

    std::vector<GmVec3> Positions, Normals;
    std::vector<SGxMeshFace> Faces;
    std::vector<SGxMeshCorner> Corners;
    std::vector<u32> FaceUvLayerIds;
    std::vector<GmVec2> Uvs;

private:
    void ArchiveFace(CClassicArchive& archive, u32 index);
};
