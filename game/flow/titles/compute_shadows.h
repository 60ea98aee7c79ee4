#pragma once

#include "game/application/drova_sphere.h"

// "/computeallshadows": computes the light of the maps of the titles in the titles folder. Each title that has
// such maps gets an archive with it in "LightmapsCopy\". If "UpdaterRoot\" has a list of updates, the archive is
// copied there, and entered in the list.
//
//   /user, /useronly    also the maps of the user, or only those
//   /collections=a,b    only those of these environments
//   /LmQuality=High     how well they are lit
//   /fullcheck          also those that have their light
CMwRoutine ComputeAllChallengeShadowsByTitle(CGameDrovaSphere& app);
