#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

class CGameCtnApp;
class CGameCtnArticle;

// Deletes its file. Without questions nobody is told why it stays, either.
CMwRoutine RemoveSkin(CGameCtnApp& app, CMwNodRef<CGameCtnArticle> article, u32 index, bool isQuiet);
void LaunchRemoveSkin(CGameCtnApp& app, CMwNodRef<CGameCtnArticle> article, u32 index, bool isQuiet); // one at a time
