/*
 * Keeps a hierarchy of joints as parallel lists with one entry per joint, and loads, saves, edits
 * and prints it. Names, parents and global reference poses are the source; UpdateDerived computes
 * the child table, local poses, inverse poses and bone lengths from them. Loading, copying,
 * sorting and the setters of parents and poses therefore end their changes to the joints with that
 * call. Walks towards a root end only because parents form no circle: ArchiveJoints throws on one,
 * and OnParentsSet cuts it open.
 */
#include "plug/anim/skel.h"

#include "core/archive.h"
#include "core/known_version.h"
#include "core/log.h"
#include "core/members/member_path.h"
#include "core/members/member_tags.h"
#include "core/text/format.h"

#include <algorithm>
#include <numeric>

MW_CLASS_TABLE(CPlugSkel) = {
    .ClassId = 0x090BA000,
    .Factory = MwNew<CPlugSkel>,
    .Members = {
        FIELD(Name),
        VALUE(u32, cJoint, .Access = kRead, GET(GetJointCount)),
        FIELD(JointNames, .Access = kReadWrite | kFixedLength, .ElementName = "JointName"),
        FIELD(JointParentIndexs, .Access = kReadWrite | kFixedLength, .ElementName = "JointParentIndex",
              SET(OnParentsSet)),
        FIELD(RefGlobalJoints, .Access = kReadWrite | kFixedLength, .ElementName = "RefGlobalJoints",
              SET(OnRefPoseSet)),
        ACTION(Log),
        ACTION(BreakDbg),
        ACTION(CreateSetup3dsMaxBiped),
        NODE(Setup, CPlugSkelSetup, .Access = kRead),
        ACTION(JointsSort),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& skel, CClassicArchive& archive) {
            u32 version = kVersion;
            if (CheckChunkVersion(archive, &version)) skel.ArchiveBody(archive, version);
        }},
    },
};

void CPlugSkel::DoCheckedJointIndex(CClassicArchive& archive, u16* joint) const
{
    archive.DoNat16(joint);
    // kNoJoint passes, because roots are stored with it as their parent. The count comes from
    // JointNames, so that list needs its final size before the first index is read.
    if (!archive.IsWriting && *joint >= GetJointCount() && *joint != kNoJoint)
        archive.ThrowCorrupted("A skeleton refers to a joint that it does not have");
}

void CPlugSkel::ArchiveJoints(CClassicArchive& archive, u32 version)
{
    constexpr u32 kSmallestJoint = sizeof(u32) + sizeof(u16) + sizeof(GmTransQuat);
    u16 count = u16(GetJointCount());
    archive.DoNat16(&count);
    // The count has to fit the remaining data before the lists grow to it.
    if (!archive.IsWriting) archive.CheckBytesLeft(count * kSmallestJoint);
    JointNames.resize(count);
    JointParentIndexs.resize(count);
    RefGlobalJoints.resize(count);
    JointLods.assign(count, 0);
    std::vector<GmTransQuat> locals(count);
    // Local poses are in the file in every version, so writing first derives them from the global
    // ones.
    if (archive.IsWriting) GlobalIsosToLocals(RefGlobalJoints, locals);
    for (u32 i = 0; i < count; ++i) {
        JointNames[i].Archive(archive);
        // The list holds 32 bits and the file 16, hence the local variable. A parent may stand
        // after its child, since the lists already have their full length when the index is
        // checked.
        u16 parent = u16(JointParentIndexs[i]);
        DoCheckedJointIndex(archive, &parent);
        JointParentIndexs[i] = parent;
        locals[i].Rot.Archive(archive);
        locals[i].Trans.Archive(archive);
        // From version 1 on, the global pose is the one that is kept. The local pose before it is
        // then read only to get past it.
        if (version >= 1) RefGlobalJoints[i].Archive(archive);
    }
    if (archive.IsWriting) return;
    UpdateChildren();
    // UpdateChildren works down from the roots, so joints in or below a circle are missing from
    // its list. Two joints with the parents 1 and 0 have no root: the list stays empty, and 0 != 2
    // throws.
    if (m_ParentsFirst.size() != count) archive.ThrowCorrupted("The joints of a skeleton are their own ancestors");
    // The conversion walks `m_ParentsFirst` and therefore has to come after UpdateChildren.
    if (version == 0) LocalsToGlobalIsos(locals, RefGlobalJoints);
}

