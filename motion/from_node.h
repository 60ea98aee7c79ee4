#pragma once

#include "motion/motion.h"

// The motion itself, or a player for a track, for keys that move an object or for the function of a light, or what
// emits particles of a model. Null for other nodes.
CMwNodRef<CMotion> CreateMotionFromNode(SMotionOwner* owner, CMwNod* nod);
