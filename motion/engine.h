/*
 * Defines the engine of the motions, which registers under number 0x08.
 */
#pragma once

#include "core/engine.h"

class CMotionEngine : public CMwEngine {
public:
    CMotionEngine() : CMwEngine(0x08) {}
};
