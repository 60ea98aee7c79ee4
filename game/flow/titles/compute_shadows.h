#pragma once

#include "game/application/drova_sphere.h"

// "/computeallshadows": for a machine that nobody sits before. The maps of all titles get their light, and each title
// an archive with it, which the updater's list offers to others. That lies in "LightmapsCopy\".
//
//   /user, /useronly    also the maps of the user, or only those
//   /collections=a,b    only those of these environments
//   /LmQuality=High     how well they are lit
//   /fullcheck          also those that have their light
CMwRoutine ComputeAllChallengeShadowsByTitle(CGameDrovaSphere& app);
