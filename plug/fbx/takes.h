#pragma once

#include "plug/fbx/curve.h"
#include "plug/fbx/scene.h"

// One animation of a scene. Times are in ticks.
struct SFbxTake {
    std::string Name;
    const SFbxObject* Stack = nullptr;  // holds the layers of the animation, in files from version 7 on
    const CFbxRecord* Record = nullptr; // contains the curves, in files before version 7
    bool HasSpan = false;
    s64 Start = 0, Stop = 0;
};

// The animations of a scene, and its clock.
class CFbxTakes {
public:
    explicit CFbxTakes(const CFbxScene& scene);

    const SFbxTake* Find(std::string_view name) const;
    const SFbxTake* GetCurrentOrFirst() const; // null if the file has no takes

    const CFbxScene& Scene;
    const s64 TicksPerSecond;
    const s64 TicksPerFrame; // always above 0
    std::vector<SFbxTake> List;
};

// Tells where some nodes of a scene stand while a take plays.
class CFbxPlayer {
public:
    // `all`: the nodes of the scene. `wanted`: the indices of the nodes to play; kNoFbxNode is ignored there.
    CFbxPlayer(const CFbxTakes& takes, const SFbxTake* take, std::span<const SFbxNode> all,
               std::span<const u32> wanted);

    void SetTime(s64 ticks);
    const SFbxMatrix& GetGlobal(u32 node) const { return m_PlayedNodes[m_SceneToPlayedNode[node]].Place.Global; }

private:
    struct SLayer {
        double Weight = 100; // in percent
        CFbxCurve WeightCurve;
        bool IsAdditive = true, BlendsWholeRotations = true, MultipliesScales = true;
    };
    // What a layer does with the translation, the rotation or the scaling of a node.
    struct SChannel {
        u32 Layer = 0;
        CFbxVector SFbxTransform::*Part = nullptr;
        CFbxVector WithoutKeys{};
        std::array<CFbxCurve, 3> Curves = {};
    };
    struct SNode {
        u32 Parent = 0;
        SFbxTransform Still = {};
        std::vector<SChannel> Channels = {}; // sorted by the layer that they belong to
        SFbxPlace Place = {};
    };

    void ReadLayers(const SFbxObject& stack);
    void ReadChannels(const SFbxObject& model, SNode& node) const;
    void ReadOldChannels(const CFbxRecord& take, const SFbxObject& model, SNode& node) const;
    CFbxCurve ReadCurve(const CFbxRecord& record) const;
    CFbxCurve ReadCurve(const SFbxObject& curveNode, std::string_view property) const;
    void Apply(const SChannel& channel, double time, SFbxTransform& transform) const;

    const CFbxTakes& m_Takes;
    std::vector<SLayer> m_Layers;
    // for each "AnimationCurveNode", the place of its layer in m_Layers
    std::map<const SFbxObject*, u32> m_LayerOfCurveNode;
    std::vector<SNode> m_PlayedNodes; // the wanted nodes and those above them, parents first
    // for each node of the scene, its place in m_PlayedNodes; 0 for the root and for nodes that do not play
    std::vector<u32> m_SceneToPlayedNode;
};
