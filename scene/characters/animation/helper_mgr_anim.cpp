/*
 * Draws what the animation manager holds as debug lines and text. Draw sends the characters
 * through DrawChar, which adds bones, axes, foot rays and optional trajectories to the in-scene
 * set, and then prints the manager's counters and the first character to the overlay. For that
 * text PrintChar lists inputs and motion and hands over to CGraphDump, which walks from layers to
 * states to nodes. Apart from its output, the code changes only the Debug data of a character,
 * which DrawChar creates on first use and DrawTrajectories relies on.
 */
#include "scene/characters/animation/helper_mgr_anim.h"

#include "core/text/format.h"
#include "plug/anim/anim_file.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "scene/characters/animation/mgr_anim.h"
#include "scene/helpers/debug_text.h"
#include "scene/scene.h"
#include "system/fid.h"

// clang-format off
MW_CLASS_TABLE(CSceneHelperMgrAnim) = {
    .ClassId = 0x0A055000,
    .Factory = MwNew<CSceneHelperMgrAnim>,
    .Members = {
        FIELD(JointTrajs),
        FIELD(JointTrajColor),
        FIELD(JointTrajAlpha),
    },
};
// clang-format on

bool CSceneHelperMgrAnim::CanShow(const CScene& scene) const { return scene.GetManager<CSceneMgrAnim>(); }

void CSceneHelperMgrAnim::DrawChar(SAnimChar& character, const SSceneHelperDrawSet& set) const
{
    constexpr GmVec4 kBone = { 1, 1, 0, 0.5f }, kHit = { 1, 0.5f, 1, 1 };
    if (!character.Debug) character.Debug = std::make_unique<SAnimCharDebug>();
    CPlugVisualIndexedLines& lines = *set.Lines0;
    const CPlugSkel& skel = *character.Binding->Skel;
    const GmVec3 pos = character.Inputs.Pos;
    // Output is relative to the character, so its position has to be added before anything is
    // drawn in the scene.
    const auto getPlace = [&](u32 joint) {
        GmIso4 place = character.Output[joint];
        place.Transl += pos;
        return place;
    };
    // The loop indexes both Output and the skeleton's parents, so the smaller count is the limit.
    // Sockets are tested against the same limit, because getPlace reads Output too.
    const size_t count = std::min<size_t>(character.Output.size(), skel.GetJointCount());
    for (u32 joint = 0; joint < count; ++joint) {
        const u32 parent = skel.JointParentIndexs[joint];
        if (parent != kNoJoint) lines.AddLine(getPlace(joint).Transl, getPlace(parent).Transl, kBone);
        lines.AddAxes(getPlace(joint), 0.05f);
    }
    for (const SPlugSkelSocket& socket : skel.Sockets)
        if (socket.JointIndex < count) lines.AddAxes(GmIso4(socket.Loc).MultLeft(getPlace(socket.JointIndex)), 0.05f);
    for (const auto& [foot, origin, displacement, isHit, point] : character.Debug->FootRays) {
        lines.AddLineDir(origin, displacement, { 0, 0, 0, 1 });
        lines.AddSphereCircles(0.02f, foot, { 1, 0, 0, 1 });
        if (isHit) lines.AddSphereCircles(0.02f, point, kHit);
    }
    // A yaw of 0 points along +z and one of 90 degrees along +x, which matches yaws computed as
    // atan2(x, z).
    const float cling = character.Inputs.ClingYaw;
    lines.AddLineDir(pos, { std::sin(cling), 0, std::cos(cling) }, { 0, 0, 1, 1 });
    if (JointTrajs) DrawTrajectories(character, set);
}

// Adds the current place of each joint to a ring buffer and joins the stored points with lines.
// One point is added per call, so the time a trail covers depends on how often the character is
// drawn. Needs character.Debug to exist.
void CSceneHelperMgrAnim::DrawTrajectories(SAnimChar& character, const SSceneHelperDrawSet& set) const
{
    constexpr u32 kMaxCount = SAnimCharDebug::STrajectory::kMaxCount;
    const GmVec4 color = { JointTrajColor.r, JointTrajColor.g, JointTrajColor.b, JointTrajAlpha };
    auto& trajectories = character.Debug->Trajectories;
    // Trails are stored by joint index, so a different joint count discards them all and starts
    // afresh.
    if (trajectories.size() != character.Output.size()) trajectories.assign(character.Output.size(), {});
    for (size_t joint = 0; joint < trajectories.size(); ++joint) {
        auto& [points, head, count] = trajectories[joint];
        points[head] = character.Output[joint].Transl + character.Inputs.Pos;
        head = (head + 1) % kMaxCount;
        count = std::min(count + 1, kMaxCount);
        // After the increment, head is the slot to write next and head - 1 holds the newest point.
        // On the second call head is 2 and count is 2, so age 1 joins points[1] to points[0].
        // Adding kMaxCount keeps the unsigned index from wrapping below zero, as with head 0 and
        // age 1. A single point draws nothing.
        for (u32 age = 1; age < count; ++age)
            set.Lines0->AddLine(points[(head + kMaxCount - age) % kMaxCount],
                                points[(head + kMaxCount - age - 1) % kMaxCount], color);
    }
}

