#include "game/asset_editors/animation/retarget.h"

#include <algorithm>
#include <map>

// The joints of a foreign skeleton.

namespace {

class CBodyReader {
public:
    explicit CBodyReader(const CPlugSkel& skel) : m_Skel(skel)
    {
        for (u16 joint = 0; joint < skel.GetJointCount(); ++joint)
            if (const u32 parent = skel.JointParentIndexs[joint]; parent < skel.GetJointCount())
                m_Children[parent].push_back(joint);
    }

    std::optional<CStdJointMap> Map()
    {
        m_Map.fill(kNoJoint);
        if (m_Skel.GetJointCount() == 0) return {};
        m_Map[kStdHips] = 0;
        if (!MapHips()) return {};
        const std::vector<u16> spine = GetChain(m_Map[kStdSpine], [](size_t children) { return children == 3; });
        m_Map[kStdSpine1] = spine.back();
        if (!MapChest(spine.back())) return {};
        m_Map[kStdHead] = GetFirstChild(m_Map[kStdNeck]);
        for (const u32 thigh : { kStdLeftThigh, kStdRightThigh }) MapLeg(thigh);
        for (const u32 clavicle : { kStdLeftClavicle, kStdRightClavicle }) MapArm(clavicle);
        for (const u32 joint : { kStdLeftFoot, kStdRightFoot, kStdLeftHand, kStdRightHand })
            if (m_Map[joint] == kNoJoint) return {};
        return m_Map;
    }

private:
    static constexpr u32 kStdLeftClavicle = kStdLeftArm - 1, kStdRightClavicle = kStdRightArm - 1;

    const GmVec3& GetPlace(u16 joint) const { return m_Skel.RefGlobalJoints[joint].Transl; }
    float GetLength(u16 joint) const
    {
        return Length(GetPlace(joint) - GetPlace(u16(m_Skel.JointParentIndexs[joint])));
    }
    u16 GetFirstChild(u16 joint) const
    {
        const auto children = m_Children.find(joint);
        return children == m_Children.end() ? kNoJoint : children->second[0];
    }
    // Follows the first child of each joint, from `joint` on, and returns the joints on this way. The last one has no
    // children, or `isLast` returns true for the number of its children.
    template <class F> std::vector<u16> GetChain(u16 joint, const F& isLast) const
    {
        std::vector<u16> chain = { joint };
        for (;;) {
            const auto children = m_Children.find(chain.back());
            if (children == m_Children.end() || isLast(children->second.size())) return chain;
            chain.push_back(children->second[0]);
        }
    }

    u32 CountJoints(u16 joint) const
    {
        u32 count = 1;
        if (const auto children = m_Children.find(joint); children != m_Children.end())
            for (const u16 child : children->second) count += CountJoints(child);
        return count;
    }

    // For each of the first three branches of `joint`, returns the first joint that lies elsewhere than `joint`.
    // Returns nothing if there are fewer branches.
    std::optional<std::array<u16, 3>> GetBranches(u16 joint) const
    {
        const auto found = m_Children.find(joint);
        if (found == m_Children.end() || found->second.size() < 3) return {};
        std::array<u16, 3> branches;
        std::copy_n(found->second.begin(), 3, branches.begin());
        for (u16& branch : branches)
            while (GetPlace(branch) == GetPlace(joint) && GetFirstChild(branch) != kNoJoint)
                branch = GetFirstChild(branch); // skips joints at the same place, which are only pivots
        return branches;
    }

