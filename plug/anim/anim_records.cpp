// Reads and writes clips, poses and graphs, which are records of an animation file.
#include "plug/anim/anim_file.h"

// Stores the number of names, then the names.
void DoAnimNames(CClassicArchive& archive, std::vector<CMwId>* names)
{
    archive.DoCount(names, sizeof(u32));
    for (CMwId& name : *names) name.Archive(archive);
}

void SPlugAnimTiming::Archive(CClassicArchive& archive, u32 version)
{
    archive.DoNat32(&KeyCount);
    archive.DoBool(&Looping);
    // Version 0 stores the duration of the whole clip in seconds instead of the period.
    if (version != 0) return archive.DoNat32(&PeriodMs);
    float duration = 0;
    archive.DoReal(&duration);
    // 2 seconds with 40 keys give 50 ms. Without keys the result is infinite or not a number. Both
    // fail the check below, so PeriodMs keeps its value and no such number is converted to an
    // integer.
    const float period = duration * 1000 / float(KeyCount);
    if (period >= 0 && period < 1e9f) PeriodMs = u32(period);
}

void SPlugAnimClipParams::Archive(CClassicArchive& archive, u32 version)
{
    archive.DoBool(&Looping);
    archive.DoReal(&WorldSpeed);
    archive.DoReal(&MinPlaySpeed);
    archive.DoReal(&MaxPlaySpeed);
    archive.DoBool(&HasDifferenceClip);
    DifferenceFromClip.Archive(archive);
    // Fields that are newer than the file keep the values they had.
    if (version >= 1) archive.DoBool(&RootRotation);
    if (version >= 2) archive.DoReal(&PlaySpeed);
    if (version >= 3) archive.DoBool(&FootCasting);
    if (version >= 4) {
        // DoNat8 works on a byte, so the value passes through a local one. When writing, the same
        // value is put back.
        u8 centering = FootCentering;
        archive.DoNat8(&centering);
        FootCentering = centering;
    }
    if (version >= 5) archive.DoUncheckedEnum(&AlignOffset);
}

static void DoChannels(CClassicArchive& archive, std::vector<SPlugAnimJointChannel>* channels)
{
    constexpr u32 kEmptyChannel = 11 * sizeof(u32); // the least that a channel takes: a name and ten missing curves
    archive.DoCount(channels, kEmptyChannel);
    for (SPlugAnimJointChannel& channel : *channels) channel.Archive(archive);
}

void SPlugAnimEditionClip::Archive(CClassicArchive& archive, u32 version, u32 paramsVersion)
{
    // The order of the steps here is the layout of the file. Data that has no field any more is
    // skipped, so that what follows is read from the right place.
    if (version < 2) archive.SkipData(4);
    if (version >= 3) Params.Archive(archive, paramsVersion);
    archive.DoReal(&Duration);
    archive.DoBool(&Looping);
    archive.DoArray(&JointWeights);
    u32 format = 1;
    archive.DoNat32(&format);
    DoChannels(archive, &Joints.List);
    if (version >= 4) DoChannels(archive, &EffectorOffsets.List);
    if (version >= 1 && version < 5) archive.SkipData(16);
    ArchiveTracks(archive, version);
    if (version >= 6) {
        // From version 6 the channel lists carry flags, and the format number no longer matters.
        // Before that, format 2 calls for the offsets to be reduced.
        archive.DoNat32(&Joints.Flags);
        archive.DoNat32(&EffectorOffsets.Flags);
        return;
    }
    if (format == 2) KeepHipHandFootEffectors();
}

void SPlugAnimEditionClip::KeepHipHandFootEffectors()
{
    std::vector<SPlugAnimJointChannel>& list = EffectorOffsets.List;
    // Keeps five of the 42 channels, in this new order, and leaves a list of another length as it
    // is. The chosen channels are copied before the list is overwritten.
    if (list.size() == 42) list = { list[0], list[14], list[28], list[3], list[7] };
}

void SPlugAnimEditionClip::ArchiveTracks(CClassicArchive& archive, u32 version)
{
    // A track that is newer than the file gets curves made from `otherwise`, so it has curves
    // whatever the version.
    const auto doTrack = [&](SPlugAnimJointTrack& track, u32 since, const GmTransQuat& otherwise) {
        if (version >= since)
            track.Archive(archive);
        else
            track.CreateCurves(otherwise);
    };
    doTrack(RootMotion, 5, {});
    doTrack(Camera, 7, {});
    for (auto& curve : CameraLookRanges)
        if (version >= 7)
            DoAnimCurve(archive, &curve);
        else
            curve.emplace();
    // In older files the auxiliary joint is not turned, but moved by 1 along x.
    doTrack(Auxiliary, 8, { {}, { 1, 0, 0 } });
}

