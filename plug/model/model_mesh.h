#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"
#include "core/nod.h"
#include "plug/model/index_runs.h"

class CPlugMaterial;

inline constexpr u32 kMaxUvLayers = 4;
inline constexpr u32 kNoMaterial = 0xFFFFFFFF;

// What the polygons of a mesh carry besides their vertices.
struct SPlugModelMeshPolyFormat {
    bool IsMaterialIndex = false;
    bool IsSmoothingGroup = false;
    bool IsVertexNormal = false;
    bool IsVertexColor = false;
    bool IsVertexTangent = false;
    bool IsDoubleSide = false;
    std::vector<CMwId> UvLayerIds; // one per UV layer

    u32 UvLayerCount() const { return u32(UvLayerIds.size()); }
    bool operator==(const SPlugModelMeshPolyFormat&) const = default;
};

struct SPlugModelMeshTangent {
    GmVec3 TangentU{ 1, 0, 0 }, TangentV{ 0, 1, 0 };
    u32 Handedness = 1; // 0 where the texture is mirrored

    bool operator==(const SPlugModelMeshTangent&) const = default;
};

// All polygons with the same number of corners. The lists hold the values of corner after corner. A list that the
// format does not ask for is empty.
struct SPlugModelMeshPolyGroup {
    u32 CornerCount = 0;
    std::vector<u32> VertexIndices;
    std::vector<GmVec3> Normals;
    std::vector<GmVec4> Colors;
    std::vector<GmVec2> UvsByCorner; // all layers of the first corner, then all of the next one
    std::vector<SPlugModelMeshTangent> Tangents;

    u32 PolyCount() const { return u32(VertexIndices.size()) / CornerCount; }
};

struct SPlugModelMeshPolyPlace {
    u32 Group, Index;
};

// A polygon's corners: those from First to End - 1 in its group.
template <class Group> struct SPlugModelMeshPoly {
    SPlugModelMeshPoly(auto& groups, SPlugModelMeshPolyPlace place)
        : Lists(groups[place.Group]), First(place.Index * Lists.CornerCount), End(First + Lists.CornerCount)
    {
    }
    auto GetVertices() const { return std::span(Lists.VertexIndices).subspan(First, End - First); }

    Group& Lists;
    const u32 First, End;
};

struct SPlugModelMeshMaterial {
    CMwId Name;
    CMwNodRef<CPlugMaterial> Material;
};

struct SPlugModelMeshBlendTarget {
    float Weight = 0;
    std::vector<GmVec3> Positions; // for each vertex of the shape, where it moves to
};

struct SPlugModelMeshBlendShape {
    CMwId Name;
    std::vector<u32> VertexIndices; // the vertices that the shape moves
    std::vector<SPlugModelMeshBlendTarget> Targets;
};

// Further data for each vertex. Nothing here reads it: meshes only keep it.
struct SPlugModelMeshVertexStream {
    CMwId Name;
    u32 Kind = 0;
    u32 BytesPerVertex = 0;
    std::vector<u8> Data;

    bool operator==(const SPlugModelMeshVertexStream&) const = default;
};

// How the sprites of a mesh look, and which lists they have.
struct SPlugModelMeshSpriteFormat {
    struct SFlags {
        u32 SpriteDrawFlags : 6 = 1; // the first bits of the flags of CPlugSpriteParam
        bool SpriteIsMaterialIndex : 1 = false;
        bool SpriteIsDiameter : 1 = false;
        bool SpriteIsColor : 1 = false;
        bool SpriteIsRotAngle : 1 = false;
        bool SpriteIsXYRatio : 1 = false;
        bool SpriteIsTextureAtlas : 1 = false;
        bool SpriteIsTextureSubId : 1 = false;
        u32 Others : 19 = 0;
    } Flags;
    GmVec3 GlobalDirection{ 0, 1, 0 };
    GmVec2 PivotPoint;
    u16 TextureAtlasColumns = 1, TextureAtlasRows = 1;
};

struct SPlugModelMeshLine {
    u32 Vertex0 = 0, Vertex1 = 0;
};
struct SPlugModelMeshLineColor {
    GmVec4 Color0, Color1;
};

