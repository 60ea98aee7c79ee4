/*
 * Moves meshes between memory and files and checks each mesh after loading. Functions beginning
 * with Do work in both directions and define the current layout, though old chunks use several of
 * them too. Functions beginning with Read turn older layouts into the same fields. The format
 * flags and the influence count decide which arrays a file holds, so they have to be known before
 * those arrays are reached. OnArchiveRead then compares the parts with each other, which no single
 * chunk can do because vertices and polygons may come from different chunks.
 */
#include "plug/model/model_mesh.h"

#include "core/archive_fields.h"
#include "core/bits.h"
#include "core/text/format.h"
#include "plug/shading/material.h"
#include "plug/shading/shader.h"

#include <algorithm>
#include <set>

namespace {

void DoMaterials(CPlugModelMesh& mesh, CClassicArchive& archive)
{
    // The number is written as 10. On reading it is consumed but has no effect on how the list is
    // read.
    u32 listVersion = 10;
    archive.DoNat32(&listVersion);
    archive.DoCount(&mesh.Materials, 8);
    for (SPlugModelMeshMaterial& material : mesh.Materials) {
        material.Name.Archive(archive);
        archive.DoNodRef(&material.Material);
    }
}

// Indices and weights are flat lists, vertex after vertex, and the indices point into
// InfluenceIds. The last weight of each vertex is not stored: 100 vertices with 3 influences have
// 300 indices but 200 weights.
void DoInfluences(CPlugModelMesh& mesh, CClassicArchive& archive)
{
    archive.DoArray(&mesh.InfluenceIndices);
    archive.DoArray(&mesh.InfluenceWeights);
    DoList(archive, mesh.InfluenceIds);
}

// The targets of a shape share its VertexIndices, and entry i of a target's Positions belongs to
// entry i of that list.
void DoBlendShapes(CPlugModelMesh& mesh, CClassicArchive& archive)
{
    archive.DoCount(&mesh.BlendShapes, 12);
    for (SPlugModelMeshBlendShape& shape : mesh.BlendShapes) {
        shape.Name.Archive(archive);
        archive.DoArray(&shape.VertexIndices);
        archive.DoCount(&shape.Targets, 8);
        for (SPlugModelMeshBlendTarget& target : shape.Targets) {
            archive.DoReal(&target.Weight);
            archive.DoArray(&target.Positions);
        }
    }
}

void DoVertices(CPlugModelMesh& mesh, CClassicArchive& archive)
{
    // The field is a u32 but the file has 16 bits for it, so the count travels through a local.
    u16 influences = u16(mesh.VertexInfluenceCount), reserved = 0;
    archive.DoNat16(&influences);
    archive.DoNat16(&reserved);
    mesh.VertexInfluenceCount = influences;
    archive.DoArray(&mesh.Positions);
    DoMaterials(mesh, archive);
    // Reader and writer both test the count that was just transferred, so they agree on whether
    // the influence arrays are there.
    if (influences) {
        DoInfluences(mesh, archive);
        // The layout has a list of matrices here. It is written empty, and whatever a file holds
        // in it is dropped.
        std::vector<GmIso4> unused;
        archive.DoArray(&unused);
    }
    DoBlendShapes(mesh, archive);
}

// Older files hold no tangents, or tangents without handedness.
enum EPolyTangents { kWithoutTangents, kTangentPairs, kTangents };

void DoPolygons(CPlugModelMesh& mesh, CClassicArchive& archive, EPolyTangents tangents)
{
    // A reference, not a copy. The caller must have filled PolyFormat beforehand, because the
    // flags tell which arrays follow in the file. A wrong flag would shift everything read after
    // it.
    const SPlugModelMeshPolyFormat& format = mesh.PolyFormat;
    archive.DoCount(&mesh.PolyGroups, 8);
    for (SPlugModelMeshPolyGroup& group : mesh.PolyGroups) {
        archive.DoNat32(&group.CornerCount);
        archive.DoArray(&group.VertexIndices);
        if (format.IsVertexNormal) archive.DoArray(&group.Normals);
        if (format.IsVertexColor) archive.DoArray(&group.Colors);
        // One array holds the UVs of all layers. A group of two quads with two layers has 8
        // corners and so 16 entries.
        if (format.UvLayerCount()) archive.DoArray(&group.UvsByCorner);
        if (format.IsVertexTangent && tangents == kTangents) archive.DoArray(&group.Tangents);
        if (format.IsVertexTangent && tangents == kTangentPairs) {
            struct SPair {
                GmVec3 U, V;
            };
            std::vector<SPair> pairs;
            archive.DoArray(&pairs);
            // The old pairs carry no handedness, so 1 is filled in for it.
            for (const SPair& pair : pairs) group.Tangents.push_back({ pair.U, pair.V, 1 });
        }
    }
    // The old header may set the flag although these files have no tangents. If it stayed set,
    // OnArchiveRead would expect one tangent per corner and refuse the mesh.
    if (tangents == kWithoutTangents) mesh.PolyFormat.IsVertexTangent = false;
    // The map must list every polygon when it is saved, since loading refuses a map whose size
    // differs from the number of polygons.
    if (archive.IsWriting) mesh.FillPolyMap();
    archive.DoArray(&mesh.PolyMap);
    // One material index per entry of PolyMap, not per corner or per group.
    if (format.IsMaterialIndex) archive.DoArray(&mesh.PolyMaterialIndices);
}

// Kept apart from DoPolygons because ReadOldMesh has to read the materials between the two.
void DoSmoothingGroups(CPlugModelMesh& mesh, CClassicArchive& archive)
{
    if (mesh.PolyFormat.IsSmoothingGroup) archive.DoArray(&mesh.PolySmoothingGroups);
}

void DoPolyFormat(SPlugModelMeshPolyFormat& format, CClassicArchive& archive)
{
    // The order of this list is the order of the bytes in the file, so a new flag cannot be put in
    // the middle.
    for (bool* flag : { &format.IsMaterialIndex, &format.IsSmoothingGroup, &format.IsVertexNormal,
                        &format.IsVertexColor, &format.IsVertexTangent, &format.IsDoubleSide }) {
        // Each flag takes a whole byte. It goes through a u8, so that any value other than 0 is
        // read as true.
        u8 value = *flag;
        archive.DoNat8(&value);
        *flag = value;
    }
    DoList(archive, format.UvLayerIds);
}

// Each array is in the file whatever the flags say. SpriteTextureSubIds is left out here because
// chunk 0x009 ends without it, and chunk 0x013 adds it afterwards.
void DoSprites(CPlugModelMesh& mesh, CClassicArchive& archive)
{
    SPlugModelMeshSpriteFormat& format = mesh.SpriteFormat;
    DoBits(archive, &format.Flags);
    format.GlobalDirection.Archive(archive);
    format.PivotPoint.Archive(archive);
    archive.DoNat16(&format.TextureAtlasColumns);
    archive.DoNat16(&format.TextureAtlasRows);
    archive.DoArray(&mesh.SpriteVertexIndices);
    archive.DoArray(&mesh.SpriteDiameters);
    archive.DoArray(&mesh.SpriteColors);
    archive.DoArray(&mesh.SpriteRotAngles);
    archive.DoArray(&mesh.SpriteXYRatios);
    archive.DoArray(&mesh.SpriteTextureAtlases);
    archive.DoArray(&mesh.SpriteMaterialIndices);
}

// The data of a stream is raw bytes whose length must match the vertex count: 100 vertices with 12
// bytes each need 1200. OnArchiveRead checks this, as the vertices are in another chunk.
void DoVertexStreams(CPlugModelMesh& mesh, CClassicArchive& archive)
{
    archive.DoCount(&mesh.VertexStreams, 16);
    for (SPlugModelMeshVertexStream& stream : mesh.VertexStreams) {
        stream.Name.Archive(archive);
        archive.DoNat32(&stream.Kind);
        archive.DoNat32(&stream.BytesPerVertex);
        archive.DoArray(&stream.Data);
    }
}

// The headers of older files: one form also holds VertexInfluenceCount, the other one IsDoubleSide.
enum EOldHeader { kWithInfluences, kWithDoubleSide };

void ReadOldFormat(CPlugModelMesh& mesh, CClassicArchive& archive, EOldHeader kind)
{
    u32 flags = 0, uvLayers = 0, more = 0;
    archive.DoNat32(&flags);
    archive.DoNat32(&uvLayers);
    archive.DoNat32(&more);
    // Tested before the count is used to size UvLayerIds, so a damaged count cannot cause a huge
    // allocation.
    if (uvLayers > kMaxUvLayers) archive.ThrowCorrupted("Too many UV layers");
    SPlugModelMeshPolyFormat& format = mesh.PolyFormat;
    // Each bit stands for one optional array. For example, flags = 5 (1 + 4) means material
    // indices and normals, without smoothing groups or colors.
    format.IsMaterialIndex = flags & 1;
    format.IsSmoothingGroup = flags & 2;
    format.IsVertexNormal = flags & 4;
    format.IsVertexColor = flags & 8;
    // The old header only counts the layers, so they get default ids.
    format.UvLayerIds.assign(uvLayers, {});
    format.IsVertexTangent = more & 1;
    // This form ends after the three numbers. The influence count must not be read here, as the
    // next bytes already belong to the polygons.
    if (kind == kWithDoubleSide) {
        format.IsDoubleSide = more & 2;
        return;
    }
    u16 influences = 0, reserved = 0;
    archive.DoNat16(&influences);
    archive.DoNat16(&reserved);
    mesh.VertexInfluenceCount = influences;
}

// The old form stores vertex and position side by side and knows one target per shape. The pairs
// (4, p) and (9, q) become VertexIndices {4, 9} and one target with Positions {p, q} and weight 1.
void ReadOldBlendShapes(CPlugModelMesh& mesh, CClassicArchive& archive)
{
    struct SMovedVertex {
        u32 Vertex;
        GmVec3 Position;
    };
    archive.DoCount(&mesh.BlendShapes, 8);
    for (SPlugModelMeshBlendShape& shape : mesh.BlendShapes) {
        shape.Name.Archive(archive);
        std::vector<SMovedVertex> moved;
        archive.DoArray(&moved);
        shape.Targets.resize(1);
        shape.Targets[0].Weight = 1;
        for (const auto& [vertex, position] : moved) {
            shape.VertexIndices.push_back(vertex);
            shape.Targets[0].Positions.push_back(position);
        }
    }
}

void ReadUnnamedMaterials(CPlugModelMesh& mesh, CClassicArchive& archive)
{
    CFastBuffer<CMwNodRef<CPlugMaterial>> materials;
    archive.DoNodList(&materials);
    // The names are made from the size of the list, so it has to start empty for the numbering to
    // begin at 0.
    mesh.Materials.clear();
    for (const CMwNodRef<CPlugMaterial>& material : materials)
        mesh.Materials.push_back({ CMwId("Material" + Grouped(mesh.Materials.size())), material });
}

void ReadShadersAsMaterials(CPlugModelMesh& mesh, CClassicArchive& archive)
{
    CFastBuffer<CMwNodRef<CPlugShader>> shaders;
    archive.DoNodList(&shaders);
    // The list gets an entry for null shaders too. Skipping them would move the later materials to
    // other indices, and the polygons refer to materials by index.
    mesh.Materials.assign(shaders.size(), {});
    for (u32 i = 0; i < shaders.size(); ++i)
        if (shaders[i]) mesh.Materials[i].Material = new CPlugMaterial(shaders[i].Get());
}

// Reads the bones of each vertex, and the weights of all but its last bone. Drops them unless the vertices of the mesh
// have `Count` bones each.
template <u32 Count> void ReadOldestInfluences(CPlugModelMesh& mesh, CClassicArchive& archive)
{
    // There are four bone bytes whatever Count is, so an element takes 8, 12 or 16 bytes for 2, 3
    // or 4 bones.
    struct SInfluences {
        u8 Bones[4];
        float Weights[Count - 1];
    };
    std::vector<SInfluences> vertices;
    archive.DoArray(&vertices);
    // This test comes after the read on purpose. The file holds the lists for 2, 3 and 4 bones one
    // after the other, and an unwanted one still has to be consumed.
    if (mesh.VertexInfluenceCount != Count) return;
    for (const SInfluences& vertex : vertices) {
        // Only the first Count bytes are bones in use. With Count = 3, a vertex adds 3 indices and
        // 2 weights, which is the flat form that DoInfluences uses.
        mesh.InfluenceIndices.insert(mesh.InfluenceIndices.end(), vertex.Bones, vertex.Bones + Count);
        mesh.InfluenceWeights.insert(mesh.InfluenceWeights.end(), vertex.Weights, vertex.Weights + Count - 1);
    }
}

void ReadOldestPolygon(CPlugModelMesh& mesh, CClassicArchive& archive)
{
    struct SCorner {
        u32 Vertex = 0;
        GmVec3 Normal;
        GmVec4 Color;
        GmVec2 Uv;
    };
    u32 cornerCount = 0, material = 0, unused = 0;
    archive.DoNat32(&cornerCount);
    // Grows as corners are read, so a large cornerCount alone does not reserve memory.
    std::vector<SCorner> corners;
    for (u32 i = 0; i < cornerCount; ++i) {
        SCorner& corner = corners.emplace_back();
        archive.DoNat32(&corner.Vertex);
        corner.Normal.Archive(archive);
        corner.Color.Archive(archive);
        std::vector<GmVec2> uvs;
        archive.DoArray(&uvs);
        // Only the first UV is kept, to match the single layer that ReadOldestMesh declares. A
        // corner without UVs keeps the default.
        if (!uvs.empty()) corner.Uv = uvs[0];
    }
    archive.DoNat32(&material);
    archive.DoNat32(&unused);
    // The polygon has been consumed completely by now, so leaving here keeps the archive in step.
    // A group with a corner count of 0 would be refused by OnArchiveRead.
    if (corners.empty()) return;

    // AddPolygon returns the index of the new polygon. It has to run before anything is stored,
    // because the lines below write by index and rely on the room it made.
    mesh.PolyMaterialIndices[mesh.AddPolygon(cornerCount)] = material;
    // The new polygon is the last one. `place` is the position of its first corner in the lists of
    // its group.
    auto [lists, place, end] = mesh.GetPoly(mesh.GetPolyCount() - 1);
    for (u32 i = 0; i < cornerCount; ++i) {
        lists.VertexIndices[place + i] = corners[i].Vertex;
        lists.Normals[place + i] = corners[i].Normal;
        lists.Colors[place + i] = corners[i].Color;
        lists.UvsByCorner[place + i] = corners[i].Uv;
    }
}

void ReadOldestMesh(CPlugModelMesh& mesh, CClassicArchive& archive)
{
    // These files do not describe their format, so it is set to what each corner in them holds.
    // This must come before the first polygon is added, because the format decides which lists a
    // polygon has.
    mesh.PolyFormat.IsMaterialIndex = mesh.PolyFormat.IsVertexNormal = mesh.PolyFormat.IsVertexColor = true;
    mesh.PolyFormat.IsSmoothingGroup = false;
    mesh.PolyFormat.UvLayerIds.assign(1, {});
    archive.DoArray(&mesh.Positions);
    u32 unused = 0, polyCount = 0;
    archive.DoNat32(&unused);
    archive.DoNat32(&mesh.VertexInfluenceCount);
    std::vector<u8> bones; // for vertices with one bone each
    archive.DoArray(&bones);
    // A vertex with a single bone needs no weight. The bytes are widened to the u32 indices used
    // everywhere else.
    if (mesh.VertexInfluenceCount == 1) mesh.InfluenceIndices.assign(bones.begin(), bones.end());
    // The count can match at most one of the three calls, so the influences are filled once or,
    // for a count of 0 or 1, not at all by them.
    ReadOldestInfluences<2>(mesh, archive);
    ReadOldestInfluences<3>(mesh, archive);
    ReadOldestInfluences<4>(mesh, archive);
    DoList(archive, mesh.InfluenceIds);
    archive.DoNat32(&polyCount);
    for (u32 i = 0; i < polyCount; ++i) ReadOldestPolygon(mesh, archive);
    // The shaders follow the polygons, so the material indices read above can only be checked once
    // loading has ended.
    ReadShadersAsMaterials(mesh, archive);
}

// Reads the vertices and polygons of a mesh from older files, which hold both in one chunk. The forms with higher chunk
// numbers hold more.
void ReadOldMesh(CPlugModelMesh& mesh, CClassicArchive& archive, u32 chunk)
{
    // A leading number that is not kept. Chunk 0x00A, which is otherwise similar, has none.
    u32 unused = 0;
    archive.DoNat32(&unused);
    ReadOldFormat(mesh, archive, kWithInfluences);
    archive.DoArray(&mesh.Positions);
    // The arrays are present only if the header gave a count above 0.
    if (mesh.VertexInfluenceCount) DoInfluences(mesh, archive);
    // Chunks 1 and 2 have the pairs of vertex and position, while 5, 7 and 8 already use the
    // current form.
    chunk < 5 ? ReadOldBlendShapes(mesh, archive) : DoBlendShapes(mesh, archive);
    // Chunks 1, 2 and 5 have no tangents. Chunks 7 and 8 have pairs, if their header says so.
    DoPolygons(mesh, archive, chunk < 7 ? kWithoutTangents : kTangentPairs);
    // The material list exists only together with material indices. It holds shaders in chunk 1,
    // materials without names in 2, 5 and 7, and named materials in 8.
    if (mesh.PolyFormat.IsMaterialIndex) {
        if (chunk == 1)
            ReadShadersAsMaterials(mesh, archive);
        else
            chunk < 8 ? ReadUnnamedMaterials(mesh, archive) : DoMaterials(mesh, archive);
    }
    DoSmoothingGroups(mesh, archive);
}

// For chunks that hold polygons without vertices. Their header has no influence count, so
// VertexInfluenceCount is left untouched here.
void ReadOldPolygons(CPlugModelMesh& mesh, CClassicArchive& archive, EPolyTangents tangents)
{
    ReadOldFormat(mesh, archive, kWithDoubleSide);
    DoPolygons(mesh, archive, tangents);
    DoSmoothingGroups(mesh, archive);
}

} // namespace

