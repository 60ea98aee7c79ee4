/*
 * Reads and writes a clip, keeps its list of tracks in order and passes edits on to each track,
 * whose blocks hold the timed content. The old chunks sort the tracks after reading, while the
 * saved one keeps the order found in the file. Queries about blocks go through
 * CollectBlocksOfKind, which walks the tracks in order, so the order of the tracks also decides
 * the order of the ghosts. AddGhosts lines new ghost tracks up with a ghost that the clip already
 * shows, and GetGhosts returns the race ghosts that did not come from a map clip.
 */
#include "game/clips/clip.h"

#include "core/chunk_rows.h"
#include "core/id.h"
#include "game/clips/blocks/ghost.h"
#include "game/clips/replay_clip.h"
#include "game/map/document/live_nods.h"
#include "game/replays/race_ghost.h"
#include "system/packs/pack_desc.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaClip) = {
    .ClassId = 0x03079000,
    .Factory = MwNew<CGameCtnMediaClip>,
    .Members = {
        FIELD(Name),
        NODE(Tracks, CGameCtnMediaTrack, .Access = kRead | kAdd | kRemove, ADD(AppendTrack), SUB(RemoveTrack)),
        FIELD(LocalPlayerGhostId),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadAndSortTracks(archive))},
        {0x001, kReadOnly, RUNS(it.ReadAndSortTracks(archive), DoFields(archive, it.Name))},
        {0x002, kReadOnly, RUNS(it.ReadAndSortTracks(archive), DoFields(archive, it.Name, u32()))},
        {0x003, kReadOnly, RUNS(it.ReadAndSortTracks(archive), DoFields(archive, it.Name))},
        {0x004, kReadOnly, RUNS(DoUnusedNods(archive, 1))},
        {0x005, kSaved, RUNS(it.ArchiveTracks(archive), DoFields(archive, it.Name))},
        {0x006, kReadOnly, STORES(CMwId())},
        {0x007, kSaved, STORES(it.LocalPlayerGhostId)},
        {0x008, kSaved, STORES(it.StereoSepMax)},
        {0x009, kSaved, STORES(it.ConfigScript)},
        {0x00A, kSaved | kSkippable, STORES(it.Origin)},
    },
};
// clang-format on

void CGameCtnMediaClip::ArchiveTracks(CClassicArchive& archive)
{
    DoNodListRefusingNulls(archive, Tracks, "A track of a clip is missing");
    // The loops over Tracks visit each entry, so a track that is listed twice would, for example,
    // be moved twice by ShiftAll.
    if (!archive.IsWriting) DropRepeated(Tracks);
}

// Serves only the read-only chunks, so writing a clip never changes the order of its tracks.
void CGameCtnMediaClip::ReadAndSortTracks(CClassicArchive& archive)
{
    ArchiveTracks(archive);
    SortTracks();
}

float CGameCtnMediaClip::GetBlocksEnd() const
{
    // Starting from 0 means that a clip without tracks, or with ends below 0 only, ends at 0.
    float end = 0;
    for (const auto& track : Tracks) end = std::max(end, track->GetEnd());
    return end;
}

bool CGameCtnMediaClip::HasKeepPlayingTrack() const
{
    return std::ranges::any_of(Tracks, [](const auto& track) { return track->IsKeepPlaying; });
}

std::vector<CGameCtnMediaBlock*> CGameCtnMediaClip::CollectBlocks() const
{
    return CollectBlocksOfKind(ClassIdOf<CGameCtnMediaBlock>);
}

// The pointers do not keep the blocks alive. They come in the order of tracks and, within a track,
// of blocks.
std::vector<CGameCtnMediaBlock*> CGameCtnMediaClip::CollectBlocksOfKind(u32 classId) const
{
    std::vector<CGameCtnMediaBlock*> found;
    for (const auto& track : Tracks)
        for (const auto& block : track->Blocks)
            if (block->IsKindOf(classId)) found.push_back(block.Get());
    return found;
}

u32 CGameCtnMediaClip::AddTrack(CGameCtnMediaTrack* track)
{
    if (!track) return kNone;
    Tracks.push_back(track);
    return u32(Tracks.size()) - 1;
}

u32 CGameCtnMediaClip::AddTrackSorted(CGameCtnMediaTrack* track)
{
    if (AddTrack(track) == kNone) return kNone;
    SortTracks();
    // Sorting may move the new track, so its index is looked up afterwards. With ranks 0, 2 and 5
    // in the list, a new track of rank 2 ends up at index 2.
    return u32(std::ranges::find(Tracks, CMwNodRef(track)) - Tracks.begin());
}

void CGameCtnMediaClip::RemoveTrack(u32 index)
{
    if (index < Tracks.size()) Tracks.erase(Tracks.begin() + index);
}

void CGameCtnMediaClip::AppendTracksFrom(const CGameCtnMediaClip& other)
{
    const auto tracks = other.Tracks; // `other` may be this clip
    Tracks.insert(Tracks.end(), tracks.begin(), tracks.end());
}

// Only the first block of a track counts, and the first kind in the table that fits decides.
// Tracks that begin with a ghost, a camera and a time get 5, 2 and 0, so the time comes first and
// the ghost last. An empty track ranks with the ghosts.
static u32 GetTrackRank(const CMwNodRef<CGameCtnMediaTrack>& track)
{
    constexpr struct {
        u32 ClassId, Rank;
    } kRanks[] = {
        { ClassIdOf<CGameCtnMediaBlockTime>, 0 },   { ClassIdOf<CGameCtnMediaBlockShoot>, 1 },
        { ClassIdOf<CGameCtnMediaBlockCamera>, 2 }, { ClassIdOf<CGameCtnMediaBlockBloomHdr>, 3 },
        { ClassIdOf<CGameCtnMediaBlockGhost>, 5 },
    };
    if (track->Blocks.empty()) return 5;
    for (const auto& [classId, rank] : kRanks)
        if (track->Blocks[0]->IsKindOf(classId)) return rank;
    // Any other kind goes after the listed kinds with ranks 0 to 3, but before ghosts and empty
    // tracks.
    return 4;
}

