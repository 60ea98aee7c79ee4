#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"
#include "core/log.h"
#include "plug/anim/skel_setup.h"

#include <optional>

// Where something can be attached.
struct SPlugSkelSocket {
    CMwId Name;
    u16 JointIndex = kNoJoint;
    GmIso4 Loc; // in the joint's reference pose
};

// How the joints of an artist's rig drive those of a skeleton.
struct SPlugSkelRetarget {
    std::vector<CMwId> SourceJointNames;
    std::vector<u32> SourceToTarget, TargetToSource;
    std::vector<GmQuat> RotOffsets;

    void Archive(CClassicArchive& archive);
};

// Each node before those below it, siblings by name without regard to case. Nodes that hang on each other in a circle
// are left out.
std::vector<u16> SortNodesDepthFirst(std::span<const CMwId> names, std::span<const u32> parents);

// A hierarchy of joints in its reference pose. Joints may stand in any order, but never hang on each other.
class CPlugSkel : public CMwNod {
    MW_CLASS(CPlugSkel, CMwNod)

    static constexpr u32 kVersion = 12;
    void ArchiveBody(CClassicArchive& archive, u32 version);       // in its own chunk, or within an animation's
    void DoJointIndex(CClassicArchive& archive, u16* joint) const; // throws for one that is not there

    CMwId* GetIdPtr() override { return &Name; }
    u32 GetJointCount() const { return u32(JointNames.size()); }
    u16 GetJointIndex(const CMwId& name) const; // kNoJoint when there is none
    // The same at once where it is the likely one: lists of names mostly follow the joints.
    u16 GetJointIndex(const CMwId& name, u32 likely) const
    {
        return likely < GetJointCount() && JointNames[likely] == name ? u16(likely) : GetJointIndex(name);
    }
    u16 GetJointIndex(const char* name) const { return GetJointIndex(CMwId(name)); }
    u32 GetRootCount() const;
    u32 GetJointDepth(u32 joint) const; // 0 for a root
    std::span<const u16> GetChildren(u32 joint) const;
    u16 GetChainEnd(u32 joint) const;            // of the set-up's IK chain that the joint belongs to, or kNoJoint
    bool IsSameAs(const CPlugSkel& other) const; // in its joints
    std::vector<bool> FindSubtree(const CMwId& name) const; // true for the joint of that name and all below it

    void CopyFrom(const CPlugSkel& other);
    u16 AddJoint(const CMwId& name, u16 parent, const GmIso4& refGlobal);
    void UpdateDerived(); // after the joints have changed
    // Each before those below it, siblings by name. Not for the skeletons of animation files, whose records tell joints
    // by their places.
    EMwParamResult JointsSort();
    void CreateSetup3dsMaxBiped();
    void SetSubtreeLod(const CMwId& joint, u8 lod); // of all joints below it
    // Every joint has one in the rig that drives it.
    void SetRetarget(const CPlugSkel& source, std::vector<u32> sourceToTarget, std::vector<u32> targetToSource);

    // Local poses are told in the space of the parent, global ones in that of the skeleton: one for each joint.
    void GlobalIsosToLocals(std::span<const GmIso4> globals, std::span<GmTransQuat> locals) const;
    void LocalsToGlobalIsos(std::span<const GmTransQuat> locals, std::span<GmIso4> globals) const;
    void GlobalsToLocals(std::span<const GmTransQuat> globals, std::span<GmTransQuat> locals) const;
    void LocalsToGlobals(std::span<const GmTransQuat> locals, std::span<GmTransQuat> globals) const;
    GmTransQuat GetJointGlobal(std::span<const GmTransQuat> locals, u32 joint) const;
    GmQuat GetJointGlobalRot(std::span<const GmTransQuat> locals, u32 joint) const;
    struct SChainGlobals {
        GmTransQuat End, ParentOfStart;
    };
    SChainGlobals GetChainGlobals(std::span<const GmTransQuat> locals, u32 end, u32 start) const;

    CFastString GetDebugText() const;
    void AppendJointList(std::span<const u16> joints, CFastString* text) const;
    void Log() { ::Log(GetDebugText()); }
    void BreakDbg() {}

    CMwId Name;
    CFastBuffer<CMwId> JointNames;
    CFastBuffer<u32> JointParentIndexs; // kNoJoint for a root
    CFastBuffer<GmIso4> RefGlobalJoints;
    std::vector<u8> JointLods;
    std::optional<float> LodDistance; // from the camera: beyond it the joints of level 1 rest. Not saved
    std::vector<SPlugSkelSocket> Sockets;
    CMwNodRef<CPlugSkelSetup> Setup;
    std::optional<SPlugSkelRetarget> Retarget;
    bool IsInAnimFile = false;

    // Derived from the reference pose.
    std::vector<GmIso4> InvRefGlobalJoints;
    std::vector<GmTransQuat> LocalJoints, RefGlobalTransQuats;

private:
    void ArchiveJoints(CClassicArchive& archive, u32 version);
    void OnParentsWritten(const CFastBuffer<u32>&);
    void OnPoseWritten(const CFastBuffer<GmIso4>&) { UpdateDerived(); }
    void UpdateChildren();
    GmTransQuat GetPoseBelow(std::span<const GmTransQuat> locals, u32 joint, u32 ancestor) const;

    std::vector<u16> m_ParentsFirst; // all joints: the roots, then the children of each joint in turn
    struct SChildren {
        u16 Start = 0, Count = 0; // in that list
    };
    std::vector<SChildren> m_Children;
};
