/*
 * Describes the animation file class to the object system, and saves or loads its contents through
 * chunk 0x003. The same functions serve both directions: an archive call writes a field or fills
 * it, and the checks of indices and counts run only when reading. ArchiveBody first handles a
 * table of version numbers, which chooses the stored form of the records, and then the lists in a
 * fixed order. Joint groups need the skeletons, clips need the joint groups, and so on, so each
 * index can be checked against a list that is already complete. A failed check throws and ends the
 * load at that point.
 */
#include "plug/anim/anim_file.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CPlugAnimFile) = {
    .ClassId = 0x090B0000,
    .Factory = MwNew<CPlugAnimFile>,
    .Members = {
        NODE(Skels, CPlugSkel, .Access = kRead, .ElementName = "Skel"),
        VALUE(u32, cJointGroup, .Access = kRead, GET(GetJointGroupCount)),
        VALUE(u32, cBakedClips, .Access = kRead, GET(GetBakedClipCount)),
        VALUE(u32, cEditionClips, .Access = kRead, GET(GetEditionClipCount)),
        VALUE(u32, cClip, .Access = kRead, GET(GetClipCount)),
        ACTION(Dbg),
        ACTION(Log),
        ACTION(CheckIfNeededTransTracks),
        METHOD(ImportFromXml, "Ok", "XmlFileName", "Message"),
        METHOD(ImportFbx, "Ok", "FbxFileName", "Message"),
    },
    .Chunks = {
        {0x000, kReadOnly},
        {0x001, kReadOnly},
        {0x002, kReadOnly, [](Self&, CClassicArchive& archive) {
            // The chunk holds nothing but its version number, so reading it changes nothing in the
            // file object.
            u32 version = 1;
            CheckChunkVersion(archive, &version);
        }},
        {0x003, kSaved, [](Self& file, CClassicArchive& archive) {
            // This is the version that a save writes. The comparisons with `fileVersion` in
            // ArchiveBody and the `Since` values in SVersions::Archive depend on it, so a newly
            // stored part needs a higher number here and a condition there.
            u32 version = 8;
            if (CheckChunkVersion(archive, &version)) file.ArchiveBody(archive, version);
        }},
    },
    .HeaderChunks = {
        {0x000, kSaved, [](Self&, CClassicArchive& archive) {
            u32 version = 1;
            archive.DoNat32(&version);
        }},
    },
};
// clang-format on

namespace {

// The versions of the kinds of records and of their parts. Files store them before the records.
struct SVersions {
    // When saving, these initial values are what gets written, so each must name the form that the
    // writing code produces. When loading, a number that the file is too old to hold keeps its
    // initial value.
    u32 Skel = CPlugSkel::kVersion;
    u32 JointGroup = 1;
    u32 Unused3 = 0;
    u32 BakedClip = 4;
    u32 Timing = 1;
    u32 Clip = 3;
    u32 EditionClip = 8;
    u32 ClipParams = 5;
    u32 Unused9 = 0;
    u32 PoseGrid = 1;
    u32 Graph = 10;
    u32 Unused12 = 0;
    u32 PhasedClip = 1;
    u32 SkelPose = 0;
    u32 Unused15 = 0;

    void Archive(CClassicArchive& archive, u32 fileVersion);
};

// Walks a table of member pointers, so that one loop serves both reading and writing. The table
// order is the order in the file. A file of version 3, for example, holds seven numbers: the six
// with `Since` 0, and EditionClip.
void SVersions::Archive(CClassicArchive& archive, u32 fileVersion)
{
    // The unused entries must stay, because they take up four bytes each in the file. Without
    // them, the numbers after them would land in the wrong fields.
    constexpr struct {
        u32 SVersions::*Version;
        u32 Since;
    } kStored[] = {
        { &SVersions::Skel, 0 },        { &SVersions::JointGroup, 0 }, { &SVersions::Unused3, 0 },
        { &SVersions::BakedClip, 0 },   { &SVersions::Timing, 0 },     { &SVersions::Clip, 0 },
        { &SVersions::EditionClip, 3 }, { &SVersions::ClipParams, 4 }, { &SVersions::Unused9, 4 },
        { &SVersions::PoseGrid, 4 },    { &SVersions::Graph, 4 },      { &SVersions::Unused12, 5 },
        { &SVersions::PhasedClip, 6 },  { &SVersions::SkelPose, 8 },   { &SVersions::Unused15, 8 },
    };
    for (const auto& [version, since] : kStored)
        if (fileVersion >= since) archive.DoNat32(&(this->*version));
    // Version 0 has eight more bytes after its six numbers. They have to be passed over here,
    // because the skeletons follow directly.
    if (fileVersion == 0) archive.SkipData(8);
}

// Writes or reads the place of a record in `list`. Throws if a file names a place that `list` does not have. With
// `mayBeNone`, kNoAnimIndex is allowed, too.
template <class List> void DoIndex(CClassicArchive& archive, u32* index, const List& list, bool mayBeNone = false)
{
    archive.DoNat32(index);
    // Only reading checks the index, so a wrong one is saved without complaint and refused on the
    // next load. `list` must already be read in full, or valid places would look too large.
    if (!archive.IsWriting && *index >= list.size() && !(mayBeNone && *index == kNoAnimIndex))
        archive.ThrowCorrupted("An animation refers to a record that does not exist");
}

// Handles the count and then each record in turn. Reading fills the member list itself, so a throw
// from `doRecord` leaves that list partly filled.
template <class Record, class DoRecord>
void DoRecords(CClassicArchive& archive, std::vector<Record>* records, const DoRecord& doRecord)
{
    // One lower bound, 2 * 4 = 8 bytes, serves all lists that come through here. A new kind of
    // record that can be stored in fewer bytes would need a smaller one.
    constexpr u32 kSmallestRecord = 2 * sizeof(u32);
    archive.DoCount(records, kSmallestRecord);
    for (Record& record : *records) doRecord(record);
}

} // namespace