// Reads and writes with the same steps, so their order is the file format. Joints come first
// because the setup and the sockets check their indices against the joint count, and the setup
// also looks up joints by name and reference pose.
void CPlugSkel::ArchiveBody(CClassicArchive& archive, u32 version)
{
    const bool isReading = !archive.IsWriting;
    RequireKnownVersion(archive, version, 0, kVersion, "A skeleton has an unknown version");
    Name.Archive(archive);
    ArchiveJoints(archive, version);
    if (version >= 2) {
        bool hasSetup = bool(Setup);
        archive.DoBool(&hasSetup);
        // Reading needs a fresh setup, because ArchiveWithSkel appends feet, hands and look joints
        // to its lists.
        if (isReading) Setup = hasSetup ? new CPlugSkelSetup : nullptr;
        if (Setup) Setup->ArchiveWithSkel(*this, archive, version);
    }
    if (version >= 6) {
        archive.DoCount(&Sockets, sizeof(u32) + sizeof(u16) + sizeof(GmIso4));
        for (SPlugSkelSocket& socket : Sockets) {
            socket.Name.Archive(archive);
            DoCheckedJointIndex(archive, &socket.JointIndex);
            socket.Loc.Archive(archive);
        }
    }
    // Comes after the setup is read, so that its bone lengths are computed too. The retarget data
    // below plays no part in the derived lists.
    if (isReading) UpdateDerived();
    if (version >= 9) {
        bool hasRetarget = bool(Retarget);
        archive.DoBool(&hasRetarget);
        if (isReading) Retarget = hasRetarget ? std::optional(SPlugSkelRetarget()) : std::nullopt;
        if (Retarget) Retarget->Archive(archive);
    }
    if (version >= 10) {
        std::vector<u32> unused;
        archive.DoArray(&unused);
    }
}

void SPlugSkelRetarget::Archive(CClassicArchive& archive)
{
    archive.DoCount(&SourceJointNames, sizeof(u32));
    for (CMwId& name : SourceJointNames) name.Archive(archive);
    archive.DoArray(&SourceToTarget);
    archive.DoArray(&TargetToSource);
    archive.DoArray(&RotOffsets);
}

// Searches from the front, so the first of several joints with the same name is found.
u16 CPlugSkel::GetJointIndex(const CMwId& name) const
{
    const auto found = std::ranges::find(JointNames, name);
    return found == JointNames.end() ? kNoJoint : u16(found - JointNames.begin());
}

u32 CPlugSkel::GetRootCount() const { return u32(std::ranges::count(JointParentIndexs, kNoJoint)); }

// The span points into `m_ParentsFirst` and must not be kept across a call of UpdateChildren. A
// joint from AddJoint has no entry in `m_Children` before UpdateDerived.
std::span<const u16> CPlugSkel::GetChildren(u32 joint) const
{
    return std::span(m_ParentsFirst).subspan(m_Children[joint].Start, m_Children[joint].Count);
}

u16 CPlugSkel::GetIkChainEnd(u32 jointInChain) const
{
    if (!Setup || jointInChain >= Setup->JointInfos.size()) return kNoJoint;
    // A ChainIndex of -1 turns into the largest u32, so the comparison below also catches joints
    // without a chain.
    const u32 chain = u32(Setup->JointInfos[jointInChain].ChainIndex);
    return chain < Setup->IkChains.size() ? Setup->IkChains[chain].EndJoint : kNoJoint;
}

// LocalJoints is a derived list, so both skeletons must be up to date.
bool CPlugSkel::IsSameAs(const CPlugSkel& other) const
{
    return JointNames == other.JointNames && JointParentIndexs == other.JointParentIndexs &&
           LocalJoints == other.LocalJoints;
}

u32 CPlugSkel::GetJointDepth(u32 joint) const
{
    u32 depth = 0;
    while ((joint = JointParentIndexs[joint]) != kNoJoint) ++depth;
    return depth;
}

