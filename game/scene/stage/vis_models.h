#pragma once

#include "core/nod.h"

class CGameSkinnedVisModelCache;
class CSceneObjectVisModelHandle;
struct SGameMobilSkinDesc;

// The looks of vehicles, characters and other objects. A look is a model in certain skins. Objects of the same kind
// share a look if they wear these skins in the same order and, in the case of vehicles, are equally detailed. If a look
// cannot be made with these skins, the model's own skin is taken, as far as there is one.

// Finds a look, or makes it if `create` is true. Returns null if there is none. With `use`, the look counts as worn
// until `ReleaseUse` is called on the cache.
CSceneObjectVisModelHandle* GetVisModelHandle(CGameSkinnedVisModelCache& cache, CGameCtnObjectInfo& owner,
                                              const SGameMobilSkinDesc& desc, bool create, bool use);

// Gives `object` a look in place of the one that it wears. Returns false if `object` now wears no look.
bool AttachVisModel(CGameSkinnedVisModelCache& cache, CGameCtnObjectInfo& owner, const SGameMobilSkinDesc& desc,
                    CSceneMobil& object, const CHmsViewport* viewport);
void ReleaseSceneObjectVisModel(CGameSkinnedVisModelCache& cache, CSceneMobil& object);

// Prepares the looks that `owner` has with its own skin, before any object wears them.
void PreloadVisModels(CGameSkinnedVisModelCache& cache, CGameCtnObjectInfo& owner);
