#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"

class CGameCtnApp;
class CGameCtnArticle;

// Deletes its file, if the player agrees.
CMwRoutine RemoveSkin(CGameCtnApp& app, CMwNodRef<CGameCtnArticle> article, u32 index);
