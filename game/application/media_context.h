#pragma once

#include "core/nod.h"

class CGameCtnApp;
class CGameCtnMediaContext;
class CGameCtnZizuzUzevedaContext;

// What the application gives to clips that play in its scene, or in another one.
CMwNodRef<CGameCtnMediaContext> CreateMediaContext(CGameCtnApp& app, CGameScene* scene = nullptr,
                                                   CGameCamera* camera = nullptr);

// A copy of the clip, again and again, for playing one changes it. It is the application's ClipViewer, which ends with
// the map at the latest. Without a clip the scene is seen as it stands.
void PlayClipInScene(CGameCtnApp& app, const CMwNodRef<CGameCtnMediaClip>& clip);

// For the editor of the current map's cut scenes.
CMwNodRef<CGameCtnZizuzUzevedaContext> CreateZizuzUzevedaContext(CGameCtnApp& app);
// What may be inserted into a clip of that kind. Only the first track of those that a player starts changes the time.
std::vector<u32> ListMediaBlockClassIds(u32 clipKind, u32 track);