std::vector<bool> CPlugSkel::FindSubtree(const CMwId& name) const
{
    enum EState : u8 { Unknown, Outside, Inside };
    std::vector<EState> states(GetJointCount());
    for (u32 i = 0; i < GetJointCount(); ++i) {
        // Goes from `i` towards the root. Stops at a joint that is called `name`, or that an earlier round has found to
        // be inside or outside the subtree.
        u32 end = i;
        while (end != kNoJoint && states[end] == Unknown && JointNames[end] != name) end = JointParentIndexs[end];
        // A joint that is still Unknown here stopped the walk by its name, so it starts the
        // subtree. In a chain 0, 1, 2 from the root down, with `name` on joint 1, round 0 runs
        // past the root and marks 0 Outside, round 1 marks 1 Inside, and round 2 stops at 1 and
        // takes over Inside.
        const EState state = end == kNoJoint ? Outside : states[end] == Unknown ? states[end] = Inside : states[end];
        // Marks the whole path, so that later rounds stop at its joints instead of walking to the
        // root again.
        for (u32 joint = i; joint != end; joint = JointParentIndexs[joint]) states[joint] = state;
    }
    std::vector<bool> isInside;
    for (const EState state : states) isInside.push_back(state == Inside);
    return isInside;
}

// IsInAnimFile keeps its own value here, so a copy of a skeleton from an animation file can still
// be sorted.
void CPlugSkel::CopyFrom(const CPlugSkel& other)
{
    Name = other.Name;
    JointNames = other.JointNames;
    JointParentIndexs = other.JointParentIndexs;
    RefGlobalJoints = other.RefGlobalJoints;
    JointLods = other.JointLods;
    LodDistance = other.LodDistance;
    Sockets = other.Sockets;
    Setup = other.Setup ? other.Setup->CopyWithoutFootIKAndPhysics() : nullptr;
    Retarget = other.Retarget;
    UpdateDerived();
}

// Extends only the four lists that are indexed by joint. The derived lists are stale until the
// caller runs UpdateDerived, which can wait until the last joint is added.
u16 CPlugSkel::AddJoint(const CMwId& name, u16 parent, const GmIso4& refGlobal)
{
    JointNames.push_back(name);
    JointParentIndexs.push_back(parent);
    RefGlobalJoints.push_back(refGlobal);
    JointLods.push_back(0);
    return u16(GetJointCount() - 1);
}

// Joints in or below a circle of parents are left out of `m_ParentsFirst`.
void CPlugSkel::UpdateChildren()
{
    const auto getParent = [&](u16 joint) { return JointParentIndexs[joint]; };
    std::vector<u16> byParent(GetJointCount());
    std::iota(byParent.begin(), byParent.end(), 0);
    // Brings siblings together, so that equal_range finds them as one block. The stable sort keeps
    // them in the order of their indices.
    std::ranges::stable_sort(byParent, {}, getParent);
    const auto addChildren = [&](u32 parent) {
        const auto children = std::ranges::equal_range(byParent, parent, {}, getParent);
        const SChildren added{ u16(m_ParentsFirst.size()), u16(children.size()) };
        m_ParentsFirst.insert(m_ParentsFirst.end(), children.begin(), children.end());
        return added;
    };
    m_ParentsFirst.clear();
    m_Children.assign(GetJointCount(), {});
    addChildren(kNoJoint);
    // The list grows while the loop runs, which lists the joints level by level. With the parents
    // kNoJoint, 0, 0, 1 it becomes 0, 1, 2, 3; joint 0 gets Start 1 and Count 2, and joint 1 gets
    // Start 3 and Count 1.
    for (u32 i = 0; i < m_ParentsFirst.size(); ++i) {
        const u16 joint = m_ParentsFirst[i];
        m_Children[joint] = addChildren(joint);
    }
}

void CPlugSkel::UpdateDerived()
{
    UpdateChildren();
    LocalJoints.resize(GetJointCount());
    GlobalIsosToLocals(RefGlobalJoints, LocalJoints);
    RefGlobalTransQuats.clear();
    InvRefGlobalJoints.clear();
    for (const GmIso4& global : RefGlobalJoints) {
        RefGlobalTransQuats.push_back({ GmQuat().SetFromMat3(global), global.Transl });
        InvRefGlobalJoints.push_back(GmIso4(global).Invert());
    }
    // Bone lengths depend on the reference pose and on the parents, so they are renewed with the
    // other derived values.
    if (Setup) Setup->UpdateBoneLengths(*this);
}

