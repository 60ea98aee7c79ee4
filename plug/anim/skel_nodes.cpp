/*
 * Turns the nodes of a scene into a skeleton by visiting them from the roots down, so that the
 * joint above a node is known before the node itself.
 */
#include "plug/anim/skel_nodes.h"

CMwNodRef<CPlugSkel> CreateSkelFromNodes(std::span<const SPlugSkelSourceNode> nodes, CFastStringInt* error)
{
    std::vector<CMwId> names;
    std::vector<u32> parents;
    for (const SPlugSkelSourceNode& node : nodes) {
        names.emplace_back(node.Name);
        parents.push_back(node.Parent);
    }
    const CMwNodRef<CPlugSkel> skel(new CPlugSkel);
    // For each node, the joint that was made from it, or else from the nearest node above it.
    std::vector<u16> nearestJoints(nodes.size(), kNoJoint);
    for (const u16 index : SortNodesDepthFirst(names, parents)) {
        const auto& [name, parent, global] = nodes[index];
        const u16 above = parent == kNoJoint ? kNoJoint : nearestJoints[parent];
        // Set before the node is judged, so that nodes below a skipped one attach to the nearest
        // joint higher up. With "#grip" under "Arm_End" under "Hips", "grip" becomes a socket of
        // "Hips".
        nearestJoints[index] = above;
        if (name.find("_End") != name.npos) continue;
        if (!name.starts_with('#'))
            nearestJoints[index] = skel->AddJoint(names[index], above, global);
        else if (above != kNoJoint)
            skel->Sockets.push_back(
                { CMwId(name.substr(1)), above, GmIso4(global).MultLeftInverse(skel->RefGlobalJoints[above]) });
    }
    if (skel->GetJointCount() == 0) {
        *error += u"No Joints";
        return {};
    }
    if (skel->GetRootCount() != 1) {
        Log("more than one root on skel");
        return {};
    }
    // AddJoint leaves the derived lists alone, so they are built once here.
    skel->UpdateDerived();
    return skel;
}
