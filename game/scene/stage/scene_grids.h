#pragma once

#include "core/gm/gm_box.h"
#include "core/nod.h"

class CGameScene;
class GmSurfMesh;

// Functions that build a map's water, fog and off zone (where players may not go) in its scene. Each function replaces
// what its last call has built.

void BuildWaterGrid(const CGameCtnChallenge& map, CGameScene& scene);

// Returns the outline of the space where players may not go, and gives it to the renderer. Returns null if the map has
// no such space, or if this space is divided too finely.
std::shared_ptr<const GmSurfMesh> BuildChallengeOffZone(CGameScene& scene, const CGameCtnChallenge& map,
                                                        CGameResources* resources);

// Builds the fog that belongs to blocks. Neighbours with the same fog share a box if this changes none of the fog's
// faces. Without `evenIfFogIsUnchanged`, the fog is only built after blocks with fog have come or gone.
void BuildBlockVisVolumes(CGameScene& scene, const CGameCtnChallenge& map, bool evenIfFogIsUnchanged);
