/*
 * Runs one animation layer of a character as a state machine and reports which clips and pose
 * grids to blend. SAnimLayer::Update selects a state unless a blend is running, advances the blend
 * with the previous state's node, then advances the current node. That a node has finished is
 * remembered and acted on by the selection of a later Update. Nodes are played through std::visit,
 * and all their progress lives in SAnimNodeState, one for the current and one for the previous
 * state. Reset has to come first, because it sets the graph that the selection reads.
 */
#include "scene/characters/animation/layer.h"

#include "core/gm/gm_real.h"
#include "plug/anim/anim_file.h"
#include "scene/characters/animation/anim_char.h"

#include <algorithm>

// Maps the progress of a blend to the weight of the new side, from 0 to 1. The callers here end a
// blend once time reaches duration, before they ask for a weight, so a duration of zero never gets
// to the division.
float GetAnimTransitionWeight(SPlugAnimTransition::ECurve curve, float time, float duration)
{
    const float x = time / duration;
    switch (curve) {
    case SPlugAnimTransition::SoftSoft:
        return SmoothStep(x);
    case SPlugAnimTransition::SoftHard:
        // Uses the first half of the smooth step, stretched to reach 1: it starts gently and ends
        // at full slope. With the usual cubic, x = 0.5 gives 2 * 0.15625 = 0.3125. HardSoft uses
        // the second half and gives 0.6875 there.
        return 2 * SmoothStep(x / 2);
    case SPlugAnimTransition::HardSoft:
        return 2 * (SmoothStep(x / 2 + 0.5f) - 0.5f);
    default:
        return x;
    }
}

