#pragma once

#include "game/application/flow.h"

// Playing and editing on this machine.

// One map after the other, until the player goes back to the menus.
CMwRoutine GameState_LocalLoop(CGameCtnApp& app);

// Null after a message: a map in a pack cannot be edited, nor one with a password that the player does not know.
CMwRoutineOf<CMwNodRef<CGameCtnChallenge>> GameState_LoadChallenge(CGameCtnApp& app,
                                                                   CMwNodRef<CGameCtnChallengeInfo> info);

// Editing, until the player wants to try the map, or to leave it. Null editor: to leave.
CMwRoutineOf<EGameState> GameState_LocalLoopEditor(CGameCtnApp& app);
