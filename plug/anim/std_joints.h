#pragma once

#include "platform/types.h"

#include <array>

inline constexpr u16 kNoJoint = 0xFFFF;
inline constexpr u32 kStdJointCount = 52;

// The humanoid that the game's characters share. Artists' tools name its joints in their own ways.
struct SPlugStdJoint {
    const char* Name;
    const char* BipedName;
    const char* HumanoidName;
    u16 Parent;
    u16 Mirror; // the one on the other side; itself on the middle line
    enum EKind : u32 { Body, Finger, Head } Kind;
};
extern const std::array<SPlugStdJoint, kStdJointCount> kStdJoints;
inline constexpr u32 kStdLeftHand = 14, kStdRightHand = 33; // each followed by three joints for each of five fingers