namespace {

// Prints what the layers of a character play.
class CGraphDump {
public:
    // Prints the whole dump during construction, so there is nothing to call afterwards.
    CGraphDump(const SAnimChar& character, CSceneDebugTextCursor& cursor) : m_Cursor(cursor)
    {
        const SAnimCharMotion& motion = character.Motion;
        Print(0, Format("AimYaw   = %f\r\n", double(motion.AimYaw)));
        Print(0, Format("AimPitch = %f\r\n", double(motion.AimPitch)));
        Print(0, Format("AimCoef  = %f\r\n", double(motion.AimingCoef)));
        for (u32 i = 0; i < character.LayerCount; ++i) PrintLayer(character.Layers[i]);
    }

private:
    void Print(u32 indentation, const CFastString& text) { m_Cursor.Print(CFastString(indentation, ' ') + text); }

    void PrintLayer(const SAnimLayer& layer)
    {
        Print(3, Format("Layer = \"%s\"\r\n", layer.Graph->Name.GetText().c_str()));
        if (layer.State) PrintState("Cur", *layer.State, layer.Node, layer.StateWeight);
        // The layer keeps PrevState only while it blends. The two weights add up to 1: a
        // StateWeight of 0.7 leaves 0.3 for the previous state.
        if (layer.PrevState) PrintState("Prev", *layer.PrevState, layer.PrevNode, 1 - layer.StateWeight);
        SAnimPoseGridList grids;
        layer.CollectPoseGrids(&grids);
        Print(3, Format("PoseGrid Count = %u\r\n", grids.Count));
        for (const auto& [grid, weight] : grids)
            Print(6, Format("PoseGrid = \"%u\", Weight = %f\r\n", grid, double(weight)));
    }

    void PrintState(const char* which, const SPlugAnimStateBase& state, const SAnimNodeState& node, float weight)
    {
        Print(6, Format("State %s = \"%s\", Weight = %f\r\n", which, state.Name.GetText().c_str(), double(weight)));
        // The type held by the variant picks the PrintNode overload. A new node type therefore
        // needs its own overload, even an empty one like that for CPlugAnimNodeAim, or this does
        // not compile.
        if (state.Node) std::visit([&](const auto& known) { PrintNode(known, node); }, *state.Node);
    }

    void PrintClip(u32 indentation, const CPlugAnimNodeClip& clip, const SAnimClipPlayer& player)
    {
        Print(indentation, Format("NodeClip : Clip = \"%s\", ClipTime(s) = %f\r\n", clip.ClipName.GetText().c_str(),
                                  double(player.Time)));
    }
    void PrintNode(const CPlugAnimNodeClip& clip, const SAnimNodeState& node) { PrintClip(9, clip, node.Player); }
    void PrintNode(const CPlugAnimNodeLocoGroup& group, const SAnimNodeState& node)
    {
        Print(9, Format("NodeLocoGroup : iLocoNode = %d, Weight = %f, iLocoNodePrev = %d\r\n", s32(node.Loco),
                        double(node.LocoWeight), s32(node.PrevLoco)));
        // Loco is unset until the group has chosen a clip, and PrevLoco is set only during a blend
        // inside the group, so both are tested before they index LocoNodes.
        if (node.Loco != kNoAnimIndex) PrintClip(12, group.LocoNodes[node.Loco].Clip, node.Player);
        if (node.PrevLoco != kNoAnimIndex) PrintClip(12, group.LocoNodes[node.PrevLoco].Clip, node.PrevPlayer);
    }
    void PrintNode(const CPlugAnimNodeJump& jump, const SAnimNodeState& node)
    {
        const CPlugAnimNodeClip* const phases[] = { &jump.Start, &jump.Phase1, &jump.Phase2, &jump.EndLoop };
        Print(9, Format("NodeJump : iPhase = %u/%u\r\n", node.Phase, 4u));
        // The clamp keeps the index within the four phases whatever Phase holds: 5 would show
        // EndLoop.
        PrintClip(10, *phases[std::min(node.Phase, 3u)], node.Player);
    }
    void PrintNode(const CPlugAnimNodeSequence& sequence, const SAnimNodeState& node)
    {
        const u32 count = u32(sequence.Clips.size());
        Print(9, Format("NodeSequence : iSequenceClip = %u/%u\r\n", node.Phase, count));
        // An empty sequence prints 0/0 and has no clip to index.
        if (node.Phase < count) PrintClip(10, sequence.Clips[node.Phase], node.Player);
    }
    void PrintNode(const CPlugAnimNodeProceduralAttractor&, const SAnimNodeState&)
    {
        Print(9, "NodeProceduralAttractor\r\n");
    }
    void PrintNode(const CPlugAnimNodeAim&, const SAnimNodeState&) {}

