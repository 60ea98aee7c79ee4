/*
 * Turns an FBX scene into a standard skeleton, or fills the clips, pose groups and pose grids that
 * an animation file has for one of its skeletons. The members of CPlugAnimFile open the file and
 * pass its scene to the free functions of the same names. For a skeleton, the joints from the hips
 * down are collected and converted as they lie at time 0 of the init take. For clips,
 * CFbxClipImport plays the takes, turns the places of nodes into those of joints with the
 * skeleton's retarget table, and stores poses as they are or as differences from a reference.
 */
#include "plug/anim/import/fbx_import.h"

#include "core/text/format.h"
#include "platform/files.h"
#include "plug/anim/std_skel.h"
#include "plug/fbx/takes.h"
#include "system/file.h"

#include <algorithm>

namespace {

using CPose = std::vector<GmTransQuat>;

// Returns the place of a node in metres. The file's numbers count as centimetres, whatever unit it declares. Scaling is
// removed, because joints do not scale.
GmIso4 GetPlace(const CFbxPlayer& player, u32 node)
{
    constexpr double kMetres = 0.01;
    GmIso4 place = node == kNoFbxNode ? GmIso4() : player.GetGlobal(node).ToIso4(kMetres);
    if (!place.IsOrthonormal()) place.SetFromDirUp(place.GetAxisZ(), place.GetAxisY());
    // The squared length tells at once whether a coordinate is infinite or not a number, and such
    // a place moves to the origin.
    if (!std::isfinite(SquaredLength(place.Transl))) place.Transl = {};
    return place;
}

// Converts a rig to the standard skeleton. The joints lie where `player`, which plays the FBX file, has moved them.
CMwNodRef<CPlugSkel> ConvertRig(const CFbxPlayer& player, std::span<const CMwId> names, std::span<const u32> nodes,
                                CFastString* reason)
{
    CPlugSkel rig; // without parents, because the standard skeleton defines them
    // `nodes` may be longer than `names`, as m_Sources is by its last entry. A node that is
    // missing leaves its joint at the origin, unturned.
    for (size_t i = 0; i < names.size(); ++i) rig.AddJoint(names[i], kNoJoint, GetPlace(player, nodes[i]));
    const bool isBiped = rig.GetJointIndex(kStdJoints[kStdHips].BipedName) != kNoJoint;
    return ConvertToStdSkel(rig, isBiped ? EStdJointNaming::Biped : EStdJointNaming::Humanoid, reason);
}

// Tells whether a node is no joint but a socket, the end of a bone or another thing that riggers add to a skeleton.
bool IsHelper(CFastString name)
{
    // The name is a copy, so its letters can be lowered here to make the words below match in any
    // case: Hand_TAG_01 is found by "tag_".
    for (char& c : name)
        if (c >= 'A' && c <= 'Z') c = char(c - 'A' + 'a');
    return name.starts_with('#') || std::ranges::any_of(std::array{ "nub", "tag_", "footsteps" },
                                                        [&](auto word) { return name.find(word) != name.npos; });
}

// Returns the hips and the nodes below them, without helpers and whatever hangs from those. One
// pass is enough only if parents stand before their children in `nodes`. Nodes are added in rising
// order, which keeps `joints` sorted for the binary search. Without hips the result is empty.
std::vector<u32> CollectJoints(std::span<const SFbxNode> nodes)
{
    u32 hips = FindFbxNode(nodes, kStdJoints[kStdHips].BipedName);
    if (hips == kNoFbxNode) hips = FindFbxNode(nodes, kStdJoints[kStdHips].HumanoidName);
    std::vector<u32> joints;
    for (u32 node = hips; node < nodes.size() && joints.size() < kNoJoint; ++node)
        if (node == hips ||
            (std::ranges::binary_search(joints, nodes[node].Parent) && !IsHelper(nodes[node].Model->Name)))
            joints.push_back(node);
    return joints;
}

void AppendNamed(CFastStringInt* log, const char* format, const CMwId& name)
{
    *log += FormatArgs(format, { FromUtf8(name.GetText()) });
}

// The init take is played at time 0 only, so unlike FindTake this does not ask for a span. Callers
// treat a missing take as nothing to do, not as a failure.
const SFbxTake* FindInitTake(const CFbxTakes& takes, const CMwId& name, CFastStringInt* log)
{
    const SFbxTake* const take = takes.Find(name.GetText());
    if (!take) AppendNamed(log, "Init take not found \"%1\"\r\n", name);
    return take;
}

// Fills the clips, pose groups and pose grids that an animation file has for one of its skeletons.
class CFbxClipImport {
public:
    CFbxClipImport(CPlugAnimFile& file, const CFbxScene& scene, u32 skel, CFastStringInt* log);

