#pragma once

#include "platform/types.h"

// The command buffers in which motions work. Their numbers are the order within a frame.
enum EMotionBuffer : u32 {
    kBufferTimeBase = 18,
    kBufferFunctions = 19,
    kBufferMovement = 20,
    kBufferDayClock = 23,
    kBufferPuffDisplay = 25,
    kBufferTrees = 27,
    kBufferFloating = 29,
    kBufferDeferredStop = 37,
    // In each step of the simulation, before all of those:
    kBufferPhysicsDayClock = 128,
    kBufferMeteo = 130,
    kBufferPhysicsPlayers = 131,
};

enum class EMotionClock : u32 { Physics, Game, Computer };
u32 GetMotionTime(EMotionClock clock); // in ms; 0 while no engine runs

u32 TruncateToMs(float ms); // the nearest that fits; 0 for what is no number
