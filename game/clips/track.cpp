/*
 * Holds the blocks of one row and changes them by index and time, and reads them from several
 * chunk layouts into the same fields. Chunks 0x001 and 0x004 are the ones saved; the others only
 * bring older files into that form. Nothing here sorts Blocks: the searches go in list order, so
 * whoever inserts a block has to pick an index that keeps the times ascending.
 */
#include "game/clips/track.h"

#include "core/chunk_rows.h"
#include "game/clips/blocks/ghost.h"
#include "game/clips/run_clips.h"
#include "game/map/document/live_nods.h"
#include "game/replays/race_ghost.h"

#include <algorithm>
#include <cmath>

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaTrack) = {
    .ClassId = 0x03078000,
    .Factory = MwNew<CGameCtnMediaTrack>,
    .Members = {
        FIELD(Name),
        FIELD(IsReadOnly),
        FIELD(IsKeepPlaying),
        NODE(Blocks, CGameCtnMediaBlock, .Access = kRead | kAdd | kRemove, ADD(AddBlockAtFront), SUB(RemoveBlock)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ArchiveNameAndBlocks(archive))},
        {0x001, kSaved, RUNS(it.ArchiveNameAndBlocks(archive), DoFields(archive, u32()))},
        {0x002, kReadOnly, RUNS(it.ReadKeepPlaying(archive))},
        {0x003, kReadOnly, STORES(it.IsReadOnly)},
        {0x004, kSaved, STORES(it.IsKeepPlaying, it.IsReadOnly)},
        // Chunks of former classes, some of which only held a ghost.
        {0x0307B000, kReadOnly, RUNS(it.ReadOldGhost(archive))},
        {0x24060000, kReadOnly, RUNS(it.ArchiveNameAndBlocks(archive))},
        {0x24060001, kReadOnly, RUNS(it.ArchiveNameAndBlocks(archive), DoFields(archive, u32()))},
        {0x24060002, kReadOnly, RUNS(it.ReadKeepPlaying(archive))},
        {0x24060003, kReadOnly, STORES(it.IsReadOnly)},
        {0x24061000, kReadOnly, RUNS(it.ReadOldGhost(archive))},
    },
};
// clang-format on

void CGameCtnMediaTrack::ArchiveNameAndBlocks(CClassicArchive& archive)
{
    DoFields(archive, Name);
    // The other methods dereference blocks without a null check, so a list with a gap must not get
    // past this point.
    DoNodListRefusingNulls(archive, Blocks, "A block of a track is missing");
    // A block listed twice would be moved twice by ShiftBlocks, once for each entry.
    if (!archive.IsWriting) DropRepeated(Blocks);
}

// Needs the blocks to be read already, because a music effect among them turns the flag on even
// where the file stores false. Chunk 0x004 takes the stored flag as it is.
void CGameCtnMediaTrack::ReadKeepPlaying(CClassicArchive& archive)
{
    DoFields(archive, IsKeepPlaying);
    IsKeepPlaying |= std::ranges::any_of(
        Blocks, [](const auto& block) { return block->IsKindOf(ClassIdOf<CGameCtnMediaBlockMusicEffect>); });
}

void CGameCtnMediaTrack::ReadOldGhost(CClassicArchive& archive)
{
    // The local reference keeps the new block alive until InsertBlock has stored another one.
    const CMwNodRef<CGameCtnMediaBlockGhost> block = new CGameCtnMediaBlockGhost;
    DoFields(archive, block->GhostModel);
    // Without a ghost, the block is still inserted, but the track keeps its name and the block its
    // default end.
    if (const CGameGhost* const ghost = block->GhostModel.Get()) {
        const auto* const raceGhost = NodAs<CGameCtnGhost>(ghost);
        Name = GetGhostTrackName(raceGhost ? raceGhost->Driver.Nickname : u"");
        // Converts thousandths: a duration of 52340 gives an end of 52.34.
        block->EndTime = float(ghost->GetDuration()) * 0.001f;
    }
    InsertBlock(0, *block);
    IsReadOnly = true;
}

u32 CGameCtnMediaTrack::FindBlockAfter(float time) const
{
    // The comparison is strict: with starts 0, 5 and 10, the time 5 gives index 2.
    const auto found = std::ranges::find_if(Blocks, [=](const auto& block) { return block->GetStart() > time; });
    return found == Blocks.end() ? kNone : u32(found - Blocks.begin());
}

// Both ends of a block count as inside. Where blocks 0 to 5 and 5 to 10 meet, the time 5 gives the
// earlier one; a time in a gap gives kNone.
u32 CGameCtnMediaTrack::FindBlockAt(float time) const
{
    const auto found = std::ranges::find_if(
        Blocks, [=](const auto& block) { return block->GetStart() <= time && time <= block->GetEnd(); });
    return found == Blocks.end() ? kNone : u32(found - Blocks.begin());
}

bool CGameCtnMediaTrack::CanExtendBlockTo(u32 index, float time) const
{
    constexpr float kBetweenKeys = 0.1f;
    // Only lengthening is allowed, so a time before the present end is refused.
    if (index >= Blocks.size() || time < Blocks[index]->GetEnd()) return false;
    // The block may touch the start of a later block, but not pass it.
    for (u32 i = index + 1; i < Blocks.size(); ++i)
        if (time > Blocks[i]->GetStart()) return false;
    // Keeps the new end away from existing keys: with a key at 4.95, the time 5 is refused, with
    // one at 4.8 it is accepted.
    for (u32 i = 0; i < Blocks[index]->GetKeyCount(); ++i)
        if (std::fabs(Blocks[index]->GetKeyTime(i) - time) < kBetweenKeys) return false;
    return true;
}

void CGameCtnMediaTrack::InsertBlock(u32 index, CGameCtnMediaBlock& block)
{
    // The clamp also turns kNone into the end, so a result of FindBlockAfter can be passed on
    // unchecked.
    Blocks.insert(Blocks.begin() + std::min<size_t>(index, Blocks.size()), &block);
}

void CGameCtnMediaTrack::AddBlockAtFront(CGameCtnMediaBlock* block)
{
    if (block && std::ranges::find(Blocks, CMwNodRef(block)) == Blocks.end()) InsertBlock(0, *block);
}

void CGameCtnMediaTrack::RemoveBlock(u32 index)
{
    if (index >= Blocks.size()) return;
    // Comes before the erasing, which may release the last reference to the block.
    Blocks[index]->Uninstall();
    Blocks.erase(Blocks.begin() + index);
}

void CGameCtnMediaTrack::TransformPositions(const SMediaPlacement& place)
{
    for (const auto& block : Blocks) block->TransformPositions(place);
}

void CGameCtnMediaTrack::CropBlocksToRange(float min, float max)
{
    for (u32 i = 0; i < Blocks.size();) {
        // A block that only touches the range goes too: 5 to 10 is removed for the range 0 to 5.
        // The index stays put after a removal, because the next block has moved into its place.
        if (max <= Blocks[i]->GetStart() || min >= Blocks[i]->GetEnd())
            RemoveBlock(i);
        else
            Blocks[i++]->CropToRange(min, max);
    }
}

// Moves the blocks in time by MoveTo, because some kinds of blocks do nothing in ShiftBy.
void CGameCtnMediaTrack::ShiftBlocks(float delta)
{
    for (const auto& block : Blocks) block->MoveTo(block->GetStart() + delta);
}

void CGameCtnMediaTrack::ExtendLastBlockTo(float time)
{
    if (!Blocks.empty()) Blocks.back()->ExtendTo(time);
}
