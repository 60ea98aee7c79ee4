/*
 * Moves, resizes, inserts and cuts the blocks of a clip, and finds or removes their keys.
 * Neighbours are looked up at index - 1 and index + 1, so the functions that take a track need its
 * blocks sorted by time. The functions that can refuse a change do all their checks before they
 * touch the block. Inner keys are stretched before the ends of a block are set, because the
 * stretch reads the old range. BeginNewCamera builds on the rest: it makes room in the first
 * track, then lets InsertBlock place the camera.
 */
#include "game/media_tracker/clip_edits.h"

#include "core/gm/gm_real.h"
#include "core/key_times.h"
#include "game/clips/blocks/ghost.h"
#include "game/clips/cameras/camera_game.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

// Both are in seconds. The gap is needed because InsertBlock refuses a block whose end touches the
// start of the next one.
constexpr float kNewBlockLength = 3, kGap = 0.00001f;

// Blocks of cut scenes.

static bool IsCameraPath(const CGameCtnMediaBlock& block)
{
    return block.IsKindOf(ClassIdOf<CGameCtnMediaBlockCameraPath>);
}

// Moves the keys between the first and the last one in proportion: a key in the middle of the block stays in the
// middle.
static void StretchInnerKeys(CGameCtnMediaBlock& block, float start, float end)
{
    // Reads the old range, so callers must not set the new start or end before this call.
    const float from = block.GetStart(), length = block.GetEnd() - from;
    for (u32 key = 1; key + 1 < block.GetKeyCount(); ++key) {
        // With keys at 0, 2 and 4 and a new start of 1, the middle key has part 0.5 and goes to 1
        // + 3 * 0.5 = 2.5. A block without length would divide by 0, so its inner keys go to the
        // new start. The clamp keeps rounding errors from pushing a key past an end.
        const float part = length > 0 ? (block.GetKeyTime(key) - from) / length : 0;
        block.SetKeyTime(key, std::clamp(start + (end - start) * part, start, end));
    }
}

void MoveBlock(CGameCtnMediaTrack& track, u32 index, float newStart)
{
    CGameCtnMediaBlock& block = *track.Blocks[index];
    block.MoveTo(newStart);
    const float min = index > 0 ? track.Blocks[index - 1]->GetEnd() : -FLT_MAX;
    const float max = index + 1 < track.Blocks.size() ? track.Blocks[index + 1]->GetStart() : FLT_MAX;
    // If the neighbours leave no room at all, min is above max, which std::clamp does not allow.
    // The block then stays where it was moved.
    if (min > max || (block.GetStart() >= min && block.GetEnd() <= max)) return;
    // Clamping cannot swap two keys: those beyond a limit all land on it.
    for (u32 key = 0; key < block.GetKeyCount(); ++key)
        block.SetKeyTime(key, std::clamp(block.GetKeyTime(key), min, max));
    block.SetStart(std::max(block.GetStart(), min));
    block.SetEnd(std::min(block.GetEnd(), max));
}

bool SetBlockStart(CGameCtnMediaTrack& track, u32 index, float time)
{
    if (index >= track.Blocks.size() || !IsRealValid(time)) return false;
    CGameCtnMediaBlock& block = *track.Blocks[index];
    // A start equal to the previous block's end is accepted, so blocks may touch here.
    if (index > 0 && time < track.Blocks[index - 1]->GetEnd()) return false;
    if (time > block.GetEnd()) return false;
    // With more than two keys there are inner ones to respect. Those of a camera path move along
    // in proportion. Those of other blocks stay, so the start may go up to the second key but not
    // past it: keys at 5, 6 and 8 refuse a start of 6.5.
    if (block.GetKeyCount() > 2) {
        if (IsCameraPath(block))
            StretchInnerKeys(block, time, block.GetEnd());
        else if (time > block.GetKeyTime(1))
            return false;
    }
    block.SetStart(time);
    return true;
}