    CSceneDebugTextCursor& m_Cursor;
};

void PrintChar(const SAnimChar& character, CSceneDebugTextCursor& cursor)
{
    constexpr float kDegrees = 180 / kPi;
    const SAnimCharInputs& inputs = character.Inputs;
    const SAnimCharMotion& motion = character.Motion;
    if (const CSystemFid* fid = character.Binding->AnimFile->Fid) cursor.PrintPair(u"AnimFile", fid->FileName);
    cursor.Print("$0f0Input");
    // The factor 3.6 converts metres per second to kilometres per hour: 5 becomes 18.
    cursor.PrintVec3("LinearVel(kmh)", inputs.LinearVel, 3.6f);
    cursor.PrintFloat("LinearVelLen(kmh)", Length(inputs.LinearVel) * 3.6f);
    cursor.PrintFloat("AngularVel", inputs.AngularVel * kDegrees);
    // The labels count from 1 and the array from 0, so Action1 shows Actions[0], the one that
    // ActionIs conditions test, and Action2 shows Actions[1].
    for (u32 i = 0; i < 2; ++i) {
        cursor.PrintId(Format("Action%u", i + 1).c_str(), inputs.Actions[i].Id);
        cursor.PrintInt(Format("Action%uStartTime", i + 1).c_str(), s32(inputs.Actions[i].StartTime));
    }
    cursor.PrintFloat("AimYaw", inputs.AimYaw * kDegrees);
    cursor.PrintFloat("AimPitch", inputs.AimPitch * kDegrees);
    cursor.PrintBool("Aiming", inputs.IsAiming);
    cursor.PrintBool("Looking", inputs.IsLooking);
    cursor.PrintFloat("LowerJaw", inputs.LowerJaw);
    cursor.PrintFloat("ClingYaw", inputs.ClingYaw);
    cursor.Print("$0f0State");
    // These angles are printed in radians, while the aim angles of the input section are converted
    // to degrees.
    cursor.PrintFloat("AimYaw", motion.AimYaw);
    cursor.PrintFloat("AimPitch", motion.AimPitch);
    cursor.PrintFloat("AimingCoef", motion.AimingCoef);
    cursor.PrintFloat("AimLook", motion.LookShare);
    CGraphDump(character, cursor);
}

} // namespace

// Dereferences the manager without a test, so it may run only for scenes where CanShow returns
// true.
void CSceneHelperMgrAnim::Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene)
{
    const CSceneMgrAnim& manager = *scene.GetManager<CSceneMgrAnim>();
    for (const std::unique_ptr<SAnimChar>& character : manager.GetAnimChars()) DrawChar(*character, inScene);

    const SAnimStats& stats = manager.GetStats();
    CSceneDebugTextCursor cursor({ 1.59f, 0.86f }, overlay);
    cursor.Print(Format("AnimChar instance size (bytes) = %u", u32(sizeof(SAnimChar))));
    cursor.PrintInt("cClipJointExtraction", s32(stats.cClipJointExtraction));
    cursor.PrintInt("cClipExtraction", s32(stats.cClipExtraction));
    cursor.PrintInt("cPoseGridExtraction", s32(stats.cPoseGridExtraction));
    cursor.PrintInt("cPoseGridJointBlend", s32(stats.cPoseGridJointBlend));
    cursor.PrintInt("cIK2", s32(stats.cIK2));
    cursor.PrintInt("cLookIK", s32(stats.cLookIK));
    cursor.PrintInt("cRayCast", s32(stats.cRayCast));
    for (u32 i = 0; i < 3; ++i) cursor.PrintInt(Format("cLod%uSkel", i).c_str(), s32(stats.cLodSkel[i]));
    // The text covers the first character alone, and the list may be empty.
    if (!manager.GetAnimChars().empty()) PrintChar(*manager.GetAnimChars()[0], cursor);
}
