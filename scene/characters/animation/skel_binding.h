#pragma once

#include "core/buffer.h"
#include "plug/anim/anim_clip.h"

#include <map>

// The part of a joint group that moves a skeleton at one level of detail. Tracks are indices in the group, joints are
// indices in the skeleton.
struct SAnimLevelBinding {
    struct SListedJoint {
        u16 Joint;
        u16 Track;        // kNoJoint: no track moves this joint, which lies between joints that are moved
        u16 ParentInList; // the index of the parent in JointsWithGapsFilled, or kNoJoint
    };

    std::vector<u16> Tracks, Joints; // the track Tracks[i] moves the joint Joints[i]
    // All of `Joints`, and the joints that lie between one of them and its nearest ancestor in `Joints`. Parents come
    // before their children.
    std::vector<SListedJoint> JointsWithGapsFilled;
    u16 GroupTrackCount = 0; // clips with fewer tracks are not played
};

// Tells how the clips of an animation file move a skeleton, which may have other joints, in another order. Later
// changes of the file or the skeleton have no effect on the binding.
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
    u16 m_RootJoint;                         // the first joint without a parent
    std::vector<SAnimLevelBinding> m_Levels; // first the levels of the first joint group, then those of the next one
};

// The bindings of all scenes. Characters with the same animation file and skeleton share a binding, which lasts as long
// as something refers to it.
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
