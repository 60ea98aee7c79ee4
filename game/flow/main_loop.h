#pragma once

#include "game/application/flow.h"

// One step after the other of the whole game. Each ends in the main menu, whatever goes wrong in it.

using EMenuNext = CGameFlow::EMenuNext;

// Carries out what the player has chosen in the menus.
CMwRoutineOf<EMenuNext> RunMenuResult(CGameCtnApp& app, EMenuResult result); // game/flow/menu_results.cpp

CMwRoutine QuitGame(CGameCtnApp& app); // never comes back

// What goes wrong in a branch ends that alone. The log says what follows.
CMwRoutine RunBranch(CMwRoutine branch, const char* next = "Back to the main menu");

// A message that only informs.
CMwRoutine Tell(CGameCtnApp& app, std::u16string_view text, std::u16string_view argument = {});

CMwRoutine PlayLocally(CGameCtnApp& app);
