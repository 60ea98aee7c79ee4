#pragma once

#include "game/application/drova_sphere.h"

// The player makes packs, and may try a title before others have it: then that is loaded. The start page leads back to
// the editor until he leaves it.
CMwRoutine EditPacks(CGameDrovaSphere& app);