namespace {

const SPlugAnimBakedClip* FindClip(const SAnimStepContext& step, u32 clip)
{
    return clip < step.File.BakedClips.size() ? &step.File.BakedClips[clip] : nullptr;
}

// Overflow is the time by which a clip ran past its end, so that the next phase can start that
// much later in its own clip.
struct SClipEnd {
    bool IsFinished = false;
    float Overflow = 0;
};
SClipEnd AdvanceClip(const SAnimStepContext& step, u32 index, SAnimClipPlayer& player)
{
    const SPlugAnimBakedClip* const clip = FindClip(step, index);
    // A missing clip counts as finished, so a jump or a sequence moves past it instead of getting
    // stuck.
    if (!clip) return { true };
    const SPlugAnimClipParams& params = clip->Params;
    float rate = params.PlaySpeed;
    // Scales the playback with the character's speed: a PlaySpeed of 1 and a WorldSpeed of 10 give
    // a rate of 1.5 at 15 km/h, before the limits apply. A WorldSpeed of 0 switches this off and
    // also avoids the division.
    if (params.WorldSpeed != 0)
        rate = ClampReal(rate * step.SpeedKmh / params.WorldSpeed, params.MinPlaySpeed, params.MaxPlaySpeed);
    player.Time += step.Dt * rate;

    const SPlugAnimTiming& timing = clip->Timing;
    // A loop lasts one period per key, a single run one period less: 31 keys of 100 ms last 3.1 s
    // looping and 3.0 s otherwise. The maximum with 1 keeps a clip without keys from wrapping
    // below zero.
    const u32 frameCount = timing.Looping ? timing.KeyCount : std::max(timing.KeyCount, 1u) - 1;
    const float duration = float(u64(frameCount) * timing.PeriodMs) * 0.001f;
    // A loop without length has no range to wrap the time into, so it rests at 0 and counts as
    // finished. Other loops never finish.
    if (timing.Looping && duration == 0) {
        player.Time = 0;
        return { true };
    }
    if (timing.Looping && player.Time >= duration) player.Time = WrapRealToRange(player.Time, 0, duration);
    // Written as a negation so that NaN is reset as well as negative times; a comparison with < 0
    // would let NaN through.
    if (!(player.Time >= 0)) player.Time = 0;
    if (timing.Looping || player.Time <= duration) return {};
    const float overflow = player.Time - duration;
    player.Time = duration;
    return { true, overflow };
}

// Gives the yaw at which a state or the first clip of a group starts. Types other than Aim and
// Cling start at the present facing, so the body does not jump, and UpdateRootYaw turns it from
// there.
float GetInitialYaw(const SAnimStepContext& step, const SPlugAnimRootYaw& yaw)
{
    switch (yaw.Type) {
    case SPlugAnimRootYaw::Aim:
        return step.Motion.AimYaw;
    case SPlugAnimRootYaw::Cling:
        return step.Inputs.ClingYaw;
    default:
        return step.FacingYaw;
    }
}

void UpdateRootYaw(const SAnimStepContext& step, const SPlugAnimRootYaw& yaw, SAnimClipPlayer& player)
{
    constexpr float kQuarter = kPi / 2;
    const float aim = step.Inputs.AimYaw;
    float maxSpeedFactor = 1.5f;
    switch (yaw.Type) {
    case SPlugAnimRootYaw::AimHysteresis:
        // Leaves the target alone until the aim is more than 90 degrees away, then moves it in
        // steps of 45 degrees. From a target of 0 with the aim at 170, it goes to 45 and then to
        // 90, where the remaining 80 degrees end the loop.
        while (AngleDistance(player.YawTarget, aim) > kQuarter) {
            const float distance = AngleDelta(player.YawTarget, aim);
            player.YawTarget = WrapAngle(aim - std::copysign(std::fabs(distance) - kPi / 4, distance));
        }
        break;
    case SPlugAnimRootYaw::Aim:
        player.YawTarget = aim;
        break;
    case SPlugAnimRootYaw::Vel:
        maxSpeedFactor = 1;
        player.YawTarget = WrapAngle(step.Motion.MoveYaw + yaw.YawDelta * kPi / 180);
        // A turn of more than 90 degrees is made a quarter at a time and towards the side of the
        // aim. With the yaw at 0, the movement at 170 and the aim at -20 degrees, the target
        // becomes -90.
        if (AngleDistance(player.Yaw, player.YawTarget) > kQuarter)
            player.YawTarget = WrapAngle(player.Yaw + std::copysign(kQuarter, AngleDelta(player.Yaw, aim)));
        break;
    case SPlugAnimRootYaw::Cling:
        player.YawTarget = step.Inputs.ClingYaw;
        break;
    default:
        break;
    }
    ConvergeAngle(&player.Yaw, player.YawTarget,
                  { .Speed = yaw.YawSpeed * kPi / 180, .MaxSpeedFactor = maxSpeedFactor }, step.Dt);
}

// Returns kNoAnimIndex past the last phase, as does the overload for sequences. AdvancePhases
// takes that value as the end, so a phase without a baked clip also ends the chain before it.
u32 GetPhaseClip(const CPlugAnimNodeJump& node, u32 phase)
{
    const CPlugAnimNodeClip* const phases[] = { &node.Start, &node.Phase1, &node.Phase2, &node.EndLoop };
    return phase < std::size(phases) ? phases[phase]->BakedClipIndex : kNoAnimIndex;
}

u32 GetPhaseClip(const CPlugAnimNodeSequence& node, u32 phase)
{
    return phase < node.Clips.size() ? node.Clips[phase].BakedClipIndex : kNoAnimIndex;
}

// Plays a CPlugAnimNodeLocoGroup, which has clips for moving, standing and turning. Chooses the clip that suits how the
// character moves and aims. Clips for skids and waits are never chosen, and turns start only while the clip for
// standing plays.
class CLocoGroup {
public:
    CLocoGroup(const SAnimStepContext& step, const CPlugAnimNodeLocoGroup& group, SAnimNodeState& state)
        : m_Step(step), m_Group(group), m_State(state)
    {
    }

