#pragma once

#include "plug/anim/skel.h"

// A node of an artist's scene that may become a joint.
struct SPlugSkelNode {
    CFastString Name;
    u16 Parent = kNoJoint;
    GmIso4 Global;
};

// Nodes with "_End" in their names only show where a bone ends, and those that begin with '#' become sockets. Null
// unless the other ones hang together.
CMwNodRef<CPlugSkel> CreateSkelFromNodes(std::span<const SPlugSkelNode> nodes, CFastStringInt* error);
