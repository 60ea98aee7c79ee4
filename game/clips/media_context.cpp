/*
 * Reaches the 3D scene through the game scene, and returns null while no game scene is set.
 */
#include "game/clips/media_context.h"

#include "game/scene/game_scene.h"
#include "scene/scene3d.h"

CGameCtnMediaContext::CGameCtnMediaContext() = default;
CGameCtnMediaContext::~CGameCtnMediaContext() = default;

CScene3d* CGameCtnMediaContext::GetScene3d() const { return GameScene ? GameScene->GetScene() : nullptr; }
