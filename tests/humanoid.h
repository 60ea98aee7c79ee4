#pragma once

#include "plug/anim/std_skel.h"

// Returns the place of a standard joint relative to its parent, in metres: arms spread, knees and elbows a little bent.
inline GmVec3 GetHumanoidBone(u32 joint)
{
    // clang-format off
    constexpr GmVec3 kBody[] = {
        { 0, 1, 0 },                                                                          // hips
        { 0.1f, -0.05f, 0 }, { 0, -0.45f, 0.05f }, { 0, -0.42f, -0.05f }, { 0, -0.08f, 0.12f }, // leg
        {}, {}, {}, {},
        { 0, 0.1f, 0 }, { 0, 0.2f, 0 },                                                       // spine
        { 0.05f, 0.2f, 0 }, { 0.15f, 0, 0 }, { 0.3f, 0, -0.03f }, { 0.25f, 0, 0.03f },        // arm
    };
    // clang-format on
    if (const u32 left = kStdJoints[joint].Mirror; left < joint) {
        const GmVec3 bone = GetHumanoidBone(left);
        return { -bone.x, bone.y, bone.z };
    }
    if (joint <= kStdLeftHand) return kBody[joint];
    if (joint >= kStdNeck) return { 0, 0.1f, 0.01f };
    return { 0.03f, 0, kStdJoints[joint].Parent == kStdLeftHand ? 0.01f * float(21 - s32(joint)) : 0 };
}

// Returns a character's skeleton of 42 joints: all standard joints but the tips of the fingers.
inline CMwNodRef<CPlugSkel> MakeHumanoid()
{
    CPlugSkel rig;
    for (u32 joint = 0; joint < kStdJointCount; ++joint) {
        if (std::string_view(kStdJoints[joint].BipedName).ends_with("Nub")) continue;
        GmIso4 place;
        for (u32 i = joint; i != kNoJoint; i = kStdJoints[i].Parent) place.Transl += GetHumanoidBone(i);
        rig.AddJoint(CMwId(kStdJoints[joint].BipedName), kNoJoint, place);
    }
    CFastString error;
    return ConvertToStdSkel(rig, EStdJointNaming::Biped, &error);
}
