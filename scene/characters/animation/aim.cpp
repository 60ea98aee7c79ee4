/*
 * Makes the pose of a character follow its aim in two ways: by blending in grids of poses, and by
 * turning a chain of joints towards the aim. Both work with the root relative to RootOffset, which
 * CFacingFront sets up and takes back. For each grid, AnimApplyPoseGrids samples a fresh copy of
 * the pose in the scratch buffers and sums the copies by weight. Sampling has three passes that
 * must keep their order: pull towards the reference pose, blend the deltas of the grid, then apply
 * them.
 */
#include "scene/characters/animation/aim.h"

#include "plug/anim/anim_file.h"
#include "scene/characters/animation/anim_char.h"

#include <algorithm>

constexpr float kToDegrees = 57.295776f;

// Finds the two grid values around `x` and how far it lies between them. The values must ascend.
// With -90, 0 and 90, an `x` of 45 gives the places 1 and 2 and a blend of 0.5. Beyond the last
// value, the last place is used alone.
SAnimGridPlace AnimGridAxisLookup(std::span<const float> values, float x)
{
    const u32 count = u32(values.size());
    // Written as a negation so that a NaN ends here too.
    if (count <= 1 || !(x >= values[0])) return {};
    u32 next = 1;
    while (next < count && !(x < values[next])) ++next;
    if (next == count) return { count - 1, count - 1, 0 };
    const float width = values[next] - values[next - 1];
    // Two values that nearly coincide would make the division below blow up.
    if (width < 1e-5f) return { next - 1, next - 1, 0 };
    return { next - 1, next, (x - values[next - 1]) / width };
}

namespace {

// Makes the root of a pose relative to the character's RootOffset, for as long as this object exists.
class CFacingFront {
public:
    // Keeps a reference into the pose, so the pose must not be resized while this object exists.
    CFacingFront(const SAnimStepContext& step, std::span<GmTransQuat> pose)
        : m_Offset(step.Motion.RootOffset), m_Root(pose[step.Binding.GetRootJoint()])
    {
        m_Root = m_Offset.Inverse() * m_Root;
    }
    ~CFacingFront() { m_Root = m_Offset * m_Root; }
    // A copy would apply the offset a second time when it is destroyed.
    CFacingFront(const CFacingFront&) = delete;

private:
    const GmTransQuat m_Offset;
    GmTransQuat& m_Root;
};

// Applies one SPlugAnimPoseGrid, a grid of poses to blend between, to the pose of a character.
class CPoseGridSampler {
public:
    CPoseGridSampler(const SAnimStepContext& step, const SPlugAnimPoseGrid& grid, const SAnimLevelBinding& level,
                     SAnimAimScratch& scratch)
        : m_Skel(step.Skel), m_Group(step.File.JointGroups[grid.JointGroup]), m_Grid(grid), m_Level(level),
          m_Pose(scratch.Pose), m_Globals(scratch.Globals), m_Deltas(scratch.Deltas)
    {
        // Indexed by the place in JointsWithGapsFilled, not by joint. `parent` is such a place as
        // well, so a parent must stand before its children in that list.
        m_Globals.resize(level.JointsWithGapsFilled.size());
    }

    // Turns the joints towards the reference pose, by the weights of the joint group.
    void BlendReference()
    {
        for (size_t i = 0; i < m_Level.JointsWithGapsFilled.size(); ++i) {
            const auto& [joint, track, parent] = m_Level.JointsWithGapsFilled[i];
            const GmTransQuat above = GetParent(i);
            m_Globals[i] = above * m_Pose[joint];
            // A joint without a weight keeps its own rotation, but its global transform is still
            // stored above, because its children read it.
            const float weight = track < m_Group.Weights.size() ? m_Group.Weights[track] : 0;
            if (track == kNoJoint || weight == 0 || track >= m_Grid.RefPoseRots.size()) continue;
            SAnimTransformSum sum;
            sum.Add({ m_Globals[i].Rot, {} }, 1 - weight);
            sum.Add({ m_Grid.RefPoseRots[track], {} }, weight);
            m_Globals[i].Rot = sum.Sum.Rot.Normalize();
            // Converts back to a rotation relative to the parent, which itself may have been
            // turned earlier in this loop.
            m_Pose[joint].Rot = above.Rot.Conjugate() * m_Globals[i].Rot;
        }
    }

