/*
 * Works out two things about a character in a pose: the surface of its skin, and whether its body
 * touches static objects. SPosedSkin::Build gathers the skinned visuals of a model into one
 * surface and notes a joint for each vertex, so that a place on the skin leads to a joint.
 * FindBodyContact needs no skin: it sets spheres along the bones and tests them against the
 * collision zone. The two share no state.
 */
#include "game/asset_editors/animation/posed_body.h"

#include "hms/physics/coll_zone.h"
#include "plug/geometry/solid2_model.h"
#include "plug/geometry/visuals/visual.h"

#include <algorithm>
#include <cstring>

// The character's skin.

void SPosedSkin::Build(const CPlugSolid2Model& model, const CPlugSkel& skel, std::span<const GmTransQuat> joints)
{
    // The lists are emptied first, so Build can be called again for another pose. VertexJoints
    // runs parallel to the vertices of Surf, and Rebuild comes last, when all triangles are in.
    Surf.Vertices.clear();
    Surf.Triangles.clear();
    VertexJoints.clear();
    for (const CPlugSolid2Model::SShadedGeom& geom : model.ShadedGeoms)
        if (geom.Visual && (geom.IsVisible || !model.Flags.CanHideGeoms))
            AddVisual(*geom.Visual, model.Skel ? *model.Skel : skel, skel, joints);
    Surf.Rebuild();
}

// Returns the index of the largest weight. If several joints share the largest weight, returns the last index, even if
// the weight there is smaller.
static u32 FindLargestWeight(std::span<const float> weights)
{
    // Weights of 0.5, 0.3 and 0.2 give 0. Weights of 0.4, 0.4 and 0.2 have their largest value
    // twice, so the result is 2.
    const u32 largest = u32(std::ranges::max_element(weights) - weights.begin());
    return std::ranges::count(weights, weights[largest]) == 1 ? largest : u32(weights.size()) - 1;
}

void SPosedSkin::AddVisual(CPlugVisual& visual, const CPlugSkel& modelSkel, const CPlugSkel& skel,
                           std::span<const GmTransQuat> joints)
{
    const u32 influenceCount = visual.GetFlags().SkinFormat;
    const SPlugVisualSkin* const skin = visual.GetSkin();
    const auto positions = visual.FindVertexData<GmVec3>(EPlugVertexUsage::Position);
    if (!skin || !positions || (influenceCount != 2 && influenceCount != 3)) return;

    struct SBone {
        u32 Joint = 0;
        GmIso4 Motion; // how the joint has moved from the rest pose
    };
    std::vector<SBone> bones;
    for (const SPlugVisualSkin::SJoint& joint : skin->Joints) {
        // A joint that is missing from either skeleton still gets an entry, with joint 0 and an
        // unset motion. The bone numbers in the vertices are places in this list, so skipping one
        // would shift the rest.
        SBone& bone = bones.emplace_back();
        const u16 posed = skel.GetJointIndex(joint.Name), resting = modelSkel.GetJointIndex(joint.Name);
        if (posed == kNoJoint || resting == kNoJoint) continue;
        bone.Joint = posed;
        // Takes a point from the rest pose into the space of the joint, and from there to where
        // the joint is now.
        bone.Motion.SetMult(modelSkel.InvRefGlobalJoints[resting], GmIso4().SetFromTransQuat(joints[posed]));
    }

    // Vertices of the head that are near the mouth count as parts of the jaw, so that a click there finds the jaw. This
    // needs three weights for each vertex.
    constexpr float kMouthRadius = 0.06f;
    constexpr GmVec3 kMouthFromHead{ 0, 0, 0.1f };
    const u16 head = skel.GetJointIndex(kStdJoints[kStdHead].Name),
              jaw = skel.GetJointIndex(kStdJoints[kStdLowerJaw].Name);
    // Earlier visuals may have filled the list already, so the triangles of this one are shifted
    // by `first`.
    const u32 first = u32(Surf.Vertices.size()), size = CPlugVisual::GetSkinVertexSize(influenceCount);
    const u32 vertexCount = std::min(positions.Count, u32(skin->Vertices.size() / size));
    for (u32 vertex = 0; vertex < vertexCount; ++vertex) {
        const u8* const record = skin->Vertices.data() + size_t(vertex) * size;
        float weights[3] = {};
        // After four bytes that begin with the bone numbers, a record stores one weight fewer than
        // there are influences. The last is what remains to 1: 0.5 and 0.3 leave 0.2.
        std::memcpy(weights, record + 4, (influenceCount - 1) * sizeof(float));
        weights[influenceCount - 1] = 1 - weights[0] - weights[1];
        GmVec3 position;
        for (u32 i = 0; i < influenceCount; ++i)
            if (record[i] < bones.size())
                position += GmVec3(positions[vertex]).MultIso4(bones[record[i]].Motion) * weights[i];

        const u32 bone = record[FindLargestWeight({ weights, influenceCount })];
        u32 joint = bone < bones.size() ? bones[bone].Joint : 0;
        if (joint == head && jaw != kNoJoint && influenceCount == 3 &&
            Length(position - joints[head].Trans - kMouthFromHead) < kMouthRadius)
            joint = jaw;
        Surf.Vertices.push_back(position);
        VertexJoints.push_back(joint);
    }

    std::vector<u16> room;
    const std::span<const u16> indices = visual.GetTriangles(room);
    // Triangles that use a vertex beyond vertexCount are left out, since that vertex was not
    // added.
    for (size_t i = 0; i + 2 < indices.size(); i += 3)
        if (std::max({ indices[i], indices[i + 1], indices[i + 2] }) < vertexCount)
            Surf.Triangles.push_back({ {}, { first + indices[i], first + indices[i + 1], first + indices[i + 2] } });
}

