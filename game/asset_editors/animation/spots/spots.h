#pragma once

#include "plug/anim/anim_file.h"

// A spot is a place where a character does something with an object. It has three clips: for the way there, the stay
// and the way back. A spot with a single clip uses the first one for all of this.

inline bool IsSingleClip(const SPlugAnimPhasedClip& spot) { return spot.Value == 1; }
inline u32 GetPhaseCount(const SPlugAnimPhasedClip& spot) { return IsSingleClip(spot) ? 1 : spot.kPhaseCount; }
SPlugAnimEditionClip* FindPhaseClip(CPlugAnimFile& file, u32 spot, u32 phase); // null if the phase has no clip to edit

void SetSingleClip(CPlugAnimFile& file, u32 spot, bool isSingle); // with `isSingle`, empties the second and third clip
void ConcatPhases(CPlugAnimFile& file, u32 spot); // appends the later clips to the first, which is then the only one
void RemoveSpot(CPlugAnimFile& file, u32 spot);   // also removes the clips of the spot

// Makes a phase begin with the pose in which the phase before ends. The way to the spot begins, and the way back ends,
// with the idle pose from `idlePoseSource`.
void CopyEndPoseOfFormerPhase(CPlugAnimFile& file, u32 spot, u32 phase, const CPlugAnimFile* idlePoseSource);
