#pragma once

#include "plug/anim/anim_file.h"

// Adds motion capture to `file` as a baked clip. Frames are left out as long as the others follow each other within 120
// ms. The clip has a skeleton "Bvh" of its own, whose reference pose is the first frame. Returns the place of the baked
// clip. RemoveUnused removes the clip unless an SPlugAnimClip uses it.
//
// If the text is broken, the log gets a line, and the clip has the whole frames before the fault. Without any frame,
// nothing is added.
u32 AnimBvhRead(const CSystemFid& fid, CPlugAnimFile& file, CFastStringInt* log);
u32 AnimBvhRead(std::string_view text, CPlugAnimFile& file, CFastStringInt* log);
