#pragma once

#include "motion/motion.h"

// Returns `nod` itself if it is a motion, a player if it is a track, keys that move an object or the function of a
// light, and an emitter if it is a model of particles. Returns null for other nodes.
CMwNodRef<CMotion> CreateMotionFromNode(SMotionOwner* owner, CMwNod* nod);