    bool Update() // returns whether the clip has finished
    {
        const u32 candidate = Choose();
        if (candidate == kNoAnimIndex) return false;
        const bool isTurning = Is(m_State.Loco, SPlugAnimLocoNode::Turn);
        // Choose reports the idle node while a turn plays. That must not cut the turn short, so
        // the turn is kept; any other candidate, such as a movement clip, interrupts it.
        const u32 chosen = isTurning && candidate == m_Group.IdleNode ? m_State.Loco : candidate;
        // While a blend runs no other clip is started, because the state has room for only one
        // previous clip.
        if (m_State.LocoTransitionTime < 0 && chosen != m_State.Loco) Switch(chosen);
        AdvanceTransition();

        const SPlugAnimLocoNode& node = m_Group.LocoNodes[m_State.Loco];
        const bool isFinished = AdvanceClip(m_Step, node.Clip.BakedClipIndex, m_State.Player).IsFinished;
        // Only movement clips steer the yaw here. Standing keeps it, and a turn takes it from the
        // root motion of its clip.
        if (node.Type == SPlugAnimLocoNode::Move) UpdateRootYaw(m_Step, node.RootYaw, m_State.Player);
        if (node.Type == SPlugAnimLocoNode::Idle) StartTurn();
        if (node.Type == SPlugAnimLocoNode::Turn) UpdateTurn(node, isFinished, candidate);
        return isFinished;
    }

private:
    bool Is(u32 node, SPlugAnimLocoNode::EType type) const
    {
        return node < m_Group.LocoNodes.size() && m_Group.LocoNodes[node].Type == type;
    }

    bool Passes(u32 index) const
    {
        if (index >= m_Group.LocoNodes.size()) return false;
        const SPlugAnimLocoNode& node = m_Group.LocoNodes[index];
        // Relies on the order of EType: types after Idle never pass.
        if (node.Type > SPlugAnimLocoNode::Idle) return false;
        if (node.Type == SPlugAnimLocoNode::Idle && m_Step.Motion.InputMagnitude > 0.5f) return false;
        const float speed = m_Step.SpeedKmh;
        // The direction of movement relative to the aim, in degrees: aiming at 10 and moving
        // towards 100 gives 90.
        const float yaw = AngleDelta(m_Step.Motion.AimYaw, m_Step.Motion.MoveYaw) * 180 / kPi;
        const bool isAbove = yaw >= node.YawDistMin, isBelow = yaw <= node.YawDistMax;
        // A minimum above the maximum describes a range across 180 degrees. With 135 and -135,
        // both 170 and -170 pass, while 0 does not.
        return speed >= node.SpeedMin && speed <= node.SpeedMax &&
               (node.YawDistMin > node.YawDistMax ? isAbove || isBelow : isAbove && isBelow);
    }

    // Keeps the current clip while it still passes, and for 0.1 s after a change even if it does
    // not, which prevents flicker between clips. After that the first node in the list that passes
    // wins, so the order of LocoNodes is a priority. If none passes, the current clip stays, or
    // the idle node is taken when nothing plays yet.
    u32 Choose()
    {
        constexpr float kLeastTime = 0.1f;
        u32 current = m_State.Loco;
        if (current != kNoAnimIndex) m_State.TimeSinceLocoChange += m_Step.Dt;
        if (Is(current, SPlugAnimLocoNode::Turn)) current = m_Group.IdleNode;
        if (current == kNoAnimIndex || (!Passes(current) && m_State.TimeSinceLocoChange > kLeastTime))
            for (u32 i = 0; i < m_Group.LocoNodes.size(); ++i)
                if (Passes(i)) return i;
        return current != kNoAnimIndex ? current : m_Group.IdleNode;
    }

    void Switch(u32 node)
    {
        m_State.TimeSinceLocoChange = 0;
        // The very first clip has nothing to blend from and takes its yaw from GetInitialYaw.
        // Later changes reset only the time, so yaw and target carry over without a jump.
        if (m_State.Loco == kNoAnimIndex) {
            const float yaw = GetInitialYaw(m_Step, m_Group.LocoNodes[node].RootYaw);
            m_State.Player = { 0, yaw, yaw };
        } else {
            m_State.PrevLoco = m_State.Loco;
            m_State.PrevPlayer = m_State.Player;
            m_State.Player.Time = 0;
            m_State.LocoTransitionTime = 0;
        }
        m_State.Loco = node;
    }

