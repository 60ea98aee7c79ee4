#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/nod_link.h"
#include "game/scene/environment_manager.h"
#include "game/scene/game_mobil.h"

#include <functional>

class CMapStage;
class CSceneGhosts;

// A 3D scene, as the game and its editors use it: they register their objects here, and reach the scene's managers.
// While `Scene` is null, so are its managers and its zone, and frames have no effect.
class CGameScene : public CMwNod {
    MW_CLASS(CGameScene, CMwNod)

    ~CGameScene() override;
    void Setup(CScene3d* scene, const CMwNodLink<CGameCamera>& camera, const CMwNodLink<CHmsViewport>& viewport);
    void ClearSetup() { Setup(nullptr, {}, {}); }
    CScene3d* GetScene() const { return Scene.Get(); }
    const CMwNodLink<CGameCamera>& GetCamera() const { return m_Camera; }
    const CMwNodLink<CHmsViewport>& GetViewport() const { return m_Viewport; }

    // Gives the mobil an id that no other mobil of the scene has ever had. Does nothing if the mobil is in a game scene
    // already.
    void AddGameMobil(CGameMobil& mobil, const GmIso4& location);
    void RemoveGameMobil(CGameMobil& mobil);
    CGameMobil* FindGameMobil(u32 id) const;
    CSceneMobil* FindSceneMobil(u32 id) const;
    const CFastBuffer<CMwNodRef<CGameMobil>>& GetGameMobils() const { return GameMobils; }

    CHmsCollZone* GetMgrCollision() const;
    CSceneMgrCharVis* GetMgrCharVis() const; // also removes the manager's limit on the vertices of a character
    CHmsZone* GetZone() const;

    // The functions for the steps of a frame, to be called in this order. The caller does its own work between them.
    // BeginFrame also colours the map's bases (CMapBases), whose colours are reset in each frame.
    void BeginFrame(u32 timeMs, float period);
    void UpdateManagers(); // lets the managers of the scene move what they show; the physics runs apart from this
    // updates what is seen and heard, and shows the changes of the map's blocks since the last call
    void UpdateVisuals(std::span<const SScreenView> entries = {});

    void UpdateMapColoringBases(u32 baseCount, std::span<CSceneMobil* const> capturableMobils);
    // Sets the emblems for the bases and poles of the map: one for no team, then one for each team. A null file stands
    // for the usual emblem, which a map shows until this function is called.
    void SetTeamEmblems(const std::array<CSystemFid*, 3>& files);

    CMwNodRef<CGameEnvironmentManager> EnvironmentManager;
    CMwNodLink<CGameHud3d> Hud3d;
    CMwNodRef<CSceneMobil> MarksMobil; // a mobil that shows marks on the map; no code here creates it
    CFastBuffer<CMwNodRef<CPlugDecalModel>> ChallengeDecals_Models;
    std::shared_ptr<CMapStage> Stage;            // what the map shows here: game/scene/stage/map_stage.h
    std::function<void(CPlugTree&)> OnTreeAdded; // called with the tree of a mobil that is added
    std::shared_ptr<CSceneGhosts> Ghosts;        // null before the first ghost: see CSceneGhosts::Of

private:
    bool IsRegistered(const CGameMobil& mobil) const;
    template <class T> T* GetManager() const;

    CMwNodRef<CScene3d> Scene;
    CFastBuffer<CMwNodRef<CGameMobil>> GameMobils;
    CMwNodLink<CGameCamera> m_Camera;
    CMwNodLink<CHmsViewport> m_Viewport;
    u32 m_NextMobilId = 0;
};
