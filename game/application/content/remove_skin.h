#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

class CGameCtnApp;
class CGameCtnArticle;

// Removes a skin and its file. With `isSilent`, the player is asked nothing, and is not told why a skin stays.
CMwRoutine RemoveSkin(CGameCtnApp& app, CMwNodRef<CGameCtnArticle> article, u32 index, bool isSilent);
// Starts RemoveSkin in the background, unless an earlier start still runs.
void LaunchRemoveSkin(CGameCtnApp& app, CMwNodRef<CGameCtnArticle> article, u32 index, bool isSilent);
