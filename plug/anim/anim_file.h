#pragma once

#include "plug/anim/anim_edition_clip.h"
#include "plug/anim/anim_graph.h"
#include "plug/anim/anim_pose_grid.h"

class CSystemFid;

// Clips that are meant to be played in place of each other. The engine only finds the group, and never chooses a clip.
struct SPlugAnimVariantGroup {
    CMwId Name;
    std::vector<CMwId> ClipNames;
};

// An action that begins, goes on and ends, with a clip for each of these phases. If `Value` is 1, only the first clip
// counts.
struct SPlugAnimPhasedClip {
    enum EPhase : u32 { Enter, In, Exit, kPhaseCount };

    CMwId Name;
    CMwId ClipNames[kPhaseCount];
    u32 Value = 0;
    // The clips that ClipNames names; CreateCache finds them.
    u32 BakedClipIndices[kPhaseCount] = { kNoAnimIndex, kNoAnimIndex, kNoAnimIndex };
};

struct SPlugAnimSkelPose {
    SPlugAnimPose Pose;
    u32 Skel = kNoAnimIndex;
};

// Animations, such as those of a character or of a map object. The Add and Find functions return a place in a list, or
// kNoAnimIndex.
class CPlugAnimFile : public CMwNod {
    MW_CLASS(CPlugAnimFile, CMwNod)

    u32 AddSkel(const CMwId& name);
    // Afterwards, the joints of `skel` can no longer be sorted, because records of the file refer to them by place.
    u32 AppendSkel(CMwNodRef<CPlugSkel> skel);
    u32 AddJointGroup(const CMwId& name, u32 skel);
    u32 AddBakedClip(const SPlugAnimTiming& timing, const SPlugAnimClipParams& params, u32 jointGroup);
    u32 AddEditionClip(u32 skel);
    u32 AddClip(const CMwId& name, u32 bakedClip = kNoAnimIndex, u32 editionClip = kNoAnimIndex);
    u32 AddPoseGroup(const CMwId& name, u32 jointGroup, u32 poseCount);
    u32 AddPoseGrid(const CMwId& name, u32 jointGroup);
    u32 AddVariantGroup(const CMwId& name);
    u32 AddPhasedClip(std::string_view name); // also adds a clip to edit for each phase, on the first skeleton
    CFastString MakeUniquePhasedClipName(CFastString name) const;

    u32 FindSkel(const CMwId& name) const;
    u32 FindJointGroup(const CMwId& name) const { return FindAnimRecord(JointGroups, name); }
    // Finds the group of exactly those joints that are not 0 in `flagPerJoint`.
    u32 FindJointGroupByMask(u32 skel, std::span<const u32> flagPerJoint) const;
    u32 FindClip(const CMwId& name) const { return FindAnimRecord(Clips, name); }
    u32 GetBakedClipIndexByClipName(const CMwId& name) const;
    u32 FindPoseGroup(const CMwId& name) const { return FindAnimRecord(PoseGroups, name); }
    u32 FindPoseGrid(const CMwId& name) const { return FindAnimRecord(PoseGrids, name); }
    u32 FindVariantGroup(const CMwId& name) const { return FindAnimRecord(VariantGroups, name); }
    u32 FindPhasedClip(const CMwId& name) const { return FindAnimRecord(PhasedClips, name); }
    u32 FindPhasedClipPhase(u32 clip, u32 phase) const { return FindClip(PhasedClips[clip].ClipNames[phase]); }

    // Adds what an XML file describes, except that its graphs replace all earlier ones. Returns false if a fault stops
    // the reading, but keeps what was read before. `skelToCopy` is the skeleton that elements with the attribute
    // UseGivenSource copy.
    bool ReadXml(const CSystemFid& fid, const CPlugSkel* skelToCopy, CFastStringInt* log);
    // For tools: `name` is a file of the data folder. ImportFbx only checks that the file is there, and imports
    // nothing.
    EMwParamResult ImportFromXml(bool& ok, const CFastStringInt& name, CFastStringInt& message);
    EMwParamResult ImportFbx(bool& alwaysFalse, const CFastStringInt& name, CFastStringInt& message);
    // Adds a skeleton from the rig of an FBX file, as it stands at time 0 of the take `initTake`. A file without that
    // take adds no skeleton, but this is no failure.
    bool ImportFbxSkel(std::u16string_view path, const CMwId& initTake, const CMwId& name, CFastStringInt* log);
    // Fills the clips, pose groups and pose grids of a skeleton from the takes that they name. With `addMissingClips`,
    // clips are first added for the takes that have none and whose names do not begin with '_'.
    bool ImportFbxClips(std::u16string_view path, u32 skel, const CMwId& initTake, bool addMissingClips,
                        CFastStringInt* log);

    // Copies the parameters of `other`, and its curves if both clips have some. Without `takeSkel`, the curves of a
    // different skeleton are not copied.
    void CopyClipParams(u32 clip, u32 other, bool takeSkel);
    void ConvertClipToEdition(u32 clip); // makes curves from the frames; joints beyond their limits are turned back
    // Makes frames from the curves. With `makeRootRelative`, the poses of the first joint lack the motion of the whole
    // body, because the RootRecords of the baked clip hold it.
    void BakeEditionClip(u32 clip, bool makeRootRelative);
    void BakeAllClips(); // bakes the clips that have curves but no frames

    // Deleting and baking may change the indices of the records that stay. Indices that the file itself holds are
    // updated.
    void DeleteClip(u32 clip);
    void RemoveAllClips();
    void RemoveUnused();
    void DropBakedClipsOfEditionClips();
    void BakeChangedClips(); // bakes the clips whose curves were not baked since they were changed or loaded

    // Looks up by name what the records refer to. Call it before playing, and after changing a record directly.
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
