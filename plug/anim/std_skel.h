#pragma once

#include "plug/anim/skel.h"

// Which of their names the standard joints bear in an artist's rig.
enum class EStdJointNaming { Biped = 1, Humanoid = 2 };

// The standard humanoid in the shape of a rig, so that all characters can play the same clips: with the standard
// names, order and axes, a set-up, and the table by which the rig drives it. Null for a rig with other joints or
// with gaps; the reason then replaces the error.
CMwNodRef<CPlugSkel> ConvertToStdSkel(const CPlugSkel& source, EStdJointNaming naming, CFastString* error);