    void BlendDeltas(GmVec2 at)
    {
        const SAnimGridPlace x = AnimGridAxisLookup(m_Grid.Xs, at.x), y = AnimGridAxisLookup(m_Grid.Ys, at.y);
        const size_t columnCount = m_Grid.Xs.size(), cellCount = m_Grid.GetCellCount();
        m_Deltas.resize(m_Group.Joints.size());
        for (const u16 track : m_Level.Tracks) {
            // The cells are stored by track, then row, then column. With 3 columns and 6 cells,
            // track 2 at row 1 and column 2 is at 12 + 3 + 2 = 17.
            const GmTransQuat* const cells = &m_Grid.Poses[track * cellCount];
            SAnimTransformSum delta;
            // Blends along x within two rows, then between the rows. With blends of 0.25 in x and
            // 0.5 in y, the first cell of the first row counts 0.75 * 0.5 = 0.375.
            for (const auto& [row, ofRow] : { std::pair(y.First, 1 - y.Blend), std::pair(y.Next, y.Blend) }) {
                SAnimTransformSum across;
                across.Add(cells[row * columnCount + x.First], 1 - x.Blend);
                across.Add(cells[row * columnCount + x.Next], x.Blend);
                delta.Add(across.Sum, ofRow);
            }
            delta.Normalize();
            m_Deltas[track] = delta.Sum;
        }
    }

    void ApplyDeltas()
    {
        for (size_t i = 0; i < m_Level.JointsWithGapsFilled.size(); ++i) {
            const auto& [joint, track, parent] = m_Level.JointsWithGapsFilled[i];
            const GmTransQuat above = GetParent(i);
            // Computed anew, because deltas applied to the joints above have moved this one.
            m_Globals[i] = above * m_Pose[joint];
            if (track == kNoJoint) continue;
            const GmTransQuat& delta = m_Deltas[track];
            // Squared, because w near 1 and w near -1 both mean no rotation.
            const bool isTurned = delta.Rot.w * delta.Rot.w < 0.9999999999f;
            if (!isTurned && SquaredLength(delta.Trans) <= 1e-10f) continue;
            m_Globals[i].Trans += delta.Trans;
            // Multiplied from the left, so the delta turns the joint about the character's axes
            // and not its own.
            if (isTurned) m_Globals[i].Rot = delta.Rot * m_Globals[i].Rot;
            m_Pose[joint] = above.Inverse() * m_Globals[i];
        }
    }

private:
    GmTransQuat GetParent(size_t place) const
    {
        const auto& [joint, track, parent] = m_Level.JointsWithGapsFilled[place];
        // Within the list the parent's updated global is at hand. Otherwise it is built from the
        // pose, and a joint without a parent has the identity above it.
        if (parent != kNoJoint) return m_Globals[parent];
        const u32 above = m_Skel.JointParentIndexs[joint];
        return above == kNoJoint ? GmTransQuat() : m_Skel.GetJointGlobal(m_Pose, above);
    }

    const CPlugSkel& m_Skel;
    const SPlugAnimJointGroup& m_Group;
    const SPlugAnimPoseGrid& m_Grid;
    const SAnimLevelBinding& m_Level;
    std::vector<GmTransQuat>&m_Pose, &m_Globals, &m_Deltas;
};

void SamplePoseGrid(const SAnimStepContext& step, u32 index, GmVec2 at, SAnimAimScratch& scratch)
{
    if (index >= step.File.PoseGrids.size()) return;
    const SPlugAnimPoseGrid& grid = step.File.PoseGrids[index];
    const SAnimLevelBinding* const level = step.Binding.FindLevel(grid.JointGroup, step.Level);
    // BlendDeltas indexes Poses unchecked, so a grid with too few poses is skipped. The copy in
    // the scratch then stays as it was and is summed unchanged.
    if (!level || level->Tracks.empty() || grid.Poses.size() < level->GroupTrackCount * grid.GetCellCount() ||
        grid.GetCellCount() == 0)
        return;
    const CFacingFront front(step, scratch.Pose);
    CPoseGridSampler sampler(step, grid, *level, scratch);
    sampler.BlendReference();
    sampler.BlendDeltas(at);
    sampler.ApplyDeltas();
    ++step.Stats.cPoseGridExtraction;
    step.Stats.cPoseGridJointBlend += u32(level->JointsWithGapsFilled.size());
}

} // namespace

