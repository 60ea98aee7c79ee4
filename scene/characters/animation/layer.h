#pragma once

#include "plug/anim/anim_graph.h"
#include "scene/characters/animation/pose.h"

struct SAnimCharInputs;
struct SAnimCharMotion;

// Counts the expensive operations of one update.
struct SAnimStats {
    u32 cClipExtraction = 0, cClipJointExtraction = 0, cPoseGridExtraction = 0, cPoseGridJointBlend = 0;
    u32 cIK2 = 0, cLookIK = 0, cRayCast = 0;
    u32 cLodSkel[3] = {};
};

// The data that all parts of a character's animation step share.
struct SAnimStepContext {
    const SAnimCharInputs& Inputs;
    SAnimCharMotion& Motion;
    const CSceneAnimFileSkelBinding& Binding;
    const CPlugAnimFile& File;
    const CPlugSkel& Skel;
    u32 Level;
    float Dt;
    float SpeedKmh;
    float FacingYaw;
    SAnimStats& Stats;
};

// How far a clip has been played, in seconds, and the yaw by which the clip's node turns the character.
struct SAnimClipPlayer {
    float Time = 0, Yaw = 0, YawTarget = 0;
};

struct SAnimClipContribution {
    u32 Clip;
    float Time, Weight;
    GmTransQuat RootOffset;
};
struct SAnimPoseGridContribution {
    u32 PoseGrid;
    float Weight;
};
// Holds up to four items, because two states can be active, and each can blend two nodes of a group.
template <class T> struct SAnimContributions {
    void Add(const T& item)
    {
        if (Count < Items.size()) Items[Count++] = item;
    }
    T* begin() { return Items.data(); }
    T* end() { return Items.data() + Count; }
    const T* begin() const { return Items.data(); }
    const T* end() const { return Items.data() + Count; }
    float GetWeight() const
    {
        float sum = 0;
        for (const T& item : *this) sum += item.Weight;
        return sum;
    }

    std::array<T, 4> Items;
    u32 Count = 0;
};
using SAnimClipList = SAnimContributions<SAnimClipContribution>;
using SAnimPoseGridList = SAnimContributions<SAnimPoseGridContribution>;

// How far the node of a state has been played. The kind of the node decides which fields are used, and what they mean.
struct SAnimNodeState {
    SAnimClipPlayer Player;
    u32 Phase = 0; // the number of the clip that plays, in a jump or a sequence

    // The following fields are only used for a CPlugAnimNodeLocoGroup.
    u32 Loco = kNoAnimIndex, PrevLoco = kNoAnimIndex;
    SAnimClipPlayer PrevPlayer;
    float LocoTransitionTime = -1, LocoWeight = 1, TimeSinceLocoChange = 0;
    float TurnStartYaw = 0;
};

// Runs one graph: chooses a state, and plays the node of that state. The graph must not change while the layer uses it.
class SAnimLayer {
public:
    void Reset(const SPlugAnimGraph& graph, const SAnimStepContext& step);
    void Update(const SAnimStepContext& step);
    void CollectClips(SAnimClipList* overwritten) const;
    void CollectPoseGrids(SAnimPoseGridList* overwritten) const;

    // Calls `use` for each active state, with its weight.
    template <class F> void ForEachActiveState(const F& use)
    {
        if (State) use(*State, Node, StateWeight);
        if (PrevState) use(*PrevState, PrevNode, 1 - StateWeight);
    }

    const SPlugAnimGraph* Graph = nullptr;
    // `PrevState` is the state that a transition leaves; otherwise null.
    const SPlugAnimStateBase *State = nullptr, *PrevState = nullptr;
    SAnimNodeState Node, PrevNode;
    float StateWeight = 1;

private:
    struct SActionKey {
        u32 StartTime = 0;
        const SPlugAnimGraphState* State = nullptr;
        bool operator==(const SActionKey&) const = default;
    };
    static SActionKey GetKey(const SPlugAnimGraphState& state, const SAnimCharInputs& inputs);
    bool HasMetConditions(const SPlugAnimGraphState& state, const SAnimCharInputs& inputs) const;
    const SPlugAnimGraphState* FindState(const CMwId& name) const;
    const SPlugAnimGraphState* FindStateWithMetConditions(const SAnimCharInputs& inputs);
    void SelectState(const SAnimStepContext& step);
    void Enter(const SPlugAnimStateBase& state, bool isTransitionState, const SAnimStepContext& step);
    void AdvanceTransition(const SAnimStepContext& step);

    bool m_IsInTransitionState = false;
    bool m_IsFinished = false; // whether the animation of State has come to its end
    SActionKey m_Key;          // the key of the last state that was chosen and is no transition state
    // The key of the last state that has finished and was followed by its OnFinishSwitchToState. The conditions of the
    // finished state may still hold. So that it does not start again at once, FindStateWithMetConditions skips it until
    // its conditions fail once, or its action starts anew.
    SActionKey m_FinishedAction;
    SPlugAnimTransition m_Transition;
    float m_TransitionTime = -1; // the seconds since the transition began, -1 if there is none
};

// Returns the weight of the new animation at `time` in a transition.
float GetAnimTransitionWeight(SPlugAnimTransition::ECurve curve, float time, float duration);
