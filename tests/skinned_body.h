/*
 * Builds a body whose vertices can be traced back to their joints: joint j owns the vertices 4j to
 * 4j + 3. Positions come from the skeleton's reference pose, and the model keeps the same
 * skeleton.
 */
#pragma once

#include "plug/anim/skel.h"
#include "plug/geometry/solid2_model.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"

#include <cstring>

// Makes a body of squares, which face along z: one at each joint of the skeleton. Each square follows its joint alone.
inline CMwNodRef<CPlugSolid2Model> MakeSkinnedBody(const CMwNodRef<CPlugSkel>& skel, float half = 0.03f)
{
    constexpr float kFullWeight = 1;
    const CMwNodRef<CPlugVisualIndexedTriangles> visual = new CPlugVisualIndexedTriangles;
    const u32 count = skel->GetJointCount();
    visual->SetVertexCount(4 * count);
    visual->SetSkinInfluenceCount(2);
    SPlugVisualSkin& skin = *visual->GetSkin();
    for (u32 joint = 0; joint < count; ++joint) {
        skin.Joints.push_back({ skel->JointNames[joint], s32(joint) });
        for (u32 corner = 0; corner < 4; ++corner) {
            const GmVec3 offset{ corner % 2 ? half : -half, corner / 2 ? half : -half, 0 };
            visual->GetVertexArray()[4 * joint + corner].Pos = skel->RefGlobalJoints[joint].Transl + offset;
            u8* const record = &skin.Vertices[(4 * joint + corner) * CPlugVisual::GetSkinVertexSize(2)];
            // The joint's number is stored in one byte, so the skeleton may have at most 256
            // joints.
            record[0] = u8(joint);
            // The whole weight goes to the first of the two influences.
            std::memcpy(record + 4, &kFullWeight, sizeof kFullWeight);
        }
        // Two triangles share the diagonal from corner 1 to corner 2. Joint 2 gets the indices 8,
        // 9, 10 and 9, 11, 10.
        for (const u32 corner : { 0, 1, 2, 1, 3, 2 }) visual->GetIndices().push_back(u16(4 * joint + corner));
    }
    const CMwNodRef<CPlugSolid2Model> model = new CPlugSolid2Model;
    model->Skel = skel;
    model->ShadedGeoms.emplace_back().Visual = visual.Get();
    return model;
}
