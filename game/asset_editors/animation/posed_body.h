#pragma once

#include "game/asset_editors/animation/posing.h"
#include "plug/physics/gm_surf_mesh.h"

// The surface of a character in its present pose, in the character's own space. `VertexJoints` has, for each vertex,
// the joint that a click there finds.
struct SPosedSkin {
    // `joints` are the places of the joints of `skel`, in the space of the character. The model may have its joints in
    // another order.
    void Build(const CPlugSolid2Model& model, const CPlugSkel& skel, std::span<const GmTransQuat> joints);
    GmBoxAligned GetBox() const; // an empty box if there are no vertices

    GmSurfMesh Surf;
    std::vector<u32> VertexJoints;

private:
    void AddVisual(CPlugVisual& visual, const CPlugSkel& modelSkel, const CPlugSkel& skel,
                   std::span<const GmTransQuat> joints);
};

// Returns whether the bones of a character at `place` touch static objects or come as near to them as `margin`, and
// which limbs do.
SBodyContact FindBodyContact(const CHmsCollZone& zone, const GmIso4& place, const CPlugSkel& skel,
                             const SPlugAnimPose& pose, float margin = 0);
