#pragma once

#include "core/nod.h"

class CGameCtnApp;
class CGameCtnMediaContext;
class CGameCtnZizuzUzevedaContext;

// Creates what a clip needs to play in `scene`, or in the application's own scene.
CMwNodRef<CGameCtnMediaContext> CreateMediaContext(CGameCtnApp& app, CGameScene* scene = nullptr,
                                                   CGameCamera* camera = nullptr);

// Plays a copy of the clip, again and again. The clip itself is not played, because playing a clip changes it. The
// application's `ClipViewer` plays the copy, and ends with the map at the latest. Without a clip, the scene is seen as
// it stands.
void PlayClipInScene(CGameCtnApp& app, const CMwNodRef<CGameCtnMediaClip>& clip);

// Creates the context for the editor of cut scenes, with the current map.
CMwNodRef<CGameCtnZizuzUzevedaContext> CreateZizuzUzevedaContext(CGameCtnApp& app);
// Returns the classes of the blocks that may be inserted into a clip. For the clips of a map, `clipKind` is an
// EMapClip, and `clipGroup` an EMapClipGroup. For all other clips, such as those of replays, `clipKind` is 5 and
// `clipGroup` is 4. Only these other clips may have blocks that change the time.
std::vector<u32> ListMediaBlockClassIds(u32 clipKind, u32 clipGroup);
