// The CreateCache functions: clips, graphs and their nodes look up by name what they refer to.
#include "plug/anim/anim_file.h"

// The log is optional. Without one a missing name goes unreported, and the caller's index stays
// kNoAnimIndex.
static void LogMissing(CFastStringInt* log, const char* what, const CMwId& name)
{
    if (log) *log += FromUtf8(what + (" not found : " + name.GetText()) + "\r\n");
}

void CPlugAnimNodeClip::CreateCache(const CPlugAnimFile& file, CFastStringInt* log)
{
    BakedClipIndex = file.GetBakedClipIndexByClipName(ClipName);
    if (BakedClipIndex == kNoAnimIndex) LogMissing(log, "NodeClip::CreateCache : baked clip", ClipName);
}

void CPlugAnimNodeAim::CreateCache(const CPlugAnimFile& file, CFastStringInt* log)
{
    PoseGridIndex = kNoAnimIndex;
    // Having no pose grid is allowed, so an unassigned name is not logged. The index was cleared
    // above, so none remains from an earlier call.
    if (!PoseGridName.IsAssigned()) return;
    PoseGridIndex = file.FindPoseGrid(PoseGridName);
    if (PoseGridIndex == kNoAnimIndex) LogMissing(log, "CreateCache : PoseGrid", PoseGridName);
}

void CPlugAnimNodeLocoGroup::CreateCache(const CPlugAnimFile& file, CFastStringInt* log)
{
    // CreateCache runs again after clips are baked, so the results of the last run are dropped
    // first.
    TurnNodes.clear();
    IdleNode = kNoAnimIndex;
    for (u32 i = 0; i < LocoNodes.size(); ++i) {
        SPlugAnimLocoNode& node = LocoNodes[i];
        node.Clip.CreateCache(file, log);
        node.Aim.CreateCache(file, log);
        // Just the first two turn nodes count: with turns at 1, 3 and 4, the list is 1, 3. Of
        // several idle nodes, the last one is used.
        if (node.Type == SPlugAnimLocoNode::Turn && TurnNodes.size() < 2) TurnNodes.push_back(i);
        if (node.Type == SPlugAnimLocoNode::Idle) IdleNode = i;
    }
}

void CPlugAnimNodeJump::CreateCache(const CPlugAnimFile& file, CFastStringInt* log)
{
    for (CPlugAnimNodeClip* clip : { &Start, &Phase1, &Phase2, &EndLoop }) clip->CreateCache(file, log);
}

void CPlugAnimNodeSequence::CreateCache(const CPlugAnimFile& file, CFastStringInt* log)
{
    for (CPlugAnimNodeClip& clip : Clips) clip.CreateCache(file, log);
}

void SPlugAnimStateBase::CreateCache(const CPlugAnimFile& file, CFastStringInt* log)
{
    for (std::optional<CPlugAnimNode>* node : { &Node, &AimNode })
        if (*node) std::visit([&](auto& known) { known.CreateCache(file, log); }, **node);
}

void SPlugAnimGraph::CreateCache(const CPlugAnimFile& file, CFastStringInt* log)
{
    DefaultStateEntry = FindState(DefaultState);
    for (SPlugAnimGraphState& state : States) state.CreateCache(file, log);
    for (SPlugAnimTransitionState& state : TransitionStates) state.CreateCache(file, log);
}

// Searches the graphs of this stack and not the whole file, but returns an index into the file's
// list. If a name occurs twice, the first one in the stack is found.
u32 SPlugAnimGraphStack::FindGraphIndexInFile(const CPlugAnimFile& file, const CMwId& name) const
{
    for (const u32 graph : Graphs)
        if (file.Graphs[graph].Name == name) return graph;
    return kNoAnimIndex;
}

// Renews what is derived from names and lists. It must run again whenever clips, groups or graphs
// change their places, because the results are plain indices.
void CPlugAnimFile::CreateCache(CFastStringInt* log)
{
    for (SPlugAnimJointGroup& group : JointGroups) group.BuildJointToGroup(*Skels[group.Skel]);
    for (SPlugAnimClip& clip : Clips) {
        SPlugAnimClipParams& params = clip.Params;
        params.VariantGroupIndex =
            params.VariantGroup.IsAssigned() ? FindVariantGroup(params.VariantGroup) : kNoAnimIndex;
        if (params.VariantGroup.IsAssigned() && params.VariantGroupIndex == kNoAnimIndex)
            LogMissing(log, "CreateCache : variant group", params.VariantGroup);
        // The parameters are copied after VariantGroupIndex is set, so that the baked clip gets
        // the index too. The copy replaces the parameters that the clip was baked with.
        if (clip.BakedClip != kNoAnimIndex) BakedClips[clip.BakedClip].Params = params;
    }
    for (SPlugAnimGraph& graph : Graphs) graph.CreateCache(*this, log);
    // Phases whose clip isn't found are not logged.
    for (SPlugAnimPhasedClip& clip : PhasedClips)
        for (u32 phase = 0; phase < SPlugAnimPhasedClip::kPhaseCount; ++phase)
            clip.BakedClipIndices[phase] = GetBakedClipIndexByClipName(clip.ClipNames[phase]);
}