GmBoxAligned SPosedSkin::GetBox() const { return GmBoxAligned().SetAroundPoints(Surf.Vertices); }

// Contact with walls and other static objects.

namespace {

struct SBoneSize {
    u32 First, Last; // the first and the last joint of a range, as places in kStdJoints
    // Offset moves the sphere along the joint's own y axis.
    float Radius, Offset;
};
// The first row that contains a joint is used, so the order matters wherever ranges overlap.
constexpr SBoneSize kBoneSizes[] = {
    { kStdHips, kStdLeftFoot, 0.06f, 0 },
    { kStdRightThigh, kStdRightFoot, 0.06f, 0 },
    { kStdNeck, kStdNeck, 0.06f, 0 },
    { kStdLeftArm - 1, kStdLeftForeArm, 0.05f, 0 },
    { kStdRightArm - 1, kStdRightForeArm, 0.05f, 0 },
    { kStdLeftFoot + 1, kStdLeftFoot + 1, 0.038f, 0.05f }, // toes
    { kStdRightFoot + 1, kStdRightFoot + 1, 0.038f, 0.05f },
    { kStdSpine1, kStdSpine1, 0.15f, 0 },
    { kStdLeftHand + 1, kStdRightArm - 2, 0.015f, 0 }, // the joints of the left fingers
    { kStdRightHand + 1, kStdNeck - 1, 0.015f, 0 },
    { kStdSpine, kStdSpine, 0.1f, 0 },
    { kStdLowerJaw, kStdLowerJaw, 0.1f, 0 },
    { kStdLeftHand, kStdLeftHand, 0.03f, 0 },
    { kStdRightHand, kStdRightHand, 0.03f, 0 },
    { kStdHead, kStdHead, 0.05f, 0 },
};

// The first and the last standard joint of each limb.
constexpr struct {
    u32 First, Last;
} kLimbs[kLimbCount] = {
    { kStdLeftThigh, kStdLeftFoot + 1 },
    { kStdRightThigh, kStdRightFoot + 1 },
    { kStdLeftArm, kStdRightArm - 2 },
    { kStdRightArm, kStdNeck - 1 },
};

bool IsIn(const auto& range, u32 joint) { return range.First <= joint && joint <= range.Last; }

} // namespace

SBodyContact FindBodyContact(const CHmsCollZone& zone, const GmIso4& place, const CPlugSkel& skel,
                             const SPlugAnimPose& pose, float margin)
{
    SBodyContact result;
    GmSurfSphere sphere;
    CHmsCollZone::Contacts contacts;
    for (u32 joint = 0; joint < skel.GetJointCount(); ++joint) {
        // Without a setup, joints have no standard place and so no size. They are tested as one
        // sphere with the margin as its radius.
        const u32 stdJoint = skel.Setup ? skel.Setup->FindStdJoint(joint) : kStdJointCount;
        const auto size = std::ranges::find_if(kBoneSizes, [&](const SBoneSize& row) { return IsIn(row, stdJoint); });
        const bool hasSize = size != std::end(kBoneSizes);
        sphere.Radius = (hasSize ? size->Radius : 0) + std::max(margin, 0.f);
        const GmVec3 offset = GmVec3{ 0, hasSize ? size->Offset : 0, 0 }.RotateByQuat(pose.Globals[joint].Rot);
        const GmVec3 from = (pose.Globals[joint].Trans + offset).MultIso4(place);
        const u32 parent = skel.JointParentIndexs[joint];
        const GmVec3 to = parent == kNoJoint ? from : GmVec3(pose.Globals[parent].Trans).MultIso4(place);
        // Keeps the spheres less than a radius apart. A bone of 0.2 with a radius of 0.06 gets 3 +
        // 1 = 4 spheres, 0.05 apart, starting at the joint and stopping short of its parent.
        // Joints without a size skip the division, as their radius may be 0.
        const u32 count = hasSize ? u32(Length(to - from) / sphere.Radius) + 1 : 1;
        for (u32 i = 0; i < count; ++i) {
            const GmIso4 at{ {}, from + (to - from) * (float(i) / float(count)) };
            contacts.clear();
            if (!zone.CollectOverlaps({ .Categories = SHmsCollFilter::kStatic }, { &sphere, at }, &contacts)) continue;
            result.IsTouching = true;
            for (u32 limb = 0; limb < kLimbCount; ++limb) result.Limbs[limb] |= IsIn(kLimbs[limb], stdJoint);
            // One contact settles this joint. The other joints are still tested, so that Limbs
            // covers all limbs that touch something.
            break;
        }
    }
    return result;
}