// The format flags are read-only for tools because the size of an array depends on each of them.
// PolyIsDoubleSide can be changed, since no array goes with it.
MW_CLASS_TABLE(CPlugModelMesh) = {
    .ClassId = 0x09073000,
    .Factory = MwNew<CPlugModelMesh>,
    .Members = {
        VALUE(u32, VertexCount, .Access = kRead, GET(GetVertexCount)),
        VALUE(u32, InfluenceCount, .Access = kRead, GET(GetInfluenceCount)),
        VALUE(u32, BlendShapeCount, .Access = kRead, GET(GetBlendShapeCount)),
        VALUE(u32, FrameCount, .Access = kRead, GET(GetFrameCount)),
        FIELD(VertexInfluenceCount, .Access = kRead),
        VALUE(u32, PolyCount, .Access = kRead, GET(GetPolyCount)),
        VALUE(u32, TriCount, .Access = kRead, GET(GetTriCount)),
        VALUE(u32, QuadCount, .Access = kRead, GET(GetQuadCount)),
        FIELD_AS(PolyIsMaterialIndex, PolyFormat.IsMaterialIndex, .Access = kRead),
        FIELD_AS(PolyIsSmoothingGroup, PolyFormat.IsSmoothingGroup, .Access = kRead),
        FIELD_AS(PolyIsVertexNormal, PolyFormat.IsVertexNormal, .Access = kRead),
        FIELD_AS(PolyIsVertexColor, PolyFormat.IsVertexColor, .Access = kRead),
        VALUE(u32, PolyVertexUvLayerCount, .Access = kRead, GET(GetUvLayerCount)),
        FIELD_AS(PolyIsVertexTangent, PolyFormat.IsVertexTangent, .Access = kRead),
        FIELD_AS(PolyIsDoubleSide, PolyFormat.IsDoubleSide),
        VALUE(u32, SpriteCount, .Access = kRead, GET(GetSpriteCount)),
        BITS_READ(SpriteIsMaterialIndex, SpriteFormat.Flags),
        BITS_READ(SpriteIsDiameter, SpriteFormat.Flags),
        BITS_READ(SpriteIsColor, SpriteFormat.Flags),
        BITS_READ(SpriteIsRotAngle, SpriteFormat.Flags),
        BITS_READ(SpriteIsXYRatio, SpriteFormat.Flags),
        BITS_READ(SpriteIsTextureAtlas, SpriteFormat.Flags),
        BITS_READ(SpriteIsTextureSubId, SpriteFormat.Flags),
        NODE(Exts, CMwNod, .Access = kRead | kAdd | kRemove, ADD(AddExt)),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& mesh, CClassicArchive& archive) { ReadOldestMesh(mesh, archive); }},
        {0x001, kReadOnly, [](Self& mesh, CClassicArchive& archive) { ReadOldMesh(mesh, archive, 1); }},
        {0x002, kReadOnly, [](Self& mesh, CClassicArchive& archive) { ReadOldMesh(mesh, archive, 2); }},
        {0x003, kSaved, [](Self& mesh, CClassicArchive& archive) { archive.DoArray(&mesh.FramePositions); }},
        {0x004, kSaved, [](Self& mesh, CClassicArchive& archive) { mesh.BlendShapesId.Archive(archive); }},
        {0x005, kReadOnly, [](Self& mesh, CClassicArchive& archive) { ReadOldMesh(mesh, archive, 5); }},
        {0x006, kReadOnly, [](Self&, CClassicArchive& archive) { archive.SkipData(20); }},
        {0x007, kReadOnly, [](Self& mesh, CClassicArchive& archive) { ReadOldMesh(mesh, archive, 7); }},
        {0x008, kReadOnly, [](Self& mesh, CClassicArchive& archive) { ReadOldMesh(mesh, archive, 8); }},
        {0x009, kReadOnly, [](Self& mesh, CClassicArchive& archive) { DoSprites(mesh, archive); }},
        {0x00A, kReadOnly, [](Self& mesh, CClassicArchive& archive) {
            // Unlike in ReadOldMesh, the materials come before the influences and are present even
            // if the polygons have no material indices.
            ReadOldFormat(mesh, archive, kWithInfluences);
            archive.DoArray(&mesh.Positions);
            DoMaterials(mesh, archive);
            if (mesh.VertexInfluenceCount) DoInfluences(mesh, archive);
            DoBlendShapes(mesh, archive);
            DoPolygons(mesh, archive, kTangentPairs);
            DoSmoothingGroups(mesh, archive);
        }},
        {0x00B, kSaved, [](Self& mesh, CClassicArchive& archive) {
            archive.DoArray(&mesh.Spheres);
            archive.DoArray(&mesh.Boxes);
        }},
        {0x00C, kSaved, [](Self& mesh, CClassicArchive& archive) { archive.DoNodList(&mesh.Exts); }},
        {0x00D, kReadOnly, [](Self& mesh, CClassicArchive& archive) {
            // The older form of chunk 0x010. It has no LineOptions, so that field keeps the value
            // it had.
            archive.DoArray(&mesh.Lines);
            archive.DoArray(&mesh.LineColors);
        }},
        {0x00E, kSaved, [](Self& mesh, CClassicArchive& archive) { DoVertices(mesh, archive); }},
        {0x00F, kReadOnly, [](Self& mesh, CClassicArchive& archive) { ReadOldPolygons(mesh, archive, kTangentPairs); }},
        {0x010, kSaved, [](Self& mesh, CClassicArchive& archive) {
            archive.DoNat32(&mesh.LineOptions);
            archive.DoArray(&mesh.Lines);
            archive.DoArray(&mesh.LineColors);
        }},
        {0x011, kSaved, [](Self& mesh, CClassicArchive& archive) { DoVertexStreams(mesh, archive); }},
        {0x012, kReadOnly, [](Self& mesh, CClassicArchive& archive) { ReadOldPolygons(mesh, archive, kTangents); }},
        {0x013, kSaved, [](Self& mesh, CClassicArchive& archive) {
            // DoSprites is shared with the old chunk 0x009, so the list that came later is
            // appended after it.
            DoSprites(mesh, archive);
            DoList(archive, mesh.SpriteTextureSubIds);
        }},
        {0x014, kSaved, [](Self& mesh, CClassicArchive& archive) {
            u32 version = 0;
            // If the version is not accepted, the rest of the chunk is left unread.
            if (!CheckChunkVersion(archive, &version)) return;
            // Must come first, since DoPolygons and DoSmoothingGroups look at the format to know
            // which arrays follow.
            DoPolyFormat(mesh.PolyFormat, archive);
            DoPolygons(mesh, archive, kTangents);
            DoSmoothingGroups(mesh, archive);
        }},
    },
};

