#pragma once

#include "game/application/flow.h"

// Playing and editing on this machine.

// Plays or edits one map after the other, until the player leaves or no map follows.
CMwRoutine GameState_LocalLoop(CGameCtnApp& app);

// Loads a map. Returns null if loading fails. Also returns null if the map is to be edited, but lies in a pack, or has
// a password that the player does not know.
CMwRoutineOf<CMwNodRef<CGameCtnChallenge>> GameState_LoadChallenge(CGameCtnApp& app,
                                                                   CMwNodRef<CGameCtnChallengeInfo> info);

// Runs the map editor until the player wants to try the map or to leave it, and returns the state that follows.
CMwRoutineOf<EGameState> GameState_LocalLoopEditor(CGameCtnApp& app);