// Tools may write any parent. A joint whose parent does not exist becomes a root, and so does one joint of each circle.
void CPlugSkel::OnParentsSet(const CFastBuffer<u32>&)
{
    for (u32& parent : JointParentIndexs)
        if (parent >= GetJointCount()) parent = kNoJoint;
    // Parents may form a circle. In each circle, a joint that has itself or a later joint as its parent becomes a root.
    // If all parents stood before their children until a tool changed one joint's parent, this joint becomes the root.
    // `walks` holds, for each joint, the joint from which a walk from parent to parent first reached it.
    std::vector<u32> walks(GetJointCount(), kNoJoint);
    for (u32 start = 0; start < GetJointCount(); ++start) {
        u32 joint = start;
        for (; joint != kNoJoint && walks[joint] == kNoJoint; joint = JointParentIndexs[joint]) walks[joint] = start;
        // A walk that meets an earlier one has nothing new to cut. With the parents 3, 3, 1, 2 the
        // walk from 0 passes 3, 2, 1 and meets 3 again. The loop below then steps from 3 to 2 to
        // 1, whose parent 3 is not smaller, and joint 1 becomes the root.
        if (joint == kNoJoint || walks[joint] != start) continue;
        while (JointParentIndexs[joint] < joint) joint = JointParentIndexs[joint];
        JointParentIndexs[joint] = kNoJoint;
    }
    UpdateDerived();
}

// Each parent must be kNoJoint or an index into `names`. Nodes with equal names keep the order of
// their indices, because the index is the second part of the sort key.
std::vector<u16> SortNodesDepthFirst(std::span<const CMwId> names, std::span<const u32> parents)
{
    const u32 count = u32(names.size());
    std::vector<std::pair<CFastString, u16>> byName;
    for (u32 i = 0; i < count; ++i) {
        const CFastString* const name = names[i].GetName();
        byName.emplace_back(name ? *name : CFastString(), u16(i));
        for (char& c : byName.back().first)
            if (c >= 'A' && c <= 'Z') c = char(c + 32);
    }
    std::ranges::sort(byName);
    // `first` holds the first child of each joint, and at its end the first root. `next` holds the next sibling of each
    // joint.
    std::vector<u16> first(count + 1, kNoJoint), next(count, kNoJoint);
    // Puts each joint at the head of its sibling list, so going backwards through the names leaves
    // the lists in ascending order. Roots share the slot `count`, where std::min sends kNoJoint.
    for (u32 i = count; i-- > 0;) {
        const u16 joint = byName[i].second;
        u16& head = first[std::min(parents[joint], count)];
        next[joint] = std::exchange(head, joint);
    }
    std::vector<u16> order;
    // Goes down to the first child, or else climbs until a joint has a next sibling. For a root
    // "b" with the children "C" and "a", at the indices 0, 1 and 2, the order is 0, 2, 1.
    for (u32 joint = first[count]; joint != kNoJoint;) {
        order.push_back(u16(joint));
        if (first[joint] != kNoJoint) {
            joint = first[joint];
            continue;
        }
        while (joint != kNoJoint && next[joint] == kNoJoint) joint = parents[joint];
        if (joint != kNoJoint) joint = next[joint];
    }
    return order;
}

