#pragma once

#include "game/application/flow.h"

// Steps of the game's main loop, and functions that these steps share.

using EMenuNext = CGameFlow::EMenuNext;

// Carries out those choices in the menus that CGameFlow::UpdateGame_ExecMenuResult does not handle.
CMwRoutineOf<EMenuNext> RunMenuResult(CGameCtnApp& app, EMenuResult result); // defined in game/flow/menu_results.cpp

CMwRoutine QuitGame(CGameCtnApp& app); // never returns

// Runs `branch`. An exception ends this branch only. The exception is logged behind the text `logPrefix`, which says
// how the program goes on.
CMwRoutine RunGuarded(CMwRoutine branch, const char* logPrefix = "Back to the main menu");

// Shows a message until the player closes it. A dedicated server logs it instead.
CMwRoutine Tell(CGameCtnApp& app, std::u16string_view text, std::u16string_view argument = {});

CMwRoutine PlayOrEditLocally(CGameCtnApp& app);
