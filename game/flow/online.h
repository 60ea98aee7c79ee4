#pragma once

#include "core/commands/routine.h"
#include "core/text/text.h"

class CGameCtnApp;

// The way back, from a title and from the Internet. What the player has done goes along first: so he finds it wherever
// he plays next. What does not arrive goes with the next upload.
CMwRoutine DisconnectFromTitle(CGameCtnApp& app, CFastString title, u32 updateMode); // empty: the profile alone
CMwRoutine DisconnectFromInternet(CGameCtnApp& app);
