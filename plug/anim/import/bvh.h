#pragma once

#include "plug/anim/anim_file.h"

// Motion capture becomes a baked clip of the file, thinned out to a frame in about 120 ms, with a skeleton "Bvh" of its
// own that rests in the first frame. Answers the clip's place: RemoveUnused drops it unless a clip comes to play it.
//
// A broken text gives a line in the log and the whole frames that came before; without any, nothing is added.
u32 AnimBvhRead(const CSystemFid& fid, CPlugAnimFile& file, CFastStringInt* log);
u32 AnimBvhRead(std::string_view text, CPlugAnimFile& file, CFastStringInt* log);
