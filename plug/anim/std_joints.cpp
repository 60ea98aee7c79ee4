#include "plug/anim/std_joints.h"

// clang-format off
constinit const std::array<SPlugStdJoint, kStdJointCount> kStdJoints = {{
    { "Hips",          "Bip01 Pelvis",        "Hips",                kNoJoint,  0, SPlugStdJoint::Body }, // joint 0
    { "LeftThigh",     "Bip01 L Thigh",       "LeftUpLeg",                  0,  5, SPlugStdJoint::Body },
    { "LeftCalf",      "Bip01 L Calf",        "LeftLeg",                    1,  6, SPlugStdJoint::Body },
    { "LeftFoot",      "Bip01 L Foot",        "LeftFoot",                   2,  7, SPlugStdJoint::Body },
    { "LeftToe",       "Bip01 L Toe0",        "LeftToeBase",                3,  8, SPlugStdJoint::Body },
    { "RightThigh",    "Bip01 R Thigh",       "RightUpLeg",                 0,  1, SPlugStdJoint::Body },
    { "RightCalf",     "Bip01 R Calf",        "RightLeg",                   5,  2, SPlugStdJoint::Body },
    { "RightFoot",     "Bip01 R Foot",        "RightFoot",                  6,  3, SPlugStdJoint::Body },
    { "RightToe",      "Bip01 R Toe0",        "RightToeBase",               7,  4, SPlugStdJoint::Body },
    { "Spine",         "Bip01 Spine",         "Spine",                      0,  9, SPlugStdJoint::Body },
    { "Spine1",        "Bip01 Spine1",        "Spine1",                     9, 10, SPlugStdJoint::Body }, // joint 10
    { "LeftClav",      "Bip01 L Clavicle",    "LeftShoulder",              10, 30, SPlugStdJoint::Body },
    { "LeftArm",       "Bip01 L UpperArm",    "LeftArm",                   11, 31, SPlugStdJoint::Body },
    { "LeftForeArm",   "Bip01 L Forearm",     "LeftForeArm",               12, 32, SPlugStdJoint::Body },
    { "LeftHand",      "Bip01 L Hand",        "LeftHand",                  13, 33, SPlugStdJoint::Body },
    { "LeftFinger1",   "Bip01 L Finger0",     "LeftHandThumb1",            14, 34, SPlugStdJoint::Finger },
    { "LeftFinger11",  "Bip01 L Finger01",    "LeftHandThumb2",            15, 35, SPlugStdJoint::Finger },
    { "LeftFinger12",  "Bip01 L Finger0Nub",  "LeftHandThumb_End",         16, 36, SPlugStdJoint::Finger },
    { "LeftFinger2",   "Bip01 L Finger1",     "LeftHandIndex1",            14, 37, SPlugStdJoint::Finger },
    { "LeftFinger21",  "Bip01 L Finger11",    "LeftHandIndex2",            18, 38, SPlugStdJoint::Finger },
    { "LeftFinger22",  "Bip01 L Finger1Nub",  "LeftHandIndex_End",         19, 39, SPlugStdJoint::Finger }, // joint 20
    { "LeftFinger3",   "Bip01 L Finger2",     "LeftHandMiddle1",           14, 40, SPlugStdJoint::Finger },
    { "LeftFinger31",  "Bip01 L Finger21",    "LeftHandMiddle2",           21, 41, SPlugStdJoint::Finger },
    { "LeftFinger32",  "Bip01 L Finger2Nub",  "LeftHandMiddle_End",        22, 42, SPlugStdJoint::Finger },
    { "LeftFinger4",   "Bip01 L Finger3",     "LeftHandRing1",             14, 43, SPlugStdJoint::Finger },
    { "LeftFinger41",  "Bip01 L Finger31",    "LeftHandRing2",             24, 44, SPlugStdJoint::Finger },
    { "LeftFinger42",  "Bip01 L Finger3Nub",  "LeftHandRing_End",          25, 45, SPlugStdJoint::Finger },
    { "LeftFinger5",   "Bip01 L Finger4",     "LeftHandPinky1",            14, 46, SPlugStdJoint::Finger },
    { "LeftFinger51",  "Bip01 L Finger41",    "LeftHandPinky2",            27, 47, SPlugStdJoint::Finger },
    { "LeftFinger52",  "Bip01 L Finger4Nub",  "LeftHandPinky_End",         28, 48, SPlugStdJoint::Finger },
    { "RightClav",     "Bip01 R Clavicle",    "RightShoulder",             10, 11, SPlugStdJoint::Body }, // joint 30
    { "RightArm",      "Bip01 R UpperArm",    "RightArm",                  30, 12, SPlugStdJoint::Body },
    { "RightForeArm",  "Bip01 R Forearm",     "RightForeArm",              31, 13, SPlugStdJoint::Body },
    { "RightHand",     "Bip01 R Hand",        "RightHand",                 32, 14, SPlugStdJoint::Body },
    { "RightFinger1",  "Bip01 R Finger0",     "RightHandThumb1",           33, 15, SPlugStdJoint::Finger },
    { "RightFinger11", "Bip01 R Finger01",    "RightHandThumb2",           34, 16, SPlugStdJoint::Finger },
    { "RightFinger12", "Bip01 R Finger0Nub",  "RightHandThumb_End",        35, 17, SPlugStdJoint::Finger },
    { "RightFinger2",  "Bip01 R Finger1",     "RightHandIndex1",           33, 18, SPlugStdJoint::Finger },
    { "RightFinger21", "Bip01 R Finger11",    "RightHandIndex2",           37, 19, SPlugStdJoint::Finger },
    { "RightFinger22", "Bip01 R Finger1Nub",  "RightHandIndex_End",        38, 20, SPlugStdJoint::Finger },
    { "RightFinger3",  "Bip01 R Finger2",     "RightHandMiddle1",          33, 21, SPlugStdJoint::Finger }, // joint 40
    { "RightFinger31", "Bip01 R Finger21",    "RightHandMiddle2",          40, 22, SPlugStdJoint::Finger },
    { "RightFinger32", "Bip01 R Finger2Nub",  "RightHandMiddle_End",       41, 23, SPlugStdJoint::Finger },
    { "RightFinger4",  "Bip01 R Finger3",     "RightHandRing1",            33, 24, SPlugStdJoint::Finger },
    { "RightFinger41", "Bip01 R Finger31",    "RightHandRing2",            43, 25, SPlugStdJoint::Finger },
    { "RightFinger42", "Bip01 R Finger3Nub",  "RightHandRing_End",         44, 26, SPlugStdJoint::Finger },
    { "RightFinger5",  "Bip01 R Finger4",     "RightHandPinky1",           33, 27, SPlugStdJoint::Finger },
    { "RightFinger51", "Bip01 R Finger41",    "RightHandPinky2",           46, 28, SPlugStdJoint::Finger },
    { "RightFinger52", "Bip01 R Finger4Nub",  "RightHandPinky_End",        47, 29, SPlugStdJoint::Finger },
    { "Neck",          "Bip01 Neck",          "Neck",                      10, 49, SPlugStdJoint::Head },
    { "Head",          "Bip01 Head",          "Head",                      49, 50, SPlugStdJoint::Head }, // joint 50
    { "LowerJaw",      "LowerJaw",            "Jaw",                       50, 51, SPlugStdJoint::Head },
}};
// clang-format on
