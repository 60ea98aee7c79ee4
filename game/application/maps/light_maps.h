#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "hms/lightmap/quality.h"

#include <optional>

class CGameCtnApp;
struct SGameCtnIdentifier;

// Returns whether stored light maps can be used for maps with this decoration, as the decoration's file tells. For an
// unknown decoration, it returns true.
bool IsMapLightMapUsable(const SGameCtnIdentifier& decoration);

// Tells the light map of the map's decoration where the computed light of this map is stored. Returns this light map,
// or null if it is not loaded.
CMwNodRef<CHmsLightMap> AttachLightMapCache(const CGameCtnApp& app, CGameCtnChallenge& map);
// Does the same as AttachLightMapCache, but returns null unless a renderer can show the light map.
CMwNodRef<CHmsLightMap> PrepareChallengeLightMap(const CGameCtnApp& app, CGameCtnChallenge& map);

struct SLightMapRequest {
    std::optional<EHmsLightMapQuality> Quality = {}; // none: the quality that the player has chosen
    bool AcceptsSmallCache = true;                   // also accepts the small light map that the map's file holds
    bool ChecksSolids = false;                       // ignores stored light that is older than the newest of the solids
    bool MayCompute = true;                          // false: only stored results are shown
    bool KeepsBounces = false;                       // also stores the light after each bounce, to be looked at
};
// Lights the scene of the map. The player sees the progress and may cancel. The map then has no shadows, unless there
// is an earlier result.
CMwRoutine HmsLightMapCompute(CGameCtnApp& app, CMwNodRef<CGameScene> scene, CMwNodRef<CGameCtnChallenge> map,
                              SLightMapRequest request);
CMwRoutine HmsLightMapComputeCurrent(CGameCtnApp& app, SLightMapRequest request = {});
