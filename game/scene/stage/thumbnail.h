#pragma once

#include "core/nod.h"

// Makes a square picture of what the camera sees. It is drawn anew with each frame.
CMwNodRef<CPlugBitmap> NewCameraBitmap(CSceneCamera& camera, CHmsViewport& viewport, u32 size);
// Draws once what the camera sees, as a square picture. Returns null if there is no renderer.
CMwNodRef<CPlugFileImg> RenderPicture(CSceneCamera& camera, CHmsViewport& viewport, u32 size);
// Gives the map a new picture, taken from where its thumbnail camera stands. Returns false, and the map keeps the
// picture that it has, if there is no renderer or if the picture cannot be encoded.
bool RenderChallengeThumbnail(CSceneCamera& camera, CGameCtnChallenge& map, CHmsViewport* viewport);
// Gives the map a new picture like RenderChallengeThumbnail, and then saves the map. Also returns false if the map has
// no file, or if it cannot be saved.
bool RenderAndSaveChallengeThumbnail(CSceneCamera& camera, CGameCtnChallenge& map, CHmsViewport* viewport);
