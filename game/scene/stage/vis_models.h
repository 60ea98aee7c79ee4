#pragma once

#include "core/nod.h"

class CGameSkinnedVisModelCache;
class CSceneObjectVisModelHandle;
struct SGameMobilSkinDesc;

// What vehicles, characters and other objects wear: their model, made once for all who wear the same skins in the same
// order. Skins may be missing: then it is the model's own skin, as far as there is one.

// Null for what has no looks. With use it counts as worn, until ReleaseUse of the cache.
CSceneObjectVisModelHandle* GetVisModelHandle(CGameSkinnedVisModelCache& cache, CGameCtnObjectInfo& owner,
                                              const SGameMobilSkinDesc& desc, bool create, bool use);

// An object puts one on, in place of the one that it wears. False when it now wears none.
bool AttachVisModel(CGameSkinnedVisModelCache& cache, CGameCtnObjectInfo& owner, const SGameMobilSkinDesc& desc,
                    CSceneMobil& object, const CHmsViewport* viewport);
void ReleaseSceneObjectVisModel(CGameSkinnedVisModelCache& cache, CSceneMobil& object);

// Makes them ready before anybody wears them, in the model's own skin.
void PreloadVisModels(CGameSkinnedVisModelCache& cache, CGameCtnObjectInfo& owner);