    // Finds thighs and spine. The two branches with the fewest joints are the legs. The toes tell which one is the left
    // leg. Without toes, the x axis of the hips leads to the left.
    bool MapHips()
    {
        constexpr float kLeastSine = 0.1f;
        auto branches = GetBranches(0);
        if (!branches) return false;
        std::ranges::stable_sort(*branches, {}, [this](u16 branch) { return CountJoints(branch); });
        GmVec3 up, ahead;
        for (const u16 thigh : std::span(*branches).first(2)) {
            const std::vector<u16> leg = GetChain(thigh, [](size_t) { return false; });
            up += GetPlace(0) - GetPlace(leg.back());
            if (leg.size() > 3) ahead += GetPlace(leg.back()) - GetPlace(leg[leg.size() - 2]);
        }
        GmVec3 left = Cross(up, ahead);
        if (!(Length(left) > kLeastSine * Length(up) * Length(ahead))) left = m_Skel.RefGlobalJoints[0].GetAxisX();
        const bool isLeftFirst = Dot(GetPlace((*branches)[0]) - GetPlace((*branches)[1]), left) > 0;
        m_Map[kStdLeftThigh] = (*branches)[isLeftFirst ? 0 : 1];
        m_Map[kStdRightThigh] = (*branches)[isLeftFirst ? 1 : 0];
        m_Map[kStdSpine] = (*branches)[2];
        return true;
    }

    // Finds neck and shoulders, and which shoulder is the left one. `ofHips` points to the left of the hips, and
    // `ofChest` to the left of the chest, even if the body is bent or twisted. But if the shoulders lie further apart
    // along `ofHips`, the axes of the joints of hips and chest are unrelated, so `ofHips` tells the sides instead.
    bool MapChest(u16 chest)
    {
        auto branches = GetBranches(chest);
        if (!branches) return false;
        const GmVec3 ofHips = GetPlace(m_Map[kStdLeftThigh]) - GetPlace(m_Map[kStdRightThigh]);
        GmVec3 ofChest = ofHips;
        ofChest.MultMat3Transposed(m_Skel.RefGlobalJoints[0]).MultMat3(m_Skel.RefGlobalJoints[chest]);
        // Sorts the two arms and the neck from right to left. Returns how far apart the shoulders are along `left`.
        const auto sort = [&](const GmVec3& left) {
            std::ranges::stable_sort(*branches, {}, [&](u16 branch) { return Dot(GetPlace(branch), left); });
            return Dot(GetPlace(branches->back()) - GetPlace(branches->front()), left);
        };
        if (const float reach = sort(ofHips); sort(ofChest) < reach) sort(ofHips);
        m_Map[kStdRightClavicle] = (*branches)[0];
        m_Map[kStdNeck] = (*branches)[1];
        m_Map[kStdLeftClavicle] = (*branches)[2];
        return true;
    }

    // Returns the index in `chain` of the joint that lies about in the middle of the limb, because limbs of a foreign
    // skeleton may have more joints than the character's.
    size_t FindMiddle(std::span<const u16> chain, float total) const
    {
        size_t middle = 0;
        float length = 0, nearest = std::numeric_limits<float>::max();
        for (size_t i = 0; i < chain.size(); ++i) {
            length += GetLength(chain[i]);
            if (const float distance = std::fabs(length - total / 2); distance < nearest) {
                nearest = distance;
                middle = i;
            }
        }
        return middle;
    }
    float GetTotalLength(std::span<const u16> chain) const
    {
        float total = 0;
        for (const u16 joint : chain) total += GetLength(joint);
        return total;
    }

    void MapLeg(u32 thigh)
    {
        u16 &calf = m_Map[thigh + 1], &foot = m_Map[thigh + 2], &toe = m_Map[thigh + 3];
        const std::vector<u16> all = GetChain(m_Map[thigh], [](size_t) { return false; });
        if (all.size() == 3) {
            calf = all[1];
            foot = all[2];
            return;
        }
        const std::vector<u16> chain = GetChain(m_Map[thigh], [](size_t children) { return children != 1; });
        const size_t middle = FindMiddle(chain, GetTotalLength(std::span(chain).subspan(1)));
        calf = chain[middle];
        foot = all[std::min(2 * middle, all.size() - 1)];
        toe = GetFirstChild(foot);
    }

    void MapArm(u32 clavicle)
    {
        const std::vector<u16> chain = GetChain(m_Map[clavicle], [](size_t children) { return children == 5; });
        if (chain.size() < 3) return;
        const std::span<const u16> arm = std::span(chain).subspan(1);
        m_Map[clavicle + 1] = arm[0];
        m_Map[clavicle + 2] = chain.size() == 4 ? arm[1] : arm[FindMiddle(arm, GetTotalLength(arm))];
        m_Map[clavicle + 3] = arm.back();
    }

