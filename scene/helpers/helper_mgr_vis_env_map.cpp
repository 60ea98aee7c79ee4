/*
 * Draws three axes at each probe position of the environment map manager in the default zone of
 * the scene. CanShow has to be true before Draw is called, because Draw follows the pointers to
 * the zone and its manager without testing them.
 */
#include "hms/mgr_vis_env_map.h"
#include "hms/zone.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "scene/helpers/scene_helpers.h"
#include "scene/scene.h"

// Shows the places from which a renderer takes its environment maps.
class CSceneHelperMgrVisEnvMap : public CSceneHelperMgr {
    MW_CLASS(CSceneHelperMgrVisEnvMap, CSceneHelperMgr)

    bool CanShow(const CScene& scene) const override
    {
        const CHmsZone* const zone = scene.GetDefaultZone();
        return zone && zone->MgrVisEnvMap;
    }
    void Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene) override;

private:
    bool ShowProbes = true;
};

MW_CLASS_TABLE(CSceneHelperMgrVisEnvMap) = {
    .ClassId = 0x0A08A000,
    .Factory = MwNew<CSceneHelperMgrVisEnvMap>,
    .Members = { FIELD(ShowProbes) },
};

void CSceneHelperMgrVisEnvMap::Draw(CScene& scene, const SSceneHelperDrawSet&, const SSceneHelperDrawSet& inScene)
{
    if (!ShowProbes) return;
    // The axes have no rotation of their own, so they show the directions of the world.
    for (const GmVec3& position : scene.GetDefaultZone()->MgrVisEnvMap->ProbePositions)
        inScene.Lines0->AddAxes({ {}, position }, 1);
}