// Works on a copy of the list of references and puts it in place at the end. If a skeleton fails
// to load, Skels therefore keeps its earlier content and does not end up with empty references.
void CPlugAnimFile::ArchiveSkels(CClassicArchive& archive, u32 version)
{
    constexpr u32 kSmallestSkel = 6;
    CFastBuffer<CMwNodRef<CPlugSkel>> skels = Skels;
    archive.DoCount(&skels, kSmallestSkel);
    for (CMwNodRef<CPlugSkel>& skel : skels) {
        // When reading, new entries are empty references and need a node to read into. When
        // writing, the existing nodes are used.
        if (!skel) skel = new CPlugSkel;
        skel->IsInAnimFile = true;
        skel->ArchiveBody(archive, version);
        // Skeletons of versions 0 and 1 get their setup made here, once their joints have been
        // read.
        if (version < 2) skel->CreateSetup3dsMaxBiped();
    }
    Skels = std::move(skels);
}

// Reads a list that files before version 7 keep between the joint groups and the baked clips, and
// drops it. The records have no fixed size, so they must be parsed to find where the baked clips
// begin.
static void SkipOldRecords(CClassicArchive& archive, u32 timingVersion)
{
    std::vector<SPlugAnimTiming> timings;
    archive.DoCount(&timings, 3 * sizeof(u32));
    for (SPlugAnimTiming& timing : timings) {
        std::vector<GmVec4> records;
        timing.Archive(archive, timingVersion);
        archive.DoArray(&records);
    }
}

