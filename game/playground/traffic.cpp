/*
 * Sets up traffic for a map that has lanes, holds the cars still until Start, and removes them
 * with the object. Without a scene or lanes, nothing is set up. The object keeps a reference to
 * the application, which must outlive it.
 */
#include "game/playground/traffic.h"

#include "game/application/ctn_app.h"
#include "game/map/document/challenge.h"
#include "game/map_editor/traffic/traffic_preview.h"
#include "game/scene/game_scene.h"
#include "scene/vehicles/traffic/mgr_traffic_phy.h"

static void SetDriving(const CGameCtnApp& app, bool isDriving)
{
    const CSceneMgrTrafficPhy* const traffic = app.GameScene ? GetTraffic(*app.GameScene) : nullptr;
    if (!traffic) return;
    for (const auto& car : traffic->GetElements()) car->FollowsLane = isDriving;
}

CPlaygroundTraffic::CPlaygroundTraffic(CGameCtnApp& app) : m_App(app)
{
    const CGameCtnChallenge* const map = app.GetChallenge();
    const bool hasLanes = map && map->Traffic.Graph && !map->Traffic.Graph->Splines.empty();
    if (!hasLanes || !app.GameScene || !SetupTrafficPreview(*app.GameScene, *map)) return;
    StartTraffic(*app.GameScene, app);
    // SetDriving reaches only the cars that exist when it runs, so it has to follow StartTraffic.
    SetDriving(app, false);
}

CPlaygroundTraffic::~CPlaygroundTraffic()
{
    // Runs even if the constructor returned early, as long as there is a scene.
    if (m_App.GameScene) TeardownTrafficPreview(*m_App.GameScene, m_App);
}

void CPlaygroundTraffic::Start() { SetDriving(m_App, true); }