// Conversions use the indices without checking them, so a mesh with indices that lead outside is refused here.
void CPlugModelMesh::OnArchiveRead()
{
    const u32 vertices = GetVertexCount(), influences = VertexInfluenceCount;
    const auto check = [](bool isSound) {
        if (!isSound) throw CClassicBufferException{ 0, u"The parts of a mesh do not fit together" };
    };
    const auto checkBelow = [&](const std::vector<u32>& indices, size_t count) {
        // The test for an empty list is needed because std::ranges::max has no defined result for
        // an empty range.
        check(indices.empty() || std::ranges::max(indices) < count);
    };
    // kNoMaterial is a valid value for a part without a material, although it is not an index into
    // Materials.
    const auto checkMaterials = [&](u32 material) { check(material == kNoMaterial || material < Materials.size()); };

    // The cast makes the product 64 bits wide on 64-bit builds. In 32 bits a large product could
    // wrap around to a small number that happens to match.
    check(InfluenceIndices.size() == size_t(vertices) * influences);
    // A count of 0 needs its own case, because 0 - 1 would wrap around to the largest u32.
    check(InfluenceWeights.size() == (influences ? size_t(vertices) * (influences - 1) : 0));
    checkBelow(InfluenceIndices, InfluenceIds.size());
    check(FramePositions.size() == size_t(vertices) * GetFrameCount());
    for (const SPlugModelMeshVertexStream& stream : VertexStreams)
        check(stream.Data.size() == size_t(vertices) * stream.BytesPerVertex);
    for (const SPlugModelMeshBlendShape& shape : BlendShapes) {
        checkBelow(shape.VertexIndices, vertices);
        // Positions are matched to vertices by their place in the list, so both lists must be
        // equally long.
        for (const SPlugModelMeshBlendTarget& target : shape.Targets)
            check(target.Positions.size() == shape.VertexIndices.size());
    }

    const SPlugModelMeshPolyFormat& format = PolyFormat;
    check(format.UvLayerCount() <= kMaxUvLayers);
    std::set<u32> cornerCounts; // all polygons with the same number of corners must be in one group
    for (const SPlugModelMeshPolyGroup& group : PolyGroups) {
        const size_t corners = group.VertexIndices.size();
        // The count is tested before the remainder, as dividing by 0 is undefined. A group of
        // quads with 10 indices is refused, because 10 % 4 is 2.
        check(group.CornerCount && corners % group.CornerCount == 0);
        // insert reports false for a number that is already in the set, so a second group of quads
        // is refused.
        check(cornerCounts.insert(group.CornerCount).second);
        checkBelow(group.VertexIndices, vertices);
        // An array that the format turns off must be empty. This way the flags alone tell whether
        // an array can be used.
        check(group.Normals.size() == (format.IsVertexNormal ? corners : 0));
        check(group.Colors.size() == (format.IsVertexColor ? corners : 0));
        check(group.UvsByCorner.size() == corners * format.UvLayerCount());
        check(group.Tangents.size() == (format.IsVertexTangent ? corners : 0));
    }
    // for each group, which of its polygons PolyMap lists: each must be there exactly once
    std::vector<std::vector<bool>> isListed;
    size_t polyCount = 0;
    for (const SPlugModelMeshPolyGroup& group : PolyGroups) {
        isListed.emplace_back(group.PolyCount());
        polyCount += group.PolyCount();
    }
    FillPolyMap(); // the oldest files have no PolyMap
    // With the sizes equal and no polygon listed twice, none can be missing. Two triangles in
    // group 0 and one quad in group 1 need three entries, such as (0, 0), (1, 0), (0, 1), in any
    // order.
    check(PolyMap.size() == polyCount);
    for (const auto [group, index] : PolyMap) {
        // The order of the tests matters: `group` must be known to be in range before it selects a
        // list, and `index` before it selects an entry.
        check(group < PolyGroups.size() && index < isListed[group].size() && !isListed[group][index]);
        isListed[group][index] = true;
    }
    // Runs after FillPolyMap, because these sizes are compared with the completed map.
    check(PolyMaterialIndices.size() == (format.IsMaterialIndex ? PolyMap.size() : 0));
    check(PolySmoothingGroups.size() == (format.IsSmoothingGroup ? PolyMap.size() : 0));
    std::ranges::for_each(PolyMaterialIndices, checkMaterials);

    const auto& flags = SpriteFormat.Flags;
    checkBelow(SpriteVertexIndices, vertices);
    const auto checkSprites = [&](const auto& list, bool isUsed) {
        // A list whose flag is off may have any length, in contrast to the polygon arrays, which
        // must then be empty.
        check(!isUsed || list.size() == SpriteVertexIndices.size());
    };
    checkSprites(SpriteDiameters, flags.SpriteIsDiameter);
    checkSprites(SpriteColors, flags.SpriteIsColor);
    checkSprites(SpriteRotAngles, flags.SpriteIsRotAngle);
    checkSprites(SpriteXYRatios, flags.SpriteIsXYRatio);
    checkSprites(SpriteTextureAtlases, flags.SpriteIsTextureAtlas);
    checkSprites(SpriteMaterialIndices, flags.SpriteIsMaterialIndex);
    checkSprites(SpriteTextureSubIds, flags.SpriteIsTextureSubId);
    // The values are checked even if the flag for sprite materials is off.
    std::ranges::for_each(SpriteMaterialIndices, checkMaterials);

    // Colors are matched to lines by index, so each line needs one.
    check(LineColors.size() == Lines.size());
    for (const SPlugModelMeshLine line : Lines) check(line.Vertex0 < vertices && line.Vertex1 < vertices);
    for (const SPlugModelMeshSphere& sphere : Spheres) checkMaterials(sphere.MaterialIndex);
    for (const SPlugModelMeshBox& box : Boxes) checkMaterials(box.MaterialIndex);
}

// Adding the same node again does nothing. Nodes are compared by address, so two separate nodes
// with equal content are both kept.
void CPlugModelMesh::AddExt(CMwNod* ext)
{
    if (std::ranges::find(Exts, ext, &CMwNodRef<CMwNod>::Get) == Exts.end()) Exts.push_back(ext);
}
