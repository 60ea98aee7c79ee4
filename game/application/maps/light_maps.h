#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "hms/lightmap/quality.h"

#include <optional>

class CGameCtnApp;
struct SGameCtnIdentifier;

// Whether maps with that decoration can share what was computed for them. Its file tells; an unknown one may.
bool IsMapLightMapUsable(const SGameCtnIdentifier& decoration);

// The light map of the map's decoration, if it is loaded, knows from now on where the map's results are kept.
CMwNodRef<CHmsLightMap> AttachLightMapCache(const CGameCtnApp& app, CGameCtnChallenge& map);
// The same, but null unless a renderer can show it.
CMwNodRef<CHmsLightMap> PrepareChallengeLightMap(const CGameCtnApp& app, CGameCtnChallenge& map);

struct SLightMapRequest {
    std::optional<EHmsLightMapQuality> Quality = {}; // none: as the player has chosen
    bool AcceptsSmallCache = true;                   // what came with the map's file will do
    bool ChecksSolids = false;                       // results older than one of them will not
    bool MayCompute = true;                          // else only what is stored is shown
    bool KeepsBounces = false;                       // for whoever looks into them
};
// Lights the scene of the map. The player sees how far it is, and may cancel: then there are no shadows.
CMwRoutine HmsLightMapCompute(CGameCtnApp& app, CMwNodRef<CGameScene> scene, CMwNodRef<CGameCtnChallenge> map,
                              SLightMapRequest request);
CMwRoutine HmsLightMapComputeCurrent(CGameCtnApp& app, SLightMapRequest request = {});
