#pragma once

#include "game/clips/clip.h"

// Changes of a clip as its editor makes them. Blocks of a track stay in the order of time and never overlap, and the
// keys of a block never pass each other: what would break that is refused, and changes nothing.

void MoveBlock(CGameCtnMediaTrack& track, u32 block, float time); // where it fits: no rounding makes it overlap
bool SetBlockStart(CGameCtnMediaTrack& track, u32 block, float time);
bool SetBlockEnd(CGameCtnMediaTrack& track, u32 block, float time);
// Where a new block ends that begins there: after some seconds, or just before the next one.
float GetNewBlockEnd(const CGameCtnMediaTrack& track, float start);
// Stretches the block to that range. Its place in the track, or kNone.
u32 InsertBlock(CGameCtnMediaTrack& track, CGameCtnMediaBlock& block, float start, float end);
void ShortenBlockToFit(CGameCtnMediaTrack& track, u32 block); // after it has grown by itself

// What the user sees after a cut is what he has seen there before.
void CutBlockBefore(CGameCtnMediaBlock& block, float time);
void CutBlockAfter(CGameCtnMediaBlock& block, float time);
void CutClipBefore(CGameCtnMediaClip& clip, float time); // which is its start then
void CutClipAfter(CGameCtnMediaClip& clip, float time);
bool CanCutToCamera(const CGameCtnMediaClip& clip);    // its first track shows cameras of the game
void CutToCamera(CGameCtnMediaClip& clip, float time); // anew in that track

bool HasKeyNear(const CGameCtnMediaBlock& block, float time); // so near that no other one fits there
bool CanRemoveKey(const CGameCtnMediaBlock& block, u32 key);
void RemoveInnerKeys(CGameCtnMediaBlock& block); // two remain
// From a key, or from a time without any: round and round.
u32 GetNextKey(const CGameCtnMediaBlock& block, s32 key, float time);
u32 GetPreviousKey(const CGameCtnMediaBlock& block, s32 key, float time);
