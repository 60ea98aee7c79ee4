#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"
#include "core/log.h"
#include "plug/anim/skel_setup.h"

#include <optional>

// A place on a joint where something can be attached.
struct SPlugSkelSocket {
    CMwId Name;
    u16 JointIndex = kNoJoint;
    GmIso4 Loc; // in the space of the joint
};

// How the joints of an artist's rig drive those of a skeleton.
struct SPlugSkelRetarget {
    std::vector<CMwId> SourceJointNames;
    std::vector<u32> SourceToTarget, TargetToSource;
    std::vector<GmQuat> RotOffsets;

    void Archive(CClassicArchive& archive);
};

// Returns the nodes in an order in which each stands before those below it. Siblings are sorted by name without regard
// to case. Nodes whose parents form a circle are left out.
std::vector<u16> SortNodesDepthFirst(std::span<const CMwId> names, std::span<const u32> parents);

// A hierarchy of joints in its reference pose. The joints may stand in any order, but their parents never form a
// circle.
class CPlugSkel : public CMwNod {
    MW_CLASS(CPlugSkel, CMwNod)

    static constexpr u32 kVersion = 12;
    void ArchiveBody(CClassicArchive& archive, u32 version); // called by the chunk and by animation files
    // throws if a file names a joint that is not there
    void DoCheckedJointIndex(CClassicArchive& archive, u16* joint) const;

    CMwId* GetIdPtr() override { return &Name; }
    u32 GetJointCount() const { return u32(JointNames.size()); }
    u16 GetJointIndex(const CMwId& name) const; // returns kNoJoint if no joint has this name
    // Tries the joint `likely` first, because lists of names mostly follow the order of the joints.
    u16 GetJointIndex(const CMwId& name, u32 likely) const
    {
        return likely < GetJointCount() && JointNames[likely] == name ? u16(likely) : GetJointIndex(name);
    }
    u16 GetJointIndex(const char* name) const { return GetJointIndex(CMwId(name)); }
    u32 GetRootCount() const;
    u32 GetJointDepth(u32 joint) const; // 0 for a root
    std::span<const u16> GetChildren(u32 joint) const;
    u16 GetIkChainEnd(u32 jointInChain) const;              // returns kNoJoint if the joint is in no chain
    bool IsSameAs(const CPlugSkel& other) const;            // compares names, parents and local poses
    std::vector<bool> FindSubtree(const CMwId& name) const; // true for the joint of that name and all below it

    void CopyFrom(const CPlugSkel& other);
    u16 AddJoint(const CMwId& name, u16 parent, const GmIso4& refGlobal);
    void UpdateDerived(); // to be called after the joints have changed
    // Puts each joint before those below it, and siblings in the order of their names. The skeletons of animation files
    // cannot be sorted, because the records of these files refer to joints by their places.
    EMwParamResult JointsSort();
    void CreateSetup3dsMaxBiped();
    void SetSubtreeLod(const CMwId& jointAbove, u8 lod); // sets the level of detail of all joints below `jointAbove`
    // `source` is the rig that drives this skeleton. `targetToSource` has a joint of the rig for each joint here.
    void SetRetarget(const CPlugSkel& source, std::vector<u32> sourceToTarget, std::vector<u32> targetToSource);

    // Local poses are in the space of the parent joint, global ones in that of the skeleton. The lists have one for
    // each joint.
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
    // The distance from the camera up to which joints of level 1 in JointLods are animated. Without a value, these
    // joints are never animated. Not saved.
    std::optional<float> LodDistance;
    std::vector<SPlugSkelSocket> Sockets;
    CMwNodRef<CPlugSkelSetup> Setup;
    std::optional<SPlugSkelRetarget> Retarget;
    bool IsInAnimFile = false;

    // Lists that follow from the reference pose.
    std::vector<GmIso4> InvRefGlobalJoints;
    std::vector<GmTransQuat> LocalJoints, RefGlobalTransQuats;

private:
    void ArchiveJoints(CClassicArchive& archive, u32 version);
    void OnParentsSet(const CFastBuffer<u32>&);
    void OnRefPoseSet(const CFastBuffer<GmIso4>&) { UpdateDerived(); }
    void UpdateChildren();
    GmTransQuat GetPoseBelow(std::span<const GmTransQuat> locals, u32 joint, u32 ancestor) const;

    std::vector<u16> m_ParentsFirst; // all joints: the roots, then the children of each joint in turn
    struct SChildren {
        u16 Start = 0, Count = 0; // the place of a joint's children in `m_ParentsFirst`
    };
    std::vector<SChildren> m_Children;
};
