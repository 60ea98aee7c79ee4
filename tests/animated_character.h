#pragma once

#include "plug/anim/anim_file.h"
#include "tests/fixtures.h"
#include "tests/humanoid.h"

// What a character needs to be animated, put together by hand.

// Returns a skeleton with feet, hands and look joints, which a skeleton only gets when it is read from a file.
inline CMwNodRef<CPlugSkel> MakeHumanoidOfFile()
{
    const CMwNodRef<CPlugSkel> made = MakeHumanoid(), read = new CPlugSkel;
    return Load(*read, Save(*made)) ? read : nullptr;
}

// Adds a clip in which all joints of the file's first skeleton are at rest. Its frames are 100 ms apart.
inline SPlugAnimBakedClip& AddRestClip(CPlugAnimFile& file, const char* name, u32 frameCount, bool isLooping)
{
    if (file.Skels.empty()) file.AppendSkel(MakeHumanoidOfFile());
    if (file.JointGroups.empty()) file.JointGroups[file.AddJointGroup({}, 0)].SetFullSkeleton(*file.Skels[0]);
    const u32 index = file.AddBakedClip({ frameCount, 100, isLooping }, {}, 0);
    file.AddClip(CMwId(name), index);
    SPlugAnimBakedClip& clip = file.BakedClips[index];
    clip.Frames.clear();
    for (u32 i = 0; i < frameCount; ++i)
        clip.Frames.insert(clip.Frames.end(), file.Skels[0]->LocalJoints.begin(), file.Skels[0]->LocalJoints.end());
    return clip;
}

// Returns a state that plays a clip. The graph chooses this state while `action` is asked for. Without `action`, the
// state only plays if it is the default one, or if another state leads to it.
inline SPlugAnimGraphState MakeClipState(const char* name, const char* clip, const char* action = nullptr)
{
    SPlugAnimGraphState state;
    state.Name = CMwId(name);
    state.Node = CPlugAnimNodeClip{ CMwId(clip) };
    if (action) state.Conditions.push_back({ SPlugAnimGraphState::ActionIs, CMwId(action) });
    return state;
}

// Adds a graph at the end of the file's first stack of graphs. The new graph starts in the first of `states`.
inline SPlugAnimGraph& AddGraph(CPlugAnimFile& file, std::vector<SPlugAnimGraphState> states)
{
    if (file.GraphStacks.empty()) file.GraphStacks.emplace_back();
    file.GraphStacks[0].Graphs.push_back(u32(file.Graphs.size()));
    SPlugAnimGraph& graph = file.Graphs.emplace_back();
    graph.DefaultState = states[0].Name;
    graph.States = std::move(states);
    return graph;
}
