/*
 * Registers the playground class with five read-only members, four of them plain nodes, and works
 * out the fifth, the scene, from the application each time it is read.
 */
#include "game/playground/ctn_playground.h"

#include "game/application/ctn_app.h"
#include "game/map/document/challenge_script.h"
#include "game/replays/race_ghost.h"
#include "game/scene/game_scene.h"
#include "scene/scene3d.h"

MW_CLASS_TABLE(CGameCtnPlayground) = {
    .ClassId = 0x03021000,
    .Members = {
        VALUE(CGameScene*, GameScene, .Access = kRead, GET(GetGameScene)),
        NODE(PlayerRecordedGhost, CGameCtnGhost, .Access = kRead),
        NODE(PlayerBestGhost, CGameCtnGhost, .Access = kRead),
        NODE(GuideGhost, CGameCtnGhost, .Access = kRead),
        NODE(ChallengeScript, CGameCtnChallengeScript, .Access = kRead),
    },
};

// Null without an application, and also while the application holds no scene.
CGameScene* CGameCtnPlayground::GetGameScene() const { return App ? App->GameScene.Get() : nullptr; }
