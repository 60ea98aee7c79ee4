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

// A hierarchy of joints in its reference pose.
class CPlugSkel : public CMwNod {
    MW_CLASS(CPlugSkel, CMwNod)

    static constexpr u32 kVersion = 12;
    void ArchiveBody(CClassicArchive& archive, u32 version);       // in its own chunk, or within an animation's
    void DoJointIndex(CClassicArchive& archive, u16* joint) const; // throws for one that is not there

    CMwId* GetIdPtr() override { return &Name; }
    u32 GetJointCount() const { return u32(JointNames.size()); }
    u16 GetJointIndex(const CMwId& name) const; // kNoJoint when there is none
    u16 GetJointIndex(const char* name) const { return GetJointIndex(CMwId(name)); }
    u32 GetJointDepth(u32 joint) const; // 0 for a root
    bool IsJointOrAncestorNamed(u32 joint, const CMwId& name) const;

    u16 AddJoint(const CMwId& name, u16 parent, const GmIso4& refGlobal);
    void UpdateDerived(); // after the joints have changed
    void JointsSort();    // each before those below it, siblings by name
    void CreateSetup3dsMaxBiped();
    void SetSubtreeLod(const CMwId& joint, u8 lod); // of all joints below it
    CFastString GetDebugText() const;
    void Log() { ::Log(GetDebugText()); }
    void BreakDbg() {}

    CMwId Name;
    CFastBuffer<CMwId> JointNames;
    CFastBuffer<u32> JointParentIndexs; // kNoJoint for a root
    CFastBuffer<GmIso4> RefGlobalJoints;
    std::vector<u8> JointLods;
    std::vector<SPlugSkelSocket> Sockets;
    CMwNodRef<CPlugSkelSetup> Setup;
    std::optional<SPlugSkelRetarget> Retarget;

    // Derived from the reference pose.
    std::vector<GmIso4> InvRefGlobalJoints;
    std::vector<GmTransQuat> LocalJoints, RefGlobalTransQuats;

private:
    void ArchiveJoints(CClassicArchive& archive, u32 version);
    std::vector<u16> GetDepthFirstOrder() const;
    GmTransQuat GetLocalPose(u32 joint) const;
};
