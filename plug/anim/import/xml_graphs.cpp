// Reads graphs and their states from XML. The messages must keep their spelling, because tools look for them.
#include "plug/anim/import/xml_file.h"
#include "plug/anim/import/xml_reader.h"

#include <algorithm>

namespace {

// Reads each stack twice: first to create its graphs and states with their names, then to fill them.
class CGraphReader : CAnimXmlReader {
public:
    // Fail dereferences the log, so the caller must pass one even if it does not want the
    // messages.
    CGraphReader(CPlugAnimFile& file, CFastStringInt* log) : CAnimXmlReader(log), m_File(file) {}

    // Each stack goes into the file as soon as it is complete. If a later stack fails, the reading
    // stops there and the earlier ones stay in the file.
    bool Read(CElement& section)
    {
        return ReadEach(section, "GraphStack", [&](CElement& stack) { return ReadStack(stack); });
    }

private:
    using FReadState = bool (CGraphReader::*)(CElement&, SPlugAnimGraph&) const;

    bool ReadStack(CElement& element);
    bool DeclareGraphs(CElement& stack, std::vector<SPlugAnimGraph>& graphs) const;
    bool FillGraphs(CElement& stack, std::span<SPlugAnimGraph> graphs) const;
    bool ReadStates(CElement& element, SPlugAnimGraph& graph, FReadState readState,
                    FReadState readTransitionState) const;

    bool DeclareState(CElement& element, SPlugAnimGraph& graph) const;
    bool FillState(CElement& element, SPlugAnimGraph& graph) const;
    bool DeclareTransitionState(CElement& element, SPlugAnimGraph& graph) const;
    bool FillTransitionState(CElement& element, SPlugAnimGraph& graph) const;
    bool ReadConditions(CElement& element, SPlugAnimGraphState& state) const;
    bool ReadTransition(CElement& element, const SLogText& owner, SPlugAnimTransition& transition) const;
    bool ReadRootYaw(CElement& element, SPlugAnimRootYaw& yaw) const;

    bool ReadStatePart(CElement& element, SPlugAnimStateBase& state) const;
    bool ReadAim(CElement& element, SPlugAnimStateBase& state) const;
    // ReadStatePart picks among these overloads by the type of the node it passes, so a new kind
    // of node needs both an overload here and a line there. The id of the state only serves the
    // messages.
    bool ReadNode(CElement& element, const CMwId& state, CPlugAnimNodeClip& clip) const;
    bool ReadNode(CElement& element, const CMwId& state, CPlugAnimNodeLocoGroup& group) const;
    bool ReadNode(CElement& element, const CMwId& state, CPlugAnimNodeJump& jump) const;
    bool ReadNode(CElement& element, const CMwId& state, CPlugAnimNodeSequence& sequence) const;
    // Nothing is read from the element, so the node keeps the values it was constructed with.
    bool ReadNode(CElement&, const CMwId&, CPlugAnimNodeProceduralAttractor&) const { return true; }
    bool ReadLocoNode(CElement& element, SPlugAnimLocoNode& node) const;

    // Adds `entry`, or fails if the list has `maxCount` entries already.
    template <class T>
    bool Add(std::vector<T>& list, const T& entry, u32 maxCount, CElement& element, const CMwId& state) const
    {
        // The test for equality relies on the list not being longer than `maxCount` already.
        // DeclareState and DeclareTransitionState put their first entries into such lists without
        // this method, and those entries count towards the limit too.
        if (list.size() == maxCount) return Fail("Too many %1 in \"%2\"\r\n", element.Value(), state);
        list.push_back(entry);
        return true;
    }

