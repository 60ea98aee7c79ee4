#pragma once

#include "core/buffer.h"
#include "plug/anim/anim_clip.h"

#include <map>

// What of a joint group moves a skeleton at one level of detail. Lists hold places in the group, and joints.
struct SAnimLevelBinding {
    struct SClosureJoint {
        u16 Joint;
        u16 Track;  // kNoJoint for one that only lies between the others
        u16 Parent; // its place in the closure, or kNoJoint
    };

    std::vector<u16> Tracks, Joints;    // of the same length
    std::vector<SClosureJoint> Closure; // with what lies between them, parents first
    u16 TrackCount = 0;                 // that clips need to have
};

// How the clips of an animation file move a skeleton, whose joints may be others in another order. It does not notice
// what changes in either.
class CSceneAnimFileSkelBinding : public CMwNod {
    MW_CLASS(CSceneAnimFileSkelBinding, CMwNod)

    CSceneAnimFileSkelBinding(CPlugAnimFile& file, CPlugSkel& skel);
    ~CSceneAnimFileSkelBinding() override;

    u16 GetRootJoint() const { return m_RootJoint; }
    const SAnimLevelBinding* FindLevel(u32 jointGroup, u32 level) const; // null without such a group

    CMwNodRef<CPlugSkel> Skel;
    CMwNodRef<CPlugAnimFile> AnimFile;

private:
    u32 CountHolders() const { return GetRefCount(); }
    SAnimLevelBinding BindLevel(const SPlugAnimJointGroup& group, std::span<const u16> joints, u32 level) const;

    u32 m_LevelCount;
    u16 m_RootJoint;                         // that carries all others
    std::vector<SAnimLevelBinding> m_Levels; // those of each joint group in turn
};

// All characters of one model share its binding, which lives as long as one of them.
class CSceneGlobalMgrAnim : public CMwNod {
    MW_CLASS(CSceneGlobalMgrAnim, CMwNod)

    static CSceneGlobalMgrAnim& Get();
    CMwNodRef<CSceneAnimFileSkelBinding> GetSkelBinding(CPlugAnimFile& file, CPlugSkel& skel);
    const CFastBuffer<CSceneAnimFileSkelBinding*>& GetSkelBindings() const { return SkelBinding; }

private:
    friend CSceneAnimFileSkelBinding;
    using Key = std::pair<const CPlugAnimFile*, const CPlugSkel*>;

    CFastBuffer<CSceneAnimFileSkelBinding*> SkelBinding; // in the order in which they were made
    std::map<Key, CSceneAnimFileSkelBinding*> m_ByFileAndSkel;
};
