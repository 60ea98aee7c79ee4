/*
 * Works out which tracks of an animation file move which joints of a skeleton, and shares the
 * result. GetSkelBinding looks up the pair of file and skeleton and makes a binding only if there
 * is none; the constructor bakes the clips, maps each joint group to the skeleton and lists the
 * joints for each level of detail. The manager holds plain pointers, so the references of the
 * users keep a binding alive, and its destructor takes it out of both containers.
 */
#include "scene/characters/animation/skel_binding.h"

#include "plug/anim/anim_file.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CSceneAnimFileSkelBinding) = {
    .ClassId = 0x0A094000,
    .Members = {
        VALUE(u32, cRef, .Access = kRead, GET(CountHolders)),
        NODE(Skel, CPlugSkel, .Access = kRead),
        NODE(AnimFile, CPlugAnimFile, .Access = kRead),
    },
};

MW_CLASS_TABLE(CSceneGlobalMgrAnim) = {
    .ClassId = 0x0A095000,
    .Members = {
        NODE(SkelBinding, CSceneAnimFileSkelBinding, .Access = kRead),
    },
};
// clang-format on

CSceneAnimFileSkelBinding::CSceneAnimFileSkelBinding(CPlugAnimFile& file, CPlugSkel& skel)
    : Skel(&skel), AnimFile(&file), m_LevelCount(skel.LodDistance ? 2 : 1),
      m_RootJoint(u16(std::ranges::find(skel.JointParentIndexs, kNoJoint) - skel.JointParentIndexs.begin()))
{
    file.BakeAllClips();
    file.CreateCache();
    for (const SPlugAnimJointGroup& group : file.JointGroups) {
        // A group whose skeleton is not in the file maps no joints, but still gets its levels,
        // because FindLevel counts on the same number of levels for each group.
        std::vector<u16> joints(group.Joints.size(), kNoJoint);
        if (group.Skel < file.Skels.size()) group.MapJointGroupToSkel(*file.Skels[group.Skel], skel, joints);
        for (u32 level = 0; level < m_LevelCount; ++level) m_Levels.push_back(BindLevel(group, joints, level));
    }
}

CSceneAnimFileSkelBinding::~CSceneAnimFileSkelBinding()
{
    CSceneGlobalMgrAnim& manager = CSceneGlobalMgrAnim::Get();
    std::erase(manager.SkelBinding, this);
    // A leftover entry would hand out the destroyed binding at the next lookup. The members are
    // still alive here, so the key can be built from them.
    manager.m_ByFileAndSkel.erase({ AnimFile.Get(), Skel.Get() });
}

const SAnimLevelBinding* CSceneAnimFileSkelBinding::FindLevel(u32 jointGroup, u32 level) const
{
    // Levels past the last one use the last: with two levels, group 1 and level 3 give place 1 * 2
    // + 1 = 3.
    const size_t place = size_t(jointGroup) * m_LevelCount + std::min(level, m_LevelCount - 1);
    return place < m_Levels.size() ? &m_Levels[place] : nullptr;
}

SAnimLevelBinding CSceneAnimFileSkelBinding::BindLevel(const SPlugAnimJointGroup& group, std::span<const u16> joints,
                                                       u32 level) const
{
    const CPlugSkel& skel = *Skel;
    SAnimLevelBinding binding;
    binding.GroupTrackCount = u16(group.Joints.size());
    std::vector<u16> trackOf(skel.GetJointCount(), kNoJoint);
    for (u32 track = 0; track < joints.size(); ++track) {
        const u16 joint = joints[track];
        const u32 lod = joint < skel.JointLods.size() ? skel.JointLods[joint] : 0;
        // With two levels, level 0 takes joints with a lod of 0 or 1, and level 1 only those with
        // 0. With a single level, only 0 passes.
        if (joint == kNoJoint || m_LevelCount - 1 - level < lod) continue;
        binding.Tracks.push_back(u16(track));
        binding.Joints.push_back(joint);
        trackOf[joint] = u16(track);
    }

    std::vector<bool> isListed(skel.GetJointCount());
    for (const u16 joint : binding.Joints) isListed[joint] = true;
    for (const u16 joint : binding.Joints) {
        // Climbs to the nearest ancestor that a track moves. In a chain of joints 0, 1, 2, 3 with
        // tracks for 0 and 3, joint 3 finds 0, and 1 and 2 are listed as gaps.
        u32 above = skel.JointParentIndexs[joint];
        while (above != kNoJoint && trackOf[above] == kNoJoint) above = skel.JointParentIndexs[above];
        // Nothing above is moved, so there is no gap to fill, and the ancestors stay out of the
        // list.
        if (above == kNoJoint) continue;
        for (u32 i = skel.JointParentIndexs[joint]; i != above; i = skel.JointParentIndexs[i]) isListed[i] = true;
    }
    std::vector<u16> listed;
    for (u16 joint = 0; joint < isListed.size(); ++joint)
        if (isListed[joint]) listed.push_back(joint);
    // A parent is less deep than its child, so it comes first. Joints of equal depth keep the
    // order of their indices.
    std::ranges::stable_sort(listed, {}, [&](u16 joint) { return skel.GetJointDepth(joint); });
    for (const u16 joint : listed) {
        // Searched only after sorting, because ParentInList is a place in the final order. In the
        // chain above, joint 2 gets no track and the parent place 1.
        const auto parent = std::ranges::find(listed, skel.JointParentIndexs[joint]);
        binding.JointsWithGapsFilled.push_back(
            { joint, trackOf[joint], parent == listed.end() ? kNoJoint : u16(parent - listed.begin()) });
    }
    return binding;
}

CSceneGlobalMgrAnim& CSceneGlobalMgrAnim::Get()
{
    static CSceneGlobalMgrAnim s_Manager;
    return s_Manager;
}

CMwNodRef<CSceneAnimFileSkelBinding> CSceneGlobalMgrAnim::GetSkelBinding(CPlugAnimFile& file, CPlugSkel& skel)
{
    // A new key starts with a null pointer. The reference lets the assignment below fill the map
    // while the same pointer goes into the list.
    CSceneAnimFileSkelBinding*& binding = m_ByFileAndSkel[{ &file, &skel }];
    if (!binding) SkelBinding.push_back(binding = new CSceneAnimFileSkelBinding(file, skel));
    return binding;
}
