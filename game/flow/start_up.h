#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

class CGameCtnApp;

// What the player has asked for when he started the program: a server to join, and his team.
void ReadCommandLineOptions(CGameCtnApp& app);

// From the first frame to the main menu: who plays, whether he is online, and what there is to play. On a server nobody
// is asked.
CMwRoutine RunStartUp(CGameCtnApp& app);

// Later: who has stayed offline, or has left his account, is asked whether he wants to sign in. True: he is online.
CMwRoutineOf<bool> SignInFromMenus(CGameCtnApp& app);
// On a server whose line was not there when it was started: it tries for as long as it takes.
CMwRoutine SignInServer(CGameCtnApp& app);
