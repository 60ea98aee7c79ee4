#pragma once

#include "platform/types.h"

#include <array>

inline constexpr u16 kNoJoint = 0xFFFF;
inline constexpr u32 kStdJointCount = 52;

// A joint of the humanoid that the game's characters share. Artists' tools name these joints in their own ways.
struct SPlugStdJoint {
    const char* Name;
    const char* BipedName;
    const char* HumanoidName;
    u16 Parent;
    u16 Mirror; // the same joint on the other side; joints on the middle line are their own mirrors
    enum EKind : u32 { Body, Finger, Head } Kind;
};
extern const std::array<SPlugStdJoint, kStdJointCount> kStdJoints;

// Places in `kStdJoints`. A hand is followed by the joints of its fingers, the thumb first.
inline constexpr u32 kStdHips = 0, kStdSpine = 9, kStdSpine1 = 10, kStdNeck = 49, kStdHead = 50, kStdLowerJaw = 51;
inline constexpr u32 kStdLeftThigh = 1, kStdLeftCalf = 2, kStdLeftFoot = 3;
inline constexpr u32 kStdRightThigh = 5, kStdRightCalf = 6, kStdRightFoot = 7;
inline constexpr u32 kStdLeftArm = 12, kStdLeftForeArm = 13, kStdLeftHand = 14;
inline constexpr u32 kStdRightArm = 31, kStdRightForeArm = 32, kStdRightHand = 33;
inline constexpr u32 kStdFingerCount = 5, kStdJointsPerFinger = 3;
