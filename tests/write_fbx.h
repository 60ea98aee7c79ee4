#pragma once

#include "platform/types.h"

#include <string>
#include <variant>
#include <vector>

// A record of an FBX file. WriteFbx makes files of such records for tests, as text or in binary form.
struct SFbxTestRecord {
    using FValue =
        std::variant<s64, double, std::string, std::vector<double>, std::vector<s32>, std::vector<float>, char>;
    std::string Name;
    std::vector<FValue> Values = {};
    std::vector<SFbxTestRecord> Records = {};
};

struct SFbxTestFormat {
    u32 Version = 7400;
    bool IsText = false;
    bool IsPacked = false, IsBigEndian = false; // only for binary files
};
std::string WriteFbx(const std::vector<SFbxTestRecord>& records, const SFbxTestFormat& format);

struct SFbxTestCluster {
    std::string Bone;
    std::vector<s32> Vertices;
    std::vector<double> Weights;
};

struct SFbxTestNode {
    std::string Name;
    std::vector<SFbxTestRecord> Mesh = {}; // none: a plain node
    std::vector<std::pair<std::string, std::vector<double>>> Properties = {};
    std::vector<std::string> Materials = {};
    std::vector<std::string> Parents = { "Scene" };
    // the name of the node whose mesh this node shows; only files from version 7000 on can say that
    std::string MeshOf = {};
    std::vector<SFbxTestCluster> Skin = {};
    std::string SkinningType = {};
};

// A curve that goes straight from key to key.
struct SFbxTestCurve {
    std::string Node;
    char Part;                                   // 'T': position, 'R': rotation, 'S': scale
    char Axis;                                   // 'X', 'Y' or 'Z'
    std::vector<std::pair<double, double>> Keys; // seconds and value
};
using FFbxTestProperties = decltype(SFbxTestNode::Properties);
struct SFbxTestTake {
    std::string Name;
    double Start = 0, Stop = 0;
    std::vector<SFbxTestCurve> Curves = {};
    // A second layer of animation, which only files from version 7000 on have.
    std::vector<SFbxTestCurve> SecondLayerCurves = {};
    FFbxTestProperties SecondLayerProperties = {};
};
inline constexpr double kFbxTicksPerSecond = 46186158000;

std::vector<SFbxTestRecord> MakeFbxScene(const std::vector<SFbxTestNode>& nodes, u32 version,
                                         const std::vector<SFbxTestTake>& takes = {},
                                         const FFbxTestProperties& settings = {});

// Makes a mesh of polygons, with further records such as layers.
std::vector<SFbxTestRecord> MakeFbxMesh(std::vector<double> vertices, const std::vector<std::vector<s32>>& polygons,
                                        std::vector<SFbxTestRecord> more = {});
std::vector<SFbxTestRecord> MakeFbxCubeMesh(double halfSize = 1, u32 uvLayerCount = 0);

// Makes a scene with a torus of about `triangleCount` triangles, with normals and texture coordinates, in four
// materials.
std::vector<SFbxTestRecord> MakeFbxTorusScene(u32 triangleCount, u32 version);
