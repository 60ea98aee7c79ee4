#pragma once

#include "game/clips/clip.h"

// Changes of a clip as its editor makes them. Blocks of a track must stay in the order of time and not overlap, and the
// keys of a block must not pass each other. SetBlockStart, SetBlockEnd and InsertBlock refuse changes that would break
// these rules, and then change nothing.

// Moves a block, so that it begins at `newStart`, where it has to fit between its neighbours: what overlaps them by
// a rounding error is cut off.
void MoveBlock(CGameCtnMediaTrack& track, u32 block, float newStart);
bool SetBlockStart(CGameCtnMediaTrack& track, u32 block, float time);
bool SetBlockEnd(CGameCtnMediaTrack& track, u32 block, float time);
// Returns the end for a new block that begins at `start`: 3 s later, or just before the next block if that is earlier.
float GetNewBlockEnd(const CGameCtnMediaTrack& track, float start);
// Stretches `block` to the time from `start` to `end`, and inserts it. Returns its place in the track, or kNone if it
// does not fit.
u32 InsertBlock(CGameCtnMediaTrack& track, CGameCtnMediaBlock& block, float start, float end);
void ShortenBlockToFit(CGameCtnMediaTrack& track, u32 block); // shortens the block if it reaches into the next one

// Functions that cut a part off. CutBlockBefore and CutClipBefore let ghosts go on from where they are at `time`.
void CutBlockBefore(CGameCtnMediaBlock& block, float time);
void CutBlockAfter(CGameCtnMediaBlock& block, float time);
void CutClipBefore(CGameCtnMediaClip& clip, float time); // moves the rest of the clip, so that `time` becomes 0
void CutClipAfter(CGameCtnMediaClip& clip, float time);
// whether the clip's first track has blocks, and all of them are game cameras
bool CanBeginNewCamera(const CGameCtnMediaClip& clip);
void BeginNewCamera(CGameCtnMediaClip& clip, float time); // begins a new camera at `time`, in the first track

bool HasKeyNear(const CGameCtnMediaBlock& block, float time); // whether a key is too near to `time` for a new key
bool CanRemoveKey(const CGameCtnMediaBlock& block, u32 key);
void RemoveInnerKeys(CGameCtnMediaBlock& block); // removes all keys but the first and the last one
// GetNextKey returns the key after `key`, and GetPreviousKey the key before it. After the last key comes the first one.
// If `key` is negative, both functions return the nearest key after or before `time`, or the outermost key if there is
// none.
u32 GetNextKey(const CGameCtnMediaBlock& block, s32 key, float time);
u32 GetPreviousKey(const CGameCtnMediaBlock& block, s32 key, float time);
