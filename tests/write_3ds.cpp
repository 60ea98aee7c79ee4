/*
 * Builds .3ds files in memory from the inside out: a chunk's length covers all that lies in it, so
 * inner chunks are made first and handed as finished bytes to Make3dsChunk for the outer one.
 * Write3ds joins two branches under one root, the meshes and the nodes that place them, and a node
 * finds its mesh by name. Make3dsBox and Make3dsTorus make input for it. Counts are cut to 16
 * bits, so a mesh can have at most 65,535 vertices and as many faces.
 */
#include "tests/write_3ds.h"

#include <bit>

static void Append(std::vector<u8>& bytes, const std::vector<u8>& more)
{
    bytes.insert(bytes.end(), more.begin(), more.end());
}

static std::vector<u8> MeshChunk(const S3dsTestMesh& mesh)
{
    std::vector<u8> faceLists, lists = Make3dsChunk(0x4110, u16(mesh.Vertices.size()), mesh.Vertices);
    // The lists of materials and smoothing groups go inside the face chunk, behind the faces.
    // Texture coordinates and the matrix are neighbours of that chunk instead.
    for (const auto& [name, faces] : mesh.Materials)
        Append(faceLists, Make3dsChunk(0x4130, name, u16(faces.size()), faces));
    if (!mesh.SmoothingGroups.empty()) Append(faceLists, Make3dsChunk(0x4150, mesh.SmoothingGroups));
    std::vector<std::array<u16, 4>> faces;
    for (const auto& [a, b, c] : mesh.Faces) faces.push_back({ a, b, c, 7 });
    Append(lists, Make3dsChunk(0x4120, u16(faces.size()), faces, faceLists));
    if (!mesh.Uvs.empty()) Append(lists, Make3dsChunk(0x4140, u16(mesh.Uvs.size()), mesh.Uvs));
    if (!mesh.Matrix.empty()) Append(lists, Make3dsChunk(0x4160, mesh.Matrix));
    return Make3dsChunk(0x4000, mesh.Name, Make3dsChunk(0x4100, lists));
}

template <class Key> static std::vector<u8> TrackChunk(u16 id, const std::vector<Key>& keys)
{
    // Without keys the node gets no track at all, as Append adds nothing for an empty list.
    if (keys.empty()) return {};
    // With nothing but u16 inside, the struct has no padding and can be copied as raw bytes: a
    // rotation key takes 6 + 16 = 22. A float member would bring in two stray bytes before the
    // value.
    struct SKey {
        u16 Frame[2], SplineFlags;
        std::array<u16, sizeof(Key) / 2> Value;
    };
    std::vector<SKey> body;
    for (const Key& key : keys) body.push_back({ {}, 0, std::bit_cast<decltype(SKey::Value)>(key) });
    return Make3dsChunk(id, u16(0), u32(0), u32(0), u32(keys.size()), body);
}

static std::vector<u8> NodeChunk(const S3dsTestNode& node)
{
    std::vector<u8> body = Make3dsChunk(0xB030, node.Id);
    Append(body, Make3dsChunk(0xB010, node.Name, u16(0), u16(0), node.Parent));
    if (!node.ParentName.empty()) Append(body, Make3dsChunk(0x80F0, node.ParentName));
    if (!node.InstanceName.empty()) Append(body, Make3dsChunk(0xB011, node.InstanceName));
    Append(body, Make3dsChunk(0xB013, node.Pivot));
    Append(body, TrackChunk(0xB020, node.Positions));
    Append(body, TrackChunk(0xB021, node.Rotations));
    Append(body, TrackChunk(0xB022, node.Scales));
    return Make3dsChunk(0xB002, body);
}