// The sort must be stable: CGameCtnMediaClipPlayer numbers ghosts by their place among the blocks,
// so tracks of equal rank must not change places.
void CGameCtnMediaClip::SortTracks() { std::ranges::stable_sort(Tracks, {}, GetTrackRank); }

void CGameCtnMediaClip::CropAll(float min, float max)
{
    for (const auto& track : Tracks) track->CropBlocksToRange(min, max);
}

void CGameCtnMediaClip::ShiftAll(float delta)
{
    for (const auto& track : Tracks) track->ShiftBlocks(delta);
}

void CGameCtnMediaClip::ExtendKeepPlayingTracks(float time)
{
    for (const auto& track : Tracks)
        if (track->IsKeepPlaying) track->ExtendLastBlockTo(time);
}

void CGameCtnMediaClip::TransformPositions(const SMediaPlacement& place)
{
    for (const auto& track : Tracks) track->TransformPositions(place);
}

void CGameCtnMediaClip::RenumberGhosts(std::span<const s32> numbers)
{
    for (CGameCtnMediaBlock* const block : CollectBlocks()) block->RenumberGhosts(numbers);
    // The old number is the index into `numbers`, and the entry there is the new one. kNone is
    // beyond the end and stays as it is, and an entry of -1 turns into kNone through the cast.
    if (LocalPlayerGhostId < numbers.size()) LocalPlayerGhostId = u32(numbers[LocalPlayerGhostId]);
}

void CGameCtnMediaClip::MoveWithMap(const GmNat3& cells, float squareSize, float squareHeight)
{
    TransformPositions(
        { { float(cells.x) * squareSize, float(cells.y) * squareHeight, float(cells.z) * squareSize }, {} });
}

void CGameCtnMediaClip::CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>& files) const
{
    for (const CGameCtnMediaBlock* block : CollectBlocks()) block->CollectFileRefs(files);
}

// Returns the time in the clip at which the race starts. It is negative if the clip begins later than the race.
static float GetRaceStart(const CGameCtnMediaBlockGhost& shown)
{
    CGameCtnGhost* const run = shown.GetRaceGhost();
    // With a StartTime of 5, a StartOffset of 2 and a StartInRace of 1, the race starts at 5 - 2 -
    // 1 = 2.
    return shown.StartTime - shown.StartOffset - (run ? MakeMediaRun(*run).StartInRace : 0);
}

void CGameCtnMediaClip::AddGhosts(std::span<const CMwNodRef<CGameCtnGhost>> ghosts)
{
    // Taken once, before tracks are added, so that all new tracks are made with the same end.
    const float end = GetBlocksEnd();
    const auto shown = CollectGhostBlocks();
    // The first ghost that is not from a map clip tells where the race starts. Without one, the
    // race starts at time 0 of the clip.
    const auto run = std::ranges::find(shown, false, &CGameCtnMediaBlockGhost::IsFromMapClip);
    const float start = run == shown.end() ? 0 : GetRaceStart(**run);
    for (const auto& ghost : ghosts) {
        const auto shows = [&](const CGameCtnMediaBlockGhost* block) { return block->GhostModel.Nod() == ghost.Nod(); };
        if (std::ranges::any_of(shown, shows)) continue;
        const CMwNodRef<CGameCtnMediaTrack> track = CreateGhostTrack(MakeMediaRun(*ghost), start, end);
        if (!track || track->GetEnd() <= 0) continue; // the ghost's run is empty, or ends before the clip begins
        auto& block = static_cast<CGameCtnMediaBlockGhost&>(*track->Blocks[0]);
        // Cuts off what lies before the clip begins. A block that starts at -3 gets an offset of 3
        // and starts at 0, and one that starts at 2 gets an offset of 0 and stays. The offset must
        // be set first, because it is worked out from the old StartTime.
        block.StartOffset = std::max(-block.StartTime, 0.f);
        block.StartTime += block.StartOffset;
        AddTrack(track.Get());
    }
}

std::vector<CGameCtnMediaBlockGhost*> CGameCtnMediaClip::CollectGhostBlocks() const
{
    std::vector<CGameCtnMediaBlockGhost*> ghosts;
    for (CGameCtnMediaBlock* const block : CollectBlocksOfKind(ClassIdOf<CGameCtnMediaBlockGhost>))
        ghosts.push_back(static_cast<CGameCtnMediaBlockGhost*>(block));
    return ghosts;
}

std::vector<CMwNodRef<CGameCtnGhost>> CGameCtnMediaClip::GetGhosts() const
{
    std::vector<CMwNodRef<CGameCtnGhost>> ghosts;
    for (const CGameCtnMediaBlockGhost* const block : CollectGhostBlocks()) {
        // A ghost that several blocks show is returned once, at the place of its first block.
        const CMwNodRef<CGameCtnGhost> ghost = block->IsFromMapClip ? nullptr : block->GetRaceGhost();
        if (ghost && std::ranges::find(ghosts, ghost) == ghosts.end()) ghosts.push_back(ghost);
    }
    return ghosts;
}