    // A negative LocoTransitionTime means that no blend is running. Update calls this right after
    // Switch, so a new blend already advances by one step in the step that starts it.
    void AdvanceTransition()
    {
        if (m_State.LocoTransitionTime < 0) return;
        const SPlugAnimTransition& transition = m_Group.Transition;
        const float duration = float(transition.Duration) * 0.001f;
        m_State.LocoTransitionTime += m_Step.Dt;
        if (transition.Type == SPlugAnimTransition::None || m_State.LocoTransitionTime >= duration)
            return EndTransition();
        m_State.LocoWeight = GetAnimTransitionWeight(transition.Curve, m_State.LocoTransitionTime, duration);
        // A frozen transition holds the previous clip at the time where it was left; otherwise
        // both clips keep playing.
        if (transition.Type != SPlugAnimTransition::Frozen)
            AdvanceClip(m_Step, m_Group.LocoNodes[m_State.PrevLoco].Clip.BakedClipIndex, m_State.PrevPlayer);
    }

    void EndTransition()
    {
        m_State.LocoTransitionTime = -1;
        m_State.LocoWeight = 1;
        m_State.PrevLoco = kNoAnimIndex;
    }

    // Changes the clip at once, unlike Switch. Any running blend is ended first, or the old
    // previous clip would keep its share.
    void Replace(u32 node, float yaw)
    {
        EndTransition();
        m_State.Loco = node;
        m_State.TimeSinceLocoChange = 0;
        m_State.Player = { 0, yaw, yaw };
    }

    void StartTurn()
    {
        const SAnimCharInputs& inputs = m_Step.Inputs;
        const float way = AngleDelta(m_State.Player.YawTarget, inputs.AimYaw);
        if (!(inputs.IsAiming || inputs.IsLooking) || std::fabs(way) <= kPi / 2) return;
        for (const u32 turn : m_Group.TurnNodes) {
            const SPlugAnimBakedClip* const clip = FindClip(m_Step, m_Group.LocoNodes[turn].Clip.BakedClipIndex);
            // The last root record holds the whole turn of the clip, and the product is positive
            // only if it turns the same way as the aim. With the aim 120 degrees ahead, a clip
            // ending at -90 is skipped and one ending at +90 is taken.
            if (!clip || clip->RootRecords.empty() || !(clip->RootRecords.back().w * way > 0)) continue;
            m_State.TurnStartYaw = m_State.Player.Yaw;
            return Replace(turn, m_State.TurnStartYaw);
        }
    }

    void UpdateTurn(const SPlugAnimLocoNode& node, bool isFinished, u32 next)
    {
        const SPlugAnimBakedClip* const clip = FindClip(m_Step, node.Clip.BakedClipIndex);
        const bool hasRoot = clip && !clip->RootRecords.empty();
        // The yaw is rebuilt from the start of the turn rather than summed up step by step, so no
        // error accumulates. A turn of 90 degrees from 170 ends at 260, wrapped to -100. The clip
        // cannot be null in the second branch, because AdvanceClip reports a missing clip as
        // finished.
        if (isFinished)
            Replace(next, WrapAngle(m_State.TurnStartYaw + (hasRoot ? clip->RootRecords.back().w : 0)));
        else
            m_State.Player.Yaw = WrapAngle(m_State.TurnStartYaw + clip->SampleRoot(m_State.Player.Time).w);
    }

    // The object holds only references and is made anew for each step, so whatever must outlast a
    // step belongs in SAnimNodeState.
    const SAnimStepContext& m_Step;
    const CPlugAnimNodeLocoGroup& m_Group;
    SAnimNodeState& m_State;
};

// Plays the node of a state for one more step. Returns whether the node has finished.
struct SAdvanceNode {
    const SAnimStepContext& Step;
    const SPlugAnimStateBase& Owner;
    SAnimNodeState& State;