    bool UpdateRotOffsets(const CMwId& initTake);
    void ImportPoseGroups();
    void ImportPoseGrids();
    void AddClipsForTakes();
    bool ImportClips();
    void CloseJaws();

private:
    bool IsOurs(u32 group) const { return m_File.JointGroups[group].Skel == m_SkelIndex; }
    const SFbxTake* FindTake(const CMwId& name, const char* ifMissing);
    CFbxPlayer Play(const SFbxTake& take) const { return { m_Takes, &take, m_Nodes, m_Sources }; }
    CPose SampleGlobals(const CFbxPlayer& player) const;
    CPose ToLocals(const CPose& globals) const;
    std::optional<CPose> SampleTakeGlobals(const CMwId& name);
    std::optional<CPose> SampleTakeLocals(const CMwId& name);
    void StorePose(const CPose& locals, const std::optional<CPose>& reference, u32 group, GmTransQuat* stored) const;
    void BakeClip(SPlugAnimClip& clip, u32 group, const SFbxTake& take, const std::optional<CPose>& reference);

    CPlugAnimFile& m_File;
    const u32 m_SkelIndex;
    CPlugSkel& m_Skel;
    SPlugSkelRetarget& m_Retarget;
    CFastStringInt* const m_Log;
    const CFbxTakes m_Takes;
    const std::vector<SFbxNode> m_Nodes;
    std::vector<u32> m_Sources; // the node of each joint of the rig, then the node that turns the whole body
    u32 m_FramesLeft = SPlugAnimTiming::kMaxNewFrameCount;
};

CFbxClipImport::CFbxClipImport(CPlugAnimFile& file, const CFbxScene& scene, u32 skel, CFastStringInt* log)
    : m_File(file), m_SkelIndex(skel), m_Skel(*file.Skels[skel]), m_Retarget(*m_Skel.Retarget), m_Log(log),
      m_Takes(scene), m_Nodes(scene.GetNodes())
{
    // A name that the scene lacks still gets an entry, kNoFbxNode, so that an index means the same
    // joint here, in SourceJointNames and in SourceToTarget.
    for (const CMwId& name : m_Retarget.SourceJointNames) m_Sources.push_back(FindFbxNode(m_Nodes, name.GetText()));
    m_Sources.push_back(FindFbxNode(m_Nodes, "Dummy_Root"));
}

// Updates the rotation offsets from the take `initTake`, if there is one, because the joints of this scene may have
// other axes than the rig that the skeleton was made from.
bool CFbxClipImport::UpdateRotOffsets(const CMwId& initTake)
{
    const SFbxTake* const take = FindInitTake(m_Takes, initTake, m_Log);
    if (!take) return true;
    CFbxPlayer player = Play(*take);
    player.SetTime(0);
    CFastString reason;
    const CMwNodRef<CPlugSkel> converted = ConvertRig(player, m_Retarget.SourceJointNames, m_Sources, &reason);
    *m_Log += FromUtf8(reason);
    if (!converted) return false;
    // SampleGlobals looks up RotOffsets by the joints of m_Skel, so a table of another length must
    // not replace it.
    if (converted->GetJointCount() != m_Skel.GetJointCount()) {
        AppendNamed(m_Log, "Skel \"%1\" has other joints than its source\r\n", m_Skel.Name);
        return false;
    }
    m_Retarget.RotOffsets = converted->Retarget->RotOffsets;
    return true;
}

// Finds a take that has a start and a stop. `ifMissing` is the log text, with %1 for the name, if
// there is no such take at all; a take without a span has its own text.
const SFbxTake* CFbxClipImport::FindTake(const CMwId& name, const char* ifMissing)
{
    const SFbxTake* const take = m_Takes.Find(name.GetText());
    if (take && take->HasSpan) return take;
    AppendNamed(m_Log, take ? "Take info not found for AnimStack \"%1\"\r\n" : ifMissing, name);
    return nullptr;
}

// A joint that the scene lacks stays where the reference pose has it, even if its parent moves.
CPose CFbxClipImport::SampleGlobals(const CFbxPlayer& player) const
{
    CPose pose = m_Skel.RefGlobalTransQuats;
    // The table is one shorter than m_Sources, so the node that turns the whole body is not
    // handled as a joint.
    for (size_t i = 0; i < m_Retarget.SourceToTarget.size(); ++i) {
        const u32 joint = m_Retarget.SourceToTarget[i];
        // CanRetarget checks how long the table is but not its values, so a target that is no
        // joint is passed over here.
        if (m_Sources[i] == kNoFbxNode || joint >= pose.size()) continue;
        const GmIso4 place = GetPlace(player, m_Sources[i]);
        // The offset stands on the right and so acts first, in the joint's own axes. The position
        // is taken from the node as it is.
        pose[joint] = { GmQuat().SetFromMat3(place) * m_Retarget.RotOffsets[joint], place.Transl };
    }
    return pose;
}

CPose CFbxClipImport::ToLocals(const CPose& globals) const
{
    CPose locals(globals.size());
    m_Skel.GlobalsToLocals(globals, locals);
    return locals;
}

// Returns the pose that a take begins with.
std::optional<CPose> CFbxClipImport::SampleTakeGlobals(const CMwId& name)
{
    const SFbxTake* const take = FindTake(name, "Take not found \"%1\"\r\n");
    if (!take) return {};
    CFbxPlayer player = Play(*take);
    player.SetTime(take->Start);
    return SampleGlobals(player);
}

std::optional<CPose> CFbxClipImport::SampleTakeLocals(const CMwId& name)
{
    const std::optional<CPose> globals = SampleTakeGlobals(name);
    return globals ? std::optional(ToLocals(*globals)) : std::nullopt;
}

void CFbxClipImport::StorePose(const CPose& locals, const std::optional<CPose>& reference, u32 group,
                               GmTransQuat* stored) const
{
    // With a reference, the difference is stored: reference * stored gives the pose again. A neck
    // bent by 30 degrees against a reference bent by 10 about the same axis is stored as 20. Both
    // poses are indexed by skeleton joint, while the stored entries follow the order of the group.
    for (const u16 joint : m_File.JointGroups[group].Joints)
        *stored++ = reference ? (*reference)[joint].Inverse() * locals[joint] : locals[joint];
}

void CFbxClipImport::ImportPoseGroups()
{
    for (SPlugAnimPoseGroup& group : m_File.PoseGroups) {
        if (!IsOurs(group.JointGroup)) continue;
        std::optional<CPose> reference;
        // If the reference take is missing, this group and those after it stay as they are, but
        // the grids and clips are still imported.
        if (group.HasDifferenceClip && !(reference = SampleTakeLocals(group.DifferenceFromClip))) return;
        const size_t jointCount = m_File.JointGroups[group.JointGroup].Joints.size();
        const size_t poseCount = std::min<size_t>(group.PoseCount, group.PoseNames.size());
        // The array only grows, so poses beyond the names, and those whose take is missing, keep
        // what they held. With 2 poses of 42 joints it has at least 84 entries, and pose 1 starts
        // at 42.
        group.Poses.resize(std::max(group.Poses.size(), poseCount * jointCount));
        for (size_t i = 0; i < poseCount; ++i)
            if (const std::optional<CPose> pose = SampleTakeLocals(group.PoseNames[i]))
                StorePose(*pose, reference, group.JointGroup, group.Poses.data() + i * jointCount);
    }
}

void CFbxClipImport::ImportPoseGrids()
{
    for (SPlugAnimPoseGrid& grid : m_File.PoseGrids) {
        if (!IsOurs(grid.JointGroup)) continue;
        grid.RefPoseJoints.resize(m_Skel.GetJointCount());
        const std::optional<CPose> reference = SampleTakeGlobals(grid.RefPose);
        if (!reference) continue;
        grid.RefPoseJoints = *reference;
        CPose cells;
        for (size_t i = 0; i < std::min(grid.GetCellCount(), grid.PoseNames.size()); ++i) {
            // A cell whose take is missing gets the reference pose, so the cells after it keep
            // their places.
            const CPose pose = SampleTakeGlobals(grid.PoseNames[i]).value_or(*reference);
            cells.insert(cells.end(), pose.begin(), pose.end());
        }
        grid.BuildPoses(m_File.JointGroups[grid.JointGroup], m_Skel, cells);
    }
}

// Adds a clip for each take that has none. Takes whose names begin with '_' are left out, because they only hold poses
// for other purposes, such as `initTake`.
void CFbxClipImport::AddClipsForTakes()
{
    const auto group = std::ranges::find(m_File.JointGroups, m_SkelIndex, &SPlugAnimJointGroup::Skel);
    if (group == m_File.JointGroups.end()) return AppendNamed(m_Log, "No joint group for skel \"%1\"\r\n", m_Skel.Name);
    for (const SFbxTake& take : m_Takes.List) {
        const CMwId name(take.Name);
        if (take.Name.starts_with('_') || m_File.FindClip(name) != kNoAnimIndex) continue;
        SPlugAnimClip& clip = m_File.Clips[m_File.AddClip(name)];
        clip.JointGroupIndex = u32(group - m_File.JointGroups.begin());
        clip.Params.Looping = false;
    }
}

bool CFbxClipImport::ImportClips()
{
    for (SPlugAnimClip& clip : m_File.Clips) {
        u32 group = clip.JointGroupIndex; // missing after loading, because files do not store it
        if (group == kNoAnimIndex && clip.BakedClip != kNoAnimIndex)
            group = m_File.BakedClips[clip.BakedClip].JointGroup;
        if (group == kNoAnimIndex) AppendNamed(m_Log, "no valid Joint group defined for clip \"%1\"\r\n", clip.Name);
        if (group == kNoAnimIndex || !IsOurs(group)) continue;
        std::optional<CPose> reference;
        // A missing reference take ends the whole import, whereas a clip whose own take is missing
        // is only logged and keeps the baked clip it had.
        if (clip.Params.HasDifferenceClip && !(reference = SampleTakeLocals(clip.Params.DifferenceFromClip)))
            return false;
        if (const SFbxTake* take = FindTake(clip.Name, "AnimStack not found \"%1\"\r\n"))
            BakeClip(clip, group, *take, reference);
    }
    return true;
}

void CFbxClipImport::BakeClip(SPlugAnimClip& clip, u32 group, const SFbxTake& take,
                              const std::optional<CPose>& reference)
{
    // A frame at the very end of a loop is left out, because it would show the start again.
    const s64 step = m_Takes.TicksPerFrame, length = take.Stop - take.Start - clip.Params.Looping;
    // Both ends count: a second at 30 frames is 30 steps long and gives 31 frames. For a loop the
    // length is one tick less, so the division gives 29 and the result is 30. A take that stops
    // before it starts gives none.
    const s64 frameCount = length < 0 ? 0 : length / step + 1;
    // All clips of an import share m_FramesLeft. A clip that does not fit takes nothing from it,
    // so shorter ones after it can still be baked, and the subtraction cannot go below zero.
    if (frameCount > m_FramesLeft) return AppendNamed(m_Log, "Too many frames in AnimStack \"%1\"\r\n", clip.Name);
    m_FramesLeft -= u32(frameCount);
    // The period is cut to whole milliseconds: at 30 frames a second, 33.3 becomes 33.
    const u32 periodMs = u32(std::min<s64>(step / (m_Takes.TicksPerSecond / 1000), std::numeric_limits<u32>::max()));
    const u32 dummy = m_Sources.back();
    if (clip.Params.RootRotation && dummy == kNoFbxNode)
        AppendNamed(m_Log, "No Dummy Root node for anim stack\"%1\"\r\n", clip.Name);

    CFbxPlayer player = Play(take);
    clip.BakedClip = m_File.AddBakedClip({ u32(frameCount), periodMs, clip.Params.Looping }, clip.Params, group);
    SPlugAnimBakedClip& baked = m_File.BakedClips.back();
    for (u32 frame = 0; frame < frameCount; ++frame) {
        player.SetTime(take.Start + frame * step);
        CPose locals = ToLocals(SampleGlobals(player));
        if (clip.Params.RootRotation && dummy != kNoFbxNode && !locals.empty()) {
            const GmVec3 heading = -GetPlace(player, dummy).GetAxisY(); // the front of the node is its -y axis
            // A node whose front points straight up or down has no heading and counts as unturned.
            // Otherwise the angle is 0 along z and 90 degrees along x.
            const bool hasHeading = heading.x != 0 || heading.z != 0;
            baked.SetRootRecord(frame, {}, hasHeading ? std::atan2(heading.x, heading.z) : 0);
            // Takes the turn out of the root joint, so that the root pose times this local gives
            // the sampled place again. Otherwise the body would turn twice.
            locals[0] = baked.GetRootPose(frame).Inverse() * locals[0];
        }
        StorePose(locals, reference, group, baked.GetPoses(frame).data());
    }
}

// Keeps the jaw still in all clips of the skeleton, because the game moves it when a character speaks.
void CFbxClipImport::CloseJaws()
{
    for (SPlugAnimBakedClip& clip : m_File.BakedClips)
        if (IsOurs(clip.JointGroup))
            clip.ResetJointTrack(m_File.JointGroups[clip.JointGroup], m_Skel, CMwId(kStdJoints[kStdLowerJaw].Name));
}

// Checks the sizes of the retarget table, because one from a file may have any size.
bool CanRetarget(const CPlugSkel& skel)
{
    // The sizes must agree because the arrays are used side by side: SourceToTarget[i] belongs to
    // SourceJointNames[i], and RotOffsets has one entry for each joint of the skeleton.
    const std::optional<SPlugSkelRetarget>& table = skel.Retarget;
    return table && table->SourceJointNames.size() < kNoJoint && table->RotOffsets.size() == skel.GetJointCount() &&
           table->SourceToTarget.size() == table->SourceJointNames.size();
}

bool ReadFbxFile(std::u16string_view path, CFastStringInt* log, const std::function<bool(const CFbxScene&)>& read)
{
    CSystemFile file(path, CSystemFile::Reads);
    // A file that cannot be opened is passed on as an empty text, which leaves the error message
    // to ReadFbxScene.
    const std::vector<u8> bytes = file.IsOpen() ? file.ReadRest() : std::vector<u8>();
    return ReadFbxScene({ reinterpret_cast<const char*>(bytes.data()), bytes.size() }, FromUtf8(HostPath(path)), log,
                        read);
}

} // namespace