    const CPlugSkel& m_Skel;
    std::map<u16, std::vector<u16>> m_Children;
    CStdJointMap m_Map;
};

} // namespace

std::optional<CStdJointMap> GuessStdJoints(const CPlugSkel& skel) { return CBodyReader(skel).Map(); }

// Giving the motion to the character's skeleton.

static GmVec3 GetNearestAxis(const GmVec3& way)
{
    const GmVec3 length = Abs(way);
    const u32 longer = length.y > length.x ? 1 : 0, axis = length.z > length[longer] ? 2 : longer;
    GmVec3 unit;
    unit[axis] = way[axis] < 0 ? -1.f : 1.f;
    return unit;
}

// In the hips of the character that takes over the motion, x points to the left of the body, y up and z ahead. Returns
// the turn from these axes to those that point there in the hips of `skel`.
static GmQuat GetBodyTurn(const CPlugSkel& skel, const CStdJointMap& joints)
{
    const GmIso4& hips = skel.RefGlobalJoints[0];
    const auto getPlace = [&](u32 stdJoint) {
        return GmVec3(skel.RefGlobalJoints[joints[stdJoint]].Transl).InverseTransform(hips);
    };
    const GmVec3 leftThigh = getPlace(kStdLeftThigh), rightThigh = getPlace(kStdRightThigh);
    const GmVec3 left = GetNearestAxis(leftThigh - rightThigh);
    GmVec3 up = getPlace(kStdSpine) * 2 - leftThigh - rightThigh;
    up = GetNearestAxis(up - left * Dot(up, left));
    return GmQuat().SetFromMat3(GmMat3().SetFromAxes(left, up, Cross(left, up)));
}

static float GetLimbLength(const CPlugSkel& skel, u16 end, u16 start)
{
    float length = 0;
    for (u32 joint = end; joint != kNoJoint; joint = skel.JointParentIndexs[joint]) {
        const u32 parent = skel.JointParentIndexs[joint];
        if (parent != kNoJoint)
            length += Length(skel.RefGlobalJoints[joint].Transl - skel.RefGlobalJoints[parent].Transl);
        if (joint == start) break;
    }
    return length;
}

static float GetLimbLengths(const CPlugSkel& skel, const auto& joints)
{
    return GetLimbLength(skel, joints[kStdRightFoot], joints[kStdRightThigh]) +
           GetLimbLength(skel, joints[kStdRightHand], joints[kStdRightArm - 1]);
}

bool CClipRetargeting::Init(CPlugSkel& skel, const SPlugAnimBakedClip& source, const CPlugSkel& sourceSkel)
{
    const std::optional<CStdJointMap> map = GuessStdJoints(sourceSkel);
    if (!map || !skel.Setup || source.Timing.KeyCount == 0 || source.GetJointCount() != sourceSkel.GetJointCount())
        return false;
    const auto& joints = skel.Setup->StdJoints;
    for (u32 stdJoint = 0; stdJoint < kStdJointCount; ++stdJoint) {
        const bool isNeeded =
            kStdJoints[stdJoint].Kind == SPlugStdJoint::Body || stdJoint == kStdNeck || stdJoint == kStdHead;
        if (isNeeded && joints[stdJoint] == kNoJoint) return false;
    }
    m_Skel = &skel;
    m_Source = &source;
    m_SourceSkel = &sourceSkel;
    m_SourceJoints = *map;
    m_Scale = GetLimbLengths(skel, joints) / GetLimbLengths(sourceSkel, m_SourceJoints);
    if (!std::isfinite(m_Scale)) return false;

    m_BodyTurn = GetBodyTurn(sourceSkel, m_SourceJoints);
    const u16 toe = m_SourceJoints[kStdRightFoot + 1], lowest = toe != kNoJoint ? toe : m_SourceJoints[kStdRightFoot];
    const float height = sourceSkel.RefGlobalJoints[0].Transl.y - sourceSkel.RefGlobalJoints[lowest].Transl.y;
    m_SourceShift = GmVec3{ 0, height, 0 } - source.GetPoses(0)[0].Trans;
    m_RootLift = -skel.RefGlobalJoints[joints[kStdRightFoot + 1]].Transl.y;
    return true;
}

