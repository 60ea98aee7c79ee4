/*
 * Keeps a list of clips and a list of triggers that belong together by index, and finds the clip
 * to start for a cell. Old chunks read the triggers in their own layouts through one shared
 * template, and OnArchiveRead then makes both lists equally long, which the loops over Triggers
 * rely on when they use Clips[i]. When the map is moved, the triggers move too, and so does what
 * the clips show: either with the map, or with the reference cell of the trigger.
 */
#include "game/clips/clip_group.h"

#include "core/chunk_rows.h"
#include "game/map/blocks/block_info_variant.h"
#include "game/map/document/live_nods.h"

#include <algorithm>

static void DoCell(CClassicArchive& archive, GmNat3& cell) { DoFields(archive, cell.x, cell.y, cell.z); }

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaClipGroup) = {
    .ClassId = 0x0307A000,
    .Factory = MwNew<CGameCtnMediaClipGroup>,
    .Members = {
        NODE(Clips, CGameCtnMediaClip, .Access = kRead | kAdd | kRemove, ADD(AppendClip), SUB(RemoveClip)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadClipsAndOldTriggers(archive, [&](SGameCtnMediaClipTrigger& trigger) {
            // This layout holds exactly one cell for each trigger, which becomes the only entry of
            // the list.
            DoCell(archive, trigger.Coords.emplace_back());
        }))},
        {0x001, kReadOnly, RUNS(it.ReadClipsAndOldTriggers(archive, [&](SGameCtnMediaClipTrigger& trigger) {
            archive.DoArray(&trigger.Coords);
            trigger.Coord = {};
        }))},
        {0x002, kReadOnly, RUNS(it.ReadClipsAndOldTriggers(archive, [&](SGameCtnMediaClipTrigger& trigger) {
            archive.DoArray(&trigger.Coords);
            DoCell(archive, trigger.Coord);
            DoFields(archive, trigger.Dir);
        }))},
        {0x003, kSaved, [](Self& it, CClassicArchive& archive) {
            it.ArchiveClips(archive);
            DoList(archive, it.Triggers, 7 * sizeof(u32));
        }},
        {0x004, kSaved | kSkippable, STORES(it.ExcludedClipIndex)},
    },
};
// clang-format on

void CGameCtnMediaClipGroup::ArchiveClips(CClassicArchive& archive)
{
    DoNodListRefusingNulls(archive, Clips, "A clip of a group is missing");
}

template <class F> void CGameCtnMediaClipGroup::ReadClipsAndOldTriggers(CClassicArchive& archive, F readTrigger)
{
    ArchiveClips(archive);
    archive.DoCount(&Triggers, sizeof(u32));
    for (SGameCtnMediaClipTrigger& trigger : Triggers) {
        readTrigger(trigger);
        // The box must be updated whenever the cells change, as TransformTriggers and
        // TakeTriggerCells also do.
        trigger.UpdateBox();
    }
}

void CGameCtnMediaClipGroup::OnArchiveRead()
{
    // A file may hold more or fewer triggers than clips. Surplus ones are dropped, and missing
    // ones are added without cells.
    Triggers.resize(Clips.size());
    if (ExcludedClipIndex >= Clips.size()) ExcludedClipIndex = kNone;
}

u32 CGameCtnMediaClipGroup::AddClip(CGameCtnMediaClip* clip)
{
    if (!clip) return kNone;
    Clips.push_back(clip);
    Triggers.resize(Clips.size());
    return u32(Clips.size()) - 1;
}

void CGameCtnMediaClipGroup::RemoveClip(u32 index)
{
    if (index >= Clips.size()) return;
    Clips.erase(Clips.begin() + index);
    Triggers.erase(Triggers.begin() + index);
    // The clips behind the removed one move down by one. If clip 3 is excluded, removing clip 1
    // makes the index 2, and removing clip 3 itself makes it kNone.
    if (ExcludedClipIndex == index)
        ExcludedClipIndex = kNone;
    else if (ExcludedClipIndex != kNone && ExcludedClipIndex > index)
        --ExcludedClipIndex;
}