bool SetBlockEnd(CGameCtnMediaTrack& track, u32 index, float time)
{
    if (index >= track.Blocks.size() || !IsRealValid(time)) return false;
    CGameCtnMediaBlock& block = *track.Blocks[index];
    if (index + 1 < track.Blocks.size() && time > track.Blocks[index + 1]->GetStart()) return false;
    if (time < block.GetStart()) return false;
    // The mirror image of SetBlockStart: key keyCount - 2 is the last inner key, which the end
    // must not pass.
    if (const u32 keyCount = block.GetKeyCount(); keyCount > 2) {
        if (IsCameraPath(block))
            StretchInnerKeys(block, block.GetStart(), time);
        else if (time < block.GetKeyTime(keyCount - 2))
            return false;
    }
    block.SetEnd(time);
    return true;
}

// Returns a time just before another. Far from 0, floats are too coarse for kGap, so that the smallest possible gap is
// taken.
static float GetTimeJustBefore(float time)
{
    // At 30000 neighbouring floats are about 0.002 apart, so that the subtraction rounds back to
    // 30000 and nextafter has to step down.
    const float before = time - kGap;
    return before < time ? before : std::nextafter(time, -FLT_MAX);
}

float GetNewBlockEnd(const CGameCtnMediaTrack& track, float start)
{
    const u32 next = track.FindBlockAfter(start);
    const float end = start + kNewBlockLength;
    // For a start of 10, a next block at 20 gives 13, and one at 11 gives 10.99999.
    return next < track.Blocks.size() ? std::min(end, GetTimeJustBefore(track.Blocks[next]->GetStart())) : end;
}

u32 InsertBlock(CGameCtnMediaTrack& track, CGameCtnMediaBlock& block, float start, float end)
{
    if (!IsRealValid(start) || !IsRealValid(end) || !(start <= end)) return track.kNone;
    if (track.FindBlockAt(start) != track.kNone) return track.kNone;
    // If no block follows, this becomes the size of the track, which is the place to append at.
    const u32 next = std::min(track.FindBlockAfter(start), u32(track.Blocks.size()));
    // Unlike SetBlockEnd, this refuses even an end that only touches the next block.
    if (next < track.Blocks.size() && track.Blocks[next]->GetStart() <= end) return track.kNone;
    StretchInnerKeys(block, start, end);
    block.SetStart(start);
    block.SetEnd(end);
    track.InsertBlock(next, block);
    return next;
}

void ShortenBlockToFit(CGameCtnMediaTrack& track, u32 index)
{
    if (index + 1 >= track.Blocks.size()) return;
    CGameCtnMediaBlock& block = *track.Blocks[index];
    const float next = track.Blocks[index + 1]->GetStart();
    // If the next block begins at or before this one, the time before it would lie ahead of this
    // block's start. The block then shrinks to no length at its own start.
    if (block.GetEnd() > next) block.CropToRange(-FLT_MAX, std::max(GetTimeJustBefore(next), block.GetStart()));
}

// Cutting clips and blocks.

static bool IsWithin(const CGameCtnMediaBlock& block, float time)
{
    // Both comparisons are strict, so a cut exactly at an end of the block changes nothing.
    return block.GetStart() < time && time < block.GetEnd();
}

void CutBlockBefore(CGameCtnMediaBlock& block, float time)
{
    if (!IsWithin(block, time)) return;
    // Has to happen before the crop, which moves StartTime. A ghost that starts at 2 with offset 0
    // and is cut at 5 gets offset 3, the point it had reached by then.
    if (auto* const ghost = NodAs<CGameCtnMediaBlockGhost>(&block)) ghost->StartOffset += time - ghost->StartTime;
    block.CropToRange(time, FLT_MAX);
}

void CutBlockAfter(CGameCtnMediaBlock& block, float time)
{
    if (IsWithin(block, time)) block.CropToRange(-FLT_MAX, time);
}

void CutClipBefore(CGameCtnMediaClip& clip, float time)
{
    if (!IsRealValid(time)) return;
    // Adjusts the ghosts first, as cropping alone would let them begin again from their old
    // offset. The shift comes last, because `time` counts on the old time line until then.
    for (CGameCtnMediaBlock* const block : clip.CollectBlocks()) CutBlockBefore(*block, time);
    clip.CropAll(time, FLT_MAX);
    clip.ShiftAll(-time);
}

void CutClipAfter(CGameCtnMediaClip& clip, float time)
{
    if (IsRealValid(time)) clip.CropAll(0, time);
}

