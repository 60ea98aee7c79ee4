#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/nod_link.h"
#include "game/scene/environment_manager.h"
#include "game/scene/game_mobil.h"

#include <functional>

class CMapStage;
class CSceneGhosts;

// The scene of a map, as the game and its editors use it: they count their objects here and reach its managers. Without
// a scene every question is answered with null, and frames pass without effect.
class CGameScene : public CMwNod {
    MW_CLASS(CGameScene, CMwNod)

    ~CGameScene() override;
    void Setup(CScene3d* scene, const CMwNodLink<CGameCamera>& camera, const CMwNodLink<CHmsViewport>& viewport);
    void ClearSetup() { Setup(nullptr, {}, {}); }
    CScene3d* GetScene() const { return Scene.Get(); }
    const CMwNodLink<CGameCamera>& GetCamera() const { return m_Camera; }
    const CMwNodLink<CHmsViewport>& GetViewport() const { return m_Viewport; }

    // Ids are never given twice. A mobil stands in one game scene.
    void AddGameMobil(CGameMobil& mobil, const GmIso4& location);
    void RemoveGameMobil(CGameMobil& mobil);
    CGameMobil* FindGameMobil(u32 id) const;
    CSceneMobil* FindSceneMobil(u32 id) const;
    const CFastBuffer<CMwNodRef<CGameMobil>>& GetGameMobils() const { return GameMobils; }

    CHmsCollZone* GetMgrCollision() const;
    CSceneMgrCharVis* GetMgrCharVis() const; // shows all that characters have, however many vertices
    CHmsZone* GetZone() const;

    // A frame, in this order. Whoever calls it does his own work between the steps.
    void BeginFrame(u32 timeMs, float period);                         // each base of the map has its own colour again
    void UpdateManagers();                                             // what stands here moves
    void UpdateVisuals(std::span<const SGameSceneEntry> entries = {}); // also what the map has new to show

    void UpdateMapColoringBases(u32 baseCount, std::span<CSceneMobil* const> capturables);

    CMwNodRef<CGameEnvironmentManager> EnvironmentManager;
    CMwNodLink<CGameHud3d> Hud3d;
    CMwNodRef<CSceneMobil> MarksMobil; // carries the map's marks
    CFastBuffer<CMwNodRef<CPlugDecalModel>> ChallengeDecals_Models;
    std::shared_ptr<CMapStage> Stage;            // what the map shows here: game/scene/stage/map_stage.h
    std::function<void(CPlugTree&)> OnTreeAdded; // of the map, or of a game mobil
    std::shared_ptr<CSceneGhosts> Ghosts;        // null before the first one: see CSceneGhosts::Of

private:
    bool IsRegistered(const CGameMobil& mobil) const;
    template <class T> T* GetManager() const;

    CMwNodRef<CScene3d> Scene;
    CFastBuffer<CMwNodRef<CGameMobil>> GameMobils;
    CMwNodLink<CGameCamera> m_Camera;
    CMwNodLink<CHmsViewport> m_Viewport;
    u32 m_NextMobilId = 0;
};
