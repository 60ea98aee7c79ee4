#include "importer/readers/fbx/skeleton.h"

#include "importer/readers/model_limits.h"
#include "plug/anim/skel_nodes.h"
#include "plug/anim/std_skel.h"
#include "plug/fbx/takes.h"

#include <algorithm>

namespace {

// Returns the nodes of `all` whose indices are in `wanted`, placed where they stand at time 0. A node only gets a
// parent if the parent is in `wanted`, too.
std::vector<SPlugSkelSourceNode> PlaceNodes(const CFbxScene& scene, const SFbxImportParams& params,
                                            std::span<const SFbxNode> all, std::span<const u32> wanted)
{
    if (wanted.size() >= kNoJoint) throw CClassicBufferException{ 0, u"Too many joints" };
    const CFbxTakes takes(scene);
    CFbxPlayer player(takes, takes.GetCurrentOrFirst(), all, wanted);
    player.SetTime(0);
    std::vector<SPlugSkelSourceNode> nodes;
    for (const u32 node : wanted) {
        GmIso4 place = player.GetGlobal(node).ToIso4(params.Scale).MultLeft(params.BaseTransform);
        if (!IsUsable(place)) place = {};
        if (params.IsJointRotationReset) place = { {}, place.Transl };
        const auto parent = std::ranges::equal_range(wanted, all[node].Parent);
        nodes.push_back({ all[node].Model->Name, parent ? u16(parent.begin() - wanted.begin()) : kNoJoint, place });
    }
    return nodes;
}

CMwNodRef<CPlugSkel> ReadHumanoid(const CFbxScene& scene, const SFbxImportParams& params, CFastStringInt* error)
{
    const std::vector<SFbxNode> all = scene.GetNodes();
    std::vector<u32> wanted{ FindFbxNode(all, "Hips") };
    if (wanted[0] == kNoFbxNode) {
        *error += u"Skel Root not found : \"Hips\"\r\n";
        return {};
    }
    for (u32 node = wanted[0] + 1; node < all.size() && all[node].Parent >= wanted[0]; ++node) wanted.push_back(node);
    const CMwNodRef<CPlugSkel> rig = CreateSkelFromNodes(PlaceNodes(scene, params, all, wanted), error);
    if (!rig) return {};
    CFastString reason;
    const CMwNodRef<CPlugSkel> skel = ConvertToStdSkel(*rig, EStdJointNaming::Humanoid, &reason);
    if (!skel) *error = Widen(reason);
    return skel;
}

// Makes a skeleton of the nodes whose names begin with JointNamePrefix, such as the parts of a machine that move by
// themselves. The joints of this skeleton have no parents. Returns null if there are no such nodes.
CMwNodRef<CPlugSkel> ReadLooseJoints(const CFbxScene& scene, const SFbxImportParams& params)
{
    const std::vector<SFbxNode> all = scene.GetNodes();
    std::vector<u32> wanted;
    for (u32 node = 1; node < all.size(); ++node)
        if (all[node].Model->Name.starts_with(params.JointNamePrefix)) wanted.push_back(node);
    if (wanted.empty()) return {};
    const CMwNodRef<CPlugSkel> skel(new CPlugSkel);
    for (const SPlugSkelSourceNode& node : PlaceNodes(scene, params, all, wanted))
        skel->AddJoint(CMwId(node.Name), kNoJoint, node.Global);
    skel->UpdateDerived();
    return skel;
}

} // namespace

bool ReadFbxSkeleton(const CFbxScene& scene, const SFbxImportParams& params, CMwNodRef<CPlugSkel>* skel,
                     CFastStringInt* error)
{
    if (params.SkeletonMode == params.FromHips) return bool(*skel = ReadHumanoid(scene, params, error));
    if (params.JointNamePrefix) *skel = ReadLooseJoints(scene, params);
    return true;
}