struct SPlugModelMeshSphere {
    float Radius = 1;
    GmVec3 Center;
    u32 MaterialIndex = kNoMaterial;
};
struct SPlugModelMeshBox {
    GmVec3 Size{ 1, 1, 1 };
    GmIso4 Location;
    u32 MaterialIndex = kNoMaterial;
};

// Everything that a mesh holds, in a struct that can be copied.
struct SPlugModelMeshData {
    CMwId NameId; // the mesh's name; not saved

    std::vector<GmVec3> Positions;
    u32 VertexInfluenceCount = 0;        // bones per vertex
    std::vector<u32> InfluenceIndices;   // for each vertex, VertexInfluenceCount positions in InfluenceIds
    std::vector<float> InfluenceWeights; // VertexInfluenceCount - 1 for each vertex, because its weights add up to 1
    std::vector<CMwId> InfluenceIds;     // the bones that move the vertices
    std::vector<SPlugModelMeshVertexStream> VertexStreams;
    std::vector<GmVec3> FramePositions; // all vertices of frame 0, then of frame 1...
    CMwId BlendShapesId;
    std::vector<SPlugModelMeshBlendShape> BlendShapes;

    std::vector<SPlugModelMeshMaterial> Materials;
    SPlugModelMeshPolyFormat PolyFormat;
    // The place of each polygon in PolyGroups. If this list is empty, PolyGroups[0] holds all polygons, in their order.
    std::vector<SPlugModelMeshPolyPlace> PolyMap;
    std::vector<u32> PolyMaterialIndices, PolySmoothingGroups;
    std::vector<SPlugModelMeshPolyGroup> PolyGroups;

    SPlugModelMeshSpriteFormat SpriteFormat;
    std::vector<u32> SpriteVertexIndices; // one per sprite: the vertex that places it
    std::vector<float> SpriteDiameters, SpriteRotAngles, SpriteXYRatios;
    std::vector<GmVec4> SpriteColors;
    std::vector<u32> SpriteTextureAtlases, SpriteMaterialIndices;
    std::vector<CMwId> SpriteTextureSubIds;

    u32 LineOptions = 0;
    std::vector<SPlugModelMeshLine> Lines;
    std::vector<SPlugModelMeshLineColor> LineColors;

    std::vector<SPlugModelMeshSphere> Spheres;
    std::vector<SPlugModelMeshBox> Boxes;
    CFastBuffer<CMwNodRef<CMwNod>> Exts; // objects attached to the mesh
};

// The mesh that readers fill and that conversions turn into visuals and collision surfaces.
// Set the format before adding polygons: it says which lists grow with them.
class CPlugModelMesh : public CMwNod, public SPlugModelMeshData {
    MW_CLASS(CPlugModelMesh, CMwNod)

    void OnArchiveRead() override;
    CMwNodRef<CPlugModelMesh> Copy() const;

    u32 GetVertexCount() const { return u32(Positions.size()); }
    void SetVertexCount(u32 count); // also resizes influences and streams
    u32 AddVertex();
    u32 GetFrameCount() const { return Positions.empty() ? 0 : u32(FramePositions.size() / Positions.size()); }
    void SetFrameCount(u32 count) { FramePositions.resize(count * Positions.size()); }

    u32 GetPolyCount() const
    {
        return PolyMap.empty() && !PolyGroups.empty() ? PolyGroups[0].PolyCount() : u32(PolyMap.size());
    }
    u32 GetPolyCountOfSize(u32 cornerCount) const;
    u32 AddPolygon(u32 cornerCount) { return AddPolygons(cornerCount, 1); }
    // Returns the index of the first new polygon. `cornerCount` must not be 0.
    u32 AddPolygons(u32 cornerCount, u32 count);
    void KeepPolygons(u32 count); // keeps the first `count` polygons; all must have the same number of corners
    void KeepPolygons(const CIndexRuns& polygons); // `polygons` must be in rising order
    void ClearPolygons();                          // keeps the format
    SPlugModelMeshPoly<SPlugModelMeshPolyGroup> GetPoly(u32 polygon) { return { PolyGroups, GetPolyPlace(polygon) }; }
    SPlugModelMeshPoly<const SPlugModelMeshPolyGroup> GetPoly(u32 polygon) const
    {
        return { PolyGroups, GetPolyPlace(polygon) };
    }
    SPlugModelMeshPolyPlace GetPolyPlace(u32 polygon) const
    {
        return PolyMap.empty() ? SPlugModelMeshPolyPlace{ 0, polygon } : PolyMap[polygon];
    }
    // Lists all polygons in PolyMap if that is empty. Files and meshes with several groups need this list.
    void FillPolyMap();

