/*
 * Reads and writes the nodes of animation states, with the same code for both directions.
 * ArchiveAnimNode stores which alternative of the variant is held, then hands over to that
 * alternative's Archive. The version decides which fields a file has and where they lie. The
 * places of clips and grids are not stored, so CreateCache has to find them after reading.
 */
#include "plug/anim/anim_node.h"

#include "core/known_version.h"

#include <array>

// Reads or writes the length of a list. A file with more than `maxCount` entries is refused.
template <class List> static void DoShortList(CClassicArchive& archive, List* list, u32 maxCount)
{
    archive.DoCount(list, sizeof(u32));
    if (!archive.IsWriting && list->size() > maxCount) archive.ThrowCorrupted("An animation node has too many clips");
}

void SPlugAnimTransition::Archive(CClassicArchive& archive)
{
    archive.DoInteger(&Duration);
    archive.DoUncheckedEnum(&Type);
    archive.DoUncheckedEnum(&Curve);
}

void SPlugAnimRootYaw::Archive(CClassicArchive& archive, u32 version)
{
    archive.DoUncheckedEnum(&Type);
    archive.DoReal(&YawSpeed);
    if (version >= 10) archive.DoReal(&YawDelta);
}

void SPlugAnimLocoNode::Archive(CClassicArchive& archive, u32 version)
{
    Clip.Archive(archive, version);
    for (float* value : { &YawDistMin, &YawDistMax, &SpeedMin, &SpeedMax }) archive.DoReal(value);
    if (version >= 7)
        archive.DoUncheckedEnum(&Type);
    else {
        // Files before version 7 only tell idle nodes from others, so a node that is not idle is
        // read as Move.
        bool isIdle = Type == Idle;
        archive.DoBool(&isIdle);
        Type = isIdle ? Idle : Move;
    }
    // The yaw values moved into RootYaw step by step: up to version 8 both are read here, in
    // version 9 only YawDelta, and from version 10 neither.
    if (version <= 9) archive.DoReal(&RootYaw.YawDelta);
    if (version <= 8) archive.DoReal(&RootYaw.YawSpeed);
    Aim.Archive(archive, version);
    if (version >= 9)
        RootYaw.Archive(archive, version);
    else
        RootYaw.Type = Type == Move ? SPlugAnimRootYaw::Vel : SPlugAnimRootYaw::DontChange;
}

void CPlugAnimNodeLocoGroup::Archive(CClassicArchive& archive, u32 version)
{
    Transition.Archive(archive);
    DoShortList(archive, &LocoNodes, kMaxCount);
    for (SPlugAnimLocoNode& node : LocoNodes) node.Archive(archive, version);
    if (version != 5 && version != 6) return;
    std::vector<CPlugAnimNodeClip> turns; // versions 5 and 6 store the clips for turning in a list of their own
    // The turns may only fill the room that is left: after 6 other nodes, at most 2 are accepted.
    DoShortList(archive, &turns, kMaxCount - u32(LocoNodes.size()));
    for (CPlugAnimNodeClip& turn : turns) {
        turn.Archive(archive, version);
        SPlugAnimLocoNode& node = LocoNodes.emplace_back();
        node.Clip = turn;
        node.Type = SPlugAnimLocoNode::Turn;
    }
}

void CPlugAnimNodeJump::Archive(CClassicArchive& archive, u32 version)
{
    // The order of this array is the order in the file. A file with fewer clips leaves the
    // remaining ones as they were.
    const std::array clips = { &Start, &Phase1, &Phase2, &EndLoop };
    u32 count = u32(clips.size());
    archive.DoNat32(&count);
    if (count > clips.size()) archive.ThrowCorrupted("A jump has too many clips");
    for (u32 i = 0; i < count; ++i) clips[i]->Archive(archive, version);
}

void CPlugAnimNodeSequence::Archive(CClassicArchive& archive, u32 version)
{
    DoShortList(archive, &Clips, kMaxCount);
    for (CPlugAnimNodeClip& clip : Clips) clip.Archive(archive, version);
}

template <size_t... I>
static bool CreateAnimNode(std::optional<CPlugAnimNode>* node, u32 kind, std::index_sequence<I...>)
{
    // The fold compares `kind` with each place in the variant and stops at the first match, where
    // it emplaces a default node: 2 creates a CPlugAnimNodeJump. Without a match it returns false.
    return ((kind == I && (node->emplace(std::in_place_index<I>), true)) || ...);
}

void ArchiveAnimNode(CClassicArchive& archive, std::optional<CPlugAnimNode>* node, u32 version)
{
    constexpr u32 kNone = 0xFFFFFFFF;
    u32 kind = *node ? u32((*node)->index()) : kNone;
    archive.DoNat32(&kind);
    if (!archive.IsWriting) {
        // Clears the old node first, so that it does not survive when the file has none.
        node->reset();
        if (kind != kNone &&
            !CreateAnimNode(node, kind, std::make_index_sequence<std::variant_size_v<CPlugAnimNode>>()))
            archive.ThrowCorrupted("An animation node has an unknown kind", kNewerVersionCode);
    }
    if (*node) std::visit([&](auto& known) { known.Archive(archive, version); }, **node);
}
