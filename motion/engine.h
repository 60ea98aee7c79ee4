#pragma once

#include "core/engine.h"
#include "motion/motion.h"

class CMotionEngine : public CMwEngine {
public:
    CMotionEngine() : CMwEngine(0x08) {}

    // What animates an object with a track, keys of a way, a light function or a particle effect. Else null.
    static CMwNodRef<CMotion> CreateMotionForNod(SMotionOwner* object, CMwNod& nod);
};