    // Gives the corners of all polygons the normals, colours, UV layers and tangents that a format asks for, and takes
    // away the others. New values are set to a default.
    void SetPolyFormat(const SPlugModelMeshPolyFormat& format);
    // Keeps only the UV layers whose numbers are in `layers`, in this order. The first UV layer has the number 1.
    void RemapUvLayers(std::span<const u32> layers);
    // Computes tangents for the first three corners of each polygon. The tangents are 0 if these corners have no area
    // in the texture.
    void ComputeTangents();

    void SetSpriteCount(u32 count); // resizes all lists that the sprites' format asks for

    // SetFormat, SetVertices, AddPolygons and AddSprites build a mesh from parts of others. The elements keep their
    // vertex, bone and material indices. Polygons and sprites must come from a mesh of the same format.
    void SetFormat(const CPlugModelMesh& other); // takes the format of vertices, polygons, sprites and lines
    void SetVertices(const CPlugModelMesh& from, std::span<const u32> vertices);
    void AddPolygons(const CPlugModelMesh& from, const CIndexRuns& polygons);
    void AddSprites(const CPlugModelMesh& from, const CIndexRuns& sprites);

    // Calls `call` with the index of each polygon and the indices of its vertices.
    template <class Do> void ForEachPolygon(Do call);
    // Calls `call` with each vertex index of the polygons, sprites and lines.
    template <class Do> void ForEachVertexIndex(Do call);
    // Calls `call` with each material index of the mesh, except kNoMaterial.
    template <class Do> void ForEachMaterialIndex(Do call);

private:
    void AddExt(CMwNod* ext); // does nothing if `ext` is attached already
    u32 FindOrAddPolyGroup(u32 cornerCount);
    u32 GetInfluenceCount() const { return u32(InfluenceIds.size()); }
    u32 GetBlendShapeCount() const { return u32(BlendShapes.size()); }
    u32 GetTriCount() const { return GetPolyCountOfSize(3); }
    u32 GetQuadCount() const { return GetPolyCountOfSize(4); }
    u32 GetUvLayerCount() const { return PolyFormat.UvLayerCount(); }
    u32 GetSpriteCount() const { return u32(SpriteVertexIndices.size()); }
};

template <class Do> void CPlugModelMesh::ForEachPolygon(Do call)
{
    for (u32 i = 0; i < PolyMap.size(); ++i) call(i, GetPoly(i).GetVertices());
    if (!PolyMap.empty() || PolyGroups.empty()) return;
    const std::span vertices = PolyGroups[0].VertexIndices;
    const u32 cornerCount = PolyGroups[0].CornerCount;
    for (u32 i = 0, first = 0; first < vertices.size(); ++i, first += cornerCount)
        call(i, vertices.subspan(first, cornerCount));
}

template <class Do> void CPlugModelMesh::ForEachVertexIndex(Do call)
{
    for (SPlugModelMeshPolyGroup& group : PolyGroups)
        for (u32& vertex : group.VertexIndices) call(vertex);
    for (u32& vertex : SpriteVertexIndices) call(vertex);
    for (SPlugModelMeshLine& line : Lines) call(line.Vertex0), call(line.Vertex1);
}

template <class Do> void CPlugModelMesh::ForEachMaterialIndex(Do call)
{
    const auto callIfAny = [&](u32& material) {
        if (material != kNoMaterial) call(material);
    };
    for (u32& material : PolyMaterialIndices) callIfAny(material);
    if (SpriteFormat.Flags.SpriteIsMaterialIndex)
        for (u32& material : SpriteMaterialIndices) callIfAny(material);
    for (SPlugModelMeshSphere& sphere : Spheres) callIfAny(sphere.MaterialIndex);
    for (SPlugModelMeshBox& box : Boxes) callIfAny(box.MaterialIndex);
}
