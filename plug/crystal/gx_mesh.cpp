/*
 * Builds polygons from plain arrays, and reads or writes them through one code path for both
 * directions. Faces hold only offsets into lists that they share and that grow at the end, so the
 * layers of a face must all be added before the next face.
 */
#include "plug/crystal/gx_mesh.h"

#include "core/archive_fields.h"

void GxMesh::Build(std::span<const SGxMeshVertex> vertices, std::span<const u32> cornerIndices,
                   std::span<const u32> cornerCounts)
{
    *this = {};
    for (const SGxMeshVertex& vertex : vertices) {
        Positions.push_back(vertex.Position);
        Normals.push_back(vertex.Normal);
    }
    Corners.reserve(cornerIndices.size());
    // The counts must not add up to more than the size of `cornerIndices`, because the loop below
    // reads one index for each corner made here.
    for (const u32 count : cornerCounts) AddFace(count);
    for (size_t i = 0; i < Corners.size(); ++i)
        Corners[i] = { cornerIndices[i], cornerIndices[i], vertices[cornerIndices[i]].Colour };
}

SGxMeshFace& GxMesh::AddFace(u32 cornerCount)
{
    // The offsets are the sizes of the lists before the face adds to them. If the first face is a
    // quad with two layers, the second gets FirstCorner 4, FirstLayer 2 and FirstUv 8.
    Faces.push_back({ cornerCount, 0, u32(Corners.size()), u32(FaceUvLayerIds.size()), u32(Uvs.size()) });
    Corners.resize(Corners.size() + cornerCount);
    return Faces.back();
}

void GxMesh::AddLayer(u32 id)
{
    ++Faces.back().LayerCount;
    FaceUvLayerIds.push_back(id);
    Uvs.resize(Uvs.size() + Faces.back().CornerCount);
}

void GxMesh::Archive(CClassicArchive& archive)
{
    DoFields(archive, u32());
    DoList(archive, Positions, sizeof(GmVec3));
    DoList(archive, Normals, sizeof(GmVec3));
    u32 faceCount = u32(Faces.size());
    archive.DoNat32(&faceCount);
    for (u32 i = 0; i < faceCount; ++i) ArchiveFace(archive, i);
}

// Reading adds the faces one by one, so that a damaged file that states a huge number of faces takes no memory for
// them.
void GxMesh::ArchiveFace(CClassicArchive& archive, u32 index)
{
    const bool isReading = !archive.IsWriting;
    u32 cornerCount = isReading ? 0 : Faces[index].CornerCount;
    archive.DoNat32(&cornerCount);
    if (isReading && cornerCount > kMaxCorners) archive.ThrowCorrupted("A polygon has too many corners");
    // The reference stays valid to the end, because AddLayer grows other lists but not Faces.
    const SGxMeshFace& face = isReading ? AddFace(cornerCount) : Faces[index];
    for (auto& [position, normal, colour] : std::span(Corners).subspan(face.FirstCorner, cornerCount)) {
        DoFields(archive, position, normal, colour.w, colour.x, colour.y, colour.z);
        if (isReading && position >= Positions.size())
            archive.ThrowCorrupted("A polygon refers to a position that does not exist");
    }

    // A face that is being read starts with LayerCount 0 and AddLayer counts it up, so the number
    // from the file needs its own variable.
    u32 layerCount = face.LayerCount;
    archive.DoNat32(&layerCount);
    if (isReading && layerCount > kMaxLayers) archive.ThrowCorrupted("A polygon has too many layers");
    for (u32 layer = 0; layer < layerCount; ++layer) {
        if (isReading) AddLayer(0);
        archive.DoNat32(&FaceUvLayerIds[face.FirstLayer + layer]);
        for (GmVec2& uv : GetLayerUvs(face, layer)) uv.Archive(archive);
    }
}
