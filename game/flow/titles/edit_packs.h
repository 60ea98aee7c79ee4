#pragma once

#include "game/application/drova_sphere.h"

// Opens the editor of packs. The player may try a title before others have it: then this title is loaded, and the start
// page leads back to the editor until the player leaves the editor.
CMwRoutine EditPacks(CGameDrovaSphere& app);
