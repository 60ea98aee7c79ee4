#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

#include <span>

class CGameCtnApp;
class CSystemFid;

// What is looked up before a profile is chosen: the pictures and countries that it may name.
CMwRoutine LoadStartUpData(CMwNodRef<CGameCtnApp> app);

// What is looked through once it is chosen, a step in each frame. The wait message tells which.
CMwRoutine InstallPacksAfterProfiles(CMwNodRef<CGameCtnApp> app);
CMwRoutine ScanContent(CMwNodRef<CGameCtnApp> app);

// Files come and go with packs and titles, at any time: then all lists that the player chooses from know it.
void AddContent(CGameCtnApp& app, std::span<CSystemFid* const> files);
void WithdrawContent(CGameCtnApp& app, std::span<CSystemFid* const> files); // others stand in their place now
void DropGoneContent(CGameCtnApp& app); // ScanUserMedia has to follow, once all is there that comes instead
