#pragma once

#include "core/gm/gm_box.h"
#include "core/nod.h"

class CGameScene;
class GmSurfMesh;

// What a map that is played or edited gives its scene besides the objects. Each call replaces what the last one made.

void BuildWaterGrid(const CGameCtnChallenge& map, CGameScene& scene);

// The outline of the space where nobody may go, which a renderer shows. Null for a map without such a space.
std::shared_ptr<const GmSurfMesh> BuildChallengeOffZone(CGameScene& scene, const CGameCtnChallenge& map,
                                                        CGameResources* resources);

// Fog that belongs to blocks. Neighbours with the same one share a box where that changes no face of it. Without force
// only after blocks with fog have come or gone.
void BuildBlockVisVolumes(CGameScene& scene, const CGameCtnChallenge& map, bool force);
