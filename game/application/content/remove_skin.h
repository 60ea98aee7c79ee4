#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

class CGameCtnApp;
class CGameCtnArticle;

// Removes a skin and its file. With `isSilent`, the player is asked nothing, and is not told why a skin stays.
CMwRoutine RemoveSkin(CGameCtnApp& app, CMwNodRef<CGameCtnArticle> article, u32 index, bool isSilent);
// Starts RemoveSkin, but does nothing while another skin is being removed.
void LaunchRemoveSkin(CGameCtnApp& app, CMwNodRef<CGameCtnArticle> article, u32 index, bool isSilent);
