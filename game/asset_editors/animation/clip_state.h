#pragma once

#include "core/buffer.h"
#include "plug/anim/anim_edition_clip.h"

// The options of the clip editor. CGameEditorAnim keeps them from one clip to the next.
struct SGameEditorAnimClipOptions {
    using ELayer = SPlugAnimEditionClip::ELayer;
    enum class EGizmoMode : u32 { Auto, MoveGlobal, Rotate };

    // Returns the layer whose keys are shown and changed. While IsRootMotionEdited is set, this is the root motion,
    // whatever CurrentLayer is.
    ELayer GetLayer() const
    {
        if (IsRootMotionEdited) return ELayer::RootMotionLayer;
        return CurrentLayer == ELayer::RootMotionLayer ? ELayer::JointLayer : CurrentLayer;
    }
    bool EditsPoses() const { return GetLayer() <= ELayer::EffectorLayer; }
    bool operator==(const SGameEditorAnimClipOptions&) const = default;

    bool DrawJointRefs = false, DrawSockets = false, DrawBoneLines = false, DrawBoneInfos = false;
    bool DrawRefFrame = false, DrawRefBox = false, DrawVertexInfluences = false, DrawHelp = false;
    bool DrawOptionValues = false, DrawFrameShadows = false, DrawJointWeights = false, DrawGrid = false;
    bool BlockOnConstraint = false, PickModeClassic = false;
    bool PreviewLoop = false, RemoveRootMotion = false;
    // Collisions: limbs stop at walls while joints are turned. A drag that moves joints switches this option off if the
    // body already touches a wall, and on as soon as it touches none. JointLimits: joints go back into their limits,
    // except during a drag.
    bool Collisions = true, JointLimits = true;
    bool IsInSpotPreview = false; // the preview of a spot plays this clip
    bool IsRootMotionEdited = false, FirstPersonCameraPreview = false;
    // With GlobalMode, the gizmos have the axes of the hips, and joints turn about the axes of the world. Otherwise,
    // both use the axes of the joint.
    bool GlobalMode = true;
    bool SnapOnFrame = false;
    bool Debug = false, DbgTestIK = false, DbgIKs = false, DbgDrawJointCurves = false;
    float CollisionMargin = 0.01f, DbgIKTolerance = 0.05f, DbgVal = 0;
    EGizmoMode GizmoMode = EGizmoMode::Auto;
    ELayer CurrentLayer = ELayer::JointLayer;
    s32 DbgJoint = -1, DbgSkel = -1;
    CMwId DbgBoneId{ "Bip 01 L Hand" };
};

struct SAnimCameraKey {
    GmTransQuat Pose;
    GmVec2 LookRanges; // in radians: how far players may look sideways, and up and down; half of it to each side
    bool operator==(const SAnimCameraKey&) const = default;
};

// The values of a clip's tracks at one time: as the clip has them, or as the user has changed them before setting a
// key.
struct SAnimClipMoment {
    SPlugAnimPose Pose;
    GmTransQuat RootMotion, Auxiliary;
    SAnimCameraKey Camera;
};

struct SGameEditorAnimClipState {
    SGameEditorAnimClipOptions Options;
    float Time = 0, PlayRate = 0; // Time: in seconds. PlayRate: 1 is the normal speed, 0 stands still
    SAnimClipMoment Edited;
    CFastBuffer<u32> SelectedJoints;
    bool IsHandleSelected = false; // the handle of the root motion, the camera or the auxiliary track
};