    bool operator()(const CPlugAnimNodeClip& node) const
    {
        const bool isFinished = AdvanceClip(Step, node.BakedClipIndex, State.Player).IsFinished;
        UpdateRootYaw(Step, Owner.RootYaw, State.Player);
        return isFinished;
    }
    bool operator()(const CPlugAnimNodeLocoGroup& node) const { return CLocoGroup(Step, node, State).Update(); }
    bool operator()(const CPlugAnimNodeJump& node) const { return AdvancePhases(node); }
    bool operator()(const CPlugAnimNodeSequence& node) const { return AdvancePhases(node); }
    bool operator()(const CPlugAnimNodeAim&) const { return false; }
    // Never finishes, so OnFinishSwitchToState has no effect on such a state. Its yaw is advanced
    // by AnimApplyProceduralAttractor instead.
    bool operator()(const CPlugAnimNodeProceduralAttractor&) const { return false; }

private:
    // Moves on by at most one phase per step and hands over the time left: a clip of 1 s that
    // reaches 1.03 starts the next one at 0.03. A looping phase with some length holds the chain
    // until the layer changes state.
    template <class Phases> bool AdvancePhases(const Phases& node) const
    {
        const SClipEnd end = AdvanceClip(Step, GetPhaseClip(node, State.Phase), State.Player);
        const bool isLast = GetPhaseClip(node, State.Phase + 1) == kNoAnimIndex;
        if (end.IsFinished && !isLast) {
            ++State.Phase;
            State.Player.Time = end.Overflow;
        }
        UpdateRootYaw(Step, Owner.RootYaw, State.Player);
        return end.IsFinished && isLast;
    }
};

bool AdvanceNode(const SAnimStepContext& step, const SPlugAnimStateBase& state, SAnimNodeState& node)
{
    return state.Node && std::visit(SAdvanceNode{ step, state, node }, *state.Node);
}

struct SCollectClips {
    const SAnimNodeState& State;
    float Weight;
    SAnimClipList& Clips;

    void operator()(const CPlugAnimNodeClip& node) const { Add(node.BakedClipIndex, State.Player, Weight); }
    void operator()(const CPlugAnimNodeLocoGroup& node) const
    {
        // The weights of the group multiply that of the state: 0.5 for the state and 0.8 for the
        // current clip give 0.4 and 0.1, together still 0.5.
        if (State.Loco != kNoAnimIndex)
            Add(node.LocoNodes[State.Loco].Clip.BakedClipIndex, State.Player, Weight * State.LocoWeight);
        if (State.PrevLoco != kNoAnimIndex)
            Add(node.LocoNodes[State.PrevLoco].Clip.BakedClipIndex, State.PrevPlayer, Weight * (1 - State.LocoWeight));
    }
    void operator()(const CPlugAnimNodeJump& node) const { Add(GetPhaseClip(node, State.Phase), State.Player, Weight); }
    void operator()(const CPlugAnimNodeSequence& node) const
    {
        Add(GetPhaseClip(node, State.Phase), State.Player, Weight);
    }
    void operator()(const CPlugAnimNodeAim&) const {}
    void operator()(const CPlugAnimNodeProceduralAttractor&) const {}

private:
    void Add(u32 clip, const SAnimClipPlayer& player, float weight) const
    {
        if (clip != kNoAnimIndex) Clips.Add({ clip, player.Time, weight, { GmQuat().SetRotY(player.Yaw), {} } });
    }
};

} // namespace

bool SAnimLayer::HasMetConditions(const SPlugAnimGraphState& state, const SAnimCharInputs& inputs) const
{
    const CMwId current = State ? State->Name : CMwId();
    // Without the test for emptiness, all_of would accept a state that has no conditions. Such a
    // state is reached only as the default, by name when another one finishes, or as the target of
    // a transition state.
    return !state.Conditions.empty() && std::ranges::all_of(state.Conditions, [&](const auto& condition) {
        const CMwId& value = condition.Value;
        switch (condition.Kind) {
        case SPlugAnimGraphState::ActionIs:
            return inputs.Actions[0].Id == value;
        case SPlugAnimGraphState::Action2Is:
            return inputs.Actions[1].Id == value;
        case SPlugAnimGraphState::StateIs:
            return current == value;
        case SPlugAnimGraphState::StateIsFinished:
            // An unassigned value accepts the end of whichever state is playing.
            return m_IsFinished && (!value.IsAssigned() || current == value);
        case SPlugAnimGraphState::StateIsDiffFrom:
            return current != value;
        }
        return false;
    });
}

// Pairs a state with the start time of the action that its conditions ask for, so the same action
// triggered again yields a different key. The time stays 0 without an action condition, and the
// last one counts if there are several.
SAnimLayer::SActionKey SAnimLayer::GetKey(const SPlugAnimGraphState& state, const SAnimCharInputs& inputs)
{
    SActionKey key = { 0, &state };
    for (const auto& condition : state.Conditions)
        if (condition.Kind <= SPlugAnimGraphState::Action2Is)
            key.StartTime = inputs.Actions[condition.Kind == SPlugAnimGraphState::Action2Is].StartTime;
    return key;
}

