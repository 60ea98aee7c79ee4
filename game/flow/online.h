#pragma once

#include "core/commands/routine.h"
#include "core/text/text.h"

class CGameCtnApp;

// Send what the player has done, so that it is there wherever the player plays next. What does not arrive goes with the
// next upload. DisconnectFromInternet also signs out.
CMwRoutine DisconnectFromTitle(CGameCtnApp& app, CFastString title, u32 updateMode); // empty title: only the profile
CMwRoutine DisconnectFromInternet(CGameCtnApp& app);
