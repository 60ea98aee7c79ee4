#pragma once

#include "core/nod.h"

// A square of what the camera sees, drawn anew with each frame.
CMwNodRef<CPlugBitmap> NewCameraBitmap(CSceneCamera& camera, CHmsViewport& viewport, u32 size);
CMwNodRef<CPlugFileImg> RenderPicture(CSceneCamera& camera, CHmsViewport& viewport,
                                      u32 size); // null without a renderer
// The picture of a map, from where its thumbnail camera stands. Without a renderer, or somebody who packs pictures,
// there is none: then the map keeps the one that it has, and the answer is false.
bool RenderChallengeThumbnail(CSceneCamera& camera, CGameCtnChallenge& map, CHmsViewport* viewport);
// Into the file of a map that has one.
bool RenderAndSaveChallengeThumbnail(CSceneCamera& camera, CGameCtnChallenge& map, CHmsViewport* viewport);