const SPlugAnimGraphState* SAnimLayer::FindState(const CMwId& name) const
{
    const u32 index = name.IsAssigned() ? Graph->FindState(name) : kNoAnimIndex;
    return index == kNoAnimIndex ? nullptr : &Graph->States[index];
}

// Finds the first state whose conditions hold. Skips the state of m_FinishedAction, so that it does not start again at
// once.
const SPlugAnimGraphState* SAnimLayer::FindStateWithMetConditions(const SAnimCharInputs& inputs)
{
    // Lifts the block once the conditions no longer hold or the action has a new start time. An
    // action started at 1000 stays blocked while its start time is 1000 and may play again when
    // that becomes 2500.
    if (m_FinishedAction.State && (!HasMetConditions(*m_FinishedAction.State, inputs) ||
                                   GetKey(*m_FinishedAction.State, inputs) != m_FinishedAction))
        m_FinishedAction = {};
    for (const SPlugAnimGraphState& state : Graph->States)
        if (&state != m_FinishedAction.State && HasMetConditions(state, inputs)) return &state;
    return nullptr;
}

void SAnimLayer::SelectState(const SAnimStepContext& step)
{
    const SPlugAnimGraphState* candidate = FindStateWithMetConditions(step.Inputs);
    SActionKey finishedAction;
    // A transition state plays to its end before its target is entered, even if the target's
    // conditions already hold. A different candidate interrupts it. One without a node counts as
    // finished at once.
    if (m_IsInTransitionState) {
        const CMwId& target = static_cast<const SPlugAnimTransitionState*>(State)->ToState;
        const bool isFinished = m_IsFinished || !State->Node;
        if (!candidate && isFinished) candidate = FindState(target);
        // Only a finished state with no other candidate follows OnFinishSwitchToState. Its key is
        // remembered, because its conditions may still hold and would otherwise select it again on
        // the next step.
        if (!candidate || (candidate->Name == target && !isFinished)) return;
    } else if (State && (!candidate || candidate == State) && m_IsFinished) {
        const auto& current = static_cast<const SPlugAnimGraphState&>(*State);
        if (const SPlugAnimGraphState* next = FindState(current.OnFinishSwitchToState)) {
            candidate = next;
            finishedAction = GetKey(current, step.Inputs);
        }
    }
    if (!candidate) return;

    // Looks for a transition state that leads from the current state to the candidate and plays
    // the first one found. The candidate itself is entered later, when that one has finished.
    if (State && !m_IsInTransitionState && candidate != State)
        for (const SPlugAnimTransitionState& transition : Graph->TransitionStates)
            if (transition.ToState == candidate->Name &&
                std::ranges::find(transition.FromStates, State->Name) != transition.FromStates.end()) {
                if (finishedAction.State) m_FinishedAction = finishedAction;
                return Enter(transition, true, step);
            }
    const SActionKey key = GetKey(*candidate, step.Inputs);
    // Staying in the same state is not a restart unless its action has begun again, which the
    // start time in the key shows.
    if (candidate == State && (key == m_Key || !candidate->Node)) return;
    if (finishedAction.State) m_FinishedAction = finishedAction;
    m_Key = key;
    Enter(*candidate, false, step);
}

void SAnimLayer::Enter(const SPlugAnimStateBase& state, bool isTransitionState, const SAnimStepContext& step)
{
    // Has to be worked out before State is overwritten below.
    const bool isArrival =
        m_IsInTransitionState && static_cast<const SPlugAnimTransitionState*>(State)->ToState == state.Name;
    PrevState = State;
    PrevNode = Node;
    State = &state;
    m_IsInTransitionState = isTransitionState;
    m_IsFinished = false;

    // An attractor turns from where the body faces now, whatever RootYaw says.
    const bool isAttractor = state.Node && std::holds_alternative<CPlugAnimNodeProceduralAttractor>(*state.Node);
    const float yaw = isAttractor ? step.FacingYaw : GetInitialYaw(step, state.RootYaw);
    Node = {};
    Node.Player = { 0, yaw, yaw };

    m_Transition = state.Transition;
    m_TransitionTime = 0;
    // Leaves StateWeight as it is when a blend starts, because AdvanceTransition sets it later in
    // the same Update. Without a blend, as on arrival from a transition state or in a step of zero
    // length, the new state gets full weight and the previous one is dropped.
    if (m_Transition.Type != SPlugAnimTransition::None && !isArrival && step.Dt != 0 && PrevState) return;
    m_TransitionTime = -1;
    StateWeight = 1;
    PrevState = nullptr;
}

