#pragma once

#include "platform/types.h"

// The command buffers by what happens in them. Their numbers are the order within a frame.
enum EMwMoment : u32 {
    kMomentHousekeeping = 1, // finished reads and writes, memory, network rates
    kMomentReceive = 2,      // what other computers sent
    kMomentClockJumps = 3,
    kMomentInput = 5,
    kMomentInputRouting = 15, // to links, menus and dialogs
    kMomentSession = 16,      // what the players of a networked game tell each other about themselves
    kMomentTimeBase = 18,
    kMomentFunctions = 19,
    kMomentMovement = 20,
    kMomentHover = 21, // the control under the pointer
    kMomentMainLoop = 22,
    kMomentUpdate = 23, // the day's clock, movers, pointer picking, dialogs and whatever else changes by itself
    kMomentSend = 24,
    kMomentContainers = 25, // the values that they show; puffs of wind
    kMomentControls = 26,
    kMomentTrees = 27, // and the effects of controls
    kMomentObjects = 28,
    kMomentFloating = 29, // and the local time of the day
    kMomentLinks = 31,    // and layouts
    kMomentScenes = 32,
    kMomentCameras = 33,
    kMomentAfterCameras = 35,
    kMomentSounds = 36,
    kMomentDeferredStop = 37,
    kMomentPicking = 38,
    // In each step of the simulation, which runs before all the moments above:
    kMomentPhysicsDayClock = 128,
    kMomentMeteo = 130,
    kMomentPhysicsPlayers = 131,
};