bool CanBeginNewCamera(const CGameCtnMediaClip& clip)
{
    const auto isCamera = [](const auto& block) { return block->IsKindOf(ClassIdOf<CGameCtnMediaBlockCameraGame>); };
    // all_of is true for an empty list, hence the check for blocks. BeginNewCamera relies on it
    // when it reads the first block and casts it.
    return !clip.Tracks.empty() && !clip.Tracks[0]->Blocks.empty() &&
           std::ranges::all_of(clip.Tracks[0]->Blocks, isCamera);
}

void BeginNewCamera(CGameCtnMediaClip& clip, float time)
{
    if (!CanBeginNewCamera(clip)) return;
    CGameCtnMediaTrack& track = *clip.Tracks[0];
    const float duration = clip.GetDuration(); // the duration before the next lines, which may shorten the clip
    // Frees `time` itself, because InsertBlock refuses a start that another block covers.
    for (const auto& block : track.Blocks)
        if (IsWithin(*block, time)) block->SetEnd(GetTimeJustBefore(time));
    const u32 next = track.FindBlockAfter(time);
    // The last camera runs to the old end of the clip. If `time` is at or past that end, `end`
    // equals `time` and nothing is inserted.
    const float end =
        next < track.Blocks.size() ? GetTimeJustBefore(track.Blocks[next]->GetStart()) : std::max(duration, time);
    const auto& first = static_cast<const CGameCtnMediaBlockCameraGame&>(*track.Blocks[0]);
    const CMwNodRef<CGameCtnMediaBlockCameraGame> camera = new CGameCtnMediaBlockCameraGame;
    camera->GameCamId = first.GameCamId;
    camera->GhostId = first.GhostId;
    camera->Free = first.Free;
    if (time < end) InsertBlock(track, *camera, time, end);
}

// Keys.

bool HasKeyNear(const CGameCtnMediaBlock& block, float time)
{
    constexpr float kBetweenKeys = 0.05f;
    for (u32 key = 0; key < block.GetKeyCount(); ++key)
        if (std::fabs(block.GetKeyTime(key) - time) < kBetweenKeys) return true;
    return false;
}

bool CanRemoveKey(const CGameCtnMediaBlock& block, u32 key)
{
    const u32 count = block.GetKeyCount();
    // Two keys always remain, as the start and the end of the block.
    if (count <= 2 || key >= count) return false;
    // Removing an outer key shortens the block, which only these kinds allow. Other blocks give up
    // inner keys only.
    const bool mayShrink = IsCameraPath(block) || block.IsKindOf(ClassIdOf<CGameCtnMediaBlockTime>) ||
                           block.IsKindOf(ClassIdOf<CGameCtnMediaBlockCameraCustom>);
    return mayShrink || (key > 0 && key + 1 < count);
}

void RemoveInnerKeys(CGameCtnMediaBlock& block)
{
    // While more than two keys are left, key 1 is an inner one, and the next one moves into its
    // place.
    for (u32 count = block.GetKeyCount(); count > 2; --count) block.RemoveKey(1);
}

// Returns the keys around a time. Before the first key, returns the first key twice. After the last key, returns the
// last key twice.
static SKeySpan FindKeysAround(const CGameCtnMediaBlock& block, float time)
{
    std::vector<float> times;
    for (u32 key = 0; key < block.GetKeyCount(); ++key) times.push_back(block.GetKeyTime(key));
    SKeySpan span;
    FindKeyInterval({ times.data(), sizeof(float), u32(times.size()) }, time, &span);
    return span;
}

u32 GetNextKey(const CGameCtnMediaBlock& block, s32 key, float time)
{
    if (key < 0) return FindKeysAround(block, time).Next;
    return u32(key) + 1 < block.GetKeyCount() ? u32(key) + 1 : 0;
}

u32 GetPreviousKey(const CGameCtnMediaBlock& block, s32 key, float time)
{
    if (key < 0) return FindKeysAround(block, time).Prev;
    // Key 0 wraps to the last key. The max keeps a block without keys from wrapping below 0: the
    // result is then 0.
    return (key > 0 ? u32(key) : std::max(block.GetKeyCount(), 1u)) - 1;
}
