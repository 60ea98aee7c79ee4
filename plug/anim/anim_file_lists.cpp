// Adds, finds and removes the records of an animation file.
#include "core/text/format.h"
#include "plug/anim/anim_file.h"

#include <algorithm>
#include <numeric>

// Returns a place and not a reference, because the next addition may move the whole list in
// memory.
template <class Record> static u32 AddRecord(std::vector<Record>& records, const CMwId& name)
{
    records.emplace_back().Name = name;
    return u32(records.size() - 1);
}

u32 CPlugAnimFile::AddSkel(const CMwId& name)
{
    const CMwNodRef<CPlugSkel> skel = new CPlugSkel;
    skel->Name = name;
    return AppendSkel(skel);
}

// The reference must not be empty. Code such as FindSkel and GetReport looks into each skeleton
// without a test.
u32 CPlugAnimFile::AppendSkel(CMwNodRef<CPlugSkel> skel)
{
    skel->IsInAnimFile = true;
    Skels.push_back(std::move(skel));
    return u32(Skels.size() - 1);
}

// The new group has no joints yet. Fill them in before calling AddBakedClip or AddPoseGroup,
// because those size their poses by the number of joints at that moment and do not follow later
// changes.
u32 CPlugAnimFile::AddJointGroup(const CMwId& name, u32 skel)
{
    JointGroups.push_back({ name, skel });
    return u32(JointGroups.size() - 1);
}

// `jointGroup` must be a valid place. With 3 keys and a group of 2 joints, the clip gets 6 frames
// for the caller to fill. RootRecords stay empty unless RootRotation is set, and then there is one
// per key. ArchiveBody demands these same sizes when the file is loaded again.
u32 CPlugAnimFile::AddBakedClip(const SPlugAnimTiming& timing, const SPlugAnimClipParams& params, u32 jointGroup)
{
    SPlugAnimBakedClip clip;
    clip.JointGroup = jointGroup;
    clip.Timing = timing;
    clip.Params = params;
    clip.Frames.resize(timing.KeyCount * JointGroups[jointGroup].Joints.size());
    if (params.RootRotation) clip.RootRecords.resize(timing.KeyCount);
    BakedClips.push_back(std::move(clip));
    return u32(BakedClips.size() - 1);
}

u32 CPlugAnimFile::AddClip(const CMwId& name, u32 bakedClip, u32 editionClip)
{
    Clips.push_back({ name, bakedClip, editionClip });
    return u32(Clips.size() - 1);
}

u32 CPlugAnimFile::AddPoseGroup(const CMwId& name, u32 jointGroup, u32 poseCount)
{
    const u32 index = AddRecord(PoseGroups, name);
    SPlugAnimPoseGroup& group = PoseGroups[index];
    group.JointGroup = jointGroup;
    group.PoseCount = poseCount;
    group.Poses.resize(poseCount * JointGroups[jointGroup].Joints.size());
    return index;
}

u32 CPlugAnimFile::AddPoseGrid(const CMwId& name, u32 jointGroup)
{
    const u32 index = AddRecord(PoseGrids, name);
    PoseGrids[index].JointGroup = jointGroup;
    return index;
}

u32 CPlugAnimFile::AddVariantGroup(const CMwId& name) { return AddRecord(VariantGroups, name); }

// For the name "Open", adds the clips "Open_Enter", "Open_In" and "Open_Exit", each with curves of
// its own, and only the middle one loops. The phased clip refers to them by name. Without a
// skeleton nothing is added, because the curves need one.
u32 CPlugAnimFile::AddPhasedClip(std::string_view name)
{
    constexpr const char* kEndings[] = { "_Enter", "_In", "_Exit" };
    if (Skels.empty()) return kNoAnimIndex;
    // This reference is used throughout the loop, so nothing in there may add another phased clip,
    // which could move the list.
    SPlugAnimPhasedClip& clip = PhasedClips.emplace_back();
    clip.Name.SetText(name);
    for (u32 phase = 0; phase < clip.kPhaseCount; ++phase) {
        const u32 edition = AddEditionClip(0);
        EditionClips[edition].Looping = phase == clip.In;
        clip.ClipNames[phase].SetName(CFastString(name) + kEndings[phase]);
        AddClip(clip.ClipNames[phase], kNoAnimIndex, edition);
    }
    return u32(PhasedClips.size() - 1);
}

