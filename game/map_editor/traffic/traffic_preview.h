#pragma once

#include "platform/types.h"

class CGameCtnApp;
class CGameCtnChallenge;
class CGameScene;
class CSceneMgrTrafficPhy;

// The traffic of a map in the scene of its editor. From the set-up to the tear-down the lanes are known to the scene;
// cars drive along them once the traffic is started, as far as it is stepped.

bool SetupTrafficPreview(CGameScene& scene, const CGameCtnChallenge& map); // false: nothing can drive in the scene
void TeardownTrafficPreview(CGameScene& scene, CGameCtnApp& app);

void ShapeLanes(CGameScene& scene);                     // as they are now, for those who show them
void StartTraffic(CGameScene& scene, CGameCtnApp& app); // on that ground
void StopTraffic(CGameScene& scene);
void StepTrafficPreview(u32 timeMs, float period, CGameScene& scene);

// The car that all others are like: that of the map.
void EnsureTrafficCar(CGameScene& scene, CGameCtnApp& app, CSceneMgrTrafficPhy& traffic);
void ReleaseTrafficCar(CGameCtnApp& app, CSceneMgrTrafficPhy& traffic);

CSceneMgrTrafficPhy* GetTraffic(const CGameScene& scene); // null before the set-up
