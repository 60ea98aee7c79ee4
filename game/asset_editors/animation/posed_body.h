#pragma once

#include "game/asset_editors/animation/posing.h"
#include "plug/physics/gm_surf_mesh.h"

// The skin of a character in its present pose, in the character's own space. A click finds the joint that moves the
// clicked vertex most.
struct SPosedSkin {
    // The joints are those of a skeleton that may have them in another order than the model.
    void Build(const CPlugSolid2Model& model, const CPlugSkel& skel, std::span<const GmTransQuat> joints);
    GmBoxAligned GetBox() const; // empty without vertices

    GmSurfMesh Surf;
    std::vector<u32> VertexJoints;

private:
    void AddVisual(CPlugVisual& visual, const CPlugSkel& modelSkel, const CPlugSkel& skel,
                   std::span<const GmTransQuat> joints);
};

// Whether the bones of a character that stands at that place reach into what stands still there, or come as near
// to it as the margin.
SBodyContact FindBodyContact(const CHmsCollZone& zone, const GmIso4& place, const CPlugSkel& skel,
                             const SPlugAnimPose& pose, float margin = 0);