void SPlugAnimPoseGroup::Archive(CClassicArchive& archive)
{
    archive.DoNat32(&PoseCount);
    archive.DoArray(&Poses);
    archive.DoArray(&Coords);
    DoAnimNames(archive, &PoseNames);
    archive.DoBool(&HasDifferenceClip);
    DifferenceFromClip.Archive(archive);
}

// `version` is that of the grid, while `graphVersion` decides on the reference pose.
void SPlugAnimPoseGrid::Archive(CClassicArchive& archive, u32 version, u32 graphVersion)
{
    if (version != 0)
        archive.DoArray(&Poses);
    else { // in old files every grid has three columns and three rows
        u32 jointCount = 0;
        archive.DoNat32(&jointCount);
        // Checks the size before making room, so a corrupted count is refused before it leads to a
        // huge allocation. The product is computed in 64 bits, where it does not wrap around.
        archive.CheckBytesLeft(u64(jointCount) * 9 * sizeof(GmTransQuat));
        Poses.resize(size_t(jointCount) * 9);
        archive.DoData(Poses.data(), u32(Poses.size() * sizeof(GmTransQuat)));
    }
    if (graphVersion == 0) {
        // The oldest files have one more list here, which must be read to reach the data behind
        // it.
        std::vector<GmTransQuat> unused;
        archive.DoArray(&unused);
    }
    if (graphVersion >= 6) archive.DoArray(&RefPoseJoints);
    if (version != 0) {
        archive.DoArray(&Xs);
        archive.DoArray(&Ys);
        archive.DoArray(&Poses); // files contain the poses a second time
        return;
    }
    // Version 0 stores only the ends of each side, and the middle stays 0: -60 and 60 give -60, 0,
    // 60.
    for (std::vector<float>* side : { &Xs, &Ys }) {
        side->assign(3, 0);
        archive.DoReal(&side->front());
        archive.DoReal(&side->back());
    }
}

// Name is left to the derived types, because old graph states have a flag between it and the
// nodes.
void SPlugAnimStateBase::Archive(CClassicArchive& archive, u32 version)
{
    ArchiveAnimNode(archive, &Node, version);
    ArchiveAnimNode(archive, &AimNode, version);
    Transition.Archive(archive);
}

template <class List> static void DoStateList(CClassicArchive& archive, List* list)
{
    archive.DoCount(list, sizeof(u32));
    if (!archive.IsWriting && list->size() > SPlugAnimStateBase::kMaxListLength)
        archive.ThrowCorrupted("A state has too many conditions");
}

void SPlugAnimGraphState::Archive(CClassicArchive& archive, u32 version)
{
    bool unused = false;
    Name.Archive(archive);
    if (version < 2) archive.DoBool(&unused);
    SPlugAnimStateBase::Archive(archive, version);
    DoStateList(archive, &Conditions);
    for (SCondition& condition : Conditions) {
        archive.DoUncheckedEnum(&condition.Kind);
        condition.Value.Archive(archive);
    }
    OnFinishSwitchToState.Archive(archive);
    archive.DoBool(&Restart);
    // Needs AimNode, which has been read above: before version 8 its presence decides how the body
    // turns.
    if (version >= 9)
        RootYaw.Archive(archive, version);
    else if (version == 8)
        archive.DoUncheckedEnum(&RootYaw.Type);
    else
        RootYaw.Type = AimNode ? SPlugAnimRootYaw::AimHysteresis : SPlugAnimRootYaw::Aim;
}

void SPlugAnimTransitionState::Archive(CClassicArchive& archive, u32 version)
{
    Name.Archive(archive);
    SPlugAnimStateBase::Archive(archive, version);
    // Before version 4 there is a single name without a count, so one place is made for it.
    if (version >= 4)
        DoStateList(archive, &FromStates);
    else
        FromStates.resize(1);
    for (CMwId& state : FromStates) state.Archive(archive);
    // An unassigned name meant no state, which is now an empty list.
    if (version < 4 && !FromStates[0].IsAssigned()) FromStates.clear();
    ToState.Archive(archive);
}

void SPlugAnimGraph::Archive(CClassicArchive& archive, u32 version)
{
    // A transition state takes at least its name, two node kinds, three numbers for the
    // transition, a list length or single name, and ToState: 1 + 2 + 3 + 1 + 1 = 8. A graph state
    // takes no less.
    constexpr u32 kSmallestState = 8 * sizeof(u32);
    if (version >= 3) Name.Archive(archive);
    archive.DoCount(&States, kSmallestState);
    for (SPlugAnimGraphState& state : States) state.Archive(archive, version);
    DefaultState.Archive(archive);
    if (version >= 1) archive.DoUncheckedEnum(&Blending);
    // Older files end here, without transition states.
    if (version < 2) return;
    archive.DoCount(&TransitionStates, kSmallestState);
    for (SPlugAnimTransitionState& state : TransitionStates) state.Archive(archive, version);
}
