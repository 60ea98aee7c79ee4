#pragma once

#include "game/asset_editors/animation/posing.h"
#include "plug/anim/anim_clip.h"

// The joint of a foreign skeleton for each standard joint: kNoJoint for what the skeleton lacks, and for fingers and
// jaw, which are not searched. GuessStdJoints finds the joints by the build of a human being, whatever their names are,
// and returns nothing for another build.
using CStdJointMap = std::array<u16, kStdJointCount>;
std::optional<CStdJointMap> GuessStdJoints(const CPlugSkel& skel);

// Transfers the motion of another body to a character of another size, so that hands and feet come to the right places.
class CClipRetargeting {
public:
    // Returns false if `skel` lacks a standard joint other than those of fingers and jaw, if `sourceSkel` is not built
    // like a human being, or if `source` has no frames or another number of joints than `sourceSkel`.
    bool Init(CPlugSkel& skel, const SPlugAnimBakedClip& source, const CPlugSkel& sourceSkel);

    u32 GetFrameCount() const { return m_Source->Timing.KeyCount; }
    SPlugAnimPose GetPose(u32 frame) const;

private:
    void AlignBoneFromParent(SPlugAnimPose& pose, std::span<const GmTransQuat> source, u32 stdJoint) const;
    void MoveJoint(SPlugAnimPose& pose, u32 stdJoint, const GmVec3& way) const;
    void KeepApart(SPlugAnimPose& pose, u32 left, u32 right, float distance) const;
    u16 GetJoint(u32 stdJoint) const { return m_Skel->Setup->StdJoints[stdJoint]; }
    const GmVec3& GetPlace(const SPlugAnimPose& pose, u32 stdJoint) const
    {
        return pose.Globals[GetJoint(stdJoint)].Trans;
    }

    CMwNodRef<CPlugSkel> m_Skel;
    const SPlugAnimBakedClip* m_Source = nullptr;
    const CPlugSkel* m_SourceSkel = nullptr;
    CStdJointMap m_SourceJoints = {};
    GmQuat m_BodyTurn; // how the character's hips are turned, compared to those of the source
    float m_Scale = 1;
    GmVec3 m_SourceShift; // moves the source's clip so that it begins above the origin
    float m_RootLift = 0;
};
