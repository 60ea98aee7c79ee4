#pragma once

#include "plug/anim/anim_edition_clip.h"
#include "plug/anim/anim_graph.h"
#include "plug/anim/anim_pose_grid.h"

class CSystemFid;

// Clips that may stand for each other.
struct SPlugAnimVariantGroup {
    CMwId Name;
    std::vector<CMwId> ClipNames;
};

// Something that begins, goes on and ends: a clip for each.
struct SPlugAnimPhasedClip {
    enum EPhase : u32 { Enter, In, Exit, kPhaseCount };

    CMwId Name;
    CMwId ClipNames[kPhaseCount];
    u32 Value = 0;
    u32 BakedClipIndices[kPhaseCount] = { kNoAnimIndex, kNoAnimIndex, kNoAnimIndex }; // found by CreateCache
};

struct SPlugAnimSkelPose {
    SPlugAnimPose Pose;
    u32 Skel = kNoAnimIndex;
};

// All animations of a character. Adding and finding answer a place in a list, or kNoAnimIndex.
class CPlugAnimFile : public CMwNod {
    MW_CLASS(CPlugAnimFile, CMwNod)

    u32 AddSkel(const CMwId& name);
    u32 TakeSkel(CMwNodRef<CPlugSkel> skel); // whose joints stay in their order from now on
    u32 AddJointGroup(const CMwId& name, u32 skel);
    u32 AddBakedClip(const SPlugAnimTiming& timing, const SPlugAnimClipParams& params, u32 jointGroup);
    u32 AddEditionClip(u32 skel);
    u32 AddClip(const CMwId& name, u32 bakedClip = kNoAnimIndex, u32 editionClip = kNoAnimIndex);
    u32 AddPoseGroup(const CMwId& name, u32 jointGroup, u32 poseCount);
    u32 AddPoseGrid(const CMwId& name, u32 jointGroup);
    u32 AddVariantGroup(const CMwId& name);
    u32 AddPhasedClip(std::string_view name); // with a clip to edit for each phase, for the first skeleton
    CFastString MakeUniquePhasedClipName(CFastString name) const;

    u32 FindSkel(const CMwId& name) const;
    u32 FindJointGroup(const CMwId& name) const { return FindAnimRecord(JointGroups, name); }
    u32 FindJointGroupByMask(u32 skel, std::span<const u32> mask) const; // of just the joints that are not 0 there
    u32 FindClip(const CMwId& name) const { return FindAnimRecord(Clips, name); }
    u32 GetBakedClipIndexByClipName(const CMwId& name) const;
    u32 FindPoseGroup(const CMwId& name) const { return FindAnimRecord(PoseGroups, name); }
    u32 FindPoseGrid(const CMwId& name) const { return FindAnimRecord(PoseGrids, name); }
    u32 FindVariantGroup(const CMwId& name) const { return FindAnimRecord(VariantGroups, name); }
    u32 FindPhasedClip(const CMwId& name) const { return FindAnimRecord(PhasedClips, name); }
    u32 FindPhasedClipPhase(u32 clip, u32 phase) const { return FindClip(PhasedClips[clip].ClipNames[phase]); }

    // Adds what an XML text describes; what came before a fault stays. The source is for skeletons that ask for one.
    bool ReadXml(const CSystemFid& fid, const CPlugSkel* source, CFastStringInt* log);
    // For scripts, with a file of the data folder. An FBX file is never ok: only a text can say what to take from it.
    EMwParamResult ImportFromXml(bool& ok, const CFastStringInt& name, CFastStringInt& message);
    EMwParamResult ImportFbx(bool& ok, const CFastStringInt& name, CFastStringInt& message);
    // From a rig as it stands at the start of a take. A file without that take gives no skeleton, and does not fail.
    bool ImportFbxSkel(std::u16string_view path, const CMwId& initPose, const CMwId& name, CFastStringInt* log);
    // Fills the clips, pose groups and pose grids of a skeleton from the takes of their names.
    bool ImportFbxClips(std::u16string_view path, u32 skel, const CMwId& initPose, bool allTakes, CFastStringInt* log);

    // With the curves, where both have some; forced, also from another skeleton.
    void CopyClipParams(u32 clip, u32 other, bool force);
    void ConvertClipToEdition(u32 clip); // within the limits of the joints
    // Relative to the root, the first joint goes without what the root's records tell.
    void BakeEditionClip(u32 clip, bool makeRootRelative);
    void BakeAllClips(); // those that have only curves

    // What stays may change its place. All that names it follows.
    void DeleteClip(u32 clip);
    void RemoveAllClips();
    void RemoveUnused();
    void DropBakedClipsOfEditionClips();
    void BakeChangedClips(); // since they were baked, or read from a file

    // Before playing, and after every change by hand: finds what the records name.
    void CreateCache(CFastStringInt* log = nullptr);
    CFastString GetReport() const;

    CFastBuffer<CMwNodRef<CPlugSkel>> Skels;
    std::vector<SPlugAnimJointGroup> JointGroups;
    std::vector<SPlugAnimBakedClip> BakedClips;
    std::vector<SPlugAnimEditionClip> EditionClips;
    std::vector<SPlugAnimClip> Clips;
    std::vector<SPlugAnimPoseGroup> PoseGroups;
    std::vector<SPlugAnimPoseGrid> PoseGrids;
    std::vector<SPlugAnimGraph> Graphs;
    std::vector<SPlugAnimGraphStack> GraphStacks;
    std::vector<SPlugAnimVariantGroup> VariantGroups;
    std::vector<SPlugAnimPhasedClip> PhasedClips;
    std::vector<SPlugAnimSkelPose> SkelPoses;

private:
    u32 GetJointGroupCount() const { return u32(JointGroups.size()); }
    u32 GetBakedClipCount() const { return u32(BakedClips.size()); }
    u32 GetEditionClipCount() const { return u32(EditionClips.size()); }
    u32 GetClipCount() const { return u32(Clips.size()); }
    void Log() { ::Log(GetReport()); }
    void Dbg() {}
    void CheckIfNeededTransTracks() {}

    u32 GetOrAddJointGroup(const SPlugAnimEditionClip& edition);
    void ArchiveSkels(CClassicArchive& archive, u32 version);
    void ArchiveBody(CClassicArchive& archive, u32 fileVersion);
};