// Only computes a name and reserves nothing, so add the phased clip before asking for the next
// name.
CFastString CPlugAnimFile::MakeUniquePhasedClipName(CFastString name) const
{
    std::vector<CMwId> names;
    for (const SPlugAnimPhasedClip& clip : PhasedClips) names.push_back(clip.Name);
    return MwIdMakeUniqueName(names, std::move(name));
}

u32 CPlugAnimFile::FindSkel(const CMwId& name) const
{
    const auto found = std::ranges::find(Skels, name, [](const CMwNodRef<CPlugSkel>& skel) { return skel->Name; });
    return found == Skels.end() ? kNoAnimIndex : u32(found - Skels.begin());
}

// Equal counts, together with each joint of the group being flagged, mean equal sets, as long as a
// group does not list a joint twice. For the flags 1, 0, 1 the count is 2: the joints 0 and 2
// match, 0 alone fails by count, and 0 and 1 fail because joint 1 is not flagged. If all flags are
// 0, a group without joints matches.
u32 CPlugAnimFile::FindJointGroupByMask(u32 skel, std::span<const u32> flagPerJoint) const
{
    const size_t count = flagPerJoint.size() - size_t(std::ranges::count(flagPerJoint, 0u));
    const auto found = std::ranges::find_if(JointGroups, [&](const SPlugAnimJointGroup& group) {
        return group.Skel == skel && group.Joints.size() == count && std::ranges::all_of(group.Joints, [&](u16 joint) {
                   return joint < flagPerJoint.size() && flagPerJoint[joint];
               });
    });
    return found == JointGroups.end() ? kNoAnimIndex : u32(found - JointGroups.begin());
}

// kNoAnimIndex can mean that there is no such clip, or that the clip has no frames yet.
u32 CPlugAnimFile::GetBakedClipIndexByClipName(const CMwId& name) const
{
    const u32 clip = FindClip(name);
    return clip == kNoAnimIndex ? kNoAnimIndex : Clips[clip].BakedClip;
}

// Changes the parameters of the clip itself. Those that its baked clip holds stay as they are.
void CPlugAnimFile::CopyClipParams(u32 clip, u32 other, bool takeSkel)
{
    Clips[clip].Params = Clips[other].Params;
    const u32 to = Clips[clip].EditionClip, from = Clips[other].EditionClip;
    if (to != kNoAnimIndex && from != kNoAnimIndex) EditionClips[to].CopyFrom(*this, EditionClips[from], takeSkel);
}

namespace {

// The fields that refer to the records of one list by their places.
class CUsers {
public:
    // Collects pointers into the records, so an object of this class is only good until one of the
    // lists grows or shrinks. The callers build one for a single statement. Fields without a
    // record are left out, so each collected field is a real place and can be used as an index.
    template <class Record> CUsers& Add(std::vector<Record>& records, u32 Record::*field)
    {
        for (Record& record : records)
            if (record.*field != kNoAnimIndex) m_Fields.push_back(&(record.*field));
        return *this;
    }

    // Removes the record at `index`, unless a field refers to it.
    template <class Record> void Erase(std::vector<Record>& records, u32 index) const
    {
        // Also covers a clip that had no such record, and a record that another clip shares.
        if (index == kNoAnimIndex || std::ranges::any_of(m_Fields, [&](u32* field) { return *field == index; })) return;
        records.erase(records.begin() + index);
        // The comparison counts as 1 or 0. After the record at 1 is erased, the fields 0, 2 and 3
        // become 0, 1 and 2. `records` must not be the list that holds the fields, or the pointers
        // would be off by one record.
        for (u32* field : m_Fields) *field -= *field > index;
    }

    // Removes the records that no field in this object refers to, and fills each gap with the last record. Fields in
    // `others` are updated too, but do not keep a record alive.
    template <class Record> void RemoveUnused(std::vector<Record>& records, const CUsers& others = CUsers()) const
    {
        // `oldPlaces` tells where the record now at a place came from, and `newPlaces` where an
        // old one went. Take A, B, C, D with fields that refer to 1 and 3. D fills the gap of A, B
        // stays, and C is dropped from the end, which leaves D, B. The fields then change from 1
        // to 1 and from 3 to 0.
        std::vector<u32> newPlaces(records.size(), kNoAnimIndex), oldPlaces(records.size());
        std::iota(oldPlaces.begin(), oldPlaces.end(), 0);
        std::vector<bool> isUsed(records.size());
        for (const u32* field : m_Fields) isUsed[*field] = true;
        for (u32 i = 0; i < records.size();) {
            if (isUsed[oldPlaces[i]]) {
                newPlaces[oldPlaces[i]] = i;
                ++i;
                continue;
            }
            // `i` stays where it is, because the record that was moved in from the end may be
            // unused as well.
            oldPlaces[i] = oldPlaces[records.size() - 1];
            std::swap(records[i], records.back());
            records.pop_back();
        }
        // Runs after all moves, when the new places are final. A field in `others` whose record is
        // gone becomes kNoAnimIndex. No field may be in both objects, because its place would be
        // translated twice.
        for (const CUsers* users : { this, &others })
            for (u32* field : users->m_Fields) *field = newPlaces[*field];
    }

private:
    std::vector<u32*> m_Fields;
};

} // namespace

