#pragma once

#include "platform/types.h"

class CGameCtnApp;
class CGameCtnChallenge;
class CGameScene;
class CSceneMgrTrafficPhy;

// The traffic of a map in its scene, for the editor's preview and for games. The scene knows the lanes from
// SetupTrafficPreview to TeardownTrafficPreview. After StartTraffic, each step of the scene's physics moves the cars
// along the lanes: in the editor, StepTrafficPreview makes these steps.

bool SetupTrafficPreview(CGameScene& scene, const CGameCtnChallenge& map); // false: nothing can drive in the scene
void TeardownTrafficPreview(CGameScene& scene, CGameCtnApp& app);

// to be called when the lanes of the map have changed: shapes the shown lanes anew, and removes the cars
void ShapeLanes(CGameScene& scene);
void StartTraffic(CGameScene& scene, CGameCtnApp& app); // starts the cars on the lanes and the ground as they are now
void StopTraffic(CGameScene& scene);
void StepTrafficPreview(u32 timeMs, float period, CGameScene& scene);

// Creates the map's vehicle as the model for all cars of the traffic, if there is none yet.
void EnsureTrafficCar(CGameScene& scene, CGameCtnApp& app, CSceneMgrTrafficPhy& traffic);
void ReleaseTrafficCar(CGameCtnApp& app, CSceneMgrTrafficPhy& traffic);

CSceneMgrTrafficPhy* GetTraffic(const CGameScene& scene); // null while no traffic is set up