std::vector<u8> Write3ds(const std::vector<S3dsTestMesh>& meshes, const std::vector<S3dsTestNode>& nodes,
                         const std::string& program)
{
    std::vector<u8> editor = Make3dsChunk(0x3D3E, u32(3));
    std::vector<u8> keyframer = Make3dsChunk(0xB00A, u16(5), program, u32(249));
    for (const S3dsTestMesh& mesh : meshes) Append(editor, MeshChunk(mesh));
    for (const S3dsTestNode& node : nodes) Append(keyframer, NodeChunk(node));
    return Make3dsChunk(0x4D4D, Make3dsChunk(0x3D3D, editor), Make3dsChunk(0xB000, keyframer));
}

S3dsTestMesh Make3dsBox(std::string name, const GmVec3& min, const GmVec3& max, bool isSmooth)
{
    S3dsTestMesh mesh;
    mesh.Name = std::move(name);
    // The bits of i choose the corner: bit 0 for x, bit 1 for y, bit 2 for z. Corner 5 lies at
    // max.x, min.y, max.z.
    for (u32 i = 0; i < 8; ++i)
        mesh.Vertices.push_back({ i & 1 ? max.x : min.x, i & 2 ? max.y : min.y, i & 4 ? max.z : min.z });
    const std::array<u16, 4> sides[] = { { 0, 2, 3, 1 }, { 4, 5, 7, 6 }, { 0, 1, 5, 4 },
                                         { 2, 6, 7, 3 }, { 0, 4, 6, 2 }, { 1, 3, 7, 5 } };
    for (const auto& [a, b, c, d] : sides) {
        // Each side adds two faces, so half the size is the number of the side, and the third side
        // gets 1 << 2 = 4. This has to be read before the faces are added.
        const u32 group = isSmooth ? 1 : 1u << (mesh.Faces.size() / 2);
        mesh.Faces.insert(mesh.Faces.end(), { { a, b, c }, { a, c, d } });
        mesh.SmoothingGroups.insert(mesh.SmoothingGroups.end(), { group, group });
    }
    return mesh;
}

std::vector<u8> Make3dsTorus(u32 triangleCount)
{
    constexpr u32 kSide = 100; // each mesh has kSide x kSide squares
    const u32 count = std::max(triangleCount / (2 * kSide * kSide), 1u);
    std::vector<S3dsTestMesh> meshes(count);
    std::vector<S3dsTestNode> nodes(count);
    for (u32 m = 0; m < count; ++m) {
        S3dsTestMesh& mesh = meshes[m];
        nodes[m].Name = mesh.Name = "Part" + std::to_string(m);
        nodes[m].Id = u16(m);
        mesh.Materials = { { "Red", {} }, { "Green", {} }, { "Blue", {} }, { "White", {} } };
        // The last row repeats the points where the next mesh starts, and the last column those of
        // column 0, so each mesh is complete in itself and v can reach 1.
        for (u32 i = 0; i <= kSide; ++i)
            for (u32 j = 0; j <= kSide; ++j) {
                const float u = (float(m) + float(i) / kSide) / float(count), v = float(j) / kSide;
                const float radius = 3 + std::cos(2 * kPi * v);
                mesh.Vertices.push_back(
                    { radius * std::cos(2 * kPi * u), radius * std::sin(2 * kPi * u), std::sin(2 * kPi * v) });
                mesh.Uvs.push_back({ u, v });
                // No square starts at the last row or column. With j = 100 the material index
                // below would be 4, past the end.
                if (i == kSide || j == kSide) continue;
                // A row has 101 points, so i = 1 and j = 2 give a = 103 and b = 204.
                const u16 a = u16(i * (kSide + 1) + j), b = u16(a + kSide + 1), face = u16(mesh.Faces.size());
                mesh.Faces.insert(mesh.Faces.end(), { { a, b, u16(b + 1) }, { a, u16(b + 1), u16(a + 1) } });
                mesh.SmoothingGroups.insert(mesh.SmoothingGroups.end(), { 1, 1 });
                std::vector<u16>& faces = mesh.Materials[j * 4 / kSide].Faces;
                faces.insert(faces.end(), { face, u16(face + 1) });
            }
    }
    return Write3ds(meshes, nodes);
}
