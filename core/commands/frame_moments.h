#pragma once

#include "platform/types.h"

// The command buffers, named by what happens in them. Buffers below 128 run in the order of the numbers, once a frame.
enum EMwMoment : u32 {
    kMomentHousekeeping = 1, // notes which file operations have ended; measures memory and network speed
    kMomentReceive = 2,      // what other computers sent
    kMomentClockJumps = 3,
    kMomentInput = 5,
    kMomentInputRouting = 15, // passes input on to menus and dialogs, and follows clicked links
    // a networked game: votes, bills (payments between accounts), and what server and players send about themselves
    kMomentSession = 16,
    kMomentMotionClocks = 18,
    kMomentFunctions = 19,
    kMomentMovement = 20,
    kMomentHover = 21, // tells controls that have the focus whether the pointer is on them
    kMomentMainLoop = 22,
    kMomentUpdate = 23, // updates the time of day in the game, what is under the pointer, dialogs, downloads and more
    kMomentSend = 24,
    kMomentContainers = 25, // updates the values that containers of controls show, and how puffs of wind are displayed
    kMomentControls = 26,
    kMomentTrees = 27, // animates models and their shaders, and runs the effects of controls
    kMomentObjects = 28,
    // moves floating objects; also puts the time of the day, by the computer's clock, into FuncInputValues
    kMomentFloating = 29,
    kMomentLinks = 31, // updates the links between objects, and the layouts of controls
    kMomentScenes = 32,
    kMomentCameras = 33,
    kMomentAfterCameras = 35,
    kMomentSounds = 36,
    kMomentDeferredStop = 37,
    kMomentFrameEnd = 38,
    // In each step of the simulation, which runs before all the moments above:
    kMomentPhysicsDayClock = 128,
    kMomentMeteo = 130,
    kMomentPhysicsMotion = 131,
    kMomentRecording = 133, // records ghosts; usually runs only every 100 ms
};