void SAnimLayer::AdvanceTransition(const SAnimStepContext& step)
{
    if (m_TransitionTime < 0) return;
    m_TransitionTime += step.Dt;
    const float duration = float(m_Transition.Duration) * 0.001f;
    if (m_TransitionTime >= duration) {
        m_TransitionTime = -1;
        StateWeight = 1;
        PrevState = nullptr;
        return;
    }
    StateWeight = GetAnimTransitionWeight(m_Transition.Curve, m_TransitionTime, duration);
    // PrevState is set whenever the transition time is not negative; Enter guarantees this, and
    // the end of the blend clears both together.
    if (m_Transition.Type != SPlugAnimTransition::Frozen) AdvanceNode(step, *PrevState, PrevNode);
}

void SAnimLayer::Reset(const SPlugAnimGraph& graph, const SAnimStepContext& step)
{
    *this = {};
    Graph = &graph;
    // Without a valid default the layer stays empty until the conditions of some state hold.
    if (graph.DefaultStateEntry >= graph.States.size()) return;
    const SPlugAnimGraphState& state = graph.States[graph.DefaultStateEntry];
    m_Key = GetKey(state, step.Inputs);
    Enter(state, false, step);
}

void SAnimLayer::Update(const SAnimStepContext& step)
{
    // No state is selected during a blend, since Enter would overwrite the previous state that is
    // still fading out.
    if (m_TransitionTime < 0) SelectState(step);
    AdvanceTransition(step);
    // Once set, the flag stays until Enter clears it, even if the node later reports that it is
    // not finished.
    if (State && AdvanceNode(step, *State, Node)) m_IsFinished = true;
}

// The current state gets its weight and the previous one the rest, so 0.25 leaves 0.75. States
// without clips add nothing, and the sum can then be less than 1.
void SAnimLayer::CollectClips(SAnimClipList* overwritten) const
{
    overwritten->Count = 0;
    if (State && State->Node) std::visit(SCollectClips{ Node, StateWeight, *overwritten }, *State->Node);
    if (PrevState && PrevState->Node)
        std::visit(SCollectClips{ PrevNode, 1 - StateWeight, *overwritten }, *PrevState->Node);
}

void SAnimLayer::CollectPoseGrids(SAnimPoseGridList* overwritten) const
{
    overwritten->Count = 0;
    const auto add = [&](u32 grid, float weight) {
        if (grid != kNoAnimIndex) overwritten->Add({ grid, weight });
    };
    const auto collect = [&](const SPlugAnimStateBase& state, const SAnimNodeState& node, float weight) {
        // In a locomotion group each clip brings its own pose grid, and the state's AimNode is
        // ignored. Other states use the grid of AimNode, if they have one.
        if (const auto* group = state.Node ? std::get_if<CPlugAnimNodeLocoGroup>(&*state.Node) : nullptr) {
            if (node.Loco != kNoAnimIndex) add(group->LocoNodes[node.Loco].Aim.PoseGridIndex, weight * node.LocoWeight);
            if (node.PrevLoco != kNoAnimIndex)
                add(group->LocoNodes[node.PrevLoco].Aim.PoseGridIndex, weight * (1 - node.LocoWeight));
        } else if (const auto* aim = state.AimNode ? std::get_if<CPlugAnimNodeAim>(&*state.AimNode) : nullptr)
            add(aim->PoseGridIndex, weight);
    };
    if (State) collect(*State, Node, StateWeight);
    if (PrevState) collect(*PrevState, PrevNode, 1 - StateWeight);
}
