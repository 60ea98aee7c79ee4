#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

class CGameCtnApp;

// Reads what the player asks for on the command line: a server to join, a link or a file to open, and a team.
void ReadJoinAndOpenOptions(CGameCtnApp& app);

// Leads from the first frame to the main menu: finds out who plays, goes online, and loads the content. Asks no
// questions on a server.
CMwRoutine RunStartUp(CGameCtnApp& app);

// Asks a player who has stayed offline, or has left the account, whether to sign in. Returns true if the player is
// online.
CMwRoutineOf<bool> SignInFromMenus(CGameCtnApp& app);
// Tries now and then to sign in a server that has an account, but is not online. Never returns.
CMwRoutine KeepServerSignedIn(CGameCtnApp& app);