bool ImportFbxSkel(CPlugAnimFile& file, const CFbxScene& scene, const CMwId& initTake, const CMwId& name,
                   CFastStringInt* log)
{
    const CFbxTakes takes(scene);
    const SFbxTake* const take = FindInitTake(takes, initTake, log);
    // Returning true does not mean that a skeleton was added, so a caller who needs one has to
    // look at Skels.
    if (!take) return true;
    const std::vector<SFbxNode> nodes = scene.GetNodes();
    const std::vector<u32> joints = CollectJoints(nodes);
    std::vector<CMwId> names;
    for (const u32 node : joints) names.emplace_back(nodes[node].Model->Name);
    CFbxPlayer player(takes, take, nodes, joints);
    player.SetTime(0);
    CFastString reason;
    if (joints.empty()) reason = "Skel Root not found : \"Bip01 Pelvis\" or \"Hips\"\r\n";
    const CMwNodRef<CPlugSkel> skel = ConvertRig(player, names, joints, &reason);
    if (!skel) {
        *log = FromUtf8(reason);
        return false;
    }
    skel->Name = name;
    file.AppendSkel(skel);
    return true;
}

bool ImportFbxClips(CPlugAnimFile& file, const CFbxScene& scene, u32 skel, const CMwId& initTake, bool addMissingClips,
                    CFastStringInt* log)
{
    // This must come first, because the constructor of CFbxClipImport takes the table without
    // looking whether there is one.
    if (!CanRetarget(*file.Skels[skel])) {
        AppendNamed(log, "No retarget table that fits skel \"%1\"\r\n", file.Skels[skel]->Name);
        return false;
    }
    CFbxClipImport clips(file, scene, skel, log);
    // The order matters: the offsets go into the poses that are sampled later, the clips for takes
    // must exist before ImportClips bakes them, and CloseJaws works on the baked result.
    if (!clips.UpdateRotOffsets(initTake)) return false;
    clips.ImportPoseGroups();
    clips.ImportPoseGrids();
    if (addMissingClips) clips.AddClipsForTakes();
    if (!clips.ImportClips()) return false;
    clips.CloseJaws();
    return true;
}

bool CPlugAnimFile::ImportFbxSkel(std::u16string_view path, const CMwId& initTake, const CMwId& name,
                                  CFastStringInt* log)
{
    // The :: is needed, because inside the class the name alone would find this member.
    return ReadFbxFile(path, log, [&](auto& scene) { return ::ImportFbxSkel(*this, scene, initTake, name, log); });
}

bool CPlugAnimFile::ImportFbxClips(std::u16string_view path, u32 skel, const CMwId& initTake, bool addMissingClips,
                                   CFastStringInt* log)
{
    return ReadFbxFile(
        path, log, [&](auto& scene) { return ::ImportFbxClips(*this, scene, skel, initTake, addMissingClips, log); });
}
