#pragma once

#include "core/id.h"
#include "scene/characters/animation/layer.h"
#include "scene/characters/animation/physical_bones.h"
#include "scene/characters/animation/skel_binding.h"

// How far a foot is moved so that it stands on the ground, and the normal of the ground there.
struct SAnimFootTarget {
    GmVec3 FootMove, Normal{ 0, 1, 0 };
};

// The inputs of an animated character, which its owner sets in every frame. Times are those of the scene. 0 stands for
// "no time", except in WallPushTime, where kNoTime does.
struct SAnimCharInputs {
    static constexpr u32 kNoTime = 0xFFFFFFFF;
    static constexpr u32 kMaxFeet = SPlugSkelCopiedSetup::kMaxFeet;

    bool IsFinite() const; // the character keeps its last pose while this returns false

    GmVec3 Pos, LinearVel;
    GmVec3 MoveInput;
    GmVec3 AttractorDir{ 0, 1, 0 };
    float AngularVel = 0;
    float AimPitch = 0, AimYaw = 0, ClingYaw = 0;
    float LowerJaw = 0; // from 0 to 1; if negative, the animation moves the jaw
    float HipsLowering = 0;
    struct SAction {
        CMwId Id;
        u32 StartTime = 0;
    } Actions[2];
    u32 WallPushTime = kNoTime; // when the last push away from a wall began; a new value starts another push
    float WallNormalYaw = kPi / 2;
    // ForcedClip is an index in the BakedClips of ForcedClipBinding's AnimFile.
    u32 ForcedClip = 0, ForcedClipStartTime = 0;
    float ForcedClipYaw = 0;
    float CameraDistance = 0;
    bool IsAiming = false, IsLooking = false, IsPoseFrozen = false;
    GmTransQuat PoseOffset; // moves the whole pose along the axes of the world, and turns it around Pos
    SAnimFootTarget FootTargetsWithoutZone[kMaxFeet]; // used only without a collision zone
    float FootCenteringWithoutZone = 0;
};

// What the animation of a character keeps from step to step, such as smoothed inputs.
struct SAnimCharMotion {
    struct SWallPush {
        u32 StartTime = SAnimCharInputs::kNoTime;
        float WallNormalYaw = 0;
    };
    struct SSettings {
        bool VelFromPos = false, ForceZeroSpeed = false;
        u32 ReversalFilterDuration = 0;
    };
    void Reset(const SAnimCharInputs& inputs);
    void UpdateFromInputs(const SAnimCharInputs& inputs, u32 time, const SSettings& settings, float dt);
    void UpdateAim(const SAnimCharInputs& inputs, float dt);

    float AimYaw = 0, AimPitch = 0;
    float AimingCoef = 1, LookShare = 1;
    SAnimFootTarget SmoothedFootTargets[SAnimCharInputs::kMaxFeet];
    float FootCenteringCoef = 0, HipsLowering = 0;
    u32 LastWallPush = SAnimCharInputs::kNoTime;
    SWallPush WallPushes[SAnimCharInputs::kMaxFeet];
    GmTransQuat RootOffset; // the direction of the whole pose, and its place relative to Inputs.Pos
    float MoveYaw = 0, UnfilteredYaw = 0;
    float Speed = 0; // in m/s
    float InputMagnitude = 0;
    u32 LastInputTime = SAnimCharInputs::kNoTime; // when InputMagnitude was last above 0.5
    // ReversalTimes[0] tells when the character last turned back, ReversalTimes[1] when it last did so twice within
    // ReversalFilterDuration.
    u32 ReversalTimes[2] = { SAnimCharInputs::kNoTime, SAnimCharInputs::kNoTime };
    GmVec3 PrevPos;
};

// Values that only the debug view shows: how the feet look for the ground, and how the joints have moved.
struct SAnimCharDebug {
    struct SFootRay {
        GmVec3 Foot, RayOrigin, RayDisplacement;
        bool IsHit;
        GmVec3 Point;
    };
    struct STrajectory {
        static constexpr u32 kMaxCount = 100;
        std::array<GmVec3, kMaxCount> Points;
        u32 Head = 0, Count = 0;
    };
    std::vector<SFootRay> FootRays; // the rays by which the last step has looked for the ground
    std::vector<STrajectory> Trajectories;
};

// One animated character. CSceneMgrAnim turns Inputs into Output, which holds the place of each joint, relative to
// Inputs.Pos and along the axes of the world.
struct SAnimChar {
    static constexpr u32 kMaxLayers = 4;

    // Null removes the binding, and so does a binding of another skeleton.
    void SetForcedClipBinding(CSceneAnimFileSkelBinding* binding)
    {
        ForcedClipBinding = binding && binding->Skel == Binding->Skel ? binding : nullptr;
    }

    CMwNodRef<CSceneAnimFileSkelBinding> Binding, ForcedClipBinding;
    std::span<GmIso4> Output;
    SAnimCharInputs Inputs;
    SAnimCharMotion Motion;
    std::array<SAnimLayer, kMaxLayers> Layers;
    u32 LayerCount = 0;
    std::vector<SAnimSwingingBoneState> SwingingBoneStates;
    // The pose in Output, but with the swinging bones moved. No code shows this pose. It is only updated if the
    // skeleton has swinging bones.
    std::vector<GmTransQuat> SwungPose;
    std::unique_ptr<SAnimCharDebug> Debug;
    u32 Place = 0; // the character's index in the manager's list
};
