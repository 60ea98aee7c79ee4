#pragma once

#include "plug/anim/anim_file.h"

// Where a character does something with an object is a spot of it: three clips, for the way there, the stay and the way
// back, or only the first of them.

inline bool IsSingleClip(const SPlugAnimPhasedClip& spot) { return spot.Value == 1; }
inline u32 GetPhaseCount(const SPlugAnimPhasedClip& spot) { return IsSingleClip(spot) ? 1 : spot.kPhaseCount; }
SPlugAnimEditionClip* FindPhaseClip(CPlugAnimFile& file, u32 spot, u32 phase); // null where there is none to edit

void SetSingleClip(CPlugAnimFile& file, u32 spot, bool isSingle); // which empties the other two
void ConcatPhases(CPlugAnimFile& file, u32 spot);                 // into the first, which is the only one then
void RemoveSpot(CPlugAnimFile& file, u32 spot);                   // with its clips

// Lets a phase begin as the one before ends; the first begins, and the last ends, with what the character does when
// nobody asks anything of it.
void JoinPhase(CPlugAnimFile& file, u32 spot, u32 phase, const CPlugAnimFile* character);