// Each record is stored before those that refer to its place, so that places can be checked while reading.
void CPlugAnimFile::ArchiveBody(CClassicArchive& archive, u32 fileVersion)
{
    SVersions versions;
    versions.Archive(archive, fileVersion);
    ArchiveSkels(archive, versions.Skel);

    // The index of the skeleton is checked first, so the lookup in Skels further down cannot go
    // out of range. With a skeleton of two joints, a group may name joints 0 and 1, and a joint 2
    // is refused.
    DoRecords(archive, &JointGroups, [&](SPlugAnimJointGroup& group) {
        DoIndex(archive, &group.Skel, Skels);
        archive.DoArray(&group.Joints);
        group.Name.Archive(archive);
        // Groups of version 0 store no weights. Each joint then counts fully, which also gives the
        // size check below one weight per joint.
        if (versions.JointGroup != 0)
            archive.DoArray(&group.Weights);
        else
            group.Weights.assign(group.Joints.size(), 1);
        if (archive.IsWriting) return;
        const u32 jointCount = Skels[group.Skel]->GetJointCount();
        if (group.Weights.size() != group.Joints.size() ||
            std::ranges::any_of(group.Joints, [&](u16 joint) { return joint >= jointCount; }))
            archive.ThrowCorrupted("A group of joints does not fit its skeleton");
    });
    if (fileVersion < 7) SkipOldRecords(archive, versions.Timing);

    DoRecords(archive, &BakedClips, [&](SPlugAnimBakedClip& clip) {
        clip.Timing.Archive(archive, versions.Timing);
        DoIndex(archive, &clip.JointGroup, JointGroups);
        archive.DoArray(&clip.Frames);
        if (versions.BakedClip == 1) archive.SkipData(4);
        if (versions.BakedClip >= 3) clip.Params.Archive(archive, versions.ClipParams);
        if (versions.BakedClip >= 4) archive.DoArray(&clip.RootRecords);
        if (archive.IsWriting) return;
        // Frames hold one pose per key and joint, so 3 keys and 2 joints need exactly 6. The count
        // is widened to 64 bits so that a huge value from a file cannot wrap round to a matching
        // product. RootRecords are optional, but if there are some, there must be one per key.
        const u64 keyCount = clip.Timing.KeyCount;
        if (clip.Frames.size() != keyCount * JointGroups[clip.JointGroup].Joints.size() ||
            (!clip.RootRecords.empty() && clip.RootRecords.size() != keyCount))
            archive.ThrowCorrupted("The number of frames of a clip is wrong");
    });
    if (fileVersion >= 3)
        DoRecords(archive, &EditionClips, [&](SPlugAnimEditionClip& clip) {
            DoIndex(archive, &clip.Skel, Skels);
            clip.Archive(archive, versions.EditionClip, versions.ClipParams);
        });
    // A clip may lack frames, curves or both, so both indices may be kNoAnimIndex. Any other index
    // must exist.
    DoRecords(archive, &Clips, [&](SPlugAnimClip& clip) {
        clip.Name.Archive(archive);
        DoIndex(archive, &clip.BakedClip, BakedClips, true);
        // These four bytes lie between the two indices in files before version 7, so the skip must
        // stay between them.
        if (fileVersion < 7) archive.SkipData(4);
        if (versions.Clip >= 2) DoIndex(archive, &clip.EditionClip, EditionClips, true);
        if (versions.Clip >= 3) clip.Params.Archive(archive, versions.ClipParams);
    });

    const auto countJoints = [&](u32 group) { return JointGroups[group].Joints.size(); };
    if (fileVersion >= 4) {
        DoRecords(archive, &PoseGroups, [&](SPlugAnimPoseGroup& group) {
            group.Name.Archive(archive);
            DoIndex(archive, &group.JointGroup, JointGroups);
            group.Archive(archive);
            // The joint group is looked up only after DoIndex has accepted it. PoseCount is
            // widened first, for the same reason as the key count of a baked clip.
            if (!archive.IsWriting && group.Poses.size() != u64(group.PoseCount) * countJoints(group.JointGroup))
                archive.ThrowCorrupted("The number of poses of a group is wrong");
        });
        DoRecords(archive, &PoseGrids, [&](SPlugAnimPoseGrid& grid) {
            grid.Name.Archive(archive);
            DoIndex(archive, &grid.JointGroup, JointGroups);
            grid.Archive(archive, versions.PoseGrid, versions.Graph);
            // A grid may be without poses, or have more than its cells need. Two cells and two
            // joints need at least 4 poses, so 3 are refused.
            if (!archive.IsWriting && !grid.Poses.empty() &&
                grid.Poses.size() < grid.GetCellCount() * countJoints(grid.JointGroup))
                archive.ThrowCorrupted("A grid has fewer poses than cells");
            // Also runs when saving. It stays behind the check, so that a grid with too few poses
            // never gets here.
            grid.UpdateRefPoseRots(JointGroups[grid.JointGroup]);
        });
        DoRecords(archive, &Graphs, [&](SPlugAnimGraph& graph) { graph.Archive(archive, versions.Graph); });
        DoRecords(archive, &GraphStacks, [&](SPlugAnimGraphStack& stack) {
            stack.Name.Archive(archive);
            archive.DoArray(&stack.Graphs);
            // The places are stored as a plain array, without DoIndex, so they are compared with
            // the graphs here.
            const auto isMissing = [&](u32 graph) { return graph >= Graphs.size(); };
            if (!archive.IsWriting && std::ranges::any_of(stack.Graphs, isMissing))
                archive.ThrowCorrupted("A stack refers to a graph that does not exist");
        });
    }
    if (fileVersion >= 5)
        DoRecords(archive, &VariantGroups, [&](SPlugAnimVariantGroup& group) {
            group.Name.Archive(archive);
            DoAnimNames(archive, &group.ClipNames);
        });
    if (fileVersion >= 6)
        DoRecords(archive, &PhasedClips, [&](SPlugAnimPhasedClip& clip) {
            // BakedClipIndices are not stored, so a newly read record has none until CreateCache
            // looks up the names.
            clip.Name.Archive(archive);
            for (CMwId& name : clip.ClipNames) name.Archive(archive);
            if (versions.PhasedClip >= 1) archive.DoNat32(&clip.Value);
        });
    if (fileVersion >= 8)
        DoRecords(archive, &SkelPoses, [&](SPlugAnimSkelPose& pose) {
            pose.Pose.Archive(archive);
            DoIndex(archive, &pose.Skel, Skels);
            // The pose is stored before the index of its skeleton, so its size can only be checked
            // once both are read.
            if (!archive.IsWriting && pose.Pose.Locals.size() != Skels[pose.Skel]->GetJointCount())
                archive.ThrowCorrupted("A pose does not fit its skeleton");
        });
    if (fileVersion == 0) archive.SkipData(4);
}