void AnimApplyPoseGrids(const SAnimStepContext& step, float weight, const SAnimPoseGridList& grids,
                        std::vector<GmTransQuat>& pose, SAnimAimScratch& scratch)
{
    constexpr float kLeast = 0.001f;
    const float ofGrids = grids.GetWeight();
    if (weight < kLeast || ofGrids < kLeast) return;
    // The axes of a grid are looked up in degrees, yaw along x and pitch along y.
    const GmVec2 at = { AngleDelta(step.Motion.AimYaw, step.FacingYaw) * kToDegrees,
                        step.Motion.AimPitch * kToDegrees };
    AnimClearPose(scratch.Sum, pose.size());
    const auto add = [&](std::span<const GmTransQuat> from, float share) {
        for (size_t i = 0; i < from.size(); ++i) scratch.Sum[i].Add(from[i], share);
    };
    for (const auto& [grid, ofGrid] : grids) {
        // Each grid starts from the input pose, so grids don't build on one another. `pose` must
        // therefore not be scratch.Pose itself.
        scratch.Pose = pose;
        SamplePoseGrid(step, grid, at, scratch);
        add(scratch.Pose, ofGrid * weight);
    }
    // The input pose fills up the rest: with a weight of 0.5 and grids that weigh 0.8, it keeps 1
    // - 0.4 = 0.6.
    add(pose, 1 - std::min(ofGrids, 1.f) * weight);
    for (size_t i = 0; i < pose.size(); ++i) pose[i] = { scratch.Sum[i].Sum.Rot.Normalize(), scratch.Sum[i].Sum.Trans };
}

// Returns the part of `angle` that lies between the two limits: with limits of 10 and 45 degrees, an angle of 60
// degrees gives 35 degrees. `angle` and the result are in radians.
static float TakeAngle(float angle, float minDeg, float maxDeg)
{
    const float low = minDeg * kPi / 180, high = maxDeg * kPi / 180, size = std::fabs(angle);
    // Without this, 4 degrees with a lower limit of 10 would give 6, because copysign drops the
    // sign of the difference.
    if (size < low) return 0;
    return std::copysign(std::min(size, high) - low, angle);
}

void AnimApplyLookIK(const SAnimStepContext& step, float weight, std::span<GmTransQuat> pose)
{
    if (weight < 0.001f || !step.Skel.Setup || step.Skel.Setup->LookIKJoints.empty()) return;
    // What is still to be turned. Each joint takes its part and leaves the rest to the next: of 60
    // degrees, a joint with limits 10 and 45 and a coefficient of 0.5 takes 17.5 and leaves 42.5.
    float yaw = weight * AngleDelta(step.FacingYaw, step.Motion.AimYaw), pitch = weight * step.Motion.AimPitch;
    const CFacingFront front(step, pose);
    for (const SPlugSkelLookIKJoint& look : step.Skel.Setup->LookIKJoints) {
        if (look.Joint >= pose.size()) continue;
        const float ofYaw = TakeAngle(yaw, look.YawDistMinDeg, look.YawDistMaxDeg) * look.YawCoef;
        const float ofPitch = TakeAngle(pitch, look.PitchDistMinDeg, look.PitchDistMaxDeg) * look.PitchCoef;
        const u32 parent = step.Skel.JointParentIndexs[look.Joint];
        // Read from the pose for each joint, so it includes the turns already given to joints
        // above.
        const GmQuat above = parent == kNoJoint ? GmQuat() : step.Skel.GetJointGlobalRot(pose, parent);
        GmQuat& turn = pose[look.Joint].Rot;
        // Going to the character's axes and back with `above` makes pitch and yaw turn about those
        // axes, however the parent is oriented. The pitch is applied before the yaw.
        turn = above.Conjugate() * GmQuat().SetRotY(ofYaw) * GmQuat().SetRotX(ofPitch) * above * turn;
        yaw -= ofYaw;
        pitch -= ofPitch;
    }
    ++step.Stats.cLookIK;
}