bool CGameCtnMediaClipGroup::HasTracks() const
{
    return std::ranges::any_of(Clips, [](const auto& clip) { return !clip->Tracks.empty(); });
}

u32 CGameCtnMediaClipGroup::FindTriggeredClip(const GmNat3& cell) const
{
    u32 anywhere = kNone;
    for (u32 i = 0; i < Triggers.size(); ++i) {
        if (i == ExcludedClipIndex) continue;
        if (Triggers[i].Contains(cell)) return i;
        // The search goes on, because a later trigger may still contain the cell. If only trigger
        // 1 of three has cells, and all clips have tracks, a cell of trigger 1 gives 1 and any
        // other cell gives 2.
        if (Triggers[i].Coords.empty() && !Clips[i]->Tracks.empty()) anywhere = i;
    }
    return anywhere;
}

static GmNat3 PlaceCell(GmNat3 cell, const CGameCtnMediaClipGroup::SPlacement& place)
{
    // Mirroring comes before turning, while x still runs along Size.x. In a box 4 cells wide, x =
    // 0 becomes 3.
    if (place.IsMirrored) cell.x = place.Size.x - 1 - cell.x;
    const GmInt3 turned = RotateUnitOffset({ s32(cell.x), s32(cell.y), s32(cell.z) }, place.Size, place.Dir);
    // A negative offset wraps in the cast, and the sum wraps back: 5 + u32(-2) is 3.
    return { place.Cell.x + u32(turned.x), place.Cell.y + u32(turned.y), place.Cell.z + u32(turned.z) };
}

void CGameCtnMediaClipGroup::TransformTriggers(const SPlacement& place, float squareSize, float squareHeight)
{
    for (u32 i = 0; i < Triggers.size(); ++i) {
        SGameCtnMediaClipTrigger& trigger = Triggers[i];
        for (GmNat3& cell : trigger.Coords) cell = PlaceCell(cell, place);
        trigger.UpdateBox();
        if (!trigger.HasReferenceCell()) continue;
        // The clip is tied to the reference cell of its trigger: what it shows is moved and turned in the same way.
        const auto from = trigger.GetLocation(squareSize, squareHeight);
        // Undoes the old location of the reference cell, so that the positions are relative to it.
        // `from` must be read before Coord and Dir change below.
        Clips[i]->TransformPositions({ from.Position * -1, from.Angles * -1, false });
        trigger.Coord = PlaceCell(trigger.Coord, place);
        // Directions are counted modulo 4: direction 3 turned by 2 gives 1.
        trigger.Dir = (trigger.Dir + place.Dir) % 4;
        const auto to = trigger.GetLocation(squareSize, squareHeight);
        Clips[i]->TransformPositions({ to.Position, to.Angles, true });
    }
}

void CGameCtnMediaClipGroup::MoveWithMap(const GmNat3& cells, float squareSize, float squareHeight)
{
    // Moves what is shown by the clips that are not tied to a reference cell. TransformTriggers moves all triggers, and
    // what the other clips show.
    for (u32 i = 0; i < Triggers.size(); ++i)
        if (!Triggers[i].HasReferenceCell()) Clips[i]->MoveWithMap(cells, squareSize, squareHeight);
    // Size may stay empty, because nothing is mirrored or turned here.
    TransformTriggers({ .Cell = cells, .Size = {} }, squareSize, squareHeight);
}

void CGameCtnMediaClipGroup::CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>& files) const
{
    for (const auto& clip : Clips) clip->CollectFileRefs(files);
}

std::vector<GmNat3> CGameCtnMediaClipGroup::TakeTriggerCells(std::u16string_view clipName)
{
    std::vector<GmNat3> cells;
    const auto clip = std::ranges::find_if(Clips, [=](const auto& each) { return each && each->Name == clipName; });
    const size_t index = size_t(clip - Clips.begin());
    // If no clip has the name, the index equals Clips.size() and the result is empty.
    if (index >= std::min(Clips.size(), Triggers.size())) return cells;
    // Without cells the trigger no longer ties the clip to a place: FindTriggeredClip can now
    // choose it for any cell, if it has tracks.
    cells.swap(Triggers[index].Coords);
    Triggers[index].UpdateBox();
    return cells;
}
