#pragma once

#include "plug/anim/skel.h"

// Which names an artist's rig uses for the standard joints.
enum class EStdJointNaming { Biped = 1, Humanoid = 2 };

// Creates the standard humanoid in the shape of a rig, so that all characters can play the same clips. The humanoid has
// the standard names, order and axes, a set-up, and the table by which the rig drives it. Returns null if the rig is
// empty, if it has a joint that is not a standard one, or if the standard parent of one of its joints is missing. In
// the last two cases `error` is replaced by the reason.
CMwNodRef<CPlugSkel> ConvertToStdSkel(const CPlugSkel& source, EStdJointNaming naming, CFastString* error);