    // Only ReadStack changes the file. The const methods work on the graphs that they are handed.
    CPlugAnimFile& m_File;
};

// An absent attribute gives an unassigned id and no message. Where the attribute must be there,
// the code calls RequireId instead, or relies on the first pass having done so.
CMwId GetId(const TiXmlElement& element, const char* attribute)
{
    CMwId id;
    XmlGetAttributeId(element, attribute, &id);
    return id;
}

// A state that only plays a clip may name it in an attribute of its own element.
void ReadClipName(const TiXmlElement& element, SPlugAnimStateBase& state)
{
    // This fills the base node during the first pass. A child such as Clip or Jump then fails in
    // the second pass, because ReadStatePart accepts only one base node for a state.
    if (const CMwId clip = GetId(element, "ClipName"); clip.IsAssigned()) state.Node = CPlugAnimNodeClip{ clip };
}

// Both passes work on a local list, so a stack with a fault leaves no graphs in the file.
bool CGraphReader::ReadStack(CElement& element)
{
    SPlugAnimGraphStack stack;
    std::vector<SPlugAnimGraph> graphs;
    // The order matters: FillGraphs looks up graphs and states by name without testing the result,
    // so it may only run after DeclareGraphs has succeeded on the same element.
    if (!RequireId(element, "Name", &stack.Name, "No name for graph stack.\r\n") || !DeclareGraphs(element, graphs) ||
        !FillGraphs(element, graphs))
        return false;
    for (SPlugAnimGraph& graph : graphs) {
        // The index is taken before the graph is added, so it is the place the graph is about to
        // get. If the first stack has two graphs, they get 0 and 1, and the next stack starts at
        // 2.
        stack.Graphs.push_back(u32(m_File.Graphs.size()));
        m_File.Graphs.push_back(std::move(graph));
    }
    m_File.GraphStacks.push_back(std::move(stack));
    return true;
}

// A fault in a graph's name does not stop the reading, so that all such faults are logged.
bool CGraphReader::DeclareGraphs(CElement& stack, std::vector<SPlugAnimGraph>& graphs) const
{
    bool areNamed = true;
    const bool areRead = ReadEach(stack, "Graph", [&](CElement& element) {
        CMwId name;
        // The &= keeps an earlier fault and still evaluates the call, so the name of each graph
        // reached is checked. A graph without a name is added all the same, to have its states
        // checked as well.
        areNamed &= RequireId(element, "Name", &name, "No name for graph.\r\n");
        // This lookup must come before the graph is added, or the graph would find itself and
        // count as a duplicate.
        if (FindAnimRecord(graphs, name) != kNoAnimIndex) areNamed = Fail("Error : duplicate graph name :%1\r\n", name);
        graphs.emplace_back().Name = name;
        // Unlike a fault in the graph's name, a fault in a state ends the reading of the stack.
        return ReadStates(element, graphs.back(), &CGraphReader::DeclareState, &CGraphReader::DeclareTransitionState);
    });
    return areRead && areNamed;
}

bool CGraphReader::FillGraphs(CElement& stack, std::span<SPlugAnimGraph> graphs) const
{
    bool haveDefaults = true;
    const bool areRead = ReadEach(stack, "Graph", [&](CElement& element) {
        // DeclareGraphs has added a graph for each of these elements and has refused duplicates,
        // so the lookup finds the right one.
        SPlugAnimGraph& graph = graphs[FindAnimRecord(graphs, GetId(element, "Name"))];
        // The first pass has added all the states, so the default state may stand anywhere in the
        // graph. Transition states do not qualify. A fault here is remembered in `haveDefaults`
        // and does not stop the reading, so the other graphs are checked too.
        if (!XmlGetAttributeId(element, "DefaultState", &graph.DefaultState))
            haveDefaults = Fail("Error : no default state specified for graph :%1\r\n", graph.Name);
        else if (graph.FindState(graph.DefaultState) == kNoAnimIndex)
            haveDefaults = Fail("Error : default State %1 not found\r\n", graph.DefaultState);
        return ReadEnum(element, "Blending", { "Normal", "Additive" }, &graph.Blending, "Graph %1, unknown blending %2",
                        graph.Name) &&
               ReadStates(element, graph, &CGraphReader::FillState, &CGraphReader::FillTransitionState);
    });
    return areRead && haveDefaults;
}

// Serves both passes: the two method pointers decide whether the states are declared or filled.
// The lists are visited in the order of the file, and lists with other names are skipped.
bool CGraphReader::ReadStates(CElement& element, SPlugAnimGraph& graph, FReadState readState,
                              FReadState readTransitionState) const
{
    return ReadEach(element, nullptr, [&](CElement& list) {
        const auto readAll = [&](const char* name, FReadState read) {
            return ReadEach(list, name, [&](CElement& state) { return (this->*read)(state, graph); });
        };
        if (Is(list, "States")) return readAll("State", readState);
        return !Is(list, "TransitionStates") || readAll("TransitionState", readTransitionState);
    });
}

// Takes what stands in the attributes of the element itself. The child elements wait for
// FillState, when all the states of the graph are known.
bool CGraphReader::DeclareState(CElement& element, SPlugAnimGraph& graph) const
{
    SPlugAnimGraphState state;
    if (!RequireId(element, "Name", &state.Name, "Error : no name on state")) return false;
    if (graph.FindState(state.Name) != kNoAnimIndex) return Fail("Error : duplicate state name :%1 \r\n", state.Name);
    ReadClipName(element, state);
    // Conditions from the attributes come first. With both Action1 and Action2 present, the first
    // condition from a SelectWhen element takes the third place.
    if (const char* action = element.Attribute("Action1"))
        state.Conditions.push_back({ state.ActionIs, CMwId(action) });
    if (const char* action = element.Attribute("Action2"))
        state.Conditions.push_back({ state.Action2Is, CMwId(action) });
    // Stored without a lookup, since a state that is listed later is not in the graph yet.
    state.OnFinishSwitchToState = GetId(element, "OnFinishSwitchToState");
    XmlGetAttributeBool(element, "Restart", &state.Restart);
    graph.States.push_back(std::move(state));
    return true;
}

bool CGraphReader::FillState(CElement& element, SPlugAnimGraph& graph) const
{
    // The reference stays valid while the children are read, because the second pass adds no
    // states to the graph.
    SPlugAnimGraphState& state = graph.States[graph.FindState(GetId(element, "Name"))];
    return ReadEach(element, nullptr, [&](CElement& child) {
        if (Is(child, "SelectWhen")) return ReadConditions(child, state);
        // The root yaw is handled here because only ordinary states have one. ReadStatePart takes
        // the parts that both kinds of state share.
        return Is(child, "RootYaw") ? ReadRootYaw(child, state.RootYaw) : ReadStatePart(child, state);
    });
}

// The attributes FromState and ToState may only name states that the file lists before the transition state.
bool CGraphReader::DeclareTransitionState(CElement& element, SPlugAnimGraph& graph) const
{
    SPlugAnimTransitionState state;
    if (!RequireId(element, "Name", &state.Name, "Error : no name on state")) return false;
    if (graph.FindTransitionState(state.Name) != kNoAnimIndex)
        return Fail("Error : duplicate transition state name :%1 \r\n", state.Name);
    if (!RequireId(element, "ToState", &state.ToState,
                   "Error : ToState attribute not found in TransitionState :%1 \r\n", state.Name))
        return false;
    // ToState is certain to be assigned here, but FromState is optional, so an unassigned id
    // passes. The lookup covers ordinary states only: a transition state cannot start from or lead
    // to another transition state through these attributes.
    for (const char* end : { "FromState", "ToState" })
        if (const CMwId name = GetId(element, end); name.IsAssigned() && graph.FindState(name) == kNoAnimIndex)
            return Fail("Error : %1 \"%2\"not found in Graph :%3 \r\n", end, name, state.Name);
    // This source becomes the first in the list, and ReadStates lets FillTransitionState append
    // those of a FromStates element in the second pass.
    if (const CMwId from = GetId(element, "FromState"); from.IsAssigned()) state.FromStates = { from };
    ReadClipName(element, state);
    graph.TransitionStates.push_back(std::move(state));
    return true;
}

bool CGraphReader::FillTransitionState(CElement& element, SPlugAnimGraph& graph) const
{
    // As in FillState, the first pass guarantees that the name is found, and nothing is added to
    // the list while the reference is in use.
    SPlugAnimTransitionState& state = graph.TransitionStates[graph.FindTransitionState(GetId(element, "Name"))];
    const auto readFrom = [&](CElement& from) {
        CMwId name;
        return RequireId(from, "Name", &name,
                         "Error : Name attribute nor found in <FromState ..> in TransitionState :%1 \r\n",
                         state.Name) &&
               Add(state.FromStates, name, state.kMaxListLength, from, state.Name);
    };
    return ReadEach(element, nullptr, [&](CElement& child) {
        return Is(child, "FromStates") ? ReadEach(child, "FromState", readFrom) : ReadStatePart(child, state);
    });
}

// An unknown condition is logged and skipped, so that the others in the list are still read, and
// the result is false at the end. A full list stops the reading at once.
bool CGraphReader::ReadConditions(CElement& element, SPlugAnimGraphState& state) const
{
    // The names of the elements, in the order of ECondition. Action2Is has no element, only the attribute Action2 of
    // the state.
    static constexpr std::string_view kNames[] = { "ActionIs", {}, "StateIs", "StateIsFinished", "StateIsDiffFrom" };
    bool areKnown = true;
    const bool areRead = ReadEach(element, nullptr, [&](CElement& child) {
        // The position in the table is the value of the enum: "StateIs" gives 2. An unknown name
        // gives 5, the size of the table, and fails the test below. The empty entry only keeps the
        // later positions right, as an XML element always has a name.
        const u32 kind = u32(std::ranges::find(kNames, child.ValueStr()) - kNames);
        if (kind < std::size(kNames))
            return Add(state.Conditions, { SPlugAnimGraphState::ECondition(kind), GetId(child, "Value") },
                       state.kMaxListLength, child, state.Name);
        areKnown = Fail("State %1, unknown selectcond %2", state.Name, child.Value());
        return true;
    });
    return areRead && areKnown;
}

bool CGraphReader::ReadTransition(CElement& element, const SLogText& owner, SPlugAnimTransition& transition) const
{
    XmlGetAttributeInt(element, "Duration", &transition.Duration);
    // ReadEnum leaves the value alone if the attribute is absent, so these two lines set the
    // defaults, whatever the transition held before. The duration is not reset.
    transition.Type = transition.Frozen;
    transition.Curve = transition.SoftSoft;
    // Both attributes are read before either result is tested, so that one call can log both
    // faults. The names must stand in the order of the enum values, because ReadEnum casts the
    // position to the enum.
    const bool hasType = ReadEnum(element, "Type", { "None", "Frozen", "Smooth" }, &transition.Type,
                                  "Transition %1, unknown type %2", owner);
    const bool hasCurve = ReadEnum(element, "Curve", { "HardHard", "HardSoft", "SoftSoft", "SoftHard" },
                                   &transition.Curve, "Transition %1, unknown curve %2", owner);
    return hasType && hasCurve;
}

bool CGraphReader::ReadRootYaw(CElement& element, SPlugAnimRootYaw& yaw) const
{
    // Tested separately, because ReadEnum accepts an absent attribute.
    if (!element.Attribute("Type")) return Fail("RootYaw : Type attribute not found");
    // Starts again from the defaults, so that nothing remains of a RootYaw element read earlier
    // into the same place.
    yaw = {};
    ReadReals(element, { { "YawDelta", &yaw.YawDelta }, { "YawSpeed", &yaw.YawSpeed } });
    return ReadEnum(element, "Type", { "AimHysteresis", "Aim", "Vel", "Cling", "DontChange" }, &yaw.Type,
                    "RooYaw : unknown root yaw type : %2");
}

// Reads a child element of a state or of a transition state, and ignores unknown ones.
bool CGraphReader::ReadStatePart(CElement& element, SPlugAnimStateBase& state) const
{
    // Each call gets a new node by value, and its type selects the ReadNode overload. The state
    // receives the node only after it was read without a fault.
    const auto readBase = [&](auto node) {
        if (state.Node) return Fail("more than one base node defined.\"%1\"\r\n", element.Value());
        if (!ReadNode(element, state.Name, node)) return false;
        state.Node = std::move(node);
        return true;
    };
    if (Is(element, "Clip")) return readBase(CPlugAnimNodeClip());
    if (Is(element, "LocoGroup")) return readBase(CPlugAnimNodeLocoGroup());
    if (Is(element, "Jump")) return readBase(CPlugAnimNodeJump());
    if (Is(element, "Sequence")) return readBase(CPlugAnimNodeSequence());
    if (Is(element, "ProceduralAttractor")) return readBase(CPlugAnimNodeProceduralAttractor());
    if (Is(element, "Aim")) return ReadAim(element, state);
    return !Is(element, "Transition") || ReadTransition(element, state.Name, state.Transition);
}

bool CGraphReader::ReadAim(CElement& element, SPlugAnimStateBase& state) const
{
    // The aim node is separate from the base node, so a state may have one of each.
    if (state.AimNode) return Fail("more than one aim node defined.\"%1\"\r\n", element.Value());
    CPlugAnimNodeAim aim;
    RequireId(element, "AimGroup", &aim.PoseGridName, "No AimGroup attrib for node \"%1\"\r\n.", element.Value());
    state.AimNode = aim; // kept even if AimGroup is missing, because an aim node without a pose grid changes no poses
    return true;
}

bool CGraphReader::ReadNode(CElement& element, const CMwId&, CPlugAnimNodeClip& clip) const
{
    return RequireId(element, "Name", &clip.ClipName, "No name for clip.\r\n");
}

// Reads the nodes and the transition in any order. A group needs at least one LocoNode, or it
// fails.
bool CGraphReader::ReadNode(CElement& element, const CMwId& state, CPlugAnimNodeLocoGroup& group) const
{
    const bool areRead = ReadEach(element, nullptr, [&](CElement& child) {
        // A transition in a group has no name to mention, so its messages say "loco" as the owner.
        if (Is(child, "Transition")) return ReadTransition(child, "loco", group.Transition);
        SPlugAnimLocoNode node;
        return !Is(child, "LocoNode") ||
               (ReadLocoNode(child, node) && Add(group.LocoNodes, node, group.kMaxCount, child, state));
    });
    // `areRead` is tested first, so that a fault in a child is not followed by a second message
    // about an empty group.
    return areRead && (!group.LocoNodes.empty() || Fail("No loco node for loco group\r\n"));
}

bool CGraphReader::ReadLocoNode(CElement& element, SPlugAnimLocoNode& node) const
{
    if (!RequireId(element, "ClipName", &node.Clip.ClipName, "No clip name for locogroup node.\r\n")) return false;
    if (!element.Attribute("Type")) return Fail("No \"Type\" attribute for loconode.\r\n");
    if (!ReadEnum(element, "Type", { "Move", "Idle", "Turn", "Skid", "Wait" }, &node.Type,
                  "LocoNode, unknown type \"%2\""))
        return false;
    ReadReals(element, { { "YawDistMin", &node.YawDistMin },
                         { "YawDistMax", &node.YawDistMax },
                         { "SpeedMin", &node.SpeedMin },
                         { "SpeedMax", &node.SpeedMax } });
    // Two names for the same value. If both attributes are present, PoseGrid is read last and
    // wins.
    for (const char* grid : { "AimGroup", "PoseGrid" }) XmlGetAttributeId(element, grid, &node.Aim.PoseGridName);
    // Only the first RootYaw element counts. Without one, the node keeps its default root yaw.
    CElement* const yaw = element.FirstChildElement("RootYaw");
    return !yaw || ReadRootYaw(*yaw, node.RootYaw);
}

// Goes through the phases in the order of the table, not of the file. Each phase may be absent,
// and its clip then stays without a name. If an element is repeated, the last one gives the name.
bool CGraphReader::ReadNode(CElement& element, const CMwId& state, CPlugAnimNodeJump& jump) const
{
    const std::pair<const char*, CPlugAnimNodeClip*> phases[] = {
        { "Start", &jump.Start }, { "Phase1", &jump.Phase1 }, { "Phase2", &jump.Phase2 }, { "EndLoop", &jump.EndLoop }
    };
    return std::ranges::all_of(phases, [&](const auto& phase) {
        return ReadEach(element, phase.first, [&](CElement& clip) { return ReadNode(clip, state, *phase.second); });
    });
}

// The clips keep the order of the file. Unlike a loco group, a sequence may be empty.
bool CGraphReader::ReadNode(CElement& element, const CMwId& state, CPlugAnimNodeSequence& sequence) const
{
    return ReadEach(element, "Clip", [&](CElement& child) {
        CPlugAnimNodeClip clip;
        return RequireId(child, "Name", &clip.ClipName, "No name for sequence clip.\r\n") &&
               Add(sequence.Clips, clip, sequence.kMaxCount, child, state);
    });
}

} // namespace

// The section replaces all graphs of the file.
bool AnimXmlReadGraphStacks(const TiXmlElement& section, CPlugAnimFile& file, CFastStringInt* log)
{
    // Both lists must be cleared together, because the stacks hold indexes into the graphs. This
    // happens before the reading, so the old graphs are gone even if the section then fails.
    file.GraphStacks.clear();
    file.Graphs.clear();
    return CGraphReader(file, log).Read(section);
}
