#pragma once

#include "core/archive.h"
#include "plug/anim/anim_index.h"

#include <limits>
#include <optional>
#include <variant>

// The nodes that the states of an animation graph play. They name clips and pose grids of the animation file.
// CreateCache looks up the places of these clips and grids, and tells the log which are missing.

struct SPlugAnimTransition {
    s32 Duration = 0;
    enum EType : u32 { None, Frozen, Smooth } Type = None;
    enum ECurve : u32 { HardHard, HardSoft, SoftSoft, SoftHard } Curve = HardHard;

    void Archive(CClassicArchive& archive);
};

// How the body turns: towards the character's aim, with its movement, in another way, or not at all.
struct SPlugAnimRootYaw {
    enum EType : u32 { AimHysteresis, Aim, Vel, Cling, DontChange } Type = DontChange;
    float YawSpeed = 360, YawDelta = 0;

    void Archive(CClassicArchive& archive, u32 version);
};

struct CPlugAnimNodeClip {
    CMwId ClipName;
    u32 BakedClipIndex = kNoAnimIndex;

    void CreateCache(const CPlugAnimFile& file, CFastStringInt* log);
    void Archive(CClassicArchive& archive, u32) { ClipName.Archive(archive); }
};

struct CPlugAnimNodeAim {
    CMwId PoseGridName;
    u32 PoseGridIndex = kNoAnimIndex;

    void CreateCache(const CPlugAnimFile& file, CFastStringInt* log);
    void Archive(CClassicArchive& archive, u32) { PoseGridName.Archive(archive); }
};

struct SPlugAnimLocoNode {
    static constexpr float kAny = std::numeric_limits<float>::max();

    CPlugAnimNodeClip Clip;
    CPlugAnimNodeAim Aim;
    SPlugAnimRootYaw RootYaw;
    enum EType : u32 { Move, Idle, Turn, Skid, Wait } Type = Move;
    float YawDistMin = -kAny, YawDistMax = kAny;
    float SpeedMin = 0, SpeedMax = kAny;

    void Archive(CClassicArchive& archive, u32 version);
};

// Clips for moving, standing and turning, chosen by how the character moves and aims.
struct CPlugAnimNodeLocoGroup {
    static constexpr u32 kMaxCount = 8;

    SPlugAnimTransition Transition;
    std::vector<SPlugAnimLocoNode> LocoNodes;
    std::vector<u32> TurnNodes;  // the places in LocoNodes of the first two nodes of type Turn
    u32 IdleNode = kNoAnimIndex; // the place in LocoNodes of the last node of type Idle

    void CreateCache(const CPlugAnimFile& file, CFastStringInt* log);
    void Archive(CClassicArchive& archive, u32 version);
};

struct CPlugAnimNodeJump {
    CPlugAnimNodeClip Start, Phase1, Phase2, EndLoop;

    void CreateCache(const CPlugAnimFile& file, CFastStringInt* log);
    void Archive(CClassicArchive& archive, u32 version);
};

struct CPlugAnimNodeSequence {
    static constexpr u32 kMaxCount = 5;

    std::vector<CPlugAnimNodeClip> Clips;

    void CreateCache(const CPlugAnimFile& file, CFastStringInt* log);
    void Archive(CClassicArchive& archive, u32 version);
};

// Poses a character that hangs on the beam of an attractor, which pulls it. The pose is computed, without any clip.
struct CPlugAnimNodeProceduralAttractor {
    static constexpr float kProceduralParams[] = { 0.3f,  0,    0,    -0.2f, -0.1f, -0.2f, -0.3f,
                                                   -0.3f, 0.5f, 0.5f, 0.1f,  1.5f,  0.46f, 210 };

    void CreateCache(const CPlugAnimFile&, CFastStringInt*) {}
    void Archive(CClassicArchive&, u32) {}
};

// Files store the kind of a node as its place in this list.
using CPlugAnimNode = std::variant<CPlugAnimNodeClip, CPlugAnimNodeLocoGroup, CPlugAnimNodeJump, CPlugAnimNodeSequence,
                                   CPlugAnimNodeAim, CPlugAnimNodeProceduralAttractor>;
void ArchiveAnimNode(CClassicArchive& archive, std::optional<CPlugAnimNode>* node, u32 version);
