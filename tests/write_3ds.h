#pragma once

#include "core/gm/gm.h"

#include <string>

// A mesh in a .3ds file for tests. Everything is in the coordinates of the file, where z points up.
struct S3dsTestMesh {
    std::string Name;
    std::vector<GmVec3> Vertices;
    std::vector<std::array<u16, 3>> Faces;
    std::vector<GmVec2> Uvs;
    std::vector<u32> SmoothingGroups; // one per face
    struct SMaterial {
        std::string Name;
        std::vector<u16> Faces;
    };
    std::vector<SMaterial> Materials;
    std::vector<GmVec3> Matrix; // x, y and z axis, origin; none: the identity
};

struct S3dsTestNode {
    std::string Name; // name of the node's mesh, or "$$$DUMMY"
    u16 Id = 0, Parent = 0xFFFF;
    std::string InstanceName = {};
    GmVec3 Pivot = {};
    std::vector<GmVec3> Positions = {}; // where each key puts the node, relative to its parent; all keys lie at frame 0
    // the turn that each key adds: an angle in radians by the left-hand rule, then the axis; all keys lie at frame 0
    std::vector<std::array<float, 4>> Rotations = {};
    std::vector<GmVec3> Scales = {};
    std::string ParentName = {}; // the parent's name, which Blender writes in place of the parent's id
};

std::vector<u8> Write3ds(const std::vector<S3dsTestMesh>& meshes, const std::vector<S3dsTestNode>& nodes,
                         const std::string& program = "Modeller");

// Makes a box from `min` to `max`. The faces are counter-clockwise when seen from outside. All faces lie in one
// smoothing group if `isSmooth` is set. Otherwise each side has a group of its own.
S3dsTestMesh Make3dsBox(std::string name, const GmVec3& min, const GmVec3& max, bool isSmooth = true);

// Makes a file with a torus in four materials. The torus is cut into meshes of 20,000 triangles, which the format can
// hold. There are as many meshes as fit into `triangleCount`, but at least one.
std::vector<u8> Make3dsTorus(u32 triangleCount);

// Makes a chunk from anything: other chunks, texts with their final zero, numbers and lists of them.
template <class... T> std::vector<u8> Make3dsChunk(u16 id, const T&... parts)
{
    std::vector<u8> bytes;
    const auto append = [&](const void* data, size_t size) {
        for (size_t i = 0; i < size; ++i) bytes.push_back(static_cast<const u8*>(data)[i]);
    };
    const auto put = [&](const auto& part) {
        if constexpr (std::is_same_v<decltype(part), const std::string&>)
            append(part.c_str(), part.size() + 1);
        else if constexpr (requires { part.data(); })
            append(part.data(), part.size() * sizeof(*part.data()));
        else
            append(&part, sizeof part);
    };
    put(id);
    put(u32(0));
    (put(parts), ...);
    for (u32 i = 0; i < 4; ++i) bytes[2 + i] = u8(bytes.size() >> 8 * i);
    return bytes;
}
