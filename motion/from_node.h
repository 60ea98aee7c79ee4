#pragma once

#include "motion/motion.h"

// Returns the motion that `nod` stands for: `nod` itself if it is a motion; a player for a track, for keys that move an
// object or for the function of a light; an emitter for a model of particles. Returns null for other nodes.
CMwNodRef<CMotion> CreateMotionFromNode(SMotionSceneObject* owner, CMwNod* nod);
