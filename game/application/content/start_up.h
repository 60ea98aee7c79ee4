#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

class CGameCtnApp;

// What is looked up before a profile is chosen: the pictures and countries that it may name.
CMwRoutine LoadStartUpData(CMwNodRef<CGameCtnApp> app);
