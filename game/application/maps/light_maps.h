#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "hms/lightmap/quality.h"

#include <optional>

class CGameCtnApp;
struct SGameCtnIdentifier;

// Returns false if the decoration has no light map, or one for HDR, as its file tells. Returns true for an unknown
// decoration.
bool IsMapLightMapUsable(const SGameCtnIdentifier& decoration);

// Tells the light map where the computed light of `map` is stored. The light map belongs to the map's decoration, which
// other maps can have, too. Returns the light map, or null if it is not loaded.
CMwNodRef<CHmsLightMap> SetLightMapCacheLocation(const CGameCtnApp& app, CGameCtnChallenge& map);
// Does the same as SetLightMapCacheLocation, but returns null unless a renderer can compute the light map.
CMwNodRef<CHmsLightMap> PrepareChallengeLightMap(const CGameCtnApp& app, CGameCtnChallenge& map);

struct SLightMapRequest {
    std::optional<EHmsLightMapQuality> Quality = {}; // none: the quality that the player has chosen
    bool AcceptsSmallCache = true;                   // also accepts the small light map that the map's file holds
    bool ChecksSolidTimes = false;                   // ignores stored light if one of the models is newer
    bool MayCompute = true;                          // false: only stored results are shown
    bool SavesEachBounce = false;                    // also stores the light after each bounce, to be looked at
};
// Lights the scene of the map. The player sees the progress and may cancel. The map then gets an earlier result, or
// else light of the lowest quality.
CMwRoutine HmsLightMapCompute(CGameCtnApp& app, CMwNodRef<CGameScene> scene, CMwNodRef<CGameCtnChallenge> map,
                              SLightMapRequest request);
CMwRoutine HmsLightMapComputeCurrent(CGameCtnApp& app, SLightMapRequest request = {});