// Removes the clip's curves and frames too, unless another clip uses them. Joint groups and
// skeletons stay, even if nothing uses them any more; RemoveUnused takes care of those.
void CPlugAnimFile::DeleteClip(u32 index)
{
    // A copy is needed because the indices are used after the erasure. The clip must go first, or
    // its own fields would count as users and keep both records alive.
    const SPlugAnimClip clip = Clips[index];
    Clips.erase(Clips.begin() + index);
    CUsers().Add(Clips, &SPlugAnimClip::EditionClip).Erase(EditionClips, clip.EditionClip);
    CUsers().Add(Clips, &SPlugAnimClip::BakedClip).Erase(BakedClips, clip.BakedClip);
    // The places of baked clips may have moved, and phased clips remember such places in
    // BakedClipIndices.
    CreateCache();
}

// With no clips left, all baked clips and curves go as well. A skeleton survives only if a pose
// group or pose grid keeps one of its joint groups, or a skeleton pose refers to it.
void CPlugAnimFile::RemoveAllClips()
{
    Clips.clear();
    RemoveUnused();
}

void CPlugAnimFile::RemoveUnused()
{
    // The order goes from users to what they use. Dropping a baked clip can free its joint group,
    // and that can free a skeleton, so another order would leave leftovers behind.
    CUsers().Add(Clips, &SPlugAnimClip::BakedClip).RemoveUnused(BakedClips);
    CUsers().Add(Clips, &SPlugAnimClip::EditionClip).RemoveUnused(EditionClips);
    // JointGroupIndex of the clips only follows the moves. It does not keep a group alive, because
    // the real users are the baked clips, pose groups and pose grids.
    CUsers()
        .Add(PoseGroups, &SPlugAnimPoseGroup::JointGroup)
        .Add(PoseGrids, &SPlugAnimPoseGrid::JointGroup)
        .Add(BakedClips, &SPlugAnimBakedClip::JointGroup)
        .RemoveUnused(JointGroups, CUsers().Add(Clips, &SPlugAnimClip::JointGroupIndex));
    // A skeleton that was just added and has no joint group, curves or pose yet is removed here
    // too.
    CUsers()
        .Add(JointGroups, &SPlugAnimJointGroup::Skel)
        .Add(EditionClips, &SPlugAnimEditionClip::Skel)
        .Add(SkelPoses, &SPlugAnimSkelPose::Skel)
        .RemoveUnused(Skels);
    CreateCache();
}

CFastString CPlugAnimFile::GetReport() const
{
    CFastString text;
    for (const CMwNodRef<CPlugSkel>& skel : Skels) text += skel->GetDebugText();
    for (const SPlugAnimJointGroup& group : JointGroups) Skels[group.Skel]->AppendJointList(group.Joints, &text);
    for (u32 i = 0; i < Clips.size(); ++i) {
        const SPlugAnimClipParams& params = Clips[i].Params;
        text += Format("%5d : %20s  %8d  %10d  %12.1f  %12.1f  %9.1f  %12d  %10.2f", i, Clips[i].Name.GetText().c_str(),
                       params.FootCasting, params.FootCentering, params.MinPlaySpeed, params.MaxPlaySpeed,
                       params.PlaySpeed, params.HasDifferenceClip, params.WorldSpeed);
        // The last four columns appear only for clips with frames, so the lines differ in length.
        if (Clips[i].BakedClip != kNoAnimIndex) {
            const SPlugAnimBakedClip& baked = BakedClips[Clips[i].BakedClip];
            // Takes the members of the timing by their order, not by name, so reordering them
            // would mix up the columns.
            const auto [keyCount, periodMs, looping] = baked.Timing;
            text += Format("  %10d  %6d  %11d  %7d", baked.JointGroup, keyCount, periodMs, looping);
        }
        text += "\r\n";
    }
    return text;
}
