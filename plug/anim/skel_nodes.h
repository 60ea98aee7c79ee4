#pragma once

#include "plug/anim/skel.h"

// A node of an artist's scene that may become a joint.
struct SPlugSkelSourceNode {
    CFastString Name;
    u16 Parent = kNoJoint;
    GmIso4 Global;
};

// Creates a skeleton from the nodes. Nodes with "_End" in their names are left out, because they only show where a bone
// ends. Nodes whose names begin with '#' become sockets of the joints above them. Returns null unless the other nodes
// have exactly one root. `error` gets a text if there is no root, but not if there are several.
CMwNodRef<CPlugSkel> CreateSkelFromNodes(std::span<const SPlugSkelSourceNode> nodes, CFastStringInt* error);
