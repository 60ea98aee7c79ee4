#pragma once

#include "plug/anim/anim_node.h"

// The states that a character goes through, and what it plays in each.

struct SPlugAnimStateBase {
    static constexpr u32 kMaxListLength = 5; // the longest list of Conditions, and of FromStates

    CMwId Name;
    std::optional<CPlugAnimNode> Node, AimNode;
    SPlugAnimTransition Transition;
    SPlugAnimRootYaw RootYaw;

    void CreateCache(const CPlugAnimFile& file, CFastStringInt* log);
    void Archive(CClassicArchive& archive, u32 version);
};

struct SPlugAnimGraphState : SPlugAnimStateBase {
    enum ECondition : u32 { ActionIs, Action2Is, StateIs, StateIsFinished, StateIsDiffFrom };
    struct SCondition {
        ECondition Kind = ActionIs;
        CMwId Value;
    };
    // The state can begin when all its conditions hold. Without conditions, it only begins as DefaultState, or after
    // another state has finished.
    std::vector<SCondition> Conditions;
    CMwId OnFinishSwitchToState;
    bool Restart = false;

    void Archive(CClassicArchive& archive, u32 version);
};

// A state that is played on the way from one state to another.
struct SPlugAnimTransitionState : SPlugAnimStateBase {
    std::vector<CMwId> FromStates;
    CMwId ToState;

    void Archive(CClassicArchive& archive, u32 version);
};

struct SPlugAnimGraph {
    CMwId Name;
    std::vector<SPlugAnimGraphState> States;
    std::vector<SPlugAnimTransitionState> TransitionStates;
    CMwId DefaultState;
    u32 DefaultStateEntry = kNoAnimIndex; // the index of DefaultState in States, found by CreateCache
    enum EBlending : u32 { Normal, Additive } Blending = Normal;

    u32 FindState(const CMwId& name) const { return FindAnimRecord(States, name); }
    u32 FindTransitionState(const CMwId& name) const { return FindAnimRecord(TransitionStates, name); }
    void CreateCache(const CPlugAnimFile& file, CFastStringInt* log);
    void Archive(CClassicArchive& archive, u32 version);
};

// Graphs that play at the same time. Each graph changes the pose that the graphs before it have made.
struct SPlugAnimGraphStack {
    CMwId Name;
    std::vector<u32> Graphs;

    // Looks for a graph in this stack. Returns its index in the animation file.
    u32 FindGraphIndexInFile(const CPlugAnimFile& file, const CMwId& name) const;
};
