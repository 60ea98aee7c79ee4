#pragma once

#include "game/scene/game_scene.h"
#include "hms/physics/coll_zone.h"
#include "scene/scene_phy.h"
#include "tests/scenes.h"

// A scene of the game with an object that cameras can follow.
struct SGameStage {
    // Adds an object to the game, and returns its GameMobilId.
    u32 Add(CSceneMobil& mobil, const GmIso4& location = {})
    {
        const CMwNodRef<CGameMobil> gameMobil = new CGameMobil;
        gameMobil->SceneMobil = &mobil;
        Game->AddGameMobil(*gameMobil, location);
        return gameMobil->GameMobilId;
    }

    CHmsCollZone& MakeCollisionZone()
    {
        Scene->ScenePhy->CreateManager(ClassIdOf<CHmsCollZone>);
        return *Game->GetMgrCollision();
    }

    const CMwNodRef<CScene3d> Scene = NewScene<CScene3d>();
    const CMwNodRef<CGameScene> Game = new CGameScene;
    const CMwNodRef<CSceneMobil> Mobil = NewMobil();
    const u32 MobilId = (Game->Setup(Scene.Get(), {}, {}), Add(*Mobil, { {}, { 10, 20, 30 } }));
};