SPlugAnimPose CClipRetargeting::GetPose(u32 frame) const
{
    constexpr float kHandDistance = 0.3f, kFootDistance = 0.2f;
    const std::span<const GmTransQuat> frames = m_Source->GetPoses(frame);
    std::vector<GmTransQuat> locals(frames.begin(), frames.end()), source(locals.size());
    locals[0].Trans += m_SourceShift;
    m_SourceSkel->LocalsToGlobals(locals, source);

    SPlugAnimPose pose;
    pose.InitFromSkel(*m_Skel);
    GmTransQuat& hips = pose.Locals[GetJoint(kStdHips)];
    hips = { source[0].Rot * m_BodyTurn, source[0].Trans * m_Scale + GmVec3{ 0, m_RootLift, 0 } };
    pose.UpdateGlobals(*m_Skel);
    for (const u32 joint : { kStdSpine, kStdSpine1 }) AlignBoneFromParent(pose, source, joint);
    for (const u32 joint : { kStdLeftFoot, kStdRightFoot, kStdLeftHand, kStdRightHand, kStdLeftCalf, kStdRightCalf }) {
        const GmVec3 fromHips = source[m_SourceJoints[joint]].Trans - source[0].Trans;
        MoveJoint(pose, joint, GetPlace(pose, kStdHips) + fromHips * m_Scale - GetPlace(pose, joint));
    }
    KeepApart(pose, kStdLeftHand, kStdRightHand, kHandDistance);
    KeepApart(pose, kStdLeftFoot, kStdRightFoot, kFootDistance);

    // Lifts the whole body if its toes are below the ground.
    const float lowest = std::min(GetPlace(pose, kStdLeftFoot + 1).y, GetPlace(pose, kStdRightFoot + 1).y);
    hips.Trans.y += std::max(0.f, -lowest);
    pose.UpdateGlobals(*m_Skel);
    return pose;
}

// Turns the joint's parent, so that the bone from the parent to the joint points the same way as in the source.
void CClipRetargeting::AlignBoneFromParent(SPlugAnimPose& pose, std::span<const GmTransQuat> source, u32 stdJoint) const
{
    const u16 joint = GetJoint(stdJoint), sourceJoint = m_SourceJoints[stdJoint];
    const u32 parent = m_Skel->JointParentIndexs[joint], sourceParent = m_SourceSkel->JointParentIndexs[sourceJoint];
    if (parent == kNoJoint || sourceParent == kNoJoint) return;
    GmVec3 from = m_Skel->LocalJoints[joint].Trans;
    GmVec3 to = RotateByInverseQuat(source[sourceJoint].Trans - source[sourceParent].Trans, pose.Globals[parent].Rot);
    if (!from.Normalize() || !to.Normalize()) return;
    GmQuat& turn = pose.Locals[parent].Rot;
    turn = (turn * GmQuat().SetFromTwoVectors(from, to)).Normalize();
    pose.UpdateGlobals(*m_Skel);
}

void CClipRetargeting::MoveJoint(SPlugAnimPose& pose, u32 stdJoint, const GmVec3& way) const
{
    CAnimPosing posing;
    posing.BeginMove(*m_Skel, pose, { GetJoint(stdJoint) }, nullptr);
    posing.Move(way, false);
    pose = posing.GetPose();
}

void CClipRetargeting::KeepApart(SPlugAnimPose& pose, u32 left, u32 right, float distance) const
{
    GmVec3 way = GetPlace(pose, right) - GetPlace(pose, left);
    const float missing = distance - Length(way);
    if (missing <= 0) return;
    if (!way.Normalize()) way = { -1, 0, 0 };
    MoveJoint(pose, right, way * (missing / 2));
    MoveJoint(pose, left, way * (-missing / 2));
}
