#pragma once

#include "game/application/drova_sphere.h"

// "/computeallshadows": computes the light of the maps of the titles in the titles folder. Each title that has such
// maps gets an archive with their light maps in "LightmapsCopy\". If "UpdaterRoot\" has a list of updates, the archive
// is copied to this folder, and entered in the list. The files of the maps themselves get small light maps.
//
//   /user, /useronly    also the user's maps, or only the user's maps
//   /collections=a,b    only the maps of these environments
//   /LmQuality=High     the quality of the light maps
//   /fullcheck          also the maps that have a light map already
//   /thumbnail          also takes new pictures of the maps
CMwRoutine ComputeAllChallengeShadowsByTitle(CGameDrovaSphere& app);