EMwParamResult CPlugSkel::JointsSort()
{
    if (IsInAnimFile) return kParamNotPossible;
    const std::vector<u16> order = SortNodesDepthFirst(JointNames, JointParentIndexs);
    std::vector<u16> places(GetJointCount(), kNoJoint);
    // `order` leads from new places to old ones, `places` from old to new. The order 2, 0, 1 gives
    // the places 1, 2, 0.
    for (u32 i = 0; i < order.size(); ++i) places[order[i]] = u16(i);
    const auto sort = [&](auto& list) {
        auto sorted = list;
        for (u32 i = 0; i < std::min(order.size(), list.size()); ++i) sorted[i] = list[order[i]];
        list = std::move(sorted);
    };
    // For values that are joint indices, while `sort` is for lists with one entry per joint.
    // kNoJoint lies outside `places` and stays as it is.
    const auto renumber = [&](auto& joint) {
        if (joint < places.size()) joint = places[joint];
    };

    // Parents need both steps. With the order 2, 0, 1 the parents 2, 2, kNoJoint are renumbered to
    // 0, 0, kNoJoint and then sorted to kNoJoint, 0, 0.
    std::ranges::for_each(JointParentIndexs, renumber);
    for (SPlugSkelSocket& socket : Sockets) renumber(socket.JointIndex);
    sort(JointNames);
    sort(JointParentIndexs);
    sort(RefGlobalJoints);
    sort(JointLods);
    if (Retarget) {
        // SourceToTarget holds joints of this skeleton and is renumbered. TargetToSource has one
        // entry per joint here but holds joints of the rig, so it is only sorted.
        std::ranges::for_each(Retarget->SourceToTarget, renumber);
        sort(Retarget->TargetToSource);
        sort(Retarget->RotOffsets);
    }
    if (Setup) {
        Setup->ForEachJoint(renumber);
        sort(Setup->JointInfos);
        sort(Setup->MirrorJoints);
    }
    // Rebuilds the child table, the poses and the bone lengths, which is why none of them is
    // sorted above.
    UpdateDerived();
    return kParamDone;
}

void CPlugSkel::CreateSetup3dsMaxBiped() { Setup = CPlugSkelSetup::Create3dsMaxBiped(*this); }

// Tests the parent of each joint, so `jointAbove` itself keeps its level. If no joint has that
// name, nothing changes.
void CPlugSkel::SetSubtreeLod(const CMwId& jointAbove, u8 lod)
{
    const std::vector<bool> isInside = FindSubtree(jointAbove);
    for (u32 i = 0; i < GetJointCount(); ++i)
        if (JointParentIndexs[i] != kNoJoint && isInside[JointParentIndexs[i]]) JointLods[i] = lod;
}

void CPlugSkel::SetRetarget(const CPlugSkel& source, std::vector<u32> sourceToTarget, std::vector<u32> targetToSource)
{
    std::vector<GmQuat> offsets;
    for (u32 joint = 0; joint < GetJointCount(); ++joint) {
        const GmQuat ofSource = GmQuat().SetFromMat3(source.RefGlobalJoints[targetToSource[joint]]);
        // Multiplying the rig's global reference rotation by this offset gives the one of the
        // joint here. RefGlobalTransQuats must therefore be up to date.
        offsets.push_back(ofSource.Conjugate() * RefGlobalTransQuats[joint].Rot);
    }
    Retarget = { source.JointNames, std::move(sourceToTarget), std::move(targetToSource), std::move(offsets) };
}

void CPlugSkel::AppendJointList(std::span<const u16> joints, CFastString* text) const
{
    for (const u16 joint : joints)
        *text += CFastString(GetJointDepth(joint), '-') + JointNames[joint].GetText() + "\r\n";
}

CFastString CPlugSkel::GetDebugText() const
{
    CFastString text = Format("%u Joints.\r\n", GetJointCount());
    for (u32 i = 0; i < GetJointCount(); ++i) {
        CFastString line = std::to_string(i);
        // Pads the index so that the hyphens for the depth start in one column: joint 7 called
        // "Neck" at depth 2 gives "7  --Neck".
        line.resize(3, ' ');
        line.append(GetJointDepth(i), '-');
        line += JointNames[i].GetText();
        if (Setup) {
            line.resize(30, ' ');
            const bool isUpper = i < Setup->JointInfos.size() && Setup->JointInfos[i].IsUpperBody;
            line += Format("Upper = %s Lod = %u", isUpper ? "True " : "False", JointLods[i]);
        }
        text += line + "\r\n";
    }
    text += Format("\r\n%zu Sockets.\r\n", Sockets.size());
    for (u32 i = 0; i < Sockets.size(); ++i) {
        const u32 joint = Sockets[i].JointIndex;
        // A socket may hold kNoJoint, which gives an empty name here.
        const CFastString jointName = joint < GetJointCount() ? JointNames[joint].GetText() : CFastString();
        text += Format("%u %s (linked to joint %s)\r\n", i, Sockets[i].Name.GetText().c_str(), jointName.c_str());
    }
    return text;
}
